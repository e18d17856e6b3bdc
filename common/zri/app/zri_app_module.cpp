#include "common/zri/app/zri_app_module.h"

#include "common/zri/app/thread_cache.h"
#include "common/zri/zri_signals_impl.h"
#include "platform/neverdestroyed.h"
#include "platform/process.h"

CAppModule* GetWTLAppModule()
{
    static NeverDestroyed<CAppModule> module;
    return module.Get();
}

namespace ZRILibrary {

HRESULT init_app_module(Module* resources)
{
    return GetWTLAppModule()->Init(resources);
}

void term_app_module()
{
    unregister_message_loop();
    GetWTLAppModule()->Term();
}

bool message_loop_registry_ready()
{
    return GetWTLAppModule()->IsReady() != FALSE;
}

Module* get_resource_instance()
{
    return GetWTLAppModule()->GetResourceInstance();
}

BOOL register_message_loop(CMessageLoop* loop)
{
    return GetWTLAppModule()->AddMessageLoop(loop);
}

BOOL unregister_message_loop()
{
    remove_message_filters(GetCurrentThreadId());
    remove_idle_handlers(GetCurrentThreadId());
    return GetWTLAppModule()->RemoveMessageLoop();
}

CMessageLoop* get_message_loop(DWORD thread)
{
    return GetWTLAppModule()->GetMessageLoop(thread);
}

BOOL add_message_filter(CMessageFilter* filter, DWORD thread)
{
    CMessageLoop* const loop = get_message_loop(thread);
    return loop && loop->AddMessageFilter(filter);
}

BOOL remove_message_filter(CMessageFilter* filter, DWORD thread)
{
    CMessageLoop* const loop = get_message_loop(thread);
    return loop && loop->RemoveMessageFilter(filter);
}

bool remove_message_filters(DWORD thread)
{
    CMessageLoop* const loop = get_message_loop(thread);
    return loop && loop->RemoveMessageFilters();
}

bool remove_idle_handlers(DWORD thread)
{
    CMessageLoop* const loop = get_message_loop(thread);
    return loop && loop->RemoveIdleHandlers();
}

void release_thread_caches()
{
    zri::signals::clear_all_signals();
    clear_thread_caches();
}

} // namespace ZRILibrary
