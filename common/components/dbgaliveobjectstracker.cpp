#include "common/components/dbgaliveobjectstracker.h"

#include "common/errorhandling/globalsettings.h"
#include "common/errorhandling/log.h"
#include "platform/neverdestroyed.h"
#include "platform/process.h"
#include "platform/text.h"

#include <array>
#include <map>
#include <mutex>

namespace {

struct AliveObject {
    std::string tag;
    std::array<void*, 4> creators{}; // null beyond the end of a short call stack
};

struct AliveObjects {
    std::mutex mutex;
    std::map<const void*, AliveObject> objects;
};

// Never destroyed: components may outlive every static object.
AliveObjects& GetAliveObjects()
{
    static NeverDestroyed<AliveObjects> alive;
    return *alive;
}

std::atomic<DWORD> framesToSkip{0};

std::wstring CreatorsText(const AliveObject& object)
{
    std::wstring text;
    for (const void* creator : object.creators)
        text += FormatText(text.empty() ? L"%#p" : L";%#p", creator);
    return text;
}

} // namespace

constinit std::atomic<int> CDbgAliveObjectsTracker::s_state{Unknown};

bool CDbgAliveObjectsTracker::ReadSettings()
{
    const bool enabled = GetGlobalSettingNumber(L"Debug", L"EnableAliveObjectsTracking", 0) != 0;
    if (enabled)
        framesToSkip = GetGlobalSettingNumber(L"Debug", L"AliveObjectsTrackingFramesToSkip", 0);
    s_state = enabled ? On : Off;
    return enabled;
}

void CDbgAliveObjectsTracker::AddObject(const void* object, const std::string& tag)
{
    if (!IsEnabled())
        return;
    AliveObject created{tag};
    CaptureStackBackTrace(framesToSkip + 1, unsigned(created.creators.size()), created.creators.data());
    AliveObjects& alive = GetAliveObjects();
    std::lock_guard lock(alive.mutex);
    alive.objects.emplace(object, std::move(created));
}

void CDbgAliveObjectsTracker::RemoveObject(const void* object)
{
    if (!IsEnabled())
        return;
    AliveObjects& alive = GetAliveObjects();
    std::lock_guard lock(alive.mutex);
    alive.objects.erase(object);
}

void CDbgAliveObjectsTracker::Dump()
{
    if (!IsEnabled())
        return;
    AliveObjects& alive = GetAliveObjects();
    std::lock_guard lock(alive.mutex);
    if (alive.objects.empty())
        return;
    LOG(WARN, L"Alive component objects: " << alive.objects.size());
    for (const auto& [address, object] : alive.objects)
        LOG(WARN, L"ObjTag='" << object.tag << L"' Ptr=" << address << L" EIPs=" << CreatorsText(object));
}
