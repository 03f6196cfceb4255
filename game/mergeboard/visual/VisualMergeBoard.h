#pragma once

// The merge board on screen: read this first.
//
//     area board 620x790 +VisualMergeBoard                      # in a view's template; the board fills the area
//
//     view.board->Initialize(game);                             // shows what lies there, and takes the player's fingers
//     On handled{game.HandledInput, …};
//
// The rules (game/mergeboard/MergeGame.h) answer each gesture at once; what they have done is played back here. Every
// piece has an object of its own, made of MergeBoard/Piece. A movement that is cut short ends where it was going to, so
// that a quick finger never leaves anything between two cells.

#include "engine/base/Clock.h"
#include "engine/scene/Colliders.h"
#include "engine/scene/Template.h"
#include "game/foundation/FiberRunner.h"
#include "game/mergeboard/MergeGame.h"
#include "game/ui/Names.h"
#include "game/views/Progress.h"

namespace mergeboard {

using engine::Color;
using engine::Curve;
using engine::Handle;
using engine::Object;
using engine::Vec2;
using engine::Vec3;

// The size of what gives way and springs back, by seconds: it begins with one, and gets over its own.
Curve Springing(float from, float over, float duration);

// The parts of MergeBoard/Piece, and how it moves. A kind of pieces can have a template of its own: see visualPieces.
class COMPONENT() VisualMergePiece : public engine::Component {
public:
    FIELD() std::string pieceDefinition;  // of the kind that looks like this
    FIELD() Handle<Object> body;          // what is scaled and turned, while the object itself moves
    FIELD() Handle<ui::UISprite> icon;
    FIELD() Handle<ui::UISprite> glow;
    FIELD() Handle<ui::UISprite> badge;  // costs energy
    FIELD() Handle<ui::UISprite> star;   // the last of its chain
    FIELD() Handle<ui::UISprite> tick;   // somebody asks for it
    FIELD() Handle<ui::UILabel> number;  // how long it rests, or how much is in it
    FIELD() Handle<Object> clock;        // a moon, and round it as much as is left of its rest
    FIELD() Handle<ui::UIFilledSprite> clockPart;
    FIELD() Handle<ui::UISprite> wish;  // what a hungry one would like to eat
    FIELD() Handle<ui::UISprite> wishIcon;
    FIELD() Handle<views::AnimatedProgressBar> fed;  // how much he has had of it
    FIELD() Handle<Object> halves;                   // parts it, for who wants two kinds
    // Of the wish, in seconds. It comes so long after it has gone, or after a meal, at the earliest.
    FIELD() float spawnCooldownInSeconds = 30;
    FIELD() float tooltipVisibleTimeInSeconds = 5;
    FIELD() float fadeInTransitionInSeconds = 0.25f;
    FIELD() float fadeOutTransitionInSeconds = 0.3f;
    // Out of whoever has made it: so long, and more for each cell of the way. Its size goes by the part of the way.
    FIELD() float flyTimeInSeconds = 0.24f;
    FIELD() float flyTimePerOneCellShiftInDistance = 0.07f;
    FIELD() float maxFlyTimeInSeconds = 0.7f;
    FIELD() float flyHeight = 46;
    FIELD() float flyHeightPerOneCellShiftInDistance = 12;
    FIELD() Curve flyScale{{{0, 0.45f, 0, 1.75f}, {1, 1, -0.65f, 0}}};
    FIELD() std::string landParticleEffects = "LandEffect";
    // Sizes by seconds: once it has landed, was made of two, makes something, is lifted by a finger and let go.
    FIELD() Curve landScale = Springing(0.8f, 1.1f, 0.3f);
    FIELD() Curve mergeScale = Springing(0.45f, 1.32f, 0.42f);
    FIELD() Curve spawnScale = Springing(0.78f, 1.16f, 0.34f);
    FIELD() Curve dragScaleUpCurve = Curve::Linear(0, 1, 0.12f, 1.18f);
    FIELD() Curve dragScaleDownCurve = Springing(1.18f, 1, 0.26f);
    FIELD() Curve swapMovement{{{0, 0, 0, 10.9f}, {0.165f, 1.05f}, {0.22f, 1}}};  // the part of its way, by seconds
    // Sounds of its own. None: it makes something, or eats, as all do, and comes and goes without one.
    FIELD() std::string makesSound;
    FIELD() std::string eatsSound;
    FIELD() std::string comesSound;
    FIELD() std::string goesSound;
    FIELD() std::string newItemSoundId = "Land";  // of one more gift in the chest
    // Effects: where it makes something, and where it has been.
    FIELD() std::string makesEffect = "MakerEffect";
    FIELD() std::string goesEffect;
    FIELD() Color tintColor{0.86f, 0.82f, 0.76f, 0.72f};    // under a web: darker, and pale
    FIELD() Color bubbleTintColor{0.85f, 0.85f, 0.85f, 1};  // in a bubble
    FIELD() float fillTimeInSeconds = 0.5f;                 // of its bar, with each meal

    PiecePtr Piece;
    int Coming = 0;  // gifts that still fly to it: it shows them once they are there

    void Show(const MergeGame& game, const PiecePtr& piece);
    void Refresh(const MergeGame& game);    // its state, often
    void EndMeal() { eating.Terminate(); }  // its bar need not get full any more

    // Each ends the one before of its kind.
    void Move(Routine<> way) { movement.Start(std::move(way)); }
    void React(Routine<> reaction) { this->reaction.Start(std::move(reaction)); }
    void Stop() {
        movement.Terminate();
        reaction.Terminate();
    }
    bool IsMoving() const { return !movement.IsTerminated(); }
    bool IsReacting() const { return !reaction.IsTerminated(); }

protected:
    void Disabled() override { Stop(); }

private:
    void ShowClock(float part);
    void RefreshHunger(const MergeGame& game);
    Routine<> WishNowAndThen(bool isShown);
    Routine<> Eat(float to);
    Fiber movement, reaction, wishing, eating;
    std::string shownIcon, shownText;
    std::optional<int> shownGifts;  // in the reward box
    bool isHungry = false;
    std::optional<float> hadFed;  // as last shown; none: it has just come
};

// What an order takes flies to who wants it; what he gives for it, or a gift from elsewhere, into the chest.
class ASSET("MergeBoard/CompleteObjectiveItemAnimatorSetup") CompleteObjectiveItemAnimatorSetup
    : public engine::DataAsset {
public:
    FIELD() engine::Curve objectivePiecesAnimationCurve;
    FIELD() float objectivePiecesAnimationDuration = 0;
    FIELD() engine::Curve objectivePieceRewardAnimationCurve;
    FIELD() float objectivePieceRewardDuration = 0;
};

struct FlightAway {
    float Duration = 0;  // none: as long as it is far
    float SizeThere = 0.65f;
    engine::Curve Ease{{{0, 0, 0, 0.4f}, {1, 1, 1.8f, 0}}};
    float SizeFrom = 1;
};

class COMPONENT() REQUIRES(engine::BoxCollider) VisualMergeBoard : public engine::Component {
public:
    static constexpr float cell = 95;

    FIELD() Handle<engine::Template> pieceTemplate;
    // Of kinds that look, move or sound otherwise; such a template can extend MergeBoard/Piece.
    FIELD() std::vector<Handle<engine::Template>> visualPieces;
    // The frame round the chosen piece: a sprite of Atlases/Merge, how it comes, by seconds, and how much it breathes.
    FIELD() std::string highlight = "Selected";
    FIELD() float highlightSize = cell + 5;
    FIELD() Curve alphaCurve = Curve::Linear(0, 0, 0.15f, 1);
    FIELD() float highlightGrowth = 0.02f;
    FIELD() Handle<engine::Template> highlightTemplate;  // in place of that sprite, such as a figure with bones
    // How pieces pop up when the board opens: their size by seconds, and how many cells a second the wave runs.
    FIELD() Curve scalePopAnimation = Springing(0.2f, 1.14f, 0.38f);
    FIELD() float mainLayerSpreadSpeed = 15;
    // Of a hint, in seconds. One that suggests a tap points to this piece; none: to any that can be tapped.
    FIELD() float spawnSuggestionWaitTimeSecsSinceEnabled = 5;
    FIELD() float spawnSuggestionAnimationTimeSecsSinceEnabled = 5;
    FIELD() std::string targetSpawnerForSpawnSuggestion;
    FIELD() std::string swappingPiecesSoundId = "Land";
    FIELD() std::vector<std::string> mergedPiecesSoundIds;  // by what is made, from a chain's second on; else it pops
    FIELD() std::string mergedIntoFinalPieceSoundId = "Firework";

    void Initialize(MergeGame& game);
    void End();  // before the game goes

    void HidePieces() { pieces->SetActive(false); }  // until they are revealed
    // They pop up, the nearest first. Those that `popsUp` refuses are there at once.
    Routine<> Reveal(float speed = 1, std::function<bool(VisualMergePiece&)> popsUp = {});

    Event<> DragStarted;
    Event<const PiecePtr&> SpawnerSuggested;  // nothing can be merged, but this tapped; none: no longer
    bool IsDragging() const { return held && isDrag; }
    void InterruptDrag();
    int Locks = 0;           // while there are any, the board takes no fingers
    bool HintsRest = false;  // somebody explains something

    VisualMergePiece* Find(const PiecePtr& piece) const;
    VisualMergePiece* FindAt(Coord at) const { return Find(game->GetBoard().Get(at)); }
    Vec3 WorldPosition(Coord at) const;
    Coord InputToCoord() const { return CellAt(PointerPlace()); }  // below the finger, also beyond the board
    float WorldScale() const;

    // Pieces that have just left the rules. Whoever has made them go may show how; the others just vanish.
    std::vector<Handle<VisualMergePiece>> TakeLeaving() { return std::exchange(leaving, {}); }
    Routine<> FlyAway(Handle<VisualMergePiece> piece, Vec3 to, FlightAway flight = {});  // there it disappears
    // A gift, or several of one kind, on its way into the reward box; also in front of other views.
    // From a picture of this width there; none: as large as on the board.
    void FlyToBox(const std::string& piece, int amount, Vec3 from, std::optional<int> layer = {}, float width = 0);
    void ExpectGifts(int more);  // that are in it already, and still have to fly there; less than 0: they have
    bool AreGiftsFlying() const;
    void RefreshAll();  // after something else than an input has changed the board

    HANDLER void OnPress(bool pressed);
    HANDLER void OnReleaseAtPos(Vec2 place);

protected:
    void Update() override;
    void Destroyed() override { End(); }

private:
    void BuildGround();
    void Fit();
    const engine::Template& GetVisualTemplate(const std::string& piece) const;
    const VisualMergePiece& LookOf(const Piece& piece) const;
    VisualMergePiece& NewVisual(const std::string& piece);
    VisualMergePiece& Add(const PiecePtr& piece);
    void Removed(const PiecePtr& piece);
    void Play(const MergeInputResult& result);
    void PlayLeaving(const MergeInputResult& result);
    void ShowSelection(float dt);
    void UpdateDrag(float dt);
    void UpdateHint(float dt);
    void StopHint();

    Vec2 PointerPlace() const;
    Coord CellAt(Vec2 place) const;
    static Vec2 PlaceOf(Coord at) { return Vec2(at.x, at.y) * cell; }
    Vec3 RestingPlace(const Piece& piece) const;
    void Settle(VisualMergePiece& piece);
    void Lift(VisualMergePiece& piece) const;
    void PutDown(VisualMergePiece& piece);
    void Effect(std::string_view name, Coord at, float scale = 1) const;

    Routine<> Slide(Handle<VisualMergePiece> piece);
    Routine<> Flight(Handle<VisualMergePiece> piece, Vec2 from);
    Routine<> Nudge(Handle<VisualMergePiece> piece, Vec2 way);
    VisualMergePiece* FindBox() const;
    Routine<> Arrive(Handle<VisualMergePiece> gift, int amount, float size);
    Routine<> Leave(Handle<VisualMergePiece> piece, float duration);

    MergeGame* game = nullptr;
    Handle<Object> content, selection, pieces;
    std::map<Coord, Handle<ui::UISprite>> ground;
    std::map<int, Handle<VisualMergePiece>> visuals;  // by the piece's number
    std::vector<Handle<VisualMergePiece>> leaving;
    std::vector<On> subscriptions;
    Vec2 fitted{0, 0};

    PiecePtr held;
    Vec2 pressedAt{0, 0}, heldPlace{0, 0}, heldSpeed{0, 0};
    bool isDrag = false, isReleased = false;

    float idle = 0, time = 0, selectedFor = 0;
    std::vector<Handle<VisualMergePiece>> hinted;
    bool isSuggesting = false;
    bool canHelp = true;  // when it last looked: there was something to merge, or to tap
    FiberRunner shows;
};

// How a piece gives way and springs back. What gets wider gets lower: it is soft.
Routine<> Bounce(Handle<Object> body, Curve size);
Routine<> Bounce(Handle<Object> body, float from, float over, float duration);
Routine<> ShakeHead(Handle<Object> body);

}  // namespace mergeboard
