#pragma once

#include "game/liveops/FeatureReports.h"

namespace liveops {

// A newer entry of the schedule has taken the place of a running one.
struct EVENT("featureUpdated") FeatureUpdatedEvent : FeatureEventBase {};

}  // namespace liveops
