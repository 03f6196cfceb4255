#include "game/haptics/Commands.h"

namespace haptics {

namespace {
HapticFeedbackType loopedType = HapticFeedbackType::Light;
float loopedDelay = 0.1f;
}  // namespace

void PlaySequence(HapticFeedback& haptics, const std::string& id) {
    if (!haptics.Sequences().Get(id))
        throw std::invalid_argument(fmt::format("[HapticFeedbackSequencesDatabase] Entry with id {} not found.", id));
    haptics.Play(id);
}
void BlockHapticFeedbacks(HapticFeedback& haptics, float seconds) { haptics.BlockForSeconds(seconds); }
std::string IsEnabled(HapticFeedback& haptics) {
    return fmt::format("HapticFeedback system is [{}]", haptics.IsEnabled() ? "Enabled" : "Disabled");
}
std::string IsDeviceSupported() { return fmt::format("IsDeviceSupported: [{}]", HapticFeedback::IsDeviceSupported()); }
std::string TurnOn(HapticFeedback& haptics) {
    haptics.SetEnabled(true);
    return IsEnabled(haptics);
}
std::string TurnOff(HapticFeedback& haptics) {
    haptics.SetEnabled(false);
    return IsEnabled(haptics);
}
void SetLoopedHapticType(HapticFeedbackType type) { loopedType = type; }
void SetLoopedDelay(float seconds) { loopedDelay = std::max(seconds, 0.0001f); }

std::string StartVibrationLoop(HapticFeedback& haptics) {
    constexpr int times = 20;
    HapticFeedbackSequencesDatabase::HapticFeedbackSequence sequence;
    for (int i = 0; i < times; ++i) {
        sequence.steps.push_back({.hapticFeedbackType = loopedType});
        sequence.steps.push_back({.delay = loopedDelay});
    }
    haptics.Play(std::move(sequence));
    return fmt::format("Starting vibration sequence({}) of type {} with a {} delay.]", times,
                       engine::TypeOf<HapticFeedbackType>.NameOf(static_cast<long long>(loopedType)), loopedDelay);
}

void SetLoggerState(HapticFeedback& haptics, bool isOn) { haptics.LogsSequences = isOn; }

}  // namespace haptics
