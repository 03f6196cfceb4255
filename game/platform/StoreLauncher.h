#pragma once

// Sends the player to the store from which the game came.

#include "game/foundation/Names.h"

namespace platform {

struct AppStore {
    std::string urlPrefix;
    std::string reviewUrlSuffix;  // empty: the store has no page for reviews

    static AppStore GooglePlay() { return {"market://details?id=", ""}; }
    static AppStore AmazonAppstore() { return {"amzn://apps/android?p=", ""}; }
    static AppStore AppMarket() { return {"appmarket://details?id=", ""}; }
    static AppStore IosAppstore() { return {"https://apps.apple.com/app/id", "?action=write-review"}; }
};

class StoreLauncher {
public:
    StoreLauncher(std::string gameId, AppStore store) : gameId(std::move(gameId)), store(std::move(store)) {}
    StoreLauncher() = default;  // of a game that no store offers: it opens nothing

    void OpenCurrentStore() const { Open(gameId); }
    void OpenStoreForGameId(const std::string& otherGameId) const { Open(otherGameId); }
    void OpenStoreForUserReview() const;

private:
    void Open(const std::string& suffix) const;
    const std::string gameId;
    const std::optional<AppStore> store;
};

}  // namespace platform
