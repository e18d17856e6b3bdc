#pragma once
// Writes small EMF and WMF files, record by record.
//
//     EmfWriter file(40, 30);         // pixels, at 96 to the inch
//     file.Add(43, {0, 0, 20, 10});   // RECTANGLE
//     image.Load(file.Finish());

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

using FileBytes = std::vector<std::byte>;

template <typename Number>
void Append(FileBytes& bytes, Number number)
{
    const auto* const start = reinterpret_cast<const std::byte*>(&number);
    bytes.insert(bytes.end(), start, start + sizeof number);
}

class EmfWriter {
public:
    EmfWriter(int width, int height)
    {
        const auto hundredths = [](int pixels) { return int32_t(std::lround(pixels * 2540.0 / 96)); };
        Add(1, {0,
                0,
                width - 1,
                height - 1,
                0,
                0,
                hundredths(width),
                hundredths(height),
                0x464D4520,
                0x10000,
                0,
                0,
                0,
                0,
                0,
                0,
                9600,
                9600,
                2540,
                2540});
    }

    // `data` follows the numbers, filled up to whole ones.
    void Add(uint32_t type, const std::vector<int32_t>& numbers = {}, const FileBytes& data = {})
    {
        constexpr size_t unit = sizeof(int32_t);
        const size_t padding = (unit - data.size() % unit) % unit;
        Append(m_file, type);
        Append(m_file, uint32_t((2 + numbers.size()) * unit + data.size() + padding));
        for (const int32_t number : numbers)
            Append(m_file, number);
        m_file.insert(m_file.end(), data.begin(), data.end());
        m_file.resize(m_file.size() + padding);
    }
    // Creates the object and selects it.
    void Pen(int32_t color, int32_t width = 1, int32_t style = 0)
    {
        Add(38, {++m_object, style, width, 0, color});
        Add(37, {m_object});
    }
    void Brush(int32_t color, int32_t style = 0, int32_t hatch = 0)
    {
        Add(39, {++m_object, style, color, hatch});
        Add(37, {m_object});
    }
    void NoPen() { Add(37, {int32_t(0x80000008)}); }
    void NoBrush() { Add(37, {int32_t(0x80000005)}); }
    void Font(int32_t height, int32_t angle = 0, int32_t weight = 400, int32_t charset = 0)
    {
        std::u16string face(u"Segoe UI");
        face.resize(32);
        FileBytes data;
        for (const char16_t character : face)
            Append(data, character);
        Add(82, {++m_object, height, 0, angle, 0, weight, charset << 24, 0}, data);
        Add(37, {m_object});
    }
    void Text(int32_t x, int32_t y, std::u16string_view text, const std::vector<int32_t>& widths = {})
    {
        constexpr int32_t textPlace = 76;
        const auto count = int32_t(text.size());
        FileBytes data;
        for (const char16_t character : text)
            Append(data, character);
        data.resize((data.size() + 3) / 4 * 4);
        const int32_t widthsPlace = widths.empty() ? 0 : textPlace + int32_t(data.size());
        for (const int32_t width : widths)
            Append(data, width);
        Add(84, {0, 0, 0, 0, 1, 0, 0, x, y, count, textPlace, 0, 0, 0, 0, 0, widthsPlace}, data);
    }

    FileBytes Finish()
    {
        Add(14, {0, 0, 20});
        return m_file;
    }

private:
    FileBytes m_file;
    int32_t m_object = 0;
};

class WmfWriter {
public:
    // With a placeable header when there are units for an inch.
    WmfWriter(int16_t width, int16_t height, uint16_t unitsInInch)
    {
        if (unitsInInch != 0) {
            Append(m_file, uint32_t(0x9AC6CDD7));
            for (const int16_t number : {int16_t(0), int16_t(0), int16_t(0), width, height, int16_t(unitsInInch),
                                         int16_t(0), int16_t(0), int16_t(0)})
                Append(m_file, number);
        }
        for (const uint16_t number : {1, 9, 0x300, 0, 0, 10, 100, 0, 0})
            Append(m_file, number);
    }

    void Add(uint16_t type, const std::vector<int>& numbers = {}, const FileBytes& data = {})
    {
        Append(m_file, uint32_t(3 + numbers.size() + data.size() / 2));
        Append(m_file, type);
        for (const int number : numbers)
            Append(m_file, int16_t(number));
        m_file.insert(m_file.end(), data.begin(), data.end());
    }

    FileBytes Finish()
    {
        Add(0);
        return m_file;
    }

private:
    FileBytes m_file;
};

// A bitmap with 32 bits for each pixel: its header, and rows from the bottom up.
inline FileBytes BitmapHeader(int32_t width, int32_t height)
{
    FileBytes header;
    for (const int32_t number : {40, width, height, 0x200001, 0, 0, 0, 0, 0, 0})
        Append(header, number);
    return header;
}
