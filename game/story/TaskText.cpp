#include "game/story/TaskText.h"

#include "engine/assets/AssetSource.h"
#include "engine/assets/Bundle.h"
#include "engine/base/Files.h"
#include "engine/scene/Outline.h"
#include "engine/scene/Template.h"
#include "engine/skeleton/Skeleton.h"
#include "game/foundation/Assets.h"
#include "game/foundation/Logging.h"
#include "game/map/Baking.h"
#include "game/story/Dialogs.h"
#include "game/story/Staging.h"
#include "game/story/Storylines.h"

namespace story {

using engine::Bundle;
using engine::JsonError;
using engine::Template;

namespace {

// "Pemmet happy: Let's begin!": who, in which mood, and what.
struct Line {
    std::string speaker, pose, text;
};
std::optional<Line> ReadLine(std::string_view line) {
    const size_t colon = line.find(": ");
    if (colon == line.npos || !isupper(static_cast<unsigned char>(line[0]))) return std::nullopt;
    std::istringstream who{std::string(line.substr(0, colon))};
    Line read;
    std::string more;
    who >> read.speaker >> read.pose;
    if (who >> more || read.speaker.contains('=') || read.pose.contains('=')) return std::nullopt;
    read.text = line.substr(colon + 2);
    read.text.erase(read.text.find_last_not_of(" \t\r") + 1);
    return read;
}

std::string AsFields(const Line& line) {
    const std::string json =
        Json(Json::Object{{"speaker", line.speaker}, {"pose", line.pose}, {"text", line.text}}).Write();
    return json.substr(1, json.rfind('}') - 1);
}

const Type& ActionClass(const std::string& word) {
    const Type* type = Type::FindByName("MapAction" + word, "Component");
    if (type && type->Is(TypeOf<MapAction>)) return *type;
    std::string known;
    for (auto* one : Type::Implementing(TypeOf<MapAction>))
        if (one->Name().starts_with("MapAction")) known += fmt::format(" {}", one->Name().substr(9));
    throw std::invalid_argument(fmt::format("there is no action '{}'; there are:{}", word, known));
}

// As JSON, without the brace that ends it.
std::string WithFields(std::string_view className, const std::vector<std::string>& words) {
    std::string json = className.empty() ? "{" : fmt::format(R"({{"class": "{}")", className);
    for (size_t i = 1; i < words.size(); ++i) {
        const size_t equals = words[i].find('=');
        const std::string name = words[i].substr(0, equals);
        json += fmt::format(R"({}"{}": {})", json == "{" ? "" : ", ", name,
                            equals == std::string::npos ? "true" : engine::OutlineValue(words[i].substr(equals + 1)));
    }
    return json;
}

std::string ReadHead(std::vector<std::string> words) {
    if (words[0] != "task") throw std::invalid_argument("a task begins with: task \"Its title\"");
    for (auto& word : words) {
        if (word[0] == '"') word = "title=" + word;
        if (word == "intro") word = "actionType=Intro";
    }
    return WithFields("MapTask", words);
}

std::string ReadAction(const std::string& raw, int number) {
    const size_t begin = raw.find_first_not_of(" \t");
    if (begin == raw.npos || raw[begin] == '#') return {};
    if (auto line = ReadLine(std::string_view(raw).substr(begin)))
        return fmt::format(R"({{"class": "MapActionDialog", "line": {}, {})", number, AsFields(*line));
    auto words = engine::OutlineWords(raw);
    words.push_back(fmt::format("line={}", number));
    return WithFields(ActionClass(words[0]).Name(), words);
}

bool IsTap(std::string_view raw) {
    return raw.substr(std::min(raw.find_first_not_of(" \t"), raw.size())).starts_with("Tap ");
}

// One of the places of a MultiTap, in a line of its own below it.
std::string ReadTap(std::vector<std::string> words) {
    std::string said;
    if (words.size() > 1 && words.back()[0] == '"') {
        auto line = ReadLine(Json::Parse(words.back(), "").Text());
        if (!line) throw std::invalid_argument("what is said begins with a name: \"Juno: Only a boot.\"");
        said = AsFields(*line);
        words.pop_back();
    }
    const std::string fields = WithFields("", words);
    return fields + (fields == "{" || said.empty() ? "" : ", ") + said + "}";
}

// "2a-Bench" stands in the second row, first column.
FlowchartBox BoxOf(const std::string& name) {
    constexpr int columns = 26;
    char* end = nullptr;
    const int row = static_cast<int>(strtol(name.c_str(), &end, 10));
    const bool hasColumn = islower(static_cast<unsigned char>(*end));
    if (row < 1 || end[hasColumn] != '-')
        throw std::invalid_argument("a task's file is named after its place, such as 2-Gate.task or 3a-Bench.task");
    return hasColumn ? FlowchartBox{*end - 'a', row, 1} : FlowchartBox{0, row, columns};
}

Json AsJson(const TaskPropChange& change) {
    return Json::Object{{"propID", change.propID},
                        {"sourcePropID", change.sourcePropID},
                        {"wasChoice", change.wasChoice},
                        {"variation", change.variation},
                        {"themeToUnlock", change.themeToUnlock}};
}

// Who speaks, and with which face.
void CheckLines(const MapTask& task, const std::string& file) {
    auto& people = SingletonAsset<DialogCharacterDatabase>::Instance();
    for (auto* said : task.GetActionsOfType<MapActionDialog>()) {
        auto* speaker = people.Find(said->speaker);
        std::string mood = said->pose.empty() ? "Talk" : said->pose;
        mood[0] = static_cast<char>(toupper(static_cast<unsigned char>(mood[0])));
        if (!speaker)
            Log::Error("Story", "{}:{}: nobody is called '{}'", file, said->line, said->speaker);
        else if (speaker->skeleton && !speaker->skeleton->FindAnimation(mood))
            Log::Error("Story", "{}:{}: {} has no mood '{}'", file, said->line, said->speaker, said->pose);
    }
}

// What is named on the map.
void CheckNames(const MapTask& task, const std::string& file, const Json& props) {
    const auto people = engine::Resources::List("Figures");
    for (auto* action : task.GetActions())
        for (auto& name : action->Names()) {
            const bool isThere =
                name.empty() || std::ranges::count(people, "Figures/" + name) > 0 ||
                std::ranges::any_of(props["props"].Items(), [&](auto& prop) { return prop["id"].Text() == name; });
            if (!isThere) Log::Error("Story", "{}:{}: nothing on the map is called '{}'", file, action->line, name);
        }
}

// What it leaves behind; see StoryProps.h.
Json EffectsOf(const MapTask& task, const ITaskInfo& info, const map::BakedMaps& maps) {
    Json changes{Json::Array{}}, places{Json::Array{}};
    float darkness = -1;
    Json theme;
    for (auto* action : task.GetActions()) {
        if (auto change = action->PropChange()) changes.Append(AsJson(*change));
        darkness = action->Darkness().value_or(darkness);
        if (auto its = action->Theme()) theme = *its;
    }
    if (auto stage = maps.stages.find(info.MapId); stage != maps.stages.end())
        for (auto& [line, at] : FindPlaces(task, stage->second, maps.files.at("PropsDatabase.json")))
            places.Append(Json::Object{{"line", line}, {"at", Json::Array{at.x, at.y}}});
    return Json::Object{{"taskId", info.ID},      {"storylineId", info.StorylineId},  {"chapter", info.Chapter},
                        {"propChanges", changes}, {"darknessModification", darkness}, {"lightingTheme", theme},
                        {"places", places}};
}

std::vector<ITaskInfo> TasksOf(Bundle& bundle, const StorylineChapter& chapter, const map::BakedMaps& maps,
                               std::map<std::string, Json>& effects) {
    std::vector<std::pair<FlowchartBox, ITaskInfo>> tasks;
    std::map<std::string, std::optional<bool>> requiresNextDay;
    for (auto& path : bundle.List()) {
        if (!bundle.ReadFile(path, ".task")) continue;
        auto* asset = dynamic_cast<Template*>(bundle.AssetSource::Load(TypeOf<Template>, path));
        if (!asset) continue;  // the log says why
        auto& task = *asset->Root().Get<MapTask>();
        const std::string name = path.substr(path.rfind('/') + 1);
        task.FileName = name;
        const bool isIntro = task.actionType == TaskType::Intro;
        tasks.push_back({BoxOf(name),
                         {.ID = task.id.empty() ? fmt::format("{}/{}/{}", chapter.StorylineId, chapter.Chapter,
                                                              name.substr(name.find('-') + 1))
                                                : task.id,
                          .TemplateFileName = name,
                          .Title = task.title,
                          .StarsRequired = isIntro ? 0 : task.starsRequired,
                          .ActionType = task.actionType,
                          .StorylineId = chapter.StorylineId,
                          .MapId = task.mapID,
                          .Chapter = chapter.Chapter}});
        requiresNextDay[tasks.back().second.ID] = task.requiresNextDay;
        CheckLines(task, name + ".task");
        CheckNames(task, name + ".task", maps.files.at("PropsDatabase.json"));
        effects[tasks.back().second.ID] = EffectsOf(task, tasks.back().second, maps);
    }
    CalculateHierarchy(tasks);
    std::vector<ITaskInfo> sorted;
    for (auto& [box, task] : tasks) {
        task.RequiresNextDay = requiresNextDay[task.ID].value_or(task.ChildTaskIds.empty());
        sorted.push_back(std::move(task));
    }
    return sorted;
}

Json AsJson(const ITaskInfo& task) {
    auto list = [](auto& ids) { return Json(Json::Array(ids.begin(), ids.end())); };
    return Json::Object{{"ID", task.ID},
                        {"TemplateFileName", task.TemplateFileName},
                        {"Title", task.Title},
                        {"StarsRequired", task.StarsRequired},
                        {"ActionType", TypeOf<TaskType>.NameOf(static_cast<int>(task.ActionType))},
                        {"RequiresNextDay", task.RequiresNextDay},
                        {"ChildTaskIds", list(task.ChildTaskIds)},
                        {"ParentTaskIds", list(task.ParentTaskIds)},
                        {"StorylineId", task.StorylineId},
                        {"MapId", task.MapId},
                        {"Chapter", task.Chapter}};
}

const bool taskReader = engine::AssetSource::AddReader(TypeOf<Template>, {".task"},
                                                       [](auto& bytes, auto& path) -> std::unique_ptr<engine::Asset> {
                                                           return Template::Read(ReadTask(bytes, path), path);
                                                       });

}  // namespace

Json ReadTask(std::string_view text, const std::string& file) {
    std::istringstream lines{std::string(text)};
    std::string json = R"({"name": "Task", "components": [)", open;
    int number = 0;
    for (std::string raw; std::getline(lines, raw); json += "\n") try {
            ++number;
            const bool hasHead = !open.empty();
            if (hasHead && IsTap(raw)) {
                json +=
                    (std::exchange(open, "]}") == "}" ? R"(, "taps": [)" : ", ") + ReadTap(engine::OutlineWords(raw));
                continue;
            }
            const auto words = hasHead ? std::vector<std::string>() : engine::OutlineWords(raw);
            if (!hasHead && words.empty()) continue;
            const std::string component = hasHead ? ReadAction(raw, number) : ReadHead(words);
            if (component.empty()) continue;
            json += (hasHead ? open + ", " : "") + component;
            open = "}";
        } catch (const std::invalid_argument& error) {
            throw JsonError(fmt::format("{}:{}: {}", file, number, error.what()));
        }
    if (open.empty()) throw JsonError(fmt::format("{}:1: the task is empty", file));
    return Json::Parse(json + open + "]}", file);
}

std::map<std::string, Json> BakeStories(const map::BakedMaps& maps) {
    Json tasks{Json::Array{}}, props{Json::Array{}};
    std::map<std::string, Json> effects;
    std::map<std::string, Json::Array> chapters;  // the bundles of each storyline
    const std::string folder = engine::Files::AssetFolder() + "/bundles";
    for (auto& file : engine::Files::List(folder, "Story_*")) {  // sorted, so in the order of their numbers
        const std::string name = file.substr(0, file.rfind('.'));
        const size_t last = name.rfind('_');
        const StorylineChapter chapter{name.substr(6, last - 6), atoi(name.c_str() + last + 1)};
        auto& bundles = chapters[chapter.StorylineId];
        bundles.push_back(name);
        auto bundle = Bundle::Open(folder + "/" + file);
        if (!bundle) continue;
        try {
            if (chapter.Chapter != static_cast<int>(bundles.size()))
                throw std::invalid_argument("a chapter before this one is missing");
            auto infos = TasksOf(*bundle, chapter, maps, effects);
            if (infos.empty()) throw std::invalid_argument("a chapter needs tasks");
            for (auto& task : infos) {
                const bool isLast = &task == &infos.back();
                if (!isLast && task.ChildTaskIds.empty() && chapter.StorylineId == StorylineDatabase::Main)
                    throw std::invalid_argument(
                        fmt::format("nothing comes after '{}'; the chapter's last task must be "
                                    "as wide as the chapter",
                                    task.TemplateFileName));
                tasks.Append(AsJson(task));
                props.Append(effects[task.ID]);
            }
        } catch (const std::invalid_argument& error) {
            Log::Error("Story", "{}: {}", name, error.what());
        }
    }
    if (chapters.empty()) return {};
    auto data = [&](const std::string& id) {
        return Json(Json::Object{{"storylineId", id}, {"chapterAssetBundleIDs", chapters[id]}});
    };
    Json extra{Json::Array{}};
    for (auto& [id, bundles] : chapters)
        if (id != StorylineDatabase::Main) extra.Append(data(id));
    return {{"TaskInfoDatabase.json", Json(Json::Object{{"class", "TaskInfoDatabase"}, {"tasks", tasks}})},
            {"TaskPropInfoDatabase.json", Json(Json::Object{{"class", "TaskPropInfoDatabase"}, {"tasks", props}})},
            {"StorylineDatabase.json", Json(Json::Object{{"class", "StorylineDatabase"},
                                                         {"mainStorylineData", data(StorylineDatabase::Main)},
                                                         {"extraStorylineData", extra}})}};
}

}  // namespace story
