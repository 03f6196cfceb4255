#include "game/levelplay/AroundLevel.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "game/feature/FeatureBundle.h"
#include "game/foundation/FeatureGuard.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/levelplay/LevelCompleted.h"
#include "game/levelplay/QuitConsequences.h"
#include "game/views/ContentAreas.h"

namespace levelplay {

namespace {

constexpr float untilTheStarIsThere = 0.45f, longestStep = 1.5f, allSteps = 4, lastPicture = 0.13f,
                toVanish = 0.1f;  // seconds

// A tap, or the end of its time, ends the step; the next one may wait until its last picture has been seen.
Routine<> PlayStep(Routine<> step, float seconds, LevelCompletedSequence& result) {
    const double end = engine::Clock::Time() + seconds;
    const auto until = [&](double moment) {
        return [&, moment] { return !result.GoesOn() && engine::Clock::Time() < moment; };
    };
    co_await FiberHelper::RunWhile(std::move(step), until(end - lastPicture));
    for (const auto isSeen = until(std::min(end, engine::Clock::Time() + lastPicture)); isSeen();) co_await Frame{};
}

}  // namespace

// ---- What plays at a result ----

LevelPlaces::LevelPlaces(views::ContentAreas& areas, LevelCompletedSequenceFactory& wonLevels) : areas(areas) {
    won = On(wonLevels.LevelCompletedSequenceCreated, [this](LevelCompletedSequence& sequence) {
        shown = sequence.FadingIn.Register(
            [this, &sequence](LevelCompletedView& view) { return ShowResults(view, sequence); });
        awarded = sequence.AfterViewClosed.Register([this] { return ShowAfterwards(); });
    });
}

void LevelPlaces::AddStep(Step step) {
    step.isThere = Guarded(std::move(step.isThere));
    step.create = Guarded(std::move(step.create));
    step.play = Guarded(std::move(step.play));
    steps.push_back(std::move(step));
}

bool LevelPlaces::AnySteps() const {
    return std::ranges::any_of(steps, [](auto& step) { return step.isThere(); });
}

Routine<> LevelPlaces::ShowResults(LevelCompletedView& view, LevelCompletedSequence& sequence) {
    std::vector<const Step*> present;
    for (auto& step : steps)
        if (step.isThere()) present.push_back(&step);
    if (present.empty()) co_return;
    std::ranges::stable_sort(present, {}, [this](auto* step) { return areas.Rank(AtResult, step->id); });
    const Handle<LevelCompletedView> shownIn = &view;
    On tapped{view.Clicked, [&] { sequence.AutomaticTransitionToClaiming(); }};
    co_await FiberHelper::RunWhile(FiberHelper::Wait(untilTheStarIsThere), [&] { return !sequence.GoesOn(); });
    const double end = engine::Clock::Time() + allSteps;
    for (size_t i = 0; i < present.size() && shownIn && !sequence.GoesOn(); ++i) {
        const auto share = static_cast<float>(end - engine::Clock::Time()) / static_cast<float>(present.size() - i);
        if (!present[i]->isThere()) continue;  // an event may have ended meanwhile, on his other phone
        const Handle<Object> made = present[i]->create(view.steps->GetObject());
        if (!made) continue;
        co_await PlayStep(present[i]->play(*made), std::min(share, longestStep) - toVanish, sequence);
        if (!made || i + 1 == present.size()) continue;
        auto vanishes = FiberAnimation::ScaleTransform(made, made->transform.LocalScale(), Vec3(0), {}, toVanish);
        co_await FiberHelper::RunWhile(std::move(vanishes), [&] { return !sequence.GoesOn(); });
        if (made) made->Destroy();
    }
}

Routine<> LevelPlaces::ShowAfterwards() {
    for (auto& show : afterwards) co_await show();
}

// ---- A feature ----

AroundLevel::AroundLevel(LevelPlaces& places, Options given) : options(std::move(given)) {
    Offer(places, "LevelStartView", "Bottom", options.start);
    Offer(places, "LevelObjectiveView", "Top", options.prize);
    Offer(places, "GameBoard", "Counters", options.board, [this](Object& made) { onBoard = &made; });
    Offer(places, "GameView", "Background", options.background);
    Offer(places, "QuitConsequences", "Losses", options.loses, [this](Object& made) {
        if (auto* container = made.FindAbove<QuitConsequencesContainer>())
            container->Losses.push_back({options.id, &made, options.loses.report ? options.loses.report() : "",
                                         [this] { return IsThere(options.loses); }});
    });
    Offer(places, "OutOfMovesView", "Saves", options.saves);
    if (options.afterwards) places.AddAfterwards(options.afterwards);
    if (options.result.play)
        places.AddStep({options.id, [this] { return IsThere(options.result); },
                        [this](Object& parent) -> Handle<Object> {
                            Object& made = LookOf(options.result)->Create(&parent);
                            made.SetLayerBelow(parent.layer);
                            if (options.result.fill) options.result.fill(made);
                            return &made;
                        },
                        options.result.play});
    else
        Offer(places, LevelPlaces::AtResult, "Gains", options.result);
}

void AroundLevel::Offer(LevelPlaces& places, const std::string& widget, const std::string& area, const LevelPart& part,
                        std::function<void(Object&)> created) {
    if (part.look.empty()) return;
    if (options.assets) options.assets->Require(part.look);
    places.Areas().Offer(widget, {.id = part.id.empty() ? options.id : part.id,
                                  .get = [this, &part] { return LookOf(part); },
                                  .isThere = [this, &part] { return IsThere(part); },
                                  .area = area,
                                  .created =
                                      [&part, created = std::move(created)](Object& made) {
                                          if (created) created(made);
                                          if (part.fill) part.fill(made);
                                      }});
}

bool AroundLevel::IsThere(const LevelPart& part) const {
    return (!options.assets || options.assets->AreAssetsReady()) && (!options.isThere || options.isThere()) &&
           (!part.isThere || part.isThere());
}

Handle<engine::Template> AroundLevel::LookOf(const LevelPart& part) const {
    return options.assets ? options.assets->GetTemplate(part.look)
                          : engine::Resources::Load<engine::Template>(part.look);
}

}  // namespace levelplay
