/*
 * Places the phone in a tier and holds the answer for the rest of the run. The constructor reads
 * the score lists into memory, and the first GetTier has ResolveTier ask the stored choice, or
 * else FindDefault, which walks from exact knowledge of the model down to a guess from the
 * hardware. Each resolution is reported to analytics first and then raised to listeners. Choices
 * and scores set by hand go to local storage and leave the tier already held as it is.
 */
#include "game/performance/DeviceTier.h"

#include "engine/assets/Resources.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/Phone.h"
#include "engine/scene/Application.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"
#include "game/platform/SystemInfo.h"

namespace performance {

using engine::Phone;
using platform::SystemInfo;

static const Category category = "TieredPerformance";

static float Gigabytes() { return static_cast<float>(Phone::GetMemory().total) / (1 << 30); }

// A quarter of the memory, kept between 256 and 4096 MB: 6 GB give 1536, half a GB gives 256
// instead of 128, and from 16 GB on it stays at 4096.
float GraphicsMegabytes() { return std::clamp(Gigabytes() / 4, 0.25f, 4.f) * 1024; }

// The weaker of the two figures decides: 8 GB with 2 processors is Normal, with 4 it is High, and
// under 3 GB no number of processors helps.
static TierType TierOfMachine() {
    const float memory = Gigabytes();
    const int processors = Phone::GetProcessor().count;
    if (memory < 3 || processors < 2) return TierType::Low;
    return memory < 6 || processors < 4 ? TierType::Normal : TierType::High;
}

// With 5500 and 9000, a score of 5500 is Low, 5501 Normal and 9000 High. High is asked first, so
// it wins should the thresholds overlap.
TierType TierOfScore(int score, const PassmarkDatabaseConfiguration& thresholds) {
    const int low = thresholds.ThresholdLowToNormal, high = thresholds.ThresholdNormalToHigh;
    if (high >= 1 && score >= high) return TierType::High;
    if (low >= 1 && score <= low) return TierType::Low;
    return score > 0 ? TierType::Normal : TierType::None;
}

DeviceTier::DeviceTier(ConfigGetter<TieredPerformanceConfig> configuration, analytics::IAnalytics& analytics,
                       ILocalStorage& storage)
    : configuration(configuration),
      analytics(analytics),
      stored(storage, "TieredPerformance", "PersistedTier"),
      byHand(storage, "TieredPerformance", "PassmarkOverrides") {
    // The order of the configuration is kept, because FindScored lets the earlier list win.
    for (auto& one : configuration->DatabasesAndroid) databases.push_back(Load(one));
}

// Only whole numbers and texts: a list that is no such list is told of, and knows nobody.
DeviceTier::Scores DeviceTier::Load(const PassmarkDatabaseConfiguration& configuration) const {
    const std::string& file = configuration.File;
    Scores read{configuration, {}};
    // Whatever goes wrong with one list ends in the handler below, so the other lists still load.
    try {
        const auto text = engine::Resources::ReadFile(file, ".json");
        if (!text || Trim(*text).empty())
            throw std::runtime_error(
                fmt::format("Database empty or contains only whitespace: '{}'. Ensure the JSON "
                            "file exists in Resources and is properly formatted.",
                            file));
        const auto all = JsonSerializer::ParseText(*text);
        if (!all || !all->IsObject())
            throw std::runtime_error(fmt::format(
                "Failed to parse JSON from '{}'. Ensure the file contains valid JSON in dictionary format.", file));
        for (auto& [model, score] : all->Entries()) {
            if (!score.IsNumber())
                throw std::runtime_error(
                    fmt::format("Invalid JSON format in '{}'. Expected dictionary format like {{\"deviceId\": "
                                "passmarkValue}}, but got incompatible structure for '{}'.",
                                file, model));
            read.scores[model] = score.Number();
        }
    } catch (const std::exception&) {
        // Entries read before the bad one go too, so half a list decides nothing. The empty list
        // stays among the databases, and the search passes over it.
        read.scores.clear();
        analytics.LogEvent(analytics::ClientErrorEvent{
            .errorName = "passmarkDatabaseError", .exception = engine::CurrentExceptionText(), .data0 = file});
    }
    return read;
}

std::optional<Tier> DeviceTier::FindScored(const std::string& model) const {
    // Read from storage on each search, so a score set by hand counts as soon as ResolveTier runs
    // again.
    const auto scoresByHand = byHand.Load().Overrides;
    if (const auto found = scoresByHand.find(model); found != scoresByHand.end()) {
        // A score by hand belongs to no list, so the default thresholds judge it: 7000 is Normal.
        // As the lower one is 5500, the result here is never None.
        const PassmarkDatabaseConfiguration usual;
        return Tier{TierOfScore(found->second, usual),
                    DeviceToTierMappingInfo::PassmarkMapping,
                    found->second,
                    "Overrides",
                    usual.ThresholdLowToNormal,
                    usual.ThresholdNormalToHigh};
    }
    for (auto& [from, scores] : databases) {
        constexpr int unknown = -1;  // as if the phone were not listed
        const auto found = scores.find(model);
        // The fraction is dropped before judging, so 5500.9 counts as 5500 and is Low under the
        // default thresholds.
        const int score = found != scores.end() ? static_cast<int>(found->second) : unknown;
        if (score == unknown) continue;
        const TierType type = TierOfScore(score, from);
        // This takes a score of 0 or less in a list whose lower threshold is off. The list knew
        // the model, so later lists are not asked and FindDefault goes on to the words.
        if (type == TierType::None) break;
        return Tier{type,
                    DeviceToTierMappingInfo::PassmarkMapping,
                    score,
                    from.File,
                    from.ThresholdLowToNormal,
                    from.ThresholdNormalToHigh};
    }
    Log::Info(category, "RawModel not found :{}", model);
    return std::nullopt;
}

// Only "low" and "high" count, in upper or lower case. Any other word gives None, which sends
// FindDefault on to the configured tier.
static TierType TierOfWord(const std::string& model) {
    const auto text = engine::Resources::ReadFile("RawModelToTier", ".json");
    if (!text) return TierType::None;
    try {
        const Json words = Json::Parse(*text, "RawModelToTier");
        const std::string word = engine::ToLower(words[model].Text());
        return word == "low" ? TierType::Low : word == "high" ? TierType::High : TierType::None;
    } catch (const engine::JsonError& error) {
        Log::Warning(category, "{}", error.what());
        return TierType::None;
    }
}

Tier DeviceTier::FindDefault() const {
    const std::string model = SystemInfo::GetModel();
    if (auto scored = FindScored(model)) return *scored;
    if (const TierType word = TierOfWord(model); word != TierType::None)
        return {word, DeviceToTierMappingInfo::FallbackMapping, 0, "Fallback"};
    const TierType configured = configuration->DefaultTierAndroid;
    // Mapping, score and list name keep their defaults here, so analytics sees NoMapping and -1
    // both for a configured tier and for one judged by the machine.
    return {.CurrentTier = configured != TierType::None ? configured : TierOfMachine()};
}

static Tier ChosenTier(TierType type) { return {type, DeviceToTierMappingInfo::UserMapping, 0, "UserSelected"}; }

// The reference points at the member, and a later ResolveTier assigns in place, so whoever keeps
// it sees the new tier.
const Tier& DeviceTier::GetTier() {
    if (!tier) ResolveTier();
    return *tier;
}

void DeviceTier::ResolveTier() {
    const TierType chosen = stored.Load().Tier;
    // Set before TierChanged is raised, so a listener that calls GetTier gets the new tier and
    // does not start another round.
    tier = chosen != TierType::None ? ChosenTier(chosen) : FindDefault();
    Report(*tier);
    TierChanged.Raise(*tier);
}

void DeviceTier::SetScore(const std::string& model, int score) {
    auto scores = byHand.Load();
    // Erasing first makes a score of 0 or less remove the entry, and a positive one replace it.
    scores.Overrides.erase(model);
    if (score > 0) scores.Overrides[model] = score;
    byHand.Save(scores);
}

void DeviceTier::SetTierAndQuit(TierType chosen) {
    // Choosing the tier already in force stores nothing and does not quit. None always gets past
    // this, since a resolved tier is never None; saved, it lets the next start decide by itself.
    if (chosen == GetTier().CurrentTier) return;
    stored.Save({chosen});
    // Tells of the choice, while the held tier stays unchanged until the game has quit.
    Report(ChosenTier(chosen));
    engine::Application::Quit();
}

template <class E> static std::string NameOf(E value) {
    return std::string(TypeOf<E>.NameOf(static_cast<int64_t>(value)));
}

// Without a score the threshold text is "0, 0"; the score is then 0 for a word or a player's
// choice.
void DeviceTier::Report(const Tier& tier) const {
    analytics.LogEvent(
        DeviceTierSelectedEvent{.Tier = NameOf(tier.CurrentTier),
                                .RawModel = SystemInfo::GetModel(),
                                .Passmark = tier.Passmark,
                                .MappingInfo = NameOf(tier.MappingInfo),
                                .DatabaseName = tier.DatabaseName,
                                .Threshold = fmt::format("{}, {}", tier.LowerThreshold, tier.UpperThreshold)});
}

std::string TierCommand(DeviceTier& device, const std::string& tier) {
    if (tier.empty()) {
        const Tier& now = device.GetTier();
        return fmt::format("{}, by {} ({}, {})", NameOf(now.CurrentTier), NameOf(now.MappingInfo), now.DatabaseName,
                           now.Passmark);
    }
    // Names match in upper or lower case. A match returns an empty text, and a word that matches
    // none of the four reaches the exception below.
    for (const TierType type : {TierType::None, TierType::Low, TierType::Normal, TierType::High})
        if (engine::ToLower(NameOf(type)) == engine::ToLower(tier)) return device.SetTierAndQuit(type), "";
    throw std::invalid_argument("It is low, normal or high; none leaves it to the game");
}

}  // namespace performance
