#include "engine/base/DateTime.h"
#include "engine/base/Durations.h"
#include "game/cloudsave/PhoneTestTypes.h"
#include "game/cloudsave/SettingsBackup.h"
#include "game/features/shop/store/Store.h"
#include "game/foundation/JsonDifference.h"
#include "game/levelplay/FirstSession.h"
#include "game/levelplay/MainLevels.h"
#include "service/Players.h"

using namespace cloudsave;
using engine::Type;

using CloudSaveTest = WorldTest;

namespace {

// Something happens to a value of any type, as in play: numbers grow, marks are set, things are added.
void Change(const Type& type, void* value, std::mt19937& random) {
    const std::string name = fmt::format("thing {}", random() % 4);
    auto& shape = type.Operations();
    switch (type.GetKind()) {
        case Type::Kind::Bool:
            *static_cast<bool*>(value) = true;
            break;
        case Type::Kind::Integer:
            if (shape.size == 4) *static_cast<int*>(value) += static_cast<int>(random() % 9) + 1;
            if (shape.size == 8) *static_cast<int64_t*>(value) += random() % 9 + 1;
            break;
        case Type::Kind::Real:
            if (shape.size == 4) *static_cast<float*>(value) += 1;
            if (shape.size == 8) *static_cast<double*>(value) += 1;
            break;
        case Type::Kind::Text:
            *static_cast<std::string*>(value) = fmt::format("thing {}", random() % 1000);  // lists have each once
            break;
        case Type::Kind::List:
            // Lists of objects stand beside others that must be as long.
            if (shape.append && type.Element().GetKind() != Type::Kind::Class)
                Change(type.Element(), shape.append(value), random);
            break;
        case Type::Kind::Map:
            if (type.KeyType().GetKind() == Type::Kind::Text)
                Change(type.Element(), shape.insert(value, &name), random);
            break;
        case Type::Kind::Optional:
            Change(type.Element(), shape.put(value), random);
            break;
        case Type::Kind::Class: {
            if (&type == &engine::TypeOf<engine::DateTime>) {
                *static_cast<engine::DateTime*>(value) = engine::DateTime::UtcNow().AddSeconds(random() % 1000);
                break;
            }
            std::vector<const engine::Member*> keyed;
            for (auto* member : type.Members())
                if (member->Find("Key") && !member->IsProperty()) keyed.push_back(member);
            if (keyed.empty()) break;
            auto& member = *keyed[random() % keyed.size()];
            Change(*member.type, type.MemberAddress(value, member), random);
            break;
        }
        default:
            break;
    }
}

Json Everything(const UserSettings& settings) {
    Json privateSettings, publicSettings;
    settings.UserSettingsToHashTable(privateSettings, publicSettings);
    return Json::Object{{"private", privateSettings}, {"public", publicSettings}};
}

// The service forgets some of what it has had from him, and he may earn more meanwhile.
void ExpectAllIsKept(service::Service& service, const std::function<void(PhoneRun& phone)>& goBack) {
    for (const int earnedMeanwhile : {0, 7}) {
        const std::string player = fmt::format("player {}", earnedMeanwhile);
        DiskStorage storage, fresh;
        PhoneRun phone(service, storage, player + "'s phone", player);
        phone.LogIn();
        phone.Earn(100);
        phone.Sync();
        goBack(phone);
        const int coins = phone.Coins() + earnedMeanwhile;
        phone.Earn(earnedMeanwhile);
        phone.Return();
        phone.Sync();
        EXPECT_EQ(phone.Coins(), coins);
        PhoneRun next(service, fresh, player + "'s next phone", player);
        next.LogIn();
        next.Sync();
        EXPECT_EQ(next.Coins(), coins);
    }
}

}  // namespace

TEST_F(CloudSaveTest, AProgressFollowsItsPlayerToANewPhone) {
    {
        PhoneRun old(*service, first, "one");
        old.LogIn();
        old.Earn(100);
        int met = 0;
        On synced{old.settings.SettingsSynced, [&] { ++met; }};
        old.Sync();
        EXPECT_EQ(met, 0) << "the account had nothing yet";
        old.Earn(50);
        old.settings.GetSettings<levelplay::MainProgression>()->Progress = 12;
        old.Sync();
        EXPECT_EQ(met, 1);
    }
    PhoneRun fresh(*service, second, "two");
    fresh.LogIn();
    fresh.Sync();
    EXPECT_EQ(fresh.Coins(), 150);
    EXPECT_EQ(fresh.settings.GetSettings<levelplay::MainProgression>()->Progress, 12);
}

TEST_F(CloudSaveTest, WhatAPhoneHadBeforeItsFirstLoginIsSafeAtOnce) {
    DiskStorage third;
    for (auto [storage, coins] : {std::pair(&first, 100), {&second, 500}, {&third, 0}}) {
        PhoneRun phone(*service, *storage, std::to_string(coins));
        phone.Earn(coins);
        phone.LogIn();
        phone.Sync();
        if (storage == &third) EXPECT_EQ(phone.Coins(), 500);
    }
}

// He has paid on each phone before he signed in there. What he has earned there counts as above.
TEST_F(CloudSaveTest, WhatHePaidForBeforeHisFirstLoginComesOnTopOnceInWhicheverOrderHisPhonesCome) {
    struct Buyer : PhoneRun {
        using PhoneRun::PhoneRun;
        const Saved<features::store::PersistableState> bought{settings};
        const On meets{sync.MeetsFirst,
                       [this](auto& account) { features::store::BringPaidTogether(settings, account, {}); }};
        void Buy(const std::string& order, int coins) {
            bought->Note(order, {{"Inventory", "Coin", coins}});
            Earn(coins);
        }
        void Meet() {
            LogIn();
            Return();
            Sync();
        }
    };
    for (const bool isTabletFirst : {false, true}) {
        const std::string player = fmt::format("player {}", isTabletFirst);
        DiskStorage storages[4];
        const auto run = [&](int number) {
            return std::make_unique<Buyer>(*service, storages[number], fmt::format("{} {}", player, number), player);
        };
        auto phone = run(0), tablet = run(1);
        phone->Earn(300);
        phone->Buy("a", 1000);
        tablet->Earn(100);
        tablet->Buy("b", 5000);
        tablet->Earn(-4900);  // 200 are left
        for (auto* each : {&*phone, &*tablet}) each->settings.SaveLocalSettingsForAllTypes();
        storages[2].texts = storages[3].texts = storages[1].texts;
        auto* quicker = isTabletFirst ? &*tablet : &*phone;
        auto* slower = isTabletFirst ? &*phone : &*tablet;
        for (auto* each : {quicker, slower, quicker, slower}) each->Meet();
        for (auto* each : {quicker, slower}) EXPECT_EQ(each->Coins(), 300 + 1000 + 200);
        const auto copy = run(2);  // a phone that was set up from what the tablet had
        copy->Meet();
        EXPECT_EQ(copy->Coins(), 1500);
        Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + int64_t{40'000} * engine::oneDay);
        phone->Buy("c", 10);
        phone->Meet();
        const auto later = run(3);
        later->Meet();
        EXPECT_EQ(later->Coins(), 1510) << "though the account has forgotten that purchase";
    }
}

TEST_F(CloudSaveTest, AnotherPlayerIsAskedWhoseProgressItShallBe) {
    {
        PhoneRun bobs(*service, second, "two", "bob");
        bobs.LogIn();
        bobs.Earn(7);
        bobs.Sync();
    }
    for (const auto pick : {LoginPickResult::Cancel, LoginPickResult::Continue}) {
        PhoneRun phone(*service, first, "one");
        phone.LogIn();
        if (phone.Coins() == 0) phone.Earn(100);
        phone.Sync();
        phone.google.name = "bob";
        phone.picks.pick = pick;
        phone.LogIn();
        phone.Sync();
        EXPECT_EQ(phone.picks.asked, 1);
        EXPECT_EQ(phone.Coins(), pick == LoginPickResult::Continue ? 7 : 100);
        EXPECT_EQ(phone.users.HasValidUser(), pick == LoginPickResult::Continue);
    }
}

TEST_F(CloudSaveTest, WhoSignsInAnewToAServiceThatHasForgottenHimIsNobodyElse) {
    PhoneRun phone(*service, first, "one"), tablet(*service, second, "two");
    for (auto* each : {&phone, &tablet}) {
        each->LogIn();
        each->Sync();
    }
    tablet.Earn(700);
    tablet.Sync();
    const std::string before = phone.settings.CloudCopy()->UserId;
    service->file.Do("DELETE FROM record WHERE type IN ('User', 'Account', 'Progress')");  // it has gone back to a copy
    for (auto* each : {&phone, &tablet, &phone}) {
        each->LogIn();
        each->Return();
        each->Sync();
        EXPECT_EQ(each->picks.asked, 0);
    }
    EXPECT_NE(phone.settings.CloudCopy()->UserId, before);
    for (auto* each : {&phone, &tablet}) EXPECT_EQ(each->Coins(), 700);
}

// Else the support would send him back somebody else's garden.
TEST_F(CloudSaveTest, NoCopyGoesToTheSupportUntilHeHasChosen) {
    PhoneRun phone(*service, first, "one");
    phone.LogIn();
    phone.Sync();
    phone.configuration.Update(Json::Object{{"Version", 2}, {"BackupConfiguration", Json::Object{{"Enabled", true}}}});
    levelplay::MainLevelsManager levels(Saved<levelplay::MainProgression>(phone.settings),
                                        phone.configuration.GetConfiguration<levelplay::LevelReleaseConfig>());
    persistence::TimeTracker timers(phone.settings, phone.storage, phone.life);
    const UserSettingsBackup backup({.Service = &phone.backend}, phone.settings,
                                    phone.configuration.GetConfiguration<BackupConfiguration>(), timers, phone.life,
                                    phone.installId, levels, phone.sync);
    EXPECT_TRUE(backup.IsDue());
    phone.google.name = "bob";
    phone.LogIn();
    EXPECT_FALSE(backup.IsDue());
}

// Somebody else tries his account here, and thinks better of it.
TEST_F(CloudSaveTest, WhoComesBackAfterAnotherHasWhatHeEarnedOnBothPhones) {
    DiskStorage third;
    PhoneRun phone(*service, first, "one"), tablet(*service, second, "two"), bobs(*service, third, "three", "bob");
    for (auto* each : {&phone, &tablet, &bobs}) {
        each->LogIn();
        each->Sync();
    }
    tablet.Earn(50);
    tablet.Sync();
    phone.Earn(100);
    phone.picks.pick = LoginPickResult::Cancel;
    for (const char* player : {"bob", "ann"}) {
        phone.google.name = player;
        phone.google.isSignedIn = true;
        phone.LogIn();
        phone.Sync();
    }
    EXPECT_EQ(phone.picks.asked, 1);
    EXPECT_EQ(phone.Coins(), 150);
}

TEST_F(CloudSaveTest, WhoLogsOutFindsAllThatHeHadAlsoWhatWasNotSentYet) {
    {
        PhoneRun bobs(*service, second, "two", "bob");
        bobs.LogIn();
        bobs.Earn(7);
        bobs.Sync();
    }
    const auto logsIn = [](PhoneRun& phone, const char* player) {
        phone.google.name = player;
        EXPECT_TRUE(PhoneRun::Await(phone.account.DoLogin("google")));
        phone.Sync();
    };
    {
        PhoneRun phone(*service, first, "one");
        logsIn(phone, "ann");
        phone.Earn(100);
        PhoneRun::Finish(phone.account.DoLogout());
        DiskStorage third;
        PhoneRun other(*service, third, "three");
        logsIn(other, "ann");
        EXPECT_EQ(other.Coins(), 100);
        other.Earn(1000);
        other.Sync();

        logsIn(phone, "ann");
        phone.Earn(20);
        engine::WebLose("*/patch");  // it has arrived
        phone.Sync();
        phone.Earn(3);
        engine::WebOffline();
        PhoneRun::Finish(phone.account.DoLogout());
        engine::WebOk();
    }
    for (const char* player : {"bob", "ann", "bob"}) {
        PhoneRun phone(*service, first, "one");
        logsIn(phone, player);
        EXPECT_EQ(phone.picks.asked, 1);
        PhoneRun reopened(*service, first, "one", player);
        reopened.Return();
        EXPECT_EQ(reopened.Coins(), player == std::string("ann") ? 1123 : 7);
        PhoneRun::Finish(reopened.account.DoLogout());
    }
}

// He has logged out, or has moved his account on another phone: that says nothing about what was sent before.
TEST_F(CloudSaveTest, AChangeWhoseAnswerWasLostCountsOnceThoughTheNextTryIsRefused) {
    PhoneRun phone(*service, first, "one");
    EXPECT_TRUE(PhoneRun::Await(phone.account.DoLogin("google")));
    phone.Sync();
    phone.Earn(1000);
    engine::WebLose("*/patch");
    phone.Sync();
    engine::WebOk();
    auto device = service->records.Get<service::Device>("one");
    device.User.clear();
    service->records.Save("one", device);
    phone.Sync();
    EXPECT_TRUE(PhoneRun::Await(phone.account.DoLogin("google")));
    phone.Earn(3);
    phone.Sync();
    EXPECT_EQ(phone.Coins(), 1003);
}

// The line breaks before the answer, and the phone's library asks again by itself. Meanwhile his tablet has sent something.
TEST_F(CloudSaveTest, AChangeThatIsSentTwiceInOneCallCountsOnce) {
    PhoneRun phone(*service, first, "one");
    phone.LogIn();
    phone.Sync();
    bool breaks = true;
    site = engine::WebRequest::Serve(address, [&](const engine::WebQuestion& question) {
        auto answer = service->Answer(question);
        if (!question.path.ends_with("/patch") || !std::exchange(breaks, false)) return answer;
        const std::string ann = service->records.Get<service::Device>("one").User;
        auto progress = service->records.Get<service::Progress>(ann);
        Json& coins = progress.Record.PrivateSettings["in"]["it"]["Coin"];
        coins = coins.Int() + 7;
        ++progress.Record.Version;
        service->records.Save(ann, progress);
        return service->Answer(question);
    });
    phone.Earn(1000);
    phone.Sync();
    EXPECT_FALSE(breaks);
    EXPECT_EQ(phone.Coins(), 1007);
}

TEST_F(CloudSaveTest, WhoHasPaidKeepsItThoughTheServiceGoesBackToAnOlderCopy) {
    ExpectAllIsKept(*service, [this](PhoneRun& phone) {
        const std::string user = phone.settings.CloudCopy()->UserId;
        const auto copy = service->records.Get<service::Progress>(user);
        phone.Earn(1000);
        phone.Sync();
        service->records.Save(user, copy);
    });
}

TEST_F(CloudSaveTest, AProgressIsSafeAgainThoughTheServiceGoesBackToATimeBeforeIt) {
    ExpectAllIsKept(*service, [this](PhoneRun& phone) {
        service->records.Delete<service::Progress>(phone.settings.CloudCopy()->UserId);
    });
}

// The other phone may have been there first, and may have missed what was paid on this one.
TEST_F(CloudSaveTest, WhoHasSpentOrEarnedOnTwoPhonesHasItOnceThoughTheServiceGoesBack) {
    for (const bool hasMissedIt : {false, true}) {
        for (const int times : {0, 1, 2, 3}) {
            const std::string player = fmt::format("player {} {}", hasMissedIt, times);
            DiskStorage here, there;
            PhoneRun phone(*service, here, player + "'s phone", player), tablet(*service, there, player, player);
            for (auto* each : {&phone, &tablet}) {
                each->LogIn();
                each->Sync();
            }
            phone.Earn(500);
            phone.Sync();
            tablet.Return();
            const std::string user = phone.settings.CloudCopy()->UserId;
            const auto copy = service->records.Get<service::Progress>(user);
            phone.Earn(-400);
            phone.Sync();
            phone.inventory->items["Shears"] = 3;
            phone.inventory.Save();
            phone.Sync();
            if (!hasMissedIt) tablet.Return();
            service->records.Save(user, copy);
            for (int i = 0; i < times; ++i) {
                tablet.Earn(7);
                tablet.Return();
            }
            for (auto* each : {&phone, &tablet, &phone, &tablet}) {
                each->Return();
                each->Sync();
            }
            for (auto* each : {&phone, &tablet}) {
                EXPECT_EQ(each->inventory->items["Shears"], 3) << player;
                const bool isUnclear = hasMissedIt && times > 0;  // then he has the better of both
                EXPECT_EQ(each->Coins(), (isUnclear ? 500 : 100) + 7 * times) << player;
            }
        }
    }
}

TEST_F(CloudSaveTest, WhatOnePhoneBringsBackTheOtherDoesNotOverwrite) {
    PhoneRun phone(*service, first, "one"), tablet(*service, second, "two");
    const auto meet = [&](PhoneRun& one) {
        one.Return();
        one.Sync();
    };
    for (auto* each : {&phone, &tablet}) {
        each->LogIn();
        each->Sync();
    }
    phone.Earn(200);
    for (auto* each : {&phone, &tablet}) meet(*each);
    const std::string user = phone.settings.CloudCopy()->UserId;
    const auto copy = service->records.Get<service::Progress>(user);
    for (int i = 0; i < 2; ++i) {
        phone.Earn(10);
        meet(phone);
    }
    meet(tablet);
    phone.Earn(1000);
    service->records.Save(user, copy);  // it has gone back
    for (auto* each : {&phone, &tablet, &phone}) meet(*each);
    for (auto* each : {&phone, &tablet}) EXPECT_EQ(each->Coins(), 1220);
}

TEST_F(CloudSaveTest, WhatTwoPhonesHaveEarnedAlikeCountsTwice) {
    PhoneRun phone(*service, first, "one"), tablet(*service, second, "two");
    for (auto* each : {&phone, &tablet}) {
        each->LogIn();
        each->Sync();
    }
    phone.Earn(100);
    engine::WebOffline();
    phone.Sync();
    engine::WebOk();
    tablet.Earn(100);
    tablet.Sync();
    phone.Sync();
    EXPECT_EQ(phone.Coins(), 200);
}

TEST_F(CloudSaveTest, WhatTheOtherPhoneBringsIsToldAlsoIfTheLineBreaksThen) {
    PhoneRun phone(*service, first, "one"), tablet(*service, second, "two");
    for (auto* each : {&phone, &tablet}) {
        each->LogIn();
        each->Sync();
    }
    tablet.Earn(100);
    tablet.Sync();
    phone.Earn(10);
    int told = 0;
    On merged{phone.settings.SettingsMerged, [] { engine::WebOffline(); }};
    On synced{phone.settings.SettingsSynced, [&] { ++told; }};
    phone.Sync();
    engine::WebOk();
    EXPECT_EQ(phone.Coins(), 110);
    EXPECT_EQ(told, 1);
}

// Each record's rule, whatever has happened on either phone, and whoever comes first.
TEST_F(CloudSaveTest, TwoPhonesAgreeAboutEveryRecord) {
    std::mt19937 random(5);
    PhoneRun one(*service, first, "one"), two(*service, second, "two");
    for (auto* phone : {&one, &two}) {
        phone->LogIn();
        phone->Sync();
    }
    one.Return();
    int coins = one.Coins();
    for (int round = 0; round < 40; ++round) {
        for (auto* phone : {&one, &two}) {
            for (int events = static_cast<int>(random() % 12); events > 0; --events) {
                const auto records = Type::Marked("Record");
                const Type& type = *records[random() % records.size()];
                // What these hold belongs together, and a member alone never changes; or it is each device's own.
                static const std::set<std::string_view> wholes{"in",        "props", "rpg",         "st",
                                                               "piggyBank", "thst",  "atps",        "drps",
                                                               "nameables", "ads",   "shopFreebie", "quickShop"};
                const std::string_view name = type.Find("Record")->Text();
                if (wholes.contains(name) || name.starts_with("merge")) continue;  // so are all of a merge board
                if (name == "consecutiveWinsBasedMovesAdjustment") continue;       // a lost row stays with its phone
                Change(type, const_cast<void*>(phone->settings.GetSettings(type)), random);
            }
            const int earned = static_cast<int>(random() % 50),
                      spent = std::min(static_cast<int>(random() % 20), coins / 2);
            phone->Earn(earned - spent);
            coins += earned - spent;
        }
        auto* quicker = random() % 2 ? &one : &two;
        auto* slower = quicker == &one ? &two : &one;
        quicker->Return();
        slower->Return();
        quicker->Return();
        EXPECT_EQ(one.Coins(), coins) << round;
        const Json here = Everything(one.settings), there = Everything(two.settings);
        Json differs, gone;
        HashtableDifference::CollectDiffPaths(here, there, "", differs, gone);
        ASSERT_FALSE(HashtableDifference::AnyDifference(here, there))
            << "MergeFromOther of these records does not lead to the same on both phones; if they are changed only as "
               "a whole, add them to `wholes` above: "
            << differs.Write() << gone.Write();
    }
}

// Whatever is cut short, the game, the answer or both, and in whichever frame: nothing is given or taken twice.
TEST_F(CloudSaveTest, ASyncThatIsCutShortIsMendedByTheNext) {
    for (auto* storage : {&first, &second}) {  // without a common beginning only the larger amount counts
        PhoneRun phone(*service, *storage, storage == &first ? "one" : "two");
        phone.LogIn();
        phone.Sync();
    }
    int coins = 0;
    std::mt19937 random(3);
    for (int kill = 0; kill < 200; ++kill) {
        const bool isFirst = kill % 3 != 0;
        DiskStorage& storage = isFirst ? first : second;
        {
            PhoneRun phone(*service, storage, isFirst ? "one" : "two");
            phone.LogIn();
            const int earned = static_cast<int>(random() % 100) - (coins > 1000 ? 60 : 0);
            phone.Earn(earned);
            coins += earned;
            Application::Step(1 / 60.f);
            if (random() % 3 == 0) engine::WebLose("*/user-settings/*");
            phone.Sync(static_cast<int>(random() % 12));
            if (random() % 4 == 0) phone.Earn(1000);  // in a frame that does not come to its end
        }
        storage.Kill();
        engine::WebOk();
        if (random() % 5 == 0) {  // the service too
            site.reset();
            service.reset();
            service = service::OpenWorld(folder);
            site = engine::WebRequest::Serve(
                address, [this](const engine::WebQuestion& question) { return service->Answer(question); });
        }
        if (kill % 10 != 9) continue;
        PhoneRun one(*service, first, "one"), two(*service, second, "two");
        for (auto* phone : {&one, &two, &one, &two}) {
            phone->LogIn();
            phone->Return();
        }
        ASSERT_EQ(one.Coins(), coins) << kill;
        ASSERT_EQ(two.Coins(), coins) << kill;
    }
}

TEST_F(CloudSaveTest, WhatOnlyANewerGameKnowsStaysInTheAccount) {
    PhoneRun phone(*service, first, "one");
    phone.LogIn();
    phone.Sync();
    const std::string user = phone.settings.CloudCopy()->UserId;
    auto progress = *service->records.Find<::service::Progress>(user);
    Json& there = progress.Record.PrivateSettings;
    there["tomorrow"] = Json::Object{{"found", 3}};
    there["in"]["weight"] = 5;
    ++progress.Record.Version;
    service->records.Save(user, progress);
    phone.Return();
    phone.Earn(10);
    phone.Sync();
    there = service->records.Find<::service::Progress>(user)->Record.PrivateSettings;
    EXPECT_EQ(there["in"]["it"]["Coin"].Number(), phone.Coins());
    EXPECT_EQ(there["in"]["weight"].Number(), 5);
    EXPECT_EQ(there["tomorrow"]["found"].Number(), 3);
}

TEST_F(CloudSaveTest, WhatIsNewInAnUpdateComesFromThePhoneThatHadItFirst) {
    PhoneRun phone(*service, first, "one");
    phone.LogIn();
    phone.Earn(100);
    phone.Sync();
    {
        PhoneRun older(*service, second, "two");
        older.LogIn();
        older.Sync();
    }
    // As if that game had never heard of coins.
    auto copy = second.Signed("", "UserSettingsManagerCachedCloudUserSettings");
    Json known = Json::Parse(copy->Load());
    known["privateSettings"].Erase("in");
    copy->Save(known.Write());
    second.Signed("UserSettingsManagerLocalPrivateUserSettings_", "in")->Delete();
    PhoneRun updated(*service, second, "two");
    updated.Sync();
    EXPECT_EQ(updated.Coins(), 100);
    phone.Return();
    EXPECT_EQ(phone.Coins(), 100);
}

TEST_F(CloudSaveTest, AnOldGameStaysAwayFromANewerProgress) {
    bool refuses = false;
    site = engine::WebRequest::Serve(address, [&](const engine::WebQuestion& question) {
        auto answer = service->Answer(question);
        if (refuses && question.path.contains("user-settings")) {
            Json body = Json::Parse(answer.body);
            body["returnCode"] = -20;
            body["minCompatibleVersion"] = "2.10.0";
            body.Erase("userSettings");
            answer.body = body.Write();
        }
        return answer;
    });
    {
        PhoneRun known(*service, second, "two");
        known.LogIn();
        known.Sync();
        refuses = true;
        known.Return();
        EXPECT_TRUE(known.compatibility.ShouldShowIncompatibleView) << "also if nothing has changed here";
    }
    {
        PhoneRun phone(*service, first, "one");
        phone.LogIn();
        phone.Sync();
        EXPECT_TRUE(phone.compatibility.ShouldShowIncompatibleView);
        EXPECT_EQ(phone.compatibility.GetCompatibilityStatus().RequiredApplicationVersion, "2.10.0");
        refuses = false;
        phone.Sync();
        EXPECT_FALSE(phone.settings.CloudCopy()) << "it does not even ask";
    }
    PhoneRun phone(*service, first, "one");
    EXPECT_TRUE(phone.compatibility.IsBlocked());
    const Compatibility updated(first, phone.life, phone.account, "2.10");
    EXPECT_FALSE(updated.IsBlocked()) << "already while the game starts";
}
