#include "game/haptics/Haptics.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/device/Phone.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Logging.h"

namespace haptics {

const HapticFeedbackSequencesDatabase::HapticFeedbackSequence* HapticFeedbackSequencesDatabase::Get(
    std::string_view id) const {
    const auto found = std::ranges::find(hapticFeedbackSequences, id, &HapticFeedbackSequence::id);
    return found == hapticFeedbackSequences.end() ? nullptr : &*found;
}

void HapticFeedbackSequencesDatabase::AfterLoad() {
    for (auto& sequence : hapticFeedbackSequences)
        if (Get(sequence.id) != &sequence)
            Log::Error("HapticFeedback",  // nobody would ever feel it
                       "[HapticFeedbackSequencesDatabase] Found duplicated id entry: {}", sequence.id);
}

HapticFeedback::HapticFeedback(persistence::UserSettings& settings, analytics::IAnalytics& analytics)
    : state(settings),
      isEnabled(state->IsEnabled),
      analytics(analytics),
      sequences(engine::Resources::Load<HapticFeedbackSequencesDatabase>("HapticFeedbackSequencesDatabase")) {}

bool HapticFeedback::IsDeviceSupported() { return engine::Phone::Get().Vibrate != nullptr; }

void HapticFeedback::SetEnabled(bool enabled) {
    isEnabled = state->IsEnabled = enabled;
    state.Save();
    HapticChanged.Raise();
    if (enabled) {
        analytics.LogEvent(HapticFeedbackEnabledAnalyticsEvent{});
    } else {
        analytics.LogEvent(HapticFeedbackDisabledAnalyticsEvent{});
    }
}

void HapticFeedback::StartHapticFeedback(HapticFeedbackType type) const {
    struct Pulse {
        float strength, seconds;
    };
    static constexpr std::array<Pulse, 6> pulses{
        {{0.25f, 0.02f}, {0.5f, 0.03f}, {1, 0.045f}, {1, 0.12f}, {0.7f, 0.08f}, {0.6f, 0.06f}}};
    if (!IsEnabled() || IsBlocked() || !IsDeviceSupported()) return;
    const Pulse& pulse = pulses.at(static_cast<size_t>(type));
    engine::Phone::Get().Vibrate(pulse.strength, pulse.seconds);
    OnVibrationStart.Raise();
}

void HapticFeedback::BlockForSeconds(float seconds) {
    if (IsEnabled() && !IsBlocked()) blockedUntil = engine::Clock::Time() + seconds;
}
bool HapticFeedback::IsBlocked() const { return engine::Clock::Time() < blockedUntil; }

void HapticFeedback::Play(std::string_view sequenceId, float initialDelay) const {
    const auto* sequence = sequences->Get(sequenceId);
    if (sequence && (IsEnabled() || LogsSequences)) Play(*sequence, initialDelay);
}
void HapticFeedback::Play(HapticFeedbackSequencesDatabase::HapticFeedbackSequence sequence, float initialDelay) const {
    FiberCtrl::Pool.Run(Run(std::move(sequence), initialDelay), true);
}

Routine<> HapticFeedback::Run(HapticFeedbackSequencesDatabase::HapticFeedbackSequence sequence,
                              float initialDelay) const {
    if (initialDelay > 0) co_await Wait{initialDelay};
    if (LogsSequences) Log::Info("HapticFeedback", "PlayingSequence: {}", sequence.id);
    for (auto& step : sequence.steps) {
        if (step.delay > 0) {
            co_await Wait{step.delay};
        } else {
            StartHapticFeedback(step.hapticFeedbackType);
        }
    }
}

}  // namespace haptics
