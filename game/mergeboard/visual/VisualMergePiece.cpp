#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/mergeboard/visual/PieceTexts.h"
#include "game/mergeboard/visual/VisualMergeBoard.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"

namespace mergeboard {

void VisualMergePiece::Show(const MergeGame& game, const PiecePtr& piece) {
    Piece = piece;
    shownIcon.clear();
    shownText = "?";
    if (piece->Is(PieceRole::Bubble)) icon->SetSize({112, 112});
    glow->GetObject().SetActive(false);
    wish->GetObject().SetActive(false);
    fed->GetObject().SetActive(false);
    Refresh(game);
}

void VisualMergePiece::Refresh(const MergeGame& game) {
    const PieceDefinition& definition = *Piece->Definition;
    const Board& board = game.GetBoard();
    std::string sprite = definition.Icon(), text;
    bool spawns = false;
    if (Piece->Is(PieceRole::RewardBox)) {
        auto& waiting = const_cast<MergeGame&>(game).World().RewardedPieces();
        spawns = !waiting.empty();
        if (spawns) text = std::to_string(waiting.size());
        wishIcon->SetSprite(spawns ? game.Pieces().Get(waiting.back()).Icon() : "");
        wish->GetObject().SetActive(spawns && !board.IsCovered(Piece->At));
    } else if (Piece->Spawner) {
        spawns = game.CanSpawn(*Piece);
        if (!spawns && !definition.IsFinite) sprite += "Low";
        if (game.IsWaiting(*Piece)) text = ClockText(game.GetRemainingWaitTime(*Piece));
        badge->GetObject().SetActive(spawns && definition.Cost > 0);
        if (auto* consumer = Piece->Consumer()) {  // what is missing comes up now and then
            std::string missing;
            for (auto& food : definition.Eats)
                if (missing.empty() && std::ranges::count(consumer->ConsumedPiecesIds, food.Piece) < food.Amount)
                    missing = food.Piece;
            const bool isHungry = !consumer->WasMaxLevelReached && !missing.empty() && !board.IsCovered(Piece->At);
            if (isHungry) wishIcon->SetSprite(missing);
            wish->GetObject().SetActive(isHungry && std::fmod(engine::Clock::Time(), 14) < 6);
            fed->GetObject().SetActive(isHungry);
            fed->SetFillAmount(static_cast<float>(consumer->ConsumedPiecesIds.size()) /
                               static_cast<float>(std::max(definition.GetTotalPieceCount(), 1)));
        }
    } else if (Piece->Bubble) {
        text = Piece->Bubble->ShouldWaitUntilBought ? L::Get("Free!") : ClockText(game.GetRemainingWaitTime(*Piece));
    }
    const bool isCovered = Piece->IsMain() && board.IsCovered(Piece->At);
    glow->GetObject().SetActive(spawns && !isCovered);
    if (isCovered) badge->GetObject().SetActive(false);
    const bool isWanted = !isCovered && game.GetObjectives().IsWanted(Piece->Id());
    tick->GetObject().SetActive(isWanted);
    star->GetObject().SetActive(!isCovered && !isWanted && game.Pieces().IsFinalPiece(Piece->Id()));
    if (isCovered) text.clear();
    if (sprite != shownIcon) icon->SetSprite(shownIcon = sprite);
    if (text != shownText) number->SetText(shownText = text);

    // Under a web it is pale; in a bubble small; under a crate nobody sees it.
    const bool isWebbed = isCovered && !game.BubbleOver(*Piece);
    if (const Color tint = isWebbed ? Color{0.86f, 0.82f, 0.76f, 0.72f} : Color{1, 1, 1, 1}; icon->color != tint)
        icon->SetColor(tint);
    const bool isSeen = Piece->Is(PieceRole::Crate) || !board.Get(Piece->At, Layer::Attachments);
    if (body->IsActive() != isSeen) body->SetActive(isSeen);
}

// ---- Reactions ----

Routine<> Bounce(Handle<Object> body, float from, float over, float duration) {
    OnExit rest{[body] {
        if (body) body->transform.SetLocalScale(1), body->transform.SetLocalAngles({0, 0, 0});
    }};
    const engine::Curve curve(
        {{0, from, 0, (over - from) * 6}, {0.38f, over, 0, 0}, {0.68f, 1 - (over - 1) * 0.45f, 0, 0}, {1, 1, 0, 0}});
    // What gets wider gets lower: it is soft.
    co_await FiberAnimation::Animate(duration, curve, [body](float size) {
        if (body) body->transform.SetLocalScale({size, 1 + (size - 1) * 0.8f, 1});
    });
}

Routine<> ShakeHead(Handle<Object> body) {
    OnExit rest{[body] {
        if (body) body->transform.SetLocalAngles({0, 0, 0});
    }};
    co_await FiberAnimation::Animate(0.4f, [body](float part) {
        if (body) body->transform.SetLocalAngles({0, 0, std::sin(part * 19) * 13 * (1 - part)});
    });
}

}  // namespace mergeboard
