/*
 * Chooses which tutorial may run over the present views, and plays its steps in one fiber. A view
 * that opens, closes or reports itself ready leads to TryToRunAllTutorials, which starts the first
 * definition that passes the checks. Run then takes the steps in order; RunStep waits for the
 * view, draws a curtain over it, fills the content and waits until it is done. The checks read the
 * state that the fiber writes: what is running, and since when it waits for a view. Conditions,
 * models and providers are looked up by id. The last part ties tutorials to the story, boosters
 * and placements.
 */
#include "game/tutorials/Tutorials.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "engine/scene/Template.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/levelplay/BoosterUnlocks.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/UICamera.h"

namespace tutorials {

using engine::Clock;
using engine::Inactive;
using views::UIViewManager;

namespace {

std::string TemplateName(const UIView& view) {
    std::string name = view.GetObject().name;
    // Removes the mark wherever it stands and as often as it occurs, as a copy of a copy carries
    // it twice.
    for (size_t at; (at = name.find("(Clone)")) != name.npos;) name.erase(at, strlen("(Clone)"));
    return name;
}

// The curtain's own view bears this mark, so FindView still finds the step's view beneath it.
bool IsLookedThrough(const UIView& view) { return view.GetObject().Get<TutorialIgnoreViewStackQuery>(); }

// While it lives, the views' buttons are off, what lies below the step's view takes no taps, and all is dark. The
// content stands on a view of its own above that, where the places are those of the step's view.
class Curtain {
public:
    Curtain(UIViewManager& views, UIView& view, views::MaskOverlay& darkness, float alpha)
        : views(views), darkness(darkness) {
        for (auto& layer : views.Layers())
            if (layer->View) covered.push_back(layer->View);
        // Comes before the elements are set up, so that they can switch on again just what the
        // step needs.
        SwitchOff();
        camera = views.FindCameraFromObjectLayer(view.GetObject().layer);
        // The former value is kept for the destructor, since the camera may have blocked the
        // others before.
        if (camera) blockedOthers = std::exchange(camera->BlockOtherCameras, true);
        if (auto* top = views.GetTopLayerView()) darkness.SetDepthAboveView(*top);
        darkness.SetAlpha(alpha);
        darkness.Enable();

        Object& object = Object::Create("StepView");
        // Stays inactive while it is built, so that its content can be filled before the view is
        // shown.
        object.SetActive(false);
        // Size and fitting are copied from the step's view; otherwise a place in the content would
        // not fall on the same place in that view.
        object.Add<ui::UIElement>().mSize = view.OriginalSize;
        object.Add<TutorialIgnoreViewStackQuery>();
        above = &object.Add<UIView>();
        above->BlockOtherViews = above->UseDefaultViewAnimator = false;
        above->useFixedWidth = view.useFixedWidth;
        above->fillToAspect = view.fillToAspect;
        above->maxAjustedWidth = view.maxAjustedWidth;
        above->IgnoreSafeArea = view.IgnoreSafeArea;
        above->IgnoreVerticalSafeArea = view.IgnoreVerticalSafeArea;
    }
    ~Curtain() {
        // Puts back on only what was on before; buttons destroyed in the meantime are skipped.
        for (auto& button : switchedOff)
            if (button) button->SetEnabled(true);
        if (camera) camera->BlockOtherCameras = blockedOthers;
        darkness.Disable();
        // A view that was never shown has no layer that would take it away, so it is destroyed
        // here.
        if (above && !views.GetViewLayerWithView(*above))
            above->GetObject().Destroy();
        else if (above && !above->IsClosing())
            above->Close();  // it goes with its layer
    }
    // The frame subscription holds this object's address, and the destructor takes the changes
    // back, which must happen once.
    Curtain(const Curtain&) = delete;

    // The step has switched on what is to be pressed; whatever else comes to the views is off.
    void KeepOthersOff() {
        // Must follow the SetupElement calls: whatever is on at this moment stays on for the step.
        // Called earlier it would find nothing on, and the step's own button would be switched off
        // in the next frame.
        for (auto& button : EnabledButtons()) lit.insert(button);
        frame = On(engine::Application::FrameBegan, [this] { SwitchOff(); });
    }

    Handle<UIView> above;

private:
    std::vector<Handle<ui::UIButton>> EnabledButtons() const {
        std::vector<Handle<ui::UIButton>> enabled;
        for (auto& view : covered)
            if (view)
                for (auto* button : view->GetObject().FindAllBelow<ui::UIButton>())
                    if (button->IsEnabled()) enabled.emplace_back(button);
        return enabled;
    }
    void SwitchOff() {
        for (auto& button : EnabledButtons()) {
            if (lit.contains(button)) continue;
            // A button that its feature switches on during the step goes off in the next frame,
            // and comes on again when the curtain goes.
            button->SetEnabled(false);
            switchedOff.push_back(button);
        }
    }

    UIViewManager& views;
    views::MaskOverlay& darkness;
    std::vector<Handle<UIView>> covered;  // what opens later has its own say
    // Empty until KeepOthersOff, so the constructor's SwitchOff spares nothing.
    std::unordered_set<Handle<ui::UIButton>> lit;
    std::vector<Handle<ui::UIButton>> switchedOff;
    On frame;
    Handle<ui::UICamera> camera;
    bool blockedOthers = false;
};

// The count belongs to WaitUntilDone, which must outlive these routines.
Routine<> Count(Handle<TutorialTrigger> trigger, int& finished) {
    co_await FiberHelper::RunWhile(trigger->WaitForCompleteStepCondition(), [trigger] { return bool(trigger); });
    // The wait also ends when the trigger is destroyed, and that is not a completion.
    if (trigger) ++finished;
}

template <class T> void AddOnce(std::map<std::string, T>& registry, const char* name, const std::string& id, T entry) {
    // The first entry stays and the second one throws, so that two features cannot share an id
    // unnoticed.
    if (!registry.emplace(id, std::move(entry)).second)
        throw std::logic_error(fmt::format("{} already added to {}", id, name));
}

}  // namespace

// Also before the game has started.
static Tutorials* current = nullptr;
// A choice made before a Tutorials exists waits here for its constructor; empty means that nobody
// has asked.
static std::optional<bool> askedBefore;

void AllowTutorials(bool allowed) {
    if (current)
        current->Allow(allowed);
    else
        askedBefore = allowed;
}
bool AreTutorialsAllowed() { return current ? current->AreAllowed() : askedBefore.value_or(true); }

Tutorials::Tutorials(UIViewManager& views, persistence::UserSettings& settings, ILocalStorage& storage,
                     ConfigurationService& configuration, analytics::IAnalytics& analytics)
    : views(views),
      analytics(analytics),
      state(settings),
      storedChoice(storage, "Tutorials", "DevelopersChoice"),
      developers(storedChoice.Load()),
      config(configuration.GetConfiguration<ViewTutorialsConfiguration>()),
      database(engine::Resources::Load<TutorialsDatabase>("TutorialsDatabase")),
      pushed(views.OnViewStackPush,
             [this](UIView& view) {
                 // Such a view opens before it is ready; it raises OnViewReady itself, and the
                 // tutorials are tried then.
                 if (!view.GetObject().Get<TutorialViewReady>()) TryToRunAllTutorials();
             }),
      popped(views.OnViewStackPop,
             [this](UIView& view) {
                 if (!view.GetObject().Get<TutorialViewReady>()) TryToRunAllTutorials();
             }),
      ready(TutorialViewReady::OnViewReady, [this] { TryToRunAllTutorials(); }) {
    // A definition that names this condition never runs.
    AddCondition("ViewTutorials/DisableTutorial", [] { return false; });
    current = this;
    // Goes through Allow, so the early choice is saved like a later one.
    if (askedBefore) Allow(*std::exchange(askedBefore, {}));
}
Tutorials::~Tutorials() {
    // Another instance may have taken its place already, and that one must stay.
    if (current == this) current = nullptr;
    // Ended while the members still exist: leaving the fiber takes down the curtain, which uses
    // the views and the darkness.
    fiber.Terminate();
}

void Tutorials::AddCondition(const std::string& id, std::function<bool()> canRun) {
    AddOnce(conditions, "TutorialConditionRegistry", id, std::move(canRun));
}
void Tutorials::AddModel(const std::string& id, TutorialModel model) {
    AddOnce(models, "TutorialModelRegistry", id, std::move(model));
}
void Tutorials::AddDataProvider(const std::string& id, DataProvider provider) {
    AddOnce(providers, "TutorialDataProviderRegistry", id, std::move(provider));
}

// ---- What is done ----

const TutorialModel* Tutorials::ModelOf(const std::string& persistId) const {
    // Whose feature is not there keeps nothing.
    static const TutorialModel forgetful{.HasCompleted = [](auto&) { return false; },
                                         .SetCompleted = [](auto&, bool) {}};
    // Null means that the saved list here keeps the record, and not a feature's model.
    if (!database) return nullptr;
    const auto& all = database->tutorialDefinitions;
    const auto found = std::ranges::find(all, persistId, &TutorialDefinition::persistId);
    if (found == all.end() || found->tutorialModelId.empty() || found->tutorialModelId == "DefaultTutorialModel")
        return nullptr;
    const auto model = models.find(found->tutorialModelId);
    // A model that is named but not registered gets the forgetful one: its tutorial never counts
    // as done, and nothing is written to the saved list.
    return model == models.end() ? &forgetful : &model->second;
}

bool Tutorials::HasCompletedTutorial(const std::string& persistId) const {
    auto* model = ModelOf(persistId);
    // A model may leave this function out; then the saved list answers.
    return model && model->HasCompleted ? model->HasCompleted(persistId) : state->Has(persistId);
}

void Tutorials::SetCompletedTutorial(const std::string& persistId, bool completed) {
    if (auto* model = ModelOf(persistId); model && model->SetCompleted)
        return model->SetCompleted(persistId, completed);
    if (persistId.empty()) return;  // it is never done
    completed ? state->Add(persistId) : void(std::erase(state->CompletedTutorials, persistId));
    state.Save();
}

// ---- What may run ----

void Tutorials::Allow(bool allowed) {
    developers.AreTutorialsBlocked = !allowed;
    storedChoice.Save(developers);
}

bool Tutorials::IsEnabled() const {
    return AreAllowed() && std::ranges::none_of(blockers, [](auto& blocks) { return blocks(); });
}

// Walks from the top layer down. With a dialog over the map, "map" is not found, because the first
// active view that is not looked through ends the search. Inactive views hide nothing, and a view
// that is closing counts as gone.
UIView* Tutorials::FindView(const std::string& name) const {
    auto* top = views.GetTopLayerView();  // what is pinned above it hides nothing
    if (top && top->GetObject().IsActiveInHierarchy() && TemplateName(*top) == name)
        return top->IsClosing() ? nullptr : top;
    for (auto layer = views.Layers().rbegin(); layer != views.Layers().rend(); ++layer) {
        auto& view = (*layer)->View;
        if (!view) continue;
        if (TemplateName(*view) == name) return view->IsClosing() ? nullptr : view.Get();
        if (view->GetObject().IsActiveInHierarchy() && !IsLookedThrough(*view)) return nullptr;
    }
    return nullptr;
}

bool Tutorials::IsComing() const {
    constexpr double patience = 3;
    // If the wait began at 10, this holds until 13. After that another tutorial may take over,
    // though the first one still waits.
    return running && isWaitingForView && Clock::Time() <= waitingSince + patience;
}

bool Tutorials::CanRunTutorialDefinition(const TutorialDefinition& definition) const {
    if (IsOnScreen() || IsComing()) return false;  // one that waits for a view that does not come gives way
    if (definition.steps.empty() || std::ranges::count(config->BlacklistedTutorials, definition.name)) return false;
    // He has put it away himself, so it does not come again by itself, even though it is not done.
    if (putAway.contains(definition.name)) return false;
    // Only the first step's view has to be there; later steps wait for theirs.
    if (HasCompletedTutorial(definition.persistId) || !FindView(definition.steps[0].viewName)) return false;
    if (definition.tutorialConditionId.empty()) return true;
    const auto condition = conditions.find(definition.tutorialConditionId);
    if (condition != conditions.end()) return condition->second();
    Log::Error("Tutorials", "No TutorialCondition could be found for tutorialConditionId {}",
               definition.tutorialConditionId);
    return false;
}

void Tutorials::TryToRunAllTutorials() {
    if (!database) return;
    for (auto& definition : database->tutorialDefinitions) {
        // Starting it anew would also start its patience anew, and it would keep its turn without
        // ever giving way to the others.
        const bool isWaiting = running && running->name == definition.name;  // for a button that may never come
        if (!isWaiting && TryToRunTutorialDefinition(definition)) return;
    }
}

bool Tutorials::TryToRunTutorialDefinition(const TutorialDefinition& definition) {
    if (!IsEnabled() || !CanRunTutorialDefinition(definition)) return false;
    // Set before the fiber starts, because the steps read its name, alpha and id from here.
    running = definition;
    // Counted at once, so it does not return even if he leaves in the middle.
    if (definition.persistBehaviour == TutorialPersistBehaviour::OnStart)
        SetCompletedTutorial(definition.persistId, true);
    fiber.Start(Run(definition));
    return true;
}

const TutorialDefinition* Tutorials::GetTutorialDefinition(const std::string& conditionId) const {
    if (!database) return nullptr;
    const auto& all = database->tutorialDefinitions;
    // Only the first definition with this condition is ever found.
    const auto found = std::ranges::find(all, conditionId, &TutorialDefinition::tutorialConditionId);
    return found == all.end() ? nullptr : &*found;
}
bool Tutorials::TryToRunTutorial(const std::string& conditionId) {
    auto* definition = GetTutorialDefinition(conditionId);
    return definition && TryToRunTutorialDefinition(*definition);
}

// ---- Running ----

Routine<> Tutorials::Run(TutorialDefinition definition) {
    // A handle, because the view may be gone by the end; Ended then passes on null.
    const Handle<UIView> first = FindView(definition.steps[0].viewName);
    const auto condition =
        definition.tutorialConditionId.empty() ? std::nullopt : std::optional(definition.tutorialConditionId);
    Started.Raise(definition, first.Get());
    analytics.LogEvent(TutorialStartedAnalyticsEvent{
        .TutorialName = definition.name, .FolderId = definition.stepsFolderGuid, .ConditionId = condition});
    // Stays true if each step is left out, so such a tutorial counts as finished.
    bool isWhole = true;
    isPutAway = false;
    for (auto& step : definition.steps) {
        // A step left out raises no event and is not reported.
        if (IsLeftOut(step)) continue;
        auto report = [&](const char* action) {
            analytics.LogEvent(TutorialStepAnalyticsEvent{
                .TutorialStepName = step.stepName, .ViewName = step.viewName, .StepAction = action});
        };
        StepStarted.Raise(step);
        report("Started");
        isWhole = co_await RunStep(step);
        StepEnded.Raise(step);
        // StepEnded has been raised for a broken step as well, but "Ended" is reported only for a
        // whole one.
        if (!isWhole) {
            // Only the last step: earlier ones would leave something that he has not seen yet.
            if (isPutAway && &step == &definition.steps.back()) CountOnceDone(definition);
            break;
        }
        report("Ended");
    }
    if (isWhole && definition.persistBehaviour == TutorialPersistBehaviour::OnFinish)
        SetCompletedTutorial(definition.persistId, true);
    // Cleared before Ended is raised, so a listener no longer finds this one running.
    running.reset();
    Ended.Raise(definition, first.Get());
    if (!isWhole) co_return;  // statistics count who has seen all of it
    analytics.LogEvent(TutorialEndedAnalyticsEvent{
        .TutorialName = definition.name, .FolderId = definition.stepsFolderGuid, .ConditionId = condition});
}

void Tutorials::CountOnceDone(const TutorialDefinition& definition) {
    const TutorialStep& last = definition.steps.back();
    const auto* view = FindView(last.viewName);
    if (!view || definition.persistBehaviour != TutorialPersistBehaviour::OnFinish) return;
    const auto buttons = FindButtons(*view, last.target);
    if (buttons.empty()) SetCompletedTutorial(definition.persistId, true);  // there was only something to read
    for (auto& button : buttons)
        doneByHimself.emplace_back(button->Clicked, [this, id = definition.persistId] {
            // There may be several buttons, and each may be pressed again; only the first press
            // saves.
            if (!HasCompletedTutorial(id)) SetCompletedTutorial(id, true);
        });
}

bool Tutorials::IsLeftOut(const TutorialStep& step) const {
    const auto* view = step.onlyIfThere ? FindView(step.viewName) : nullptr;
    const auto* target = view ? FindInView(*view, step.target) : nullptr;
    // Without its view the step is kept, as WaitUntilViewReady can still wait for it. If the view
    // is there, a target that is missing or hidden leaves it out.
    return view && !(target && target->IsActiveInHierarchy());
}

// What is to be lit may lie in a list, further down than one sees.
static Routine<> BringIntoSight(Handle<Object> target) {
    const Handle<ui::UIScrollablePanel> list = target->FindAbove<ui::UIScrollablePanel>();
    // What is in the panel but not in its moving part, such as a fixed heading, cannot be
    // scrolled.
    if (!list || !target->IsBelow(*list->ScrollRoot)) co_return;
    const Vec2 place(list->GetTransform().PointFromWorld(target->transform.Position()));
    // How far the target's middle may lie from the list's: a list 400 high and a target 100 high
    // give 151. At 150 it stays, at 200 the list scrolls. The 1 allows for rounding.
    const Vec2 room = (list->Size() - ui::GetElementSize(*target)) / 2.f + 1.f;
    if (std::abs(place.x) <= room.x && std::abs(place.y) <= room.y) co_return;
    // Climbs to the direct child of the scroll root, whose local place is measured in the list's
    // content. The test above makes sure that the climb arrives there.
    const Object* cell = target.Get();
    while (cell->Parent() != list->ScrollRoot.Get()) cell = cell->Parent();
    ui::InputLock lock;
    // The sign turns because the content moves against the cell: one at y -600 asks for 600.
    list->SetScrollAnimated(-Vec2(cell->transform.LocalPosition()), 0.5f);
    co_await list->WaitForScrollAnimation();
}

// What is to be lit may be hidden for a while, or fly in.
Routine<> Tutorials::WaitUntilViewReady(TutorialStep step) {
    isWaitingForView = true;
    waitingSince = Clock::Time();
    // Also runs when the fiber is terminated in the middle of the wait, so IsComing does not stay
    // true.
    OnExit found{[this] { isWaitingForView = false; }};
    std::optional<Vec3> lastPlace;
    bool wasBrought = false, isMissed = false;
    while (true) {
        ui::InputLock lock;  // nobody answers before he is asked
        while (views.AnyViewsAnimating()) co_await Frame{};
        lock.Release();
        if (auto* view = FindView(step.viewName)) {
            auto* target = step.target.empty() ? &view->GetObject() : FindInView(*view, step.target);
            // Done once only, or the list would fight against his own scrolling. Afterwards all is
            // looked up anew, as the view may have changed meanwhile.
            if (target && !std::exchange(wasBrought, true)) {
                co_await BringIntoSight(target);
                continue;
            }
            std::optional<Vec3> place;
            const bool isBack = view->GetTransform().LocalScale().x > 0;  // it makes room while a dialog lies over it
            if (isBack && target && target->IsActiveInHierarchy()) place = target->transform.Position();
            // While something still flies to him, he could not do what he is asked.
            constexpr double longestFlight = 3;
            const bool isHeard = !ui::UICamera::InputDisabled() || Clock::Time() > waitingSince + longestFlight;
            // It must stand at the same place in two looks running: at heights 10, 20, 20 the
            // third look ends the wait. A hidden target has no place, and so starts this over.
            if (place && place == lastPlace && isHeard) co_return;
            lastPlace = place;
        }
        // Tells of it once when the patience is over; the wait itself goes on until the view comes
        // or another tutorial takes over.
        if (!IsComing() && !std::exchange(isMissed, true))
            Log::Warning("Tutorials", "'{}' waits for '{}' in {}", running->name, step.target, step.viewName);
        co_await Frame{};
    }
}

Routine<bool> Tutorials::RunStep(TutorialStep step) {
    co_await WaitUntilViewReady(step);
    if (step.after > 0) {
        ui::InputLock lock;
        co_await Wait{step.after};
        lock.Release();
        // The view may have closed or moved during the pause, so it is waited for again.
        co_await WaitUntilViewReady(step);
    }
    const Handle<UIView> view = FindView(step.viewName);
    const auto look = engine::Resources::Load<engine::Template>(step.tutorialStepContentName);
    if (!look) {
        Log::Error("Tutorials", "There is no step '{}'", step.tutorialStepContentName);
        // Counts as done, so that a missing template does not end the whole tutorial.
        co_return true;
    }
    // One mask serves all steps; the holes of the step before have to go before the new elements
    // cut theirs.
    if (!darkness) darkness = std::make_unique<views::MaskOverlay>();
    darkness->RemoveAllCutoutsFromLayer("");
    // Without a dark overlay the mask is there all the same, only with alpha 0.
    Curtain curtain(views, *view, *darkness, step.hasDarkOverlay ? running->alpha : 0);
    Object& content = look->Create(&curtain.above->GetObject());
    // The paths must be in place before SetupElement looks for them. Providers, too, fill their
    // elements before that.
    Fill(content, step);
    views.ShowViewInstance(*curtain.above);
    FillByProviders(content);

    // Handles, as setting up one element may destroy another.
    std::vector<Handle<TutorialElement>> elements;
    for (auto* element : content.FindAllBelow<TutorialElement>(Inactive::Include)) elements.emplace_back(element);
    const Stage stage{*view, *darkness};
    for (auto& element : elements)
        if (element) element->SetupElement(stage);
    // Declared after the curtain and therefore run before it goes: the elements are torn down
    // while the content still exists. It also runs when the fiber is terminated.
    OnExit undo{[&] {
        for (auto& element : elements)
            if (element) element->Teardown();
    }};
    curtain.KeepOthersOff();
    co_return co_await WaitUntilDone(&content, view, curtain.above);
}

// The usual content, which has one sentence and lights one thing.
void Tutorials::Fill(const Object& content, const TutorialStep& step) const {
    auto* usual = content.FindBelow<TutorialMessage>(Inactive::Include);
    // Content without a TutorialMessage keeps the paths and texts of its template.
    if (!usual) return;
    usual->target = step.target;
    const auto* model = ModelOf(running->persistId);
    // The model's name is offered to the sentence as its argument, or an empty text if there is
    // none.
    if (usual->label) usual->label->SetText(L::Format(step.message, model && model->Name ? model->Name() : ""));
    for (auto* hole : content.FindAllBelow<TutorialElementHighlight>(Inactive::Include)) {
        hole->elementPathToHighlight = step.target;
        hole->highlightShape = step.oval ? HighlightShape::Oval : HighlightShape::Square;
    }
    for (auto* trigger : content.FindAllBelow<TutorialCompleteStepOnElement>(Inactive::Include))
        trigger->triggerStepCompleteViewElementPath = step.target;
}

void Tutorials::FillByProviders(const Object& content) const {
    for (auto* element : content.FindAllBelow<ITutorialDataProviderElement>(Inactive::Include)) {
        const auto provider = providers.find(element->GetID());
        // An element without a provider is reported and keeps the values of its template; the step
        // goes on.
        if (provider != providers.end())
            provider->second(*element);
        else
            Log::Error("Tutorials", "Nobody provides '{}'", element->GetID());
    }
}

// False if the view has gone, or he has put the step away.
Routine<bool> Tutorials::WaitUntilDone(const Object* content, Handle<UIView> view, Handle<UIView> above) {
    int finished = 0;
    std::vector<Handle<TutorialTrigger>> triggers;
    // Only triggers on the content's root count, not those further below.
    for (auto* trigger : content->GetAll<TutorialTrigger>()) triggers.emplace_back(trigger);
    std::vector<Routine<>> waits;
    for (auto& trigger : triggers) waits.push_back(Count(trigger, finished));
    const auto* how = content->Get<TutorialStepContent>();
    const bool needsAll = how && how->conditionType == TutorialStepContent::RequiredCompletedConditions::All;
    // Of three triggers, All needs 3 and Any needs 1. With none it is 0, and the step is done at
    // once.
    const int needed =
        needsAll ? static_cast<int>(triggers.size()) : std::min<int>(1, static_cast<int>(triggers.size()));
    const auto isThere = [&] {
        return view && !view->IsClosing() &&
               view->GetObject().IsActiveInHierarchy() &&  // a story hides the map's buttons
               std::ranges::all_of(triggers, [](auto& one) { return one && one->CanStillComplete(); });
    };
    int framesWithoutIt = 0;  // a press that closes the view counts, and is heard a frame later
    co_await FiberHelper::RunWhile(FiberHelper::RunParallel(std::move(waits)), [&] {
        // Keeps its value once it is true, as Run asks for it after the step.
        isPutAway |= above && views.IsEscapeKeyDownAndAvailable(above->GetObject().layer);
        // The frames without the view are added up over the step: the first two are let pass, the
        // third ends the wait.
        return !isPutAway && finished < needed && (isThere() || ++framesWithoutIt < 3);
    });
    if (isPutAway) putAway.insert(running->name);
    // Enough finished triggers count even if the press has closed the view, but not if he has put
    // the step away.
    co_return !isPutAway && (finished >= needed || isThere());
}

// ---- The way into the game ----

bool ViewTutorialsClientSystem::IsAt(std::optional<bool> canPay, size_t activeTask) const {
    if (!needs.storylines.DoesStorylineExist(story::StorylineDatabase::Main)) return false;
    auto& story = needs.storylines.GetMainStorylineProgression();
    if (story.CurrentChapter() != needs.start.First() || activeTask >= story.AllTasks().size()) return false;
    const auto* task = story.AllTasks()[activeTask];
    // For a task of 2 stars, true asks for a level of exactly 2 and false for 0; left empty, the
    // level does not matter.
    if (canPay && needs.levels.CurrentLevel() != (*canPay ? task->StarsRequired : 0)) return false;
    return std::ranges::count(story.GetActiveTasks(), task) > 0;
}

bool ViewTutorialsClientSystem::IsRocketNew() const {
    const auto* rocket = needs.boosters.Find(economy::InventoryItem::BoosterRocket);
    // Boosters that are still locked do not matter; each unlocked one must have had its free ones
    // granted.
    return rocket && rocket->ShouldBeFree() && std::ranges::all_of(needs.boosters.Boosters(), [this](auto& booster) {
               return !booster->IsUnlocked() || needs.unlocks.WereFreeBoostersGranted(*booster);
           });
}

void ViewTutorialsClientSystem::ReportIfStuck(const story::ITaskInfo& task) const {
    const std::string& id = needs.placements.RunningPlacementId();
    auto& story = needs.storylines.GetMainStorylineProgression();
    const auto& all = story.AllTasks();
    const auto first = std::ranges::find_if(all, [](auto* one) { return one->ActionType != story::TaskType::Intro; });
    // Reports just one case: this placement still runs in chapter 1 when the first task that is
    // not an intro is to start.
    if (id != lockId || story.CurrentChapter() != 1 || first == all.end() || (*first)->ID != task.ID) return;
    const std::string problem =
        fmt::format("Task in chapter: 1 with title: {} could not be started due to a running placement with ID: {}",
                    task.Title, id);
    Log::Error("Placements", "{}", problem);
    needs.analytics.LogEvent(
        analytics::ClientErrorEvent{.errorName = "NonTerminatingPlacementError", .data0 = problem});
}

Routine<> ViewTutorialsClientSystem::WaitForTutorial(bool& breakFlow) {
    // One that waits in vain for its view holds the flow up only until its patience is over, and
    // does not break it.
    while (needs.tutorials.IsOnScreen() || needs.tutorials.IsComing()) {
        breakFlow |= needs.tutorials.IsOnScreen();
        co_await Frame{};
    }
}

}  // namespace tutorials
