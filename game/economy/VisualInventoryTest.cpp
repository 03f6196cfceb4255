#include <unistd.h>

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Graphics.h"
#include "engine/input/Input.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/composition/LifeCycle.h"
#include "game/economy/InventorySystem.h"
#include "game/economy/LivesViews.h"
#include "game/economy/NewPlayer.h"
#include "game/economy/QuickRewards.h"
#include "game/economy/VisualInventorySystem.h"
#include "game/economy/spare/EmptySlots.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/persistence/TimeTracker.h"
#include "game/persistence/UserSettings.h"
#include "game/platform/Notifications.h"
#include "game/ui/Label.h"
#include "game/ui/Layouts.h"
#include "game/ui/Sprite.h"
#include "game/ui/SpriteVariants.h"
#include "game/ui/UICamera.h"
#include "game/views/UIController.h"
#include "game/views/ViewManager.h"

using namespace economy;
using engine::Application;
using engine::Clock;

namespace {

struct Purchaser : ILivesPurchaser {
    InventoryService& inventory;
    explicit Purchaser(InventoryService& inventory) : inventory(inventory) {}
    int price = 900;
    std::string GetFormattedPrice() const override { return std::to_string(price); }
    std::function<void()> visitShop;
    Routine<bool> TryBuyLives(std::function<bool()> areWanted) override {
        if (visitShop) visitShop();
        if (inventory.Coins() < price || !areWanted()) co_return false;
        inventory.Consume("Coin", price, "Lives");
        inventory.Add("ExtraLives", 1, "Lives");
        co_return true;
    }
};

struct NoTransition : IFullScreenTransition {
    Routine<> TransitionOut() override { co_return; }
    Routine<> TransitionIn() override { co_return; }
    void FullyOut() override {}
};

// Lives, counters and the views that show them.
class VisualInventoryTest : public testing::Test {
protected:
    VisualInventoryTest() {
        life.BootWasCompleted();
        Application::Step(1 / 60.f);
    }
    ~VisualInventoryTest() override { engine::Scene::Clear(); }

    struct Screen {
        const std::string data = fmt::format("{}/garden-{}", testing::TempDir(), getpid());  // what the phone keeps
        Screen() {
            Clock::MakeVirtual();
            engine::Files::SetDataFolder(data);
            engine::Input::Reset();
            engine::Device::SetScreenSize({720, 1280});
            engine::Device::SetCurrent(std::make_unique<engine::RecordingDevice>());
        }
        ~Screen() {
            ui::UICamera::ResetState();
            engine::Device::SetCurrent(nullptr);
            engine::Files::Delete(data);
            engine::Files::SetDataFolder("");
        }
    } screen;
    MemoryStorage storage;
    MemoryString boot, configurationText, version;
    Event<> resumed;
    composition::ApplicationLifeCycleEvents life{boot, resumed};
    ConfigurationService configuration{configurationText, version, 1, true};
    UserSettingsInitializationSystem initialization{.needs = {configuration}};
    persistence::UserSettings settings{storage, initialization.data};
    persistence::TimeTracker timers{settings, storage, life};
    InventorySystem items{.needs = {settings, timers, life}};
    InventoryService& inventory = items.inventoryService;
    LivesManager lives{
        inventory, items.unlimitedItemsService, items.regenerationItemService, timers, configuration, life, storage};
    NoTransition transition;
    FullScreenManager screens{transition};
    views::UIViewManager manager;
    views::UIController controller{manager, screens};
    VisualInventorySystem visual{.needs = {inventory, controller}};
    VisualInventory& shown = visual.visualInventory;
    Purchaser purchaser{inventory};
    LivesViewsSystem views{.needs = {lives, shown, purchaser, manager}};

    static void Pass(float seconds) {
        for (int i = 0; i < static_cast<int>(std::lround(seconds * 60)); ++i) Application::Step(1 / 60.f);
    }
    // What a counter shows one after the other.
    std::vector<int> Shown(const std::string& item, float seconds) {
        std::vector<int> amounts;
        for (int i = 0; i < static_cast<int>(seconds * 60); ++i) {
            if (amounts.empty() || amounts.back() != shown.GetVisualAmount(item))
                amounts.push_back(shown.GetVisualAmount(item));
            Application::Step(1 / 60.f);
        }
        return amounts;
    }
    OutOfLivesView& ShowOutOfLives() {
        auto& view = Create<OutOfLivesView>("Lives/OutOfLivesView");
        manager.ShowViewInstance(view);
        Pass(1);
        return view;
    }
    HasLivesView& ShowLives() {
        auto& view = Create<HasLivesView>("Lives/HasLivesView");
        manager.ShowViewInstance(view);
        return view;
    }
};

StartPoint Middle() {
    return [](auto&) { return Vec3{0, 0, 0}; };
}

}  // namespace

TEST_F(VisualInventoryTest, CountersFollowWhatHasLanded) {
    EXPECT_EQ(inventory.Lives(), 5) << "what a new player has";
    inventory.Set("Coin", 100, {});
    ShowOutOfLives();
    for (auto& [change, steps] : std::vector<std::pair<int, std::vector<int>>>{
             {50, {100, 110, 120, 130, 140, 150}}, {7, {100, 102, 103, 105, 106, 107}}, {1, {100, 101}}}) {
        inventory.Set("Coin", 100, {});
        VisualInventoryTransactionFactory factory(inventory, shown);
        auto reward = factory.CreateTransaction();
        reward->Add({"Coin", change}, "Gift");
        EXPECT_EQ(inventory.Coins(), 100 + change);
        EXPECT_EQ(shown.GetVisualAmount("Coin"), 100);
        Fiber fiber(reward->Animate(Middle()));
        EXPECT_EQ(Shown("Coin", 2), steps);
        EXPECT_TRUE(fiber.IsTerminated());
        EXPECT_FALSE(ui::UICamera::InputDisabled());
    }
}

TEST_F(VisualInventoryTest, WhatIsGivenInsteadAlsoFlies) {
    inventory.GivenInstead["DoubleStars"] = [] { return "UnlimitedLives"; };
    VisualInventoryTransaction reward(inventory, shown);
    reward.Add({"DoubleStars", 600}, "Gift");
    EXPECT_EQ(reward.GetItems().front().ItemId, "UnlimitedLives");
}

// The service may name what only a later version has, and who writes its settings may err.
TEST_F(VisualInventoryTest, WhatNobodyGetsIsNotShown) {
    VisualInventoryTransaction reward(inventory, shown);
    reward.Add({{"", 5}, {"Umbrella", 1}, {"Coin", 50}, {"BoosterBomb", 0}, {"Life", -1}}, "Gift");
    ASSERT_EQ(reward.GetItems().size(), 1u);
    EXPECT_EQ(reward.GetItems().front().ItemId, "Coin");
}

// 100 coins, 50 on their way, and 20 more before those have landed.
TEST_F(VisualInventoryTest, RewardsThatOverlapAddUp) {
    inventory.Set("Coin", 100, {});
    ShowOutOfLives();
    for (const bool isGrantedBefore : {false, true}) {
        inventory.Set("Coin", 100, {});
        const auto give = [=, this](this auto, int coins) -> Routine<> {
            std::unique_ptr<InventoryItemTransaction> reward;
            if (isGrantedBefore) inventory.Add("Coin", coins, "Gift");
            if (isGrantedBefore)
                reward = std::make_unique<VisualInventoryDeltaValuesTransaction>(shown);
            else
                reward = std::make_unique<VisualInventoryTransaction>(inventory, shown);
            reward->Add({"Coin", coins}, "Gift");
            co_await reward->Animate(Middle());
        };
        Fiber first(give(50));
        Pass(1.25f);
        Fiber second(give(20));
        const auto steps = Shown("Coin", 2);
        EXPECT_EQ(steps.back(), 170);
        for (size_t i = 1; i < steps.size(); ++i) EXPECT_TRUE(steps[i] > steps[i - 1] && steps[i] - steps[i - 1] <= 14);
    }
}

TEST_F(VisualInventoryTest, WhatIsShownLaterBeginsWhereItWas) {
    inventory.Set("Coin", 100, {});
    ShowOutOfLives();
    const auto animator = shown.CreateAnimator({.reportInstantly = false});
    inventory.Add("Coin", 50, "Gift");
    EXPECT_EQ(shown.GetVisualAmount("Coin"), 150);
    Fiber fiber(animator->Animate(Middle()));
    EXPECT_EQ(Shown("Coin", 2), (std::vector{100, 110, 120, 130, 140, 150}));
}

// What a level has given, and what a film has added to it.
TEST_F(VisualInventoryTest, ACounterDoesNotGoBackBetweenTwoFlightsOfTheSameKind) {
    inventory.Set("Coin", 100, {});
    ShowOutOfLives();
    const auto flying = std::make_shared<FlyingItemsAnimator>(*inventory.GetItemMetaData("Coin"));
    const auto animator = shown.CreateAnimator({.flyingItemsAnimator = flying});
    inventory.Add("Coin", 10, "Level");
    inventory.Add("Coin", 20, "Film");
    Fiber fiber(animator->Animate(Middle()));
    EXPECT_EQ(Shown("Coin", 4), (std::vector{100, 102, 104, 106, 108, 110, 114, 118, 122, 126, 130}));
}

TEST_F(VisualInventoryTest, AButtonMayShowAChangeByItself) {
    ShowOutOfLives();
    const auto animator = shown.CreateAnimator();
    animator->AddAnimatingItem("Life", 3, 5, nullptr);
    EXPECT_EQ(shown.GetVisualAmount("Life"), 3);
    animator->AddAnimatingItem("Life", 3, 2, [](this auto, std::function<void()> halfWay) -> Routine<> {
        co_await Wait{0.5f};
        halfWay();
        co_await Wait{0.5f};
    });
    Fiber fiber(animator->Animate(Middle()));
    Pass(0.4f);
    EXPECT_EQ(shown.GetVisualAmount("Life"), 3);
    Pass(0.2f);
    EXPECT_EQ(shown.GetVisualAmount("Life"), 2);
    EXPECT_FALSE(fiber.IsTerminated());
}

TEST_F(VisualInventoryTest, WhatHisOtherPhoneHasWonDoesNotFly) {
    inventory.Set("Coin", 100, {});
    ShowOutOfLives();
    const auto animator = shown.CreateAnimator({.filter = [](auto&, int change) { return change > 0; }});
    inventory.Add("Coin", 50, "Gift");
    settings.GetSettings<InventoryPersistableState>()->items["Coin"] = 5150;
    settings.SettingsSynced.Raise();
    Fiber fiber(animator->Animate(Middle()));
    EXPECT_EQ(Shown("Coin", 2), (std::vector{100, 110, 120, 130, 140, 150, 5150}));
}

// In a level nobody would know why.
TEST_F(VisualInventoryTest, ALifeThatComesBackIsHeardOnlyWhereItsCounterIs) {
    int heard = 0;
    On landed{shown.ItemLanded, [&] { ++heard; }};
    lives.LifeWasRegenerated.Raise();
    EXPECT_EQ(heard, 0);
    ShowOutOfLives();
    lives.LifeWasRegenerated.Raise();
    EXPECT_EQ(heard, 1);
    shown.PauseUpdates();
    inventory.Set("Life", 2, {});
    lives.LifeWasRegenerated.Raise();
    EXPECT_EQ(heard, 1) << "its counter stands still";
}

TEST_F(VisualInventoryTest, NothingStaysFrozen) {
    inventory.Set("Life", 2, {});
    ShowOutOfLives();
    std::vector<std::string> told;
    On changed{shown.VisualInventoryChanged, [&](const std::string& item) { told.push_back(item); }};
    {
        VisualInventoryTransaction reward(inventory, shown);
        reward.Add({"Coin", 10}, "Gift");
        Fiber fiber(reward.Animate(Middle()));
        Pass(0.5f);
        inventory.Add("Life", 1, {});  // comes back while coins fly
        EXPECT_EQ(shown.GetVisualAmount("Life"), 2);
        told.clear();
        fiber.Terminate();  // midway
        EXPECT_EQ(shown.GetVisualAmount("Coin"), 10);
        EXPECT_EQ(shown.GetVisualAmount("Life"), 3);
        EXPECT_EQ(std::ranges::count(told, "Life"), 1);
        EXPECT_FALSE(ui::UICamera::InputDisabled());
    }
    {
        VisualInventoryTransaction neverShown(inventory, shown);
        neverShown.Add({"Coin", 5}, "Gift");
        EXPECT_EQ(shown.GetVisualAmount("Coin"), 10);
    }
    EXPECT_EQ(shown.GetVisualAmount("Coin"), 15);
    Pass(1);
    for (auto* sprite : engine::Scene::FindAll<ui::UISprite>()) EXPECT_NE(sprite->GetObject().name, "flyingSprite");
}

TEST_F(VisualInventoryTest, ASmallRewardMayHaveAPictureThatNoAtlasHolds) {
    ItemVisualInfoUISpriteDatabase pets;
    pets.uiSpriteItemInfos = {
        {.itemName = "Rabbit", .texture = engine::Resources::Load<engine::Texture>("Backgrounds/Garden")}};
    QuickRewards rewards(inventory, controller);
    rewards.AddDatabase(&pets);
    for (const std::string item : {"Coin", "Rabbit"}) {
        Fiber fiber(rewards.Show({item, 1}, {0, 0, 0}));
        auto& effect = *engine::Scene::FindAll<QuickRewardUISpriteEffect>().at(0);
        EXPECT_EQ(effect.picture->GetObject().IsActive(), item == "Rabbit");
        EXPECT_EQ(effect.icon->GetObject().IsActive(), item == "Coin");
        fiber.Terminate();
        Pass(0.1f);
    }
}

TEST_F(VisualInventoryTest, LivesAreGrantedByCarriers) {
    inventory.Set("Life", 2, {});
    std::vector<std::string> heard;
    On changed{inventory.InventoryChanged, [&](const ItemChangeInfo& change) {
                   heard.push_back(fmt::format("{} {}", change.Item, change.ChangeByAmount));
               }};
    inventory.Add("ExtraLives", 3, "Gift");
    EXPECT_EQ(heard, (std::vector<std::string>{"Life 5", "ExtraLives -3", "ExtraLives 3"}));
    EXPECT_EQ(inventory.GetAmount("ExtraLives"), 0);

    heard.clear();
    inventory.Consume("Life", 3, {});
    items.unlimitedItemsService.Add("UnlimitedLives", 600);
    inventory.Add("UnlimitedLives", 3600, "Gift");
    EXPECT_EQ(heard, (std::vector<std::string>{"Life -3", "Life 5", "UnlimitedLives -3600", "UnlimitedLives 3600"}));
    EXPECT_EQ(lives.GetTimeLeftForInfiniteLives(), 4200);
    lives.UseLifeIfNotUnlimited("");
    EXPECT_EQ(lives.GetLivesCount(), 5);
}

TEST_F(VisualInventoryTest, AKilledAttemptCostsItsLife) {
    struct Case {
        int secondsAgo;
        bool consumes;
        int livesAfter, timeLeft;
    };
    for (auto& [ago, consumes, after, timeLeft] : std::vector<Case>{
             {600, true, 2, 1200}, {2000, true, 3, 1500}, {600, false, 3, 1500}, {-5000, true, 2, 1500}}) {
        inventory.Set("Life", 5, {});
        inventory.Set("Life", 3, {});
        items.regenerationItemService.OverrideDuration("Life", 1500);
        lives.HandleUncompletedLevelAttempt(consumes, persistence::GetNow() - ago);
        EXPECT_EQ(lives.GetLivesCount(), after) << ago;
        EXPECT_EQ(lives.GetRegenerationTimeLeft(), timeLeft) << ago;
    }
}

TEST_F(VisualInventoryTest, NeitherAWrongRegenerationTimeNorAnEarlySyncEndsTheGame) {
    engine::EngineLog::SetTerminal(false);
    configuration.Update(*JsonSerializer::ParseText(R"({"Version": 2, "LivesConfig": {"LifeRegenerationTime": 0}})"));
    MemoryStorage fresh;
    MemoryString session;
    composition::ApplicationLifeCycleEvents again(session, resumed);
    persistence::UserSettings otherSettings(fresh);
    persistence::TimeTracker otherTimers(otherSettings, fresh, again);
    InventorySystem other{.needs = {otherSettings, otherTimers, again}};
    LivesManager manager(other.inventoryService, other.unlimitedItemsService, other.regenerationItemService,
                         otherTimers, configuration, again, fresh);
    On told{manager.LivesChanged, [](const LivesChangedInfo& info) { EXPECT_EQ(info.lifeRegenerationTime, 1800); }};
    platform::LocalNotifications notifications(fresh, again);
    notifications.ScheduleNotification(
        {.Id = "lives_regenerated", .UtcWhen = engine::DateTime::UtcNow().AddSeconds(600)});
    const LocalLivesNotification full(notifications, manager);
    other.inventoryService.Set("Life", 0, {});
    EXPECT_TRUE(notifications.Contains("lives_regenerated")) << "as an earlier run has planned it";
    manager.MaxLivesMayHaveChanged();
    manager.MaxLivesMayHaveChanged();
    again.BootWasCompleted();
    EXPECT_EQ(manager.GetRegenerationTimeLeft(), 1800);
    EXPECT_EQ(manager.LifeRegenerationMaxCount(), 1) << "nobody says how many";
    engine::EngineLog::SetTerminal(true);
}

TEST_F(VisualInventoryTest, LivesAreBoughtAndFlyToTheirCounter) {
    inventory.Set("Life", 0, {});
    inventory.Set("Coin", 800, {});
    Handle<OutOfLivesView> view = &ShowOutOfLives();
    view->BuyLivesClicked.Raise();
    Pass(1);
    EXPECT_EQ(lives.GetLivesCount(), 0) << "too dear";
    inventory.Set("Coin", 1000, {});
    purchaser.visitShop = [this] { inventory.Add("Life", 1, {}); };
    view->BuyLivesClicked.Raise();
    EXPECT_EQ(inventory.Coins(), 1000) << "one has come back while he looked for coins";
    Pass(1);
    purchaser.visitShop = nullptr;
    inventory.Set("Life", 0, {});
    purchaser.price = 950;
    view->BuyLivesClicked.Raise();
    EXPECT_EQ(inventory.Coins(), 1000) << "he has not seen this price yet";
    EXPECT_EQ(view->priceLabel->text, "950");
    view->BuyLivesClicked.Raise();
    view->BuyLivesClicked.Raise();
    EXPECT_EQ(inventory.Coins(), 50);
    EXPECT_EQ(shown.GetVisualAmount("Life"), 0);
    Pass(5);
    EXPECT_EQ(shown.GetVisualAmount("Life"), 5);
    EXPECT_FALSE(view) << "it has closed";
}

TEST_F(VisualInventoryTest, WhatHasComeWithoutAFlightIsCountedBeforeItIsSpent) {
    inventory.Set("Life", 0, {});
    inventory.Set("Coin", 30, {});
    const auto& view = ShowOutOfLives();
    purchaser.visitShop = [this] { inventory.Add("Coin", 1000, "Gift"); };
    view.BuyLivesClicked.Raise();
    EXPECT_EQ(Shown("Coin", 3), (std::vector{1030, 850, 670, 490, 310, 130}));
}

TEST_F(VisualInventoryTest, WhoWaitsSeesHowManyLivesHaveComeBack) {
    inventory.Set("Life", 0, {});
    const auto& view = ShowOutOfLives();
    EXPECT_TRUE(view.outOfLives->IsActive());
    for (auto* words : {"A new life!", "New lives!"}) {
        inventory.Add("Life", 1, {});
        EXPECT_FALSE(view.outOfLives->IsActive());
        EXPECT_TRUE(view.newLives->text == words) << words;
    }
}

TEST_F(VisualInventoryTest, TheSignInStandsInTheFilmsPlaceWhileThereIsNone) {
    struct Film : IFreeLivesFlow {
        std::string Id() override { return "FreeLivesAdsFlow"; }
        bool CouldBeShown() override { return isThere; }
        Routine<bool> Run() override { co_return false; }
        bool isThere = true;
    } film;
    views.freeLives.RegisterFreeLivesFlow(film);
    inventory.Set("Life", 0, {});
    const auto& view = ShowOutOfLives();
    const auto height = [](const Handle<Object>& object) { return object->transform.LocalPosition().y; };
    EXPECT_LT(height(view.signIn), height(view.freeLivesAdsButton));
    film.isThere = false;
    inventory.Add("Life", 1, {});
    EXPECT_EQ(height(view.signIn), height(view.freeLivesAdsButton));
}

TEST_F(VisualInventoryTest, RewardsLeaveTheirGridWhereTheyAre) {
    Object& object = Object::Create("grid");
    object.Add<ui::UIElement>().SetSize({300, 50});
    auto& grid = object.Add<RewardGrid>();
    grid.itemArea = &object.Add<ui::UIGridLayout>();
    grid.rewardItemTemplate = engine::Resources::Load<engine::Template>("Kinds/good");
    grid.Initialize(inventory, {{"Coin", 5}, {"Life", 1}}, true);
    const Vec3 place = grid.GetSlotPosition("Life");
    const auto taken = EmptySlots(grid);
    object.Destroy();
    Pass(0.1f);
    ASSERT_EQ(taken.size(), 2);
    ASSERT_TRUE(taken[0] && taken[1]);
    EXPECT_EQ(taken[1]->GetTransform().Position(), place);
}

TEST_F(VisualInventoryTest, WhoLooksAtHisLivesIsToldThatMoreAreComing) {
    inventory.Set("Life", 2, {});
    auto& view = ShowLives();
    EXPECT_TRUE(view.nextLife->IsActive());
    Pass(0.1f);
    const auto& timer = *view.GetObject().FindBelow<LifeTimerLabel>()->timeCounterLabel;
    for (int i = 0; i < 1801; ++i) {
        Application::Step(1);
        ASSERT_NE(timer.text, "Full");
        ASSERT_TRUE(view.nextLife->IsActive()) << "not even for a frame";
    }
    EXPECT_EQ(lives.GetLivesCount(), 3);
    EXPECT_TRUE(view.nextLife->IsActive()) << "also once one has come back";
    items.unlimitedItemsService.Add("UnlimitedLives", 10);
    Pass(0.1f);
    EXPECT_FALSE(view.nextLife->IsActive());
    for (int i = 0; i < 12; ++i) Application::Step(1);
    EXPECT_TRUE(view.nextLife->IsActive()) << "and once an hour without end is over";
}

TEST_F(VisualInventoryTest, LivesAreEndlessToTheEyeOnceTheHourHasFlownToThem) {
    auto& view = ShowLives();
    Pass(0.1f);
    const auto& endless = *view.GetObject().FindChild("panel/count/unlimited");
    {
        VisualInventoryTransaction reward(inventory, shown);
        reward.Add({"UnlimitedLives", 3600}, "Gift");
        Pass(0.1f);
        EXPECT_FALSE(endless.IsActive());
        reward.ShowLater();
        Pass(0.1f);
        EXPECT_FALSE(endless.IsActive()) << "nor while it waits for the map";
    }
    Pass(0.1f);
    EXPECT_TRUE(endless.IsActive());
}

TEST_F(VisualInventoryTest, LivesAreFullToTheEyeOnceTheyHaveFlownToTheirCounter) {
    inventory.Set("Life", 0, {});
    auto& view = ShowLives();
    Pass(0.1f);
    const auto& timer = *view.GetObject().FindBelow<LifeTimerLabel>()->timeCounterLabel;
    {
        VisualInventoryTransaction reward(inventory, shown);
        reward.Add({"Life", 5}, "Gift");
        Pass(0.1f);
        EXPECT_NE(timer.text, "Full");
        auto& later = ShowLives();
        Pass(0.1f);
        EXPECT_EQ(later.GetObject().FindBelow<LifeTimerLabel>()->timeCounterLabel->text, "")
            << "nor where the counter has only just come up";
    }
    Pass(0.1f);
    EXPECT_EQ(timer.text, "Full");
}

// The progress of his account comes while the windows of the sign-in are still there.
TEST_F(VisualInventoryTest, OnlyLivesFlyToWhoHasSignedIn) {
    inventory.Set("Life", 0, {});
    Handle<OutOfLivesView> view = &ShowOutOfLives();
    auto& window = ShowLives();
    std::string flown;
    On flying{shown.AnimationStarted,
              [&](const std::string& item, int from, int to) { flown += fmt::format("{} {} {} ", item, from, to); }};
    lives.HandleLogin();
    settings.GetSettings<InventoryPersistableState>()->MergeFromOther({{{"Coin", 500}, {"Life", 3}}}, nullptr);
    settings.SettingsSynced.Raise();
    Pass(1);
    EXPECT_EQ(shown.GetVisualAmount("Life"), 0);
    window.Close();
    Pass(5);
    EXPECT_EQ(flown, "Life 0 5 ");
    EXPECT_EQ(shown.GetVisualAmount("Coin"), 500);
    EXPECT_FALSE(view) << "it has closed";
}

TEST_F(VisualInventoryTest, ThePlayerIsCalledWhenAllLivesAreBack) {
    platform::LocalNotifications notifications(storage, life);
    LocalLivesNotification full(notifications, lives);
    inventory.Set("Life", 2, {});
    EXPECT_TRUE(notifications.Contains("lives_regenerated"));
    Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + 5399'000);
    EXPECT_TRUE(notifications.Contains("lives_regenerated"));
    Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + 2'000);
    EXPECT_FALSE(notifications.Contains("lives_regenerated"));
    inventory.Set("Life", 4, {});
    EXPECT_TRUE(notifications.Contains("lives_regenerated"));
    inventory.Set("Life", 5, {});
    EXPECT_FALSE(notifications.Contains("lives_regenerated"));
}

TEST_F(VisualInventoryTest, AGiftComesInPlaceOfTheView) {
    struct Gift : IFreeLivesFlow {
        std::string Id() override { return "FreeLivesTutorialFlow"; }
        bool CouldBeShown() override { return !isGiven; }
        Routine<bool> Run() override {
            isGiven = true;
            co_return true;
        }
        bool isGiven = false;
    } gift;
    views.freeLives.RegisterFreeLivesFlow(gift);
    inventory.Set("Life", 0, {});
    views::ViewPresentation presentation(manager);
    Fiber given(ShowLivesView(presentation, lives, views.freeLives));
    Pass(1);
    EXPECT_TRUE(gift.isGiven && given.IsTerminated());
    Fiber shown(ShowLivesView(presentation, lives, views.freeLives));
    Pass(1);
    Handle<OutOfLivesView> view = manager.FindView<OutOfLivesView>();
    ASSERT_TRUE(view);
    view->ShouldClose.Raise();
    Pass(1);
    EXPECT_TRUE(!view && shown.IsTerminated());
}

TEST(LifeTimerLabelTest, Times) {
    EXPECT_EQ(LifeTimerLabel::TimeText(true, 3725, 5), "01:02:05");
    EXPECT_EQ(LifeTimerLabel::TimeText(true, 90000, 5), "25:00:00");
    EXPECT_EQ(LifeTimerLabel::TimeText(false, 0, 1805), "30:05");
    EXPECT_EQ(LifeTimerLabel::TimeText(false, 0, 0), "Full");
}
