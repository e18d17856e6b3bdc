// gallery [PAGE [SCREENSHOT.png]]: opens the gallery, or saves a picture of one page and ends.

#include "common/errorhandling/errorhandling.h"
#include "platform/text.h"
#include "tests/gallery/gallery.h"
#include "tests/zri/support/scene.h"

#include <iostream>

namespace {

void PrintUsage(std::ostream& stream)
{
    stream << "gallery [PAGE [SCREENSHOT.png]]\nThe pages are:\n";
    for (const auto& page : GalleryPage::All())
        stream << "  " << Utf8FromWide(page.first) << "\n";
}

} // namespace

int main(int argc, char** argv)
{
    const std::wstring title = argc > 1 ? WideFromUtf8(argv[1]) : GalleryPage::All().begin()->first;
    if (title == L"--help") {
        PrintUsage(std::cout);
        return 0;
    }
    if (!GalleryPage::All().contains(title)) {
        std::cerr << "There is no page '" << argv[1] << "'.\n";
        PrintUsage(std::cerr);
        return 2;
    }
    try {
        Scene scene;
        const auto window = std::make_shared<GalleryWindow>();
        window->ShowPage(title);
        SetWindowTextW(window->get_hwnd(), L"ZRI gallery");
        scene.Show(window);
        if (argc > 2) {
            scene.SaveScreenshot(argv[2]);
            return 0;
        }
        CMessageLoop& loop = scene.MessageLoop();
        for (MSG message; window->is_window() && loop.RunOnce(message);) {
        }
        return 0;
    } catch (...) {
        std::cerr << Utf8FromWide(CurrentExceptionText().Format(ErrorTextDescriptionOnly)) << "\n";
        return 1;
    }
}
