#include "game/app/Start.h"

#include <unistd.h>

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/app/BootPresentation.h"
#include "game/home/MapButtons.h"

using namespace app;
using engine::Application;
using engine::Scene;

namespace {

// The whole game, from its first scene on, with all the systems that there are.
class StartTest : public testing::Test {
protected:
    StartTest() {
        engine::Clock::MakeVirtual();
        engine::Files::SetDataFolder(data);
        engine::Input::Reset();
        engine::Device::SetScreenSize({720, 1280});
        engine::Device::SetCurrent(std::make_unique<engine::RecordingDevice>());
    }
    ~StartTest() override {
        Boot_DI::ApplyEditorConfiguration = nullptr;
        Scene::Clear();
        ui::UICamera::ResetState();
        engine::Device::SetCurrent(nullptr);
        engine::Files::Delete(data);
        engine::Files::SetDataFolder("");
    }
    const std::string data = fmt::format("{}/garden-{}", testing::TempDir(), getpid());

    static void Begin() { engine::Resources::Load<engine::Template>("FirstScene")->Create(); }
    static void Frames(int count) {
        for (int i = 0; i < count; ++i) Application::Step(1 / 60.f);
    }
    template <class T> static T* Await() {
        for (int i = 0; i < 600; ++i) {
            Frames(1);
            auto found = Scene::FindAll<T>();
            if (!found.empty() && !ui::UICamera::InputDisabled()) return found.back();
        }
        return nullptr;
    }
    static void Press(engine::Key key) {
        engine::Input::KeyChanged(key, true);
        Frames(1);
        engine::Input::KeyChanged(key, false);
        Frames(30);
    }

    On thrown{engine::EngineLog::Written, [](const engine::LogEntry& entry) {
                  if (entry.type == engine::LogType::Exception) ADD_FAILURE() << entry.text;
              }};
};

}  // namespace

TEST_F(StartTest, LeadsToTheMapAndItsButtons) {
    Begin();
    Frames(4);
    EXPECT_TRUE(Scene::FindFirst<LoadingView>());
    auto* start = Await<BootPresentationView>();
    ASSERT_TRUE(start);
    Frames(30);
    EXPECT_FALSE(Scene::FindFirst<LoadingView>());
    start->StartClicked.Raise();

    auto* map = Await<home::MainMapButtonsView>();
    ASSERT_TRUE(map);
    Frames(60);
    EXPECT_TRUE(map->GetObject().FindBelow<home::PlayLevelButtonAnimations>());
    EXPECT_FALSE(Scene::FindFirst<BootPresentationView>());

    Press(engine::Key::Escape);
    auto* question = Scene::FindFirst<home::QuitGameFromMapView>();
    ASSERT_TRUE(question);
    Press(engine::Key::Escape);  // closes it
    EXPECT_FALSE(Scene::FindFirst<home::QuitGameFromMapView>());
    EXPECT_FALSE(Application::IsQuitting());
}
