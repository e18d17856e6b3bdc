// A download site with one sample package, on this machine.

#include "tests/samplesite/samplepackage.h"
#include "tests/samplesite/samplesite.h"

#include <unistd.h>

#include <charconv>
#include <csignal>
#include <cstdlib>
#include <iostream>
#include <stdexcept>

namespace {

constexpr char Usage[] = R"(Usage: samplesite [options]
Serves a package until it is ended by Ctrl+C or SIGTERM.

  --port N            0 or nothing: any that is free
  --https             with a certificate of its own, made now
  --image-mib N       size of the image, 200 when not given
  --fragment-mib N    size of its fragments, 8 when not given
  --assortment        offers further, smaller packages of both kinds
  --fault PATH KIND VALUE TIMES
                      PATH may hold * and ?; TIMES 0 means always; KIND is one of
                      status CODE, garbage 0, endless 0, short BYTES, reset BYTES, stall BYTES,
                      wrong OFFSET, slow BYTES-PER-SECOND, chunked BYTES, onechunk 0
)";

struct PlannedFault {
    std::string path;
    Fault fault;
};

struct Settings {
    SampleSite::Options site;
    SamplePackage package;
    bool assortment = false;
    std::vector<PlannedFault> faults;
};

class Arguments {
public:
    Arguments(int count, char** arguments) : m_next(arguments + 1), m_end(arguments + count) {}

    bool AtEnd() const { return m_next == m_end; }
    std::string Text()
    {
        if (AtEnd())
            throw std::invalid_argument("a value is missing");
        return *m_next++;
    }
    uint64_t Number()
    {
        const std::string text = Text();
        const char* const textEnd = text.data() + text.size();
        uint64_t number = 0;
        const auto [end, error] = std::from_chars(text.data(), textEnd, number);
        if (error != std::errc() || end != textEnd)
            throw std::invalid_argument("a number is expected instead of " + text);
        return number;
    }

private:
    char** m_next;
    char** m_end;
};

Settings ReadSettings(Arguments arguments)
{
    Settings settings;
    settings.package.title = "Sample appliance";
    settings.package.imageSize = 200 << 20;
    settings.package.fragmentSize = 8 << 20;
    while (!arguments.AtEnd()) {
        const std::string option = arguments.Text();
        if (option == "--port")
            settings.site.port = uint16_t(arguments.Number());
        else if (option == "--https")
            settings.site.encrypted = true;
        else if (option == "--image-mib")
            settings.package.imageSize = arguments.Number() << 20;
        else if (option == "--fragment-mib")
            settings.package.fragmentSize = std::max<uint64_t>(1, arguments.Number()) << 20;
        else if (option == "--assortment")
            settings.assortment = true;
        else if (option == "--fault") {
            PlannedFault planned{arguments.Text(), {}};
            planned.fault.kind = FaultKindFromName(arguments.Text());
            planned.fault.value = arguments.Number();
            planned.fault.times = int(arguments.Number());
            settings.faults.push_back(planned);
        } else
            throw std::invalid_argument("unknown option: " + option);
    }
    return settings;
}

class TemporaryFolder {
public:
    TemporaryFolder()
    {
        std::string path = (std::filesystem::temp_directory_path() / "samplesite-XXXXXX").string();
        if (!mkdtemp(path.data()))
            throw std::system_error(errno, std::generic_category(), "mkdtemp");
        m_path = path;
    }
    ~TemporaryFolder()
    {
        std::error_code ignored;
        std::filesystem::remove_all(m_path, ignored);
    }

    const std::filesystem::path& GetPath() const { return m_path; }

private:
    std::filesystem::path m_path;
};

std::vector<SamplePackage> MakeAssortment(const std::filesystem::path& site)
{
    constexpr struct {
        const char* type;
        const char* title;
        const char* imageName;
        uint64_t mebibytes;
    } offers[] = {
        {"Setup", "Orvantis Server 12.4 (64-bit)", "server-12.4.iso", 120},
        {"Setup", "Orvantis Server 12.3 (64-bit)", "server-12.3.iso", 48},
        {"Setup", "Orvantis Server 11.8, long-term support", "server-11.8.iso", 48},
        {"Setup", "Orvantis Agent 12.4", "agent-12.4.iso", 24},
        {"Setup", "Orvantis Agent 12.3", "agent-12.3.iso", 24},
        {"Setup", "Orvantis Command-line Tools 12.4", "tools-12.4.iso", 8},
        {"Appliance", "Orvantis Virtual Appliance 12.4", "appliance-12.4.img", 120},
    };
    std::vector<SamplePackage> packages;
    for (const auto& [type, title, imageName, mebibytes] : offers) {
        const std::string number = std::to_string(packages.size());
        packages.push_back({.guid = "{6F1C7F0A-3B0E-4E53-9B52-00000000000" + number + "}",
                            .type = type,
                            .folder = "package" + number,
                            .imageName = imageName,
                            .imageSize = mebibytes << 20,
                            .title = title});
        MakeSamplePackage(site, packages.back());
    }
    return packages;
}

void Serve(Settings settings, const sigset_t& endSignals)
{
    const TemporaryFolder folder;
    settings.site.folder = folder.GetPath();
    MakeSamplePackage(folder.GetPath(), settings.package);
    std::vector<SamplePackage> packages;
    if (settings.assortment)
        packages = MakeAssortment(folder.GetPath());
    packages.push_back(settings.package);
    MakePackageList(folder.GetPath(), packages);

    SampleSite site(settings.site);
    for (const PlannedFault& planned : settings.faults)
        site.AddFault(planned.path, planned.fault);
    std::cout << "Address: " << site.GetAddress() << "\nPackage: " << settings.package.guid
              << "\nImage: " << settings.package.imageName << "\nMD5: " << settings.package.imageHash << "\n";
    if (settings.site.encrypted)
        std::cout << "Certificate: " << site.GetCertificateFile().string() << "\n";
    std::cout << "Ready" << std::endl;

    int signal = 0;
    sigwait(&endSignals, &signal);
}

} // namespace

int main(int argc, char** argv)
{
    // Blocked before any thread starts, so that only sigwait sees them.
    sigset_t endSignals;
    sigemptyset(&endSignals);
    sigaddset(&endSignals, SIGINT);
    sigaddset(&endSignals, SIGTERM);
    sigaddset(&endSignals, SIGHUP); // the user closes the terminal
    sigprocmask(SIG_BLOCK, &endSignals, nullptr);
    try {
        Serve(ReadSettings({argc, argv}), endSignals);
        return 0;
    } catch (const std::invalid_argument& error) {
        std::cerr << "samplesite: " << error.what() << "\n\n" << Usage;
    } catch (const std::exception& error) {
        std::cerr << "samplesite: " << error.what() << "\n";
    }
    return 1;
}
