#include "game/story/TaskPanel.h"

#include "game/foundation/Localization.h"

namespace story {

void TaskPanelView::Fill(const StorylineProgression& story) {
    constexpr float distance = 118;
    day->SetText(L::Format("Day {0}", story.CurrentChapter()));
    const auto tasks = story.GetActiveTasks(TaskType::Default);
    nothing->SetActive(tasks.empty());
    float y = distance * (static_cast<float>(tasks.size()) - 1) / 2;
    for (auto* task : tasks) {
        auto& row = *engine::Template::CopyTree(rowTemplate->GetObject(), rows.Get(), {}).Get<TaskRow>();
        row.GetTransform().SetLocalPosition({0, std::exchange(y, y - distance), 0});
        row.title->SetText(task->GetLocalizedTitle());
        row.price->SetText(std::to_string(task->StarsRequired));
        row.GetObject().SetActive(true);
        clicks.emplace_back(row.buy->Clicked, [=, this] {
            Chosen = task;
            Chose.Raise();
        });
    }
}

Routine<> TaskPanel::Show() {
    auto& view = Create<TaskPanelView>("Story/TaskPanelView");
    view.Fill(needs.storylines.GetMainStorylineProgression());
    const ITaskInfo* chosen = nullptr;
    On choose{view.Chose, [&] { chosen = view.Chosen; }};
    if (!co_await views::Ask<bool>(needs.views, view, views::Closes::InHandler,
                                   {{view.Closed, false}, {view.Chose, true}}))
        co_return;
    if (needs.inventory.GetAmount("star") < chosen->StarsRequired) co_return;
    needs.events.TaskCompletedByCurrency.Raise(
        *chosen, TaskCost{"star", chosen->StarsRequired, fmt::format("CompleteTask '{}'", chosen->ID)});
}

}  // namespace story
