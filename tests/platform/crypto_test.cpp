#include "platform/crypto.h"

#include <gtest/gtest.h>

namespace {

std::vector<std::byte> Bytes(std::string_view text)
{
    const auto* const data = reinterpret_cast<const std::byte*>(text.data());
    return {data, data + text.size()};
}

TEST(Crypto, Md5OfPiecesIsThatOfTheWhole)
{
    Md5Hash hash;
    hash.Add("message", 7);
    hash.Add(" digest", 7);
    EXPECT_EQ(HexFromBytes(hash.Finish()), "f96b697d7cb7938d525a2f31aaf161d0");
    EXPECT_EQ(HexFromBytes(Md5Hash().Finish()), "d41d8cd98f00b204e9800998ecf8427e");
}

TEST(Crypto, Base64AndHexRoundTrip)
{
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {std::string_view("\0\xFF\xFE", 3), "AP/+"}};
    for (const auto& [plain, encoded] : cases) {
        std::vector<std::byte> decoded;
        EXPECT_TRUE(BytesFromBase64(encoded, decoded));
        EXPECT_EQ(decoded, Bytes(plain));
        EXPECT_TRUE(BytesFromHex(HexFromBytes(Bytes(plain)), decoded));
        EXPECT_EQ(decoded, Bytes(plain));
    }
}

TEST(Crypto, DecodersSkipWhiteSpaceAndRefuseTheRest)
{
    std::vector<std::byte> bytes;
    EXPECT_TRUE(BytesFromHex(" 0A ff\r\n", bytes));
    EXPECT_EQ(bytes, Bytes("\x0A\xFF"));
    EXPECT_TRUE(BytesFromBase64("Zm\r\n9v ", bytes));
    EXPECT_EQ(bytes, Bytes("foo"));
    for (const char* bad : {"0", "0g", "0x12", "12-34"})
        EXPECT_FALSE(BytesFromHex(bad, bytes)) << bad;
    for (const char* bad : {"Zg", "Zg=", "Z===", "====", "Zg==Zg==", "Zm9*", "Zm-_"})
        EXPECT_FALSE(BytesFromBase64(bad, bytes)) << bad;
    EXPECT_EQ(bytes, Bytes("foo"));
}

} // namespace
