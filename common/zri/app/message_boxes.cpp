#include "common/zri/app/message_boxes.h"

#include "common/zri/app/window_relations.h"
#include "common/zri/zri_signals_batch.h"
#include "general/datalayer/hvnodeptr.h"

namespace ZRILibrary {

namespace {

// The root window is looked for on the UI thread: asking the windows from another thread would block a caller that does
// not want to wait.
class MessageBoxRequest final : public SignalBatchBase {
public:
    explicit MessageBoxRequest(HVNodePtr node) : m_node(std::move(node)) {}

    const std::wstring& name() const override { return m_name; }

private:
    LONG run() override
    {
        if (const HWND root = top_visible_root_window())
            return zri::signals::raise_at_window(root, m_name, m_node);
        LOG(WARN, L"ZRI: no window to show the message box in: " << m_node.GetStringAttribute(L"message"));
        return S_FALSE;
    }

    zri::signals::SignalBatchPtr clone() const override { return std::make_unique<MessageBoxRequest>(*this); }

    const std::wstring m_name = L"show_message_box";
    const HVNodePtr m_node;
};

DialogResult result_of(HRESULT shown)
{
    if (shown == E_ABORT)
        return DialogResult::Cancelled;
    // A question that was never asked must not count as accepted.
    return FAILED(shown) || shown == S_FALSE ? DialogResult::Rejected : DialogResult::Accepted;
}

} // namespace

std::wstring message_box_template(int kind, MessageBoxKind fallback)
{
    switch (kind) {
    case MessageBoxInfo:
        return L"file://info_message_box.xml";
    case MessageBoxWarning:
        return L"file://warning_message_box.xml";
    case MessageBoxError:
        return L"file://error_message_box.xml";
    case MessageBoxDone:
        return L"file://done_message_box.xml";
    case MessageBoxOkCancel:
        return L"file://okcancel_message_box.xml";
    case MessageBoxYesNo:
        return L"file://yesno_message_box.xml";
    default:
        return message_box_template(fallback);
    }
}

DialogResult raise_message_box(const std::wstring& text, const std::wstring& layoutPath, SIZE size, bool noWait)
{
    HVNodePtr node = make_node(L"message_box_node");
    node.SetStringAttribute(L"message", text);
    node.SetStringAttribute(L"xmlPath", layoutPath);
    node.SetLongAttribute(L"width", size.cx);
    node.SetLongAttribute(L"height", size.cy);
    node.SetLongAttribute(L"exec", noWait ? 0 : 1);

    MessageBoxRequest request(std::move(node));
    if (!noWait)
        return result_of(HRESULT(request.send()));
    request.post();
    return DialogResult::None;
}

DialogResult message_box_of_kind(const std::wstring& text, int kind, SIZE size, bool noWait)
{
    return raise_message_box(text, message_box_template(kind), size, noWait);
}

DialogResult message_box_of_kind(const std::wstring& text, int kind, bool noWait)
{
    return message_box_of_kind(text, kind, SIZE{}, noWait);
}

bool show_hres_message_box(const HRES& error, unsigned textFlags, bool noWait)
{
    return message_box_of_kind(FormatErrorText(error, textFlags), MessageBoxError, noWait) != DialogResult::None;
}

} // namespace ZRILibrary
