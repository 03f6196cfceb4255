#pragma once

// A plain account of a visit to a level while it lasts, for features that don't care what kind of level it is:
//
//     On started{events.AttemptStarted, [this](LevelSessionData& session) {
//         if (session.Context.FlowContext == "main") isAtStake = true;
//     }};
//
// Always SessionStarted and SessionEnded; between them, where the player got that far, AttemptStarted at the first move,
// and Continue for each one. How the level ended: LevelResult.h.

#include <typeindex>

#include "game/levelplay/PlayFlow.h"

namespace levelplay {

enum class LevelPlayingContextMatch { None, PartialNoMatch, PartialOneMatch, PartialTwoMatches, Full };

// What kind of play it is. "any", also for an empty text, leaves a part open.
class LevelPlayingContext {
public:
    static constexpr auto Any = "any";
    LevelPlayingContext() : LevelPlayingContext("", "", "") {}
    LevelPlayingContext(const std::string& flowContext, const std::string& levelType, const std::string& difficulty);

    const std::string FlowContext, LevelType, Difficulty;  // in lower case
    const std::string FullContextKey;

    LevelPlayingContextMatch GetMatchResult(const LevelPlayingContext& other) const;
    bool IsFullMatch(const LevelPlayingContext& other) const { return FullContextKey == other.FullContextKey; }
    // One part alone. What is open on either side is no match.
    bool IsFlowContextAFullMatch(const std::string& context) const { return IsMatch(context, FlowContext); }
    bool IsLevelTypeAFullMatch(const std::string& levelType) const { return IsMatch(levelType, LevelType); }
    bool IsDifficultyAFullMatch(const std::string& difficulty) const { return IsMatch(difficulty, Difficulty); }

private:
    static bool IsMatch(const std::string& asked, const std::string& own);
};

class LevelSessionData {
public:
    explicit LevelSessionData(const LevelSessionRunner& session);

    const std::string SessionId;
    const LevelPlayingContext Context;
    const int LevelIndex;
    bool CompletedLevel = false;

    // What a feature attaches to the session: the first one of a type stays.
    template <class T> void AddCustomData(T data) { customData.emplace(typeid(T), std::move(data)); }
    template <class T> const T& GetCustomData() const {
        auto found = customData.find(typeid(T));
        if (found == customData.end())
            throw std::logic_error(std::string(TypeName<T>()) + " is not found as ICustomLevelSessionData");
        return std::any_cast<const T&>(found->second);
    }

private:
    template <class T> static std::string_view TypeName() {
        constexpr std::string_view name = __PRETTY_FUNCTION__, before = "T = ";
        const size_t start = name.find(before) + before.size();
        return name.substr(start, name.size() - 1 - start);
    }
    std::map<std::type_index, std::any> customData;
};

class LevelSessionEvents {
public:
    explicit LevelSessionEvents(PlayFlowEvents& playFlowEvents);

    Event<LevelSessionData&> SessionStarted, AttemptStarted, Continue, SessionEnded;
    HookList<LevelSessionData&> LevelFailed;  // after a move had been made, and all others; the flow waits

private:
    void Follow(CorePlayFlow& flow);
    void Start(LevelSessionRunner& session);

    std::shared_ptr<LevelSessionData> data;  // of the latest session
    bool attemptStarted = false;
    On flowCreated, moved, ended;
    std::vector<On> flowSubscriptions;
};

}  // namespace levelplay
