/*
 * Asks the service for what an honest game doesn't, and checks that it refuses, goes on answering
 * others, fills neither disk nor log, and keeps what belongs to one player from another. The
 * fixture gives one phone an account with a name, coins and a message. Tests let further phones
 * act beside it, and HasAnnWhatIsHers then tells whether her things are still as they were. Where
 * a phone's typed calls are too narrow, Ask sends whatever Json it is given, and service->Answer
 * takes a question without any phone.
 */
#include <future>

#include "engine/base/Digest.h"
#include "engine/base/Durations.h"
#include "game/backend/Gifts.h"
#include "game/backend/LiveContent.h"
#include "game/backend/Signature.h"
#include "game/backend/Support.h"
#include "game/backend/Teams.h"
#include "game/foundation/LogTestTypes.h"
#include "service/Contests.h"
#include "service/Limits.h"
#include "service/Players.h"
#include "service/ServiceTestTypes.h"

// What somebody can ask who has the game, and means harm.

using namespace service;

namespace {

// The innermost list counts too: Deep(1) is [] and Deep(3) is [[[]]].
Json Deep(int depth) {
    Json value = Json::Array{};
    for (int i = 1; i < depth; ++i) value = Json::Array{std::move(value)};
    return value;
}

// Flat, with tiny keys and values, so that it is the number of entries that stands out and not the
// depth.
Json Many(int count) {
    Json::Object entries;
    for (int i = 0; i < count; ++i) entries.emplace_back(std::to_string(i), 1);
    return entries;
}

std::string Repeated(std::string_view text, int count) {
    std::string all;
    for (int i = 0; i < count; ++i) all += text;
    return all;
}

class HostileTest : public ServiceTest {
protected:
    // What is set here is what HasAnnWhatIsHers looks for, so the two must be changed together.
    // The phone is a member and exists before this body runs.
    HostileTest() {
        ann.LogIn("ann");
        ann.Call(CreateProfile, {.UserName = "Ann"});
        ann.Call(UserSettingsCreate, {{.PrivateSettings = Json::Object{{"coins", 777}}}});
        ann.Call(UserSupportConversationsSubmit, {{.Id = "a", .Body = "My secret", .SenderName = "Rosie"}});
    }
    // Takes plain Json, so that a test can send what the typed parameters of an endpoint couldn't
    // express. The answer comes through a coroutine; the application is stepped until it is there,
    // at most 100 times, and after that an empty Reply is returned.
    Reply<Json> Ask(TestPhone& phone, const std::string& path, Json parameters, Auth auth = Auth::Device) {
        std::optional<Reply<Json>> reply;
        // The coroutine outlives the expression that starts it. So it takes the lambda itself, the
        // path and the parameters by value into its own frame; only the phone's backend and the
        // reply, which last longer, come by reference.
        Fiber fiber(
            [](this auto, Backend& backend, std::string path, Auth auth, Json parameters, auto& reply) -> Routine<> {
                reply.emplace(co_await backend.Call<Json>(std::move(path), auth, std::move(parameters)));
            }(phone.backend, path, auth, std::move(parameters), reply));
        for (int i = 0; i < 100 && !reply; ++i) Application::Step(1);
        return reply.value_or(Reply<Json>{});
    }
    // A missing profile or missing settings are replaced by empty ones, so the loss shows as false
    // and not as a crash. The constructor submits one message, yet two are expected: a test that
    // submits another for her would make this false.
    bool HasAnnWhatIsHers() {
        return ann.Call(GetProfile).result.Profile.value_or(ProfileDTO()).UserName == "Ann" &&
               ann.Call(UserSupportConversationsGetAll).result.Messages.size() == 2 &&
               ann.Call(UserSettingsGet)
                       .result.UserSettings.value_or(UserSettingsDTO())
                       .PrivateSettings["coins"]
                       .Int() == 777;
    }
    TestPhone ann{*service, "ann's phone"};
};

}  // namespace

TEST_F(HostileTest, WhatNoGameAsksIsRefused) {
    TestPhone eve(*service, "eve's phone");
    eve.LogIn("eve");
    // She gets settings, a profile and a team first, so that the refusals below are about what she
    // sends and not about something that she lacks.
    eve.Call(UserSettingsCreate);
    eve.Call(CreateProfile, {.UserName = "Eve"});
    ASSERT_TRUE(eve.Call(CreateTeam, {{.Name = "Night Owls", .Banner = "Moon"}}).WasSuccessful());

    const auto in = [](const char* name, Json value) { return Json(Json::Object{{name, std::move(value)}}); };
    const auto change = [&](Json set) { return Json(Json::Object{{"version", 1}, {"set", std::move(set)}}); };
    const auto profile = [&](const char* name, Json value) {
        return std::tuple(name, UpdateProfile.path, Auth::Device, in(name, std::move(value)));
    };
    const auto picture = [&](const char* url) {
        return std::tuple(url, UpdateProfile.path, Auth::Device,
                          in("avatar", Json::Object{{"type", "google"}, {"value", url}}));
    };
    Json::Array turns;
    for (int i = 0; i < 400; ++i) turns.push_back(fmt::format("SeasonHarvest-{}", i));
    // Each row has a label for the failure message, the path, the way of signing and the
    // parameters. Some are too deep, too long or have too many entries; others are short, but hold
    // a name or a picture's address that isn't accepted.
    for (auto& [what, path, auth, parameters] : {
             // This row spells out the tuple, from which the braced rows below take their type.
             // Its 200,000 steps stand in a single key, "privateSettings.a.a.a" and so on, so the
             // Json itself is hardly nested.
             std::tuple("a path without an end", UserSettingsPatch.path, Auth::User,
                        change(in(("privateSettings" + Repeated(".a", 200'000)).c_str(), 1))),
             {"many changes", UserSettingsPatch.path, Auth::User, change(Many(80'000))},
             {"a deep progress", UserSettingsPatch.path, Auth::User, change(in("privateSettings.a", Deep(300)))},
             {"a progress of many small lists", UserSettingsPatch.path, Auth::User,
              change(in("privateSettings.a", Json::Array(40, Json::Array(900, Json::Array{}))))},
             {"deep settings", PatchTeamSettings.path, Auth::Device, in("set", in("a", Deep(498)))},
             {"many settings", PatchTeamSettings.path, Auth::Device, in("set", Many(80'000))},
             {"a long message", SendTeamChatMessage.path, Auth::Device, in("text", std::string(4 << 20, '\x80'))},
             {"a long address", EmailSubscriptionsSubscribe.path, Auth::Device,
              in("contactEmail", "eve@" + std::string(30'000, 'x'))},
             {"turns of events", FeaturesGet.path, Auth::Device, in("running", turns)},
             {"a long kind", FeaturesGet.path, Auth::Device,
              in("acceptedVersions", in(std::string(80'000, 'x').c_str(), 1))},
             {"a phone of many words", CreateOrUpdateDevice.path, Auth::DeviceRegistration,
              in("device", Json::Object{{"uid", "eve's phone"}, {"type", std::string(30'000, 'x')}})},
             profile("publicData", Deep(497)),
             profile("publicData", in("a", std::string(5000, 'x'))),
             profile("userName", std::string(200'000, 'x')),
             profile("userName", "Official Support"),
             profile("userName", "\u200B \u3164"),
             profile("userName", Repeated("\u200B", 24) + "Eve"),
             picture("https://eve.example/who-looks"),
             picture("https://eve.example/.googleusercontent.com/"),
             picture("https://eve@a.googleusercontent.com/a"),
             picture("https://lh3.googleusercontent.com@eve.example/a"),
             picture("https://eve.googleusercontent.com/a"),
             picture("https://lh3.eve.googleusercontent.com/a"),
         }) {
        EXPECT_EQ(Ask(eve, path, parameters, auth).code, ReturnCode::ValidationError) << what;
        // Somebody else asks after each row, since a refusal is worth little if the service has
        // broken down over it.
        EXPECT_TRUE(ann.Call(GetProfile).WasSuccessful()) << "after " << what;
    }
    // Long, but not beyond measure: 200 letters are accepted and cut to 24, while the 200,000
    // above are refused.
    EXPECT_TRUE(eve.Call(UpdateProfile, {.UserName = std::string(200, 'x')}).WasSuccessful());
    EXPECT_EQ(eve.Call(GetProfile).result.Profile->UserName.size(), 24u);
    // U+3164 counts as a letter in Unicode but is drawn as a blank, so a team of this name would
    // seem to have none.
    EXPECT_FALSE(eve.Call(UpdateTeam, {{.Name = "\u3164\u3164\u3164", .Banner = "Moon"}}).WasSuccessful());
    eve.Call(SendTeamChatMessage, {std::string(50'000, '\x80')});
    // The message was 50,000 stray bytes that are no valid UTF-8. A letter of UTF-8 takes at most
    // four bytes, so 1200 bytes have room for 300 of them.
    for (auto& message : eve.Call(GetTeamChat).result.Messages) EXPECT_LE(message.Text.size(), 4u * 300);
}

// What is read for long, however little it was on its way. The machine may be busy: one undisturbed try is enough.
TEST_F(HostileTest, WhoMakesTheServiceReadHoldsUpNobody) {
    // 300,000 empty lists are some 900 kB, which Gzip packs into very little.
    const std::string lists = "{\"a\": [" + Repeated("[],", 300'000) + "[]]}";
    // Another thread makes the answer, while this one calls Now about once a millisecond. The
    // longest gap between two calls, divided by the whole time, is the share for which others were
    // held up: a gap of 5 ms within 100 ms gives 0.05. The caller's number can only fall, so the
    // best of several tries counts.
    const auto ask = [&](const WebQuestion& question, double& shareOfTime) {
        const double start = Clock::MachineTime();
        double longest = 0, last = start;
        auto answer = std::async(std::launch::async, [&] { return service->Answer(question); });
        while (answer.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready) {
            service->Now();  // as everybody does who is answered
            const double now = Clock::MachineTime();
            longest = std::max(longest, now - std::exchange(last, now));
        }
        shareOfTime = std::min(shareOfTime, longest / (Clock::MachineTime() - start));
        return answer.get();
    };
    double byCopy = 1, byCrash = 1;
    // The former server must go first, since the new one listens at the same address.
    site.reset();
    site = WebRequest::Serve(address, [&](const WebQuestion& question) { return ask(question, byCopy); });
    const auto bring = [&](const std::string& copy) {
        return ann.Call(SaveProgressCopy, {engine::ToBase64(engine::Gzip(copy))}).WasSuccessful();
    };
    EXPECT_FALSE(bring(lists)) << "nobody has so much, and it isn't even read";
    // The refused copy has been measured too and may have lowered the number, so it starts again
    // from the worst.
    byCopy = 1;
    // About 900 kB again, as 150,000 escapes of six letters, but now a single text in a single
    // entry. So it is accepted and really has to be read.
    const std::string words = "{\"a\": \"" + Repeated("\\u00e4", 150'000) + "\"}";
    for (int i = 0; i < 5 && byCopy > 0.5; ++i) EXPECT_TRUE(bring(words));
    EXPECT_LT(byCopy, 0.5);

    for (int i = 0; i < 5 && byCrash > 0.5; ++i) {
        const std::string name = fmt::format("{}-0.json", i);
        // Made over game and file name together, such as "garden_0-0.json". The name changes with
        // each try, so the signature has to be made anew.
        const std::string signature = engine::ToHex(engine::HmacSha256(service->GameSecret(), "garden_" + name));
        const Json report = Json::Object{{"game", "garden"}, {"fileName", name}, {"content", words}};
        EXPECT_EQ(
            ask({"POST", crashesPath, {{"x-corvane-crash-signature", signature}}, report.Write()}, byCrash).status,
            200);
    }
    EXPECT_LT(byCrash, 0.5);
}

// Nobody has looked yet who has signed them. Honest phones bring theirs another time.
TEST_F(HostileTest, OfManyWhoBringWhatIsLongToReadFewWait) {
    // None of the three is signed. The patch says as little as the others, but 70,000 spaces make
    // it long enough to wait for its turn.
    const WebQuestion copy{"POST", SaveProgressCopy.path, {}, "{}"}, crash{"POST", crashesPath, {}, "{}"},
        patch{"POST", UserSettingsPatch.path, {}, std::string(70'000, ' ') + "{}"};
    for (auto& question : {copy, crash, patch}) {
        // While the test holds this turn, no question gets to be read, so they pile up in the
        // queue.
        auto before = service->reading.Enter();
        std::vector<std::future<WebAnswer>> answers;
        const auto ask = [&](const char* who) {
            answers.push_back(std::async(std::launch::async, [&, who] {
                // The asker belongs to the thread, so it has to be set in the one that asks.
                FairLock::asker = who;
                return service->Answer(question);
            }));
        };
        // With mostWaiting at 20 she asks 25 times: 20 wait and five are sent away. The one
        // question of the other asker is counted apart and waits as well.
        for (size_t i = 0; i < FairLock::mostWaiting + 5; ++i) ask("eve");
        ask("ann");
        const auto isThere = [](auto& answer) {
            return answer.wait_for(std::chrono::milliseconds(1)) == std::future_status::ready;
        };
        // The loop needs no body, because isThere itself waits up to a millisecond for each
        // answer.
        for (int i = 0; i < 1000 && std::ranges::count_if(answers, isThere) < 5; ++i) {
        }
        std::vector<std::future<WebAnswer>> refused;
        for (auto& answer : answers)
            if (isThere(answer)) refused.push_back(std::move(answer));
        // A future that was moved from is no longer valid. These are dropped, as the loop at the
        // end calls get on whatever is left.
        std::erase_if(answers, [](auto& answer) { return !answer.valid(); });
        EXPECT_EQ(refused.size(), 5u) << question.path;
        for (auto& answer : refused) {
            const WebAnswer told = answer.get();
            // The refusal takes one of two forms, a status of 503 or a message in the body, and
            // either will do.
            EXPECT_TRUE(told.status == 503 || told.body.contains("Many bring much")) << told.status << told.body;
        }
        before.unlock();
        // Those who waited do get their turn. They may be refused for another reason, but not
        // because of the crowd.
        for (auto& answer : answers) EXPECT_FALSE(answer.get().body.contains("Many bring much"));
    }
}

TEST_F(HostileTest, WhoNeverHearsAnAnswerDoesNotFillTheDisk) {
    // Exists in this test alone. Each answer carries 5000 letters, so that a few of them already
    // make a noticeable amount in the table.
    constexpr Endpoint<SendTeamChatMessageParameters, ProfileResult> act{"/act"};
    service->On(act, [&](Asked&, const SendTeamChatMessageParameters& wanted) {
        service->file.Do("INSERT OR REPLACE INTO fact VALUES ('latest', ?)", wanted.Text);
        return ProfileResult{ProfileDTO{.UserName = std::string(5000, 'x')}};
    });
    // The sum over no rows is NULL in SQL, and ifnull makes it the 0 that the last check expects.
    const auto kept = [&] {
        return std::stoi(
            *service->file.Find("SELECT ifnull(sum(length(answer)), 0) FROM told WHERE device = ?", "eve"));
    };
    const auto storage = std::make_shared<MemoryStorage>();
    TestPhone(*service, "eve", storage).Call(CreateProfile, {.UserName = "Eve"});
    const auto ask = [&](auto endpoint, auto parameters) {  // as if she had heard nothing since
        // Each question comes from a new phone with its own copy of the storage as it was after
        // CreateProfile. So no phone can tell the service which later answers have been heard.
        TestPhone eve(*service, "eve", std::make_shared<MemoryStorage>(*storage));
        EXPECT_TRUE(eve.Call(endpoint, parameters).WasSuccessful());
    };
    for (int i = 0; i < 30; ++i) ask(act, SendTeamChatMessageParameters{std::to_string(i)});
    const int most = kept();
    // Thirty answers of 5000 letters would be over 150,000, so a part of them must have been
    // dropped by now.
    EXPECT_TRUE(most > 50'000 && most <= 100'000) << most;
    for (int i = 0; i < 3; ++i) ask(SearchTeam, SearchTeamParameters{.MaxResults = i});
    EXPECT_EQ(kept(), most) << "who searches has done nothing";
    service->Travel(oneDay);
    ann.Call(UpdateProfile, {.UserName = "Ann"});
    EXPECT_EQ(kept(), 0) << "their time is over, whoever asks next";
}

TEST_F(HostileTest, RefusalsFillNoLog) {
    const foundation::LogLines log;
    // The endpoints point into these strings, so the list is complete before the first is
    // registered: a vector that grows would move them.
    std::vector<std::string> paths;
    for (int i = 0; i < 150; ++i) paths.push_back(fmt::format("/path/{}", i));
    for (auto& path : paths)
        service->On(Endpoint<>{path.c_str()}, [](Asked&, const NullParameters&) { return NullResult(); });
    const auto refuse = [&](const std::string& path) { service->Answer({"POST", path, {}, "no question"}); };
    for (int i = 0; i < 50; ++i)
        for (const char* path : {"/path/0", "/path/1"}) refuse(path);
    // A hundred refusals on two paths leave two lines, one for each path.
    EXPECT_EQ(std::ranges::count(log.Text(), '\n'), 2) << log.Text();
    for (auto& path : paths) refuse(path);
    // Now 150 paths have been refused, yet the log stops at 100 lines: there is a limit for all
    // paths together, too.
    EXPECT_EQ(std::ranges::count(log.Text(), '\n'), 100) << log.Text();
    service->Travel(60);
    refuse("/path/0");
    // Before the clock moved, this path was refused 50 times in the first loop and once in the
    // round over all paths, and had a single line. Now one more line sums up what was left out.
    EXPECT_TRUE(log.Text().contains("/path/0 is refused 51 times: -7 ")) << log.Text();
}

TEST_F(HostileTest, ThePageOfTheServiceSaysHowMuchItTakes) {
    const std::string page = *Files::Read("docs/service.md");
    // The page must have a row for each measure, in exactly this form, so whoever changes a limit
    // has to change the page with it. An empty path stands there as "all else".
    for (auto& [path, most] : Measures()) {
        const std::string row = fmt::format("| {} | {} | {} | {} |\n", path.empty() ? "all else" : path, most.kilobytes,
                                            most.depth, most.entries);
        EXPECT_TRUE(page.contains(row)) << row;
    }
}

TEST_F(HostileTest, NobodyHasAccountsWithoutAnEnd) {
    TestPhone eve(*service, "eve's phone");
    eve.LogIn("eve");
    std::string former = "eve";
    for (int i = 0; i < 30; ++i) {
        const std::string next = fmt::format("eve {}", i);
        const auto moved = eve.Call(
            CreateOrUpdateUser,
            {{.AccessToken = "hers", .ExternalId = next, .MigrateFromExternalId = former, .AccountType = "apple"}});
        // The moves 0 to 18 succeed and the next one fails: with the account from LogIn that makes
        // 20.
        ASSERT_EQ(moved.WasSuccessful(), i < 19) << i;
        if (!moved.WasSuccessful()) break;
        // The next move comes from the account just made, so the phone has to take it over as its
        // own first.
        eve.user = moved.result.User;
        former = next;
    }
    // The refused move has cost her nothing: the last account that she got still works.
    EXPECT_TRUE(eve.Call(UserSettingsCreate).WasSuccessful());
}

// All that one can know of her: what her settings screen shows, her user's id, and an old phone of hers.
TEST_F(HostileTest, WhoKnowsAnIdIsNobodyElse) {
    TestPhone old(*service, "old phone");
    old.LogIn("ann");
    const std::string user = ann.user.Id;
    old.Call(LogoutFromDeviceUser);
    old.user = {};
    service->Travel(3600);
    EXPECT_EQ(old.Call(UserDelete, {user}).code, ReturnCode::AuthenticatedDataNotAllowed) << "it was hers an hour ago";
    // The id of a phone, the id of a user, one with control characters that a terminal would obey,
    // and one far too long.
    for (const std::string& id :
         {std::string("ann's phone"), user, std::string("a\x1b]0;title\a"), std::string(9000, 'x')}) {
        TestPhone eve(*service, id);
        EXPECT_EQ(eve.Call(GetProfile).code, ReturnCode::ProfileMissing) << id;
        // She isn't refused for the id that she came with, but given another, under which there is
        // no profile.
        EXPECT_NE(eve.backend.deviceUid, id);
        // From here on she also names the user whose id she knows, but has no secret to go with
        // it.
        eve.user.Id = user;
        EXPECT_TRUE(eve.Call(UserSupportConversationsGetAll).result.Messages.empty()) << id;
        eve.LogIn("eve");
        EXPECT_EQ(eve.Call(UserDelete, {user}).code, ReturnCode::AuthenticatedDataNotAllowed) << id;
    }
    EXPECT_TRUE(HasAnnWhatIsHers());
}

// He had her account on his phone once, and reads on the settings screen of hers what she is called.
TEST_F(HostileTest, ASecretOfOnePhoneSignsOnNoOther) {
    TestPhone eve(*service, "eve's phone");
    eve.LogIn("ann");
    EXPECT_TRUE(eve.Call(UserSettingsGet).result.UserSettings);
    const CloudUserDTO known = eve.user;
    eve.Call(LogoutFromDeviceUser);
    // Her user isn't cleared after the logout, so the old secret is still used to sign, and must
    // no longer count.
    EXPECT_EQ(eve.Call(UserSettingsGet).code, ReturnCode::AuthenticationFailed);
    TestPhone posing(*service, "ann's phone");
    posing.installId.Set("any");
    // The phone's id and the user are right, and so was the secret, but it had been given to
    // another phone.
    posing.user = known;
    EXPECT_EQ(posing.Call(UserSettingsGet).code, ReturnCode::AuthenticationFailed);
    EXPECT_TRUE(HasAnnWhatIsHers());
}

TEST_F(HostileTest, NobodyIsLoggedInWhoseUserIsGone) {
    TestPhone other(*service, "other phone");
    other.LogIn("ann");
    EXPECT_TRUE(ann.Call(UserDelete, {ann.user.Id}).WasSuccessful());
    // Tries the secret that the phone was given, and then an empty one: where a user is gone,
    // having no secret must not pass for the right one.
    for (const std::string& secret : {other.user.AuthSecret, std::string()}) {
        other.user.AuthSecret = secret;
        EXPECT_EQ(other.Call(UserSettingsCreate).code, ReturnCode::AuthenticationFailed) << secret;
    }
}

// Somebody who knew the phone's id was quicker, or the phone has lost what it was given.
TEST_F(HostileTest, NobodyIsLockedOut) {
    // Both come with the same id. The first to ask keeps it, also when asking again, and the
    // second gets another one instead of a refusal.
    TestPhone eve(*service, "new phone"), bob(*service, "new phone");
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(eve.Call(CreateProfile, {.UserName = "Eve"}).WasSuccessful());
    EXPECT_TRUE(bob.Call(CreateProfile, {.UserName = "Bob"}).WasSuccessful());
    EXPECT_NE(bob.backend.deviceUid, eve.backend.deviceUid);
    // Begins with the id and the storage that the other phone has by now, as the game would after
    // a restart.
    TestPhone again(*service, bob.backend.deviceUid, bob.kept);
    EXPECT_EQ(again.Call(GetProfile).result.Profile->UserName, "Bob") << "he stays the one that he has become";

    // A copy of the world from a time before it knew him.
    service->file.Do("DELETE FROM record WHERE type = 'Session'");
    EXPECT_EQ(again.Call(GetProfile).result.Profile->UserName, "Bob");
}

TEST_F(HostileTest, ALostPhoneIsLoggedOutFromAnother) {
    TestPhone found(*service, "lost phone"), next(*service, "next phone");
    found.LogIn("ann");
    // The true at the end asks that other phones be logged out with this login. The checks below
    // show it: the lost phone can no longer read or delete anything of the account, while the new
    // one finds the 777 coins.
    const CreateOrUpdateUserParameters wanted{{.AccessToken = "his", .ExternalId = "ann", .AccountType = "google"},
                                              true};
    next.user = next.Call(CreateOrUpdateUser, wanted).result.User;
    EXPECT_EQ(found.Call(UserSettingsGet).code, ReturnCode::AuthenticationFailed);
    EXPECT_TRUE(found.Call(UserSupportConversationsGetAll).result.Messages.empty());
    EXPECT_EQ(found.Call(UserDelete, {ann.user.Id}).code, ReturnCode::AuthenticatedDataNotAllowed);
    EXPECT_EQ(next.Call(UserSettingsGet).result.UserSettings->PrivateSettings["coins"].Int(), 777);
}

TEST_F(HostileTest, PlayersNeitherMoveTheClockNorTheTerminal) {
    const double before = service->Now();
    // Signed with the game's own secret and with the right path and body, so the 403 below isn't
    // about a faulty signature.
    const WebQuestion travel{"POST",
                             travelPath,
                             {{std::string(signatureHeader), Sign(travelPath, "86400", "", service->GameSecret(), "")}},
                             "86400"};
    EXPECT_EQ(service->Answer(travel).status, 403);
    // The clock goes on during the test, hence the second of tolerance; a journey that was let
    // through would show as 86,400.
    EXPECT_NEAR(service->Now(), before, 1);
    service->letsTimePass = true;
    // Now such journeys are allowed, and a thousand of a day each are asked for. Her account has
    // to outlast them.
    for (int i = 0; i < 1000; ++i) service->Answer(travel);
    EXPECT_TRUE(HasAnnWhatIsHers());
    // ESC and BEL each become a space, and so does U+009B, a control character of two bytes.
    // U+202E, which turns the direction of writing, is replaced as well, while the line break
    // stays.
    EXPECT_EQ(PlainText("a\x1b]0;b\a\xc2\x9b"
                        "c\u202E\nd"),
              "a ]0;b  c \nd");
    // Each byte that is no UTF-8 becomes one space. The usual replacement letter, U+FFFD, would
    // take three bytes in its place.
    EXPECT_EQ(PlainText("a\xff\x80z"), "a  z") << "and a letter takes no more room than it had on its way";
}
