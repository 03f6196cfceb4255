#include "game/liveops/Badges.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "game/foundation/FeatureGuard.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FullScreenManager.h"
#include "game/foundation/Logging.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/View.h"
#include "game/views/ViewManager.h"

namespace liveops {

std::vector<std::string> BadgeTypes() {
    return {"Red Numbered", "Green Numbered", "Red Exclamation", "Green Exclamation"};
}

void NotificationBadgeVisuals::Show(std::optional<BadgeLook> look, bool animated) {
    const auto before = std::exchange(shown, look);
    GetObject().SetActive(look.has_value());
    if (!look || before == look) return;
    const bool counts =
        before && before->isGreen == look->isGreen && before->number > 0 && before->number < look->number;
    if (animated && IsActiveAndEnabled()) return fiber.Start(Pop(counts));  // nothing would end it where nobody sees it
    Draw();
}

// A number that grows changes while it is small.
Routine<> NotificationBadgeVisuals::Pop(bool counts) {
    OnExit restore{[this] {
        Draw();
        GetObject().transform.SetLocalScale({1, 1, 1});
    }};
    const auto scale = [this](float size) { GetObject().transform.SetLocalScale({size, size, 1}); };
    if (counts) co_await FiberAnimation::Animate(changeNumberDuration, [=](float part) { scale(1 - part * 0.5f); });
    Draw();
    const float from = counts ? 0.5f : 0;
    co_await FiberAnimation::Animate(appearDuration, [=, this](float part) {
        const float swing = 1 + std::sin(part * 3.14159f) * appearSwing;
        scale((from + (1 - from) * std::min(part * 2, 1.0f)) * swing);
    });
}

void NotificationBadgeVisuals::Draw() {
    if (!shown) return;
    GetObject().Get<ui::UISprite>()->SetSprite(shown->isGreen ? "BadgeGreen" : "BadgeRed");
    label->SetText(shown->number > 0 ? std::to_string(shown->number) : "!");
}

void NotificationBadgeVisuals::Disabled() { fiber.Terminate(); }

NotificationBadges::NotificationBadges(ConfigurationService& configuration, views::UIViewManager& views,
                                       FullScreenManager& screens)
    : config(configuration.GetConfiguration<NotificationBadgesConfig>()),
      views(views),
      screens(screens),
      covers(screens.PreChange.Register([this](this auto, ChangeInfo) -> Routine<> {
          isCovered = true;
          co_return;
      })),
      uncovered(screens.PostChange.Register([this](this auto, ChangeInfo) -> Routine<> {
          isCovered = false;
          ScreenUncovered.Raise();
          co_return;
      })) {}

bool NotificationBadges::IsScreenCovered() const { return isCovered && screens.IsChanging(); }

std::vector<BadgeLook> NotificationBadges::Choose(const Sources& sources) const {
    std::vector<BadgeLook> looks;
    if (!config->Enabled) return looks;
    for (auto& [type] : config->PriorityOfBadges) {
        const bool isGreen = type == "Green Numbered" || type == "Green Exclamation";
        if (type == "Red Numbered" || type == "Green Numbered") {
            auto& number = isGreen ? sources.greenNumber : sources.redNumber;
            if (const int count = number ? number() : 0; count > 0) looks.push_back({isGreen, count});
        } else if (auto& sign = isGreen ? sources.greenSign : sources.redSign; sign && sign()) {
            looks.push_back({isGreen});
        }
    }
    return looks;
}

NotificationBadge::NotificationBadge(NotificationBadges& badges, NotificationBadges::Sources given)
    : badges(badges),
      sources({Guarded(std::move(given.redNumber)), Guarded(std::move(given.greenNumber)),
               Guarded(std::move(given.redSign)), Guarded(std::move(given.greenSign)), std::move(given.seenIn)}),
      pushed(badges.views.OnViewStackPush, [this] { Refresh(); }),
      popped(badges.views.OnViewStackPop, [this] { Refresh(); }),
      uncovered(badges.ScreenUncovered, [this] { Refresh(); }),
      opened(badges.views.ViewWillAppear, [this](views::UIView& view) {
          if (!sources.seenIn.empty() && view.GetObject().name.contains(sources.seenIn))
              seen = this->badges.Choose(sources);
      }) {}

void NotificationBadge::ShowOn(const Object& button) {
    visuals = button.FindBelow<NotificationBadgeVisuals>(engine::Inactive::Include);
    if (visuals) visuals->Show(latest, false);
}

void NotificationBadge::Remind() {
    seen.clear();
    Refresh();
}

void NotificationBadge::Refresh() {
    if (!visuals || badges.IsScreenCovered()) return;
    if (visuals->GetObject().FindAbove<views::UIView>() == badges.views.GetTopLayerView()) Update();
}

static std::string Describe(const std::optional<BadgeLook>& look) {
    if (!look) return "Undefined";
    return (look->isGreen ? "Green, " : "Red, ") + (look->number ? std::to_string(look->number) : "Exclamation");
}

void NotificationBadge::Update() {
    const double start = engine::Clock::Stopwatch();
    const auto looks = badges.Choose(sources);
    const auto look = std::ranges::find_if(looks, [this](auto& each) { return !Contains(seen, each); });
    const auto before = std::exchange(latest, look == looks.end() ? std::nullopt : std::optional(*look));
    const Object* button = visuals->GetObject().Parent();
    if (button && before != latest)
        Log::Debug("NotificationBadges", "Transition badge -> ID: {}, From: {}, To: {}", button->name, Describe(before),
                   Describe(latest));
    visuals->Show(latest, true);
    const int taken = static_cast<int>((engine::Clock::Stopwatch() - start) * 1000);
    if (button && taken > 0)
        Log::Debug("NotificationBadges", "Updating badge for feature {} took {} milliseconds", button->name, taken);
}

}  // namespace liveops
