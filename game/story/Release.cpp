#include "game/story/Release.h"

#include "game/content/BundleDatabases.h"
#include "game/foundation/Assets.h"
#include "game/liveops/FeatureManager.h"
#include "game/platform/SystemInfo.h"
#include "game/story/DayNeeds.h"

namespace story {

AvailableChapters::AvailableChapters(liveops::FeatureManager& features, UserSettings& settings,
                                     content::IVistelAssetLoader& assets, const content::UrlDatabaseRegistry& bundles)
    : released(settings),
      assets(assets),
      bundles(bundles),
      release(
          features,
          {.type = "vistel-release",
           .metaVersion = 3,
           .removed = liveops::Removed::RunsOut,
           .moment = liveops::Moment::Own,
           // The second version asked for no certain levels: its metadata reads as it is.
           .upgrade = [](Json meta, int from) { return from == 2 ? std::optional(std::move(meta)) : std::nullopt; }}),
      listed(features.OnFeatureListUpdated, [this] { Update(); }),
      came(features.MomentCame, [this] {
          if (release.IsOver()) Update();  // the next one may have been listed for long
      }) {}

void AvailableChapters::Update() {
    release.EndOrBegin();
    release.Begin();  // the next one may follow at once
    OnAvailableChaptersUpdated.Raise();
}

static bool HaveLevelsCome(const ReleaseMetaData& release, const std::function<int()>& revisionOfLevels) {
    const int needed = release.MinimumLevelDatabaseRevision;
    if (needed <= 0) return true;  // not all levels that come later have a revision
    return (revisionOfLevels ? revisionOfLevels() : platform::SystemInfo::GetVersionCode()) >= needed;
}

int AvailableChapters::GetMaxReleasedChapter(const std::string& storylineId) {
    const auto& inGame = SingletonAsset<MaxChaptersDatabase>::Instance().maxChapters;
    auto entry = std::ranges::find(inGame, storylineId, &MaxChapterForStory::StoryId);
    int chapter = entry == inGame.end() ? 0 : entry->MaxAvailableChapter;
    if (chapter == 0) return 0;
    const auto meta = release.Meta();
    if (meta && HaveLevelsCome(*meta, RevisionOfLevels))
        for (auto& one : meta->MaxChapterForStories)
            if (one.StoryId == storylineId) chapter = std::max(chapter, one.MaxAvailableChapter);
    int& highest = released->MaxReleasedChapters[storylineId];
    return highest = std::max(highest, chapter);
}

int AvailableChapters::GetMaxAvailableChapter(const std::string& storylineId) {
    const auto database = assets.LoadAsset<StorylineDatabase>();
    if (!database) return 0;
    if (!database->HasStoryline(storylineId)) return 0;
    const int count = database->GetStoryline(storylineId).ChapterCount(), open = GetMaxReleasedChapter(storylineId);
    return open == 0 ? count : std::min(open, count);
}

bool AvailableChapters::CameWithGame(const StorylineChapter& chapter) const {
    const auto database = assets.LoadAsset<StorylineDatabase>();
    const auto* id = database && database->HasStoryline(chapter.StorylineId)
                         ? database->GetStoryline(chapter.StorylineId).BundleOf(chapter.Chapter)
                         : nullptr;
    return id && bundles.CameWithGame({*id, {}});
}

// Nobody loses a day that he has: what only a newer game knows in it is passed over.
bool AvailableChapters::CanRead(const StorylineChapter& chapter) {
    const auto database = assets.LoadAsset<ChapterNeedsDatabase>();
    return !database || database->AreKnown(chapter) || CameWithGame(chapter);
}

}  // namespace story
