// Editing the text of a tree control's current row: the item "celledit" takes the place of the row's "celltext".

#include "common/zri/controls/simpleeditctrl/simpleeditctrl.h"
#include "common/zri/controls/zritreeview/zritreectrl.h"
#include "common/zri/items/item_list.h"

namespace ZRILibrary {

bool CZriTreeCtrl::BeginCellEdit(int32_t row, const std::wstring& text)
{
    const ItemPtr edit = m_cellEditItem ? m_cellEditItem->find_child(L"edit") : nullptr;
    const auto editor = edit ? std::dynamic_pointer_cast<CSimpleEditCtrl>(edit->window_control) : nullptr;
    if (!editor || m_cellEditor || !m_rows.At(row))
        return false;
    SelectRow(row);
    const ItemPtr rowItem = GetRowItem(row);
    const ItemPtr label = rowItem ? rowItem->find_child(L"celltext") : nullptr;
    const ItemLocation place = get_items()->locate(label);
    if (!place)
        return false;

    place.list->insert(m_cellEditItem, place.index);
    m_cellEditItem->layout = label->layout;
    m_cellEditItem->set_rect(label->rect(), false);
    m_cellEditItem->set_visible(true);
    label->set_visible(false);
    layout_items();

    m_cellEditor = editor;
    editor->set_font(label->props.font);
    editor->SetStringValue(text.empty() ? label->props.text : text);
    editor->SetEditSink(this);
    change_kbd_focus(edit);
    SendMessageW(editor->get_hwnd(), EM_SETSEL, 0, -1);
    return true;
}

void CZriTreeCtrl::EndCellEdit(bool cancel)
{
    const auto editor = std::exchange(m_cellEditor, nullptr);
    if (!editor)
        return;
    editor->SetEditSink(nullptr);
    if (GetFocus() == editor->get_hwnd())
        set_focus();
    clear_focus(false);

    m_cellEditItem->set_visible(false);
    get_items()->remove(m_cellEditItem);
    if (const ItemPtr rowItem = GetRowItem(GetCurrentRow()))
        rowItem->find_child(L"celltext")->set_visible(true);
    layout_items();
    if (!cancel)
        CommitText(editor->GetStringValue());
}

void CZriTreeCtrl::CommitText(const std::wstring& text)
{
    const TreeRowData* const before = m_rows.At(GetCurrentRow());
    if (!before || before->item.displayName == text)
        return;
    const HVNodePtr node = before->item.node;
    if (!m_owner.OnRowTextEdited(GetCurrentRow(), text))
        return;
    const int32_t row = m_rows.FindRowOfNode(node); // the owner may have changed the rows
    if (TreeRowData* const data = m_rows.At(row)) {
        data->item.displayName = text;
        FillRowsAgain();
        layout_items();
    }
}

// Enter and Escape must not reach a dialog's buttons. Every other key gets to the editor when it is dispatched.
bool CZriTreeCtrl::TranslateEditorKey(const MSG& message)
{
    if (message.wParam != VK_RETURN && message.wParam != VK_ESCAPE)
        return false;
    SendMessageW(m_cellEditor->get_hwnd(), WM_KEYDOWN, message.wParam, message.lParam);
    return true;
}

} // namespace ZRILibrary
