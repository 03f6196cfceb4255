#include "game/match3/effects/spare/PieceFigure.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "game/match3/Clicks.h"
#include "game/match3/Collectables.h"
#include "game/match3/ColorChangers.h"
#include "game/match3/Goals.h"
#include "game/match3/Health.h"
#include "game/match3/effects/EffectPool.h"
#include "game/match3/visual/VisualGravity.h"

namespace match3 {

void PieceFigure::Create(Entity& piece) {
    if (restsBehindNeighbour > 0) KeepInStep();
    ShowFigure(piece.HasComponent<Colorable>());
    const bool isGoal = piece.HasComponent<CollectGoal>();  // it only stands there
    if (isGoal)
        figure->ShowEnd("Created");
    else
        figure->React("Created");
    if (auto* colorable = piece.GetComponent<Colorable>()) {
        ShowColor(static_cast<int>(colorable->Color()));
        Follow(colorable->ColorChanged, [this, colorable] { ShowColor(static_cast<int>(colorable->Color())); });
    }
    if (auto* colorer = piece.GetComponent<HittableColorer>())
        React(colorer->Colored, [this](Colorable& colored) {
            Run([this, color = static_cast<int>(colored.Color())] {
                ShowFigure(true);
                ShowColor(color);
                figure->React("Colored", color);
            });
        });
    hitpoints = -1;
    if (auto* health = piece.GetComponent<Health>()) {
        figure->ShowEnd("Health", hitpoints = health->Hitpoints());
        // What it is given as it is made, it has had all along.
        React(health->HealthChanged, [this, madeIn = engine::Clock::FrameCount()](Health& changed) {
            hitpoints = changed.Hitpoints();
            if (engine::Clock::FrameCount() == madeIn)
                figure->ShowEnd("Health", hitpoints);
            else
                Tell("Health", hitpoints);
        });
    }
    if (auto* rotatable = piece.GetComponent<Rotatable>()) {
        figure->React("Direction", static_cast<int>(rotatable->Direction()));
        React(rotatable->DirectionChanged,
              [this, rotatable] { Tell("Direction", static_cast<int>(rotatable->Direction())); });
    }
    if (auto* counter = piece.GetComponent<Counter>()) {
        figure->ShowEnd("Counter", counter->CurrentCount());
        React(counter->CounterChanged, [this](Counter& changed) { Tell("Counter", changed.CurrentCount()); });
    }
    if (auto* focus = piece.GetComponent<InitialFocus>()) {
        Tell("Focus", focus->FocusOnBoardInitialization());
        React(focus->FocusChanged, [this](bool isFocused) { Tell("Focus", isFocused); });
    }
    if (auto* gatherer = piece.GetComponent<Gatherer>()) React(gatherer->OnHitted, [this] { Tell("Gathered", -1); });
    if (auto* landable = visualEntity->GetComponent<GravityLandable>())
        React(landable->Landed, [this] { Tell("Landed", -1); });
    if (auto* beside = piece.GetComponent<NeighborHittable>())
        React(beside->NeighborHitted, [this] { Tell("NeighborHit", -1); });
    idling.Terminate();
    if (idleTimes.y > 0 && !isGoal) idling.Start(Idle());
    if (auto* hittable = piece.GetComponent<Hittable>()) React(hittable->Hitted, [this] { Tell("Hit", -1); });
}

void PieceFigure::KeepInStep() {
    auto& tracks = figure->GetObject().Get<engine::SkeletalAnimation>()->GetTracks();
    const auto follow = [this](const engine::Tracks::Entry& entry) {
        if (entry->animation->name != figure->rest) return;
        const float column = visualEntity->GetComponent<Transform2d>()->Position.x / cellSize;
        entry->SetTime(static_cast<float>(engine::Clock::Time()) - restsBehindNeighbour * column);
    };
    if (const auto entry = tracks.Current(0)) follow(entry);
    rests = On(tracks.Started, follow);
}

Routine<> PieceFigure::Idle() {
    while (true) {
        co_await Wait{engine::GlobalRandom::Float(idleTimes.x, idleTimes.y)};
        if (figure) figure->React("Idle", hitpoints);
    }
}

void PieceFigure::ShowFigure(bool isColored) const {
    if (!colorless) return;
    colorless->SetActive(!isColored);
    figure->GetObject().SetActive(isColored);
}

void PieceFigure::ShowColor(int color) {
    static constexpr std::array names{"Red", "Green", "Blue", "Yellow", "Pink", "Purple", "Random"};
    figure->ShowColor(names[static_cast<size_t>(color)]);
    if (color == static_cast<int>(ColorType::Random)) return;
    for (auto& widget : tinted) {
        Color tint = EffectColor(static_cast<ColorType>(color));
        tint.a = widget->Alpha();
        widget->SetColor(tint);
    }
}

}  // namespace match3
