/*
 * Tests when systems learn of changes to entities, and how component JSON is read, written and
 * refused. The world tests change pieces, call Update and compare a log that Recorder systems
 * write, so they check the order of events as well as their number. The JSON tests mostly compare
 * the whole text that is written back, which also shows that what was not named kept its value.
 */
#include "game/match3/Entity.h"

#include "game/match3/Attacks.h"
#include "game/match3/EntityJson.h"
#include "game/match3/EntityTemplate.h"
#include "game/match3/EntityTestTypes.h"
#include "game/match3/Gravity.h"
#include "game/match3/Pieces.h"

using namespace match3;

namespace {

// Takes the entities that have both Health and Hittable, and logs what it is told. The log is held
// by reference, so the tests declare it before the world, which is then destroyed first.
struct Recorder : SystemOf<Health, Hittable> {
    std::string name;
    std::vector<std::string>& log;
    std::function<void(Entity&)> onUpdate;
    Recorder(std::string name, std::vector<std::string>& log) : name(std::move(name)), log(log) {}

    void EntityAdded(Entity& entity) override {
        log.push_back(name + " gets " + entity.Id());
        // Listen binds the subscription to the membership: once the entity has left, its hits are
        // no longer heard, as the first test shows.
        Listen(entity, entity.GetComponent<Hittable>()->Hitted, [this] { log.push_back(name + " hears"); });
    }
    void EntityRemoved(Entity& entity) override { log.push_back(name + " loses " + entity.Id()); }
    void Update(float) override {
        // Most tests set no onUpdate, and calling an empty std::function throws.
        if (onUpdate)
            for (Entity* entity : entities) onUpdate(*entity);
    }
    void WorldCleared() override { log.push_back(name + " cleared"); }
};

// Has Health but no Hittable, so a Recorder doesn't take it until the test adds one.
Entity& Piece(World& world, std::string id) {
    Entity& piece = world.CreateEntity();
    piece.AddComponent<Identifiable>()->Id = std::move(id);
    piece.AddComponent<Health>();
    return piece;
}

using Log = std::vector<std::string>;

}  // namespace

// A component can be read as soon as it is added, but systems hear of it only in the next Update,
// in the order in which they were added.
TEST(EntityTest, MembershipChangesAtTheStartOfAnUpdate) {
    Log log;
    World world;
    world.AddSystem<Recorder>("first", log);
    world.AddSystem<Recorder>("second", log);
    Entity& piece = Piece(world, "a");
    world.Update(0);
    EXPECT_EQ(log, Log{});

    auto* hittable = piece.AddComponent<Hittable>();
    EXPECT_EQ(piece.GetComponent<Hittable>(), hittable);
    // The pending membership counts as an action, so a world that still has to tell its systems
    // doesn't look idle.
    EXPECT_TRUE(world.HasActions());
    EXPECT_EQ(log, Log{});
    world.Update(0);
    EXPECT_EQ(log, (Log{"first gets a", "second gets a"}));

    log.clear();
    hittable->InvokeHit(nullptr, Hittable::HitType::Power, 0);
    EXPECT_EQ(log, (Log{"first hears", "second hears"}));

    log.clear();
    // A disabled component counts as missing for the systems, though GetComponent still returns
    // it. The hit after the update adds no "hears" line, so leaving has ended the subscriptions.
    piece.SetComponentEnabled<Health>(false);
    world.Update(0);
    hittable->InvokeHit(nullptr, Hittable::HitType::Power, 0);
    EXPECT_EQ(log, (Log{"first loses a", "second loses a"}));
    EXPECT_NE(piece.GetComponent<Health>(), nullptr);
}

// Removal goes in three steps: Remove raises the event, Update takes the entity from the systems
// and the list, and FreeRemoved ends its memory. References stay usable up to the last step.
TEST(EntityTest, RemovedPiecesStayReadableUntilTheyAreFreed) {
    Log log;
    World world;
    world.AddSystem<Recorder>("system", log);
    Entity& piece = Piece(world, "a");
    auto* hittable = piece.AddComponent<Hittable>();
    world.Update(0);
    log.clear();

    int removals = 0;
    On removed{piece.Removed, [&] { ++removals; }};
    piece.Remove();
    // The second call must do nothing, or listeners would handle the same removal twice.
    piece.Remove();
    EXPECT_EQ(removals, 1);
    EXPECT_EQ(world.Entities().size(), 1u);
    EXPECT_NE(piece.GetComponent<Health>(), nullptr);
    EXPECT_EQ(log, Log{});

    world.Update(0);
    EXPECT_EQ(log, Log{"system loses a"});
    EXPECT_TRUE(world.Entities().empty());
    // The entity no longer gives out its components, but pointers taken earlier still work. Both
    // uses must stay before FreeRemoved.
    EXPECT_EQ(piece.GetComponent<Health>(), nullptr);
    EXPECT_TRUE(hittable->CanBeHitByHitType(Hittable::HitType::Piece));
    world.FreeRemoved();
}

TEST(EntityTest, ReplacedAndReaddedComponents) {
    Log log;
    World world;
    world.AddSystem<Recorder>("system", log);
    Entity& piece = Piece(world, "a");
    piece.AddComponent<Hittable>();
    world.Update(0);
    log.clear();

    // Adding a type that is already there replaces the component. The entity fits the system
    // before and after, so nothing is logged, and systems must not keep the old pointer.
    auto* second = piece.AddComponent<Health>();
    world.Update(0);
    EXPECT_EQ(log, Log{}) << "the members keep the entity";
    EXPECT_EQ(piece.GetComponent<Health>(), second);

    // Removing first makes a difference, even with no update in between: the system loses the
    // entity and gets it again, so whatever it set up for the old component is renewed.
    piece.RemoveComponent<Health>();
    auto* third = piece.AddComponent<Health>();
    world.Update(0);
    EXPECT_EQ(log, (Log{"system loses a", "system gets a"}));
    EXPECT_EQ(piece.GetComponent<Health>(), third);
}

// The type compiles like any other component, so a missing number shows only when it is added.
TEST(EntityTest, AComponentWithoutANumberIsRefused) {
    struct Forgotten : Component<Forgotten> {};
    World world;
    EXPECT_THROW(world.CreateEntity().AddComponent<Forgotten>(), std::logic_error);
}

// Clear needs no Update. All entities leave before WorldCleared is called, and the world's own
// event comes last, when the systems are already done.
TEST(EntityTest, ClearTellsSystemsAfterAllHaveLeft) {
    Log log;
    World world;
    world.AddSystem<Recorder>("system", log);
    for (auto id : {"a", "b"}) Piece(world, id).AddComponent<Hittable>();
    world.Update(0);
    log.clear();
    On cleared{world.Cleared, [&] { log.push_back("world cleared"); }};
    world.Clear();
    EXPECT_EQ(log, (Log{"system loses a", "system loses b", "system cleared", "world cleared"}));
    EXPECT_TRUE(world.Entities().empty());
}

// The first Update lets "a" join and then runs onUpdate, which removes it, creates "b" and
// schedules an action. The system is looping over its entities meanwhile, so these changes must
// wait; the second Update carries them out.
TEST(EntityTest, SystemsMayActOnTheWorldWhileItUpdates) {
    Log log;
    World world;
    auto& system = world.AddSystem<Recorder>("system", log);
    Piece(world, "a").AddComponent<Hittable>();
    system.onUpdate = [&](Entity& entity) {
        // Without this test "b" would also remove itself and create another piece when its turn
        // comes.
        if (entity.Id() != "a" || entity.IsRemoved()) return;
        entity.Remove();
        Piece(world, "b").AddComponent<Hittable>();
        // An action may schedule another while it runs. By the end of the second Update the inner
        // one has run too.
        world.ScheduleAction([&] { world.ScheduleAction([&] { log.push_back("scheduled"); }); });
    };
    world.Update(0);
    world.Update(0);
    EXPECT_EQ(log, (Log{"system gets a", "system loses a", "system gets b", "scheduled"}));
}

TEST(EntityJsonTest, ElementJsonAdjustsATemplate) {
    auto piece = EntityTemplate::FromJson(R"({"BoardPosition": {"x": 1, "y": 2}, "Health": {"Hitpoints": 4},
        "Colorable": {"Color": "Red"}, "Hittable": {"HitTypes": [{"Type": "Power", "MultipleHits": true}]}})");
    World world;
    struct Case {
        const char* json;
        const char* expected;
    };
    // Enumerations are read by name but written as numbers, so "Power" comes back as 2. Components
    // are written in the order of their numbers, which is why Colorable precedes Health here
    // although the template names it later.
    const std::string rest = R"("Hittable":{"HitTypes":[{"Type":2,"MultipleHits":true}]}})";
    const std::string unchanged =
        R"("Colorable":{"Color":0,"HasDefaultColor":false,"DefaultColor":0},"Health":{"Hitpoints":4},)" + rest;
    // Each row adjusts a fresh copy of the template, where x is 1 and y is 2. A 3.0 is read as 3
    // and the text "7.0" as 7, but 3.5, a number too large, "Mauve" and colour 17 don't convert
    // and leave the old value, without harm to their neighbours. A null empties a list, and
    // CellLayer is added because addMissing is true.
    for (auto& [json, expected] : std::vector<std::pair<std::string, std::string>>{
             {"", R"({"BoardPosition":{"x":1,"y":2},)" + unchanged},
             {R"({"BoardPosition":{"x":3.0},"Nope":{}})", R"({"BoardPosition":{"x":3,"y":2},)" + unchanged},
             {R"({"BoardPosition":{"x":3.5,"y":"7.0"}})", R"({"BoardPosition":{"x":1,"y":7},)" + unchanged},
             {R"({"BoardPosition":{"x":99999999999}})", R"({"BoardPosition":{"x":1,"y":2},)" + unchanged},
             {R"({"Colorable":{"Color":"Mauve"}})", R"({"BoardPosition":{"x":1,"y":2},)" + unchanged},
             {R"({"Colorable":{"Color":17}})", R"({"BoardPosition":{"x":1,"y":2},)" + unchanged},
             {R"({"Colorable":{"Color":"Blue","HasDefaultColor":"TRUE"},"Hittable":{"HitTypes":null}})",
              R"({"BoardPosition":{"x":1,"y":2},"Colorable":{"Color":2,"HasDefaultColor":true,"DefaultColor":0},)"
              R"("Health":{"Hitpoints":4},"Hittable":{"HitTypes":[]}})"},
             {R"({"CellLayer":{"Layer":2}})", R"({"BoardPosition":{"x":1,"y":2},"CellLayer":{"Layer":2},)" + unchanged},
         }) {
        Entity& made = world.CreateEntity();
        piece.AddToEntity(made);
        DeserializeComponentsFromJson(made, json, true);
        EXPECT_EQ(ToJson(made), expected) << json;
        // What was written must be enough to rebuild the entity from nothing, so it is read into
        // an empty one and written again.
        Entity& again = world.CreateEntity();
        DeserializeComponentsFromJson(again, ToJson(made), true);
        EXPECT_EQ(ToJson(again), expected);
    }
    Entity& made = world.CreateEntity();
    piece.AddToEntity(made);
    // Bad values are passed over, but text that is broken or no object is refused as a whole.
    EXPECT_THROW(DeserializeComponentsFromJson(made, "[1]", true), JsonError);
    EXPECT_THROW(DeserializeComponentsFromJson(made, "{", true), JsonError);
    DeserializeComponentsFromJson(made, R"({"Swappable":{}})", false);
    EXPECT_FALSE(made.HasComponent<Teleport>());
}

TEST(EntityJsonTest, TablesDatesAndJsonAreReadAsTheyWereWritten) {
    const Json written =
        Json::Parse(R"({"amounts":{"a":1,"b":2},"since":"01/02/2026 03:04:05","more":{"x":[1,null]}})");
    testtypes::Remarks remarks;
    ReadJson(&remarks, TypeOf<testtypes::Remarks>, written);
    EXPECT_EQ(ToJson(&remarks, TypeOf<testtypes::Remarks>).Write(), written.Write());
    // "many" is no table and "soon" no date, so both members keep what the first reading gave
    // them, and "more" is not named at all.
    ReadJson(&remarks, TypeOf<testtypes::Remarks>, Json::Parse(R"({"amounts": "many", "since": "soon"})"));
    EXPECT_EQ(ToJson(&remarks, TypeOf<testtypes::Remarks>).Write(), written.Write())
        << "what does not convert changes nothing";
}

// Reading a piece drops the bad groups and keeps the rest. "Nope" is no known id, "5" holds JSON
// that is no object, and "{" is broken, which leaves only the Line group.
TEST(EntityJsonTest, AttacksThatCantBeReadAreLeftOut) {
    Entity piece;
    DeserializeComponentsFromJson(piece, R"({"Attacker": {"g": [{"id": "Nope", "d": {}}, {"id": "Points", "d": "5"},
        {"id": "Points", "d": "{"}, {"id": "Line", "d": {"l": 1}}]}})",
                                  true);
    const auto& groups = piece.GetComponent<Attacker>()->Groups();
    // Must be an ASSERT, as front() of an empty list is undefined.
    ASSERT_EQ(groups.size(), 1u);
    EXPECT_TRUE(dynamic_cast<const LineTargetGroup*>(groups.front().get()));
}

TEST(EntityJsonTest, TemplatesRefuseWhatMeansNothing) {
    for (auto& [json, fault] : std::vector<std::pair<std::string, std::string>>{
             {R"({"Helth": {}})", "1: 'Helth' means nothing"},
             {R"({"Health": {"hitpoints": 3}})", "1: 'Health.hitpoints' means nothing"},
             {"{\n\"Health\": {\"Hitpoints\": \"two\"}}", "2: 'Health.Hitpoints' must be a whole number, not \"two\""},
             {R"({"Hittable": {"HitTypes": [{"Type": "Neighbour"}]}})",
              "must be one of Cluster, Neighbor, Power, Piece"},
             {R"({"Attacker": {"g": [{"id": "Row"}]}})", "'Attacker.g.id' can't be \"Row\""},
             {R"({"Attacker": {"g": [{"id": "Line", "d": {"l": true}}]}})", "'Attacker.g.d.l' must be a whole number"},
             {R"({"HittableSpawner": {"pieceToSpawn": {"id": "Box", "d": {"Health": {"hp": 2}}}}})",
              "'HittableSpawner.pieceToSpawn.d.Health.hp' means nothing"},
         }) {
        // Stays empty if nothing is thrown, and then fails the check of the file name below.
        std::string said;
        try {
            EntityTemplate::FromJson(json, "Mole.json");
        } catch (const JsonError& error) {
            said = error.what();
        }
        EXPECT_TRUE(said.starts_with("Mole.json:") && said.contains(fault)) << json << "\n" << said;
    }
}
