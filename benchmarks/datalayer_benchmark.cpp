// Limits for the data layer, measured against the XML parser alone on the same 20 MB document in the same run. Reading
// it into nodes may take 4 times the parser's time, and writing it twice the time of reading. A node with ten
// attributes may take 1.5 KB, and a child among 10,000 must be found without a linear search. Exits with 1 if a limit
// is exceeded.

#include "common/datalayer/nodefiles.h"
#include "general/datalayer/nodedump.h"
#include "platform/clock.h"
#include "platform/text.h"

#include <algorithm>
#include <cstdio>
#include <malloc.h>
#include <rapidxml/rapidxml.hpp>

namespace {

bool withinLimits = true;

void Report(const char* what, double value, double limit, const char* unit)
{
    withinLimits = withinLimits && value <= limit;
    std::printf("%-36s %10.2f %-10s limit %.2f%s\n", what, value, unit, limit, value <= limit ? "" : "   MISSED");
}

template <class Action>
double Milliseconds(Action&& action)
{
    const int64_t start = QueryPerformanceCounter();
    action();
    return double(QueryPerformanceCounter() - start) * 1000 / double(QueryPerformanceFrequency());
}

HVNodePtr MakeFragment(int number)
{
    HVNodePtr node = make_node(FormatText(L"%d", number), L"Fragment");
    node.SetStringAttribute(L"FileName", FormatText(L"package-1.0.%04d.part", number));
    node.SetULongLongAttribute(L"Offset", uint64_t(number) * 4194304);
    node.SetULongAttribute(L"Size", 4194304);
    node.SetStringAttribute(L"Digest", FormatText(L"%08X%08X%08X%08X", number, ~number, number * 7, number * 13));
    node.SetULongAttribute(L"State", uint32_t(number) % 5);
    node.SetULongAttribute(L"Errors", 0);
    node.SetBoolAttribute(L"Verified", number % 2 == 0);
    node.SetStringAttribute(L"Mirror", L"download & backup");
    node.SetLongAttribute(L"Priority", -number);
    node.SetStringAttribute(L"Comment", L"");
    return node;
}

HVNodePtr MakeList(int count)
{
    HVNodePtr list = make_node(L"DownloadList", L"List");
    for (int i = 0; i < count; ++i)
        list.AddChild(MakeFragment(i));
    return list;
}

double Median(std::vector<double> values)
{
    std::nth_element(values.begin(), values.begin() + ptrdiff_t(values.size() / 2), values.end());
    return values[values.size() / 2];
}

// Times are compared within each round, so that other load on the machine affects them equally.
void MeasureDocument()
{
    const HVNodePtr list = MakeList(42'000);
    std::string document;
    std::vector<double> parsing;
    std::vector<double> reading;
    std::vector<double> writing;
    std::vector<double> readingToParsing;
    std::vector<double> writingToReading;
    for (int round = 0; round < 15; ++round) {
        writing.push_back(Milliseconds(
            [&] { document = SerializeNodeToUtf8(list, XmlSerialization, WriteFullPathNames | WriteIndented); }));
        std::string copy = document;
        rapidxml::xml_document<char> parsed;
        parsing.push_back(Milliseconds([&] { parsed.parse<0>(copy.data()); }));
        parsed.clear();
        std::vector<HVNodePtr> nodes;
        reading.push_back(Milliseconds(
            [&] { nodes = ReadAllNodes(MemoryNodeReader(XmlSerialization, 0, document).GetDeserializer()); }));
        readingToParsing.push_back(reading.back() / parsing.back());
        writingToReading.push_back(writing.back() / reading.back());
    }
    std::printf("document: %.1f MB, parser alone %.1f ms, reading %.1f ms, writing %.1f ms\n",
                double(document.size()) / 1e6, Median(parsing), Median(reading), Median(writing));
    Report("reading / parser alone", Median(readingToParsing), 4, "times");
    Report("writing / reading", Median(writingToReading), 2, "times");
}

void MeasureMemory()
{
    constexpr int count = 1000;
    std::vector<HVNodePtr> nodes;
    nodes.reserve(count);
    const size_t before = mallinfo2().uordblks;
    for (int i = 0; i < count; ++i)
        nodes.push_back(MakeFragment(i));
    Report("node with 10 attributes", double(mallinfo2().uordblks - before) / count, 1536, "bytes");
}

double FindAll(const HVNodePtr& parent, const std::vector<std::wstring>& names)
{
    return Milliseconds([&] {
               for (int round = 0; round < 100'000; ++round)
                   parent.GetChild(names[size_t(round) * 7919 % names.size()], true);
           }) *
           10;
}

void MeasureChildLookup()
{
    const auto nanoseconds = [](int count) {
        HVNodePtr parent = make_node(L"Parent");
        std::vector<std::wstring> names;
        for (int i = 0; i < count; ++i) {
            names.push_back(FormatText(L"Child%d", i));
            parent.AddChild(make_node(names.back()));
        }
        return std::min({FindAll(parent, names), FindAll(parent, names), FindAll(parent, names)});
    };
    const double few = nanoseconds(10);
    const double many = nanoseconds(10'000);
    std::printf("finding a child: %.0f ns among 10, %.0f ns among 10,000\n", few, many);
    Report("among 10,000 / among 10", many / few, 10, "times");
}

} // namespace

int main()
{
    // Keep freed memory in the process. Otherwise chance decides which side gets fresh pages, which cost more than the
    // parsing.
    mallopt(M_TRIM_THRESHOLD, INT32_MAX);
    mallopt(M_MMAP_THRESHOLD, 32 << 20); // the maximum that mallopt accepts
    MeasureDocument();
    MeasureMemory();
    MeasureChildLookup();
    return withinLimits ? 0 : 1;
}
