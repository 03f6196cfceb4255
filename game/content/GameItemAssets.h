#pragma once

// Pictures and models of gifts that are too large for an atlas, such as an animal. They are fetched when somebody shows them.
// Whoever owns such items knows their art:
//
//     art.RegisterProvider([this](const std::string& item) { return ArtOf(item); });           // none: not his
//
//     if (!co_await downloads.Fetch(art.GetPrerequisites("Pet|Rabbit"))) co_return;            // before a view that needs it
//     for (auto& one : art.GetAssets("Pet|Rabbit")) …

#include "game/analytics/Events.h"
#include "game/composition/Prerequisites.h"
#include "game/composition/SystemComposer.h"
#include "game/content/StreamingAsset.h"

namespace content {

struct GameItemAsset {
    StreamingAsset asset;  // a template or a texture
    // Of a template: how it stands there, and what it does when the player has got it.
    std::string defaultAnimation, reactionAnimation;
};

class GameItemAssets {
public:
    explicit GameItemAssets(analytics::IAnalytics& analytics) : analytics(analytics) {}

    using Provider = std::function<std::vector<GameItemAsset>(const std::string& item)>;
    void RegisterProvider(Provider provider) { providers.push_back(std::move(provider)); }

    std::vector<GameItemAsset> GetAssets(const std::string& item) const;  // "Pet|Rabbit": by domain and name
    composition::PrerequisiteList GetPrerequisites(const std::string& item) const;

private:
    analytics::IAnalytics& analytics;
    std::vector<Provider> providers;
};

struct GameItemAssetsSystem : composition::SystemComposer {
    struct Needs {
        analytics::IAnalytics& analytics;
    } needs;
    PROVIDES GameItemAssets gameItemAssets{needs.analytics};
};

}  // namespace content
