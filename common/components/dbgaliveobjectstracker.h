#pragma once
// Remembers every live component with the call stack that made it, when the setting Debug/EnableAliveObjectsTracking is
// on, so that a leak can be traced to its origin. Off, it costs one compare for each object.

#include <string>

class CDbgAliveObjectsTracker {
public:
    static bool IsEnabled();
    static void AddObject(const void* object, const std::string& tag);
    static void RemoveObject(const void* object);
    static void Dump(); // into the log
};
