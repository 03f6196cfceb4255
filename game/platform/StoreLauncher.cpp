#include "game/platform/StoreLauncher.h"

#include "engine/device/Simulators.h"
#include "game/foundation/Logging.h"

namespace platform {

static const Category category = "AppStoreLauncher";

void StoreLauncher::OpenStoreForUserReview() const {
    if (store.reviewUrlSuffix.empty())
        Log::Warning(category,
                     "Can not open store page for review do to missing reviewUrlSuffix parameter. Opening store page "
                     "instead");
    Open(gameId + store.reviewUrlSuffix);
}

void StoreLauncher::Open(const std::string& suffix) const {
    if (store.urlPrefix.empty())
        return Log::Warning(category, "Can not launch store page for game {} due to missing url path: {}", gameId,
                            suffix);
    engine::OpenAddress(store.urlPrefix + suffix);
}

}  // namespace platform
