#include "game/home/MapButtons.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/scene/Template.h"
#include "game/economy/LivesViews.h"
#include "game/liveops/ButtonAreas.h"
#include "game/map/Locations.h"
#include "game/ui/Label.h"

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
                                  Presented.Raise(button.GetObject(), std::exchange(presented, Next()));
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

void BackToGardenButtonSystem::Register() {
    needs.areas.RegisterButton(liveops::ButtonAreaCategory::None,
                               engine::Resources::Load<Template>("VistelMap/BackToGardenButton"),
                               {.Created =
                                    [this](liveops::ButtonAreaButton& button) {
                                        live = button.GetObject();
                                        Refresh();
                                    },
                                .Clicked = [this] { needs.locations.SwitchLocation(map::MapsSetup::DefaultMapID); }});
    arrived = On(needs.loader.MapLoaded, [this](auto&) { Refresh(); });
}

void BackToGardenButtonSystem::Refresh() const {
    if (live) live->SetActive(!needs.locations.IsCurrentlyOnMainMap());
}

LivesButton::LivesButton(liveops::ButtonAreaModel& areas, views::IViewPresentation& views,
                         economy::ILivesManager& lives, economy::FreeLivesFlowRegistry& freeLives) {
    areas.RegisterButton(liveops::ButtonAreaCategory::Lives, engine::Resources::Load<Template>("Lives/LivesButton"),
                         {.Clicked = [this, &views, &lives, &freeLives] {
                             Clicked.Raise();
                             if (fiber.IsTerminated())
                                 fiber.Start(economy::ShowLivesView(views, lives, freeLives, true));
                         }});
}

}  // namespace home
