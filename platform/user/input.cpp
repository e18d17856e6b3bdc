#include "platform/user/input.h"

#include "platform/clock.h"

#include <algorithm>
#include <utility>

namespace User {

namespace {

using Kind = InputRecord::Kind;

bool BecomesMessage(Kind kind)
{
    return kind <= Kind::Character;
}

bool IsMouse(Kind kind)
{
    return kind <= Kind::MouseLeave;
}

// Returns whether the filter includes any input message. If not, the input records must stay untouched.
bool TakesInput(const MessageFilter& filter)
{
    constexpr std::pair<UINT, UINT> ranges[] = {{WM_NCMOUSEMOVE, WM_NCXBUTTONDBLCLK},
                                                {WM_KEYFIRST, WM_KEYLAST},
                                                {WM_MOUSEFIRST, WM_MOUSELAST},
                                                {WM_NCMOUSELEAVE, WM_MOUSELEAVE}};
    return (!filter.first && !filter.last) || std::ranges::any_of(ranges, [&filter](const auto& range) {
               return filter.first <= range.second && filter.last >= range.first;
           });
}

bool FollowsMove(const std::deque<InputRecord>& records, const InputRecord& record)
{
    return !records.empty() && record.kind == Kind::MouseMove && records.back().kind == Kind::MouseMove &&
           records.back().window == record.window && records.back().held == record.held;
}

// Updates the key and pointer state from a record, at the moment when the record becomes a message.
void NoteState(InputState& input, const InputRecord& record)
{
    NoteKeys(input, record);
    if (!IsMouse(record.kind))
        return;
    input.pointerWindow = record.kind == Kind::MouseLeave ? nullptr : record.window;
    input.windowsChanged = false;
}

} // namespace

void AppendInput(InputRecord record)
{
    InputState* const input = CurrentInput();
    if (!input)
        return;
    if (!record.time)
        record.time = GetTickCount();
    if (FollowsMove(input->records, record))
        input->records.back() = std::move(record);
    else
        input->records.push_back(std::move(record));
    MessageQueue::Current().NoteNews();
}

// Examining a record calls window procedures (hit tests, cursors), which may run nested loops. So the record is removed
// from the queue meanwhile, and queue positions are checked again afterwards.
bool TakeInput(const MessageFilter& filter, bool remove, MSG& message)
{
    InputState* const input = CurrentInput();
    if (!input)
        return false;
    std::deque<InputRecord>& records = input->records;
    const bool wanted = TakesInput(filter);
    for (size_t index = 0; index < records.size();) {
        const bool isMessage = BecomesMessage(records[index].kind);
        if ((isMessage && !wanted) || (!isMessage && index > 0)) {
            ++index;
            continue;
        }
        const InputRecord record = std::move(records[index]);
        records.erase(records.begin() + ptrdiff_t(index));
        if (!isMessage) {
            HandleSystemEvent(*input, record);
            continue;
        }
        const POINT pointerBefore = input->pointer;
        if (IsMouse(record.kind))
            input->pointer = record.point;
        const Fetched fetched =
            IsMouse(record.kind) ? FetchMouse(*input, record, message) : FetchKey(*input, record, message);
        if (fetched == Fetched::Nothing) {
            NoteState(*input, record);
            continue;
        }
        const bool found = filter.Takes(message.hwnd, message.message);
        const bool taken = found && remove;
        if (!taken || fetched == Fetched::MessageBefore)
            records.insert(records.begin() + ptrdiff_t(std::min(index, records.size())), record);
        if (found) {
            message.time = record.time;
            message.pt = input->pointer;
        }
        if (!taken) // only peeked: the running handler must still see its own pointer position
            input->pointer = pointerBefore;
        if (taken && fetched == Fetched::Message)
            NoteState(*input, record);
        if (taken && IsMouse(record.kind))
            AcceptMouse(*input, record, message);
        if (found)
            return true;
        ++index;
    }
    return false;
}

bool TakeRestingPointer(const MessageFilter& filter, bool remove, MSG& message)
{
    InputState* const input = CurrentInput();
    if (!input || !TakesInput(filter) || !std::exchange(input->windowsChanged, false))
        return false;
    InputRecord record{.kind = input->pointerWindow ? Kind::MouseMove : Kind::MouseLeave};
    record.window = input->pointerWindow;
    record.point = input->pointer;
    record.held = input->held;
    record.alt = input->alt;
    AppendInput(std::move(record));
    return TakeInput(filter, remove, message);
}

void NoteChangeBelowPointer(const Window& child)
{
    InputState* const input = CurrentInput();
    if (!input || input->capture || !child.parent || !child.IsVisible()) // capture fixes the target
        return;
    const POINT corner = child.Corner();
    const RECT place = {corner.x, corner.y, corner.x + child.Size().cx, corner.y + child.Size().cy};
    if (PtInRect(&place, input->pointer))
        input->windowsChanged = true;
}

} // namespace User
