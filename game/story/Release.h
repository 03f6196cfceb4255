#pragma once

// Which days of the story the player may enter. Days lie in the game before they open: MaxChaptersDatabase says how many are
// open in this version, and a feature of the type "vistel-release" opens more from its date on. What was open once stays so.

#include "game/liveops/LiveFeature.h"
#include "game/story/Storylines.h"

namespace content {
class UrlDatabaseRegistry;
}

namespace story {

struct MaxChapterForStory {
    DESCRIPTION("ID of the story.")
    KEY("StoryId") FIELD() std::string StoryId;
    DESCRIPTION("Max available story chapter. Zero equals max available chapter in build.")
    KEY("MaxAvailableChapter") FIELD() int MaxAvailableChapter = 0;
};
class ASSET("MaxChaptersDatabase") MaxChaptersDatabase : public engine::DataAsset {
public:
    FIELD() std::vector<MaxChapterForStory> maxChapters;
};

struct SCHEDULED("vistel-release") TITLE("📅️ Story and Level Release")
    DESCRIPTION("Add optional minimum level database revision parameter") ReleaseMetaData : liveops::FeatureMetaData {
    DESCRIPTION("Max chapter per storyline.")
    KEY("MaxChapterForStories") std::vector<MaxChapterForStory> MaxChapterForStories;
    DESCRIPTION(
        "Minimum level database revision required before the feature will activate. If 0, there will be no level "
        "database requirement.")
    KEY("MinimumLevelDatabaseRevision") int MinimumLevelDatabaseRevision = 0;  // else the days wait for newer levels
};

struct RECORD("vistelRelease") ReleasedChaptersState {
    KEY("MaxReleasedChapters") std::map<std::string, int> MaxReleasedChapters;  // of each storyline
    void MergeFromOther(const ReleasedChaptersState& newest, const ReleasedChaptersState* /*last*/) {
        for (auto& [id, chapter] : newest.MaxReleasedChapters)
            MaxReleasedChapters[id] = std::max(MaxReleasedChapters[id], chapter);
    }
};

class AvailableChapters final : public IAvailableChapters {
public:
    AvailableChapters(liveops::FeatureManager& features, UserSettings& settings, content::IVistelAssetLoader& assets,
                      const content::UrlDatabaseRegistry& bundles);
    int GetMaxAvailableChapter(const std::string& storylineId) override;
    bool CanRead(const StorylineChapter& chapter) override;
    int GetMaxReleasedChapter(const std::string& storylineId);  // 0: there is no limit but what the content has

    std::function<int()> RevisionOfLevels;  // newer ones may have come than those of the game

private:
    void Update();
    bool CameWithGame(const StorylineChapter& chapter) const;
    persistence::Saved<ReleasedChaptersState> released;
    content::IVistelAssetLoader& assets;
    const content::UrlDatabaseRegistry& bundles;
    liveops::LiveFeature<ReleaseMetaData> release;
    On listed, came;
};

struct VistelReleaseSystem : composition::SystemComposer {
    struct Needs {
        liveops::FeatureManager& features;
        UserSettings& settings;
        content::IVistelAssetLoader& assets;
        content::UrlDatabaseRegistry& bundles;
    } needs;
    PROVIDES AvailableChapters chapters{needs.features, needs.settings, needs.assets, needs.bundles};
};

}  // namespace story
