#include "tools/appliancedownloader/downloaderui/wizard/selectmodepage.h"

#include "common/errorhandling/log.h"

namespace {

const ClassSlots<CSelectModePage> slots{
    L"CSelectModePage",
    make_slot<&CSelectModePage::on_select_mode_page_show>(L"on_select_mode_page_show"),
};

} // namespace

void CSelectModePage::on_select_mode_page_show()
{
    TraceScope trace(DBG, L"CSelectModePage::on_select_mode_page_show");
    ClearFocus();
    update_layout(true);
    set_focus();
}
