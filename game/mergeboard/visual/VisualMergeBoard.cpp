/*
 * Shows a running merge game and turns the player's finger into moves for it. The game's events
 * create and remove visuals, and each handled input comes back as a result that picks the
 * animations and sounds. Removal only parks a visual in a leaving list: the result that follows
 * decides how it goes, and the frame update clears up what no result claimed. Visuals are found by
 * piece number, and animations hold handles that they test again after each wait, since a piece or
 * the board may vanish meanwhile. Initialize must come before all else, and End undoes it.
 */
#include "game/mergeboard/visual/VisualMergeBoard.h"

#include "engine/assets/Resources.h"
#include "engine/input/Input.h"
#include "game/audio/Sounds.h"
#include "game/foundation/Assets.h"
#include "game/foundation/FiberAnimation.h"
#include "game/match3/effects/EffectPool.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/ui/UICamera.h"
#include "game/views/ViewManager.h"

namespace mergeboard {

using audio::Sounds;
using engine::Clock;
using Type = MergeInputResultType;

// From far to near.
static constexpr float trayZ = 8, groundZ = 7, selectionZ = 6, pieceZ = 5, flyingZ = -20, heldZ = -30;

static constexpr float farthestTap = 20;  // that the finger may move; beyond it drags

static Handle<ui::UISprite> AddSprite(Object& parent, const char* name, const char* sprite, Vec3 place, Vec2 size,
                                      bool keepsAspect = true) {
    Object& object = engine::Create("Kinds/sprite", &parent);
    object.name = name;
    object.transform.SetLocalPosition(place);
    auto* picture = object.Get<ui::UISprite>();
    picture->KeepAspect = keepsAspect;
    picture->SetAtlas(engine::Resources::Load<ui::UIAtlas>("Atlases/Merge"));
    picture->SetSprite(sprite);
    picture->SetSize(size);
    object.SetLayerBelow(parent.layer);
    return picture;
}

// Each second one is a little darker.
static const char* PlainCell(Coord at) { return (at.x + at.y) % 2 ? "CellDark" : "CellLight"; }

// ---- Beginning and end ----

void VisualMergeBoard::Initialize(MergeGame& played) {
    // Makes a second Initialize possible: the former game's subscriptions and visuals go before
    // the new ones are built.
    End();
    game = &played;
    content = &Object::Create("content", &GetObject());
    content->SetLayerBelow(GetObject().layer);
    BuildGround();
    pieces = &Object::Create("pieces", content.Get());
    // Pieces that are there already are added before anyone listens, so they appear without their
    // sounds.
    for (auto& piece : game->GetBoard().Pieces()) Add(piece);
    // The handlers capture this, so the subscriptions must not outlive the board's use of the
    // game; End clears them.
    const auto listen = [this](auto& event, auto handler) { subscriptions.push_back(On(event, std::move(handler))); };
    listen(game->GetBoard().PieceAdded, [this](const PiecePtr& piece) {
        if (const auto& sound = Add(piece).comesSound; !sound.empty()) Sounds::Play(sound);
    });
    listen(game->GetBoard().PieceRemoved, [this](const PiecePtr& piece) { Removed(piece); });
    listen(game->HandledInput, [this](const MergeInputResult& result) { Play(result); });
    listen(game->SelectedPieceChanged, [this] {
        StopHint();
        selectedFor = 0;
    });
    listen(game->PieceRestored, [this](const PiecePtr& piece) {
        if (auto* back = Find(piece)) back->React(Bounce(back->body, 0.8f, 1.2f, 0.4f));
        Sounds::Play("Drop");
    });
    listen(game->WaitEnded, [this](const PiecePtr& piece) {
        auto* visual = Find(piece);
        if (!visual) return;
        visual->EndMeal();
        const bool isInHand = piece == held && isDrag;  // and stays large
        if (!isInHand) visual->React(Bounce(visual->body, 0.9f, 1.15f, 0.5f));
    });
    listen(game->BubbleExpired, [] { Sounds::Play("Bubble"); });
    RefreshAll();
    match3::EffectPool::Instance();  // the first merge need not wait for it
}

// The order matters. Subscriptions go first, so that no event reaches a half-cleared board. Shows
// are stopped while game is still set, because a gift cut short in Arrive takes back its count
// through ExpectGifts, which reads game. Setting game to null comes last and marks the board as
// idle for Update and the finger handlers.
void VisualMergeBoard::End() {
    if (!game) return;
    subscriptions.clear();
    shows.Terminate();
    StopHint();
    held = nullptr;
    visuals.clear();
    leaving.clear();
    ground.clear();
    if (content) content->Destroy();
    game = nullptr;
}

void VisualMergeBoard::BuildGround() {
    const Board& board = game->GetBoard();
    // Cells are centred on their places, so the place one past the last column and row gives the
    // full size, and half the last cell's place gives the middle. Seven columns are 7 cells wide
    // with their middle at 3 cells.
    const Vec2 size = PlaceOf({board.Columns(), board.Rows()});
    const Vec2 middle = PlaceOf({board.Columns() - 1, board.Rows() - 1}) * 0.5f;
    AddSprite(*content, "tray", "Tray", {middle, trayZ}, size + Vec2(34), false);
    // Each cell's sprite is kept by coordinate, so that RefreshAll and Removed can change its look
    // later.
    for (Coord at : board.Cells())
        ground[at] = AddSprite(*content, "cell", PlainCell(at), {PlaceOf(at), groundZ}, {cell, cell}, false);
    AddSprite(*content, "shade", "TrayShade", {middle, groundZ - 0.5f}, size, false);
    selection = highlightTemplate
                    ? &highlightTemplate->Create(content.Get())
                    : &AddSprite(*content, "selection", highlight.c_str(), {0, 0, selectionZ}, Vec2(highlightSize))
                           ->GetObject();
    selection->SetLayerBelow(GetObject().layer);
    selection->SetActive(false);
}

// The largest that the area has room for.
void VisualMergeBoard::Fit() {
    // The smaller of the two ratios wins, so the board fits both ways. Cell (0, 0) is the
    // content's origin, so the content is then moved back by half the last cell's place, scaled,
    // to centre the board.
    const Vec2 area = ui::GetElementSize(GetObject());
    if (area == fitted) return;
    fitted = area;
    const Board& board = game->GetBoard();
    const Vec2 size = PlaceOf({board.Columns(), board.Rows()}) + Vec2(30);
    const float scale = std::min(area.x / size.x, area.y / size.y);
    content->transform.SetLocalScale(scale);
    content->transform.SetLocalPosition({PlaceOf({board.Columns() - 1, board.Rows() - 1}) * -0.5f * scale, 0});
}

// Pieces pop up in a wave that spreads from the middle of row 0. A piece that popsUp refuses is
// left as it is; without popsUp all visible ones take part. The routine waits for the longest
// delay, or at least 0.75 / speed, and not for the last bounce to finish.
Routine<> VisualMergeBoard::Reveal(float speed, std::function<bool(VisualMergePiece&)> popsUp) {
    ++Locks;
    Handle<VisualMergeBoard> self = this;
    // The lock is given back even when the routine is stopped half-way, and the handle covers a
    // board that has gone by then.
    OnExit unlock{[self] {
        if (self) --self->Locks;
    }};
    pieces->SetActive(true);
    // nearbyint takes a half to the even number: 7 columns give 3, 8 columns give 4 (from 3.5),
    // and 6 columns give 2 (from 2.5).
    const Vec2 origin(std::nearbyint(static_cast<float>(game->GetBoard().Columns() - 1) / 2), 0);
    float duration = 0.75f / speed;
    for (auto& [_, visual] : visuals) {
        if (!visual || !visual->body->IsActive() || (popsUp && !popsUp(*visual))) continue;
        const Handle<Object> whole = &visual->GetObject();  // with its clock, and whatever else hangs on it
        whole->transform.SetLocalScale(0.001f);
        const Coord at = visual->Piece->At;
        const float delay = glm::length(Vec2(at.x, at.y) - origin) / (mainLayerSpreadSpeed * speed);
        duration = std::max(duration, delay);
        // What the routine needs comes in as parameters, which its frame keeps; captures would die
        // with this temporary lambda. If the reaction is cut short, OnExit still brings the piece
        // back from 0.001 to full size.
        visual->React([](this auto, Handle<Object> piece, float delay, Curve size) -> Routine<> {
            OnExit rest{[piece] {
                if (piece) piece->transform.SetLocalScale(1);
            }};
            co_await Wait{delay};
            co_await Bounce(piece, std::move(size));
        }(whole, delay, scalePopAnimation));
    }
    co_await Wait{duration};
}

// ---- Pieces ----

VisualMergePiece* VisualMergeBoard::Find(const PiecePtr& piece) const {
    // Null comes back for a null piece, for an unknown number and for a visual already destroyed,
    // so callers can pass on whatever a result holds.
    const auto found = piece ? visuals.find(piece->Number) : visuals.end();
    return found == visuals.end() ? nullptr : found->second.Get();
}

// A smaller z is nearer. Higher rows lie further back by less than 1 in all, and each layer comes
// 0.9 nearer: row 3 of 9 on layer 1 gives 5 + 0.33 - 0.9 = 4.43. Within one cell the row is the
// same, so the layer alone decides.
Vec3 VisualMergeBoard::RestingPlace(const Piece& piece) const {
    const float row = static_cast<float>(piece.At.y) / static_cast<float>(game->GetBoard().Rows());
    // A crate lies above the web that it hides.
    const float layer = piece.Is(PieceRole::Crate) ? 3.5f : static_cast<float>(piece.Definition->BoardLayer());
    return {PlaceOf(piece.At), pieceZ + row - layer * 0.9f};
}

// The first template made for this very piece wins, then the board's common one, then the one from
// the resources.
const engine::Template& VisualMergeBoard::GetVisualTemplate(const std::string& piece) const {
    for (auto& own : visualPieces) {
        const auto* look = own ? own->Root().Get<VisualMergePiece>() : nullptr;
        if (look && look->pieceDefinition == piece) return *own;
    }
    return pieceTemplate ? *pieceTemplate : engine::Template::At("MergeBoard/Piece");
}
// Also after the piece has gone.
const VisualMergePiece& VisualMergeBoard::LookOf(const Piece& piece) const {
    return *GetVisualTemplate(piece.Id()).Root().Get<VisualMergePiece>();
}

VisualMergePiece& VisualMergeBoard::NewVisual(const std::string& piece) {
    Object& object = GetVisualTemplate(piece).Create(pieces.Get());
    object.SetLayerBelow(GetObject().layer);
    return *object.Get<VisualMergePiece>();
}

// Empty pieces get a visual too, but an inactive one. Number is the key because it stays the same
// while the piece moves from cell to cell.
VisualMergePiece& VisualMergeBoard::Add(const PiecePtr& piece) {
    auto& visual = NewVisual(piece->Id());
    Object& object = visual.GetObject();
    object.name = piece->Id();
    object.transform.SetLocalPosition(RestingPlace(*piece));
    object.SetActive(!piece->Is(PieceRole::Empty));
    visual.Show(*game, piece);
    visuals[piece->Number] = &visual;
    return visual;
}

// Runs before the result of the move is known, so it only takes the visual out of the map and
// parks it. PlayLeaving or Update picks it up from there and ends it.
void VisualMergeBoard::Removed(const PiecePtr& piece) {
    StopHint();
    auto* visual = Find(piece);
    visuals.erase(piece->Number);
    // A held piece that goes, for instance by a timer, ends the drag here; UpdateDrag then finds
    // nothing in hand.
    if (piece == held) held = nullptr;
    if (!visual) return;
    visual->Stop();
    if (!visual->goesSound.empty()) Sounds::Play(visual->goesSound);
    if (!visual->goesEffect.empty()) Effect(visual->goesEffect, piece->At);
    if (piece->Is(PieceRole::Empty)) {
        visual->GetObject().Destroy();
    } else {
        leaving.push_back(visual);
        if (piece->IsMain()) ground.at(piece->At)->SetSprite(PlainCell(piece->At));  // it may have been wanted
    }
}

void VisualMergeBoard::Settle(VisualMergePiece& piece) {
    piece.GetTransform().SetLocalPosition(RestingPlace(*piece.Piece));
    piece.GetTransform().SetLocalAngles({0, 0, 0});
}

// While it reacts it may be larger than its cell, and is in front of its neighbours; not of what covers it.
void VisualMergeBoard::Lift(VisualMergePiece& piece) const {
    if (piece.IsMoving() || (piece.Piece == held && isDrag)) return;
    Vec3 place = piece.GetTransform().LocalPosition();
    // Rows differ by less than 1 in depth, so 1.2 is enough to pass every neighbour on the same
    // layer. A flying or dragged piece has a depth of its own and is left alone above.
    const float depth = RestingPlace(*piece.Piece).z - (piece.IsReacting() ? 1.2f : 0.0f);
    // exchange puts the new depth in and compares the old one, so the transform is only written
    // when something changed.
    if (std::exchange(place.z, depth) != depth) piece.GetTransform().SetLocalPosition(place);
}

void VisualMergeBoard::RefreshAll() {
    auto& objectives = game->GetObjectives();
    for (auto& [_, visual] : visuals)
        if (visual && !visual->Piece->Is(PieceRole::Empty)) visual->Refresh(*game);
    // Wanted is shown only on open cells. A covered cell looks shut unless it is a bubble that
    // covers it. The piece is read without a test, so each cell must hold one, if only an Empty
    // one.
    for (auto& [at, sprite] : ground) {
        const auto piece = game->GetBoard().Get(at);
        const bool isCovered = game->GetBoard().IsCovered(at);
        const char* look = !isCovered && objectives.IsWanted(piece->Id()) ? "CellWanted"
                           : isCovered && !game->BubbleOver(*piece)       ? "CellShut"
                                                                          : PlainCell(at);
        if (sprite->SpriteName != look) sprite->SetSprite(look);
    }
}

// Not while the piece is more than half a cell away.
void VisualMergeBoard::ShowSelection(float dt) {
    const auto& piece = game->SelectedPiece();
    const auto* visual = Find(piece);
    const bool isAtHome =
        visual && glm::distance(Vec2(visual->GetTransform().LocalPosition()), PlaceOf(piece->At)) <= cell / 2;
    if (selection->IsActive() != isAtHome) selection->SetActive(isAtHome);
    if (!isAtHome) return;
    // The frame sits at the cell and not at the piece, so it stays put while the piece slides the
    // last half cell. selectedFor grows only while the frame is shown, and the alpha curve starts
    // anew with each selection.
    selection->transform.SetLocalPosition({PlaceOf(piece->At), selectionZ});
    selectedFor += dt;
    if (auto* frame = selection->Get<ui::UISprite>()) frame->SetAlpha(alphaCurve.Evaluate(selectedFor));
}

Vec3 VisualMergeBoard::WorldPosition(Coord at) const { return content->transform.PointToWorld({PlaceOf(at), 0}); }
// One axis is enough, as Fit scales both alike.
float VisualMergeBoard::WorldScale() const { return content->transform.Scale().x; }

void VisualMergeBoard::Effect(std::string_view name, Coord at, float scale) const {
    match3::EffectPool::Instance().SpawnEffect(name, {WorldPosition(at), GetObject().layer, scale * WorldScale()});
}

// ---- The player's finger ----

Vec2 VisualMergeBoard::PointerPlace() const {
    // The result is in the content's own units, the same as PlaceOf, so it can be compared with
    // places and cells whatever the scale on the screen.
    auto* camera = ui::UICamera::FindCameraForLayer(GetObject().layer);
    if (!camera) return {0, 0};
    const Vec3 world = camera->GetCamera().ScreenToWorld({engine::Input::MousePosition(), 0});
    return Vec2(content->transform.PointFromWorld(world));
}
// Rounds to the nearest centre: if a cell were 100 wide, x = 149 would be column 1 and 151 column
// 2. A place beyond the edge gives a coordinate outside the board, even a negative one.
Coord VisualMergeBoard::CellAt(Vec2 place) const {
    return {static_cast<int>(std::nearbyint(place.x / cell)), static_cast<int>(std::nearbyint(place.y / cell))};
}

// One that closes lets fingers through already.
static bool IsBehindWindow(const Object& board) {
    // The view that holds the board itself may be on top; only another one counts as a window in
    // front.
    const auto* manager = views::UIViewManager::Instance();
    const auto* top = manager ? manager->GetTopLayerView() : nullptr;
    return top && !top->IsClosing() && board.FindAbove<views::UIView>() != top;
}

void VisualMergeBoard::OnPress(bool pressed) {
    if (!game) return;
    if (!pressed) {  // where it is let go comes with the next message; without one it has been taken away
        isReleased = true;
        return;
    }
    isReleased = false;
    // A second press while a piece is in hand changes nothing, and during a lock nothing can be
    // picked up.
    if (held || Locks > 0) return;
    pressedAt = heldPlace = PointerPlace();
    const Coord at = CellAt(pressedAt);
    if (!game->CanBePickedUp(at)) return;
    held = game->GetBoard().Get(at);
    // Each press starts as a tap. UpdateDrag turns it into a drag once the finger has gone far
    // enough.
    isDrag = false;
    heldSpeed = {0, 0};
    if (auto* visual = Find(held); visual && !game->GetBoard().IsCovered(at))
        visual->React(Bounce(visual->body, 0.94f, 1.06f, 0.3f));
}

// Ends a tap or a drag and hands it to the rules. Clearing isReleased first tells UpdateDrag that
// the message has come and that nothing was taken away. During a lock or behind a window the piece
// just goes home.
void VisualMergeBoard::OnReleaseAtPos(Vec2) {
    isReleased = false;
    if (!game || !held) return;
    if (Locks > 0 || IsBehindWindow(GetObject())) return InterruptDrag();
    // The hand is emptied before the rules run, since the handlers and Lift ask held and isDrag
    // and would otherwise treat the piece as still on the finger.
    const PiecePtr piece = std::exchange(held, nullptr);
    const Coord from = piece->At, to = isDrag ? InputToCoord() : from;
    const bool wasDrag = std::exchange(isDrag, false);
    // Only a tap is dropped when something lies over the board; a drag that began here may end
    // there.
    if (!wasDrag && ui::UICamera::IsCovered(GetObject())) return;
    // The finger has gone elsewhere, and could not take it along.
    if (!wasDrag && !game->CanMove(*piece) && InputToCoord() != from) return;
    // The way is measured in world units, as in UpdateDrag, so the limit of 20 does not depend on
    // how large the board is drawn. A pulled piece sends its own cell as the target but counts as
    // a drag.
    const bool isPulled =  // at what stays where it is, which is no tap either
        !game->CanMove(*piece) && glm::length(PointerPlace() - pressedAt) * WorldScale() > farthestTap;
    auto* visual = Find(piece);
    // What still flies into the chest can't come out of it yet.
    if (!wasDrag && visual && visual->Coming > 0 && piece == game->SelectedPiece()) return;
    // Starts the way home before the rules answer. Slide reads the piece's cell in each step, so
    // after a swap it still ends in the right one.
    if (visual && wasDrag) PutDown(*visual);
    game->HandleInput({from, to, wasDrag || isPulled});
}

// It goes home, unless the rules know a better way, and is as large as the others again.
void VisualMergeBoard::PutDown(VisualMergePiece& piece) {
    piece.Move(Slide(&piece));
    piece.React(Bounce(piece.body, piece.dragScaleDownCurve));
}

// Lets go without telling the rules: no input is handled, and a dragged piece slides back to its
// cell. A mere press needs no way home.
void VisualMergeBoard::InterruptDrag() {
    const PiecePtr piece = std::exchange(held, nullptr);
    const bool wasDrag = std::exchange(isDrag, false);
    isReleased = false;
    if (auto* visual = Find(piece); visual && wasDrag) PutDown(*visual);
}

// It hangs on the finger with some weight, and swings.
void VisualMergeBoard::UpdateDrag(float dt) {
    if (!held) return;
    // isReleased still set here means that the press ended and no release message followed.
    if (isReleased || Locks > 0 || IsBehindWindow(GetObject())) return InterruptDrag();
    auto* visual = Find(held);
    const Vec2 pointer = PointerPlace();
    if (!isDrag) {
        if (glm::length(pointer - pressedAt) * WorldScale() <= farthestTap) return;
        if (!visual) return;
        if (!game->CanMove(*held)) return game->Select(held);  // one reads below what holds it
        isDrag = true;
        StopHint();
        // Stops whatever was moving the piece, as two movers would fight over its position.
        visual->Stop();
        game->Select(held);
        const auto grow = [body = visual->body](float size) {
            if (body) body->transform.SetLocalScale(size);
        };
        visual->React(FiberAnimation::Animate(0, visual->dragScaleUpCurve, grow));  // and stays so until it is let go
        // The drag starts from where the piece is, so it glides to the finger and does not jump.
        heldPlace = Vec2(visual->GetTransform().LocalPosition());
        Sounds::Play("Chip");
        DragStarted.Raise();
    }
    if (!visual) return;
    const Vec2 before = heldPlace;
    // The share of the way depends on dt, so the feel is the same at any frame rate: at 1/60 s it
    // covers about 35% of what is left, and two steps of 1/120 s cover just as much. The 14 keeps
    // the piece a little above the finger.
    heldPlace += (pointer + Vec2(0, 14) - heldPlace) * (1 - std::exp(-dt * 26));
    const Vec2 speed = dt > 0 ? (heldPlace - before) / dt : Vec2(0);
    // Speed is smoothed once more, more slowly, or the swing would tremble with the pointer. At
    // 1000 units a second to the right it leans 18 degrees; past about 1222 it stays at 22.
    heldSpeed += (speed - heldSpeed) * (1 - std::exp(-dt * 14));
    visual->GetTransform().SetLocalPosition({heldPlace, heldZ});
    visual->GetTransform().SetLocalAngles({0, 0, std::clamp(heldSpeed.x * -0.018f, -22.0f, 22.0f)});
}

// ---- What has happened ----

static std::string OwnOr(const std::string& own, const char* usual) { return own.empty() ? usual : own; }

// Either piece may be gone by now, so from and to can be null. What has left is dealt with first,
// then the result picks the show, and the cells and visuals are refreshed last, when the board
// already has its new state.
void VisualMergeBoard::Play(const MergeInputResult& result) {
    StopHint();
    auto* from = Find(result.FromPiece);
    auto* to = Find(result.ToPiece);
    auto react = [](VisualMergePiece* piece, Routine<> reaction) {
        if (piece) piece->React(std::move(reaction));
    };
    PlayLeaving(result);
    switch (result.Type) {
        case Type::Merge: {
            const int level = game->Pieces().PieceLevel(result.Made->Id());
            const bool isLast = game->Pieces().IsFinalPiece(result.Made->Id());
            Effect(isLast ? "MergeFinalEffect" : "MergeEffect", result.Made->At,
                   0.8f + 0.06f * static_cast<float>(level));
            const auto& own = mergedPiecesSoundIds;
            // The first merge makes level 2, so own sounds begin at index 0 for it. With two own
            // sounds, level 3 takes index 1, and level 4 is past the list and plays Pop4.
            const bool hasOwn = level > 1 && level - 2 < std::ssize(own);
            Sounds::Play(isLast   ? mergedIntoFinalPieceSoundId
                         : hasOwn ? own[static_cast<size_t>(level - 2)]
                                  : fmt::format("Pop{}", std::clamp(level, 1, 10)));
            auto* made = Find(result.Made);
            react(made, Bounce(made->body, made->mergeScale));
            if (auto* bubble = Find(result.Bubble)) {
                auto* inside = Find(game->GetBoard().Get(result.Bubble->At));
                // The bubble and the piece it covers start from the same merge and fly together.
                for (auto* one : {bubble, inside})
                    if (one) one->Move(Flight(one, PlaceOf(result.Made->At)));
                Sounds::Play("Bubble");
            }
            break;
        }
        case Type::Swap:
            if (from) Settle(*from), from->React(Bounce(from->body, from->dragScaleDownCurve));
            if (to) to->Move(Slide(to));
            Sounds::Play(swappingPiecesSoundId);
            break;
        case Type::Spawn:
            if (from) from->React(Bounce(from->body, from->spawnScale));
            if (auto* made = Find(result.Made)) made->Move(Flight(made, PlaceOf(result.Info.From)));
            // The look is read from the template by id, so a spawner that went with its last item
            // still has its effect and sound.
            Effect(LookOf(*result.FromPiece).makesEffect, result.Info.From);
            Sounds::Play(OwnOr(LookOf(*result.FromPiece).makesSound, "Bubble"));
            break;
        case Type::Consume:
            react(to, Bounce(to ? to->body : nullptr, 0.85f, 1.2f, 0.45f));
            Sounds::Play(OwnOr(LookOf(*result.ToPiece).eatsSound, "Gathered"));
            break;
        case Type::Select:
        case Type::Click:
            react(from, Bounce(from ? from->body : nullptr, 0.88f, 1.1f, 0.34f));
            Sounds::Play("Chip");
            break;
        case Type::SelectedCoveredPiece:
            for (int layer : {Layer::Attachments, Layer::Top})  // a crate may hide a web
                if (auto* cover = Find(game->GetBoard().Get(result.Info.From, layer)))
                    cover->React(ShakeHead(cover->body));
            Sounds::Play("Chip");
            break;
        case Type::NoEnergyForSpawn:
        case Type::NoRoomForSpawn:
        case Type::SpawnerCantSpawn:
            react(from, ShakeHead(from ? from->body : nullptr));
            Sounds::Play("Denied");
            break;
        case Type::ConsumerCantConsume:
            react(to, ShakeHead(to ? to->body : nullptr));
            Sounds::Play("Denied");
            break;
        case Type::Invalid:
        case Type::OutOfBounds:
        case Type::Return:  // it is on its way home
            Sounds::Play("Land");
            break;
        case Type::None:
            break;
    }
    RefreshAll();
}

void VisualMergeBoard::PlayLeaving(const MergeInputResult& result) {
    // Crates and webs go in their own manner whatever the result was. Other pieces follow the
    // result: eaten ones fly to the eater, merged ones vanish at once to make room for the new
    // piece, and the rest shrink away.
    for (auto& gone : TakeLeaving()) {
        if (!gone) continue;
        const PiecePtr& piece = gone->Piece;
        if (piece->Is(PieceRole::Crate)) {
            Effect("ParticlesBox", piece->At, 0.85f);
            Sounds::Play("WoodBreak");
            gone->GetObject().Destroy();
        } else if (piece->Is(PieceRole::Web)) {
            Sounds::Play("Leaves");
            shows.Run(Leave(gone, 0.35f), true);
        } else if (result.Type == Type::Consume) {
            shows.Run(FlyAway(gone, WorldPosition(result.Info.To)), true);
        } else if (result.Type == Type::Merge) {
            gone->GetObject().Destroy();
        } else {
            shows.Run(Leave(gone, 0.2f), true);
        }
    }
}

Routine<> VisualMergeBoard::Slide(Handle<VisualMergePiece> piece) {
    Handle<VisualMergeBoard> self = this;
    // Runs at the end and also when the slide is stopped. Find tells whether the piece is still on
    // the board; one that is leaving must not be put back in its cell.
    OnExit arrived{[=] {
        if (piece && self && self->game && self->Find(piece->Piece)) self->Settle(*piece);
    }};
    const Vec3 from = piece->GetTransform().LocalPosition(), angles = piece->GetTransform().LocalAngles();
    // Angles may come as 0 to 360, so 350 is taken as -10 and the piece turns back the short way.
    const float turn = angles.z > 180 ? angles.z - 360 : angles.z;
    co_await FiberAnimation::Animate(0, piece->swapMovement, [=](float part) {
        if (!piece || !self || !self->game) return;
        // Read anew in each step, because the piece may get another cell while it slides.
        const Vec2 to = PlaceOf(piece->Piece->At);
        piece->GetTransform().SetLocalPosition({Vec2(from) + (to - Vec2(from)) * part, pieceZ - 3});
        piece->GetTransform().SetLocalAngles({0, 0, turn * (1 - part)});
    });
}

// Out of whoever has made it, in a bow, larger at its top.
Routine<> VisualMergeBoard::Flight(Handle<VisualMergePiece> piece, Vec2 from) {
    Handle<VisualMergeBoard> self = this;
    // Whatever ends the flight, the piece gets back its size and, if it is still on the board, its
    // place.
    OnExit arrived{[=] {
        if (!piece) return;
        piece->GetTransform().SetLocalScale(1);
        if (self && self->game && self->Find(piece->Piece)) self->Settle(*piece);
    }};
    const Vec2 to = PlaceOf(piece->Piece->At);
    const float cells = glm::length(to - from) / cell;
    // Height and time both grow with the distance in cells; the time is capped below, so a long
    // flight gets faster instead.
    const float height = piece->flyHeight + piece->flyHeightPerOneCellShiftInDistance * cells;
    const float duration = piece->flyTimeInSeconds + piece->flyTimePerOneCellShiftInDistance * cells;
    // A bubble flies one step nearer than the piece inside it, so it stays in front on the way.
    const float front = piece->Piece->IsMain() ? 0.0f : -1.0f;
    co_await FiberAnimation::Animate(std::min(duration, piece->maxFlyTimeInSeconds), [=](float part) {
        if (!piece) return;
        // The bow is 0 at both ends and 1 half-way; a quarter of the way gives 4 * 0.25 * 0.75 =
        // 0.75 of the height.
        const float bow = 4 * part * (1 - part);
        const Vec2 place = from + (to - from) * part + Vec2(0, bow * height);
        piece->GetTransform().SetLocalPosition({place, flyingZ + front});
        piece->GetTransform().SetLocalScale(piece->flyScale.Evaluate(part));
    });
    if (!piece || !self || !self->game) co_return;
    self->Settle(*piece);
    piece->GetTransform().SetLocalScale(1);
    // Only what lies on the main layer raises dust, so a bubble and its content do it once.
    if (piece->Piece->IsMain()) self->Effect(piece->landParticleEffects, piece->Piece->At);
    Sounds::Play("Drop");
    piece->React(Bounce(piece->body, piece->landScale));
}

Routine<> VisualMergeBoard::Leave(Handle<VisualMergePiece> piece, float duration) {
    // The visual is already out of the map, so this is its end; it also holds when the show is
    // stopped early.
    OnExit gone{[piece] {
        if (piece) piece->GetObject().Destroy();
    }};
    co_await FiberAnimation::Animate(duration, [piece](float part) {
        if (!piece) return;
        // A main piece shrinks to nothing, while a cover such as a web swells to 1.35 as it fades.
        piece->body->transform.SetLocalScale(piece->Piece->IsMain() ? 1 - part : 1 + part * 0.35f);
        piece->icon->SetAlpha(1 - part);
        piece->number->SetAlpha(1 - part);
    });
}

// Flies in world places, so the target may lie outside the board, and destroys the visual at the
// end. It must not read piece->Piece, as the gifts of FlyToBox are never given one.
Routine<> VisualMergeBoard::FlyAway(Handle<VisualMergePiece> piece, Vec3 to, FlightAway flight) {
    OnExit gone{[piece] {
        if (piece) piece->GetObject().Destroy();
    }};
    piece->glow->GetObject().SetActive(false);
    piece->tick->GetObject().SetActive(false);
    const Vec3 from = piece->GetTransform().Position();
    // Used when the flight sets no duration: 330 units take 0.3 s, while very short ways take 0.16
    // s and those past 605 take 0.55 s.
    const float itsTime = std::clamp(glm::length(Vec2(to) - Vec2(from)) / 1100, 0.16f, 0.55f);
    const Vec2 bend = Vec2(from.x, to.y);
    const float duration = flight.Duration > 0 ? flight.Duration : itsTime;
    const float sizeFrom = flight.SizeFrom, sizeThere = flight.SizeThere;
    co_await FiberAnimation::Animate(duration, flight.Ease, [=](float part) {
        if (!piece) return;
        // Mixing twice gives a curve with its bend straight above or below the start: it leaves
        // upright and arrives sideways.
        const Vec2 first = glm::mix(Vec2(from), bend, part), second = glm::mix(bend, Vec2(to), part);
        piece->GetTransform().SetPosition({glm::mix(first, second, part), -120});
        constexpr float largest = 1.25f, largestAt = 0.6f;
        // Grows from its first size to 1.25 at 60% of the way, then goes to the size it should
        // have there.
        piece->body->transform.SetLocalScale(part < largestAt
                                                 ? glm::mix(sizeFrom, largest, part / largestAt)
                                                 : glm::mix(largest, sizeThere, (part - largestAt) / (1 - largestAt)));
    });
}

VisualMergePiece* VisualMergeBoard::FindBox() const {
    for (auto& [_, box] : visuals)
        if (box && box->Piece->Is(PieceRole::RewardBox)) return box.Get();
    return nullptr;
}
// Coming counts gifts in the air: raised when one sets out, lowered by a negative number when it
// lands. Without a box there is nothing to count.
void VisualMergeBoard::ExpectGifts(int more) {
    auto* box = FindBox();
    if (!box) return;
    box->Coming += more;
    box->Refresh(*game);
}
bool VisualMergeBoard::AreGiftsFlying() const {
    const auto* box = FindBox();
    return box && box->Coming > 0;
}
// The gift is a bare visual outside the map, so the board's rules and refreshes never see it. A
// width of 60 with an icon 120 wide starts it at half size; no width means its natural size.
void VisualMergeBoard::FlyToBox(const std::string& piece, int amount, Vec3 from, std::optional<int> layer,
                                float width) {
    if (!FindBox()) return;
    auto& gift = NewVisual(piece);
    gift.icon->SetSprite(game->Pieces().Get(piece).Icon());
    gift.number->SetText(amount > 1 ? fmt::format("x{}", amount) : "");
    gift.GetTransform().SetPosition({Vec2(from), -120});
    if (layer) gift.GetObject().SetLayerBelow(*layer);
    shows.Run(Arrive(&gift, amount, width > 0 ? width / gift.icon->Size().x : 1), true);
}
Routine<> VisualMergeBoard::Arrive(Handle<VisualMergePiece> gift, int amount, float size) {
    const Handle<VisualMergePiece> box = FindBox();
    ExpectGifts(amount);
    {
        // The inner block ends before the box bounces, so the gift counts as landed by then. The
        // count is also taken back if the flight is stopped; otherwise OnReleaseAtPos would go on
        // refusing taps on the selected box.
        OnExit isThere{[this, amount] { ExpectGifts(-amount); }};
        const auto& setup = foundation::SingletonAsset<CompleteObjectiveItemAnimatorSetup>::Instance();
        const FlightAway flight{.Duration = setup.objectivePieceRewardDuration,
                                .Ease = setup.objectivePieceRewardAnimationCurve,
                                .SizeFrom = size};
        co_await FlyAway(gift, box->GetTransform().Position(), flight);
    }
    if (!box) co_return;
    co_await Bounce(box->body, 0.85f, 1.15f, 0.4f);
}

// ---- Each frame ----

void VisualMergeBoard::Update() {
    if (!game) return;
    Fit();
    const float dt = Clock::FrameTime();
    time += dt;
    game->Tick(dt);
    // What the tick removed by itself, such as a bubble whose time is up, has no result to play,
    // so it gets its farewell here.
    for (auto& gone : TakeLeaving()) {
        if (!gone) continue;
        if (gone->Piece->Is(PieceRole::Bubble)) Effect("ParticlesBubble", gone->Piece->At, 0.9f);
        shows.Run(Leave(gone, 0.2f), true);
    }
    UpdateDrag(dt);
    UpdateHint(dt);

    // Four times a second is enough for clocks; who can spawn breathes.
    const bool isTurn = std::floor(time * 4) != std::floor((time - dt) * 4);
    // Depth is checked in every frame, as reactions start and end at any time, but texts only
    // change on a quarter second: going from 0.24 to 0.26 steps from 0 to 1. The number shifts the
    // sine, so that glows do not beat together.
    for (auto& [number, visual] : visuals) {
        if (visual) Lift(*visual);
        if (!visual || (!visual->Piece->Spawner && !visual->Piece->Bubble && !visual->Piece->Is(PieceRole::RewardBox)))
            continue;
        if (isTurn) visual->Refresh(*game);
        if (visual->glow->GetObject().IsActive())
            visual->glow->GetTransform().SetLocalScale(1 + 0.06f * std::sin(time * 2.6f + static_cast<float>(number)));
    }
    ShowSelection(dt);
    if (selection->IsActive() && !highlightTemplate)  // an artist's own moves by itself
        selection->transform.SetLocalScale(1 + highlightGrowth * std::sin(time * 5));
}

void VisualMergeBoard::UpdateHint(float dt) {
    const auto* camera = ui::UICamera::FindCameraForLayer(GetObject().layer);
    const bool isCovered = camera && !camera->HandlesEvents();  // by a window, or a film
    const bool rests = Locks > 0 || HintsRest || isCovered, isShown = !hinted.empty() || isSuggesting;
    if (isShown && rests) return StopHint();
    // Time stands still at zero while hints rest or a piece is in hand, so the full wait begins
    // again afterwards.
    idle = rests || (held && !isShown) ? 0 : idle + dt;
    const float wait = spawnSuggestionWaitTimeSecsSinceEnabled;
    // One clock serves both phases. With a wait of 5 and a show of 3, it looks for help after 5
    // seconds and ends the hint after 8.
    if (idle <= wait + (isShown ? spawnSuggestionAnimationTimeSecsSinceEnabled : 0)) return;
    if (isShown) return StopHint();
    const auto match = game->FindHint();
    // A spawner is suggested only when no merge is possible at all.
    const PiecePtr spawner =
        match || game->IsAnyMergeAvailable() ? nullptr : game->FindSpawner(targetSpawnerForSpawnSuggestion);
    const bool couldHelp = std::exchange(canHelp, match || spawner);
    // With a wait of 5: nothing found sets the clock to 4, so it looks again after a second. Help
    // found for the first time sets it to 0, and the hint comes only if help is still there 5
    // seconds later.
    idle = !canHelp     ? wait - 1  // it looks again in a second
           : !couldHelp ? 0         // what has just become possible he may find by himself
                        : wait;
    if (!canHelp || !couldHelp) return;
    isSuggesting = spawner != nullptr;
    if (isSuggesting) return SpawnerSuggested.Raise(spawner);
    auto *one = Find(match->OnePiece), *other = Find(match->OtherPiece);
    if (!one || !other) return;
    // A tenth of a cell towards the partner; the other piece gets the opposite way, so they lean
    // to each other.
    const Vec2 way = glm::normalize(PlaceOf(match->OtherPiece->At) - PlaceOf(match->OnePiece->At)) * (cell * 0.1f);
    hinted = {one, other};
    one->React(Nudge(one, way));
    other->React(Nudge(other, -way));
}

// Also restarts the wait, so any move of the player puts off the next hint. Both marks are emptied
// before anyone is told, so a call from a listener finds nothing left to stop.
void VisualMergeBoard::StopHint() {
    idle = 0;
    if (std::exchange(isSuggesting, false)) SpawnerSuggested.Raise(nullptr);
    // Nudge has no end of its own; this tiny bounce takes its place as the reaction and so ends
    // it.
    for (auto& piece : std::exchange(hinted, {}))
        if (piece) piece->React(Bounce(piece->body, 1, 1.01f, 0.05f));
}

Routine<> VisualMergeBoard::Nudge(Handle<VisualMergePiece> piece, Vec2 way) {
    OnExit back{[piece] {
        if (piece) piece->body->transform.SetLocalPosition({0, 0, 0});
    }};
    // One round takes 0.82 s: out in the first 30%, back in the rest. At part 0.15 it is half-way
    // out, at 0.65 half-way back. The handle is tested before each step, so the loop ends with the
    // piece.
    for (float progress = 0; piece; progress += Clock::FrameTime() / 0.82f) {
        const float part = progress - std::floor(progress);
        const float shift = part < 0.3f ? part / 0.3f : (1 - part) / 0.7f;
        piece->body->transform.SetLocalPosition({way * shift, 0});
        co_await Frame{};
    }
}

}  // namespace mergeboard
