#pragma once

// What a flow does with a figure on its track 0, up to some moment of the animation.
//
//     co_await PlayUntilEvent(gardener, "Throw", "Release");
//     flight.Start(ThrowSeed());
//
// Whoever ends a routine early, replaces the animation or destroys the figure leaves nothing behind. An animation or an
// event that is not there ends it at once.

#include "engine/scene/Curve.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "game/foundation/Routine.h"

namespace views {

using Figure = Handle<engine::SkeletalAnimation>;

// In seconds; the last one of that name. -1: there is none.
float GetEventTime(Figure figure, const std::string& animation, const std::string& event);

// Shows the animation from there on, in this very frame. Gives the event's time, or 0 if nothing has changed.
float PlayStartingFromEvent(Figure figure, const std::string& animation, const std::string& startEvent);

Routine<> PlayUntilEnd(Figure figure, std::string animation);
Routine<> PlayUntilEvent(Figure figure, std::string animation, std::string event);
Routine<> WaitForEvent(Figure figure, std::string event);  // of what plays now

// From one time of the animation to another, in a duration of its own.
Routine<> PlayTimeline(Figure figure, std::string animation, float startTime, float endTime, float duration,
                       int repeatCount = 1, engine::Curve curve = {});
Routine<> PlayTimeline(Figure figure, std::string animation, std::string startEvent, std::string endEvent,
                       float duration, int repeatCount = 1, engine::Curve curve = {});

// Over and over; without a duration until somebody ends it.
Routine<> PlayLoopBetweenEvents(Figure figure, std::string animation, std::string startEvent, std::string endEvent,
                                float duration = -1);

// Jumps to the ends of what plays on any track; false if nothing does. So a first tap ends a view's entrance, the next one
// the view.
bool FinishAnimations(Figure figure);

}  // namespace views
