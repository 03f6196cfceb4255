#include "engine/base/Collections.h"
#include "game/app/Start.h"

#include <unistd.h>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/Console.h"
#include "engine/device/Phone.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/PictureFile.h"
#include "engine/input/Input.h"
#include "engine/scene/Application.h"
#include "engine/scene/Colliders.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/app/BootPresentation.h"
#include "game/app/ScreenTransition.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/home/MapButtons.h"
#include "game/tutorials/Tutorials.h"
#include "game/ui/Label.h"
#include "game/ui/UICamera.h"
#include "game/views/SharedViews.h"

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

    static void Begin() { Create("FirstScene"); }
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

TEST(SystemsTest, TheTableNamesClassesThatThereAre) {
    std::vector<std::string> names;
    for (auto& binding : bindings) {
        names.insert(names.end(), {binding.wanted, binding.source});
        if (binding.consumer != std::string("*")) names.push_back(binding.consumer);
    }
    for (auto& name : names) EXPECT_TRUE(Type::FindByName(name)) << name;
}

TEST(SystemsTest, TheTableHasNoRowWithoutWhichAllIsTheSame) {
    const DIContainer container;
    const auto wants = [](const Type& consumer, const Type& wanted) {
        return !consumer.Constructors().empty() &&
               engine::Contains(consumer.Constructors().front().parameters, &wanted, &engine::Parameter::type);
    };
    for (auto& row : bindings) {
        const Type &wanted = *Type::FindByName(row.wanted), *source = Type::FindByName(row.source);
        const bool isForAll = row.consumer == std::string("*");
        EXPECT_TRUE(isForAll || wants(*Type::FindByName(row.consumer), wanted))
            << row.consumer << " needs no " << row.wanted;
        const Type* usual = container.WhoGives(wanted);
        for (auto& other : bindings)
            if (!isForAll && other.consumer == std::string("*") && other.wanted == std::string(row.wanted))
                usual = Type::FindByName(other.source);
        EXPECT_TRUE(*row.parameter || source != usual)
            << row.consumer << " gets " << row.wanted << " from " << row.source << " anyway";
    }
}

TEST_F(StartTest, StartsWhateverIsStored) {
    MemoryStorage storage;
    Boot_DI::ApplyEditorConfiguration = [&](DIContainer& container) {
        container.ForAll().WhenInjecting<ILocalStorage>().UseObject<ILocalStorage>(&storage);
    };
    auto run = [&] {
        Begin();
        ASSERT_TRUE(Await<BootPresentationView>());
        Scene::Clear();
        Frames(2);
    };
    run();
    ASSERT_GE(storage.texts.size(), 3u);
    const auto sound = storage.texts;
    for (auto& [key, text] : storage.texts) text = text.substr(0, text.size() / 2);
    run();
    storage.texts = sound;
    for (auto& [key, text] : storage.texts) text = "[[7, {}], \"\"]";
    run();
    storage.texts = sound;
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() - 365 * 86'400'000ll);
    run();
    const std::string configuration = "ConfigurationPersistentConfiguration";
    EXPECT_EQ(storage.texts[configuration], sound.at(configuration)) << "a clock set back takes nothing away";
}

TEST_F(StartTest, EachCommandCanBeGiven) {
    Begin();
    ASSERT_TRUE(Await<BootPresentationView>());
    std::set<std::string_view> names, lists;
    for (auto* list : Type::FunctionsMarked("EnumValues")) lists.insert(list->Find("EnumValues")->Text());
    for (auto* command : Type::FunctionsMarked("Command")) {
        const auto name = command->Find("Command")->Text(0);
        for (auto& mark : command->marks) {
            if (mark.name == "Command")
                EXPECT_TRUE(names.insert(mark.Text(0)).second) << "There are two commands " << mark.Text(0);
            if (mark.name == "SchemaEnum")  // behind the parameter that it is for
                EXPECT_TRUE(lists.contains(mark.Text(1))) << name << " offers values of no list: " << mark.Text(1);
        }
        for (auto& parameter : command->parameters)
            if (parameter.type->GetKind() == Type::Kind::Class)
                EXPECT_TRUE(engine::Console::FindService(*parameter.type))
                    << name << " asks for a " << parameter.type->FullName() << ", which no line can say";
    }
    Scene::Clear();
    Frames(2);
}

TEST_F(StartTest, WhoseProgressCantBeReadIsTold) {
    struct BadStorage : MemoryStorage {
        StorageTrouble Trouble() const override { return StorageTrouble::Unread; }
    } storage;
    Boot_DI::ApplyEditorConfiguration = [&](DIContainer& container) {
        container.ForAll().WhenInjecting<ILocalStorage>().UseObject<ILocalStorage>(&storage);
    };
    Begin();
    auto* notice = Await<views::BasicDialogView>();
    ASSERT_TRUE(notice);
    EXPECT_EQ(notice->title->text, "Your progress can't be read");
    Scene::Clear();
    Frames(2);
}

TEST_F(StartTest, LeadsToTheMapAndItsButtons) {
    DIContainer* game = nullptr;
    Boot_DI::ApplyEditorConfiguration = [&](DIContainer& container) { game = &container; };
    Begin();
    Frames(4);
    EXPECT_TRUE(Scene::FindFirst<views::LoadingView>());
    auto* start = Await<BootPresentationView>();
    ASSERT_TRUE(start);
    game->Get<tutorials::Tutorials>().Allow(false);
    Frames(720);
    EXPECT_FALSE(Scene::FindFirst<views::LoadingView>());
    int squares = 0;
    for (auto& [picture, file] : engine::PictureFile::All()) {
        if (!std::isdigit(picture->name[0])) continue;  // of the ground, which are named by their places
        ++squares;
        EXPECT_LT(engine::Clock::Time() - file.expectedAt, 1) << picture->name;
    }
    EXPECT_GT(squares, 0) << "it waits behind the start screen";
    start->StartClicked.Raise();

    auto* map = Await<home::MainMapButtonsView>();
    ASSERT_TRUE(map);
    Frames(300);  // the story's first scene, which plays by itself
    EXPECT_TRUE(map->GetObject().FindBelow<home::PlayLevelButtonAnimations>());
    EXPECT_FALSE(Scene::FindFirst<BootPresentationView>());
    EXPECT_EQ(game->Get<views::UIViewManager>().FrontFill(), 0) << "the garden can be seen";

    // A second change of the screen, behind a loading screen that goes although the setting changes meanwhile.
    auto& transition = game->Get<ClientFullScreenTransition>();
    bool takesTaps = true;
    On changing = game->Get<FullScreenManager>().MidChange.Register([&](ChangeInfo) -> Routine<> {
        takesTaps = !ui::UICamera::InputDisabled();
        return {};
    });
    Fiber change(game->Get<FullScreenManager>().ChangeToSameScreen());
    Frames(19);
    engine::Device::SetScreenSize({1600, 900});
    Frames(1);
    auto* loading = Scene::FindFirst<LoadingScreenContentContainer>();
    ASSERT_TRUE(loading);
    const Vec2 covered = ui::GetElementSize(loading->GetObject().FindBelow<LoadingScreenBackground>()->GetObject());
    EXPECT_GE(covered.x, 2 * loading->loadingScreenCamera->orthographicSize * 1600 / 900 - 1);
    engine::Device::SetScreenSize({720, 1280});
    transition.UseSimpleLoadingScreen = [] { return true; };
    int frames = 20;
    for (; frames < 300 && !change.IsTerminated(); ++frames) Frames(1);
    EXPECT_LE(frames, 36) << "half a second, if nothing has to be fetched";
    EXPECT_FALSE(takesTaps) << "of buttons that he doesn't see yet";
    EXPECT_FALSE(Scene::FindFirst<LoadingScreenContentContainer>());

    // Further ones, each of which begins before the last is over.
    transition.UseSimpleLoadingScreen = [] { return false; };
    std::deque<Fiber> changes;
    for (int i = 0; i < 20; ++i) {
        changes.emplace_back(game->Get<FullScreenManager>().ChangeToSameScreen());
        Frames(7);
    }
    Frames(300);
    EXPECT_TRUE(std::ranges::all_of(changes, &Fiber::IsTerminated));
    EXPECT_FALSE(ui::UICamera::InputDisabled());
    EXPECT_FALSE(Scene::FindFirst<LoadingScreenContentContainer>());

    // The player has been in the phone's settings, and comes back.
    auto& locale = engine::Phone::Get().locale;
    const std::string usual = std::exchange(locale, "de_XX");
    Application::FocusChanged.Raise(true);
    Frames(300);
    auto* play = Scene::FindFirst<home::PlayLevelButtonAnimations>();
    EXPECT_EQ(play->GetObject().FindChild("label")->Get<ui::UILabel>()->text, "Spielen");
    locale = usual;

    Press(engine::Key::Escape);
    auto* question = Scene::FindFirst<home::QuitGameFromMapView>();
    ASSERT_TRUE(question);
    Press(engine::Key::Escape);  // closes it
    EXPECT_FALSE(Scene::FindFirst<home::QuitGameFromMapView>());
    EXPECT_FALSE(Application::IsQuitting());
}
