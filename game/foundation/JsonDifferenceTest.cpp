#include "game/foundation/JsonDifference.h"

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
        for (auto& [path, value] : change.Entries()) HashtableDifference::SetPath(patched, path, &value);
        for (auto& [path, _] : remove.Entries()) HashtableDifference::SetPath(patched, path, nullptr);
        EXPECT_FALSE(HashtableDifference::AnyDifference(patched, Json::Object{{"p", changed}})) << patched.Write();
    }
}
