#include "engine/base/DateTime.h"
#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "service/Limits.h"
#include "service/Players.h"
#include "service/Service.h"

// What a game had in hand when it failed: its settings, the places of the map, and which phone it was. Each is a file in the
// folder "crashes" of the world, named by the day, the device and the report that it belongs to. "new" stands before a device that
// the service hadn't known for a day.

namespace service {

using engine::Files;
using engine::WebAnswer;
using engine::WebQuestion;

static bool IsNameOfReport(std::string_view name) {
    return name.size() <= 64 && name.size() > 5 && name.ends_with(".json") &&
           std::ranges::all_of(name.substr(0, name.size() - 5),
                               [](unsigned char c) { return std::isalnum(c) || c == '-'; });
}

// The oldest come first in the list, since each name begins with the time.
static void KeepNewest(const std::string& folder, const std::string& names, size_t most) {
    const auto known = Files::List(folder, names);
    for (size_t i = 0; i + most < known.size(); ++i) Files::Delete(folder + "/" + known[i]);
}

static bool IsNew(Service& service, const std::string& device) {
    const auto lock = service.Lock();
    return !service.records.Find<Device>(device) ||
           !HadPlayedForADay(service.records, device, static_cast<int64_t>(service.clock.Now()));
}

void AddCrashes(Service& service) {
    service.OnPath(crashesPath, [&service](const WebQuestion& question) -> WebAnswer {
        constexpr size_t mostOfDevice = 10, mostOfNew = 200, mostOfAll = 1000;
        auto turn = service.reading.Enter();
        if (!turn) return {503, {}, ""};
        Json report;
        try {
            report = ReadQuestion(crashesPath, question.body);
        } catch (const Refusal&) {
            return {400, {}, ""};
        }
        const std::string name = report["fileName"].Text();
        const std::string signature =
            engine::ToHex(engine::HmacSha256(service.GameSecret(), report["game"].Text() + "_" + name));
        if (!engine::SameDigest(signature, question.Header("x-corvane-crash-signature"))) return {403, {}, ""};
        if (!IsNameOfReport(name)) return {400, {}, ""};
        if (!service.HasRoom()) return {503, {}, ""};

        const std::string& text = report["content"].Text();
        if (auto content = MayBeRead(text) ? JsonSerializer::ParseText(text) : std::nullopt)
            report["content"] = std::move(*content);
        const std::string uid = report["context"]["deviceUid"].Text();
        turn.unlock();  // nobody waits for the world in others' way
        const bool isNew = IsNew(service, uid);
        const double now = service.Now();
        turn.lock();
        const std::string folder = service.Folder() + "/crashes";
        if (!Files::List(folder, "*_" + name).empty()) return {};  // its answer got lost
        const std::string device = engine::ToHex(engine::Sha256(uid)).substr(0, 12);
        const std::string time = engine::DateTime::FromUnix(now).Format("yyyy-MM-dd_HH-mm-ss");
        Files::Write(fmt::format("{}/{}{}_{}_{}", folder, time, isNew ? "_new" : "", device, name), report.Write());
        KeepNewest(folder, fmt::format("*_{}_*", device), mostOfDevice);
        KeepNewest(folder, "*_new_*", mostOfNew);
        KeepNewest(folder, "*", mostOfAll);
        return {};
    });
}

}  // namespace service
