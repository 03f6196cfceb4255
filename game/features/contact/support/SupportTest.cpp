#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "engine/device/Phone.h"
#include "engine/device/WebRequest.h"
#include "engine/device/WebTrouble.h"
#include "engine/scene/ApplicationTestTypes.h"
#include "engine/scene/Scene.h"
#include "game/accounts/Account.h"
#include "game/accounts/Profile.h"
#include "game/app/OnScreen.h"
#include "game/backend/Accounts.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/economy/TimedItems.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/testing/WorldGame.h"
#include "game/features/contact/support/Rows.h"
#include "game/features/contact/support/SupportConsole.h"
#include "game/features/contact/support/SupportSystem.h"
#include "game/features/fair/merge-board/MergeBoardEvent.h"
#include "game/features/offers/piggy-bank/PiggyBank.h"
#include "game/features/season/pass/Season.h"
#include "game/features/shop/store/PurchaseTracking.h"
#include "game/foundation/LogTestTypes.h"
#include "game/story/StoryProps.h"
#include "game/ui/Label.h"
#include "game/views/SharedViews.h"
#include "service/Backups.h"
#include "service/Support.h"

namespace features::support {

namespace {

class SupportTest : public testing::Test {
protected:
    SupportTest() { Start(); }
    void Start() {  // with all that happens whenever he comes to the game
        game.Get<UserSupportSystem>();
        support = &game.Get<UserSupport>();
        support->Send();
        Finish(support->AskForNews());
        game.Seconds(1);
    }
    void Kill() {
        game.Kill();
        Start();
    }
    void ComeBack() {  // to a game that was not closed
        game.Seconds(1);
        engine::HideFor(600);
        game.Seconds(1);
    }
    template <class T> static Fiber Begin(Routine<T> routine) {
        return Fiber(
            [](this auto, Routine<T> routine) -> Routine<> { co_await std::move(routine); }(std::move(routine)));
    }
    template <class T> void Finish(Routine<T> routine) {
        const Fiber fiber = Begin(std::move(routine));
        for (int i = 0; i < 300 && !fiber.IsTerminated(); ++i) game.Frames(1);
    }
    std::string AtDesk(const std::vector<std::string>& words) {
        return service::AtSupportDesk(game.world->file, game.folder, static_cast<int64_t>(game.world->Now()), words);
    }
    struct OpenTalk {
        Conversation talk;
        Fiber talking{talk.Run()};
        ConversationView& view;
    };
    OpenTalk Open() {
        return {.talk{{*support, game.Get<SavedGarden>(), game.Get<InventoryService>(),
                       game.Get<backend::UrlCachingService>(), game.Get<views::IViewPresentation>()}},
                .view = game.Await<ConversationView>()};
    }
    void OfferGarden(int64_t secondsOld = 0) {  // with 7 coins, and 25 as a present
        support->Write("My garden is gone!");
        game.Seconds(1);
        service::Backups(game.world->file)
            .Save("own", static_cast<int64_t>(game.world->Now()) - secondsOld,
                  engine::Gzip(R"({"privateSettings": {"in": {"it": {"Coin": 7}}}, "publicSettings": {}})"));
        AtDesk({"own", "Here it is!", "backup=latest", "Coin=25"});
        Finish(support->Load());
    }
    std::vector<std::string> Pictures() const { return engine::Files::List(game.folder + "/letters"); }
    int Coins() { return game.Get<InventoryService>().Coins(); }

    WorldGame game;
    UserSupport* support;
    const std::shared_ptr<void> site = engine::WebRequest::Serve(
        "https://world.example", [this](auto& question) { return game.world->Answer(question); });
};

}  // namespace

TEST_F(SupportTest, ALetterWithoutALineArrivesOnceAndSoDoesItsGift) {
    game.own.losesAnswers = true;
    support->Write("My boat is gone!");
    game.Seconds(1);
    Kill();
    EXPECT_EQ(support->Waiting().size(), 1u);
    game.own.losesAnswers = false;
    Kill();
    EXPECT_TRUE(support->Waiting().empty());
    ASSERT_EQ(support->messages.size(), 2u) << "his letter, and that somebody reads it";
    EXPECT_EQ(support->messages[0].Body, "My boat is gone!");
    EXPECT_NE(AtDesk({}).find("My boat is gone!"), std::string::npos);

    AtDesk({"own", "Here it is!", "Coin=50"});
    EXPECT_EQ(AtDesk({}), "Nobody waits for an answer.");
    Finish(support->AskForNews());
    EXPECT_EQ(support->CountNew(), 2);
    const int coins = Coins();
    game.own.losesAnswers = true;
    support->ClaimGifts(true);
    game.Seconds(1);
    EXPECT_EQ(Coins(), coins) << "nobody knows yet whether they are his";
    game.own.losesAnswers = false;
    Kill();
    Finish(support->Load());
    for (int again = 0; again < 2; ++again) {
        support->ClaimGifts(true);
        game.Seconds(1);
        EXPECT_EQ(Coins(), coins + 50);
        Kill();
        Finish(support->Load());
    }
    EXPECT_TRUE(support->messages.back().Attachments.at(0).Claimed);
}

// The answer got lost: which of his phones has the garden?
TEST_F(SupportTest, OnlyOneOfHisPhonesGetsAGardenAndThePresentThatCameWithIt) {
    const int coins = Coins();
    for (const bool isElsewhere : {true, false}) {
        OfferGarden();
        game.own.losesAnswers = true;
        {
            Fiber choice(game.Get<SavedGarden>().Show());
            game.Await<BackupDialogueView>().Apply.Raise();
            game.Await<BackupRestoreResultView>().Confirmed.Raise();
            game.Seconds(1);
        }
        game.own.losesAnswers = false;
        if (isElsewhere) {
            service::Letters letters(game.world->file);
            auto offer = letters.Of("own").back();
            offer.SettledBy = "his other phone";
            offer.Message.Attachments.clear();  // he has had them there
            letters.Save(offer);
        }
        Kill();
        support->ClaimGifts(true);
        game.Seconds(1);
        EXPECT_EQ(Coins(), coins) << "the present would go with this garden";
        game.ShowMap();
        if (!isElsewhere) game.Await<BackupRestoreResultView>().Confirmed.Raise();
        game.Seconds(1);
        Kill();
        EXPECT_EQ(game.Get<SavedGarden>().before.Exists(), !isElsewhere);
    }
    EXPECT_EQ(Coins(), 7 + 25);
    engine::TakeBackQuit();
}

TEST_F(SupportTest, TheDayOfASavedGardenIsWrittenAsWhereHeLives) {
    OfferGarden();
    for (auto [language, form] : {std::pair{foundation::LanguageCode::EN, "dddd, dd MMMM yyyy"},
                                  {foundation::LanguageCode::DE, "dd.MM.yyyy"},
                                  {foundation::LanguageCode::JA, "yyyy/MM/dd"}}) {
        game.Get<foundation::LocalizationRuntime>().Choose(language);
        {
            const Fiber choice(game.Get<SavedGarden>().Show());
            const std::string& shown = game.Await<BackupDialogueView>().backupDateLabel->text;
            EXPECT_TRUE(shown.ends_with(engine::DateTime::UtcNow().Format(form))) << shown;
        }
        game.Seconds(1);
    }
}

TEST_F(SupportTest, WhatHePaysForBeforeHeTakesHisSavedGardenIsStillHisThere) {
    game.Get<store::Store>().user->IsPayingUser = true;
    game.Get<store::PurchaseTracking>().Add(9.99f);
    game.Get<store::Store>().user->Note(
        "paid since", {{"Inventory", "Coin", 500}, {"Pet", "Rabbit", 1}, {"Inventory", "UnlimitedLives", 3600}});
    game.Get<economy::UnlimitedItemsService>().Add("UnlimitedLives", 3600);
    OfferGarden(100);
    {
        game.Get<store::Store>().user->Note("paid meanwhile", {{"Inventory", "Coin", 1000}});
        Fiber choice(game.Get<SavedGarden>().Show());
        game.Await<BackupDialogueView>().Apply.Raise();
        game.Await<BackupRestoreResultView>().Confirmed.Raise();
        game.Seconds(1);
    }
    Kill();
    EXPECT_EQ(Coins(), 7 + 25 + 500 + 1000);
    EXPECT_NEAR(game.Get<economy::UnlimitedItemsService>().GetTimeLeft("UnlimitedLives"), 3600, 60) << "once";
    EXPECT_TRUE(game.Get<pets::PetInventory>().IsPetUnlocked("Rabbit")) << "no gift of the letter";
    EXPECT_TRUE(game.Get<store::Store>().user->IsPayingUser) << "else he sees advertisements again";
    EXPECT_FLOAT_EQ(game.Get<store::PurchaseTracking>().GetMaxTransactionInDays(30), 9.99f);
    engine::TakeBackQuit();
}

TEST_F(SupportTest, WhoGoesBackToTheGardenThatHeHadStillHasWhatCameToTheOther) {
    OfferGarden();
    const int coins = Coins();
    {
        Fiber choice(game.Get<SavedGarden>().Show());
        game.Await<BackupDialogueView>().Apply.Raise();
        game.Await<BackupRestoreResultView>().Confirmed.Raise();
        game.Seconds(1);
    }
    Kill();
    EXPECT_FALSE(support->PendingBackup()) << "his other phone doesn't offer it any more";
    EXPECT_EQ(Coins(), 7 + 25);
    {
        auto& user = *game.Get<store::Store>().user;
        user.Note("paid meanwhile", {{"Inventory", "Coin", 1000}});
        user.Bought.back().Time -= 3600;  // his clock has gone back
        user.IsPayingUser = true;
        game.ShowMap();
        game.Await<BackupDismissConfirmationView>();
        app::FindActive("BackupDismissConfirmationView(Clone)/panel/back")->Send("OnClick");
        game.Seconds(1);
        ASSERT_FALSE(game.View<BackupRestoreResultView>()) << "this tap was meant for the map";
        game.Play("tap BackupDismissConfirmationView(Clone)/panel/back");
        game.Await<BackupRestoreResultView>().Confirmed.Raise();
        game.Seconds(1);
    }
    game.own.losesAnswers = true;
    Kill();
    EXPECT_EQ(Coins(), coins + 1000) << "the service still takes him for one who has the other garden";
    EXPECT_TRUE(game.Get<store::Store>().user->IsPayingUser);
    game.own.losesAnswers = false;
    ComeBack();
    for (int again = 0; again < 2; ++again) {
        Finish(support->Load());
        support->ClaimGifts(true);
        game.Seconds(1);
        EXPECT_EQ(Coins(), coins + 1000 + 25);
        Kill();
    }
    engine::TakeBackQuit();
}

// Whether the picture, the answer to it or the letter itself gets lost on the way.
TEST_F(SupportTest, APictureThatWasHalfSentArrivesOnce) {
    game.world->address = "https://world.example";
    engine::Texture picture(3000, 1500);
    engine::WebTrouble::Add({.kind = engine::WebTrouble::Offline, .path = "/letters/", .times = 1});
    support->SendPicture(picture.EncodePng());
    game.Seconds(1);
    EXPECT_TRUE(Pictures().empty());
    game.world->leavesFree = std::filesystem::space(game.folder).available / 2 * 3;
    Kill();
    EXPECT_TRUE(Pictures().empty()) << "the disk is nearly full";
    game.world->leavesFree = 0;
    engine::WebTrouble::Add({.kind = engine::WebTrouble::Lose, .path = "/letters/", .times = 1});
    Kill();
    EXPECT_EQ(Pictures().size(), 1u);
    EXPECT_EQ(support->Waiting().size(), 1u);
    for (int again = 0; again < 2; ++again) Kill();
    EXPECT_EQ(Pictures().size(), 1u);
    EXPECT_TRUE(support->Waiting().empty());
    Finish(support->Load());
    ASSERT_EQ(support->messages.size(), 2u);
    EXPECT_TRUE(support->messages[0].FileAttachments.at(0).Url.ends_with(Pictures()[0]));
}

TEST_F(SupportTest, WhatTheServiceRefusesHoldsUpNothingAndTheWordsAreNotLost) {
    for (auto& path : {std::string(backend::UserSupportConversationsSubmit.path),
                       std::string(backend::UserSupportConversationsGeneratePartialUploadRequest.path)})
        game.backend.answers[path] = [](const Json&) { return Json::Parse(R"({"returnCode": -9})"); };
    support->SendPicture(engine::Texture(8, 8).EncodePng());
    support->Write("The fifty-first today");
    game.Seconds(1);
    EXPECT_TRUE(support->Waiting().empty());
    EXPECT_EQ(support->draft, "The fifty-first today");
    EXPECT_TRUE(std::exchange(support->isRefusalNews, false));

    const std::string place = engine::Files::DataFolder() + "/letters";
    engine::Files::Delete(place);
    engine::Files::Write(place, "No folder can be made here, as on a phone that is full");
    support->SendPicture(engine::Texture(8, 8).EncodePng());
    engine::Files::Delete(place);
    EXPECT_TRUE(support->isRefusalNews);
}

TEST_F(SupportTest, ALetterForWhichTheServiceErrsHoldsUpNoOther) {
    const std::string submit = backend::UserSupportConversationsSubmit.path;
    game.backend.answers[submit] = [&](const Json& wanted) {
        if (wanted["message"]["body"].Text() == "Hello") return Json::Parse(R"({"returnCode": -1})");
        return game.own.Ask(submit, wanted);
    };
    game.backend.answers[backend::UserSupportConversationsGeneratePartialUploadRequest.path] = [](const Json&) {
        return Json::Parse(R"({"returnCode": -1})");
    };
    support->SendPicture(engine::Texture(8, 8).EncodePng());
    for (auto* words : {"Hello", "My boat is gone!"}) support->Write(words);
    game.Seconds(1);
    ASSERT_EQ(support->Waiting().size(), 2u);
    EXPECT_TRUE(support->Waiting()[0].HasPicture);
    EXPECT_EQ(support->Waiting()[1].Body, "Hello");
    EXPECT_TRUE(AtDesk({}).contains("My boat is gone!"));
}

// All kinds of gifts, and one that this version has never heard of: it stays where it is.
TEST_F(SupportTest, EachGiftDoesWhatItSays) {
    auto& levels = game.Get<levelplay::MainLevelsManager>();
    auto& inventory = game.Get<InventoryService>();
    levels.SetCurrentLevel(4);
    support->Write("Hello");
    game.Seconds(1);
    const int coins = Coins(), stars = inventory.GetAmount(InventoryItem::Star);
    AtDesk({"own", "All of it", "Coin=20", "level_progression=8", "AdsOff=1", "Rabbit=3", "story_day=900"});
    game.world->file.Do(
        "UPDATE supportLetter SET text = replace(text, '\"AdsOff\"', '\"AdsOff\",\"amount\":1},{\"name\":\"Unheard\"') "
        "WHERE sender = 'support'");
    Finish(support->AskForNews());
    game.Seconds(1);
    EXPECT_TRUE(game.Get<store::Store>().user->IsPayingUser) << "without opening the letter";
    EXPECT_EQ(Coins(), coins + 20) << "they came with it";
    EXPECT_EQ(levels.CurrentLevel(), 7);
    EXPECT_EQ(inventory.GetAmount(InventoryItem::Star), stars + 3);
    EXPECT_TRUE(game.Get<pets::PetInventory>().IsPetUnlocked("Rabbit"));
    EXPECT_EQ(inventory.GetAmount("Rabbit"), 1) << "nobody has three of them";
    for (auto& gift : support->messages.back().Attachments)
        EXPECT_EQ(gift.Claimed, gift.Name != "Unheard") << gift.Name;

    AtDesk({"own", "A mistake", "Coin=-2147483648", "silently"});
    Finish(support->AskForNews());
    game.Seconds(1);
    EXPECT_EQ(Coins(), 0) << "never less than nothing";

    auto& stories = game.Get<story::StorylineProgressionCollection>();
    stories.BuildStorylines();
    stories.InitializeStorylines();
    auto& main = stories.GetMainStorylineProgression();
    const std::string fountain = game.Get<story::StoryProps>().ChangesOf(*main.AllTasks().at(1)).at(0).propID;
    Finish(game.Get<AttachmentClaimer>().Claim({{"story_day", 2}, {"story_day", 1}}, true));
    EXPECT_EQ(main.CurrentChapter(), 2);
    EXPECT_GT(game.Get<map::PropsModel>().GetPropSkin(fountain), 0) << "the first day has built it";
}

TEST_F(SupportTest, TheNumbersOfManyGiftsStandApart) {
    support->Write("I have nothing!");
    game.Seconds(1);
    AtDesk({"own", "Here you are!", "Coin=500", "star=300", "BoosterBomb=120", "Life=5", "BoosterRocket=25",
            "UnlimitedLives=2h"});
    Finish(support->Load());
    const auto open = Open();
    game.Frames(10);
    const auto& slots = open.view.GetObject().FindBelow<MessageAttachmentRenderer>()->gifts->GetSlotItems();
    ASSERT_EQ(slots.size(), 6u);
    float end = -1e6f;
    for (auto& slot : slots) {
        const auto& number = *slot.RewardItem->label;
        const float middle =
            slot.RewardItem->GetTransform().LocalPosition().x + number.GetTransform().LocalPosition().x;
        EXPECT_GT(middle - number.Size().x / 2, end);
        end = middle + number.Size().x / 2;
    }
}

TEST_F(SupportTest, AStepBackToBeforeTheFirstLevelIsNone) {
    auto& levels = game.Get<levelplay::MainLevelsManager>();
    const int before = levels.CurrentLevel();
    for (const int next : {std::numeric_limits<int>::min(), 0})
        Finish(game.Get<AttachmentClaimer>().Claim({{"level_progression_without_stars", next}}, true));
    EXPECT_EQ(levels.CurrentLevel(), before);
}

TEST_F(SupportTest, CoinsThatThePiggyBankCantTakeAreThePlayersAtOnce) {
    auto& bank = game.Get<piggy_bank::PiggyBank>();
    const auto give = [&] {
        const int before = Coins();
        Finish(game.Get<AttachmentClaimer>().Claim({{"PiggyBankCoins", 70}}, true));
        return fmt::format("{} {}", bank.Coins(), Coins() - before);
    };
    game.Configure(R"({"PiggyBankConfig": {"Enabled": false}})");
    EXPECT_EQ(give(), "0 70");
    game.Configure(R"({"PiggyBankConfig": {"Enabled": true, "LevelRequired": 1, "MaxCoinCapacity": 100}})");
    game.Seconds(1);
    EXPECT_EQ(give(), "70 0");
    EXPECT_EQ(give(), "100 40");
    EXPECT_EQ(give(), "100 70");
}

TEST_F(SupportTest, HeIsToldOfTheCoinsThatTheBankHasTaken) {
    game.Configure(R"({"PiggyBankConfig": {"Enabled": true, "LevelRequired": 1, "MaxCoinCapacity": 100}})");
    game.Seconds(1);
    for (const char* told : {"70 coins", "30 coins", ""}) {
        const Fiber showing = Begin(game.Get<AttachmentClaimer>().Claim({{"PiggyBankCoins", 70}}, false));
        game.Seconds(1);
        const auto dialog = game.View<views::BasicDialogView>();
        EXPECT_EQ(dialog != nullptr, *told != 0);
        if (dialog) EXPECT_TRUE(dialog->description->text.starts_with(told)) << dialog->description->text;
        if (dialog) dialog->Close();
        game.Seconds(1);
    }
}

TEST_F(SupportTest, EnergyThatComesBetweenTwoFairsIsThereOnTopOfAFullStore) {
    auto& gifts = game.Get<AttachmentClaimer>();
    auto& fair = game.Get<merge_board::MergeBoardEvent>();
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
    game.Schedule({});
    game.Seconds(1);
    ASSERT_TRUE(gifts.Supports(InventoryItem::MergeBoardEnergy));
    Finish(gifts.Claim({{InventoryItem::MergeBoardEnergy, 30}}, true));
    game.Schedule({{.Id = "fair",
                    .Type = "merge-board",
                    .EndAt = game.Now() + 60,
                    .Meta = Json::Parse(R"({"Context": "fair", "album": {"photoAlbumId": "GardenFair"}})"),
                    .MetaVersion = 1}});
    ASSERT_TRUE(fair.fair.Begin());
    fair.energy.EnsureHasEnoughEnergy();
    EXPECT_EQ(fair.energy.CurrentEnergy(), fair.energy.MaxEnergy() + 30);
    EXPECT_TRUE(gifts.Supports(InventoryItem::MergeBoardEnergy));
    game.Seconds(61);
    EXPECT_FALSE(gifts.Supports(InventoryItem::MergeBoardEnergy)) << "it would become coins at once";
}

// Else that one would go on sending what he had before.
TEST_F(SupportTest, WhatALetterBringsIsInHisAccountAtOnce) {
    game.backend.Answer(backend::UserSettingsGet, {});
    Finish(game.Get<AttachmentClaimer>().Claim({{"Coin", 4321}}, true));
    game.Seconds(2);
    EXPECT_TRUE(
        std::ranges::any_of(game.backend.asked, [](auto& call) { return call.parameters.Write().contains("4321"); }));
}

TEST_F(SupportTest, WhoHasTheSeasonsTicketGetsNoneForTheNextOne) {
    auto& season = game.Get<season::SeasonPass>();
    game.Configure(R"({"SeasonPassConfig": {"Enabled": true}})");
    game.Schedule({{.Id = "s1",
                    .Type = "season-pass",
                    .EndAt = game.Now() + 86400,
                    .Meta = Json::Parse(R"({"extraStagesPurchase": {"extraStagesAmount": 1},
                                            "rewards": [{"stage": 1, "points": 0}, {"stage": 2, "points": 10}]})"),
                    .MetaVersion = 17}});
    season.feature.EndOrBegin();
    for (auto* gift : {"season-pass", "season-pass", "season-pass-extra-stages"}) {
        Finish(game.Get<AttachmentClaimer>().Claim({{gift, 1}}, true));
        EXPECT_TRUE(season.HasTicket());
        EXPECT_EQ(season.feature.Always().WaitingTickets, 0);
    }
    EXPECT_EQ(season.Points(), 10);
}

// With "ads off" a gift comes unasked, and waits on the map.
TEST_F(SupportTest, WhileAGiftWaitsToBeShownTheCountersGoOn) {
    auto& inventory = game.Get<InventoryService>();
    auto& shown = game.Get<VisualInventory>();
    support->Write("Hello");
    game.Seconds(1);
    AtDesk({"own", "No more films", "AdsOff=1", "Coin=20"});
    Finish(support->AskForNews());
    game.Seconds(1);
    inventory.Add(InventoryItem::Coin, 300, {});
    inventory.Consume(InventoryItem::Life, 2, {});
    EXPECT_EQ(shown.GetVisualAmount(InventoryItem::Life), inventory.Lives());
    EXPECT_EQ(shown.GetVisualAmount(InventoryItem::Coin), inventory.Coins() - 20) << "he has yet to see it come";
}

// The service errs for the second letter, for good.
TEST_F(SupportTest, AGiftThatNobodyAnswersForHoldsUpNoOther) {
    support->Write("Hello");
    game.Seconds(1);
    for (auto* gift : {"Coin=1", "Coin=10", "Coin=100"}) AtDesk({"own", "Here!", gift});
    Finish(support->Load());
    const int coins = Coins();
    const std::string troubled = support->messages.at(support->messages.size() - 2).Id;
    game.backend.answers[backend::UserSupportConversationsClaimAttachments.path] = [&](const Json& wanted) {
        if (wanted["messageId"].Text() == troubled) return Json::Parse(R"({"returnCode": -1})");
        return game.own.Ask(backend::UserSupportConversationsClaimAttachments.path, wanted);
    };
    const auto claim = [&] {
        Finish(support->Load());
        support->ClaimGifts(true);
        for (int i = 0; i < 4; ++i) game.Play("wait 4\ndismiss BasicRewardView(Clone)/touch");
        return Coins() - coins;
    };
    EXPECT_EQ(claim(), 101);
    game.backend.answers.erase(backend::UserSupportConversationsClaimAttachments.path);
    Kill();
    EXPECT_EQ(claim(), 111);
}

// He has read his letters elsewhere by then, so the game hears no more of the one that it came with.
TEST_F(SupportTest, ASilentGiftIsNotShownEitherIfItsAnswerComesAfterANewStart) {
    const std::string claim = backend::UserSupportConversationsClaimAttachments.path;
    support->Write("Hello");
    game.Seconds(1);
    const int coins = Coins();
    AtDesk({"own", "For the wait", "Coin=50", "silently"});
    game.backend.answers[claim] = [](const Json&) { return Json::Parse(R"({"returnCode": -1})"); };
    Finish(support->AskForNews());
    game.Seconds(1);
    EXPECT_TRUE(support->claimed.Exists());
    game.own.Ask(backend::UserSupportConversationsSetRead);
    game.backend.answers.erase(claim);
    Kill();
    EXPECT_EQ(Coins(), coins + 50);
    game.ShowMap();
    game.Seconds(8);
    EXPECT_FALSE(engine::Scene::Find("BasicRewardView(Clone)"));
}

TEST_F(SupportTest, AGiftIsHisOnceThoughTheServiceGoesBackToAnOlderCopy) {
    support->Write("Hello");
    game.Seconds(1);
    AtDesk({"own", "Here!", "Coin=20", "Coin=30"});
    const int coins = Coins();
    for (int again = 0; again < 3; ++again) {
        Finish(support->Load());
        ASSERT_FALSE(support->messages.back().Attachments.at(0).Claimed);
        support->ClaimGifts(true);
        game.Seconds(1);
        EXPECT_EQ(Coins(), coins + 50);
        game.world->records.Delete<service::ClaimedGifts>(support->messages.back().Id);
        Kill();
    }
}

TEST_F(SupportTest, WhatTheServiceDoesNotGiveIsNotTakenForHis) {
    OfferGarden();
    const int coins = Coins();
    game.backend.answers[backend::UserSupportConversationsApplyBackup.path] = [](const Json&) {
        return Json::Parse(R"({"returnCode": -9})");
    };
    {
        const Fiber choice(game.Get<SavedGarden>().Show());
        game.Await<BackupDialogueView>().Apply.Raise();
        game.Await<BackupRestoreResultView>().Confirmed.Raise();
        game.Seconds(1);
    }
    EXPECT_EQ(Coins(), coins) << "nobody has given him that garden";
    EXPECT_FALSE(support->restoring.Exists()) << "else no gift would come any more";
    engine::TakeBackQuit();

    AtDesk({"own", "Here!", "Coin=5", "star=1"});
    Finish(support->Load());
    game.backend.answers[backend::UserSupportConversationsClaimAttachments.path] = [&](Json wanted) {
        wanted["attachmentNames"] = Json::Array{"Coin"};
        Json answer = game.own.Ask(backend::UserSupportConversationsClaimAttachments.path, wanted);
        auto given = answer["claimedAttachments"].TakeItems();
        given.push_back(Json::Object{{"name", "star"}, {"amount", 1}});
        answer["claimedAttachments"] = std::move(given);
        return answer;
    };
    support->ClaimGifts(true);
    game.Seconds(1);
    EXPECT_EQ(Coins(), coins + 5);
    const auto& gifts = support->messages.back().Attachments;
    EXPECT_TRUE(gifts.at(0).Claimed);
    EXPECT_FALSE(gifts.at(1).Claimed);
}

TEST_F(SupportTest, WhatComesWhileHeLooksBringsItsGiftAndSoDoesWhatHeHasSeenForAMoment) {
    support->Write("Hello");
    game.Seconds(1);
    const int coins = Coins();
    {
        const OpenTalk talk = Open();
        auto& view = talk.view;
        game.Seconds(3);
        AtDesk({"own", "Here!", "Coin=50"});
        game.Get<notifications::PushNotifications>().NotificationReceived.Raise(
            {.Data = Json::Parse(R"({"event": "newSupportMessage", "unreadMessages": 1})")});
        game.Seconds(3);
        EXPECT_EQ(Coins(), coins + 50);
        game.Play("dismiss BasicRewardView(Clone)/touch\nwait 3");
        view.ViewClosed.Raise();
        game.Seconds(1);
    }
    AtDesk({"own", "And here!", "Coin=5"});
    Finish(support->AskForNews());
    const OpenTalk talk = Open();
    auto& view = talk.view;
    game.Seconds(0.3f);
    view.ViewClosed.Raise();
    game.Seconds(2);
    EXPECT_EQ(Coins(), coins + 55);
}

TEST_F(SupportTest, SomethingTurnsWhileHisLettersAndTheirGiftsAreOnTheirWay) {
    support->Write("Hello");
    game.Seconds(1);
    AtDesk({"own", "For you!", "Coin=20"});
    const int coins = Coins();
    game.backend.secondsToAnswer = 4;
    const OpenTalk talk = Open();
    const auto& turning = *talk.view.loadingIndicator;
    EXPECT_TRUE(turning.IsActive());
    game.Seconds(4.5f);
    EXPECT_FALSE(turning.IsActive()) << "he reads";
    game.Seconds(1.5f);
    EXPECT_EQ(Coins(), coins);
    EXPECT_TRUE(turning.IsActive());
    game.Seconds(5);
    EXPECT_EQ(Coins(), coins + 20);
    game.Play("dismiss BasicRewardView(Clone)/touch\nwait 3");
    EXPECT_FALSE(turning.IsActive());
}

TEST_F(SupportTest, WhatComesWhileHeLooksAtAGiftIsHisToo) {
    support->Write("Hello");
    game.Seconds(1);
    AtDesk({"own", "Look!", "Coin=5"});
    Finish(support->Load());
    const int coins = Coins();
    support->ClaimGifts(true);
    game.Seconds(2);
    AtDesk({"own", "And this", "Coin=500"});
    Finish(support->Load());
    support->ClaimGifts(true);
    AtDesk({"own", "For the wait", "Coin=50", "silently"});
    Finish(support->AskForNews());
    game.Play("dismiss BasicRewardView(Clone)/touch\nwait 3\ndismiss BasicRewardView(Clone)/touch\nwait 3");
    EXPECT_EQ(Coins(), coins + 555);
}

TEST_F(SupportTest, TheNextPlayerFindsNothingOfTheFormerOneAndHearsOfHisOwnLetters) {
    support->Write("Hello");
    game.Seconds(1);
    support->draft = "I have lost my";
    support->isRefusalNews = true;
    ASSERT_FALSE(support->messages.empty());
    game.Get<accounts::Account>().UserChanged.Raise(nullptr);
    EXPECT_EQ(support->draft, "");
    EXPECT_FALSE(support->isRefusalNews);
    EXPECT_TRUE(support->messages.empty());
    AtDesk({"own", "Here!"});
    game.Get<accounts::Account>().UserChanged.Raise(nullptr);
    game.Seconds(1);
    EXPECT_GT(support->CountNew(), 0);

    const std::string all = backend::UserSupportConversationsGetAll.path,
                      news = backend::UserSupportConversationsCheckUnread.path;
    for (auto& [path, ask] : {std::pair(all, &UserSupport::Load), {news, &UserSupport::AskForNews}}) {
        game.backend.answers[path] = [](auto&) { return Json::Parse(R"({"messages": [{"_id": "his"}]})"); };
        game.backend.secondsToAnswer = 0.5f;
        const Fiber late = Begin((support->*ask)());
        game.Seconds(0.2f);
        game.backend.answers.erase(path);
        game.Get<accounts::Account>().UserChanged.Raise(nullptr);
        game.Seconds(2);
        EXPECT_EQ(std::ranges::count(support->messages, "his", &Message::Id), 0) << "it came too late for him";
    }
}

TEST_F(SupportTest, ALetterThatIsWrittenWhileTheServiceAnswersIsFetchedToo) {
    support->Write("Hello");
    game.Seconds(1);
    const auto path = backend::UserSupportConversationsCheckUnread.path;
    const auto ring = [&] {
        game.Get<notifications::PushNotifications>().NotificationReceived.Raise(
            {.Data = Json::Parse(R"({"event": "newSupportMessage", "unreadMessages": 1})")});
    };
    bool isWritten = false;
    game.backend.answers[path] = [&](const Json& wanted) {
        const Json answer = game.own.Ask(path, wanted);
        if (!std::exchange(isWritten, true)) {
            AtDesk({"own", "Here!"});
            ring();
        }
        return answer;
    };
    ring();
    game.Seconds(1);
    EXPECT_EQ(support->messages.back().Body, "Here!");
}

TEST_F(SupportTest, WhoComesWithoutANetworkHearsOfHisLettersOnceThereIsOneAndNobodyAsksInVain) {
    support->Write("My boat is gone!");
    game.Seconds(1);
    AtDesk({"own", "Here it is!"});
    auto& line = engine::Phone::Get().reachability;
    line = 0;
    const auto answers = std::exchange(game.backend.otherwise, nullptr);
    ComeBack();
    support->Write("And my oars?");
    const OpenTalk talk = Open();
    game.Seconds(5);
    game.backend.asked.clear();
    game.Seconds(90);
    for (auto& question : game.backend.asked) EXPECT_FALSE(question.endpoint.contains("user-support"));
    EXPECT_FALSE(Contains(support->messages, "Here it is!", &Message::Body));
    game.backend.otherwise = answers;
    line = 2;
    game.Seconds(2);
    EXPECT_TRUE(Contains(support->messages, "Here it is!", &Message::Body));
    EXPECT_TRUE(support->Waiting().empty()) << "what he has written meanwhile is there";
}

TEST_F(SupportTest, ALinkInATranslatedLetterCanBeOpened) {
    support->Write("Hello");
    game.Seconds(1);
    AtDesk({"own", "See https://a.com", "translation=Siehe da!"});
    const OpenTalk talk = Open();
    auto& view = talk.view;
    game.Seconds(2);
    const std::string letter = support->messages.back().Id;
    const auto words = [&] { return view.itemList->Find(letter)->Get<MessageRenderer>()->messageLabel->text; };
    EXPECT_EQ(words(), "Siehe da!");
    for (bool isTranslated : {true, false}) {
        view.itemList->EntryPressed.Raise(letter, *view.itemList->Find(letter));
        game.Await<UrlsView>().ViewClosed.Raise();
        game.Seconds(1);
        if (isTranslated) view.itemList->Find(letter)->Get<MessageRenderer>()->LanguageSwitched.Raise();
        game.Seconds(0.5f);
        EXPECT_EQ(words(), "See https://a.com");
    }
}

TEST_F(SupportTest, APictureThatDidNotArriveComesOnceThereIsALineAgain) {
    game.world->address = "https://world.example";
    support->Write("Hello");
    game.Seconds(1);
    const std::string file = game.folder + "/boat.png";
    engine::Files::Write(file, engine::Texture(8, 8).EncodePng());
    AtDesk({"own", "Look!", file});
    engine::WebTrouble::Add({.kind = engine::WebTrouble::Offline, .path = "/letters/*"});
    const OpenTalk talk = Open();
    auto& view = talk.view;
    game.Seconds(2);
    const auto picture = [&] {
        return view.itemList->Find(support->messages.back().Id + "/0")->Get<ImageMessageRenderer>()->GetTexture();
    };
    EXPECT_FALSE(picture());
    engine::WebTrouble::Clear();
    Finish(support->Load());
    game.Seconds(1);
    EXPECT_TRUE(picture());
}

TEST_F(SupportTest, WhatOnlyTheNextFairCanUseIsHisAsSoonAsThatBegins) {
    game.Configure(R"({"MergeBoardConfig": {"Enabled": true, "LevelRequiredToUnlock": 1}})");
    auto& fair = game.Get<merge_board::MergeBoardEvent>().fair;
    support->Write("Hello");
    game.Seconds(1);
    AtDesk({"own", "Here!", "Coin=5", "Rose5=1"});
    const auto claim = [&] {
        Finish(support->Load());
        support->ClaimGifts(true);
        game.Play("wait 2\ndismiss BasicRewardView(Clone)/touch\nwait 2");
    };
    claim();
    game.Schedule({{.Id = "fair",
                    .Type = "merge-board",
                    .EndAt = game.Now() + 86400,
                    .Meta = Json::Parse(R"({"Context": "fair"})"),
                    .MetaVersion = 1}});
    fair.EndOrBegin();
    ASSERT_TRUE(fair.IsOn());
    claim();
    EXPECT_EQ(std::ranges::count(fair.Data()->RewardedPiecesQueue, "Rose5"), 1);
}

TEST_F(SupportTest, TheConsoleSaysWhyTheServiceDidNotHelp) {
    const foundation::LogLines log;
    game.backend.answers[backend::UserSupportConversationsGetAll.path] = [](const Json&) {
        return Json::Parse(R"({"returnCode": -9, "errorInfo": "too often"})");
    };
    FetchMessages(*support);
    DismissBackup(*support, "7");
    game.Seconds(1);
    EXPECT_TRUE(log.Text().contains("[USS] Failed to load user support messages: too often")) << log.Text();
    EXPECT_TRUE(log.Text().contains("[USS] Failed to fetch conversation: too often"));
    game.backend.answers.clear();
    DismissBackup(*support, "7");
    game.Seconds(1);
    EXPECT_TRUE(log.Text().ends_with("[USS] Message with ID 7 not found.\n")) << log.Text();
}

TEST_F(SupportTest, TheConsoleTellsOfUnseenLettersAndOfGiftsThatAreRefused) {
    support->Write("Hello");
    game.Seconds(1);
    AtDesk({"own", "Here!", "Coin=5"});
    AtDesk({"own", "For the wait", "Coin=5", "silently"});
    game.backend.answers[backend::UserSupportConversationsClaimAttachments.path] = [](const Json&) {
        return Json::Parse(R"({"returnCode": -404, "errorInfo": "gone"})");
    };
    const foundation::LogLines log;
    GetUndreadMessages(*support);
    game.Seconds(1);
    EXPECT_TRUE(log.Text().contains("IsSilent: True")) << log.Text();
    ClaimAllAttachmentsInMessages(*support);
    game.Seconds(1);
    EXPECT_TRUE(log.Text().contains("[USS] Failed to claim attachments: gone")) << log.Text();
    EXPECT_FALSE(log.Text().contains("successfully"));
}

TEST_F(SupportTest, ItsLineGrowsWithALongLetterSoThatItCanBeRead) {
    const OpenTalk talk = Open();
    auto& field = talk.view.Field();
    const auto heightOf = [&](const std::string& words) {
        field.SetText(words);
        game.Frames(2);
        return field.Label().Size().y;
    };
    std::string letter;
    for (int i = 0; i < 60; ++i) letter += "boat ";
    const float plain = heightOf("");
    EXPECT_GE(heightOf(letter), 8 * field.Label().textHeight);
    EXPECT_EQ(heightOf(""), plain);
}

// Its bubble is as high as they are.
TEST_F(SupportTest, WordsAreAsLargeBesideALongAddress) {
    support->Write("Where is my boat? Hahahahahahahahahahahahahahahahaha");
    game.Seconds(1);
    AtDesk({"own", "Look at https://rosegarden.example/questions/boats/12345 please."});
    const OpenTalk talk = Open();
    auto& view = talk.view;
    game.Seconds(1);
    int longOnes = 0;
    for (auto* bubble : view.GetObject().FindAllBelow<MessageRenderer>()) {
        const auto& words = *bubble->messageLabel;
        EXPECT_EQ(words.ShownSize(), words.textHeight) << words.text;
        EXPECT_LT(words.Size().y, ui::GetElementSize(bubble->GetObject()).y) << words.text;
        longOnes += words.Size().y > 2 * words.textHeight;
    }
    EXPECT_GE(longOnes, 2);
}

TEST_F(SupportTest, WhatComesUnseenIsNoAnswerToHisLetter) {
    for (auto* words : {"Hello", "Is anybody there?"}) {
        support->Write(words);
        game.Seconds(1);
    }
    AtDesk({"own", "For the wait", "Coin=5", "silently"});
    const OpenTalk talk = Open();
    auto& view = talk.view;
    game.Seconds(2);
    EXPECT_TRUE(support->messages.back().IsSilent());
    EXPECT_TRUE(view.itemList->Find("sent"));
    AtDesk({"own", "Yes!"});
    Finish(support->Load());
    EXPECT_FALSE(view.itemList->Find("sent"));
}

TEST_F(SupportTest, ARefusalIsToldOnceHeHasClosedWhatHeLooksAt) {
    support->Write("Hello");
    game.Seconds(1);
    AtDesk({"own", "See https://a.com"});
    const OpenTalk talk = Open();
    auto& view = talk.view;
    game.Seconds(2);
    const std::string letter = support->messages.back().Id;
    view.itemList->EntryPressed.Raise(letter, *view.itemList->Find(letter));
    auto& links = game.Await<UrlsView>();
    game.backend.answers[std::string(backend::UserSupportConversationsSubmit.path)] = [](const Json&) {
        return Json::Parse(R"({"returnCode": -9})");
    };
    support->Write("The fifty-first today");
    game.Seconds(1);
    links.ViewClosed.Raise();
    game.Await<AlertView>();
}

TEST_F(SupportTest, TheMapTellsOfALetterUntilHeHasReadIt) {
    support->Write("Hello");
    game.Seconds(1);
    AtDesk({"own", "Hello yourself!"});
    Finish(support->AskForNews());
    game.ShowMap();
    game.Await<AvailableMessagesPopupView>().ViewClosed.Raise();
    ComeBack();
    game.Await<AvailableMessagesPopupView>().ConversationSelected.Raise();
    game.Await<ConversationView>();
    game.Seconds(2);
    game.View<ConversationView>()->ViewClosed.Raise();
    ComeBack();
    game.Seconds(3);
    EXPECT_FALSE(game.View<AvailableMessagesPopupView>());

    AtDesk({"own", "One more thing"});
    Finish(support->AskForNews());
    EXPECT_EQ(support->CountNew(), 1);
    game.own.Ask(backend::UserSupportConversationsSetRead);  // on his other phone
    ComeBack();
    game.Seconds(3);
    EXPECT_FALSE(game.View<AvailableMessagesPopupView>());
}

TEST_F(SupportTest, ThePlayerIsCalledByTheNameThatHeHasChosen) {
    auto& account = game.Get<accounts::Account>();
    Finish(account.Profiles().SetProfileInformation("Linnet", {.Id = "Fox", .Type = "game"}));
    Finish(account.DoLogin("google"));
    EXPECT_EQ(account.GetDisplayName(), "Test User");
    EXPECT_EQ(support->UserName(), "Linnet");
}

TEST_F(SupportTest, MayThePhoneRingIsAskedOnceHeHasWrittenWhatHeBegan) {
    support->SetUserName("Ann");
    support->Write("Hello");
    game.Seconds(1);
    AtDesk({"own", "Hello yourself!"});
    Finish(support->AskForNews());
    game.ShowMap();
    game.Await<AvailableMessagesPopupView>().ConversationSelected.Raise();
    game.Play("until ConversationView\ntap form/words\ntype Thanks!\nwait 4");
    EXPECT_FALSE(game.View<NotificationAuthorizationView>());
    game.Play("tap form/send");
    game.Await<NotificationAuthorizationView>();
    game.Seconds(1);
    EXPECT_EQ(support->messages.back().Body, "Thanks!");
}

TEST_F(SupportTest, MayThePhoneRingIsAskedAfterTheGiftsAlsoOnASlowLine) {
    support->Write("Hello");
    game.Seconds(1);
    AtDesk({"own", "For you!", "Coin=20"});
    Finish(support->AskForNews());
    game.ShowMap();
    game.backend.secondsToAnswer = 4;
    game.Await<AvailableMessagesPopupView>().ConversationSelected.Raise();
    game.Play("until ConversationView\nwait 3");
    EXPECT_EQ(Coins(), 0);
    EXPECT_FALSE(game.View<NotificationAuthorizationView>()) << "the gifts would come over it";
    game.Seconds(7);
    EXPECT_EQ(Coins(), 20);
}

TEST_F(SupportTest, MayThePhoneRingIsAskedAfterEachStartAndThenAtEveryThirdVisit) {
    for (int start = 0; start < 2; ++start) {
        auto& ringing = game.Get<UserSupportSystem>().ringing;
        for (const bool isAsked : {true, false, false, true, false}) {
            ringing.CountVisit();
            EXPECT_EQ(std::exchange(ringing.isDue, false), isAsked);
        }
        Kill();
    }
}

TEST(LinksTest, AreFoundInWords) {
    using Links = std::vector<std::string>;
    EXPECT_EQ(LinksIn("See (https://a.com/x), or http://b.org."), (Links{"https://a.com/x", "https://b.org"}));
    EXPECT_EQ(LinksIn("www.roses.example/help?id=3 is new"), Links{"https://www.roses.example/help?id=3"});
    EXPECT_EQ(LinksIn("https://roses.photography/a"), Links{"https://roses.photography/a"});
    EXPECT_EQ(LinksIn("our_roses.example.com"), Links{"https://our_roses.example.com"});
    EXPECT_EQ(LinksIn("http://a.com/?to=http://b.org or www.c.net/?to=https://d.org"),
              (Links{"https://a.com/?to=https://b.org", "https://www.c.net/?to=https://d.org"}));
    EXPECT_EQ(LinksIn("詳しくはhttps://a.com/xをご覧ください。またはwww.b.org、https://c.net"),
              (Links{"https://a.com/x", "https://www.b.org", "https://c.net"}));
    EXPECT_EQ(LinksIn("(https://a.com,https://b.org)"), (Links{"https://a.com", "https://b.org"}));
    EXPECT_TRUE(LinksIn("No. Not one... e.g " + std::string(100'000, 'a')).empty());
    EXPECT_EQ(ShortName("https://www.a.com/?to=https://www.b.org", 60), "a.com/?to=b.org");
    EXPECT_EQ(ShortName("https://" + std::string(61, 'a'), 60), std::string(60, 'a') + "...");
}

}  // namespace features::support
