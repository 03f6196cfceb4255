#include "game/cloud/CloudConfiguration.h"

#include "game/backend/Backend.h"
#include "game/backend/LiveContent.h"
#include "game/foundation/Logging.h"

namespace cloud {

Routine<CloudDelivery> SynchronizeConfiguration(backend::Backend& backend, backend::TargetingParameters& targeting,
                                                ConfigurationService& configuration) {
    auto reply = co_await backend.Call(backend::ConfigurationGetModified,
                                       {configuration.GetVersion(), targeting.GetTargetingParameters()});
    if (!reply.WasSuccessful()) co_return nullptr;
    Json& modules = reply.result.Configuration;
    if (modules.IsObject()) co_return [&configuration, modules = std::move(modules)] { configuration.Update(modules); };
    if (reply.code != backend::ReturnCode::NoErrorAlreadyLatestVersion)
        Log::Error("CloudConfiguration", "Was expecting newer configuration but it was {}",
                   modules.IsNull() ? "null" : modules.KindName());
    co_return nullptr;
}

}  // namespace cloud
