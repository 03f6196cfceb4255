#include "game/feature/testing/TestGame.h"

#include <unistd.h>

#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/device/Phone.h"
#include "engine/device/Plugin.h"
#include "engine/device/WebRequest.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Graphics.h"
#include "engine/input/Input.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/analytics/Analytics.h"
#include "game/app/Script.h"
#include "game/app/Systems.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/composition/Container.h"
#include "game/composition/LifeCycle.h"
#include "game/content/AssetBundleDownloader.h"
#include "game/content/BundleSystems.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/FeatureGuard.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/foundation/Shutdown.h"
#include "game/home/HomeScreen.h"
#include "game/home/MapIdle.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/Levels.h"
#include "game/liveops/FeatureManager.h"
#include "game/reports/LevelReports.h"
#include "game/ui/Button.h"
#include "game/ui/UICamera.h"
#include "game/views/ViewManager.h"

namespace features {

struct Cut : IFullScreenTransition {
    Routine<> TransitionOut() override { co_return; }
    Routine<> TransitionIn() override { co_return; }
    void FullyOut() override {}
};

struct TestGame::Parts {
    MemoryStorage storage;
    backend::FakeBackend backend;
    Cut transition;
    backend::TargetingParameters targeting;
    std::vector<backend::FeatureDTO> scheduled;
    std::vector<const engine::Type*> wanted;  // what the test has asked for

    Json AnswerFeatures(const Json& parameters) const;
};

static constexpr auto contentAddress = "https://content.garden";

static engine::WebAnswer HandOutBundle(const engine::WebQuestion& question) {
    const std::string name = question.path.substr(question.path.rfind('/'));
    const auto bytes = engine::Files::Read(engine::Files::AssetFolder() + "/fetched" + name);
    return bytes ? engine::WebAnswer{.body = *bytes} : engine::WebAnswer{404, {}, ""};
}

TestGame::TestGame()
    : parts(std::make_unique<Parts>()),
      storage(parts->storage),
      backend(parts->backend),
      data(fmt::format("{}/game-{}", std::filesystem::temp_directory_path().string(), getpid())),
      content(engine::WebRequest::Serve(contentAddress, HandOutBundle)),
      thrown(engine::EngineLog::Written, [this](const engine::LogEntry& entry) {
          if (entry.type == engine::LogType::Exception && problem.empty()) problem = entry.text;
      }) {
    engine::Files::SetDataFolder(data);
    engine::Clock::MakeVirtual();
    engine::GlobalRandom::Seed(1);
    FeatureGuard::ThrowsOn = true;
    engine::Input::Reset();
    engine::Plugin::ResetScripts();
    engine::Plugin::ClearRecord();
    engine::Device::SetScreenSize({720, 1280});
    auto device = std::make_unique<engine::RecordingDevice>();
    device->keeps = false;
    engine::Device::SetCurrent(std::move(device));
    engine::Device::IsScreenSeen = false;
    backend.answers[backend::FeaturesGet.path] = [this](const Json& parameters) {
        return parts->AnswerFeatures(parameters);
    };
    Start();
}

TestGame::~TestGame() {
    Stop();
    engine::Application::SetFocus(true);  // whatever has covered it
    engine::Plugin::ForgetCalls();
    engine::Device::SetCurrent(nullptr);
    engine::Device::IsScreenSeen = true;
    FeatureGuard::ThrowsOn = false;
    engine::Phone::Replace();
    engine::Files::SetDataFolder("");
    std::filesystem::remove_all(data);
}

void TestGame::Start() {
    container = std::make_unique<composition::DIContainer>();
    parts->targeting = {};  // the former run's systems are gone
    app::ApplyAll(*container);
    container->ForAll().WhenInjecting<ILocalStorage>().UseObject<ILocalStorage>(&storage);
    container->ForAll().WhenInjecting<IFullScreenTransition>().UseObject<IFullScreenTransition>(&parts->transition);
    container->ForAll().WhenInjecting<backend::Backend>().UseObject<backend::Backend>(&backend);
    container->ForAll().WhenInjecting<backend::TargetingParameters>().UseObject(&parts->targeting);
    container->For<content::AutomaticAssetBundlesSystem>()
        .WhenInjecting<content::AutomaticAssetBundlesParameters>()
        .UseObject(content::AutomaticAssetBundlesParameters{contentAddress, "garden"});
    hasStarted = false;
}

void TestGame::Stop() {
    engine::Application::Quitting.Raise();
    if (auto* flows = container->Find<FlowStack>()) flows->TerminateAll();
    TerminateAllFibers();
    engine::Scene::Clear();
    container.reset();
    ui::UICamera::ResetState();
    ui::UIButton::LastActivatedMethod.clear();
    // The next run's systems introduce themselves anew.
    auto answers = std::move(backend.answers);
    auto otherwise = std::move(backend.otherwise);
    auto asked = std::move(backend.asked);
    std::destroy_at(&backend);
    std::construct_at(&backend)->answers = std::move(answers);
    backend.otherwise = std::move(otherwise);
    backend.asked = std::move(asked);
}

void* TestGame::Resolve(const engine::Type& type) {
    if (!Contains(parts->wanted, &type)) parts->wanted.push_back(&type);
    if (void* found = container->Resolve(type)) return found;
    throw std::runtime_error(fmt::format("There is no {}", type.Name()));
}
void TestGame::GetAll() { container->ResolveRemainingSystems(); }

std::vector<engine::Object*> TestGame::OpenViews() {
    std::vector<engine::Object*> views;
    for (auto& layer : Get<views::UIViewManager>().Layers() | std::views::reverse)
        if (layer->View) views.push_back(&layer->View->GetObject());
    return views;
}

void TestGame::Frames(int count) {
    if (!std::exchange(hasStarted, true)) {
        for (auto* type : std::vector(parts->wanted)) Resolve(*type);  // as before it was closed
        Get<composition::ApplicationLifeCycleEvents>().BootWasCompleted();
    }
    while (count-- > 0) {
        engine::Application::Step(frameTime);
        if (!problem.empty()) throw std::runtime_error(std::exchange(problem, {}));
    }
}

void TestGame::Configure(const std::string& modules) {
    Get<ConfigurationService>().Update(engine::Json::Parse(modules));
}

int64_t TestGame::Now() const { return engine::Clock::UtcMilliseconds() / 1000; }

void TestGame::Schedule(std::vector<backend::FeatureDTO> features) {
    for (auto& feature : features) {
        if (feature.StartAt == 0) feature.StartAt = Now() - 1;
        if (feature.MetaVersion == 0) feature.MetaVersion = 1;
        if (feature.Meta.IsNull()) feature.Meta = Json::Object{};
    }
    parts->scheduled = std::move(features);
    Frames(1);
    for (auto& feature : parts->scheduled)
        if (!Get<liveops::FeatureManager>().FindHandler(feature.Type))
            engine::LogWarning("Nobody here is a feature '{}': is it spelt so, and did the test Get it?", feature.Type);
    Get<liveops::FeatureManager>().UpdateFeatureLists();
    Frames(3);
}

Json TestGame::Parts::AnswerFeatures(const Json& parameters) const {
    const int64_t now = engine::Clock::UtcMilliseconds() / 1000;
    backend::FeaturesGetResultV2 answer;
    for (auto& feature : scheduled) {
        auto& list = feature.StartAt > now                               ? answer.Upcoming
                     : feature.EndAt > 0 && feature.EndAt <= now         ? answer.Unavailable
                     : !parameters["acceptedVersions"].Has(feature.Type) ? answer.Unsupported
                                                                         : answer.Available;
        if (!Contains(parameters["ended"].Items(), Json(feature.Id))) list.push_back(feature);
    }
    Json json = JsonSerializer::ToJson(answer);
    json["time"] = now;
    return json;
}

void TestGame::Play(const std::string& text) {
    auto script = app::Script::Read(text);
    while (script.BeforeFrame()) {
        Frames(1);
        script.AfterFrame();
    }
    if (script.HasFailed()) throw std::runtime_error(script.Complaint());
}

home::MainMapState& TestGame::ShowMap() {
    if (!hasStarted) Frames(1);
    auto& flows = Get<FlowStack>();
    if (auto map = flows.Find<home::MainMapState>()) return *map;
    Get<home::MapIdleHandler>();
    auto map = Get<home::MainMapStateFactory>().CreateState();
    flows.Push(map);
    while (!map->IsMapIdle()) Frames(1);
    return *map;
}

int TestGame::IndexOfLevel(const std::string& file) {
    const auto& levels = levelplay::LevelDatabaseCollection::Get("Main").levelStubs;
    const auto found = std::ranges::find(levels, file, &levelplay::LevelStub::AssetName);
    if (found == levels.end()) throw std::runtime_error(fmt::format("There is no level {}", file));
    return static_cast<int>(found - levels.begin());
}

void TestGame::ReachLevel(const std::string& file) {
    Get<levelplay::MainLevelsManager>().SetCurrentLevel(IndexOfLevel(file));
}

void TestGame::WinLevel() {
    ShowMap();
    Get<levelplay::LevelFlows>().StartNextLevelFlow();
    Play(
        "until LevelStartView\ntap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2\nwin\n"
        "until LevelCompletedView\nwait 3\ntap LevelCompletedView(Clone)/touch\nuntil MainMapButtonsView\nwait 2");
}

std::string TestGame::LeaveLevel() {
    Get<reports::LevelReports>();
    Get<levelplay::LevelFlows>().StartNextLevelFlow();
    Play(
        "tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 5\nmove\nwait 2\ntap pause\n"
        "tap LevelPauseView(Clone)/panel/leave\ntap AbandonLevelView(Clone)/panel/leave\n"
        "until MainMapButtonsView\nwait 2");
    const auto* report = Get<analytics::Analytics>().Last("reactOnConsequenceView");  // none: it cost nothing
    return report ? (*report)["ConsequenceInfo"].Text() : "";
}

void TestGame::Away(int64_t seconds) {
    Frames(1);  // what it saves at the end of a frame
    Stop();
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + seconds * 1000);
    Start();
}

void TestGame::GuardFeatures() { FeatureGuard::ThrowsOn = false; }
void TestGame::Kill() { Kill(storage.texts); }

void TestGame::Kill(std::map<std::string, std::string> saved) {
    Stop();
    storage.texts = std::move(saved);
    Start();
}

}  // namespace features
