/*
 * Runs a visit to the task panel of the main storyline: it shows what was just finished, hands
 * over gifts, and lets the player spend stars on one task or on the whole day. The view lays
 * itself out, animates and raises Chose; the panel's Show loop compares the order with the stars
 * owned and passes the result on as events. A view is built in order: Fill makes the rows, then
 * gifts and the day's offer are added, and ShowWhatCanBePaid greys what is too dear. The view may
 * vanish during a wait, so coroutines hold a Handle and test it again afterwards.
 */
#include "game/story/TaskPanel.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Graphics.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/persistence/UserSettings.h"
#include "game/story/DayContent.h"
#include "game/story/FlyingStars.h"
#include "game/story/StartChapter.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"

namespace story {

// ---- Gifts on the bar ----

void StoryRewardIndicator::Initialize(const IStoryRewardDefinition& gift, const economy::InventoryService& inventory) {
    Place = gift.NormalizedProgression;
    // A type beyond the list takes the last sprite: with three names, type 7 shows the third.
    // Without names the sprite stays as it is.
    if (!spriteNames.empty())
        rewardSprite->SetSprite(spriteNames[std::clamp(gift.RewardType, 0, static_cast<int>(spriteNames.size()) - 1)]);
    rewardGrid->Promise(inventory, gift.Items, true);
    constexpr float room = 93;  // for a thing and its amount
    auto& things = *rewardGrid->itemArea;
    // The slots exist only after Promise, so the width is measured here. Three things need 279; if
    // the area is 200 wide, it and the tooltip's box both grow by 79, which keeps the margin
    // between them. Neither ever shrinks.
    const float more = room * static_cast<float>(rewardGrid->GetSlotItems().size()) - things.Element().Size().x;
    if (more <= 0) return;
    for (auto* element : {ui::GetElement(*tooltipPivot->FindChild("box")), &things.Element()})
        element->SetSizeAndDoLayout(element->Size() + Vec2(more, 0));
    things.Layout();
}

void TaskPanelView::AddGift(const IStoryRewardDefinition& gift, const economy::InventoryService& inventory) {
    // Initialize has to come before the placing, since it sets Place, from which both the position
    // and the goal on the bar's scale of 100 are taken.
    auto& shown = giftTemplate->Create<StoryRewardIndicator>(&progress->GetObject());
    shown.Initialize(gift, inventory);
    progress->PlaceTransformAtFillPosition(shown.GetObject(), shown.Place, -3);
    if (auto* goal = shown.GetObject().Get<views::ProgressBarGoal>())
        progress->AddGoal(static_cast<int>(shown.Place * 100), *goal, static_cast<int>(gifts.size()));
    gifts.emplace_back(&shown);
    // The click remembers the gift and not its index, because RemoveGifts moves the later ones
    // forward. The number raised counts from 1 among those still listed: once two of five are
    // gone, the former third is 1 of 3.
    clicks.emplace_back(shown.Opened, [this, opened = gifts.back()] {
        const auto place = std::ranges::find(gifts, opened);
        if (place == gifts.end()) return;  // it is on its way out
        GiftLookedAt.Raise(static_cast<int>(place - gifts.begin()) + 1, static_cast<int>(gifts.size()));
    });
}

static Routine<> Shrink(Handle<Object> object) {
    const Vec3 size = object->transform.LocalScale();
    co_await FiberAnimation::Animate(0.2f, [=](float part) {
        if (object) object->transform.SetLocalScale(size * (1 - part));
    });
    if (object) object->SetActive(false);
}

// Gifts leave the list at once, though their objects go on shrinking for a moment. One that lies
// exactly at upTo goes too: at 0.5, those at 0.25 and 0.5 vanish and one at 0.75 stays.
void TaskPanelView::RemoveGifts(float upTo) {
    std::erase_if(gifts, [upTo](auto& gift) {
        if (gift->Place > upTo) return false;
        FiberCtrl::Pool.Run(Shrink(&gift->GetObject()), true);
        return true;
    });
}

// ---- Tasks ----

Routine<> ShowPicture(Handle<ui::UITextureQuad> place, Handle<Object> without,
                      std::function<Handle<engine::Texture>()> find) {
    for (; place; co_await Wait{0.5f}) {
        const auto picture = find();
        place->GetObject().SetActive(static_cast<bool>(picture));
        if (without) without->SetActive(!picture);
        if (picture) co_return place->SetTexture(picture);
    }
}

TaskRow& TaskPanelView::AddRow(const ITaskInfo& task, const Pictures& pictures) {
    auto& row = *engine::Template::CopyTree(rowTemplate->GetObject(), rows.Get(), {}).Get<TaskRow>();
    row.title->SetText(task.GetLocalizedTitle());
    // The lambda copies the task and the finder, as the search may go on long after this call has
    // returned.
    pictured.Run(ShowPicture(row.picture, row.pictureless, [=] { return pictures(task); }), true);
    row.price->SetText(std::to_string(task.StarsRequired));
    row.stars = task.StarsRequired;
    row.GetObject().SetActive(true);
    return row;
}

void TaskPanelView::Fill(const StorylineProgression& story, const Pictures& pictures, float progressBefore) {
    day->SetText(L::Format("Chapter {0}", story.CurrentChapter()));
    auto* last = story.GetClaimableTask();
    // Without the animation ShowWhatWasDone leaves the bar alone, so it must start at its final
    // value.
    if (!animateProgressBar) progressBefore = story.GetChapterProgressionNormalized();
    progress->SetValue(std::round(progressBefore * 100), 100);
    // A finished task that cost nothing gets no row; done then stays empty, and the closing up is
    // skipped.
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
        // Both buttons raise the same order, and just one of them is visible. The order carries
        // the pressed button because Pay needs its position.
        for (auto& button : {row.buy, row.take})
            clicks.emplace_back(button->Button().Clicked, [=, this, pressed = Handle<Object>(button->GetObject())] {
                Chose.Raise({.task = task, .stars = task->StarsRequired, .button = pressed});
            });
    }
    Arrange(0);
}

// From 0 to 1.
Vec3 TaskPanelView::SizeOnItsWay(float part) const {
    // Only the width changes: it is 1 at both ends and reaches scaleMultiplier halfway. With a
    // multiplier of 1.2 it is about 1.14 at a quarter and 1.2 at a half.
    return {1.f + (scaleMultiplier - 1.f) * std::sin(std::numbers::pi_v<float> * part), 1};
}

float TaskPanelView::TimeToCloseUp() const {
    // Rows set off one after another, realignDelay apart, and each takes realignDuration. Three
    // rows with 0.3 and 0.1 need 0.5 seconds. The max keeps an empty list from wrapping the
    // unsigned subtraction.
    return realignDuration + realignDelay * static_cast<float>(std::max<size_t>(open.size(), 1) - 1);
}

// Lays out the panel for one moment of the closing up: at 0 the done row still holds the top
// place, at 1 its room is gone. It reads which objects are active, so switch them before calling.
// Heights count upwards from the dialog's middle.
void TaskPanelView::Arrange(float part) {
    constexpr float head = 214, foot = 24, forDay = 96, forLeaves = 22, forNight = 160, forOptions = 390;
    const float seconds = part * TimeToCloseUp();
    // Stays 1 until the given second, then falls evenly to 0. With a realignDuration of 0.3, a row
    // that begins at 0.2 has half its way left at 0.35.
    const auto room = [&](float begins) {  // that the done one leaves
        if (!done || part >= 1) return 0.f;
        return seconds > begins ? std::max(0.f, 1 - (seconds - begins) / realignDuration) : 1.f;
    };
    // The dialog shrinks together with the last row; any earlier, that row would stick out at the
    // bottom.
    const float last = TimeToCloseUp() - realignDuration;
    const bool hasOptions = dayOptions->IsActive(), hasDay = dayButton->GetObject().IsActive();
    // At least one place is kept even when no task is open.
    const float rooms = std::max(1.f, static_cast<float>(open.size()) + room(last));
    const float tasks = distance * rooms + (hasDay ? forDay : forLeaves) + (open.empty() ? forNight : 0);
    const float height = head + foot + (hasOptions ? forOptions : tasks);
    dialog->SetSizeAndDoLayout({dialog->Size().x, height});
    // The middle of the first row. With a distance of 100, two open rows, a day button and no done
    // row, the height is 534 and top is 3, so the rows lie at 3 and -97.
    const float top = height / 2 - head - distance / 2;
    if (done) done->GetTransform().SetLocalPosition({0, top, -10});
    for (int i = 0; auto& row : open) {
        const auto place = static_cast<float>(i++);
        // At 1 the row lies a full place lower, under the done one; as this falls to 0 it moves up
        // and swells on its way.
        const float below = room(realignDelay * place);
        row->GetTransform().SetLocalPosition({0, top - distance * (place + below), 0});
        row->GetTransform().SetLocalScale(SizeOnItsWay(below));
    }
    noTasks->GetTransform().SetLocalPosition({0, top, -1});
    dayButton->GetTransform().SetLocalPosition({0, (forDay - height) / 2 + foot, -2});
    dayOptions->transform.SetLocalPosition({0, (height - forOptions) / 2 - head, -1});
}

// ---- The whole day ----

void TaskPanelView::ShowWhatCanBePaid(int stars) {
    // Grey is a mark for the eye; whether the stars suffice is decided in TaskPanel::Show when the
    // order comes in.
    canPayDay = dayStars <= stars;
    dayButton->SetGrayed(!canPayDay);
    for (auto& row : open) row->buy->SetGrayed(row->stars > stars);
}

void TaskPanelView::OfferDay(int stars) {
    // Has to be set before ShowWhatCanBePaid compares it with the stars owned.
    dayStars = stars;
    dayPrice->SetText(std::to_string(stars));
    auto& button = dayButton->Button();
    clicks.emplace_back(button.PressedDown, [this](auto&) {
        // The tooltip appears after half a second of holding; an earlier release ends the wait.
        // The lambda is a temporary, so the coroutine keeps its own copy of it and of the tip.
        holding.Start([](this auto, Handle<views::HideableTooltip> tip) -> Routine<> {
            co_await Wait{0.5f};
            if (!tip) co_return;
            tip->GetObject().SetActive(true);
            tip->Show();
        }(dayTooltip));
    });
    clicks.emplace_back(button.ButtonReleased, [this](auto&) {
        holding.Terminate();
        dayTooltip->GetObject().SetActive(false);
    });
    dayButton->GetObject().SetActive(true);
    // The button needs more height than the leaves shown without it, so the panel is laid out
    // again.
    Arrange(0);
}

// Who can't pay is told so, as with a single task.
void TaskPanelView::DayClicked() {
    if (canPayDay)
        ShowDayOptions(true);
    else
        Chose.Raise({.stars = dayStars});
}

void TaskPanelView::ShowDayOptions(bool shown) {
    optionsSince = engine::Clock::RealTime();
    dayOptions->SetActive(shown);
    rows->SetActive(!shown);
    dayButton->GetObject().SetActive(!shown);
    // Comes after the switching, since the height depends on whether the options or the button are
    // active. Part 1 leaves no room for a done row.
    Arrange(1);
}

// One of them lies where the day's button was: a double click on that one would skip the rest of the story.
void TaskPanelView::DayOptionClicked(ui::UIEvent option) {
    constexpr double doubleClick = 0.35;
    if (engine::Clock::RealTime() - optionsSince < doubleClick) return;
    // A payload that names no DayShow counts as the one with value 0.
    const auto shown = TypeOf<DayShow>.ValueOf(option.payload);
    Chose.Raise({.stars = dayStars, .button = option.sender, .day = static_cast<DayShow>(shown.value_or(0))});
}

// The order is tick, slide away, closing up, and last the bar. Greet may stop it at any wait, so
// nothing that must happen belongs here.
Routine<> TaskPanelView::ShowWhatWasDone(float progressNow) {
    Handle<TaskPanelView> self = this;
    if (done) {
        co_await Wait{0.25f};
        if (self) done->tick->SetActive(true);
        // The tick grows past its size, to 1.25, and settles at 1.
        static const auto bounce = engine::Curve::Smooth({{0, 0}, {0.6f, 1.25f}, {1, 1}});
        co_await FiberAnimation::Animate(0.2f, bounce, [self](float size) {
            if (self) self->done->tick->transform.SetLocalScale(size);
        });
        co_await Wait{0.3f};
        if (!self) co_return;
        co_await FiberAnimation::Animate(completedDuration, [self](float part) {  // away to the side
            constexpr float out = 660;
            if (!self) return;
            auto& row = self->done->GetTransform();
            // Squaring makes it gather speed: halfway through the time it has gone 165 of 660.
            row.SetLocalPosition({out * part * part, row.LocalPosition().y, -10});
            row.SetLocalScale(self->SizeOnItsWay(part));
        });
        if (!self) co_return;
        // The row is hidden but done stays set, because Arrange gives its room away step by step
        // only while there is a done row.
        done->GetObject().SetActive(false);
        co_await FiberAnimation::Animate(TimeToCloseUp(), [self](float part) {
            if (self) self->Arrange(part);
        });
        if (!self) co_return;
    }
    noTasks->GetObject().SetActive(open.empty());
    if (!animateProgressBar) co_return;
    const int before = static_cast<int>(std::lround(progress->fillAmount * 100));
    co_await progress->Animate(before, static_cast<int>(std::lround(progressNow * 100)), 100, 0.5f);
}

Handle<engine::Texture> TaskPanel::PictureOf(const ITaskInfo& task) const {
    const std::string& name = task.TemplateFileName;  // such as 3a-Bench
    // "3a-Bench" leads to "Story/Tasks/Bench". A name without a hyphen is used whole, as npos + 1
    // wraps to 0.
    return needs.content.Load<engine::Texture>({task.StorylineId, task.Chapter},
                                               "Story/Tasks/" + name.substr(name.find('-') + 1));
}

// ---- A visit ----

bool TaskPanel::CanBuySomething() const {
    // Must come first: the progression is fetched only once the storyline is known to exist. A
    // free task counts as one that can be bought.
    if (!needs.storylines.DoesStorylineExist(StorylineDatabase::Main)) return false;
    const auto tasks = needs.storylines.GetMainStorylineProgression().GetActiveTasks(TaskType::Default);
    return std::ranges::any_of(tasks, [&](auto* task) { return task->StarsRequired <= Stars(); });
}

bool TaskPanel::HasGift() const {
    return needs.storylines.DoesStorylineExist(StorylineDatabase::Main) &&
           !needs.gifts.GetClaimableRewards(needs.storylines.GetMainStorylineProgression()).empty();
}

std::string WordsBetweenDays(const StorylineProgression& story) {
    if (story.IsChapterMissing()) return L::Get("The new day has not arrived yet. Are you online?");
    auto* next = story.GetTaskOfNextDay();
    return next ? L::Format("Next: {0}", next->GetLocalizedTitle()) : L::Get("Good night! A new day is coming.");
}

// Several tasks may have been done since.
float TaskPanel::ProgressBefore() const {
    auto& story = needs.storylines.GetMainStorylineProgression();
    // With nothing to claim there is nothing to animate. Otherwise the bar starts at the lower of
    // what was seen and the step before: seen at 0.2, then raised to 0.4 and 0.6, it starts at 0.2
    // and not 0.4. What was seen in another chapter doesn't count.
    if (!story.GetClaimableTask()) return story.GetChapterProgressionNormalized();
    const float previous = story.GetPreviousChapterProgressionNormalized();
    return seenChapter == story.Chapter() ? std::min(seenProgress, previous) : previous;
}

Routine<> TaskPanel::Greet(Handle<TaskPanelView> view, StorylineProgression* story) {
    const float reached = story->GetChapterProgressionNormalized();
    // Closing the view cuts short the animation alone; the gift, the resetting of the claim and
    // the remembered progress still follow.
    bool isLeaving = false;  // he need not see the rest; a gift is his all the same
    On close{view->Closed, [&] { isLeaving = true; }};
    co_await FiberHelper::RunWhile(view->ShowWhatWasDone(reached), [&] { return !isLeaving; });
    co_await needs.gifts.Give(story);
    if (view) view->RemoveGifts(reached);
    story->ResetClaiming();
    // ProgressBefore starts from these at the next visit.
    seenChapter = story->Chapter();
    seenProgress = reached;
    FinishedGivingRewards.Raise();
}

TaskPanelView& TaskPanel::CreateView(const StorylineProgression& story) const {
    auto& view = Create<TaskPanelView>("Story/TaskPanelView");
    view.Fill(story, [this](auto& task) { return PictureOf(task); }, ProgressBefore());
    if (needs.start.ShouldHideChapterNumber()) view.day->SetText(L::Get("Today"));
    view.noTasks->SetText(WordsBetweenDays(story));
    for (auto* gift : needs.gifts.GetVisibleChapterRewards(story)) view.AddGift(*gift, needs.inventory);
    // A single task can be bought by its own row, so the day is offered from two on.
    if (needs.day.GetTasks().size() > 1) view.OfferDay(needs.day.GetStars());
    // Last, since it greys the rows and the day's button made above.
    view.ShowWhatCanBePaid(Stars());
    return view;
}

Routine<> TaskPanel::Show() {
    auto& story = needs.storylines.GetMainStorylineProgression();
    if (story.GetFirstPendingIntroTask()) co_return needs.events.NewTasksUnlocked.Raise();  // it could not be fetched
    const bool hasTasks = !story.IsOutOfContent();
    // When the story is used up, the panel opens only if a gift is still due. Then isLeaving
    // starts out true, the loop is skipped, and OutOfStoryContent follows after closing.
    if (!hasTasks && needs.gifts.GetClaimableRewards(story).empty()) {
        needs.events.OutOfStoryContent.Raise();
        co_return;
    }
    Handle<TaskPanelView> view = &CreateView(story);
    const auto offered = story.GetActiveTasks();
    bool isOutdated = false;
    On synced{needs.settings.SettingsSynced, [&] {  // his other phone has done some of them, or the whole day
                  isOutdated = story.GetActiveTasks() != offered;
              }};
    On lookedAt{view->GiftLookedAt, [this](int gift, int of) { needs.events.GiftLookedAt.Raise(gift, of); }};
    views::ScopedView open{view};
    auto state = needs.views.ShowView(*view);
    needs.events.BrowseTasksStarted.Raise();

    // An order is first chosen, and becomes bought once the stars suffice. A click during the
    // greeting waits in chosen until the loop begins.
    std::optional<TaskOrder> chosen, bought;
    bool isLeaving = !hasTasks, wantsToPlay = false;
    On close{view->Closed, [&] { isLeaving = true; }};
    On choose{view->Chose, [&](auto& order) {
                  if (bought) return;  // the stars are on their way
                  chosen = order;      // he may be quicker than the greeting
                  if (order.task) needs.events.TaskClicked.Raise(*order.task);
              }};
    On earned{needs.inventory.InventoryChanged, [&] {  // by a gift of this day, for instance
                  if (view) view->ShowWhatCanBePaid(Stars());
              }};
    co_await Greet(view, &story);
    if (!view) co_return;  // he was called away from the map meanwhile

    // The stars are taken at the task's end: until the counter has gone, it shows them gone.
    const auto isPaying = [&] { return bought && bought->stars > 0; };
    // Runs on every way out, so the counter can't stay paused. It lasts past Begin and the final
    // second of waiting.
    OnExit paid{[&] {
        if (isPaying()) needs.visualInventory.UnpauseUpdates();
    }};
    for (; !isLeaving && !isOutdated && !state->ClosingResult.has_value(); co_await Frame{}) {
        // Taking the order out makes it count once. One whose task is no longer active is dropped;
        // an order for the day has no task and passes.
        const auto order = std::exchange(chosen, std::nullopt);
        if (!order || (order->task && !Contains(story.GetActiveTasks(), order->task))) continue;
        if (Stars() >= order->stars) {
            bought = order;
            // A free task needs neither the pause nor flying stars.
            if (!isPaying()) break;
            needs.visualInventory.PauseUpdates();
            co_await Pay(*order);
            break;
        }
        // A no brings him back to the panel; a yes closes it, and PlayLevelClicked is raised after
        // that.
        isLeaving = wantsToPlay = co_await AskToPlay();
    }
    // Opens a fresh panel only if syncing alone ended this one; a purchase or a wish to leave
    // comes first.
    const bool looksAgain = isOutdated && !isLeaving && !bought && !state->ClosingResult.has_value();
    co_await state->Close();
    if (looksAgain) co_return co_await Show();
    if (!hasTasks) needs.events.OutOfStoryContent.Raise();
    if (wantsToPlay) needs.events.PlayLevelClicked.Raise();
    if (!bought) co_return;
    Begin(*bought);
    if (isPaying()) co_await Wait{1};
}

Routine<bool> TaskPanel::AskToPlay() {
    auto& question = Create<NotEnoughStarsView>("Story/NotEnoughStarsView");
    co_return co_await views::Ask<bool>(needs.views, question,
                                        {{question.Closed, false}, {question.PlayClicked, true}});
}

Routine<> TaskPanel::WinStars() {
    if (co_await AskToPlay()) needs.events.PlayLevelClicked.Raise();
}

Routine<> TaskPanel::Pay(TaskOrder order) {
    auto stars = needs.visualInventory.CreateAnimator(
        {.flyingItemsAnimator = std::make_shared<TaskStarFlyingItemAnimator>(), .initialize = false});
    // Moves just the shown count, such as from 7 to 5 for a price of 2. The cost itself goes out
    // with the event in Begin.
    stars->AddAnimatingItem("star", Stars(), Stars() - order.stars);
    co_await stars->Animate([=](auto&) { return order.button ? order.button->transform.Position() : Vec3(0); });
}

void TaskPanel::Begin(const TaskOrder& order) {
    // An order without a task is for the whole day, and says how that day is to be shown.
    if (!order.task) return needs.events.DayBought.Raise(order.day);
    needs.events.TaskCompletedByCurrency.Raise(
        *order.task, TaskCost{"star", order.stars, fmt::format("CompleteTask '{}'", order.task->ID)});
}

}  // namespace story
