#include "tools/appliancedownloader/downloaderui/wizardentry.h"

#include "common/zri/windows/application_host.h"
#include "platform/environment.h"
#include "tools/appliancedownloader/downloaderui/wizard/downloadmanagerwnd.h"

#include <memory>

int RunWizard(const std::wstring& layoutPath)
{
    ZRILibrary::ApplicationHost host;
    SetEnvironmentVariableW(L"VLN_ISWIN64", L"x86"); // "x64" would mean a 32-bit program on a 64-bit system
    const auto window = std::make_shared<CDownloadManagerWnd>();
    window->Open(layoutPath);
    return host.Run();
}
