// gallery [PAGE [SCREENSHOT.png]]: opens the gallery, or saves a picture of one page and ends.

#include "common/errorhandling/errorhandling.h"
#include "platform/text.h"
#include "tests/gallery/gallery.h"
#include "tests/zri/support/scene.h"

#include <iostream>

int main(int argc, char** argv)
{
    try {
        Scene scene;
        const auto window = std::make_shared<GalleryWindow>();
        window->ShowPage(argc > 1 ? WideFromUtf8(argv[1]) : GalleryPage::All().begin()->first);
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
        std::cerr << Utf8FromWide(FormatErrorText(ReportCurrentException())) << "\nThe pages are:\n";
        for (const auto& page : GalleryPage::All())
            std::cerr << "  " << Utf8FromWide(page.first) << "\n";
        return 1;
    }
}
