/*
 * Plays clips on an object: each state is one clip with its own time, speed and weight, bound to
 * the things its tracks move. Blend starts a state and sets its fade; Play, CrossFade and the
 * queue are built on it. Once a frame AdvanceAll lets each active player move its states, write
 * the weighted averages in Sample, end what has finished, and send the events passed on the way.
 * Events go last because their handlers may start or stop clips or destroy the object.
 */
#include "engine/scene/Clip.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/Cycles.h"
#include "engine/base/Log.h"
#include "engine/scene/Application.h"

namespace engine {

void Clip::AfterLoad() {
    // AddEvent relies on this order. The sort is stable, so events of the same time stay as they
    // were listed.
    std::ranges::stable_sort(events, {}, &ClipEvent::time);
    // A length that was given stands; otherwise the longest curve decides.
    if (length > 0) return;
    for (auto& track : tracks) length = std::max(length, track.curve.Length());
}

void Clip::AddEvent(ClipEvent event) {
    // The upper bound puts a new event behind those of the same time, so they are sent in the
    // order they were added.
    events.insert(std::ranges::upper_bound(events, event.time, {}, &ClipEvent::time), std::move(event));
}

// ---- What a track moves ----

struct ClipPlayer::State::Target {
    // The order matters: IsThere takes the kinds before Enabled to need an object and those from
    // Enabled on a component, and Key computes with the numbers.
    enum class Kind { Position, Angles, Scale, Active, Enabled, Number, Whole, Switch, Property, None };
    Kind kind = Kind::None;
    int part = 0;  // x, y, z
    Handle<Object> object;
    Handle<Component> component;
    void* place = nullptr;  // of the number or flag within the component
    const Member* property = nullptr;
    const Curve* curve = nullptr;

    // What two clips move together has one key.
    std::pair<const void*, int> Key() const {
        if (place) return {place, 0};
        // The member's index plus 100 stays clear of the key of Enabled, which has the same
        // component pointer and the number 4 * 4 + 0 = 16.
        if (property) return {component.Get(), static_cast<int>(property - property->owner->OwnMembers().data()) + 100};
        // Four numbers for each kind leave room for its parts: position y is 0 * 4 + 1 = 1, scale
        // z is 2 * 4 + 2 = 10.
        return {kind == Kind::Enabled ? static_cast<const void*>(component.Get()) : object.Get(),
                static_cast<int>(kind) * 4 + part};
    }
    // Handles are tested anew at each use, since the object or component may have gone after
    // binding.
    bool IsThere() const { return kind < Kind::Enabled ? bool(object) : kind != Kind::None && bool(component); }
    void Apply(float value) const;
};

namespace {

int PartOf(std::string_view name) {
    for (std::string_view parts : {"xyzw", "rgba"})
        if (name.size() == 1 && parts.contains(name[0])) return static_cast<int>(parts.find(name[0]));
    // A Rect's width and height follow x and y as parts 2 and 3. The result is -1 for anything
    // unknown, the empty name included.
    return name == "width" ? 2 : name == "height" ? 3 : -1;
}

int PartsOf(const Type& type) {
    return &type == &TypeOf<Vec2>                                                        ? 2
           : &type == &TypeOf<Vec3>                                                      ? 3
           : &type == &TypeOf<Vec4> || &type == &TypeOf<Color> || &type == &TypeOf<Rect> ? 4
                                                                                         : 0;
}

}  // namespace

void ClipPlayer::State::Target::Apply(float value) const {
    // Replaces one part and keeps the others as they are now, so that separate tracks for x and y
    // don't undo each other.
    auto with = [&](Vec3 vector) {
        vector[part] = value;
        return vector;
    };
    switch (kind) {
        case Kind::Position:
            return object->transform.SetLocalPosition(with(object->transform.LocalPosition()));
        case Kind::Angles:
            return object->transform.SetLocalAngles(with(object->transform.LocalAngles()));
        case Kind::Scale:
            return object->transform.SetLocalScale(with(object->transform.LocalScale()));
        case Kind::Active:
            // A mixed value is an average of zeros and ones, so a flag is on when more than half
            // of the weight wants it.
            return object->SetActive(value > 0.5f);
        case Kind::Enabled:
            return component->SetEnabled(value > 0.5f);
        case Kind::Number:
            *static_cast<float*>(place) = value;
            return;
        case Kind::Whole:
            *static_cast<int*>(place) = static_cast<int>(std::lround(value));
            return;
        case Kind::Switch:
            *static_cast<bool*>(place) = value > 0.5f;
            return;
        case Kind::Property: {
            // The member may belong to a base class, whose part of the object can lie at another
            // address; hence the cast from the exact type to the owner. Bind gives this kind to
            // float properties alone, so a pointer to the float fits.
            const Type& exact = Type::Of(*component);
            return property->Write(exact.Cast(Type::Whole(*component), *property->owner), &value);
        }
        case Kind::None:
            return;
    }
}

// Finds the target of each track by path, component and field, and keeps pointers to the curves
// and into the components. The clip's tracks must therefore stay in place while the state is
// bound. A track without a target is logged and left out, and the others still play.
void ClipPlayer::Bind(State& state) {
    using Kind = State::Target::Kind;
    state.targets.clear();
    state.isBound = true;
    if (!state.clip) return;
    for (auto& track : state.clip->tracks) {
        State::Target target;
        target.curve = &track.curve;
        target.object = track.path.empty() ? &GetObject() : GetObject().FindChild(track.path);
        // "position.x" splits into "position" and "x". Without a dot the field is the whole name
        // and the rest is empty.
        const size_t dot = track.field.find('.');
        const std::string_view field = std::string_view(track.field).substr(0, dot),
                               rest = dot == track.field.npos ? "" : std::string_view(track.field).substr(dot + 1);
        if (target.object && track.component.empty()) {
            const std::pair<std::string_view, Kind> kinds[] = {{"position", Kind::Position},
                                                               {"angles", Kind::Angles},
                                                               {"scale", Kind::Scale},
                                                               {"active", Kind::Active}};
            for (auto& [name, kind] : kinds)
                if (name == field) target.kind = kind;
            // A missing or unknown part counts as x, and w as z, so that the index fits a Vec3.
            target.part = std::clamp(PartOf(rest), 0, 2);
        } else if (target.object) {
            for (auto& component : target.object->Components())
                if (Type::Of(*component).Name() == track.component) {
                    target.component = component.get();
                    break;
                }
        }
        if (target.component) {
            const Type& exact = Type::Of(*target.component);
            const Member* member = exact.FindMember(field);
            if (field == "enabled") {
                target.kind = Kind::Enabled;
            } else if (member && member->Find("Field") && member->IsProperty()) {
                // A property of another type keeps the kind None and ends in the warning below,
                // unless FindNumber knows the name.
                if (member->type == &TypeOf<float>) target.kind = Kind::Property;
                target.property = member;
            } else if (member && member->Find("Field")) {
                char* place = static_cast<char*>(exact.MemberAddress(Type::Whole(*target.component), *member));
                const int part = PartOf(rest);
                // Parts are floats in a row: for "color.a" the part is 3, 12 bytes behind the
                // start of the field.
                target.place = place + (part > 0 ? part * sizeof(float) : 0);
                if (member->type == &TypeOf<float> || (part >= 0 && part < PartsOf(*member->type)))
                    target.kind = Kind::Number;
                else if (member->type == &TypeOf<int>)
                    target.kind = Kind::Whole;
                else if (member->type == &TypeOf<bool>)
                    target.kind = Kind::Switch;
            }
            // The last resort gets the full name, as in "material._Color.a" for a MeshRenderer,
            // which makes its own copy of the material on being asked. The number's address
            // replaces whatever place was found before.
            if (float* number = target.kind == Kind::None ? target.component->FindNumber(track.field) : nullptr) {
                target.place = number;
                target.kind = Kind::Number;
            }
        }
        if (target.kind == Kind::None)
            LogWarning("Clip '{}': {} has no '{}' to move at '{}'", state.clip->name,
                       track.component.empty() ? GetObject().Path() : track.component, track.field, track.path);
        else
            state.targets.push_back(std::move(target));
    }
}

// ---- States ----

float ClipPlayer::State::LocalTime() const {
    const float length = Length();
    // Guards the divisions below against a length of zero.
    if (length <= 0) return 0;
    // Rounding down keeps negative times in range too: with length 2, time 5 gives 1 and time -0.5
    // gives 1.5.
    if (wrap == Wrap::Loop) return time - length * std::floor(time / length);
    if (wrap == Wrap::PingPong) {
        // One round is there and back. With length 2, time 3 lies at 3 of 4, past the end, and so
        // gives 4 - 3 = 1.
        const float place = time - 2 * length * std::floor(time / (2 * length));
        return place > length ? 2 * length - place : place;
    }
    return std::clamp(time, 0.f, length);
}

void ClipPlayer::State::Fade(float to, float seconds) {
    wantedWeight = to;
    // From 0.25 to 1 in half a second is a rate of 1.5. A rate of zero means that no fade is
    // running, so without a duration the weight jumps at once.
    fadeRate = seconds > 0 ? std::abs(to - weight) / seconds : 0;
    if (fadeRate == 0) weight = to;
}

// Defined here because Target is complete only in this source, and destroying the states needs it.
ClipPlayer::ClipPlayer() = default;
ClipPlayer::~ClipPlayer() = default;

void ClipPlayer::Prepare() {
    // Marked before the loop, because AddClip calls Prepare in turn and would otherwise never come
    // to an end.
    if (std::exchange(isPrepared, true)) return;
    for (auto& entry : clips)
        if (entry.clip) AddClip(entry.clip, entry.name);
}

ClipPlayer::State& ClipPlayer::AddClip(Handle<Clip> clip, std::string name) {
    Prepare();
    if (name.empty()) name = clip->name;
    // A clip of the same name is replaced, and pointers to its old state end with it. The new
    // state stays at its address while others are added, since the list holds pointers.
    RemoveClip(name);
    auto& state = *states.emplace_back(std::make_unique<State>());
    state.name = std::move(name);
    state.wrap = clip->wrap;
    state.clip = std::move(clip);
    return state;
}

void ClipPlayer::RemoveClip(std::string_view name) {
    std::erase_if(states, [&](auto& state) { return state->name == name; });
}

ClipPlayer::State* ClipPlayer::Find(std::string_view name) {
    Prepare();
    auto found = std::ranges::find_if(states, [&](auto& state) { return state->name == name; });
    return found == states.end() ? nullptr : found->get();
}

const std::vector<std::unique_ptr<ClipPlayer::State>>& ClipPlayer::States() {
    Prepare();
    return states;
}

bool ClipPlayer::Blend(std::string_view name, float weight, float seconds) {
    auto* state = Find(name);
    if (!state || !IsActiveAndEnabled()) return false;
    // A state that is not running starts over, from its end if it plays backwards, and binds again
    // because the objects may have changed. A running one keeps its time and gets just a new fade.
    if (!state->enabled) {
        state->enabled = state->isFresh = true;
        state->weight = 0;
        state->time = state->speed < 0 ? state->Length() : 0;
        Bind(*state);
    }
    state->Fade(weight, seconds);
    return true;
}

bool ClipPlayer::CrossFade(std::string_view name, float seconds) {
    // With nothing playing there is nothing to fade from, so the clip gets its full weight at
    // once. On failure the queue and the other states stay untouched.
    if (!Blend(name, 1, IsPlaying() ? seconds : 0)) return false;
    queue.clear();
    for (auto& state : states)
        if (state->enabled && state->name != name) state->Fade(0, seconds);
    return true;
}

bool ClipPlayer::Play(std::string_view name) {
    Prepare();
    if (name.empty() && !states.empty()) name = states.front()->name;
    return CrossFade(name, 0);
}

bool ClipPlayer::CrossFadeQueued(std::string_view name, float seconds) {
    if (!Find(name)) return false;
    if (!IsPlaying()) return CrossFade(name, seconds);
    queue.push_back({std::string(name), seconds});
    return true;
}

void ClipPlayer::Stop() {
    queue.clear();
    for (auto& state : states) state->enabled = false;
}
void ClipPlayer::Stop(std::string_view name) {
    if (auto* state = Find(name)) state->enabled = false;
}
bool ClipPlayer::IsPlaying() const {
    return std::ranges::any_of(states, [](auto& state) { return state->enabled; });
}
bool ClipPlayer::IsPlaying(std::string_view name) {
    auto* state = Find(name);
    return state && state->enabled;
}

// ---- The frame ----

namespace {
std::vector<Handle<ClipPlayer>> players;
const On animation{Application::Animation, [] { ClipPlayer::AdvanceAll(Clock::FrameTime()); }};
}  // namespace

void ClipPlayer::Enabled() { players.push_back(this); }
void ClipPlayer::Disabled() {
    Stop();
    std::erase(players, Handle<ClipPlayer>(this));
}
void ClipPlayer::Started() {
    if (playAutomatically && !IsPlaying()) Play();
}

void ClipPlayer::AdvanceAll(float seconds) {
    // Iterates over a copy, whose handles turn empty for players destroyed on the way; the check
    // in the loop skips those.
    const auto all = players;  // events may make and destroy some
    for (auto& player : all) {
        if (!player || !player->IsActiveAndEnabled()) continue;
        try {
            player->Advance(seconds);
        } catch (...) {
            LogCurrentException("Clips of " + (player ? player->GetObject().Path() : "an object that has gone"));
        }
    }
}

void ClipPlayer::Advance(float seconds) {
    if (!IsPlaying()) return;
    if (!queue.empty()) {
        // The longest time until the running clips end: at time 1 of 3 with speed 2 that is one
        // second. A state that doesn't end by itself holds the queue back for as long as it counts
        // here.
        float left = 0;
        for (auto& state : states)
            if (state->enabled && state->weight > 0 && state->speed != 0)
                left = std::max(left, state->wrap == Wrap::Once
                                          ? (state->speed > 0 ? state->Length() - state->time : state->time) /
                                                std::abs(state->speed)
                                          : FLT_MAX);
        // Starts early enough for the fade to overlap the ending: with a fade of 0.3 s it begins
        // when 0.3 s or less remain. Without a fade it begins in the frame that reaches the end.
        if (left <= std::max(queue.front().seconds, seconds)) {
            // CrossFade clears the queue, which would also destroy the name passed to it. So the
            // entries are moved out first, and those behind the first are put back afterwards.
            auto waiting = std::exchange(queue, {});
            CrossFade(waiting.front().name, waiting.front().seconds);
            queue.assign(waiting.begin() + 1, waiting.end());
        }
    }

    std::vector<ClipEvent> passed;
    for (auto& state : states) {
        if (!state->enabled) continue;
        if (state->fadeRate > 0) {
            const float way = state->wantedWeight - state->weight, step = state->fadeRate * seconds;
            // The last step lands exactly on the wanted weight, from 0.9 to 1 even if the step is
            // 0.2. The comparison after it depends on that.
            state->weight = std::abs(way) <= step ? state->wantedWeight : state->weight + std::copysign(step, way);
            if (state->weight == state->wantedWeight) state->fadeRate = 0;
        }
        const float length = state->Length();
        const bool repeats = state->wrap == Wrap::Loop || state->wrap == Wrap::PingPong;
        // Pairs of cycles are taken off, not single ones, because odd cycles are the way back in
        // PingPong.
        if (repeats) state->time -= PassedCycles(state->time, 2 * length);  // there and back
        const float from = state->time, to = from + seconds * state->speed;
        state->time = to;
        const bool isFresh = std::exchange(state->isFresh, false);
        if (!state->clip || state->clip->events.empty() || length <= 0) continue;
        // Events passed on the way, cycle after cycle. A clip played backwards or to and fro calls them in passing too.
        const float low = std::min(from, to), high = std::max(from, to);
        // The cycles touched in this frame: with length 2, going from 1.5 to 4.5 touches 0 to 2.
        // An event at 0.5 then lies at 0.5, 2.5 and 4.5, and the last two count.
        const int first = repeats ? static_cast<int>(std::floor(low / length)) : 0,
                  last = repeats ? static_cast<int>(std::floor(high / length)) : 0;
        std::vector<std::pair<float, const ClipEvent*>> found;
        for (int cycle = first; cycle <= last; ++cycle)
            for (auto& event : state->clip->events) {
                // On the way back an event is mirrored: with length 2 and time 0.5, cycle 1 has it
                // at 2 + 1.5 = 3.5.
                const bool isBackwards = state->wrap == Wrap::PingPong && (cycle & 1);
                const float at = static_cast<float>(cycle) * length + (isBackwards ? length - event.time : event.time);
                // The end of the way counts and its beginning doesn't, so an event on the border
                // between two frames isn't sent by both. A state that has just started has no
                // frame before it, so its first moment counts as well.
                if ((at > low && at < high) || at == to || (isFresh && at == from)) found.emplace_back(at, &event);
            }
        // In the order they were passed, which is from late to early when time runs backwards.
        std::ranges::stable_sort(found, {}, [&](auto& one) { return to < from ? -one.first : one.first; });
        // Copies, because handlers may change the clip or remove its state before the later events
        // are sent.
        for (auto& [_, event] : found) passed.push_back(*event);
    }
    // Before the states are ended, so that the last pose of a clip is still written.
    Sample();
    for (auto& state : states) {
        if (!state->enabled) continue;
        const bool hasEnded =
            state->wrap == Wrap::Once && (state->speed >= 0 ? state->time >= state->Length() : state->time <= 0);
        // The second case is a state that has faded out. Ending comes before the events, so a
        // handler that plays the same clip again starts it from the beginning.
        if (hasEnded || (state->weight == 0 && state->wantedWeight == 0 && state->fadeRate == 0))
            state->enabled = false;
    }
    // A handler may destroy this player along with its object, so the loop works on local
    // variables alone.
    Handle<Object> object = GetObject();
    for (auto& event : passed) {
        if (!object) return;
        if (event.id) {
            object->Send(event.method, *event.id);
        } else if (event.text) {
            object->Send(event.method, *event.text);
        } else {
            object->Send(event.method);
        }
    }
}

void ClipPlayer::Sample() {
    struct Sum {
        const State::Target* target;
        float value = 0, weight = 0;
    };
    std::vector<Sum> sums;
    std::map<std::pair<const void*, int>, size_t> places;
    // With a single clip there is nothing to combine, and each track gets its own sum without a
    // search by key.
    const bool isMixed = std::ranges::count_if(states, [](auto& one) { return one->enabled && one->weight > 0; }) > 1;
    for (auto& state : states) {
        if (!state->enabled || state->weight <= 0) continue;
        if (!state->isBound) Bind(*state);
        const float time = state->LocalTime();
        for (auto& target : state->targets) {
            if (!target.IsThere()) continue;
            size_t place = sums.size();
            // Gives the index of an earlier sum with the same key, or the next free index, in
            // which case a new sum is added.
            if (isMixed) place = places.try_emplace(target.Key(), place).first->second;
            if (place == sums.size()) sums.push_back({&target});
            sums[place].value += target.curve->Evaluate(time) * state->weight;
            sums[place].weight += state->weight;
        }
    }
    std::vector<Component*> touched;
    for (auto& sum : sums) {
        // One value may switch off or destroy what a later one would move, so the target is
        // checked again right before the write.
        if (!sum.target->IsThere()) continue;  // switched off or destroyed by one before
        // Dividing by the sum makes weights relative: 10 at weight 1 and 4 at weight 0.5 give 12 /
        // 1.5 = 8. A clip alone has its full effect at any weight above zero.
        sum.target->Apply(sum.value / sum.weight);
        auto* component = sum.target->component.Get();
        if (component && !Contains(touched, component)) touched.push_back(component);
    }
    // Told once for each component, after the values have been written, so that it doesn't react
    // to a half-changed state.
    for (auto* component : touched) component->FieldsChanged();
}

// ---- States that follow each other ----

}  // namespace engine
