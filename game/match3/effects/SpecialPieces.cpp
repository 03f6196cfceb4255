/*
 * Keeps the pictures of special pieces in step with their logic components. When a piece is
 * created, its visual first resets what an earlier use may have left, then subscribes to the
 * component's signals. Many handlers pass the change of picture to Run instead of making it at
 * once, so conditions that depend on what is shown are checked inside it. Animations run in
 * fibers, while swaying, fluttering, wires and exit portals are worked out frame by frame.
 */
#include "game/match3/effects/SpecialPieces.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Geometry.h"
#include "game/match3/visual/PieceLooks.h"
#include "game/match3/visual/VisualGravity.h"

namespace match3 {

namespace {

// For a piece that vanishes. When the whole board goes, nothing plays any more.
std::function<void()> Burst(const std::string& effect, const Object& object, const EventRunner& playback,
                            const EffectParameters& parameters = {}) {
    // The text and parameters are copied, but object and playback are held by reference and must
    // outlive the callback. Place, layer and size are read when it runs, so the effect appears
    // where the piece is by then.
    return [=, &object, &playback] {
        if (playback.AnyRunning())
            EffectPool::Instance().SpawnEffect(
                effect, {object.transform.Position(), object.layer, object.transform.Scale().x}, parameters);
    };
}

}  // namespace

// The fiber is stopped before the pivot is reset, or a running animation would write over the new
// values. A piece created after the first frame stays at size 0 until its growth starts, and its
// angle is worked out only then, from the cell it is in.
void VisualHittableShaker::Create(Entity& piece) {
    fiber.Terminate();
    shakePivot->transform.SetLocalScale(1);
    shakePivot->transform.SetLocalAngles({0, 0, restAngle = 0});
    if (!IsFirstFrame() && growCurve.KeyCount() > 0) {
        shakePivot->transform.SetLocalScale(0);
        Run([this] {
            LieDown();
            shakePivot->transform.SetLocalAngles({0, 0, restAngle});
            fiber.Start(FiberAnimation::ScaleTransform(shakePivot, Vec3(0), Vec3(1), growCurve, 0));
        });
    }
    auto* gatherer = piece.GetComponent<Gatherer>();
    if (gatherer && gatherCurve.KeyCount() > 0) React(gatherer->OnHitted, [this] { Answer(); });
    auto* hittable = piece.GetComponent<Hittable>();
    if (hittable && shakeCurve.KeyCount() > 0)
        Follow(hittable->Hitted, [this] {
            // Growing, gulping and shaking share one fiber. A shake that cuts one of the others
            // short only turns the pivot, so the size has to be put right here.
            shakePivot->transform.SetLocalScale(1);
            fiber.Start(FiberAnimation::RotateTransform(shakePivot, Vec3(0, 0, restAngle),
                                                        Vec3(0, 0, restAngle + maxAngle), shakeCurve, 0));
        });
}

// What it was waiting for has arrived.
void VisualHittableShaker::Answer() {
    // An arrival during a growth, a shake or another gulp is passed over, so it never cuts them
    // short.
    if (fiber.IsTerminated()) fiber.Start(FiberAnimation::ScaleTransform(shakePivot, Vec3(0), Vec3(1), gatherCurve, 0));
}

// The angle depends on the cell alone, so a piece gets the same one each time it lies there. The
// top two bits choose a quarter turn, the top eight a value from -1 to 1. Cell (1, 1) mixes to
// 1256457608: that is 90 degrees by quarter turns, or about -4.2 with askew at 10. If both are
// set, askew wins.
Point VisualHittableShaker::LieDown() {
    const Point cell = VisualToLogic(Vec2(GetTransform().LocalPosition()));
    const uint32_t mixed = (cell.x * 7919u + cell.y * 104729u) * 2654435761u;
    if (turnsByCell) restAngle = static_cast<float>(mixed >> 30) * 90;
    if (askew != 0) restAngle = askew * (static_cast<float>(mixed >> 24) / 127.5f - 1);
    return cell;
}

void VisualHittableShaker::Update() {
    // While the fiber runs, the pivot belongs to it; swaying on would undo its work each frame.
    if ((sway == 0 && breathing == 0 && askew == 0) || !fiber.IsTerminated()) return;
    const Point cell = LieDown();
    // Neighbours are 0.9 radians apart across and 0.6 upwards, which makes the wave travel. The
    // time is wrapped as a double before it becomes a float, so the motion stays smooth however
    // long the game has run.
    const float phase = static_cast<float>(cell.x) * 0.9f + static_cast<float>(cell.y) * 0.6f;
    const float wave =
        std::sin(static_cast<float>(std::fmod(engine::Clock::Time() * 2, 2 * glm::pi<double>())) + phase);
    if (sway != 0 || askew != 0) shakePivot->transform.SetLocalAngles({0, 0, restAngle + sway * wave});
    // It gets narrower as it gets taller: with breathing at 0.05, the peak of the wave is 1.05
    // wide and 0.95 high.
    if (breathing != 0) shakePivot->transform.SetLocalScale({1 + breathing * wave, 1 - breathing * wave, 1});
}

void VisualRocketFillCounter::Create(Entity& piece) {
    counter->GetTransform().SetLocalScale(1);
    if (auto* gatherer = piece.GetComponent<Gatherer>()) {
        // The goal may be exceeded, but the label stops at zero.
        const auto left = [gatherer] { return std::max(0, gatherer->GoalAmountLeft()); };
        Show(left());
        React(gatherer->GoalChanged, [=, this] { Show(left()); });
        // Takes one off for each arrival, but never goes below what is really left: showing 5 with
        // 2 left, it goes 4, 3, 2 and stays there.
        React(gatherer->OnHitted, [=, this] { Show(std::max(left(), currentDisplayedAmount - 1)); });
    } else if (auto* count = piece.GetComponent<Counter>()) {
        Show(count->CurrentCount());
        // The amount is read when the signal comes and carried along, so each step shows its own
        // number even if the counter has moved on.
        React(count->CounterChanged,
              [this](Counter& changed) { Run([this, amount = changed.CurrentCount()] { Show(amount); }); });
    }
}

// Pads with zeros: with two digits 7 becomes "07", while 123 stays whole. The amount is stored
// before the other conditions are looked at, so the first frame sets it without a pulse.
void VisualRocketFillCounter::Show(int amount) {
    counter->SetText(fmt::format("{:0{}}", amount, digits));
    if (std::exchange(currentDisplayedAmount, amount) != amount && !IsFirstFrame() && pulseCurve.KeyCount() > 0)
        fiber.Start(FiberAnimation::ScaleTransform(&counter->GetObject(), Vec3(0), Vec3(1), pulseCurve, 0));
}

void VisualLock::OnCreated(LockAndKey& lock) {
    padlock->SetActive(false);
    if (auto* movable = visualEntity->GetComponent<Movable>()) movable->Mass = 1e6f;  // explosions don't push it
    // The burst is tied to Removed only after IsBeingRemoved has come; a lock that goes without
    // that signal plays nothing.
    React(lock.IsBeingRemoved, [this] { React(visualEntity->Removed, Burst(openEffect, GetObject(), *runner)); });
    React(lock.GroupUpdated, [this, &lock](const LockAndKeyGroup& group) {
        const bool isStart = group.StartPosition == &lock;
        padlock->SetActive(isStart);
        GetRenderable()->InFront = isStart;
        const Vec2 size(group.Size.x, group.Size.y);
        // Counted from the start cell. For a group of 3 by 2 the middle is one cell across and
        // half a cell up, and the smaller side, 2, is held to a scale of 1.8.
        padlock->transform.SetLocalPosition({(size - 1.0f) * cellSize / 2.0f, -1});
        padlock->transform.SetLocalScale(std::clamp(std::min(size.x, size.y), 1.0f, 1.8f));
    });
}

// ---- Open and closed ----

void VisualSwitchCollectable::OnCreated(SwitchCollectable& component) {
    fiber.Terminate();
    isLastActiveLeft = false;
    sprite->GetTransform().SetLocalScale(1);
    sprite->GetTransform().SetLocalAngles({0, 0, 0});  // it may have been taken off the board fluttering
    // Set directly and not by SetStage, which would do nothing if the stage were 0 already, and
    // would otherwise play the change.
    currentStage = 0;
    sprite->SetSprite(stageSprites[0]);
    React(component.ActiveStateChanged, [this](bool isActive) { Run([=, this] { SetStage(isActive ? 1 : 0); }); });
    React(component.TurnsLeftToSwitch, [this](int turns) {
        if (!isLastActiveLeft) Run([=, this] { SetStage(turns == 1 ? 2 : 1); });
    });
    React(component.IsLastActivesLeft, [this](bool isLast) {
        // Noted at once, outside Run, so that turn signals from here on no longer change the
        // stage.
        isLastActiveLeft = isLast;
        if (isLast) Run([this] { SetStage(1); });
    });
}

void VisualSwitchCollectable::SetStage(int stage) {
    const int before = std::exchange(currentStage, stage);
    if (before == stage) return;
    sprite->SetSprite(stageSprites[static_cast<size_t>(stage)]);
    // Update turns the sprite only in stage 2, so a flutter cut short would leave it tilted.
    sprite->GetTransform().SetLocalAngles({0, 0, 0});
    GetRenderable()->HorizontalOrder = stage > 0;  // its wings reach over its neighbours
    for (int i = 0; i < std::ssize(stageParticles); ++i)
        if (auto& particles = stageParticles[static_cast<size_t>(i)])
            i == stage ? particles->Play() : particles->Stop();
    // Only opening and closing pulse; going between calm and restless changes the picture alone.
    if (before == 0 || stage == 0)
        fiber.Start(FiberAnimation::ScaleTransform(&sprite->GetObject(), Vec3(0), Vec3(1), changeCurve, 0));
}

void VisualSwitchCollectable::Update() {
    if (currentStage != 2) return;
    // Half a second holds two full swings, and the sine is back at zero when the rest begins, so
    // the sprite does not jump.
    const float time = static_cast<float>(std::fmod(engine::Clock::Time(), 1.2));  // it flutters, and rests
    const float angle = time < 0.5f ? std::sin(time * 8 * std::numbers::pi_v<float>) * restlessAngle : 0;
    sprite->GetTransform().SetLocalAngles({0, 0, angle});
}

// ---- Chains ----

void VisualContiguousBlocker::OnCreated(ContiguousBlocker& blocker) {
    component = &blocker;
    linked = nullptr;
    wire->GetObject().SetActive(false);
    Light(blocker.Broken());
    React(blocker.entity->Deserialized, [this] {  // as the level has it
        Light(component->Broken());
        // Passing isOn repaints the lamp in its new colour without switching it.
        if (auto* own = component->entity->GetComponent<Colorable>()) React(own->ColorChanged, [this] { Light(isOn); });
    });
    React(blocker.OnHit, [this] {
        if (!component->Broken()) return;
        Run([this] {
            // Several hits may be waiting in Run; the first lights the lamp, and the rest must not
            // spawn the effect again.
            if (isOn) return;
            Light(true);
            auto& object = GetObject();
            EffectPool::Instance().SpawnEffect(turnOnEffect,
                                               {object.transform.Position(), object.layer, object.transform.Scale().x});
        });
    });
    React(blocker.OnRemovedAsChain, [this] {
        React(visualEntity->Removed, Burst(removeEffect, GetObject(), *runner, {.color = ColorType::Yellow}));
    });
    Follow(blocker.OnLinkChanged, [this] {
        auto* link = component->Link();
        Entity* twin = link ? EntityReference::Of(*link->entity) : nullptr;
        linked = twin ? twin->GetComponent<Transform2d>() : nullptr;
        wire->GetObject().SetActive(linked != nullptr);
        // Clears the remembered state so that LateUpdate lays the wire anew. It starts from
        // nothing, or whole if no drawing time is set.
        drawnAt = 0;
        isRetracting = false;
        drawnPart = wireDrawingTime > 0 ? 0 : 1;
    });
}

void VisualContiguousBlocker::Light(bool on) {
    isOn = on;
    auto* own = component->entity->GetComponent<Colorable>();  // only this fruit lights it
    const bool hasColor = own && own->Color() != ColorType::Random;
    sprite->SetSprite(on         ? "ContiguousBlocker"
                      : hasColor ? VisualPieceSprite::WholeSpriteName(*sprite->Atlas, *component->entity)
                                 : "ContiguousBlockerOff");
}

// In an S upwards, straight to the side, and in two steps across. The last place is a little before the end.
static std::vector<Vec3> LayWire(const Vec3& from, const Vec3& to) {
    constexpr int places = 20;  // of each half
    std::vector<Vec3> wire;
    const auto lay = [&wire](const Vec3& start, const Vec3& first, const Vec3& second, const Vec3& end) {
        for (int i = 0; i < places; ++i)
            wire.push_back(Bezier::CalculateBezierPoint(start, end, first, second, static_cast<float>(i) / places));
    };
    const Vec3 way = to - from, middle = from + way / 2.0f;
    // The halves bulge to opposite sides and meet in one direction. From (0, 0) to (0, 100) the
    // first is pulled towards x = 50, the second towards x = -50, and both pass (0, 50).
    if (std::abs(way.x) < 1) {
        const Vec3 out(way.x < 0 ? -50 : 50, 0, 0), lead(0, way.y / 8, 0);
        lay(from, from + out + lead, middle + out - lead, middle);
        lay(middle, middle - out + lead, to - out - lead, to);
    } else if (std::abs(way.y) < 1) {
        lay(from, from, to, to);
    } else {
        // Leaves and arrives sideways. From (0, 0) to (100, 100) the first half reaches (50, 50)
        // going straight up, and the second goes on that way before it bends to the side.
        const Vec3 across(way.x < 0 ? -1 : 1, 0, 0), up(0, way.y < 0 ? -25 : 25, 0);
        lay(from, from + 30.0f * across, from + 50.0f * across + up, middle);
        lay(middle, middle + up, middle + 20.0f * across + 2.0f * up, to);
    }
    return wire;
}

// It is drawn in the world, so it follows whatever moves the board.
void VisualContiguousBlocker::LateUpdate() {
    const Object* board = GetObject().Parent();
    if (!linked || !board) return;
    // Read before the step is taken, so the frame in which the wire reaches its full length is
    // still drawn.
    const bool changes = isRetracting ? drawnPart > 0 : drawnPart < 1;
    const float step = wireDrawingTime > 0 ? engine::Clock::FrameTime() / wireDrawingTime : 1;
    if (changes) drawnPart = std::clamp(drawnPart + (isRetracting ? -step : step), 0.0f, 1.0f);
    const float depth = std::max(GetTransform().LocalPosition().z, linked->Depth) + 0.05f;  // behind both lamps
    // The transform's version and the depth are folded into one number. If it is the same as last
    // time and the wire is neither growing nor shrinking, the old points stand.
    const unsigned state = GetTransform().Version() ^ std::bit_cast<unsigned>(depth);
    if (std::exchange(drawnAt, state) == state && !changes) return;
    wire->GetTransform().SetLocalPosition({0, 0, depth - GetTransform().LocalPosition().z});
    const auto places =
        LayWire({Vec2(GetTransform().LocalPosition()) + wirePivot, depth}, {linked->Position + wirePivot, depth});
    // The curve may overshoot, so the result is held between 0 and 1 before it becomes a count of
    // points.
    const float gone = std::clamp(FiberAnimation::Interpolate(1 - drawnPart, retractCurve), 0.0f, 1.0f);
    const float part = isRetracting ? 1 - gone : drawnPart;
    const size_t shown = std::max<size_t>(std::lround(part * static_cast<float>(places.size())), 1);
    // The points run from this piece to the linked one. With 40 of them and a part of 0.25,
    // drawing shows 30 to 39, at the far end, while retracting shows 0 to 9, next to this piece.
    const size_t first = isRetracting ? 0 : places.size() - shown;
    wire->points.clear();
    for (size_t i = first; i < first + shown; ++i) wire->points.push_back(board->transform.PointToWorld(places[i]));
    wire->startWidth = wire->endWidth = wireThickness * board->transform.Scale().x;
}

// ---- Flowers and nuggets ----

void VisualMultiColorFlower::OnCreated(MultiColorable& component) {
    const auto show = [this, &component] { InitializePetals(component.GetColors()); };
    show();
    React(component.ColorsSet, show);
    React(component.entity->Deserialized, show);  // the level names its colours
    React(component.ColorRemoved, [this](MultiColorable&, ColorType color) {
        Run([=, this] {
            // Looked up only now: a colour without a petal, or one plucked already, is passed
            // over. Each colour has its own fiber, so several petals can shrink at once.
            const auto petal = colorToPetal.find(color);
            if (petal == colorToPetal.end()) return;
            auto& object = petal->second->GetObject();
            EffectPool::Instance().SpawnEffect(
                removeEffect, {object.transform.Position(), object.layer, GetTransform().Scale().x}, {.color = color});
            plucked[color].Start(Pluck(&object));
            colorToPetal.erase(petal);
        });
    });
}

Routine<> VisualMultiColorFlower::Pluck(Handle<Object> petal) const {
    // Also runs when the fiber is ended early. The petal is hidden and gets its size back, ready
    // to be used for another colour.
    const OnExit gone{[petal] {
        if (!petal) return;
        petal->SetActive(false);
        petal->transform.SetLocalScale(1);
    }};
    if (pluckCurve.KeyCount() > 0) co_await FiberAnimation::ScaleTransform(petal, Vec3(0), Vec3(1), pluckCurve, 0);
}

void VisualMultiColorFlower::InitializePetals(const std::vector<ColorType>& colors) {
    static constexpr std::array names{"PetalRed", "PetalGreen", "PetalBlue", "PetalYellow", "PetalPink", "PetalPurple"};
    // This must come before the petals are shown: ending a fiber hides its petal, which would
    // otherwise take away one just set up.
    plucked.clear();  // they have gone: each may be another one now
    colorToPetal.clear();
    for (size_t i = 0; i < petals.size(); ++i) {
        const bool isUsed = i < colors.size() && colors[i] != ColorType::Random;
        petals[i]->GetObject().SetActive(isUsed);
        if (!isUsed) continue;
        // The first petal stands at the top and the others follow clockwise: three colours give
        // 90, -30 and -150 degrees.
        const float angle = 90 - 360 * static_cast<float>(i) / static_cast<float>(colors.size());
        const Vec2 away(std::cos(glm::radians(angle)), std::sin(glm::radians(angle)));
        // The names are picked by the value of ColorType, so their order must match it.
        petals[i]->SetSprite(names[static_cast<size_t>(colors[i])]);
        petals[i]->GetTransform().SetLocalPosition({away * radius, 0.01f});
        petals[i]->GetTransform().SetLocalAngles({0, 0, angle - 90});
        colorToPetal[colors[i]] = petals[i];
    }
}

void VisualTeleport::Update() {
    // The exit's place is relative to this piece, so its own position is taken off each frame and
    // the exit stays at the target even if the piece moves.
    if (component)
        exitPortal->transform.SetLocalPosition(
            {LogicToVisual(component->Target()) - Vec2(GetTransform().LocalPosition()), 0});
}

void VisualGoldNugget::OnCreated(GoldNugget& component) {
    const auto show = [this, &component] {
        if (component.HasNugget() && !nuggetVariation.empty()) {  // another one each time it gets it
            const int pictures = static_cast<int>(nuggetVariation.size());
            sprite->SetSprite(nuggetVariation.at(static_cast<size_t>(engine::GlobalRandom::Int(0, pictures))));
        }
        for (auto& object : enabledWhenShown) object->SetActive(component.HasNugget());
        for (auto& object : enabledWhenHidden) object->SetActive(!component.HasNugget());
    };
    const auto showWish = [this, &component] {
        for (auto& object : enabledWhenWanted) object->SetActive(component.WantsNugget());
    };
    // The signals tell only of changes, so the state at creation is shown here first.
    show();
    showWish();
    React(component.OnHasNuggetChanged, show);
    React(component.OnWantsNuggetChanged, showWish);
}

}  // namespace match3
