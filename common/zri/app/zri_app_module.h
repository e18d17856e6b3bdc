#pragma once
// The message loops of the program's threads, and the library's per-thread state.
//
// A window sees messages before they are dispatched by adding a filter to the loop of the thread that created it.
// Loops, filters and idle handlers are used on their own thread only. Before init_app_module and after term_app_module
// all functions do nothing and return FALSE or null.

#include "platform/messageloop.h"

extern "C" __attribute__((visibility("default"))) CAppModule* GetWTLAppModule();

namespace ZRILibrary {

HRESULT init_app_module(Module* resources);
void term_app_module();
bool message_loop_registry_ready();
Module* get_resource_instance(); // the module that is searched for the program's own resources

// The caller keeps ownership of the loop. Unregistering it removes its filters and idle handlers.
BOOL register_message_loop(CMessageLoop* loop);
BOOL unregister_message_loop();
CMessageLoop* get_message_loop(DWORD thread);

BOOL add_message_filter(CMessageFilter* filter, DWORD thread);
BOOL remove_message_filter(CMessageFilter* filter, DWORD thread);
bool remove_message_filters(DWORD thread); // returns whether there were any
bool remove_idle_handlers(DWORD thread);

// Call on the UI thread after the application has quit. Releases all connections, all slots and the thread's caches.
void release_thread_caches();

} // namespace ZRILibrary
