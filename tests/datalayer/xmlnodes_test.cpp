// The XML form of nodes, written and read.

#include "common/datalayer/nodefiles.h"
#include "common/errorhandling/errortext.h"
#include "general/datalayer/errornodes.h"
#include "general/datalayer/nodedump.h"
#include "platform/environment.h"
#include "platform/text.h"
#include "tests/datalayer/readandreread.h"
#include "tests/foundation/loglines.h"

#include <gtest/gtest.h>

#include <ctime>
#include <filesystem>
#include <fstream>
#include <pthread.h>

namespace {

std::string Write(const HVNodePtr& node, uint32_t options = 0, int32_t depth = AllNodeLevels)
{
    return SerializeNodeToUtf8(node, XmlSerialization, options, depth);
}

std::vector<HVNodePtr> Read(std::string_view document, uint32_t options = 0)
{
    return ReadDocument(document, options);
}

HRESULT ReadError(const std::string& document, uint32_t options = 0)
{
    try {
        Read(document, options);
        return S_OK;
    } catch (const HRX& error) {
        return error.GetCode();
    }
}

std::string Repeat(std::string_view text, size_t count)
{
    std::string repeated;
    repeated.reserve(text.size() * count);
    for (size_t i = 0; i < count; ++i)
        repeated += text;
    return repeated;
}

HVNodePtr MakeBox()
{
    HVNodePtr box = make_node(L"Box", L"Crate");
    box.SetULongAttribute(L"Count", 3);
    box.SetAttributeRaw(L"Title", HVValueType::Utf8String, "a<b", 4);
    box.AddChild(make_node(L"Item"));
    return box;
}

TEST(XmlNodes, WritesTheFormat)
{
    EXPECT_EQ(Write(MakeBox(), WriteIndented | WriteFullPathNames), "<nr>\r\n"
                                                                    "\t<n n=\"\\Box\" t=\"Crate\">\r\n"
                                                                    "\t\t<a n=\"Count\" t=\"4\" v=\"3\"/>\r\n"
                                                                    "\t\t<a n=\"Title\" v=\"a&lt;b\"/>\r\n"
                                                                    "\t\t<n n=\"Item\"/>\r\n"
                                                                    "\t</n>\r\n"
                                                                    "</nr>\r\n\r\n");
    EXPECT_EQ(
        Write(MakeBox(), WriteWithoutTypes | WriteByteOrderMark, 0),
        "\xEF\xBB\xBF<nr><n n=\"Box\" t=\"Crate\"><a n=\"Count\" v=\"3\"/><a n=\"Title\" v=\"a&lt;b\"/></n></nr>");

    HVNodePtr node = make_node(L"");
    const std::wstring items[] = {L"b", L""};
    node.SetStringListAttribute(L"List", items, 2);
    node.SetStringListAttribute(L"None", nullptr, 0);
    node.SetAttributeRaw(L"Nothing", HVValueType::Empty, nullptr, 0);
    node.SetStringAttribute(L"Quotes", L"\"it's\"\t\n&");
    EXPECT_EQ(Write(node, WriteFullPathNames),
              "<nr><n><a n=\"List\" t=\"258\"><v v=\"b\"/><v v=\"\"/></a><a n=\"None\" t=\"258\"/><a n=\"Nothing\"/>"
              "<a n=\"Quotes\" t=\"2\" v='\"it&apos;s\"&#x09;&#x0A;&amp;'/></n></nr>");
}

HRESULT Collect(const void* text, uint32_t size, void* context) noexcept
{
    auto& texts = *static_cast<std::vector<std::string>*>(context);
    texts.emplace_back(static_cast<const char*>(text), size);
    return texts.size() == 1 ? E_ACCESSDENIED : S_OK;
}

TEST(XmlNodes, ADocumentIsFinishedOnce)
{
    std::vector<std::string> texts;
    CComponentPtr<IHVNodeSerializer> serializer;
    ASSERT_EQ(CreateXMLNodeSerializer(XmlSerialization, WriteIndented, &Collect, &texts, &serializer), S_OK);
    IHVNode* const nodes[] = {nullptr};
    EXPECT_EQ(XMLNodeBatchCall(serializer.Get(), nodes, 1, 0), E_POINTER);
    EXPECT_EQ(XMLNodeSerializerFinish(serializer.Get()), E_ACCESSDENIED);
    EXPECT_EQ(XMLNodeSerializerFinish(serializer.Get()), S_OK);
    EXPECT_EQ(texts, std::vector<std::string>(2, "<nr/>\r\n\r\n"));
    EXPECT_EQ(XMLNodeSerializerFinish(serializer.Get()), HVNODE_E_FINISHED);
    EXPECT_EQ(XMLNodeBatchCall(serializer.Get(), nodes, 1, 0), HVNODE_E_FINISHED);
    EXPECT_EQ(texts.size(), 2u);

    ASSERT_EQ(CreateXMLNodeSerializer(2, 0, &Collect, &texts, &serializer), S_OK);
    EXPECT_EQ(XMLNodeSerializerFinish(serializer.Get()), E_POINTER);
}

TEST(XmlNodes, ReadsWhatPeopleWrite)
{
    const std::vector<HVNodePtr> nodes =
        Read("\xEF\xBB\xBF<?xml version='1.0'?>\r\n<!DOCTYPE nr [<!ELEMENT nr ANY>]>\r\n"
             "<nr><!-- <n> --><n t='Crate' n='Box'>text<![CDATA[<n>]]>\r\n"
             "<a n='Count' v='12'/><a v='&#x09;&#9;&#xE9;&lt;&unknown;' n='Text'/>"
             "<a n='List'><v v='b'/><x/><v v='c'/></a><a n='Nothing'/><n n='\\A\\B'/><a n='Count' t='0x4' "
             "v='13'/></other></nr>"
             "<ignored/>");
    ASSERT_EQ(nodes.size(), 1u);
    EXPECT_EQ(nodes[0].GetName(), L"Box");
    EXPECT_EQ(nodes[0].GetType(), L"Crate");
    uint16_t type = 0;
    uint32_t size = 0;
    ASSERT_TRUE(nodes[0].HasAttribute(L"Count", &type, &size));
    EXPECT_EQ(type, HVValueType::UInt32);
    EXPECT_EQ(nodes[0].GetULongAttribute(L"Count"), 13u); // the last one wins
    EXPECT_EQ(nodes[0].GetChild(L"B", true).GetFullPath(), LR"(\Box\B)");
    EXPECT_EQ(nodes[0].GetStringAttribute(L"Text"), L"\t\té<&unknown;");
    std::vector<std::wstring> list;
    ASSERT_TRUE(nodes[0].GetStringListAttribute(L"List", list));
    EXPECT_EQ(list, (std::vector<std::wstring>{L"b", L"c"}));
    ASSERT_TRUE(nodes[0].HasAttribute(L"Nothing", &type, &size));
    EXPECT_EQ(type, HVValueType::Empty);
    EXPECT_TRUE(Read("<nr/>").empty());
}

// Independent of how the texts are stored.
TEST(XmlNodes, WideTextsAreGivenOutWide)
{
    HVNodePtr node = Read("<nr><n><a n='a' t='2' v='17'/></n></nr>").at(0);
    wchar_t buffer[3] = L"--";
    uint32_t size = sizeof(buffer) - 1;
    uint16_t type = 0;
    EXPECT_EQ(node.Get()->GetAttribute(L"a", nullptr, buffer, &size, &type), HVNODE_E_SHORT_BUFFER);
    EXPECT_EQ(size, sizeof(buffer));
    EXPECT_EQ(type, HVValueType::Utf16String);
    EXPECT_STREQ(buffer, L"--");
    EXPECT_EQ(node.Get()->GetAttribute(L"a", &type, buffer, &size, nullptr), S_OK);
    EXPECT_STREQ(buffer, L"17");
    EXPECT_EQ(node.GetLongAttribute(L"a"), 17);

    const HVNodePtr copy = node.Clone(0, 1);
    node.SetAttributeRaw(L"a", HVValueType::Utf8String, "18", 3); // of the size that the text has there
    EXPECT_EQ(node.GetStringAttribute(L"a"), L"18");
    EXPECT_EQ(copy.GetStringAttribute(L"a"), L"17");
}

TEST(XmlNodes, KeepsValuesThatDoNotConvertAsText)
{
    const std::string document = "<nr><n><a n='a' t='3' v='abc'/><a n='b' t='8' v='1'/><a n='b' t='4' v='2'/></n></nr>";
    const HVNodePtr node = Read(document).at(0);
    EXPECT_EQ(node.GetName().size(), 36u);
    EXPECT_EQ(node.GetStringAttribute(L"a"), L"abc");
    EXPECT_EQ(node.GetULongAttribute(L"b"), 2u);
    EXPECT_EQ(ReadError(document, ReadTypesStrictly), HVNODE_E_CONVERSION);
    uint16_t type = 0;
    uint32_t size = 0;
    ASSERT_TRUE(Read(document, ReadWithoutTypes).at(0).HasAttribute(L"b", &type, &size));
    EXPECT_EQ(type, HVValueType::Utf8String);
    EXPECT_EQ(size, 2u);
}

// The rules are read once, at the first node that is shown.
const BOOL hidingPasswords = SetEnvironmentVariableW(L"GS_Logger_HiddenNodeTypeAttrs", L"Account:Password");

TEST(XmlNodes, ValuesThatDoNotConvertAreLoggedUnlessHidden)
{
    ASSERT_TRUE(hidingPasswords);
    const LogLines log;
    Read("<nr><n t='Account'><a n='Password' t='3' v='secret'/><a n='Age' t='3' v='old'/></n></nr>");
    EXPECT_TRUE(log.Find(L"secret").empty());
    EXPECT_EQ(log.Find(L"type 3 for value: '********' stored as type 1: ").size(), 1u);
    EXPECT_EQ(log.Find(L"type 3 for value: 'old' stored as type 1: ").size(), 1u);
    EXPECT_EQ(log.Find(L"The value type left unchanged").size(), 2u);
}

TEST(XmlNodes, RefusesWhatIsNoNodeDocument)
{
    const std::pair<const char*, HRESULT> documents[] = {
        {"", HVNODE_E_XML_FORMAT},
        {"\xEF\xBB\xBF <!-- -->", HVNODE_E_XML_FORMAT},
        {"<NR/>", HVNODE_E_XML_FORMAT},
        {"<n/>", HVNODE_E_XML_FORMAT},
        {"<nr><a n='a'/></nr>", HVNODE_E_XML_FORMAT},
        {"<nr><n><b/></n></nr>", HVNODE_E_XML_FORMAT},
        {"<nr><n><a v='1'/></n></nr>", HVNODE_E_XML_FORMAT},
        {"<nr><n><a n='a'><v/></a></n></nr>", HVNODE_E_XML_FORMAT},
        {"<nr><n><a n='a' t='4x' v='1'/></n></nr>", E_INVALIDARG},
        {"<nr><n><a n='a' t='65536' v='1'/></n></nr>", E_INVALIDARG},
        {"<nr><n><n n='a'/><n n='a'/></n></nr>", HVNODE_E_NAME_EXISTS},
        {"<nr><n n='a\\b'/></nr>", HVNODE_E_INVALID_PATH},
        {"text", HVNODE_E_XML_SYNTAX},
        {"<nr><n>", HVNODE_E_XML_SYNTAX},
        {"<nr><n n=a/></nr>", HVNODE_E_XML_SYNTAX},
        {"<nr><n n='&#x110000;'/></nr>", HVNODE_E_XML_SYNTAX},
        {"<nr><!-- ", HVNODE_E_XML_SYNTAX},
    };
    for (const auto& [document, error] : documents)
        EXPECT_EQ(ReadError(document), error) << document;
    try {
        Read("<nr");
        ADD_FAILURE();
    } catch (const HRX& error) {
        EXPECT_TRUE(FormatErrorText(error).find(L" (expected >)") != std::wstring::npos)
            << Utf8FromWide(FormatErrorText(error));
    }
}

TEST(XmlNodes, ReadsInBatches)
{
    const MemoryNodeReader reader(XmlSerialization, 0, "<nr>" + Repeat("<n/>", 23) + "<b/></nr>");
    IHVNode* nodes[10];
    for (const uint32_t count : {10u, 10u, 3u}) {
        uint32_t read = 0;
        ASSERT_EQ(XMLNodeBatchCall(reader.GetDeserializer(), nodes, count, &read), S_OK);
        EXPECT_EQ(read, count);
        for (uint32_t i = 0; i < read; ++i)
            nodes[i]->Release();
    }
    for (int attempt = 0; attempt < 2; ++attempt)
        EXPECT_EQ(XMLNodeBatchCall(reader.GetDeserializer(), nodes, 1, nullptr), HVNODE_E_XML_FORMAT);
}

// Every value type, and every kind of character that a text can contain.
TEST(XmlNodes, ComeBackAsTheyWere)
{
    std::wstring text = L"a\"b'c<d>&e;\r\n \t\u00E9\uFFFD\U0001F600]]>&#65;";
    for (wchar_t character = 0; character < 0x30; ++character)
        text += character;
    HVNodePtr node = make_node(L"<\"n'\x01>&amp;", L"\U0001F600'\"");
    node.SetStringAttribute(L"wide", text);
    node.SetStringAttribute(text, L"");
    const std::string narrow = Utf8FromWide(text) + "\xFF\xC0";
    node.SetAttributeRaw(L"", HVValueType::Utf8String, narrow.c_str(), narrow.size() + 1);
    node.SetLongAttribute(L"int", INT32_MIN);
    node.SetULongAttribute(L"uint", UINT32_MAX);
    node.SetLongLongAttribute(L"long", INT64_MIN);
    node.SetULongLongAttribute(L"ulong", UINT64_MAX);
    node.SetBoolAttribute(L"yes", true);
    node.SetBoolAttribute(L"no", false);
    node.SetGuidAttribute(L"guid", HVNodeComponentId);
    node.SetAttributeRaw(L"bytes", HVValueType::Binary, "\0\x01\xFF", 3);
    node.SetAttributeRaw(L"no bytes", HVValueType::Binary, nullptr, 0);
    node.SetAttributeRaw(L"nothing", HVValueType::Empty, nullptr, 0);
    node.SetAttributeRaw(L"guids", HVValueType::ListOf(HVValueType::Guid), &HVNodeComponentId, 16);
    const int32_t numbers[] = {0, -1, INT32_MAX};
    node.SetLongListAttribute(L"numbers", numbers, 3);
    node.SetLongListAttribute(L"no numbers", nullptr, 0);
    const std::wstring texts[] = {L"", L"<&\"'\n>", L""};
    node.SetStringListAttribute(L"texts", texts, 3);
    for (int i = 0; i < 50; ++i)
        node.AddChild(make_node(FormatText(L"%d", i * 37 % 50), L"Child"));
    node.GetChildByIndex(7, true).AddChild(node.Clone(0));

    for (const uint32_t options : {0u, uint32_t(WriteIndented | WriteFullPathNames), uint32_t(WriteByteOrderMark)}) {
        const std::vector<HVNodePtr> nodes = Read(Write(node, options), ReadTypesStrictly);
        ASSERT_EQ(nodes.size(), 1u);
        EXPECT_TRUE(NodesEqual(node, nodes[0], 0));
        EXPECT_EQ(Write(nodes[0], options), Write(node, options));
    }
}

TEST(XmlNodes, TheDeepestTreeComesBackAndDeeperOnesAreRefused)
{
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "a walk holds the locks of all ancestors, and this sanitizer counts to 64";
#endif
    const auto nested = [](size_t levels) {
        return "<nr>" + Repeat("<n n='a'>", levels) + "<a n='l'><v v='1'/></a>" + Repeat("</n>", levels) + "</nr>";
    };
    HVNodePtr deepest = Read(nested(MaximumNodeLevels)).at(0);
    EXPECT_TRUE(NodesEqual(deepest, Read(Write(deepest)).at(0), 0));
    EXPECT_EQ(ReadError(nested(MaximumNodeLevels + 1)), HVNODE_E_XML_FORMAT);

    HVNodePtr above = make_node(L"above");
    above.AddChild(deepest);
    EXPECT_THROW(Write(above), HRX);
}

// Known attacks on parsers: on the stack, on memory, and on running time.
TEST(XmlNodes, HostileDocumentsEndSoon)
{
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "there is one thread only, and this sanitizer makes so much memory slow";
#endif
    std::string unsorted;
    for (int i = 0; i < 50'000; ++i)
        unsorted += "<a n='" + std::to_string(i * 7919 % 50'000) + "'/>";
    const std::string deepWithLeaves =
        "<nr>" + Repeat("<n>", 999) + Repeat("<n/>", 100'000) + Repeat("</n>", 999) + "</nr>";
    const std::pair<std::string, HRESULT> documents[] = {
        {"<nr>" + Repeat("<n>", 5'000'000), HVNODE_E_XML_FORMAT},
        {"<nr><n n='" + Repeat("x", 64 << 20) + "'/></nr>", HVNODE_E_XML_FORMAT}, // too long
        {"<nr><n><a n='a'>" + Repeat("<v v=''/>", 2'000'000) + "</a></n></nr>",
         HVNODE_E_XML_FORMAT},                                                    // too much to parse
        {"<nr>" + Repeat("<n n=''/>", 1'500'000) + "</nr>", HVNODE_E_XML_FORMAT}, // too many nodes
        {"<nr><n n='" + Repeat("\\a", 5'000'000) + "'/></nr>", HVNODE_E_INVALID_PATH},
        {"<nr>" + Repeat("<n n='" + Repeat("\\a", 1000) + "'/>", 6000) + "</nr>", HVNODE_E_XML_FORMAT}, // path records
        {"<nr><n n='" + Repeat("x", 20 << 20) + "'/></nr>", HVNODE_E_XML_FORMAT}, // wide copies of a name
        {"<nr><n><a n='a' t='2' v='\xC3\xA4" + Repeat("x", 20 << 20) + "'/></n></nr>",
         HVNODE_E_XML_FORMAT}, // and of a text
        {"<nr><n>" + unsorted + unsorted + "</n></nr>", S_OK},
        {"<nr><n><a n='a' " + Repeat("x='' ", 1'000'000) + " v='1'/></n></nr>", S_OK},
        {deepWithLeaves, S_OK},
        {"<nr><n>" + Repeat("<a n='a' t='3' v='x'/>", 200'000) + "</n></nr>", S_OK},
    };
    for (const auto& [document, error] : documents) {
        const std::clock_t start = std::clock(); // processor time, which other programs' load does not affect
        EXPECT_EQ(ReadError(document), error) << document.substr(0, 40);
        EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC) << document.substr(0, 40);
    }
}

// With an unlimited stack size limit, a new thread gets the smallest default stack: 2 MB.
TEST(XmlNodes, DeepDocumentsAreRefusedOnSmallStacksToo)
{
    const auto read = [](void*) -> void* {
        EXPECT_EQ(ReadError("<nr>" + Repeat("<n>", 1'000'000)), HVNODE_E_XML_FORMAT);
        return nullptr;
    };
    pthread_attr_t attributes;
    pthread_t thread;
    ASSERT_EQ(pthread_attr_init(&attributes), 0);
    ASSERT_EQ(pthread_attr_setstacksize(&attributes, 2 << 20), 0);
    ASSERT_EQ(pthread_create(&thread, &attributes, read, nullptr), 0);
    pthread_join(thread, nullptr);
}

// The fuzzer's seed documents and its findings.
TEST(XmlNodes, FuzzerDocumentsAreReadAndReread)
{
    for (const auto& entry : std::filesystem::directory_iterator(FUZZER_DOCUMENTS)) {
        std::ifstream file(entry.path(), std::ios::binary);
        const std::string input(std::istreambuf_iterator<char>(file), {});
        EXPECT_TRUE(ReadsAndRereadsTheSame(input)) << entry.path().filename();
    }
}

} // namespace
