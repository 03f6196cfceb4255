#pragma once

// Starts a small program that lists its systems itself and needs no container; the game's own start is in Start.h. Put
// a component derived from this into the first scene:
//
//     class COMPONENT() ViewerBoot : public BootBase {
//         std::vector<const Type*> GetTypesToBoot() override { return {&TypeOf<StorageSystem>, &TypeOf<ViewerSystem>}; }
//         Routine<> RegisterManagers(ManagerRepository&, IApplicationLifeCycleEvents&) override {
//             RegisterInRepository<IViewer>();              // from now on ManagerRepository::Get<IViewer>() answers
//             co_return;
//         }
//         void BootCompleted() override { … }
//         …
//     };

#include "engine/scene/Component.h"
#include "game/composition/AutomaticBootstrapper.h"
#include "game/composition/Managers.h"
#include "game/foundation/Routine.h"
#include "game/foundation/Schema.h"

namespace app {

using namespace composition;

struct EVENT("bootResult") DESCRIPTION("This is sent every time boot completes") BootResultEvent {
    DESCRIPTION("Was the previous session of the game booted successfully, or was the boot flow terminated.")
    REQUIRED bool DidCompleteBootstrappingPreviousSession = false;
};

// The functions stand in the order in which they are called.
class BootBase : public engine::Component {
protected:
    void Created() override;

    virtual void InitializeCrashReporter() = 0;
    virtual void SetApplicationProperties();  // the screen never sleeps, and only the first finger counts
    virtual Routine<> PreBoot() { co_return; }

    virtual std::vector<const Type*> GetTypesToBoot() = 0;      // the life cycle's system is added to them
    virtual void ConfigureInjection(AutomaticBootstrapper&) {}  // rules, and objects that are there already
    virtual void OnBootProgress(float /*progress*/) {}
    virtual Routine<> RegisterManagers(ManagerRepository& repository, IApplicationLifeCycleEvents& life) = 0;
    virtual void ReportBootResult(const BootResultEvent& event) = 0;  // to the program's analytics
    virtual void BootCompleted() = 0;

    template <class T> T& GetBuildResult() const { return bootstrapper.GetBuildResult<T>(); }
    // Under T, and under the object's own class, also if it was built as an interface.
    template <class T> void RegisterInRepository() {
        auto [type, object] = bootstrapper.GetOnlyBuildResult(TypeOf<T>);
        T& manager = repository->Register(*static_cast<T*>(type->Cast(object, TypeOf<T>)));
        if constexpr (std::is_polymorphic_v<T>)
            if (const Type& own = Type::Of(manager); own.IsKnown()) {
                type = &own;
                object = Type::Whole(manager);
            }
        if (!repository->Has(*type)) repository->Register(*type, object);
    }

private:
    Routine<> Boot();

    AutomaticBootstrapper bootstrapper;
    std::optional<ManagerRepository> repository;
    Fiber fiber;
};

}  // namespace app
