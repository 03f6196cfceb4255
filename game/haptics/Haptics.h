#pragma once

// The phone vibrates in short patterns, where the player has switched that on and the phone can do it.
//
//     haptics.Play("BombEffect");                       // a sequence of resources/HapticFeedbackSequencesDatabase
//     haptics.StartHapticFeedback(HapticFeedbackType::Light);
//
// An effect on the board that has a sequence of its name plays it by itself.

#include "engine/base/Asset.h"
#include "game/analytics/Events.h"
#include "game/foundation/Routine.h"
#include "game/persistence/Saved.h"

namespace haptics {

enum class HapticFeedbackType { Light, Medium, Heavy, Error, Warning, Success };

class ASSET() HapticFeedbackSequencesDatabase : public engine::DataAsset {
public:
    struct HapticFeedbackSequenceStep {
        FIELD() HapticFeedbackType hapticFeedbackType = HapticFeedbackType::Light;
        FIELD() float delay = 0;  // above 0: nothing but a pause, in seconds
    };
    struct HapticFeedbackSequence {
        FIELD() std::string id;
        FIELD() std::vector<HapticFeedbackSequenceStep> steps;
    };
    FIELD() std::vector<HapticFeedbackSequence> hapticFeedbackSequences;
    const HapticFeedbackSequence* Get(std::string_view id) const;  // or none
    void AfterLoad() override;
};

struct RECORD("phfs") PersistableHapticFeedbackSettings {
    KEY("ie") bool IsEnabled = false;
    void MergeFromOther(const PersistableHapticFeedbackSettings& newest, const PersistableHapticFeedbackSettings*) {
        *this = newest;
    }
};

// This event is triggered when a player enables haptic feedback in the game settings and game board settings.
struct EVENT("hapticFeedbackEnabled", "HapticFeedback") HapticFeedbackEnabledAnalyticsEvent : analytics::BasicEvent {};
// This event is triggered when a player disables haptic feedback in the game settings and game board settings.
struct EVENT("hapticFeedbackDisabled", "HapticFeedback") HapticFeedbackDisabledAnalyticsEvent : analytics::BasicEvent {
};

class HapticFeedback {
public:
    HapticFeedback(persistence::UserSettings& settings, analytics::IAnalytics& analytics);

    static bool IsDeviceSupported();
    bool IsEnabled() const { return isEnabled; }  // what another phone has chosen counts from the next start on
    void SetEnabled(bool enabled);
    Event<> HapticChanged;  // it was switched, perhaps to what it was

    void StartHapticFeedback(HapticFeedbackType type) const;
    Event<> OnVibrationStart;
    // Several may play at once; an unknown one is passed over.
    void Play(std::string_view sequenceId, float initialDelay = 0) const;
    void Play(HapticFeedbackSequencesDatabase::HapticFeedbackSequence sequence, float initialDelay = 0) const;

    const HapticFeedbackSequencesDatabase& Sequences() const { return *sequences; }

    void BlockForSeconds(float seconds);  // of game time; one at a time, and only while it is switched on
    bool IsBlocked() const;
    bool LogsSequences = false;  // for developers

private:
    Routine<> Run(HapticFeedbackSequencesDatabase::HapticFeedbackSequence sequence, float initialDelay) const;
    double blockedUntil = 0;

    const persistence::Saved<PersistableHapticFeedbackSettings> state;
    bool isEnabled;
    analytics::IAnalytics& analytics;
    const Handle<HapticFeedbackSequencesDatabase> sequences;
};

}  // namespace haptics
