#include "game/story/TaskPanel.h"

#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/map/Pictures.h"
#include "game/map/Props.h"

namespace story {

// ---- Gifts on the bar ----

void StoryRewardIndicator::Initialize(const IStoryRewardDefinition& gift, const economy::InventoryService& inventory) {
    Place = gift.NormalizedProgression;
    const int type = std::clamp(gift.RewardType, 0, static_cast<int>(spriteNames.size()) - 1);
    if (!spriteNames.empty()) rewardSprite->SetSprite(spriteNames[type]);
    rewardGrid->Initialize(inventory, gift.Items, true);
}

void TaskPanelView::AddGift(const IStoryRewardDefinition& gift, const economy::InventoryService& inventory) {
    auto& shown = giftTemplate->Create<StoryRewardIndicator>(&progress->GetObject());
    shown.Initialize(gift, inventory);
    progress->PlaceTransformAtFillPosition(shown.GetObject(), shown.Place, -3);
    if (auto* goal = shown.GetObject().Get<views::ProgressBarGoal>())
        progress->AddGoal(static_cast<int>(shown.Place * 100), *goal, static_cast<int>(gifts.size()));
    gifts.emplace_back(&shown);
}

void TaskPanelView::RemoveGifts(float upTo) {
    for (auto& gift : gifts)
        if (gift && gift->Place <= upTo) gift->GetObject().SetActive(false);
}

// ---- Tasks ----

TaskRow& TaskPanelView::AddRow(const ITaskInfo& task, const Pictures& pictures) {
    auto& row = *engine::Template::CopyTree(rowTemplate->GetObject(), rows.Get(), {}).Get<TaskRow>();
    row.title->SetText(task.GetLocalizedTitle());
    auto picture = pictures(task);
    row.picture->GetObject().SetActive(static_cast<bool>(picture));
    if (picture) row.picture->SetTexture(picture);
    row.price->SetText(std::to_string(task.StarsRequired));
    row.GetObject().SetActive(true);
    return row;
}

void TaskPanelView::Fill(const StorylineProgression& story, const Pictures& pictures) {
    day->SetText(L::Format("Day {0}", story.CurrentChapter()));
    auto* last = story.GetClaimableTask();
    const float reached =
        last ? story.GetPreviousChapterProgressionNormalized() : story.GetChapterProgressionNormalized();
    progress->SetValue(reached * 100, 100);
    if (last && last->StarsRequired > 0) {
        done = &AddRow(*last, pictures);
        done->buy->GetObject().SetActive(false);
    }
    for (auto* task : story.GetActiveTasks(TaskType::Default)) {
        auto& row = AddRow(*task, pictures);
        open.emplace_back(&row);
        const bool isFree = task->StarsRequired < 1;
        row.buy->GetObject().SetActive(!isFree);
        row.take->GetObject().SetActive(isFree);
        for (auto& button : {row.buy, row.take})
            clicks.emplace_back(button->Clicked, [=, this, place = Handle(button)] {
                Chose.Raise(*task, place->GetTransform().Position());
            });
    }
    Arrange(0);
}

void TaskPanelView::Arrange(float part) {
    constexpr float head = 214, foot = 24;
    const float room = done ? 1 - part : 0;
    const float height = head + foot + distance * std::max(1.f, static_cast<float>(open.size()) + room);
    dialog->SetSizeAndDoLayout({dialog->Size().x, height});
    float y = height / 2 - head - distance / 2;
    if (done) done->GetTransform().SetLocalPosition({0, y, 0});
    y -= distance * room;
    for (auto& row : open) row->GetTransform().SetLocalPosition({0, std::exchange(y, y - distance), 0});
}

Routine<> TaskPanelView::ShowWhatWasDone(float progressNow) {
    Handle<TaskPanelView> self = this;
    if (done) {
        co_await FiberHelper::Wait(0.25f);
        if (self) done->tick->SetActive(true);
        co_await FiberHelper::Wait(0.6f);
        if (!self) co_return;
        co_await FiberAnimation::Animate(0.3f, [self](float part) {
            if (!self) return;
            self->done->GetTransform().SetLocalScale({1 - part, 1 - part, 1});
            self->Arrange(part);
        });
        if (!self) co_return;
        done->GetObject().SetActive(false);
    }
    const int before = static_cast<int>(std::lround(progress->fillAmount * 100));
    co_await progress->Animate(before, static_cast<int>(std::lround(progressNow * 100)), 100, 0.8f);
}

Handle<engine::Texture> TaskPanel::PictureOf(const ITaskInfo& task) const {
    for (auto& change : needs.props.ChangesOf(task)) {
        auto* prop = needs.areas.GetMapComponent<map::MapProp>(change.propID);
        if (auto* variation = prop ? prop->FirstPickableVariation() : nullptr) return variation->LoadIcon();
    }
    return nullptr;
}

// ---- A visit ----

bool TaskPanel::CanBuySomething() const {
    if (!needs.storylines.DoesStorylineExist(StorylineDatabase::Main)) return false;
    const auto tasks = needs.storylines.GetMainStorylineProgression().GetActiveTasks(TaskType::Default);
    return std::ranges::any_of(tasks, [&](auto* task) { return task->StarsRequired <= Stars(); });
}

Routine<> TaskPanel::Greet(Handle<TaskPanelView> view, StorylineProgression* story) {
    const float reached = story->GetChapterProgressionNormalized();
    const bool hadGifts = !needs.gifts.GetVisibleChapterRewards(*story).empty();
    co_await view->ShowWhatWasDone(reached);
    co_await needs.gifts.Give(story);
    if (view) view->RemoveGifts(reached);
    story->ResetClaiming();
    if (hadGifts && needs.gifts.GetVisibleChapterRewards(*story).empty())
        co_await needs.events.LastRewardClaimed.InvokeAll(story->Chapter());
}

Routine<> TaskPanel::Show() {
    auto& story = needs.storylines.GetMainStorylineProgression();
    const bool hasTasks = !story.IsOutOfContent();
    if (!hasTasks && needs.gifts.GetClaimableRewards(story).empty()) {
        needs.events.OutOfStoryContent.Raise();
        co_return;
    }
    Handle<TaskPanelView> view = &Create<TaskPanelView>("Story/TaskPanelView");
    view->Fill(story, [this](auto& task) { return PictureOf(task); });
    for (auto* gift : needs.gifts.GetVisibleChapterRewards(story)) view->AddGift(*gift, needs.inventory);
    views::ScopedView open{view};
    auto state = needs.views.ShowView(*view);
    needs.events.BrowseTasksStarted.Raise();
    co_await Greet(view, &story);

    const ITaskInfo *chosen = nullptr, *bought = nullptr;
    Vec3 place;
    bool isLeaving = !hasTasks, wantsToPlay = false;
    On close{view->Closed, [&] { isLeaving = true; }};
    On choose{view->Chose, [&](const ITaskInfo& task, const Vec3& at) {
                  chosen = &task;
                  place = at;
              }};
    bool isPaying = false;  // the stars are taken at the task's end: until the counter has gone, it shows them gone
    OnExit paid{[&] {
        if (isPaying) needs.visualInventory.UnpauseUpdates();
    }};
    for (; !isLeaving && !state->ClosingResult.has_value(); co_await Frame{}) {
        auto* task = std::exchange(chosen, nullptr);
        if (!task) continue;
        if (const int owned = Stars(); owned >= task->StarsRequired) {
            bought = task;
            isPaying = task->StarsRequired > 0;
            if (!isPaying) break;
            needs.visualInventory.PauseUpdates();
            auto stars = needs.visualInventory.CreateAnimator({.initialize = false});
            stars->AddAnimatingItem("star", owned, owned - task->StarsRequired);
            co_await stars->Animate([=](auto&) { return place; });
            break;
        }
        auto& question = Create<NotEnoughStarsView>("Story/NotEnoughStarsView");
        wantsToPlay = co_await views::Ask<bool>(needs.views, question, views::Closes::InHandler,
                                                {{question.Closed, false}, {question.PlayClicked, true}});
        isLeaving = wantsToPlay;
    }
    if (view && !view->IsClosing()) view->Close();
    co_await state->WaitForClose();
    if (!hasTasks) needs.events.OutOfStoryContent.Raise();
    if (wantsToPlay) needs.events.PlayLevelClicked.Raise();
    if (!bought) co_return;
    needs.events.TaskCompletedByCurrency.Raise(
        *bought, TaskCost{"star", bought->StarsRequired, fmt::format("CompleteTask '{}'", bought->ID)});
    if (isPaying) co_await FiberHelper::Wait(1);
}

}  // namespace story
