/*
 * Keeps the scene's objects and drives the life of their components from creation to destruction.
 * Activate and Deactivate walk a tree and leave the switching to UpdateRunning, which enters a
 * component in the call lists of the steps or takes it out. The steps of the frame walk those
 * lists, and what Destroy has only marked is carried out by DestroyPending. All of them share the
 * one SceneLists. Callbacks may add, move or destroy things at any point, so the code holds
 * Handles across them and tests these again afterwards.
 */
#include "engine/scene/Scene.h"

#include "engine/base/Clock.h"
#include "engine/base/Guard.h"
#include "engine/base/Log.h"

namespace engine {

Event<Component&> Scene::ComponentCreated, Scene::ComponentEnabled, Scene::ComponentStarted, Scene::ComponentDisabled,
    Scene::ComponentDestroyed;

namespace {

// Which callbacks a class has, and where it stands among others. Found out once.
struct ClassFacts {
    // True where the class overrides the callback. UpdateRunning and Forget go by these flags, so
    // a component without an Update is never in the update list.
    bool fixed, update, late, frameEnd;
    int order = 0;
    Late latePhase = Late::Movers;
};

// typeid of the reference gives the actual class, not Component. The returned reference stays good
// while callbacks bring in further classes, as an unordered_map does not move its elements when it
// grows.
const ClassFacts& FactsOf(const Component& component) {
    static std::unordered_map<std::type_index, ClassFacts> known;
    auto [place, isNew] = known.try_emplace(typeid(component));
    if (isNew) {
        const Type& type = Type::Of(component);
        place->second = {type.Overrides("FixedUpdate"), type.Overrides("Update"), type.Overrides("LateUpdate"),
                         type.Overrides("FrameEnd")};
        auto* order = type.Find("Order");
        // An Order on the class itself wins; otherwise the first base that has one decides.
        for (auto* base : type.Bases())
            if (!order) order = base->Find("Order");
        if (order) {
            place->second.order = static_cast<int>(order->Number(0));
            // The second number is the late phase and may be left out, which means Movers.
            place->second.latePhase = static_cast<Late>(order->Number(1, static_cast<int>(Late::Movers)));
        }
    }
    return place->second;
}

// Runs one callback and keeps its exception from reaching the caller, so the rest of a pass goes
// on.
void Guarded(const char* callback, Component& component, const std::function<void()>& call) {
    // The callback may destroy its own component; then the handle is null and the message must do
    // without class and path.
    Handle<Component> self = &component;
    try {
        call();
    } catch (...) {
        // Where FailedIn returns true, nothing is logged here.
        if (self && Guard::FailedIn(Type::Of(*self).Module())) return;
        LogCurrentException(
            self ? fmt::format("{} of {} on '{}'", callback, Type::Of(*self).Name(), self->GetObject().Path())
                 : fmt::format("{} of a component that has gone", callback));
    }
}

// Components that take part in one step of the frame, by their class's order and then by when they were enabled. One
// that comes while the list is walked joins the next walk; one that goes gets no more calls.
class CallList {
public:
    // During a walk newcomers wait in joining, so entries neither grows nor moves under the loop
    // in Call.
    void Add(Component& component, int order) {
        (walking ? joining : entries).push_back({order, ++counter, &component});
        sorted = false;
    }
    // Only blanks the entry, as erasing would shift the indices of a walk under way; Tidy closes
    // the gaps later. Joining is searched too, since a component may come and go within one walk.
    void Remove(Component& component) {
        for (auto* list : {&entries, &joining})
            for (auto& entry : *list)
                if (entry.component == &component) entry.component = nullptr;
        hasGaps = true;
    }
    void Call(const char* name, void (*call)(Component&)) {
        Tidy();
        walking = true;
        for (size_t i = 0; i < entries.size(); ++i) {
            Component* component = entries[i].component;
            if (!component) continue;
            try {
                call(*component);
            } catch (...) {
                // The entry is read again because the call may have removed the component; then
                // the local pointer may no longer be used.
                if (entries[i].component && Guard::FailedIn(Type::Of(*component).Module())) continue;
                LogCurrentException(
                    fmt::format("{} of {}", name, entries[i].component ? Type::Of(*component).Name() : "a component"));
            }
        }
        walking = false;
        // Add has already cleared sorted, so the next Tidy puts these in their places.
        entries.insert(entries.end(), joining.begin(), joining.end());
        joining.clear();
    }

private:
    struct Entry {
        int order;
        // Taken from a running counter, so no two entries are equal and the sort has one possible
        // result. Order -1 with since 9 comes before order 0 with since 4.
        uint64_t since;
        Component* component;
    };
    // Called only before a walk begins. The exchanges reset the flags, so a list that has not
    // changed costs nothing.
    void Tidy() {
        if (std::exchange(hasGaps, false)) std::erase_if(entries, [](auto& entry) { return !entry.component; });
        if (!std::exchange(sorted, true))
            std::ranges::sort(entries, {}, [](auto& entry) { return std::pair(entry.order, entry.since); });
    }
    std::vector<Entry> entries, joining;
    uint64_t counter = 0;
    bool walking = false, sorted = true, hasGaps = false;
};

// An object or a component waiting for DestroyPending; a time of 0 is due at the next pass.
struct Doomed {
    Handle<Tracked> thing;
    double at;  // game time
};

struct SceneLists {
    std::vector<std::unique_ptr<Object>> roots;
    CallList fixed, update, frameEnd;
    // One list for each phase, indexed by the value of the enum.
    std::array<CallList, static_cast<size_t>(Late::Count)> late;
    // Enabled but not yet started. A component can stand here more than once; StartPending sorts
    // that out.
    std::vector<Handle<Component>> starting;
    std::vector<Doomed> doomed;
};
SceneLists& Lists() {
    static SceneLists& lists = *new SceneLists();  // objects may outlive static destruction
    return lists;
}

}  // namespace

Transform& Component::GetTransform() const { return object->transform; }

// Before the component belongs to an object only the flag is kept; it counts once the object is
// activated.
void Component::SetEnabled(bool enabled) {
    if (isEnabled == enabled) return;
    isEnabled = enabled;
    if (object) Scene::UpdateRunning(*this);
}

// Marks and queues, no more. The component can be used until DestroyPending, where isGone makes
// UpdateRunning disable it first.
void Component::DestroyComponent() {
    if (std::exchange(isGone, true)) return;
    Lists().doomed.push_back({this, 0});
}

const std::vector<std::unique_ptr<Object>>& Scene::Roots() { return Lists().roots; }

Object* Scene::Find(std::string_view path) {
    const size_t slash = path.find('/');
    for (auto& root : Lists().roots) {
        if (root->name == path.substr(0, slash)) {
            if (slash == path.npos) return root.get();
            // Roots may share a name: if this one lacks the rest of the path, the next of that
            // name is tried.
            if (auto* found = root->FindChild(path.substr(slash + 1))) return found;
        }
    }
    if (slash != path.npos) return nullptr;
    for (auto& root : Lists().roots)
        if (auto* found = root->FindAnywhereBelow(path)) return found;
    return nullptr;
}

// Numbers the tree anew only when asked after a change. A root with one child and then a second
// root get 0, 1 and 2.
int Scene::PlaceInHierarchy(const Object& object) {
    if (std::exchange(Object::hierarchyChanged, false)) {
        int place = 0;
        std::function<void(Object&)> number = [&](Object& one) {
            one.place = place++;
            for (auto& child : one.children) number(*child);
        };
        for (auto& root : Lists().roots) number(*root);
    }
    return object.place;
}

// Three passes over the tree, parents first: created, then told to those who watch, then enabled. What binds services
// to a component thus finds its neighbours ready, and is not undone by them.
void Scene::Activate(Object& root) {
    std::vector<Handle<Component>> fresh, all;
    std::function<void(Object&)> wake = [&](Object& object) {
        // An inactive object hides everything below it, so the walk does not go further down.
        if (!object.isActive || object.isGone) return;
        object.isLive = true;
        for (auto& component : object.components) {
            if (!component->wasCreated) fresh.push_back(component.get());
            all.push_back(component.get());
        }
        for (auto& child : object.children) wake(*child);
    };
    wake(root);
    for (size_t i = 0; i < fresh.size(); ++i) {
        if (!fresh[i] || fresh[i]->wasCreated) {
            // Clearing it also keeps the second pass from raising ComponentCreated for it again.
            fresh[i] = nullptr;  // made by a neighbour's callback, in a pass of its own
            continue;
        }
        // Set before the call, so that an activation from within Created does not create it twice.
        fresh[i]->wasCreated = true;
        Guarded("Created", *fresh[i], [&] { fresh[i]->Created(); });
    }
    for (auto& component : fresh)
        if (component) Guarded("ComponentCreated", *component, [&] { ComponentCreated.Raise(*component); });
    // Takes in those created earlier as well: on a second activation they only need enabling.
    for (auto& component : all)
        if (component) UpdateRunning(*component);
}

// One that was added to a live object; its neighbours may be in the middle of their own activation.
void Scene::Activate(Component& added) {
    Handle<Component> component = &added;
    component->wasCreated = true;
    Guarded("Created", added, [&] { component->Created(); });
    if (component) Guarded("ComponentCreated", added, [&] { ComponentCreated.Raise(*component); });
    if (component) UpdateRunning(*component);
}

// The whole tree stops being live before the first Disabled is called, so no callback finds half
// of it still live.
void Scene::Deactivate(Object& root) {
    std::vector<Handle<Component>> all;
    std::function<void(Object&)> sleep = [&](Object& object) {
        if (!object.isLive) return;
        object.isLive = false;
        for (auto& component : object.components) all.push_back(component.get());
        for (auto& child : object.children) sleep(*child);
    };
    sleep(root);
    for (auto& component : all)
        if (component) UpdateRunning(*component);
}

// The one place where a component starts or stops running. It compares what should be with
// isRunning, so calling it without a change does nothing, and callers need not know which of the
// conditions has changed.
void Scene::UpdateRunning(Component& component) {
    const bool running = component.isEnabled && component.object->isLive && component.wasCreated && !component.isGone;
    if (running == component.isRunning) return;
    // Set before the callbacks: a SetEnabled from inside one is then measured against the new
    // state.
    component.isRunning = running;
    auto& lists = Lists();
    const ClassFacts& facts = FactsOf(component);
    if (running) {
        if (facts.fixed) lists.fixed.Add(component, facts.order);
        if (facts.update) lists.update.Add(component, facts.order);
        if (facts.late) lists.late[static_cast<size_t>(facts.latePhase)].Add(component, facts.order);
        if (facts.frameEnd) lists.frameEnd.Add(component, facts.order);
        if (!component.wasStarted) lists.starting.push_back(&component);
        Handle<Component> self = &component;
        Guarded("Enabled", component, [&] { component.Enabled(); });
        if (self) Guarded("ComponentEnabled", component, [&] { ComponentEnabled.Raise(component); });
    } else {
        // Out of the lists before Disabled is called, so a walk in progress does not reach it any
        // more.
        Forget(component);
        Handle<Component> self = &component;
        Guarded("Disabled", component, [&] { component.Disabled(); });
        if (self) Guarded("ComponentDisabled", component, [&] { ComponentDisabled.Raise(component); });
    }
}

void Scene::Forget(Component& component) {
    auto& lists = Lists();
    const ClassFacts& facts = FactsOf(component);
    if (facts.fixed) lists.fixed.Remove(component);
    if (facts.update) lists.update.Remove(component);
    if (facts.late) lists.late[static_cast<size_t>(facts.latePhase)].Remove(component);
    if (facts.frameEnd) lists.frameEnd.Remove(component);
}

void Scene::StartPending() {
    auto& starting = Lists().starting;
    // Walked by index because Started may enable others, which are appended and started in this
    // same pass.
    for (size_t i = 0; i < starting.size(); ++i) {
        Handle<Component> component = starting[i];
        // One that was disabled before its start is dropped here; enabling it again puts it back
        // on the list.
        if (!component || component->wasStarted || !component->isRunning) continue;
        component->wasStarted = true;
        Guarded("Started", *component, [&] { component->Started(); });
        if (component) Guarded("ComponentStarted", *component, [&] { ComponentStarted.Raise(*component); });
    }
    starting.clear();
}

void Scene::FixedUpdate() {
    // What was enabled since the last step is started first, so Started comes before the first
    // call of the step.
    StartPending();
    Lists().fixed.Call("FixedUpdate", [](Component& component) { component.FixedUpdate(); });
}
void Scene::Update() {
    StartPending();
    Lists().update.Call("Update", [](Component& component) { component.Update(); });
}
void Scene::LateUpdate(Late phase) {
    StartPending();
    Lists().late[static_cast<size_t>(phase)].Call("LateUpdate", [](Component& component) { component.LateUpdate(); });
}
void Scene::FrameEnd() {
    Lists().frameEnd.Call("FrameEnd", [](Component& component) { component.FrameEnd(); });
}

// Without a delay the object is marked at once, and Activate passes it by from then on. Destroy(2)
// at game time 5 leaves it unmarked and falls due at 7.
void Object::Destroy(float afterSeconds) {
    if (afterSeconds <= 0) isGone = true;
    Lists().doomed.push_back({this, afterSeconds <= 0 ? 0 : Clock::Time() + afterSeconds});
}

void Object::DestroyNow() {
    isGone = true;
    Handle<Object> self = this;
    // Objects of a template never came to life, so they go without callbacks.
    if (!isTemplate) Scene::End(*this);
    // A callback may have destroyed the object already; hence the handle.
    if (self) TakeFromParent();
}

// Disabled first for the whole tree, then destroyed; all handles still read until both are through.
void Scene::End(Object& root) {
    Handle<Object> self = &root;
    Deactivate(root);
    std::vector<Handle<Component>> all;
    std::function<void(Object&)> collect = [&](Object& object) {
        for (auto& component : object.components) all.push_back(component.get());
        for (auto& child : object.children) collect(*child);
    };
    // Collected after Deactivate, not before, because Disabled may have added or moved objects.
    if (self) collect(root);
    for (auto& component : all) {
        // What was never active was never created and so gets no Destroyed.
        if (!component || !component->wasCreated) continue;
        if (self && !component->GetObject().IsBelow(*self)) continue;  // a neighbour has put it elsewhere: it lives on
        Guarded("Destroyed", *component, [&] { component->Destroyed(); });
        if (component) Guarded("ComponentDestroyed", *component, [&] { ComponentDestroyed.Raise(*component); });
    }
}

void Scene::DestroyPending() {
    auto& doomed = Lists().doomed;
    std::vector<Doomed> later;
    for (size_t i = 0; i < doomed.size(); ++i) {
        // A copy, as callbacks may append to doomed and move its elements. What they append is
        // dealt with in this same pass.
        const Doomed entry = doomed[i];
        // Gone by another way, for instance together with its parent.
        if (!entry.thing) continue;
        if (entry.at > Clock::Time()) {
            later.push_back(entry);
        } else if (auto* object = dynamic_cast<Object*>(entry.thing.Get())) {
            object->DestroyNow();
        } else if (auto* component = dynamic_cast<Component*>(entry.thing.Get())) {
            // isGone is set, so this disables it if it is still running.
            UpdateRunning(*component);
            if (component->wasCreated) {
                Guarded("Destroyed", *component, [&] { component->Destroyed(); });
                if (entry.thing) ComponentDestroyed.Raise(*component);
            }
            // The object's list owns the component; erasing it there is what frees it.
            if (entry.thing)
                std::erase_if(component->object->components, [&](auto& one) { return one.get() == component; });
        }
    }
    doomed = std::move(later);
}

namespace {
// Gathers handles first, since a callback may change the tree. The sort is stable, so components
// of one object keep their order, and each is asked again whether it is active, as an earlier one
// may have switched it off.
void Tell(const char* name, void (*call)(Component&)) {
    std::vector<Handle<Component>> all;
    for (auto* component : Scene::FindAll<Component>()) all.push_back(component);
    std::ranges::stable_sort(all, {}, [](auto& component) { return component->GetObject().id; });  // by age
    for (auto& component : all)
        if (component && component->IsActiveAndEnabled()) Guarded(name, *component, [&] { call(*component); });
}
}  // namespace

void Scene::SendFocus(bool focused) {
    // Tell takes a plain function pointer, which a lambda that captures the value could not
    // become; so there is one lambda for each value.
    if (focused) {
        Tell("FocusChanged", [](Component& component) { component.FocusChanged(true); });
    } else {
        Tell("FocusChanged", [](Component& component) { component.FocusChanged(false); });
    }
}
void Scene::SendPause(bool paused) {
    if (paused) {
        Tell("PauseChanged", [](Component& component) { component.PauseChanged(true); });
    } else {
        Tell("PauseChanged", [](Component& component) { component.PauseChanged(false); });
    }
}
void Scene::SendQuitting() {
    Tell("Quitting", [](Component& component) { component.Quitting(); });
}

// Destroys from the back until no root is left, those included that callbacks make on the way.
// DestroyPending then drops the entries whose handles have become null, delayed ones too.
void Scene::Clear() {
    while (!Lists().roots.empty()) Lists().roots.back()->DestroyNow();
    DestroyPending();
    Lists().starting.clear();
}

}  // namespace engine
