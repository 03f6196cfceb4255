#include "engine/base/DateTime.h"
#include "engine/base/Digest.h"
#include "engine/base/Durations.h"
#include "game/accounts/ProfileInbox.h"
#include "game/backend/Contests.h"
#include "game/backend/Gifts.h"
#include "game/backend/Support.h"
#include "game/backend/Teams.h"
#include "game/cloudsave/PhoneTestTypes.h"
#include "game/levelplay/MainLevels.h"
#include "service/Players.h"

using namespace cloudsave;
using accounts::LogoutNotices;
using accounts::MigrateResult;

class AccountLifeTest : public WorldTest {
protected:
    // The outcome for the player: what he has when he logs in by this account on a phone that nobody has played on.
    int CoinsOnAFreshPhone(const std::string& type, const std::string& player = "ann") {
        DiskStorage storage;
        PhoneRun phone(*service, storage, engine::NewUuid(), player);
        phone.google.isSignedIn = type == "google";
        phone.apple.isSignedIn = type == "apple";
        phone.LogIn();
        phone.Sync();
        return phone.Coins();
    }
    static std::string NameAtTheService(PhoneRun& phone) {
        const auto reply = PhoneRun::Await(phone.backend.Call(backend::GetProfile));
        return reply.WasSuccessful() ? reply.result.Profile->UserName : "none";
    }
    static void CallHimself(PhoneRun& phone, const std::string& name) {
        PhoneRun::Finish(phone.profiles.SetProfileInformation(name, {.Id = "Face", .Type = "game"}));
    }
    static void Wait() {
        for (int i = 0; i < 60; ++i) Application::Step(1 / 60.f);
    }
    static std::string Told(const PhoneRun& phone) {
        constexpr const char* reasons[] = {"natively", "from the service", "unsupported"};
        auto& notice = phone.notices.pending;
        return notice ? fmt::format("{} {}", reasons[static_cast<int>(notice->reason)], notice->accountType) : "";
    }
};

TEST_F(AccountLifeTest, APlayerMovesToAnotherAccountWithAllThatHeHas) {
    PhoneRun phone(*service, first, "one"), other(*service, second, "two");
    for (auto* each : {&phone, &other}) {
        each->LogIn();
        each->Sync();
    }
    phone.Earn(70);
    phone.Sync();
    const std::string user = phone.users.GetUser()->CloudId;
    EXPECT_EQ(PhoneRun::Await(phone.account.DoMigrateAccount("apple")).State, MigrateResult::Success);
    EXPECT_EQ(phone.users.GetUser()->CloudId, user);
    EXPECT_FALSE(phone.google.isSignedIn);
    phone.Earn(5);
    phone.Sync();
    EXPECT_EQ(CoinsOnAFreshPhone("apple"), 75);

    other.Return();  // is told, and loses nothing
    PhoneRun::Finish(other.synchronizer.Synchronize(true));
    EXPECT_FALSE(other.users.HasValidUser());
    EXPECT_EQ(Told(other), "from the service google");
}

// On his return from there the phone has renewed the account that he leaves, and the service has heard of it.
TEST_F(AccountLifeTest, WhatWasHeardBeforeAMoveDoesNotUndoIt) {
    PhoneRun phone(*service, first, "one");
    phone.LogIn();
    phone.google.token = "renewed";
    PhoneRun::Finish(phone.synchronizer.Synchronize(true));
    EXPECT_EQ(PhoneRun::Await(phone.account.DoMigrateAccount("apple")).State, MigrateResult::Success);
    phone.synchronizer.Deliver();
    phone.Earn(5);
    phone.Sync();
    Wait();
    EXPECT_EQ(Told(phone), "");
    EXPECT_EQ(CoinsOnAFreshPhone("apple"), 5);
}

TEST_F(AccountLifeTest, WhoHasMovedIsNotLoggedOutForTheAccountThatHeHasLeft) {
    PhoneRun phone(*service, first, "one");
    phone.LogIn();
    phone.google.token = "renewed";
    engine::WebSlow(0.2f);
    const auto ask = [](this auto, PhoneRun& phone) -> Routine<> { co_await phone.backend.Call(backend::GetProfile); };
    const auto pass = [](this auto, PhoneRun& phone) -> Routine<> { co_await phone.synchronizer.Synchronize(true); };
    const Fiber busy(ask(phone)), waiting(pass(phone));  // the move goes before it
    EXPECT_EQ(PhoneRun::Await(phone.account.DoMigrateAccount("apple")).State, MigrateResult::Success);
    for (int i = 0; i < 3; ++i) Wait();
    EXPECT_EQ(Told(phone), "");
    EXPECT_TRUE(phone.account.IsUserLoggedIn());
}

// Whichever step breaks, he plays on with what he had, stays logged in, and can try again.
TEST_F(AccountLifeTest, AMoveThatBreaksLosesNothing) {
    int players = 0, broken = 0;
    for (auto* path : {"/devices/*", "/users/v4/create-or-update", "/profile/v1/get", "*/patch"})
        for (auto breaks : {&engine::WebOffline, &engine::WebLose, &engine::WebCut}) {
            DiskStorage storage;
            const std::string player = fmt::format("player {}", ++players);
            PhoneRun phone(*service, storage, player, player);
            phone.LogIn();
            phone.Earn(10);
            phone.Sync();
            breaks(path);
            const bool hasMoved =
                PhoneRun::Await(phone.account.DoMigrateAccount("apple")).State == MigrateResult::Success;
            phone.Earn(100);
            phone.Sync();
            engine::WebOk();
            phone.Sync();
            for (int i = 0; i < 60; ++i) Application::Step(1 / 60.f);
            EXPECT_TRUE(phone.account.IsUserLoggedIn()) << path;
            EXPECT_EQ(CoinsOnAFreshPhone("google", player), 110) << path;
            broken += !hasMoved;
            if (!hasMoved)
                EXPECT_EQ(PhoneRun::Await(phone.account.DoMigrateAccount("apple")).State, MigrateResult::Success);
            EXPECT_EQ(phone.Coins(), 110) << path;
            EXPECT_EQ(CoinsOnAFreshPhone("apple", player), 110) << path;
        }
    EXPECT_EQ(broken, 3);
}

// The game is killed in any frame of signing in, moving or deleting: all that he had is there when he comes back.
TEST_F(AccountLifeTest, AKillOnTheWayLosesNothing) {
    enum Way { SignIn, Move, MoveFromFacebook, Delete, End };
    int players = 0;
    for (int way = SignIn; way != End; ++way)
        for (int frames = 0; frames < 40; ++frames) {
            const std::string player = fmt::format("player {}", ++players),
                              from = way == MoveFromFacebook ? "facebook" : "google";
            DiskStorage storage;
            std::map<std::string, bool> isSignedIn;
            {
                PhoneRun phone(*service, storage, player, player);
                phone.google.isSignedIn = way == Move || way == Delete;
                phone.facebook.isSignedIn = way == MoveFromFacebook;
                if (way != SignIn) phone.LogIn();
                phone.Earn(10);
                if (way == Move || way == Delete) phone.Sync();
                phone.Earn(100);
                Application::Step(1 / 60.f);
                if (way == SignIn) PhoneRun::Finish(phone.account.DoLogin("google"), frames);
                if (way == Move || way == MoveFromFacebook)
                    PhoneRun::Finish(phone.account.DoMigrateAccount("apple"), frames);
                if (way == Delete) PhoneRun::Finish(phone.account.DeleteUser(), frames);
                for (auto* account : {&phone.google, &phone.apple, &phone.facebook})
                    isSignedIn[account->type] = account->isSignedIn;
            }
            storage.Kill();
            PhoneRun phone(*service, storage, player, player);
            for (auto* account : {&phone.google, &phone.apple, &phone.facebook})
                account->isSignedIn = isSignedIn[account->type];
            for (int pass = 0; pass < 2; ++pass) PhoneRun::Finish(phone.synchronizer.Synchronize(true));
            for (int i = 0; i < 60; ++i) Application::Step(1 / 60.f);
            if (!phone.account.IsUserLoggedIn()) EXPECT_TRUE(PhoneRun::Await(phone.account.DoLogin("google")));
            if (phone.account.IsInDetachedMode())
                EXPECT_EQ(PhoneRun::Await(phone.account.DoMigrateAccount("apple")).State, MigrateResult::Success);
            phone.Sync();
            const std::string type = phone.externalAccounts.GetLoggedInAccountType().value_or("");
            EXPECT_EQ(phone.Coins(), 110) << way << " " << frames;
            EXPECT_EQ(CoinsOnAFreshPhone(type, player), 110) << way << " " << frames << " " << type;
        }
}

// Whoever played there has left, and the service may never have heard of it.
TEST_F(AccountLifeTest, TheNextPlayerOfAPhoneIsSomebodyElse) {
    PhoneRun phone(*service, first, "one");
    CallHimself(phone, "Ann");
    const std::string ann = phone.profiles.GetLocalProfile().Id;
    service->BuyOnTheWeb("one", "CoinPack1");
    EXPECT_TRUE(PhoneRun::Await(phone.account.DoLogin("google")));
    EXPECT_EQ(phone.profiles.GetLocalProfile().Id, ann) << "what he did before belongs to his account";
    EXPECT_EQ(PhoneRun::Await(phone.backend.Call(backend::WebshopGetProducts)).result.Products.size(), 1u);

    engine::WebOffline();
    PhoneRun::Finish(phone.account.DoLogout());
    engine::WebOk();
    EXPECT_EQ(NameAtTheService(phone), "none");
    EXPECT_TRUE(PhoneRun::Await(phone.backend.Call(backend::WebshopGetProducts)).result.Products.empty());
    phone.google.name = "bob";
    EXPECT_TRUE(PhoneRun::Await(phone.account.DoLogin("google")));
    CallHimself(phone, "Bob");
    EXPECT_NE(phone.profiles.GetLocalProfile().Id, ann);

    PhoneRun other(*service, second, "two");
    EXPECT_TRUE(PhoneRun::Await(other.account.DoLogin("google")));
    EXPECT_EQ(NameAtTheService(other), "Ann");
}

// Somebody has signed in on his phone before. He plays on there, and signs in where another garden is.
TEST_F(AccountLifeTest, WhoKeepsHisGardenKeepsAllThatOthersKnowOfHim) {
    const int64_t today = static_cast<int64_t>(service->Now()) / engine::oneDay * engine::oneDay;
    const auto date = [&](int days) {
        const double time = static_cast<double>(today + days * engine::oneDay);
        return engine::DateTime::FromUnix(time).Format("yyyy-MM-dd");
    };
    engine::Files::Write(folder + "/schedule.json",
                         fmt::format(R"({{"Race": {{"type": "race", "start": "{}", "end": "{}",
                              "contest": {{"usualADay": 100, "usualOfLevel": 20, "mostOfLevel": 50}}}}}})",
                                     date(0), date(7)));
    const std::string race = "Race-" + date(0);
    struct Known {
        std::string name, team;
        int64_t race = 0;
        size_t letters = 0, bought = 0;
        bool operator==(const Known&) const = default;
    };
    const auto known = [&](PhoneRun& phone) {
        const auto ask = [&](auto endpoint, auto parameters) {
            return PhoneRun::Await(phone.backend.Call(endpoint, std::move(parameters))).result;
        };
        const auto profile =
            ask(backend::GetProfile, backend::NullParameters()).Profile.value_or(backend::ProfileDTO());
        return Known{profile.UserName,
                     ask(backend::GetTeamByMember, backend::GetTeamByMemberParameters{profile.Id})
                         .Team.value_or(backend::TeamDTO())
                         .Name,
                     ask(backend::GenericTournamentProfileStatus, backend::GenericTournamentIdParameters{race})
                         .Entry.value_or(backend::GenericTournamentProfilePlayerEntryDTO())
                         .TournamentId,
                     ask(backend::UserSupportConversationsGetAll, backend::NullParameters()).Messages.size(),
                     ask(backend::WebshopGetProducts, backend::GetProductsParameters()).Products.size()};
    };
    for (const bool keeps : {true, false})
        for (const bool hasProfile : {true, false}) {
            const std::string which = fmt::format("{} {}", keeps, hasProfile), ann = "ann " + which,
                              bob = "bob " + which;
            DiskStorage storages[2];
            PhoneRun other(*service, storages[1], bob, bob);
            EXPECT_TRUE(PhoneRun::Await(other.account.DoLogin("google")));
            if (hasProfile) CallHimself(other, "Bob");
            other.Earn(5);
            other.Sync();
            const Known bobs = known(other);

            PhoneRun phone(*service, storages[0], ann, ann);
            EXPECT_TRUE(PhoneRun::Await(phone.account.DoLogin("google")));
            phone.Earn(70);
            phone.Sync();
            PhoneRun::Finish(phone.account.DoLogout());
            CallHimself(phone, "Rose");
            const auto ask = [&](auto endpoint, auto parameters) {
                const auto reply = PhoneRun::Await(phone.backend.Call(endpoint, std::move(parameters)));
                EXPECT_TRUE(reply.WasSuccessful()) << reply.errorInfo;
            };
            ask(backend::CreateTeam, backend::CreateTeamParameters{{.Name = "Night Owls", .Banner = "Moon"}});
            ask(backend::GenericTournamentProfileJoin,
                backend::GenericTournamentJoinParameters{{race}, Json::Object(), Json::Object()});
            ask(backend::UserSupportConversationsSubmit,
                backend::UserSupportConversationsSubmitParameters{{.Id = which, .Body = "My boat is gone!"}});
            service->BuyOnTheWeb(ann, "CoinPack1");
            const Known before = known(phone);
            EXPECT_TRUE(!before.team.empty() && before.race && before.letters && before.bought);

            phone.google.name = bob;
            phone.picks.pick = keeps ? LoginPickResult::Cancel : LoginPickResult::Continue;
            EXPECT_TRUE(PhoneRun::Await(phone.account.DoLogin("google")));
            for (int i = 0; i < 3; ++i) Wait();
            EXPECT_EQ(phone.picks.asked, 1);
            EXPECT_EQ(phone.account.IsUserLoggedIn(), !keeps);
            if (keeps) {
                EXPECT_EQ(known(phone), before) << which;
                EXPECT_EQ(known(other), bobs) << which;
                EXPECT_EQ(phone.Coins(), 70);
                EXPECT_EQ(service::BeginningOf(service->records, {.device = ann}).device, ann) << "his days go on";
                continue;
            }
            phone.Earn(1);
            phone.Sync();
            for (auto* each : {&phone, &other}) {
                const Known now = known(*each);
                EXPECT_EQ(now.name, hasProfile ? "Bob" : "Rose");
                EXPECT_EQ(now.team, hasProfile ? "" : before.team);
                EXPECT_EQ(now.race, hasProfile ? 0 : before.race);
                EXPECT_EQ(now.letters, before.letters);
                EXPECT_EQ(now.bought, before.bought);
            }
        }
}

// His team sees his level. A phone that he comes back to, or that is a friend's, knows less of him, or of somebody else.
TEST_F(AccountLifeTest, OthersSeeHowFarHeHasComeWhicheverPhoneHeTakes) {
    DiskStorage third;
    PhoneRun phone(*service, first, "one"), tablet(*service, second, "two"), friends(*service, third, "three", "bob");
    const auto plays = [](PhoneRun& on, int level) {
        on.settings.GetSettings<levelplay::MainProgression>()->Progress = level;
        for (int pass = 0; pass < 2; ++pass) PhoneRun::Finish(on.synchronizer.Synchronize(true));
    };
    const auto seen = [&] {
        Wait();
        const auto reply = PhoneRun::Await(phone.backend.Call(backend::GetProfile));
        return reply.result.Profile->PublicData["userProgression"]["progress"].Int();
    };
    EXPECT_TRUE(PhoneRun::Await(phone.account.DoLogin("google")));
    CallHimself(phone, "Ann");
    plays(phone, 12);
    EXPECT_EQ(seen(), 12);
    EXPECT_TRUE(PhoneRun::Await(tablet.account.DoLogin("google")));
    EXPECT_EQ(seen(), 12);
    plays(tablet, 20);
    phone.resumed.Raise();
    PhoneRun::Finish(phone.synchronizer.Synchronize(true));
    EXPECT_EQ(seen(), 20);

    EXPECT_TRUE(PhoneRun::Await(friends.account.DoLogin("google")));
    plays(friends, 3);
    PhoneRun::Finish(friends.account.DoLogout());
    friends.google.name = "ann";
    friends.picks.pick = LoginPickResult::Cancel;
    EXPECT_TRUE(PhoneRun::Await(friends.account.DoLogin("google")));
    EXPECT_EQ(seen(), 20);
    EXPECT_EQ(friends.picks.asked, 1);
}

TEST_F(AccountLifeTest, ANameIsHisOnBothPhones) {
    PhoneRun phone(*service, first, "one"), tablet(*service, second, "two");
    for (auto* each : {&phone, &tablet}) {
        EXPECT_TRUE(PhoneRun::Await(each->account.DoLogin("google")));
        each->Sync();
    }
    for (const char* name : {"Ann", "Rose"}) {
        CallHimself(phone, name);
        PhoneRun::Finish(tablet.synchronizer.Synchronize(true));  // he comes back to it
        tablet.synchronizer.Deliver();
        Wait();
        EXPECT_EQ(tablet.profiles.GetLocalProfile().Name, name)
            << "else a new frame there would bring the old one back";
    }
}

TEST_F(AccountLifeTest, AnAnswerThatComesAfterALogoutMakesNobodyTheFormerPlayer) {
    PhoneRun phone(*service, first, "one");
    phone.LogIn();
    CallHimself(phone, "Ann");
    ASSERT_EQ(phone.profiles.GetLocalProfile().Name, "Ann");
    phone.profiles.ClearCachedCloudProfile();
    engine::WebSlow(0.2f);
    Fiber asking(phone.profiles.Synchronize());
    phone.profiles.ClearCache();
    Wait();
    EXPECT_EQ(phone.profiles.GetLocalProfile().Name, "");
}

// His farewell is refused then: it is signed with what no longer counts.
TEST_F(AccountLifeTest, WhoIsLoggedOutByTheServiceLeavesNothingBehind) {
    for (const bool isDeleted : {false, true}) {
        DiskStorage storages[3];
        const std::string player = isDeleted ? "deleted" : "moved";
        PhoneRun phone(*service, storages[0], player + "1", player),
            second(*service, storages[1], player + "2", player), third(*service, storages[2], player + "3", player);
        for (auto* each : {&phone, &second, &third}) EXPECT_TRUE(PhoneRun::Await(each->account.DoLogin("google")));
        CallHimself(phone, "Ann");
        if (isDeleted)
            PhoneRun::Finish(phone.account.DeleteUser());
        else
            PhoneRun::Finish(phone.account.DoMigrateAccount("apple"));
        for (auto* each : {&second, &third}) {
            each->Return();
            PhoneRun::Finish(each->synchronizer.Synchronize(true));
            Wait();
            EXPECT_FALSE(each->users.HasValidUser());
            EXPECT_EQ(NameAtTheService(*each), "none");
        }
        CallHimself(second, "Bob");
        EXPECT_EQ(NameAtTheService(third), "none");
    }
}

// All phones of a player had the same secret once. After its update a game asks by itself for one of its own.
TEST_F(AccountLifeTest, AnUpdatedGameGetsASecretOfItsOwnOnce) {
    const auto device = [&] { return service->records.Get<service::Device>("one"); };
    {
        PhoneRun phone(*service, first, "one");
        phone.LogIn();
        phone.Earn(70);
        phone.Sync();
        auto user = service->records.Get<service::User>(phone.users.GetUser()->CloudId);
        auto before = device();
        user.Record.AuthSecret = std::exchange(before.Secret, {});
        service->records.Save(user.Record.Id, user);
        service->records.Save("one", before);
    }
    int aged = 0;
    for (auto& [_, text] : first.texts)
        if (const size_t at = text.find(R"("hasOwnSecret":true)"); at != text.npos) {
            text.replace(at, 19, R"("hasOwnSecret":false)");
            ++aged;
        }
    ASSERT_EQ(aged, 1);
    for (int run = 0; run < 2; ++run) {
        PhoneRun phone(*service, first, "one");
        int registered = 0;
        const On asked{phone.backend.OnRequestStarted, [&](const std::string& endpoint, const Json&) {
                           registered += endpoint == backend::CreateOrUpdateUser.path;
                       }};
        PhoneRun::Finish(phone.synchronizer.Synchronize(true));
        phone.synchronizer.Deliver();
        phone.Earn(5);
        phone.Sync();
        Wait();
        EXPECT_EQ(registered, run == 0);
        EXPECT_EQ(Told(phone), "");
        EXPECT_EQ(phone.users.GetUser()->AuthSecret, device().Secret);
        EXPECT_EQ(device().FormerSecret, "");
    }
    EXPECT_EQ(CoinsOnAFreshPhone("google"), 80);
}

TEST_F(AccountLifeTest, WhoOnlyKnowsTheNameOfAnAccountDoesNotGetIn) {
    PhoneRun phone(*service, first, "one"), thief(*service, second, "two");
    phone.LogIn();
    thief.google.token = "a guess";
    thief.LogIn();
    Wait();
    EXPECT_FALSE(thief.users.HasValidUser());
    EXPECT_TRUE(phone.users.HasValidUser());
}

TEST_F(AccountLifeTest, AnAccountOfSomebodyElseIsNotTaken) {
    PhoneRun phone(*service, first, "one"), others(*service, second, "two", "bob");
    others.google.isSignedIn = false;
    others.apple.isSignedIn = true;
    others.LogIn();
    others.Earn(9);
    others.Sync();
    phone.LogIn();
    phone.apple.name = "bob";
    EXPECT_EQ(PhoneRun::Await(phone.account.DoMigrateAccount("apple")).State,
              MigrateResult::AlreadyLoggedInToThisAccountType);
    EXPECT_TRUE(phone.account.IsLoggedInToPlatform("google"));
    EXPECT_EQ(CoinsOnAFreshPhone("apple", "bob"), 9);
    EXPECT_EQ(PhoneRun::Await(phone.account.DoMigrateAccount("google")).State,
              MigrateResult::AlreadyLoggedInToThisAccountType);
}

TEST_F(AccountLifeTest, ADeletedPlayerIsGoneEverywhereButOnHisPhone) {
    PhoneRun phone(*service, first, "one"), other(*service, second, "two");
    for (auto* each : {&phone, &other}) {
        each->LogIn();
        each->Earn(70);
        each->Sync();
    }
    PhoneRun::Finish(phone.profiles.SetProfileInformation("Ann", {.Id = "Face", .Type = "game"}));
    engine::WebOffline("/users/v2/delete");
    auto response = PhoneRun::Await(phone.account.DeleteUser());
    EXPECT_TRUE(response.logoutSucceeded && !response.deleteUserSucceeded);
    engine::WebOk();
    EXPECT_EQ(CoinsOnAFreshPhone("google"), 70);

    phone.google.isSignedIn = true;
    phone.LogIn();
    response = PhoneRun::Await(phone.account.DeleteUser());
    EXPECT_TRUE(response.logoutSucceeded && response.deleteUserSucceeded) << response.error;
    EXPECT_FALSE(phone.account.IsUserLoggedIn() || phone.profiles.HasValidLocalProfile());
    EXPECT_EQ(phone.Coins(), 70);
    PhoneRun::Finish(phone.profiles.Synchronize());
    EXPECT_FALSE(phone.profiles.HasValidLocalProfile());
    EXPECT_EQ(CoinsOnAFreshPhone("google"), 0);
    other.Return();
    PhoneRun::Finish(other.synchronizer.Synchronize(true));
    EXPECT_EQ(Told(other), "from the service google");
    response = PhoneRun::Await(phone.account.DeleteUser());
    EXPECT_FALSE(response.logoutSucceeded || response.deleteUserSucceeded);
}

TEST_F(AccountLifeTest, WhoWasLoggedOutElsewhereIsLoggedOutHereAndTold) {
    {
        PhoneRun phone(*service, first, "one");
        phone.LogIn();
        phone.apple.AccountLoggedOut.Raise();  // not the one that he plays with
        PhoneRun::Finish(phone.sync.Synchronize());
        EXPECT_TRUE(phone.users.HasValidUser());
        int leaves = 0;
        const On left{phone.account.LoggedOut, [&] { leaves += !phone.profiles.HasValidLocalProfile(); }};
        phone.google.isSignedIn = false;
        phone.google.AccountLoggedOut.Raise();
        for (int i = 0; i < 60; ++i) Application::Step(1 / 60.f);
        EXPECT_FALSE(phone.users.HasValidUser());
        EXPECT_EQ(leaves, 1) << "else he seems to be in his team";
        EXPECT_EQ(Told(phone), "natively google");
    }
    // The service asks there, and hears no.
    PhoneRun phone(*service, first, "one");
    phone.LogIn();
    site = engine::WebRequest::Serve(address, [&](const engine::WebQuestion& question) {
        return question.path.starts_with("/users/v4") ? engine::WebAnswer{.body = R"({"returnCode": -13})"}
                                                      : service->Answer(question);
    });
    phone.LogIn();
    for (int i = 0; i < 60; ++i) Application::Step(1 / 60.f);
    EXPECT_FALSE(phone.users.HasValidUser() || phone.google.isSignedIn);
    EXPECT_EQ(Told(phone), "natively google");
}

TEST_F(AccountLifeTest, WhoIsNotSignedInAnyMoreKeepsHisNameAndCanChangeIt) {
    PhoneRun phone(*service, first, "one");
    EXPECT_TRUE(PhoneRun::Await(phone.account.DoLogin("google")));
    CallHimself(phone, "Ann");
    phone.google.isSignedIn = false;
    PhoneRun::Finish(phone.synchronizer.Synchronize(true));
    EXPECT_FALSE(phone.users.HasValidUser());
    PhoneRun::Finish(phone.profiles.Synchronize());
    EXPECT_EQ(NameAtTheService(phone), "Ann");
    CallHimself(phone, "Rose");
    EXPECT_EQ(NameAtTheService(phone), "Rose");
}

TEST_F(AccountLifeTest, WhoIsDetachedKeepsHisProgressHereUntilHeMoves) {
    PhoneRun phone(*service, first, "one");
    phone.google.isSignedIn = false;
    phone.facebook.isSignedIn = true;
    phone.LogIn();
    EXPECT_TRUE(phone.account.IsInDetachedMode());
    EXPECT_FALSE(PhoneRun::Await(phone.account.DoLogout())) << "he could not come back";
    phone.account.LoggedIn.Raise();
    EXPECT_FALSE(phone.synchronizer.IsSynchronizationEnabledForUserAuthenticatedSynchronisers());
    phone.Earn(30);
    EXPECT_EQ(PhoneRun::Await(phone.account.DoMigrateAccount("google")).State, MigrateResult::Success);
    EXPECT_TRUE(phone.synchronizer.IsSynchronizationEnabledForUserAuthenticatedSynchronisers());
    phone.Sync();
    EXPECT_EQ(CoinsOnAFreshPhone("google"), 30);
}

// He could never come back to it.
TEST_F(AccountLifeTest, AnAccountThatIsRefusedInAMoveCostsNotTheOldOne) {
    PhoneRun phone(*service, first, "one");
    phone.google.isSignedIn = false;
    phone.facebook.isSignedIn = true;
    phone.LogIn();
    site = engine::WebRequest::Serve(address, [&](const engine::WebQuestion& question) {
        return question.path.starts_with("/users/v4") ? engine::WebAnswer{.body = R"({"returnCode": -13})"}
                                                      : service->Answer(question);
    });
    EXPECT_EQ(PhoneRun::Await(phone.account.DoMigrateAccount("google")).State, MigrateResult::GwsLoginFailed);
    for (int i = 0; i < 60; ++i) Application::Step(1 / 60.f);
    EXPECT_TRUE(phone.account.IsInDetachedMode());
    EXPECT_EQ(Told(phone), "");
}

TEST_F(AccountLifeTest, WhatAnotherPlayerSendsIsUsedOnceAlsoWithoutANetwork) {
    {
        PhoneRun phone(*service, first, "one");
        phone.LogIn();
        PhoneRun::Finish(phone.profiles.SetProfileInformation("Ann", {.Id = "Face", .Type = "game"}));
        service->records.Save(phone.profiles.GetLocalProfile().Id,
                              service::ReceivedItems{{{.Id = "i1", .Type = "life"}, {.Id = "i2", .Type = "life"}}});
        accounts::Inbox inbox;
        accounts::ProfileInbox received(phone.backend, phone.storage, phone.profiles, phone.synchronizer, inbox);
        PhoneRun::Finish(received.SynchronizeAndApply());
        ASSERT_EQ(inbox.GetAll().size(), 2u);
        engine::WebOffline();
        inbox.GetAll()[0]->Consume();
        inbox.Synchronize();
        EXPECT_EQ(inbox.GetAll().size(), 1u);
        for (int i = 0; i < 60; ++i) Application::Step(1 / 60.f);
        engine::WebOk();
    }
    PhoneRun phone(*service, first, "one");
    accounts::Inbox inbox;
    accounts::ProfileInbox received(phone.backend, phone.storage, phone.profiles, phone.synchronizer, inbox);
    inbox.Synchronize();
    ASSERT_EQ(inbox.GetAll().size(), 1u) << "the other one is still marked";
    EXPECT_EQ(inbox.GetAll()[0]->Id(), "i2");
    Fiber pass(received.SynchronizeAndApply());
    received.ConsumeItem("i2");  // meanwhile
    for (int i = 0; i < 60; ++i) Application::Step(1 / 60.f);
    PhoneRun::Finish(received.SynchronizeAndApply());
    EXPECT_TRUE(inbox.IsEmpty());
    EXPECT_TRUE(service->records.Get<service::ReceivedItems>(phone.profiles.GetLocalProfile().Id).Items.empty());
}

TEST_F(AccountLifeTest, WhatWasUsedDoesNotComeBackWithAListFromBefore) {
    PhoneRun phone(*service, first, "one");
    phone.LogIn();
    CallHimself(phone, "Ann");
    service->records.Save(phone.profiles.GetLocalProfile().Id, service::ReceivedItems{{{.Id = "i1", .Type = "life"}}});
    accounts::Inbox inbox;
    accounts::ProfileInbox received(phone.backend, phone.storage, phone.profiles, phone.synchronizer, inbox);
    PhoneRun::Finish(phone.synchronizer.Synchronize(true));  // what it has brought waits
    PhoneRun::Finish(received.SynchronizeAndApply());
    ASSERT_EQ(inbox.GetAll().size(), 1u);
    inbox.GetAll()[0]->Consume();
    Wait();
    PhoneRun::Finish(received.SynchronizeAndApply());
    EXPECT_TRUE(inbox.IsEmpty());
    phone.synchronizer.Deliver();
    EXPECT_TRUE(inbox.IsEmpty());
}

TEST_F(AccountLifeTest, AGiftIsNotThereAgainAfterALogout) {
    PhoneRun phone(*service, first, "one");
    EXPECT_TRUE(PhoneRun::Await(phone.account.DoLogin("google")));
    CallHimself(phone, "Ann");
    service->records.Save(phone.profiles.GetLocalProfile().Id, service::ReceivedItems{{{.Id = "i1", .Type = "life"}}});
    accounts::Inbox inbox;
    accounts::ProfileInbox received(phone.backend, phone.storage, phone.profiles, phone.synchronizer, inbox);
    PhoneRun::Finish(received.SynchronizeAndApply());
    int used = 0;
    for (int round = 0; round < 3; ++round) {
        PhoneRun::Finish(phone.account.DoLogout());
        inbox.Synchronize();
        EXPECT_TRUE(inbox.IsEmpty());
        EXPECT_TRUE(PhoneRun::Await(phone.account.DoLogin("google")));
        PhoneRun::Finish(received.SynchronizeAndApply());
        for (auto& item : inbox.GetAll()) item->Consume(), ++used;
        Wait();
    }
    EXPECT_EQ(used, 1);
}
