/*
 * Moves the board under the camera, flashes a sprite over it, masks the sides of the screen, and
 * runs the opening of a board together with whatever else opens. The longer effects are coroutines
 * that hold handles and test them again in each frame, since their objects may go while they wait.
 */
#include "game/mergeboard/visual/spare/BoardShow.h"

#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/ui/Sprite.h"
#include "game/ui/UICamera.h"

namespace mergeboard {

// From the cell to the camera in x and y; z stays 0 so that the board keeps its depth. Without a
// camera for the layer the offset is zero and nothing moves.
Vec3 GetRequiredOffsetToCentre(const VisualMergeBoard& board, Coord at) {
    auto* camera = ui::UICamera::FindCameraForLayer(board.GetObject().layer);
    if (!camera) return {0, 0, 0};
    return {Vec2(camera->GetTransform().Position()) - Vec2(board.WorldPosition(at)), 0};
}
void CentreViewOnPoint(VisualMergeBoard& board, Coord at) {
    board.GetTransform().SetPosition(board.GetTransform().Position() + GetRequiredOffsetToCentre(board, at));
}
Routine<> PanViewToPoint(Handle<VisualMergeBoard> board, Coord at, float duration) {
    // Both are taken once, while the board must still exist. Measured anew in each frame, the way
    // would shrink as the board moves.
    const Vec3 from = board->GetTransform().Position(), way = GetRequiredOffsetToCentre(*board, at);
    co_await FiberAnimation::Animate(duration, [=](float part) {
        // Eases in and out: a quarter of the time gives 0.0625 * 2.5, about 0.16 of the way.
        if (board) board->GetTransform().SetPosition(from + way * (part * part * (3 - 2 * part)));
    });
}

Routine<> FlashBoard(Handle<ui::UISprite> over, int iterations, float durationPerIteration, engine::Curve alpha) {
    // Runs however the coroutine ends, also when it is dropped halfway.
    OnExit gone{[over] {
        if (over) over->GetObject().SetActive(false);
    }};
    over->GetObject().SetActive(iterations > 0);
    for (int i = 0; i < iterations; ++i)
        co_await FiberAnimation::Animate(durationPerIteration, [&](float part) {
            if (over) over->SetAlpha(alpha.Evaluate(part));
        });
}

void PlaceMasks(Object& left, Object& right, Vec2 screen, float share) {
    // 800 wide with a share of 0.1 gives masks of 80, centred at 360 to either side.
    const float width = screen.x * share, x = (screen.x - width) / 2;
    for (auto [mask, side] : {std::pair(&left, -1.0f), {&right, 1.0f}}) {
        mask->SetActive(width > 0);
        ui::GetElement(*mask)->SetSize({width, screen.y});
        mask->transform.SetLocalPosition({side * x, 0, mask->transform.LocalPosition().z});
    }
}

void BoardReveal::HidePieces(VisualMergeBoard& board) {
    OnRevealStart.Raise();
    for (auto* piece : board.GetObject().FindAllBelow<VisualMergePiece>())
        if (piece->body->IsActive() && (!PopsUp || PopsUp(*piece))) piece->GetTransform().SetLocalScale(0.001f);
}

Routine<> BoardReveal::Animate(bool afterPieces, float speed) {
    std::vector<Routine<>> shows;
    // An empty AnimateReveal would throw if it were called, so such participants are passed over.
    for (auto& one : participants)
        if (one.AnimateReveal && one.RevealsAfterPieces == afterPieces) shows.push_back(one.AnimateReveal(speed));
    co_await FiberHelper::RunParallel(std::move(shows));
}
// If the board has gone, its pieces are skipped but the participants still finish. HasRevealedOnce
// is set last, so listeners to OnRevealComplete still read false the first time.
Routine<> BoardReveal::Play(Handle<VisualMergeBoard> board, float speed) {
    for (auto& one : participants) one.PreReveal();
    OnRevealStart.Raise();
    co_await Animate(false, speed);
    if (board) co_await board->Reveal(speed, PopsUp);
    co_await Animate(true, speed);
    for (auto& one : participants) one.PostReveal();
    OnRevealComplete.Raise();
    HasRevealedOnce = true;
}

}  // namespace mergeboard
