#pragma once
// Typed views of a package's download list. The progress file is the same node tree with the states added.
//
// A view is a pointer: its copies share one node, which any thread may read and change. Reading an attribute that a
// list must have throws HRX when it is missing.

#include "general/datalayer/hvnodeptr.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadstatus.h"

#include <cstdint>
#include <string>
#include <vector>

enum class FragmentState : int32_t {
    GivenUp = -1,
    Missing = 0,
    Downloading = 1,
    Downloaded = 2, // its file is in the working folder
    Verified = 3,
    Written = 4, // into the image
};

enum class PackageState : int32_t {
    ListDoubtful = 0, // the site's files do not match the list, which must be fetched again
    ListLoaded = 1,
    AllWritten = 2,
    Verified = 4,
};

// What the progress file tells of the image. Only ImageClaim interprets it.
struct ImageRecord {
    bool changed = true;       // by the download; so in a progress file that does not tell, as older versions wrote it
    uint64_t creationTime = 0; // of the file that this is about; 0 when it is not known
    uint64_t writeTime = 0;    // when the download last wrote it; 0 while it may still write
};

class Fragment {
public:
    Fragment() = default;
    explicit Fragment(HVNodePtr node) : m_node(std::move(node)) {}

    std::wstring GetName() const; // of its file, on the site and in the working folder
    std::wstring GetHash() const;
    uint64_t GetSize() const;
    uint64_t GetPosition() const; // in the image

    FragmentState GetState() const; // Missing for an unknown value
    void SetState(FragmentState state);
    // Set for a fragment that was written into an image which then failed its check. It is probably still intact.
    bool NeedsRecheck() const;
    void SetNeedsRecheck(bool needed);

    uint32_t GetErrorCount() const;
    void SetErrorCount(uint32_t count);
    void ClearErrorCount();
    uint32_t GetTimeoutCount() const;
    void SetTimeoutCount(uint32_t count);

private:
    HVNodePtr m_node;
};

class Package {
public:
    Package() = default;
    explicit operator bool() const { return bool(m_root); }

    // Stands for a download whose list has not arrived yet. It has no image and no fragments.
    static Package MakeWithoutList();
    bool HasList() const;

    // Returns an empty package unless the file has exactly one top node. Throws HRX when it cannot be read.
    static Package LoadXML(const std::wstring& path);
    void SaveXML(const std::wstring& path) const;

    std::wstring GetImageName() const;
    std::wstring GetImageHash() const;
    uint64_t GetImageSize() const;
    std::vector<Fragment> GetFragments() const; // none for an empty package
    void CheckAttributes() const;               // throws HRX unless every size, position and hash can be read
    bool HasArrived() const;                    // true when at least one fragment is on the disk

    PackageState GetState() const;
    void SetState(PackageState state);
    DownloadMode GetMode() const;
    void SetMode(DownloadMode mode);
    std::wstring GetListURL() const;
    void SetListURL(const std::wstring& url);
    std::wstring GetDestFolder() const;
    void SetDestFolder(const std::wstring& folder);
    ImageRecord GetImageRecord() const;
    void SetImageRecord(const ImageRecord& record);

    // Takes over what is known of the image from an older list of the same image, and the progress of the fragments
    // that have the same digest, position and size there.
    void InheritProgress(const Package& older);

private:
    HVNodePtr m_root;
};
