/*
 * Tests the player's economy: inventory amounts, unlimited and regenerating items, merging of two
 * devices' states, gift distribution, a settings patch and the wait between life requests. The
 * fixture builds a Session of real services over an in-memory storage and drives it by a virtual
 * clock: Pass steps frames, while Away drops the session, moves the clock and builds a new one
 * from the same storage. Several tests subscribe to events, collect them into strings and compare
 * these with what should have been told.
 */
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Application.h"
#include "game/composition/LifeCycle.h"
#include "game/economy/GameItemInfos.h"
#include "game/economy/GameItems.h"
#include "game/economy/InventorySystem.h"
#include "game/economy/NewPlayer.h"
#include "game/economy/RewardGrid.h"
#include "game/economy/TimedItems.h"
#include "game/economy/spare/LifeRequests.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/foundation/Schema.h"
#include "game/persistence/TimeTracker.h"
#include "game/persistence/UserSettings.h"

using namespace economy;
using engine::Application;
using engine::Clock;

namespace {

class EconomyTest : public testing::Test {
protected:
    EconomyTest() { Clock::MakeVirtual(); }

    // Steps one second at a time, so that per-frame checks run at every second and not once after
    // a long jump.
    static void Pass(int seconds) {
        for (int i = 0; i < seconds; ++i) Application::Step(1);
    }
    // The game is closed for a while.
    void Away(int seconds) {
        // The session must be gone before the clock moves, so that none of its services sees the
        // jump; the new one has to work out the time away from storage.
        session.reset();
        Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + seconds * 1000LL);
        session.emplace(storage);
    }

    struct Session {
        // Order matters: settings, timers and life are handed on by reference to members below
        // them, which are destroyed first.
        MemoryString boot;
        Event<> resumed;
        composition::ApplicationLifeCycleEvents life{boot, resumed};
        persistence::UserSettings settings;
        persistence::TimeTracker timers;
        InventorySystem system{.needs = {settings, timers, life}};
        explicit Session(MemoryStorage& storage) : settings(storage), timers(settings, storage, life) {}
    };
    MemoryStorage storage;
    std::optional<Session> session{std::in_place, storage};
    InventoryService& Inventory() { return session->system.inventoryService; }
    UnlimitedItemsService& Unlimited() { return session->system.unlimitedItemsService; }
    RegenerationItemService& Regeneration() { return session->system.regenerationItemService; }
};

}  // namespace

TEST_F(EconomyTest, AmountsChangeAndTellOfIt) {
    std::vector<std::string> heard;
    On changed{
        Inventory().InventoryChanged, [&](const ItemChangeInfo& change) {
            heard.push_back(fmt::format("{} {} {} = {}", change.Item, change.ChangeByAmount,
                                        change.ProductOrCause.value_or("-"), Inventory().GetAmount(change.Item)));
        }};
    Inventory().Add("Coin", 100, "Gift");
    Inventory().Consume("Coin", 30, "Continue");
    // Only 70 are left, so consuming 71 changes nothing and tells nothing.
    Inventory().Consume("Coin", 71, "Continue");
    Inventory().Set("Life", 5, std::nullopt);
    Inventory().Add("Nothing of ours", 5, "Gift");
    // 70 + INT32_MAX stops at INT32_MAX instead of wrapping round, while the event still gives the
    // full amount asked for.
    Inventory().Add("Coin", INT32_MAX, "Gift");
    EXPECT_THROW(Inventory().Add("Coin", -1, "Gift"), std::invalid_argument);
    EXPECT_EQ(heard, (std::vector<std::string>{"Coin 100 Gift = 100", "Coin -30 Continue = 70", "Life 5 - = 5",
                                               "Coin 2147483647 Gift = 2147483647"}));
    Application::Step(1 / 60.f);
    Away(0);
    EXPECT_EQ(Inventory().Coins(), INT32_MAX);
}

TEST_F(EconomyTest, EditorsOfferTheItemsThatThereAre) {
    const Json schema = foundation::SchemaOf(TypeOf<ItemAmount>);
    const auto& ids = schema["$defs"]["economy::ItemAmount"]["properties"]["Type"]["enum"].Items();
    for (const char* id : {"Coin", "Life", "BoosterRocket"}) EXPECT_EQ(std::ranges::count(ids, Json(id)), 1) << id;
}

TEST_F(EconomyTest, AWildcardIsTheBoosterThatThePlayerHasLessOf) {
    // With none of either booster the two go to BoosterRocket; as BoosterMissile then has 0
    // against 2, it is what the wildcard means next. The wildcard itself is not held as an item.
    Inventory().Add("BoosterSlot1Wildcard", 2, "Gift");
    EXPECT_EQ(Inventory().GetAmount("BoosterRocket"), 2);
    EXPECT_EQ(Inventory().WhatIsMeantBy("BoosterSlot1Wildcard"), "BoosterMissile");
    EXPECT_EQ(TooltipItems(Inventory(), {{"BoosterSlot1Wildcard", 1}}).at(0).sprite, "BoosterMissile");
    Inventory().Add("BoosterSlot1Wildcard", 1, "Gift");
    EXPECT_EQ(Inventory().GetAmount("BoosterMissile"), 1);
    EXPECT_EQ(Inventory().GetAmount("BoosterSlot1Wildcard"), 0);
}

TEST_F(EconomyTest, TwoDevicesOfOnePlayerAddUp) {
    struct Case {
        const char* item;
        std::optional<int> local, elsewhere, common;
        int merged;
    };
    // What both devices changed since the common state adds up: 12 + 15 - 10 = 17. 4 + 0 - 10
    // would be -6 and stops at 0, and a missing common or local amount counts as 0. Life differs:
    // it ends at 5, not at 2 + 5 - 4 = 3. An item missing elsewhere keeps the local 7, unlike an
    // explicit 0.
    for (auto& [item, local, elsewhere, common, merged] : std::vector<Case>{{"Coin", 12, 15, 10, 17},
                                                                            {"Coin", 4, 0, 10, 0},
                                                                            {"Coin", 1, 2, {}, 3},
                                                                            {"Life", 2, 5, 4, 5},
                                                                            {"Coin", 7, {}, 10, 7},
                                                                            {"Coin", {}, 5, 3, 2}}) {
        InventoryPersistableState here, there, last;
        if (local) here.items[item] = *local;
        if (elsewhere) there.items[item] = *elsewhere;
        if (common) last.items[item] = *common;
        here.MergeFromOther(there, &last);
        EXPECT_EQ(here.Get(item), merged);
    }
    // Set before the listener exists, since that one dereferences the cause, which is empty here.
    Inventory().Set("Coin", 10, {});
    std::string told;
    On changed{Inventory().InventoryChanged, [&](auto& change) {
                   told += fmt::format("{} {} {}", change.Item, change.ChangeByAmount, *change.ProductOrCause);
               }};
    std::string counted;  // for statistics
    On merged{Inventory().ItemMerged, [&](auto& item, int change) { counted += fmt::format("{} {} ", item, change); }};
    Inventory().Set("star", 2, "Gift");
    told.clear();
    // Without a common state the larger amount stays: Coin goes from 10 to 17 and star stays at 2.
    // InventoryChanged then carries the new amount, 17, and ItemMerged the difference, 7; star is
    // counted with 0 but not told as a change.
    session->settings.GetSettings<InventoryPersistableState>()->MergeFromOther({{{"Coin", 17}, {"star", 1}}}, nullptr);
    session->settings.SettingsSynced.Raise();
    session->settings.SettingsSynced.Raise();
    EXPECT_EQ(told, "Coin 17 merge");
    EXPECT_EQ(counted, "Coin 7 star 0 ");
    session->settings.ReplaceByCloud(
        {.UserId = "bob", .Private = engine::Json::Parse(R"({"in": {"it": {"Coin": 900}}})")});
    session->settings.SettingsSynced.Raise();
    EXPECT_EQ(told, "Coin 17 mergeCoin 900 merge");
    EXPECT_EQ(counted, "Coin 7 star 0 ") << "another player has not received it";
}

TEST_F(EconomyTest, UnlimitedTimeAddsUpAndEnds) {
    std::string ended;
    On expired{Unlimited().UnlimitedItemExpired, [&](const std::string& item) { ended += item; }};
    session->life.BootWasCompleted();
    EXPECT_FALSE(Unlimited().Exists("BoosterBomb_Unlimited"));
    Unlimited().Add("BoosterBomb_Unlimited", 10);
    Pass(4);
    // 6 of the 10 seconds are left, and 20 more make 26; after 25 of these it still exists, and 2
    // more end it.
    Unlimited().Add("BoosterBomb_Unlimited", 20);
    EXPECT_EQ(Unlimited().GetTimeLeft("BoosterBomb_Unlimited"), 26);
    Pass(25);
    EXPECT_TRUE(Unlimited().Exists("BoosterBomb_Unlimited"));
    EXPECT_EQ(ended, "");
    Pass(2);
    EXPECT_FALSE(Unlimited().Exists("BoosterBomb_Unlimited"));
    EXPECT_EQ(ended, "BoosterBomb_Unlimited");
    EXPECT_THROW(Unlimited().Add("BoosterBomb_Unlimited", -1), std::invalid_argument);
    EXPECT_THROW(Unlimited().Add("Nothing of ours", 1), std::invalid_argument);
}

TEST_F(EconomyTest, LivesComeBackWhileThePlayerIsAway) {
    struct Case {
        int amount, away, maximum, amountAfter, secondsToNext;
    };
    // One life takes 1800 seconds. 5800 seconds away make 3 lives and 400 seconds of the next, so
    // 1 becomes 4 with 1400 to go; 2 becomes 5, which is full, so nothing is left to wait for. In
    // the last case 4 lives stay although the maximum is now 3.
    for (auto& [amount, away, maximum, after, next] :
         std::initializer_list<Case>{{1, 1000, 5, 1, 800 - 2},  // two seconds pass until it is noticed
                                     {1, 1800 + 4000, 5, 4, 1400 - 2},
                                     {2, 1800 + 4000, 5, 5, 0},
                                     {4, 1800 + 40000, 5, 5, 0},
                                     {5, 40000, 5, 5, 0},
                                     {4, 1800 + 4000, 3, 4, 0}}) {  // the maximum is lower now
        storage.texts.clear();
        Away(0);
        Regeneration().Register("Life", 5, 1800);
        Inventory().Set("Life", amount, {});
        Application::Step(1 / 60.f);
        Away(away);
        Regeneration().Register("Life", maximum, 1800);
        session->life.BootWasCompleted();
        Pass(2);
        EXPECT_EQ(Inventory().Lives(), after) << amount << " after " << away;
        EXPECT_NEAR(Regeneration().GetTimeLeft("Life"), next, 1) << amount << " after " << away;
    }
}

TEST_F(EconomyTest, TheNextLifeMayComeEarlier) {
    Regeneration().Register("Life", 5, 1800);
    session->life.BootWasCompleted();
    Inventory().Set("Life", 2, {});
    EXPECT_EQ(Regeneration().GetTimeLeft("Life"), 1800);
    // The override holds for the current wait only: after 61 seconds one life has come, and the
    // next wait, one second old, is 1800 long again.
    Regeneration().OverrideDuration("Life", 60);
    Pass(61);
    EXPECT_EQ(Inventory().Lives(), 3);
    EXPECT_NEAR(Regeneration().GetTimeLeft("Life"), 1799, 1);
    // 3 lives are now the maximum, so no wait runs; consuming one starts a full one.
    Regeneration().SetMaxItems("Life", 3);
    EXPECT_EQ(Regeneration().GetTimeLeft("Life"), 0);
    Inventory().Consume("Life", 1, {});
    EXPECT_EQ(Regeneration().GetTimeLeft("Life"), 1800);

    EXPECT_THROW(Regeneration().Register("Life", 5, 1800), std::logic_error);
    EXPECT_THROW(Regeneration().Register("star", 5, 0), std::invalid_argument);
    EXPECT_THROW(Regeneration().SetMaxItems("star", 5), std::invalid_argument);
}

TEST_F(EconomyTest, GiftsGoToWhoeverKnowsTheirKind) {
    // A bar separates domain and item and goes before dots; without one the last dot splits, so
    // x.y.z gives x.y and z. With neither, the whole text is the item and the domain is empty.
    for (auto& [text, domain, item] : std::vector<std::array<std::string, 3>>{{"Inventory|Coin", "Inventory", "Coin"},
                                                                              {"a.b|c.d", "a.b", "c.d"},
                                                                              {"x.y.z", "x.y", "z"},
                                                                              {"season-pass", "", "season-pass"},
                                                                              {"", "", ""}})
        EXPECT_EQ(GameItemId::Deserialize(text), (GameItemId{domain, item})) << text;

    struct Pets : IGameItemConsumer {
        std::string DomainId() const override { return "Pet"; }
        bool TryConsumeGameItem(const GameItemAmount& item, const std::string&) override {
            // The comma stores the item first and then returns whether it is accepted; a Dragon
            // would be refused.
            return taken = item.id.item, taken != "Dragon";
        }
        std::string taken;
    } pets;
    const GameItemInfos named{"Pet", [] { return std::vector<std::string>{"Fox"}; }};
    for (const char* id : {"Pet|Fox", "Inventory|Coin"}) EXPECT_TRUE(Contains(GameItemIds(), id)) << id;
    GameItemsSystem system{.needs = {Inventory()}};
    system.distributor.Register(pets);
    EXPECT_THROW(system.distributor.Register(pets), std::invalid_argument);

    std::string refused, tag;
    int offered = 0;
    On notConsumed{system.distributor.ItemNotConsumed, [&](auto& item) { refused += item.id.ToString() + " "; }};
    On distributed{system.distributor.PackageDistributed,
                   [&](auto& package) { offered = package.Package.items.size(); }};
    On changed{Inventory().InventoryChanged, [&](auto& change) { tag = *change.ProductOrCause; }};
    // Two items find no taker: Foo has no consumer, and the inventory turns season-pass-points
    // down.
    auto package = *JsonSerializer::Decode<GameItemsPackage>(
        R"({"items":[{"id":"Inventory|Coin","amount":100},{"id":"Foo|x","amount":1},{"id":"Pet|Cat","amount":1},
                     {"id":"Inventory|season-pass-points","amount":3}]})");
    engine::EngineLog::SetTerminal(false);
    system.distributor.Distribute({package, "DailyReward"});
    engine::EngineLog::SetTerminal(true);
    EXPECT_EQ(Inventory().Coins(), 100);
    EXPECT_EQ(Inventory().GetAmount("season-pass-points"), 0);
    EXPECT_EQ(tag, "DailyReward");
    EXPECT_EQ(pets.taken, "Cat");
    EXPECT_EQ(refused, "Foo|x Inventory|season-pass-points ");
    // Three of the four items count in the reported package though only two were taken, so this
    // isn't the number accepted.
    EXPECT_EQ(offered, 3);
}

TEST(NewPlayerTest, OldDecorationsWithoutANameAreDropped) {
    // The empty key goes only below props.sk; the one in `in` stays, which shows that the patch
    // doesn't reach further.
    auto table = *JsonSerializer::ParseText(R"({"props":{"sk":{"":1,"a":2},"ti":5},"in":{"":1}})");
    PatchUpUserSettings(table);
    EXPECT_EQ(table.Write(), Json::Parse(R"({"props":{"sk":{"a":2},"ti":5},"in":{"":1}})").Write());
}

TEST(LifeRequests, TheNextOneWaits) {
    Clock::MakeVirtual();
    MemoryString configurationText, version;
    MemoryStorage storage;
    ConfigurationService configuration{configurationText, version, 1, true};
    // Builds a new handler on each call over the same storage entry, so a request noted by one
    // must be seen by the next.
    const auto start = [&] { return SendRequestTimeHandler(configuration, storage.Unsigned("Lives", "LastRequest")); };
    EXPECT_FALSE(start().CanMakeRequest()) << "nobody has switched them on";
    configuration.Update(engine::Json::Parse(R"({"LivesConfig": {"MinSecondsBetweenShowSendLivesAtStart": 3600}})"));
    EXPECT_TRUE(start().CanMakeRequest());
    start().RequestSucceeded();
    const auto requests = start();
    EXPECT_FALSE(requests.CanMakeRequest());
    // Half of the 3600 seconds leaves 1800; 1801 more make 3601 in all, just past the limit.
    Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + 1'800'000);
    EXPECT_NEAR(requests.GetTimeSpan(), 1800, 1);
    Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + 1'801'000);
    EXPECT_TRUE(requests.CanMakeRequest());
}
