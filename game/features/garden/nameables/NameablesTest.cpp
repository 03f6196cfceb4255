#include "game/features/garden/nameables/Nameables.h"

#include "engine/scene/Outline.h"
#include "engine/scene/Template.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/Assets.h"
#include "game/home/HomeScreen.h"
#include "game/map/Map.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Label.h"

using namespace features::nameables;
using features::TestGame;
using foundation::L, foundation::SingletonAsset;

namespace {

NameablesPersistableState With(const std::map<std::string, std::pair<std::string, int64_t>>& names) {
    NameablesPersistableState state;
    for (auto& [id, name] : names) state.Entries[id] = {name.first, DateTime::FromUnix(name.second)};
    return state;
}

}  // namespace

TEST(NameablesTest, TextsSayTheNameThatThePlayerHasGiven) {
    TestGame game;
    auto& model = game.Get<NameablesModel>();
    auto& boat = *SingletonAsset<NameablesDatabase>::Instance().Find("Boat");
    EXPECT_EQ(L::Get("All aboard the {Boat}, {0}!"), "All aboard the Brave Turnip, {0}!");

    model.SetName(boat, "{0}Rosa");  // would be filled in with the next value
    EXPECT_EQ(L::Format("The {Boat} and {0}, {1}", "Juno", 2), "The 0Rosa and Juno, 2");
    game.Away(60);
    game.Get<NameablesModel>();
    EXPECT_EQ(L::Get("{Boat} {Ship}"), "0Rosa {Ship}");

    game.Get<NameablesModel>().SetName(boat, "דנה");
    EXPECT_EQ(L::Get("{Boat} is fast."), "\u200Eדנה is fast.") << "also this sentence reads from the left";
}

TEST(NameablesTest, TheOfferedNameHasNothingHiddenBetweenItsLetters) {
    TestGame game;
    game.Get<foundation::LocalizationRuntime>().Choose(foundation::LanguageCode::JA);
    EXPECT_EQ(SingletonAsset<NameablesDatabase>::Instance().Find("Boat")->DefaultName(), "ゆうかんなカブ");
}

TEST(NameablesTest, WhoHasSkippedTheQuestionNamesItLater) {
    TestGame game;
    auto& names = game.Get<Nameables>();
    EXPECT_TRUE(names.GetThoseToName().empty());
    game.Get<map::PropsModel>().SetPropSkin("Scarecrow", 0);
    EXPECT_TRUE(names.GetThoseToName().empty()) << "it is not built yet";
    game.Get<map::PropsModel>().SetPropSkin("Scarecrow", 1);
    ASSERT_EQ(names.GetThoseToName().size(), 1u);
    EXPECT_EQ(names.GetThoseToName()[0]->id, "Scarecrow");

    game.ShowMap();
    foundation::Fiber editing(names.Edit());
    game.Play("tap NameableListItem(Clone)\nuntil SetNameView\nwait 1\nkey escape\nwait 1");
    EXPECT_FALSE(game.View<NameForm>()) << "he may leave it as it is";
    EXPECT_TRUE(game.View<EditNameablesView>());
    EXPECT_FALSE(names.model.HasBeenNamed(*names.GetThoseToName()[0]));
}

TEST(NameablesTest, TheNextNameIsTheLaterOneAlsoWhenTheClockHasBeenSetBack) {
    TestGame game;
    auto& model = game.Get<Nameables>().model;
    auto& saved = *game.Get<persistence::UserSettings>().GetSettings<NameablesPersistableState>();
    const Nameable boat{.id = "Boat"};
    saved = With({{"Boat", {"Ines", 2'000'000'000}}});
    const NameablesPersistableState otherPhone = saved;
    model.SetName(boat, "Rosa");
    saved.MergeFromOther(otherPhone, nullptr);
    EXPECT_EQ(model.GetName(boat), "Rosa");
}

TEST(NameablesTest, ANameHoldsAsSoonAsItIsConfirmed) {
    TestGame game;
    auto& model = game.Get<Nameables>().model;
    int named = 0;
    engine::On told{model.NameableNamed, [&] { ++named; }};
    story::ITaskInfo info;
    auto& object = engine::Object::Create("Task");
    story::TaskRunContext run(object.Add<story::MapTask>(), info, game.ShowMap());
    auto& question = object.Add<MapActionSetName>();
    question.nameable = "Boat";
    foundation::Fiber asked(game.Get<story::MapActionLogicRegistry>().Run(question, run));
    auto& form = game.Await<NameForm>();
    form.form->SetFieldValues({{"Name", " Rosa "}});
    for (int i = 0; i < 2; ++i) form.ConfirmClicked.Raise();
    EXPECT_EQ(L::Get("{Boat}"), "Rosa") << "the form has not gone yet";
    game.Seconds(1);
    EXPECT_TRUE(asked.IsTerminated());
    EXPECT_EQ(named, 1);
}

TEST(NameablesTest, ABoardShowsLettersOneAfterTheOtherAsOthers) {
    const Nameable boat{.replacementPatterns = {{"a", "b"}, {"b", "c"}, {"", "x"}}};
    EXPECT_EQ(boat.OnBoard("abba!"), "cccc!");
}

TEST(NameablesTest, ABoardAlsoShowsTheNameThatAnotherPhoneHasGiven) {
    TestGame game;
    game.Get<Nameables>();
    const auto area = engine::Template::Read(
        engine::ReadOutline("object Pond +MapArea\n    object Boat +MapObjectID +MapProp", "Pond"), "Pond");
    auto& map = game.ShowMap().GetMap();
    auto& pond = area->Create();
    map.AddArea(pond);
    game.Frames(2);
    auto& settings = game.Get<persistence::UserSettings>();
    for (const char* name : {"Rosa", "Ines"}) {
        settings.GetSettings<NameablesPersistableState>()->Entries["Boat"] = {name, DateTime::UtcNow()};
        settings.SettingsSynced.Raise();
        const auto* board = pond.FindBelow<ui::UILabel>(engine::Inactive::Include);
        ASSERT_TRUE(board);
        EXPECT_EQ(board->text, name);
    }
}

TEST(NameablesTest, OfTwoPhonesTheLaterNameHolds) {
    auto one = With({{"Boat", {"Rosa", 10}}, {"Scarecrow", {"Bill", 5}}});
    auto other = With({{"Boat", {"Ines", 9}}, {"Scarecrow", {"Bob", 6}}, {"Hen", {"Gertrude", 1}}});
    const auto first = one;
    one.MergeFromOther(other, nullptr);
    other.MergeFromOther(first, nullptr);
    for (auto* merged : {&one, &other}) {
        EXPECT_EQ(merged->Entries["Boat"].Name, "Rosa");
        EXPECT_EQ(merged->Entries["Scarecrow"].Name, "Bob");
        EXPECT_EQ(merged->Entries["Hen"].Name, "Gertrude");
    }
}
