#pragma once

// When features are on. Each has a file in assets/resources/Schedule/schedule.list:
//
//     {"type": "external-survey", "start": "2d", "end": "5d", "every": "14d", "minDuration": "1h", "meta": {…}}
//
// Times count from the player's first start, so that a new player, too, meets something new every day. This one is on
// from his third to his fifth day, then again two weeks later, and so on; it can't be joined in its last hour. Each turn
// is a feature of its own, named by the file and the turn: "Survey-0", "Survey-1" …

#include "game/backend/LiveContent.h"

namespace service {

// "2d", "90m", "1h 30m": seconds. Throws for anything else.
double ReadDuration(std::string_view text);

struct ScheduledFeature {
    KEY("type") std::string Type;  // which part of the game handles it
    KEY("start") std::string Start = "0d";
    KEY("end") std::string End;
    KEY("every") std::optional<std::string> Every;  // once, if it is left out
    KEY("minDuration") std::optional<std::string> MinDuration;
    KEY("maxDuration") std::optional<std::string> MaxDuration;  // of those that have joined; else until its end
    KEY("meta") Json Meta = Json::Object{};
    KEY("metaVersion") std::optional<int> MetaVersion;  // else the one that the game wants
};

class Schedule {
public:
    explicit Schedule(const Json& files);  // by name; throws for one that can't be
    static Schedule Packaged();            // what comes with the game

    // What a player is told who began to play at `first`.
    backend::FeaturesGetResultV2 List(int64_t first, int64_t now, const backend::FeaturesGetParametersV2& asked) const;

private:
    struct Entry {
        std::string name;
        ScheduledFeature feature;
        int64_t start, end, every;  // seconds; every: 0 for once
        int minDuration, maxDuration;
    };
    static backend::FeatureDTO TurnOf(const Entry& entry, int64_t turn, int64_t first);
    std::vector<Entry> entries;
};

}  // namespace service
