#pragma once
// Remembers every live component with the call stack that made it, when the setting Debug/EnableAliveObjectsTracking is
// on, so that a leak can be traced to its origin. Any thread may call it at any time, also while the process ends.

#include <atomic>
#include <string>

class CDbgAliveObjectsTracker {
public:
    // Asked for every component that is made or destroyed: off, it costs one plain load. The setting is read once.
    static bool IsEnabled()
    {
        const int state = s_state.load(std::memory_order_relaxed);
        return state != Off && (state == On || ReadSettings());
    }

    static void AddObject(const void* object, const std::string& tag); // the first tag of an object stays
    static void RemoveObject(const void* object);
    static void Dump(); // into the log, at WARN; nothing when no component is left

private:
    enum State : int { Unknown, Off, On };

    static bool ReadSettings();

    static std::atomic<int> s_state;
};
