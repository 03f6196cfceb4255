#include "game/liveops/spare/PlacementsUIFeedback.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "engine/render/Overlay.h"

namespace liveops {

// By the errors that Placements reports.
static const std::map<std::string_view, std::string_view> messages{
    {"PlacementIdNotFound",
     "An IPlacementRunnable with ID:\n\n{}\n\n is not found in the config.\nThere must be an entry in the dashboard"},
    {"PlacementIdHasMultipleCategories", "Multiple categories found for runnable with ID:\n\n{}\n\n"},
    {"CategoryNotFoundForPlacementId", "No category found for runnable with ID:\n\n{}\n\n"},
};

PlacementsUIFeedback::PlacementsUIFeedback(analytics::IAnalytics& analytics)
    : told(analytics.EventLogged,
           [this](const analytics::LoggedEvent& event) {
               const auto found = messages.find(event.Parameters["errorName"].Text());
               if (found == messages.end()) return;
               message = fmt::format(fmt::runtime(found->second), event.Parameters["data0"].Text());
               until = engine::Clock::RealTime() + 10;
           }),
      drawing(engine::Overlay::Drawing, [this] { Draw(); }) {}

std::string_view PlacementsUIFeedback::Shown() const {
    return engine::Clock::RealTime() < until ? message : std::string_view();
}

void PlacementsUIFeedback::Draw() const {
    if (Shown().empty()) return;
    constexpr float textHeight = 13;
    const float top = engine::Device::ScreenSize().y / 2 - 50;
    const float width = std::max(300.f, engine::Overlay::Measure(message, textHeight).x + 8);
    engine::Overlay::Box({0, top, width, 100}, {0.2f, 0.2f, 0.2f, 0.8f});
    engine::Overlay::Text({4, top + 2}, message, textHeight);
}

}  // namespace liveops
