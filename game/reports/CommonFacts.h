#pragma once

// What events of play have in common: where in the game the player is, and how far he has come.

#include "game/analytics/Analytics.h"
#include "game/composition/Container.h"
#include "game/economy/Inventory.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/FlowStack.h"
#include "game/levelplay/MainLevels.h"
#include "game/reports/InventoryReports.h"

namespace reports {

std::string PathOf(const FlowStack& flows);  // "MainMapState/CorePlayFlow", the lowest first

// Where in the game the player is at any moment, and how far he has come.
struct EVENT("PlayerGlobalState", "GlobalState") PlayerFacts : analytics::GlobalState {
    int UserLives = 0;         // The amount of lives the user has.
    int UserProgression = 0;   // The highest level human number that the user can play.
    int ConfigVersion = 0;     // The version number of the current game configuration.
    std::string FlowLocation;  // A path of flows, that contains all currently active flows for the user
    std::string Context;       // The current context in which the user has started playing the game.
};

struct PuzzleCoreCommonAnalyticsSystem : composition::SystemComposer {
    struct Needs {
        analytics::IAnalytics& analytics;
        FlowStack& flows;
        ConfigurationService& configuration;
        economy::InventoryService& inventory;
        levelplay::MainLevelsManager& levels;
    } needs;
    composition::Step facts{[this] {
        needs.analytics.RegisterDecorator<analytics::BasicEvent>([this](analytics::BasicEvent& event) {
            Fill(event);
            event.ConfigVersion = needs.configuration.GetVersion();
            event.IsLoopingMainLevels = needs.levels.AllLevelsCompleted();
        });
        needs.analytics.RegisterDecorator<ItemsAndCoinsReceivedFromCloudMergingEvent>(
            [this](auto& event) { Fill(event); });
        needs.analytics.RegisterState<PlayerFacts>([this](PlayerFacts& facts) {
            Fill(facts);
            facts.ConfigVersion = needs.configuration.GetVersion();
        });
    }};
    void Fill(auto& event) const {
        event.Context = "main";
        event.FlowLocation = PathOf(needs.flows);
        event.UserLives = needs.inventory.Lives();
        event.UserProgression = needs.levels.GetFarthestUnlockedHumanNumber();
    }
    // Else an operator would never learn that his change has no effect: the game's own settings hold.
    On conflict{needs.configuration.ConfigurationConflict, [this](const ConfigurationConflicts& conflicts) {
                    for (auto& one : conflicts)
                        needs.analytics.LogEvent(analytics::ClientErrorEvent{
                            .errorName = "ConfigurationModuleRefused", .exception = one.problem, .data0 = one.module});
                }};
};

}  // namespace reports
