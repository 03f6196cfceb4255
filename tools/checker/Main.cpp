// Reads every packed template and data asset as the game would, and refuses those that are wrong: unknown fields and
// handlers, values of the wrong kind, references to what is not there. Runs after packing. What the game wants to know
// of all bundles together, it then writes into the content's manifest.
//
//     checker PACKED ASSETS      the packed folder, and the one that it was made from, to name places in it
//     checker SCHEDULE           a world's schedule.json, before players meet it

#include <filesystem>

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/scene/Template.h"
#include "engine/skeleton/Skeleton.h"
#include "game/economy/Items.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Mistakes.h"
#include "game/foundation/Translations.h"
#include "game/levelplay/Characters.h"
#include "game/map/Baking.h"
#include "game/match3/Headless.h"
#include "game/match3/LockAndKey.h"
#include "game/match3/Pieces.h"
#include "game/mergeboard/Content.h"
#include "game/story/Baking.h"
#include "game/ui/Sprite.h"
#include "tools/checker/Data.h"

using namespace engine;
namespace fs = std::filesystem;

namespace {

// WriteManifest packs this bundle anew at the end, so main leaves it out of its walk over the
// others.
const std::string manifest = "ExternalAssets_StoryContent_ContentManifest";

// A joined file's line is that of one of its entries, which lie one below the other in it.
std::string PlaceInList(const fs::path& list, int line) {
    auto lines = [](const std::string& text) { return static_cast<int>(std::ranges::count(text, '\n')); };
    auto text = [&](const std::string& file) {
        // Blank space at the end is cut off, since a last line break would count as one more line
        // and shift all entries below. A file that can't be read still counts as one line.
        std::string all = Files::Read(list / file).value_or("");
        while (!all.empty() && isspace(static_cast<unsigned char>(all.back()))) all.pop_back();
        return all;
    };
    const std::string head = text("_.json");
    line -= 1 + lines(head.substr(0, std::min(head.size(), head.find("\"*\"")))) + 1;
    for (auto& file : Files::List(list, "*.json")) {
        if (file == "_.json") continue;
        const int count = lines(text(file)) + 1;
        if (line < count) return fmt::format("{}:{}", (list / file).string(), std::max(line, 0) + 1);
        line -= count;
    }
    return fmt::format("{}:1", (list / "_.json").string());
}

// "Can't read 'A.json': A.json:12: why" becomes "assets/resources/A.json:12: why".
std::string WithSourcePlace(std::string text, fs::path source) {
    if (const size_t start = text.find("': "); text.starts_with("Can't read '") && start != text.npos)
        text = text.substr(start + 3);
    const std::string file = text.substr(0, text.find(':'));
    // Matters while source is the folder of all bundles, as when maps and stories are baked: a
    // file that isn't found there, but in the manifest's folder, is named in that one.
    if (!fs::exists(source / file) && fs::exists(source / manifest / file)) source /= manifest;
    // A kind counts only ahead of the first space, so a message that merely mentions such a file
    // further on isn't taken for a place.
    for (auto* kind : {".view:", ".figure:", ".skeleton:", ".task:"})
        if (text.find(kind) < text.find(' ')) return (source / text).string();
    const size_t end = text.find(".json:");
    if (end == text.npos || text.find(' ') < end) return text;
    const size_t colon = end + 5;
    // In "A.json:12: why", end is 1 and colon is 6, so atoi reads 12 and stops at the next colon.
    // The search from 7 finds that one at 9, and ": why" follows the new place. Where nothing
    // comes after the number, nothing is added.
    const int line = atoi(text.c_str() + colon + 1);
    const fs::path list = source / (text.substr(0, end) + ".list");
    if (!fs::is_directory(list)) return (source / text).string();
    return PlaceInList(list, line) + text.substr(std::min(text.size(), text.find(':', colon + 1)));
}

// The load is done for what it logs; the caller's function decides whether the game's resources or
// a bundle is read. JSON with neither a class nor a template's fields is still parsed and searched
// for doubles. Paths of other kinds have no text here and are passed over.
void Check(std::string_view path, const std::optional<std::string>& text,
           const std::function<void(const Type&, std::string_view)>& load) {
    if (!text) return;
    checker::CheckSigns(std::string(path) + ".json", *text);
    try {
        const Json json = Json::Parse(*text, std::string(path) + ".json");
        foundation::FindDoubles(
            json, [&](const std::string& what, const Json& at) { LogError("{}.json:{}: {}", path, at.Line(), what); });
        if (json.Has("class")) {
            if (Type::FindByName(json["class"].Text(), "Asset")) return load(TypeOf<DataAsset>, path);
            LogWarning("{}.json:{}: there is no class '{}'", path, json["class"].Line(), json["class"].Text());
        } else if (json.Has("components") || json.Has("children") || json.Has("extends")) {
            load(TypeOf<Template>, path);
        }
    } catch (const JsonError& error) {
        LogError("{}", error.what());
    }
}

// A piece without a picture would be an empty cell to the player. Those with a template of their own are checked as that.
void CheckPictures(const match3::EntityTemplateDatabase& pieces) {
    const auto atlas = Resources::Load<ui::UIAtlas>("Atlases/Pieces");
    if (!atlas) return;
    for (auto& [id, piece] : pieces.Templates()) {
        const bool isSeen =
            piece.HasComponent<match3::CellElement>() && !piece.HasComponent<match3::ReplacementPiece>();
        if (!isSeen || atlas->GetSprite(id) || Resources::Load<Template>("Board/Pieces/" + id)) continue;
        // A piece that takes several hits needs a picture for each state: with the id Box and 3
        // hitpoints, Box3, Box2 and Box1 are looked for, and without Health only Box1. A picture
        // named by the bare id, or a template, has let the piece pass before.
        const auto* health = piece.GetLogicComponent<match3::Health>();
        for (int left = health ? health->Hitpoints() : 1; left > 0; --left)
            if (!atlas->GetSprite(id + std::to_string(left)))
                LogError("Pieces/{0}.json:1: there is no picture '{0}{1}' in Atlases/Pieces.atlas", id, left);
    }
}

// Most of what a lesson lights is new. Fruit needs no words, except where signs above it say what else will fall.
bool IsOfAnotherLevel(const Json& step, const Json& level) {
    const auto& rows = level["board"].Items();
    const auto isFruitOrNothing = [&](const Json& cell) {
        // Of nine rows, y 0 is rows[8]. A negative number becomes a huge one as size_t, so such a
        // cell lies outside the board and counts as nothing, like any beyond the end of its row.
        const auto x = static_cast<size_t>(cell["x"].Int()), y = static_cast<size_t>(cell["y"].Int());
        const std::string row = y < rows.size() ? rows[rows.size() - 1 - y].Text() : "";  // counted from below
        return x >= row.size() || row[x] == '.' || row[x] == ' ';
    };
    const auto& lit = step["activeCells"].Items();
    // More than half must be fruit or nothing: 3 of 5 lit cells give 6 > 5, but 2 of 4 give 4 > 4
    // and are no reason to warn. Neither is a step that lights nothing.
    return step["dismissType"].Text() == "TapToContinue" && !level.Has("spawn") &&
           2 * std::ranges::count_if(lit, isFruitOrNothing) > std::ssize(lit);
}

// A level finds its lesson by its number.
void CheckLevelLessons(const std::vector<std::string>& levels) {
    std::map<std::string, std::string> levelOf;
    // The key is made before the map grows, so the first level gets Tutorials/001. The number is
    // the place in the list: a level put in between moves all later ones on to the next lesson.
    for (auto& level : levels) levelOf[fmt::format("Tutorials/{:03}", levelOf.size() + 1)] = level;
    const auto items = economy::InventoryItemIds();
    for (auto& path : Resources::List("Tutorials")) {
        const auto text = Resources::ReadFile(path, ".json");
        if (!text || std::ranges::count(path, '/') > 1) continue;  // those of other levels lie in folders
        const auto tell = [&](const Json& at, const std::string& what) {
            LogError("{}.json:{}: {}", path, at.Line(), what);
        };
        const Json lesson = Json::Parse(*text, path);
        // For a path without a level this adds an empty entry, by which the next line knows it.
        // The map's size then no longer tells how many levels there are, so the message takes that
        // from levels.
        const std::string& level = levelOf[path];
        if (level.empty())
            tell(lesson, fmt::format("no level has this number in three digits, but: 001 to {:03}", levels.size()));
        for (auto& step : lesson["steps"].Items()) {
            const std::string& booster = step["boosterId"].Text();
            if (!step.Has("message")) tell(step, "this step needs a message");
            if (!booster.empty() && !Contains(items, booster))
                tell(step, fmt::format("there is no booster '{}'", booster));
            if (IsOfAnotherLevel(step, Json::Parse(Resources::ReadFile(level, ".json").value_or("{}"))))
                LogWarning("{}.json:{}: it lights little but fruit in {}.json: lessons move on with their levels", path,
                           step.Line(), level);
        }
    }
}

// Levels name pieces, and pieces name others.
void CheckLevels() {
    // A JsonError from the pieces, a level or a lesson ends the rest of this check, lessons
    // included, but main goes on with the others.
    try {
        const auto pieces = match3::EntityTemplateDatabase::FromResources();
        for (auto& fault : pieces.Check()) LogError("{}", fault);
        CheckPictures(pieces);
        std::vector<std::string> characters;
        if (const auto known = Resources::Load<levelplay::RpgCharacterDatabase>("Rpg/CharacterDatabase"))
            for (auto& character : known->characters) characters.push_back(character.id);
        std::map<std::string, std::string> known;  // by what is played
        for (auto& path : Resources::List("Levels")) {
            const auto tell = [&](const std::string& fault) { LogError("{}.json:1: {}", path, fault); };
            if (!Resources::ReadFile(path, ".json"))
                tell("there is something of this name, but it does not end with .json");
            if (const auto fault = match3::Level::CheckName(fs::path(path).filename().string()); !fault.empty())
                tell(fault);
            const auto level = Resources::Load<match3::Level>(path);
            if (!level) continue;
            for (auto& fault : match3::CheckByPlaying(*level, pieces, characters)) tell(fault);
            // emplace keeps the path that came first, so of three equal levels the second and the
            // third both name the first.
            const auto [first, isNew] = known.emplace(level->contentHash, path);
            if (!isNew) tell(fmt::format("it plays like {}.json: one of them is a copy", first->second));
        }
        CheckLevelLessons(Resources::List("Levels"));
    } catch (const JsonError& error) {
        LogError("{}", error.what());
    }
}

void CheckMergeBoard() {
    const auto atlas = Resources::Load<ui::UIAtlas>("Atlases/Merge");
    if (!atlas || Resources::List("MergeBoard").empty()) return;
    std::set<std::string> pictures;
    for (auto& sprite : atlas->sprites) pictures.insert(sprite.name);
    try {
        const auto files = mergeboard::MergeFiles::Read([](auto path) { return Resources::ReadFile(path, ".json"); });
        for (auto& fault : mergeboard::MergeContent::Check(files, pictures)) LogError("{}", fault);
    } catch (const std::exception& error) {
        LogError("{}", error.what());
    }
}

// What the game itself finds wrong, such as a line of the story that nobody says.
struct GameLog : foundation::ITransport {
    // Hands messages on to the engine's log, where main's listener gives them their places and
    // counts them. What is above Error counts as an error too; the rest below Warning is dropped.
    void Log(foundation::Log::Level level, const std::string&, const std::string& message) override {
        if (level >= foundation::Log::Level::Error)
            LogError("{}", message);
        else if (level == foundation::Log::Level::Warning)
            LogWarning("{}", message);
    }
};

// The manifest's bundle has been packed from its folder; now it gets what others wrote, and what is known only now.
bool WriteManifest(const std::string& packed) {
    const std::string folder = packed + "/../bundles/" + manifest;
    if (!fs::is_directory(folder)) return false;
    std::vector<std::pair<std::string, std::string>> entries;
    for (auto& entry : fs::recursive_directory_iterator(folder))
        if (entry.is_regular_file())
            entries.emplace_back(fs::relative(entry.path(), folder).string(),
                                 Files::Read(entry.path().string()).value());
    // The maps come first because the stories are baked from their result.
    const auto maps = map::BakeMaps();
    const auto stories = story::BakeStories(maps);
    for (auto* baked : {&maps.files, &stories})
        for (auto& [file, json] : *baked) entries.emplace_back(file, json.Write());
    // A directory is walked in no fixed order; sorting gives the entries the same order on each
    // run, with the baked files in among the others.
    std::ranges::sort(entries);
    PackBundle(packed + "/bundles/" + manifest + ".assetbundle", entries);
    return true;
}

bool IsError(const LogEntry& entry) { return entry.type != LogType::Log && entry.type != LogType::Warning; }

// By what this build knows.
int CheckSchedule(const std::string& file) {
    int wrong = 0;
    EngineLog::SetTerminal(false);
    On written{EngineLog::Written, [&](const LogEntry& entry) {
                   if (entry.type == LogType::Log) return;
                   fmt::print(stderr, "{}: {}\n", IsError(entry) ? "error" : "warning", entry.text);
                   wrong += IsError(entry);
               }};
    try {
        const std::string text = Files::Read(file).value_or("");
        checker::CheckSigns(file, text);
        checker::CheckSchedule(file, Json::Parse(text, file));
    } catch (const std::exception& error) {
        LogError("{}", error.what());
    }
    // The number itself would not do as an exit status: POSIX systems keep its lowest eight bits,
    // so 256 errors would look like none. Warnings are printed but don't count.
    return wrong > 0;
}

}  // namespace

int main(int count, char** words) {
    if (count == 2) return CheckSchedule(words[1]);
    if (count != 3) return fmt::print(stderr, "checker PACKED ASSETS, or checker SCHEDULE\n"), 2;
    const std::string packed = words[1];
    const fs::path assets = words[2];
    Files::SetAssetFolder(packed);
    EngineLog::SetTerminal(false);
    foundation::Log::AddTransport(std::make_shared<GameLog>());
    // The folder that messages refer to at the moment. The listener looks it up anew for each one,
    // so it has to be changed before the checks whose files lie elsewhere.
    fs::path source = assets / "resources";
    std::set<std::string> told;
    int wrong = 0;
    On written{EngineLog::Written, [&](const LogEntry& entry) {
                   if (entry.type == LogType::Log) return;
                   std::istringstream lines(entry.text);  // of a file in which several are wrong
                   for (std::string line; std::getline(lines, line);) {
                       const std::string text = WithSourcePlace(line, source);
                       // Several checks may load the same file; a line that has been told is
                       // neither printed nor counted again. It is compared with its place put in,
                       // so files of the same name in two bundles stay apart.
                       if (!told.insert(text).second) continue;
                       fmt::print(stderr, "{}: {}\n", IsError(entry) ? "error" : "warning", text);
                       wrong += IsError(entry);
                   }
               }};
    for (auto& path : Resources::List("")) {
        Check(path, Resources::ReadFile(path, ".json"),
              [](const Type& type, std::string_view name) { Resources::Load(type, name); });
        for (auto* kind : {".view", ".figure"})
            if (auto text = Resources::ReadFile(path, kind)) {
                checker::CheckSigns(path + kind, *text);
                if (auto view = Resources::Load<Template>(path)) checker::CheckView(path + kind, *text, view->Root());
            }
        if (Resources::ReadFile(path, ".skeleton")) Resources::Load<SkeletonData>(path);
    }
    CheckLevels();
    CheckMergeBoard();
    checker::CheckRecords();
    checker::CheckConfiguration();
    checker::CheckSchedule();
    checker::CheckTexts();
    for (auto& fault : foundation::CheckTranslations()) LogError("{}", fault);
    const int wrongInGame = wrong;
    auto checkBundle = [&](const std::string& file) {
        source = assets / "bundles" / fs::path(file).stem();
        auto bundle = Bundle::Open(packed + "/bundles/" + file);
        if (!bundle) return LogError("The bundle '{}' can't be opened", file);
        for (auto& path : bundle->List()) {
            Check(path, bundle->ReadFile(path, ".json"),
                  [&](const Type& type, std::string_view name) { bundle->AssetSource::Load(type, name); });
            for (auto* kind : {".view", ".figure", ".task"})
                if (auto text = bundle->ReadFile(path, kind)) {
                    checker::CheckSigns(path + kind, *text);
                    // What doesn't load as a Template gives null here and has no view to check.
                    if (auto* view = dynamic_cast<Template*>(bundle->AssetSource::Load(TypeOf<Template>, path)))
                        checker::CheckView(path + kind, *text, view->Root());
                }
            if (bundle->ReadFile(path, ".skeleton")) bundle->Load<SkeletonData>(path);
        }
    };
    for (auto& file : Files::List(packed + "/bundles"))
        if (file != manifest + ".assetbundle") checkBundle(file);
    // Only errors of the bundles keep the manifest from being written. Those of the game's own
    // resources, and of the lessons that come next, don't, though they still make the program fail
    // at the end.
    const int wrongInBundles = wrong - wrongInGame;
    // checkBundle has left source at the last bundle's folder. The lessons wait until here because
    // views from the bundles count for them as well.
    source = assets / "resources";
    checker::CheckLessons();
    if (wrongInBundles > 0) return 1;  // the story would be told to lack all that can't be read
    // From here WithSourcePlace looks below all bundles, and then in the manifest's folder. Once
    // packed, the manifest's bundle goes through the same check as the others; if it has no
    // folder, that is left out.
    source = assets / "bundles";
    if (WriteManifest(packed)) checkBundle(manifest + ".assetbundle");
    return wrong > 0;
}
