#pragma once

// Further looks at the events of a figure's animation. Loops are named by theirs: "ScratchStart" to "ScratchEnd".

#include "game/views/SkeletalRoutines.h"

namespace views {

std::vector<float> GetEventTimings(Figure figure, const std::string& animation, const std::string& event);

// One of the events that end with "start", by chance; empty if there is none.
std::string GetRandomStartOfLoopEventName(Figure figure, const std::string& animation);
// The event that ends that loop; the first one, or any.
std::string GetEndOfLoopEventName(Figure figure, const std::string& animation, std::string startOfLoop,
                                  bool getRandomIfMultiple = false);

// Of what plays now. The callback learns at once how many seconds are left.
Routine<> WaitUntilEvent(Figure figure, std::string animation, std::string event,
                         std::function<void(float secondsLeft)> duration);

Routine<> WaitForEnd(engine::Tracks::Entry entry);  // of its first round; or until another animation takes its place

void TrySetSlotColor(engine::Skeleton& skeleton, std::string_view slot, const Color& color);
void TryShowSlot(engine::Skeleton& skeleton, std::string_view slot, bool show);

}  // namespace views
