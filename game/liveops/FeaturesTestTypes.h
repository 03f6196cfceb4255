#pragma once

#include "game/liveops/FeatureHandler.h"

namespace liveops::testtypes {

struct RaceMetaData : FeatureMetaData {
    KEY("goal") int Goal = 10;
};
struct RaceData : FeatureInstanceCustomData {
    KEY("p") int Progress = 0;
};
struct RaceTypeData : FeatureTypeCustomData {
    KEY("won") int Won = 0;
};

// Its metadata has two versions: the first calls the goal "g".
class RaceHandler : public FeatureHandler<RaceMetaData, RaceData, RaceTypeData> {
public:
    explicit RaceHandler(FeatureManager& manager, Facts facts = {.type = "race", .metaVersion = 2})
        : FeatureHandler(manager, std::move(facts)) {}

protected:
    void MergeInstance(RaceData& into, const RaceData& here, const RaceData& there) override {
        into.Progress = std::max(here.Progress, there.Progress);
    }
    std::optional<Json> UpgradeMetaData(Json json, int, int) override {
        if (!json.Has("g")) return std::nullopt;
        const Json goal = json["g"];
        json["goal"] = goal;
        return json;
    }
    std::vector<int> NotificationTimes() const override { return {3600, 600}; }
    std::string GetNotificationText(int seconds, const ActivatedFeatureInstanceData&) const override {
        return fmt::format("{} left", seconds);
    }
};

class RaceActivation : public FeatureActivation<RaceHandler> {
public:
    using FeatureActivation::FeatureActivation;
    bool FeatureEnabled() const override { return true; }
    int level = 1;

protected:
    Conditions Requirements(const RaceMetaData&) const override {
        return Conditions({{"LevelReached", [this] { return level >= 1; }}});
    }
    bool ShouldActivateLocalFeatureInternal(int unlocked) const override { return unlocked >= 5; }
    int LocalFeatureDuration() const override { return 3600; }
};

}  // namespace liveops::testtypes
