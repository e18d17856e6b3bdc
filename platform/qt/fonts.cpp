#include "platform/qt/fonts.h"

#include <QFontInfo>

#include <algorithm>
#include <cmath>

namespace QtLayer {

namespace {

constexpr int MessageFontSize = 12;

// The interface is designed for this face, in three weights. If it is missing, the first installed substitute is used;
// the substitutes are ordered by how closely their widths match.
constexpr const wchar_t* DesignFace = L"Segoe UI";
const QStringList& Substitutes()
{
    static const QStringList families{"Segoe UI",  "Roboto",    "Liberation Sans", "Arimo",
                                      "Open Sans", "Noto Sans", "DejaVu Sans"};
    return families;
}

// Every substitute uses the line height of the design face, so layouts keep their heights on every machine.
constexpr double DesignAscent = 1.079;
constexpr double DesignLineHeight = 1.330;

struct FaceName {
    QStringList families;
    int weight = 0; // the face's own weight; 0: as requested
    bool designed = false;
};

// Returns the requested family if it is installed, otherwise what the system replaces it by. Drops the foundry that Qt
// adds to some names, as in "Nimbus Roman [urw]": it finds such a name only at the start of a list.
QString SystemFamily(const QString& requested)
{
    return QFontInfo(QFont(requested)).family().section(" [", 0, 0);
}

// For well-known faces the system has substitutes of the same widths. A face that it does not know gets the design's
// substitutes, not the system's general default.
QStringList FamiliesFor(const QString& requested)
{
    static const QString general = SystemFamily("sans-serif");
    const QString family = SystemFamily(requested);
    return (family == general ? QStringList(requested) : QStringList{requested, family}) + Substitutes();
}

FaceName FindFace(const std::wstring& name)
{
    const std::wstring design = DesignFace;
    if (!name.empty() && name.compare(0, design.size(), design) != 0)
        return {FamiliesFor(QString::fromStdWString(name))};
    const std::wstring variant = name.size() > design.size() ? name.substr(design.size() + 1) : std::wstring();
    const int weight = variant == L"Light" ? FW_LIGHT : variant == L"Semibold" ? FW_SEMIBOLD : 0;
    return {Substitutes(), weight, true};
}

int PixelSize(LONG height)
{
    if (height == 0)
        return MessageFontSize;
    return height < 0 ? -height : std::max(1, int(std::lround(height / DesignLineHeight)));
}

QFont MakeFont(const LOGFONTW& description, const FaceName& face)
{
    constexpr BYTE NoAntialiasing = 3;
    QFont font;
    font.setFamilies(face.families);
    font.setPixelSize(PixelSize(description.lfHeight));
    const int asked = description.lfWeight > 0 ? std::min(description.lfWeight, 1000) : FW_NORMAL;
    font.setWeight(QFont::Weight(face.weight && asked == FW_NORMAL ? face.weight : asked));
    font.setItalic(description.lfItalic);
    font.setUnderline(description.lfUnderline);
    font.setStrikeOut(description.lfStrikeOut);
    font.setKerning(true);
    if (description.lfQuality == NoAntialiasing)
        font.setStyleStrategy(QFont::NoAntialias);
    return font;
}

std::wstring NameOf(const LOGFONTW& description)
{
    return std::wstring(description.lfFaceName, wcsnlen(description.lfFaceName, LF_FACESIZE));
}

} // namespace

const FontObject::Face& FontObject::GetFace() const
{
    std::call_once(m_once, [this] {
        EnsureQtApplication();
        const FaceName name = FindFace(NameOf(m_description));
        const QFont font = MakeFont(m_description, name);
        const QFontMetricsF metrics(font);
        const double size = font.pixelSize();
        const int ascent = int(std::lround(name.designed ? size * DesignAscent : metrics.ascent()));
        const int height = int(std::lround(name.designed ? size * DesignLineHeight : metrics.height()));
        m_face.emplace(
            Face{font, metrics, ascent, height, int(std::lround(metrics.leading())), metrics.averageCharWidth() * 8});
    });
    return *m_face;
}

double FontObject::Face::WidthOf(const QString& text) const
{
    constexpr qsizetype LongestText = 500;
    constexpr qsizetype MostTexts = 500;
    static std::mutex mutex;

    if (text.size() > LongestText)
        return metrics.horizontalAdvance(text);
    const std::lock_guard lock(mutex);
    if (const auto known = knownWidths.constFind(text); known != knownWidths.cend())
        return *known;
    if (knownWidths.size() >= MostTexts)
        knownWidths.clear();
    return knownWidths[text] = metrics.horizontalAdvance(text);
}

LOGFONTW MessageFont()
{
    LOGFONTW font{};
    font.lfHeight = -MessageFontSize;
    font.lfWeight = FW_NORMAL;
    std::wcsncpy(font.lfFaceName, DesignFace, LF_FACESIZE - 1);
    return font;
}

} // namespace QtLayer
