#include "game/views/ContentAreas.h"

#include "engine/base/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/foundation/LocalStorageTestTypes.h"

using namespace views;
using engine::Template;

TEST(ContentAreasTest, EachFeatureGetsTheBestPlaceThatIsLeft) {
    engine::Clock::MakeVirtual();
    MemoryString stored, version;
    ConfigurationService configuration(stored, version, 1, true);
    configuration.Update(Json::Parse(
        R"({"Version": 2, "DynamicContentAreasConfig": {"areasPerWidget": [{"widgetId": "Start", "areas": ["figure"]}, {"widgetId": "Start", "areas": ["race", "league"]}]}})"));
    ContentAreas areas(configuration);
    std::deque<std::unique_ptr<Template>> looks;
    auto offer = [&](const std::string& id, std::vector<std::string> places, bool isThere = true) {
        auto& look = looks.emplace_back(Template::Make(id));
        look->Root().Add<UIElement>().mSize = {10, 10};
        look->Root().Add<AreaContentTemplate>().areaPreferences = {{"Other", {"Top"}}, {"Start", std::move(places)}};
        areas.Offer(
            "Start",
            {.id = id, .get = [&look] { return Handle<Template>(*look); }, .isThere = [isThere] { return isThere; }});
    };
    offer("figure", {"Top", "Side"});
    offer("gone", {"Side"}, false);
    offer("league", {"Top"});
    offer("race", {"Nowhere", "Top", "Side"});
    offer("pass", {"Row"});
    offer("luck", {"Row"});
    offer("third", {"Row"});
    offer("late", {"Row"});

    Object& view = Object::Create("view");
    view.SetActive(false);
    auto& widget = view.Add<DynamicContentAreasWidget>();
    widget.id = "Start";
    for (auto* name : {"Top", "Side", "Row"}) {
        auto& place = Object::Create(name, &view).Add<UIElement>();
        const bool isRow = std::string_view(name) == "Row";
        place.mSize = {isRow ? 300 : 200, 60};
        widget.contentAreas.push_back({name, &place, isRow ? 3 : 1, isRow});
    }
    view.SetLayerBelow(9);
    view.SetActive(true);
    std::string found;
    for (auto& place : view.Children())
        for (auto& content : place->Children()) {
            const Vec2 at(content->transform.LocalPosition()), size = GetElementSize(*content);
            found += fmt::format("{}:{}@{} {}x{} ", place->name, content->name, at.x, size.x, size.y);
            EXPECT_EQ(content->layer, 9);
        }
    EXPECT_EQ(found,
              "Top:race(Clone)@0 200x60 Side:figure(Clone)@0 200x60 "
              "Row:third(Clone)@-100 100x60 Row:pass(Clone)@0 100x60 Row:luck(Clone)@100 100x60 ");
    engine::Scene::Clear();
}

TEST(ContentAreasTest, WhomTheServerLeavesOutKeepsHisPlace) {
    MemoryString stored, version;
    ConfigurationService configuration(stored, version, 1, true);
    configuration.Update(Json::Parse(
        R"({"Version": 2, "DynamicContentAreasConfig": {"areasPerWidget": [{"widgetId": "GameBoard", "areas": ["SeasonPass"]}]}})"));
    ContentAreas areas(configuration);
    const auto order = [&](const std::string& widget, std::vector<std::string> ids) {
        std::ranges::stable_sort(ids, {}, [&](auto& id) { return areas.Rank(widget, id); });
        return fmt::format("{}", fmt::join(ids, " "));
    };
    EXPECT_EQ(order("GameBoard", {"Stranger", "BeginnersLuckGameboardArea", "AttemptsTournamentMP", "SeasonPass"}),
              "SeasonPass AttemptsTournamentMP BeginnersLuckGameboardArea Stranger");
    EXPECT_EQ(order("GameBoard", {"AttemptsTournamentMP", "features.SeasonPass"}),
              "features.SeasonPass AttemptsTournamentMP");
    EXPECT_EQ(order("LevelStartView", {"AttemptsTournamentMP", "LevelRush"}), "LevelRush AttemptsTournamentMP");
}
