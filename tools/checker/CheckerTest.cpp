// Packs and checks a folder of wrong assets with the real programs. PACKER and CHECKER are their paths.

#include <gmock/gmock.h>

#include "engine/base/Files.h"

namespace {

using engine::Files;
using testing::HasSubstr;
using testing::Not;

// The fixture for all tests here. A test writes wrong assets with Author, runs the two programs
// through Pack, PackStory or Run, and compares the text they print with what it should name. The
// state that passes between these steps is the folder on disk: assets below it is the input,
// packed the result, and both stay until TearDown. A second Pack in one test therefore meets what
// the first has left, and some tests need just that.
class CheckerTest : public testing::Test {
protected:
    // The folder's name depends on the process alone, so without this the next test in the same
    // process would find the files of this one. It also runs after a failed expectation.
    void TearDown() override { Files::Delete(folder); }

    // The path is relative to assets, and writing a path again replaces the text, which tests use
    // to go from a right file to a wrong one. Each \n in the text moves the line number that a
    // message must give.
    void Author(const std::string& file, std::string_view text) { Files::Write(folder + "/assets/" + file, text); }
    // What the programs say; empty if all is well.
    std::string Pack() {
        // Beside assets, not in it, so that the results are never taken for input. The last test
        // and the one on bundles write here with commands of their own.
        const std::string packed = folder + "/packed";
        // The checker gets both folders: the packed one, and the assets whose paths and lines its
        // messages must name. Because of && it runs only if the packer has ended with 0, so after
        // a failed packer the text is the packer's alone. The paths of the programs are quoted for
        // the shell; the folder needs no quotes, as its name has no blanks.
        return Run(fmt::format("'{0}' files {1}/assets/resources {2}/resources && '{3}' {2} {1}/assets", PACKER, folder,
                               packed, CHECKER));
    }
    // Packs bundles only, from a copy beside the assets. Nothing fills packed/resources here, so a
    // test that needs something there writes it with Files::Write before. Call it once per test:
    // if the copy were already there, cp -r would put the new one inside it as bundles/bundles.
    std::string PackStory() {
        return Run(
            fmt::format("cp -r {1}/assets/bundles {1}/bundles && "
                        "'{0}' bundles {1}/assets/bundles {1}/bundles {1}/packed/bundles && "
                        "'{2}' {1}/packed {1}/assets",
                        PACKER, folder, CHECKER));
    }
    // Runs a shell command to its end and returns what it prints. Along the way it holds every
    // command to one rule: it fails exactly when it says "error: ". Tests that look only at the
    // text thus check the exit code too.
    std::string Run(const std::string& command) {
        // popen reads standard output only, so errors are led into it. The parentheses make that
        // hold for the whole chain; without them 2>&1 would apply to the last program after &&
        // alone.
        FILE* pipe = popen(fmt::format("({}) 2>&1", command).c_str(), "r");
        std::string said;
        // The character stays an int until it has been compared, since as a char the byte 0xFF
        // could look like EOF. Reading to the end comes before pclose, so that a program with much
        // to say is not left waiting at a full pipe.
        for (int c; (c = fgetc(pipe)) != EOF;) said += static_cast<char>(c);
        // pclose gives the wait status, which is also not 0 if the shell was ended by a signal.
        const bool failed = pclose(pipe) != 0;
        // Works both ways: a crash without a message fails here, and so does an error that is
        // printed while the exit code is 0. A text with nothing but "warning: " has to come with
        // 0. As an EXPECT it lets the test go on, and it shows the whole output.
        EXPECT_EQ(failed, said.contains("error: ")) << said;
        return said;
    }
    // The process number keeps test programs that run side by side out of each other's files.
    const std::string folder = fmt::format("/tmp/checker-test-{}", getpid());
};

// The files hold their slips on known lines, and one run must name them all: a mistake in one file
// may not hide that in the next.
TEST_F(CheckerTest, NamesFileAndLineOfWhatIsWrong) {
    Author("resources/Missing.json", "{\"class\": \"UIAtlas\",\n \"textures\": [\"Nope\"]}");
    Author("resources/Field.json", "{\"class\": \"UIAtlas\",\n\n \"pixelsize\": 2}");
    Author("resources/Views/View.json", "{\"name\": \"x\",\n \"components\": [{\"class\": \"UISprite\", \"Odd\": 1}]}");
    // The only message here with a column: the second comma is the ninth character, just where a
    // key should begin.
    Author("resources/Broken.json", "{\"a\": 1,,}");
    Author("resources/Things.list/_.json", "{\"class\": \"UIAtlas\",\n \"sprites\": \"*\"}\n");
    Author("resources/Things.list/a.json", "{\"name\": \"a\",\n \"outer\": [1, 2, 3, 4]}\n\n");
    Author("resources/Things.list/b.json", "{\"name\": \"b\",\n \"outer\": [1, 2, 3]}\n");
    Author("resources/Views/Short.view",
           "object a\n  object b +UISprite\n  object c +UISprite Odd=1\n  object d\n    object e +UISprite Even=2\n");
    Author("resources/Views/Sizes.view", "object a +UISprite color=red\n  object b +UISprite KeepAspect=2\n");
    Author("resources/Views/Frame.json", "{\"name\": \"x\", \"components\": [{\"class\": \"UISprite\"}]}");
    // The second character of the parameter, the first after its quote, names the file: "Odd"
    // gives WithO.view and "color" gives Withc.view. In the format string three braces on each
    // side leave one pair around the value, so the first view says parameters={"Odd": 1}. The
    // fields must be those of the template Frame, not of the object that names it.
    for (auto* parameter : {"\"Odd\": 1", "\"color\": \"red\""})
        Author(fmt::format("resources/Views/With{}.view", parameter[1]),
               fmt::format("object a\n  object b +UIInstantiator Template=Views/Frame parameters={{{}}}\n", parameter));
    const std::string said = Pack();
    EXPECT_THAT(said, HasSubstr("Views/WithO.view:2: "));
    EXPECT_THAT(said, HasSubstr("'Frame' has no field 'Odd'"));
    EXPECT_THAT(said, HasSubstr("Views/Withc.view:2: "));
    EXPECT_THAT(said, HasSubstr("assets/resources/Views/Short.view:3: nothing in 'c' has a field 'Odd'"));
    EXPECT_THAT(said, HasSubstr("assets/resources/Views/Short.view:5: nothing in 'e' has a field 'Even'"));
    EXPECT_THAT(said, HasSubstr("assets/resources/Views/Sizes.view:1: color: expected a colour such as"));
    EXPECT_THAT(said, HasSubstr("assets/resources/Views/Sizes.view:2: KeepAspect: expected true or false, found a"));
    EXPECT_THAT(said, HasSubstr("assets/resources/Missing.json:2: there is no Texture 'Nope'"));
    EXPECT_THAT(said, HasSubstr("assets/resources/Field.json:3: UIAtlas has no field 'pixelsize'"));
    EXPECT_THAT(said, HasSubstr("assets/resources/Views/View.json:2: UISprite has no field 'Odd'"));
    EXPECT_THAT(said, HasSubstr("assets/resources/Broken.json:1:9: expected a key"));
    EXPECT_THAT(said, HasSubstr("assets/resources/Things.list/b.json:2: outer: expected a list of 4 numbers"));
    // Its four numbers are right, so only its neighbour may be named.
    EXPECT_THAT(said, Not(HasSubstr("Things.list/a.json")));
}

// Slips that leave the files readable: names that nothing knows, texts without translations,
// copies. Each file mixes them with entries that are right, and the expectations with Not see to
// it that those are left alone.
TEST_F(CheckerTest, NamesWhatTheGameWouldPassOverInSilence) {
    Author("resources/Configuration/configuration.list/LivesConfig.json", "{\"LifeRegenerationTimex\": 1800}");
    Author("resources/Configuration/configuration.list/LivesConfix.json", "{}");
    // The first element names its type, std::pair, and the second can then be bare braces. Both
    // days open chapter 4 of the same story at different times, so the later one brings nothing
    // new and is the one to be named.
    for (auto& [day, dates] :
         {std::pair("One", R"("start": "1d", "end": "2d")"), {"Two", R"("start": "2d", "end": "3d")"}})
        Author(fmt::format("resources/Schedule/schedule.list/Day{}.json", day),
               fmt::format(R"({{"type": "vistel-release", {}, "meta": {{"MaxChapterForStories": [{{"StoryId": "Main",
                               "MaxAvailableChapter": 4}}]}}}})",
                           dates));
    // One slip a line: strat on 1, chapterr on 2 and the picture on 3.
    Author("resources/Schedule/schedule.list/Rating.json",
           "{\"type\": \"chapter-rating\", \"strat\": \"2d\",\n \"meta\": {\"chapterr\": 1,\n \"textureURL\": "
           "\"/pictures/Feest.png\"}}");
    // Makes Coin a known item, so that in Shed.json "Coin" lacks only its amount while "Coins" is
    // unknown.
    Author("resources/InventoryItemsDefinition/Coin.json", "{\"class\": \"InventoryItemMetaData\"}");
    Author("resources/Schedule/schedule.list/Shed.json",
           "{\"type\": \"find-the-difference\",\n"
           " \"meta\": {\"Rewards\": [{\"Type\": \"Coin\"},\n {\"Type\": \"Coins\"}]}}");
    Author("resources/Schedule/schedule.list/Survey.json",
           "{\"type\": \"survey\", \"meta\": {\"SurveyData\": {\"RewardText\": \"Thanks!\",\n"
           " \"Name\": {\"LocalizedTexts\": [{\"Language\": \"JA\"},\n {\"Language\": \"JP\"}]}}}}");
    Author("resources/Localization/Shop.json",
           "{\"Buy\": {\"DEE\": \"Kaufen\"},\n"
           " \"{0} of {1}\": {\"DE\": \"{1}: {0}\",\n   \"FR\": \"{0} de {2}\", \"IT\": \"{0} di {1\"},\n"
           " \"@menu\": {\"Best\": {\"EN\": \"Best: {0}\", \"DE\": \"Rekord: {0}\",\n   \"FR\": \"Record : {O}\"}},\n"
           " \"Sell\": {\"DE\": \"Verkaufen\", \"FR\": \"Vendre\",\n   \"FR\": \"Vends\"},\n"
           " \"Keep\": \"Garder\", \"Go\": {\"FR\": [\"Va\"], \"IT\": \"0}\"}}");
    Author("resources/Views/Coins.view",
           "object coinsByeBye\n  object pile +UISprite sprite=CoinPyle\n"
           "  object label +UILabel text=Bye\n  object shop +UILabel text=Buy\n"
           "  object door +UIButton receiver=./ methodName=OpenDoor\n  object gong +MapProp question=\"Which gong?\"\n"
           "  object day +VisualDay unlocksIn1DayMessage=Tomorrow!\n");
    Author("resources/Views/Shop.view", "object Shop +UIView\n  object buy +UIButton\n");
    Author("resources/TutorialsDatabase.json",
           "{\"class\": \"TutorialsDatabase\", \"tutorialDefinitions\": [{\"steps\": [\n"
           "{\"viewName\": \"Shop\", \"target\": \"row(Clone)/buy(Clone)\", \"message\": \"Buy\"},\n"
           "{\"viewName\": \"Shpo\", \"target\": \"row/byu\", \"message\": \"Buy it!\"}]}]}");
    // The same board twice; the later number is the one that is called a copy.
    for (auto* name : {"101", "102"}) Author(fmt::format("resources/Levels/{}.json", name), R"({"board": ["."]})");
    // Two levels, 101 and 102, make the lessons 001 and 002 right. "2" has the number but not the
    // three digits, 003 is one too far, and Rival/007 must pass although there is no seventh
    // level.
    for (auto* lesson : {"2", "002", "003", "Rival/007"})
        Author(fmt::format("resources/Tutorials/{}.json", lesson), "{}");
    Author("resources/Tutorials/001.json",
           "{\"steps\": [{\"message\": \"\"},\n {\"boosterId\": \"Raek\"},\n"
           "{\"message\": \"\", \"dismissType\": \"TapToContinue\", \"activeCells\": [{\"x\": 0, \"y\": 0}]}]}");
    const std::string said = Pack();
    EXPECT_THAT(said, HasSubstr("Levels/102.json:1: it plays like Levels/101.json: one of them is a copy"));
    EXPECT_THAT(said, HasSubstr("Tutorials/2.json:1: no level has this number in three digits, but: 001 to 002"));
    EXPECT_THAT(said, HasSubstr("Tutorials/003.json:1: no level has this number"));
    EXPECT_THAT(said, HasSubstr("Tutorials/001.json:2: this step needs a message"));
    EXPECT_THAT(said, HasSubstr("Tutorials/001.json:2: there is no booster 'Raek'"));
    EXPECT_THAT(said, HasSubstr("Tutorials/001.json:3: it lights little but fruit in Levels/101.json"));
    EXPECT_THAT(said, Not(HasSubstr("Tutorials/001.json:1:")));
    // AnyOf has no using declaration above; it is found through its arguments, which are of a type
    // in the namespace testing. AllOf below works the same way.
    EXPECT_THAT(said, Not(AnyOf(HasSubstr("Tutorials/002"), HasSubstr("Tutorials/Rival"))));
    EXPECT_THAT(said, Not(HasSubstr("TutorialsDatabase.json:2:")));
    EXPECT_THAT(said, HasSubstr("TutorialsDatabase.json:3: there is no view 'Shpo'"));
    EXPECT_THAT(said, HasSubstr("TutorialsDatabase.json:3: nothing in any view is called 'byu'"));
    EXPECT_THAT(said, HasSubstr("TutorialsDatabase.json:3: 'Buy it!' has no translations"));
    EXPECT_THAT(said, HasSubstr("LivesConfig.json:1: LivesConfig has no 'LifeRegenerationTimex'"));
    EXPECT_THAT(said, HasSubstr("nobody reads a module 'LivesConfix'"));
    EXPECT_THAT(said, HasSubstr("DayTwo.json:1: DayTwo opens the same day as DayOne: one of them needs another"));
    EXPECT_THAT(said, HasSubstr("Rating.json:1: ScheduledFeature has no 'strat'"));
    EXPECT_THAT(said, HasSubstr("Rating.json:2: ChapterRatingMetaData has no 'chapterr'"));
    EXPECT_THAT(said, HasSubstr("Rating.json:3: there is no picture for '/pictures/Feest.png'"));
    EXPECT_THAT(said, HasSubstr("Shed.json:2: how many? Coin needs an \"Amount\""));
    EXPECT_THAT(said, HasSubstr("Shed.json:3: Type: there is no 'Coins'"));
    EXPECT_THAT(said, Not(HasSubstr("'Coin'")));
    EXPECT_THAT(said, HasSubstr("Survey.json:1: 'Thanks!' has no translations"));
    EXPECT_THAT(said, Not(HasSubstr("Survey.json:2:")));
    EXPECT_THAT(said, HasSubstr("Survey.json:3: Language: there is no 'JP'"));
    EXPECT_THAT(said, HasSubstr("Localization/Shop.json:1: there is no language 'DEE'"));
    EXPECT_THAT(said, Not(HasSubstr("Localization/Shop.json:2:")));
    EXPECT_THAT(said, HasSubstr("Localization/Shop.json:3: nothing is filled in for '{2}' in FR, but for: {0}, {1}"));
    EXPECT_THAT(said, HasSubstr("Localization/Shop.json:3: nothing is filled in for '{1' in IT"));
    EXPECT_THAT(said, HasSubstr("Localization/Shop.json:5: nothing is filled in for '{O}' in FR, but for: {0}"));
    EXPECT_THAT(said, HasSubstr("Localization/Shop.json:7: 'FR' stands here for the second time"));
    EXPECT_THAT(said, HasSubstr("Localization/Shop.json:8: 'Keep' needs its languages, such as"));
    EXPECT_THAT(said, HasSubstr("Localization/Shop.json:8: expected a text in FR, found a list"));
    EXPECT_THAT(said, HasSubstr("Localization/Shop.json:8: a '{' is missing before a '}' in IT"));
    EXPECT_THAT(said, HasSubstr("assets/resources/Views/Coins.view:2: there is no picture 'CoinPyle'"));
    EXPECT_THAT(said, HasSubstr("assets/resources/Views/Coins.view:3: 'Bye' has no translations"));
    // "Buy" is shown by Coins.view and by a tutorial step, and neither may be told that it lacks
    // translations. 'Buy it!' doesn't match this.
    EXPECT_THAT(said, Not(HasSubstr("'Buy' has")));
    EXPECT_THAT(said, HasSubstr("assets/resources/Views/Coins.view:5: nothing on 'door' handles 'OpenDoor'"));
    EXPECT_THAT(said, HasSubstr("assets/resources/Views/Coins.view:6: 'Which gong?' has no translations"));
    EXPECT_THAT(said, HasSubstr("assets/resources/Views/Coins.view:7: 'Tomorrow!' has no translations"));

    Author("World.json",
           "{\"Feast\": {\"type\": \"special-offer\", \"end\": \"5d\", \"meta\": {\"NewPrice\": {\"IapPriceNow\": "
           "\"offer0\"},\n"
           "\"Rewards\": {\"reward\": [{\"Type\": \"Coin\", \"Amount\": \"many\"}]}}}, \"Survey\": null,\n"
           "\"Race\": {\"type\": \"battle-royale\", \"end\": \"soon\"}}");
    const std::string world = Run(fmt::format("'{}' {}/assets/World.json", CHECKER, folder));
    EXPECT_THAT(world, HasSubstr("World.json:1: IapPriceNow: nothing in the store is called 'offer0'"));
    EXPECT_THAT(world, HasSubstr("World.json:2: 'many' is no number"));
    EXPECT_THAT(world, HasSubstr("Race: 'soon' is no time"));
    EXPECT_THAT(world, Not(HasSubstr("Survey")));
    Author("World.json", "{\"Surway\": null}");
    EXPECT_THAT(Run(fmt::format("'{}' {}/assets/World.json", CHECKER, folder)), HasSubstr("there is no Surway"));

    Author("resources/Localization/Shop.json", "{\"Buy\": {\"DE\": \"Kaufen\"}\n \"Sell\": {}}");
    EXPECT_THAT(Pack(), AllOf(HasSubstr("Localization/Shop.json:2:2: expected ','"), Not(HasSubstr("'Bye' has"))));
}

// Which languages a text needs is told by its neighbours. JA is in eleven of the twelve entries,
// so Stamps must have it too; FR is in Stamps alone, so nobody else is asked for it.
TEST_F(CheckerTest, NamesWhatATranslationLacks) {
    std::string texts;
    for (int i = 1; i <= 10; ++i)
        texts += fmt::format("\"Prize {0}\": {{\"DE\": \"Preis {0}\", \"JA\": \"{0}\"}},\n", i);
    texts +=
        "\"Place {0}\": {\"DE\": \"Platz\", \"JA\": \"{0}\"},\n\"Stamps\": {\"DE\": \"Marken\", \"FR\": \"Timbres\"}";
    Author("resources/Localization/Fair.json", "{" + texts + "}");
    // The whole output is compared, so a complaint about FR or about a prize would fail as well,
    // and so would another order of the two messages. The doubled braces give '{0}' here.
    EXPECT_EQ(
        Pack(),
        fmt::format("error: {0}:11: '{{0}}' is missing in DE\nerror: {0}:12: 'Stamps' is not translated into JA\n",
                    folder + "/assets/resources/Localization/Fair.json"));
}

TEST_F(CheckerTest, NamesWhatPhonesCouldNotReadOfAnEvent) {
    // The event is the inside of an object without its outer braces, and said is a part of the
    // message that it must bring.
    struct Case {
        const char *event, *said;  // null: nothing
    };
    // Set to null in each World.json below, the days of the real story stay out of the cases.
    // DaySix is left out of this text, since several cases define it themselves and a key must not
    // stand in a file twice.
    std::string withoutDays;  // of the story, however many there are
    // Read from the assets relative to the working directory, not from the test's own folder. A
    // file DayOne.json adds , "DayOne": null to the text.
    for (auto& file : Files::List("assets/resources/Schedule/schedule.list", "Day*.json"))
        if (file != "DaySix.json") withoutDays += fmt::format(", \"{}\": null", file.substr(0, file.find('.')));
    // Line breaks in the raw strings are real ones and count for the expected line. A Date without
    // a year passes only if start and end have none either. An event that is over passes if it has
    // "every". Of two days, New at 40d collides with DaySix if that runs until 3650d, passes if it
    // ends at 40d, and leaves a gap of four days if New begins at 44d: the first and the last are
    // named.
    for (auto& [event, said] : std::vector<Case>{
             {R"("type": "collection-league", "end": "5d", "meta": {"GroupGoals":
                 "many"})",
              "World.json:2: GroupGoals: expected a list, found a text"},
             {R"("type": "collection-league", "end": "5d", "meta": {"DefaultRewards": {"Type": "Coin"}})",
              "World.json:1: DefaultRewards: expected a list, found an object"},
             {R"("type": "collection-league", "end": "5d", "meta": {"EnableGroupGoals": 1})",
              "EnableGroupGoals: expected true or false, found a number"},
             {R"("type": "collection-league", "end": "5d", "meta": {"ObjectiveType": ["Cookie"]})",
              "ObjectiveType: expected a text, found a list"},
             {R"("type": "level-calendar", "start": "2099-12-20", "end": "2099-12-27", "meta": {"Days": [
                 {"Date": "2099-12-23"}, {"Date":
                 "12-24"}]})",
              "World.json:3: Date: expected a date, found a text"},
             {R"("type": "level-calendar", "start": "12-20", "end": "12-27", "meta": {"Days": [{"Date": "12-24"}]})",
              nullptr},
             {R"("type": "level-calendar", "start": "12-20", "end": "12-27", "meta": {"Days": [{"Date": "soon"}]})",
              "Date: expected a date, found a text"},
             {R"("type": "battle-royale", "start": "2026-02-12", "end": "2026-02-16")",
              "World.json:1: New was over on 2026-02-16"},
             {R"("type": "battle-royale", "start": "2026-02-12", "end": "2026-02-16", "every": "28d")", nullptr},
             {R"("type": "battle-royale", "end": "5d",
                 "end": "6d")",
              "World.json:2: 'end' stands here for the second time"},
             {R"("type": "battle-royale", "end": "5d"}, "New": {"type": "battle-royale", "end": "6d")",
              "'New' stands here for the second time"},
             {R"("type": "vistel-release", "start": "40d", "end": "3650d"},
                 "DaySix": {"type": "vistel-release", "start": "30d", "end": "3650d")",
              "New doesn't open while DaySix is on: let that one end when it begins"},
             {R"("type": "vistel-release", "start": "40d", "end": "3650d",
                 "meta": {"MaxChapterForStories": [{"StoryId": "main", "MaxAvailableChapter": 0}]})",
              "World.json:2: there is no story 'main', but: "},
             {R"("type": "vistel-release", "start": "40d", "end": "3650d",
                 "meta": {"MaxChapterForStories": [{"StoryId": "Main", "MaxAvailableChapter": 0}]})",
              "World.json:2: no day has the number 0"},
             {R"("type": "vistel-release", "start": "2099-01-01", "end": "2100-01-01"},
                 "DaySix": {"type": "vistel-release", "start": "30d", "end": "3650d")",
              "New doesn't open while DaySix"},
             {R"("type": "vistel-release", "start": "40d", "end": "3650d"},
                 "DaySix": {"type": "vistel-release", "start": "30d", "end": "40d")",
              nullptr},
             {R"("type": "vistel-release", "start": "44d", "end": "3650d"},
                 "DaySix": {"type": "vistel-release", "start": "30d", "end": "40d")",
              "World.json:1: New begins some time after DaySix, whose day is shut meanwhile: let that one end when it"},
         }) {
        // Gives {"New": {event}, "DayOne": null, ...}. Braces inside the event are not read as a
        // format, so a case can close New and open another key: "end": "5d"}, "New": {"type": ...
        // makes New stand there twice, and }, "DaySix": { adds a second day.
        Author("World.json", fmt::format("{{\"New\": {{{}}}{}}}", event, withoutDays));
        const std::string all = Run(fmt::format("'{}' {}/assets/World.json", CHECKER, folder));
        // All cases share these lines, so the event is printed to tell which one failed. Where
        // nothing is expected the output must be empty, warnings included.
        if (said) {
            EXPECT_THAT(all, HasSubstr(said)) << event;
        } else {
            EXPECT_EQ(all, "") << event;
        }
    }
}

// The task file uses names of people, things, looks, moods and places, and the files around it
// define some of them. Lines that are right stand next to wrong ones of the same kind, so that a
// check which is too strict fails just as one that is too lax.
TEST_F(CheckerTest, NamesWhoOrWhatIsMissingInAStory) {
    const std::string manifest = "bundles/ExternalAssets_StoryContent_ContentManifest/";
    // Two ways to name a figure: Ann's is a path inside the bundle of the day, Bea's is a bundle
    // of her own.
    Author(manifest + "DialogCharacterDatabase.json", R"({"class": "DialogCharacterDatabase", "characters": [
               {"Name": "Ann", "skeleton": "Skeletons/Ann"}, {"Name": "Bea", "skeleton": "Bea"}]})");
    Author("bundles/Bea/Bea.skeleton", "bone Head\nTalk 1\n");
    Author("bundles/Story_Main_01/Story/Tasks/Bea.json", "{}");  // whatever it is, it is not her
    Author("bundles/Story_Main_01/Skeletons/Ann.skeleton", "bone Head\nTalk 1 { Sly 0.5 }\n");
    Author("bundles/Story_Main_01/1-Gate.task",
           "task \"Open the gate\"\nNobody: Hello!\nZoom at=Gate\nPlace who=Ghost\n"
           "PlayAnimation who=Swing plays=Jump\nPlayAnimation who=Swing plays=Rest\n"
           "ChangeProp prop=Well look=3\nChangeProp prop=Well look=2\n"
           "PlayVisualEffect effect=Sparks\nMove at=[3,4]\nZoom rect=[0,0,9,9]\nAnn sly: Hm.\nAnn cross: No!\n"
           "Bea: Well…\nPlace who=Fox at=[1,1]\nFollow who=Camera whom=Fox\n");
    Author(manifest + "PetDatabase.json", R"({"petDefinitions": [{"petType": "Fox", "template": "PetFox"}]})");
    Author(manifest + "PetFox.view", "object PetFox\n    object Fox +MapObjectID\n");
    Author(manifest + "AreaUnlockDatabase.json",
           R"({"class": "AreaUnlockDatabase", "unlockInfos": [{"areaId": "Yard", "unlocksAtTask": "Main/1/Gate"},
               {"areaId": "Pond", "unlocksAtTask": "Main/1/Gat"}]})");
    Author(manifest + "RootObjectsDatabase.json",
           R"({"class": "RootObjectsDatabase", "rootObjects": [{"mapID": "Main", "object": "People"}]})");
    // Ann is on the map, but the task she comes with is misspelt.
    Author(manifest + "People.view", "object People\n    object Ann +MapObjectID +MapResident comesWith=Main/1/Gaet\n");
    Author("bundles/Story_Main_01/2-Fly.task", "task \"Fly away\" map=Moon\n");
    // Defines what the task may ask for: Swing has the clip Rest but not Jump, and Well has only
    // look 2, not 3.
    Author("bundles/Main_Yard/Scenes/Yard.view",
           "object Yard +MapArea\n"
           "    object Swing +MapObjectID +ClipPlayer clips=[{\"name\":\"Rest\"}]\n"
           "    object Well +MapObjectID +MapProp\n"
           "        object Old +MapPropVariation id=2\n");
    // Written straight into the packed folder, as PackStory packs no resources.
    const std::string resources = folder + "/packed/resources/";
    Files::Write(resources + "Figures/Ghost.json", "{}");  // who stands nowhere
    Files::Write(resources + "SproutworkSetup.json",
                 R"({"class": "SproutworkSetup", "defaultObjectsTemplate": "Eye"})");
    Files::Write(resources + "Eye.json", R"({"name": "Camera", "components": [{"class": "MapObjectID"}]})");
    const std::string said = PackStory();
    EXPECT_THAT(said, HasSubstr("assets/bundles/Story_Main_01/1-Gate.task:2: nobody is called 'Nobody'"));
    EXPECT_THAT(said, HasSubstr("assets/bundles/Story_Main_01/1-Gate.task:3: nothing on the map is called 'Gate'"));
    EXPECT_THAT(said, HasSubstr("assets/bundles/Story_Main_01/1-Gate.task:4: nothing on the map is called 'Ghost'"));
    EXPECT_THAT(said, HasSubstr("assets/bundles/Story_Main_01/1-Gate.task:5: 'Swing' can't play 'Jump', but: Rest"));
    EXPECT_THAT(said, HasSubstr("assets/bundles/Story_Main_01/1-Gate.task:7: 'Well' has no look 3"));
    EXPECT_THAT(said, HasSubstr("assets/bundles/Story_Main_01/1-Gate.task:9: nothing on the map is called 'Sparks'"));
    EXPECT_THAT(said, HasSubstr("assets/bundles/Story_Main_01/1-Gate.task:10: it does not say who or what"));
    // The right lines of 1-Gate.task. These short texts would match in another task file as well,
    // which is no trouble as 2-Fly.task has only one line.
    EXPECT_THAT(said,
                Not(AnyOf(HasSubstr("task:6:"), HasSubstr("task:8:"), HasSubstr("task:11:"), HasSubstr("task:12:"),
                          HasSubstr("task:14:"), HasSubstr("task:15:"), HasSubstr("task:16:"))));
    EXPECT_THAT(said, HasSubstr("assets/bundles/Story_Main_01/1-Gate.task:13: Ann has no mood 'Cross'"));
    EXPECT_THAT(said, HasSubstr("assets/bundles/Story_Main_01/2-Fly.task:1: there is no map 'Moon'"));
    EXPECT_THAT(said, HasSubstr("AreaUnlockDatabase.json:2: 'Pond' comes with 'Main/1/Gat', which is no task"));
    EXPECT_THAT(said, HasSubstr("People.view:2: 'Ann' comes with 'Main/1/Gaet', which is no task"));
    // Yard's task exists, so of the two places only Pond may be told that its task is none.
    EXPECT_THAT(said, Not(HasSubstr("'Yard' comes")));
    EXPECT_THAT(said,
                HasSubstr("AreaUnlockDatabase.json:1: 'Yard' waits for no task: it needs \"condition\": \"Task\""));
    EXPECT_THAT(said,
                HasSubstr("AreaUnlockDatabase.json:1: 'Yard' needs \"unlocksAtChapter\": 1, the day of Main/1/Gate"));
    EXPECT_THAT(said, HasSubstr("AreaUnlockDatabase.json:2: there is no place 'Pond', but: Yard"));
    EXPECT_THAT(said, HasSubstr("assets/bundles/Story_Main_01/1-Gate.task:1: there is no picture 'Story/Tasks/Gate'"));
}

// One figure has a word where a number belongs, the other hangs a bone on one that isn't there.
// Both must be named in the same run, each with the folder it lies in.
TEST_F(CheckerTest, AFigureThatCantBeReadIsNamedWithItsFolder) {
    Author("bundles/Ada/Ada.skeleton", "bone Head\nTalk long\n");
    Author("bundles/Bea/Bea.figure", "bone Head in Neck\n");
    const std::string said = PackStory();
    EXPECT_THAT(said, HasSubstr("assets/bundles/Ada/Ada.skeleton:2: "));
    EXPECT_THAT(said, HasSubstr("assets/bundles/Bea/Bea.figure:"));
}

// Each would be silence, a question that nobody can answer, or a day that opens for nobody.
TEST_F(CheckerTest, ASlipInATaskIsNamedWithItsLine) {
    const std::string manifest = "bundles/ExternalAssets_StoryContent_ContentManifest/",
                      resources = folder + "/packed/resources/";
    Author(manifest + "DialogCharacterDatabase.json", R"({"class": "DialogCharacterDatabase"})");
    Author(manifest + "RootObjectsDatabase.json",
           R"({"class": "RootObjectsDatabase", "rootObjects": [{"mapID": "Main", "object": "People"}]})");
    Author(manifest + "People.view",
           "object People\n    object Ann +MapObjectID\n"
           "    object Bea +MapObjectID +Map3DModel TemplateCharacter=Bea\n"
           "    object Ida +MapObjectID +Map3DModel\n"
           "    object Eve +MapObjectID +Map3DModel TemplateCharacter=Bea +MapResident comesWith=Main/1/Party\n"
           "    object Dan +MapObjectID +MapMoveable movementSpeed=0 +Map3DModel TemplateCharacter=Bea +MapResident "
           "greeting=Wave pastimes=[Dig]\n");
    // The only clip of this figure: Dan's greeting Wave is right, his pastime Dig is not.
    Author("bundles/Bea/Bea.view", "object Bea +ClipPlayer clips=[{\"name\":\"Wave\"}]\n");
    // A figure in the bundle of a day is not enough for somebody who stands on the map: Ida is
    // still to be named.
    Author("bundles/Story_Main_01/Figures/Ida.view", "object Ida\n");
    Author("bundles/Main_Yard/Scenes/Yard.view",
           "object Yard +MapArea\n"
           "    object Well +MapObjectID +MapProp\n"
           "        object Old +MapPropVariation id=0\n"
           "        object Stone +MapPropVariation id=1 icon=Stone\n"
           "        object Rose +MapPropVariation id=2 icon=Rose theme=Roses\n"
           "    object Ruin +MapObjectID +MapProp\n"
           "        object Old +MapPropVariation id=0\n"
           "        object New +MapPropVariation id=0\n"
           "    object Mill +MapObjectID +ClipPlayer clips=[{\"clip\":\"Turn\"}] +MapAnimationPlayer\n"
           "    object Shed +MapObjectID +MapProp\n"
           "        object Old +MapPropVariation id=0 objects=[Moss,Ivy]\n"
           "        object Moss\n"
           "    object Weeds +PropSurroundings sourceMapProp=/Shed looks=[0,1]\n");
    Author("bundles/Main_Path/Scenes/Path.view", "object Paht +MapArea\n");
    // The clip that Mill plays. As it loops, a task that waits for its end would wait forever,
    // which is why Turn is right only with dontWait.
    Author("bundles/Main_Yard/Turn.json", R"({"class": "Clip", "length": 1, "wrap": "Loop"})");
    // The ground reaches from -500 to 500 both ways: [9,9] is on it, [9000,0] is far outside.
    Author("bundles/Main_Ground/Ground.json", R"({"class": "MapTileDatabase", "across": 1, "down": 1,
                                                  "lowerLeft": [-500, -500], "size": [1000, 1000]})");
    Author("bundles/Hill_Top/Trees.json",
           R"({"class": "UIAtlas", "sprites": [{"name": "Oak", "outer": [0, 0, 9, 9]}]})");
    Author("bundles/Hill_Top/Scenes/Top.view",
           "object Top +MapArea atlas=Trees\n"
           "    object Oak +MapProjectedImage\n"
           "    object Old +MapProjectedImage sprite=Oka\n"
           "    object Balloon +MapObjectID +MapProp\n"
           "        object Red +MapPropVariation id=1 icon=Red\n");
    Author("bundles/Story_Main_01/Story/Letter.json", "{}");
    Author("bundles/Story_Main_01/Audio/Creak.json", R"({"class": "SoundEffectAsset"})");
    // Gong is there, but as .wav, and it must still be reported, since the sound is looked for as
    // .ogg.
    Author("bundles/Story_Main_01/Audio/Gong.wav", "");
    Files::Write(resources + "ClientGameSetup.json", R"({"class": "ClientGameSetup"})");
    Files::Write(resources + "Audio/Bell.json", R"({"class": "SoundEffectAsset"})");
    // Story/Letter lies beside the task and Story/Map here: an image may be in either place, and
    // only one that is in neither is named.
    Files::Write(resources + "Story/Map.json", "{}");
    Files::Write(resources + "VistelMap/Profiles/Dream.json", R"({"class": "MapPostProcessingProfile"})");
    Files::Write(resources + "Frost.json", R"({"class": "MapLightingValues"})");
    Files::Write(resources + "MapLightingSetup.json", R"({"class": "MapLightingSetup", "lightingThemes": ["Frost"]})");
    Files::Write(resources + "Nameables/NameablesDatabase.json",
                 R"({"class": "NameablesDatabase", "nameables": [{"id": "Boat"}]})");
    // Each entry is a line of one task and the start of the message it must bring, or "" for none;
    // the position gives the line number. Order matters, as some lines are judged by those around
    // them. A Stay right after FadeToBlack passes, but StayAll after the next message doesn't. The
    // first FadeToBlack is undone by RemoveBlack, the second never is. An indented Tap belongs to
    // the MultiTap above it, and what is wrong with it is reported there. Put new entries where
    // they don't change this.
    const std::vector<std::pair<std::string, std::string>> lines{
        {"task \"Mend the well\"", "there is no picture 'Story/Tasks/Well'"},
        {"Choose prop=Well", ""},
        {"Choose prop=Ruin", "'Ruin' has no look with an icon, but: 0 Old"},
        {"Choose prop=Ann", "'Ann' is no thing with looks"},
        {"UpgradeProp prop=Well theme=Roses", ""},
        {"UpgradeProp prop=Well theme=Rose", "'Well' has no look with an icon and theme=Rose, but: 0 Old, 1 Stone"},
        {"ChangeProp prop=Ann look=1", "'Ann' is no thing with looks"},
        {"SyncPropVariations prop=Well like=Ann", "'Ann' is no thing with looks"},
        {"ShowImage image=Story/Letter", ""},
        {"ShowImage image=Story/Map", ""},
        {"ShowImage image=Story/Leter", "there is no 'Story/Leter' beside the task, nor in assets/resources"},
        {"ImageReveal imageBefore=Story/Map imageAfter=Story/Mop", "there is no 'Story/Mop'"},
        {"ChangeProp prop=Balloon look=1", ""},
        {"Choose prop=Balloon", "'Balloon' is on the map Hill, but the task plays on Main"},
        {"Place who=Ann by=Balloon", "'Balloon' is on the map Hill, but the task plays on Main"},
        {"Place who=Eve by=Well", "'Eve' is not there yet: People.view says comesWith=Main/1/Party"},
        {"Eve: Am I late?", "'Eve' is not there yet: People.view says comesWith=Main/1/Party"},
        {"Zoom", "it does not say where"},
        {"Zoom Direction=ZoomOut", ""},
        {"Sound sound=Creak", ""},
        {"Sound sound=Bell", ""},
        {"Sound sound=Bel", "there is no sound 'Audio/Bel.ogg' beside the task, nor in assets/resources"},
        {"Sound sound=Gong", "there is no sound 'Audio/Gong.ogg' beside"},
        {"LightingTheme", ""},
        {"LightingTheme theme=Frost", ""},
        {"LightingTheme theme=Forst", "MapLightingSetup has no theme 'Forst'"},
        {"PostProcessingProfile profile=Dream", ""},
        {"PostProcessingProfile profile=Drem", "there is no 'VistelMap/Profiles/Drem' in assets/resources"},
        {"PostProcessingProfile ends", ""},
        {"Message message=\"The {Boat} and the {Boot}\"", "NameablesDatabase has no 'Boot', but: Boat"},
        {"Wait seconds=300", "nobody waits for 300 seconds"},
        {"PlayAnimation who=Mill plays=Turn dontWait", ""},
        {"PlayAnimation who=Mill plays=Turn", "'Turn' never ends: add dontWait"},
        {"Stay who=Ann dontWait", ""},
        {"Fade to=FadeToBlack", ""},
        {"Stay who=Ann", ""},
        {"Message message=\"Day 1\"", ""},
        {"StayAll", "it waits until the screen is black: add dontWait"},
        {"Fade to=RemoveBlack", ""},
        {"StoryChoices from=Wish question=\"What now?\"", ""},
        {"Fade to=FadeToBlack", "the screen may stay black: line "},
        {"Message message=\"Day 2\"", ""},
        {"SetName nameable=Bote title=\"And she?\"", "NameablesDatabase has no 'Bote', but: Boat"},
        {"Place who=Ann", "it does not say where: by at= or by="},
        {"Move who=Ann at=[9,9]", ""},
        {"Move who=Ann at=[9,9] speed=0", "speed=0: he never gets there"},
        {"ShowImage", "it does not say what it shows: by image="},
        {"MultiTap", "it has no place: add lines such as"},
        {"MultiTap", ""},  // any will do
        {"    Tap by=Well", ""},
        {"MultiTap condition=OneCorrectMustBeTapped", "none of its places is the right one"},
        {"    Tap by=Well", ""},
        {"MultiTap", "a Tap does not say where"},
        {"    Tap isCorrect", ""},
        {"MultiTap", "at=[9000,0] is no place on the map"},
        {"    Tap at=[9000,0] isCorrect", ""}};
    std::string task;
    for (auto& [line, message] : lines) task += line + "\n";
    Author("bundles/Story_Main_01/1-Well.task", task);
    // It is called Party, so its id Main/1/Party is the one that Eve comes with: she may be placed
    // here, but not in the first task.
    Author("bundles/Story_Main_01/2-Party.task", "task \"Have a party\" stars=22\nPlace who=Eve by=Well\n");
    Author("bundles/Story_Main_01/3_Nap.task", "task \"Take a nap\"\n");
    Author("bundles/Story_Main_01/4-Late.txt", "task \"Stay up late\"\n");
    // Three slips in one line: no title, a cost below nothing, and the name Party again, which
    // gives the same id as the second task although the number in front differs.
    Author("bundles/Story_Main_01/5-Party.task", "task stars=-1\n");
    Author("bundles/Story_Main_01/Tasks/6-Kite.task", "task \"Fly a kite\"\n");
    // The view is square, so a width of 600 makes the picture 600 high as well, more than the 512
    // allowed.
    Author("Party.svg", "<svg viewBox=\"0 0 9 9\" width=\"600\"><b t=\"red\" circle=\"5 5 3\"/></svg>");
    // The picture goes to where the second task looks for it, so that its size is reported and not
    // that it is missing. Run itself checks that the packer succeeds.
    Run(fmt::format("'{}' picture assets/look {}/assets/Party.svg {}Story/Tasks/Party.texture", PACKER, folder,
                    resources));
    // Another story, which the task above offers with StoryChoices from=Wish. The first of the two
    // is right and must not be mentioned at all; the second has only a title.
    Author("bundles/Story_Wish_01/1a-Gold.task", "task \"Gold\" requiresNextDay=false\nWait\n");
    Author("bundles/Story_Wish_01/1b-Luck.task", "task \"Luck\"\n");
    const std::string said = PackStory();
    EXPECT_THAT(said,
                HasSubstr("ContentManifest/People.view:4: there is no figure 'Figures/Ida'; who is new on the map has "
                          "a bundle with his figure, and names it: TemplateCharacter=Ida"));
    EXPECT_THAT(said, HasSubstr("Yard.view:8: 'New' of 'Ruin' needs an id of its own: 0 is that of 'Old'"));
    EXPECT_THAT(said, HasSubstr("Top.view:4: 'Balloon' has no look with id=0, which is shown until one is chosen"));
    EXPECT_THAT(said, HasSubstr("Yard.view:11: nothing in 'Shed' is called 'Ivy'"));
    EXPECT_THAT(said, Not(HasSubstr("'Moss'")));
    EXPECT_THAT(said, HasSubstr("Yard.view:13: 'Shed' has no look 1"));
    EXPECT_THAT(said, HasSubstr("Path.view:1: call the place 'Path', as its file"));
    EXPECT_THAT(said, HasSubstr("People.view:6: 'Dan' never gets anywhere with movementSpeed=0"));
    EXPECT_THAT(said, HasSubstr("People.view:6: 'Dan' can't play 'Dig', but: Wave"));
    EXPECT_THAT(said, HasSubstr("2-Party.task:1: it costs 22 stars, a won level for each: 10 at most"));
    EXPECT_THAT(said, HasSubstr("2-Party.task:1: its picture has 600 x 600 pixels: 512 at most"));
    // Eve comes with this very task, so it may already place her.
    EXPECT_THAT(said, Not(HasSubstr("2-Party.task:2:")));
    EXPECT_THAT(said, HasSubstr("5-Party.task:1: nothing happens in it"));
    EXPECT_THAT(said, HasSubstr("3_Nap.task:1: a task's file is named after its place, such as 2-Gate.task"));
    EXPECT_THAT(said, HasSubstr("4-Late.task:1: there is something of this name, but it does not end with .task"));
    EXPECT_THAT(said, HasSubstr("Story_Main_01/Tasks/6-Kite.task:1: a task lies in no folder of the day"));
    EXPECT_THAT(said, HasSubstr("5-Party.task:1: another task has the id 'Main/1/Party'"));
    EXPECT_THAT(said, HasSubstr("5-Party.task:1: it has no title"));
    EXPECT_THAT(said, HasSubstr("5-Party.task:1: it can't cost less than nothing"));
    EXPECT_THAT(said, Not(HasSubstr("'Bea'")));
    EXPECT_THAT(said, HasSubstr("Hill_Top/Scenes/Top.view:3: there is no picture 'Oka'"));
    EXPECT_THAT(said, Not(HasSubstr("'Oak'")));
    EXPECT_THAT(said, HasSubstr("Story_Wish_01/1b-Luck.task:1: it can't be chosen"));
    EXPECT_THAT(said, Not(HasSubstr("1a-Gold")));
    // The counter goes up for every entry, also for those without a message, or all later ones
    // would be compared with the wrong line.
    for (int number = 1; auto& [line, message] : lines) {
        const std::string place = fmt::format("Story_Main_01/1-Well.task:{}: ", number++);
        if (message.empty())
            EXPECT_THAT(said, Not(HasSubstr(place))) << line;
        else
            EXPECT_THAT(said, HasSubstr(place + message)) << line;
    }
}

// What the player has chosen for one of them would be that of the other.
TEST_F(CheckerTest, TwoOfOneNameOnAMapAreNamed) {
    const std::string manifest = "bundles/ExternalAssets_StoryContent_ContentManifest/";
    Author("bundles/Main_Yard/Scenes/Yard.view",
           "object Yard +MapArea\n"
           "    object Bench +MapObjectID +MapProp\n"
           "        object Old +MapPropVariation id=0\n"
           "        object Red +MapPropVariation id=1\n"
           "    object Bench +MapObjectID +MapProp\n"
           "        object Swing +MapPropVariation id=0\n");
    // Also on the map Main, but with an id that no other Bench there uses, so it may share the
    // name. defaultVariationID=2 says what is shown first, so it needs no look 0.
    Author("bundles/Main_Wood/Scenes/Wood.view",  // the rest of its looks
           "object Wood +MapArea\n"
           "    object Bench +MapObjectID +MapProp defaultVariationID=2\n"
           "        object Moss +MapPropVariation id=2\n");
    // On another map the same id is only worth a warning.
    Author("bundles/Nook_Tree/Scenes/Tree.view",
           "object Tree +MapArea\n"
           "    object Bench +MapObjectID +MapProp defaultVariationID=1\n"
           "        object Root +MapPropVariation id=1\n");
    Author(manifest + "DialogCharacterDatabase.json", R"({"class": "DialogCharacterDatabase"})");
    Author(manifest + "RootObjectsDatabase.json",
           R"({"class": "RootObjectsDatabase", "rootObjects": [{"mapID": "Main", "object": "People"}]})");
    Author(manifest + "People.view", "object People\n    object Ann +MapObjectID\n    object Ann +MapObjectID\n");
    // Compared as a whole, so that silence about Wood is checked too. The two called Ann have no
    // looks and are still an error, named at the first of them.
    EXPECT_EQ(PackStory(), fmt::format("error: {0}Main_Yard/Scenes/Yard.view:5: 'Bench' has a look id=0, as that in "
                                       "Main_Yard/Scenes/Yard.view:2 has: give one another name\n"
                                       "warning: {0}Nook_Tree/Scenes/Tree.view:2: 'Bench' has a look id=1, as that in "
                                       "Main_Yard/Scenes/Yard.view:2 has: give one another name\n"
                                       "error: {0}ExternalAssets_StoryContent_ContentManifest/People.view:2: "
                                       "two are called 'Ann': give one another name\n",
                                       folder + "/assets/bundles/"));
}

// Works in one folder from step to step: each Pack meets the results of the one before, and the
// last expectations show that nothing of a deleted asset stays behind. It needs a file system that
// tells Items from items.
TEST_F(CheckerTest, RefusesNamesThatDifferOnlyInCaseAndForgetsWhatWentAway) {
    Author("resources/Items/Coin.json", "{}");
    Author("resources/items/Star.json", "{}");
    EXPECT_THAT(Pack(), HasSubstr("differs only in case from"));
    Files::Delete(folder + "/assets/resources/items");
    Author("resources/Items/Star.json", "{}");
    // The hex escape ends at the brace, as that is no hex digit; a letter from a to f there would
    // be read as part of it.
    Author("resources/Items/Star.json", "\xEF\xBB\xBF{}");  // as some editors begin a text
    EXPECT_EQ(Pack(), "");
    Author("resources/Items/Star.json", "{\n\"a\": \"\xFC\"}");
    EXPECT_THAT(Pack(), HasSubstr("Star.json:2: it is not saved as UTF-8"));
    Author("resources/Yard.view", "object Yard\n\n    # what\tgrows\n\t \n \tobject Oak +NoSuchThing\n");
    EXPECT_THAT(Pack(), HasSubstr("Yard.view:5: a tab counts as one blank"));
    Files::Delete(folder + "/assets/resources/Yard.view");
    Author("resources/Items/Star.json", "{}");
    // Names that look right in a file manager but don't end with .json. Each is deleted before the
    // next is written, so that every Pack is about one of them.
    for (auto* name : {"Levels/101.json.txt", "Levels/101.JSON", "Schedule/schedule.list/DaySeven.txt"}) {
        Author(fmt::format("resources/{}", name), "{}");
        EXPECT_THAT(Pack(), HasSubstr(fmt::format("{}:1: it does not end with .json", name)));
        Files::Delete(folder + "/assets/resources/" + name);
    }
    Files::Delete(folder + "/assets/resources/Schedule");
    Files::Delete(folder + "/assets/resources/Items/Coin.json");
    EXPECT_EQ(Pack(), "");
    // Searches subfolders too. Coin.json was packed by earlier runs and has to be gone now that
    // its source is.
    EXPECT_EQ(Files::List(folder + "/packed/resources", "*.json", true), std::vector<std::string>{"Items/Star.json"});
}

TEST_F(CheckerTest, BundlesAreFoundByTheHashOfTheirName) {
    Author("bundles/abc/Text.txt", "one");
    // Blanks become underscores, and the variants after + are put in order and joined with a
    // hyphen: Chapter 3+sd+Hd is packed as Chapter_3-Hd-sd.
    Author("bundles/Chapter 3+sd+Hd/Text.txt", "two");
    Author("resources/Text.txt", "three");
    // The first command also gets the folder of the bundles, as the database of their file names
    // is to be written among the resources; the second packs the bundles themselves. It is kept in
    // a variable because it runs twice.
    const std::string commands = fmt::format(
        "'{0}' files {1}/assets/resources {1}/packed/resources {1}/assets/bundles && "
        "'{0}' bundles {1}/assets/bundles {1}/assets/bundles {1}/packed/bundles",
        PACKER, folder);
    EXPECT_EQ(Run(commands), "");
    EXPECT_EQ(Files::List(folder + "/packed/bundles"),
              (std::vector<std::string>{"Chapter_3-Hd-sd.assetbundle", "abc.assetbundle"}));
    // Compared only up to the dot after abc, so what follows in the file name is free.
    EXPECT_THAT(*Files::Read(folder + "/packed/resources/AutomaticAssetBundleUrlDatabase.json"),
                HasSubstr("{\"AssetId\": -320589142, \"Filename\": \"abc."));
    // The second run has to remove the packed bundle whose folder is gone and keep the other.
    Files::Delete(folder + "/assets/bundles/abc");
    EXPECT_EQ(Run(commands), "");
    EXPECT_EQ(Files::List(folder + "/packed/bundles").size(), 1u);
}

// Without a rim the outline of what is gone would shine through.
TEST_F(CheckerTest, WhatDiffersInAPictureIsCutOutWithARim) {
    // The view is 200 wide and so is the picture: one unit is one pixel. The mat is 40 by 40, from
    // (50, 20) to (90, 60).
    Author("resources/Room.svg",
           "<svg viewBox=\"0 0 200 100\" width=\"200\"><path d=\"M0 0H200V100H0Z\" fill=\"#fff\"/>"
           "<path id=\"mat\" d=\"M50 20H90V60H50Z\" fill=\"#f00\"/></svg>");
    Author("resources/Room.changes", "<changes><change id=\"mat\" gone=\"yes\"/></changes>");
    EXPECT_EQ(Run(fmt::format("'{0}' changes assets/look {1}/assets/resources/Room.changes {1}/packed/Room Room",
                              PACKER, folder)),
              "");
    // The size is 40 and a rim of 3 on each side: 46. The place is that of the middle, seen from
    // the middle of the picture with y going up: the mat's is (70, 40) and the picture's (100,
    // 50), which gives 70 - 100 = -30 and 50 - 40 = 10.
    EXPECT_THAT(*Files::Read(folder + "/packed/Room.json"), HasSubstr("\"place\": [-30, 10], \"size\": [46, 46]"));
}

TEST_F(CheckerTest, PicturesTellWhatTheyLack) {
    Author("resources/A.atlas/Good.svg", "<svg viewBox=\"0 0 10 10\"><b t=\"red\" circle=\"5 5 3\"/></svg>");
    const std::string pack =
        fmt::format("'{0}' atlas assets/look {1}/assets/resources/A.atlas {1}/packed/A A", PACKER, folder);
    EXPECT_EQ(Run(pack), "");
    EXPECT_THAT(*Files::Read(folder + "/packed/A.json"), HasSubstr("\"name\": \"Good\""));
    // Two wrong pictures beside the right one: a tint that the look lacks and an element that is
    // never closed. One run must name both.
    Author("resources/A.atlas/Tint.svg", "<svg viewBox=\"0 0 10 10\"><b t=\"mauve\" circle=\"5 5 3\"/></svg>");
    Author("resources/A.atlas/Open.svg", "<svg viewBox=\"0 0 10 10\">\n<b t=\"red\"></svg>");
    const std::string said = Run(pack);
    EXPECT_THAT(said, HasSubstr("Tint.svg: the look has no tint 'mauve'"));
    EXPECT_THAT(said, HasSubstr("Open.svg:2: "));
    // Clears the wrong pictures away, so that the next run gets as far as the sizes.
    Files::Delete(folder + "/assets/resources/A.atlas");
    Author("resources/A.atlas/Good.svg", "<svg viewBox=\"0 0 10 10\"><b t=\"red\" circle=\"5 5 3\"/></svg>");
    // Drawn on 10 by 10 units but 5000 pixels wide, and so 5000 high as well. The message must
    // name the picture that takes the room, not just the atlas.
    Author("resources/A.atlas/Huge.svg",
           "<svg viewBox=\"0 0 10 10\" width=\"5000\"><b t=\"red\" circle=\"5 5 3\"/></svg>");
    EXPECT_THAT(Run(pack), HasSubstr("the largest is 'Huge' with 5000 x 5000"));
}

TEST_F(CheckerTest, ThingsOnTheMapKnowWhereTheyStand) {
    // 200 pixels for 100 units give the pixelSizeFactor 0.5. The lower block is 40 by 20 around
    // the origin, so the foot goes from -20 to 20 and from -10 to 10. The upper one is wider but
    // begins at height 30: it doesn't touch the ground and must not widen the foot.
    Author("bundles/Yard/Props.cutouts/Chest.svg",
           "<svg viewBox=\"-50 -60 100 90\" width=\"200\" frame=\"plain\"><block t=\"wood\" at=\"0 0 0\" size=\"40 20 "
           "30\"/>"
           "<block t=\"wood\" at=\"0 0 30\" size=\"60 60 4\"/></svg>");
    // The scene decides which pictures are packed and how. Oak, used twice, goes into the atlas;
    // Chest, a variation, and Ivy, inside the object Locked, get textures of their own. Ivy has no
    // sprite= and is found by its name. Elm from the garden is in no scene and must be left out.
    Author("bundles/Yard/Scenes/Yard.view",
           "area Yard\n  piece Tree sprite=Oak\n  variation Old sprite=Chest icon=Chest\n"
           "  object Locked\n    piece Ivy\n  piece Hedge sprite=Oak\n");
    Author("garden/Oak.svg", "<svg viewBox=\"0 0 9 9\" foot=\"5 6 2\"><b t=\"leaf\" circle=\"5 5 3\"/></svg>");
    Author("garden/Ivy.svg", "<svg viewBox=\"0 0 9 9\"><b t=\"leaf\" circle=\"5 5 3\"/></svg>");
    Author("garden/Elm.svg", "<svg viewBox=\"0 0 9 9\"><b t=\"leaf\" circle=\"5 5 3\"/></svg>");
    // The ground begins 100 left of the origin, and its lower edge is at -50 + 500 = 450
    // downwards. With y going up that makes the lowerLeft [-100, -450] expected below.
    Author("bundles/Yard/Ground.tiles/_.svg",
           "<svg viewBox=\"-100 -50 600 500\" width=\"60\" frame=\"plain\"><part name=\"Lawn\" at=\"5 5\"/></svg>");
    Author("bundles/Yard/Ground.tiles/Lawn.svg", "<svg><rect width=\"9\" height=\"9\"/></svg>");
    // All three write into the same folder, the plain files last; the list of textures further
    // down shows that this step leaves alone what the two before it have made.
    EXPECT_EQ(
        Run(fmt::format(
            "'{0}' cutouts assets/look {1}/assets/bundles/Yard/Props.cutouts {1}/assets/garden {1}/packed/Props && "
            "'{0}' tiles assets/look {1}/assets/bundles/Yard/Ground.tiles {1}/packed/Ground && "
            "'{0}' files {1}/assets/bundles/Yard {1}/packed",
            PACKER, folder)),
        "");
    const std::string atlas = *Files::Read(folder + "/packed/Props.json");
    EXPECT_THAT(atlas, HasSubstr("\"pixelSizeFactor\": 0.5, \"file\": \"Props/Chest\", \"foot\": [[-20, -10], [20, "
                                 "-10], [20, 10], [-20, 10]]"));
    EXPECT_THAT(atlas, HasSubstr("\"name\": \"Oak\""));
    EXPECT_THAT(atlas, Not(HasSubstr("Elm")));
    // The icon of the variation brings two textures, the picture and its halo. The ground is split
    // into two tiles.
    EXPECT_EQ(Files::List(folder + "/packed", "*.texture", true),
              (std::vector<std::string>{"Ground/0_0.texture", "Ground/1_0.texture", "Icons/Chest.texture",
                                        "Icons/ChestHalo.texture", "Props.texture", "Props/Chest.texture",
                                        "Props/Ivy.texture"}));
    EXPECT_THAT(*Files::Read(folder + "/packed/Ground.json"), HasSubstr("\"lowerLeft\": [-100, -450]"));

    // Only the icon is misspelt. The command is given the folder of the cutouts, yet the message
    // must name the scene and line where the wrong name stands.
    Author("bundles/Yard/Scenes/Yard.view", "area Yard\n  variation Old sprite=Chest icon=Chets\n");
    EXPECT_THAT(Run(fmt::format("'{0}' cutouts assets/look {1}/assets/bundles/Yard/Props.cutouts {1}/assets/garden "
                                "{1}/packed/Props",
                                PACKER, folder)),
                HasSubstr("Scenes/Yard.view:2: there is no picture for the icon 'Chets'"));
}

}  // namespace
