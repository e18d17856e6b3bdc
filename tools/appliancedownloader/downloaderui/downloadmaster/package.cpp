#include "tools/appliancedownloader/downloaderui/downloadmaster/package.h"

#include "common/datalayer/nodefiles.h"

#include <algorithm>
#include <map>
#include <tuple>

namespace {

constexpr wchar_t FragmentType[] = L"Fragment";
constexpr wchar_t ImageNameKey[] = L"ImageName";

// The attributes that the engine adds to a list.
constexpr wchar_t StateKey[] = L"State";
constexpr wchar_t RecheckKey[] = L"Recheck";
constexpr wchar_t ErrorCountKey[] = L"ErrorsCount";
constexpr wchar_t TimeoutCountKey[] = L"TimeoutsCount";
constexpr wchar_t ModeKey[] = L"DownloadMode";
constexpr wchar_t ListURLKey[] = L"ListURL";
constexpr wchar_t DestFolderKey[] = L"DestFolder";
constexpr wchar_t ImageChangedKey[] = L"ImageChanged";
constexpr wchar_t ImageCreationTimeKey[] = L"ImageCreationTime";
constexpr wchar_t ImageWriteTimeKey[] = L"ImageWriteTime";

using FragmentContent = std::tuple<uint64_t, uint64_t, std::wstring>;

FragmentContent GetContent(const Fragment& fragment)
{
    return {fragment.GetPosition(), fragment.GetSize(), fragment.GetHash()};
}

} // namespace

std::wstring Fragment::GetName() const
{
    return m_node.GetStringAttribute(L"Name");
}

std::wstring Fragment::GetHash() const
{
    return m_node.GetStringAttribute(L"Hash");
}

uint64_t Fragment::GetSize() const
{
    return m_node.GetULongLongAttribute(L"Size");
}

uint64_t Fragment::GetPosition() const
{
    return m_node.GetULongLongAttribute(L"FilePos");
}

FragmentState Fragment::GetState() const
{
    const auto state = FragmentState(m_node.GetLongAttributeOr(StateKey, 0));
    return state >= FragmentState::GivenUp && state <= FragmentState::Written ? state : FragmentState::Missing;
}

void Fragment::SetState(FragmentState state)
{
    m_node.SetLongAttribute(StateKey, int32_t(state));
}

bool Fragment::NeedsRecheck() const
{
    return m_node.GetBoolAttributeOr(RecheckKey, false);
}

void Fragment::SetNeedsRecheck(bool needed)
{
    if (needed)
        m_node.SetBoolAttribute(RecheckKey, true);
    else
        m_node.RemoveAttribute(RecheckKey);
}

uint32_t Fragment::GetErrorCount() const
{
    return m_node.GetULongAttributeOr(ErrorCountKey, 0);
}

void Fragment::SetErrorCount(uint32_t count)
{
    m_node.SetULongAttribute(ErrorCountKey, count);
}

void Fragment::ClearErrorCount()
{
    m_node.RemoveAttribute(ErrorCountKey);
}

uint32_t Fragment::GetTimeoutCount() const
{
    return m_node.GetULongAttributeOr(TimeoutCountKey, 0);
}

void Fragment::SetTimeoutCount(uint32_t count)
{
    m_node.SetULongAttribute(TimeoutCountKey, count);
}

Package Package::MakeWithoutList()
{
    Package package;
    package.m_root = make_node(L"Package");
    return package;
}

bool Package::HasList() const
{
    return m_root.HasAttribute(ImageNameKey);
}

Package Package::LoadXML(const std::wstring& path)
{
    const std::vector<HVNodePtr> nodes = LoadNodesFromFile(path);
    Package package;
    if (nodes.size() == 1)
        package.m_root = nodes.front();
    return package;
}

void Package::SaveXML(const std::wstring& path) const
{
    SaveNodesToFile(path, {&m_root, 1});
}

std::wstring Package::GetImageName() const
{
    return m_root.GetStringAttribute(ImageNameKey);
}

std::wstring Package::GetImageHash() const
{
    return m_root.GetStringAttribute(L"ImageHash");
}

uint64_t Package::GetImageSize() const
{
    return m_root.GetULongLongAttribute(L"ImageSize");
}

std::vector<Fragment> Package::GetFragments() const
{
    std::vector<Fragment> fragments;
    if (!m_root)
        return fragments;
    m_root.ForEachChild([&](const HVNodePtr& child) {
        if (child.GetType() == FragmentType)
            fragments.emplace_back(child);
    });
    return fragments;
}

void Package::CheckAttributes() const
{
    GetImageHash();
    GetImageSize();
    for (const Fragment& fragment : GetFragments())
        GetContent(fragment);
}

bool Package::HasArrived() const
{
    const std::vector<Fragment> fragments = GetFragments();
    return std::ranges::any_of(fragments, [](const Fragment& fragment) {
        return fragment.GetState() >= FragmentState::Downloaded || fragment.NeedsRecheck();
    });
}

PackageState Package::GetState() const
{
    return PackageState(m_root.GetLongAttributeOr(StateKey, 0));
}

void Package::SetState(PackageState state)
{
    m_root.SetLongAttribute(StateKey, int32_t(state));
}

DownloadMode Package::GetMode() const
{
    return DownloadMode(m_root.GetLongAttributeOr(ModeKey, 0));
}

void Package::SetMode(DownloadMode mode)
{
    m_root.SetLongAttribute(ModeKey, int32_t(mode));
}

std::wstring Package::GetListURL() const
{
    return m_root.GetStringAttribute(ListURLKey);
}

void Package::SetListURL(const std::wstring& url)
{
    m_root.SetStringAttribute(ListURLKey, url);
}

std::wstring Package::GetDestFolder() const
{
    return m_root.GetStringAttribute(DestFolderKey);
}

void Package::SetDestFolder(const std::wstring& folder)
{
    m_root.SetStringAttribute(DestFolderKey, folder);
}

ImageRecord Package::GetImageRecord() const
{
    return {.changed = m_root.GetBoolAttributeOr(ImageChangedKey, ImageRecord().changed),
            .creationTime = m_root.GetOptionalULongLongAttribute(ImageCreationTimeKey).value_or(0),
            .writeTime = m_root.GetOptionalULongLongAttribute(ImageWriteTimeKey).value_or(0)};
}

void Package::SetImageRecord(const ImageRecord& record)
{
    m_root.SetBoolAttribute(ImageChangedKey, record.changed);
    m_root.SetULongLongAttribute(ImageCreationTimeKey, record.creationTime);
    m_root.SetULongLongAttribute(ImageWriteTimeKey, record.writeTime);
}

void Package::InheritProgress(const Package& older)
{
    SetImageRecord(older.GetImageRecord());
    std::map<FragmentContent, Fragment> known;
    for (const Fragment& fragment : older.GetFragments())
        known.emplace(GetContent(fragment), fragment);
    for (Fragment& fragment : GetFragments()) {
        const auto same = known.find(GetContent(fragment));
        if (same == known.end())
            continue;
        fragment.SetState(same->second.GetState());
        fragment.SetNeedsRecheck(same->second.NeedsRecheck());
    }
}
