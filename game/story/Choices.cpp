/*
 * Plays the two kinds of questions a task can ask: to tap places on the map, and to pick how the
 * story goes on. The constructor hooks a coroutine for each kind into the action logics. What is
 * picked waits in `chosen` until the asking task is about to end, and only then is completed in
 * its own storyline. Once the task has ended, questions that were never put get their first
 * choice, and so do those which that choice raises. The same is made up for when the storylines
 * are initialized.
 */
#include "game/story/Choices.h"

#include "engine/base/Clock.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Template.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"
#include "game/map/Areas.h"
#include "game/map/Definitions.h"
#include "game/map/Map.h"
#include "game/map/MapCamera.h"
#include "game/map/MapController.h"
#include "game/map/Pictures.h"
#include "game/map/Speakers.h"
#include "game/story/StoryController.h"
#include "game/story/StoryProps.h"
#include "game/story/StoryScreens.h"
#include "game/story/Storylines.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/views/Presentation.h"
#include "game/views/ViewManager.h"

namespace story {

// `on` has to be the first member, for the three handlers are registered through it. The order of
// events counts: TaskWillEnd still needs `chosen` to complete the picks, and TaskEnded empties it.
StoryChoices::StoryChoices(const Services& services)
    : on(services),
      ending(on.runner.TaskWillEnd,
             [this] {
                 changing.clear();
                 for (auto* task : chosen) on.storylines.GetStorylineForTask(*task).CompleteTask(*task, false);
             }),
      ended(on.events.TaskEnded,
            [this](auto& task) {
                std::set<StorylineChapter> answered;
                // Emptied before anything is answered, so that the next task starts without old
                // picks. Their questions go into `answered` first; otherwise AnswerAll would treat
                // them as open. The picks are then walked themselves, since a chosen task can
                // raise questions of its own.
                const auto taken = std::exchange(chosen, {});
                for (auto* one : taken) answered.insert({one->StorylineId, one->Chapter});
                AnswerAll(task, answered);
                for (auto* one : taken) AnswerAll(*one, answered);
            }),
      began(on.storylines.StorylinesInitialized, [this] { CatchUp(); }) {
    on.logics.Add<MapActionMultiTap>([this](auto& action, auto& run) { return MultiTap(&action, &run); });
    on.logics.Add<MapActionStoryChoices>([this](auto& action, auto& run) { return Choose(&action, &run); });
}

// ---- To find something ----

std::vector<std::string> MapActionMultiTap::Names() const {
    std::vector<std::string> names;
    for (auto& tap : taps) {
        names.push_back(tap.thing);
        for (auto& change : tap.changePropInfos) names.push_back(change.decorationObjectId);
        names.insert(names.end(), tap.tapVisualEffects.begin(), tap.tapVisualEffects.end());
    }
    // A tap given by coordinates has no thing, and a change may lack its prop; such empty entries
    // are no names to look up.
    std::erase(names, "");
    return names;
}

std::vector<std::string> MapActionMultiTap::Texts() const {
    std::vector<std::string> texts{prompt};
    for (auto& tap : taps)
        if (!tap.text.empty()) texts.push_back(tap.text);
    return texts;
}

void MultiTapView::Initialize(const MapActionMultiTap& action, std::string prompt) {
    condition = action.condition;
    promptLabel->SetText(std::move(prompt));
    buttonTemplate->GetObject().SetActive(false);
    tutorialAnimationParent->SetActive(false);
}

void MultiTapView::AddTap(const SingleTapInfo& tap, Vec2 place) {
    auto& button = *engine::Template::CopyTree(buttonTemplate->GetObject(), &GetObject(), {}).Get<ui::UIButton>();
    button.GetObject().SetActive(true);
    // With an offset the button does not stand on the thing itself, and so does not take its name.
    if (!tap.thing.empty() && tap.offset == Vec2(0)) button.GetObject().name = tap.thing;
    // The handler keeps an index and no reference, since the vector may move its spots as it
    // grows. `tap` points into the action, which therefore has to outlive the spots.
    spots.push_back({&tap, place, &button, On(button.Clicked, [this, index = spots.size()] { Press(index); })});
}

void MultiTapView::PlaceTaps(const Rect& seen) {
    // Units of the view for each unit of the pictures. If a view of 1000 by 500 shows 20 by 10,
    // the scale is 50, and a place 3 to the right of the centre comes to x = 150.
    const Vec2 scale = ui::GetElementSize(GetObject()) / Vec2(seen.width, seen.height);
    const float usual = ui::GetElementSize(buttonTemplate->GetObject()).x;
    for (auto& spot : spots) {
        auto& transform = spot.button->GetTransform();
        transform.SetLocalPosition({(spot.place - seen.Center()) * scale, transform.LocalPosition().z});
        auto& element = *ui::GetElement(spot.button->GetObject());
        // No area given: the button keeps the size of its template.
        if (spot.tap->area != Vec2(0)) element.SetSize(spot.tap->area * scale);
        auto* sparks = spot.button->GetObject().FindChild("sparks");
        if (!sparks) continue;
        sparks->transform.SetLocalPosition({spot.tap->sparks * scale, sparks->transform.LocalPosition().z});
        // Read after SetSize, so it is the present width. Without a curve the plain ratio counts:
        // a template 100 wide and a spot of 150 make the sparks 1.5 times as large.
        const float width = element.Size().x;
        sparks->transform.SetLocalScale(scaleCurve.Evaluate(width, width / usual));
    }
    if (spots.empty()) return;
    auto& hand = tutorialAnimationParent->transform;
    hand.SetLocalPosition({Vec2(spots.front().button->GetTransform().LocalPosition()), hand.LocalPosition().z});
}

void MultiTapView::ShowTutorialAnimation() { tutorialAnimationParent->SetActive(!spots.empty()); }

// The sparks must leave the button before it is switched off, or they would vanish with it. The
// spot itself stays in the list, so the indices held by the other buttons remain right. Doing it
// twice does no harm: the second time there are no sparks below the button.
void MultiTapView::Remove(const Spot& spot) const {
    if (auto* sparks = spot.button->GetObject().FindChild("sparks")) {  // the last ones burn out
        sparks->SetParent(&GetObject(), engine::Keep::World);
        sparks->Get<engine::ParticleSystem>()->Stop();
    }
    spot.button->GetObject().SetActive(false);
}

Routine<> MultiTapView::Leave() {
    // The view may be gone after any frame of waiting, so the handle is asked before a member is
    // touched.
    const Handle<MultiTapView> self = this;
    for (auto& spot : spots) Remove(spot);
    const auto isBurning = [this] {
        const auto sparks = GetObject().FindAllBelow<engine::ParticleSystem>();
        return std::ranges::any_of(sparks, [](auto* one) { return one->IsAlive(); });
    };
    while (self && !IsClosing() && isBurning()) co_await Frame{};
    if (self && !IsClosing()) Close();
}

void MultiTapView::Press(size_t index) {
    auto& spot = spots[index];
    // Set before IsDone is asked, which counts this tap too. The event comes last, when the view
    // already shows the new state.
    spot.wasPressed = true;
    Remove(spot);
    tutorialAnimationParent->SetActive(false);
    if (IsDone()) promptLabel->GetObject().Parent()->SetActive(false);
    TapLocationPressed.Raise(*spot.tap);
}

// Without a right one the first tap will do.
bool MultiTapView::IsDone() const {
    // With two right spots and a wrong one, AllCorrectMustBeTapped needs both right ones, while
    // OneCorrectMustBeTapped ends with the first of them. A wrong tap neither helps nor spoils
    // anything. Without any spots it is done from the start, so nobody waits for a tap that can't
    // come.
    const auto isFound = [](auto& spot) { return spot.wasPressed && spot.tap->isCorrect; };
    const auto isMissing = [](auto& spot) { return !spot.wasPressed && spot.tap->isCorrect; };
    if (std::ranges::none_of(spots, &Spot::wasPressed)) return spots.empty();
    const bool oneWillDo = condition == MultiTapCondition::OneCorrectMustBeTapped;
    return std::ranges::none_of(spots, isMissing) || (oneWillDo && std::ranges::any_of(spots, isFound));
}

// On the map's pictures.
Vec2 StoryChoices::PlaceOf(const SingleTapInfo& tap) const {
    const auto* thing = on.areas.GetMapComponent<map::MapObjectID>(tap.thing);
    const auto onPicture = [](const Vec3& place) { return Vec2(map::ClientGameSetup::Get().FromWorld(place)); };
    // The second coordinate is the z of the world: {4, 7} becomes (4, 0, 7). The offset plays no
    // part here; it counts from a thing only.
    if (!thing) return onPicture({tap.tapLocation.x, 0, tap.tapLocation.y});
    const Rect seen = map::SeenAt(thing->GetObject());
    // A thing of which no picture is seen has no width; its position on the ground stands in.
    return (seen.width > 0 ? seen.Center() : onPicture(thing->GetTransform().Position())) + tap.offset;
}

Routine<> StoryChoices::BringIntoPicture(std::vector<Vec2> places, map::MapCamera* camera) {
    constexpr float filled = 0.7f;  // of what is seen: what he is asked lies over the rest
    // True if there are no places at all, so `places.front()` below is never asked of an empty
    // list.
    const auto areSeen = [&] {
        return std::ranges::all_of(places, [view = camera->View()](Vec2 place) { return view.Contains(place); });
    };
    // Waits until the view is the same for two frames running, or the places have come into it by
    // themselves.
    for (Rect before; !areSeen() && before != camera->View(); co_await Frame{})
        before = camera->View();  // it may be on its way there
    if (areSeen()) co_return;
    Vec2 low = places.front(), high = low;
    for (const Vec2 place : places) {
        low = glm::min(low, place);
        high = glm::max(high, place);
    }
    const Rect view = camera->View();
    // How many times larger the view must be. In a view of 20 by 10, places 21 by 3.5 apart want
    // 1.5 and 0.5; the larger one counts for both sides, which keeps the shape: 30 by 15. The 1 in
    // the maximum keeps it from zooming in. The corner is set so that the places lie around the
    // middle.
    const Vec2 seen(view.width, view.height), wanted = (high - low) / filled / seen;
    const Vec2 size = seen * std::max({1.f, wanted.x, wanted.y}), corner = (low + high - size) / 2.f;
    co_await camera->ZoomAndPanCustom(0, {corner.x, corner.y, size.x, size.y}, false, true);
    co_await Frame{};  // it stays within the map
}

Routine<> StoryChoices::MultiTap(const MapActionMultiTap* action, TaskRunContext* run) {
    co_await on.screens.EndTalk(run);
    constexpr float patience = 5;  // seconds; who has skipped to it may be faster than the place
    const auto hasCome = [this](auto& tap) {
        return tap.thing.empty() || on.areas.GetMapComponent<map::MapObjectID>(tap.thing);
    };
    const auto canBeSeen = [&] { return on.areas.Visible() && std::ranges::all_of(action->taps, hasCome); };
    // When the time is up it goes on with what is there; things that are still missing are dropped
    // by `isThere`.
    for (float waited = 0; waited < patience && !canBeSeen(); co_await Frame{}) waited += engine::Clock::FrameTime();
    const auto isThere = [this](auto& tap) {  // and not hidden since something else was built
        const auto* thing = on.areas.GetMapComponent<map::MapObjectID>(tap.thing);
        return tap.thing.empty() || (thing && thing->GetObject().IsActiveInHierarchy());
    };
    auto& camera = run->Map.GetMap().Camera;
    const auto* map = run->Map.GetMap().AreaSceneController.Database();
    // Only right places move the camera, and of these only what exists and lies within the map's
    // bounds.
    std::vector<Vec2> right;
    for (auto& tap : action->taps)
        if (const Vec2 place = PlaceOf(tap); tap.isCorrect && isThere(tap) && (!map || map->bounds.Contains(place)))
            right.push_back(place);
    co_await BringIntoPicture(std::move(right), &camera);
    Handle<MultiTapView> view = &Create<MultiTapView>("MultiTapView");
    view->Initialize(*action, L::Get(action->prompt, run->Task.TextContext()));
    on.views.ShowView(*view);
    // If the task is cut short, the view must not stay behind. At the usual end Leave closes it
    // instead.
    OnTerminate cut{[view] {
        if (view && !view->IsClosing()) view->Close();
    }};
    co_await Frame{};  // its size is that of the screen now

    // Wrong taps outside the picture are dropped as well. If none remain, IsDone holds at once and
    // the task goes on.
    for (auto& tap : action->taps | std::views::filter(isThere))
        if (const Vec2 place = PlaceOf(tap); camera.View().Contains(place)) view->AddTap(tap, place);
    if (run->Info.Chapter == 1) view->ShowTutorialAnimation();

    Fiber answer(FiberBucket::Update);  // a new one cuts the one before short
    // Declared after `answer`, so it is unhooked before the fiber that its handler starts is
    // destroyed.
    On pressed{view->TapLocationPressed, [&](auto& tap) {
                   // Kept in the member and not in this coroutine, so that a slow change does not
                   // hold up the end of the search.
                   for (auto& change : tap.changePropInfos)
                       if (!Trim(change.decorationObjectId).empty()) changing.emplace_back(Change(change, *run));
                   for (auto& id : tap.tapVisualEffects)
                       if (auto* effect = on.areas.GetMapComponent<PlayableParticleEffectMapComponent>(id))
                           effect->Play();
                   answer.Start(Answer(&tap, run));
               }};
    // The last tap makes the view done, but what is said about it is still heard to its end.
    for (; view && (!view->IsDone() || !answer.IsTerminated()); co_await Frame{}) {
        view->PlaceTaps(camera.View());  // the window may change its size
        auto& screen = *views::UIViewManager::Instance();
        if (dynamic_cast<DialogOverlayView*>(screen.GetTopLayerView()))
            screen.MoveViewToTop(*view);  // he need not hear all about one place before he taps the next one
    }
    // Run in the pool, so the task need not wait for the sparks.
    if (view) FiberCtrl::Pool.Run(view->Leave(), true);
}

// Takes copies, since it can outlast the MultiTap that started it. The action lives in this
// coroutine until the logic has finished with it.
Routine<> StoryChoices::Change(TapChangePropInfo change, TaskRunContext run) const {
    MapActionChangeProp action;
    action.decorationObjectId = change.decorationObjectId;
    action.decorationID = change.decorationID;
    action.waitForAnimation = change.waitForAnimation;
    co_await on.logics.Run(action, run);
}

Routine<> StoryChoices::Answer(const SingleTapInfo* tap, TaskRunContext* run) {
    if (!tap->text.empty())
        co_await on.dialogs.Say(run, tap->speaker, tap->pose, tap->text, !tap->noSpeakerArrow,
                                {tap->listener, tap->listenerPose}, tap->dialogOverlayViewTemplate);
    co_await on.dialogs.CloseDialog();  // also what was said of the one before
}

// ---- How the story goes on ----

void StoryChoiceSelectionView::Initialize(std::string asked, const std::vector<std::string>& choices) {
    constexpr float distance = 118;
    question->SetText(std::move(asked));
    // Centres the column on 0: three choices stand at 118, 0 and -118, a single one at 0.
    float y = distance * (static_cast<float>(choices.size()) - 1) / 2;
    for (int i = 0; auto& text : choices) {
        auto& box = *engine::Template::CopyTree(choiceSelectionBoxTemplate->GetObject(), choicesLayoutGroup.Get(), {})
                         .Get<ui::UIButton>();
        box.GetTransform().SetLocalPosition({0, std::exchange(y, y - distance), 0});
        box.GetObject().FindBelow<ui::UILabel>(engine::Inactive::Include)->SetText(text);
        box.GetObject().SetActive(true);
        // The index is copied, as `i` runs on. Once the view is closing, further clicks are
        // ignored and the first one stands.
        clicks.emplace_back(box.Clicked, [this, index = i++] {
            if (!IsClosing()) Close(index);
        });
    }
}

Routine<> StoryChoices::Choose(const MapActionStoryChoices* action, TaskRunContext* run) {
    if (!on.storylines.DoesStorylineExist(action->choiceStoryLineId)) {
        Log::Error("Story", "There is no storyline '{}' to choose from", action->choiceStoryLineId);
        co_return;
    }
    auto& story = on.storylines.GetStorylineByIdentifier(action->choiceStoryLineId);
    story.GotoChapter(action->choiceChapter);
    // Walks a copy, as the tasks change their state meanwhile. An intro is completed right away,
    // so that it is not offered as a choice.
    for (auto* task : std::vector(story.AllTasks())) {
        if (task->ActionType == TaskType::Intro)
            story.CompleteTask(*task, false);
        else
            story.SetTaskActive(*task);
    }
    const auto choices = story.GetActiveTasks();
    if (choices.empty()) co_return;
    co_await on.screens.EndTalk(run, false);
    std::vector<Routine<>> silences;
    for (auto* one : on.areas.IterateComponents<map::MapSpeaker>()) {
        one->SetIsListening(false);
        if (one->IsSpeaking()) silences.push_back(one->HideSpeechBubble());
    }
    co_await FiberHelper::RunParallel(std::move(silences));

    std::vector<std::string> titles;
    for (auto* task : choices) titles.push_back(task->GetLocalizedTitle());
    Handle<StoryChoiceSelectionView> view = &Create<StoryChoiceSelectionView>("Views/StoryChoiceSelectionView");
    view->Initialize(L::Get(action->question, run->Task.TextContext()), titles);
    OnExit gone{[=] {
        if (view && !view->IsClosing()) view->Close(0);
    }};
    const std::any answer = co_await on.views.ShowViewAndWait(*view);
    // Null if the view closed with something other than an index; then the first choice counts. Of
    // three choices, 5 would become 2 and -1 would become 0.
    const int* index = std::any_cast<int>(&answer);
    auto* taken = choices[index ? std::clamp(*index, 0, static_cast<int>(choices.size()) - 1) : 0];
    chosen.push_back(taken);  // also if he leaves before its scene is over
    OnTerminate cut{[=, this] { on.garden.ApplyPropStateForTask(*taken); }};
    // If its scene did not run, the pick is taken back. Its question then counts as not asked, and
    // AnswerAll settles it once the task has ended.
    if (!co_await on.runner.RunWithinTask(taken, run->Map)) std::erase(chosen, taken);
}

// ---- Whoever was not asked ----

bool StoryChoices::IsAnswered(const StorylineChapter& question) const {
    // The storyline has to exist; callers check that first. Intros don't count, since Choose
    // completes them before anything is answered.
    auto& story = on.storylines.GetStorylineByIdentifier(question.StorylineId);
    return std::ranges::any_of(story.TasksOf(question.Chapter), [&](auto* task) {
        return task->ActionType == TaskType::Default && story.IsTaskCompleted(task->ID);
    });
}

// Or what he has said to it before.
const ITaskInfo* StoryChoices::TakeFirst(const StorylineChapter& question) const {
    auto& story = on.storylines.GetStorylineByIdentifier(question.StorylineId);
    const bool isAnswered = IsAnswered(question);
    for (auto* task : story.TasksOf(question.Chapter)) {
        // One test for both cases. Of an intro, A and B, with B completed, it stops at B; with
        // neither completed, at A.
        if (task->ActionType != TaskType::Default || story.IsTaskCompleted(task->ID) != isAnswered) continue;
        // Only ever forward: a story that is already further on keeps its chapter.
        if (story.CurrentChapter() < question.Chapter) story.GotoChapter(question.Chapter);
        if (!isAnswered) story.CompleteTask(*task, false);
        on.garden.ApplyPropStateForTask(*task);
        return task;
    }
    return nullptr;
}

void StoryChoices::AnswerAll(const ITaskInfo& task, std::set<StorylineChapter>& answered) const {
    // The set ends the recursion: a question that leads back to itself is not inserted a second
    // time. One that was answered earlier still goes to TakeFirst, which applies its props again.
    for (auto& question : on.garden.QuestionsOf(task))
        if (on.storylines.DoesStorylineExist(question.StorylineId) && answered.insert(question).second)
            if (auto* taken = TakeFirst(question)) AnswerAll(*taken, answered);
}

// He has begun on a later day, or an earlier version of the game did not answer for him.
void StoryChoices::CatchUp() const {
    // Unlike in AnswerAll, questions that have an answer are left alone, props included.
    for (auto* story : on.storylines.GetAllStorylines())
        for (auto& question : on.garden.QuestionsBehind(*story))
            if (on.storylines.DoesStorylineExist(question.StorylineId) && !IsAnswered(question)) TakeFirst(question);
}

}  // namespace story
