#pragma once
// Message boxes for code that has no window of its own. Any thread may ask: the request travels as a signal to the top
// visible root window, which shows the box.
//
//     if (message_box_of_kind(question, MessageBoxYesNo) == DialogResult::Accepted)

#include "common/errorhandling/errorhandling.h"
#include "common/zri/app/dialog_result.h"
#include "platform/windowtypes.h"

#include <string>

namespace ZRILibrary {

// Layouts and slots pass these as plain numbers.
enum MessageBoxKind : int {
    MessageBoxInfo = 1,
    MessageBoxWarning,
    MessageBoxError,
    MessageBoxDone,
    MessageBoxOkCancel,
    MessageBoxYesNo,
};

// The layout of a kind; for an unknown kind, the layout of the fallback.
std::wstring message_box_template(int kind, MessageBoxKind fallback = MessageBoxWarning);

// An empty size leaves the box the size of its layout. With `noWait` the result is None; otherwise a box that could not
// be shown counts as Rejected.
//
// Beware: ZriControlBase::message_box_of_kind has the same parameters, but its last one is `wait`, the opposite.
DialogResult raise_message_box(const std::wstring& text, const std::wstring& layoutPath, SIZE size, bool noWait);
DialogResult message_box_of_kind(const std::wstring& text, int kind, SIZE size, bool noWait);
DialogResult message_box_of_kind(const std::wstring& text, int kind, bool noWait = false);
bool show_hres_message_box(const HRES& error, unsigned textFlags, bool noWait);

} // namespace ZRILibrary
