#include "game/app/Start.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Threads.h"
#include "engine/device/Plugin.h"
#include "engine/scene/Application.h"
#include "engine/window/Window.h"
#include "game/app/BootPresentation.h"
#include "game/cloud/CloudSynchronizer.h"
#include "game/composition/FoundationSystems.h"
#include "game/composition/LifeCycle.h"
#include "game/feature/BeforeStart.h"
#include "game/foundation/Constants.h"
#include "game/foundation/LineEnds.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/levelplay/Characters.h"
#include "game/levelplay/TestPlay.h"
#include "game/map/Locations.h"
#include "game/reports/CrashTelemetry.h"
#include "game/story/StoryMaps.h"
#include "game/ui/UICamera.h"

namespace app {

static const Category category = "Start";

// ---- Boot ----

void Boot_DI::Created() {
    InitializeCrashReporter();
    fiber.Start(Boot());
}

void Boot_DI::InitializeCrashReporter() {
    reports::TellOfCrashes("start", Constants::CRASH_TELEMETRY_APP_ID);
    exceptions = On(engine::EngineLog::Written, [](const engine::LogEntry& entry) {
        if (!reports::IsFatal(entry) || std::exchange(hasFailed, true)) return;
        reports::TellOfCrashes("exception", entry.text + "\n" + entry.stack);
        engine::MainThread::Post([] {  // the log drops what is written while it tells of an error
            Log::Info("CrashReporting", "ScriptExceptionObserver/OnScriptException");
            Log::Debug("CrashTelemetry", "Unhandled exception detected. Starting crash procedure.");
            reports::TellOfCrashes("message", "Notifying user about crash", "Info");
            engine::Window::ShowAlert(
                WithoutLineEnds(L::Get("Unexpected Error")),
                WithoutLineEnds(L::Get("Unfortunately an unexpected error occurred. The developers have been "
                                       "notified of the error. The game will now quit.")),
                L::Get("OK"));
            reports::TellOfCrashes("message", "User closed crash dialog", "Info");
            engine::Application::Quit();
        });
    });
}

Routine<> Boot_DI::Boot() {
    co_await Frame{};
    engine::Window::Hurry(2);  // what takes longer waits for others, such as a slow line
    container = std::make_unique<DIContainer>();
    ApplyAll(*container);
    if (ApplyEditorConfiguration) ApplyEditorConfiguration(*container);
    co_await ResolveObjects();
    co_await PostResolve();
    co_await LoadAssets();
    co_await BootCompleted();
    engine::Window::Hurry(0);
    container->Get<composition::ApplicationLifeCycleEvents>().BootWasCompleted();
    co_await StartGame();
}

Routine<> Boot_DI::ResolveObjects() {
    container->Resolve<reports::CrashTelemetrySystem>();
    container->Resolve<composition::LocalizationSystem>();
    ShowProgressView();
    co_await Frame{};
    co_await UpdateProgressView(0.1f);
    const auto systems = container->RemainingSystems();
    constexpr size_t steps = 12;
    for (size_t step = 1, i = 0; step <= steps; ++step) {
        for (; i < systems.size() * step / steps; ++i) container->Resolve(*systems[i]);
        co_await UpdateProgressView(0.1f + 0.05f * static_cast<float>(step));
    }
}

void Boot_DI::ShowProgressView() {
    if (loadingView) throw std::logic_error("Loading view already created");
    auto state = container->Resolve<views::UIViewManager>().ShowView<views::LoadingView>();
    loadingView = static_cast<views::LoadingView*>(state->View.Get());
}

Routine<> Boot_DI::UpdateProgressView(float progress) {
    if (loadingView) loadingView->SetProgress(progress);
    co_await Frame{};
}

Routine<> Boot_DI::PostResolve() { co_await UpdateProgressView(0.8f); }

Routine<> Boot_DI::LoadAssets() {
    co_await UpdateProgressView(0.85f);
    co_await container->Resolve<cloud::CloudSynchronizationController>().Initialize();
    co_await UpdateProgressView(0.9f);
    if (loadingView) {  // from here on it is about the map
        loadingView->SetLoadingText(L::Get("Tidying up rooms"));
        loadingView->SetProgress(0);
    }
    mainMapState = container->Resolve<home::MainMapStateFactory>().CreateState();
    const auto maps = container->Resolve<content::IVistelAssetLoader>().LoadAsset<map::MapsSetup>();
    const std::string last = story::MapOfLatestTask(
        container->Resolve<story::StorylineProgressionCollection>().GetMainStorylineProgression());
    const bool isThere = maps && maps->MapIDExists(last) &&  // nobody waits for a download before he can play
                         container->Resolve<map::IMapAreaDownloader>().IsAreaDownloaded({map::GroundOf(last), {}});
    co_await container->Resolve<map::MapLoader>().LoadMap(isThere ? last : map::MapsSetup::DefaultMapID);
    constexpr float mostSeconds = 5;
    co_await container->Get<map::Map>().WaitForAreas(mostSeconds, [this](float progress) {
        if (loadingView) loadingView->SetProgress(progress);
    });
}

Routine<> Boot_DI::BootCompleted() {
    co_await UpdateProgressView(1);
    try {
        throw std::runtime_error("Throwing exception to be caught in Boot");
    } catch (const std::exception&) {
        // A build that is stripped or linked wrongly would end here, and not at the player's first fault.
        engine::LogInfo("Boot exception caught correctly - the build is clean");
    }
    ui::UICamera::SortCamerasByDepth();
}

Routine<> Boot_DI::StartGame() {
    if (!TestedLevel.empty()) {
        if (loadingView) loadingView->Close();
        const levelplay::CharacterOnTrial characters(container->Resolve<levelplay::RpgModel>());  // chosen on the board
        co_await levelplay::TestLevelBoot::Logic(TestedLevel, container->Resolve<levelplay::PlayLevelFactory>(),
                                                 container->Resolve<views::IViewPresentation>());
        engine::Application::Quit();
        co_return;
    }
    auto& before = container->Resolve<features::BeforeStart>();
    co_await before.Update.InvokeAll();
    co_await before.Asked.InvokeAll();
    co_await container->Resolve<BootPresentation>().Run();
    container->Get<FlowStack>().Push(mainMapState);
}

}  // namespace app
