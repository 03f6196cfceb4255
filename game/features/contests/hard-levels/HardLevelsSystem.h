/*
 * Ties one trail to levels, map and saved state. Most parts ask IsHard anew when they need it, so
 * moves, thorns, play button and map button follow the same answer. A level passes through in
 * order: inTime notes whether the trail was on when it began, Count books its outcome, and the
 * result display and the opening of presents follow from that. Invitation and farewell come
 * through the pop-up on the map.
 */
#pragma once

// How the trail meets the game: it invites the player on the map, takes moves from his levels, and shows itself before and after
// each.

#include "game/composition/ComponentLifecycle.h"
#include "game/feature/MapButton.h"
#include "game/features/contests/hard-levels/HardLevelsViews.h"
#include "game/home/MapButtons.h"
#include "game/levelplay/AroundLevel.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/MainLevels.h"
#include "game/levelplay/PlayLevel.h"
#include "game/levelplay/StartView.h"

namespace features::hard_levels {

// The members are built in the order in which they stand and destroyed in reverse. What
// subscribes, such as changed, therefore has to stand below the event and the condition it listens
// to.
struct HardLevelsSystem : composition::SystemComposer {
    struct Needs {
        FeatureManager& features;
        persistence::UserSettings& settings;
        levelplay::MainLevelsManager& levels;
        levelplay::PlayFlowEvents& flows;
        levelplay::LevelResults& results;
        levelplay::LevelPlaces& places;
        levelplay::PlayLevelFactory& playLevels;
        home::PlayButton& playButton;
        InventoryService& inventory;
        RewardGiver& rewards;
        GiftsAtMap& gifts;
        Placements& placements;
        ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
    } needs;
    const persistence::Saved<HardLevelsPersistableState> state{needs.settings};
    HardLevelsEvent event{
        needs.features,
        {.type = "hard-levels-vistel",
         .metaVersion = 3,
         .moment = Moment::Own,
         .conditions = {{"NotRejected", [this] { return !IsRejectedStillListed(); }},
                        {"NoLevelRush", [this] { return !IsLevelRush(); }},
                        {"LevelReached",
                         [this](const HardLevelsMetaData& meta) {
                             // With RequiredLevel 30 it is enough to have unlocked level 30; he
                             // need not have won it.
                             return needs.levels.GetFarthestUnlockedHumanNumber() >= meta.RequiredLevel;
                         }},
                        {"Rewards", [](const HardLevelsMetaData& meta) { return !meta.HardLevelRushRewards.empty(); }}},
         .ended =
             [this](const HardLevelsEvent::Ended& over) {
                 // Works from what is handed over, not from Rewards() and Track(), which need a
                 // trail that still has its data.
                 const auto& rewards = over.meta.HardLevelRushRewards;
                 presents.GiveRest(rewards, TrackOf(rewards, over.data.Progress, over.data.LatestRewardClaimed));
                 presents.TakeBack(needs.inventory, rewards, over.data.PaidTwice);
             },
         .upgrade = [](Json meta, int from) { return Upgrade(std::move(meta), from); }}};

    composition::Step harder{[this] {
        needs.playLevels.StartingMoves.HardLevel = [this](const levelplay::LevelProxy& level) {
            // Asked for each level anew, so the rule can stay in place when no trail is on:
            // nullopt leaves the level its own moves.
            return IsHard() ? event.Meta()->StartingMoves(level) : std::nullopt;
        };
        needs.playButton.HardLevels = [this] { return IsHard(); };
    }};
    // The window with the invitation still covers the button: it changes when one sees it.
    Fiber change{};
    ButtonCondition isHard{[this] { return IsHard(); }};
    // The condition is asked again when the event changes or the buttons are evaluated; only a
    // changed answer starts the delayed refresh.
    On changed{isHard.AskAgainAt(event.Changed).AskAgainAt(needs.buttons.EvaluationRequested).StateChanged,
               [this](bool) { change.Start(ChangeButton()); }};

    // The start of a level wears thorns, also where another feature has the place below it.
    composition::OnComponent<levelplay::LevelStartView> starts{
        composition::Timing::Created,
        [this](levelplay::LevelStartView& view) { view.hardLevelsPivot->SetActive(IsHard()); }};

    level_rush::LevelPresents presents{needs.rewards, needs.gifts, "HardLevelRushReward", "Thorny Trail"};
    bool hasAdvanced = false;  // with the latest level
    // A merge with his other phone is what fills PaidTwice, so it is settled right after one. If
    // the trail ends first, its ended handler takes the presents back.
    On synced = WhenMerged(needs.settings, [this] {
        if (!event.Data() || event.Data()->PaidTwice.empty()) return;
        presents.TakeBack(needs.inventory, Rewards(), event.Data()->PaidTwice);
        event.Save();
    });
    // Count asks this, so that a level begun before the trail, with its usual moves, brings no
    // progress when it is won during it.
    const levelplay::BegunWhile inTime{needs.flows, [this] { return IsHard(); }};
    On decided{needs.results.LevelDecided, [this](const levelplay::LevelResult& level) { Count(level); }};

    // The start asks IsHard, the result does not: the win that earns the last present makes IsHard
    // false, and it still has to be shown. HasPresents is asked there because Fill dereferences
    // the data, which may be gone by then.
    levelplay::AroundLevel around{
        needs.places,
        {.id = "HardLevels",
         .start = {.look = "HardLevels/Progress/HardLevelsLevelStartProgressDisplay",
                   .fill = [this](Object& made) { ShowStart(made); },
                   .isThere = [this] { return IsHard(); }},
         .result = {.look = "HardLevels/Progress/HardLevelsLevelCompletedProgressDisplay",
                    .fill = [this](Object& made) { Fill(made, 1); },
                    .isThere = [this] { return hasAdvanced && HasPresents(); },
                    .play = [](Object& made) { return made.FindBelow<HardLevelsProgressDisplay>()->Drive(); }},
         .afterwards = [this] { return presents.Open(&CreateChest); }}};

    NoBreakPopUp popUp{needs.placements, "HardLevelsChallenge", Turn::Event,
                       [this](auto& views) { return AtMap(views); }};
    MapButton button{needs.buttons,
                     {.area = ButtonAreaCategory::MapLeft,
                      .look = "HardLevels/HardLevelsMapButton",
                      .event = &event,
                      .isThere = [this] { return IsHard(); },
                      .clicked = [this] { return ShowInfo(needs.views); }}};

private:
    Routine<> ChangeButton() {
        // The button reads HardLevels again only at the Refresh, so until then it keeps its old
        // look.
        co_await Wait{1};
        needs.playButton.Refresh();
    }
    LevelRewards Rewards() const { return event.Meta()->HardLevelRushRewards; }
    // Needs a trail with data, so callers check first; in IsHard, HasPresents() has to stand to
    // the left of it.
    RewardTrack Track() const { return TrackOf(Rewards(), event.Data()->Progress, event.Data()->LatestRewardClaimed); }
    bool IsLevelRush() const { return level_rush::IsRunning(needs.features, "level-rush"); }
    // While there is something to win. A level rush that comes from his other phone goes first.
    bool IsHard() const { return event.IsOn() && HasPresents() && !Track().AreAllTaken() && !IsLevelRush(); }
    bool HasPresents() const { return event.Data() && !Rewards().empty(); }  // the service may change them
    bool IsRejectedStillListed() const;  // then none is offered, or two would take turns
    bool IsNext(const FeatureData& trail) const;

    void Count(const levelplay::LevelResult& level);
    void ShowStart(Object& made) const;
    HardLevelsProgressDisplay& Fill(Object& made, int levelsBefore = 0) const;
    static Handle<IVisualGift> CreateChest();

    Routine<> AtMap(views::IViewPresentation& views);
    Routine<> Invite(views::IViewPresentation& views, FeatureData trail);
    Routine<> Confirm(views::IViewPresentation& views, FeatureData trail);
    Routine<> ShowInfo(views::IViewPresentation& views);
    Routine<> EndWith(views::IViewPresentation& views, std::string look);
    static std::optional<Json> Upgrade(Json meta, int from);
};

}  // namespace features::hard_levels
