/*
 * Reads the packed story days and turns them into the JSON databases of the content manifest,
 * logging an error where a task, a rule or a person doesn't fit the rest. BakeStories first
 * gathers who is on the maps, then goes over the days twice: once for where people stand when a
 * chosen scene begins, once for the tasks themselves. One Baker carries the findings from step to
 * step, so the order matters: TasksOf reads what the map pass filled in, and the checks at the end
 * need the effects of all days.
 */
#include "game/story/Baking.h"

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "engine/base/Files.h"
#include "engine/scene/Template.h"
#include "engine/skeleton/Skeleton.h"
#include "game/content/ContentManifest.h"
#include "game/foundation/Logging.h"
#include "game/map/Baking.h"
#include "game/map/Definitions.h"
#include "game/map/Residents.h"
#include "game/story/Choices.h"
#include "game/story/DayContent.h"
#include "game/story/DayNeeds.h"
#include "game/story/Dialogs.h"
#include "game/story/Places.h"
#include "game/story/Staging.h"
#include "game/story/StoryScreens.h"
#include "game/story/Storylines.h"
#include "game/story/TaskChecks.h"
#include "game/story/TaskText.h"
#include "game/video/Video.h"

namespace story {

using engine::Bundle;
using engine::Template;

// The number is the row, and the letters between it and the dash are the first and the last
// column. So 4ab-Table gives column 0, row 4 and width 2, 3c-Bench gives column 2, row 3 and width
// 1, and 2-Gate, which has no letters, starts at column 0 and takes all 26.
FlowchartBox BoxOf(const std::string& file) {
    constexpr int columns = 26;
    char* end = nullptr;
    const int row = static_cast<int>(strtol(file.c_str(), &end, 10));
    // strtol leaves end at the first character after the number, and strcspn counts up to the dash
    // or, without one, to the end of the string. The view points into file and is good only as
    // long as file is.
    const std::string_view letters(end, strcspn(end, "-"));  // its first column, and its last
    // At most two lower-case letters, in order: ba is refused, while aa passes and is one column
    // wide.
    const bool areColumns = letters.size() < 3 && std::ranges::is_sorted(letters) &&
                            std::ranges::all_of(letters, [](unsigned char one) { return islower(one); });
    // A name without a number in front gives row 0 and ends here, as does one without a dash, for
    // which end[letters.size()] is the closing zero.
    if (row < 1 || !areColumns || end[letters.size()] != '-')
        throw std::invalid_argument(
            "a task's file is named after its place, such as 2-Gate.task, 3a-Bench.task or 4ab-Table.task");
    if (letters.empty()) return {0, row, columns};
    return {letters.front() - 'a', row, letters.back() - letters.front() + 1};
}

namespace {

Json AsJson(const TaskPropChange& change) {
    return Json::Object{{"propID", change.propID},
                        {"sourcePropID", change.sourcePropID},
                        {"wasChoice", change.wasChoice},
                        {"variation", change.variation},
                        {"themeToUnlock", change.themeToUnlock}};
}

// Used only with map::PlaceOf, to say in a log line where something in the manifest is written.
constexpr auto manifestId = "ExternalAssets_StoryContent_ContentManifest";

// Somebody who is not there from the start.
struct Arrival {
    std::string task, view;  // with which he comes, and where that is written
};

// What all days are baked from, and into.
struct Baker : StoryWorld {
    // Must be complete before TasksOf runs, since AddWhatIsNamed looks up here which figure a
    // named person needs.
    std::map<std::string, std::string> figures;                             // of those who are on a map, by their ids
    // By task id. While the days are read it also tells CheckHead which ids are taken, and
    // afterwards it tells the last checks which tasks exist and on what day.
    std::map<std::string, Json> effects;                                    // of each task
    // Only those with a comesWith are here; whoever is missing counts as there from the start. The
    // map is empty for pets and for the default objects.
    std::map<std::pair<std::string, std::string>, Arrival> arrivals;        // by map and id
    std::map<std::string, std::vector<std::pair<int, std::string>>> names;  // in each task, with their lines
    // By the chapter that is asked for, not by the one that asks.
    std::map<StorylineChapter, Standing> around;                            // who is there when a chosen scene begins
    // Of each chapter; see DayNeeds.h and ChapterDownloads.h.
    Json needs{Json::Array{}}, downloads{Json::Array{}}, areas{Json::Array{}};
};

// Of one chapter.
struct Needs {
    // Borrowed from TasksOf, so this must not outlive the chapter's bundle.
    Bundle& bundle;
    std::set<std::string> words, assets, areas;
    // Those of the assets that are people: a picture may be called like one.
    std::map<std::string, const Type*> figures;

    // The first type noted for a name stays, as emplace does not replace it.
    void AddFigure(const std::string& name, const Type& type) {
        assets.insert(name);
        figures.emplace(name, &type);
    }
    // Contains goes by the name alone, so for a person it would be content with a picture of the
    // same name. A person is therefore loaded by his type, and is in the day only if that gives
    // something.
    bool IsInDay(const std::string& asset) const {
        const auto figure = figures.find(asset);
        if (figure == figures.end()) return bundle.Contains(asset);
        return bundle.AssetSource::Load(*figure->second, asset) != nullptr;
    }
};

// Those who speak, and those who listen.
void AddSpeakers(const MapTask& task, const Baker& baker, Needs& needs) {
    // Dialogs and the taps of a search both have a speaker and a listener, so one lambda serves
    // for both. A name that is not among the people adds nothing here.
    const auto add = [&](const auto& said) {
        for (auto* name : {&said.speaker, &said.listener})
            if (auto* person = baker.people.Find(*name)) needs.AddFigure(person->figure, TypeOf<engine::SkeletonData>);
    };
    for (auto* said : task.GetActionsOfType<MapActionDialog>()) add(*said);
    for (auto* search : task.GetActionsOfType<MapActionMultiTap>())
        for (auto& tap : search->taps) add(tap);
}

// What lies in the day's own bundle comes along, what has one of its own is fetched before, the rest is the game's.
void NoteNeeds(const StorylineChapter& chapter, const Needs& needs, Baker& baker) {
    Json::Array own, fetched, words(needs.words.begin(), needs.words.end());
    for (auto& asset : needs.assets) {
        if (asset.empty() || needs.IsInDay(asset)) continue;
        if (OpenPacked(asset))
            fetched.push_back(Json::Object{{"assetName", asset}, {"assetGuid", asset}});
        else
            own.push_back(asset);
    }
    // Needs and areas get an entry for each chapter, even with empty lists, but downloads only
    // when there is something to fetch. PlacesOf in ChapterDownloads.cpp goes over the chapter's
    // maps only if it finds the entry for areas.
    baker.needs.Append(Json::Object{
        {"storylineId", chapter.StorylineId}, {"chapter", chapter.Chapter}, {"words", words}, {"assets", own}});
    if (!fetched.empty())
        baker.downloads.Append(
            Json::Object{{"storylineId", chapter.StorylineId}, {"chapter", chapter.Chapter}, {"assets", fetched}});
    baker.areas.Append(Json::Object{{"storylineId", chapter.StorylineId},
                                    {"chapter", chapter.Chapter},
                                    {"areaNames", Json::Array(needs.areas.begin(), needs.areas.end())}});
}

// Where the things stand beside which it plays, and the figures of those who walk among them.
void AddWhatIsNamed(const MapTask& task, const Baker& baker, Needs& needs) {
    for (auto* action : task.GetActions())
        for (auto& name : action->Names()) {
            // A name can belong to a thing with a place, to a person with a figure, to both or to
            // neither, so both are looked up, and what neither knows adds nothing.
            const auto area = baker.maps.areas.find(name);
            if (area != baker.maps.areas.end()) needs.areas.insert(area->second);
            const auto figure = baker.figures.find(name);
            if (figure != baker.figures.end()) needs.AddFigure(figure->second, TypeOf<Template>);
        }
}

// Whoever can't walk lets a task wait for ever, and what he can't play is nothing at all.
void CheckResident(const map::MapObjectID& one, const std::string& place, const Baker& baker) {
    if (const auto* legs = one.GetObject().Get<map::MapMoveable>(); legs && legs->movementSpeed <= 0)
        Log::Error("Story", "{}: '{}' never gets anywhere with movementSpeed={}", place, one.Id(), legs->movementSpeed);
    const auto* resident = one.GetObject().Get<map::MapResident>();
    // AddResidents has to merge the figure's clips before this, or pastimes that only the figure
    // has would be reported. Without an entry nothing is known of his clips, and nothing is said.
    const auto clips = baker.clips.find(one.Id());
    if (!resident || clips == baker.clips.end()) return;
    // A copy, so that the greeting can be checked along with the pastimes while the resident stays
    // as he was loaded.
    auto played = resident->pastimes;
    played.push_back(resident->greeting);
    for (auto& name : played)
        if (!name.empty() && !clips->second.contains(name))
            Log::Error("Story", "{}: '{}' can't play '{}', but: {}", place, one.Id(), name,
                       fmt::join(std::views::keys(clips->second), " "));
}

// The map may be there without any day.
void AddResidents(const std::string& mapId, const Template& made, Bundle& manifest, Baker& baker) {
    // Inactive objects are included, so that whoever is hidden at first is known as well.
    for (auto* one : made.Root().FindAllBelow<map::MapObjectID>(engine::Inactive::Include)) {
        const std::string place = map::PlaceOf(manifest, manifestId, made.name + ".view", one->Id());
        // The pair of map and id has to be new: two maps may use the same id, but one map may not
        // use it twice. Pets and default objects all come with the empty map id, so their ids must
        // differ from one another too.
        if (!baker.residents.emplace(mapId, one->Id()).second)
            Log::Error("Story", "{}: two are called '{}': give one another name", place, one->Id());
        if (const auto* resident = one->GetObject().Get<map::MapResident>(); resident && !resident->comesWith.empty())
            baker.arrivals[{mapId, one->Id()}] = {resident->comesWith, made.name + ".view"};
        const auto* model = one->GetObject().Get<map::Map3DModel>();
        // What has no model has no figure to look for, and neither its speed nor its pastimes are
        // checked.
        if (!model) continue;
        const auto asset = FindContent(TypeOf<Template>, model->CharacterId(), nullptr, OpenPacked);
        // merge adds only clips whose names are not there yet, so those that the maps brought
        // along stay.
        if (auto* figure = dynamic_cast<Template*>(asset.Get()))
            baker.clips[one->Id()].merge(map::ClipsOf(figure->Root()));
        else
            Log::Error("Story",
                       "{}: there is no figure '{}'; who is new on the map has a bundle with his figure, and names it: "
                       "TemplateCharacter={}",
                       place, model->CharacterId(), one->Id());
        CheckResident(*one, place, baker);
    }
}

// The animals that a player may have. Their figures are not needed: who lacks one plays the day without it.
void AddPets(Bundle& manifest, Baker& baker) {
    const auto text = manifest.ReadFile("PetDatabase", ".json");
    if (!text) return;
    // A pet whose template can't be loaded from the manifest is passed over, and the others still
    // count.
    for (auto& pet : Json::Parse(*text)["petDefinitions"].Items())
        if (const auto made = manifest.Load<Template>(pet["template"].Text())) AddResidents({}, *made, manifest, baker);
}

// People, animals, and the camera.
void AddWhoeverIsOnTheMap(Bundle& manifest, Baker& baker) {
    if (const auto database = manifest.Load<map::RootObjectsDatabase>("RootObjectsDatabase"))
        for (auto& root : database->rootObjects) {
            if (!root.object) continue;
            AddResidents(root.mapID, *root.object, manifest, baker);
            // Only this loop fills figures, so a task that names a pet or one of the default
            // objects doesn't ask for a figure on that account.
            for (auto* model : root.object->Root().FindAllBelow<map::Map3DModel>(engine::Inactive::Include))
                baker.figures[map::IdOf(*model)] = model->CharacterId();
        }
    AddPets(manifest, baker);
    const auto setup = engine::Resources::Load<map::SproutworkSetup>("SproutworkSetup");
    if (setup && setup->defaultObjectsTemplate) AddResidents({}, *setup->defaultObjectsTemplate, manifest, baker);
}

// One that waits for a next day can't be chosen, and nobody would be asked.
void CheckChoices(const Json& tasks, const std::map<std::string, Json::Array>& chapters, const Baker& baker) {
    // The chapters to which some task's choice leads, gathered first so that each task below needs
    // just one lookup.
    std::set<std::pair<std::string, int64_t>> asked;
    for (auto& [_, effects] : baker.effects)
        for (auto& question : effects["questions"].Items())
            asked.emplace(question["StorylineId"].Text(), question["Chapter"].Int());
    for (auto& task : tasks.Items()) {
        const auto& storyline = task["StorylineId"].Text();
        const int64_t chapter = task["Chapter"].Int();
        // Chapters count from 1 without gaps, so the number of bundles is also the last chapter:
        // with two bundles, a task of chapter 2 has no next day to wait for. BakeStories enters a
        // bundle before its tasks, so at() finds the storyline.
        const bool isLast = chapter == static_cast<int64_t>(chapters.at(storyline).size());
        if (asked.contains({storyline, chapter}) && isLast && task["RequiresNextDay"].Bool())
            Log::Error("Story",
                       "Story_{}_{:02}/{}.task:1: it can't be chosen, since it waits for a next day; say "
                       "requiresNextDay=false",
                       storyline, chapter, task["TemplateFileName"].Text());
    }
}

// By a wrong rule a place is open too early, or from the first day on.
void CheckRule(const AreaUnlockInfo& rule, const std::string& line, const Baker& baker) {
    const auto tell = [&](const std::string& what) { Log::Error("Story", "{}: {}", line, what); };
    std::vector<std::string> places;
    for (auto& [_, file] : baker.maps.files)
        for (auto& area : file["areaScenes"].Items()) places.push_back(area["areaName"].Text());
    // It is enough that the id is a part of some place's name, so one rule can fit several places.
    if (std::ranges::none_of(places, [&](auto& name) { return name.contains(rule.areaId); }))
        tell(fmt::format("there is no place '{}', but: {}", rule.areaId, fmt::join(places, " ")));
    if (!rule.unlocksAtTask.empty() && rule.condition != AreaUnlockCondition::Task)
        tell(fmt::format("'{}' waits for no task: it needs \"condition\": \"Task\"", rule.areaId));
    // A task that doesn't exist is left to CheckArrivals. For one that does, the rule has to give
    // its day: if unlocksAtChapter is 2 and the task belongs to chapter 3, the log asks for 3.
    for (auto* task : {&rule.unlocksAtTask, &rule.unlocksPetsAtTask})
        if (const auto found = baker.effects.find(*task); found != baker.effects.end())
            if (const int64_t day = found->second["chapter"].Int(); day != rule.unlocksAtChapter)
                tell(fmt::format("'{}' needs \"unlocksAtChapter\": {}, the day of {}", rule.areaId, day, *task));
}

// Places and people that come with a task, whose id is in its file's name.
void CheckArrivals(Bundle& manifest, const Baker& baker) {
    // An empty task means that there is nothing to wait for, and passes. This can run only when
    // all days have been read, since until then effects lacks the tasks of the later ones.
    const auto check = [&](const std::string& file, const std::string& who, const std::string& task) {
        if (!task.empty() && !baker.effects.contains(task))
            Log::Error("Story", "{}: '{}' comes with '{}', which is no task",
                       map::PlaceOf(manifest, manifestId, file, task), who, task);
    };
    if (const auto places = manifest.Load<AreaUnlockDatabase>("AreaUnlockDatabase"))
        for (auto& place : places->unlockInfos) {
            for (auto* task : {&place.unlocksAtTask, &place.unlocksPetsAtTask})
                check("AreaUnlockDatabase.json", place.areaId, *task);
            CheckRule(place, map::PlaceOf(manifest, manifestId, "AreaUnlockDatabase.json", place.areaId), baker);
        }
    for (auto& [who, arrival] : baker.arrivals) check(arrival.view, who.second, arrival.task);
}

// Whoever comes later is told to stand there in vain: nobody is seen.
void CheckPresence(const std::vector<ITaskInfo>& mainTasks, const Baker& baker) {
    // Holds for each task itself and those that come before it. A set is built from the finished
    // sets of the parents, so mainTasks must have parents ahead of their children; a parent met
    // later would add nothing.
    std::map<std::string, std::set<std::string>> played;  // when each begins: of its day
    for (auto& task : mainTasks) {
        // A task is in its own set, so whoever comes with it may be named in it. The reference
        // stays good while played[parent] adds entries, because a std::map doesn't move those it
        // has.
        auto& before = played[task.ID] = {task.ID};
        for (auto& parent : task.ParentTaskIds) before.insert(played[parent].begin(), played[parent].end());
        const auto names = baker.names.find(task.ID);
        if (names == baker.names.end()) continue;
        for (auto& [line, name] : names->second) {
            const auto who = baker.arrivals.find({task.MapId, name});
            if (who == baker.arrivals.end() || before.contains(who->second.task)) continue;
            const auto comes = baker.effects.find(who->second.task);
            // A task of an earlier day is done by now. One of the same day that is not in the set
            // may still be open, and one of a later day surely is. So in chapter 2, somebody who
            // comes with a task of chapter 1 passes, and with such a one of chapter 2 or 3 he is
            // reported. An unknown task is left to CheckArrivals.
            if (comes != baker.effects.end() && comes->second["chapter"].Int() >= task.Chapter)
                Log::Error("Story", "Story_Main_{:02}/{}.task:{}: '{}' is not there yet: {} says comesWith={}",
                           task.Chapter, task.TemplateFileName, line, name, who->second.view, who->second.task);
        }
    }
}

// A map without a stage gives no places, and CheckHead reports it. The standing says where people
// are when the task begins; it is empty if no choice leads there.
Staged StageOf(const MapTask& task, const Baker& baker, const Standing& standing) {
    const auto stage = baker.maps.stages.find(task.mapID);
    if (stage == baker.maps.stages.end()) return {};
    return FindPlaces(task, stage->second, baker.maps.files.at("PropsDatabase.json"), baker.people, standing);
}

// Of a day, before the scenes that it asks for get their places.
void AddAround(const std::string& folder, Bundle& day, Baker& baker) {
    for (auto& path : day.List()) {
        // Looks for the word in the text first, so that only tasks that may offer a choice are
        // loaded. Files that are no tasks give an empty text and drop out here too.
        if (!day.ReadFile(path, ".task").value_or("").contains("StoryChoices")) continue;
        auto* asset = dynamic_cast<Template*>(day.AssetSource::Load(TypeOf<Template>, path));
        if (!asset) continue;
        auto& task = *asset->Root().Get<MapTask>();
        task.FileName = folder + "/" + path;
        // merge keeps what is already there: if two tasks ask for the same chapter, the standing
        // from the one read first stays.
        baker.around.merge(StageOf(task, baker, {}).asked);
    }
}

// What it leaves behind; see StoryProps.h.
Json EffectsOf(const MapTask& task, const ITaskInfo& info, const Baker& baker) {
    Json changes{Json::Array{}}, places{Json::Array{}}, questions{Json::Array{}};
    // Stays -1 if no action sets a darkness, just as theme stays empty if none sets a theme.
    // Otherwise the last action that says something wins, since it overwrites those before.
    float darkness = -1;
    Json theme;
    for (auto* action : task.GetActions()) {
        if (auto change = action->PropChange()) changes.Append(AsJson(*change));
        darkness = action->Darkness().value_or(darkness);
        if (auto its = action->Theme()) theme = *its;
    }
    for (auto* asked : task.GetActionsOfType<MapActionStoryChoices>())
        questions.Append(Json::Object{{"StorylineId", asked->choiceStoryLineId}, {"Chapter", asked->choiceChapter}});
    // Found only for a chapter to which a choice leads. AddAround must have gone over all days
    // before, as the task that asks may be in another bundle than this one.
    const auto around = baker.around.find({info.StorylineId, info.Chapter});
    const Staged staged = StageOf(task, baker, around == baker.around.end() ? Standing() : around->second);
    for (auto& [line, at] : staged.places) places.Append(Json::Object{{"line", line}, {"at", Json::Array{at.x, at.y}}});
    return Json::Object{{"taskId", info.ID},
                        {"storylineId", info.StorylineId},
                        {"chapter", info.Chapter},
                        {"propChanges", changes},
                        {"darknessModification", darkness},
                        {"lightingTheme", theme},
                        {"places", places},
                        {"questions", questions}};
}

// What its name and its first line say, and its picture in the list.
void CheckHead(const MapTask& task, const std::string& id, const std::string& file, Bundle& day, const Baker& baker) {
    // Both limits may be reached but not passed: 10 stars or a picture of 512 x 300 are fine,
    // while 11 stars or 513 x 10 pixels are reported.
    constexpr int mostStars = 10, largestPicture = 512;
    const auto tell = [&](const std::string& what) { Log::Error("Story", "{}:1: {}", file, what); };
    // Works only as long as the task's own effects are not yet entered; TasksOf enters them after
    // this, or each task would be taken for its own double.
    if (baker.effects.contains(id))
        tell(fmt::format("another task has the id '{}', by which players keep it: give this file another name", id));
    if (!baker.maps.stages.contains(task.mapID)) tell(fmt::format("there is no map '{}'", task.mapID));
    // Intros, and tasks outside the main storyline, may go without title and picture, and their
    // stars are not looked at.
    if (task.actionType == TaskType::Intro || !file.starts_with("Story_Main_")) return;
    if (task.title.empty()) tell("it has no title: task \"Mend the bench\"");
    if (task.starsRequired < 0) tell("it can't cost less than nothing");
    if (task.starsRequired > mostStars)
        tell(fmt::format("it costs {} stars, a won level for each: {} at most", task.starsRequired, mostStars));
    // FileName has the folder in front, such as Story_Main_01/2-Gate, and what follows the first
    // dash names the picture: Story/Tasks/Gate. So a task can move to another row and keep its
    // picture.
    const std::string picture = "Story/Tasks/" + task.FileName.substr(task.FileName.find('-') + 1);
    const auto found = FindContent(TypeOf<engine::Texture>, picture, &day, OpenPacked);
    const auto* shown = dynamic_cast<engine::Texture*>(found.Get());
    if (!shown)
        tell(fmt::format("there is no picture '{}'", picture));
    else if (std::max(shown->width, shown->height) > largestPicture)
        tell(fmt::format("its picture has {} x {} pixels: {} at most", shown->width, shown->height, largestPicture));
}

// Each file is first asked whether it is a task and where it stands, and one that fails there is
// left out while the rest of the chapter goes on. For the others the record, the needs, the checks
// and the effects follow. Who comes before whom is known only when all files are read, so that is
// settled at the end.
std::vector<ITaskInfo> TasksOf(Bundle& bundle, const StorylineChapter& chapter, Baker& baker) {
    Needs needs{bundle};
    std::vector<std::pair<FlowchartBox, ITaskInfo>> tasks;
    // Kept aside, because a task that says nothing of it gets its answer from its children, and
    // those are known only after CalculateHierarchy.
    std::map<std::string, std::optional<bool>> requiresNextDay;
    for (auto& path : bundle.List()) {
        // Without a slash rfind gives npos, which becomes 0 when 1 is added, so name is then the
        // whole path. That is why comparing the two tells whether the file lies in a folder.
        const std::string name = path.substr(path.rfind('/') + 1);
        const std::string file = fmt::format("Story_{}_{:02}/{}.task", chapter.StorylineId, chapter.Chapter, name);
        const auto text = bundle.ReadFile(path, ".task");
        if (!text && name == path)  // a day's other files lie in folders
            Log::Error("Story", "{}:1: there is something of this name, but it does not end with .task", file);
        if (!text) continue;
        if (name != path) {
            Log::Error("Story", "Story_{}_{:02}/{}.task:1: a task lies in no folder of the day", chapter.StorylineId,
                       chapter.Chapter, path);
            continue;
        }
        auto* asset = dynamic_cast<Template*>(bundle.AssetSource::Load(TypeOf<Template>, path));
        if (!asset) continue;  // the log says why
        auto& task = *asset->Root().Get<MapTask>();
        // Has to be set before CheckHead, which takes the picture's name from it.
        task.FileName = file.substr(0, file.rfind('.'));
        const bool isIntro = task.actionType == TaskType::Intro;
        FlowchartBox box;
        // A wrong name costs only this one file: if the exception got as far as BakeStories, the
        // whole chapter would be given up.
        try {
            box = BoxOf(name);
        } catch (const std::invalid_argument& error) {
            Log::Error("Story", "{}:1: {}", file, error.what());
            continue;
        }
        // A task without an id of its own gets one that leaves out its place: 2-Gate in chapter 1
        // of Main becomes Main/1/Gate. It keeps that id when it moves to another row, but not when
        // the part after the dash changes. BoxOf has made sure that there is a dash.
        tasks.push_back({box,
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
        const Json written = ReadTask(*text, name);
        AddNeeds(written, needs.words, needs.assets);
        CheckHead(task, tasks.back().second.ID, file, bundle, baker);
        CheckTask(task, written, file, baker, bundle);
        AddSpeakers(task, baker, needs);
        AddWhatIsNamed(task, baker, needs);
        baker.effects[tasks.back().second.ID] = EffectsOf(task, tasks.back().second, baker);
        for (auto* action : task.GetActions())
            for (auto& one : action->Names()) baker.names[tasks.back().second.ID].emplace_back(action->line, one);
        // Speakers join those whom the actions name, so that CheckPresence also finds somebody who
        // talks before he has come. With noSpeakerArrow he may speak without being there.
        for (auto* said : task.GetActionsOfType<MapActionDialog>())
            if (!said->noSpeakerArrow) baker.names[tasks.back().second.ID].emplace_back(said->line, said->speaker);
    }
    NoteNeeds(chapter, needs, baker);
    CalculateHierarchy(tasks);
    std::vector<ITaskInfo> sorted;
    for (auto& [box, task] : tasks) {
        // What the task itself says goes first. Otherwise one with nothing after it waits for the
        // next day, and one with children doesn't.
        task.RequiresNextDay = requiresNextDay[task.ID].value_or(task.ChildTaskIds.empty());
        sorted.push_back(std::move(task));
    }
    return sorted;
}

// ActionType is written by the name of the enum's value, not by its number, so the file doesn't
// depend on how the values are numbered.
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

}  // namespace

// Gives nothing at all if the manifest, its people or the story's bundles are missing. A chapter
// that breaks a rule is logged, and the others are still baked.
std::map<std::string, Json> BakeStories(const map::BakedMaps& maps) {
    const auto manifest = Bundle::Open(Bundle::Packaged(content::BundleLocator::EmbeddedBundle));
    const auto people = manifest ? manifest->Load<DialogCharacterDatabase>("DialogCharacterDatabase") : nullptr;
    if (!people) return {};
    // Find gives one person for a name, so whoever is not the one it gives shares his name with
    // another.
    for (auto& one : people->characters)
        if (people->Find(one.Name) != &one)
            Log::Error("Story", "{}: two people are called '{}'",
                       map::PlaceOf(*manifest, manifestId, "DialogCharacterDatabase.json", one.Name), one.Name);
    Baker baker{{maps, *people}};
    // Starts with the clips that come with the maps; AddResidents adds those of the figures.
    baker.clips = maps.clips;
    AddWhoeverIsOnTheMap(*manifest, baker);
    Json tasks{Json::Array{}}, props{Json::Array{}};
    std::vector<ITaskInfo> mainTasks;
    std::map<std::string, Json::Array> chapters;          // the bundles of each storyline
    std::map<std::string, std::set<std::string>> inMaps;  // storylines by where they play
    const std::string folder = engine::Files::AssetFolder() + "/bundles";
    // A round of its own over all days, since the second round may reach a chosen scene before the
    // day that leads to it.
    for (auto& file : engine::Files::List(folder, "Story_*"))
        if (const auto day = Bundle::Open(folder + "/" + file)) AddAround(file.substr(0, file.rfind('.')), *day, baker);
    for (auto& file : engine::Files::List(folder, "Story_*")) {  // sorted, so in the order of their numbers
        const std::string name = file.substr(0, file.rfind('.'));
        const size_t last = name.rfind('_');
        // Skips the six characters of Story_ and divides at the last underscore: Story_Main_02
        // becomes Main and 2. So a storyline's name may have underscores itself.
        const StorylineChapter chapter{name.substr(6, last - 6), atoi(name.c_str() + last + 1)};
        auto& bundles = chapters[chapter.StorylineId];
        // Entered before the bundle is opened, so that one which fails still counts and the
        // chapters after it keep their numbers.
        bundles.push_back(name);
        auto bundle = Bundle::Open(folder + "/" + file);
        if (!bundle) continue;
        try {
            // Chapters count from 1, and each adds one bundle: if there are only 01 and 03, then
            // 03 is the second bundle and is refused.
            if (chapter.Chapter != static_cast<int>(bundles.size()))
                throw std::invalid_argument("a chapter before this one is missing");
            auto infos = TasksOf(*bundle, chapter, baker);
            if (infos.empty()) throw std::invalid_argument("a chapter needs tasks");
            for (auto& task : infos) {
                const bool isLast = &task == &infos.back();
                // In the main storyline each task but the last needs one that follows it.
                // Comparing addresses finds the last, so infos must not change during the loop.
                // Tasks appended before the exception stay in the databases.
                if (!isLast && task.ChildTaskIds.empty() && chapter.StorylineId == StorylineDatabase::Main)
                    throw std::invalid_argument(
                        fmt::format("nothing comes after '{}'; the chapter's last task must be "
                                    "as wide as the chapter",
                                    task.TemplateFileName));
                tasks.Append(AsJson(task));
                if (chapter.StorylineId == StorylineDatabase::Main) mainTasks.push_back(task);
                inMaps[task.MapId].insert(task.StorylineId);
                props.Append(baker.effects[task.ID]);
            }
        } catch (const std::invalid_argument& error) {
            Log::Error("Story", "{}: {}", name, error.what());
        }
    }
    if (chapters.empty()) return {};
    CheckArrivals(*manifest, baker);
    CheckPresence(mainTasks, baker);
    CheckChoices(tasks, chapters, baker);
    auto data = [&](const std::string& id) {
        // The list is in the order of the chapters, with chapter 1 at index 0. For a storyline
        // without bundles chapters[id] makes an empty list, so the main one may be missing.
        return Json(Json::Object{{"storylineId", id}, {"chapterAssetBundleIDs", chapters[id]}});
    };
    Json extra{Json::Array{}};
    for (auto& [id, bundles] : chapters)
        if (id != StorylineDatabase::Main) extra.Append(data(id));
    Json zones{Json::Array{}};
    // A storyline that plays on several maps is listed under each of them, and the set keeps it
    // from being listed twice under one.
    for (auto& [map, ids] : inMaps)
        zones.Append(Json::Object{{"MapId", map}, {"StorylineIds", Json::Array(ids.begin(), ids.end())}});
    return {
        {"TaskInfoDatabase.json", Json(Json::Object{{"class", "TaskInfoDatabase"}, {"tasks", tasks}})},
        {"ChapterNeedsDatabase.json", Json(Json::Object{{"class", "ChapterNeedsDatabase"}, {"chapters", baker.needs}})},
        {"RequiredDownloadsDatabase.json", Json(Json::Object{{"class", "RequiredDownloadsDatabase"},
                                                             {"assetsRequiredByChapters", baker.downloads},
                                                             {"areasRequiredByChapters", baker.areas}})},
        {"TaskPropInfoDatabase.json", Json(Json::Object{{"class", "TaskPropInfoDatabase"}, {"tasks", props}})},
        {"StorylineDatabase.json", Json(Json::Object{{"class", "StorylineDatabase"},
                                                     {"mainStorylineData", data(StorylineDatabase::Main)},
                                                     {"extraStorylineData", extra},
                                                     {"storylinesInZones", zones}})}};
}

}  // namespace story
