#include "platform/qt/controls/codepages.h"

#include "platform/controls.h"

#include <map>
#include <string>
#include <utility>

namespace QtLayer {

namespace {

std::string NameOf(int codePage)
{
    constexpr int firstOfWindows = 874;
    if (codePage == MacCodePage)
        return "macintosh";
    if (codePage == CP_UTF8)
        return "UTF-8";
    return (codePage < firstOfWindows ? "ibm-" : "windows-") + std::to_string(codePage);
}

} // namespace

int CodePageOfCharset(int charset)
{
    static const std::map<int, int> codePages{
        {0, WesternCodePage}, {77, MacCodePage}, {128, 932},  {129, 949},  {134, 936},  {136, 950},
        {161, 1253},          {162, 1254},       {163, 1258}, {177, 1255}, {178, 1256}, {186, 1257},
        {204, 1251},          {222, 874},        {238, 1250}, {255, 437},
    };
    const auto codePage = codePages.find(charset);
    return codePage != codePages.end() ? codePage->second : 0;
}

QString CodePageDecoder::Decode(char byte, int codePage)
{
    if (std::exchange(m_codePage, codePage) != codePage) {
        m_decoder = QStringDecoder(NameOf(codePage).c_str());
        if (!m_decoder.isValid())
            m_decoder = QStringDecoder(QStringDecoder::Latin1);
    }
    const QString text = m_decoder.decode(QByteArrayView(&byte, 1));
    m_insideCharacter = text.isEmpty();
    return text;
}

} // namespace QtLayer
