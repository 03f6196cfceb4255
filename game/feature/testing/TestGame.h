#pragma once

// The game for a test: its own systems and rules, but with storage in memory, without a window, on a virtual clock.
//
//     TestGame game;                                             // a new player, on 1 January 2026
//     auto& gift = game.Get<DailyGiftSystem>();                  // built now, with all that it needs
//     Fiber flow(gift.Show());
//     game.Frames(1);                                            // with the first frame the start is over
//     game.View<DailyGiftView>()->Taken.Raise();
//     game.Frames(200);
//     EXPECT_EQ(game.Get<economy::InventoryService>().Coins(), 10);
//
//     game.Configure(R"({"DailyGift": {"Enabled": true}})");     // as if the server had sent it
//     game.ShowMap();
//     game.Play("tap DailyGiftButton");                          // lines as in game/app/Script.h
//     game.WinLevel();                                           // the player's next one
//     game.Schedule({{.Id = "race-1", .Type = "race", .EndAt = game.Now() + 3600}});       // features that are on
//     game.Away(86'400);                                         // closed for a day: all references are new
//
// The service is a FakeBackend that knows nothing but this schedule; a test may give it further answers. Content that does not
// come with the game is there for the asking, unless engine/device/WebTrouble.h says otherwise.
//
// Only what a test asks for is built. What the game would end with, an exception that nobody catches, is thrown by
// Frames and fails the test.

#include "engine/scene/Object.h"
#include "game/foundation/Routine.h"

namespace backend {
class FakeBackend;
struct FeatureDTO;
}  // namespace backend
namespace composition {
class DIContainer;
}
namespace foundation {
class MemoryStorage;
}
namespace home {
class MainMapState;
}

namespace features {

class TestGame {
public:
    TestGame();
    ~TestGame();
    TestGame(const TestGame&) = delete;

    template <class T> T& Get() { return *static_cast<T*>(Resolve(engine::TypeOf<T>)); }
    void GetAll();  // as when the game starts

    void Frames(int count);
    void Seconds(float seconds) { Frames(static_cast<int>(std::ceil(seconds / frameTime))); }
    void Configure(const std::string& modules);
    void Play(const std::string& script);
    // What has begun goes on until its end, the others come up in their time. Without a start they have just begun. Their
    // records are in LiveContent.h.
    void Schedule(std::vector<backend::FeatureDTO> features);
    int64_t Now() const;            // seconds since 1970
    home::MainMapState& ShowMap();  // with buttons and pop-ups of the features that have been asked for
    void WinLevel();                // the next one, from the map and back to it
    // The next one, after a move; gives what reports say that he lost. One without a lesson, which would take the move.
    std::string LeaveLevel();
    // Whoever wants a certain board names its file, such as "039": others may come to lie before it.
    void ReachLevel(const std::string& file);  // it is the next one
    static int IndexOfLevel(const std::string& file);
    void Away(int64_t seconds);
    void Kill();  // and started again: only what was saved by now is there
    // The same in the middle of a frame, when this lay on the disk.
    void Kill(std::map<std::string, std::string> saved);

    // The topmost one, unless it is on its way out; none if it is not on screen.
    template <class T> Handle<T> View() {
        for (auto* view : OpenViews())
            if (T* found = view->Get<T>()) return found->IsClosing() ? nullptr : found;
        return nullptr;
    }
    // The same, once it is there.
    template <class T> T& Await() {
        for (int frame = 0; frame < 1200; ++frame, Frames(1))
            if (auto view = View<T>()) return *view;
        throw std::runtime_error(fmt::format("{} never came", engine::TypeOf<T>.Name()));
    }

    // As for players: what a feature throws switches it off. Otherwise it fails the test.
    void GuardFeatures();

private:
    struct Parts;
    const std::unique_ptr<Parts> parts;

public:
    MemoryStorage& storage;         // LocalStorageTestTypes.h
    backend::FakeBackend& backend;  // BackendTestTypes.h
    float frameTime = 1 / 60.f;     // seconds; who plays long stories may take larger steps

private:
    void* Resolve(const engine::Type& type);
    std::vector<engine::Object*> OpenViews();  // the topmost first
    void Start();
    void Stop();

    const std::string data;               // folder of what the phone remembers
    const std::shared_ptr<void> content;  // who hands out bundles
    std::unique_ptr<composition::DIContainer> container;
    bool hasStarted = false;
    std::string problem;
    On thrown;
};

}  // namespace features
