#include "service/Schedule.h"

#include "game/foundation/Logging.h"
#include "service/Service.h"

namespace service {

using backend::FeatureDTO;

double ReadDuration(std::string_view text) {
    double seconds = 0;
    bool isRead = false;
    for (const char *at = text.data(), *end = at + text.size(); at < end; ++at) {
        if (*at == ' ') continue;
        double count = 0;
        const auto [behind, problem] = std::from_chars(at, end, count);
        constexpr std::string_view units = "smhdw";
        const size_t unit = behind < end ? units.find(*behind) : units.npos;
        if (problem != std::errc() || unit == units.npos || count < 0)
            throw std::invalid_argument(fmt::format("'{}' is no time such as 2d, 3h, 20m or 45s", text));
        seconds += count * std::array{1, 60, 3600, 86400, 7 * 86400}[unit];
        isRead = true;
        at = behind;
    }
    if (!isRead) throw std::invalid_argument("A time is missing, such as 2d, 3h, 20m or 45s");
    return seconds;
}

Schedule::Schedule(const Json& files) {
    for (auto& [name, file] : files.Entries()) {
        auto feature = JsonSerializer::FromJson<ScheduledFeature>(file);
        auto seconds = [](const std::optional<std::string>& time) {
            return time ? static_cast<int>(ReadDuration(*time)) : 0;
        };
        Entry entry{name,
                    feature,
                    seconds(feature.Start),
                    seconds(feature.End),
                    seconds(feature.Every),
                    seconds(feature.MinDuration),
                    seconds(feature.MaxDuration)};
        if (feature.Type.empty() || entry.end <= entry.start || (entry.every && entry.every < entry.end - entry.start))
            throw std::invalid_argument(name +
                                        ": a feature needs a type, an end, and must be over before its next turn");
        entries.push_back(std::move(entry));
    }
}

Schedule Schedule::Packaged() {
    try {
        return Schedule(PackagedFiles("Schedule/schedule"));
    } catch (const std::exception& error) {
        Log::Error("Service", "No features are scheduled: {}", error.what());
        return Schedule(Json());
    }
}

FeatureDTO Schedule::TurnOf(const Entry& entry, int64_t turn, int64_t first) {
    const int64_t begin = first + turn * entry.every;
    return {.Id = fmt::format("{}-{}", entry.name, turn),
            .Type = entry.feature.Type,
            .Name = entry.name,
            .StartAt = begin + entry.start,
            .EndAt = begin + entry.end,
            .MaxDuration = entry.maxDuration,
            .MinDuration = entry.minDuration,
            .Meta = entry.feature.Meta,
            .MetaVersion = entry.feature.MetaVersion.value_or(0)};
}

backend::FeaturesGetResultV2 Schedule::List(int64_t first, int64_t now,
                                            const backend::FeaturesGetParametersV2& asked) const {
    backend::FeaturesGetResultV2 list;
    auto names = [](const std::vector<std::string>& ids, const std::string& id) {
        return std::ranges::find(ids, id) != ids.end();
    };
    for (const Entry& entry : entries) {
        const auto accepted = asked.AcceptedVersions.find(entry.feature.Type);
        const int64_t since = now - first - entry.start;
        const int64_t latest = since < 0 ? -1 : entry.every ? since / entry.every : 0;  // the turn that began last
        // What a phone still runs must stay known to it, also long after its end.
        for (int64_t turn = 0; turn <= (entry.every ? latest + 1 : 0); ++turn) {
            const std::string id = fmt::format("{}-{}", entry.name, turn);
            const bool isOver = first + turn * entry.every + entry.end <= now;
            if (names(asked.Ended, id)) {
                if (isOver) list.Ended.push_back(id);  // nobody needs to remember it any more
                continue;
            }
            if (isOver && !names(asked.Running, id)) continue;
            FeatureDTO feature = TurnOf(entry, turn, first);
            if (accepted == asked.AcceptedVersions.end()) {
                list.Unsupported.push_back(std::move(feature));
                continue;
            }
            if (!entry.feature.MetaVersion) feature.MetaVersion = accepted->second;
            auto& where = isOver ? list.Unavailable : feature.StartAt > now ? list.Upcoming : list.Available;
            where.push_back(std::move(feature));
        }
    }
    return list;
}

}  // namespace service
