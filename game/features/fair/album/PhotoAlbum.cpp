#include "game/features/fair/album/PhotoAlbum.h"

#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "game/economy/Inventory.h"
#include "game/economy/ItemDefinitions.h"
#include "game/foundation/JsonSerializer.h"
#include "game/persistence/UserSettings.h"
#include "game/tutorials/Tutorials.h"

namespace features::album {

static std::vector<PhotoAlbumDefinition> ReadDefinitions() {
    const auto text = engine::Resources::ReadFile("Definitions/PhotoAlbumDefinitions", ".json");
    return foundation::JsonSerializer::Decode<std::vector<PhotoAlbumDefinition>>(text.value_or("[]")).value();
}

std::vector<std::string> PhotoAlbumIds() {
    std::vector<std::string> ids;
    for (auto& album : ReadDefinitions()) ids.push_back(album.Id);
    return ids;
}
std::vector<std::string> PhotoIds() {
    std::vector<std::string> ids;
    for (auto& album : ReadDefinitions())
        for (auto& group : album.Groups)
            for (auto& photo : group.Photos) ids.push_back(photo.Id);
    return ids;
}

PhotoAlbum::PhotoAlbum(persistence::UserSettings& settings, economy::InventoryService& inventory, Fair fair)
    : state(settings),
      inventory(inventory),
      fair(std::move(fair)),
      definitions(ReadDefinitions()),
      synced(settings.SettingsSynced, [this] {
          if (const auto now = this->fair()) TakeBackWhatWasClaimedTwice(*now);
      }) {}

// ---- Steps ----

static std::string KeyOf(const PhotoAlbum::Stage& stage) {
    return fmt::format("{}_{}", stage.Order, stage.GivesPhoto() ? stage.Photo.Id : stage.Gift.ItemId);
}

PhotoAlbum::Stage PhotoAlbum::StageAt(const AlbumOfFair& now, int step) const {
    const auto& planned = now.plan->StageConfigs;
    const PhotoAlbumStageRewardData* reward =
        step < static_cast<int>(planned.size()) ? &planned[static_cast<size_t>(step)].Reward : &now.plan->Then.Reward;
    Stage stage{.Order = step};
    if (!reward->PhotoRewardId.empty()) {
        stage.Photo = Find(now.plan->PhotoAlbumId, reward->PhotoRewardId);
        const bool isOfThisFair = Contains(now.data.ClaimedRewards, KeyOf(stage));
        if (stage.GivesPhoto() && (isOfThisFair || !Has(stage.Photo))) return stage;
        stage.Photo = {};
        reward = &now.plan->KnownPhoto;
    }
    stage.Gift = {reward->ItemId, reward->Amount};
    return stage;
}

RewardTrack PhotoAlbum::Track(const AlbumOfFair& now) const {
    auto steps = StepsOf(now.plan->StageConfigs, &PhotoAlbumStageConfig::Currency);
    const int last = steps.empty() ? 0 : steps.back(), more = now.plan->Then.Currency;
    constexpr int most = 200;
    for (int i = 1; more > 0 && !steps.empty() && i <= most && steps.back() <= now.film; ++i)
        steps.push_back(static_cast<int>(std::min<int64_t>(last + int64_t{more} * i, INT32_MAX)));
    return {std::move(steps), now.film,
            TakenKeys(now.data.ClaimedRewards, [this, now](int step) { return KeyOf(StageAt(now, step)); })};
}

bool PhotoAlbum::IsOn() const {
    const auto now = fair();
    const auto* album = now ? FindAlbum(now->plan->PhotoAlbumId) : nullptr;
    return album && !album->Groups.empty() && !now->plan->StageConfigs.empty();
}

std::vector<PhotoAlbum::Stage> PhotoAlbum::Stages() const {
    std::vector<Stage> stages;
    const auto now = fair();
    if (!now) return stages;
    const RewardTrack track = Track(*now);
    for (int step = 0; step < track.Count(); ++step) {
        auto& stage = stages.emplace_back(StageAt(*now, step));
        stage.Film = track.PointsAt(step);
        stage.IsReached = track.IsReached(step);
        stage.IsClaimed = track.IsTaken(step);
    }
    return stages;
}

int PhotoAlbum::Film() const {
    const auto now = fair();
    return now ? now->film : 0;
}

int PhotoAlbum::CountNews() const {
    const auto* album = Definition();
    if (!album) return 0;
    auto news = std::ranges::count_if(Stages(), [&](const Stage& stage) {
        return !stage.GivesPhoto() && stage.IsReached && !stage.IsClaimed && inventory.CanGive(stage.Gift);
    });
    for (auto& group : album->Groups)  // also of an earlier fair
        news +=
            std::ranges::count_if(group.Photos, [&](auto& photo) { return IsNew({album->Id, group.Id, photo.Id}); });
    return static_cast<int>(news);
}
std::string PhotoAlbum::IconOf(const Stage& stage) const {
    if (stage.GivesPhoto()) return "PhotoItem";
    const auto* item = inventory.GetItemMetaData(stage.Gift.ItemId);
    return item ? item->IconSpriteName : "Gift";
}

bool PhotoAlbum::GivesPhotos() const { return std::ranges::any_of(Stages(), &Stage::GivesPhoto); }
bool PhotoAlbum::AreAllPhotosWon() const {
    const auto now = fair();
    return now && IsOn() && std::ranges::all_of(now->plan->StageConfigs, [&](auto& stage) {
               return stage.Reward.PhotoRewardId.empty() || stage.Currency <= now->film;
           });
}

int PhotoAlbum::GetExcess() const {
    const auto stages = Stages();
    int excess = stages.empty() ? 0 : Film();
    for (auto& stage : stages) excess = stage.IsReached ? Film() - stage.Film : excess;
    return excess;
}

// ---- Claiming ----

void PhotoAlbum::CollectPhotos() {
    if (const auto now = fair()) CollectPhotos(*now);
}
void PhotoAlbum::CollectPhotos(const AlbumOfFair& now) {
    // Where photos have come together from two phones, each phone finds that out for itself: it is no news.
    CompleteGroups(now.plan->PhotoAlbumId, Tells::No);
    RewardTrack track = Track(now);
    for (int step : track.Waiting())
        if (Stage stage = StageAt(now, step); stage.GivesPhoto() && track.Take(step)) {
            stage.Film = track.PointsAt(step);
            Add(stage.Photo);
            CompleteGroups(now.plan->PhotoAlbumId);
            RewardClaimed.Raise(stage);
        }
}

std::optional<ItemAmount> PhotoAlbum::Claim(int step) {
    const auto now = fair();
    return now ? Claim(*now, step) : std::nullopt;
}
std::optional<ItemAmount> PhotoAlbum::Claim(const AlbumOfFair& now, int step) {
    Stage stage = StageAt(now, step);
    RewardTrack track = Track(now);
    if (!inventory.CanGive(stage.Gift) || !track.Take(step)) return std::nullopt;
    stage.Film = track.PointsAt(step);
    state.Save();
    RewardClaimed.Raise(stage);
    return stage.Gift;
}

std::vector<ItemAmount> PhotoAlbum::ClaimAll(const AlbumOfFair& ending) {
    CollectPhotos(ending);
    TakeBackWhatWasClaimedTwice(ending);
    std::vector<ItemAmount> gifts;
    for (int step : Track(ending).Waiting())
        if (auto gift = Claim(ending, step)) gifts.push_back(*gift);
    return ItemAmount::GetMergedItems(gifts);
}

void PhotoAlbum::TakeBackWhatWasClaimedTwice(const AlbumOfFair& now) {
    if (now.data.ClaimedTwice.empty()) return;
    for (int step = 0; step < Track(now).Count(); ++step) {
        const Stage stage = StageAt(now, step);
        if (stage.GivesPhoto() || !Contains(now.data.ClaimedTwice, KeyOf(stage))) continue;
        TakeBack(inventory, {stage.Gift}, "PhotoAlbumInventoryRewards");
    }
    now.data.ClaimedTwice.clear();
    state.Save();
}

// ---- The album itself ----

const PhotoAlbumDefinition* PhotoAlbum::FindAlbum(const std::string& id) const {
    const auto found = std::ranges::find(definitions, id, &PhotoAlbumDefinition::Id);
    return found == definitions.end() ? nullptr : &*found;
}
const PhotoAlbumDefinition* PhotoAlbum::Definition() const {
    const auto now = fair();
    return now ? FindAlbum(now->plan->PhotoAlbumId) : nullptr;
}

AlbumPhoto PhotoAlbum::Find(const std::string& album, const std::string& photo) const {
    if (const auto* found = FindAlbum(album))
        for (auto& group : found->Groups)
            if (Contains(group.Photos, photo, &PhotoDefinition::Id)) return {album, group.Id, photo};
    return {};
}

void PhotoAlbum::Add(AlbumPhoto photo, Tells tells) {
    state->Photos.push_back(photo);
    state.Save();
    if (tells == Tells::Yes) PhotoClaimed.Raise(photo);
}

void PhotoAlbum::CompleteGroups(const std::string& id, Tells tells) {
    const auto* album = FindAlbum(id);
    if (!album) return;
    for (auto& group : album->Groups) {
        const bool isComplete = !group.Photos.empty() && std::ranges::all_of(group.Photos, [&](auto& photo) {
            return Has({album->Id, group.Id, photo.Id});
        });
        if (const AlbumPhoto whole{album->Id, group.Id}; isComplete && !Has(whole)) Add(whole, tells);
    }
}

void PhotoAlbum::MarkAsSeen(const AlbumPhoto& photo) {
    if (!IsNew(photo)) return;
    state->Seen.push_back(photo);
    state.Save();
}

void PhotoAlbum::MarkAsSeenInCollection(const AlbumPhoto& photo) {
    if (!IsNewInCollection(photo)) return;
    state->Stuck.push_back(photo);
    state.Save();
}

bool PhotoAlbum::NeedsExplaining() const {
    const auto now = fair();
    return now && now->plan->TutorialEnabled && !state->WasOpened && tutorials::AreTutorialsAllowed();
}
void PhotoAlbum::MarkAsExplained() {
    if (!std::exchange(state->WasOpened, true)) state.Save();
}

std::vector<RewardTrack::Way> PhotoAlbum::WayFrom(int seenFilm) const {
    const auto now = fair();
    return now ? Track(*now).WayFrom(seenFilm) : std::vector<RewardTrack::Way>();
}
int PhotoAlbum::SeenFilm() const {
    const auto now = fair();
    return now ? std::min(now->data.SeenFilm, now->film) : 0;  // his other phone's board may have less
}
void PhotoAlbum::MarkFilmAsSeen(int film) {
    if (const auto now = fair()) now->data.SeenFilm = film;
    state.Save();
}

}  // namespace features::album
