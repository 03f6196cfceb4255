#include "game/devtools/Commands.h"

#include "engine/assets/Resources.h"
#include "engine/device/Console.h"
#include "engine/scene/Colliders.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/economy/Inventory.h"
#include "game/foundation/Logging.h"
#include "game/levelplay/Levels.h"
#include "game/levelplay/Tutorial.h"
#include "game/map/MapCamera.h"
#include "game/performance/Overlay.h"
#include "game/persistence/TimeTracker.h"
#include "game/tutorials/Tutorials.h"
#include "game/views/ViewManager.h"

namespace devtools {

using economy::InventoryItem;
using engine::Console;

static const Category category = "TimeChecker";

// ---- What the player has ----

std::vector<std::string> Amounts() { return {"1", "10", "100", "1000"}; }
std::vector<std::string> UnlimitedBoosters() {
    std::vector<std::string> ids = economy::InventoryItemIds();
    std::erase_if(ids, [](auto& id) { return !id.contains("_Unlim"); });
    return ids;
}

std::string GiveItem(InventoryService& inventory, const std::string& itemType, int amount) {
    return economy::ChangeItem(inventory, itemType, amount);
}
std::string DepleteItem(InventoryService& inventory, const std::string& itemType) {
    return economy::ChangeItem(inventory, itemType, -inventory.GetAmount(itemType));
}
std::string AddUnlimitedBooster(UnlimitedItemsService& items, const std::string& boosterType, int seconds) {
    items.Add(boosterType, seconds, "Console");
    return fmt::format("{} s are left", items.GetTimeLeft(boosterType));
}
std::string AddUnlimitedLives(UnlimitedItemsService& items, int seconds) {
    return AddUnlimitedBooster(items, InventoryItem::UnlimitedLives, seconds);
}
void ClearUnlimitedBooster(persistence::TimeTracker& timers, const std::string& boosterType) {
    timers.RemoveTimer(boosterType + "_TimeStamp");
}
void ClearUnlimitedLives(persistence::TimeTracker& timers) {
    ClearUnlimitedBooster(timers, InventoryItem::UnlimitedLives);
}

// ---- Where he is ----

void GoToLevelNumber(levelplay::MainLevelsManager& levels, levelplay::BoosterModel& boosters,
                     levelplay::BoosterUnlockModel& unlocks, int levelNumber) {
    levels.SetCurrentLevel(levelNumber - 1);
    for (auto& booster : boosters.Boosters()) unlocks.SetFreeBoostersGranted(*booster);
}

std::string GoToDay(story::StoryProgressCheater& story, int dayNumber) { return story::GoToStory(story, dayNumber); }

std::string SkipIntro(levelplay::MainLevelsManager& levels, story::StorylineProgressionCollection& storylines,
                      InventoryService& inventory, tutorials::Tutorials& tutorials) {
    tutorials.PutAway();  // it tells of the first star
    levels.SetCurrentLevel(std::max(levels.CurrentLevel(), 2));
    auto& main = storylines.GetMainStorylineProgression();
    while (auto* intro = main.GetFirstPendingIntroTask()) main.CompleteTask(*intro);
    for (auto* camera : engine::Scene::FindAll<map::MapCamera>()) {
        camera->ResetPersistedLocationValuesForMap(map::MapsSetup::DefaultMapID);
        camera->Reset();
    }
    return economy::ChangeItem(inventory, InventoryItem::Star, 100);
}

void EnablePlacements(liveops::Placements& placements, bool enable) {
    liveops::ChoosePopUps(placements, enable ? "all" : "none");
}
void EnableTutorials(tutorials::Tutorials& tutorials, bool enable) { tutorials.Allow(enable); }

CheatSettingsPrefs CheatSettings::Now() const {
    return {tutorials::AreTutorialsAllowed(), levelplay::AreGameboardTutorialsEnabled(),
            needs.placements.only != "none", latest.RememberChoices};
}
void CheatSettings::Apply() const {
    if (!latest.RememberChoices) return;
    levelplay::EnableGameboardTutorials(latest.GameboardTutorialsEnabled);
    EnablePlacements(needs.placements, latest.PlacementsEnabled);
}
void CheatSettings::Keep() {
    if (!latest.RememberChoices || latest == Now()) return;
    latest = Now();
    stored.Save(latest);
}
void CheatSettings::Remember(bool remember) {
    latest.RememberChoices = remember;
    latest = Now();
    stored.Save(latest);
}
void RememberChoices(CheatSettings& settings, bool remember) { settings.Remember(remember); }

void DeveloperView::Setup(const CheatSettingsPrefs& now) {
    const auto setUp = [this](views::AnimatedButton& toggle, bool isOn, const char* command) {
        toggle.SetIsOn(isOn);
        clicks.emplace_back(toggle.Switched, [command](bool on) { Console::Run(fmt::format("{} {}", command, on)); });
    };
    setUp(*placementsToggle, now.PlacementsEnabled, "EnablePlacements");
    setUp(*viewTutorialsToggle, now.ViewTutorialsEnabled, "EnableTutorials");
    setUp(*gameboardTutorialsToggle, now.GameboardTutorialsEnabled, "EnableGameboardTutorials");
    setUp(*rememberChoicesToggle, now.RememberChoices, "RememberChoices");
    clicks.emplace_back(startAfterIntroToggle->Switched, [](bool on) {
        if (on) Console::Run("SkipIntro");
    });
    clicks.emplace_back(ResetClicked, [] { Console::Run("ResetPreferences"); });
    clicks.emplace_back(CloseClicked, [this] { Close(); });
}

void ShowDeveloperView(views::UIViewManager& views, const CheatSettings& settings) {
    if (views.FindView<DeveloperView>()) return;
    auto& view = engine::Resources::Load<engine::Template>("Devtools/DeveloperView")->Create<DeveloperView>();
    view.Setup(settings.Now());
    views.ShowViewInstance(view);
}

// Whatever is saved while the game closes goes too.
void ResetPreferences(persistence::Preferences& preferences) {
    static const On closed{engine::Application::Quitting, [&preferences] {
                               preferences.DeleteAll();
                               preferences.Flush();
                           }};
    engine::Application::Quit();
}

std::string ListLevels(const std::string& word) {
    const auto& database = levelplay::LevelDatabaseCollection::Get("Main");
    std::string text = "Level Testing (Main)\n";
    for (int i = 0; i < static_cast<int>(database.levelStubs.size()); ++i) {
        const levelplay::LevelProxy level("Main", i);
        const std::string line = fmt::format("{:>4}  {:<20}  {}\n", level.HumanNumber(), level.LevelAssetName(),
                                             levelplay::ToString(level.Difficulty()));
        if (line.contains(word)) text += line;
    }
    return text;
}

// ---- Any method ----

std::string ExecuteMethod(const std::string& nameSpace, const std::string& typeName, const std::string& methodName) {
    std::vector<const engine::Type*> types;
    for (auto* type : engine::Type::All())
        if (type->Name() == typeName && (nameSpace == "null" || type->Namespace() == nameSpace)) types.push_back(type);
    if (types.size() != 1)
        throw std::invalid_argument(types.empty() ? "Found no matching types" : "Found more than one matching type");
    const engine::Function* method = nullptr;
    for (auto& one : types[0]->Functions()) {
        if (one.name != methodName) continue;
        if (method) throw std::invalid_argument("Found more than one matching method");
        method = &one;
    }
    if (!method) throw std::invalid_argument("Found no matching method");
    if (!method->parameters.empty()) throw std::invalid_argument("Method takes parameters, this is not supported");
    const bool isStatic = method->Find("Static");
    if (!isStatic && types[0]->Is(engine::TypeOf<engine::Component>))
        throw std::invalid_argument("Method belongs to a component, which is nothing without its object");
    if (!isStatic && !types[0]->CanCreate())
        throw std::invalid_argument("Found no parameterless constructor for method's declaring type");
    const auto object = isStatic ? nullptr : types[0]->Create();
    const auto result = method->result->CanCreate() ? method->result->Create() : nullptr;
    method->call(object.get(), nullptr, result.get());
    const std::string answer = result ? "Result: " + engine::ValueText(*method->result, result.get()) : "No result";
    if (result)
        Log::Debug("Reflection", "{}", answer);
    else
        Log::Info("Reflection", "{}", answer);
    return answer;
}

// ---- Clocks ----

void TimeChecker::Compare(int64_t time) {
    serverTime = time;
    offset = engine::DateTime::UtcNow().ToUnix() - static_cast<double>(time);
    constexpr double most = 60;
    const bool isOffNow = std::abs(offset) > most;
    if (std::exchange(isOff, isOffNow) == isOffNow) return;
    const std::string text = isOff ? DescribeTimeOffset(*this) : "";
    if (isOff) Log::Warning(category, "{}", text);
    if (auto* overlay = performance::FPSOverlay::instance) overlay->SetInfoText(text, {1, 0, 0, 1});
}

std::string FormatTime(double seconds) {
    const double length = std::abs(seconds);
    std::string text = fmt::format("{} ms", static_cast<int64_t>(length * 1000));
    for (auto [unit, name] : {std::pair{1, " sec(s)"}, {60, " min(s)"}, {3600, " hour(s)"}, {86'400, " day(s)"}})
        if (length >= unit) text = fmt::format("{}{}", static_cast<int64_t>(length) / unit, name);
    return (seconds < 0 ? "-" : "") + text;
}

std::string DescribeTimeOffset(TimeChecker& checker) {
    if (!checker.serverTime) return "The service has not answered yet";
    const auto time = engine::DateTime::FromUnix(static_cast<double>(*checker.serverTime));
    return fmt::format("Offset: {} - (Server Time: {} UTC)", FormatTime(checker.offset),
                       time.Format("yyyy-MM-dd HH:mm"));
}

}  // namespace devtools
