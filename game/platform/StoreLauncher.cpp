#include "game/platform/StoreLauncher.h"

#include "engine/device/Simulators.h"
#include "game/foundation/Logging.h"

namespace platform {

static const Category category = "AppStoreLauncher";

void StoreLauncher::OpenStoreForUserReview() const {
    const std::string reviewUrlSuffix = store ? store->reviewUrlSuffix : "";
    if (store && reviewUrlSuffix.empty())
        Log::Warning(category,
                     "Can not open store page for review do to missing reviewUrlSuffix parameter. Opening store page "
                     "instead");
    Open(gameId + reviewUrlSuffix);
}

void StoreLauncher::Open(const std::string& suffix) const {
    if (!store)
        return Log::Info(category,
                         "No store was launched, since no store launcher was available for the current application.");
    if (store->urlPrefix.empty())
        return Log::Warning(category, "Can not launch store page for game {} due to missing url path: {}", gameId,
                            suffix);
    engine::OpenAddress(store->urlPrefix + suffix);
}

}  // namespace platform
