#pragma once

// Asks the server for the configuration modules that have changed, at each cloud synchronisation.

#include "game/foundation/Configuration.h"
#include "game/foundation/Routine.h"

namespace foundation {

class ConfigurationSynchronizer {
public:
    struct Reply {
        int returnCode = -1;  // negative: it failed
        Json result;
    };
    // Sends a request as this device; the path and the parameters are its own.
    using Request = std::function<Routine<Reply>(std::string path, Json parameters)>;

    ConfigurationSynchronizer(ConfigurationService& configuration, Request request,
                              std::function<Json()> targetingParameters)
        : configuration(configuration),
          request(std::move(request)),
          targetingParameters(std::move(targetingParameters)) {}

    Routine<Json> Synchronize();  // null if nothing has changed, or without an answer
    void OnNewData(const Json& rawConfiguration) { configuration.Update(rawConfiguration); }

private:
    ConfigurationService& configuration;
    const Request request;
    const std::function<Json()> targetingParameters;
};

}  // namespace foundation
