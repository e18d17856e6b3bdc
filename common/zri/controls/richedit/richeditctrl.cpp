#include "common/zri/controls/richedit/richeditctrl.h"

#include "common/errorhandling/log.h"
#include "common/errorhandling/results.h"
#include "common/zri/controls/richedit/rtf_text.h"
#include "common/zri/controls/richedit/word_break.h"
#include "common/zri/items/item_list.h"
#include "common/zri/layouts/layout.h"
#include "common/zri/markup/attributes.h"
#include "common/zri/markup/documents.h"
#include "common/zri/painting/paint_context.h"
#include "common/zri/windows/window_styles.h"
#include "common/zri/zri_app.h"
#include "common/zri/zri_signals_batch.h"
#include "platform/editwindow.h"
#include "platform/text.h"

namespace ZRILibrary {

namespace {

const ClassSlots<CZriRichEditCtrl> slots{
    L"CZriRichEditCtrl",
    make_slot<&CZriRichEditCtrl::OnUndo>(L"OnUndo"),
    make_slot<&CZriRichEditCtrl::OnCut>(L"OnCut"),
    make_slot<&CZriRichEditCtrl::OnCopy>(L"OnCopy"),
    make_slot<&CZriRichEditCtrl::OnPaste>(L"OnPaste"),
    make_slot<&CZriRichEditCtrl::OnDelete>(L"OnDelete"),
    make_slot<&CZriRichEditCtrl::OnSelectAll>(L"OnSelectAll"),
    make_slot<&CZriRichEditCtrl::UpdateContentRect>(L"UpdateContentRect"),
};

constexpr FlagName link_kind_names[] = {
    {L"AURL_ENABLEURL", AURL_ENABLEURL},
    {L"AURL_ENABLEEMAILADDR", AURL_ENABLEEMAILADDR},
    {L"AURL_ENABLETELNO", AURL_ENABLETELNO},
    {L"AURL_ENABLEEAURLS", AURL_ENABLEEAURLS},
    {L"AURL_ENABLEDRIVELETTERS", AURL_ENABLEDRIVELETTERS},
    {L"AURL_DISABLEMIXEDLGC", AURL_DISABLEMIXEDLGC},
};

int scale_percent()
{
    const DpiInfo& dpi = get_application().dpi_info();
    if (dpi.mode == 0)
        return 100;
    return dpi.mode == 1 ? dpi.initial_scale : dpi.scale;
}

} // namespace

CZriRichEditCtrl::CZriRichEditCtrl() : SimpleEditControlBase({L"ZRIRichEdit", EditStyle, L"RICHEDIT50W"})
{
}

ControlPtr CZriRichEditCtrl::clone()
{
    const auto copy = clone_as<CZriRichEditCtrl>();
    copy->m_defaultTabStop = m_defaultTabStop;
    return copy;
}

// The loader reads "layout.margins" only for an item with children.
bool CZriRichEditCtrl::load_own_layout(const HVNodePtr& node, ZriLoader& loader)
{
    get_items()->get_layout()->read(node);
    return SimpleEditControlBase::load_own_layout(node, loader);
}

bool CZriRichEditCtrl::on_init()
{
    if (is_initialized())
        return true;
    const ControlPtr self = safe_shared_from_this();
    const HVNodePtr properties = get_control_props();
    create_text_window(properties);
    set_window_text(get_string_attribute(properties, L"value"));

    if (uint32_t twips = 0; try_get_ulong_attribute(properties, L"default_tab_stop", twips) && twips <= INT32_MAX)
        m_defaultTabStop = int32_t(twips);
    m_rtfTemplate = get_string_attribute(properties, L"rtf_template");
    load_source(get_string_attribute(properties, L"source"));

    return SimpleEditControlBase::on_init();
}

void CZriRichEditCtrl::create_text_window(const HVNodePtr& properties)
{
    const WindowStyles styles = read_window_styles(properties);
    create_edit_window(styles.style | read_edit_style(properties, ES_MULTILINE | ES_AUTOVSCROLL), styles.extended);

    const HWND window = get_hwnd();
    SendMessageW(window, EM_SETEVENTMASK, 0, ENM_LINK | ENM_REQUESTRESIZE | ENM_MOUSEEVENTS | ENM_SCROLL);
    if (get_int_attribute(properties, L"custom_wrap"))
        SendMessageW(window, EM_SETWORDBREAKPROC, 0, reinterpret_cast<LPARAM>(&word_break_proc));
    if (uint32_t kinds = 0; read_flags_attribute(properties, L"autourldetect", link_kind_names, kinds))
        SendMessageW(window, EM_AUTOURLDETECT, kinds, 0);
    const COLORREF background = parse_color(get_string_attribute(properties, L"back_color"), RGB(0xFF, 0xFF, 0xFF));
    SendMessageW(window, EM_SETBKGNDCOLOR, 0, background);
}

void CZriRichEditCtrl::load_source(const std::wstring& reference)
{
    const FileReference source = split_file_reference(reference);
    if (!source.hasScheme)
        return;
    std::string bytes;
    const HRX loaded = load_layout_text(resolve_relative_path(get_load_context().documentFolder, source.file), bytes);
    constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
    if (bytes.starts_with(byteOrderMark))
        bytes.erase(0, byteOrderMark.size());
    SetStringValue(WideFromUtf8(bytes));
}

// --- Text

int CZriRichEditCtrl::set_window_text(const std::wstring& text)
{
    if (!is_window())
        return 0;
    const RichEditWindow window(get_hwnd());
    if (!window.SetText(Utf8FromWide(prepare_text(text)).c_str()))
        ThrowLastError();
    if (m_defaultTabStop)
        window.SetDefaultTabStop(unscale_size(*m_defaultTabStop, scale_percent()));
    return 1;
}

std::wstring CZriRichEditCtrl::prepare_text(const std::wstring& text) const
{
    std::wstring prepared = text;
    if (!text.empty() && !is_rtf(text) && !m_rtfTemplate.empty()) {
        if (auto rtf = fill_rtf_template(m_rtfTemplate, text))
            prepared = std::move(*rtf);
        else
            LOG(ERR, L"ZRI: rtf_template needs one %s and no other conversion: " << m_rtfTemplate);
    }
    const int percent = scale_percent();
    return percent != 100 && is_rtf(prepared) ? scale_rtf_sizes(percent, prepared) : prepared;
}

bool CZriRichEditCtrl::CanPaste()
{
    return SendMessageW(get_hwnd(), EM_CANPASTE, 0, 0) != 0;
}

void CZriRichEditCtrl::OnLink(const ENLINK& link)
{
    if (link.msg != WM_LBUTTONUP)
        return;
    if (const std::wstring address = link.address; address.size() > 1)
        zri::signals::emit_signal<std::wstring>(this, L"link_clicked", address);
}

// --- Size and scrolling. The window scrolls its text itself, and reports that; the control tells it when the user
// works a bar or the wheel.

RECT CZriRichEditCtrl::text_extent() const
{
    return get_items()->get_content_rect();
}

RECT CZriRichEditCtrl::text_margins() const
{
    return get_items()->get_layout()->margins_rect();
}

void CZriRichEditCtrl::UpdateContentRect()
{
    const RECT client = get_client_rect();
    const RECT margins = text_margins();
    const RECT content{margins.left, margins.top, client.right - margins.right, client.bottom - margins.bottom};
    SendMessageW(get_hwnd(), EM_SETRECT, 0, reinterpret_cast<LPARAM>(&content));
}

void CZriRichEditCtrl::OnRequestResize(LONG height)
{
    OnTextScrolled(); // the window may have followed its caret already, and reports that later

    // The height includes the margins, and the item list adds them again.
    const RECT margins = text_margins();
    const RECT list = get_items()->get_rect();
    get_items()->set_rect({list.left, list.top, list.left, list.top + height - margins.top - margins.bottom});
    update_scroll_view(false);
    update_scrollbars();
}

void CZriRichEditCtrl::OnTextScrolled()
{
    NoteScrollOffset(SB_VERT, RichEditWindow(get_hwnd()).GetScrollPoint().y);
}

int CZriRichEditCtrl::ScrollWindowEx(int /*dx*/, int /*dy*/, const RECT* /*scroll*/, const RECT* /*clip*/,
                                     HRGN /*update*/, RECT* /*updateRect*/, UINT /*flags*/)
{
    const RichEditWindow window(get_hwnd());
    window.SetScrollPoint({window.GetScrollPoint().x, get_scroll_offset().y});
    return 0;
}

int CZriRichEditCtrl::SetScrollInfo(int bar, const SCROLLINFO* info, BOOL redraw)
{
    // NOLINTNEXTLINE(bugprone-parent-virtual-call): the window sets its own values
    return ZriControl::SetScrollInfo(bar, info, redraw);
}

// --- Messages

// The window prints its text afterwards.
void CZriRichEditCtrl::OnPrint(HDC deviceContext)
{
    if (const auto context = create_paint_context(PaintKind::Gdi, deviceContext))
        visit_scrollbar_layer(*context);
    SetMsgHandled(FALSE);
}

BOOL CZriRichEditCtrl::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                            DWORD map)
{
    if (map)
        return FALSE;
    const UINT command = message == OCM_COMMAND ? HIWORD(wParam) : 0;
    const int notification = message == OCM_NOTIFY ? reinterpret_cast<const NMHDR*>(lParam)->code : 0;

    MessageMap handlers(*this, message, result);
    // The selection stays visible while the focus is in another top-level window, such as the context menu.
    handlers.On(WM_KILLFOCUS, [&] {
        SetMsgHandled(GetAncestor(reinterpret_cast<HWND>(wParam), GA_ROOT) != GetAncestor(window, GA_ROOT));
    });
    handlers.If(command == EN_VSCROLL || command == EN_HSCROLL, [&] { OnTextScrolled(); });
    handlers.If(notification == EN_LINK, [&] { OnLink(*reinterpret_cast<const ENLINK*>(lParam)); });
    handlers.If(notification == EN_REQUESTRESIZE,
                [&] { OnRequestResize(rect_height(reinterpret_cast<const REQRESIZE*>(lParam)->rc)); });
    handlers.On(WM_PRINT, [&] { OnPrint(reinterpret_cast<HDC>(wParam)); });
    handlers.On(WM_SIZE, [&] {
        UpdateContentRect();
        SimpleEditControlBase::ProcessWindowMessage(window, message, wParam, lParam, result, map);
    });
    handlers.Chain([&] { return RichEditWindow(window).HandleCommand(message, wParam); });
    handlers.Chain(
        [&] { return SimpleEditControlBase::ProcessWindowMessage(window, message, wParam, lParam, result); });
    handlers.If(message == WM_MOUSEWHEEL || message == WM_MOUSEHWHEEL, [] { return 1; }); // only the bars scroll
    return handlers.Handled();
}

} // namespace ZRILibrary
