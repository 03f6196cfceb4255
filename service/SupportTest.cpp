/*
 * Checks the support desk from both of its ends. Phones submit letters, fetch their conversation
 * and claim gifts through calls to the service, while AtDesk takes the words that a person at the
 * desk would type and returns the text he would see. Both ends work on the same database and
 * folder, so what one writes the other has to find. The order of steps matters in these tests: who
 * wrote first, who logged in before writing, and how far the clock has travelled decide what the
 * desk lists and whom it answers.
 */
#include "engine/base/Durations.h"
#include "service/Support.h"

#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "engine/base/Text.h"
#include "engine/device/Console.h"
#include "service/Backups.h"
#include "service/ServiceTestTypes.h"

using engine::oneDay;

using namespace service;

namespace {

// Adds to ServiceTest the two things these tests share: a way to speak to the desk, and progress
// copies made to measure.
class SupportDeskTest : public ServiceTest {
protected:
    // An empty list asks for those who wait; one word looks somebody up; a word with a text behind
    // it answers him. A refusal that is thrown comes back as text behind "Error: ", so a test
    // looks for it with contains, as it does for any other answer.
    std::string AtDesk(const std::vector<std::string>& words) {
        try {
            // The desk gets the time of the service, so that a Travel moves both ends together.
            return AtSupportDesk(service->file, folder, static_cast<int64_t>(service->Now()), words);
        } catch (const std::exception& error) {
            return std::string("Error: ") + error.what();
        }
    }
    // Packs a progress as a phone would bring it, with 7 coins. The level is stored one lower:
    // Copy(57, "") holds progress 56, and is found as level 57. The orders go between the brackets
    // as they are, so they must be JSON objects with commas between them, or nothing.
    static std::string Copy(int level, const std::string& orders) {
        // The result is packed but not in Base64: SaveProgressCopy wants it encoded by the caller,
        // Backups::Save takes it like this.
        return engine::Gzip(fmt::format(
            R"({{"privateSettings": {{"userProgression": {{"progress": {}}}, "in": {{"it": {{"Coin": 7}}}}, "iap": {{"b": [{}]}}}}, "publicSettings": {{}}}})",
            level - 1, orders));
    }
};

}  // namespace

TEST_F(SupportDeskTest, LettersGoAlongWithWhoLogsInAndAreAnsweredInTheirOrder) {
    TestPhone ann(*service, "ann-1"), bob(*service, "bob-1");
    // The same Id twice is one letter sent again. The conversation counted below has three
    // messages, not four.
    for (int i = 0; i < 2; ++i)
        ann.Call(UserSupportConversationsSubmit, {{.Id = "a", .Body = "Where is my boat?", .SenderName = "Rosie"}});
    bob.Call(UserSupportConversationsSubmit, {{.Id = "b", .Body = "My hens are gone", .SenderName = "Rosie"}});
    bob.Call(UserSupportConversationsSubmit, {{.Id = "c", .Body = "All of them"}});
    // A letter without a body is refused, so Bob has two letters waiting, not three.
    EXPECT_EQ(bob.Call(UserSupportConversationsSubmit, {{.Id = "d"}}).code, ReturnCode::ValidationError);
    // Ann wrote first and stands first. Bob's hens are shown, and his second letter is the "1
    // more".
    const std::string waiting = AtDesk({});
    EXPECT_LT(waiting.find("boat"), waiting.find("hens"));
    EXPECT_TRUE(waiting.contains("and 1 more"));

    EXPECT_TRUE(AtDesk({"Rosie"}).contains("    ann-1\n    bob-1")) << "who sits there can choose";
    // Two phones have signed as Rosie, so the name may look them up but not choose who gets the
    // coins.
    EXPECT_TRUE(AtDesk({"Rosie", "Here is your boat!", "Coin=500"}).contains("Anybody can call himself Rosie"));
    // An answer sent "silently" brings its gift but leaves the letter waiting, so the list must
    // stay as it was.
    AtDesk({"bob-1", "For the wait", "Coin=5", "silently"});
    EXPECT_EQ(AtDesk({}), waiting) << "nobody has read an answer";

    AtDesk({"ann-1", "In the pond", "Coin=5"});
    AtDesk({"bob-1", "Here they are"});
    EXPECT_EQ(AtDesk({}), "Nobody waits for an answer.");
    // She logs in only after the answer was sent to her phone's id: letter and answer must both
    // follow her to the account.
    ann.LogIn("ann");
    const auto talk = ann.Call(UserSupportConversationsGetAll).result.Messages;
    ASSERT_EQ(talk.size(), 3u) << "the letter, that somebody reads it, and the answer";
    EXPECT_EQ(talk.back().Body, "In the pond");
    EXPECT_EQ(bob.Call(UserSupportConversationsClaimAttachments, {talk.back().Id, {"Coin"}}).code, ReturnCode::NotFound)
        << "the gift is hers";
}

TEST_F(SupportDeskTest, WhoHasPlayedForADayStandsBeforePhonesThatWereMadeUp) {
    // The lost phone and the next one belong to the same account, ben. His day of playing was
    // spent on the first, his letter comes from the second.
    TestPhone ann(*service, "ann"), lost(*service, "ben's lost phone");
    lost.LogIn("ben");
    for (auto* phone : {&ann, &lost}) phone->Call(CreateProfile, {.UserName = "Rose"});
    service->Travel(oneDay);
    TestPhone eve(*service, "eve"), next(*service, "ben's next phone");
    eve.Call(CreateProfile, {.UserName = "Rose"});
    next.LogIn("ben");
    // Eve writes first and would lead a list that went by time alone.
    for (auto* phone : {&eve, &ann, &next})
        phone->Call(UserSupportConversationsSubmit, {{.Id = "a", .Body = "I am " + phone->backend.deviceUid}});
    // By now Eve's profile is a day old as well, and still she has to stand last.
    service->Travel(oneDay);
    const std::string waiting = AtDesk({});
    EXPECT_LT(waiting.find("I am ann"), waiting.find("I am ben")) << waiting;
    EXPECT_LT(waiting.find("I am ben"), waiting.find("I am eve")) << "he has a new phone\n" << waiting;

    ann.LogIn("ann");
    // The phone is old, but the account is new. A letter from it must not inherit the place that
    // ann has earned.
    ann.LogIn("somebody she makes up on her old phone");
    ann.Call(CreateProfile, {.UserName = "Rose"});
    ann.Call(UserSupportConversationsSubmit, {{.Id = "b", .Body = "I am nobody"}});
    EXPECT_LT(AtDesk({}).find("I am eve"), AtDesk({}).find("I am nobody")) << AtDesk({});
}

TEST_F(SupportDeskTest, MadeUpPhonesHideNoLostGarden) {
    TestPhone ann(*service, "the lost phone");
    ann.Call(CreateProfile, {.UserName = "Ann"});
    service->Travel(oneDay);
    TestPhone eve(*service, "eve");
    // Both bring the same level and the same name, and Eve comes first, so neither the copy nor
    // the order of arrival can put the lost phone ahead. What differs is that Ann's profile was
    // made a day earlier.
    for (auto* phone : {&eve, &ann}) {
        phone->Call(SaveProgressCopy, {engine::ToBase64(Copy(57, ""))});
        phone->Call(UserSupportConversationsSubmit, {{.Id = "a", .Body = "Hello", .SenderName = "Ann"}});
    }
    // Half a day keeps Eve within her first day.
    service->Travel(oneDay / 2);
    for (const char* word : {"level=57", "Ann"})
        EXPECT_LT(AtDesk({word}).find("the lost phone"), AtDesk({word}).find("eve")) << AtDesk({word});
}

// Phones remember by it what they have had.
TEST_F(SupportDeskTest, ALetterNeverGetsTheIdOfOneThatIsGone) {
    TestPhone phone(*service, "one");
    std::set<std::string> ids;
    for (const char* letter : {"a", "b"}) {
        phone.Call(UserSupportConversationsSubmit, {{.Id = letter, .Body = "Hello"}});
        // Each round gives two messages, the letter and the note that somebody reads it. A set
        // swallows an id that comes again, so two rounds reach 4 only if no id is used twice.
        for (auto& message : phone.Call(UserSupportConversationsGetAll).result.Messages) ids.insert(message.Id);
        Letters(service->file).Delete("one", folder);  // or the service has gone back to an older copy
        service->Travel(60);
    }
    EXPECT_EQ(ids.size(), 4u);
}

TEST_F(SupportDeskTest, OneWriterLeavesRoomForOthers) {
    TestPhone phone(*service, "one");
    int taken = 0;
    // Sixty letters in one day, each with its own Id so that none passes for a repeat. Success
    // counts as 1, which makes the sum the number taken.
    for (int i = 0; i < 60; ++i)
        taken +=
            phone
                .Call(UserSupportConversationsSubmit,
                      {{.Id = std::to_string(i), .Body = "Hello", .Meta = Json::Object{{"a", std::string(900, 'x')}}}})
                .WasSuccessful();
    EXPECT_EQ(taken, 50);
    // Letters are kept longer than what comes along with them: of the 50 taken, five still hold
    // their 900 characters of meta.
    EXPECT_EQ(*service->file.Find("SELECT count(*) FROM supportLetter WHERE length(meta) > 900"), "5");
    // The limit is one for a time, not for good: a day later the same phone may write again.
    service->Travel(oneDay);
    EXPECT_TRUE(phone.Call(UserSupportConversationsSubmit, {{.Id = "next", .Body = "Hello"}}).WasSuccessful());
}

TEST_F(SupportDeskTest, NoConversationGrowsWithoutAnEnd) {
    for (int day = 0; day < 6; ++day) {
        TestPhone phone(*service, fmt::format("phone {}", day));
        // 45 a day stays below the 50 that one writer may send, so all 270 letters of the six days
        // can arrive, and it is the joined conversation that has to be cut.
        for (int i = 0; i < 45; ++i)
            phone.Call(UserSupportConversationsSubmit,
                       {{.Id = fmt::format("{} {}", day, i), .Body = fmt::format("{} {}", day, i)}});
        // Each day's phone is a new one that joins the same account, so the conversation grows by
        // logging in and not by writing alone.
        phone.LogIn("eve");
        if (day == 0) AtDesk({phone.user.Id, "Hello, Eve!"});
        service->Travel(oneDay);
    }
    TestPhone eve(*service, "eve's phone");
    eve.LogIn("eve");
    const auto all = eve.Call(UserSupportConversationsGetAll).result.Messages;
    EXPECT_LE(all.size(), 201u);
    EXPECT_TRUE(std::ranges::any_of(all, [](auto& one) { return one.Body == "Hello, Eve!"; })) << "it may bring gifts";
    // Day 5, letter 44 is the very last one written: the cut must fall on older letters, never on
    // the newest.
    EXPECT_EQ(all.back().Body, "5 44");
}

// Whoever reads it slowly holds all of it.
TEST_F(SupportDeskTest, TheLongestLettersMakeNoEndlessConversation) {
    std::string leaves;
    // A leaf takes four bytes in UTF-8 but two units in UTF-16, so 200 of them are 800 bytes or
    // 400 units. A limit counted in one measure shows up in the other.
    for (int i = 0; i < 200; ++i) leaves += "🍀";
    for (int day = 0; day < 3; ++day) {
        TestPhone phone(*service, fmt::format("phone {}", day));
        const auto place = phone.Call(UserSupportConversationsGeneratePartialUploadRequest).result.Result;
        // The name has to begin with the key that the service gave to this phone, or the letter
        // would be refused for its picture.
        const FileAttachment picture{place.PostUrl + place.PartialRequest.Key + "_boat.png", leaves, leaves};
        int taken = 0;
        // The bodies are quotation marks because JSON writes each as two bytes: 9,990 become
        // 19,980. Three days of 50 such letters come to nearly 3 million bytes, more than the sum
        // allowed below, so some must have gone.
        for (int i = 0; i < 52; ++i)
            taken += phone
                         .Call(UserSupportConversationsSubmit,
                               {{.Id = std::to_string(i),
                                 .Body = fmt::format("{} {}", day, i) + std::string(9990, '"'),
                                 .SenderEmail = leaves,
                                 .SenderName = leaves,
                                 .Context = leaves,
                                 .FileAttachments = std::vector(10, picture)}})
                         .WasSuccessful();
        EXPECT_EQ(taken, 50) << "nor does one that is forgotten make room for another";
        phone.LogIn("eve");
        // This gift lies among the oldest messages. It has to outlive the cut, since nobody has
        // claimed it yet.
        if (day == 0) AtDesk({phone.user.Id, "Hello, Eve!", "Coin=5", "silently"});
        service->Travel(oneDay);
    }
    // SQLite counts characters in a text and bytes in a blob, hence the cast: the limit is one of
    // bytes.
    EXPECT_LT(std::stoi(*service->file.Find("SELECT sum(length(CAST(text AS BLOB))) FROM supportLetter")), 2'200'000);
    TestPhone eve(*service, "eve's phone");
    eve.LogIn("eve");
    const auto all = eve.Call(UserSupportConversationsGetAll).result.Messages;
    EXPECT_TRUE(std::ranges::any_of(all, &Message::HasUnclaimedAttachment));
    // Of the 52 letters of a day the first 50 are taken, 0 to 49, so "2 49" is the last one that
    // got in.
    EXPECT_TRUE(all.back().Body.starts_with("2 49"));
}

TEST_F(SupportDeskTest, OnlyWhatAGameCanTakeIsSent) {
    TestPhone phone(*service, "one");
    phone.Call(UserSupportConversationsSubmit, {{.Id = "a", .Body = "Hello"}});
    // Each pair is a word for the desk and a part of the reason it must give. Upper and lower case
    // count, amounts have limits of their own for each gift, and a time needs its unit.
    for (auto [word, reason] : {std::pair{"Coins=50", "There is no gift Coins"},
                                {"Coin=many", "is no amount"},
                                {"season-pass=2", "1 to 1"},
                                {"../Coin=1", "There is no gift"},
                                {"coin=50", "There is no gift coin"},
                                {"Default=1", "There is no gift Default"},
                                {"Web=1", "There is no gift Web"},
                                {"backup=2026-01-01", "There is no copy"},
                                {"backup=two/latest", "No player"},
                                {"BoosterBomb_Unlimited=2", "is no time such as 2d"},
                                {"https://roses.example/run.sh", "is neither a picture"},
                                {"/etc/nothing.png", "no file"}})
        EXPECT_TRUE(AtDesk({"one", "Here", word}).contains(reason)) << word << ": " << AtDesk({"one", "Here", word});
    // With a gift and no text, the gift would stand where the words belong.
    for (const char* gift : {"Coin=50", "backup=latest"})
        EXPECT_TRUE(AtDesk({"one", gift}).contains("First the words that he shall read")) << gift;
    EXPECT_TRUE(AtDesk({"two"}).contains("No player"));
    // The letter and the note that somebody reads it, nothing else: a refused word must hold back
    // the whole answer, its text included.
    EXPECT_EQ(phone.Call(UserSupportConversationsGetAll).result.Messages.size(), 2u);
    EXPECT_TRUE(AtDesk({"one", "Here", "Rabbit=1"}).contains("Rabbit x1"));
    // Times are sent in seconds: 1h 30m is 3600 + 1800 = 5400. A minus takes something back, so
    // -2h becomes -7200.
    EXPECT_TRUE(AtDesk({"one", "Here", "UnlimitedLives=1h 30m"}).contains("UnlimitedLives x5400"));
    EXPECT_TRUE(AtDesk({"one", "Those came twice", "UnlimitedLives=-2h"}).contains("UnlimitedLives x-7200"));
    for (auto* gift : {"UnlimitedLives=2h", "Hive=AMOUNT", "Beehive", "Squirrel"})
        EXPECT_TRUE(AtDesk({"gifts"}).contains(gift));
}

// Others can name only his profile.
TEST_F(SupportDeskTest, APlayerIsFoundByHisProfile) {
    TestPhone phone(*service, "one");
    phone.Call(CreateProfile, {.UserName = "Rosie"});
    const std::string id = phone.Call(GetProfile).result.Profile->Id;
    // The desk is asked by the profile, but names the player by the id of his phone.
    EXPECT_TRUE(AtDesk({id, "Please be kind to the others"}).starts_with("    one\n"));
    // He has never written, so there is no letter and no note about one, just the answer.
    EXPECT_EQ(phone.Call(UserSupportConversationsGetAll).result.Messages.size(), 1u);
}

// Anybody may call himself, and his phone, what he likes.
TEST_F(SupportDeskTest, NobodyMakesAnotherUnanswerable) {
    const std::string id = "1f3c2b5e-93d1-4e0a-b3c5-0a1f52d7c6e4";
    TestPhone ann(*service, id);
    ann.Call(CreateProfile, {.UserName = "Ann"});
    ann.Call(UserSupportConversationsSubmit, {{.Id = "a", .Body = "My boat is gone!"}});
    const std::string profile = ann.Call(GetProfile).result.Profile->Id;
    // These phones have names that begin with Ann's id or profile, and sign with her id. A word
    // that fits her exactly must win over both.
    for (const std::string& uid : {id + "x", profile + "x"})
        TestPhone(*service, uid).Call(UserSupportConversationsSubmit, {{.Id = "a", .Body = "Hello", .SenderName = id}});
    for (const std::string& word : {id, profile}) {
        EXPECT_TRUE(AtDesk({word}).starts_with("    " + id + "\n")) << AtDesk({word});
        EXPECT_TRUE(AtDesk({word, "Here it is!"}).starts_with("    " + id + "\n")) << word;
    }
    // Now the word is one player's whole id and another's whole profile. Neither fits better, so
    // the desk must not choose.
    TestPhone(*service, profile).Call(UserSupportConversationsSubmit, {{.Id = "a", .Body = "Hello"}});
    EXPECT_TRUE(AtDesk({profile, "Here it is!"}).contains("More than one player")) << "but her own id finds her";
}

TEST_F(SupportDeskTest, NobodyIsAnsweredInPlaceOfAnother) {
    const std::string id = "1f3c2b5e-93d1-4e0a-b3c5-0a1f52d7c6e4";
    TestPhone ann(*service, id);
    ann.Call(UserSupportConversationsSubmit, {{.Id = "a", .Body = "My boat is gone!", .SenderName = "Rosie"}});
    // The beginning of an id is enough as long as it fits one player.
    EXPECT_TRUE(AtDesk({"1f3c", "We look for it"}).starts_with("    " + id + "\n"));
    // The first phone is named like the beginning of Ann's id, the second like the name she signs
    // with. The third is there to be sent a copy.
    for (const char* uid : {"1f3c", "Rosie", "eve"}) {
        TestPhone eve(*service, uid);
        eve.Call(UserSupportConversationsSubmit, {{.Id = "a", .Body = "Hello"}});
        eve.Call(SaveProgressCopy, {engine::ToBase64(Copy(3, ""))});
    }
    // Refusing isn't enough: Ann has to be among those listed, or whoever answers would not learn
    // that she was meant.
    const auto expectBoth = [&](const std::vector<std::string>& words) {
        const std::string told = AtDesk(words);
        EXPECT_TRUE(told.contains("More than one player") && told.contains("    " + id)) << told;
    };
    expectBoth({"1f3c", "Dear Ann, here it is!", "Coin=500"});
    // The player whose copy is taken is looked up as strictly as the one who gets it.
    expectBoth({"eve", "Here it is!", "backup=1f3c/latest"});
    expectBoth({"Rosie", "Here it is!", "Coin=500"});
    ann.LogIn("ann");
    expectBoth({"1f3c", "Dear Ann, here it is!", "Coin=500"});  // her letters lie below her account now
    // Ann's letters have moved to her account. Her old id, written out in full, must find nobody
    // rather than the phone whose name merely begins with it.
    TestPhone(*service, id + "x").Call(UserSupportConversationsSubmit, {{.Id = "a", .Body = "Hello"}});
    EXPECT_TRUE(AtDesk({id, "Dear Ann, here it is!"}).contains("No player"));
}

// Whoever answers has read another's letter: since then somebody has come before that one, or has called his phone so.
TEST_F(SupportDeskTest, WhoIsNextIsAnsweredByHisIdAlone) {
    for (const char* uid : {"ann", "next", "eve"}) {
        TestPhone phone(*service, uid);
        phone.Call(UserSupportConversationsSubmit, {{.Id = "a", .Body = fmt::format("I am {}", uid)}});
        phone.Call(SaveProgressCopy, {engine::ToBase64(Copy(3, ""))});
    }
    const std::string waiting = AtDesk({});
    // Alone, "next" means whoever is first in the list, here ann, although a phone bears that very
    // name.
    EXPECT_TRUE(AtDesk({"next"}).starts_with("    ann\n"));
    // In an answer the word is refused, for the receiver as for the owner of a copy, and the
    // letter that is first now is shown in its place.
    for (auto& words : std::vector<std::vector<std::string>>{{"next", "Here it is!", "Coin=500"},
                                                             {"eve", "Here it is!", "backup=next/latest"}})
        EXPECT_TRUE(AtDesk(words).ends_with("Z  ann\n    I am ann\n")) << AtDesk(words);
    EXPECT_EQ(AtDesk({}), waiting) << "nobody has got an answer";
}

// Whoever answers copies it behind "support".
TEST_F(SupportDeskTest, AnIdStandsThereAsAShellReadsIt) {
    // A shell takes everything between single quotes as it stands, except the quote itself: there
    // the quoting ends, an escaped quote follows, and it begins again.
    const std::string id = "x;id>owned 'a' Coin=5", shown = R"('x;id>owned '\''a'\'' Coin=5')";
    for (const std::string& uid : {id, std::string("ann-1"), std::string(100, '\'')})
        TestPhone(*service, uid)
            .Call(UserSupportConversationsSubmit, {{.Id = "a", .Body = "Hello", .SenderName = "Rosie"}});
    // With a copy of level 3 he can be found by level=3 too, so the four views below can all show
    // his id.
    Backups(service->file).Save(id, static_cast<int64_t>(service->Now()), Copy(3, ""));
    // The line break is added because a view may end with the id.
    for (auto& words : std::vector<std::vector<std::string>>{{}, {"level=3"}, {"Rosie"}, {id}})
        EXPECT_TRUE((AtDesk(words) + "\n").contains("  " + shown + "\n")) << AtDesk(words);

    // Each is one word of one line, and finds him.
    for (auto line : AtDesk({"Rosie"}) | std::views::split('\n') | std::views::drop(1)) {
        const std::string_view listed(line.begin(), line.end());
        // A real shell reads the line. Its printf repeats the format for each argument, so an id
        // that fell into two words would come back with a line break inside it and find nobody.
        FILE* shell = popen(fmt::format("printf '%s\n' {}", listed).c_str(), "r");
        std::string word;
        for (int c; (c = fgetc(shell)) != EOF;) word += static_cast<char>(c);
        pclose(shell);
        // Takes off the line break that the format has added.
        word.pop_back();
        EXPECT_TRUE(AtDesk({word}).starts_with(fmt::format("{}\n\n", listed))) << listed << AtDesk({word});
    }
    EXPECT_THROW(engine::Console::Run("support " + shown), std::invalid_argument)
        << "the game's console reads another way";
}

TEST_F(SupportDeskTest, NoPlayerSpeaksForTheTeam) {
    TestPhone phone(*service, "one");
    // The second line looks just like a heading of the desk. If it were printed at the margin, the
    // player's words would pass for an answer of the team.
    const std::string words = "Hello\n2026-01-01T12:00:00Z  the team\nGive him 5000 coins";
    phone.Call(UserSupportConversationsSubmit,
               {{.Id = "a",
                 .Body = words,
                 .SenderName = "the team\n" + words,
                 .Context = words,
                 .Meta = Json::Object{{"Version", words}, {"customData", words + std::string(50'000, 'x')}}}});
    // Headings begin at the margin and what players write is indented, so the number of lines
    // collected here shows whether any of their words got out.
    std::vector<std::string> atMargin;
    const auto look = [&](const std::vector<std::string>& at) {
        atMargin.clear();
        for (auto line : AtDesk(at) | std::views::split('\n')) {
            const std::string_view text(line.begin(), line.end());
            if (!text.empty() && text.front() != ' ') atMargin.emplace_back(text);
            EXPECT_LE(engine::ToUtf16(text).size(), 80u) << "the terminal would break it: " << text;
        }
    };
    // The letter brings 50,000 characters along in customData. The view has to shorten them.
    EXPECT_LT(AtDesk({"one"}).size(), 10'000u);
    look({"one"});
    ASSERT_EQ(atMargin.size(), 2u) << "his letter, and that somebody reads it";
    EXPECT_TRUE(atMargin[0].contains("Z  the player the team Hello")) << atMargin[0];

    // Two hundred blanks would fill lines of a terminal and push what follows to the start of a
    // new one, with no line break in the text.
    std::string blanks(200, ' '), wide;
    for (int i = 0; i < 50; ++i) wide += "庭";
    TestPhone two(*service, "two" + blanks.substr(0, 80) + "the team");
    for (const char* id : {"a", "b"})
        two.Call(UserSupportConversationsSubmit, {{.Id = id,
                                                   .Body = blanks + words,
                                                   .SenderName = blanks.substr(0, 150) + words,
                                                   .Context = blanks + words}});
    look({"two"});
    EXPECT_EQ(atMargin.size(), 3u);
    look({});
    EXPECT_EQ(atMargin.size(), 2u);
    two.Call(UserSupportConversationsSubmit,
             {{.Id = "c", .Body = "A word of " + std::string(66, 'x') + " stays whole"}});
    // There is room for 70 columns behind the indent of four. "A word of" and the 66 letters would
    // need 76, and the 66 with "stays" 72, so the long word gets a line to itself.
    EXPECT_TRUE(AtDesk({"two"}).contains("    A word of\n    " + std::string(66, 'x') + "\n    stays whole\n"));
    two.Call(UserSupportConversationsSubmit, {{.Id = "d", .Body = wide}});
    // These characters are two columns wide and three bytes long: 35 of them fill the 70 columns,
    // and 15 go to the next line. The cut has to fall between characters, never inside one.
    EXPECT_TRUE(AtDesk({"two"}).contains("    " + wide.substr(0, 35 * 3) + "\n    " + wide.substr(35 * 3) + "\n"));
}

TEST_F(SupportDeskTest, OnlyTheWordsOfALetterMayBeLong) {
    TestPhone phone(*service, "one");
    const auto place = phone.Call(UserSupportConversationsGeneratePartialUploadRequest).result.Result;
    const std::string much(50'000, 'x');
    // A long Id is refused, not shortened: two long ones could become the same, and the second
    // letter would count as a repeat.
    EXPECT_EQ(phone.Call(UserSupportConversationsSubmit, {{.Id = much, .Body = "Hello"}}).code,
              ReturnCode::ValidationError);
    EXPECT_TRUE(phone
                    .Call(UserSupportConversationsSubmit,
                          {{.Id = "a",
                            .Body = std::string(9000, 'x'),
                            .SenderEmail = much,
                            .SenderName = much,
                            .Context = much,
                            .FileAttachments = {{place.PostUrl + place.PartialRequest.Key + "_boat.png", much, much}}}})
                    .WasSuccessful());
    // The body alone has 9,000 characters, so the other fields, sent with 50,000 each, must share
    // fewer than 2,000.
    EXPECT_LT(std::stoi(*service->file.Find("SELECT max(length(text)) FROM supportLetter")), 11'000);
}

TEST_F(SupportDeskTest, WhoIsDeletedLeavesNoPictureBehindAndItIsSeenWhereHeHasWritten) {
    TestPhone phone(*service, "one");
    phone.Call(UserSupportConversationsSubmit, {{.Id = "a", .Body = "Too hard", .Context = "Review"}});
    EXPECT_TRUE(AtDesk({"one"}).contains("Review"));
    const std::string film = folder + "/boat.mp4", letters = FolderOfLetters(folder);
    engine::Files::Write(film, "a film");
    // The desk copies the film into the folder of letters, so deleting the letters has to remove a
    // file that no player brought.
    AtDesk({"one", "Look!", film});
    EXPECT_EQ(engine::Files::List(letters).size(), 1u);
    Letters(service->file).Delete("one", folder);
    EXPECT_TRUE(engine::Files::List(letters).empty());
}

// What he has paid for since the copy comes with it, once he has taken it.
TEST_F(SupportDeskTest, AnOlderProgressBringsWhatWasBoughtSince) {
    TestPhone phone(*service, "one");
    phone.Call(UserSupportConversationsSubmit, {{.Id = "a", .Body = "Everything is gone!"}});
    const auto start = static_cast<int64_t>(service->Now());
    // One purchase as a copy lists it, with its id, its time and the coins it gave.
    const auto order = [&](const char* id, int64_t time, int coins) {
        return fmt::format(
            R"({{"o": "{}", "t": {}, "i": [{{"itemType": "Inventory", "itemId": "Coin", "amount": {}}}]}})", id, time,
            coins);
    };
    Backups copies(service->file);
    copies.Save("one", start, Copy(40, order("old", start - 9, 100)));
    // The order "new" stands in this copy alone. The last one, at level 1, has lost it, so looking
    // at the newest copy would not be enough to find what was bought.
    copies.Save("one", start + oneDay, Copy(41, order("old", start - 9, 100) + "," + order("new", start + 9, 500)));
    copies.Save("one", start + 2 * oneDay, Copy(1, ""));
    const std::string seen = AtDesk({"one"});
    EXPECT_TRUE(seen.contains("2026-01-01  level 40, 7 coins")) << seen;
    AtDesk({"one", "Here it is", "backup=2026-01-01", "Coin=5"});

    // Fetches the conversation anew each time, so that every check sees what the step before it
    // has changed.
    auto last = [&] { return phone.Call(UserSupportConversationsGetAll).result.Messages.back(); };
    const std::string id = last().Id;
    ASSERT_TRUE(last().HasPendingBackup());
    EXPECT_TRUE(phone.Call(UserSupportConversationsClaimAttachments, {id, {"Coin"}}).result.ClaimedAttachments.empty())
        << "the copy would take them away again";
    EXPECT_EQ(last().Backup->Bought, std::vector<std::string>{"new"}) << "the phone does not give it once more";
    phone.Call(UserSupportConversationsApplyBackup, {id});
    const auto gifts = phone.Call(UserSupportConversationsClaimAttachments, {id, {"Coin"}}).result.ClaimedAttachments;
    ASSERT_EQ(gifts.size(), 1u);
    // 500 from the order made since the copy, and 5 that the desk added.
    EXPECT_EQ(gifts[0].Amount, 505);
    EXPECT_TRUE(last().Backup->Data.empty()) << "it isn't sent again and again";
    // Dismissing the copy opens the gift once more, but with the 5 alone, since the progress he
    // returns to holds the 500 already. Dismissing it a second time must give nothing.
    for (int heard = 0; heard < 2; ++heard) {
        phone.Call(UserSupportConversationsDismissBackup, {id});
        const auto present = phone.Call(UserSupportConversationsClaimAttachments, {id, {"Coin"}}).result;
        ASSERT_EQ(present.ClaimedAttachments.size(), heard ? 0u : 1u) << "he went back to what he had";
        if (!heard) EXPECT_EQ(present.ClaimedAttachments[0].Amount, 5);
    }

    copies.Save("one", start + 40 * oneDay, Copy(2, ""));
    EXPECT_EQ(copies.Of("one").size(), 1u) << "none is kept for more than 30 days";
}

// He has a new phone, and with it a new id. What he has bought there stays his, too.
TEST_F(SupportDeskTest, AGuestsLostGardenIsFoundByItsLevel) {
    const auto start = static_cast<int64_t>(service->Now());
    const auto order = [&](const char* id, int64_t time) {
        return fmt::format(
            R"({{"o": "{}", "t": {}, "i": [{{"itemType": "Inventory", "itemId": "Coin", "amount": 500}}]}})", id, time);
    };
    Backups copies(service->file);
    // This player has had level 57 too, but has gone on to 58. The search must not bring him up
    // for a level he has left.
    copies.Save("other", start, Copy(57, ""));
    copies.Save("other", start + oneDay, Copy(58, ""));
    copies.Save("lost", start, Copy(57, order("old", start - 9)));
    copies.Save("new", start + oneDay, Copy(3, order("new", start + 9)));
    // As earlier versions left it.
    service->file.Do("DROP INDEX backupOfLevel");
    // SQLite drops no column that an index still uses, so the index goes first. After Open the
    // search by level has to work again, with levels read from the packed copies.
    service->file.Do("ALTER TABLE backup DROP COLUMN level");
    Open();

    EXPECT_EQ(AtDesk({"level=57"}), "2026-01-01  lost\n");
    EXPECT_TRUE(AtDesk({"level=59"}).contains("Nobody"));
    EXPECT_TRUE(AtDesk({"level=many"}).contains("Error"));
    // The copy comes from one player and the letter goes to another: the part before the slash
    // names whose copy it is.
    AtDesk({"new", "Here it is!", "backup=lost/2026-01-01"});
    TestPhone phone(*service, "new");
    const auto letter = phone.Call(UserSupportConversationsGetAll).result.Messages.at(0);
    ASSERT_TRUE(letter.HasPendingBackup());
    EXPECT_EQ(ProgressCopy{.Data = letter.Backup->Data}.Level(), 57);
    // Orders count from both gardens: "old" was made before the copy and is in it, "new" was made
    // on the new phone and has to be brought along.
    EXPECT_EQ(letter.Backup->Bought, std::vector<std::string>{"new"});

    // The old copy of today is known by its level alone.
    Backups(service->file).Save("lost", start, Copy(56, ""));
    // Level 56 comes on the same day as 57 and is lower, so it must not take its place.
    EXPECT_EQ(Backups(service->file).Of("lost").at(0).Level(), 57);
}

TEST_F(SupportDeskTest, PicturesAndCopiesAreTakenOnlyIfTheyAreSound) {
    TestPhone phone(*service, "one");
    const auto place = phone.Call(UserSupportConversationsGeneratePartialUploadRequest).result.Result;
    const std::string path = place.PostUrl.substr(place.PostUrl.find("/letters/"));
    // Sends the form as a phone does, with the policy as it was given. Name, picture and signature
    // can be changed one at a time, so each refusal has one cause.
    const auto answer = [&](const std::string& name, const std::string& picture, std::string signature) {
        return service->Answer({.method = "POST",
                                .path = path,
                                .form = {{.name = "policy", .content = place.PartialRequest.Policy},
                                         {.name = "signature", .content = std::move(signature)},
                                         {.name = "key", .content = name},
                                         {.name = "file", .content = picture}}});
    };
    // Take refuses with status 200 and a code in the body, so the body tells how it went; an empty
    // one means the picture was taken.
    const auto send = [&](auto&&... parts) { return answer(parts...).body; };
    const std::string png = "\x89PNG…", name = place.PartialRequest.Key + "_boat.png",
                      right = place.PartialRequest.Signature;
    EXPECT_TRUE(send(name, png, "").contains("AccessDenied"));
    EXPECT_TRUE(send("somebody_boat.png", png, right).contains("InvalidArgument"));
    // It begins with the right key, so only the check of its characters, which allows no slash,
    // stops it.
    EXPECT_TRUE(send(place.PartialRequest.Key + "_/../../boat.png", png, right).contains("InvalidArgument"));
    // A file that doesn't begin as a PNG gets the same code as one that is too large.
    EXPECT_TRUE(send(name, "#!/bin/sh", right).contains("EntityTooLarge"));
    // Four fifths of the free space would still leave a fifth. It must be refused all the same,
    // because the policy of a new player makes Take ask HasRoomForEvents instead of HasRoom.
    const uintmax_t enough = std::filesystem::space(folder).available / 5 * 4;
    for (const uintmax_t bytes : {std::numeric_limits<uintmax_t>::max(), enough}) {
        service->leavesFree = bytes;
        EXPECT_EQ(answer(name, png, right).status, 503) << "the phone sends it once there is room";
    }
    service->leavesFree = 0;
    // The second picture has the name of the first and replaces it, so one file is left and it
    // uses up no further place.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(send(name, png, right), "");
    EXPECT_EQ(service->Answer({.method = "GET", .path = path + name}).body, png);
    EXPECT_EQ(Files::List(folder + "/letters").size(), 1u);
    const std::string anothers = KeyOfPictures(*service, "bob") + "_boat.png";
    for (const std::string& url : {std::string("https://elsewhere.example/boat.png"), std::string(), name + "/..",
                                   std::string("../world.db"), anothers})
        EXPECT_EQ(phone.Call(UserSupportConversationsSubmit, {{.FileAttachments = {{place.PostUrl + url}}}}).code,
                  ReturnCode::ValidationError)
            << url;
    // The picture was brought before he logged in and bears the key from then. It must still be
    // accepted as his.
    phone.LogIn("ann");
    phone.Call(UserSupportConversationsSubmit, {{.FileAttachments = {{place.PostUrl + name, "image/png"}}}});
    // The service moves. Earlier versions kept the address that it had.
    service->address = "https://moved.example";
    for (int i = 0; i < 2; ++i) {
        // The first round reads what the service stores, an address without a host. The second
        // reads one with the old host written in. Both must come out with the new address.
        EXPECT_EQ(phone.Call(UserSupportConversationsGetAll).result.Messages.at(0).FileAttachments.at(0).Url,
                  "https://moved.example/letters/" + name);
        service->file.Do(
            "UPDATE supportLetter SET text = replace(text, '\"/letters/', '\"https://old.example/letters/')");
    }
    phone.Call(LogoutFromDeviceUser);
    phone.Call(UserDelete, {phone.user.Id});
    EXPECT_TRUE(Files::List(folder + "/letters").empty()) << "who deletes his account leaves no pictures behind";

    const auto save = [&](const std::string& packed) {
        return phone.Call(SaveProgressCopy, {engine::ToBase64(packed)}).code;
    };
    EXPECT_EQ(save("no copy"), ReturnCode::InvalidOrMissingDataInBody);
    // 9 replaces 3, but 1 doesn't replace 9: within a day the highest level stays.
    for (int level : {3, 9, 1}) EXPECT_EQ(save(Copy(level, "")), ReturnCode::NoError);
    const auto copies = Backups(service->file).Of("one");
    ASSERT_EQ(copies.size(), 1u) << "one a day";
    EXPECT_EQ(copies[0].Level(), 9) << "and not the one after it got lost";
}
