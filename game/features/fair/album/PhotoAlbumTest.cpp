#include "game/features/fair/album/PhotoAlbum.h"

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/JsonSerializer.h"
#include "game/persistence/UserSettings.h"

namespace features::album {

class PhotoAlbumTest : public testing::Test {
protected:
    PhotoAlbumTest() {
        plan = std::make_shared<PhotoAlbumFeatureMetaData>(
            foundation::JsonSerializer::Decode<PhotoAlbumFeatureMetaData>(
                R"({"photoAlbumId": "GardenFair", "TutorialEnabled": true, "stagesConfig": [
                {"currency": 10, "reward": {"photoRewardId": "FirstRoses"}}, {"currency": 25, "reward": {"itemId": "Coin", "amount": 20}},
                {"currency": 40, "reward": {"photoRewardId": "WarmBuns"}}, {"currency": 40, "reward": {"photoRewardId": "HighKite"}},
                {"currency": 60, "reward": {"itemId": "NotKnownYet"}}, {"currency": 80, "reward": {"photoRewardId": "CatNap"}}],
                "then": {"currency": 30, "reward": {"itemId": "Coin", "amount": 5}}})")
                .value());
    }
    std::string Claimed(std::vector<ItemAmount> gifts) {
        std::string text;
        for (auto& gift : gifts) text += fmt::format("{} {},", gift.Amount, gift.ItemId);
        return text;
    }

    TestGame game;
    std::shared_ptr<PhotoAlbumFeatureMetaData> plan;
    PhotoAlbumFairData data;
    int film = 0;
    PhotoAlbum album{game.Get<persistence::UserSettings>(), game.Get<economy::InventoryService>(),
                     [this] { return AlbumOfFair{plan, film, data}; }};
};

TEST_F(PhotoAlbumTest, FilmBringsPhotosByItselfAndGiftsToWhoTakesThem) {
    film = 9;
    EXPECT_EQ(album.GetExcess(), 9) << "also before the first step";

    std::vector<std::string> won;
    On claimed{album.PhotoClaimed, [&](const AlbumPhoto& photo) { won.push_back(photo.GroupId + "/" + photo.Id); }};
    film = 45;
    album.CollectPhotos();
    album.CollectPhotos();
    EXPECT_EQ(won, (std::vector<std::string>{"OpeningDay/FirstRoses", "OpeningDay/WarmBuns", "OpeningDay/HighKite"}));
    EXPECT_EQ(album.CountNews(), 4);
    EXPECT_EQ(Claimed({album.Claim(1).value()}), "20 Coin,");
    EXPECT_FALSE(album.Claim(1));
    EXPECT_FALSE(album.Claim(4)) << "not reached";
    EXPECT_FALSE(album.AreAllPhotosWon());

    film = 145;  // all steps, and two that come after them
    EXPECT_EQ(album.GetExcess(), 5);
    EXPECT_EQ(Claimed(album.ClaimAll({plan, film, data})), "10 Coin,") << "what this game doesn't know is passed over";
    EXPECT_EQ(won.back(), "OpeningDay/") << "four photos are a group photo";
    EXPECT_TRUE(album.AreAllPhotosWon());
}

TEST_F(PhotoAlbumTest, EachFairGivesAllPhotosOfItsAlbum) {
    const persistence::Saved<PhotoAlbumPersistableState> state(game.Get<persistence::UserSettings>());
    const Json schedule = Json::Parse(*engine::Resources::ReadFile("Schedule/schedule", ".json"));
    const auto pictures = engine::Bundle::Open(engine::Bundle::Packaged("PhotoAlbumAssets.assetbundle"));
    int albums = 0;
    for (auto& [name, fair] : schedule.Entries()) {
        const Json& written = fair["meta"]["album"];
        if (written.IsNull()) continue;
        ++albums;
        *plan = foundation::JsonSerializer::FromJson<PhotoAlbumFeatureMetaData>(written);
        state->Photos.clear();
        data = {};
        film = plan->StageConfigs.back().Currency;
        EXPECT_TRUE(std::ranges::is_sorted(plan->StageConfigs, {}, &PhotoAlbumStageConfig::Currency))
            << name << ".json: a step of its album wants less film than the one before";
        album.CollectPhotos();
        for (auto& group : album.Definition()->Groups) {
            EXPECT_TRUE(pictures->Contains("Photos/" + group.Id)) << "There is no picture for " << group.Id;
            for (auto& photo : group.Photos) {
                EXPECT_TRUE(pictures->Contains("Photos/" + photo.Id)) << "There is no picture for " << photo.Id;
                EXPECT_TRUE(album.Has({plan->PhotoAlbumId, group.Id, photo.Id}))
                    << "Nobody can complete the album: no step in " << name << ".json gives " << photo.Id;
            }
        }
    }
    EXPECT_GT(albums, 0);
}

TEST_F(PhotoAlbumTest, AStepThatNobodyReachesIsNotReached) {
    plan->Then.Currency = INT32_MAX;
    film = 145;
    const auto stages = album.Stages();
    EXPECT_EQ(stages.size(), plan->StageConfigs.size() + 1);
    EXPECT_FALSE(stages.back().IsReached);
}

TEST_F(PhotoAlbumTest, TheNextFairPaysCoinsForPhotosThatHeHas) {
    film = 40;
    album.CollectPhotos();
    data = {};
    film = 0;
    EXPECT_EQ(album.CountNews(), 3) << "he has never looked at them";
    film = 40;
    EXPECT_EQ(Claimed(album.ClaimAll({plan, film, data})), "80 Coin,");
    EXPECT_EQ(Claimed(album.ClaimAll({plan, film, data})), "");
}

TEST_F(PhotoAlbumTest, AnAlbumThatThisGameDoesNotKnowIsNotShownAndPaysAtTheEnd) {
    plan->PhotoAlbumId = "NextYear";
    film = 25;
    EXPECT_FALSE(album.IsOn());
    EXPECT_EQ(Claimed(album.ClaimAll({plan, film, data})), "40 Coin,") << "also for a photo";
}

TEST_F(PhotoAlbumTest, AGiftThatWasTakenOnTwoPhonesIsTakenBackOnce) {
    auto& inventory = game.Get<economy::InventoryService>();
    auto& settings = game.Get<persistence::UserSettings>();
    film = 30;
    const PhotoAlbumFairData before = data;
    album.Claim(1);
    inventory.Add("Coin", 2 * 20, "test");  // what both have given
    const PhotoAlbumFairData there = data;
    data.MergeFromOther(there, &before);
    for (int sync = 0; sync < 2; ++sync) settings.SettingsSynced.Raise();
    EXPECT_EQ(inventory.Coins(), 20);
}

TEST_F(PhotoAlbumTest, PhotosOfTwoPhonesMakeAGroup) {
    film = 40;
    album.CollectPhotos();
    const persistence::Saved<PhotoAlbumPersistableState> state(game.Get<persistence::UserSettings>());
    PhotoAlbumPersistableState other;
    other.Photos = {{"GardenFair", "OpeningDay", "HighKite"}, {"GardenFair", "OpeningDay", "CatNap"}};
    state->Photos.push_back(state->Photos.front());
    state->MergeFromOther(other, nullptr);
    EXPECT_EQ(state->Photos.size(), 4u) << "each once";
    const On told{album.PhotoClaimed, [](auto&) { ADD_FAILURE() << "both phones would tell it"; }};
    album.CollectPhotos();
    EXPECT_TRUE(album.Has({"GardenFair", "OpeningDay"}));
}

}  // namespace features::album
