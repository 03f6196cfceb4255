#include "engine/device/Phone.h"

#include <ifaddrs.h>
#include <malloc.h>
#include <net/if.h>
#include <unistd.h>

#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/device/Kept.h"

namespace engine {

namespace {

std::string LocaleOfSystem() {
    for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = getenv(name);
        if (!value || !*value) continue;
        const std::string_view locale = value;
        if (locale == "C" || locale == "POSIX" || locale.starts_with("C.")) break;
        return std::string(locale.substr(0, locale.find_first_of(".@")));
    }
    return "en_US";
}

std::string TimeZoneOfSystem() {
    const char* chosen = getenv("TZ");
    if (chosen && *chosen && *chosen != ':') return chosen;
    std::error_code error;
    const std::string link = std::filesystem::read_symlink("/etc/localtime", error).string();
    const size_t at = link.find("zoneinfo/");
    return at == link.npos ? "Etc/UTC" : link.substr(at + 9);
}

// A random text that is kept from its first use on.
std::string KeptText(const std::string& file) {
    if (auto known = Files::Read(file); known && !known->empty()) return *known;
    const std::string fresh = NewUuid();
    TryToWrite(file, fresh);
    return fresh;
}
std::string TextOfDevice(const std::string& name) { return KeptText(Files::DataFolder() + "/" + name); }

}  // namespace

Phone& Phone::Get() {
    static Phone phone;
    return phone;
}
void Phone::Replace() { Get() = Phone(); }

Phone::Phone() {
    if (Clock::IsVirtual()) {                         // the same on every machine
        const char* number = getenv("GARDEN_PHONE");  // so that two of them can meet
        id = fmt::format("00000000-0000-4000-8000-{:012}", number ? std::atoi(number) : 0);
        locale = "en_US";
        timeZone = "Etc/UTC";
        reachability = 2;
        battery = 1;
    } else {
        id = TextOfDevice("device-id");
        locale = LocaleOfSystem();
        timeZone = TimeZoneOfSystem();
    }
    if (const char* chosen = getenv("GARDEN_ACCOUNT")) account = chosen;
}

static std::string KeyOfDevice(const std::string& id) {
    return Sha256(Clock::IsVirtual() ? id : TextOfDevice("device-key"));
}

std::string Phone::Seal(std::string_view text) const { return ToBase64(Encrypt(KeyOfDevice(id), text)); }

std::optional<std::string> Phone::Unseal(std::string_view sealed) const {
    const auto encrypted = FromBase64(sealed);
    return encrypted ? Decrypt(KeyOfDevice(id), *encrypted) : std::nullopt;
}

std::string Phone::TokenOf(std::string_view account) const {
    const std::string key = Clock::IsVirtual() ? "" : KeptText(Files::UserFolder() + "/garden-accounts");
    return ToHex(HmacSha256(key, account));
}

std::string Phone::Country() const {
    const size_t at = locale.rfind('_');
    return at == locale.npos ? "" : locale.substr(at + 1);
}

SystemLanguage Phone::Language() const {
    static constexpr std::string_view codes =
        "af ar eu be bg ca __ cs da nl en et fo fi fr de el he hu is id it ja ko lv lt no pl pt ro ru "
        "sh sk sl es sv th tr uk vi __ __ hi";
    if (locale.starts_with("zh")) {
        const bool isTraditional = locale.contains("TW") || locale.contains("HK") || locale.contains("Hant");
        return isTraditional ? SystemLanguage::ChineseTraditional : SystemLanguage::ChineseSimplified;
    }
    std::string_view code = std::string_view(locale).substr(0, locale.find('_'));
    if (code == "nb" || code == "nn") code = "no";
    if (code == "sr" || code == "hr" || code == "bs") code = "sh";
    const size_t at = code.size() == 2 ? codes.find(code) : codes.npos;
    return at == codes.npos ? SystemLanguage::Unknown : static_cast<SystemLanguage>(at / 3);
}

int Phone::Reachability() const {
    if (reachability) return *reachability;
    if (Clock::IsVirtual()) return 2;  // the same on every machine
    ifaddrs* addresses = nullptr;
    if (getifaddrs(&addresses) != 0) return 0;
    bool isUp = false;
    for (auto* one = addresses; one; one = one->ifa_next)
        isUp |= one->ifa_addr && !(one->ifa_flags & IFF_LOOPBACK) && (one->ifa_flags & IFF_RUNNING) &&
                (one->ifa_addr->sa_family == AF_INET || one->ifa_addr->sa_family == AF_INET6);
    freeifaddrs(addresses);
    return isUp ? 2 : 0;
}

float Phone::Battery() const {
    if (battery) return *battery;
    const std::string folder = "/sys/class/power_supply/";
    for (const char* name : {"BAT0", "BAT1"})
        if (auto percent = Files::Read(folder + name + "/capacity")) return std::atoi(percent->c_str()) / 100.f;
    return -1;
}

Phone::Memory Phone::GetMemory() {
    if (Clock::IsVirtual()) return {.available = int64_t(4) << 30, .total = int64_t(8) << 30, .threshold = 256 << 20};
    Memory memory;
    const std::string facts = Files::Read("/proc/meminfo").value_or("");
    auto read = [&](std::string_view name) {
        const size_t at = facts.find(name);
        return at == facts.npos ? 0 : std::atoll(facts.c_str() + at + name.size()) * 1024;
    };
    memory.total = read("MemTotal:");
    memory.available = read("MemAvailable:");
    memory.threshold = memory.total / 32;
    return memory;
}

Phone::GameMemory Phone::GetGameMemory() {
    if (Clock::IsVirtual()) return {.resident = 200 << 20, .reserved = 400 << 20, .heap = 100 << 20};
    const std::string facts = Files::Read("/proc/self/statm").value_or("");
    char* rest = nullptr;
    const int64_t reserved = std::strtoll(facts.c_str(), &rest, 10), resident = std::strtoll(rest, nullptr, 10);
    const int64_t page = sysconf(_SC_PAGESIZE);
    return {.resident = resident * page,
            .reserved = reserved * page,
            .heap = static_cast<int64_t>(mallinfo2().uordblks + mallinfo2().hblkhd)};
}

Phone::Processor Phone::GetProcessor() {
    if (Clock::IsVirtual()) return {.name = "Test", .count = 8, .megahertz = 2000};
    const std::string facts = Files::Read("/proc/cpuinfo").value_or("");
    auto read = [&](std::string_view name) -> std::string {
        const size_t at = facts.find(name), colon = at == facts.npos ? at : facts.find(": ", at);
        return colon == facts.npos ? "" : facts.substr(colon + 2, facts.find('\n', colon) - colon - 2);
    };
    return {.name = read("model name"),
            .count = static_cast<int>(std::thread::hardware_concurrency()),
            .megahertz = std::atoi(read("cpu MHz").c_str())};
}

Phone::Storage Phone::GetStorage() {
    if (Clock::IsVirtual()) return {.available = int64_t(32) << 30, .total = int64_t(64) << 30};
    std::string folder = Files::DataFolder();
    while (folder.size() > 1 && !Files::Exists(folder)) folder = std::filesystem::path(folder).parent_path();
    std::error_code error;
    const auto space = std::filesystem::space(folder, error);
    if (error) return {};
    return {.available = static_cast<int64_t>(space.available), .total = static_cast<int64_t>(space.capacity)};
}

}  // namespace engine
