#include "game/story/TaskPanel.h"

#include "game/foundation/Localization.h"
#include "game/map/Pictures.h"
#include "game/map/Props.h"

namespace story {

void TaskPanelView::Fill(const StorylineProgression& story, const Pictures& pictures) {
    constexpr float distance = 138;
    day->SetText(L::Format("Day {0}", story.CurrentChapter()));
    progress->fillAmount = story.GetChapterProgressionNormalized();
    progress->SetFillAmount(progress->fillAmount);
    const auto tasks = story.GetActiveTasks(TaskType::Default);
    nothing->SetActive(tasks.empty());
    float y = distance * (static_cast<float>(tasks.size()) - 1) / 2;
    for (auto* task : tasks) {
        auto& row = *engine::Template::CopyTree(rowTemplate->GetObject(), rows.Get(), {}).Get<TaskRow>();
        row.GetTransform().SetLocalPosition({0, std::exchange(y, y - distance), 0});
        row.title->SetText(task->GetLocalizedTitle());
        auto picture = pictures(*task);
        row.picture->GetObject().SetActive(static_cast<bool>(picture));
        if (picture) row.picture->SetTexture(picture);
        row.price->SetText(std::to_string(task->StarsRequired));
        row.GetObject().SetActive(true);
        clicks.emplace_back(row.buy->Clicked, [=, this] {
            Chosen = task;
            Chose.Raise();
        });
    }
}

Handle<engine::Texture> TaskPanel::PictureOf(const ITaskInfo& task) const {
    for (auto& change : needs.props.ChangesOf(task)) {
        auto* prop = needs.areas.GetMapComponent<map::MapProp>(change.propID);
        auto* variation = prop ? prop->FirstPickableVariation() : nullptr;
        auto* area = prop ? prop->GetObject().FindAbove<map::MapArea>() : nullptr;
        if (area && variation) return area->LoadPicture("Icons/" + variation->icon);
    }
    return nullptr;
}

Routine<> TaskPanel::Show() {
    auto& story = needs.storylines.GetMainStorylineProgression();
    if (story.IsOutOfContent()) {
        needs.events.OutOfStoryContent.Raise();
        co_return;
    }
    auto& view = Create<TaskPanelView>("Story/TaskPanelView");
    view.Fill(story, [this](auto& task) { return PictureOf(task); });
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
