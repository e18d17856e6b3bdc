#pragma once
// The character sets of documents that are not in Unicode.

#include <QStringConverter>

namespace QtLayer {

constexpr int WesternCodePage = 1252;
constexpr int MacCodePage = 10000;

// Returns the code page of a font's character set; 0 for one that does not say.
int CodePageOfCharset(int charset);

class CodePageDecoder {
public:
    // Returns nothing for the first byte of a character that has two.
    QString Decode(char byte, int codePage);
    bool IsInsideCharacter() const { return m_insideCharacter; }

private:
    QStringDecoder m_decoder;
    int m_codePage = 0;
    bool m_insideCharacter = false;
};

} // namespace QtLayer
