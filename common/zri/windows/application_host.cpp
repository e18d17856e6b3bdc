#include "common/zri/windows/application_host.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/modulepaths.h"
#include "common/helpers/paths.h"
#include "common/zri/app/zri_app_module.h"
#include "common/zri/zri_app.h"
#include "common/zri/zri_signals_component_proxy.h"
#include "general/componentslib/componentslib.h"
#include "platform/gdi.h"

namespace ZRILibrary {

namespace {

HVNodePtr include_of(const std::wstring& document)
{
    HVNodePtr include = make_node(L"Include", L"ExternalSource");
    include.SetStringAttribute(L"File", document);
    return include;
}

// The loader's error does not name the file, and the user may not know that there is one.
HRESULT initialize_from_file(const std::wstring& path)
{
    const HRES result = ComponentsLibInitialize(include_of(path).Get(), SetAppRunning);
    if (result.Succeeded())
        return result.GetCode();
    const std::wstring text = L": " + DisplayPath(path) + L": " + FormatErrorText(result, ErrorTextDescriptionOnly);
    return SetErrorInfoFromHResultWithText(HRESULT_FROM_WIN32(ERROR_INVALID_DATA), text.c_str());
}

HRESULT initialize_components()
{
    const std::wstring path = GetModulePath(GetCurrentModule()) + L".hvconf";
    if (FileExists(path))
        return initialize_from_file(path);

    const std::wstring name = GetFileNameAndExtension(path);
    const bool hasOwnResource = FindResourceData(get_resource_instance(), L"HVCONF", name).data();
    return ComponentsLibInitialize(include_of(hasOwnResource ? name : L"ZRI.HVINC").Get(),
                                   SetAppRunning | ConfigurationFromResourcesOnly);
}

} // namespace

ProcessUiInit::ProcessUiInit()
{
    HRX hr = CoInitializeEx(COINIT_APARTMENTTHREADED);
    hr = init_app_module(GetProgramModule());
    if (!LoadLibraryExW(L"MSFTEDIT.DLL", 0))
        ThrowLastError();
    hr = BufferedPaintInit();
}

ProcessUiInit::~ProcessUiInit()
{
    BufferedPaintUnInit();
    term_app_module();
    CoUninitialize();
}

GlobalScopeGuard::GlobalScopeGuard()
{
    HRX hr = initialize_components();
    if (!signal_slot_holder() || !signal_graph()) {
        ComponentsLibShutdown();
        hr = SetErrorInfoFromHResultWithText(HRESULT_FROM_WIN32(ERROR_INVALID_DATA),
                                             L": The component configuration lacks the signal components.");
    }
}

GlobalScopeGuard::~GlobalScopeGuard()
{
    ComponentsLibShutdown();
}

ApplicationHost::ApplicationHost()
{
    get_application().app_start(true);
    register_message_loop(&m_loop);
    m_loop.AddMessageFilter(&get_application());
}

ApplicationHost::~ApplicationHost()
{
    unregister_message_loop();
    get_application().app_quit();
    release_thread_caches();
}

} // namespace ZRILibrary
