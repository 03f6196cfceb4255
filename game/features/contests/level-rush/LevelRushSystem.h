/*
 * Joins the event to the course of levels, the map and the pop-ups, almost wholly in the
 * initialisers of its members. A decided level goes through Count() into the event's data and
 * hasGrown, and the callbacks for the level's result read both afterwards. Members are built in
 * the order in which they stand, so needs and config must come before what uses them. Callbacks
 * may name members further down, such as presents, as long as they run once all is built.
 */
#pragma once

// How the level rush meets the game: the tower stands below the start of a level and grows at its result, where presents open;
// its button on the map tells what they are.

#include "game/feature/GiftsAtMap.h"
#include "game/feature/MapButton.h"
#include "game/feature/newtoday/NewToday.h"
#include "game/features/contests/level-rush/LevelRushViews.h"
#include "game/levelplay/AroundLevel.h"
#include "game/levelplay/LevelResult.h"

namespace features::level_rush {

struct LevelRushSystem : composition::SystemComposer {
    struct Needs {
        FeatureManager& features;
        ConfigurationService& configuration;
        ILocalStorage& storage;
        persistence::UserSettings& settings;
        NewToday& news;
        levelplay::MainLevelsManager& levels;
        levelplay::PlayFlowEvents& flows;
        levelplay::LevelResults& results;
        levelplay::LevelPlaces& places;
        InventoryService& inventory;
        RewardGiver& rewards;
        GiftsAtMap& gifts;
        Placements& placements;
        ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
    } needs;
    static constexpr auto Type = "level-rush", HardLevels = "hard-levels-vistel";

    // Asked anew at each use, so a changed configuration also reaches an event that is already
    // running.
    const ConfigGetter<LevelRushConfig> config = needs.configuration.GetConfiguration<LevelRushConfig>();
    On came{needs.features.MomentCame, [this](Moment) { PlayerIsBetweenLevels(); }};  // before what is scheduled begins
    // The conditions hold back a scheduled event; one that BeginLocal() starts can begin below
    // LevelRequired. What begun notes is what BeginsByItself() compares with later.
    LevelRushEvent event{
        needs.features,
        {.type = Type,
         .metaVersion = 4,
         .removed = Removed::RunsOut,
         .moment = Moment::LevelStart,
         .enabled = [this] { return config->FeatureEnabled; },
         .conditions = {{"LevelReached", [this] { return needs.levels.CurrentLevel() >= config->LevelRequired; }},
                        {"EnoughLevelsLeft",
                         [this](const LevelRushMetaData& meta) { return HasEnoughLevelsLeft(meta); }},
                        {"NoHardLevels", [this] { return !IsRunning(needs.features, HardLevels); }}},
         .begun = [this](auto&) { event.Always().StartLevel = needs.levels.CurrentLevel(); },
         .ended =
             [this](const LevelRushEvent::Ended& over) {
                 // Works from what is handed over, not from Rewards() and Track(), which read the
                 // event itself. GiveRest() covers presents that are reached but not yet given,
                 // for instance through progress merged from another phone.
                 const auto rewards = RewardsOf(over.meta);
                 const auto track = TrackOf(rewards, over.data.Progress, over.data.LatestRewardClaimed);
                 presents.GiveRest(rewards, track);
                 presents.TakeBack(needs.inventory, rewards, over.data.PaidTwice);
                 // Only a tower that ran out of time unfinished is told of later, by Introduce(),
                 // which sets this back to zero. If no level was won it is 0, and no window comes.
                 if (over.reason == EndReason::Time && !track.AreAllTaken())
                     event.Always().PotsAtEnd = over.data.Progress;
             },
         .remindAt = [this] { return NotificationTimesOf(config->FeatureNotificationSettings, Type); },
         .reminder = [](int secondsLeft, auto&) { return Reminder(secondsLeft); },
         .upgrade = [](Json meta, int from) { return Upgrade(std::move(meta), from); }}};

    LevelPresents presents{needs.rewards, needs.gifts, "LevelRushReward", "Pot Tower"};
    bool hasGrown = false;  // with the latest level
    bool hasRead = false;   // what it is, since this start
    // A merge can show that both phones gave the same present. This settles it for a running
    // event; one that ends settles its list in ended.
    On synced = WhenMerged(needs.settings, [this] {
        if (!event.Data() || event.Data()->PaidTwice.empty()) return;
        presents.TakeBack(needs.inventory, Rewards(), event.Data()->PaidTwice);
        event.Save();
    });
    const levelplay::BegunWhile inTime{needs.flows, [this] { return event.IsOn(); }};
    On decided{needs.results.LevelDecided, [this](const levelplay::LevelResult& level) { Count(level); }};

    // The start needs a running event but the result only hasGrown, because the time may run out
    // during the level. At the result Fill() leaves out one level, since Count() has already added
    // it, and play then adds it before the player's eyes.
    levelplay::AroundLevel around{needs.places,
                                  {.id = "LevelRush",
                                   .start = {.look = "LevelRush/LevelRushProgressTimerAndButton",
                                             .fill = [this](Object& made) { Fill(made); },
                                             .isThere = [this] { return event.IsOn() && HasPresents() && IsKnown(); }},
                                   .result = {.look = "LevelRush/LevelRushProgressAndTimer",
                                              .fill = [this](Object& made) { Fill(made, 1); },
                                              .isThere = [this] { return hasGrown && HasPresents() && IsKnown(); },
                                              .play = [this](Object& made) { return Grow(made); }},
                                   .afterwards = [this] { return presents.Open(); }}};

    CanBreakPopUp popUp{needs.placements, "LevelRushPlacement", Turn::Event,
                        [this](auto& views, bool& breakFlow) { return Introduce(views, breakFlow); }};
    MapButton button{needs.buttons,
                     {.area = ButtonAreaCategory::MapLeft,
                      .look = "LevelRushVistel/LevelRushInfoButton",
                      .event = &event,
                      .clicked = [this] { return ShowInfo(needs.views); },
                      .hasNews = [this] { return event.Data()->Progress == 0; }}};
    // They belong to the display that was filled last; the next Fill() replaces them.
    On infoClicked, tooltipShown;
    // Runs the window that a tap on the tower opens. Fill() starts it only if the former one has
    // ended, so two taps give one window.
    Fiber info{FiberBucket::Update};

private:
    // An event's own presents go before the configured ones, which serve when it brings none, as
    // when it was begun locally.
    LevelRewards RewardsOf(const LevelRushMetaData& meta) const {
        return meta.Rewards.empty() ? config->Rewards : meta.Rewards;
    }
    LevelRewards Rewards() const { return RewardsOf(*event.Meta()); }
    // Data() comes first, as Rewards() needs an event whose Meta() can be read.
    bool HasPresents() const { return event.Data() && !Rewards().empty(); }  // the service may change them
    RewardTrack Track() const { return TrackOf(Rewards(), event.Data()->Progress, event.Data()->LatestRewardClaimed); }

    bool HasEnoughLevelsLeft(const LevelRushMetaData& meta) const;
    void PlayerIsBetweenLevels();
    bool BeginsByItself() const;
    void Count(const levelplay::LevelResult& level);
    void Fill(Object& made, int levelsBefore = 0);
    Routine<> Grow(Object& made);
    std::shared_ptr<ILocalStorageString> Introduced() const;  // something, once he has read of it on this phone
    bool IsKnown() const;  // else a level's start would show what nobody has explained
    Routine<> Introduce(PlacementViewMediator& views, bool& breakFlow);
    Routine<> ShowInfo(views::IViewPresentation& views);
    void ShowTime(views::TimerWithLabel& timer) const;
    static std::string Reminder(int secondsLeft);
    static std::optional<Json> Upgrade(Json meta, int from);
};

}  // namespace features::level_rush
