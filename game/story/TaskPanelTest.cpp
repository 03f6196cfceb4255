#include "game/story/TaskPanel.h"

#include "engine/scene/Scene.h"
#include "game/backend/LiveContent.h"
#include "game/feature/testing/TestGame.h"
#include "game/persistence/UserSettings.h"
#include "game/story/FlyingStars.h"
#include "game/story/StoryController.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/ViewManager.h"

using namespace story;
using features::TestGame;

namespace {

struct TaskPanelTest : testing::Test {
    TaskPanelTest() {
        main.CompleteTask(*main.GetFirstPendingIntroTask());
        inventory.Set("star", 0, std::nullopt);
    }
    TaskPanelView& Open() {
        visit.Start(panel.Show());
        game.Seconds(2);
        return game.Await<TaskPanelView>();
    }

    TestGame game;
    TaskPanel& panel = game.Get<TaskPanel>();
    economy::InventoryService& inventory = game.Get<economy::InventoryService>();
    StorylineProgressionCollection& storylines = game.Get<StorylineProgressionCollection>();
    StorylineProgression& main = Begin();
    StorylineProgression& Begin() {
        storylines.BuildStorylines();
        storylines.InitializeStorylines();
        return storylines.GetMainStorylineProgression();
    }
    std::string bought;
    int levels = 0;
    On buying{game.Get<StoryEvents>().TaskCompletedByCurrency,
              [this](const ITaskInfo& task, const std::optional<TaskCost>& cost) {
                  bought += fmt::format("{} {}, ", task.ID, cost->Amount);
              }};
    int clicked = 0;
    On clicking{game.Get<StoryEvents>().TaskClicked, [this] { ++clicked; }};
    On playing{game.Get<StoryEvents>().PlayLevelClicked, [this] { ++levels; }};
    Fiber visit;
};

}  // namespace

TEST_F(TaskPanelTest, WhoLacksStarsIsAskedToPlayAndWhoHasThemPaysOnce) {
    auto& view = Open();
    auto& task = *main.GetActiveTasks().front();
    view.Chose.Raise({.task = &task, .stars = task.StarsRequired});
    game.Await<NotEnoughStarsView>().Closed.Raise();
    EXPECT_EQ(clicked, 1) << "he wanted to do it";
    game.Seconds(1);
    EXPECT_FALSE(view.IsClosing()) << "he may still choose another one";
    view.Chose.Raise({.task = &task, .stars = task.StarsRequired});
    game.Await<NotEnoughStarsView>().PlayClicked.Raise();
    game.Seconds(1);
    EXPECT_EQ(levels, 1);
    EXPECT_TRUE(visit.IsTerminated());

    inventory.Set("star", task.StarsRequired, std::nullopt);
    auto& next = Open();
    next.Chose.Raise({.task = &task, .stars = task.StarsRequired});
    game.Frames(10);
    clicked = 0;
    next.Chose.Raise({.task = &task, .stars = task.StarsRequired});
    EXPECT_EQ(clicked, 0) << "the stars fly already";
    game.Seconds(5);
    EXPECT_EQ(bought, fmt::format("{} {}, ", task.ID, task.StarsRequired));
    EXPECT_TRUE(visit.IsTerminated());
    inventory.Add("star", 1, "Test");
    EXPECT_EQ(game.Get<economy::VisualInventory>().GetVisualAmount("star"), task.StarsRequired + 1);
}

TEST_F(TaskPanelTest, StarsFlyToTheTappedButtonAlsoWhenItHasMovedUpMeanwhile) {
    main.CompleteTask(*main.GetActiveTasks().front());
    inventory.Set("star", 1, std::nullopt);
    visit.Start(panel.Show());
    game.Frames(30);
    auto& button = *game.Await<TaskPanelView>().GetObject().FindAllBelow<TaskRow>().back()->buy;
    const float before = button.GetTransform().Position().y;
    button.Button().Clicked.Raise(button.Button());
    Handle<TaskFlyingStar> star;
    for (int i = 0; i < 300 && !star; ++i, game.Frames(1)) star = engine::Scene::FindFirst<TaskFlyingStar>();
    ASSERT_TRUE(star);
    EXPECT_GT(button.GetTransform().Position().y, before + 50);
    float apart = 0;
    for (; star; game.Frames(1))
        apart = glm::distance(Vec2(star->GetTransform().Position()), Vec2(button.GetTransform().Position()));
    EXPECT_LT(apart, 10);
}

TEST_F(TaskPanelTest, ASignStandsWhereAPictureIsStillOnItsWay) {
    Handle<engine::Texture> picture;
    auto& view = engine::Create<TaskPanelView>("Story/TaskPanelView");
    view.Fill(main, [&](auto&) { return picture; }, 0);
    auto& row = *view.GetObject().FindBelow<TaskRow>();
    EXPECT_TRUE(row.pictureless->IsActiveInHierarchy());
    picture = panel.PictureOf(*main.GetActiveTasks().front());
    game.Seconds(1);
    EXPECT_FALSE(row.pictureless->IsActive());
}

// An offer, for instance.
TEST_F(TaskPanelTest, WhoLacksStarsForSomethingElseIsAskedToPlayToo) {
    auto offer = std::make_shared<economy::StarPurchase>();
    offer->StarPrice = 3;
    offer->Rewards = {{"Inventory", "Coin", 10}};
    for (const bool plays : {false, true}) {
        visit.Start([](this auto, economy::Shop& shop, std::shared_ptr<economy::StarPurchase> offer) -> Routine<> {
            co_await shop.Purchase(offer, "Test");
        }(game.Get<economy::Shop>(), offer));
        auto& question = game.Await<NotEnoughStarsView>();
        plays ? question.PlayClicked.Raise() : question.Closed.Raise();
        game.Seconds(1);
        EXPECT_TRUE(visit.IsTerminated());
        EXPECT_EQ(levels, plays ? 1 : 0);
        EXPECT_EQ(inventory.GetAmount("Coin"), 0);
    }
}

TEST_F(TaskPanelTest, WhatWasDoneIsShownOnceAndItsGiftsAreHis) {
    int visits = 0;
    while (game.Get<StoryRewards>().GetClaimableRewards(main).empty())
        main.CompleteTask(*main.GetActiveTasks().front());
    game.ShowMap();
    game.Seconds(1);
    EXPECT_TRUE(panel.button.Live()->GetObject().FindBelow<liveops::NotificationBadgeVisuals>())
        << "the button tells of it, though he has no stars";
    const int coins = inventory.Coins();
    int greetings = 0;
    On greeted{panel.FinishedGivingRewards, [&] {
                   ++greetings;
                   EXPECT_GT(inventory.Coins(), coins);
               }};
    for (; visits < 2; ++visits) {
        auto& view = Open();
        for (int i = 0; i < 100 && main.GetClaimableTask(); ++i) game.Play("wait 0.2\ntap 0.5 0.5");
        EXPECT_EQ(main.GetClaimableTask(), nullptr);
        EXPECT_GT(inventory.Coins(), coins);
        game.Seconds(0.3f);
        EXPECT_NEAR(view.progress->fillAmount, main.GetChapterProgressionNormalized(), 0.01);
        const auto left = game.Get<StoryRewards>().GetVisibleChapterRewards(main).size();
        std::string told;
        On lookedAt{view.GiftLookedAt, [&](int gift, int of) { told += fmt::format("{} of {}", gift, of); }};
        view.GetObject().FindBelow<StoryRewardIndicator>()->Opened.Raise();
        EXPECT_EQ(told, fmt::format("1 of {}", left)) << "what he has just got is no longer there";
        view.Closed.Raise();
        game.Seconds(1);
        EXPECT_TRUE(visit.IsTerminated());
    }
    EXPECT_EQ(inventory.Coins(), coins + 50);
    EXPECT_EQ(greetings, 2);
}

TEST_F(TaskPanelTest, TheListOpensWithThePartOfTheDayThatItShowedLast) {
    game.Schedule({{.Id = "day 5",
                    .Type = "vistel-release",
                    .EndAt = game.Now() + 600,
                    .Meta = Json::Parse(R"({"MaxChapterForStories": [{"StoryId": "Main", "MaxAvailableChapter": 5}]})"),
                    .MetaVersion = 3}});
    main.GotoChapter(5);
    while (auto* intro = main.GetFirstPendingIntroTask()) main.CompleteTask(*intro);
    main.CompleteTask(*main.GetActiveTasks().front());
    EXPECT_EQ(main.GetChapterProgressionNormalized(), 0.125f) << "half a percent";
    auto& view = Open();
    for (int i = 0; i < 100 && main.GetClaimableTask(); ++i) game.Play("wait 0.2\ntap 0.5 0.5");
    game.Seconds(1);
    EXPECT_EQ(view.progress->progressLabel->text, "13 %");
    view.Closed.Raise();
    game.Seconds(1);
    main.CompleteTask(*main.GetActiveTasks().front());
    visit.Start(panel.Show());
    EXPECT_EQ(game.Await<TaskPanelView>().progress->progressLabel->text, "13 %") << "and fills from there";
}

TEST_F(TaskPanelTest, WhoClosesTheListWhileItGreetsHimIsNotKeptAndHasHisGifts) {
    const auto closeEarly = [&] {
        visit.Start(panel.Show());
        game.Frames(30);
        const Handle view = &game.Await<TaskPanelView>();
        view->Closed.Raise();
        game.Frames(3);
        return !view || view->IsClosing();
    };
    main.CompleteTask(*main.GetActiveTasks().front());
    EXPECT_TRUE(closeEarly());
    EXPECT_EQ(main.GetClaimableTask(), nullptr);
    game.Seconds(1);
    EXPECT_TRUE(visit.IsTerminated());

    while (game.Get<StoryRewards>().GetClaimableRewards(main).empty())
        main.CompleteTask(*main.GetActiveTasks().front());
    const int coins = inventory.Coins();
    EXPECT_FALSE(closeEarly()) << "they come first";
    for (int i = 0; i < 50 && !visit.IsTerminated(); ++i) game.Play("wait 0.2\ntap 0.5 0.5");
    EXPECT_TRUE(visit.IsTerminated());
    EXPECT_EQ(inventory.Coins(), coins + 50);
}

TEST_F(TaskPanelTest, WhoIsCalledAwayWhileItGreetsHimComesBackToAWholeGame) {
    main.CompleteTask(*main.GetActiveTasks().front());
    visit.Start(panel.Show());
    game.Frames(30);
    game.Get<views::UIViewManager>().CloseAll();
    game.Seconds(5);
    EXPECT_TRUE(visit.IsTerminated());
}

TEST_F(TaskPanelTest, WhatHisOtherPhoneHasDoneMeanwhileIsNoLongerOffered) {
    auto& settings = game.Get<persistence::UserSettings>();
    auto& task = *main.GetActiveTasks().front();
    inventory.Set("star", 9, std::nullopt);
    Open();
    auto there = *settings.GetSettings<MainStorylinePersistableState>();
    there.TaskStates[task.ID] = TaskState::Completed;
    settings.GetSettings<MainStorylinePersistableState>()->MergeFromOther(there, nullptr);
    for (const bool isSynced : {false, true}) {
        if (isSynced) settings.SettingsSynced.Raise();
        game.Seconds(3);
        game.Await<TaskPanelView>().Chose.Raise({.task = &task, .stars = task.StarsRequired});
        game.Seconds(3);
        EXPECT_EQ(bought, "") << isSynced;
    }
    auto& next = *main.GetActiveTasks().front();
    game.Await<TaskPanelView>().Chose.Raise({.task = &next, .stars = next.StarsRequired});
    game.Seconds(3);
    EXPECT_EQ(bought, fmt::format("{} {}, ", next.ID, next.StarsRequired));
}

// Before the two have met.
TEST_F(TaskPanelTest, ATaskThatHeHasBoughtOnBothPhonesIsPaidOnce) {
    auto& settings = game.Get<persistence::UserSettings>();
    auto& items = *settings.GetSettings<economy::InventoryPersistableState>();
    auto& story = *settings.GetSettings<MainStorylinePersistableState>();
    const auto buy = [&](const ITaskInfo& task) {
        game.Get<TaskCompletion>().Complete(task, TaskCost{"star", 3, "Test"});
    };
    const auto before = story;
    const auto& task = *main.GetActiveTasks().front();
    for (const int had : {3, 5, 9}) {
        story = before;
        items = {};
        inventory.Set("star", had, std::nullopt);
        const auto last = items;
        buy(task);
        const auto there = std::exchange(items, last);
        story = before;
        buy(task);
        items.MergeFromOther(there, &last);
        EXPECT_EQ(inventory.GetAmount("star"), had - 3);
    }
}

// A gift may hold stars, and others may come from another phone.
TEST_F(TaskPanelTest, StarsThatComeMeanwhileCountForEachTaskAndTheWholeDay) {
    auto& view = Open();
    auto& row = *view.GetObject().FindBelow<TaskRow>();
    const auto looks = [&] { return row.buy->GetObject().Get<ui::UISprite>()->SpriteName; };
    EXPECT_EQ(looks(), "ButtonGrey") << "he can't pay that yet";
    EXPECT_TRUE(row.price->fontStyle == row.buy->title->fontStyle) << "nor is its price written in green";
    const int price = game.Get<WholeDay>().GetStars();
    int days = 0;
    On buying{game.Get<StoryEvents>().DayBought, [&] { ++days; }};
    inventory.Add("star", price, "Test");
    EXPECT_EQ(looks(), "ButtonGreen");
    view.DayClicked();
    auto& last = *view.dayOptions->FindAllBelow<ui::UIButton>().back();
    last.OnClick();  // by a double click
    game.Seconds(3);
    EXPECT_EQ(days, 0) << "he has not said yet what he wants to see of it";
    EXPECT_TRUE(view.dayOptions->IsActive());
    last.OnClick();
    game.Seconds(3);
    EXPECT_EQ(days, 1);
}

TEST_F(TaskPanelTest, WhatTheWholeDayMeansIsSaidWhileItsButtonIsHeld) {
    auto& view = Open();
    auto& button = view.dayButton->Button();
    const auto isSaid = [&] { return view.dayTooltip->tooltipPivot->IsActiveInHierarchy(); };
    std::string seen;
    for (const float seconds : {0.4f, 1.f, 0.6f}) {
        button.PressedDown.Raise(button);
        game.Seconds(seconds);
        seen += isSaid() ? "said " : "silent ";
        button.ButtonReleased.Raise(button);
        game.Seconds(0.3f);
        EXPECT_FALSE(isSaid()) << seconds;
    }
    EXPECT_EQ(seen, "silent said said ");
}

TEST_F(TaskPanelTest, AGiftOfManyThingsSaysHowManyOfEach) {
    for (size_t count : {1u, 3u, 5u}) {
        SCOPED_TRACE(count);
        IStoryRewardDefinition parcel;
        for (const char* item : {"Coin", "BoosterRocket", "BoosterBomb", "BoosterMagic", "UnlimitedLives"})
            if (parcel.Items.size() < count) parcel.Items.push_back({item, 1800});
        auto& gift = Create<StoryRewardIndicator>("Story/StoryRewardIndicator");
        gift.Initialize(parcel, inventory);
        gift.tooltipPivot->SetActive(true);
        game.Frames(1);
        const float box = ui::GetElementSize(*gift.tooltipPivot->FindChild("box")).x;
        float end = -box / 2;
        for (auto& slot : gift.rewardGrid->GetSlotItems()) {
            const auto& amount = *slot.RewardItem->label;
            const float middle = gift.tooltipPivot->transform.PointFromWorld(amount.GetTransform().Position()).x;
            EXPECT_GE(middle - amount.Size().x / 2, end);
            end = middle + amount.Size().x / 2;
        }
        EXPECT_LE(end, box / 2);
    }
}

TEST_F(TaskPanelTest, WhatTheLastGiftHoldsIsWithinTheView) {
    auto& view = Open();
    const auto inView = [&](const Object& part) {
        return view.GetTransform().PointFromWorld(part.transform.Position()).x;
    };
    auto* gift = view.GetObject().FindAllBelow<StoryRewardIndicator>().back();
    gift->GetObject().name = "last gift";
    for (const bool isOpen : {true, false, true}) {
        game.Play("hold last gift\nwait 0.5");  // a slow tap on it closes it too
        EXPECT_EQ(gift->tooltipPivot->IsActive(), isOpen);
    }
    const Object& box = *gift->tooltipPivot->FindChild("box");
    EXPECT_LE(inView(box) + ui::GetElementSize(box).x / 2, ui::GetElementSize(view.GetObject()).x / 2);
    EXPECT_NEAR(inView(*box.FindChild("arrow")), inView(gift->GetObject()), 0.5f);
}
