#include "common/datacompressor/canonicalpath.h"

#include "common/errorhandling/results.h"

#include <gtest/gtest.h>

namespace {

TEST(CanonicalPath, ResolvesDots)
{
    const std::pair<const wchar_t*, const wchar_t*> cases[] = {
        {L"C:\\a\\.\\b\\..\\c", L"C:\\a\\c"},
        {L"\\\\server\\share\\x\\..\\y\\", L"\\\\server\\share\\y\\"},
        {L"\\\\?\\C:\\a\\..\\b", L"\\\\?\\C:\\b"},
        {L"\\\\?\\UNC\\srv\\share\\..\\x", L"\\\\?\\UNC\\srv\\x"},
        {L"a\\\\b", L"a\\\\b"},
        {L"\\a\\b", L"\\a\\b"},
        {L"C:\\..\\x", L"x"},
        {L"a\\..b\\c", L"a\\..b\\c"},
        {L"..\\..", L""},
        {L"\\..", L"\\"},
        {L"a\\.\\", L"a\\"},
    };
    for (const auto& [path, expected] : cases) {
        std::wstring canonical;
        EXPECT_TRUE(CanonicalizePath(path, canonical));
        EXPECT_EQ(canonical, expected);
    }
    std::wstring untouched = L"x";
    EXPECT_FALSE(CanonicalizePath(L"", untouched));
    EXPECT_FALSE(CanonicalizePath(nullptr, untouched));
    EXPECT_EQ(untouched, L"x");
}

TEST(CanonicalPath, JoinsWithOneBackslash)
{
    EXPECT_EQ(CombineCanonicalPath(L"C:\\out", L"\\entry.txt"), L"C:\\out\\entry.txt");
    EXPECT_EQ(CombineCanonicalPath(L"C:\\out\\", L"entry.txt"), L"C:\\out\\entry.txt");
    EXPECT_EQ(CombineCanonicalPath(L"C:\\out", L"..\\..\\x"), L"x");
    EXPECT_THROW(CombineCanonicalPath(L"", L""), HRX);
}

TEST(CanonicalPath, KnowsRootPrefixes)
{
    const wchar_t* const path = L"\\\\?\\C:\\x";
    const wchar_t* rest = nullptr;
    EXPECT_TRUE(SkipPathRootPrefix(path, &rest, false));
    EXPECT_EQ(rest, path + 4);
    EXPECT_FALSE(SkipPathRootPrefix(path, &rest, true));
    EXPECT_EQ(rest, nullptr);
    EXPECT_FALSE(SkipPathRootPrefix(L"\\a", nullptr, false));
}

} // namespace
