#pragma once
// Makes packages as a download site offers them: fragments of an image, the archive with their list, and the list of
// packages. The contents follow from the seed alone.

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

struct SamplePackage {
    std::string guid = "{6F1C7F0A-3B0E-4E53-9B52-0D1F8C2A7E11}";
    std::string type = "Appliance"; // or "Setup"
    std::string folder = "sample";  // inside the site
    std::string imageName = "sample.img";
    uint64_t imageSize = 4 << 20;
    uint64_t fragmentSize = 1 << 20;
    uint64_t seed = 1;
    std::string fragmentPrefix = "fragment-";
    uint64_t leadingZeros = 0;  // bytes at the start of every fragment; at most 256 KiB
    std::string title = {};     // in the package list; without one, the image's name
    std::string imageHash = {}; // filled when the package is made
};

// Writes fragments named "fragment-0001" and up, and "DownloadList.zip". `site` is an absolute path.
void MakeSamplePackage(const std::filesystem::path& site, SamplePackage& package);

// Writes "PackageList.xml", which names the packages.
void MakePackageList(const std::filesystem::path& site, const std::vector<SamplePackage>& packages);
