#include "game/foundation/JsonDifference.h"

#include "engine/base/Clock.h"

using namespace foundation;

TEST(JsonDifferenceTest, PathsOfWhatChangedAndWhatIsGone) {
    struct Case {
        std::string before, after, toChange, toRemove;
    };
    for (auto& [before, after, toChange, toRemove] :
         std::vector<Case>{{R"({"a":1,"b":{"c":[1,{}]}})", R"({"b":{"c":[1,{}]},"a":1})", "null", "null"},
                           {R"({"a":1})", R"({"a":1,"b":2})", R"({"p.b":2})", "null"},
                           {R"({"a":1,"b":2})", R"({"a":1})", "null", R"({"p.b":true})"},
                           {R"({"s":{"x":2,"y":3}})", R"({"s":{"x":1}})", R"({"p.s.x":1})", R"({"p.s.y":true})"},
                           {R"({"l":[1,2,4]})", R"({"l":[1,2,3]})", R"({"p.l":[1,2,3]})", "null"},
                           {R"({"l":[1,2]})", R"({"l":[1]})", R"({"p.l":[1]})", "null"},
                           {R"({"a":0})", R"({"a":null})", R"({"p.a":null})", "null"},
                           {R"({"a":null})", R"({"a":null})", "null", "null"},
                           {R"({"a":5,"b":"1","c":true})", R"({"a":5.0,"b":1,"c":true})", "null", "null"},
                           {R"({"a":{"b":1}})", R"({"a":"{}"})", R"({"p.a":"{}"})", "null"},
                           {R"({"a":[]})", R"({"a":{}})", R"({"p.a":{}})", "null"},
                           {R"({"s":{"x.y":1}})", R"({"s":{"x.y":2}})", R"({"p.s":{"x.y":2}})", "null"}}) {
        const Json current = Json::Parse(before), changed = Json::Parse(after);
        Json change, remove;
        HashtableDifference::CollectDiffPaths(current, changed, "p.", change, remove);
        EXPECT_EQ(change.Write(), toChange) << before << " " << after;
        EXPECT_EQ(remove.Write(), toRemove) << before << " " << after;
        EXPECT_EQ(HashtableDifference::AnyDifference(current, changed), !change.IsNull() || !remove.IsNull());

        Json patched = Json::Object{{"p", current}};
        HashtableDifference::Apply(patched, change, remove);
        EXPECT_FALSE(HashtableDifference::AnyDifference(patched, Json::Object{{"p", changed}})) << patched.Write();
    }
}

TEST(JsonDifferenceTest, ChangesAreMadeInTheirOrder) {
    for (auto& [before, toChange, toRemove, after] : std::vector<std::array<std::string, 4>>{
             {R"({"a":1})", R"({"c.y":1,"b":2,"c.x":3})", "null", R"({"a":1,"c":{"y":1,"x":3},"b":2})"},
             {R"({"a":{"x":1}})", R"({"a.y":2,"a":{"z":3},"a.w":4})", "null", R"({"a":{"z":3,"w":4}})"},
             {R"({"a":{"x":1}})", R"({"a.y":2})", R"({"a":true})", "{}"},
             {R"({"a":{"x":1,"y":2}})", R"({"a":{"x":3,"z":4}})", R"({"a.x":true})", R"({"a":{"z":4}})"},
             {R"({"a":1})", R"({"a.x.y":null})", R"({"b.x":true})", R"({"a":{"x":{"y":null}},"b":{}})"},
             {R"({"a":{"":1}})", R"({"a.":2})", "null", R"({"a":{"":2}})"}}) {
        Json table = Json::Parse(before);
        HashtableDifference::Apply(table, Json::Parse(toChange), Json::Parse(toRemove));
        EXPECT_EQ(table.Write(), after) << before << toChange << toRemove;
    }
}

// A phone may bring such a progress, and all others wait for it. The machine may be busy: one undisturbed try is enough.
TEST(JsonDifferenceTest, ManyChangesDeepInLargeObjectsTakeNotMuchLongerThanOne) {
    Json::Object entries;
    for (int i = 0; i < 999; ++i) entries.emplace_back(std::to_string(i), i);
    Json table = entries;
    std::string path;
    for (int depth = 0; depth < 20; ++depth, path += "z.") {
        Json::Object around = entries;
        around.emplace_back("z", std::move(table));
        table = std::move(around);
    }
    Json one, many;
    for (int i = 0; i < 900; ++i) many[path + std::to_string(i)] = "new";
    one[path + "0"] = "new";
    const auto timeOf = [&](const Json& changes) {
        double least = 1;
        for (int i = 0; i < 10; ++i) {
            const double start = engine::Clock::MachineTime();
            HashtableDifference::Apply(table, changes, {});
            least = std::min(least, engine::Clock::MachineTime() - start);
        }
        return least;
    };
    EXPECT_LT(timeOf(many), 500 * timeOf(one));  // and not 900 times
}
