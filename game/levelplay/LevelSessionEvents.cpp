/*
 * Translates the hooks of the current play flow into events that outlast it, so listeners
 * subscribe once and not for each flow. Every session gets fresh data, which goes along with its
 * events from SessionStarted to SessionEnded. The contexts describe a level by three parts in
 * lower case, with Any as the wildcard, and can say how closely two of them agree.
 */
#include "game/levelplay/LevelSessionEvents.h"

#include "engine/base/Files.h"
#include "game/levelplay/PlayLevel.h"

namespace levelplay {

// Both sides of a comparison pass through here, so upper and lower case make no difference.
static std::string PartOf(const std::string& text) {
    return text.empty() ? LevelPlayingContext::Any : engine::ToLower(text);
}

LevelPlayingContext::LevelPlayingContext(const std::string& flowContext, const std::string& levelType,
                                         const std::string& difficulty)
    : FlowContext(PartOf(flowContext)),
      LevelType(PartOf(levelType)),
      Difficulty(PartOf(difficulty)),
      FullContextKey(FlowContext + "." + LevelType + "." + Difficulty) {}

// A wildcard on either side neither counts nor hurts, while one real difference rules the match
// out. Main, Any, Hard against Main, Bonus, Hard has two equal parts, so the result lies two steps
// above PartialNoMatch. The enum must therefore keep its partial values in a row, by number of
// matches.
LevelPlayingContextMatch LevelPlayingContext::GetMatchResult(const LevelPlayingContext& other) const {
    if (IsFullMatch(other)) return LevelPlayingContextMatch::Full;
    int matches = 0;
    for (auto part :
         {&LevelPlayingContext::FlowContext, &LevelPlayingContext::LevelType, &LevelPlayingContext::Difficulty}) {
        if (this->*part == Any || other.*part == Any) continue;
        if (this->*part != other.*part) return LevelPlayingContextMatch::None;
        ++matches;
    }
    return static_cast<LevelPlayingContextMatch>(static_cast<int>(LevelPlayingContextMatch::PartialNoMatch) + matches);
}

// Stricter than GetMatchResult: a wildcard on either side is no match here, and the own part must
// already be in lower case.
bool LevelPlayingContext::IsMatch(const std::string& asked, const std::string& own) {
    return own != Any && PartOf(asked) == own;
}

LevelSessionData::LevelSessionData(const LevelSessionRunner& session)
    : SessionId(session.SessionId),
      Context(session.PlayFlow.PlayFlowContext->Identifier(), session.PlayFlow.LevelProxy.LevelType(),
              ToString(session.PlayFlow.LevelProxy.Difficulty())),
      LevelIndex(session.PlayFlow.LevelProxy.Index()) {}

LevelSessionEvents::LevelSessionEvents(PlayFlowEvents& playFlowEvents)
    : flowCreated(playFlowEvents.PlayFlowCreated, [this](CorePlayFlow& flow) { Follow(flow); }) {}

void LevelSessionEvents::Follow(CorePlayFlow& flow) {
    // Drops the hooks of the previous flow, so that one flow at a time is followed.
    flowSubscriptions.clear();
    const auto keep = [this](On subscription) { flowSubscriptions.push_back(std::move(subscription)); };
    keep(On(flow.LevelSessionStarted, [this](LevelSessionRunner& session) { Start(session); }));
    keep(flow.LevelContinuedHook.Register([this](this auto, LevelAttempt&, KeepPlayingResult offer) -> Routine<> {
        if (offer.shouldContinue) Continue.Raise(*data);
        co_return;
    }));
    keep(On(flow.LevelSessionEnded, [this] {
        moved.End();
        SessionEnded.Raise(*data);
    }));
}

void LevelSessionEvents::Start(LevelSessionRunner& session) {
    data = std::make_shared<LevelSessionData>(session);
    attemptStarted = false;
    // Only now: all who joined the visit before it began have counted the level by then, and told of it.
    ended = session.PlayFlow.LevelEndedHook.Register([this](this auto, LevelAttempt& attempt) -> Routine<> {
        // Holds on to the data while the handlers are awaited, even if a new session replaces the
        // member meanwhile.
        const auto session = data;
        session->CompletedLevel = attempt.Completed();
        // A level left before its first move is not reported as failed.
        if (!attempt.Completed() && attemptStarted) co_await LevelFailed.InvokeAll(*session);
    });
    SessionStarted.Raise(*data);
    // Joined after SessionStarted is raised, so AttemptStarted comes second. The exchange lets it
    // through once in a session, however many moves follow.
    moved = On(session.PlayFlow.GameImplementation().MovesUsed, [this](int count) {
        if (count > 0 && !std::exchange(attemptStarted, true)) AttemptStarted.Raise(*data);
    });
}

}  // namespace levelplay
