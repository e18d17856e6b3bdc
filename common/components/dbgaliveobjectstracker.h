#pragma once
// When the setting Debug/EnableAliveObjectsTracking is on, records every live component with the call stack that
// created it, so that a leak can be traced to its origin. Thread-safe, and usable during process exit.

#include <atomic>
#include <string>

class CDbgAliveObjectsTracker {
public:
    // Called for every component that is created or destroyed, so it costs one load when off. The setting is read once.
    static bool IsEnabled()
    {
        const int state = s_state.load(std::memory_order_relaxed);
        return state != Off && (state == On || ReadSettings());
    }

    static void AddObject(const void* object, const std::string& tag); // an object keeps its first tag
    static void RemoveObject(const void* object);
    static void Dump(); // logs the live components, if any, at WARN

private:
    enum State : int { Unknown, Off, On };

    static bool ReadSettings();

    static std::atomic<int> s_state;
};
