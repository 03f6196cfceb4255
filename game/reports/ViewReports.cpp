/*
 * Logs when views are shown and closed, and how many seconds the player had them before him.
 * Appear notes the value of SecondsHere for a view, Disappear takes the difference, and
 * ChangeFocus stops that count while the application is out of focus.
 */
#include "game/reports/ViewReports.h"

#include "engine/base/Clock.h"
#include "game/analytics/Analytics.h"
#include "game/ui/Button.h"

namespace reports {

using engine::Clock;

// Stands still while he is away. If he leaves at 100 and returns at 130, it gives 100 in between,
// and 130 - 30 = 100 on his return.
double ViewReports::SecondsHere() const { return left.value_or(Clock::RealTime()) - away; }

static std::optional<std::string> Parameters(const views::UIView& view) {
    if (view.Parameters.empty()) return std::nullopt;
    return fmt::format("{}", fmt::join(view.Parameters, ","));
}

void ViewReports::Appear(const views::UIView& view) {
    if (view.DisableViewAnalytics) return;
    shown.push_back({&view, SecondsHere()});
    needs.analytics.LogEvent(ViewShownEvent{view.GetObject().name, Parameters(view)});
}

void ViewReports::Disappear(const views::UIView& view) {
    const auto found = std::ranges::find(shown, &view, &Shown::view);
    // Such as a view whose analytics were disabled when it appeared: without a start, no end is
    // told.
    if (found == shown.end()) return;
    // Has to be read before the erase, which makes found invalid.
    const double seconds = SecondsHere() - found->since;
    shown.erase(found);
    const std::string& button = ui::UIButton::LastActivatedMethod;
    needs.analytics.LogEvent(ViewClosedEvent{.ViewName = view.GetObject().name,
                                             .ViewButton = button.empty() ? "Close" : button,
                                             .ViewParams = Parameters(view),
                                             .SecondsOpen = static_cast<int>(std::nearbyint(seconds))});
}

void ViewReports::ChangeFocus(bool isBack) {
    if (!isBack)
        left = Clock::RealTime();
    else if (left)  // else he went while the game was starting, when no view was shown
        away += Clock::RealTime() - *std::exchange(left, {});
}

}  // namespace reports
