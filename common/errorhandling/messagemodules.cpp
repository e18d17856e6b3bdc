#include "common/errorhandling/messagemodules.h"

#include "common/errorhandling/errorhandling.h"
#include "common/errorhandling/globalsettings.h"
#include "common/helpers/modulepaths.h"
#include "common/helpers/paths.h"
#include "common/helpers/strings.h"

#include <algorithm>
#include <memory>

namespace {

std::wstring MessagePath(const std::wstring& name, bool besideThisModule)
{
    const bool bare = name.find_first_of(L"\\/") == name.npos;
    return bare && besideThisModule ? GetModuleFolder(GetCurrentModule()) + name : name;
}

} // namespace

MessageModules::MessageModules(const std::wstring& ownFiles, const std::wstring& fallbackFiles)
{
    try {
        LoadFiles(ownFiles, true, m_own);
        LoadFiles(fallbackFiles, false, m_fallback);
    } catch (...) {
        LogCurrentException(L"Loading error message module(s)");
    }
}

MessageModules::~MessageModules()
{
    for (const List& list : {m_own, m_fallback})
        for (const HMODULE module : list)
            if (module)
                FreeLibrary(module);
}

const MessageModules* MessageModules::Get()
{
    static thread_local bool loading = false;
    struct Loading {
        Loading() { loading = true; }
        ~Loading() { loading = false; }
    };
    if (loading)
        return nullptr;
    static const MessageModules* const modules = [] {
        const Loading mark;
        // Never destroyed: error texts are needed until the process exits.
        return new MessageModules(GetGlobalSetting(L"ErrorHandling", L"MessageFile", L"CoreErrorMessages.dll"),
                                  GetGlobalSetting(L"ErrorHandling", L"FallbackMessageFile"));
    }();
    return modules;
}

void MessageModules::LoadFiles(const std::wstring& names, bool besideThisModule, List& list)
{
    // A folder name may contain a list separator, so first try the whole text as one file name.
    if (const std::wstring whole = MessagePath(names, besideThisModule); FileExists(whole))
        return LoadFile(whole, list);
    for (const std::wstring& name : SplitString(names, L",|;", SplitSkipEmpty))
        LoadFile(MessagePath(name, besideThisModule), list);
}

void MessageModules::LoadFile(const std::wstring& path, List& list)
{
    HMODULE module = LoadLibraryExW(path.c_str(), LOAD_LIBRARY_AS_IMAGE_RESOURCE | LOAD_LIBRARY_AS_DATAFILE);
    if (!module) {
        const HRES error = GetLastError();
        LOG(ERR, L"Loading errormsg module '" << path << L"' failed: " << error);
        return;
    }
    const auto slot = std::find(list.begin(), list.end(), nullptr);
    if (slot != list.end()) {
        *slot = module;
    } else {
        LOG(ERR, L"Loading errormsg module '" << path << L"' failed: No more slots");
        FreeLibrary(module);
    }
}

std::wstring MessageModules::FindText(const List& list, DWORD code)
{
    for (const HMODULE module : list) {
        if (!module)
            break;
        wchar_t* text = nullptr;
        FormatMessageW(FORMAT_MESSAGE_ALLOCATE_BUFFER | FORMAT_MESSAGE_IGNORE_INSERTS | FORMAT_MESSAGE_FROM_HMODULE,
                       module, code, GetUserDefaultLangID(), &text);
        const std::unique_ptr<wchar_t, decltype(&LocalFree)> owned(text, &LocalFree);
        if (text)
            return text;
    }
    return {};
}
