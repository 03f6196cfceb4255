#pragma once

// The board on screen: read this first, then VisualWorld.h.
//
//     auto& board = Create<BlastVisualLevelSimulation>("Board/Board", &screen);
//     board.Initialize(simulation);        // before a level is loaded
//     simulation.LoadLevel(level, …);
//     simulation.Simulate(board.LocationFromWorldPosition(touch));
//     board.Step(Clock::deltaTime);        // each frame
//
// The rules answer a tap at once. Their events reach the visual systems and the pieces' own components, which record on
// the event runner what shall be seen and when; the frames play it.

#include "game/match3/LevelSimulation.h"
#include "game/match3/visual/VisualWorld.h"

namespace match3 {

class BlastVisualGravitySystem;
class ForceSystem;
class VisualShufflerAnimator;

// Stands on the board's root. The element beside it is the area that the cells fill, and the visual systems are below.
class COMPONENT() BlastVisualLevelSimulation : public engine::Component {
public:
    FIELD() float radialForce = 90;  // with which a piece that goes pushes those around it
    FIELD() float radialForceMaxDistance = 200;
    FIELD() Handle<Object> additionalSystemsRoot;  // visual systems that stand elsewhere, such as a feature's

    void Initialize(LevelSimulation& simulation, bool editorMode = false);
    void Step(float dt);
    void FillArea();     // after that area has got another size
    Event<> AreaFilled;  // the cells are elsewhere
    void End();          // before the simulation goes
    // Whatever the rules do, the board is seen as it is now. What would have been shown meanwhile is lost.
    void StopIncomingVisualChanges(bool stops) { stopsChanges = stops; }

    // Something that the rules have done is still being shown.
    bool AreAnimationsRunning() const { return runner->AnyRunning(); }
    bool IsAtRest() const;     // and nothing falls
    bool IsShuffling() const;  // pieces are shown elsewhere than they are
    bool IsScrolling() const { return scrolls > 0; }

    Point LocationFromWorldPosition(const Vec3& position) const { return VisualToLogic(camera->WorldToRoot(position)); }
    Vec3 WorldPositionFromLocation(Point location) const { return camera->LogicToWorld(location); }

    match3::EventRunner& EventRunner() const { return *runner; }
    LevelSimulation& Simulation() const { return *simulation; }
    CameraSystem& Camera() const { return *camera; }
    World& VisualWorld() const { return *visualWorld; }
    template <class T> T* System() const { return GetObject().FindBelow<T>(); }

    // A twin for something that only the screen knows. It joins with the next frame.
    Entity& CreateVisual(std::string templateId, Vec2 position);

protected:
    void Destroyed() override { End(); }

private:
    void PieceCreated(Entity& piece);
    Routine<> Scroll(Vec3 place);
    Routine<> Kill(Entity& twin, bool pushes, float shrinkingTime);

    LevelSimulation* simulation = nullptr;
    std::unique_ptr<match3::EventRunner> runner;
    std::unique_ptr<World> visualWorld;
    RenderSystem* render = nullptr;
    CameraSystem* camera = nullptr;
    BlastVisualGravitySystem* gravity = nullptr;
    ForceSystem* force = nullptr;
    VisualShufflerAnimator* shuffler = nullptr;
    int scrolls = 0;
    bool stopsChanges = false;
    const Entity* takenOver = nullptr;        // the piece that weed or soap has just covered
    std::map<const Entity*, float> hitTimes;  // of pieces in whose place an attack leaves others
    std::vector<On> subscriptions, pieceSubscriptions;
};

}  // namespace match3
