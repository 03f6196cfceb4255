#pragma once

// How long it takes until a place may offer the next film, for a button that counts down: "04:10", or "01:02:05". Whole
// days are not shown. Empty if it may offer one at once.
//
//     label.SetText(TimeLeft(coolDowns.SecondsLeft("Shop")));

namespace features::ads {

std::string TimeLeft(int seconds);

}  // namespace features::ads
