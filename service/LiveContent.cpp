/*
 * Answers what games ask about configuration, experiments and features, and lets the configuration
 * be changed while the service runs. Configure stores only the differences from the packaged
 * files, in one ChangedConfiguration record; the handler for ConfigurationGetModified lays them
 * over the packaged modules and sends them to games with an older version. The number under
 * "Version" in that record links the two, so it has to grow with each change.
 */
#include "game/backend/LiveContent.h"

#include "game/foundation/Mistakes.h"
#include "service/Experiments.h"
#include "service/Players.h"
#include "service/Schedule.h"
#include "service/Service.h"

namespace service {

using namespace backend;

// The schedule names what this service hands out by its path alone.
static Json WithAddress(const Json& meta, const std::string& address) {
    Json::Object entries;
    for (auto& [key, value] : meta.Entries()) entries.emplace_back(key, WithAddress(value, address));
    if (meta.IsObject()) return entries;
    Json::Array items;
    for (auto& value : meta.Items()) items.push_back(WithAddress(value, address));
    if (meta.IsArray()) return items;
    return meta.Text().starts_with("/pictures/") ? Json(address + meta.Text()) : meta;
}

// What is in force for one module. Changes replace packaged settings key by key at the top level:
// {"a": 1, "b": 2} with the change {"b": 3} gives {"a": 1, "b": 3}. A nested object is replaced as
// a whole. What is no object, such as the number under Version, stands for itself.
Json ChangedConfiguration::Module(const std::string& name, const Json& packaged) const {
    const Json& own = Modules[name];
    if (!own.IsObject()) return own.IsNull() ? packaged[name] : own;
    Json whole = packaged[name];
    for (auto& [key, value] : own.Entries()) whole[key] = value;
    return whole;
}

void AddLiveContent(Service& service) {
    const Json packaged = PackagedFiles("Configuration/configuration");
    service.On(ConfigurationGetModified, [&service, packaged](Asked& asked, const ConfigurationGetParameters& wanted) {
        const auto changed = service.records.Get<ChangedConfiguration>("");
        const int64_t latest = changed.Modules["Version"].Int();
        // It has heard of changes that this world doesn't know any more, since that has gone back to a copy. They may be in
        // any module. Versions that come with games are small.
        constexpr int64_t firstOfService = 1'000'000'000;
        // If a game names 1,700,000,500 and this world knows only 1,700,000,000, the game has seen
        // changes that are lost here. A game that names 12 has its number from its own package and
        // is left alone if that is not below latest.
        const bool isOfLostTime = wanted.Version > latest && wanted.Version >= firstOfService;
        ConfigurationGetModifiedResult result;
        if (latest <= wanted.Version && !isOfLostTime) {
            asked.code = ReturnCode::NoErrorAlreadyLatestVersion;
            return result;
        }
        // After lost time all packaged modules are sent, so that whatever the game still holds
        // from then is overwritten. Otherwise only changed modules go out.
        Json modules = isOfLostTime ? packaged : Json::Object{};
        for (auto& [name, own] : changed.Modules.Entries()) modules[name] = own;
        for (auto& [name, own] : modules.Entries())  // games replace whole modules
            result.Configuration[name] = changed.Module(name, packaged);
        return result;
    });

    const auto experiments =
        JsonSerializer::FromJson<std::map<std::string, Experiment>>(PackagedFiles("Schedule/experiments"));
    service.On(AbTestsGet, [&service, experiments](Asked& asked, const AbTestsGetParameters& wanted) {
        return AbTestsGetResult{
            DrawGroups(experiments, wanted.SupportedHashes, BeginningOf(service.records, asked).device)};
    });
    // Ids without an experiment are left out, so there can be fewer tests than ids. The
    // experiments are copied into the handler, as it runs after this function has ended.
    service.On(AbTestsInfo, [=](Asked&, const AbTestsGetInfoParameters& wanted) {
        AbTestsInfoResult result;
        for (auto& id : wanted.Ids)
            if (const auto found = experiments.find(id); found != experiments.end())
                result.Tests.push_back({.Id = id,
                                        .PublishId = id,
                                        .DefinitionVersion = found->second.Version,
                                        .DefinitionHash = found->second.Fingerprint(),
                                        .DefinitionName = found->second.Definition,
                                        .Groups = found->second.Groups});
        return result;
    });
    // Captures by reference, which reaches only service here. A local variable of AddLiveContent
    // would be gone by the time this runs.
    service.On(FeaturesGet, [&](Asked& asked, const FeaturesGetParametersV2& wanted) {
        constexpr size_t mostRunning = 100;  // each turn is told with all that belongs to it
        if (wanted.Running.size() > mostRunning)
            throw Refusal(ReturnCode::ValidationError, "Nobody takes part in so much at once");
        // A player's days count from his first one, on whichever phone that was.
        const int64_t first = BeginningOf(service.records, asked).time;
        auto list = service.schedule->Get().List(first, asked.now, wanted);
        // Each of the four lists can carry pictures, so all are given the address.
        for (auto* features : {&list.Available, &list.Upcoming, &list.Unavailable, &list.Unsupported})
            for (auto& feature : *features) feature.Meta = WithAddress(feature.Meta, service.address);
        return list;
    });
}

// Null only tells what is in force, {} takes back all changes of the module, and other objects are
// merged into earlier changes, where a null entry takes back its key. All checks come before the
// lock and the record, so settings that are refused change nothing.
Json Service::Configure(const std::string& module, const Json& settings) {
    const auto types = engine::Type::Marked("Config");
    const auto type = std::ranges::find(types, module, [](auto* one) { return one->Find("Config")->Text(); });
    static const Json packaged = PackagedFiles("Configuration/configuration");
    if (type == types.end() && !packaged[module].IsObject())
        throw std::invalid_argument(fmt::format("There is no module {}", module));
    if (!settings.IsNull() && !settings.IsObject())
        throw std::invalid_argument("The settings of a module are an object, such as {\"LifeRegenerationTime\": 900}");
    if (type != types.end()) {
        CheckNames(settings, **type, module);
        // The names of all keys have been checked by now. Values are checked without the nulls,
        // since a null here is an order to take a key back and no setting.
        Json wanted = settings;
        for (auto& [key, value] : settings.Entries())
            if (value.IsNull()) wanted.Erase(key);
        foundation::FindMistakes(**type, wanted, [&](const std::string& what, const Json&) {
            throw std::invalid_argument(fmt::format("{}: {}", module, what));
        });
    }
    const auto lock = Lock();
    auto changed = records.Get<ChangedConfiguration>("");
    // Returns before anything is saved, so a mere question doesn't raise the version.
    if (settings.IsNull()) return changed.Module(module, packaged);
    Json& own = changed.Modules[module];
    // {} leaves an empty object and doesn't remove the module. So the module is still among those
    // sent out, and games that have the old change get the packaged values again.
    if (own.IsNull() || settings.Entries().empty()) own = Json::Object{};
    for (auto& [key, value] : settings.Entries())
        if (value.IsNull())
            own.Erase(key);
        else
            own[key] = value;
    // Above any version that comes with a game, and with each change.
    changed.Modules["Version"] =
        std::max<int64_t>(static_cast<int64_t>(clock.Now()), changed.Modules["Version"].Int() + 1);
    // Two changes at the same time still get different versions: with the clock at 1,700,000,000
    // the first gets that number and the second 1,700,000,001. The same holds if the clock has
    // gone back.
    records.Save("", changed);
    return changed.Module(module, packaged);
}

}  // namespace service
