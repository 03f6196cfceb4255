/*
 * Shows the state of one piece: picture, label, glow, rest clock, hunger and wish, together with
 * the springy curves and shakes its reactions are made of. Show binds a piece and must come first,
 * since Refresh reads Piece untested; from then on Refresh asks the rules anew and compares
 * picture, text and tint with what it showed last. For one that eats it calls RefreshHunger, which
 * starts fibers when the part eaten changes: one fills the bar, another lets the wish come and go.
 * These hold handles and test them after waiting, as the objects may go meanwhile.
 */
#include "game/audio/Sounds.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/mergeboard/visual/PieceTexts.h"
#include "game/mergeboard/visual/VisualMergeBoard.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"

namespace mergeboard {

void VisualMergePiece::Show(const MergeGame& game, const PiecePtr& piece) {
    Piece = piece;
    // Makes the next Refresh write everything anew: "?" differs even from an empty text, and
    // without hadFed and shownGifts the bar jumps to its place and no gift sounds.
    shownIcon.clear();
    shownText = "?";
    hadFed.reset();
    shownGifts.reset();
    if (piece->Is(PieceRole::Bubble)) icon->SetSize({112, 112});
    if (piece->Is(PieceRole::RewardBox))  // it sparkles as long as it glows
        engine::Create("MergeBoard/ChestSparks", &glow->GetObject()).SetLayerBelow(GetObject().layer);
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
    float rest = 0;
    if (Piece->Is(PieceRole::RewardBox)) {
        auto& waiting = const_cast<MergeGame&>(game).World().RewardedPieces();
        // Gifts count in the rules before they arrive. With 5 in the box and 2 still flying it
        // shows 3, and the number climbs as Coming falls.
        const int inside = game.GiftsInBox() - Coming;
        spawns = inside > 0;
        // The exchange keeps the new count whether or not a sound follows. From 3 to 4 it sounds;
        // the first refresh compares the count with itself and stays silent.
        if (inside > std::exchange(shownGifts, inside).value_or(inside)) audio::Sounds::Play(newItemSoundId);
        if (spawns)
            text = std::to_string(inside);
        else
            sprite += "Low";  // it is shut
        // Counts back from the end of the list, past those still flying: with 5 waiting and 2
        // coming it takes index 2. With nothing to show it must not index at all.
        const auto* next =
            spawns ? game.Pieces().Find(waiting[waiting.size() - 1 - static_cast<size_t>(Coming)]) : nullptr;
        wishIcon->SetSprite(next ? next->Icon() : "");  // a newer game may have won it
        wish->GetObject().SetActive(spawns && !board.IsCovered(Piece->At));
    } else if (Piece->Spawner) {
        spawns = game.CanSpawn(*Piece);
        if (!spawns && !definition.IsFinite) sprite += "Low";
        // Has to come before isEating is read: a meal starts the filling of the bar in this very
        // call, and the clock waits until that is over.
        if (Piece->Consumer()) RefreshHunger(game);
        const bool isEating = !eating.IsTerminated();  // first one sees that it has had enough
        if (const float left = game.GetRemainingWaitTime(*Piece); left > 0 && !isEating) {
            text = ClockText(left);
            // The part still ahead: 30 seconds left of 120 give 0.25. It is capped at 1, should
            // more be left than the total.
            rest = std::min(left / game.GetTotalWaitTime(*Piece), 1.0f);
        }
        badge->GetObject().SetActive(spawns && definition.Cost > 0);
    } else if (Piece->Bubble) {
        text = Piece->Bubble->ShouldWaitUntilBought ? L::Get("Free!") : ClockText(game.GetRemainingWaitTime(*Piece));
    }
    // Whatever lies over a main piece takes away its glow, badge, clock, tick and text; the star
    // stays.
    const bool isCovered = Piece->IsMain() && board.IsCovered(Piece->At);
    glow->GetObject().SetActive(spawns && !isCovered);
    if (isCovered) badge->GetObject().SetActive(false);
    ShowClock(isCovered ? 0 : rest);
    tick->GetObject().SetActive(!isCovered && game.GetObjectives().IsWanted(Piece->Id()));
    star->GetObject().SetActive(game.Pieces().IsFinalPiece(Piece->Id()));
    if (isCovered) text.clear();
    if (sprite != shownIcon) icon->SetSprite(shownIcon = sprite);
    if (text != shownText) number->SetText(shownText = text);

    // Under a crate nobody sees it.
    const Color tint = !isCovered ? Color{1, 1, 1, 1} : game.BubbleOver(*Piece) ? bubbleTintColor : tintColor;
    if (icon->color != tint) icon->SetColor(tint);
    const bool isSeen = Piece->Is(PieceRole::Crate) || !board.Get(Piece->At, Layer::Attachments);
    if (body->IsActive() != isSeen) body->SetActive(isSeen);
}

void VisualMergePiece::ShowClock(float part) {
    if (clock->IsActive() != part > 0) clock->SetActive(part > 0);
    if (part > 0) clockPart->SetFillAmount(part);
}

// ---- A hungry one ----

void VisualMergePiece::RefreshHunger(const MergeGame& game) {
    const PieceDefinition& definition = *Piece->Definition;
    const auto& consumer = *Piece->Consumer();
    std::string missing;
    // Finds the first food, in the order of the definition, of which too little was eaten: if it
    // wants two A and one B and has had A and B, that is A. It stays empty once nothing is short.
    for (auto& food : definition.Eats)
        if (missing.empty() && std::ranges::count(consumer.ConsumedPiecesIds, food.Piece) < food.Amount)
            missing = food.Piece;
    isHungry = !consumer.WasMaxLevelReached && !missing.empty() && !game.GetBoard().IsCovered(Piece->At);
    // A wish in view keeps its picture, so that after a meal it fades out with what it had asked
    // for. A refresh after it is hidden puts in the next.
    if (isHungry && !wish->GetObject().IsActive()) wishIcon->SetSprite(game.Pieces().Get(missing).Icon());
    halves->SetActive(definition.Eats.size() > 1);

    // One eaten of four gives 0.25. The max avoids a division by zero where nothing is to be
    // eaten.
    const float now = static_cast<float>(consumer.ConsumedPiecesIds.size()) /
                      static_cast<float>(std::max(definition.GetTotalPieceCount(), 1));
    const auto had = std::exchange(hadFed, now);
    // Nothing was eaten since the last call, so the wish keeps its rhythm. The bar follows the
    // hunger only while it is not filling, or the last bite would hide it halfway.
    if (had == now) {
        if (eating.IsTerminated()) fed->GetObject().SetActive(isHungry);
        return;
    }
    // Whether the wish is up is read before Start ends the former fiber, whose exit hides it; so
    // the new fiber knows that it has one to fade out.
    wishing.Start(WishNowAndThen(wish->GetObject().IsActive()));
    if (had && now > *had) {
        eating.Start(Eat(now));
    } else {
        // Just come, or the part has fallen: the bar jumps there. A filling still under way has to
        // end first, or it would write over the value.
        eating.Terminate();
        fed->SetFillAmount(now);
        fed->GetObject().SetActive(isHungry);
    }
}

// With the last bite it gets full before it goes.
Routine<> VisualMergePiece::Eat(float to) {
    const Handle<views::AnimatedProgressBar> bar = fed;
    const float from = bar->fillAmount;  // it may not have got to the end of the last one yet
    bar->GetObject().SetActive(true);
    co_await FiberAnimation::Animate(fillTimeInSeconds, [=](float part) {
        if (bar) bar->SetFillAmount(from + (to - from) * part);
    });
}

static Routine<> Scale(Handle<Object> object, float from, float to, float duration) {
    co_await FiberAnimation::Animate(duration, [=](float part) {
        if (object) object->transform.SetLocalScale(from + (to - from) * part);
    });
}

// Real seconds, also while the game itself goes slower.
static Routine<> WaitUntil(double realTime) {
    while (engine::Clock::RealTime() < realTime) co_await Frame{};
}

// What is missing comes up; each meal lets it go, and the wait begins anew.
Routine<> VisualMergePiece::WishNowAndThen(bool isShown) {
    // The fades lie inside the spans: with 30 and 5 seconds, a wish comes at 30, starts to fade at
    // 35 and can come again at 65. The times are copied first, as the component may be gone after
    // a wait.
    const Handle<VisualMergePiece> self = this;
    const Handle<Object> bubble = &wish->GetObject();
    const float cooldown = spawnCooldownInSeconds, visible = tooltipVisibleTimeInSeconds;
    const float fadeIn = fadeInTransitionInSeconds, fadeOut = fadeOutTransitionInSeconds;
    // Runs also when a meal ends this fiber midway, so that no half-grown wish stays behind.
    OnExit gone{[bubble] {
        if (bubble) bubble->SetActive(false), bubble->transform.SetLocalScale(1);
    }};
    double since = engine::Clock::RealTime();
    bubble->SetActive(isShown);  // the wish before has taken it away
    if (isShown) co_await Scale(bubble, 1, 0, fadeOut);
    while (self) {
        bubble->SetActive(false);
        // If it is not hungry when the wait is over, it looks again each frame, and the wish comes
        // as soon as the hunger does.
        co_await WaitUntil(since + cooldown);
        while (self && !self->isHungry) co_await Frame{};
        if (!self) co_return;
        since = engine::Clock::RealTime();
        bubble->SetActive(true);
        co_await Scale(bubble, 0, 1, fadeIn);
        co_await WaitUntil(since + visible);
        since = engine::Clock::RealTime();
        co_await Scale(bubble, 1, 0, fadeOut);
    }
}

// ---- Reactions ----

Curve Springing(float from, float over, float duration) {
    // Starts steeply, goes to `over`, swings back by 0.45 of the excess and settles at 1. From 0.8
    // over 1.1 in 0.3 seconds: 1.1 at 0.114, 0.955 at 0.204, 1 at 0.3.
    return Curve({{0, from, 0, (over - from) * 6 / duration},
                  {0.38f * duration, over},
                  {0.68f * duration, 1 - (over - 1) * 0.45f},
                  {duration, 1}});
}

Routine<> Bounce(Handle<Object> body, float from, float over, float duration) {
    return Bounce(body, Springing(from, over, duration));
}
Routine<> Bounce(Handle<Object> body, Curve curve) {
    // Cut short or not, the body ends upright and at its full size, so the next reaction starts
    // from a clean state.
    OnExit rest{[body] {
        if (body) body->transform.SetLocalScale(1), body->transform.SetLocalAngles({0, 0, 0});
    }};
    co_await FiberAnimation::Animate(0, curve, [body](float size) {
        // The height follows with four fifths of the change: 1.32 wide is 1.256 high, and 0.45
        // wide is 0.56 high.
        if (body) body->transform.SetLocalScale({size, 1 + (size - 1) * 0.8f, 1});
    });
}

Routine<> ShakeHead(Handle<Object> body) {
    OnExit rest{[body] {
        if (body) body->transform.SetLocalAngles({0, 0, 0});
    }};
    co_await FiberAnimation::Animate(0.4f, [body](float part) {
        // 19 radians make about three swings, and the last factor lets them die down from 13 to 0:
        // a quarter of the way in, it leans by about -9.7.
        if (body) body->transform.SetLocalAngles({0, 0, std::sin(part * 19) * 13 * (1 - part)});
    });
}

}  // namespace mergeboard
