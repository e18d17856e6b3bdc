#include "tests/samplesite/samplepackage.h"

#include "common/datacompressor/ziparchive.h"
#include "platform/crypto.h"
#include "platform/files.h"

#include <algorithm>
#include <cctype>
#include <fstream>
#include <stdexcept>

namespace {

std::string TakeDigest(Md5Hash& hash)
{
    std::string digits = HexFromBytes(hash.Finish());
    std::ranges::transform(digits, digits.begin(), [](char digit) { return char(std::toupper(digit)); });
    return digits;
}

std::string Escape(const std::string& text)
{
    std::string escaped;
    for (const char character : text) {
        switch (character) {
        case '&':
            escaped += "&amp;";
            break;
        case '<':
            escaped += "&lt;";
            break;
        case '"':
            escaped += "&quot;";
            break;
        default:
            escaped += character;
        }
    }
    return escaped;
}

std::string Attribute(const std::string& name, const std::string& value)
{
    return "<a n=\"" + name + "\" v=\"" + Escape(value) + "\"/>";
}

std::string Attribute(const std::string& name, uint64_t value)
{
    return "<a n=\"" + name + "\" t=\"6\" v=\"" + std::to_string(value) + "\"/>";
}

// Pseudo-random bytes, generated faster than a disk can write them.
class SampleContent {
public:
    explicit SampleContent(uint64_t seed) : m_state(seed * 0x9E3779B97F4A7C15 + 1) {}

    void Fill(std::vector<uint64_t>& block)
    {
        for (uint64_t& word : block) {
            m_state ^= m_state << 13;
            m_state ^= m_state >> 7;
            m_state ^= m_state << 17;
            word = m_state;
        }
    }

private:
    uint64_t m_state;
};

class PackageWriter {
public:
    PackageWriter(const std::filesystem::path& folder, const SamplePackage& package)
        : m_folder(folder)
        , m_package(package)
        , m_content(package.seed)
    {
    }

    void WriteFragments()
    {
        for (uint64_t position = 0; position < m_package.imageSize; position += m_package.fragmentSize)
            WriteFragment(position, std::min(m_package.fragmentSize, m_package.imageSize - position));
        m_imageDigest = TakeDigest(m_imageHash);
    }

    const std::string& GetImageDigest() const { return m_imageDigest; }

    std::string MakeList() const
    {
        return "<nr><n n=\"Image\" t=\"Image\">" + Attribute("ImageName", m_package.imageName) +
               Attribute("ImageSize", m_package.imageSize) + Attribute("ImageHash", m_imageDigest) + m_fragments +
               "</n></nr>";
    }

private:
    void WriteFragment(uint64_t position, uint64_t size)
    {
        char number[16];
        snprintf(number, sizeof(number), "%04u", ++m_count);
        const std::string name = m_package.fragmentPrefix + number;
        std::ofstream file(m_folder / name, std::ios::binary);
        Md5Hash hash;
        for (uint64_t written = 0; written < size;) {
            m_content.Fill(m_block);
            if (written == 0)
                std::fill_n(m_block.begin(), m_package.leadingZeros / sizeof(m_block[0]), 0);
            const size_t length = size_t(std::min<uint64_t>(size - written, m_block.size() * sizeof(m_block[0])));
            file.write(reinterpret_cast<const char*>(m_block.data()), std::streamsize(length));
            hash.Add(m_block.data(), length);
            m_imageHash.Add(m_block.data(), length);
            written += length;
        }
        file.close();
        if (!file)
            throw std::runtime_error("cannot write " + (m_folder / name).string());
        m_fragments += "<n n=\"" + name + "\" t=\"Fragment\">" + Attribute("Name", name) +
                       Attribute("Hash", TakeDigest(hash)) + Attribute("Size", size) + Attribute("FilePos", position) +
                       "</n>";
    }

    const std::filesystem::path m_folder;
    const SamplePackage& m_package;
    SampleContent m_content;
    std::vector<uint64_t> m_block = std::vector<uint64_t>(1 << 15);
    Md5Hash m_imageHash;
    std::string m_imageDigest;
    std::string m_fragments;
    unsigned m_count = 0;
};

} // namespace

void MakeSamplePackage(const std::filesystem::path& site, SamplePackage& package)
{
    const std::filesystem::path folder = site / package.folder;
    std::filesystem::create_directories(folder);
    PackageWriter writer(folder, package);
    writer.WriteFragments();
    package.imageHash = writer.GetImageDigest();

    const std::filesystem::path archivePath = folder / "DownloadList.zip";
    std::filesystem::remove(archivePath);
    const std::string list = writer.MakeList();
    DataCompressor::ZipArchive archive(PathFromLocal(archivePath.string()).c_str());
    archive.CreateEntry(L"DownloadList.xml");
    archive.Write(list.data(), uint32_t(list.size()));
}

void MakePackageList(const std::filesystem::path& site, const std::vector<SamplePackage>& packages)
{
    std::ofstream file(site / "PackageList.xml", std::ios::binary);
    file << "<nr><n n=\"Packages\" t=\"PackageList\">";
    for (const SamplePackage& package : packages)
        file << "<n n=\"" << package.guid << "\" t=\"" << package.type << "\">"
             << Attribute("Name", package.title.empty() ? package.imageName : package.title)
             << Attribute("Location", "/" + package.folder + "/DownloadList.zip") << "</n>";
    file << "</n></nr>";
}
