#include "game/match3/visual/VisualSimulation.h"

#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/match3/Attacks.h"
#include "game/match3/Clicks.h"
#include "game/match3/Explosives.h"
#include "game/match3/Gravity.h"
#include "game/match3/Spreadables.h"
#include "game/match3/visual/PieceMotion.h"
#include "game/match3/visual/VisualGravity.h"
#include "game/ui/Element.h"

namespace match3 {

void BlastVisualLevelSimulation::Initialize(LevelSimulation& rules, bool editorMode) {
    End();
    simulation = &rules;
    World& logicWorld = rules.World();
    runner = std::make_unique<match3::EventRunner>(editorMode);
    visualWorld = std::make_unique<World>();
    render = &visualWorld->AddSystem<RenderSystem>(GetObject(), *runner);
    camera = &logicWorld.AddSystem<CameraSystem>(GetObject(), ui::GetElementSize(GetObject()));

    if (!editorMode) camera->ScrollTo = [this](Vec3 place) { runner->Run(Scroll(place)); };
    auto systems = GetObject().FindAllBelow<VisualSystem>();
    if (additionalSystemsRoot)
        std::ranges::copy(additionalSystemsRoot->FindAllBelow<VisualSystem>(), std::back_inserter(systems));
    for (auto* system : systems) {
        const bool moves = dynamic_cast<BlastVisualGravitySystem*>(system) || dynamic_cast<ForceSystem*>(system);
        if (!editorMode || !moves) system->Connect(logicWorld, *visualWorld, *runner);
    }
    visualWorld->MoveSystemToEnd<RenderSystem>();  // it places what the others have moved

    gravity = editorMode ? nullptr : System<BlastVisualGravitySystem>();
    force = editorMode ? nullptr : System<ForceSystem>();
    shuffler = editorMode ? nullptr : System<VisualShufflerAnimator>();
    if (gravity) gravity->LastPieceCreatedBySpawner = [&rules] { return rules.LastPieceCreatedBySpawner(); };
    if (shuffler) {
        shuffler->Initialize(logicWorld,
                             [this] { return !runner->AnyPending() && !(gravity && gravity->AnyFalling()); });
        if (gravity) gravity->Initialize(*shuffler);
    }

    const auto listen = [this](auto& event, auto handler) { subscriptions.push_back(On(event, std::move(handler))); };
    listen(rules.SimulationStarted, [this] { runner->SyncronizeLogicTime(); });
    listen(rules.PieceCreated, [this](Entity& piece) { PieceCreated(piece); });
    listen(logicWorld.Cleared, [this] {
        pieceSubscriptions.clear();
        takenOver = nullptr;  // another piece may soon have its address
        hitTimes.clear();
        if (shuffler) shuffler->End();
        runner->Clear();
        visualWorld->Clear();
    });
    listen(rules.System<AttackSystem>().EntityHitTimeChanged, [this](float dt) { runner->IncrementLogicTime(dt); });
    // What an attack leaves in a piece's place is seen there as soon as that has been hit.
    auto& creator = rules.System<TargetAttackedPieceCreatorSystem>();
    const auto travel = [this, &logicWorld](const Entity& hit) {
        const auto swap = [this, &hit] { std::swap(runner->LogicTime, hitTimes[&hit]); };
        swap();
        logicWorld.ScheduleAction(swap);  // it joins the board's systems only then
    };
    listen(creator.PieceHit, [this](const Entity& hit) { hitTimes[&hit] = runner->LogicTime; });
    listen(creator.Replacing, travel);
    listen(creator.Replaced, travel);
    if (auto* spreading = logicWorld.GetSystem<SpreadableSystem>())
        listen(spreading->SpreadableOvertakenPiece, [this](Entity& piece) { takenOver = &piece; });
}

void BlastVisualLevelSimulation::FillArea() {
    camera->SetArea(ui::GetElementSize(GetObject()));
    AreaFilled.Raise();
}

void BlastVisualLevelSimulation::End() {
    if (!simulation) return;
    subscriptions.clear();
    pieceSubscriptions.clear();
    if (shuffler) shuffler->End();
    runner->Clear();
    visualWorld->Destroy();
    simulation = nullptr;
}

void BlastVisualLevelSimulation::Step(float dt) {
    visualWorld->Update(dt);
    if (stopsChanges) runner->Clear();
    runner->Update(dt);
    if (shuffler) shuffler->Step();  // what the last tap set off has begun, and is waited for
}

// The player sees first what has changed.
Routine<> BlastVisualLevelSimulation::Scroll(Vec3 place) {
    const Vec3 from = GetObject().transform.LocalPosition();
    if (place == from) co_return;
    ++scrolls;
    OnExit arrived([this] { --scrolls; });
    co_await Wait{1};
    co_await FiberAnimation::MoveLocalTransform(&GetObject(), from, place, Curve::EaseInOut(), 1);
}

bool BlastVisualLevelSimulation::IsAtRest() const {
    return !runner->AnyRunning() && !(gravity && gravity->AnyFalling()) && !IsShuffling();
}

bool BlastVisualLevelSimulation::IsShuffling() const { return shuffler && shuffler->IsShuffleAnimation(); }

Entity& BlastVisualLevelSimulation::CreateVisual(std::string templateId, Vec2 position) {
    Entity& twin = visualWorld->CreateEntity();
    twin.AddComponent<Transform2d>()->Position = position;
    twin.AddComponent<Renderable>()->TemplateId = std::move(templateId);
    return twin;
}

void BlastVisualLevelSimulation::PieceCreated(Entity& piece) {
    if (stopsChanges || piece.HasComponent<Cell>()) return;
    Entity& twin = CreateVisual(piece.Id(), LogicToVisual(piece.GetComponent<BoardPosition>()->Position()));
    twin.AddComponent<EntityReference>()->Reference = &piece;
    auto* reference = piece.GetComponent<EntityReference>();
    (reference ? reference : piece.AddComponent<EntityReference>())->Reference = &twin;

    auto& renderable = *twin.GetComponent<Renderable>();
    auto* layer = piece.GetComponent<CellLayer>();
    renderable.Layer = layer ? layer->Layer : 0;
    renderable.ComesFromAbove = simulation->LastPieceCreatedBySpawner();
    const bool falls = gravity && piece.HasComponent<Gravity>();  // in an editor nothing does
    if (!piece.HasComponent<Teleport>()) twin.AddComponent<Movable>()->Mass = falls || renderable.Layer > 0 ? 1 : 5;
    if (falls) {
        twin.AddComponent<Gravity>();
        twin.AddComponent<GravityLandable>();
    }
    runner->Run([&renderable] { renderable.Visible = true; });

    // Whichever comes first, the last hit point or the removal, takes the piece off the screen.
    const auto part = [&twin] {
        auto* link = twin.GetComponent<EntityReference>();
        if (!link || !link->Reference) return false;
        link->Reference = nullptr;
        twin.RemoveComponent<EntityReference>();
        return true;
    };
    pieceSubscriptions.push_back(On(piece.Removed, [this, &twin, part](Entity& removed) {
        // Something pending keeps taps off the board, such as those on pieces below a lock that still opens.
        if (const auto* blocker = removed.GetComponent<InputBlocker>())
            runner->Run([] {}, blocker->BlockDurationWhenRemoved);
        if (!part()) return;
        const bool isCovered = takenOver == &removed;
        if (isCovered) twin.GetComponent<Renderable>()->SortingOrder = -1;
        runner->Run(Kill(twin, false, isCovered ? 1.0f : 0.0f));
    }));
    if (auto* health = piece.GetComponent<Health>())
        pieceSubscriptions.push_back(On(health->HealthChanged, [this, &twin, part](Health& changed) {
            if (changed.Hitpoints() < 1 && part()) runner->Run(Kill(twin, true, 0));
        }));
    render->CreateInstance(twin);
    RenderSystem::AlignEntity(twin);
}

// A piece that has been covered shrinks below what grows over it.
Routine<> BlastVisualLevelSimulation::Kill(Entity& twin, bool pushes, float shrinkingTime) {
    while ((gravity && gravity->IsEntityStillFalling(twin)) || !twin.GetComponent<Renderable>()->Awaited.expired())
        co_await Frame{};
    if (shrinkingTime > 0)
        co_await FiberAnimation::Animate(
            shrinkingTime, [&](float part) { twin.GetComponent<Transform2d>()->Scale = Vec2(1 - part * part); });
    if (pushes && force)
        force->AddRadialForce(twin.GetComponent<Transform2d>()->Position, radialForce, radialForceMaxDistance);
    twin.Remove();
}

}  // namespace match3
