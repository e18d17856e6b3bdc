// A full repaint of the program's window: 864 by 560 pixels with 100 texts, through a paint buffer. It has to stay
// under 8 ms, or a moving progress bar costs more than the download.

#include "platform/image.h"

#include <benchmark/benchmark.h>

#include <string>

namespace {

constexpr RECT Window{0, 0, 864, 560};

void PaintPage(HDC context, const CImage& icon)
{
    FillRect(context, &Window, SystemColorBrush(COLOR_WINDOW));
    SetBkMode(context, TRANSPARENT);
    for (int item = 0; item < 100; ++item) {
        const int x = item % 4 * 216;
        const int y = item / 4 * 22;
        const std::wstring text = L"Package " + std::to_wstring(item) + L": 1,234 MB of 5 GB";
        RECT area{x + 20, y, x + 210, y + 22};
        const int saved = SaveDC(context);
        IntersectClipRect(context, x, y, x + 216, y + 22);
        icon.Draw(context, {x, y + 3, x + 16, y + 19}, {0, 0, 16, 16});
        SetTextColor(context, RGB(40, 40, 40));
        DrawTextExW(context, text.c_str(), -1, &area, DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | DT_NOPREFIX);
        RestoreDC(context, saved);
    }
}

void FullRepaint(benchmark::State& state)
{
    CImage window;
    window.Create(Window.right, Window.bottom);
    CImage icon;
    icon.Create(16, 16, CImage::createAlphaChannel);
    BufferedPaintInit();
    for (auto _ : state) {
        HDC buffer = nullptr;
        const HPAINTBUFFER paint = BeginBufferedPaint(window.GetDC(), &Window, BPBF_COMPATIBLEBITMAP, nullptr, &buffer);
        PaintPage(buffer, icon);
        EndBufferedPaint(paint, TRUE);
    }
    BufferedPaintUnInit();
}
BENCHMARK(FullRepaint)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
