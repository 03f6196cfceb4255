#include "game/app/BootBase.h"

#include "engine/input/Input.h"
#include "engine/window/Window.h"
#include "game/composition/FoundationSystems.h"

namespace app {

void BootBase::Created() {
    InitializeCrashReporter();
    SetApplicationProperties();
    fiber.Start(Boot());
}

void BootBase::SetApplicationProperties() {
    engine::Window::KeepAwake(true);
    engine::Input::SetMultiTouch(false);
}

Routine<> BootBase::Boot() {
    co_await Frame{};  // the first scene is complete then
    co_await PreBoot();
    bootstrapper.AddComposerTypes(GetTypesToBoot());
    bootstrapper.AddComposerTypes({&TypeOf<ApplicationLifeCycleSystem>});
    ConfigureInjection(bootstrapper);
    SetApplicationProperties();  // PreBoot may have changed them
    bootstrapper.Boot([this](float progress) { OnBootProgress(progress); });

    auto& life = GetBuildResult<IApplicationLifeCycleEvents>();
    repository.emplace();
    co_await RegisterManagers(*repository, life);
    repository->SetupManagers();
    life.BootWasCompleted();
    ReportBootResult({life.DidCompleteBootstrappingPreviousSession()});
    BootCompleted();
}

}  // namespace app
