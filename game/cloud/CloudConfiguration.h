#pragma once

#include "game/cloud/CloudSynchronizer.h"
#include "game/foundation/Configuration.h"

namespace cloud {

// Asks the service for the configuration modules that have changed since ours.
Routine<CloudDelivery> SynchronizeConfiguration(backend::Backend& backend, backend::TargetingParameters& targeting,
                                                ConfigurationService& configuration);

}  // namespace cloud
