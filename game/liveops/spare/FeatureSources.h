#pragma once

// What several sources list, as if one had sent it: the service, or a developer's own list (DebugFeatures.h). The game has the
// service alone.
//
//     FeatureSources sources{"cloud", "debug"};  // where both list an id, the first one's entry counts
//     sources.Update("cloud", lists);

#include "game/liveops/FeatureManager.h"

namespace liveops {

class FeatureSources {
public:
    FeatureSources(std::initializer_list<std::string> names) {
        for (auto& name : names) sources.emplace_back(name, ScheduledFeatures());
    }
    Event<> Updated;

    void Update(const std::string& name, ScheduledFeatures lists) {  // what it lists from now on
        const auto source = std::ranges::find(sources, name, &Source::first);
        if (source == sources.end()) throw std::invalid_argument("There is no source " + name);
        source->second = std::move(lists);
        Updated.Raise();
    }
    ScheduledFeatures All() const {
        ScheduledFeatures all;
        for (auto list : {&ScheduledFeatures::available, &ScheduledFeatures::upcoming, &ScheduledFeatures::unavailable,
                          &ScheduledFeatures::unsupported})
            for (auto& [name, lists] : sources)
                for (auto& feature : lists.*list) {
                    if (std::ranges::count(all.*list, feature.Id, &FeatureData::Id)) continue;
                    (all.*list).push_back(feature);
                    (all.*list).back().Source = name;
                }
        return all;
    }

private:
    using Source = std::pair<std::string, ScheduledFeatures>;
    std::vector<Source> sources;
};

}  // namespace liveops
