#pragma once

// The photo album of the garden fair, without a picture. Each order that is served brings film; film leads from step to step
// of a bar, and each step gives a photo or a gift. Four photos of a group make a group photo.
//
//     PhotoAlbum album{needs.settings, needs.inventory, [this]() -> std::optional<AlbumOfFair> { … }};
//
//     album.CollectPhotos();                              // wherever film has come in, and before that is saved
//     if (auto gift = album.Claim(step)) Grant(*gift);    // the player takes what is no photo himself
//     Give(album.ClaimAll({meta, film, data}));           // at the fair's end, what he has left there
//
// Steps stand in the fair's schedule, and film counts from 0 at each fair. Photos are the player's for good: at the next fair,
// a step with one that he has gives coins.

#include "engine/base/Collections.h"
#include "engine/base/Event.h"
#include "game/economy/Items.h"
#include "game/feature/RewardTrack.h"
#include "game/foundation/Schema.h"
#include "game/persistence/Saved.h"

namespace economy {
class InventoryService;
}
namespace features::album {

using economy::ItemAmount;

struct CONFIG("PhotoAlbumConfig") PhotoAlbumConfig {
    DESCRIPTION("Minimum level to unlock the feature. Leave empty for no requirement.")
    KEY("LevelRequiredToUnlock") int LevelRequired = 0;
};

// ---- What a fair says of its album: "album" in the schedule's meta ----

struct PhotoAlbumStageRewardData {
    KEY("photoRewardId") TITLE("Photo") GRIDCOLUMNS(4) SCHEMAENUM("Photo") std::string PhotoRewardId;  // none: an item
    KEY("itemId") TITLE("Inventory item") GRIDCOLUMNS(4) SCHEMAENUM("InventoryItems") std::string ItemId;
    KEY("amount") TITLE("Amount") GRIDCOLUMNS(4) int Amount = 1;
};
struct REQUIREALL PhotoAlbumStageConfig {
    KEY("currency") TITLE("Currency") int Currency = 0;  // film since the fair's beginning
    KEY("reward") TITLE("Reward") PhotoAlbumStageRewardData Reward;
};
struct TITLE("Photo Album") DESCRIPTION("Moved configuration of the stages into metadata") PhotoAlbumFeatureMetaData {
    TITLE("Photo Album ID")
    DESCRIPTION("ID of the photo album that should be used")
    KEY("photoAlbumId") REQUIRED SCHEMAENUM("PhotoAlbum") std::string PhotoAlbumId;
    KEY("TutorialEnabled") DESCRIPTION("Is tutorial enabled?") bool TutorialEnabled = false;  // at the first look
    TITLE("Stages")
    DESCRIPTION("Config for the photo album stages")
    KEY("stagesConfig") REQUIRED std::vector<PhotoAlbumStageConfig> StageConfigs;  // their film never falls
    KEY("then") PhotoAlbumStageConfig Then;  // again and again after the last; no film: nothing
    DESCRIPTION("In place of a photo that the player has already")
    KEY("knownPhoto") PhotoAlbumStageRewardData KnownPhoto{{}, economy::InventoryItem::Coin, 20};
};

// ---- What the player has reached at this fair ----

struct PhotoAlbumFairData {
    KEY("claimedRewards") std::vector<std::string> ClaimedRewards;  // "3_Coin": the step, from 0, and what it gave
    KEY("currentVisualCurrencyAmount") int SeenFilm = 0;            // up to which the album has shown the bar filling
    KEY("paidTwice") std::vector<std::string> ClaimedTwice;         // on two phones: to be taken back once
    void MergeFromOther(const PhotoAlbumFairData& newest, const PhotoAlbumFairData* last) {
        if (last)
            ClaimedTwice =
                MergedSteps(ClaimedTwice, PaidTwice(ClaimedRewards, newest.ClaimedRewards, last->ClaimedRewards));
        ClaimedRewards = MergedSteps(ClaimedRewards, newest.ClaimedRewards);
        SeenFilm = std::max(SeenFilm, newest.SeenFilm);
    }
};

// ---- What he keeps ----

struct AlbumPhoto {
    KEY("PhotoAlbumId") std::string PhotoAlbumId;
    KEY("GroupId") std::string GroupId;
    KEY("Id") std::string Id;  // empty: the group photo
    friend auto operator<=>(const AlbumPhoto&, const AlbumPhoto&) = default;
};
struct RECORD("photoAlbumPersistableState") PhotoAlbumPersistableState {
    KEY("photos") std::vector<AlbumPhoto> Photos;  // in the order in which he won them
    KEY("seen") std::vector<AlbumPhoto> Seen;      // those that have been shown to him as new
    KEY("stuck") std::vector<AlbumPhoto> Stuck;    // those that he has seen come into the collection
    KEY("opened") bool WasOpened = false;          // then he knows what it is good for
    void MergeFromOther(const PhotoAlbumPersistableState& newest, const PhotoAlbumPersistableState* last) {
        Photos = MergedSteps({}, Photos);  // each once
        for (const auto* other : {&newest, last}) {
            if (!other) continue;
            Photos = MergedSteps(Photos, other->Photos);
            Seen = MergedSteps(Seen, other->Seen);
            Stuck = MergedSteps(Stuck, other->Stuck);
            WasOpened |= other->WasOpened;
        }
    }
};

// ---- Which photos there are: assets/resources/Definitions/PhotoAlbumDefinitions.json ----

struct PhotoDefinition {
    KEY("id") std::string Id;  // and its picture, Photos/ID in the album's bundle
    KEY("caption") std::string Caption;
};
struct GroupPhotoDefinition {
    KEY("id") std::string Id;            // and its picture, too
    KEY("name") std::string Name;        // while it is being won
    KEY("caption") std::string Caption;  // of the group photo
    KEY("photos") std::vector<PhotoDefinition> Photos;
};
struct PhotoAlbumDefinition {
    KEY("id") std::string Id;
    KEY("groups") std::vector<GroupPhotoDefinition> Groups;
};
ENUMVALUES("PhotoAlbum") std::vector<std::string> PhotoAlbumIds();
ENUMVALUES("Photo") std::vector<std::string> PhotoIds();

// The running fair, for one moment.
struct AlbumOfFair {
    std::shared_ptr<const PhotoAlbumFeatureMetaData> plan;
    int film;
    PhotoAlbumFairData& data;
};

class PhotoAlbum {
public:
    using Fair = std::function<std::optional<AlbumOfFair>()>;  // none while there is none
    PhotoAlbum(persistence::UserSettings& settings, economy::InventoryService& inventory, Fair fair);

    struct Stage {
        int Order = 0;  // from 0
        int Film = 0;
        AlbumPhoto Photo;  // or else, with an empty id
        ItemAmount Gift;
        bool IsReached = false, IsClaimed = false;
        bool GivesPhoto() const { return !Photo.Id.empty(); }
    };
    Event<const AlbumPhoto&> PhotoClaimed;  // also a group photo, after its last one
    Event<const Stage&> RewardClaimed;

    bool IsOn() const;                  // there is a fair, and it has an album that this game knows
    std::vector<Stage> Stages() const;  // of those that come again and again, up to the next
    int Film() const;
    int CountNews() const;  // photos that he has not seen, and gifts that he may take
    std::string IconOf(const Stage& stage) const;
    bool GivesPhotos() const;      // not to who has them all from an earlier fair
    bool AreAllPhotosWon() const;  // then the fair is won
    int GetExcess() const;         // film that has not led to a step

    void CollectPhotos();                        // and group photos
    std::optional<ItemAmount> Claim(int stage);  // the caller grants it, in the same frame
    std::vector<ItemAmount> ClaimAll(const AlbumOfFair& ending);

    // ---- The album itself ----
    const PhotoAlbumDefinition* Definition() const;  // of this fair; none: this game doesn't know it
    bool Has(const AlbumPhoto& photo) const { return Contains(state->Photos, photo); }
    bool IsNew(const AlbumPhoto& photo) const { return Has(photo) && std::ranges::count(state->Seen, photo) == 0; }
    bool IsNewInCollection(const AlbumPhoto& photo) const {
        return Has(photo) && std::ranges::count(state->Stuck, photo) == 0;
    }
    void MarkAsSeen(const AlbumPhoto& photo);
    void MarkAsSeenInCollection(const AlbumPhoto& photo);
    bool NeedsExplaining() const;  // until he has read how it works
    void MarkAsExplained();
    // How the bar goes on from film that the player has seen there before: RewardTrack.h.
    std::vector<RewardTrack::Way> WayFrom(int seenFilm) const;
    int SeenFilm() const;
    void MarkFilmAsSeen(int film);  // more may have come since

private:
    const PhotoAlbumDefinition* FindAlbum(const std::string& id) const;
    AlbumPhoto Find(const std::string& album, const std::string& photo) const;
    Stage StageAt(const AlbumOfFair& now, int step) const;
    RewardTrack Track(const AlbumOfFair& now) const;
    void TakeBackWhatWasClaimedTwice(const AlbumOfFair& now);
    void CollectPhotos(const AlbumOfFair& now);
    std::optional<ItemAmount> Claim(const AlbumOfFair& now, int step);
    enum class Tells { No, Yes };
    void Add(AlbumPhoto photo, Tells tells = Tells::Yes);
    void CompleteGroups(const std::string& album, Tells tells = Tells::Yes);

    const persistence::Saved<PhotoAlbumPersistableState> state;
    economy::InventoryService& inventory;
    const Fair fair;
    const std::vector<PhotoAlbumDefinition> definitions;
    On synced;
};

}  // namespace features::album
