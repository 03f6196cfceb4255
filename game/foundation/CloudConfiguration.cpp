#include "game/foundation/CloudConfiguration.h"

#include "game/foundation/Logging.h"

namespace foundation {

Routine<Json> ConfigurationSynchronizer::Synchronize() {
    constexpr int alreadyLatestVersion = 1;
    Json parameters = Json::Object{{"version", configuration.GetVersion()}};
    parameters["targetingParameters"] = targetingParameters();
    const Reply reply = co_await request("/game/v4/configuration/get", std::move(parameters));
    if (reply.returnCode < 0) co_return Json();
    const Json& modules = reply.result["configuration"];
    if (modules.IsNull() && reply.returnCode != alreadyLatestVersion)
        Log::Error("CloudConfiguration", "Was expecting newer configuration but it was null");
    co_return modules;
}

}  // namespace foundation
