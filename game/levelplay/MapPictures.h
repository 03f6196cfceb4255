#pragma once

// What the map shows leaves memory while the player is in a level. It comes back while he sees how the level ended, or looks at
// the pause menu, by which he may leave: so he need not wait for it afterwards.

#include "game/composition/ComponentLifecycle.h"
#include "game/composition/SystemComposer.h"
#include "game/home/HomeScreen.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/PlayLevel.h"

namespace engine {
class Texture;
}

namespace levelplay {

struct MapPictures : composition::SystemComposer {
    struct Needs {
        home::MainMapStateFactory& maps;
        LevelResults& results;
    } needs;
    std::vector<Handle<engine::Texture>> shown{};  // as the map was left
    double expectedUntil = 0;
    On left{};
    On created{needs.maps.StateCreated,
               [this](auto& map) { left = On(map.MainScreenLost, [this] { shown = ShownNow(); }); }};
    On decided{needs.results.LevelDecided, [this](auto&) { Expect(); }};
    composition::OnComponent<LevelPauseView> paused{composition::Timing::Created, [this](auto&) { Expect(); }};
    On frame{};

    static std::vector<Handle<engine::Texture>> ShownNow();
    void Expect();
};

}  // namespace levelplay
