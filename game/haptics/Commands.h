#pragma once

// Vibration by hand, for whoever makes patterns or looks after a phone that does not feel right.

#include "game/haptics/Haptics.h"

namespace haptics {

// clang-format off
COMMAND("HapticFeedback.Play", "Play a vibration sequence.")
void PlaySequence(HapticFeedback& haptics, const std::string& id);
COMMAND("HapticFeedback.BlockHapticFeedbacks", "Blocks vibrations for x seconds.")
void BlockHapticFeedbacks(HapticFeedback& haptics, float seconds);
COMMAND("HapticFeedback.IsEnabled", "Print HapticFeedback enabled status.")
std::string IsEnabled(HapticFeedback& haptics);
COMMAND("HapticFeedback.IsDeviceSupported", "Print HapticFeedback supported status.")
std::string IsDeviceSupported();
COMMAND("HapticFeedback.TurnOn", "Set HapticFeedback system status.")
std::string TurnOn(HapticFeedback& haptics);
COMMAND("HapticFeedback.TurnOff", "Set HapticFeedback system status.")
std::string TurnOff(HapticFeedback& haptics);
COMMAND("HapticFeedback.SetLoopedHapticType", "Set the haptic type that will be played in a loop.")
void SetLoopedHapticType(HapticFeedbackType type);
COMMAND("HapticFeedback.SetLoopedDelay", "Set the delay that will be played in a loop.")
void SetLoopedDelay(float seconds);
COMMAND("HapticFeedback.StartVibrationLoop", "Start the vibration debug loop.")
std::string StartVibrationLoop(HapticFeedback& haptics);
COMMAND("HapticFeedback.SetLoggerState", "Writes each sequence that is played into the log")
void SetLoggerState(HapticFeedback& haptics, bool isOn);
// clang-format on

}  // namespace haptics
