#pragma once
// A white image to draw on, whose pixels tests can inspect.

#include "platform/image.h"

#include <algorithm>
#include <string>

class Canvas {
public:
    Canvas(int width, int height) : m_width(width), m_height(height)
    {
        m_image.Create(width, height);
        Clear();
    }

    HDC Context() { return m_image.GetDC(); }
    COLORREF Pixel(int x, int y) const { return m_image.GetPixel(x, y); }

    void Clear()
    {
        const RECT all{0, 0, m_width, m_height};
        FillRect(Context(), &all, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
    }

    // Returns the bounding rectangle of all pixels that are not white; empty if there are none.
    RECT Drawn() const
    {
        RECT drawn{m_width, m_height, 0, 0};
        for (int y = 0; y < m_height; ++y) {
            for (int x = 0; x < m_width; ++x) {
                if (Pixel(x, y) != RGB(255, 255, 255))
                    drawn = {std::min(drawn.left, x), std::min(drawn.top, y), std::max(drawn.right, x + 1),
                             std::max(drawn.bottom, y + 1)};
            }
        }
        return drawn.right == 0 ? RECT{} : drawn;
    }

private:
    int m_width;
    int m_height;
    CImage m_image;
};

inline void Fill(HDC context, RECT area, COLORREF color)
{
    const HBRUSH brush = CreateSolidBrush(color);
    FillRect(context, &area, brush);
    DeleteObject(brush);
}

constexpr COLORREF Red = RGB(255, 0, 0);
constexpr COLORREF Green = RGB(0, 255, 0);
constexpr COLORREF Blue = RGB(0, 0, 255);
constexpr COLORREF White = RGB(255, 255, 255);

// "left,top,right,bottom", for readable failure messages.
inline std::string Text(const RECT& rect)
{
    return std::to_string(rect.left) + "," + std::to_string(rect.top) + "," + std::to_string(rect.right) + "," +
           std::to_string(rect.bottom);
}
