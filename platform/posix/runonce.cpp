#include "platform/posix/runonce.h"

#include "platform/files.h"
#include "platform/posix/registrystore.h"
#include "platform/registry.h"
#include "platform/shell.h"
#include "platform/text.h"

#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <unistd.h>

namespace {

constexpr std::wstring_view runOnceKey = L"HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\RunOnce";

// Keeps letters and digits, and escapes other bytes as "_XX". Folds case, because value names are case-insensitive.
std::string FileNameFor(std::wstring_view valueName)
{
    std::wstring folded(valueName);
    for (wchar_t& character : folded)
        character = LowerInvariant(character);
    std::wstring name;
    for (const char byte : Utf8FromWide(folded)) {
        if ((byte >= 'a' && byte <= 'z') || (byte >= '0' && byte <= '9'))
            name += wchar_t(byte);
        else
            name += FormatText(L"_%02X", uint8_t(byte));
    }
    return Utf8FromWide(name);
}

std::string LinkFolder()
{
    return RegistryFolder() + "/runonce/";
}

std::string EntryFolder()
{
    return GetConfigFolder() + "/autostart";
}

std::string EntryFile(const std::string& name)
{
    return EntryFolder() + "/velnora-" + name + ".desktop";
}

// The desktop unquotes a command twice: as a string in the file, then as a command line in which "%" is special.
std::string QuoteCommand(std::string_view path)
{
    std::string quoted = "\"";
    for (const char byte : path) {
        if (byte == '\\')
            quoted += "\\\\\\";
        else if (byte == '"' || byte == '`' || byte == '$')
            quoted += "\\\\";
        else if (byte == '%')
            quoted += '%';
        quoted += byte;
    }
    return quoted + '"';
}

DWORD Remove(const std::string& file)
{
    return unlink(file.c_str()) == 0 || errno == ENOENT ? DWORD(ERROR_SUCCESS) : Win32FromErrno(errno);
}

DWORD RemoveStart(const std::string& name)
{
    const DWORD error = Remove(EntryFile(name));
    return error != ERROR_SUCCESS ? error : Remove(LinkFolder() + name);
}

// A link and an entry that are right already stay: a full disk does not take a start that is registered.

DWORD SetLink(const std::string& link, const std::string& target)
{
    std::error_code missing;
    if (std::filesystem::read_symlink(link, missing) == target)
        return ERROR_SUCCESS;
    const std::string fresh = link + ".new";
    const DWORD error = Remove(fresh); // a crash may have left it
    if (error != ERROR_SUCCESS)
        return error;
    const bool replaced = symlink(target.c_str(), fresh.c_str()) == 0 && rename(fresh.c_str(), link.c_str()) == 0;
    return replaced ? DWORD(ERROR_SUCCESS) : Win32FromErrno(errno);
}

DWORD SetEntry(const std::string& name)
{
    const std::string content =
        "[Desktop Entry]\nType=Application\nName=" + name +
        "\nComment=Goes on with an unfinished download\nExec=" + QuoteCommand(LinkFolder() + name) + "\n";
    std::string old;
    if (ReadWholeFile(PathFromLocal(EntryFile(name)).c_str(), old) && old == content)
        return ERROR_SUCCESS;
    return ReplaceWholeFile(EntryFile(name), content);
}

} // namespace

bool IsRunOnceKey(std::wstring_view key)
{
    return EqualNoCase(key, runOnceKey);
}

DWORD AddAutostart(std::wstring_view valueName, std::wstring_view program)
{
    const std::string target = LocalPath(program);
    if (!target.starts_with('/'))
        return ERROR_PATH_NOT_FOUND;
    const std::string name = FileNameFor(valueName);
    for (const std::string& folder : {LinkFolder(), EntryFolder()}) {
        const DWORD error = CreatePrivateFolders(folder);
        if (error != ERROR_SUCCESS)
            return error;
    }
    const DWORD error = SetLink(LinkFolder() + name, target);
    return error != ERROR_SUCCESS ? error : SetEntry(name);
}

DWORD RemoveAutostart(std::wstring_view valueName)
{
    return RemoveStart(FileNameFor(valueName));
}

bool TakeBackAutostart(std::string_view startedAs)
{
    const std::string folder = LinkFolder();
    if (!startedAs.starts_with(folder) || startedAs.find('/', folder.size()) != startedAs.npos)
        return false;
    const std::string name(startedAs.substr(folder.size()));
    const DWORD error = RemoveStart(name);
    const DWORD changed = ChangeRegistry([&name](RegistryDocument& document) {
        for (const RegistryDocument::Entry& value : document.Values(runOnceKey)) {
            if (FileNameFor(value.name) == name)
                document.RemoveValue(runOnceKey, value.name);
        }
        return ERROR_SUCCESS;
    });
    return error == ERROR_SUCCESS && changed == ERROR_SUCCESS;
}
