#include "game/liveops/ButtonRegistration.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/graphics/Device.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/foundation/FlowStack.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/foundation/Logging.h"
#include "game/ui/Element.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/ui/UICamera.h"
#include "game/views/UIController.h"
#include "game/views/ViewManager.h"

using namespace liveops;

namespace {

struct Transition : IFullScreenTransition {
    Routine<> TransitionOut() override { co_return; }
    Routine<> TransitionIn() override { co_return; }
    void FullyOut() override {}
};

struct Services {
    Transition transition;
    FullScreenManager screens{transition};
    views::UIViewManager manager;
    views::UIController views{manager, screens};
    MemoryString stored, version;
    ConfigurationService configuration{stored, version, 1, true};
    ButtonAreaSystem areas{.needs = {configuration, views}};
};

class ButtonAreasTest : public testing::Test {
protected:
    ButtonAreasTest() {
        engine::Clock::MakeVirtual();
        engine::Device::SetScreenSize({720, 1280});
        engine::Device::SetCurrent(std::make_unique<engine::RecordingDevice>());
        services.emplace();
    }
    ~ButtonAreasTest() override {
        services.reset();
        ui::UICamera::ResetState();
        engine::Scene::Clear();
        engine::Device::SetCurrent(nullptr);
    }

    Handle<Template> Button(const std::string& name, const std::string& id = {}) {
        auto& made = templates.emplace_back(Template::Make(name));
        made->Root().Add<ui::UIElement>().mSize = {50, 50};
        made->Root().Add<ButtonAreaButton>();
        if (!id.empty()) made->Root().Add<ButtonAreaExternallyConfiguredPriority>().id = id;
        return made.get();
    }
    // A view with one area, and what stands in it.
    views::UIView& Show(const std::string& category, Handle<Template> only = nullptr) {
        Object& object = Object::Create("View");
        object.SetActive(false);
        object.Add<ui::UIElement>().mSize = {640, 960};
        auto& view = object.Add<views::UIView>();
        Object& place = Object::Create("Area", &object);
        place.Add<ui::UIElement>().mSize = {100, 80};
        auto& area = place.Add<ButtonArea>();
        area.Category = category;
        area.Template = only;
        area.fitButtonSizeToArea = true;
        services->manager.ShowViewInstance(view);
        return view;
    }
    static std::string In(const views::UIView& view) {
        std::string names;
        for (auto& button : view.GetObject().FindChild("Area")->Children())
            if (!button->IsGone()) names += button->name.substr(0, button->name.find('(')) + " ";
        return names;
    }
    static void Frames(int count) {
        for (int i = 0; i < count; ++i) engine::Application::Step(1 / 60.f);
    }

    std::vector<std::unique_ptr<Template>> templates;
    std::optional<Services> services;
};

}  // namespace

TEST_F(ButtonAreasTest, AButtonIsInTheNewestAreaThatTakesIt) {
    auto& model = services->areas.model;
    std::string heard;
    auto callbacks = [&](std::string name) {
        return ButtonAreaModel::Callbacks{.Created = [&, name](auto&) { heard += "+" + name + " "; },
                                          .Destroyed = [&, name](auto&) { heard += "-" + name + " "; },
                                          .Clicked = [&, name] { heard += name + "! "; }};
    };
    const auto shop = Button("Shop"), gift = Button("Gift");
    model.RegisterButton("MapLeft", shop, callbacks("shop"));
    EXPECT_EQ(heard, "");
    auto& map = Show("MapLeft");
    EXPECT_EQ(In(map), "Shop ");
    auto& special = Show("", shop);  // wants this very button
    EXPECT_EQ(In(map) + "|" + In(special), "|Shop ");
    model.RegisterButton("MapLeft", gift, callbacks("gift"));  // shows at once
    EXPECT_EQ(In(map), "Gift ");

    auto button = services->areas.controller.GetButton<ButtonAreaButton>();
    ASSERT_TRUE(button);
    EXPECT_EQ(ui::GetElementSize(button->GetObject()), Vec2(100, 80));
    EXPECT_EQ(button->GetObject().layer, special.GetObject().layer);
    button->ButtonClicked();

    special.CloseImmediately();
    Frames(2);
    EXPECT_EQ(In(map), "Gift Shop ");
    model.UnregisterButton(*gift);
    EXPECT_EQ(In(map), "Shop ");
    map.CloseImmediately();
    Frames(2);
    EXPECT_EQ(heard, "+shop +gift shop! -gift -shop ");
    EXPECT_FALSE(services->areas.controller.GetButton<ButtonAreaButton>());
}

// As the map's buttons are while the story plays.
TEST_F(ButtonAreasTest, AHiddenViewTakesItsButtonsAlong) {
    std::string heard;
    services->areas.model.RegisterButton(
        "MapLeft", Button("Shop"),
        {.Created = [&](auto&) { heard += "+"; }, .Destroyed = [&](auto&) { heard += "-"; }});
    auto& map = Show("MapLeft");
    map.GetObject().SetActive(false);
    map.CloseImmediately();
    auto& next = Show("MapLeft");
    Frames(2);
    EXPECT_EQ(In(next), "Shop ");
    EXPECT_EQ(heard, "+-+");
}

#ifndef NDEBUG
TEST_F(ButtonAreasTest, AnAreaThatNoScreenHasIsToldInTheLog) {
    auto transport = std::make_shared<EngineDebugTransport>();
    Log::AddTransport(transport);
    std::string told;
    On written{engine::EngineLog::Written, [&](auto& entry) { told += entry.text; }};
    services->areas.model.RegisterButton("MapLeft", Button("Shop"), {});
    EXPECT_EQ(told, "");
    services->areas.model.RegisterButton("MapLfet", Button("Shop"), {});
    EXPECT_TRUE(told.contains("No screen has an area 'MapLfet' for Shop")) << told;
    Log::RemoveTransport(transport);
}
#endif

TEST_F(ButtonAreasTest, TheConfigurationOrdersACategory) {
    auto& model = services->areas.model;
    for (auto* name : {"A", "B", "C"}) model.RegisterButton("MapLeft", Button(name, name), {});
    model.RegisterButton("MapLeft", Button("Unnamed"), {});
    model.RegisterButton("Other", Button("O", "C"), {});
    services->configuration.Update(engine::Json::Parse(
        R"({"ButtonAreaCategoryConfig": {"buttonsPerAreaCategory": [{"category": "mapleft", "buttons": ["C", "X", "B"]}]}})"));
    EXPECT_EQ(In(Show("MapLeft")), "C B A Unnamed ");
}

TEST_F(ButtonAreasTest, AFeaturesButtonIsThereWhileItsConditionsHold) {
    std::string heard;
    struct Controller : IButtonAreaButtonController {
        explicit Controller(std::string& heard) : heard(heard) {}
        void Setup() override { heard += "setup "; }
        void HandleButtonClicked() override { heard += "clicked "; }
        void TearDown() override { heard += "torn down "; }
        std::string& heard;
    };
    bool isActive = true, isDownloaded = false;
    Event<> synced;
    ButtonCondition active{[&] { return isActive; }}, downloaded{[&] { return isDownloaded; }};
    downloaded.AskAgainAt(synced);
    FlowStack flows;
    NotificationBadges badges(services->configuration, services->manager, services->screens);
    ButtonAreaRegistration registration(services->areas.model, services->screens, flows, badges);
    const auto shop = Button("Shop");
    auto registrar = registration.Register(
        {"MapLeft", [&] { return shop; }, [&](auto&) { return std::make_unique<Controller>(heard); }},
        {&active, &downloaded});
    int asked = 0;
    On evaluated{registration.EvaluationRequested, [&] { ++asked; }};
    Fiber change(services->screens.ChangeToSameScreen());
    Frames(3);
    EXPECT_EQ(asked, 2) << "at the change, and each second";
    auto& map = Show("MapLeft");
    EXPECT_EQ(In(map), "");
    isDownloaded = true;
    synced.Raise();
    synced.Raise();
    EXPECT_EQ(In(map), "Shop ");
    isDownloaded = false;  // nobody tells
    Frames(61);
    EXPECT_EQ(In(map), "");
    isDownloaded = true;
    Frames(61);
    EXPECT_EQ(In(map), "Shop ");
    engine::Object& button = services->areas.controller.GetButton<ButtonAreaButton>()->GetObject();
    button.Get<ButtonAreaButton>()->ButtonClicked();
    isActive = false;
    active.Evaluate();
    EXPECT_FALSE(button.IsActive()) << "gone from sight before the frame's end";
    EXPECT_EQ(In(map), "");
    EXPECT_EQ(heard, "setup torn down setup clicked torn down ");
}

TEST_F(ButtonAreasTest, ABadgeThatIsOutOfSightJustChanges) {
    engine::Object& hidden = engine::Object::Create("Hidden");
    hidden.SetActive(false);
    auto& object = engine::Object::Create("Badge", &hidden);
    object.Add<ui::UISprite>();
    auto& badge = object.Add<NotificationBadgeVisuals>();
    badge.label = &engine::Object::Create("amount", &object).Add<ui::UILabel>();
    for (int number : {1, 3}) badge.Show(BadgeLook{.number = number}, true);
    EXPECT_EQ(badge.label->text, "3");
    hidden.DestroyNow();
}
