#include "game/feature/FeatureBundle.h"

#include "game/foundation/Logging.h"

namespace features {

FeatureBundle::~FeatureBundle() {
    if (bundle) bundle->Unload(false);  // what was made of it may still be on screen
}

void FeatureBundle::StartDownload() {
    if (!bundle && download.IsTerminated()) download.Start(Download());
}

Routine<> FeatureBundle::Download() {
    std::string problem;
    try {
        const auto result = co_await requests.CreateRequest(identifier).Download();
        if (result.Success()) bundle = result.assetBundle;
        problem = result.error;
    } catch (const std::exception& error) {  // no database knows it
        problem = error.what();
    }
    if (bundle) co_return AssetsDownloaded.Raise();
    Log::Warning("Features", "'{}' did not arrive, so its feature waits: {}", identifier.id, problem);
}

Handle<engine::Template> FeatureBundle::GetTemplate(const std::string& path) const {
    if (!bundle)
        throw std::logic_error(
            fmt::format("'{}' is wanted before the bundle '{}' was downloaded", path, identifier.id));
    auto found = bundle->Load<engine::Template>(path);
    if (!found) throw std::logic_error(fmt::format("There is no '{}' in the bundle '{}'", path, identifier.id));
    return found;
}

}  // namespace features
