#pragma once

// How the game starts. Read this first.
//
// The first scene holds one Boot_DI. It makes the container, builds all systems in their order behind the loading bar
// (Systems.h), loads the map, waits for the start button (BootPresentation.h) and pushes the map as the root flow.
//
// An exception that nobody catches, now or later, is told to the player, and the game quits.

#include "game/app/Systems.h"
#include "game/foundation/Routine.h"
#include "game/home/HomeScreen.h"
#include "game/views/LoadingView.h"

namespace app {

class COMPONENT() Boot_DI : public engine::Component {
public:
    // Rules of a tool or a test, after all others.
    static inline std::function<void(DIContainer&)> ApplyEditorConfiguration;

    // The file of a level that is played in place of the game, until the player leaves it.
    static inline std::string TestedLevel;

    static bool HasFailed() { return hasFailed; }  // the game quits because of an exception

protected:
    void Created() override;

private:
    void InitializeCrashReporter();
    Routine<> Boot();
    Routine<> ResolveObjects();
    Routine<> PostResolve();
    Routine<> LoadAssets();
    Routine<> BootCompleted();
    Routine<> StartGame();
    void ShowProgressView();
    Routine<> UpdateProgressView(float progress);

    static inline bool hasFailed = false;
    On exceptions;
    std::unique_ptr<DIContainer> container;
    Handle<views::LoadingView> loadingView;
    std::shared_ptr<home::MainMapState> mainMapState;
    Fiber fiber;
};

}  // namespace app
