#include "game/home/MapButtons.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "game/economy/LivesViews.h"

namespace home {

using engine::Template;

void PlayLevelButtonAnimations::Initialize(const NextLevel& next, bool hardLevels) {
    const auto show = [](const Handle<Object>& visuals, bool shown) {
        if (visuals) visuals->SetActive(shown);
    };
    for (auto& one : difficultyVisuals) show(one.visuals, false);
    show(endOfContentVisuals, next.allLevelsCompleted);
    show(hlcVisuals, hardLevels);
    if (!next.allLevelsCompleted && !hardLevels && !difficultyVisuals.empty()) {
        auto own = std::ranges::find(difficultyVisuals, next.difficulty, &LevelDifficultyVisuals::difficulty);
        show((own == difficultyVisuals.end() ? difficultyVisuals.front() : *own).visuals, true);
    }
    if (levelLabel) levelLabel->SetText(next.allLevelsCompleted ? "" : std::to_string(next.number));
}

PlayButton::PlayButton(liveops::ButtonAreaModel& areas) {
    areas.RegisterButton(liveops::ButtonAreaCategory::MainLevel, engine::Resources::Load<Template>("PlayButton"),
                         {.Created =
                              [this](liveops::ButtonAreaButton& button) {
                                  look = button.GetObject().FindBelow<PlayLevelButtonAnimations>();
                                  Refresh();
                              },
                          .Clicked = [this] { Clicked(); }});
}

void PlayButton::Refresh() {
    if (look) look->Initialize(Next(), HardLevels());
}

void PlayButton::Clicked() {
    constexpr double apart = 0.5;  // seconds: a second press meant the first
    if (engine::Clock::Time() - lastPress < apart) return;
    lastPress = engine::Clock::Time();
    Pressed.Raise();
}

void ToggleButton::SetOn(bool on) {
    if (onPivot) onPivot->SetActive(on);
    if (offPivot) offPivot->SetActive(!on);
}

AudioButtons::AudioButtons(liveops::ButtonAreaModel& areas, audio::AudioToggle& toggle)
    : soundChanged(toggle.SoundChanged,
                   [&] {
                       if (sound) sound->SetOn(toggle.Sound());
                   }),
      musicChanged(toggle.MusicChanged, [&] {
          if (music) music->SetOn(toggle.Music());
      }) {
    auto add = [&](const char* path, Handle<ToggleButton>& button, auto isOn, auto press) {
        areas.RegisterButton(liveops::ButtonAreaCategory::None, engine::Resources::Load<Template>(path),
                             {.Created =
                                  [&button, isOn](liveops::ButtonAreaButton& made) {
                                      button = dynamic_cast<ToggleButton*>(&made);
                                      if (button) button->SetOn(isOn());
                                  },
                              .Clicked = press});
    };
    add(
        "Settings/SoundToggleButton", sound, [&toggle] { return toggle.Sound(); },
        [&toggle] { toggle.SetSound(!toggle.Sound()); });
    add(
        "Settings/MusicToggleButton", music, [&toggle] { return toggle.Music(); },
        [&toggle] { toggle.SetMusic(!toggle.Music()); });
}

SettingsButton::SettingsButton(liveops::ButtonAreaModel& areas, views::IViewPresentation& views, FlowStack& flows) {
    struct SettingsFlow : IFlow {
        explicit SettingsFlow(views::IViewPresentation& views) : views(views) {}
        Routine<> Run() override { co_await views.ShowViewAndWait(Create<views::UIView>("Settings/SettingsView")); }
        views::IViewPresentation& views;
    };
    areas.RegisterButton(liveops::ButtonAreaCategory::Settings,
                         engine::Resources::Load<Template>("Settings/SettingsButton"), {.Clicked = [&views, &flows] {
                             if (!flows.IsFlowInStack<SettingsFlow>())
                                 flows.Push(std::make_shared<SettingsFlow>(views));
                         }});
}

LivesButton::LivesButton(liveops::ButtonAreaModel& areas, views::IViewPresentation& views,
                         economy::ILivesManager& lives) {
    areas.RegisterButton(liveops::ButtonAreaCategory::Lives, engine::Resources::Load<Template>("Lives/LivesButton"),
                         {.Clicked = [this, &views, &lives] {
                             if (fiber.IsTerminated()) fiber.Start(economy::ShowLivesView(views, lives));
                         }});
}

}  // namespace home
