#include "game/story/NewTaskBubble.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/particles/ParticleSystem.h"
#include "game/foundation/FiberAnimation.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"
#include "game/ui/UICamera.h"

namespace story {

// ---- The bubble ----

void NewTaskBubble::StartAnimatingNewTasks(std::vector<const ITaskInfo*> tasks, TaskPanelView::Pictures pictures,
                                           bool stays) {
    if (std::ranges::none_of(tasks, [](auto* task) { return task->ActionType == TaskType::Default; })) return;
    StopAnimating();
    Tasks = std::move(tasks);
    fiber.Start(AnimateNewTasks(std::move(pictures), stays));
}

// Waits while the buttons are away, or something lies over them: it makes room for that, and comes back once that has gone and
// taps count. Until then the map may be on its way out, as after a window that leads on.
void NewTaskBubble::Update() {
    constexpr float seconds = 0.15f, later = 0.1f;
    const auto* camera = ui::UICamera::FindCameraForLayer(GetObject().layer);
    const bool isOnTop = camera && camera->HandlesEvents();
    if (isOnTop) fiber.Step();
    if (isOnTop && CurrentTask) pictured.Step();
    const float step = engine::Clock::FrameTime() / seconds;
    const bool isSeen = isOnTop && (room == 1 || !ui::UICamera::InputDisabled());
    room = std::clamp(room + (isSeen ? step : -step), -later / seconds, 1.f);
    pivot->SetActive(room > 0 && CurrentTask);
    pivot->transform.SetLocalScale({Vec2(size * std::max(room, 0.f)), 1});
}

void NewTaskBubble::StopAnimating() {
    fiber.Terminate();
    Tasks.clear();
}

void NewTaskBubble::Show(const ITaskInfo& task, const TaskPanelView::Pictures& pictures) {
    pictured.Start(ShowPicture(icon, iconless, [=] { return pictures(task); }));
    pictured.Step();
    title->SetText(task.GetLocalizedTitle());
    starPrice->SetText(std::to_string(task.StarsRequired));
    starPivot->SetActive(task.StarsRequired > 0);
    CurrentTask = &task;
}

Routine<> NewTaskBubble::AnimateNewTasks(TaskPanelView::Pictures pictures, bool stays) {
    co_await Wait{0.3f};
    OnExit away{[this] {
        CurrentTask = nullptr;
        if (pivot) pivot->SetActive(false);
    }};
    auto scale = [this](float to) { size = to; };
    for (; !Tasks.empty(); Tasks.erase(Tasks.begin())) {
        Show(*Tasks.front(), pictures);
        if (particles) particles->Play();
        co_await FiberAnimation::Animate(appearing.Length(), appearing, scale);
        while (stays) co_await Frame{};
        co_await Wait{shownFor};
        co_await FiberAnimation::Animate(0.15f, [=](float part) { scale(1 - part); });
    }
}

// ---- When it comes ----

NewTaskBubble* NewTaskButton::Bubble() const {
    auto* live = button.Live();
    return live ? live->GetObject().Get<NewTaskBubble>() : nullptr;
}

bool NewTaskButton::HasBegun() const {
    auto& main = needs.storylines.GetMainStorylineProgression();
    return main.CurrentChapter() > StorylineProgression::FirstPlayableChapter || !main.IsFirstNonIntroTaskActive();
}

void NewTaskButton::Show(std::vector<const ITaskInfo*> tasks) {
    if (auto* bubble = Bubble(); bubble && !tasks.empty())
        bubble->StartAnimatingNewTasks(
            std::move(tasks), [this](auto& task) { return needs.panel.PictureOf(task); }, !HasBegun());
}

std::vector<const ITaskInfo*> NewTaskButton::StillToDo(std::vector<const ITaskInfo*> tasks) const {
    const auto active = needs.storylines.GetMainStorylineProgression().GetActiveTasks();
    std::erase_if(tasks, [&](auto* one) { return !Contains(active, one); });
    return tasks;
}

// The player has come to the map.
void NewTaskButton::Remind() {
    if (needs.storylines.DoesStorylineExist(StorylineDatabase::Main) && !HasBegun())
        Show(needs.storylines.GetMainStorylineProgression().GetActiveTasks(TaskType::Default));
}

void NewTaskButton::TaskEnded(const ITaskInfo& task) {
    auto* bubble = Bubble();
    if (!IsForMain(task) || !bubble) return;            // without one the new ones wait for the next end
    bubble->StopAnimating();                            // of a whole day one task after the other is new, and done
    Show(StillToDo(std::exchange(unlockedTasks, {})));  // some are done since, such as this one
}

void NewTaskButton::DropOutdated() {
    auto* bubble = Bubble();
    if (!bubble || bubble->Tasks.empty()) return;
    auto left = StillToDo(bubble->Tasks);
    if (Contains(left, bubble->Tasks.front())) {
        bubble->Tasks = std::move(left);
    } else {
        bubble->StopAnimating();
        Show(std::move(left));
    }
}

Routine<> NewTaskButton::Pressed() {
    auto* bubble = Bubble();
    if (!bubble || !bubble->CurrentTask) co_return;
    needs.events.NewTaskButtonClicked.Raise(*bubble->CurrentTask);
    co_await needs.panel.Show();
}

}  // namespace story
