/*
 * Plays whole conversations between game devices and the service inside one process and checks the
 * answers, the stored records and the files left in the folder. A call goes from a TestPhone
 * through the fixture's web layer to Service::Answer, and engine::WebLose lets the service do the
 * work while the phone sees a connection error. The fixture shares `service`, `site` and `folder`;
 * Open() starts the service again on the same folder, so what is checked after it must have been
 * stored. Travel moves the service's clock in place of waiting. Tests that fork or put another
 * world in place first reset `site`, then `service`.
 */
#include "engine/base/Durations.h"
#include "service/ServiceTestTypes.h"

#include <openssl/bn.h>
#include <openssl/evp.h>
#include <openssl/rsa.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/wait.h>

#include <filesystem>

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/DateTime.h"
#include "engine/base/Digest.h"
#include "engine/scene/Object.h"
#include "game/backend/Gifts.h"
#include "game/backend/LiveContent.h"
#include "game/backend/Signature.h"
#include "game/backend/Support.h"
#include "game/content/ContentManifest.h"
#include "game/foundation/LogTestTypes.h"
#include "game/persistence/Preferences.h"
#include "game/platform/SystemInfo.h"
#include "service/Backups.h"
#include "service/Players.h"
#include "service/Publish.h"

using engine::oneDay;

using namespace service;

namespace {

// Makes a change of one dotted path on top of the version the phone believes to be current; it
// removes nothing and carries no id. Coins(1, 70) on {"in":{"x":1}} gives
// {"in":{"x":1,"it":{"Coin":70}}}: objects missing on the way are made and neighbours stay.
UserSettingsPatchParameters Coins(int version, int coins) {
    return {version, Json::Object{{"privateSettings.in.it.Coin", coins}}, Json::Object{}, ""};
}

}  // namespace

TEST_F(ServiceTest, ProgressFollowsAUserToAnotherPhone) {
    TestPhone first(*service, "one"), second(*service, "two");
    first.LogIn("ann");
    EXPECT_TRUE(first.installId.IsSet()) << "the device was registered on the way";
    // A new account has no settings at all until they are created, and asking for them is no
    // error, so the optional is simply empty.
    EXPECT_FALSE(first.Call(UserSettingsGet).result.UserSettings);
    // Creation gives version 1. The numbers in later changes count from there: Coins(1, ...) fits
    // once, and its success makes version 2.
    EXPECT_EQ(first
                  .Call(UserSettingsCreate, {{.PrivateSettings = Json::Object{{"in", Json::Object{{"x", 1}}}},
                                              .PublicSettings = Json::Object{}}})
                  .result.UserSettings->Version,
              1);
    auto reply = first.Call(UserSettingsPatch, Coins(1, 70));
    EXPECT_EQ(reply.result.UserSettings->PrivateSettings.Write(), R"({"in":{"x":1,"it":{"Coin":70}}})");

    // The service starts again before the second phone appears, so what that phone gets can't come
    // from memory.
    Open();
    second.LogIn("ann");
    EXPECT_EQ(second.user.Id, first.user.Id);
    // The second phone still names version 1 while the first has brought the progress to 2. The
    // refusal carries the settings as they stand, so a phone can catch up without another
    // question.
    reply = second.Call(UserSettingsPatch, Coins(1, 5));
    EXPECT_EQ(reply.code, ReturnCode::NotLatestVersion);
    EXPECT_EQ(reply.result.UserSettings->Version, 2);
    // One change can set and remove together. The third member names the paths to remove, with
    // `true` as a mere mark: x goes, the coins beside it stay, and level appears in the public
    // half.
    reply = second.Call(UserSettingsPatch,
                        {2, Json::Object{{"publicSettings.level", 3}}, Json::Object{{"privateSettings.in.x", true}}});
    EXPECT_EQ(reply.result.UserSettings->PrivateSettings.Write(), R"({"in":{"it":{"Coin":70}}})");
    EXPECT_EQ(reply.result.UserSettings->PublicSettings.Write(), R"({"level":3})");

    second.LogIn("bob");
    EXPECT_FALSE(second.Call(UserSettingsGet).result.UserSettings);
    // The phone is logged in as bob here, so a valid login doesn't help it to delete another user.
    EXPECT_EQ(second.Call(UserDelete, {first.user.Id}).code, ReturnCode::AuthenticatedDataNotAllowed);
    EXPECT_TRUE(first.Call(UserDelete, {first.user.Id}).WasSuccessful());
    // Deleting ends the login of the phone that asked for it. It gets a failed authentication
    // here, not empty settings.
    EXPECT_EQ(first.Call(UserSettingsGet).code, ReturnCode::AuthenticationFailed);
    // The same account name now leads to a new user without any of the former progress.
    first.LogIn("ann");
    EXPECT_FALSE(first.Call(UserSettingsGet).result.UserSettings);
}

TEST_F(ServiceTest, AnAnswerThatGotLostIsGivenAgain) {
    TestPhone phone(*service, "one");
    phone.LogIn("ann");
    phone.Call(UserSettingsCreate);
    // The patch reaches the service and is carried out; what gets lost is the answer. The version
    // 2 read below shows that.
    engine::WebLose("*/patch");
    EXPECT_EQ(phone.Call(UserSettingsPatch, Coins(1, 70)).code, ReturnCode::ClientConnectionError);
    EXPECT_EQ(phone.Call(UserSettingsGet).result.UserSettings->Version, 2) << "something else comes between";
    // The remembered answer has to outlive a restart, or a service killed at the wrong moment
    // would refuse a change it has already made.
    Open();
    // The same change again, though it names version 1 and the progress is at 2. Judged by its
    // version it would be refused; as a known repetition it gets the answer that was lost.
    const auto reply = phone.Call(UserSettingsPatch, Coins(1, 70));
    EXPECT_TRUE(reply.WasSuccessful());
    EXPECT_EQ(reply.result.UserSettings->Version, 2);
    // The phone has heard the answer now, so the same words are judged by their version and are
    // out of date.
    EXPECT_EQ(phone.Call(UserSettingsPatch, Coins(1, 70)).code, ReturnCode::NotLatestVersion) << "only once";
}

// A progress is long, and who changes it from one phone after the other would leave a copy of it with each.
TEST_F(ServiceTest, AChangeOfAProgressIsKnownAgainWithoutACopyOfIt) {
    TestPhone first(*service, "one"), second(*service, "two");
    for (auto* phone : {&first, &second}) phone->LogIn("ann");
    // 50,000 letters make a copy easy to notice: one kept answer holding them would break the
    // limit of 10,000 that is checked below.
    first.Call(UserSettingsCreate, {{.PrivateSettings = Json::Object{{"a", std::string(50'000, 'x')}}}});
    // A further call after the creation, because the sum taken below covers all kept answers, also
    // one to the creation with its 50,000 letters.
    first.Call(UserSettingsGet);
    // Holds the version the progress has after the latest successful change. `version++` in a call
    // hands over the version the change builds on and leaves the one it leads to. The rounds start
    // from 1, 2, 4 and 5, as the overtaken ones take two steps.
    int version = 1;
    // A change is known again with or without an id of its own. In the second pass the ids are
    // "his5" and "his6", so no two rounds share one.
    for (const char* id : {"", "his"}) {
        for (const bool isOvertaken : {false, true}) {
            auto change = Coins(version++, 70);
            if (*id) change.Id = id + std::to_string(version);
            engine::WebLose("*/patch");
            EXPECT_EQ(first.Call(UserSettingsPatch, change).code, ReturnCode::ClientConnectionError);
            // sum() over no rows is NULL in SQL; ifnull turns that into 0, so that stoi has a
            // number to read.
            EXPECT_LT(std::stoi(*service->file.Find("SELECT ifnull(sum(length(answer)), 0) FROM told")), 10'000);
            // What is kept for the change doesn't read as a complete answer. The settings that
            // come with the repetition below therefore have to be taken from the stored progress.
            EXPECT_FALSE(ReadStatus(Json::Parse(*service->file.Find("SELECT answer FROM told WHERE until IS NULL")))
                             .WasAnswered())
                << "the former version tells it as it stands";
            Open();
            // The other phone sends the same words, even the same id, and is logged in to the same
            // account. Repetitions are known by device, so this is judged as a new change on an
            // old version.
            EXPECT_EQ(second.Call(UserSettingsPatch, change).code, ReturnCode::NotLatestVersion) << "this isn't his";
            if (isOvertaken) EXPECT_TRUE(second.Call(UserSettingsPatch, Coins(version++, 80)).WasSuccessful());
            // If another change has come between, the first phone can't be told plain success,
            // since the progress is no longer what its change made. It gets NotLatestVersion with
            // the newest settings, and WasTaken says that its own change is in them.
            const auto reply = first.Call(UserSettingsPatch, change);
            EXPECT_EQ(reply.code, isOvertaken ? ReturnCode::NotLatestVersion : ReturnCode::NoError) << id;
            // value_or lets an answer without settings fail the comparison; reading an empty
            // optional would be undefined.
            EXPECT_EQ(reply.result.UserSettings.value_or(UserSettingsDTO()).Version, version) << id;
            EXPECT_EQ(reply.result.WasTaken, isOvertaken) << id;
        }
    }
}

TEST_F(ServiceTest, WhoIsDeletedLeavesNoAnswerThatHoldsHisProgress) {
    TestPhone lost(*service, "lost phone"), phone(*service, "one");
    for (auto* one : {&lost, &phone}) one->LogIn("ann");
    lost.Call(UserSettingsCreate, {{.PrivateSettings = Json::Object{{"a", "roses"}}}});
    // Makes sure that the answer is kept at first. Without this the last check could pass although
    // nothing had ever been there to remove.
    EXPECT_TRUE(service->file.Find("SELECT 1 FROM told WHERE answer LIKE '%roses%'"));
    engine::WebLose("*/delete");
    // The second request comes from a phone whose user is already gone. It succeeds because it is
    // known as the repetition of the one whose answer was lost.
    EXPECT_EQ(phone.Call(UserDelete, {phone.user.Id}).code, ReturnCode::ClientConnectionError);
    EXPECT_TRUE(phone.Call(UserDelete, {phone.user.Id}).WasSuccessful()) << "he hears that it was done";
    // The lost phone asks nothing more, so whatever is cleared along with later calls has to go by
    // the calls of another phone.
    for (int i = 0; i < 5; ++i) phone.Call(GetProfile);
    EXPECT_FALSE(service->file.Find("SELECT 1 FROM told WHERE answer LIKE '%roses%'"));
}

// Earlier versions have left them, each with a whole progress.
TEST_F(ServiceTest, OldAnswersOfChangesGoInTime) {
    // Writes a row as if the lost phone had asked and never come back. The question is its key
    // here, and the last column is left NULL.
    const auto leave = [&](const char* question, const char* answer) {
        service->file.Do("INSERT INTO told VALUES ('lost phone', ?, ?, 0, '', NULL)", question, answer);
    };
    // Three answers that hold settings of version 7, thus answers to changes; these have to go.
    for (const char* question : {"a", "b", "c"}) leave(question, R"({"userSettings":{"version":7},"returnCode":0})");
    // ann exists and ben doesn't. The two answers to a creation, both of version 1, differ in just
    // that: the one for ann stays, the one for ben goes. The gift holds no settings and stays too.
    service->records.Save("ann", User());
    leave("created", R"({"userSettings":{"version":1,"userId":"ann"},"returnCode":0})");
    leave("created by who is gone", R"({"userSettings":{"version":1,"userId":"ben"},"returnCode":0})");
    leave("gift", R"({"gift":{"id":"7"},"returnCode":0})");
    TestPhone phone(*service, "one");
    // Old answers go along with ordinary calls, a few at a time. A new name in each call keeps it
    // from being taken for a repetition of the one before.
    for (int i = 0; i < 10; ++i) phone.Call(CreateProfile, {.UserName = fmt::format("Ann {}", i)});
    std::string left;
    service->file.Each("SELECT question FROM told WHERE device = 'lost phone' ORDER BY question",
                       [&](const engine::Row& row) { left += row.Text(0) + " "; });
    EXPECT_EQ(left, "created gift ");
}

TEST_F(ServiceTest, AWorldOfAnEarlierVersionKnowsWhatItHasAnswered) {
    TestPhone phone(*service, "one");
    phone.LogIn("ann");
    phone.Call(UserSettingsCreate);
    // Leaves an unheard answer behind, which has to survive the rebuilding of the tables.
    engine::WebLose("*/patch");
    phone.Call(UserSettingsPatch, Coins(1, 70));
    const auto hasLongKeys = [&] {
        return service->file.Find("SELECT 1 FROM pragma_table_list WHERE name IN ('record', 'told') AND wr");
    };
    for (const char* table : {"record", "told"}) {
        // The statement has to be read before the renaming, because SQLite rewrites the stored
        // text with the new name. It is then run again with WITHOUT ROWID added, the rows are
        // copied over, and the renamed table is dropped.
        const auto made = service->file.Find("SELECT sql FROM sqlite_schema WHERE name = ?", table);
        service->file.Do(fmt::format("ALTER TABLE {} RENAME TO later", table));
        service->file.Do(*made + " WITHOUT ROWID");
        service->file.Do(fmt::format("INSERT INTO {} SELECT * FROM later", table));
        service->file.Do("DROP TABLE later");
    }
    EXPECT_TRUE(hasLongKeys());
    service->file.Do("UPDATE told SET answer = ''");  // one of them has kept none to a change
    // Opening turns both tables into ones with a rowid. The rows must come along, or the
    // repetition below would be refused as out of date.
    Open();
    EXPECT_FALSE(hasLongKeys());
    EXPECT_EQ(phone.Call(UserSettingsPatch, Coins(1, 70)).result.UserSettings.value_or(UserSettingsDTO()).Version, 2);
    EXPECT_EQ(phone.Call(UserSettingsPatch, Coins(1, 70)).code, ReturnCode::NotLatestVersion) << "only once";
}

// The same words are a new wish once the device has changed its mind, or much later.
TEST_F(ServiceTest, ALostAnswerStandsForNothingElse) {
    TestPhone phone(*service, "one"), other(*service, "two");
    phone.Call(CreateProfile, {.UserName = "Ann"});
    // Makes one call whose answer is lost. WebOk comes last, so that the calls after it get their
    // answers again.
    auto lose = [&](const char* path, auto call) {
        engine::WebLose(path);
        call();
        engine::WebOk();
    };
    // Rose, Thorn, Rose: if the third request were taken for a repetition of the first, it would
    // get the old answer and the name would stay Thorn.
    lose("/profile/*", [&] { phone.Call(UpdateProfile, {.UserName = "Rose"}); });
    phone.Call(UpdateProfile, {.UserName = "Thorn"});
    phone.Call(UpdateProfile, {.UserName = "Rose"});
    EXPECT_EQ(phone.Call(GetProfile).result.Profile->UserName, "Rose");

    phone.LogIn("ann");
    other.LogIn("ann");
    lose("/profile/*", [&] { phone.Call(UpdateProfile, {.UserName = "Lily"}); });
    other.Call(UpdateProfile, {.UserName = "Thorn"});
    // In between another phone has changed the name, and this phone has asked for nothing else.
    // After an hour the same words have to be carried out again and not answered from memory.
    service->Travel(3600);
    phone.Call(UpdateProfile, {.UserName = "Lily"});
    EXPECT_EQ(phone.Call(GetProfile).result.Profile->UserName, "Lily");

    // The lost login as eve is followed by bob and a logout. The second login as eve must be a
    // real one: an old answer would leave the phone with a login that has ended, and creating
    // settings would fail.
    lose("/users/v4/*", [&] { other.LogIn("eve"); });
    other.LogIn("bob");
    other.Call(LogoutFromDeviceUser);
    other.LogIn("eve");
    EXPECT_TRUE(other.Call(UserSettingsCreate).WasSuccessful());
}

// Both sides are killed at any moment. The phone asks again for what it has not heard of, and gets it once.
TEST_F(ServiceTest, AKillGivesNothingTwice) {
    // Both must be closed before the fork: an open SQLite connection must not be carried into a
    // child process, and each life opens the world and serves the address itself.
    site.reset();
    service.reset();
    // A counter in memory shared by parent and child. An ordinary variable would be copied at the
    // fork, and the parent would never see the child's progress.
    auto* done =
        new (mmap(nullptr, sizeof(std::atomic<int>), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0))
            std::atomic<int>;
    // One life of phone and service on the same folder. The order of the members matters: the site
    // answers through `world` and the phone uses both, and destruction runs backwards, so the site
    // stops before the world goes. The lambda holds `this`, so a Run must stay where it was made.
    struct Run {
        std::shared_ptr<persistence::Preferences> preferences;
        std::unique_ptr<Service> world;
        std::shared_ptr<void> site;
        TestPhone phone;
        explicit Run(const std::string& folder)
            : preferences(std::make_shared<persistence::Preferences>(folder + "/phone")),
              world(OpenWorld(folder)),
              site(WebRequest::Serve(address, [this](auto& question) { return world->Answer(question); })),
              phone(*world, "one", preferences) {}
        // The number of coins the phone has heard of. As settings start at version 1 and each coin
        // adds one, the service is at version Known() + 1 when nothing is on its way.
        int Known() const { return preferences->GetInt("Known"); }
        void Gain() {  // one coin more than the phone knows of
            // With Known() at 4 this asks for coin 5 on version 5 and expects version 6. A phone
            // killed before it kept the answer still knows 4 and so sends exactly the same words,
            // which lets the service see the repetition.
            const auto reply = phone.Call(UserSettingsPatch, Coins(Known() + 1, Known() + 1));
            ASSERT_TRUE(reply.WasSuccessful()) << Known() << " " << reply.errorInfo;
            ASSERT_EQ(reply.result.UserSettings->Version, Known() + 2);
            // Written after the service has answered, so the phone may lag behind by one coin but
            // can't be ahead.
            preferences->SetInt("Known", Known() + 1);
            Application::Step(1);  // at its end the phone has kept it
        }
        // In a later life the settings exist already, so the answer to the creation isn't looked
        // at.
        void LogIn() {
            phone.LogIn("ann");
            phone.Call(UserSettingsCreate);
            Application::Step(1);  // it has kept who it is
        }
    };
    std::mt19937 random(7);
    int known = 0;
    // A failed ASSERT inside Gain leaves just Gain, so the loops ask HasFailure themselves.
    for (int kill = 0; kill < 30 && !HasFailure(); ++kill) {
        *done = -1;
        // -1 stands for a child that isn't ready. It writes 0 once it is logged in, and the parent
        // waits for that, so the kill falls among the gains and not into the start.
        const pid_t child = fork();
        if (child == 0) {
            Run run(folder);
            run.LogIn();
            // Goes on until the kill, unless a check fails.
            for (*done = 0; !HasFailure(); ++*done) run.Gain();
            // Leaves without running destructors or the test framework's own end, which belong to
            // the parent.
            _exit(0);
        }
        while (*done < 0) usleep(50);
        // Up to 2 ms more, so that the kill hits a different step from round to round.
        usleep(random() % 2000);
        ::kill(child, SIGKILL);
        // The child must be gone, and its locks on the database with it, before the parent opens
        // the same folder.
        waitpid(child, nullptr, 0);

        Run run(folder);
        run.phone.LogIn("ann");
        // Version minus one is the number of coins the service has given.
        const int served = run.phone.Call(UserSettingsGet).result.UserSettings->Version - 1;
        // The service is one ahead if the kill came after it had stored the coin and before the
        // phone had kept the answer. Any other difference means a coin lost or given twice.
        ASSERT_TRUE(served == run.Known() || served == run.Known() + 1) << served << " " << run.Known();
        // Either repeats the coin that was on its way or asks for the next. If the service gave
        // the repeated one again, the version would be one too high for the check in Gain.
        run.Gain();
        known = run.Known();
    }
    // The parent gains one coin in each of 30 rounds, so this holds even if no child got as far as
    // one.
    EXPECT_GE(known, 30);
    munmap(done, sizeof(*done));
}

TEST_F(ServiceTest, WhatIsNotSignedForThisMomentIsRefused) {
    TestPhone phone(*service, "one");
    EXPECT_EQ(phone.Call(CreateProfile, {.UserName = "Rose"}).result.Profile->UserName, "Rose");
    // `last` is the question just sent, with its signature, so it can be sent again unchanged or
    // altered.
    const WebQuestion create = last;
    EXPECT_EQ(Ask(create), ReturnCode::AuthenticationFailedInvalidNonce) << "a replay";
    WebQuestion changed = create;
    // The signature was made over the old body. The next case keeps the body and changes the path,
    // which the signature covers as well.
    changed.body.replace(changed.body.find("Rose"), 4, "Thorn");
    EXPECT_EQ(Ask(changed), ReturnCode::AuthenticationFailed);
    changed = create;
    changed.path = "/profile/v1/update";
    EXPECT_EQ(Ask(changed), ReturnCode::AuthenticationFailed);
    changed.headers.clear();
    EXPECT_EQ(Ask(changed), ReturnCode::AuthenticationFailed);
    // Unsigned and malformed in different ways: empty, a list, a context that is a number, no
    // JSON, an empty device. Each has to be answered with an error code, which is below zero, and
    // must not end the service.
    for (const char* text : {"", "[]", "{\"context\":7}", "no JSON", "{\"context\":{\"deviceUid\":\"\"}}"}) {
        changed.body = text;
        EXPECT_LT(static_cast<int>(Ask(changed)), 0) << text;
    }
    // 100 << 20 is 104,857,600 bytes. This is refused by its size with an HTTP status, so the test
    // asks Answer itself and not Ask, which gives the code of the body.
    changed.body = std::string(100 << 20, 'x');
    EXPECT_EQ(service->Answer(changed).status, 413);
    changed.path = "/nowhere";
    changed.body = "{}";
    EXPECT_EQ(service->Answer(changed).status, 404);
    // None of the altered requests has changed the name.
    EXPECT_EQ(phone.Call(GetProfile).result.Profile->UserName, "Rose");
}

TEST_F(ServiceTest, NobodyComesToWhatIsAnothers) {
    TestPhone ann(*service, "one"), eve(*service, "two");
    ann.LogIn("ann");
    ann.Call(UserSettingsCreate);
    ann.Call(UserSettingsPatch, Coins(1, 777));
    const auto logIn = [&](const char* token) {
        return eve.Call(CreateOrUpdateUser, {{.AccessToken = token, .ExternalId = "ann", .AccountType = "google"}});
    };
    // An account name is no secret; without a token that proves it, the name opens nothing.
    for (auto* token : {"", "guess"}) EXPECT_FALSE(logIn(token).WasSuccessful()) << "she knows only the account's name";
    eve.LogIn("eve");
    // Her own secret is genuine but belongs to her user. Below it is sent with ann's id, followed
    // by no secret and by a guessed one.
    const std::string own = eve.user.AuthSecret;
    eve.user.Id = ann.user.Id;
    for (auto& secret : {own, std::string(), std::string("guess")}) {
        eve.user.AuthSecret = secret;
        const auto reply = eve.Call(UserSettingsGet);
        EXPECT_FALSE(reply.result.UserSettings) << secret;
        // ann's progress is at version 2, so Coins(2, 0) would fit. The refusal can't be due to
        // the version.
        EXPECT_FALSE(eve.Call(UserSettingsPatch, Coins(2, 0)).WasSuccessful()) << secret;
    }
    EXPECT_EQ(eve.Call(UserDelete, {ann.user.Id}).code, ReturnCode::AuthenticatedDataNotAllowed);
    EXPECT_EQ(ann.Call(UserSettingsGet).result.UserSettings->PrivateSettings["in"]["it"]["Coin"].Int(), 777);
}

TEST_F(ServiceTest, ARenewedTokenLogsNobodyOutAndNobodyElseIn) {
    TestPhone own(*service, "one"), other(*service, "two");
    own.LogIn("ann");
    // The same account name with a token the service has not seen before. Nothing but the phone's
    // present login can vouch for it.
    const auto renew = [](TestPhone& phone) {
        return phone.Call(CreateOrUpdateUser,
                          {{.AccessToken = "renewed", .ExternalId = "ann", .AccountType = "google"}});
    };
    EXPECT_EQ(renew(own).result.User.Id, own.user.Id);
    // This phone takes over ann's id without ever having logged in as her. The id alone must not
    // make a new token count.
    other.user.Id = own.user.Id;
    EXPECT_FALSE(renew(other).WasSuccessful()) << "nothing proves that it is hers";
    other.LogIn("ann");
    EXPECT_EQ(other.user.Id, own.user.Id) << "what she has shown first still does";
    // After the logout the phone has no login left to vouch for the new token.
    own.Call(LogoutFromDeviceUser);
    EXPECT_FALSE(renew(own).WasSuccessful()) << "somebody else may have this phone now";
}

TEST_F(ServiceTest, EachOfHisAccountsIsRenewedWhereHeHasLoggedInWithIt) {
    TestPhone phone(*service, "one"), other(*service, "two");
    phone.LogIn("ann");
    // Moves the user from the google account "ann" to an apple account of another name. Both names
    // lead to the same user afterwards, as the login of the other phone shows.
    const auto apple = [&](const char* token) {
        return phone
            .Call(CreateOrUpdateUser, {{.AccessToken = token,
                                        .ExternalId = "ann at home",
                                        .MigrateFromExternalId = "ann",
                                        .AccountType = "apple"}})
            .result.User;
    };
    phone.user = apple("his");
    other.LogIn("ann");
    EXPECT_EQ(other.user.Id, phone.user.Id);
    // A renewed token for the second account. It is accepted here because this phone has logged in
    // with that account.
    EXPECT_EQ(apple("renewed").Id, phone.user.Id);
}

TEST_F(ServiceTest, WhoHasNotHeardThatHisOtherPhonesAreLoggedOutStaysLoggedIn) {
    // Two requests that log out the user's other phones: the same account with the flag set, and a
    // move to another account.
    const UserInformationDTO same{.AccessToken = "his", .ExternalId = "ann", .AccountType = "google"},
        moved{.AccessToken = "his", .ExternalId = "at home", .MigrateFromExternalId = "ann", .AccountType = "apple"};
    for (auto& wanted : {CreateOrUpdateUserParameters{same, true}, CreateOrUpdateUserParameters{moved}}) {
        TestPhone phone(*service, "one"), other(*service, "two");
        phone.LogIn("ann");
        other.LogIn("ann");
        engine::WebLose("/users/v4/*");
        // The request is carried out but the phone keeps the login data it had. They must still
        // work, or a lost answer would lock out the phone that asked.
        phone.Call(CreateOrUpdateUser, wanted);
        engine::WebOk();
        EXPECT_TRUE(phone.Call(UserSettingsGet).WasSuccessful()) << wanted.User.AccountType;
        // Shows that the request did take effect, for the other phone is logged out.
        EXPECT_FALSE(other.Call(UserSettingsGet).WasSuccessful()) << wanted.User.AccountType;
    }
}

// A world from before each login had a secret of its own, and games that know no other than the user's.
TEST_F(ServiceTest, WhoHasLoggedInWithTheUsersSecretGoesOn) {
    TestPhone phone(*service, "one"), other(*service, "two");
    auto user = [&] { return service->records.Get<User>(phone.user.Id); };
    // Puts both phones into the former state: the device's record has no secret, the phone sends
    // the user's, and below the user's record gets the same one. Without that last step both
    // phones would be refused.
    for (auto* each : {&phone, &other}) {
        each->LogIn("ann");
        auto device = service->records.Get<Device>(each->backend.deviceUid);
        device.Secret.clear();
        service->records.Save(each->backend.deviceUid, device);
        each->user.AuthSecret = "the user's";
    }
    auto before = user();
    before.Record.AuthSecret = "the user's";
    service->records.Save(phone.user.Id, before);
    const auto isIn = [](TestPhone& phone) { return phone.Call(UserSettingsGet).WasSuccessful(); };
    EXPECT_TRUE(isIn(phone) && isIn(other));

    // Kept in order to play a game that was killed after the login but before it had stored the
    // new secret.
    const CloudUserDTO former = phone.user;
    phone.LogIn("ann");
    const CloudUserDTO own = phone.user;
    EXPECT_NE(own.AuthSecret, former.AuthSecret);
    phone.user = former;
    EXPECT_TRUE(isIn(phone)) << "it was killed before it had kept the new one";
    // A further login hands out the same secret as before, so a phone that missed the first answer
    // ends up with the one the service expects.
    phone.LogIn("ann");
    EXPECT_EQ(phone.user.AuthSecret, own.AuthSecret);
    EXPECT_TRUE(isIn(phone));
    phone.user = former;
    // The phone has used its own secret by now, and from then on the user's no longer opens this
    // device. The other phone has not logged in again and goes on with the user's.
    EXPECT_FALSE(isIn(phone));
    EXPECT_TRUE(isIn(other));
}

// Acts as the provider: makes a key, publishes its public half in the service's folder and signs
// tokens with it. Forgeries that each differ in one respect must fail where the proper token
// passes.
TEST_F(ServiceTest, WhoeverBringsATokenThatTheProviderHasSignedIsHe) {
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(EVP_RSA_gen(2048), EVP_PKEY_free),
        another(EVP_RSA_gen(2048), EVP_PKEY_free);
    // A key set gives RSA numbers as big-endian bytes in base64url, which is what BN_bn2bin and
    // ToBase64Url yield. OpenSSL allocates the number because `value` starts as null, so it is
    // freed here.
    const auto number = [&](const char* name) {
        BIGNUM* value = nullptr;
        EVP_PKEY_get_bn_param(key.get(), name, &value);
        std::string bytes(static_cast<size_t>(BN_num_bytes(value)), '\0');
        BN_bn2bin(value, reinterpret_cast<unsigned char*>(bytes.data()));
        BN_free(value);
        return Json(engine::ToBase64Url(bytes));
    };
    const Json published = Json::Object{{"kid", "1"}, {"kty", "RSA"}, {"n", number("n")}, {"e", number("e")}};
    // An entry with another kid and no key in it stands first, so the service has to choose by kid
    // and must not stumble over the first entry.
    const Json provider = Json::Object{
        {"issuer", "provider"}, {"audience", "garden"}, {"keys", Json::Array{Json::Object{{"kid", "0"}}, published}}};
    // Written while the service is running; the logins below have to follow it without a restart.
    Files::Write(folder + "/sign-in.json", Json(Json::Object{{"google", provider}}).Write());

    // Builds header.claims.signature. `changed` overwrites single claims after the defaults are
    // set, so a case differs from the good token in just what it names. `algorithm` changes the
    // header alone; the signature is still made with SHA-256 and the signer's key.
    const auto token = [&](EVP_PKEY* signer, Json::Object changed = {}, const char* algorithm = "RS256") {
        Json claims = Json::Object{{"iss", "provider"},
                                   {"aud", "garden"},
                                   {"sub", "ann"},
                                   {"exp", service->Now() + 60},
                                   {"iat", service->Now()}};
        for (auto& [name, value] : changed) claims[name] = value;
        const Json head = Json::Object{{"alg", algorithm}, {"kid", "1"}};
        const std::string words = engine::ToBase64Url(head.Write()) + "." + engine::ToBase64Url(claims.Write());
        // A signature by a 2048-bit key has 2048 / 8 = 256 bytes. `length` tells OpenSSL the room
        // there is and receives what was written.
        std::string signature(256, '\0');
        size_t length = signature.size();
        const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> digest(EVP_MD_CTX_new(), EVP_MD_CTX_free);
        EVP_DigestSignInit(digest.get(), nullptr, EVP_sha256(), nullptr, signer);
        EVP_DigestSign(digest.get(), reinterpret_cast<unsigned char*>(signature.data()), &length,
                       reinterpret_cast<const unsigned char*>(words.data()), words.size());
        return words + "." + engine::ToBase64Url(signature);
    };
    const auto logIn = [](TestPhone& phone, const std::string& with) {
        return phone.Call(CreateOrUpdateUser, {{.AccessToken = with, .ExternalId = "ann", .AccountType = "google"}});
    };
    TestPhone first(*service, "one"), second(*service, "two"), eve(*service, "three");
    const std::string good = token(key.get());
    // In order: no token at all, three parts without sense, a cut-off signature (the last dot
    // stays), a foreign key, the algorithm "none", a foreign issuer, a foreign audience, another
    // person, and one that ran out a second ago.
    const std::string forged[] = {"his",
                                  "a.b.c",
                                  good.substr(0, good.rfind('.') + 1),
                                  token(another.get()),
                                  token(key.get(), {}, "none"),
                                  token(key.get(), {{"iss", "another"}}),
                                  token(key.get(), {{"aud", "another game"}}),
                                  token(key.get(), {{"sub", "eve"}}),
                                  token(key.get(), {{"exp", service->Now() - 1}})};
    for (auto& one : forged) EXPECT_FALSE(logIn(eve, one).WasSuccessful()) << one;
    const std::string user = logIn(first, good).result.User.Id;
    EXPECT_FALSE(user.empty());
    // The other `iat` makes this a different text with the same subject. It finds the same user,
    // so a person is known by the subject and not by the token he brought first.
    EXPECT_EQ(logIn(second, token(key.get(), {{"iat", 1}})).result.User.Id, user) << "with another token of his";
    // The same forgeries again, as there is now an account behind the name that they could open.
    for (auto& one : forged) EXPECT_FALSE(logIn(eve, one).WasSuccessful()) << one;
}

TEST_F(ServiceTest, GivesNoFileButWhatWasPublished) {
    // Something is published, so the refusals below don't come merely from an empty folder; at the
    // end this file is fetched to show that the path works.
    Files::Write(folder + "/content/open", "for all");
    for (auto* place : {"/bundles/", "/letters/"})
        for (auto* up : {"", "../", "..%2f", "%2e%2e/", "..\\", "....//", "/", "open/../../", "../../../../../../"})
            for (auto* name : {"world.db", "key.pem", "game-settings", "etc/passwd"}) {
                // Goes to Answer directly, for a web client might tidy up the dots before sending.
                // Two places, nine ways up and four names make 72 paths.
                const std::string path = fmt::format("{}{}{}", place, up, name);
                EXPECT_NE(service->Answer({.method = "GET", .path = path}).status, 200) << path;
            }
    EXPECT_EQ(service->Answer({.method = "GET", .path = "/bundles/open"}).body, "for all");
}

TEST_F(ServiceTest, GiftsAreGivenOnce) {
    TestPhone phone(*service, "one"), other(*service, "two");
    phone.LogIn("ann");
    other.LogIn("ann");
    // Bought for the device "one", not for the account. That decides what is left after the
    // account is deleted.
    service->BuyOnTheWeb("one", "CoinPack1");
    service->BuyOnTheWeb("one", "CoinPack2");
    auto products = phone.Call(WebshopGetProducts).result.Products;
    ASSERT_EQ(products.size(), 2u);
    EXPECT_EQ(phone.Call(WebshopRedeemProducts, {{products[0]}}).result.RedeemedCount, 1);
    // The same product asked for by another phone of the same account: no error, just a count of
    // 0.
    EXPECT_EQ(other.Call(WebshopRedeemProducts, {{products[0]}}).result.RedeemedCount, 0);
    EXPECT_EQ(phone.Call(WebshopGetProducts).result.Products.at(0).ProductId, "CoinPack2");
    EXPECT_EQ(phone.Call(EngagementRewardGet, {"nothing"}).code, ReturnCode::NotFound);
    EXPECT_EQ(phone.Call(EmailSubscriptionsSubscribe, {"news", "nobody"}).code, ReturnCode::ValidationError);
    EXPECT_TRUE(phone.Call(EmailSubscriptionsSubscribe, {"news", "ann@home"}).WasSuccessful());
    EXPECT_TRUE(phone.Call(UserDelete, {phone.user.Id}).WasSuccessful());
    // The login ended with the user, so the phone goes on without one. CoinPack2, which was not
    // redeemed, is still offered to the device.
    phone.user = {};
    EXPECT_EQ(phone.Call(WebshopGetProducts).result.Products.size(), 1u) << "what he has paid for stays on his phone";
}

// Else one phone puts thousands of strangers there.
TEST_F(ServiceTest, TheLatestAddressOfAPhoneIsOnTheList) {
    TestPhone phone(*service, "one");
    for (const char* address : {"eve@home", "an@home", "ann@home"})
        EXPECT_TRUE(phone.Call(EmailSubscriptionsSubscribe, {"news", address}).WasSuccessful());
    // group_concat would join several addresses with commas, so this text alone proves that one
    // record is left and that it is the last.
    EXPECT_EQ(service->file.Find("SELECT group_concat(text ->> 'address') FROM record WHERE type = 'Subscription'"),
              "ann@home");
}

// The phone asks again until it has heard the answer, however late: after a night, or once the player has logged in.
TEST_F(ServiceTest, WhatWasPaidForWaitsForWhoeverClaimedIt) {
    // First a phone that was logged in when it claimed the product, then one that logs in between
    // the claim and its repetition. The names carry the flag, so the two rounds share neither
    // devices nor accounts.
    for (const bool logsIn : {false, true}) {
        TestPhone phone(*service, fmt::format("one {}", logsIn)), other(*service, fmt::format("two {}", logsIn));
        const std::string ann = fmt::format("ann {}", logsIn);
        if (!logsIn) phone.LogIn(ann);
        service->BuyOnTheWeb(phone.backend.deviceUid, "CoinPack1");
        const auto products = phone.Call(WebshopGetProducts).result.Products;
        ASSERT_EQ(products.size(), 1u);
        engine::WebLose("*/redeem-products");
        // The service has given the product, but the phone doesn't know it.
        phone.Call(WebshopRedeemProducts, {products});
        engine::WebOk();
        if (logsIn) phone.LogIn(ann);
        other.LogIn(ann);
        EXPECT_EQ(other.Call(WebshopRedeemProducts, {products}).result.RedeemedCount, 0)
            << "it is on its way to the first";
        // A day is longer than the hour after which ALostAnswerStandsForNothingElse expects the
        // same words to be a new wish. So the claim itself has to know which phone it belongs to,
        // also across a restart.
        service->Travel(oneDay);
        Open();
        EXPECT_EQ(phone.Call(WebshopRedeemProducts, {products}).result.RedeemedCount, 1) << logsIn;
    }
}

// Two builds follow each other; both have a pond, which differs.
TEST_F(ServiceTest, InstalledGamesGetWhatANewerBuildShows) {
    const std::string build = folder + "/build";
    // Lays out a whole build in the folder, publishes it and returns the file name of its pond.
    // `pond` goes into the pond's bundle and the id of a task, so two calls give builds that
    // differ in these and agree in the texts.
    auto publish = [&](const std::string& pond) {
        engine::PackBundle(build + "/bundles/Pond.assetbundle", {{"Pond.txt", pond}});
        engine::PackBundle(build + "/bundles/" + content::BundleLocator::EmbeddedBundle,
                           {{"Tasks.txt", "Mend it"},
                            {"TaskInfoDatabase.json", fmt::format(R"({{"tasks": [{{"ID": "Main/1/{}"}}]}})", pond)}});
        // The name holds the first 16 hex digits of the bundle's SHA-256. Another content gets
        // another name, and the file of the former build can stay beside it.
        const std::string file =
            fmt::format("Pond.{}.assetbundle",
                        engine::ToHex(engine::Sha256(*Files::Read(build + "/bundles/Pond.assetbundle"))).substr(0, 16));
        Files::Write(
            build + "/resources/AutomaticAssetBundleUrlDatabase.json",
            fmt::format(R"({{"class": "AssetBundleUrlDatabase", "entries": [{{"AssetId": 7, "Filename": "{}"}}]}})",
                        file));
        Files::Write(build + "/resources/Localization/Texts.json", R"({"Play": {"DE": "Spielen"}})");
        Files::Write(build + "/resources/Mainleveldatabase.json", "{}");
        Files::Write(build + "/resources/Tutorials/001.json", "Tap it");
        // The content of each of these files is its own path, which lets the check of the bundle
        // compare text and path without a table.
        for (auto* file : {"MergeBoard/Pieces.json", "MergeBoard/Objectives.json", "MergeBoard/Board.json",
                           "Atlases/Merge.json", "Atlases/Merge.texture"})
            Files::Write(build + "/resources/" + file, file);
        Files::SetAssetFolder(build);
        // Comes after the change of folder and before Publish, so that resources are read from
        // this build and not from what was loaded before.
        engine::Resources::Reset();
        Publish(folder);
        return file;
    };
    const std::string first = publish("small");
    EXPECT_THROW(Publish(folder + "/misspelt"), std::runtime_error) << "no game would hear of it";
    // The text has the placeholder {0} and its translation {1}, which would have nothing to show.
    // The next publish writes the file anew, so the bad text doesn't stay.
    Files::Write(build + "/resources/Localization/Texts.json", R"({"Level {0}": {"DE": "Level {1}"}})");
    EXPECT_THROW(Publish(folder), std::runtime_error) << "nobody can read that";
    TestPhone phone(*service, "one");
    const auto before = phone.Call(AssetBundlesGet).result;
    // Main, LocalizedTranslations, ContentManifest and MergeBoardEngineAssets. The pond is not
    // among them; games find it through the url database in the manifest.
    EXPECT_EQ(before.AssetBundles->size(), 4u);
    EXPECT_EQ(phone.Call(AssetBundlesGet, {before.Version}).code, ReturnCode::NoErrorAlreadyLatestVersion);
    EXPECT_TRUE(before.AssetBundles->at("Main").Filename.starts_with(
        fmt::format("Main_levels_{}_", platform::SystemInfo::GetVersionCode())));
    // Two kinds of remains of a publish that was interrupted, with and without an ending. The next
    // one has to clear both away.
    const std::string half = folder + "/content/Main.new";
    for (const char* end : {"", ".x7Ffa2"}) Files::Write(half + end, "of one that was killed");
    foundation::LogLines log;
    const std::string second = publish("large");
    EXPECT_TRUE(log.Text().contains("The task Main/1/small is gone")) << log.Text();
    EXPECT_TRUE(Files::List(folder + "/content", "*.new*").empty());
    const auto after = phone.Call(AssetBundlesGet).result;
    // The texts are the same in both builds, so their address stays and a game need not fetch them
    // again. The manifest names the new pond, so its address changes.
    EXPECT_EQ(after.AssetBundles->at("LocalizedTranslations").URL,
              before.AssetBundles->at("LocalizedTranslations").URL);
    EXPECT_NE(after.AssetBundles->at("ContentManifest").URL, before.AssetBundles->at("ContentManifest").URL);
    TestPhone old(*service, "old");
    // Gives this phone another version code than the one the content was published for, and it is
    // offered nothing.
    old.backend.AddContext("versionCode", [] { return "1"; });
    EXPECT_TRUE(old.Call(AssetBundlesGet).result.AssetBundles->empty()) << "it would refuse what it doesn't know";
    // Lowers the version in the published file by one, so that the phone is now newer than the
    // content. It gets an empty list in this direction too.
    const std::string published = folder + "/content/" + PublishedContent::file;
    auto older = JsonSerializer::Decode<PublishedContent>(*Files::Read(published)).value();
    --older.Version;
    Files::Write(published, JsonSerializer::Encode(older));
    EXPECT_TRUE(phone.Call(AssetBundlesGet).result.AssetBundles->empty()) << "it has newer content of its own";

    // Fetches as a game does; without a range the header is sent with an empty value, which has to
    // mean the whole file.
    auto get = [&](const std::string& name, const std::string& range = {}) {
        return service->Answer({"GET", "/bundles/" + name, {{"range", range}}});
    };
    Files::Write(folder + "/got", get(after.AssetBundles->at("ContentManifest").Filename).body);
    const auto manifest = engine::Bundle::Open(folder + "/got");
    ASSERT_TRUE(manifest);
    EXPECT_EQ(manifest->ReadFile("Tasks", ".txt"), "Mend it");
    EXPECT_TRUE(manifest->ReadFile("AssetBundleUrlDatabase", ".json")->contains(second));
    // The bundle has to be let go before the same file is overwritten with the next one.
    manifest->Unload(true);
    Files::Write(folder + "/got", get(after.AssetBundles->at("Main").Filename).body);
    const auto levels = engine::Bundle::Open(folder + "/got");
    ASSERT_TRUE(levels);
    EXPECT_EQ(levels->ReadFile("Tutorials/001", ".json"), "Tap it") << "what a level explains goes by its place";
    levels->Unload(true);

    Files::Write(folder + "/got", get(after.AssetBundles->at("MergeBoardEngineAssets").Filename).body);
    const auto fair = engine::Bundle::Open(folder + "/got");
    ASSERT_TRUE(fair);
    for (auto& [path, text] : fair->ReadAll()) EXPECT_EQ(text, path);
    // Five files went in, but Atlases/Merge.json and Atlases/Merge.texture share a name without
    // the ending, so the list has four.
    EXPECT_EQ(fair->List().size(), 4u) << "the atlas and its page have one name";
    fair->Unload(true);

    // The pond of the first build is still served after the second was published. Both the folder
    // in front and the query behind the name are accepted.
    const std::string whole = get("garden/" + first + "?a=b").body;  // a game may still be fetching it
    EXPECT_GT(whole.size(), 100u);
    EXPECT_EQ(get(first, "bytes=70-").body, whole.substr(70));
    // A range that starts at the size lies one past the last byte, so there is nothing to give and
    // the status is 416.
    EXPECT_EQ(get(first, fmt::format("bytes={}-", whole.size())).status, 416);
    for (const char* name : {"", "../world.db", "..%2Fworld.db", "world.db"}) EXPECT_EQ(get(name).status, 404) << name;
    // The asset folder and the resources belong to the whole process; later tests would otherwise
    // read from this build.
    Files::SetAssetFolder("");
    engine::Resources::Reset();
}

TEST_F(ServiceTest, SettingsChangeForAllGames) {
    TestPhone phone(*service, "one");
    // Nothing has been changed yet, so a phone that names version 5 has nothing to fetch.
    EXPECT_EQ(phone.Call(ConfigurationGetModified, {5}).code, ReturnCode::NoErrorAlreadyLatestVersion);
    service->Configure("LivesConfig", Json::Object{{"maxLives", 7}});
    const Json first = phone.Call(ConfigurationGetModified, {5}).result.Configuration;
    EXPECT_EQ(first["LivesConfig"]["maxLives"].Int(), 7);
    EXPECT_GT(first["LivesConfig"]["LifeRegenerationTime"].Int(), 0) << "games replace the whole module";
    const int version = static_cast<int>(first["Version"].Int());
    EXPECT_EQ(phone.Call(ConfigurationGetModified, {version}).code, ReturnCode::NoErrorAlreadyLatestVersion);
    service->Configure("LivesConfig", Json::Object{{"maxLives", 8}});
    EXPECT_TRUE(phone.Call(ConfigurationGetModified, {version}).result.Configuration.IsObject());
    const auto changed = service->records.Get<ChangedConfiguration>("");
    // Without the record the service is back at the packaged settings, while the phone knows a
    // version from later. It still has to get them, or it would keep the 7 for good; maxLives
    // below 7 shows that they are the packaged ones.
    service->records.Delete<ChangedConfiguration>("");  // the world has gone back to a copy
    const Json former = phone.Call(ConfigurationGetModified, {version}).result.Configuration;
    EXPECT_LT(former["LivesConfig"]["maxLives"].Int(), 7);
    EXPECT_EQ(phone.Call(ConfigurationGetModified, {static_cast<int>(former["Version"].Int())}).code,
              ReturnCode::NoErrorAlreadyLatestVersion);
    service->records.Save("", changed);
    // A misspelt module and a value that is no object are refused, so that a slip can't take
    // effect unnoticed. The 8 from before is untouched.
    EXPECT_THROW(service->Configure("LifesConfig", Json::Object{{"maxLives", 7}}), std::invalid_argument);
    EXPECT_THROW(service->Configure("LivesConfig", 7), std::invalid_argument);
    EXPECT_EQ(service->records.Get<ChangedConfiguration>("").Modules["LivesConfig"].Write(), R"({"maxLives":8})")
        << "all else of the module is as the newest game has it";

    // An empty object takes back all changes of the module, so what is returned here is the
    // packaged state that the cases build on.
    const Json packaged = service->Configure("LivesConfig", Json::Object{});
    struct Case {
        const char *settings, *own;
    };
    // The cases build on one another. A key is added to those already changed, null as a whole
    // changes nothing, null for a key takes that change back, and an empty object takes back all.
    for (auto& [settings, own] : std::vector<Case>{
             {R"({"maxLives": 7})", R"({"maxLives":7})"},
             {R"({"LifeRegenerationTime": 9})", R"({"maxLives":7,"LifeRegenerationTime":9})"},
             {"null", R"({"maxLives":7,"LifeRegenerationTime":9})"},
             {R"({"maxLives": null})", R"({"LifeRegenerationTime":9})"},
             {"{}", "{}"},
         }) {
        // What games see is the packaged module with the changes laid over it, while the record
        // holds the changes alone.
        Json inForce = packaged;
        for (auto& [key, value] : Json::Parse(own).Entries()) inForce[key] = value;
        EXPECT_EQ(service->Configure("LivesConfig", Json::Parse(settings)), inForce) << settings;
        EXPECT_EQ(service->records.Get<ChangedConfiguration>("").Modules["LivesConfig"].Write(), own) << settings;
    }
    for (const char* wrong : {R"({"SendToStagingModulo": "many"})", R"({"SendToStagingModulo": [7]})",
                              R"({"SendToStagingModulo": true})", R"({"SendToStaging": 7})"})
        EXPECT_THROW(service->Configure("AnalyticsConfig", Json::Parse(wrong)), std::invalid_argument) << wrong;
}

TEST_F(ServiceTest, EachEventIsCountedOnce) {
    // Sends a body signed with the game's secret, or with "00" in place of the signature. The
    // signature is made from pool.body because `body` has been moved from by then.
    auto tell = [&](std::string body, bool isSigned = true) {
        WebQuestion pool{"POST", "/collect/v6/hollowmere", {{"x-corvane-install-id", "i1"}}, std::move(body)};
        const std::string signature = engine::ToHex(engine::HmacSha256(service->GameSecret(), pool.body));
        pool.headers.emplace_back("x-corvane-analytics-signature", isSigned ? signature : "00");
        return service->Answer(pool).body;
    };
    const std::string pool =
        R"({"eventList":[{"eventName":"levelWon","eventTimestamp":1700000000.5,"i_param1":7},{"eventName":"quit"}]})";
    EXPECT_EQ(tell(pool), R"({"rc":0})");
    // The repetition has to be answered as a success, or the phone would keep sending. The list
    // below still has just two lines.
    EXPECT_EQ(tell(pool), R"({"rc":0})") << "the answer had got lost";
    EXPECT_EQ(tell(pool, false), R"({"rc":-5})");
    EXPECT_EQ(tell("[]"), R"({"rc":-1})");
    // 1700000000 is 2023-11-14 22:13:20 UTC. The event without a time counts as 1970 and comes
    // last, as the newest stand first.
    EXPECT_EQ(
        service->DescribeEvents(9, ""),
        "2023-11-14 22:13:20  levelWon  {\"eventName\":\"levelWon\",\"eventTimestamp\":1700000000.5,\"i_param1\":7}\n"
        "1970-01-01 00:00:00  quit  {\"eventName\":\"quit\"}\n");
    // The time takes 19 characters and two blanks follow, so the name starts at 21.
    EXPECT_EQ(service->DescribeEvents(1, "levelWon").substr(21, 8), "levelWon");
}

namespace {

// Adds two ways to speak as a phone: one sends any signed body to a path, the other lets a number
// of events arrive and then reports how many there were.
class EventsTest : public ServiceTest {
protected:
    // Returns the body of the answer, so a test can tell success from the different refusals by
    // its "rc".
    std::string Tell(const std::string& path, const std::string& body, const char* phone = "i1") {
        const std::string signature = engine::ToHex(engine::HmacSha256(service->GameSecret(), body));
        return Answer({"POST",
                       path,
                       {{"x-corvane-install-id", phone}, {"x-corvane-analytics-signature", signature}},
                       body})
            .body;
    }
    // So many have come from a phone on a day, and so many were told.
    void Tell(const char* phone, int day, int came, std::optional<int64_t> told) {
        // `day` counts from the service's present time, so it stays right after a Travel.
        const double time = service->Now() + day * oneDay;
        const std::string event = fmt::format(R"({{"eventName":"quit","eventTimestamp":{}}})", time);
        // The same event `came` times in one pool, so equal events within a pool have to be
        // counted one by one. With 0 the list is empty and is still accepted.
        const std::vector all(static_cast<size_t>(came), event);
        EXPECT_EQ(Tell("/collect/", fmt::format(R"({{"eventList":[{}]}})", fmt::join(all, ",")), phone), R"({"rc":0})");
        if (!told) return;
        // The date is made from the same time as the events, so the report falls on the same day
        // as they do.
        EXPECT_EQ(Tell("/count/",
                       fmt::format(R"({{"packageId":"{}","eventDate":"{}","eventCounts":[{{"eventName":"quit",)"
                                   R"("eventCount":{}}}]}})",
                                   ++package, engine::DateTime::FromUnix(time).Format("yyyy-MM-dd"), *told),
                       phone),
                  R"({"rc":0})");
    }
    // Gives each report an id of its own. Otherwise two reports with equal numbers would have the
    // same words and look like a repetition.
    int package = 0;
};

}  // namespace

// Else a small question would fill the disk: both are written beside each of a thousand events.
TEST_F(EventsTest, APhonesIdAndADayAreShort) {
    const std::string much(5000, 'x'), day = engine::DateTime::FromUnix(service->Now()).Format("yyyy-MM-dd");
    // 5000 letters as the phone's id are refused outright. The overlong date is checked by what is
    // stored, not by the answer.
    EXPECT_EQ(Tell("/collect/", R"({"eventList":[{"eventName":"quit"}]})", much.c_str()), R"({"rc":-3})");
    Tell("/count/",
         fmt::format(R"({{"eventDate":"{}","eventCounts":[{{"eventName":"quit","eventCount":1}}]}})", day + much));
    EXPECT_FALSE(service->file.Find("SELECT device FROM event UNION SELECT device FROM counted"));
}

// What is forgotten is no longer missed.
TEST_F(EventsTest, TheyAreKeptForAMonth) {
    // 86,410 seconds are a day and ten seconds, so each of the 40 events falls on another day. Of
    // these the last 30 are still there at the end.
    for (int i = 0; i < 40; ++i, service->Travel(86'410)) Tell("i1", 0, 1, 1);
    EXPECT_EQ(std::ranges::count(service->DescribeEvents(99, ""), '\n'), 30);
    // The counts have to be forgotten together with the events. A count that stayed longer would
    // report its event as missing.
    EXPECT_EQ(service->DescribeMissingEvents(), "");
}

// All others wait while they go.
TEST_F(EventsTest, LongOnesGoFewAtATime) {
    const std::string much(60'000, 'x'), day = engine::DateTime::FromUnix(service->Now()).Format("yyyy-MM-dd");
    const auto left = [&] {
        // Counts the long events named x and the long counts, whose name of 60,000 times x sorts
        // after "x". The "quit" of the calls below sorts before it and stays out.
        return std::stoi(
            *service->file.Find("SELECT (SELECT count(*) FROM event WHERE name = 'x') + (SELECT count(*) "
                                "FROM counted WHERE name > 'x')"));
    };
    for (int i = 0; i < 20; ++i) {
        // `n` makes each body different, so that none is taken for a repetition: 20 events and 20
        // counts are 40 in all.
        Tell("/collect/", fmt::format(R"({{"n":{},"eventList":[{{"eventName":"x","a":"{}"}}]}})", i, much));
        Tell("/count/",
             fmt::format(R"({{"n":{},"eventDate":"{}","eventCounts":[{{"eventName":"{}"}}]}})", i, day, much));
    }
    EXPECT_EQ(left(), 40);
    service->Travel(40 * oneDay);
    // All 40 are old by now, but the two calls made here may take at most four along. Removing all
    // at once would hold up everybody else.
    Tell("ann", 0, 50, 1);
    EXPECT_GE(left(), 36);
    // Twenty rounds of two calls each are 40 calls, enough for whatever is left if each takes one.
    for (int i = 0; i < 20; ++i) Tell("ann", 0, 1, i);
    EXPECT_EQ(left(), 0) << "whoever comes takes one along";
}

TEST_F(EventsTest, OnAFullDiskNewOnesTakeThePlaceOfOldOnes) {
    const std::string much(60'000, 'x');
    int number = 0;
    // Sends a new long event and says whether it was accepted; the number keeps it from being a
    // repetition.
    const auto isTaken = [&] {
        return Tell("/collect/", fmt::format(R"({{"n":{},"eventList":[{{"eventName":"x","a":"{}"}}]}})", ++number,
                                             much)) == R"({"rc":0})";
    };
    // The size of the database file in pages. If it stays equal, new rows have gone into the
    // places of old ones.
    const auto pages = [&] { return *service->file.Find("PRAGMA page_count"); };
    for (int i = 0; i < 40; ++i) EXPECT_TRUE(isTaken());
    const std::string before = pages();
    // Asks for as much free space as there is at this moment, so the file may not grow any
    // further.
    service->leavesFree = std::filesystem::space(folder).available;
    for (int i = 0; i < 10; ++i) EXPECT_FALSE(isTaken()) << "none is old";
    // After 31 days the 40 events may go and leave their pages to new ones. More than 20 of the 60
    // get in that way, then the refusals start again.
    service->Travel(31 * oneDay);
    int taken = 0;
    for (int i = 0; i < 60; ++i) taken += isTaken();
    EXPECT_GT(taken, 20);
    EXPECT_FALSE(isTaken()) << "the old ones have gone";
    EXPECT_EQ(pages(), before);
    service->Travel(31 * oneDay);
    // No disk can leave this much free. Even freed pages are now kept for the players' data, so
    // events are refused although old ones are being removed.
    service->leavesFree = std::numeric_limits<uintmax_t>::max();
    for (int i = 0; i < 60; ++i) EXPECT_FALSE(isTaken()) << "what players have needs the room";
    EXPECT_FALSE(service->file.Find("SELECT name FROM event")) << "old ones still go";
}

TEST_F(EventsTest, OnlyWhatWasToldAndHasNotComeIsMissing) {
    Tell("a", 0, 3, 3);
    Tell("a", 1, 5, std::nullopt);  // he left before his phone told how many there were
    Tell("b", 0, 9, std::nullopt);
    // Nine came and eight were told. The surplus is no fault and must not make up for what is
    // missing elsewhere.
    Tell("b", 1, 9, 8);
    EXPECT_EQ(service->DescribeMissingEvents(), "");
    // c lacks 2 of 3 on one day and 1 of 3 on the next, which gives 6 told and 3 arrived. Days
    // that are complete, such as a's first, are not in these sums.
    Tell("c", 0, 1, 3);
    Tell("c", 1, 2, 3);
    EXPECT_EQ(service->DescribeMissingEvents(), "quit: 6 were told, 3 have arrived\n");
}

TEST_F(EventsTest, NobodyCanEndTheReportsOfAll) {
    // A plain sum of these would overflow. The expected 2000000 fits two counts held to 1,000,000
    // each and a negative one that adds nothing.
    for (const int64_t count : {std::numeric_limits<int64_t>::max(), std::numeric_limits<int64_t>::max(),
                                std::numeric_limits<int64_t>::min()})
        Tell("eve", 0, 0, count);
    EXPECT_EQ(service->DescribeMissingEvents(), "quit: 2000000 were told, 0 have arrived\n");
    // 1e308 seconds lie far beyond any calendar; the list shows the last day of the year 9999 in
    // its place.
    Tell("/collect/", R"({"eventList":[{"eventName":"late","eventTimestamp":1e308}]})");
    EXPECT_TRUE(service->DescribeEvents(9, "late").starts_with("9999-12-31"));
    // The name decodes to a terminal's escape character and a line break followed by what looks
    // like another entry. It has to stay within one line and without the escape.
    Tell("/collect/", R"({"eventList":[{"eventName":"\u001b[31mred\n1999-12-31 23:59:59  quit"}]})");
    EXPECT_EQ(std::ranges::count(service->DescribeEvents(1, ""), '\n'), 1) << "nobody writes lines of his own";
    EXPECT_FALSE(service->DescribeEvents(1, "").contains('\x1b'));
    // Old counts are cleared by the next call, so even such numbers vanish from the report in
    // time.
    service->Travel(40 * oneDay);
    Tell("ann", 0, 1, 1);
    EXPECT_EQ(service->DescribeMissingEvents(), "");
}

TEST_F(ServiceTest, AFullDiskKeepsWhatPlayersHave) {
    // Four kinds of phone: ann has a progress, eve an account without one, bob comes while room is
    // short, and tom is unknown when it has run out. `leavesFree` is raised in three steps, and
    // more is refused at each.
    TestPhone ann(*service, "ann's phone"), eve(*service, "eve's phone"), bob(*service, "bob's phone"),
        tom(*service, "tom's phone");
    ann.LogIn("ann");
    ann.Call(CreateProfile, {.UserName = "Ann"});
    ann.Call(UserSettingsCreate);
    eve.LogIn("eve");
    const auto write = [&](const char* id) {
        return ann.Call(UserSupportConversationsSubmit,
                        {{.Id = id, .Body = "Hello", .Meta = Json::Object{{"about", "her phone"}}}});
    };
    const std::string signature = engine::ToHex(engine::HmacSha256(service->GameSecret(), "{}"));
    const auto tellEvents = [&] {
        return service->Answer({"POST", "/collect/", {{"x-corvane-analytics-signature", signature}}, "{}"}).body;
    };
    // Four fifths of what is free now. Events are refused first, since they need the widest
    // margin, while players' data are still taken. Dividing before multiplying keeps the number
    // from overflowing.
    service->leavesFree = std::filesystem::space(folder).available / 5 * 4;
    EXPECT_EQ(tellEvents(), R"({"rc":-1000})") << "the phone keeps them";
    EXPECT_TRUE(ann.Call(SaveProgressCopy, {engine::ToBase64(engine::Gzip("{}"))}).WasSuccessful())
        << "players still have room";

    // Half as much again as there is. Letters and new profiles are still accepted, but what a
    // letter carries besides its text is left out.
    service->leavesFree = std::filesystem::space(folder).available / 2 * 3;
    EXPECT_TRUE(write("a").WasSuccessful());
    EXPECT_FALSE(service->file.Find("SELECT id FROM supportLetter WHERE meta LIKE '%phone%'"));
    EXPECT_TRUE(bob.Call(CreateProfile, {.UserName = "Bob"}).WasSuccessful());

    // Now nothing is accepted that would make something new: no letter, no profile, no account.
    // Logging in to an account that exists still works.
    service->leavesFree = std::numeric_limits<uintmax_t>::max();
    EXPECT_FALSE(write("b").WasSuccessful());
    EXPECT_FALSE(tom.Call(CreateProfile, {.UserName = "Tom"}).WasSuccessful()) << "anybody has a thousand new phones";
    bob.LogIn("bob");
    EXPECT_EQ(bob.user.Id, "") << "and a thousand accounts";
    bob.LogIn("eve");
    EXPECT_EQ(bob.user.Id, eve.user.Id);
    const auto grow = [&](size_t bytes) {
        // Reads the version first, so a refusal of the change can't come from an outdated one.
        const int version = ann.Call(UserSettingsGet).result.UserSettings->Version;
        return ann.Call(UserSettingsPatch,
                        {.Version = version, .Set = Json::Object{{"privateSettings.a", std::string(bytes, 'x')}}});
    };
    EXPECT_FALSE(grow(1000).WasSuccessful()) << "thousands may be as new as she is";
    // After eight days ann counts as a player who was here before. 70,000 letters more are
    // accepted, 300,000 are not.
    service->Travel(8 * oneDay);
    EXPECT_TRUE(grow(70'000).WasSuccessful()) << "she plays on";
    EXPECT_FALSE(grow(300'000).WasSuccessful());
    EXPECT_FALSE(eve.Call(UserSettingsCreate).WasSuccessful());
    EXPECT_FALSE(ann.Call(SaveProgressCopy, {engine::ToBase64(engine::Gzip("{}"))}).WasSuccessful());
    EXPECT_FALSE(ann.Call(UserDelete, {ann.user.Id}).WasSuccessful());
    // `leavesFree` was set on the service that is replaced here, so the refused calls are taken
    // again afterwards.
    Open();
    EXPECT_TRUE(ann.Call(UserSettingsGet).result.UserSettings) << "what has failed isn't done later";
    EXPECT_EQ(tellEvents(), R"({"rc":0})");
    EXPECT_TRUE(eve.Call(UserSettingsCreate).WasSuccessful());
    EXPECT_TRUE(tom.Call(CreateProfile, {.UserName = "Tom"}).WasSuccessful());
}

TEST_F(ServiceTest, TheNewestCrashesOfEachDeviceAreKept) {
    // Sends a crash report and returns the HTTP status. The signature covers the game and a file
    // name, and `signedName` lets the two names differ.
    const auto send = [&](const std::string& device, const std::string& name, const std::string& content,
                          const std::string& signedName) {
        const std::string signature = engine::ToHex(engine::HmacSha256(service->GameSecret(), "garden_" + signedName));
        const Json report = Json::Object{{"game", "garden"},
                                         {"fileName", name},
                                         {"content", content},
                                         {"context", Json::Object{{"deviceUid", device}}}};
        return service->Answer({"POST", crashesPath, {{"x-corvane-crash-signature", signature}}, report.Write()})
            .status;
    };
    EXPECT_EQ(send("two", "two.json", "{}", "two.json"), 200);
    // Twelve reports a minute apart, each sent twice. Ten of them stay, so 0 and 1 are gone and 2
    // is the oldest; with the one of the other device that makes 11.
    for (int i = 0; i < 12; ++i) {
        service->Travel(60);
        const std::string name = fmt::format("{}-0.json", i);
        EXPECT_EQ(send("one", name, R"({"Where":"in a level"})", name), 200);
        EXPECT_EQ(send("one", name, R"({"Where":"in a level"})", name), 200) << "the answer got lost";
    }
    const auto kept = Files::List(folder + "/crashes");
    EXPECT_EQ(kept.size(), 11u);
    EXPECT_TRUE(kept[0].ends_with("_two.json")) << kept[0];
    EXPECT_TRUE(kept[1].ends_with("_2-0.json")) << kept[1];
    // The content was sent as text and is stored as JSON, so its members can be read directly.
    EXPECT_EQ(Json::Parse(*Files::Read(folder + "/crashes/" + kept[1]))["content"]["Where"].Text(), "in a level");

    EXPECT_EQ(send("one", "more.json", "{}", "other.json"), 403);
    // Properly signed, but the name would lead out of the folder, so the signature doesn't help.
    // The next is refused for its size of 3 MiB.
    EXPECT_EQ(send("one", "../../more.json", "{}", "../../more.json"), 400);
    EXPECT_EQ(send("one", "large.json", std::string(3 << 20, 'x'), "large.json"), 400);
    EXPECT_EQ(Files::List(folder + "/crashes"), kept);

    // Anybody can make up phones, but none that has been here for a day.
    TestPhone known(*service, "known");
    known.Call(CreateProfile, {.UserName = "Ann"});
    // The day makes this device one that was here before. Its report is then older than all that
    // follow and would be the first to go by age.
    service->Travel(oneDay);
    EXPECT_EQ(send("known", "known.json", "{}", "known.json"), 200);
    // All 250 are accepted, but 200 from such new devices are kept. With the known one that makes
    // 201, and the earlier reports of "one" and "two" are gone.
    for (int i = 0; i < 250; ++i) {
        const std::string name = fmt::format("new-{}.json", i);
        service->Travel(1);
        EXPECT_EQ(send(fmt::format("new {}", i), name, "{}", name), 200);
    }
    const auto later = Files::List(folder + "/crashes");
    EXPECT_EQ(later.size(), 201u);
    EXPECT_TRUE(later.front().ends_with("_known.json")) << later.front();
    EXPECT_TRUE(later.back().ends_with("_new-249.json")) << later.back();
}

// The phone is killed at any moment, and answers get lost: the service still has every event, and as often as it was told.
TEST_F(ServiceTest, NoKillLosesAnEventOrCountsItTwice) {
    // As in the other test with kills, no open database may be carried into a child.
    site.reset();
    service.reset();
    const std::string phoneFolder = folder + "/phone";
    // One life of phone and service. With `lost` above 0 the answers of every so many steps get
    // lost. With 0 none do, the phone gets time to send the rest, and the report of missing events
    // is returned.
    const auto play = [&](int steps, int lost) {
        // Holds for the whole process, so it is set back at the end.
        Files::SetDataFolder(phoneFolder);
        persistence::Preferences preferences(phoneFolder);
        platform::InstallId installId(preferences);
        // The install id is kept in the preferences, so all lives speak as the same phone.
        if (!installId.IsSet()) installId.Set("i1");
        const auto world = OpenWorld(folder);
        const auto site = WebRequest::Serve(address, [&](auto& question) { return world->Answer(question); });
        analytics::Analytics analytics;
        const analytics::Collector collector{{address}, "game", world->GameSecret()};
        analytics::EventReporter reporter(analytics, preferences, installId, &collector);
        for (int i = 0; i < steps; ++i) {
            engine::WebOk();
            if (lost > 0 && i % lost == 0) engine::WebLose();
            const int number = preferences.GetInt("Number") + 1;
            // The event is logged before the number is raised, so a kill in between could repeat a
            // number but not skip one.
            analytics.LogEvent(analytics::NewPlayerEvent{std::to_string(number)});
            preferences.SetInt("Number", number);
            Application::Step(3);
        }
        engine::WebOk();
        // 100 more steps without new events, so that those still waiting can be sent before the
        // report is made.
        for (int i = 0; i < 100 && lost == 0; ++i) Application::Step(3);
        Files::SetDataFolder("");
        return lost == 0 ? world->DescribeMissingEvents() : "";
    };
    std::mt19937 random(7);
    // $KILLS sets another number of rounds, for a longer search than the usual 25.
    const int kills = getenv("KILLS") ? atoi(getenv("KILLS")) : 25;
    for (int kill = 0; kill < kills; ++kill) {
        const pid_t child = fork();
        if (child == 0) {
            // So many steps that the kill comes long before the end; at every third the answers
            // are lost.
            play(1'000'000, 3);
            _exit(0);
        }
        usleep(2000 + random() % 20'000);
        ::kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
    }
    EXPECT_EQ(play(25, 0), "");
    Open();
    std::set<std::string> numbers, records;
    service->file.Each("SELECT record FROM event WHERE name = 'newPlayer'", [&](const engine::Row& row) {
        // A repeated number is allowed and simply falls together in the set, but a whole record
        // that comes twice means one event counted twice.
        numbers.insert(Json::Parse(row.Text(0))["s_param1"].Text());
        EXPECT_TRUE(records.insert(row.Text(0)).second) << row.Text(0) << " has come twice";
    });
    // The last life logs 25 events of its own, so this holds even if no child got that far.
    EXPECT_GE(numbers.size(), 25u);
    // With n different numbers, finding 1 to n - 1 leaves no room for a gap among them.
    for (size_t i = 1; i < numbers.size(); ++i) EXPECT_TRUE(numbers.contains(std::to_string(i))) << i;
}

TEST_F(ServiceTest, APhoneGoesOnInANewWorld) {
    TestPhone phone(*service, "one");
    phone.Call(CreateProfile, {.UserName = "Rose"});
    // Empties the world of all records while the phone keeps its own data. The phone has to hear
    // that its profile is missing, and not be refused as a stranger, so that it can make a new
    // one.
    service->file.Do("DELETE FROM record");
    EXPECT_EQ(phone.Call(GetProfile).code, ReturnCode::ProfileMissing);
    EXPECT_TRUE(phone.Call(CreateProfile, {.UserName = "Rose"}).WasSuccessful());
}

// Its owner takes the wrong copy first.
TEST_F(ServiceTest, APhoneIsKnownToALaterCopyAlsoIfAnEarlierOneHasNeverHeardOfIt) {
    TestPhone phone(*service, "one");
    phone.Call(CreateProfile, {.UserName = "Rose"});
    const auto session = service->records.Get<Session>("one");
    // Plays a copy that doesn't know the phone. The next call registers it anew under the same id
    // with another secret; then the first session is put back as the later copy would have it.
    service->records.Delete<Session>("one");
    phone.Call(GetProfile);
    EXPECT_NE(service->records.Get<Session>("one").Secret, session.Secret);
    service->records.Save("one", session);
    // The second call shows that the matter is settled and not just got over once. The unchanged
    // id shows that the phone was not given a new identity.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(phone.Call(GetProfile).result.Profile.value_or(ProfileDTO()).UserName, "Rose");
        EXPECT_EQ(phone.backend.deviceUid, "one");
    }
}

// He has forgotten $GARDEN_SETTINGS once: then his game has played with its own service.
TEST_F(ServiceTest, APhoneThatAsksAnotherServiceForAWhileComesBackAsWhoItWas) {
    const auto kept = std::make_shared<MemoryStorage>();
    // The phones here last for one call each; `kept` is what the device has stored and passes from
    // one to the next.
    TestPhone(*service, "one", kept).Call(CreateProfile, {.UserName = "Rose"});
    {
        // The address can be served by one at a time, so the fixture's site goes first. At the end
        // of the block this one is gone too, and Open can serve again.
        Service own(":memory:", "its own secret");
        site.reset();
        const auto instead = WebRequest::Serve(address, [&](auto& question) { return own.Answer(question); });
        EXPECT_EQ(TestPhone(own, "one", kept).Call(GetProfile).code, ReturnCode::ProfileMissing);
    }
    Open();
    // Works if what the phone has kept for the first service was not overwritten by the second.
    EXPECT_EQ(TestPhone(*service, "one", kept).Call(GetProfile).result.Profile->UserName, "Rose");
}

TEST_F(ServiceTest, ItsClockOnlyGoesForward) {
    const double start = service->Now();
    Clock::Advance(0.25f);
    // While it runs, the service doesn't follow the machine's clock, so setting this to 1970
    // changes nothing.
    Clock::SetUtcMilliseconds(0);  // the player's clock is none of its business
    EXPECT_NEAR(service->Now() - start, 0.25, 0.001);
    service->Travel(oneDay);
    Open();
    // The travelled day was stored and is added again after the restart.
    EXPECT_GE(service->Now() - start, oneDay);

    const double before = service->Now();
    // Opens first with the machine's clock a year ahead, then with the right one. The service's
    // time has to stay where it was both times.
    for (const int64_t year : {1, 0}) {  // its clock was ahead once
        Clock::SetUtcMilliseconds(static_cast<int64_t>((before + year * 365 * oneDay) * 1000));
        Open();
        EXPECT_NEAR(service->Now(), before, 10);
    }

    // The machine was started with a clock that was ahead, and again with the right one.
    constexpr double june = 1'780'272'000, year = 365 * oneDay;
    const foundation::LogLines log;
    for (const double utc : {june, june + year, june}) {
        // Without this fact the opening has nothing to measure from and takes the machine's clock
        // as it is. The day travelled above is still added, so June 1 appears as June 2 in the
        // log.
        service->file.Do("DELETE FROM fact WHERE name = 'start'");
        Clock::SetUtcMilliseconds(static_cast<int64_t>(utc * 1000));
        Open();
        EXPECT_NEAR(service->Now(), utc + service->clock.Travelled(), 10);
        TestPhone(*service, "one").Call(GetProfile);  // with each answer it notes how late it is
    }
    EXPECT_TRUE(log.Text().contains("Time goes back from 2027-06-02 00:00 to 2026-06-02 00:00")) << log.Text();
}

TEST_F(ServiceTest, WhoIsDeletedStaysSoThoughTheWorldGoesBackToACopy) {
    const auto openCopy = [&] {  // which has followed no deletion yet
        // Forgets how far the list of deletions was followed, so the opening goes through it from
        // the start.
        service->file.Do("DELETE FROM fact WHERE name = 'deletions'");
        Open();
    };
    TestPhone phone(*service, "one");
    phone.LogIn("ann");
    phone.Call(UserSettingsCreate);
    const std::string id = phone.user.Id;
    // Kept before the deletion, to be put back later as an old copy would hold them.
    const auto user = service->records.Get<User>(id);
    const auto progress = service->records.Get<Progress>(id);
    EXPECT_TRUE(phone.Call(UserDelete, {id}).WasSuccessful());
    // The new profile is a minute younger than the deletion on the same phone, and so must not
    // fall under it.
    service->Travel(60);
    phone.user = {};
    phone.Call(CreateProfile, {.UserName = "Somebody new"});
    service->records.Save(id, user);
    service->records.Save(id, progress);
    openCopy();
    EXPECT_FALSE(service->records.Find<User>(id));
    EXPECT_FALSE(service->records.Find<Progress>(id));
    EXPECT_TRUE(phone.Call(GetProfile).WasSuccessful()) << "who plays there now stays";
    // By its own time this profile is older than the deletion, and it stays all the same. Further
    // below the phone's device record is replaced by a blank one, and then an equally old profile
    // goes.
    service->records.Save("one", Profile{.FirstSeen = 1});
    openCopy();
    EXPECT_TRUE(service->records.Find<Profile>("one")) << "though a clock was wrong";
    // Nor does anybody delete another one by a phone that is nearly called so.
    Files::Append(folder + "/deleted-users", "2000000000 eve  bob\n17");  // and then the power went
    service->records.Save("bob", Profile{.FirstSeen = 1});
    service->records.Save("one", Device());  // he had no account yet on the copy's day
    openCopy();
    EXPECT_TRUE(service->records.Find<Profile>("bob"));
    EXPECT_FALSE(service->records.Find<Profile>("one"));
    TestPhone next(*service, "next");
    next.LogIn("dan");
    const auto dan = service->records.Get<User>(next.user.Id);
    // This entry is written after the broken one and must not be swallowed by it, or dan would
    // come back with the copy.
    EXPECT_TRUE(next.Call(UserDelete, {next.user.Id}).WasSuccessful());
    service->records.Save(next.user.Id, dan);
    openCopy();
    EXPECT_FALSE(service->records.Find<User>(next.user.Id));
}

// Else whoever does so all day makes each start take longer.
TEST_F(ServiceTest, WhoIsGoneIsNotDeletedAgain) {
    TestPhone phone(*service, "one");
    phone.LogIn("ann");
    const std::string id = phone.user.Id, list = folder + "/deleted-users";
    const auto user = service->records.Get<User>(id);
    // All three succeed, as the user is gone in any case, but the list grows once. One entry has
    // two blanks, which is what is counted.
    for (int i = 0; i < 3; ++i) {
        EXPECT_TRUE(phone.Call(UserDelete, {id}).WasSuccessful());
        service->Travel(60);
    }
    EXPECT_EQ(std::ranges::count(*Files::Read(list), ' '), 2) << *Files::Read(list);

    service->records.Save(id, user);
    // The place reached in the list is remembered, so the old entry isn't applied again and the
    // user put back here stays. An entry added afterwards lies beyond that place and is followed
    // at the next start.
    Open();
    EXPECT_TRUE(service->records.Find<User>(id)) << "a start reads only what is new in the list";
    Files::Append(list, fmt::format("2000000000 {} one\n", id));
    Open();
    EXPECT_FALSE(service->records.Find<User>(id)) << "the service was killed before it had deleted him";
}

TEST_F(ServiceTest, WhatWasNotedWhileTheClockWasAheadIsOfToday) {
    // Records are dated 400 days ahead, as a wrong clock would have left them, and have to be
    // moved once the clock is right.
    const auto now = static_cast<int64_t>(service->Now()), later = now + 400 * oneDay;
    // A level shows as one more than the progress stored, so the loop passes `level - 1`: 60 is
    // stored for the 61 that is read.
    const auto copy = [](int level) {
        return PackedCopy(
            engine::Gzip(fmt::format(R"({{"privateSettings":{{"userProgression":{{"progress":{}}}}}}})", level)));
    };
    Backups copies(service->file);
    for (auto& [player, time, level] :
         {std::tuple("ann", later, 61), {"ann", later + oneDay, 62}, {"bob", later, 62}, {"bob", now, 92}})
        copies.Save(player, time, copy(level - 1));
    service->records.Save("new", Device{.FirstSeen = later});
    service->file.Do("INSERT INTO plea (id, profile, time) VALUES ('a', 'ann', ?)", later);
    // Lists a player's copies, each as its distance from now in whole days and its level.
    const auto copiesOf = [&](const char* player) {
        std::string all;
        for (auto& one : Backups(service->file).Of(player))
            all += fmt::format("{}: {} ", std::lround(static_cast<double>(one.Time - now) / oneDay), one.Level());
        return all;
    };
    TestPhone(*service, "one").Call(GetProfile);
    Open();
    // Opening alone moves nothing: from these dates it can't be told whether the clock was wrong
    // then or is wrong now.
    EXPECT_EQ(copiesOf("ann"), "401: 62 400: 61 ") << "the machine may as well be behind now";
    service->file.Do("DELETE FROM fact WHERE name IN ('start', 'travelled', 'time')");  // as docs/service.md says
    Open();
    // With the facts gone, today's clock counts. The newest copy becomes today's and the other
    // keeps its distance: 401 and 400 become 0 and -1.
    EXPECT_EQ(copiesOf("ann"), "0: 62 -1: 61 ");
    // Level 92 was noted at the right time and stays today's. The one dated ahead goes before it,
    // although its date was the later, so it doesn't pass for the newest.
    EXPECT_EQ(copiesOf("bob"), "0: 92 -1: 62 ");
    EXPECT_LE(service->records.Get<Device>("new").FirstSeen, now + 60);
    EXPECT_FALSE(service->file.Find("SELECT id FROM plea WHERE time > ?", now + 60));

    // An hour ahead rounds to day 0 before and after, so this shows that the copy is still there
    // with its level.
    Backups(service->file).Save("tom", now + 3600, copy(40));  // by a clock that has said its town's time
    service->file.Do("DELETE FROM fact WHERE name IN ('start', 'travelled', 'time')");
    Open();
    EXPECT_EQ(copiesOf("tom"), "0: 41 ");
}

TEST_F(ServiceTest, WhoRunsItReadsWhatIsUnusual) {
    foundation::LogLines log;
    TestPhone(*service, "one").Call(GetProfile);
    EXPECT_FALSE(log.Text().contains("is refused")) << "a new phone is nothing unusual";
    log.Clear();
    const int64_t right = Clock::UtcMilliseconds();
    // Six comparisons and three lines: one when the clock jumps to 24 hours, one when it comes
    // back and one at -1. A difference that stays is not reported again.
    for (const int64_t hours : {0, 24, 24, 0, 0, -1}) {
        Clock::SetUtcMilliseconds(right + hours * 3'600'000);
        service->CompareClocks();
    }
    EXPECT_EQ(std::ranges::count(log.Text(), '\n'), 3) << log.Text();
    Clock::SetUtcMilliseconds(right);
}

TEST_F(ServiceTest, NobodySpoilsTheTimeOfAll) {
    const double before = service->Now();
    // Allows travelling, so that what is refused below is refused for its value. The signature is
    // right as well.
    service->letsTimePass = true;
    // No number, no end, too far, backwards, and nothing at all. Any of them, if added, could
    // spoil the clock that all players share.
    for (const char* seconds : {"nan", "inf", "1e18", "-5", ""}) {
        const WebQuestion travel{
            "POST",
            travelPath,
            {{std::string(signatureHeader), Sign(travelPath, seconds, "", service->GameSecret(), "")}},
            seconds};
        service->Answer(travel);
        EXPECT_NEAR(service->Now(), before, 1) << seconds;
    }
}

TEST_F(ServiceTest, ProgressHasAnEnd) {
    TestPhone phone(*service, "one");
    phone.LogIn("ann");
    phone.Call(UserSettingsCreate);
    std::string much;
    // 175,000 times four bytes are 700,000. One such text fits and two with 1,400,000 bytes don't,
    // so the limit lies between them.
    for (int i = 0; i < 175'000; ++i) much += "🌹";  // of four bytes each
    auto add = [&](const char* path, int version) {
        return phone.Call(UserSettingsPatch, {version, Json::Object{{path, much}}, Json::Object{}}).code;
    };
    EXPECT_EQ(add("privateSettings.a", 1), ReturnCode::NoError);
    EXPECT_EQ(add("privateSettings.b", 2), ReturnCode::ValidationError);
    // The refused change has left the version as the first one made it.
    EXPECT_EQ(phone.Call(UserSettingsGet).result.UserSettings->Version, 2);
}

TEST_F(ServiceTest, AWorldThatCantBeReadIsPutAside) {
    const std::string path = folder + "/world.db",
                      noWorld =
                          "this is no world, and it is long enough to be looked at as one" + std::string(4096, '.');
    // The new world has lost the secret the games sign with, so it must take it from this file.
    Files::Write(folder + "/game-settings",
                 "GAME_SERVICE_URL=https://localhost:8443\nSHARED_GAME_SECRET=of his games\n");
    // In the second round the first name is taken, so the file goes to "-2". The ending is part of
    // the content, which shows that neither has overwritten the other.
    for (const char* aside : {".unreadable", ".unreadable-2"}) {
        site.reset();
        service.reset();
        Files::Write(path, noWorld + aside);
        Open();
        TestPhone phone(*service, "one");
        EXPECT_TRUE(phone.Call(CreateProfile, {.UserName = "Rose"}).WasSuccessful());
        EXPECT_EQ(Files::Read(path + aside), noWorld + aside) << "each has a place of its own";
    }
    // The secret was stored in the new world as well, so it is still there when the file has gone.
    Files::Delete(folder + "/game-settings");
    Open();
    EXPECT_EQ(service->GameSecret(), "of his games") << "which they go on with";

    site.reset();
    service.reset();
    Files::Write(path, noWorld);
    // With this mark in the folder, an unreadable world makes the opening fail. A new empty one
    // would take the place meant for the copy.
    Files::Write(folder + "/" + Service::inUse, "");
    EXPECT_THROW(OpenWorld(folder), engine::DatabaseError) << "its service waits for a copy";
}

// Such as one that is locked, or for which the disk has no room: what it knows is all still there.
TEST_F(ServiceTest, AWorldThatCantBeOpenedNowIsNotPutAside) {
    TestPhone phone(*service, "one");
    phone.Call(CreateProfile, {.UserName = "Rose"});
    site.reset();
    service.reset();
    const std::string path = folder + "/world.db", full = folder + "/full";
    const std::string world = *Files::Read(path);
    Files::Rename(path, full);
    // A folder in the place of the file makes the opening fail without the content being
    // unreadable. Such a failure may pass, so the world must not be renamed or replaced.
    std::filesystem::create_directory(path);  // nobody can open this
    EXPECT_THROW(OpenWorld(folder), engine::DatabaseError);
    EXPECT_FALSE(Files::Exists(path + ".unreadable"));
    Files::Delete(path);
    // Back in its place the world opens as before, with the profile in it.
    Files::Rename(full, path);
    Open();
    EXPECT_EQ(phone.Call(GetProfile).result.Profile->UserName, "Rose");
}
