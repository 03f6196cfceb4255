#pragma once

// What a feature shows around a level. Each place is optional, and each is a template and what fills it:
//
//     AroundLevel around{needs.places, {
//         .id = "WinStreak",
//         .isThere = [this] { return IsActive(); },
//         .start = {.look = "WinStreak/Progress", .fill = [this](Object& made) { made.Get<Progress>()->Show(*state); }},
//         .loses = {.look = "WinStreak/Loss", .isThere = [this] { return state->Tier > 0; }},
//     }};
//
//     // A counter on the board, which follows what the player gathers. Its look lies in the feature's bundle.
//     AroundLevel around{needs.places, {.id = "Acorns", .assets = &assets, .isThere = …,
//                                       .board = {.look = "Widgets/Counter", .fill = [this](Object& made) { … }}}};
//     On felled{trees.Felled, [this] {
//         needs.results.Count("Acorn");
//         if (auto counter = around.OnBoard()) counter->Get<Counter>()->SetAmount(needs.results.Counted("Acorn"));
//     }};
//
//     // What a win has brought. "+8" comes at once, beside what others show; what wants to play has a moment for itself.
//     AroundLevel around{needs.places, {.id = "Energy", .result = {.look = "Energy/Gain", .isThere = [this] { return won > 0; }}}};
//     AroundLevel around{needs.places, {.id = "Medals", .result = {.look = "Medals/Shelf", .play = [this](Object& made) {
//         return HangUp(*made.Get<Shelf>());                        // its OnExit leaves the last picture, however it ends
//     }}}};
//
// | place      | where                                                                     | for how many  |
// | start      | below the start of a level. Buttons go to LevelStartFeatures (MapButton.h) | one           |
// | prize      | at the corner of its goals: what this level may bring                     | two           |
// | board      | below the goals while it is played: small, 140 x 56                       | three         |
// | background | behind the board                                                          | one           |
// | result     | below the coins of a won level: 190 x 90 side by side, or 640 x 240        | all           |
// | loses      | where the player may leave, in place of what is left to do (kind `loss`)  | three         |
// | saves      | above the offer of more moves: what playing on still brings                | one           |
//
// What is rare and great, such as a chest that is full and opens, comes `afterwards`, when the result has gone.
//
// Who comes first where there are more: DynamicContentAreasConfig. What plays at a result has 1.5 seconds at most, all
// together have 4, and a tap leads on from them: nobody is kept from the next level.

#include "engine/scene/Template.h"
#include "game/foundation/FeatureGuard.h"

namespace features {
class FeatureBundle;
}
namespace views {
class ContentAreas;
}

namespace levelplay {

class LevelCompletedSequence;
class LevelCompletedSequenceFactory;
class LevelCompletedView;

struct LevelPart {
    std::string look;                        // a resource, or one of the feature's bundle
    std::function<void(Object&)> fill;       // a new instance of it, before it is seen
    std::function<bool()> isThere;           // besides the feature itself; none: always
    std::function<Routine<>(Object&)> play;  // at a result only
    std::function<std::string()> report;     // a loss in words for statistics; none: as the player reads it
    std::string id;                          // by which the configuration knows it here; none: that of the feature
};

class LevelPlaces {
public:
    static constexpr auto AtResult = "LevelCompletedView";
    LevelPlaces(views::ContentAreas& areas, LevelCompletedSequenceFactory& wonLevels);
    views::ContentAreas& Areas() const { return areas; }

    struct Step {  // at a result
        std::string id;
        std::function<bool()> isThere;
        std::function<Handle<Object>(Object& parent)> create;
        std::function<Routine<>(Object&)> play;
    };
    void AddStep(Step step);
    bool AnySteps() const;
    void AddAfterwards(std::function<Routine<>()> show) { afterwards.push_back(Guarded(std::move(show))); }

private:
    Routine<> ShowResults(LevelCompletedView& view, LevelCompletedSequence& sequence);
    Routine<> ShowAfterwards();

    views::ContentAreas& areas;
    std::vector<Step> steps;
    std::vector<std::function<Routine<>()>> afterwards;
    On won, shown, awarded;
};

class AroundLevel {
public:
    struct Options {
        std::string id;
        const features::FeatureBundle* assets = nullptr;  // where the looks lie, if they are not packed with the game
        std::function<bool()> isThere;
        LevelPart start, prize, board, background, result, loses, saves;
        std::function<Routine<>()> afterwards;
    };
    AroundLevel(LevelPlaces& places, Options options);
    AroundLevel(const AroundLevel&) = delete;

    Handle<Object> OnBoard() const { return onBoard; }  // its counter, while a level is played

private:
    void Offer(LevelPlaces& places, const std::string& widget, const std::string& area, const LevelPart& part,
               std::function<void(Object&)> created = {});
    bool IsThere(const LevelPart& part) const;
    Handle<engine::Template> LookOf(const LevelPart& part) const;

    const Options options;
    Handle<Object> onBoard;
};

}  // namespace levelplay
