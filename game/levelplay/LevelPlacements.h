/*
 * Runs placements as routines that are handed back to the hooks of the level. The start view is
 * hooked anew for each play flow, because that hook belongs to the flow; the hook for lost levels
 * is registered once.
 */
#pragma once

// Pop-ups over the start view of a level, and after a level was lost.

#include "game/levelplay/LevelSessionEvents.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/Placements.h"

namespace levelplay {

struct LevelPlacements : composition::SystemComposer {
    struct Needs {
        PlayFlowEvents& flows;
        LevelSessionEvents& sessions;
        liveops::FeatureManager& features;
        liveops::Placements& placements;
    } needs;
    On started;
    On created{needs.flows.PlayFlowCreated, [this](CorePlayFlow& flow) {
                   started = flow.StartViewInitializedHook.Register([this](const LevelProxy&, bool isRetry) {
                       // The hook wants a routine in any case, so a retry gets an empty one:
                       // neither the moment nor the pop-up comes twice.
                       if (isRetry) return Nothing();
                       needs.features.MomentCame.Raise(liveops::Moment::LevelStart);
                       return Run(liveops::PlacementIdentifier::LevelStartShown);
                   });
               }};
    // LevelSessionEvents awaits these handlers, so the end of the level waits for the pop-up.
    On failed = needs.sessions.LevelFailed.Register(
        [this](LevelSessionData&) { return Run(liveops::PlacementIdentifier::LevelFailed); });
    On played{needs.sessions.SessionStarted, [this] { needs.placements.PlayerHasPlayed(); }};

    Routine<> Run(liveops::PlacementIdentifier placement) { co_await needs.placements.Run(placement); }
    static Routine<> Nothing() { co_return; }
};

}  // namespace levelplay
