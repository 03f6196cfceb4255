#pragma once

// Shows over the game what is wrong with the lists of pop-ups, for who writes them. It is told as an error all the same.
//
//     PlacementsUIFeedback feedback{analytics};

#include "game/analytics/Analytics.h"

namespace liveops {

class PlacementsUIFeedback {
public:
    explicit PlacementsUIFeedback(analytics::IAnalytics& analytics);
    std::string_view Shown() const;  // the latest, for ten seconds

private:
    void Draw() const;
    std::string message;
    double until = 0;
    On told, drawing;
};

}  // namespace liveops
