/*
 * Shows an explanation with the team's window the first time a tab is seen, and keeps a saved
 * record of the tabs whose explanation was read. Teach picks the view by the tab's name and waits
 * for an answer, while the view brings its message box in after its own animation and takes it out
 * before.
 */
#include "game/features/teams/window/Lessons.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "game/tutorials/Tutorials.h"
#include "game/ui/Sprite.h"

namespace features::teams {

Routine<> TutorialView::AnimateIn() {
    const Handle box = messageBox;
    box->SetActive(false);
    co_await UIView::AnimateIn();
    // The view may have been destroyed during the wait, so the handle is tested before it is used
    // again.
    if (!box) co_return;
    box->SetActive(true);
    if (auto* pop = box->FindBelow<views::UIViewAnimator>()) co_await pop->AnimateIn();
}

Routine<> TutorialView::AnimateOut() {
    const Handle box = messageBox;
    if (auto* pop = box->FindBelow<views::UIViewAnimator>()) co_await pop->AnimateOut();
    if (!box) co_return;
    box->SetActive(false);
    co_await UIView::AnimateOut();
}

Routine<> SpriteColorViewAnimator::Fade(engine::Color from, engine::Color to) {
    const Handle<UISprite> sprite = GetObject().Get<UISprite>();
    const engine::Curve curve = animationCurve;
    const float duration = curve.Length();
    for (float elapsed = 0; sprite; elapsed += engine::Clock::FrameTime()) {
        // At the end of the curve the part is exactly 1, so the sprite lands on the target color
        // whatever the last key says, even with a curve of length 0.
        const float part = elapsed < duration ? std::clamp(curve.Evaluate(elapsed), 0.0f, 1.0f) : 1;
        sprite->SetColor(engine::Mix(from, to, part));
        if (elapsed >= duration) co_return;
        co_await Frame{};
    }
}

Routine<> TeamLessons::Teach(std::string tab) {
    static const std::map<std::string, std::string> looks{
        {"CREATE", "CreateTutorialView"}, {"JOIN", "JoinTutorialView"}, {"RANKING", "RankingTutorialView"}};
    Completed done = completed.Load();
    const auto look = looks.find(tab);
    if (look == looks.end() || Contains(done.Tabs, tab) || !tutorials::AreTutorialsAllowed()) co_return;
    co_await Frame{};  // the window, whose first tab this may be, comes before it
    auto& view = needs.assets.Create<TutorialView>("TeamTutorialsAssets/" + look->second);
    auto& window = needs.window;
    // Only the continue button counts as read; if the window closes or the player's team changes
    // meanwhile, the tab isn't saved.
    const bool isRead = co_await views::Ask<bool>(
        needs.views, view, {{view.ContinuePressed, true}, {window.Closed, false}, {window.needs.mine.Moved, false}});
    if (!isRead) co_return;  // next time again
    done.Tabs.push_back(tab);
    completed.Save(done);
}

void ExplainTeamsAgain(TeamLessons& lessons) { lessons.completed.Delete(); }

}  // namespace features::teams
