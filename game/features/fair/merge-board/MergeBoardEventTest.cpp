#include "engine/base/Clock.h"
#include "engine/base/Durations.h"
#include "engine/device/Phone.h"
#include "engine/device/Plugin.h"
#include "engine/device/Simulators.h"
#include "engine/graphics/PictureFile.h"
#include "engine/input/Input.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Outline.h"
#include "engine/scene/Scene.h"
#include "game/analytics/Analytics.h"
#include "game/audio/Music.h"
#include "game/audio/Sounds.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/economy/QuickRewards.h"
#include "game/feature/Films.h"
#include "game/feature/testing/ClockAhead.h"
#include "game/feature/testing/Heard.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/fair/merge-board/MergeVisit.h"
#include "game/features/fair/merge-board/spare/MergeEnergyButton.h"
#include "game/features/shop/store/Store.h"
#include "game/features/shop/store/TestPrices.h"
#include "game/foundation/FiberHelper.h"
#include "game/home/MapIdle.h"
#include "game/levelplay/LeaveViews.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/PlayLevel.h"
#include "game/levelplay/StartView.h"
#include "game/liveops/FeatureManager.h"
#include "game/map/PropsModel.h"
#include "game/match3/effects/EffectPool.h"
#include "game/mergeboard/Headless.h"
#include "game/mergeboard/visual/PieceTexts.h"
#include "game/persistence/UserSettings.h"
#include "game/rewards/RewardView.h"
#include "game/tutorials/Tutorials.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/ui/UICamera.h"
#include "game/views/SharedViews.h"
#include "game/views/TimerLabel.h"

namespace features::merge_board {

using namespace mergeboard;

class MergeBoardEventTest : public testing::Test {
protected:
    MergeBoardEventTest() { Begin(); }
    void Begin() {
        game.Configure(
            R"({"MergeBoardConfig": {"Enabled": )" + std::string(isEnabled ? "true" : "false") +
            R"(, "LevelRequiredToUnlock": 1, "MaxEnergy": 50, "AdsData": {"IsEnabled": true, "BubbleMaximumCoinPriceForAd": 100},
            "EnergyRegenerationTime": )" +
            std::to_string(regenerationTime) + R"(, "MergeEnergyConversionRate": 1.5,
            "MergeEnergyPerLevelAttemptsForRegularLevels": [{"LevelAttempt": 1, "MergeEnergy": 10}, {"LevelAttempt": 2, "MergeEnergy": 8}],
            "MergeEnergyPerLevelAttemptsForHardLevels": [{"LevelAttempt": 1, "MergeEnergy": 15}, {"LevelAttempt": 2, "MergeEnergy": 12}],
            "MergeBubbledPiecesTutorialRequirementList": [" none", " "], "MergeEnergyShopConfig": {"OffersPerShopProgress":
            [{"ShopProgress": 1, "CoinPrice": 100, "EnergyAmount": 50}, {"ShopProgress": 2, "CoinPrice": 200, "EnergyAmount": 60}]},
            "MergeShopConfig": {"ShopRefreshTime": 480, "ManualRefreshCost": 50, "FreebieItems": [{"ItemId": "Tea3"}],
                "RegularOffers": [{"OfferId": "parcel", "CoinPrice": 30, "BuyLimit": 2, "OfferedItems": [{"ItemId": "Box1"}]}],
                "BundlesTop": [
                    {"OfferId": "picnic", "CoinPrice": 40, "OfferedItems": [{"ItemId": "Tea3", "Quantity": 2}, {"ItemId": "Box2"}]},
                    {"OfferId": "snack", "CoinPrice": 40, "OfferedItems": [{"ItemId": "Tea2"}]}]}},
            "Placements": {"MapIdle": {"Unskippable": [{"ID": "DeepLink", "Enabled": true}, {"ID": "GiftsAtMap", "Enabled": true},
                {"ID": "MergeBoard", "Enabled": true}]}}})");
        feature = &game.Get<MergeBoardEvent>();
        game.Frames(1);
    }
    void Schedule(int64_t seconds = 14 * oneDay) {
        game.Schedule({{.Id = "fair",
                        .Type = "merge-board",
                        .EndAt = game.Now() + seconds,
                        .Meta = Json::Parse(R"({"Context": "fair", "album": {
                            "photoAlbumId": "GardenFair", "TutorialEnabled": true, "stagesConfig": [)" +
                                            stages + R"(],
                            "then": )" + then +
                                            "}}"),
                        .MetaVersion = 1}});
    }
    MergeGameView& Join() {
        Schedule();
        game.ShowMap();
        SkipStory();
        game.Await<MergeBoardStartView>().Confirmed.Raise();
        return game.Await<MergeGameView>();
    }
    MergeGameView& JoinAsOldHand() {  // who needs no lessons
        auto& view = Join();
        view.Game()->BasicData().TutorialsData.PlayedSequences = {"merge", "serve", "spawn", "web", "bubble",
                                                                  "chest", "rest",  "sheep", "shop"};
        return view;
    }
    PiecePtr Put(MergeGameView& view, const char* piece) {  // where there is room
        Board& board = view.Game()->GetBoard();
        const Coord at = board.NearestEmptyCell({3, 4}).value();
        board.Remove(board.Get(at), false);
        return board.Create(piece, at);
    }
    void SetOrders(std::vector<ObjectiveDefinition> orders) {  // in place of all others; before he joins
        feature->Content();
        feature->content->Objectives.Objectives = std::move(orders);
    }
    void SetPieces(std::map<std::string, PieceChain> chains) {  // in place of all others; before he joins
        feature->Content();
        auto& pieces = feature->content->Pieces;
        std::destroy_at(&pieces);
        std::construct_at(&pieces, std::move(chains));
    }
    void SetPhotos(const std::vector<const char*>& photos) {  // the album gives one for each film; before he joins
        stages.clear();
        for (const char* photo : photos)
            stages += fmt::format(R"({}{{"currency": 1, "reward": {{"photoRewardId": "{}"}}}})",
                                  stages.empty() ? "" : ",", photo);
    }
    static std::string Messages(MergeGameView& view) {  // that rise from pieces now
        std::string all;
        for (auto* one : view.GetObject().FindAllBelow<FloatingMessage>())
            all += one->GetObject().Get<ui::UILabel>()->text;
        return all;
    }
    static Vec2 OnScreen(MergeGameView& view, Coord at) {
        auto* camera = ui::UICamera::FindCameraForLayer(view.GetObject().layer);
        return Vec2(camera->GetCamera().WorldToScreen(view.board->WorldPosition(at)));
    }
    void SkipStory() { game.Play("until DialogView\ntap skip\ngone DialogView"); }
    MergeGameView& ComeBack() {
        game.ShowMap();
        game.Seconds(1);
        game.Play("tap MergeBoardButton");
        return game.Await<MergeGameView>();
    }
    int LeaveForLevel() {  // says how much energy he has when it begins
        Join().CloseClicked();
        game.Seconds(2);
        game.ReachLevel("018");
        const int energy = feature->energy.CurrentEnergy();
        game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
        game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2");
        return energy;
    }
    InventoryService& Inventory() { return game.Get<InventoryService>(); }
    std::string LatestSale() {  // as it is told of
        const Json sale = *game.Get<analytics::Analytics>().Last("shopPurchaseCompleted");
        return sale["Tag"].Text() + " " + sale["Reward"].Text() + " " + sale["CurrencyType"].Text();
    }
    // All that must stay together.
    std::string State(MergeGameView& view) {
        std::string state =
            fmt::format("{} energy, {} coins, {} goals, {} film, {} waiting, chest:", feature->energy.CurrentEnergy(),
                        Inventory().Coins(), view.Game()->GetObjectives().CompletedCount(), feature->album.Film(),
                        feature->album.CountNews());
        for (auto& piece : feature->fair.Data()->RewardedPiecesQueue) state += " " + piece;
        return state + "\n" + ToText(*view.Game());
    }

    std::string stages = R"({"currency": 5, "reward": {"itemId": "Coin", "amount": 7}},
                            {"currency": 10, "reward": {"photoRewardId": "TeaTime"}})";
    std::string then = R"({"currency": 10, "reward": {"itemId": "Coin", "amount": 3}})";
    int regenerationTime = 120;
    bool isEnabled = true;
    TestGame game;
    MergeBoardEvent* feature;
};

TEST_F(MergeBoardEventTest, TheFairHasItsOwnTune) {
    const auto& music = game.Get<audio::MusicTrackStack>();
    auto& view = Join();
    game.Seconds(1);
    ASSERT_TRUE(music.Playing());
    EXPECT_EQ(music.Playing()->name, "Fair");
    view.CloseClicked();
    game.Seconds(3);
    EXPECT_EQ(music.Playing()->name, "Garden");
}

TEST_F(MergeBoardEventTest, ItBeginsWithFullEnergyAndEndsOnceInCoins) {
    auto& view = Join();
    EXPECT_EQ(feature->energy.CurrentEnergy(), 50);
    view.CloseClicked();
    game.Seconds(2);
    EXPECT_TRUE(feature->button.Live());
    const int coins = Inventory().Coins();
    persistence::CloudUserSettings before, there;
    game.Get<persistence::UserSettings>().UserSettingsToHashTable(before.Private, before.Public);
    for (int start = 0; start < 3; ++start) {  // closed before the last word, after it, and once more
        if (start == 0) game.Away(15 * oneDay);
        if (start > 0) game.Kill();
        Begin();
        game.ShowMap();
        if (start < 2) SkipStory();
        game.Seconds(2);
        if (auto end = game.View<MergeBoardEndView>(); end && start == 1) {
            end->ClaimClicked.Raise();
            game.Seconds(0.3f);
        } else {
            EXPECT_EQ(end != nullptr, start == 0);
        }
        EXPECT_EQ(Inventory().Coins(), start == 0 ? coins : coins + 75);
        EXPECT_EQ(feature->fair.Data() != nullptr, start == 0);
    }
    EXPECT_TRUE(feature->boards->Boards.Guids.empty());
    auto& settings = game.Get<persistence::UserSettings>();
    settings.UserSettingsToHashTable(there.Private, there.Public);
    settings.MergeFromCloud(there, &before);
    EXPECT_EQ(Inventory().Coins(), coins + 75) << "his other phone did the same, and neither had a line";
}

TEST_F(MergeBoardEventTest, WhatWaitsInTheAlbumIsPaidAtTheEnd) {
    stages += R"(, {"currency": 15, "reward": {"itemId": "merge-board-energy", "amount": 10}})";
    auto& view = Join();
    feature->energy.AddExtraEnergy(100);
    while (feature->album.Film() < 25) PlayStep(*view.Game());
    const int gifts = 7 + 3 * ((feature->album.Film() - 15) / 10), coins = Inventory().Coins();
    std::map<std::string, int> told;  // coins, by what statistics hear of them
    On given{Inventory().InventoryChanged, [&](const ItemChangeInfo& change) {
                 if (change.Item == InventoryItem::Coin)
                     told[change.ProductOrCause.value_or("")] += change.ChangeByAmount;
             }};
    const int energy = feature->energy.CurrentEnergy();
    Schedule(1);
    game.Seconds(1);
    SkipStory();
    auto& end = game.Await<MergeBoardEndView>();
    EXPECT_EQ(end.energyToConvertLabel->text, std::to_string(energy + 10)) << "with that out of the album";
    feature->energy.UseEnergy(2);  // on his other phone
    end.ClaimClicked.Raise();
    game.Seconds(2);
    EXPECT_FALSE(feature->fair.Data());
    const int forEnergy = 15 + static_cast<int>(std::ceil(1.5f * static_cast<float>(energy - 2)));
    EXPECT_EQ(Inventory().Coins() - coins, gifts + forEnergy);
    EXPECT_EQ(told, (std::map<std::string, int>{{"PhotoAlbumInventoryRewards", gifts},
                                                {"MergeEnergyConversion", forEnergy}}));
    EXPECT_TRUE(feature->album.Has({"GardenFair", "TeaForAll", "TeaTime"}));
}

TEST_F(MergeBoardEventTest, GiftsOfAFairThatHasEndedOnTwoPhonesAreGivenOnce) {
    Schedule();
    game.ShowMap();
    SkipStory();
    const int coins = Inventory().Coins();
    auto& settings = game.Get<persistence::UserSettings>();
    persistence::CloudUserSettings before, there;
    settings.UserSettingsToHashTable(before.Private, before.Public);
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 5, "Gift");
    feature->fair.End();
    settings.UserSettingsToHashTable(there.Private, there.Public);
    settings.MergeFromCloud(there, &before);  // neither has had a line since
    EXPECT_EQ(Inventory().Coins(), coins + 7);
}

TEST_F(MergeBoardEventTest, WhoIsTooNewForAnAlbumGetsNothingOutOfIt) {
    game.Configure(R"({"PhotoAlbumConfig": {"LevelRequiredToUnlock": 40}})");
    Schedule();
    game.ShowMap();
    SkipStory();
    const int coins = Inventory().Coins();
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 10, "Gift");
    feature->fair.End();
    EXPECT_EQ(Inventory().Coins(), coins);
    EXPECT_FALSE(feature->album.Has({"GardenFair", "TeaForAll", "TeaTime"}));
}

TEST_F(MergeBoardEventTest, WhatWaitsInTheAlbumIsSeenRightAfterTheEnd) {
    auto& view = JoinAsOldHand();
    while (feature->album.Film() < 5) PlayStep(*view.Game());
    view.CloseClicked();
    game.Seconds(2);
    game.Away(15 * oneDay);
    Begin();
    game.ShowMap();
    SkipStory();
    game.Await<MergeBoardEndView>().ClaimClicked.Raise();
    game.Await<rewards::BasicRewardView>();
}

TEST_F(MergeBoardEventTest, BlanksBetweenTheLessonsInTheSettingsDoNotKeepBubblesAway) {
    EXPECT_EQ(Join().Game()->BubbleRequirements, std::vector<std::string>{"none"});
}

TEST_F(MergeBoardEventTest, AFairThatIsSwitchedOffForAWhileLosesNothing) {
    auto& view = Join();
    feature->fair.Data()->RewardedPiecesQueue = {"Box1"};
    view.Game()->SaveImmediately();
    game.Frames(1);
    const auto startAgain = [&](bool on) {
        isEnabled = on;
        game.Kill();
        Begin();
        game.ShowMap();
        game.Seconds(4);
        EXPECT_EQ(feature->button.Live() != nullptr, on);
    };
    for (bool on : {false, true}) startAgain(on);
    EXPECT_EQ(feature->fair.Data()->RewardedPiecesQueue, std::vector<std::string>{"Box1"});

    game.Away(15 * oneDay);  // its time is over
    for (bool on : {false, true}) {
        startAgain(on);
        EXPECT_EQ(engine::Scene::Find("DialogView(Clone)") != nullptr, on) << "what people say at its end";
    }
}

// He has left the fair open on this phone, and played on there.
TEST_F(MergeBoardEventTest, TheBoardOfHisOtherPhoneTakesThePlaceOfTheOpenOne) {
    const auto saved = [&](MergeGameView& view) {
        view.Game()->SaveImmediately();
        return *feature->boards;
    };
    auto& first = JoinAsOldHand();
    const auto before = saved(first);
    for (int step = 0; step < 20; ++step) PlayStep(*first.Game());
    const auto there = saved(first);
    const std::string played = ToText(*first.Game());
    first.CloseClicked();
    game.Seconds(2);
    *feature->boards = before;
    game.Play("tap MergeBoardButton");
    auto& open = game.Await<MergeGameView>();
    ASSERT_NE(ToText(*open.Game()), played);
    feature->boards->MergeFromOther(there, &before);
    saved(open);
    game.Seconds(5);
    EXPECT_EQ(ToText(*game.Await<MergeGameView>().Game()), played);
}

// Meanwhile he has taken something out of the chest here.
TEST_F(MergeBoardEventTest, WhoOnlyLooksAtTheBoardOfHisOtherPhoneBringsNoGiftBack) {
    const auto close = [&](MergeGameView& view) {
        view.CloseClicked();
        game.Seconds(2);
        return *feature->fair.Data();
    };
    const auto open = [&]() -> MergeGameView& {
        game.Play("tap MergeBoardButton");
        return game.Await<MergeGameView>();
    };
    auto& first = JoinAsOldHand();
    feature->GivePieces("Box1", 1);
    const auto before = close(first), there = close(open());
    MergeGame& board = *open().Game();
    const PiecePtr chest = *std::ranges::find(board.GetBoard().Pieces(), "RewardBox", &Piece::Id);
    board.Select(chest);
    board.HandleInput({chest->At, chest->At});
    ASSERT_EQ(board.GetBoard().CountUncovered("Box1"), 1);
    feature->fair.Data()->MergeFromOther(there, &before);
    EXPECT_TRUE(feature->fair.Data()->RewardedPiecesQueue.empty());
}

// What was taken out of the chest lies on the board of the phone that has done it, and only one board holds.
TEST(MergeChestTest, TwoPhonesNeitherLoseNorDoubleWhatIsInIt) {
    using Pieces = std::vector<std::string>;
    struct Case {
        Pieces last, here, there;
        int boardThere;
        Pieces merged;
    };
    for (auto& [last, here, there, board, merged] : {
             Case{{"Box1", "Rose5"}, {"Box1"}, {"Box1", "Rose5"}, 1, {"Box1"}},  // taken here, nobody played there
             Case{{"Box1", "Rose5"}, {"Box1"}, {"Box1", "Rose5"}, 0, {"Box1"}},  // the same, by an older version
             Case{{"Box1", "Rose5"}, {"Box1"}, {"Box1", "Rose5"}, 3, {"Box1", "Rose5"}},  // their board holds: it waits
             Case{{"Box1"}, {"Box1", "Tea5"}, {}, 3, {"Tea5"}},                           // taken there, bought here
             Case{{"Box1"}, {"Box1", "Box1"}, {"Box1", "Box1"}, 1, {"Box1", "Box1", "Box1"}},
         }) {
        MergeBoardInstanceCustomData before, mine, theirs;
        before.RewardedPiecesQueue = last;
        mine.RewardedPiecesQueue = here;
        theirs.RewardedPiecesQueue = there;
        before.BoardHash = 1;
        mine.BoardHash = 2;
        theirs.BoardHash = board;
        mine.MergeFromOther(theirs, &before);
        EXPECT_EQ(mine.RewardedPiecesQueue, merged);
    }
}

TEST(MergeEnergyTest, OnTwoPhonesOnlyTodaysPurchasesCount) {
    const engine::DateTime today(2026, 12, 20, 9, 0, 0), yesterday = today.AddSeconds(-86'400);
    for (auto& [here, there, merged] : {std::tuple(std::pair(today, 2), std::pair(today, 3), 3),
                                        {{yesterday, 5}, {today, 1}, 1},
                                        {{today, 1}, {yesterday, 5}, 1}}) {
        MergeBoardInstanceCustomData mine, theirs;
        std::tie(mine.LastShopProgressDate, mine.ShopProgress) = here;
        std::tie(theirs.LastShopProgressDate, theirs.ShopProgress) = there;
        mine.MergeFromOther(theirs, nullptr);
        EXPECT_EQ(mine.ShopProgress, merged);
        EXPECT_EQ(mine.LastShopProgressDate, today);
    }
}

TEST(MergeShopTest, WhatWasBoughtOnTheOtherPhoneIsSoldOutHereToo) {
    struct Case {
        const char* what;
        int seedThere, refreshedThere, seed, parcels;
    };
    for (auto& [what, seedThere, refreshedThere, seed, parcels] :
         {Case{"the same goods", 7, 0, 7, 2},
          {"this phone has slept since the goods before", 8, 0, 8, 2},
          {"the other one has", 6, 0, 7, 1},
          {"he has paid for others there", 8, 1, 7, 1}}) {
        MergeShopPersistableState mine, theirs;
        mine.Seed = 7;
        mine.BoughtDictionary = {{"parcel", {"parcel", 1}}};
        theirs.Seed = seedThere;
        theirs.SeedOffset = refreshedThere;
        theirs.BoughtDictionary = {{"parcel", {"parcel", 2}}};
        mine.MergeFromOther(theirs, nullptr);
        EXPECT_EQ(mine.Seed, seed) << what;
        EXPECT_EQ(mine.BoughtDictionary["parcel"].Quantity, parcels) << what;
    }
}

TEST_F(MergeBoardEventTest, WhoeverIsThereWhenItEndsIsToldSo) {
    auto& view = Join();
    game.Seconds(1);
    EXPECT_EQ(view.timeLeft->text, "13d 23h");
    view.ChainAsked.Raise("Rose1");
    game.Await<MergeSetView>();
    SetClockAhead(game, 1);  // so the service says at first that it is still on
    Schedule(10);
    for (int frame = 0; frame < 900 && feature->fair.SecondsLeft() > 0; ++frame) game.Frames(1);
    SkipStory();
    game.Await<MergeBoardEndView>();
    EXPECT_FALSE(game.View<MergeGameView>());
    EXPECT_FALSE(game.View<MergeSetView>());
}

TEST_F(MergeBoardEventTest, TheEndWaitsForWhoGetsHimselfCoinsAndSellsHimNothing) {
    JoinAsOldHand();
    Inventory().Consume(InventoryItem::Coin, Inventory().Coins(), "test");
    game.Get<economy::PurchasingSystem>().coins.TryGetMore = [&](int) {
        Inventory().Add(InventoryItem::Coin, 1000, "test");
        return FiberHelper::Wait(5);
    };
    game.Play("tap plus\nuntil MergeEnergyShopView\nwait 0.3\ntap panel/row/buy\nstep 10");
    Schedule(1);
    game.Seconds(3);
    ASSERT_EQ(feature->fair.SecondsLeft(), 0);
    EXPECT_TRUE(game.View<MergeEnergyShopView>());
    SkipStory();
    game.Await<MergeBoardEndView>();
    EXPECT_EQ(Inventory().Coins(), 1000);
}

TEST_F(MergeBoardEventTest, NobodyStaysAtAFairThatFails) {
    auto& screens = game.Get<FullScreenManager>();
    const auto isAtFair = [](const FullScreenManager::Owner& one) {
        return std::dynamic_pointer_cast<MergeVisit>(one) != nullptr;
    };
    const On fault = screens.MidChange.Register([&](const ChangeInfo& change) -> Routine<> {
        if (isAtFair(change.NextOwner)) throw std::runtime_error("no such template");
        return {};
    });
    Schedule();
    game.ShowMap();
    SkipStory();
    game.Await<MergeBoardStartView>().Confirmed.Raise();
    EXPECT_THROW(game.Seconds(5), std::exception);
    EXPECT_TRUE(screens.Top());
    EXPECT_FALSE(isAtFair(screens.Top()));
    EXPECT_FALSE(screens.IsChanging());
}

TEST_F(MergeBoardEventTest, WhoWantsToPlayWhenItIsOverSeesNoBoard) {
    Schedule(60);
    game.ShowMap();
    SkipStory();
    auto& greeting = game.Await<MergeBoardStartView>();
    game.Seconds(61);
    greeting.Confirmed.Raise();
    for (int frame = 0; frame < 120; ++frame, game.Frames(1)) ASSERT_FALSE(game.View<MergeGameView>());
    SkipStory();
    game.Await<MergeBoardEndView>();
}

TEST_F(MergeBoardEventTest, TheNextFairsTimeIsSeenAsSoonAsItBegins) {
    const Json meta = Json::Parse(R"({"Context": "fair"})");
    game.Schedule({{.Id = "one", .Type = "merge-board", .EndAt = game.Now() + 60, .Meta = meta},
                   {.Id = "two", .Type = "merge-board", .EndAt = game.Now() + 14 * oneDay, .Meta = meta}});
    game.ShowMap();
    SkipStory();
    game.Await<MergeBoardStartView>().CloseClicked();
    Inventory().Consume(InventoryItem::MergeBoardEnergy, feature->energy.CurrentEnergy(), "test");
    game.Seconds(60);
    feature->needs.items.GiveItems({{MergeShop::pieceType, "Rose5", 1}}, {});  // he paid for it a minute ago
    game.Get<liveops::FeatureManager>().NewsCame.Raise();
    SkipStory();
    game.Await<MergeBoardEndView>().ClaimClicked.Raise();
    SkipStory();
    game.Await<MergeBoardStartView>().CloseClicked();
    game.Seconds(2);
    EXPECT_EQ(feature->fair.Data()->RewardedPiecesQueue, std::vector<std::string>{"Rose5"});
    EXPECT_EQ(feature->button.Live()->GetObject().FindBelow<views::TimerWithLabel>()->timeLeftLabel->text, "13d 23h");
}

TEST_F(MergeBoardEventTest, NobodyIsPromisedPhotosThatHeHas) {
    SetPhotos({"TeaTime"});
    Schedule();
    const persistence::Saved<album::PhotoAlbumPersistableState> won(game.Get<persistence::UserSettings>());
    won->Photos = {{"GardenFair", "TeaForAll", "TeaTime"}};
    game.ShowMap();
    SkipStory();
    EXPECT_EQ(game.Await<MergeBoardStartView>().words->text, "Merge gifts, win prizes!");
}

TEST_F(MergeBoardEventTest, AnyScreenWithAPlaceForItCanShowTheEnergy) {
    const MergeEnergyButton counter{feature->energy, game.Get<VisualInventory>(), game.Get<ButtonAreaRegistration>()};
    game.ShowMap();
    auto& area = *engine::Create("Kinds/buttons").Get<ButtonArea>();
    area.Category = ButtonAreaCategory::MergeEnergy;
    game.Get<ButtonAreaModel>().PushArea(area);
    game.Seconds(1.1f);
    ASSERT_TRUE(counter.button.Live());
    const auto& shown = *counter.button.Live()->GetObject().Get<InventoryLabel>();
    const auto& bar = *shown.GetObject().Get<views::AnimatedProgressBar>();
    for (const auto& [given, text, part] : {std::tuple(20, "20/50", 0.4f), {40, "60/50", 1.0f}}) {
        feature->energy.AddExtraEnergy(given);
        game.Frames(2);
        EXPECT_EQ(shown.label->text, text);
        EXPECT_FLOAT_EQ(bar.fillAmount, part);
    }
    area.GetObject().DestroyNow();
}

TEST_F(MergeBoardEventTest, ItsButtonShowsEnergyOnlyWhileItIsOn) {
    Join().CloseClicked();
    game.Seconds(2);
    const Handle<Object> bolt = feature->button.Live()->GetObject().Get<MergeEnergyGauge>()->bolts[0];
    EXPECT_TRUE(bolt->IsActive());
    Schedule(2);
    do game.Frames(1);
    while (feature->fair.SecondsLeft() > 0);
    ASSERT_TRUE(bolt);
    EXPECT_FALSE(bolt->IsActive());
}

TEST_F(MergeBoardEventTest, WithoutAConnectionItsEndWaits) {
    Join().CloseClicked();
    game.Seconds(2);
    const auto answers = std::exchange(game.backend.answers, {});
    game.Away(15 * oneDay);
    Begin();
    game.ShowMap();
    game.Seconds(1);
    game.Play("tap MergeBoardButton\ntap BasicDialogView(Clone)/panel/first\ngone BasicDialogView");
    EXPECT_TRUE(feature->fair.Data()) << "nobody has confirmed that it is over";
    game.backend.answers = answers;
    game.Play("tap MergeBoardButton");
    SkipStory();
    game.Await<MergeBoardEndView>().ClaimClicked.Raise();
    game.Seconds(3);
    EXPECT_FALSE(feature->fair.Data());
    EXPECT_FALSE(feature->button.Live());
}

TEST_F(MergeBoardEventTest, APhoneWhoseClockIsAheadEndsNoFair) {
    Join();
    SetClockAhead(game, 20 * oneDay);
    game.Play("gone MergeGameView\nuntil MergeBoardButton\nwait 5");
    SetClockAhead(game, 20 * oneDay);
    game.Play("tap MergeBoardButton\nuntil MergeGameView");
    EXPECT_GT(feature->fair.SecondsLeft(), 13 * oneDay);
}

TEST_F(MergeBoardEventTest, WhoeverClosesTheGameDuringTheFirstTalkIsGreetedAgain) {
    Schedule();
    game.ShowMap();
    game.Play("until DialogView");
    game.Kill();
    Begin();
    game.ShowMap();
    SkipStory();
    EXPECT_EQ(feature->energy.CurrentEnergy(), 50);
    game.Await<MergeBoardStartView>();
    game.Kill();
    Begin();
    game.ShowMap();
    game.Seconds(3);
    EXPECT_TRUE(feature->button.Live()) << "he has heard all of it";
    EXPECT_FALSE(game.View<MergeBoardStartView>());
}

// Other windows had their turn first.
TEST_F(MergeBoardEventTest, WhoComesBeforeHeIsGreetedFindsTheTableLaid) {
    Schedule();
    ChoosePopUps(game.Get<Placements>(), "none");
    game.ShowMap();
    ASSERT_TRUE(feature->fair.Begin());
    feature->SetWaitsForGreeting(true);
    game.Play("tap MergeBoardButton\nuntil MergeGameView");
    EXPECT_EQ(game.Get<map::PropsModel>().GetPropSkin("FairTable"), 1);
}

TEST_F(MergeBoardEventTest, AMessageOnThePhoneLeadsToTheBoardOnce) {
    Join();
    game.Away(3600);
    Begin();
    auto& links = game.Get<platform::DeepLinksController>();
    links.NotifyDeepLinkHandlers("https://merge-board/?from=message");
    game.Get<home::MapIdleHandler>();
    game.Get<FlowStack>().Push(game.Get<home::MainMapStateFactory>().CreateState());
    game.Await<MergeGameView>().CloseClicked();
    links.NotifyDeepLinkHandlers("https://merge-board/");
    game.Seconds(3);
    EXPECT_FALSE(game.View<MergeGameView>());
    EXPECT_TRUE(game.ShowMap().IsMapIdle());
}

// Whatever the player does, and whenever the game is killed: it comes back as it was at one moment, never mixed of two.
TEST_F(MergeBoardEventTest, KillsLoseAndDoubleNothing) {
    regenerationTime = 1'000'000'000;  // none comes back by itself, which could hide one that was lost or doubled
    game.Kill();
    Begin();
    auto* view = &Join();
    Inventory().Add(InventoryItem::Coin, 5000, "test");
    BoardRandom random(11);
    for (int kill = 0; kill < 15; ++kill) {
        // Energy comes back below the maximum only: so by turns above and below it.
        const int least = kill % 4 < 2 ? 60 : 5;
        if (least < 50) feature->energy.UseEnergy(std::max(feature->energy.CurrentEnergy() - random.Range(5, 50), 0));
        std::vector<std::string> seen;
        auto step = [&](int frames) {
            for (seen.push_back(State(*view)); frames > 0; --frames) {
                game.Frames(1);
                seen.push_back(State(*view));
            }
        };
        step(1);
        for (int i = random.Range(5, 40); i > 0; --i) {
            MergeGame& board = *view->Game();
            if (feature->energy.CurrentEnergy() < least) feature->energy.AddExtraEnergy(30);
            switch (random.Range(0, 12)) {
                case 0:
                    for (auto* objective : board.GetObjectives().Current())
                        if (board.CompleteObjective(*objective)) break;
                    break;
                case 1:
                    view->SellClicked();
                    break;
                case 2:
                    view->PayClicked();
                    break;
                case 3:
                    feature->needs.items.GiveItems({{MergeShop::pieceType, "Box1", 1}}, {});
                    break;
                case 4:
                    board.HandleInput(AnyInput(board, random));
                    break;
                case 5:
                    view->board->OnPress(true);
                    break;  // held while the game is killed
                case 6:
                    game.Play("tap album");
                    break;
                default:
                    PlayStep(board);
            }
            step(random.Range(0, 4));
        }
        if (kill % 2) step(1);
        game.Kill();
        Begin();
        view = &ComeBack();
        const std::string now = State(*view);
        ASSERT_NE(std::ranges::find(seen, now), seen.end()) << "after kill " << kill << "\n"
                                                            << now << "\nlast was\n"
                                                            << seen.back();
    }
}

// The timer is saved at once, the energy at the end of the frame.
TEST_F(MergeBoardEventTest, AfterAKillEnergyComesBackExactlyWhileSomeIsMissing) {
    Join();
    auto killed = [&] {
        game.Kill();
        Begin();
        return std::pair(feature->energy.CurrentEnergy(), feature->energy.GetTimeLeftToRegeneration() > 0);
    };
    feature->energy.UseEnergy(1);
    EXPECT_EQ(killed(), std::pair(50, false));  // the next one that is spent takes its full time
    feature->energy.UseEnergy(50);
    game.Frames(1);
    feature->energy.AddExtraEnergy(50);
    EXPECT_EQ(killed(), std::pair(0, true));  // nobody waits forever
}

// Levels 18 and 19: a plain one and a hard one.
TEST_F(MergeBoardEventTest, WonLevelsGiveEnergyByTheirDifficultyAndTheAttempt) {
    Join().CloseClicked();
    game.Seconds(2);
    int landed = 0;                    // on the fair's button
    std::map<int, std::string> heard;  // by frame
    On arrived{game.Get<VisualInventory>().ItemLanded, [&](const std::string& item) {
                   landed += item == InventoryItem::MergeBoardEnergy;
                   EXPECT_EQ(heard.try_emplace(Clock::FrameCount(), item).first->second, item) << "one after the other";
               }};
    struct Case {
        const char* level;
        int losses, energy;
    };
    for (auto [level, losses, energy] : {Case{"018", 0, 10}, {"018", 1, 8}, {"019", 0, 15}, {"019", 1, 12}}) {
        game.ReachLevel(level);
        const int before = feature->energy.CurrentEnergy();
        game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
        for (int loss = 0; loss <= losses; ++loss) {
            game.Await<levelplay::LevelStartView>().PlayButtonClicked.Raise();
            game.Seconds(1);
            auto& screen = game.Await<levelplay::GameView>();
            for (int frame = 0; frame < 1200 && !screen.IsPauseButtonVisible(); ++frame) game.Frames(1);
            if (loss == losses) break;
            game.Play("move\nwait 1");
            screen.board->CheatFail();
            game.Await<levelplay::OutOfMovesView>().CloseClicked.Raise();
        }
        game.Play("win\nuntil LevelCompletedView");
        EXPECT_EQ(feature->energy.CurrentEnergy() - before, energy) << "level " << level << ", losses " << losses;
        game.Play("wait 3\ntap LevelCompletedView(Clone)/touch\nuntil MainMapButtonsView\nwait 2");
        EXPECT_GT(std::exchange(landed, 0), 0);
        EXPECT_TRUE(Contains(std::exchange(heard, {}), "star", [](auto& one) { return one.second; }));
    }
}

TEST_F(MergeBoardEventTest, ALevelThatOutlastsTheFairStillGivesItsEnergy) {
    const int before = LeaveForLevel();
    Schedule(1);
    game.Seconds(2);
    EXPECT_EQ(feature->fair.SecondsLeft(), 0);
    game.Play("win\nstep 2");
    EXPECT_EQ(feature->energy.CurrentEnergy(), before + 10);
}

TEST_F(MergeBoardEventTest, ALevelThatWasWonWhileTheGameWasKilledGivesItsEnergyOnce) {
    const int before = LeaveForLevel();
    game.Play("win\nstep 2");
    for (int start = 0; start < 2; ++start) {
        game.Kill();
        Begin();
        EXPECT_EQ(feature->energy.CurrentEnergy(), before + 10);
    }
}

// A visit is told when it ends; one that the game did not survive, at the next start.
TEST_F(MergeBoardEventTest, EachVisitIsToldOnce) {
    auto last = [&](const char* key) {
        const Json* told = game.Get<analytics::Analytics>().Last("mergeLevelEnded");
        return told ? (*told)[key] : Json();
    };
    auto* view = &Join();
    for (const char* status : {"COMPLETED", "ABORTED"}) {
        bool hasMerged = false;
        {
            On merged{view->Game()->HandledInput,
                      [&](auto& result) { hasMerged = result.Type == MergeInputResultType::Merge; }};
            for (int i = 0; i < 50 && !hasMerged; ++i) PlayStep(*view->Game());
        }
        EXPECT_NE(last("SessionStatus"), status);
        if (status == std::string("COMPLETED")) {
            engine::LockPhone(30'000);
            view->CloseClicked();
            game.Seconds(2);
            EXPECT_EQ(last("MergeCount"), 1);
            EXPECT_LT(last("SecondsPlayed").Int(), 60) << "all night the phone lay there";
            view = &ComeBack();
        } else {
            game.Seconds(1);
            game.Kill();
            Begin();
        }
        EXPECT_EQ(last("SessionStatus"), status);
    }
}

TEST_F(MergeBoardEventTest, AnOrderIsToldWithItsFilmAndALateGiftWithItsFair) {
    auto& view = JoinAsOldHand();
    const auto& analytics = game.Get<analytics::Analytics>();
    feature->energy.AddExtraEnergy(100);
    while (feature->album.Film() < 5) PlayStep(*view.Game());
    const Json order = *analytics.Last("mergeTaskCompleted");
    EXPECT_EQ(order["TokenType"].Text(), "cameras");
    EXPECT_GT(order["TokensReceived"].Int(), 0);

    const std::string fair = feature->fair.Id();
    const int film = feature->album.Film();
    Schedule(1);
    game.Seconds(1);
    SkipStory();
    game.Await<MergeBoardEndView>().ClaimClicked.Raise();
    game.Seconds(1);
    const Json gift = *analytics.Last("photoAlbumRewardClaimedEvent");
    EXPECT_EQ(gift["MergeFeatureInstanceId"].Text(), fair);
    EXPECT_EQ(gift["PhotoAlbumFeatureInstanceId"].Text(), fair);
    EXPECT_EQ(gift["CurrentAmountCameras"].Int(), film);
}

TEST_F(MergeBoardEventTest, FilmThatIsGivenFillsTheAlbumUntilTheFairEnds) {
    Schedule();
    game.ShowMap();
    SkipStory();
    int steps = 0;
    const On logged{
        game.Get<analytics::IAnalytics>().EventLogged, [&](const analytics::LoggedEvent& event) {
            if (event.Name != "photoAlbumStageUnlockedEvent") return;
            ++steps;
            EXPECT_EQ(event.Parameters["MergeLevelSessionId"].Text(), "00000000-0000-0000-0000-000000000000")
                << "he has not been at the board yet";
        }};
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 4, "Gift");
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 6, "Gift");
    EXPECT_EQ(feature->album.Film(), 10);
    EXPECT_TRUE(feature->album.Has({"GardenFair", "TeaForAll", "TeaTime"}));
    EXPECT_EQ(steps, 2);
    game.Configure(R"({"MergeBoardConfig": {"Enabled": false}, "PhotoAlbumConfig": {"LevelRequiredToUnlock": 40}})");
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 40, "Gift");
    const Json later = *game.Get<analytics::Analytics>().Last("photoAlbumStageUnlockedEvent");
    for (const char* id : {"MergeFeatureInstanceId", "PhotoAlbumFeatureInstanceId"})
        EXPECT_EQ(later[id].Text(), "DISABLED") << id;
    feature->fair.End();
    EXPECT_EQ(Inventory().GetAmount(InventoryItem::PhotoAlbumCurrency), 0) << "the next one begins without";
}

TEST_F(MergeBoardEventTest, FilmThatIsGivenAtTheBoardFillsItsBar) {
    const auto& opener = *JoinAsOldHand().GetObject().FindBelow<album::PhotoAlbumOpenerButton>();
    ASSERT_TRUE(opener.bar->progressLabel->text.starts_with("0/"));
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 2, "Gift");
    game.Seconds(1);
    EXPECT_TRUE(opener.bar->progressLabel->text.starts_with("2/")) << opener.bar->progressLabel->text;
    for (int i = 0; i < 30; ++i, game.Seconds(0.1f)) Inventory().Add(InventoryItem::PhotoAlbumCurrency, 1, "Gift");
    game.Seconds(5);
    EXPECT_NEAR(opener.next->GetTransform().LocalScale().x, 1, 0.001f) << "it has sprung for each step";
    const auto way = feature->album.WayFrom(32).back();
    EXPECT_EQ(opener.bar->progressLabel->text, fmt::format("{}/{}", way.To, way.Length));
}

TEST_F(MergeBoardEventTest, NewsOfAnOldFairLeavesTheFilmOfTheNextOneAlone) {
    JoinAsOldHand();
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 5, "Gift");
    const int coins = Inventory().Coins();
    MergeBoardInstanceCustomData old;
    feature->HasEnded({"old", old, *feature->fair.Meta(), EndReason::Time});
    EXPECT_EQ(feature->album.Film(), 5);
    EXPECT_EQ(Inventory().Coins(), coins) << "the old one had no film";
}

TEST_F(MergeBoardEventTest, WhatAStepHasWonIsToldBeforeTheStep) {
    stages = R"({"currency": 1, "reward": {"photoRewardId": "TeaTime"}})";
    auto& view = JoinAsOldHand();
    const persistence::Saved<album::PhotoAlbumPersistableState> won(game.Get<persistence::UserSettings>());
    for (const char* photo : {"HoneyThief", "SweetLetter", "GoodDog"})
        won->Photos.push_back({"GardenFair", "TeaForAll", photo});
    std::vector<std::string> told;
    const On logged{game.Get<analytics::IAnalytics>().EventLogged, [&](const analytics::LoggedEvent& event) {
                        if (event.Name.starts_with("photoAlbum")) told.push_back(event.Name);
                    }};
    while (feature->album.Film() == 0) PlayStep(*view.Game());
    EXPECT_EQ(told, (std::vector<std::string>{"photoAlbumPhotoReceived", "photoAlbumPhotoReceived",
                                              "photoAlbumRewardClaimedEvent", "photoAlbumStageUnlockedEvent"}));
}

TEST_F(MergeBoardEventTest, ALessonWaitsForOneThingAndIsGivenOnce) {
    auto& view = Join();
    game.Seconds(1.5f);
    EXPECT_TRUE(view.lesson->IsActive());
    EXPECT_FALSE(view.resting[0]->IsEnabled());
    const auto hint = view.Game()->FindHint();
    view.Game()->HandleInput({hint->OnePiece->At, hint->OtherPiece->At, true});
    float size = 1;
    for (const std::string first = view.lessonText->text; view.lessonText->text == first; game.Frames(1))
        size = view.lesson->transform.LocalScale().x;
    EXPECT_LT(size, 0.5f) << "one paper leaves before the next one comes";
    game.Play("wait 1\ntap first/card/serve");
    for (int frame = 0; frame < 600 && !view.lessonText->text.contains("shed"); ++frame) game.Frames(1);
    EXPECT_EQ(game.Get<economy::VisualInventory>().GetVisualAmount(InventoryItem::Coin), Inventory().Coins())
        << "first all that he has got has to arrive";
    game.Seconds(1);
    EXPECT_EQ(view.Game()->BasicData().TutorialsData.PlayedSequences, (std::vector<std::string>{"merge", "serve"}));
    const Coord shed = view.Game()->FindSpawner()->At;
    const auto moved = view.Game()->HandleInput({shed, view.Game()->GetBoard().NearestEmptyCell(shed).value(), true});
    EXPECT_EQ(moved.Type, MergeInputResultType::Return) << "or the hand would point at an empty cell";
    for (int i = 0; i < 2; ++i) view.Game()->HandleInput({shed, shed});
    game.Frames(2);
    EXPECT_TRUE(view.resting[0]->IsEnabled());
}

TEST_F(MergeBoardEventTest, WhoServesBeforeHeIsToldHowIsNotToldLater) {
    auto& view = Join();
    game.Seconds(1.5f);
    const auto hint = view.Game()->FindHint();
    view.Game()->HandleInput({hint->OnePiece->At, hint->OtherPiece->At, true});
    view.ServeClicked({.id = 0});
    ASSERT_EQ(view.Game()->GetObjectives().CompletedCount(), 1);
    game.Seconds(4);
    EXPECT_EQ(view.Game()->BasicData().TutorialsData.PlayedSequences, (std::vector<std::string>{"merge", "serve"}));
}

TEST_F(MergeBoardEventTest, ALessonCanNotBeMadeImpossible) {
    auto* view = &Join();
    game.Seconds(1.5f);
    const auto hint = view->Game()->FindHint();
    view->Game()->HandleInput({hint->OnePiece->At, hint->OtherPiece->At, true});
    game.Seconds(1);
    const PiecePtr sprout = view->Game()->SelectedPiece();
    ASSERT_TRUE(sprout && view->info->sell->GetObject().IsActiveInHierarchy());
    game.Play("tap info/sell\nwait 1");
    EXPECT_EQ(view->Game()->SelectedPiece(), sprout) << "somebody waits for it";

    view->CloseClicked();  // who leaves in the middle is taught again
    game.Seconds(2);
    view = &ComeBack();
    game.Seconds(2);
    EXPECT_TRUE(view->lesson->IsActive());
    EXPECT_EQ(view->Game()->BasicData().TutorialsData.PlayedSequences, std::vector<std::string>{"merge"});
    view->CloseClicked();
    game.Seconds(2);

    view = &ComeBack();  // he has tapped the shed already, and it needs a rest after the next time
    view->Game()->BasicData().TutorialsData.PlayedSequences = {"merge", "serve"};
    const PiecePtr shed = view->Game()->FindSpawner();
    shed->Spawner->SpawnCount = shed->Definition->MaxSpawns - 1;
    game.Seconds(2);
    EXPECT_FALSE(view->resting[0]->IsEnabled());
    for (int i = 0; i < 2; ++i) view->Game()->HandleInput({shed->At, shed->At});
    game.Frames(2);
    EXPECT_TRUE(view->resting[0]->IsEnabled());
}

TEST_F(MergeBoardEventTest, TheNextFairTeachesNothingAgain) {
    auto& first = JoinAsOldHand();
    const size_t lessons = first.Game()->BasicData().TutorialsData.PlayedSequences.size();
    first.Game()->SaveImmediately();
    first.CloseClicked();
    game.Seconds(2);
    feature->fair.End();
    game.Frames(1);
    game.Kill();
    Begin();
    game.Schedule({{.Id = "next", .Type = "merge-board", .EndAt = game.Now() + oneDay, .MetaVersion = 1}});
    game.ShowMap();
    SkipStory();
    game.Await<MergeBoardStartView>().Confirmed.Raise();
    auto& view = game.Await<MergeGameView>();
    EXPECT_EQ(view.Game()->BasicData().TutorialsData.PlayedSequences.size(), lessons);
    game.Seconds(4);
    EXPECT_FALSE(view.lesson->IsActive());
}

TEST_F(MergeBoardEventTest, ALessonHidesNothingThatItIsAbout) {
    auto& view = JoinAsOldHand();
    const int rows = view.Game()->GetBoard().Rows();
    for (int i = 0; i < rows * rows; ++i) {
        const Coord from{3, i % rows}, to{3, i / rows};
        view.ShowLesson("", PlaceOf(view.board, from), PlaceOf(view.board, to));
        for (Coord at : {from, to})
            EXPECT_GT(std::abs(view.lesson->transform.Position().y - view.board->WorldPosition(at).y), 87) << i;
    }
}

TEST_F(MergeBoardEventTest, ALessonHidesNothingThatIsNeededMeanwhile) {
    auto& view = JoinAsOldHand();
    Board& board = view.Game()->GetBoard();
    for (Coord at : board.Cells())
        while (const auto cover = board.CoverOf(at)) board.Remove(cover);
    for (int i = 0; i < board.Rows() * board.Rows(); ++i) {
        const Coord from{3, i % board.Rows()}, at{1, i / board.Rows()};
        board.Remove(board.Get(at), false);
        board.Create("Rose5", at);
        const PiecePtr bubble = board.Create("Bubble", at, {std::make_shared<BubbleRuntimeState>()});
        view.ShowLesson("", PlaceOf(view.board, from));
        for (Coord seen : {from, at})
            EXPECT_GT(std::abs(view.lesson->transform.Position().y - view.board->WorldPosition(seen).y), 85) << i;
        board.Remove(bubble);
        board.Remove(board.Get(at));
    }
    const PiecePtr sheep = Put(view, "Sheep");
    const std::array food{Put(view, "Rose2"), Put(view, "Fruit2")};
    for (int row = 0; row < board.Rows(); ++row) {
        board.SwapMainPieces(food[0]->At, {3, row});
        view.ShowLesson("", PlaceOf(view.board, sheep->At));
        EXPECT_GT(std::abs(view.lesson->transform.Position().y - view.board->WorldPosition(food[0]->At).y), 85) << row;
    }
}

TEST_F(MergeBoardEventTest, TheHandThatShowsADragComesAndLeavesAndNeverJumps) {
    auto& view = JoinAsOldHand();
    const Coord from{0, 3}, to{3, 3};
    const float way = view.board->WorldPosition(to).x - view.board->WorldPosition(from).x;
    view.ShowLesson("", PlaceOf(view.board, from), PlaceOf(view.board, to));
    const auto& hand = view.finger->transform;
    EXPECT_EQ(hand.LocalScale().y, 0) << "first he reads";
    int visits = 0;
    std::optional<float> last;
    for (int frame = 0; frame < 300; ++frame, game.Frames(1)) {
        const float place = hand.Position().x;
        if (hand.LocalScale().y < 0.2f) {
            last.reset();
            continue;
        }
        visits += !last;
        EXPECT_LT(std::abs(place - last.value_or(place)), way / 10);
        last = place;
    }
    EXPECT_EQ(visits, 2);

    view.popInAnimationCurve = engine::Curve({{0, 0}, {0.5f, 2}, {1, 1}});  // as the template wants it
    view.ShowLesson("", PlaceOf(view.board, from));
    float largest = 0;
    for (int frame = 0; frame < 30; ++frame, game.Frames(1)) largest = std::max(largest, hand.LocalScale().y);
    EXPECT_GT(largest, 1.8f);
    EXPECT_LT(hand.LocalScale().y, 1.2f);
}

TEST_F(MergeBoardEventTest, ALessonGoesWithWhatItIsAbout) {
    auto& view = JoinAsOldHand();
    MergeGame& played = *view.Game();
    std::erase(played.BasicData().TutorialsData.PlayedSequences, "rest");
    feature->energy.AddExtraEnergy(100);
    const PiecePtr shed = *std::ranges::find(played.GetBoard().Pieces(), "Shed", &Piece::Id);
    while (!played.IsWaiting(*shed))
        if (const auto made = played.HandleInput({.From = shed->At, .To = shed->At}).Made)
            played.GetBoard().Remove(made);
    Put(view, "Hive");
    const int left = feature->energy.CurrentEnergy();
    feature->energy.UseEnergy(left);
    game.Seconds(3);
    EXPECT_FALSE(view.lesson->IsActive()) << "without energy the hive gives nothing either";
    feature->energy.AddExtraEnergy(left);
    game.Seconds(3);
    EXPECT_TRUE(view.lesson->IsActive());
    view.GiveBought(shed);
    game.Seconds(1);
    EXPECT_FALSE(view.lesson->IsActive());
}

TEST_F(MergeBoardEventTest, ALessonGoesOnUntilTheBubbleIsOpen) {
    auto& view = JoinAsOldHand();
    std::erase(view.Game()->BasicData().TutorialsData.PlayedSequences, "bubble");
    const PiecePtr gift = Put(view, "Rose4");
    auto bubble = std::make_shared<BubbleRuntimeState>();
    bubble->ShouldWaitUntilBought = true;
    view.Game()->GetBoard().Create("Bubble", gift->At, {bubble});
    game.Seconds(3);
    const auto height = [&] { return view.finger->transform.Position().y; };
    EXPECT_GT(height(), view.info->GetTransform().Position().y + 100);
    view.Game()->HandleInput({gift->At, gift->At});
    game.Seconds(1);
    EXPECT_LT(height(), view.info->GetTransform().Position().y) << "at the button that gives it to him";
    game.Play("tap info/pay\nwait 1");
    EXPECT_FALSE(view.lesson->IsActive());
}

TEST_F(MergeBoardEventTest, NoLessonAsksForWhatSomebodyIsWaitingFor) {
    auto& view = JoinAsOldHand();
    std::erase(view.Game()->BasicData().TutorialsData.PlayedSequences, "web");
    const auto hint = view.Game()->FindHint();
    view.Game()->HandleInput({hint->OnePiece->At, hint->OtherPiece->At, true});
    game.Seconds(3);
    EXPECT_FALSE(view.lesson->IsActive()) << "the twin is under a web, but Odrin wants this one";
    game.Play("tap first/card/serve\nwait 4");
    Put(view, "Rose2");
    game.Seconds(3);
    EXPECT_TRUE(view.lesson->IsActive());
}

TEST_F(MergeBoardEventTest, WhoTouchesSomethingElseIsToldOfWebsAtHisNextVisit) {
    SetOrders({{.Person = "Odrin", .Goals = {{"Tea8"}}, .CanBeLooped = true}});
    auto* view = &JoinAsOldHand();
    const auto isTaught = [&] {
        game.Seconds(3);
        return view->lesson->IsActive();
    };
    const auto learnt = [&] {
        return Contains(view->Game()->BasicData().TutorialsData.PlayedSequences, std::string("web"));
    };
    std::erase(view->Game()->BasicData().TutorialsData.PlayedSequences, "web");
    const auto hint = view->Game()->FindHint();
    const PiecePtr sprout = view->Game()->HandleInput({hint->OnePiece->At, hint->OtherPiece->At, true}).Made;
    EXPECT_TRUE(isTaught());
    const auto touchSomethingElse = [&] {
        const PiecePtr shed = view->Game()->FindSpawner("Shed");
        for (int i = 0; i < 2; ++i) view->Game()->HandleInput({shed->At, shed->At});
    };
    touchSomethingElse();
    EXPECT_FALSE(isTaught()) << "who wants to go on may";
    EXPECT_FALSE(learnt());
    view->CloseClicked();
    game.Seconds(2);
    view = &ComeBack();
    EXPECT_TRUE(isTaught());
    touchSomethingElse();
    EXPECT_FALSE(isTaught());
    for (auto& piece : view->Game()->GetBoard().Pieces())
        if (piece->Id() == "Rose2" && view->Game()->GetBoard().Get(piece->At, Layer::Top) &&
            view->Game()->HandleInput({sprout->At, piece->At, true}).Type == MergeInputResultType::Merge)
            break;
    EXPECT_TRUE(learnt()) << "also when nobody tells him any more";
}

TEST_F(MergeBoardEventTest, WhoLeavesSeesTheBoardUntilTheNextScreenCoversIt) {
    const Handle<MergeGameView> view = &JoinAsOldHand();
    game.Seconds(2);
    const On covering =
        game.Get<FullScreenManager>().PreChange.Register([](ChangeInfo) { return FiberHelper::Wait(1); });
    view->CloseClicked();
    game.Seconds(0.5f);
    EXPECT_TRUE(view && view->GetObject().IsActiveInHierarchy()) << "behind it all is black";
    game.Seconds(2);
    EXPECT_FALSE(view);
}

TEST_F(MergeBoardEventTest, NothingOfTheBoardRisesOverTheMap) {
    SetOrders({{.Person = "Odrin", .Goals = {{"Rose2"}}, .CurrencyReward = 5, .EnergyReward = 5}});
    auto& view = JoinAsOldHand();
    Put(view, "Rose2");
    view.Refresh();
    game.Play("wait 2\ntap first/card/serve\nuntil QuickRewardUISpriteEffect(Clone)");
    view.CloseClicked();
    game.Play("until MainMapButtonsView");
    EXPECT_TRUE(engine::Scene::FindAll<QuickRewardUISpriteEffect>().empty());
}

TEST_F(MergeBoardEventTest, NoLessonBeginsBeneathAWindow) {
    auto& view = JoinAsOldHand();
    auto& played = view.Game()->BasicData().TutorialsData.PlayedSequences;
    std::erase(played, "chest");
    game.Play("wait 1\ntap shop\nuntil MergeShopView");
    view.Game()->World().RewardedPieces() = {"Box1"};
    game.Seconds(3);
    EXPECT_FALSE(view.lesson->IsActive());
    game.View<MergeShopView>()->CloseClicked();
    game.Seconds(3);
    EXPECT_TRUE(view.lesson->IsActive());
}

TEST_F(MergeBoardEventTest, ADesignerAddsLessonsToTheView) {
    const auto more = engine::Template::Read(engine::ReadOutline(R"(object more
    object second +BoardLesson guid=second lessonText="Tap the shed!" preRequirementSequencesGuids=["first"] trigger=PieceOnBoard pieces=["Shed"] goal=SpawnerUsed goalPiece=Shed forcedSpawnedPiece=Tea1
    object first 0,100 +BoardLesson guid=first lessonText="Here we are!" trigger=FirstRun)",
                                                                 "more.view"),
                                             "more.view");
    auto* view = &JoinAsOldHand();
    more->Create(&view->GetObject());
    const auto taught = [&] { return view->lesson->IsActive() ? view->lessonText->text : ""; };
    ++view->board->Locks;
    game.Seconds(3);
    EXPECT_EQ(taught(), "") << "somebody is being served";
    --view->board->Locks;
    game.Seconds(2);
    EXPECT_EQ(taught(), "Here we are!");
    game.Play("tap 0.5 0.1\nwait 3");
    EXPECT_EQ(taught(), "Tap the shed!");
    const Coord shed = view->Game()->FindSpawner("Shed")->At;
    EXPECT_EQ(view->Game()->HandleInput({shed, shed}).Made->Id(), "Tea1");
    game.Seconds(2);
    EXPECT_EQ(taught(), "");
    EXPECT_TRUE(view->resting[0]->IsEnabled());

    game.Kill();
    Begin();
    view = &ComeBack();
    more->Create(&view->GetObject());
    game.Seconds(5);
    EXPECT_EQ(taught(), "");
    const auto& played = view->Game()->BasicData().TutorialsData.PlayedSequences;
    EXPECT_EQ(std::vector(played.end() - 2, played.end()), (std::vector<std::string>{"first", "second"}));
}

TEST_F(MergeBoardEventTest, ALessonOfADesignerMayHaveSeveralGoalsAndTheNextOneMayBeginWithTheLast) {
    SetOrders(
        {{.Person = "Odrin", .Goals = {{"Rose2"}}}, {.Person = "Mira", .Goals = {{"Tea7"}}, .CanBeLooped = true}});
    auto& view = JoinAsOldHand();
    engine::Template::Read(engine::ReadOutline(R"(object more
    object serve +BoardLesson guid=serve2 lessonText="Look, and serve!" trigger=ObjectiveReady goals=[{"goal":"ObjectiveCompleted"}]
    object after +BoardLesson guid=after lessonText="Well done!" preRequirementSequencesGuids=["serve2"] trigger=ObjectiveCompleted)",
                                               "more.view"),
                           "more.view")
        ->Create(&view.GetObject());
    const auto taught = [&] { return view.lesson->IsActive() ? view.lessonText->text : ""; };
    Put(view, "Rose2");
    game.Seconds(3);
    EXPECT_EQ(taught(), "Look, and serve!");
    game.Play("tap 0.5 0.01\nwait 2");
    EXPECT_EQ(taught(), "Look, and serve!") << "he has only looked";
    EXPECT_FALSE(view.resting[0]->IsEnabled());
    view.Game()->CompleteObjective(*view.Game()->GetObjectives().Current()[0]);
    game.Seconds(3);
    EXPECT_EQ(taught(), "Well done!");
}

TEST_F(MergeBoardEventTest, EachLessonOfADesignerHasItsMoment) {
    SetOrders({{.Person = "Odrin", .Goals = {{"Rose2"}}},
               {.Person = "Juno", .Goals = {{"Tea8", 2}, {"Fruit8"}}},
               {.Person = "Mira", .Goals = {{"Tea7"}}, .CanBeLooped = true}});
    auto& view = JoinAsOldHand();
    MergeGame& played = *view.Game();
    const auto tapShed = [&] {
        const Coord shed = std::ranges::find(played.GetBoard().Pieces(), "Shed", &Piece::Id)->get()->At;
        played.HandleInput({shed, shed});
    };
    const std::vector<std::pair<const char*, std::function<void()>>> moments{
        {"EnergyAmount value=20 comparision=Less", [&] { feature->energy.UseEnergy(40); }},
        {"EnergyOverflow", [&] { feature->energy.AddExtraEnergy(60); }},
        {"SelectedAvailablePieceWithSet value=2",
         [&] {
             tapShed();
             game.Frames(2);
             played.Select(played.FindHint()->OnePiece);
         }},
        {"FirstTimePieceCooldown",
         [&] {
             const PiecePtr shed = played.FindSpawner("Shed");
             shed->Spawner->SpawnCount = shed->Definition->MaxSpawns - 1;
             for (int i = 0; i < 2; ++i) tapShed();
         }},
        {"RewardBoxPieceAdded pieces=[\"Box1\"]", [&] { played.World().RewardedPieces() = {"Box1"}; }},
        {"PieceSpawned pieces=[\"Hive\"]", [&] { Put(view, "Hive"); }},
        {"ObjectiveReady", [&] { Put(view, "Rose2"); }},
        {"ObjectiveCompleted", [&] { played.CompleteObjective(*played.GetObjectives().Current()[0]); }},
        {"MultipleGoalsRequirements triggerTarget=MultipleGoalsAnyWithMultipleRequirements", [] {}},  // Juno's
    };
    std::string lessons = "object lessons";
    for (auto& [moment, _] : moments)
        lessons += fmt::format("\n    object one +BoardLesson guid={0} lessonText={0} trigger={1}",
                               std::string(moment, strcspn(moment, " ")), moment);
    engine::Template::Read(engine::ReadOutline(lessons, "l.view"), "l.view")->Create(&view.GetObject());
    game.Seconds(3);
    for (auto& [moment, comes] : moments) {
        if (moment != moments.back().first) EXPECT_FALSE(view.lesson->IsActive()) << "before " << moment;
        comes();
        game.Seconds(2);
        EXPECT_TRUE(view.lesson->IsActive()) << moment;
        EXPECT_TRUE(std::string(moment).starts_with(view.lessonText->text)) << moment << ": " << view.lessonText->text;
        game.Play("tap 0.5 0.01\nwait 2");
    }
}

TEST_F(MergeBoardEventTest, TheAlbumShowsWhatIsNewAndHandsOutItsGifts) {
    auto& view = JoinAsOldHand();
    feature->energy.AddExtraEnergy(100);
    while (feature->album.Film() < 10) PlayStep(*view.Game());
    const album::AlbumPhoto photo{"GardenFair", "TeaForAll", "TeaTime"};
    game.Play("wait 1\ntap album\nuntil PhotoAlbumView\nwait 1");
    EXPECT_TRUE(feature->album.IsNew(photo)) << "who leaves now sees it the next time";
    game.Play("until infoOverlay\ntap infoOverlay/shade\nwait 0.2");
    EXPECT_TRUE(game.View<album::PhotoAlbumView>()->infoOverlay->IsActive()) << "he was still tapping, and sees it";
    game.Play("wait 1");
    EXPECT_FALSE(feature->album.IsNew(photo));
    const int coins = Inventory().Coins();
    game.Play("tap StageDisplay(Clone)/claim\nwait 1");
    EXPECT_EQ(Inventory().Coins(), coins + 7);
    game.Play(
        "tap PhotoAlbumView(Clone)/book/rewards/play\ngone PhotoAlbumView\ntap album\nuntil PhotoAlbumView\nwait 2");
    auto& overlay = *game.View<album::PhotoAlbumView>()->infoOverlay;
    EXPECT_FALSE(overlay.IsActive());
    game.Play("tap PhotoAlbumView(Clone)/book/rewards/info\nwait 1");
    EXPECT_TRUE(overlay.IsActive());
    game.Play("key escape\nwait 1");
    ASSERT_TRUE(game.View<album::PhotoAlbumView>()) << "the back key leads back to the page";
    EXPECT_FALSE(overlay.IsActive());
}

TEST_F(MergeBoardEventTest, WhoHasReadByHimselfHowTheAlbumWorksIsNotToldAgain) {
    JoinAsOldHand();
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 4, "Gift");
    game.Play("wait 1\ntap album\nuntil PhotoAlbumView\ntap PhotoAlbumView(Clone)/book/rewards/info\nwait 0.8");
    ASSERT_TRUE(feature->album.NeedsExplaining());
    game.Play("tap infoOverlay/shade\nwait 8");
    EXPECT_FALSE(game.View<album::PhotoAlbumView>()->infoOverlay->IsActive());
    EXPECT_FALSE(feature->album.NeedsExplaining());
}

TEST_F(MergeBoardEventTest, TheAlbumsBarRunsToItsEndWithoutAJump) {
    stages = R"({"currency": 4, "reward": {"itemId": "Coin", "amount": 7}},
                {"currency": 9, "reward": {"itemId": "Coin", "amount": 7}},
                {"currency": 9, "reward": {"itemId": "Coin", "amount": 7}})";
    then = "{}";
    auto& view = JoinAsOldHand();
    const auto handle = [this]() -> engine::Object& {
        const auto& steps = game.View<album::PhotoAlbumView>()->stages->GetObject();
        return *steps.FindBelow<views::AnimatedProgressBar>()->GetObject().FindChild("handle");
    };
    const auto shownFilm = [&] { return handle().FindChild("amount")->Get<ui::UILabel>()->text; };
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 10, "Gift");
    game.Play("wait 1\ntap album\nuntil PhotoAlbumView");
    float widest = 0, before = handle().transform.LocalPosition().x;
    const auto& list = game.View<album::PhotoAlbumView>()->stages->GetObject();
    for (int i = 0; i < 400; ++i, game.Frames(1)) {
        const float now = handle().transform.LocalPosition().x;
        widest = std::max(widest, now - std::exchange(before, now));
        const float place = list.transform.PointFromWorld(handle().transform.Position()).x;
        const float room = (ui::GetElementSize(list).x - ui::GetElementSize(handle()).x) / 2;
        ASSERT_LE(std::abs(place), room) << "the film on its end is cut off after " << i;
    }
    EXPECT_LT(widest, 20);
    EXPECT_EQ(shownFilm(), "10");
    EXPECT_EQ(handle().transform.LocalScale().x, 0) << "it would cover the next step's number";
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 5, "Gift");
    game.Play("key escape\nwait 1\nkey escape\ngone PhotoAlbumView\ntap album\nuntil PhotoAlbumView\nwait 2");
    EXPECT_EQ(shownFilm(), "15");
    game.Play("key escape\ngone PhotoAlbumView");
    const auto& opener = *view.GetObject().FindBelow<album::PhotoAlbumOpenerButton>();
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 1, "Gift");
    for (int i = 0; i < 100; ++i, game.Frames(1)) ASSERT_EQ(opener.next->GetTransform().LocalScale().x, 1) << "no step";
}

TEST_F(MergeBoardEventTest, FilmThatComesWhileTheAlbumsBarFillsIsShownTheNextTime) {
    auto& view = JoinAsOldHand();
    const auto& onBoard = *view.GetObject().FindBelow<album::PhotoAlbumOpenerButton>()->bar;
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 2, "Gift");
    game.Play("wait 0.1\ntap album\nuntil PhotoAlbumView\nwait 0.5");
    const float shown = onBoard.fillAmount;
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 6, "Gift");
    for (int i = 0; i < 60; ++i, game.Seconds(0.1f))
        ASSERT_EQ(onBoard.fillAmount, shown) << "it would be heard through the album";
    EXPECT_EQ(feature->album.SeenFilm(), 2);
    game.Play("tap infoOverlay/shade\nwait 1\nkey escape\ngone PhotoAlbumView");
    EXPECT_GT(onBoard.fillAmount, shown);
}

TEST_F(MergeBoardEventTest, PhotosOnTheAlbumsOtherPageStayInMemory) {
    stages = R"({"currency": 1, "reward": {"photoRewardId": "WarmBuns"}},
                {"currency": 1, "reward": {"photoRewardId": "TeaTime"}})";
    JoinAsOldHand();
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 1, "Gift");
    game.Play("wait 1\ntap album\nuntil infoOverlay");
    const auto picture = feature->albumAssets.Load<engine::Texture>("Photos/TeaTime");
    game.Seconds(20);
    const auto* file = engine::PictureFile::Of(*picture);
    ASSERT_TRUE(file);
    EXPECT_LT(engine::Clock::Time() - file->expectedAt, 1) << "there would be white paper at first";
}

TEST_F(MergeBoardEventTest, APhotoWaitsWhileHeReadsHowTheAlbumWorks) {
    JoinAsOldHand();
    const album::AlbumPhoto photo{"GardenFair", "TeaForAll", "TeaTime"};
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 10, "Gift");
    game.Play("wait 1\ntap album\nuntil PhotoAlbumView\ntap PhotoAlbumView(Clone)/book/rewards/info\nwait 12");
    EXPECT_TRUE(feature->album.IsNew(photo));
    game.Play("tap infoOverlay/shade\nwait 6");
    EXPECT_FALSE(feature->album.IsNew(photo));
}

TEST_F(MergeBoardEventTest, WhileOneGiftOfTheAlbumFliesTheNextOnesCanBeTaken) {
    stages = R"({"currency": 1, "reward": {"itemId": "Coin", "amount": 7}},
                {"currency": 1, "reward": {"itemId": "Coin", "amount": 5}},
                {"currency": 1, "reward": {"itemId": "Coin", "amount": 3}})";
    auto& view = JoinAsOldHand();
    feature->energy.AddExtraEnergy(100);
    while (feature->album.Film() < 1) PlayStep(*view.Game());
    game.Play("wait 1\ntap album\nuntil infoOverlay\nwait 1\ntap infoOverlay/shade\nwait 1");
    const int coins = Inventory().Coins();
    for (auto* step : engine::Scene::FindAll<album::StageDisplay>())
        if (step->claimButton->GetObject().IsActive()) step->claimButton->FireEvent();
    game.Seconds(0.1f);
    EXPECT_GE(Inventory().Coins(), coins + 7 + 5 + 3);
}

TEST_F(MergeBoardEventTest, TheAlbumShowsGiftsThatWereLeftOutOfSight) {
    stages = R"({"currency": 1, "reward": {"itemId": "Coin", "amount": 7}})";
    for (int film = 2; film < 12; ++film)
        stages += fmt::format(R"(, {{"currency": {}, "reward": {{"itemId": "Coin", "amount": 5}}}})", film);
    JoinAsOldHand();
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 12, "Gift");
    for (const int step : {1, 2, 3, 4, 6, 7, 8, 9, 10}) feature->album.Claim(step);
    const int coins = Inventory().Coins();
    game.Play("wait 1\ntap album\nuntil infoOverlay\nwait 1\ntap infoOverlay/shade\nwait 2");
    const auto& list = game.View<album::PhotoAlbumView>()->stages->GetObject();
    for (int gift = 0; gift < 2; ++gift, game.Seconds(2))
        for (auto* step : engine::Scene::FindAll<album::StageDisplay>()) {
            const float place = list.transform.PointFromWorld(step->GetTransform().Position()).x;
            const bool isSeen = std::abs(place) < ui::GetElementSize(list).x / 2;
            if (isSeen && step->claimButton->GetObject().IsActive()) step->claimButton->FireEvent();
        }
    EXPECT_EQ(Inventory().Coins(), coins + 5 + 7);
}

TEST_F(MergeBoardEventTest, APhotoThatHangsAslantComesNearWithoutAWholeTurn) {
    stages = R"({"currency": 1, "reward": {"photoRewardId": "WarmBuns"}})";
    JoinAsOldHand();
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 1, "Gift");
    game.Play("wait 1\ntap album\nuntil PhotoAlbumView");
    const auto& book = *game.View<album::PhotoAlbumView>();
    const auto& photo = book.photos[1]->GetTransform();
    const auto& sparks = *book.photos[1]->GetObject().FindBelow<engine::ParticleSystem>();
    const float darkness = 0.8f;
    float turning = 0, largest = 0;
    for (int i = 0; i < 160; ++i, game.Seconds(0.05f)) {
        const bool isDark = book.dusk->GetObject().IsActive() && book.dusk->color.a > darkness - 0.01f;
        EXPECT_TRUE(isDark || !sparks.IsPlaying()) << "the page grows light after them";
        ASSERT_GT(std::cos(glm::radians(photo.LocalAngles().z)), 0.99f) << "after " << i;
        const Vec3 size = photo.LocalScale();
        float& most = size.x < size.y - 0.01f ? turning : largest;
        most = std::max(most, size.y);
    }
    EXPECT_GT(largest, turning + 0.2f) << "once it has turned over it comes nearer still";
    EXPECT_FALSE(feature->album.IsNew({"GardenFair", "OpeningDay", "WarmBuns"}));
}

TEST_F(MergeBoardEventTest, AGroupPhotoWaitsUntilItsPhotosHaveBeenTurnedOver) {
    SetPhotos({"FirstRoses", "WarmBuns", "HighKite", "CatNap", "TeaTime", "HoneyThief", "SweetLetter", "GoodDog"});
    auto& view = JoinAsOldHand();
    feature->energy.AddExtraEnergy(100);
    while (feature->album.Film() < 1) PlayStep(*view.Game());
    game.Play("wait 1\ntap album\nuntil PhotoAlbumView\nwait 20");
    const auto& groups = feature->album.Definition()->Groups;
    const album::AlbumPhoto first{"GardenFair", groups[0].Id}, second{"GardenFair", groups[1].Id};
    for (int i = 0; i < 2; ++i) game.Play("tap 0.5 0.4\nwait 3");
    EXPECT_FALSE(feature->album.IsNew(first));
    EXPECT_TRUE(feature->album.IsNew(second)) << "its own photos come first";
    game.Play("tap back\nwait 20\ntap 0.5 0.4\nwait 3");
    EXPECT_FALSE(feature->album.IsNew(second));
}

TEST_F(MergeBoardEventTest, PhotosThatAreNewInTheCollectionComeThereBeforeTheyBecomeOne) {
    SetPhotos({"FirstRoses", "WarmBuns", "HighKite", "CatNap"});
    JoinAsOldHand();
    Inventory().Add(InventoryItem::PhotoAlbumCurrency, 1, "Gift");
    game.Play("wait 1\ntap album\nuntil PhotoAlbumView");
    const auto isLedToCollection = [this] {
        const auto book = game.View<album::PhotoAlbumView>();
        for (int i = 0; i < 400 && !book->collection->IsActive(); ++i) game.Seconds(0.1f);
        return book->collection->IsActive();
    };
    ASSERT_TRUE(isLedToCollection());
    game.Play("key escape\ngone PhotoAlbumView\ntap album\nuntil PhotoAlbumView");
    ASSERT_TRUE(isLedToCollection()) << "he has not seen it yet";
    const auto& book = *game.View<album::PhotoAlbumView>();
    const auto* group = book.collections->GetObject().FindBelow<album::PhotoAlbumCollectionDisplay>();
    ASSERT_TRUE(group);
    const auto& latest = *group->photos.at(3);
    EXPECT_FALSE(latest.picture->GetObject().IsActive());
    for (int i = 0; i < 600 && !latest.picture->GetObject().IsActive(); ++i) game.Frames(1);
    EXPECT_FALSE(group->photos.at(2)->GetObject().FindBelow<engine::ParticleSystem>()->IsPlaying());
    for (int i = 0; i < 100 && !book.fusion->IsActive(); ++i) game.Seconds(0.1f);
    EXPECT_TRUE(latest.picture->GetObject().IsActive());
    const Heard leaving("ViewOpen");
    game.Seconds(0.8f);
    EXPECT_TRUE(leaving.Was());
}

TEST_F(MergeBoardEventTest, WhoeverCanMergeNothingIsShownWhatToTap) {
    auto& view = JoinAsOldHand();
    MergeGame& board = *view.Game();
    for (int i = 0; i < 200 && (board.IsAnyMergeAvailable() || !board.FindSpawner()); ++i) PlayStep(board);
    PiecePtr suggested;
    On suggest{view.board->SpawnerSuggested, [&](const PiecePtr& piece) { suggested = piece; }};
    game.Seconds(4);
    EXPECT_FALSE(suggested);
    game.Seconds(2);
    ASSERT_TRUE(suggested);
    board.HandleInput({suggested->At, suggested->At});
    EXPECT_FALSE(suggested);

    while (board.IsAnyMergeAvailable() || !board.FindSpawner()) PlayStep(board);
    const int energy = feature->energy.CurrentEnergy();
    feature->energy.UseEnergy(energy);
    for (int i = 0; i < 9; ++i) {  // whenever it comes back
        game.Seconds(1.1f);
        EXPECT_FALSE(suggested);
    }
    feature->energy.AddExtraEnergy(energy);
    game.Seconds(4);
    EXPECT_FALSE(suggested) << "he has time to find it himself";
    game.Seconds(3);
    EXPECT_TRUE(suggested);

    // As the template wants it.
    auto& hints = *view.board;
    hints.spawnSuggestionWaitTimeSecsSinceEnabled = 2;
    hints.spawnSuggestionAnimationTimeSecsSinceEnabled = 1;
    hints.targetSpawnerForSpawnSuggestion = suggested->Id();
    std::string shown;
    for (int i = 0; i < 14; ++i) {
        game.Seconds(0.5f);
        shown += suggested ? '1' : '0';
    }
    EXPECT_TRUE(shown.contains("000011")) << shown;
    EXPECT_FALSE(shown.contains("1111")) << shown;
    hints.targetSpawnerForSpawnSuggestion = "Nobody";
    for (int i = 0; i < 10; ++i) {
        game.Seconds(0.5f);
        EXPECT_FALSE(i > 2 && suggested);
    }
}

TEST_F(MergeBoardEventTest, WhatSomebodyGetsArrivesTogether) {
    SetOrders({{.Person = "Odrin", .Goals = {{"Rose2", 3}}, .CanBeLooped = true}});
    auto& view = JoinAsOldHand();
    for (int i = 0; i < 3; ++i) Put(view, "Rose2");
    view.Refresh();
    const auto flying = [&] {
        const auto all = view.board->GetObject().FindAllBelow<VisualMergePiece>();
        return std::ranges::count_if(all, [&](auto* one) { return one->Piece && !view.board->Find(one->Piece); });
    };
    const auto golden = [&] {
        const auto all = view.board->GetObject().FindAllBelow<ui::UISprite>();
        return std::ranges::count(all, "CellWanted", &ui::UISprite::SpriteName);
    };
    view.board->RefreshAll();
    game.Play("wait 2");
    const auto wanted = golden();
    view.ServeClicked({.id = 0});
    EXPECT_EQ(golden(), wanted - 3) << "as soon as they have left their cells";
    std::set<int64_t> seen;
    for (int frame = 0; frame < 90; ++frame) {
        game.Frames(1);
        seen.insert(flying());
    }
    EXPECT_EQ(seen, (std::set<int64_t>{0, 3}));
}

TEST_F(MergeBoardEventTest, AllThatAnOrderGivesCanBeRead) {
    SetOrders(
        {{.Person = "Odrin", .Goals = {{"Rose1", 9}}},
         {.Person = "Pemmet", .Goals = {{"Rose2"}}, .CurrencyReward = 5, .EnergyReward = 10, .PhotoAlbumReward = 20}});
    feature->content->Objectives.MinCompletedObjectivesToStartMultiObjectives = 0;
    auto& view = JoinAsOldHand();
    Put(view, "Rose2");
    view.Refresh();
    game.Play("wait 2\ntap second/card/serve");
    size_t most = 0;
    float end = 0;  // of the longest amount
    bool isCovered = false;
    for (int frame = 0; frame < 120; ++frame) {
        game.Frames(1);
        const auto rewards = engine::Scene::FindAll<QuickRewardUISpriteEffect>();
        most = std::max(most, rewards.size());
        for (auto* one : rewards) {
            end = std::max(end, one->amount->GetTransform().PointToWorld({one->amount->EndOfText(), 0}).x);
            const Vec2 middle(one->icon->GetTransform().Position());
            for (auto* film : engine::Scene::FindAll<ui::UISprite>())
                isCovered |=
                    film->GetObject().name == "flyingSprite" && film->Element()->GetRectInWorldPos().Contains(middle);
        }
    }
    EXPECT_EQ(most, 2u);
    EXPECT_LT(end, ui::GetElementSize(view.GetObject()).x / 2);
    EXPECT_FALSE(isCovered);
}

TEST_F(MergeBoardEventTest, OneSeesWhatAPieceIsAndWhetherItIsFree) {
    SetOrders({{.Person = "Odrin", .Goals = {{"Rose8", 2}}, .CanBeLooped = true}});
    auto& view = JoinAsOldHand();
    const auto& rose = *view.board->Find(Put(view, "Rose8"));
    view.board->RefreshAll();
    EXPECT_TRUE(rose.tick->GetObject().IsActive()) << "somebody wants it";
    EXPECT_TRUE(rose.star->GetObject().IsActive()) << "and it is the last of its chain";
    for (const char* cover : {"Web", "Bubble"}) {
        const Color free = rose.icon->color;
        const PiecePtr above = view.Game()->GetBoard().Create(cover, rose.Piece->At);
        view.board->RefreshAll();
        EXPECT_LT(rose.icon->color.r, free.r) << cover;
        view.Game()->GetBoard().Remove(above);
        view.board->RefreshAll();
        EXPECT_EQ(rose.icon->color, free) << cover;
    }
}

TEST_F(MergeBoardEventTest, HowMuchEnergyIsLeftIsSeenAtAGlance) {
    const auto& bar = *JoinAsOldHand().energyBar;
    game.Seconds(1);
    for (auto [energy, part] : {std::pair(50, 1.0f), {20, 0.4f}, {0, 0.0f}, {130, 1.0f}}) {
        feature->energy.UseEnergy(feature->energy.CurrentEnergy());
        feature->energy.AddExtraEnergy(energy);
        game.Frames(2);
        EXPECT_FLOAT_EQ(bar.fillAmount, part);
    }
}

TEST_F(MergeBoardEventTest, NoPairBeckonsWhileSomethingElseIsExplained) {
    auto& view = JoinAsOldHand();
    game.Seconds(6.2f);
    const auto hint = view.Game()->FindHint();
    const auto& piece = view.board->Find(hint->OnePiece)->body->transform;
    EXPECT_NE(piece.LocalPosition(), Vec3(0));
    view.ShowLesson("Look at the shed!", [] { return Vec3(0); });
    game.Frames(2);
    EXPECT_EQ(piece.LocalPosition(), Vec3(0));
}

TEST_F(MergeBoardEventTest, NoPairBeckonsAsSoonAsAWindowHasGone) {
    auto& view = JoinAsOldHand();
    game.Play("tap plus\nuntil MergeEnergyShopView\nwait 8");
    game.View<MergeEnergyShopView>()->Close();
    const auto hint = view.Game()->FindHint();
    const auto& piece = view.board->Find(hint->OnePiece)->body->transform;
    for (const auto& [seconds, beckons] : {std::pair(1.2f, false), {5.f, true}}) {
        game.Seconds(seconds);
        EXPECT_EQ(piece.LocalPosition() != Vec3(0), beckons) << seconds;
    }
}

TEST_F(MergeBoardEventTest, BelowTheBoardOneSeesAllThatSomethingGivesOrWants) {
    auto& view = JoinAsOldHand();
    const auto picturesOf = [&](const char* piece) {
        view.Game()->Select(Put(view, piece));
        std::string all;
        for (auto& picture : view.info->pictures->Children())
            if (picture->IsActiveInHierarchy())
                all += picture->FindChild("amount")->Get<ui::UILabel>()->text +
                       picture->Get<ui::UISprite>()->SpriteName + " ";
        return all;
    };
    EXPECT_EQ(picturesOf("Hive"), "Honey1 Honey2 Honey3 ");
    EXPECT_EQ(picturesOf("Sheep"), "2Rose2 2Fruit2 ");
    EXPECT_EQ(picturesOf("Rose1"), "");
    feature->fair.Data()->RewardedPiecesQueue = {"Tea5"};
    EXPECT_EQ(picturesOf("RewardBox"), "Tea5 ");
}

TEST_F(MergeBoardEventTest, WhatSomethingIsForCanBeToldBeforeItLiesOnTheBoard) {
    auto& view = JoinAsOldHand();
    const MergeGame& board = *view.Game();
    const auto inWords = [](const PieceDescription& description) {
        std::string all = description.Text;
        for (auto& [piece, amount] : description.Pictures) all += fmt::format(" {} {}", amount, piece);
        return all;
    };
    for (auto& [_, chain] : board.Pieces().Chains())
        for (auto* all : {&chain.Chain, &chain.Others})
            for (auto& kind : *all) {
                if (kind.IsCover() || kind.Role == PieceRole::RewardBox) continue;  // they tell of what is in them
                const PiecePtr piece = Put(view, kind.Id.c_str());
                EXPECT_EQ(inWords(DescribePiece(board.Pieces(), kind)), inWords(DescribePiece(board, *piece)));
                view.Game()->GetBoard().Remove(piece);
            }

    PieceDefinition hive = board.Pieces().Get("Hive");
    hive.Spawns = {{"Honey1", 0.2f}, {"Honey2", 0.5f}, {"Honey3", 0.5f}};
    for (const auto& [tells, told] :
         {std::pair(-1, "Honey1 Honey2 Honey3 "), {2, "Honey2 Honey3 "}, {1, "Honey2 "}, {0, ""}}) {
        hive.SpawnsToTell = tells;
        std::string all;
        for (auto& picture : DescribePiece(board.Pieces(), hive).Pictures) all += picture.Piece + " ";
        EXPECT_EQ(all, told) << tells;
    }
}

TEST_F(MergeBoardEventTest, AMakerThatIsMergedItselfSaysSoAndLeadsOnToItsOwnChain) {
    auto chains = feature->Content().Pieces.Chains();
    auto& others = chains.at("Rose").Others;
    PieceDefinition shed = others.front(), greenhouse = shed;
    others.clear();
    greenhouse.Id = greenhouse.Name = "Greenhouse";
    greenhouse.IconSprite = "Shed";
    chains["Shed"] = {"Sheds", {shed, greenhouse}, {}};
    SetPieces(std::move(chains));

    auto& view = JoinAsOldHand();
    for (const auto& [piece, kind] :
         {std::pair("Shed", "Merge two: <name>Greenhouse</name>!"), {"Greenhouse", "Nothing could be finer!"}}) {
        view.Game()->Select(Put(view, piece));
        const std::string text = view.info->text->Text();
        EXPECT_TRUE(text.contains(kind) && text.contains("Items left: 30")) << text;
    }
    view.ChainAsked.Raise("Rose1");
    auto& chain = game.Await<MergeSetView>();
    game.Play("wait 1\ntap slot(Clone)/chain/button");  // the second maker's
    EXPECT_EQ(chain.name->text, "Sheds");
    std::string shown;
    for (auto& slot : chain.slots->Children())
        if (slot->IsActive()) shown += slot->Get<ui::UISprite>()->SpriteName + " ";
    EXPECT_EQ(shown, "CellDark CellWanted ") << "and nothing of the longer chain before";
}

TEST_F(MergeBoardEventTest, ACrateShakesWhateverItHides) {
    auto& view = JoinAsOldHand();
    const Board& board = view.Game()->GetBoard();
    for (const char* cover : {"", PieceDefinition::WebPiece}) {
        const auto crate = std::ranges::find_if(board.Pieces(), [&](auto& piece) {
            const auto below = board.Get(piece->At, Layer::Top);
            return piece->Is(PieceRole::Crate) && (below ? below->Id() : "") == cover;
        });
        ASSERT_NE(crate, board.Pieces().end());
        game.Seconds(1);
        view.Game()->HandleInput({(*crate)->At, (*crate)->At});
        game.Frames(5);
        EXPECT_NE(view.board->Find(*crate)->body->transform.LocalAngles().z, 0) << cover;
    }
}

TEST_F(MergeBoardEventTest, WhoHasNoEnergyIsStillToldWhoIsHungry) {
    auto& view = JoinAsOldHand();
    const PiecePtr sheep = Put(view, "Sheep");
    const Coord at = sheep->At;
    view.Game()->Select(sheep);
    feature->energy.UseEnergy(feature->energy.CurrentEnergy());
    EXPECT_EQ(view.Game()->HandleInput({at, at}).Type, MergeInputResultType::NoEnergyForSpawn);
    EXPECT_EQ(Messages(view), "Hungry!");

    game.Seconds(2);
    for (const char* meal : {"Rose2", "Rose2", "Fruit2", "Fruit2"})
        view.Game()->HandleInput({Put(view, meal)->At, at, true});
    ASSERT_TRUE(view.Game()->IsWaiting(*sheep));
    const auto& clock = *view.board->Find(sheep)->number;
    EXPECT_EQ(clock.text, "") << "first its bar gets full";
    game.Seconds(1);
    EXPECT_NE(clock.text, "");
    view.Game()->HandleInput({at, at});
    EXPECT_EQ(Messages(view), "Not yet!") << "it has had enough, and digests";
}

TEST_F(MergeBoardEventTest, WhoseRestIsOverShowsItAndStaysInTheHand) {
    auto& view = JoinAsOldHand();
    const PiecePtr sheep = Put(view, "Sheep");
    for (const char* meal : {"Rose2", "Rose2", "Fruit2", "Fruit2"})
        view.Game()->HandleInput({Put(view, meal)->At, sheep->At, true});
    auto& visual = *view.board->Find(sheep);
    EXPECT_TRUE(visual.fed->GetObject().IsActive());
    EXPECT_NE(view.info->wait->text, "");
    view.GiveBought(sheep);  // the first one is free
    EXPECT_EQ(view.info->wait->text, "");
    EXPECT_TRUE(visual.badge->GetObject().IsActive());
    EXPECT_FALSE(visual.fed->GetObject().IsActive()) << "one of the two";

    game.Seconds(2);
    engine::Input::PointerDown(0, OnScreen(view, sheep->At));
    game.Frames(2);
    engine::Input::PointerMoved(0, OnScreen(view, sheep->At + Coord{1, 0}));
    game.Seconds(1);
    const float inHand = visual.body->transform.LocalScale().x;
    view.Game()->WaitEnded.Raise(sheep);
    game.Seconds(1);
    EXPECT_EQ(visual.body->transform.LocalScale().x, inHand);
    engine::Input::ReleaseAll();
}

TEST_F(MergeBoardEventTest, AMealLetsTheSheepsWishGo) {
    auto& view = JoinAsOldHand();
    const PiecePtr sheep = Put(view, "Sheep"), meal = Put(view, "Rose2");
    const auto& wish = view.board->Find(sheep)->wish->GetObject();
    game.Seconds(31);
    ASSERT_TRUE(wish.IsActive());
    for (auto& piece : view.Game()->GetBoard().Pieces())  // such as a web above it
        EXPECT_LT(wish.transform.Position().z, view.board->Find(piece)->GetTransform().Position().z) << piece->Id();
    view.Game()->HandleInput({meal->At, sheep->At, true});
    game.Seconds(0.2f);
    EXPECT_TRUE(wish.IsActive());
    EXPECT_LT(wish.transform.LocalScale().x, 0.9f) << "it shrinks away";
    game.Seconds(1);
    EXPECT_FALSE(wish.IsActive());
}

TEST_F(MergeBoardEventTest, AFilmThatWasOfferedStaysWhileOneLooksAtThePiece) {
    engine::Phone::Get().locale = "en_US";
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
    auto& films = game.Get<Films>();
    game.Seconds(3);
    auto& view = JoinAsOldHand();
    MergeGame& played = *view.Game();
    const PiecePtr inside = Put(view, "Fruit4");
    auto bubble = std::make_shared<BubbleRuntimeState>();
    bubble->CreationTime = SerializableDateTime::FromDateTime(engine::DateTime::UtcNow());
    bubble->LastWaitTimeDurationInSeconds = 300;
    played.GetBoard().Create("Bubble", inside->At, {bubble});
    const auto isOffered = [&](const PiecePtr& selected) {
        played.Select(selected);
        game.Seconds(1);
        return view.info->film->IsActive();
    };
    int offers = 0;
    On offered{films.Offered, [&](auto&) { ++offers; }};
    ASSERT_TRUE(isOffered(inside));
    EXPECT_TRUE(view.info->clock->IsActive()) << "the bubble will burst";
    EXPECT_FALSE(isOffered(nullptr));
    ASSERT_TRUE(isOffered(inside));
    EXPECT_EQ(offers, 2) << "once for each time that he has seen it";

    engine::Plugin::Find("AdMediation")->Script("load", {.answer = "empty"});
    engine::Plugin::Find("AdMediation")->Script("show", {.answer = "closed"});
    Fiber elsewhere([](this auto, Films& all) -> Routine<> { co_await all.Watch({"OutOfLives", {}}, {}); }(films));
    game.Seconds(10);
    EXPECT_FALSE(films.MayOffer("MergeBubble"));
    EXPECT_TRUE(isOffered(inside));
    EXPECT_FALSE(isOffered(nullptr));
    EXPECT_FALSE(isOffered(inside)) << "he comes back to it, and there is none";
}

TEST_F(MergeBoardEventTest, WhatAFilmHasPaidIsHeardOnceHeIsBack) {
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
    auto& view = JoinAsOldHand();
    const PiecePtr inside = Put(view, "Fruit4");
    auto bubble = std::make_shared<BubbleRuntimeState>();
    bubble->CreationTime = SerializableDateTime::FromDateTime(engine::DateTime::UtcNow());
    bubble->LastWaitTimeDurationInSeconds = 300;
    view.Game()->GetBoard().Create("Bubble", inside->At, {bubble});
    view.Game()->Select(inside);
    for (auto [way, name] : {std::pair("wait 1\ntap info/film/watch", "Bubble"),
                             {"tap shop\nuntil MergeShopView\nwait 1\ntap top/film", "Shuffle"}}) {
        SCOPED_TRACE(name);
        std::optional<Heard> sound;
        On watched{feature->needs.films.Watched, [&] { sound.emplace(name); }};
        game.Play(way);
        for (int i = 0; i < 1800 && !sound; ++i) game.Frames(1);
        ASSERT_TRUE(sound);
        game.Frames(3);
        EXPECT_FALSE(sound->Was()) << "the film still covers the game";
        game.Seconds(10);
        EXPECT_TRUE(sound->Was());
    }
}

TEST_F(MergeBoardEventTest, EachPersonHasAButtonOfHisOwn) {
    auto& view = JoinAsOldHand();
    MergeGame& board = *view.Game();
    feature->energy.AddExtraEnergy(1000);
    for (int i = 0; i < 1000 && board.GetObjectives().Current().size() < 2; ++i) PlayStep(board);
    view.ArrangeObjectives();
    const ObjectiveDefinition* second = view.objectives[1]->Objective;
    ASSERT_TRUE(second);
    for (auto& goal : second->Goals)
        for (int i = 0; i < goal.Amount; ++i) Put(view, goal.Piece.c_str());
    view.board->RefreshAll();
    view.Refresh();
    game.Play("wait 2\ntap second/card/serve\nwait 3");
    auto& waiting = board.GetObjectives().Current();
    EXPECT_EQ(std::ranges::find(waiting, second), waiting.end());
}

TEST_F(MergeBoardEventTest, WhileOneWhoWasServedGoesTheOtherIsServed) {
    auto& view = JoinAsOldHand();
    MergeGame& board = *view.Game();
    auto& orders = board.GetObjectives();
    feature->energy.AddExtraEnergy(1000);
    for (int i = 0; i < 1000 && orders.Current().size() < 2; ++i) PlayStep(board);
    view.ArrangeObjectives();
    for (auto* one : orders.Current())
        for (auto& goal : one->Goals)
            for (int i = 0; i < goal.Amount; ++i) Put(view, goal.Piece.c_str());
    game.Seconds(3);
    const int before = orders.CompletedCount(), film = feature->album.Film();
    int served = 0;
    for (int i = 0; i < 2; ++i) {
        view.ServeClicked({.id = i});
        game.Seconds(0.8f);
        served += orders.CompletedCount() == before + i + 1;
        EXPECT_FALSE(ui::UICamera::InputDisabled()) << "nor do fingers rest while film flies";
    }
    EXPECT_EQ(served, 2);
    game.Seconds(4);
    EXPECT_GT(feature->album.Film(), film);
    for (auto& slot : view.objectives) EXPECT_TRUE(Contains(orders.Current(), slot->Objective)) << "the next ones came";
}

TEST_F(MergeBoardEventTest, WhoIsTappedWhileAnotherIsServedComesNext) {
    SetOrders({{.Person = "Odrin", .Goals = {{"Tea1"}}, .CanBeLooped = true},
               {.Person = "Juno", .Goals = {{"Honey1"}}, .CanBeLooped = true}});
    feature->content->Objectives.MinCompletedObjectivesToStartMultiObjectives = 0;
    auto& view = JoinAsOldHand();
    for (const char* piece : {"Tea1", "Honey1"}) Put(view, piece);
    view.Refresh();
    game.Seconds(2);
    for (int i = 0; i < 2; ++i) view.ServeClicked({.id = i});
    EXPECT_EQ(view.Game()->GetObjectives().CompletedCount(), 1);
    game.Seconds(2);
    EXPECT_EQ(view.Game()->GetObjectives().CompletedCount(), 2);
}

TEST_F(MergeBoardEventTest, WhoWantsTheSameAgainComesBack) {
    SetOrders({{.Person = "Odrin", .Goals = {{"Rose2"}}, .CanBeLooped = true}});
    auto& view = JoinAsOldHand();
    for (int served = 1; served < 3; ++served) {
        Put(view, "Rose2");
        view.Refresh();
        game.Play("wait 2\ntap first/card/serve\nwait 3");
        EXPECT_EQ(view.Game()->GetObjectives().CompletedCount(), served);
    }
}

TEST_F(MergeBoardEventTest, AnOrderCountsWhatIsThereUntilAllOfItIs) {
    SetOrders({{.Person = "Odrin", .Goals = {{"Rose2", 2}, {"Tea2"}}, .CanBeLooped = true}});
    auto& view = JoinAsOldHand();
    const auto counted = [&] {
        view.Refresh();
        return view.objectives[0]->goals[0].progress->text;
    };
    const int before = view.Game()->GetBoard().CountUncovered("Rose2");
    for (int i = before; i < 3; ++i) Put(view, "Rose2");
    EXPECT_EQ(counted(), "3 / 2") << "he has one to spare";
    Put(view, "Tea2");
    EXPECT_EQ(counted(), "");
}

TEST_F(MergeBoardEventTest, TheChestShowsAGiftOnceItHasArrived) {
    SetOrders({{.Person = "Odrin", .Goals = {{"Rose2"}}, .CanBeLooped = true, .PieceReward = "Box1"}});
    auto& view = JoinAsOldHand();
    const auto& pieces = view.Game()->GetBoard().Pieces();
    const auto& chest = *view.board->Find(*std::ranges::find(pieces, "RewardBox", &Piece::Id));
    Put(view, "Rose2");
    view.Refresh();
    game.Play("wait 2\ntap first/card/serve\nwait 0.4");
    EXPECT_EQ(feature->fair.Data()->RewardedPiecesQueue, std::vector<std::string>{"Box1"});
    EXPECT_EQ(chest.number->text, "");
    const auto tap = [&] {
        const Vec2 place = OnScreen(view, chest.Piece->At);
        engine::Input::PointerDown(0, place);
        game.Frames(1);
        engine::Input::PointerUp(0, place, false);
        game.Frames(1);
    };
    view.Game()->Select(chest.Piece);
    while (view.board->Locks > 0) game.Frames(1);
    tap();
    EXPECT_EQ(feature->fair.Data()->RewardedPiecesQueue.size(), 1u) << "it is still on its way there";
    game.Seconds(2);
    EXPECT_EQ(chest.number->text, "1");
    tap();
    EXPECT_TRUE(feature->fair.Data()->RewardedPiecesQueue.empty());
    game.Seconds(2);

    const auto isHeard = [&] {
        const int before = audio::Sounds::NumOfAudioSourcesPlaying();
        for (int frame = 0; frame < 30; ++frame) {
            game.Frames(1);
            if (audio::Sounds::NumOfAudioSourcesPlaying() > before) return true;
        }
        return false;
    };
    EXPECT_FALSE(isHeard());
    feature->GivePieces("Box1", 1);  // by the team, while he plays
    EXPECT_TRUE(isHeard());

    view.Game()->Select(chest.Piece);
    feature->fair.Data()->RewardedPiecesQueue = {"SomethingNew"};  // of his other phone, which has a newer game
    view.Refresh();
    game.Seconds(1);
    EXPECT_EQ(chest.number->text, "");
}

TEST_F(MergeBoardEventTest, WhatCannotGoThereIsHeard) {
    auto& view = JoinAsOldHand();
    const PiecePtr sheep = Put(view, "Sheep"), rose = Put(view, "Rose2");
    for (int i = 0; i < 2; ++i) view.Game()->HandleInput({Put(view, "Rose2")->At, sheep->At, true});
    const auto& pieces = view.Game()->GetBoard().Pieces();
    const Coord crate = (*std::ranges::find_if(pieces, [](auto& piece) { return piece->Is(PieceRole::Crate); }))->At;
    for (auto& [to, name] : {std::pair{sheep->At, "Denied"}, {crate, "Land"}, {Coord{-1, 0}, "Land"}}) {
        game.Seconds(0.2f);
        const Heard sound(name);
        view.Game()->HandleInput({rose->At, to, true});
        EXPECT_TRUE(sound.Was()) << name;
    }
}

TEST_F(MergeBoardEventTest, WhatLiesUnderSomethingIsTappedOnlyWhereTheFingerWasPressed) {
    auto& view = JoinAsOldHand();
    game.Seconds(2);
    const Board& board = view.Game()->GetBoard();
    const auto cells = board.Cells();
    const Coord covered = *std::ranges::find_if(cells, [&](Coord at) { return board.IsCovered(at); });
    const auto slide = [&](Coord from, Coord to) {
        engine::Input::PointerDown(0, OnScreen(view, from));
        game.Frames(2);
        engine::Input::PointerMoved(0, OnScreen(view, to));
        game.Frames(2);
        engine::Input::PointerUp(0, OnScreen(view, to), false);
        game.Frames(2);
    };
    int taps = 0;
    On handled{view.Game()->HandledInput, [&](auto&) { ++taps; }};
    slide(covered, covered + Coord{1, 0});
    EXPECT_EQ(taps, 0);
    EXPECT_EQ(view.Game()->SelectedPiece(), board.Get(covered)) << "who pulls at it reads what holds it";
    view.Game()->Select(nullptr);
    slide(covered, covered);
    EXPECT_EQ(taps, 1);
    EXPECT_EQ(view.Game()->SelectedPiece(), board.Get(covered));

    const PiecePtr shed = view.Game()->FindSpawner();
    const_cast<PieceDefinition*>(shed->Definition)->IsFixed = true;
    const int energy = feature->energy.CurrentEnergy();
    const Vec2 middle = OnScreen(view, shed->At), edge = glm::mix(middle, OnScreen(view, shed->At + Coord{1, 0}), 0.4f);
    for (auto& [to, spent] : {std::pair{edge, 0}, {middle, 1}}) {  // who pulls at it has selected it, and no more
        engine::Input::PointerDown(0, middle);
        game.Frames(2);
        engine::Input::PointerMoved(0, to);
        game.Frames(2);
        engine::Input::PointerUp(0, to, false);
        game.Frames(2);
        EXPECT_EQ(energy - feature->energy.CurrentEnergy(), spent);
    }

    const auto pair = *view.Game()->FindHint();
    const Vec2 other = OnScreen(view, pair.OnePiece->At), twin = OnScreen(view, pair.OtherPiece->At);
    for (const bool isDragged : {false, true}) {
        auto& spinner = game.Get<views::SpinnerViewController>();
        engine::Input::PointerDown(0, other);
        game.Frames(2);
        if (isDragged) engine::Input::PointerMoved(0, twin);
        game.Frames(2);
        EXPECT_EQ(view.board->IsDragging(), isDragged);
        taps = 0;
        spinner.ShowView("One moment…");
        game.Frames(2);
        engine::Input::PointerUp(0, isDragged ? twin : other, false);
        game.Frames(2);
        EXPECT_EQ(taps, 0) << "another view has opened under the finger";
        spinner.CloseView();
        game.Seconds(1);
    }
}

TEST_F(MergeBoardEventTest, ItsFrameWaitsForAPieceThatIsAway) {
    auto& view = JoinAsOldHand();
    game.Seconds(2);
    const Coord home = view.Game()->FindHint()->OnePiece->At;
    const Object& frame = *view.board->GetObject().FindAnywhereBelow("selection");
    engine::Input::PointerDown(0, OnScreen(view, home));
    game.Frames(2);
    for (auto [cells, isShown] : {std::pair(0.3f, true), {1.0f, false}, {0.2f, true}}) {
        const Vec2 way = OnScreen(view, home + Coord{1, 0}) - OnScreen(view, home);
        engine::Input::PointerMoved(0, OnScreen(view, home) + way * cells);
        game.Seconds(1);
        EXPECT_EQ(frame.IsActive(), isShown) << cells << " cells away";
    }
    engine::Input::ReleaseAll();
}

TEST_F(MergeBoardEventTest, AKindOfPiecesCanLookMoveAndSoundOtherwise) {
    const auto read = [](const char* fields) {
        return engine::Template::Read(
            Json::Parse(fmt::format(
                R"({{"extends": "MergeBoard/Piece", "components": [{{"class": "VisualMergePiece", {}}}]}})", fields)),
            "Own");
    };
    const auto sprout = read(
        R"("pieceDefinition": "Rose2", "comesSound": "Stone", "goesSound": "Glass", "mergeScale": [[0, 1], [1, 3]])");
    const auto shed = read(R"("pieceDefinition": "Shed", "makesSound": "WoodBreak")");
    auto& view = JoinAsOldHand();
    game.Seconds(2);
    view.board->visualPieces = {sprout.get(), shed.get()};
    const Heard comes("Stone"), goes("Glass"), makes("WoodBreak");

    const PiecePtr maker = view.Game()->FindSpawner("Shed");
    view.Game()->Select(maker);
    view.Game()->ForceNextSpawn("Tea1");
    view.Game()->HandleInput({maker->At, maker->At});
    EXPECT_TRUE(makes.Was());
    EXPECT_FALSE(comes.Was()) << "it is of another kind";
    const auto hint = view.Game()->FindHint();
    const PiecePtr made = view.Game()->HandleInput({hint->OnePiece->At, hint->OtherPiece->At, true}).Made;
    EXPECT_TRUE(comes.Was());
    game.Seconds(0.9f);
    EXPECT_GT(view.board->Find(made)->body->transform.LocalScale().x, 1.5f);
    EXPECT_FALSE(goes.Was());
    view.Game()->GetBoard().Remove(made);
    EXPECT_TRUE(goes.Was());
}

// Two fingers that press, wander off the screen, are taken away and hit what still flies.
TEST_F(MergeBoardEventTest, WildFingersLeaveNothingBetweenTwoCells) {
    auto& view = JoinAsOldHand();
    MergeGame& board = *view.Game();
    for (int i = 0; i < 60; ++i) PlayStep(board);
    feature->energy.AddExtraEnergy(2000);
    BoardRandom random(5);
    auto place = [&] {
        Coord at{random.Range(0, board.GetBoard().Columns()), random.Range(0, board.GetBoard().Rows())};
        if (const auto pair = board.FindHint(); pair && random.Range(0, 3))
            at = (random.Range(0, 2) ? pair->OnePiece : pair->OtherPiece)->At;
        return random.Range(0, 12) ? OnScreen(view, at) : Vec2(-300, 5000);
    };
    int merges = 0;
    On merged{board.HandledInput, [&](auto& result) { merges += result.Type == MergeInputResultType::Merge; }};
    for (int round = 0; round < 12; ++round) {
        for (int i = 0; i < 5; ++i)
            if (auto spawner = board.FindSpawner()) board.HandleInput({spawner->At, spawner->At});
        for (int i = 0; i < 40; ++i) {
            const int64_t finger = random.Range(0, 2);
            switch (random.Range(0, 4)) {
                case 0:
                    engine::Input::PointerDown(finger, place());
                    break;
                case 1:
                    engine::Input::PointerUp(finger, place(), random.Range(0, 6) == 0);
                    break;
                default:
                    engine::Input::PointerMoved(finger, place());
            }
            game.Frames(random.Range(0, 3));
        }
        engine::Input::ReleaseAll();
        game.Seconds(1);
        for (auto& piece : board.GetBoard().Pieces()) {
            const auto* visual = view.board->Find(piece);
            ASSERT_TRUE(visual) << piece->Id();
            const Vec2 way = Vec2(visual->GetTransform().Position()) - Vec2(view.board->WorldPosition(piece->At));
            ASSERT_LT(glm::length(way), 1) << piece->Id() << " in round " << round << "\n" << ToText(board);
            ASSERT_NEAR(visual->body->transform.LocalScale().x, 1, 0.1f) << piece->Id() << " in round " << round;
        }
    }
    EXPECT_GT(merges, 0);
}

TEST_F(MergeBoardEventTest, WhoPressesTwiceSellsNothingThatHeHasJustFreed) {
    auto& view = JoinAsOldHand();
    const PiecePtr gift = Put(view, "Rose4");
    auto bubble = std::make_shared<BubbleRuntimeState>();
    bubble->ShouldWaitUntilBought = true;
    view.Game()->GetBoard().Create("Bubble", gift->At, {bubble});
    view.Game()->Select(gift);
    EXPECT_TRUE(view.info->text->Text().ends_with("It's a gift for you!")) << "and does not fly away";
    EXPECT_EQ(view.info->pay->Title(), "Pop it!\nFree!");
    int bursts = 0;
    On burst{match3::EffectPool::EffectSpawned, [&](auto& name, auto&) { bursts += name == "ParticlesBubble"; }};
    game.Play("wait 2\ntap info/pay\ntap info/sell");  // one takes the other's place
    EXPECT_EQ(view.Game()->GetBoard().Get(gift->At), gift);
    EXPECT_FALSE(view.Game()->BubbleOver(*gift));
    EXPECT_EQ(bursts, 1);
    game.Play("wait 1\ntap info/sell\ntap info/sell");
    EXPECT_TRUE(view.Game()->GetBoard().IsEmpty(gift->At)) << "nor is it taken back";
    const PiecePtr first = Put(view, "Tea1"), second = Put(view, "Tea2");
    for (auto& piece : {first, second}) {
        view.Game()->Select(piece);
        view.SellClicked();
        game.Frames(6);
    }
    EXPECT_TRUE(view.Game()->GetBoard().IsEmpty(second->At)) << "but who picks another piece means that one";
}

TEST_F(MergeBoardEventTest, OnlyWhoSaysSoSellsWhatHasCostMuch) {
    auto& view = JoinAsOldHand();
    const PiecePtr arch = Put(view, "Rose7");
    game.Seconds(2);
    view.Game()->Select(arch);
    for (const char* answer : {"key escape", "tap BasicDialogView(Clone)/panel/first"}) {
        EXPECT_EQ(view.Game()->GetBoard().Get(arch->At), arch);
        game.Play("tap info/sell\nuntil BasicDialogView\nwait 1\n" + std::string(answer) + "\nwait 1");
    }
    EXPECT_TRUE(view.Game()->GetBoard().IsEmpty(arch->At));
}

TEST_F(MergeBoardEventTest, OnlyWhoSaysSoSellsWhatSomebodyIsWaitingFor) {
    SetOrders({{.Person = "Odrin", .Goals = {{"Tea1"}}, .CanBeLooped = true},
               {.Person = "Juno", .Goals = {{"Tea1"}}, .CanBeLooped = true, .EnergyReward = 5}});
    feature->content->Objectives.MinCompletedObjectivesToStartMultiObjectives = 0;
    auto& view = JoinAsOldHand();
    game.Seconds(2);
    const std::array pieces{Put(view, "Tea1"), Put(view, "Tea1"), Put(view, "Tea1")};
    const auto sell = [&](const PiecePtr& piece) {
        view.Game()->Select(piece);
        game.Play("tap info/sell\nwait 1");
        return view.Game()->GetBoard().IsEmpty(piece->At);
    };
    EXPECT_TRUE(sell(pieces[0])) << "there is one to spare";
    EXPECT_FALSE(sell(pieces[1]));
    game.Play("tap BasicDialogView(Clone)/panel/first\nwait 1");
    EXPECT_TRUE(view.Game()->GetBoard().IsEmpty(pieces[1]->At));
}

TEST_F(MergeBoardEventTest, WhoeverHasNoRoomAndNoPairIsToldToSell) {
    auto& view = JoinAsOldHand();
    MergeGame& board = *view.Game();
    const char* help = "No room? Tap something and sell it.";
    const auto says = [&](const PiecePtr& selected) {
        board.Select(selected);
        game.Seconds(1);
        return view.info->text->Text().ends_with(help);
    };
    const PiecePtr shed = board.FindSpawner();
    while (board.GetBoard().NearestEmptyCell(shed->At)) Put(view, "Box1");
    EXPECT_FALSE(says(nullptr)) << "the seeds can be merged";
    const PiecePtr seeds = board.FindHint()->OnePiece;
    board.GetBoard().Remove(seeds);
    EXPECT_FALSE(says(nullptr)) << "there is room";
    Put(view, "Box1");
    EXPECT_TRUE(says(nullptr));
    EXPECT_TRUE(says(shed)) << "which is why it gives nothing";
}

TEST_F(MergeBoardEventTest, WhatCanBeSoldAndPaidForHasOneButton) {
    auto chains = feature->Content().Pieces.Chains();
    chains.at("Rose").Others.front().CanNotBeSold = false;
    SetPieces(std::move(chains));

    auto& view = JoinAsOldHand();
    const PiecePtr shed = view.Game()->FindSpawner("Shed");
    const auto shown = [&] {
        view.Game()->Select(nullptr);
        view.Game()->Select(shed);
        std::string all;
        for (Object* one : {&view.info->sell->GetObject(), &view.info->pay->GetObject(), &*view.info->pictures})
            if (one->IsActive()) all += one->name + " ";
        return all;
    };
    EXPECT_EQ(shown(), "sell ");
    feature->energy.AddExtraEnergy(100);
    while (!view.Game()->IsWaiting(*shed))
        if (const auto made = view.Game()->HandleInput({.From = shed->At, .To = shed->At}).Made)
            view.Game()->GetBoard().Remove(made);
    EXPECT_EQ(shown(), "pay ");
}

TEST_F(MergeBoardEventTest, EnergyGetsDearerWithEachPurchaseOfTheDay) {
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(11);  // newcomers are spared films
    JoinAsOldHand();
    Inventory().Add(InventoryItem::Coin, 1000 - Inventory().Coins(), "test");
    auto buy = [&] {
        game.Play("tap plus\nuntil MergeEnergyShopView\nwait 0.3\ntap panel/row/buy\ngone MergeEnergyShopView");
        return std::pair(Inventory().Coins(), feature->energy.CurrentEnergy());
    };
    EXPECT_EQ(buy(), std::pair(900, 100));
    EXPECT_EQ(buy(), std::pair(700, 160));
    auto config = *feature->config;
    config.AdsData = {.IsEnabled = true, .EnergyPerAdsWatchedMappings = {{.Energy = 5}}};
    game.Configure(R"({"MergeBoardConfig": )" + JsonSerializer::Encode(config) + "}");
    {
        On watched{feature->needs.films.Watched, [this] {
                       EXPECT_EQ(feature->needs.shown.GetVisualAmount(InventoryItem::MergeBoardEnergy), 160)
                           << "it has yet to fly to its counter";
                   }};
        game.Play("tap plus\nuntil MergeEnergyShopView\nwait 0.3\ntap panel/more/film\ngone MergeEnergyShopView");
    }
    EXPECT_EQ(feature->energy.CurrentEnergy(), 165) << "a film is one, too; and the old price is no longer shown";
    EXPECT_EQ(LatestSale(), "MergeEnergyShopAds merge-board-energyx5 RewardedVideo");
    game.Away(oneDay);
    Begin();
    ComeBack();
    EXPECT_EQ(buy(), std::pair(600, 215));
}

TEST_F(MergeBoardEventTest, WhoLooksAtTheEnergyAtMidnightIsOfferedThatOfTheNewDay) {
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(11);  // newcomers are spared films
    JoinAsOldHand();
    auto config = *feature->config;
    config.AdsData = {.IsEnabled = true, .EnergyPerAdsWatchedMappings = {{0, 25}, {1, 15}}};
    game.Configure(R"({"MergeBoardConfig": )" + JsonSerializer::Encode(config) + "}");
    game.Play("tap plus\nuntil MergeEnergyShopView\nwait 0.3\ntap panel/more/film\ngone MergeEnergyShopView\ntap plus");
    const auto& shop = game.Await<MergeEnergyShopView>();
    EXPECT_EQ(shop.film->Title(), "+15");
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + int64_t{oneDay} * 1000);
    game.Frames(2);
    EXPECT_EQ(shop.film->Title(), "+25");
}

TEST_F(MergeBoardEventTest, TheStallSellsEachThingSoOftenAndRestocks) {
    Join();
    Inventory().Add(InventoryItem::Coin, 1000 - Inventory().Coins(), "test");
    auto& chest = feature->fair.Data()->RewardedPiecesQueue;
    game.Play("tap shop\nwait 1\ntap a/buy\nwait 2\ntap a/buy\nwait 2");
    EXPECT_EQ(chest, (std::vector<std::string>{"Box1", "Box1"}));
    EXPECT_EQ(Inventory().Coins(), 940);
    EXPECT_TRUE(feature->shop.GetOffers()[0].IsSoldOut());
    game.Play("tap refresh\nwait 1");
    EXPECT_EQ(Inventory().Coins(), 890);
    EXPECT_EQ(LatestSale(), "MergeShopRefresh Refreshx1 Coin");
    EXPECT_EQ(chest.size(), 2u) << "it is no piece";
    EXPECT_FALSE(feature->shop.GetOffers()[0].IsSoldOut());
    feature->shop.AllowFreebies();
    EXPECT_EQ(feature->shop.GetOffers()[0].Config.OfferId, MergeShop::tutorialOffer);
    feature->shop.RegisterBought(MergeShop::tutorialOffer, feature->shop.Seed());
    EXPECT_TRUE(feature->shop.GetOffers()[0].IsSoldOut());
    feature->shop.ForceRegenerate();
    EXPECT_EQ(feature->shop.GetOffers()[0].Config.OfferId, "FreeTea3");
}

TEST_F(MergeBoardEventTest, WhatIsBoughtAtTheStallComesOnceItsCoinsAreThere) {
    auto& view = JoinAsOldHand();
    Inventory().Add(InventoryItem::Coin, 1000 - Inventory().Coins(), "test");
    const auto shownCoins = [&] { return feature->needs.shown.GetVisualAmount(InventoryItem::Coin); };
    const auto& pieces = view.Game()->GetBoard().Pieces();
    const auto& chest = *view.board->Find(*std::ranges::find(pieces, "RewardBox", &Piece::Id));
    game.Play("wait 1\ntap shop\nuntil MergeShopView\nwait 1\ntap a/buy\nstep 5");
    EXPECT_EQ(Inventory().Coins(), 970);
    EXPECT_EQ(chest.number->text, "") << "nor is it in the chest, as he sees who leaves now";
    const auto& clock = *game.View<MergeShopView>()->timer;
    const std::string before = clock.text;
    const auto isOnItsWay = [&] {
        const auto all = view.board->GetObject().FindAllBelow<VisualMergePiece>();
        return std::ranges::any_of(all, [](auto* one) { return !one->Piece; });
    };
    const auto comes = [&] {
        for (int frame = 0; frame < 300 && !isOnItsWay(); ++frame) game.Frames(1);
        return isOnItsWay();
    };
    EXPECT_TRUE(comes());
    EXPECT_EQ(shownCoins(), 970);
    EXPECT_NE(clock.text, before) << "time goes on while they fly";
    game.Seconds(2);
    feature->shop.AllowFreebies();
    game.View<MergeShopView>()->CloseClicked();
    game.Play("wait 1\ntap shop\nuntil MergeShopView\nwait 1\ntap a/buy\nstep 5");
    game.View<MergeShopView>()->CloseClicked();
    game.Play("wait 0.4\ntap plus\nstep 10");
    EXPECT_TRUE(game.View<MergeEnergyShopView>()) << "he has left the stall, and goes on";
    EXPECT_TRUE(comes());
}

TEST_F(MergeBoardEventTest, NobodyPaysForWhatHasChangedWhileHeWasGettingCoins) {
    JoinAsOldHand();
    auto& shop = feature->shop;
    const MergeEnergyShopProgress energy(feature->fair, feature->config);
    struct Case {
        const char *what, *taps;
        std::function<void()> meanwhile;
    };
    for (auto& [what, taps, meanwhile] : std::vector<Case>{
             {"his other phone has bought the last ones", "tap shop\nwait 1\ntap a/buy\nwait 1",
              [&] {
                  for (int i = 0; i < 2; ++i) shop.RegisterBought("parcel", shop.Seed());
              }},
             {"there are new goods", "tap refresh\nwait 1\nkey escape\nwait 1", [&] { shop.ForceRegenerate(); }},
             {"energy has another price", "tap plus\nuntil MergeEnergyShopView\nwait 0.3\ntap panel/row/buy\nwait 1",
              [&] { energy.IncrementProgress(); }}}) {
        game.Get<economy::PurchasingSystem>().coins.TryGetMore = [&](int) {
            Inventory().Add(InventoryItem::Coin, 1000, "test");
            meanwhile();
            return FiberHelper::Wait(0);
        };
        Inventory().Consume(InventoryItem::Coin, Inventory().Coins(), "test");
        game.Play(taps);
        EXPECT_EQ(Inventory().Coins(), 1000) << what;
    }
    game.Play("tap panel/row/buy\ngone MergeEnergyShopView");
    EXPECT_EQ(Inventory().Coins(), 800) << "as the button says now";
}

TEST_F(MergeBoardEventTest, WhatHeGotCoinsForIsHisAlsoIfItsPlaceHasChanged) {
    JoinAsOldHand();
    auto& shop = feature->shop;
    shop.AllowFreebies();
    shop.RegisterBought(MergeShop::tutorialOffer, shop.Seed() - 1);
    auto config = *feature->config;
    config.MergeShopConfig.FreebieItems.clear();
    game.Get<economy::PurchasingSystem>().coins.TryGetMore = [&](int) {
        Inventory().Add(InventoryItem::Coin, 1000, "test");
        game.Configure(R"({"MergeBoardConfig": )" + JsonSerializer::Encode(config) + "}");  // no gift comes first now
        return FiberHelper::Wait(0);
    };
    Inventory().Consume(InventoryItem::Coin, Inventory().Coins(), "test");
    game.Play("tap shop\nuntil MergeShopView\nwait 1\ntap b/buy\nwait 2");
    EXPECT_EQ(feature->fair.Data()->RewardedPiecesQueue, std::vector<std::string>{"Box1"});
    EXPECT_EQ(Inventory().Coins(), 970);
}

// They may cost as much as what stood there when he reached for it.
TEST_F(MergeBoardEventTest, GoodsThatHaveJustChangedAreNotBoughtUnseen) {
    JoinAsOldHand();
    Inventory().Add(InventoryItem::Coin, 1000 - Inventory().Coins(), "test");
    game.Play("tap shop\nuntil MergeShopView\nwait 1");
    const auto coinsAfterPressing = [&](size_t basket) {
        game.View<MergeShopView>()->baskets[basket]->FindBelow<ui::UIButton>()->OnClick();
        game.Seconds(3);
        return Inventory().Coins();
    };
    feature->shop.ForceRegenerate();
    game.Frames(3);
    EXPECT_EQ(coinsAfterPressing(0), 1000);
    EXPECT_LT(coinsAfterPressing(0), 1000) << "he has seen them by now";
}

TEST_F(MergeBoardEventTest, WhoTapsTwiceIsAskedOnceWhetherHeWantsCoins) {
    JoinAsOldHand();
    int asked = 0;
    game.Get<economy::PurchasingSystem>().coins.TryGetMore = [&](int) {
        ++asked;
        return FiberHelper::Wait(1);
    };
    Inventory().Consume(InventoryItem::Coin, Inventory().Coins(), "test");
    for (auto& [opens, button] : {std::pair("tap plus\nuntil MergeEnergyShopView", "panel/row/buy"),
                                  {"key escape\nwait 1\ntap shop\nuntil MergeShopView", "a/buy"},
                                  {"wait 1", "g/buy"},
                                  {"wait 1", "refresh"}}) {
        game.Play(fmt::format("{0}\nwait 1\ntap {1}\nstep 8\ntap {1}\nwait 3", opens, button));
        EXPECT_EQ(std::exchange(asked, 0), 1) << button;
    }
}

TEST_F(MergeBoardEventTest, JustBeforeTheGoodsChangeNobodyPaysForOthers) {
    JoinAsOldHand();
    Inventory().Add(InventoryItem::Coin, 1000 - Inventory().Coins(), "test");
    auto config = *feature->config;
    config.MergeShopConfig.ManualRefreshMinimumSecondsForNextAutoRefresh = 300;
    game.Configure(R"({"MergeBoardConfig": )" + JsonSerializer::Encode(config) + "}");
    game.Play("wait 1\ntap shop\nuntil MergeShopView\nwait 1");
    const auto& refresh = *game.View<MergeShopView>()->refresh;
    EXPECT_TRUE(game.View<MergeShopView>()->timer->text.starts_with("Refreshes in: 7:59:"));
    for (auto& [left, isOpen] : {std::pair(302, true), {300, false}, {2, false}, {-1, true}}) {
        const int64_t change = feature->shop.GetSecondsToNextRefresh() - left;
        engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + change * 1000);
        game.Frames(2);
        EXPECT_EQ(refresh.IsButtonDisabled(), !isOpen) << left;
    }
    EXPECT_EQ(refresh.title->text, "New goods   50 [C]");
}

TEST_F(MergeBoardEventTest, TheStallsFirstGiftIsPointedAtUntilItIsTaken) {
    JoinAsOldHand();
    feature->shop.AllowFreebies();
    auto& tutorials = game.Get<tutorials::Tutorials>();
    const auto open = [&] { game.Play("wait 1\ntap shop\nuntil MergeShopView\nwait 2"); };
    open();
    EXPECT_TRUE(tutorials.IsOnScreen());
    const auto lookOfOther = [&] {
        return game.View<MergeShopView>()->places[1]->FindAnywhereBelow("buy")->Get<ui::UISprite>()->SpriteName;
    };
    const std::string look = lookOfOther();
    game.Play("tap a/buy\nwait 2");
    EXPECT_EQ(lookOfOther(), look) << "and not gray";
    EXPECT_EQ(feature->fair.Data()->RewardedPiecesQueue, std::vector<std::string>{"Box1"});
    EXPECT_FALSE(tutorials.IsOnScreen());
    game.View<MergeShopView>()->CloseClicked();
    open();
    EXPECT_FALSE(tutorials.IsOnScreen());
}

TEST_F(MergeBoardEventTest, OnTheLastDayTheStallSaysThatThingsStayAtTheFair) {
    JoinAsOldHand();
    game.Play("wait 1\ntap shop\nuntil MergeShopView");
    const auto says = [&] {
        game.Frames(2);
        const auto* note = game.View<MergeShopView>()->GetObject().FindAnywhereBelow("lastDay");
        return note && note->IsActive();
    };
    EXPECT_FALSE(says());
    Schedule(oneDay - 60);
    EXPECT_TRUE(says());
}

TEST_F(MergeBoardEventTest, TheStallMaySellForMoney) {
    game.Away(60);
    auto& store = game.Get<store::StoreSystem>().store;  // from the start on
    Begin();
    JoinAsOldHand();
    auto config = *feature->config;
    config.MergeShopConfig.RegularOffers = {
        {.OfferId = "rose",
         .Type = OfferType::IAP,
         .IapId = "basket",
         .BuyLimit = 2,
         .OfferedItems = {{"Rose5"}, {InventoryItem::MergeBoardEnergy, ItemCategory::InventoryItem, 5}}}};
    game.Configure(
        R"({"IAPConfig": {"InAppProducts": [{"Identifier": "basket", "Price": 1.99}]}, "MergeBoardConfig": )" +
        JsonSerializer::Encode(config) + "}");
    const int coins = Inventory().Coins();
    game.Play("wait 1\ntap shop\nwait 1");
    const auto* buy = game.View<MergeShopView>()->places[0]->FindBelow<views::AnimatedButton>();
    EXPECT_EQ(buy->title->text, "$1.99");
    TellPrice(store.products, "basket", "$3");
    EXPECT_EQ(buy->title->text, "$3");
    int shown = 0;  // when it is paid
    On paid{store.PurchaseSucceeded,
            [&] { shown = feature->needs.shown.GetVisualAmount(InventoryItem::MergeBoardEnergy); }};
    game.Play("tap a/buy\nwait 3");
    EXPECT_EQ(feature->fair.Data()->RewardedPiecesQueue, std::vector<std::string>{"Rose5"});
    EXPECT_EQ(Inventory().Coins(), coins);
    EXPECT_EQ(shown, feature->energy.CurrentEnergy() - 5) << "it has yet to fly to its counter";

    // Who pays when the fair is over has it at the next one.
    engine::Plugin::Find("Billing")->Script("purchase", {.answer = "later"});
    game.Play("tap a/buy\nuntil BasicDialogView");
    feature->fair.End();
    game.Seconds(70);
    ASSERT_EQ(store.records.Completed().size(), 1);
    game.Kill();
    Begin();
    game.Schedule({{.Id = "next", .Type = "merge-board", .EndAt = game.Now() + 86'400, .MetaVersion = 1}});
    game.ShowMap();
    SkipStory();
    EXPECT_EQ(feature->fair.Data()->RewardedPiecesQueue, std::vector<std::string>{"Rose5"});
}

TEST_F(MergeBoardEventTest, WhatIsPaidWhileHeStaysAtTheFairIsSeenToComeThere) {
    game.Away(60);
    game.Get<store::StoreSystem>();  // from the start on
    Begin();
    JoinAsOldHand();
    auto config = *feature->config;
    config.MergeShopConfig.RegularOffers = {
        {.OfferId = "coins",
         .Type = OfferType::IAP,
         .IapId = "coins1",
         .OfferedItems = {{InventoryItem::Coin, ItemCategory::InventoryItem, 500}}}};
    game.Configure(R"({"MergeBoardConfig": )" + JsonSerializer::Encode(config) + "}");
    engine::Plugin::Find("Billing")->Script("purchase", {.answer = "later"});
    const auto shown = [&] { return feature->needs.shown.GetVisualAmount(InventoryItem::Coin); };
    const int before = shown();
    game.Play("wait 1\ntap shop\nwait 1\ntap a/buy\nuntil BasicDialogView\nleave BasicDialogView\nwait 55");
    EXPECT_EQ(shown(), before);
    game.Play("until BasicDialogView\nleave BasicDialogView\ntap BasicRewardView(Clone)/touch\nwait 4");
    EXPECT_EQ(shown(), before + 500);
}

TEST_F(MergeBoardEventTest, WhatHasNoCounterAtTheFairIsSeenToComeAllTheSame) {
    JoinAsOldHand();
    Inventory().Add(InventoryItem::Coin, 100, "test");
    const int rockets = Inventory().GetAmount("BoosterRocket");
    auto config = *feature->config;
    config.MergeShopConfig.RegularOffers = {
        {.OfferId = "rocket", .Price = 80, .OfferedItems = {{"BoosterRocket", ItemCategory::InventoryItem}}}};
    game.Configure(R"({"MergeBoardConfig": )" + JsonSerializer::Encode(config) + "}");
    game.Play("wait 1\ntap shop\nwait 1\ntap a/buy\nuntil QuickRewardUISpriteEffect(Clone)");
    EXPECT_EQ(Inventory().GetAmount("BoosterRocket"), rockets + 1);
}

TEST_F(MergeBoardEventTest, TheStallLeavesOutWhatItCanNotGive) {
    JoinAsOldHand();
    auto config = *feature->config;
    const MergeShopOfferItem tea{"Tea2"};
    config.MergeShopConfig.RegularOffers = {
        {.OfferId = "nothing", .Price = 30},
        {.OfferId = "moon", .Price = 30, .OfferedItems = {{"Moon9"}}},
        {.OfferId = "web", .Price = 30, .OfferedItems = {{"Web"}}},
        {.OfferId = "less", .Price = 30, .OfferedItems = {{.PieceId = "Tea2", .Quantity = 0}}},
        {.OfferId = "more", .Price = 30, .OfferedItems = {{.PieceId = "Tea2", .Quantity = INT_MAX}}},
        {.OfferId = "hat", .Price = 30, .OfferedItems = {{"NoSuchItem", ItemCategory::InventoryItem}}},
        {.OfferId = "gift", .Price = -30, .OfferedItems = {tea}},
        {.OfferId = "shells", .Type = OfferType::IAP, .OfferedItems = {tea}},  // and not money, as a later game knows
        {.OfferId = "tea", .Price = 30, .OfferedItems = {tea}}};
    config.MergeShopConfig.BundlesTopOffers = {{.OfferId = "four", .Price = 40, .OfferedItems = {tea, tea, tea, tea}}};
    config.MergeShopConfig.FreebieItems = {{"Moon9"}, {"Tea3"}};
    config.MergeEnergyShopConfig.OffersPerShopProgress[0].EnergyAmount = 0;
    game.Configure(R"({"MergeBoardConfig": )" + JsonSerializer::Encode(config) + "}");
    feature->shop.AllowFreebies();
    feature->shop.RegisterBought(MergeShop::tutorialOffer, feature->shop.Seed());
    feature->shop.ForceRegenerate();
    std::set<std::string> told;
    On logged{game.Get<analytics::IAnalytics>().EventLogged, [&](const analytics::LoggedEvent& event) {
                  if (event.Name == "clientError") told.insert(event.Parameters["data0"].Text());
              }};
    game.Play("wait 1\ntap shop\nuntil MergeShopView\nwait 1");
    std::vector<std::string> sold;
    for (auto& offer : feature->shop.GetOffers()) sold.push_back(offer.Config.OfferId);
    EXPECT_EQ(sold, (std::vector<std::string>{"FreeTea3", "tea"}));
    EXPECT_EQ(told,
              (std::set<std::string>{"nothing", "moon", "web", "less", "more", "hat", "gift", "shells", "FreeMoon9"}));
    Inventory().Add(InventoryItem::Coin, 1000, "test");
    game.Play("tap g/buy\nwait 3");
    EXPECT_EQ(feature->fair.Data()->RewardedPiecesQueue, std::vector<std::string>(4, "Tea2"));
    const MergeEnergyShopProgress energy(feature->fair, feature->config);
    EXPECT_EQ(energy.GetOffer()->EnergyAmount, 60) << "the first jar is empty";
}

TEST_F(MergeBoardEventTest, WhatCostsNothingSaysSo) {
    JoinAsOldHand();
    auto config = *feature->config;
    config.MergeShopConfig.RegularOffers = {{.OfferId = "sample", .OfferedItems = {{"Tea2"}}}};
    config.MergeEnergyShopConfig.OffersPerShopProgress = {{.EnergyAmount = 5}};
    game.Configure(R"({"MergeBoardConfig": )" + JsonSerializer::Encode(config) + "}");
    game.Play("wait 1\ntap shop\nwait 1");
    EXPECT_EQ(game.Await<MergeShopView>().places[0]->FindBelow<views::AnimatedButton>()->title->text, "FREE");
    game.Play("key escape\nwait 1\ntap plus\nwait 1");
    const int energy = feature->energy.CurrentEnergy();
    EXPECT_EQ(game.Await<MergeEnergyShopView>().buy->title->text, "FREE");
    game.Play("tap panel/row/buy\ngone MergeEnergyShopView");
    EXPECT_EQ(feature->energy.CurrentEnergy(), energy + 5);
}

TEST_F(MergeBoardEventTest, BasketsTakeTurnsAndNeverSellOut) {
    Join();
    Inventory().Add(InventoryItem::Coin, 1000 - Inventory().Coins(), "test");
    const std::string first = feature->shop.GetBaskets()[0].Config.OfferId;
    game.Play("tap shop\nuntil MergeShopView\ntap g/buy\nwait 3");
    EXPECT_NE(feature->shop.GetBaskets()[0].Config.OfferId, first);
    game.Play("tap g/buy\nwait 3");
    EXPECT_EQ(feature->fair.Data()->RewardedPiecesQueue.size(), 4u);
    EXPECT_EQ(Inventory().Coins(), 920);
    feature->shop.RegisterBought("parcel", feature->shop.Seed() - 1);  // paid when the goods had just changed
    EXPECT_EQ(feature->shop.GetOffers()[0].Bought, 0);
}

TEST(MergeEnergyTest, LaterAttemptsGiveWhatTheLastOneDoes) {
    const std::vector<MergeEnergyPerLevelAttempt> table{{1, 10}, {2, 8}, {3, 5}};
    for (auto [attempt, energy] : {std::pair(1, 10), {2, 8}, {3, 5}, {7, 5}})
        EXPECT_EQ(EnergyOfLevels::GetMergeEnergy(table, attempt), energy);
    EXPECT_EQ(EnergyOfLevels::GetMergeEnergy({}, 1), 0);
}

TEST_F(MergeBoardEventTest, AfterSomeMessagesOverPiecesNoneComesForAWhile) {
    auto& view = JoinAsOldHand();
    const auto say = [&](const std::string& text) {
        view.ShowMessage(*view.noSpaceMessage, text, view.board->GetTransform().Position());
        return Messages(view);
    };
    EXPECT_EQ(say("1"), "1");
    EXPECT_EQ(say("2"), "1");
    game.Seconds(1.1f);
    EXPECT_EQ(say("3"), "3");

    view.messagesAmountToTriggerCooldown = 2;
    view.cooldownTimeInSecs = 5;
    view.messagesCountResetToZeroTimeInSecs = 3;
    EXPECT_EQ(say("4"), "34");
    game.Seconds(4);
    EXPECT_EQ(say("5"), "") << "a pause does not end it";
    game.Seconds(1.1f);
    EXPECT_EQ(say("6"), "6");
    game.Seconds(3.1f);
    EXPECT_EQ(say("7"), "7") << "the first of a new row";
    EXPECT_EQ(say("8"), "78");
    EXPECT_EQ(say("9"), "78");

    game.Seconds(6);
    view.messagesAmountToTriggerCooldown = 100;
    for (char letter = 'a'; letter < 'l'; ++letter) say({letter});
    game.Frames(1);
    EXPECT_EQ(Messages(view), "bcdefghijk") << "the oldest makes room";
}

}  // namespace features::merge_board
