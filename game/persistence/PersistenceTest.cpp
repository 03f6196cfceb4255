/*
 * Runs the saving of records against real SQLite files: it writes, damages, moves or hides them,
 * then starts the storage again to see what comes back. A Session is one run of the game; its end
 * saves what has changed, and the next Session on the same folder reads it. Frames pass when a
 * test steps them, so a save that waits for the frame's end needs FrameEnds before another Session
 * can see it. The timers use storage in memory instead, and the last test kills a child process in
 * the middle of SQLite's writes.
 */
#include <signal.h>
#include <sqlite3.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>

#include "engine/base/Clock.h"
#include "engine/base/DateTime.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "game/composition/LifeCycle.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/foundation/LogTestTypes.h"
#include "game/persistence/PersistenceTestTypes.h"
#include "game/persistence/Preferences.h"
#include "game/persistence/TimeTracker.h"
#include "game/persistence/UserSettings.h"
#include "game/persistence/spare/CheckedNames.h"
#include "game/persistence/spare/SettingsTables.h"

using namespace persistence;
using engine::Application;
using engine::Clock;
using engine::Files;

namespace {

// The folder's name holds the process number, so that test processes running side by side share no
// files. It is deleted before each test as well as after, since a killed process may have left one
// under the same number.
class PersistenceTest : public testing::Test {
protected:
    PersistenceTest() {
        Clock::MakeVirtual();
        Files::Delete(folder);
        engine::EngineLog::SetTerminal(false);
    }
    ~PersistenceTest() override {
        engine::EngineLog::SetTerminal(true);
        Files::Delete(folder);
    }

    LogLines log;
    // In memory, where the machine has that: each closing waits for the disk.
    const std::string folder = fmt::format(
        "{}/garden-{}", access("/dev/shm", W_OK) == 0 ? std::string("/dev/shm") : testing::TempDir(), getpid());
};

// Preferences writes in the Flush group of LateUpdates, so one step brings what was saved in this
// frame to the file.
void FrameEnds() { Application::Step(1 / 60.f); }

// A run of the game, from its start to its end.
struct Session {
    // Members are destroyed from the last to the first, so the preferences outlive settings and
    // records, and what these still save at their end is part of the write in ~Preferences.
    Preferences preferences;
    UserSettings settings{preferences};
    Saved<PurseState> purse{settings};
    Saved<LedgerState> ledger{settings};
    Saved<PostState> post{settings};
    explicit Session(const std::string& folder, std::string secretOfBuild = {})
        : preferences(folder, std::move(secretOfBuild)) {}
};

}  // namespace

TEST_F(PersistenceTest, RecordsAreSavedOnceAFrameAndComeBack) {
    {
        Session run(folder);
        int saves = 0;
        On saved{run.settings.SettingsSaved, [&] { ++saves; }};
        run.purse->Coins += 5;
        run.purse->Items["Rocket"] = 2;
        run.purse.Save();
        run.purse.Save();
        FrameEnds();
        run.purse.Save();  // nothing has changed
        FrameEnds();
        // The first two calls of Save share one frame's end, and the third finds nothing new, so
        // the event comes once.
        EXPECT_EQ(saves, 1);
        run.post->Address = "garden@home";
        // A pause counts as 1 and its end as 0, so Frame goes from 0 to 1 and stays there when the
        // game is shown again.
        On late{Application::PauseChanged, [&](bool isPaused) { run.purse->Frame += isPaused; }};
        Application::SetHidden(true);  // does not wait for the frame's end
        EXPECT_EQ(saves, 2);
        // This second Session reads the file while the first is still open, so it sees what has
        // been committed and not what is merely in memory.
        EXPECT_EQ(Session(folder).purse->Frame, 1) << "what a pause changes is saved with it";
        Application::SetHidden(false);
        log.Clear();
        // No Save follows, so the end of the Session has to bring this to the file.
        run.ledger->Earned = 30;  // by what ends with the game
    }
    Session run(folder);
    EXPECT_EQ(run.ledger->Earned, 30);
    // A new purse has 10, and 5 were added.
    EXPECT_EQ(run.purse->Coins, 15);
    EXPECT_EQ(run.purse->Items["Rocket"], 2);
    EXPECT_EQ(run.post->Address, "garden@home");
    EXPECT_EQ(log.Text(), "");

    run.settings.ResetSettings<PurseState>();
    EXPECT_EQ(run.purse->Coins, 10);
}

TEST_F(PersistenceTest, ARecordWithRefusedNamesIsNotWritten) {
    Preferences preferences(folder);
    UserSettings settings(preferences, {.dataValidation = CheckNames});
    Saved<PurseState> purse(settings);
    purse->Items = {{"ab", 1}, {"a.b", 2}, {"a$b", 3}};
    // The handle lives for this statement alone, but the record stays with the settings and is
    // there for the save below.
    Saved<LedgerState>(settings)->Earned = 30;
    settings.SaveLocalSettingsForAllTypes();
    FrameEnds();
    // In ASCII the dollar sign comes before the dot, so the sorted names start with a$b.
    EXPECT_TRUE(log.Text().contains("Invalid key found in patch data: a$b, a.b.")) << log.Text();
    // One refused name holds back the whole record, "ab" included, so the next run starts with the
    // empty default.
    EXPECT_EQ(Session(folder).purse->Items.size(), 0u);
    EXPECT_EQ(Session(folder).ledger->Earned, 30) << "the others are";
    purse->Items = {{"ab", 1}};
    purse.Save();
    FrameEnds();
    EXPECT_EQ(Session(folder).purse->Items.size(), 1u);
}

TEST_F(PersistenceTest, WhatCouldNotBeWrittenIsTriedAgainWithTheNext) {
    bool refuses = true;
    Preferences preferences(folder);
    // The flag is captured by reference, so the same settings refuse in the first frame and accept
    // in the second.
    UserSettings settings(preferences, {.dataValidation = [&](const Json&) {
                              if (refuses) throw std::runtime_error("not now");
                          }});
    Saved<PurseState>(settings)->Coins = 30;
    settings.SaveLocalSettings();
    FrameEnds();
    refuses = false;
    // Only the ledger changes here. The purse goes along because its failed save is still owed.
    Saved<LedgerState>(settings)->Earned = 40;
    settings.SaveLocalSettings();
    FrameEnds();
    EXPECT_EQ(Session(folder).purse->Coins, 30);
}

TEST_F(PersistenceTest, ADamagedRecordCostsNothingElse) {
    const std::string prefix = "UserSettingsManagerLocalPrivateUserSettings_";
    {
        Session run(folder);
        run.ledger->Earned = 99;
        run.settings.SaveLocalSettingsForAllTypes();
        // Put into the preferences directly, so the purse in memory knows nothing of it; the end
        // of the Session writes it to the file.
        run.preferences.SetSignedString(prefix + "purse", R"({"co":"many","fr":7,"it":{"Rocket":3}})");
    }
    {
        Session run(folder);
        EXPECT_EQ(run.purse->Coins, 0) << "texts that are no numbers read as 0";
    }
    // In the first text only "fr" has a wrong type, so Frame alone falls back to its default while
    // 40 coins and 3 rockets are kept. The second lacks its last brace and is no JSON at all, so
    // the whole record is the default: 10, 0 and no rockets.
    for (auto [text, coins, frame, rockets] :
         {std::tuple{R"({"co":40,"fr":true,"it":{"Rocket":3}})", 40, 0, 3}, {R"({"co":40,"fr":7)", 10, 0, 0}}) {
        // The temporary Preferences ends with this statement and writes in its destructor, so the
        // Session below finds the text in the file.
        Preferences(folder).SetSignedString(prefix + "purse", text);
        log.Clear();
        Session run(folder);
        EXPECT_EQ(run.purse->Coins, coins) << text;
        EXPECT_EQ(run.purse->Frame, frame) << text;
        EXPECT_EQ(run.purse->Items["Rocket"], rockets) << text;
        EXPECT_EQ(run.ledger->Earned, 99);
        EXPECT_TRUE(log.Text().contains("Record 'purse' can't be read as it is")) << log.Text();
        EXPECT_EQ(run.preferences.GetString("UserSettingsUnreadable_purse"), text) << "kept for whoever can mend it";
    }
}

TEST_F(PersistenceTest, RecordsOfAnEarlierVersionAreTakenOver) {
    {
        Preferences preferences(folder);
        // The old form has one text for all private records and one for all public ones, with the
        // record's name as the key inside. "old" belongs to no record here and must not disturb
        // the others.
        preferences.SetSignedString("UserSettingsManagerLocalPrivateUserSettings", R"({"purse":{"co":40},"old":{}})");
        preferences.SetSignedString("UserSettingsManagerLocalPublicUserSettings", R"({"post":{"ad":"garden@home"}})");
    }
    for (int i = 0; i < 2; ++i) {
        Session run(folder);
        // The first round reads 40 from the old common text, the second 41 from the purse's own.
        // Were the old text still preferred, the second round would find 40 again.
        EXPECT_EQ(run.purse->Coins, 40 + i);
        EXPECT_EQ(run.post->Address, "garden@home");
        FrameEnds();  // from now on each has its own text
        run.purse->Coins = 41;
        run.purse.Save();
        FrameEnds();
    }
}

// Else every old name would go up as a change of the player's.
TEST_F(PersistenceTest, TheCopyOfTheAccountIsReadInTheFormOfToday) {
    CloudUserSettings copy;
    copy.Private = Json::Object{{"purse", Json::Object{{"coins", 40}}}};
    // The Session ends with this statement, so the copy lies in the file under its old member name
    // before settings with a converter open it.
    Session(folder).settings.SetCloudCopy(copy);
    Preferences preferences(folder);
    // The converter has to leave a table alone that is already in the new form, hence the early
    // return when "coins" is absent.
    const UserSettings settings(preferences, {.versionConverter = [](Json& priv, Json&) {
                                    Json* purse = priv.Find("purse");
                                    if (!purse || !purse->Has("coins")) return;
                                    const Json coins = (*purse)["coins"];
                                    *purse = Json::Object{{"co", coins}};
                                }});
    EXPECT_EQ(settings.CloudCopy()->Private["purse"].Write(), R"({"co":40})");
}

TEST_F(PersistenceTest, ARecordThatHasBecomePublicIsFoundWhereItWas) {
    const std::string prefix = "UserSettingsManagerLocalPrivateUserSettings_";
    {
        Preferences preferences(folder);
        preferences.SetSignedString(prefix + "purse", R"({"co":40})");
        // PostState is declared public, yet its text lies under the private prefix, and the copy
        // below has it in Private too.
        preferences.SetSignedString(prefix + "post", R"({"ad":"garden@home"})");
    }
    Session run(folder);
    EXPECT_EQ(run.post->Address, "garden@home");
    CloudUserSettings copy;
    copy.Private = Json::Object{{"post", Json::Object{{"ad", "elsewhere"}}}, {"ledger", Json::Object{{"ea", 20}}}};
    run.settings.MergeFromCloud(copy, nullptr);
    EXPECT_EQ(run.post->Address, "elsewhere");
    // The post's merge leaves its address in a static member which the ledger's merge reads. Had
    // the ledger gone first, "elsewhere" would not be there yet.
    EXPECT_EQ(run.ledger->mergedAfter, "elsewhere") << "the ledger builds on the merged post";
}

TEST_F(PersistenceTest, WhoTakesThePhoneHasNothingOfThePlayerBefore) {
    Session run(folder);
    CloudUserSettings copy{.UserId = "ann", .Private = Json::Object{{"purse", Json::Object{{"co", 1000}, {"fr", 9}}}}};
    run.settings.MergeFromCloud(copy, nullptr);
    copy = {.UserId = "bob", .Private = Json::Object{{"purse", Json::Object{{"co", 7}, {"fr", true}}}}};
    run.settings.ReplaceByCloud(copy);
    // Replaced, not merged: MergeFromOther would have added the 7 to the coins that are already
    // there.
    EXPECT_EQ(run.purse->Coins, 7);
    // The value true is no number, so Frame gets its default and nothing from the copy of ann.
    EXPECT_EQ(run.purse->Frame, 0) << "what can't be read";
}

TEST_F(PersistenceTest, ATableSaysWhichFormItHas) {
    Session run(folder);
    Json priv, pub;
    run.settings.UserSettingsToHashTable(priv, pub);
    EXPECT_EQ(GetDataVersionFromSettingsTable(priv), 0);
    SetDataVersionOnSettingsTable(priv, 3);
    EXPECT_EQ(GetDataVersionFromSettingsTable(priv), 3);
    // The version may also be a text; "4" is read as the number 4.
    EXPECT_EQ(GetDataVersionFromSettingsTable(Json::Object{{"_settingsVersion", "4"}}), 4);
    EXPECT_EQ(GetDataVersionFromSettingsTable(Json()), 0);
    // Compares addresses: the map leads to the very record that the game uses, not to a copy.
    EXPECT_EQ(GetAllSettings(run.settings).at("purse"), &*run.purse);
    const Json rich = Json::Object{{"purse", Json::Object{{"co", 99}}}};
    // The purse of the run has 10 coins, so 99 can only come from the table that is passed in.
    EXPECT_EQ(GetSettingsFromRawData<PurseState>(run.settings, Json(), rich).Coins, 99);
}

TEST_F(PersistenceTest, AToolFindsWhereToShowAMember) {
    // Searched by the name of the C++ member; the name in the saved text is one of its marks,
    // "Key".
    const auto* coins = TypeOf<PurseState>.FindMember("Coins");
    EXPECT_EQ(coins->Find("Category")->Text(), "Money");
    EXPECT_EQ(coins->Find("Visibility")->Number(), static_cast<int>(VisibilityState::Always));
    EXPECT_EQ(coins->Find("Key")->Text(), "co");
}

TEST_F(PersistenceTest, RestoresAllOrNothing) {
    Session run(folder);
    run.purse->Coins = 77;
    Json priv, pub;
    run.settings.UserSettingsToHashTable(priv, pub);
    const std::string document = Json(Json::Object{{"privateSettings", priv}, {"publicSettings", pub}}).Write();
    run.purse->Coins = 1;
    // Reads the 77 out of the document without touching the purse in use, which keeps its 1.
    EXPECT_EQ(run.settings.GetSettingsFromRawData<PurseState>(document).Coins, 77);
    EXPECT_EQ(run.purse->Coins, 1);
    EXPECT_TRUE(run.settings.Restore(document));
    EXPECT_EQ(run.purse->Coins, 77);

    EXPECT_FALSE(run.settings.Restore("no document"));
    run.post->Address = "garden@home";
    // The first document lacks the public part, the second the private one. The third has both and
    // a readable post, but its purse is not readable, so the post must not be taken either.
    for (auto* wrong : {R"({"privateSettings":{"purse":{"co":5}}})", R"({"publicSettings":{}})",
                        R"({"privateSettings":{"purse":{"co":true}},"publicSettings":{"post":{"ad":"elsewhere"}}})"}) {
        EXPECT_FALSE(run.settings.Restore(wrong)) << wrong;
        EXPECT_EQ(run.purse->Coins, 77) << wrong;
        EXPECT_EQ(run.post->Address, "garden@home") << wrong;
    }
}

TEST_F(PersistenceTest, WhatWasExportedCanBeImported) {
    // The data folder is shared by the whole process, so it is put back at the end for the tests
    // that follow.
    const std::string usual = Files::DataFolder();
    Files::SetDataFolder(folder);
    Session run(folder);
    run.purse->Coins = 77;
    // ExportUserSettings gives the path of the file it wrote; its content is laid down under the
    // name that the import looks for.
    Files::Write(folder + "/UserSettingsToImport.json", *Files::Read(ExportUserSettings()));
    run.purse->Coins = 0;
    int saves = 0;
    On saved{run.settings.SettingsSaved, [&] { ++saves; }};
    ImportUserSettings();
    // No frame ends between the import and this check, so the import itself must have saved.
    EXPECT_EQ(saves, 1) << "at once";
    EXPECT_EQ(run.purse->Coins, 77);
    Files::SetDataFolder(usual);
}

TEST_F(PersistenceTest, ATextThatWasChangedFromOutsideIsRefused) {
    Preferences preferences(folder);
    auto coins = preferences.Signed("Purse", "Coins");
    coins->Save("100");
    const std::string whole = preferences.GetString("PurseCoins");
    // Three characters of value and a tag of 64 hex digits. The cuts below count on this layout,
    // so the test stops here if it differs.
    ASSERT_EQ(whole.size(), 3 + 64u);
    EXPECT_EQ(coins->Load(), "100");

    std::string otherCase = whole;
    for (char& c : otherCase) c = static_cast<char>(std::toupper(c));
    // The first reads as 9100 and the second as 900, both with the tag of 100. In the third the
    // value is the same, since digits have no case, and only the letters of the tag differ.
    for (auto& changed : {"9" + whole, "900" + whole.substr(3), otherCase}) {
        preferences.SetString("PurseCoins", changed);
        EXPECT_EQ(coins->Load(), "") << changed;
        // A refused text is moved to "PurseCoins.refused", so nothing is left under its own name.
        EXPECT_FALSE(coins->Exists());
    }
    // The name is part of what is signed, so a text that is valid for PurseCoins does not fit
    // here.
    preferences.SetString("PurseStars", whole);
    EXPECT_EQ(preferences.Signed("Purse", "Stars")->Load(), "") << "moved to another name";
    // 62 of 67 characters remain. That is shorter than a tag, so it is turned down before any
    // comparison and stays where it is, unlike the refused texts above.
    preferences.SetString("PurseCoins", whole.substr(5));
    EXPECT_EQ(coins->Load(), "") << "cut";
    EXPECT_TRUE(coins->Exists());
    coins->Save("");
    // An empty value is stored as its tag alone. Exactly 64 characters are enough to be checked,
    // so the answer is the empty text and not "none".
    EXPECT_EQ(preferences.GetSignedString("PurseCoins", "none"), "");
    EXPECT_FALSE(log.Text().contains(*Files::Read(folder + "/secret")));

    // As earlier versions did, the tag takes a text in pieces, and a character across their border as two unknown ones.
    const std::string start(4095, 'x'), flower = "\U0001F337", unknown = "\uFFFD\uFFFD";
    // The flower takes two UTF-16 units, here the 4096th and the 4097th. The border after 4096
    // units splits it, and each half turns into one unknown character.
    EXPECT_EQ(CreateHash(start + flower, "name", "key"), CreateHash(start + unknown, "name", "key"));
    // One more x moves the flower wholly into the second piece, so it stays a flower and the tags
    // differ.
    EXPECT_NE(CreateHash(start + "x" + flower, "name", "key"), CreateHash(start + "x" + unknown, "name", "key"));
}

// Everything that the player has is signed with one key.
TEST_F(PersistenceTest, TheKeyIsKeptTwice) {
    const std::string place = folder + "/secret";
    // Each call is a run that adds one coin and saves it at its end. With a lost key the purse
    // would be refused and the count would fall back to 11.
    auto coins = [&] {
        Session run(folder);
        return ++run.purse->Coins;
    };
    EXPECT_EQ(coins(), 11);
    const std::string key = *Files::Read(place);
    Files::Delete(place);
    // The key comes from its copy among the values, and the missing file is written anew.
    EXPECT_EQ(coins(), 12);
    EXPECT_EQ(*Files::Read(place), key);
    Files::Write(place, "another key");
    // With two different keys the one among the values wins, because it is signed with itself and
    // fits them.
    EXPECT_EQ(coins(), 13);
    EXPECT_EQ(*Files::Read(place), key);
    Preferences(folder).DeleteKey("SecretOfSignedTexts");
    EXPECT_EQ(coins(), 14);
    // The tag does not fit, so this copy is refused and the file's key is used. The next run puts
    // a good copy among the values again, on which the last count, without the file, relies.
    Preferences(folder).SetString("SecretOfSignedTexts", "damaged" + std::string(64, '0'));
    EXPECT_EQ(coins(), 15);
    Files::Delete(place);
    EXPECT_EQ(coins(), 16);

    // What can't be read is not missing.
    Preferences(folder).DeleteKey("SecretOfSignedTexts");
    Files::Delete(place);
    // Makes a folder out of "secret": it can't be read as a file, yet it isn't missing. So no new
    // key is made, and the storage counts as unread.
    Files::Write(place + "/in the way", "");
    {
        Session run(folder);
        EXPECT_EQ(run.preferences.Trouble(), StorageTrouble::Unread);
        run.purse->Coins = 1000;
    }
    Files::Delete(place);
    Files::Write(place, key);
    // The 1000 was never written, so the count goes on from 16.
    EXPECT_EQ(coins(), 17);
}

// Somebody forgets $GARDEN_SETTINGS once, or asks another service.
TEST_F(PersistenceTest, TheKeyStaysWhateverSecretABuildHas) {
    int coins = 10;
    for (const char* secret : {"the first one", "", "another one", "the first one"}) {
        Session run(folder, secret);
        // The secret of the first build becomes the stored key, and later ones are used only where
        // no key is found. So the purse goes 10, 11, 12, 13; a refused one would show 10 again.
        EXPECT_EQ(run.purse->Coins++, coins++) << secret;
    }
    EXPECT_FALSE(log.Text().contains("the first one"));
}

TEST_F(PersistenceTest, WhatCantBeOpenedIsTriedAgainAndNeverWrittenOver) {
    const std::string file = folder + "/preferences.db";
    {
        Session run(folder);
        run.purse->Coins = 50;
    }
    Files::Rename(file, folder + "/kept");
    // A folder under the file's name makes opening fail without being a sign of damage, so nothing
    // is replaced.
    Files::Write(file + "/in the way", "");
    {
        Session run(folder);
        EXPECT_EQ(run.preferences.Trouble(), StorageTrouble::Unread);
        run.purse->Coins = 1000;
        Files::Delete(file);
        Files::Rename(folder + "/kept", file);
        // Ten seconds are more than the five until the next try, and the good file is back. Even
        // so this run must not write its 1000, because it never read what was there.
        for (int i = 0; i < 10; ++i) Application::Step(1);
    }
    EXPECT_EQ(Session(folder).purse->Coins, 50);

    // A new player whose folder can't be made at first.
    Files::Delete(folder);
    Files::Write(folder, "in the way");
    {
        Session run(folder);
        run.purse->Coins = 70;
        run.purse.Save();
        FrameEnds();
        // Here the database is missing and not unreadable, so nothing old is at stake: the values
        // wait in memory as unsaved.
        EXPECT_EQ(run.preferences.Trouble(), StorageTrouble::Unsaved);
        Files::Delete(folder);
        for (int i = 0; i < 10; ++i) Application::Step(1);
        EXPECT_EQ(run.preferences.Trouble(), StorageTrouble::None);
        // Checked while the first run is still open, so it was the repeated try that wrote the 70
        // and not the end of the Session.
        EXPECT_EQ(Session(folder).purse->Coins, 70);
    }
    EXPECT_EQ(Session(folder).purse->Coins, 70);
}

TEST_F(PersistenceTest, ADamagedFileIsReplacedAndWhatCanBeReadIsKept) {
    {
        Preferences preferences(folder);
        for (int i = 0; i < 200; ++i) preferences.SetString(fmt::format("text {}", i), std::string(500, 'x'));
    }
    {
        // Opened for reading too, since writing alone would empty the file.
        std::fstream file(folder + "/preferences.db", std::ios::in | std::ios::out | std::ios::binary);
        file.seekp(15 * 4096);  // one page of about thirty
        file << std::string(4096, '\xAA');
    }
    auto count = [](const Preferences& preferences) {
        int found = 0;
        for (int i = 0; i < 200; ++i) found += preferences.GetString(fmt::format("text {}", i)).size() == 500;
        return found;
    };
    {
        Preferences preferences(folder);
        // A page holds about seven of these rows, so up to 20 lost texts leave room for more than
        // the one page.
        EXPECT_GE(count(preferences), 180);
        EXPECT_TRUE(log.Text().contains("The preferences were damaged")) << log.Text();
        preferences.SetInt("a number", 5);
    }
    EXPECT_GE(count(Preferences(folder)), 180);

    // Small damages with which all can be read, but not written.
    for (const int place : {18, 2 * 4096 + 8, 2 * 4096 + 4000}) {
        Preferences(folder).SetInt("a number", place);
        {
            std::fstream file(folder + "/preferences.db", std::ios::in | std::ios::out | std::ios::binary);
            // Byte 18 lies in the file's head; the other two places, 8200 and 12192, lie near the
            // start and the end of the third page.
            file.seekp(place);
            file << "\x77";
        }
        // Opening already mends the file, so this is the count after the repair, and the writes
        // that follow must not lower it.
        const int before = count(Preferences(folder));
        EXPECT_GE(before, 180) << place;
        Preferences(folder).SetInt("a number", 7);
        EXPECT_EQ(Preferences(folder).GetInt("a number"), 7) << place;
        EXPECT_EQ(count(Preferences(folder)), before) << place;
    }
    std::ofstream(folder + "/preferences.db", std::ios::binary) << "rubbish";
    Preferences(folder).SetInt("a number", 6);
    EXPECT_EQ(Preferences(folder).GetInt("a number"), 6);
}

TEST_F(PersistenceTest, WhatTheFileHasLostIsAsAtTheLastGoodStart) {
    const std::string file = folder + "/preferences.db";
    const auto damage = [&](const std::string& kind) {
        std::string bytes = Files::Read(file).value();
        if (kind == "cut") bytes.resize(bytes.size() / 2);
        if (kind == "emptied") bytes.clear();
        if (kind == "no head") bytes[3] = 'x';
        Files::Write(file, bytes);
        // Comes after the write above, which would make the file again.
        if (kind == "missing") Files::Delete(file);
    };
    {
        Session run(folder);
        run.purse->Coins = 1;
    }
    int coins = 1;
    for (const char* kind : {"cut", "emptied", "no head", "missing"}) {
        {
            Session run(folder);
            EXPECT_EQ(run.purse->Coins, coins) << kind;
            run.purse->Coins += 10;
        }
        damage(kind);
        {
            Session run(folder);
            // The 10 added last may be lost with the file, but not what was there when that run
            // started, as the copy was made then. With "cut" that means at least 1, where 11 was
            // saved.
            EXPECT_GE(run.purse->Coins, coins) << kind;
            // Raises the expected sum first and then stores it, so each round starts from a known
            // number whether or not the 10 survived.
            run.purse->Coins = coins += 100;
        }
    }
    // Deletes the copy as well. Otherwise an empty database beside a copy would count as damaged,
    // and the old coins would return.
    Preferences(folder).DeleteAll();
    EXPECT_EQ(Session(folder).purse->Coins, PurseState().Coins) << "who begins anew has nothing left";
}

TEST_F(PersistenceTest, TimersGoOnWhileTheGameIsClosed) {
    MemoryStorage storage;
    UserSettings settings(storage);
    MemoryString session;
    Event<> resumed;
    composition::ApplicationLifeCycleEvents life(session, resumed);
    std::vector<std::string> expired;
    auto pass = [](int seconds) {
        for (int i = 0; i < seconds; ++i) Application::Step(1);
    };
    {
        TimeTracker timers(settings, storage, life);
        timers.AddTimer("short", 10);
        timers.AddTimer("long", 3600);
        timers.AddTimer("again", 5);
    }
    const auto start = engine::DateTime::UtcNow().AddSeconds(-100).Format("yyyy-MM-dd HH:mm:ss");
    // The form of earlier versions, with a start and a duration in seconds. Its "long" ended years
    // ago and must not displace the current one; the start of "wrong" is no date, so that timer is
    // dropped.
    storage.Signed("", "PersistedTimeStampManager")
        ->Save(R"({"timeStamps":{"ancient":{"ts":")" + start +
               R"(","du":1000},"long":{"ts":"2020-01-01 00:00:00","du":1},
                   "wrong":{"ts":"yesterday","du":5}}})");
    // One minute passes while no tracker exists.
    Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + 60'000);
    TimeTracker timers(settings, storage, life);
    On ended{timers.TimerExpired, [&](const Timer& timer) {
                 expired.push_back(timer.GetIdentifier());
                 if (timer.GetIdentifier() == "again") timers.AddTimer("again", 5);
             }};
    EXPECT_EQ(timers.GetTimer("short")->GetTimeLeftInSeconds(), 0);
    EXPECT_EQ(timers.GetTimer("long")->GetTimeLeftInSeconds(), 3540);
    // 1000 seconds, less the 100 before the game closed and the 60 since.
    EXPECT_EQ(timers.GetTimer("ancient")->GetTimeLeftInSeconds(), 840) << "from an earlier version";
    EXPECT_FALSE(timers.HasTimer("wrong"));
    life.BootWasCompleted();
    pass(2);
    // Each is told once, although two seconds pass. The "again" that the handler starts has five
    // seconds and is not over yet.
    EXPECT_EQ(expired, (std::vector<std::string>{"short", "again"}));
    EXPECT_FALSE(timers.HasTimer("short"));
    EXPECT_TRUE(timers.HasTimer("again")) << "started anew by the handler";

    // The clock goes back by a year while the game runs: full lengths, and everything still comes to its end.
    Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() - 365LL * 86'400'000);
    pass(1);
    EXPECT_GE(timers.GetTimer("long")->GetTimeLeftInSeconds(), 3599);
    // Those left are "long", "ancient" and the new "again".
    EXPECT_TRUE(log.Text().contains("The clock was set back: 3 timers")) << log.Text();
    pass(7);
    // With its full five seconds "again" ends once more within these eight, and the one that
    // follows it does not.
    EXPECT_EQ(expired.size(), 3u);
}

// SQLite's calls that write to a file, for a child process that shall die at one of them.
static int writesToLive = 0;
// Counts down at each write and lets it through until the last one. With 3 two writes pass; the
// third puts only half of its bytes into the file before the process dies, as in a real kill
// halfway.
static ssize_t WriteOrDie(int file, const void* bytes, size_t count, off_t place) {
    if (--writesToLive > 0) return pwrite(file, bytes, count, place);
    (void)!pwrite(file, bytes, count / 2, place);
    return raise(SIGKILL);
}

// A player earns and spends in every frame; both records tell the same at whatever write the game is killed.
TEST_F(PersistenceTest, AKillAtAnyMomentLosesAFrameAtMost) {
    // Shared memory, because the child's number must still be readable after its death; an
    // ordinary variable would be the child's own copy.
    auto* done = static_cast<std::atomic<int>*>(
        mmap(nullptr, sizeof(std::atomic<int>), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    *done = 0;
    int insideAFrame = 0;
    // The folder is kept from round to round, so each child goes on with what the one before left,
    // and kills during its start are tried too.
    for (int kill = 1; kill <= 30; ++kill) {
        const pid_t child = fork();
        if (child == 0) {
            writesToLive = kill;
            // Which of the two SQLite uses depends on the platform; a name that it doesn't know is
            // skipped. Both are replaced before the Session opens the file, so the writes at the
            // start count as well.
            for (const char* name : {"pwrite", "pwrite64"})
                if (auto* files = sqlite3_vfs_find(nullptr); files->xGetSystemCall(files, name))
                    files->xSetSystemCall(files, name, reinterpret_cast<sqlite3_syscall_ptr>(WriteOrDie));
            Session run(folder);
            for (int frame = run.purse->Frame;; ++frame) {
                *done = frame;
                run.purse->Coins += 7;
                run.ledger->Earned += 7;
                // Coins equal Earned less Spent after each frame: 10 + 7 - 5 = 12 after the first,
                // and 17 - 5 = 12.
                if (frame % 3 == 0) run.purse->Coins -= 5, run.ledger->Spent += 5;
                run.purse->Frame = run.ledger->Frame = frame + 1;
                run.purse->Items[fmt::format("item {}", frame % 50)] = frame;
                // Only the ledger asks to be saved, yet the changed purse has to go into the same
                // transaction, or the two would disagree after a kill.
                run.ledger.Save();
                FrameEnds();
            }
        }
        // The child's loop has no end but the kill. Waiting for it makes sure that nobody else has
        // the file open below.
        waitpid(child, nullptr, 0);

        Session run(folder);
        ASSERT_EQ(run.purse->Coins, run.ledger->Earned - run.ledger->Spent);
        ASSERT_EQ(run.purse->Frame, run.ledger->Frame);
        ASSERT_GE(run.purse->Frame, *done) << "all frames that had ended";
        // One more than the noted number is right when the kill came after the commit but before
        // the child noted its next frame.
        ASSERT_LE(run.purse->Frame, *done + 1);
        insideAFrame += run.purse->Frame == *done;
    }
    EXPECT_EQ(log.Text(), "");
    EXPECT_GT(*done, 30);
    // Makes sure that enough kills lost the frame they fell into, and did not just hit the time
    // between two frames.
    EXPECT_GT(insideAFrame, 5);
    munmap(done, sizeof(*done));
}
