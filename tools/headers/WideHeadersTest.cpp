// A header that many sources include, themselves or by way of others, compiles them all anew when it changes. So more than
// `limit` are for the ground of the house only. Whoever sees this test fail finds in "What keeps the build fast" in
// docs/architecture.md what helps: a declaration in place of an include, a body in the source, a small header of its own.

#include "engine/base/Collections.h"
#include "engine/base/Files.h"

namespace {

using engine::Files;

constexpr size_t limit = 220;  // sources, tests included

// What nearly everybody stands on, and what rarely changes.
const std::map<std::string, const char*> ground = {
    {"engine/base/Asset.h", "all that is authored"},
    {"engine/base/Clock.h", "each test sets it"},
    {"engine/base/Collections.h", "whether something is in a list"},
    {"engine/base/DateTime.h", "a value in records"},
    {"engine/base/Event.h", "how parts hear of each other"},
    {"engine/base/Guard.h", "part of FeatureGuard.h"},
    {"engine/base/Handle.h", "how parts refer to each other"},
    {"engine/base/Json.h", "a value in records"},
    {"engine/base/Math.h", "places, sizes, colours"},
    {"engine/graphics/Atlas.h", "a picture, as sparks and figures hold it"},
    {"engine/graphics/Graphics.h", "what widgets are drawn with"},
    {"engine/render/Renderer.h", "the base of widgets"},
    {"engine/scene/Component.h", "the base of all components"},
    {"engine/scene/Curve.h", "a value that templates set"},
    {"engine/scene/Object.h", "where components live"},
    {"engine/scene/Template.h", "what views are made from"},
    {"engine/scene/Transform.h", "part of each object"},
    {"engine/types/Marks.h", "stand before all that the type tables know"},
    {"engine/types/Tables.h", "part of JsonSerializer.h"},
    {"engine/types/Type.h", "names a record's class"},
    {"game/analytics/Events.h", "the bases of what features report"},
    {"game/backend/Endpoint.h", "the form of what the service is asked"},
    {"game/composition/SystemComposer.h", "the base of all systems"},
    {"game/content/AssetIdentifier.h", "names a bundle"},
    {"game/economy/Items.h", "names what players own"},
    {"game/foundation/Configuration.h", "settings of each feature"},
    {"game/foundation/FeatureGuard.h", "part of each hook"},
    {"game/foundation/FullScreenManager.h", "the base of who has the screen"},
    {"game/foundation/HookList.h", "where features join in"},
    {"game/foundation/JsonSerializer.h", "records as text"},
    {"game/foundation/Localization.h", "all texts for players"},
    {"game/foundation/Names.h", "the namespaces"},
    {"game/foundation/Routine.h", "all that takes time"},
    {"game/levelplay/MainLevels.h", "how far the player is"},
    {"game/liveops/Features.h", "the records of all that is on for a while"},
    {"game/persistence/Saved.h", "what each feature saves"},
    {"game/ui/Element.h", "the base of widgets"},
    {"game/ui/Names.h", "names the parts of a screen"},
    {"game/ui/Widget.h", "the base of what a screen draws"},
    {"game/views/Presentation.h", "how features show their views"},
    {"game/views/View.h", "the base of all views"},
};

// What so many sources use themselves that it needs more room: for more of them, and none for headers that bring it along.
const std::map<std::string, size_t> used = {{"game/ui/Label.h", 290}};

// What includes what: the lines as they stand, without the system's headers.
class Includes {
public:
    Includes() {
        for (auto* top : {"engine", "game", "service", "tools"})
            for (auto* pattern : {"*.h", "*.cpp"})
                for (auto& name : Files::List(top, pattern, true)) Read(fmt::format("{}/{}", top, name));
        for (auto& [file, _] : included)
            if (file.ends_with(".cpp")) Reach(file, file);
    }
    // By header: the sources that compile it.
    const std::map<std::string, std::set<std::string>>& Sources() const { return sources; }

    // "game/views/Buttons.h 80, game/ui/SpriteVariants.h 40, 12 sources themselves"
    std::string WaysTo(const std::string& header) const {
        std::vector<std::pair<size_t, std::string>> ways;
        int direct = 0;
        for (auto& [file, names] : included) {
            if (!engine::Contains(names, header)) continue;
            if (const auto found = sources.find(file); found != sources.end()) {
                ways.emplace_back(found->second.size(), file);
            } else {
                ++direct;
            }
        }
        std::ranges::sort(ways, std::greater());
        std::string text;
        for (auto& [count, file] : ways | std::views::take(5)) text += fmt::format("{} {}, ", file, count);
        return text + fmt::format("{} sources themselves", direct);
    }

private:
    void Read(const std::string& file) {
        static constexpr std::string_view begin = "#include \"";
        const std::string text = Files::Read(file).value();
        auto& names = included[file];
        for (size_t at = 0; (at = text.find(begin, at)) != text.npos;) {
            const bool startsLine = at == 0 || text[at - 1] == '\n';
            at += begin.size();
            if (startsLine) names.push_back(text.substr(at, text.find('"', at) - at));
        }
    }
    void Reach(const std::string& source, const std::string& from) {
        const auto found = included.find(from);
        if (found == included.end()) return;
        for (auto& header : found->second)
            if (sources[header].insert(source).second) Reach(source, header);
    }

    std::map<std::string, std::vector<std::string>> included;
    std::map<std::string, std::set<std::string>> sources;
};

TEST(WideHeadersTest, OnlyTheGroundIsCompiledByMany) {
    const Includes includes;
    for (auto& [header, sources] : includes.Sources()) {
        const auto known = used.find(header);
        const size_t allowed = known == used.end() ? limit : known->second;
        EXPECT_TRUE(sources.size() <= allowed || ground.contains(header))
            << header << " is compiled by " << sources.size() << " sources; " << allowed
            << " are allowed. They come by way of " << includes.WaysTo(header);
    }
    for (auto& [header, _] : ground) EXPECT_TRUE(Files::Exists(header)) << header << " is listed, and there is none";
    for (auto& [header, _] : used) EXPECT_TRUE(Files::Exists(header)) << header << " is listed, and there is none";
}

}  // namespace
