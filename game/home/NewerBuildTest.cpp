// A later build gives its content to games that were made before it. Here it is what this build publishes, with one word more in
// each place that can have one: whoever meets it plays on as before.

#include <regex>

#include "engine/assets/Resources.h"
#include "engine/figure/Figure.h"
#include "engine/scene/Template.h"
#include "engine/skeleton/Skeleton.h"
#include "engine/types/Tables.h"
#include "game/content/ContentAhead.h"
#include "game/content/ListedBundlesTestTypes.h"
#include "game/economy/Inventory.h"
#include "game/feature/FeatureBundle.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/fair/merge-board/PublishedBoard.h"
#include "game/foundation/LogTestTypes.h"
#include "game/home/ContentUpdate.h"
#include "game/home/HomeStory.h"
#include "game/levelplay/DownloadedLevels.h"
#include "game/map/PropsModel.h"
#include "game/match3/Level.h"
#include "game/story/StoryProps.h"
#include "game/story/WholeDay.h"
#include "service/Publish.h"

using namespace home;
using content::ListedSite;
using engine::Bundle;
using engine::Files;
using engine::Object;
using engine::Type;
using engine::TypeOf;

namespace {

using Entries = std::vector<std::pair<std::string, std::string>>;  // files of a bundle, and what they hold

// In each record. What is named by letters or colours is none.
Json Grown(const Json& json) {
    Json::Array items;
    for (auto& item : json.Items()) items.push_back(Grown(item));
    if (json.IsArray()) return items;
    if (!json.IsObject()) return json;
    Json::Object entries{{"unheardOf", Json::Object{{"by", 1}}}};
    for (auto& [key, value] : json.Entries()) {
        entries.emplace_back(key, Grown(value));
        if (key == "legend" || key == "colors") entries.back().second.Erase("unheardOf");
    }
    return entries;
}

std::string GrownTask(const std::string& text) {
    std::istringstream lines(text);
    std::string grown;
    for (std::string line; std::getline(lines, line); grown += line + "\n") {
        const size_t word = line.find_first_not_of(' ');
        const bool isSaid = line.find(": ") < line.find_first_of("\"=");
        if (word != line.npos && line[word] != '#' && !isSaid)
            line.insert(std::min(line.find(' ', word), line.size()), " unheardOf=3");
    }
    return grown + "Juggle who=Odrin balls=3\n";
}

std::string Grown(const std::string& file, const std::string& text) {
    const std::string kind = file.substr(file.rfind('.'));
    const auto insert = [&](const char* after, const char* word) {
        return std::regex_replace(text, std::regex(after), std::string("$&") + word);
    };
    if (kind == ".json") return Grown(Json::Parse(text, file)).Write();
    if (kind == ".view") return insert("(^|\n) *[a-z]\\w*", " unheardOf=3");
    if (kind == ".task") return GrownTask(text);
    if (kind == ".skeleton") return insert("\\b(bone|slot|picture) [^\\s,;]+", " unheardOf 3");
    if (kind == ".figure") return insert("(^|\n)(bone \\S+|(ball|limb|turned|drawn) \\S+ \\S+)", " unheardOf 3");
    const bool hasNoWords = kind == ".texture" || kind == ".ogg";
    EXPECT_TRUE(hasNoWords) << "what could a newer build write into " << file << "?";
    return text;
}

// ---- All that was read before is read again ----

struct Comparison {
    std::string difference;  // the first one

    void Values(const Type& type, const void* one, const void* other, const std::string& place) {
        if (!type.HasOperations()) return;
        const auto& shape = type.Operations();
        const auto expect = [&](bool isSame) {
            if (!isSame && difference.empty()) difference = place;
            return isSame;
        };
        auto* a = const_cast<void*>(one);
        auto* b = const_cast<void*>(other);
        switch (type.GetKind()) {
            case Type::Kind::Text:
                expect(*static_cast<const std::string*>(one) == *static_cast<const std::string*>(other));
                break;
            case Type::Kind::List:
                if (expect(shape.count(one) == shape.count(other)))
                    for (size_t i = 0; i < shape.count(one); ++i)
                        Values(*shape.element, shape.at(a, i), shape.at(b, i), fmt::format("{}[{}]", place, i));
                break;
            case Type::Kind::Optional:
                if (expect(!shape.held(one) == !shape.held(other)) && shape.held(one))
                    Values(*shape.element, shape.held(one), shape.held(other), place);
                break;
            case Type::Kind::Pointer:
                expect(!shape.held(one) == !shape.held(other));
                break;
            case Type::Kind::Class:
                Fields(type, a, b, place);
                break;
            case Type::Kind::Map:
            case Type::Kind::Unknown:
                break;
            default:
                expect(memcmp(one, other, type.Size()) == 0);
        }
    }
    void Fields(const Type& type, void* one, void* other, const std::string& place) {
        for (auto* member : type.Members())
            if (member->Find("Field") && !member->IsProperty())
                Values(*member->type, type.MemberAddress(one, *member), type.MemberAddress(other, *member),
                       fmt::format("{}.{}", place, member->name));
    }
    void Trees(const Object& one, const Object& other) {
        std::vector<engine::Component*> parts;
        for (auto& part : other.Components())
            if (!dynamic_cast<engine::MissingComponent*>(part.get())) parts.push_back(part.get());
        if (parts.size() != one.Components().size() || one.Children().size() != other.Children().size())
            return void(difference = one.Path());
        for (size_t i = 0; i < parts.size(); ++i) {
            const Type& type = Type::Of(*parts[i]);
            if (&type != &Type::Of(*one.Components()[i])) return void(difference = one.Path());
            Fields(type, Type::Whole(*one.Components()[i]), Type::Whole(*parts[i]),
                   fmt::format("{} {}", one.Path(), type.Name()));
        }
        for (size_t i = 0; i < one.Children().size(); ++i) Trees(*one.Children()[i], *other.Children()[i]);
    }
};

// Where the two differ; empty if they are alike.
std::string Difference(const Type& type, engine::Asset& one, engine::Asset& other) {
    Comparison comparison;
    if (&type == &TypeOf<engine::Template>)
        comparison.Trees(static_cast<engine::Template&>(one).Root(), static_cast<engine::Template&>(other).Root());
    if (&type == &TypeOf<engine::DataAsset>)
        comparison.Fields(Type::Of(one), Type::Whole(one), Type::Whole(other), std::string(Type::Of(one).Name()));
    return comparison.difference;
}

// What such a file is read as; none if nobody reads it as an asset.
const Type* TypeFor(const std::string& file, const std::string& text) {
    if (file.ends_with(".skeleton")) return &TypeOf<engine::SkeletonData>;
    if (file.ends_with(".figure")) return &TypeOf<engine::Figure>;
    if (file.ends_with(".view") || file.ends_with(".task")) return &TypeOf<engine::Template>;
    if (file.starts_with("Levels/")) return &TypeOf<match3::Level>;
    return file.ends_with(".json") && text.contains("\"class\"") ? &TypeOf<engine::DataAsset> : nullptr;
}

// Files are named by what they hold, and these hold something else.
std::string Renamed(const std::string& names) {
    return std::regex_replace(names, std::regex("\\.[0-9a-f]{16}\\."), ".newer.");
}

class NewerBuildTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        Files::Write(world + "/world.db", "");
        service::Publish(world);
        for (auto& file : Published()) {
            Entries entries = Bundle::Open(world + "/content/" + file)->ReadAll();
            for (auto& [name, text] : entries)
                text = name.starts_with("AssetBundleUrl") ? Renamed(Grown(name, text)) : Grown(name, text);
            engine::PackBundle(world + "/newer/" + Renamed(file), entries);
        }
    }
    static void TearDownTestSuite() { Files::Delete(world); }
    static std::vector<std::string> Published() { return Files::List(world + "/content", "*.assetbundle"); }
    static std::string Read(const std::string& file) { return Files::Read(world + "/newer/" + file).value_or(""); }

    // The service lists what is known by name; the rest is found through the story's manifest.
    void Publish() {
        const auto published = JsonSerializer::Decode<service::PublishedContent>(
            Files::Read(world + "/content/" + service::PublishedContent::file).value());
        std::map<std::string, std::string> names;
        for (auto& [id, file] : published->Bundles) {
            names[id] = Renamed(file);
            site.files[names[id]] = Read(names[id]);
        }
        site.List(game.Get<content::ManualAssetBundlesHandler>(), names);
    }
    story::StorylineProgression& Main() {
        return game.Get<story::StorylineProgressionCollection>().GetMainStorylineProgression();
    }

    static const inline std::string world = fmt::format("{}/newer-build-{}", testing::TempDir(), getpid());
    ListedSite site;
    const std::shared_ptr<void> others =
        engine::WebRequest::Serve("https://content.garden/garden/", [](auto& question) {
            return engine::WebAnswer{.body = Read(question.path.substr(question.path.rfind('/') + 1))};
        });
    features::TestGame game;
};

}  // namespace

TEST_F(NewerBuildTest, EachOfItsFilesIsReadAsBefore) {
    std::set<const Type*> seen;
    for (auto& file : Published()) {
        const auto before = Bundle::Open(world + "/content/" + file),
                   newer = Bundle::Open(world + "/newer/" + Renamed(file));
        for (auto& [name, text] : before->ReadAll()) {
            const auto* type = TypeFor(name, text);
            if (!type || name.starts_with("AssetBundleUrl")) continue;  // that one names other files
            seen.insert(type);
            const std::string path = name.substr(0, name.rfind('.'));
            auto* one = before->AssetSource::Load(*type, path);
            auto* other = newer->AssetSource::Load(*type, path);
            ASSERT_TRUE(one) << file << " " << name;
            ASSERT_TRUE(other) << file << " " << name;
            EXPECT_EQ(Difference(*type, *one, *other), "") << file << " " << name;
        }
    }
    EXPECT_EQ(seen.size(), 5u);
}

// All that he has comes in a newer version, while he is in the midst of the third day.
TEST_F(NewerBuildTest, WhoHasAGameAlreadyPlaysOnWithIt) {
    const foundation::LogLines log;
    game.Get<content::ContentAhead>();
    game.Get<ContentUpdate>();
    game.Get<HomeStory>();
    game.Get<levelplay::ManagedLevelBundles>();
    game.ShowMap();
    Main().JumpTo(3);
    game.Get<story::StoryEvents>().ChapterCompleted.Raise("Main", 2);
    const auto tasks = Main().AllTasks().size();
    const auto& manifest = game.Get<content::BundleLocator>();
    features::merge_board::PublishedBoard fair{game.Get<content::ManualAssetBundlesHandler>(),
                                               game.Get<content::AssetBundleDownloader>()};
    Publish();
    for (int second = 0; second < 60 && !manifest.IsChangePending(); ++second) game.Seconds(1);
    Fiber change(game.Get<FullScreenManager>().ChangeToSameScreen());
    while (!change.IsTerminated()) game.Frames(1);
    ASSERT_TRUE(manifest.GetSource().IsDownloaded);

    EXPECT_EQ(Main().AllTasks().size(), tasks);
    auto& day = game.Get<story::WholeDay>();
    const auto left = day.GetTasks();
    game.Get<economy::InventoryService>().Set("star", day.GetStars(), std::nullopt);
    game.Get<story::StoryEvents>().DayBought.Raise(story::DayShow::NoStoryOrCustomization);
    for (int second = 0; second < 10 && !day.GetTasks().empty(); ++second) game.Seconds(1);
    EXPECT_EQ(game.Get<economy::InventoryService>().GetAmount("star"), 0);
    int built = 0;
    for (auto* task : left)
        for (auto& thing : game.Get<story::StoryProps>().ChangesOf(*task)) {
            EXPECT_GE(game.Get<map::PropsModel>().GetPropSkin(thing.propID), 0) << thing.propID;
            ++built;
        }
    EXPECT_GT(built, 0) << "he has paid for it";

    features::FeatureBundle teams{game.Get<content::DownloadRequestFactory>(),
                                  game.Get<composition::ApplicationLifeCycleEvents>(), "TeamAssets"};
    teams.StartDownload();
    game.Seconds(3);
    EXPECT_TRUE(teams.AreAssetsReady());

    const auto levels = levelplay::LevelDatabaseCollection::GetLevelDatabase("Main");
    EXPECT_TRUE(levels->AssetBundle);
    const auto pieces = match3::EntityTemplateDatabase::FromResources();
    for (int i = 0; i < levels->NumberOfAvailableLevels(); ++i)
        EXPECT_EQ(levelplay::LevelProxy("Main", i).LevelAsset().Check(pieces), std::vector<std::string>()) << i;

    EXPECT_TRUE(fair.ApplyChange());
    fair.Read();
    for (auto* complaint : {"can't be used", "can't use", "Can't read"})
        EXPECT_FALSE(log.Text().contains(complaint)) << log.Text();
    site.List(game.Get<content::ManualAssetBundlesHandler>(), {});
}
