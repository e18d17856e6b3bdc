// FormatText. Every log line passes through here, so the text is assembled on the stack and copied once into the
// result.

#include "platform/text.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cwchar>

namespace {

class TextBuilder {
public:
    void Add(wchar_t character)
    {
        if (m_used == std::size(m_buffer))
            Flush();
        m_buffer[m_used++] = character;
    }

    void Add(std::wstring_view text)
    {
        if (text.size() > std::size(m_buffer) - m_used) {
            Flush();
            m_text.append(text);
        } else {
            wmemcpy(m_buffer + m_used, text.data(), text.size());
            m_used += text.size();
        }
    }

    void Add(std::string_view ascii)
    {
        if (ascii.size() > std::size(m_buffer) - m_used) {
            Flush();
            m_text.append(ascii.begin(), ascii.end());
        } else {
            std::copy(ascii.begin(), ascii.end(), m_buffer + m_used);
            m_used += ascii.size();
        }
    }

    void Fill(wchar_t character, int count)
    {
        for (; count > 0; --count)
            Add(character);
    }

    std::wstring Take()
    {
        if (m_text.empty())
            return std::wstring(m_buffer, m_used);
        Flush();
        return std::move(m_text);
    }

private:
    void Flush()
    {
        m_text.append(m_buffer, m_used);
        m_used = 0;
    }

    wchar_t m_buffer[512];
    size_t m_used = 0;
    std::wstring m_text;
};

enum class ArgumentSize { Default, Char, Short, Long, Bits64, Wide };

// One "%..." of a format.
struct Directive {
    bool left = false;
    bool plus = false;
    bool blank = false;
    bool alternate = false;
    bool zeros = false;
    int width = 0;
    int precision = -1; // none given
    ArgumentSize size = ArgumentSize::Default;
    wchar_t type = 0;
};

class Formatter {
public:
    Formatter(const wchar_t* format, va_list arguments) : m_format(format) { va_copy(m_arguments, arguments); }
    ~Formatter() { va_end(m_arguments); }
    Formatter(const Formatter&) = delete;
    Formatter& operator=(const Formatter&) = delete;

    std::wstring Run()
    {
        while (*m_format != 0) {
            const wchar_t* start = m_format;
            while (*m_format != 0 && *m_format != L'%')
                ++m_format;
            m_output.Add(std::wstring_view(start, size_t(m_format - start)));
            if (*m_format == 0)
                break;
            start = m_format++;
            const Directive directive = ReadDirective();
            // An invalid directive is copied unchanged.
            if (!Write(directive))
                m_output.Add(std::wstring_view(start, size_t(m_format - start)));
        }
        return m_output.Take();
    }

private:
    bool Skip(wchar_t character)
    {
        if (*m_format != character)
            return false;
        ++m_format;
        return true;
    }

    int ReadCount()
    {
        if (Skip(L'*'))
            return va_arg(m_arguments, int);
        int count = 0;
        for (; *m_format >= L'0' && *m_format <= L'9'; ++m_format)
            count = std::min(count, 100'000) * 10 + int(*m_format - L'0');
        return count;
    }

    Directive ReadDirective()
    {
        Directive directive;
        for (;; ++m_format) {
            if (*m_format == L'-')
                directive.left = true;
            else if (*m_format == L'+')
                directive.plus = true;
            else if (*m_format == L' ')
                directive.blank = true;
            else if (*m_format == L'#')
                directive.alternate = true;
            else if (*m_format == L'0')
                directive.zeros = true;
            else
                break;
        }
        directive.width = ReadCount();
        if (directive.width < 0) {
            directive.left = true;
            directive.width = directive.width == INT_MIN ? 0 : -directive.width;
        }
        if (Skip(L'.'))
            directive.precision = ReadCount();
        directive.size = ReadSize();
        if (*m_format != 0)
            directive.type = *m_format++;
        return directive;
    }

    ArgumentSize ReadSize()
    {
        switch (*m_format) {
        case L'l':
            ++m_format;
            return Skip(L'l') ? ArgumentSize::Bits64 : ArgumentSize::Long;
        case L'h':
            ++m_format;
            return Skip(L'h') ? ArgumentSize::Char : ArgumentSize::Short;
        case L'w':
            ++m_format;
            return ArgumentSize::Wide;
        case L'z':
        case L't':
        case L'j':
            ++m_format;
            return ArgumentSize::Bits64;
        case L'I':
            ++m_format;
            if (m_format[0] == L'3' && m_format[1] == L'2') {
                m_format += 2;
                return ArgumentSize::Long;
            }
            if (m_format[0] == L'6' && m_format[1] == L'4')
                m_format += 2;
            return ArgumentSize::Bits64;
        default:
            return ArgumentSize::Default;
        }
    }

    bool Write(const Directive& directive)
    {
        switch (directive.type) {
        case L's':
        case L'S':
            WriteText(directive);
            return true;
        case L'c':
        case L'C':
            WriteCharacter(directive);
            return true;
        case L'd':
        case L'i':
            WriteSigned(directive);
            return true;
        case L'u':
            WriteUnsigned(directive, ReadUnsigned(directive), 10);
            return true;
        case L'o':
            WriteUnsigned(directive, ReadUnsigned(directive), 8);
            return true;
        case L'x':
        case L'X':
            WriteUnsigned(directive, ReadUnsigned(directive), 16);
            return true;
        case L'p':
            WritePointer(directive);
            return true;
        case L'%':
            m_output.Add(L'%');
            return true;
        default:
            return false;
        }
    }

    static bool IsNarrow(const Directive& directive)
    {
        if (directive.size == ArgumentSize::Short || directive.size == ArgumentSize::Char)
            return true;
        return directive.size == ArgumentSize::Default && (directive.type == L'S' || directive.type == L'C');
    }

    void WriteText(const Directive& directive)
    {
        const size_t limit = directive.precision < 0 ? SIZE_MAX / sizeof(wchar_t) : size_t(directive.precision);
        if (IsNarrow(directive)) {
            const char* text = va_arg(m_arguments, const char*);
            if (text == nullptr)
                text = "(null)";
            const std::string_view whole(text, strnlen(text, limit));
            if (std::all_of(whole.begin(), whole.end(), [](char character) { return character > 0; }))
                WritePadded(directive, whole);
            else
                WritePadded(directive, std::wstring_view(WideFromUtf8(whole)));
        } else {
            const wchar_t* text = va_arg(m_arguments, const wchar_t*);
            if (text == nullptr)
                text = L"(null)";
            WritePadded(directive, std::wstring_view(text, wcsnlen(text, limit)));
        }
    }

    void WriteCharacter(const Directive& directive)
    {
        const int value = va_arg(m_arguments, int);
        const wchar_t character = IsNarrow(directive) ? wchar_t(uint8_t(value)) : wchar_t(value);
        WritePadded(directive, std::wstring_view(&character, 1));
    }

    template <typename Text>
    void WritePadded(const Directive& directive, Text text)
    {
        const int padding = int(std::max<int64_t>(0, directive.width - int64_t(text.size())));
        if (!directive.left)
            m_output.Fill(L' ', padding);
        m_output.Add(text);
        if (directive.left)
            m_output.Fill(L' ', padding);
    }

    void WriteSigned(const Directive& directive)
    {
        int64_t value = 0;
        if (directive.size == ArgumentSize::Bits64)
            value = va_arg(m_arguments, int64_t);
        else
            value = va_arg(m_arguments, int);
        if (directive.size == ArgumentSize::Short)
            value = int16_t(value);
        else if (directive.size == ArgumentSize::Char)
            value = int8_t(value);

        char digits[24];
        const uint64_t magnitude = value < 0 ? 0 - uint64_t(value) : uint64_t(value);
        char* end = std::to_chars(digits, std::end(digits), magnitude).ptr;
        WriteDigits(directive, Sign(directive, value < 0), std::string_view(digits, size_t(end - digits)));
    }

    uint64_t ReadUnsigned(const Directive& directive)
    {
        if (directive.size == ArgumentSize::Bits64)
            return va_arg(m_arguments, uint64_t);
        const unsigned value = va_arg(m_arguments, unsigned);
        if (directive.size == ArgumentSize::Short)
            return uint16_t(value);
        return directive.size == ArgumentSize::Char ? uint8_t(value) : value;
    }

    void WriteUnsigned(const Directive& directive, uint64_t value, int base)
    {
        const bool upperCase = directive.type == L'X' || directive.type == L'p';
        char digits[24];
        char* end = std::to_chars(digits, std::end(digits), value, base).ptr;
        if (upperCase)
            ToUpper(digits, end);
        std::string_view prefix;
        if (directive.alternate && value != 0 && base != 10)
            prefix = base == 8 ? "0" : upperCase ? "0X" : "0x";
        WriteDigits(directive, prefix, std::string_view(digits, size_t(end - digits)));
    }

    void WritePointer(Directive directive)
    {
        directive.precision = 2 * sizeof(void*);
        WriteUnsigned(directive, reinterpret_cast<uintptr_t>(va_arg(m_arguments, void*)), 16);
    }

    // The precision is the minimum number of digits, and it disables the "0" flag.
    void WriteDigits(const Directive& directive, std::string_view prefix, std::string_view digits)
    {
        if (directive.precision == 0 && digits == "0")
            digits = {};
        const int zeros = std::max(0, directive.precision - int(digits.size()));
        const int padding = std::max(0, directive.width - zeros - int(prefix.size() + digits.size()));
        const bool fillWithZeros = directive.zeros && directive.precision < 0 && !directive.left;
        if (!directive.left && !fillWithZeros)
            m_output.Fill(L' ', padding);
        m_output.Add(prefix);
        m_output.Fill(L'0', fillWithZeros ? padding : zeros);
        m_output.Add(digits);
        if (directive.left)
            m_output.Fill(L' ', padding);
    }

    static std::string_view Sign(const Directive& directive, bool negative)
    {
        return negative ? "-" : directive.plus ? "+" : directive.blank ? " " : "";
    }

    static void ToUpper(char* begin, char* end)
    {
        std::transform(begin, end, begin, [](char c) { return c >= 'a' && c <= 'z' ? char(c - 32) : c; });
    }

    const wchar_t* m_format;
    va_list m_arguments;
    TextBuilder m_output;
};

} // namespace

std::wstring FormatTextV(const wchar_t* format, va_list arguments)
{
    if (format == nullptr)
        return {};
    return Formatter(format, arguments).Run();
}

std::wstring FormatText(const wchar_t* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    std::wstring text = FormatTextV(format, arguments);
    va_end(arguments);
    return text;
}
