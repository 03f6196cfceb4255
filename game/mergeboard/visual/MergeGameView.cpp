#include "game/mergeboard/visual/MergeGameView.h"

#include "engine/base/Collections.h"
#include "game/audio/Sounds.h"
#include "game/foundation/Assets.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/mergeboard/visual/PieceTexts.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/ui/SpriteVariants.h"

namespace mergeboard {

using audio::Sounds;
using Type = MergeInputResultType;

static void SetShown(const Handle<Object>& object, bool shown) {
    if (object && object->IsActive() != shown) object->SetActive(shown);
}
static void SetAmount(const Handle<ui::UILabel>& label, int amount) {
    label->SetText(fmt::format("x{}", amount));
    SetShown(label->GetObject().Parent(), amount > 0);
}

// ---- A person's wishes ----

bool ObjectiveView::Show(const MergeGame& game, const ObjectiveDefinition* objective, Vec2 place, Also given) {
    const bool isNew = objective != Objective, isFirst = !std::exchange(isArranged, true);
    Objective = objective;
    GetObject().SetActive(objective != nullptr);
    if (!objective) return false;
    GetTransform().SetLocalPosition({place, GetTransform().LocalPosition().z});
    face->SetSprite("Face" + objective->Person);
    for (size_t i = 0; i < goals.size(); ++i) {
        const bool isThere = i < objective->Goals.size();
        SetShown(&goals[i].frame->GetObject(), isThere);
        if (isThere) goals[i].icon->SetSprite(game.Pieces().Get(objective->Goals[i].Piece).Icon());
        auto& frame = goals[i].frame->GetTransform();
        const float x = objective->Goals.size() == 1 ? 55 : i == 0 ? 8 : 88;
        frame.SetLocalPosition({x, frame.LocalPosition().y, frame.LocalPosition().z});
    }
    SetAmount(energy, objective->EnergyReward);
    SetAmount(coins, objective->CurrencyReward);
    SetAmount(film, objective->PhotoAlbumReward);
    SetShown(&piece->GetObject(), !objective->PieceReward.empty());
    if (!objective->PieceReward.empty()) piece->SetSprite(game.Pieces().Get(objective->PieceReward).Icon());
    SetAmount(alsoAmount, given.Amount);
    if (given.Amount > 0) {
        also->SetAtlas(given.Atlas);
        also->SetSprite(given.Icon);
    }
    canBeCompleted = false;
    const bool canBeServed = Refresh(game);
    if (!isNew) return false;
    if (!isFirst) Sounds::Play(entersSound);
    slide.Start(SlideIn());
    return !isFirst && canBeServed;
}

bool ObjectiveView::Refresh(const MergeGame& game) {
    if (!Objective || IsLeaving) return false;
    const bool could = std::exchange(canBeCompleted, game.GetObjectives().CanBeCompleted(*Objective));
    for (size_t i = 0; i < std::min(goals.size(), Objective->Goals.size()); ++i) {
        const auto& goal = Objective->Goals[i];
        const int there = game.GetBoard().CountUncovered(goal.Piece);
        const bool isMet = there >= goal.Amount;
        goals[i].frame->SetSprite(isMet ? "CellWanted" : "CellDark");
        SetShown(goals[i].tick, isMet);
        auto& progress = *goals[i].progress;  // also of more than he wants: what is left can be merged
        progress.SetText(goal.Amount > 1 && !canBeCompleted ? fmt::format("{} / {}", there, goal.Amount) : "");
        const Vec3 place = progress.GetTransform().LocalPosition();
        progress.GetTransform().SetLocalPosition({isMet ? -14 : 16, place.y, place.z});  // beside the tick
    }
    SetShown(serve, canBeCompleted);
    SetShown(rewards, !canBeCompleted);
    return canBeCompleted && !could;
}

Routine<> ObjectiveView::SlideIn() {
    Handle<Object> moved = card;
    const Vec3 away = fadeOutPivot->transform.LocalPosition();
    OnExit there{[=] {
        if (moved) moved->transform.SetLocalPosition(Vec3(0));
    }};
    co_await FiberAnimation::Animate(fadeDurationInSeconds, fadeInEase, [=](float part) {
        if (moved) moved->transform.SetLocalPosition((1 - part) * away);
    });
}
Routine<> ObjectiveView::SlideOut() {
    Sounds::Play(leavesSound);
    Handle<Object> moved = card;
    const Vec3 away = fadeOutPivot->transform.LocalPosition();
    co_await FiberAnimation::Animate(fadeDurationInSeconds, fadeOutEase, [=](float part) {
        if (moved) moved->transform.SetLocalPosition(part * away);
    });
}

Vec3 ObjectiveView::GoalPosition(const std::string& id) const {
    for (size_t i = 0; Objective && i < std::min(goals.size(), Objective->Goals.size()); ++i)
        if (Objective->Goals[i].Piece == id) return goals[i].icon->GetTransform().Position();
    return face->GetTransform().Position();
}

// ---- The selected piece ----

// It, or the bubble around it.
static PiecePtr WhoWaits(const MergeGame& game, const PiecePtr& piece) {
    if (game.IsWaiting(*piece)) return piece;
    const auto bubble = game.BubbleOver(*piece);
    return bubble && !bubble->Bubble->ShouldWaitUntilBought && game.IsWaiting(*bubble) ? bubble : nullptr;
}

// However many there are, they share the place of a button.
void PieceInfoView::ShowPictures(const PieceSet& pieces, std::vector<PieceToConsume> all) {
    pictured = std::move(all);
    SetShown(pictures, !pictured.empty());
    const auto count = static_cast<float>(pictured.size());
    while (pictures->Children().size() < pictured.size()) pictures->Children().front()->Copy(&*pictures);
    for (size_t i = 0; i < pictures->Children().size(); ++i) {
        Object& picture = *pictures->Children()[i];
        picture.SetActive(i < pictured.size());
        if (!picture.IsActive()) continue;
        const float step = std::min(64.0f, 192 / count);
        picture.transform.SetLocalPosition({(static_cast<float>(i) - (count - 1) / 2) * step, 0, 0});
        picture.transform.SetLocalScale(step / 64);
        picture.Get<ui::UISprite>()->SetSprite(pieces.Get(pictured[i].Piece).Icon());
        const int amount = pictured[i].Amount;
        picture.FindChild("amount")->Get<ui::UILabel>()->SetText(amount > 1 ? std::to_string(amount) : "");
    }
}

void PieceInfoView::Show(const MergeGame& game) {
    const bool isSold = game.CanRestore();
    const PiecePtr piece = isSold ? game.SoldPiece() : game.SelectedPiece();
    const bool wantsRoom = !piece || (!game.GetBoard().IsCovered(piece->At) && game.CanSpawn(*piece));
    const std::string noRoom = wantsRoom && game.IsStuck() ? L::Get("No room? Tap something and sell it.") : "";
    const auto description =
        piece && !isSold && noRoom.empty() ? DescribePiece(game, *piece) : PieceDescription{noRoom};
    const auto price = piece && !isSold ? game.PriceOf(*piece) : std::nullopt;
    const bool canSell = isSold || (piece && !price && game.CanBeSold(*piece));
    ShowPictures(game.Pieces(), canSell || price ? std::vector<PieceToConsume>() : description.Pictures);
    const auto crate = piece ? game.GetBoard().Get(piece->At, Layer::Attachments) : nullptr;
    const auto above = piece && !crate ? game.GetBoard().CoverOf(piece->At) : nullptr;
    shown = piece && !crate && game.Pieces().HasSet(piece->Id()) ? piece->Id() : "";
    SetShown(info, !shown.empty());
    SetShown(&icon->GetObject(), piece != nullptr);
    SetShown(&cover->GetObject(), above != nullptr);
    SetShown(star, piece && !crate && game.Pieces().IsFinalPiece(piece->Id()));
    const auto waiting = piece && !isSold && !crate ? WhoWaits(game, piece) : nullptr;
    const float left = waiting ? game.GetRemainingWaitTime(*waiting) : 0;
    wait->SetText(waiting ? ClockText(left) : "");
    SetShown(clock, waiting != nullptr);
    if (waiting) clockPart->SetFillAmount(std::min(left / game.GetTotalWaitTime(*waiting), 1.0f));
    SetShown(&sell->GetObject(), canSell);
    SetShown(&pay->GetObject(), price.has_value());
    const bool hasFilm = price.value_or(0) > 0 && MayHaveFilm && MayHaveFilm(*piece);
    SetShown(film, hasFilm);
    const bool hasButton = canSell || price || !pictured.empty();
    text->GetTransform().SetLocalPosition({hasFilm     ? -81
                                           : hasButton ? -54
                                           : piece     ? 40
                                                       : 0,
                                           0, text->GetTransform().LocalPosition().z});
    ui::GetElement(text->GetObject())->SetSize({hasFilm ? 266 : hasButton ? 318 : 460, 62});

    const auto say = [this](const std::string& words) {  // its lines are laid out anew each time
        if (text->Text() != words) text->SetText(words);
    };
    if (!piece) return say(noRoom.empty() ? L::Get("Drag two of the same together!") : noRoom);
    const PieceDefinition& definition = crate ? *crate->Definition : *piece->Definition;
    icon->SetSprite(definition.Icon());
    if (isSold) {
        say(L::Get("Sold. Do you want it back?"));
        sell->SetTitle(L::Get("Take back") + " 1 [C]");
        return;
    }
    if (above) cover->SetSprite(above->Definition->Icon());
    const std::string state = above ? fmt::format(" ({})", PieceName(*above->Definition)) : "";
    say(noRoom.empty() ? fmt::format("{}{}\n{}", PieceName(definition), state, description.Text) : noRoom);
    if (canSell) sell->SetTitle(L::Get("Sell") + " 1 [C]");
    if (price) {
        const bool isBubble = game.BubbleOver(*piece) != nullptr, isWaiting = piece->Spawner && game.IsWaiting(*piece);
        const std::string title = isBubble ? L::Get("Pop it!") : isWaiting ? L::Get("Speed up!") : L::Get("Remove it!");
        pay->SetTitle(*price == 0 ? title + "\n" + L::Get("Free!") : title);
        pay->SetPrice(*price);
    }
}

// ---- The whole screen ----

void MergeGameView::Initialize(MergeGame& played) {
    End();
    game = &played;
    board->Initialize(played);
    const auto listen = [this](auto& event, auto handler) { subscriptions.push_back(On(event, std::move(handler))); };
    listen(game->HandledInput, [this](const MergeInputResult& result) { Handled(result); });
    listen(game->SelectedPieceChanged, [this](const PiecePtr& piece) {
        if (piece) buttonChanged = 0;  // he has picked it, and means its button
        info->Show(*game);
    });
    listen(game->WaitEnded, [this](const PiecePtr& piece) {
        if (piece == game->SelectedPiece()) info->Show(*game);
    });
    for (auto& slot : objectives)
        for (size_t i = 0; i < slot->goals.size(); ++i)
            listen(slot->goals[i].frame->GetObject().Get<ui::UIButton>()->Clicked, [this, slot, i] {
                if (slot->Objective) ChainAsked.Raise(slot->Objective->Goals.at(i).Piece);
            });
    listen(board->SpawnerSuggested, [this](const PiecePtr& spawner) {
        if (lesson->IsActive()) return;
        HideLesson();
        if (!spawner) return;
        pointing.Start(MoveFinger(PlaceOf(board, spawner->At), {}));
    });
    ArrangeObjectives();
    info->Show(*game);
    for (auto& kind : {noSpaceMessage, cantSpawnMessage}) SetShown(&kind->GetObject(), false);
    SetShown(lesson, false);
    SetShown(finger, false);
    HideLesson();
}

void MergeGameView::End() {
    if (!game) return;
    subscriptions.clear();
    serving.Terminate();
    servedNext = nullptr;
    leaving.Terminate();
    floating.clear();
    pointing.Terminate();
    explaining.Terminate();
    if (board) board->End();
    game = nullptr;
}

// One card stands in the middle, two side by side; each keeps its place while its person waits.
void MergeGameView::ArrangeObjectives() {
    auto waiting = game->GetObjectives().Current();
    const bool two = waiting.size() > 1;
    for (auto& slot : objectives) std::erase(waiting, slot->Objective);
    for (size_t i = 0; i < objectives.size(); ++i) {
        auto& slot = *objectives[i];
        if (slot.IsLeaving) continue;
        auto& current = game->GetObjectives().Current();
        const ObjectiveDefinition* shown = Contains(current, slot.Objective) ? slot.Objective : nullptr;
        if (!shown && !waiting.empty()) {
            shown = waiting.front();
            waiting.erase(waiting.begin());
        }
        const float side = i == 0 ? -1.0f : 1.0f;
        if (slot.Show(*game, shown, {two ? side * 154 : 0, slot.GetTransform().LocalPosition().y},
                      shown && AlsoGiven ? AlsoGiven(*shown) : ObjectiveView::Also()))
            Sounds::Play(objectiveCanBeCompletedSoundId);
    }
}

void MergeGameView::Refresh() {
    if (!game) return;
    for (auto& slot : objectives)
        if (slot->Refresh(*game)) {
            Sounds::Play(objectiveCanBeCompletedSoundId);
            if (slot->serve) slot->card->transform.SetLocalScale(1);
        }
    info->Show(*game);
}

void MergeGameView::Update() {
    if (!game) return;
    if (servedNext && serving.IsTerminated()) StartServing(std::exchange(servedNext, nullptr));
    untilRefresh -= engine::Clock::FrameTime();
    if (untilRefresh > 0 || !serving.IsTerminated()) return;
    untilRefresh = 0.5f;  // waits and prices go by the clock
    info->Show(*game);
}

void MergeGameView::Handled(const MergeInputResult& result) {
    if (serving.IsTerminated()) Refresh();
    // Who rests or is hungry says so, also to a player without energy.
    const bool canNotSpawn = result.Type == Type::SpawnerCantSpawn ||
                             (result.Type == Type::NoEnergyForSpawn && !game->CanSpawn(*result.FromPiece));
    if (result.Type == Type::NoRoomForSpawn || canNotSpawn) {
        const auto* consumer = result.FromPiece->Consumer();
        const bool isFull = result.Type == Type::NoRoomForSpawn, isHungry = consumer && !consumer->WasMaxLevelReached;
        const bool isBox = result.FromPiece->Is(PieceRole::RewardBox);
        ShowMessage(isFull ? *noSpaceMessage : *cantSpawnMessage,
                    isFull     ? L::Get("No room!")
                    : isHungry ? L::Get("Hungry!")
                    : isBox    ? L::Get("Empty!")
                               : L::Get("Not yet!"),
                    board->WorldPosition(result.Info.From));
    }
}

void MergeGameView::ShowMessage(const FloatingMessage& kind, const std::string& text, Vec3 from) {
    constexpr size_t mostAtOnce = 10;
    const double pause = engine::Clock::Time() - lastMessage;
    const bool isRowOver = messagesInARow >= messagesAmountToTriggerCooldown;
    if (isRowOver && pause < cooldownTimeInSecs) return;
    if (isRowOver || pause >= messagesCountResetToZeroTimeInSecs) messagesInARow = 0;
    ++messagesInARow;
    lastMessage = engine::Clock::Time();
    std::erase_if(floating, [](auto& one) { return one.IsTerminated(); });
    if (floating.size() == mostAtOnce) floating.pop_front();
    floating.emplace_back().Start(kind.Rise(text, from, &board->GetObject()));
}

Place PlaceOf(Handle<VisualMergeBoard> board, Coord at) {
    return [=] { return board ? board->WorldPosition(at) : Vec3(0); };
}
Place PlaceOf(Handle<Object> object) {
    return [=] { return object ? object->transform.Position() : Vec3(0); };
}

// Bubbles that fly away, and what somebody would eat.
std::vector<float> MergeGameView::HeightsOfNeeded() const {
    std::set<std::string> food;
    for (auto& piece : game->GetBoard().Pieces())
        if (piece->Consumer() && !game->GetBoard().IsCovered(piece->At))
            for (auto& missing : MissingFood(*piece)) food.insert(missing.Piece);
    std::vector<float> heights;
    for (auto& piece : game->GetBoard().Pieces()) {
        const bool isFood = food.contains(piece->Id()) && game->CanMove(*piece);
        if (isFood || (piece->Bubble && !piece->Bubble->ShouldWaitUntilBought))
            heights.push_back(board->WorldPosition(piece->At).y);
    }
    return heights;
}

// Above all that it is about, or below it, or between; from there as far as it must go to hide the least of what else is
// needed. Never over what people ask for.
float MergeGameView::HeightOfLesson(float from, float to) const {
    const float middle = board->GetTransform().Position().y;
    const float reach = ui::GetElementSize(board->GetObject()).y / 2 - 70;
    const auto onBoard = [&](float height) { return std::clamp(height, middle - reach, middle + reach); };
    const float below = onBoard(std::min(from, to) - 190), above = onBoard(std::max(from, to) + 190);
    const std::array places{from > middle ? below : above, from > middle ? above : below, (from + to) / 2};
    const float best = std::ranges::max(
        places, {}, [&](float height) { return std::round(std::min(std::abs(height - from), std::abs(height - to))); });

    const std::vector<float> needed = HeightsOfNeeded();
    const float apart = 58 + VisualMergeBoard::cell / 2 * board->WorldScale();
    const auto hidden = [&](float height) {
        return std::ranges::count_if(needed, [&](float one) { return std::abs(one - height) < apart; });
    };
    float chosen = best;
    for (float way = 0; way <= 2 * reach; way += 5)
        for (float height : {best - way, best + way}) {
            const bool isFree = std::abs(height - from) >= apart && std::abs(height - to) >= apart;
            if (isFree && onBoard(height) == height && hidden(height) < hidden(chosen)) chosen = height;
        }
    return chosen;
}
void MergeGameView::ShowLesson(const std::string& text, Place from, Place to) {
    lesson->SetActive(true);
    explaining.Start(ScaleLesson(1, 0.3f));
    lessonText->SetText(text);
    board->HintsRest = true;
    Vec3 place = lesson->transform.Position();
    place.y = HeightOfLesson(from().y, (to ? to : from)().y);
    lesson->transform.SetPosition(place);
    pointing.Start(MoveFinger(std::move(from), std::move(to)));
}
void MergeGameView::RestButtons(bool rest) {
    for (auto& button : resting)
        if (button) button->SetEnabled(!rest);
}
void MergeGameView::HideLesson() {
    if (board) board->HintsRest = false;
    pointing.Terminate();
    if (lesson && lesson->IsActive()) explaining.Start(ScaleLesson(0, 0.1f));
    if (finger && finger->IsActive()) pointing.Start(HideFinger());
}
Routine<> MergeGameView::HideFinger() {
    Handle<Object> hand = finger;
    OnExit gone{[hand] {
        if (hand) hand->SetActive(false);
    }};
    const Vec3 size = hand->transform.LocalScale();
    co_await FiberAnimation::Animate(shrinkOutAnimationDurationInSecs, shrinkOutAnimationCurve, [=](float part) {
        if (hand) hand->transform.SetLocalScale(size * (1 - part));
    });
}
Routine<> MergeGameView::ScaleLesson(float to, float duration) {
    Handle<Object> shown = lesson;
    const float from = to > 0 ? 0 : shown->transform.LocalScale().x;  // it may still have been growing
    co_await FiberAnimation::Animate(duration, [=](float part) {
        if (shown) shown->transform.SetLocalScale(from + (to - from) * part);
    });
    if (shown) shown->SetActive(to > 0);
}
// Without an end it taps. With one it comes after a moment, drags, lets go and leaves, again and again.
Routine<> MergeGameView::MoveFinger(Place start, Place end) {
    const float pause = delayBeforeShowingFinger, drag = movementDuration;
    Handle<Object> hand = finger;
    hand->SetActive(true);
    // At the right edge it comes from the left: it would leave the screen.
    const Vec2 tip(26, -30);
    const float edge = board->GetTransform().Position().x + ui::GetElementSize(board->GetObject()).x / 2;
    const float side = std::max(start().x, (end ? end : start)().x) + 2 * tip.x > edge ? -1.0f : 1.0f;
    const auto done = [](float time, float duration, const engine::Curve& curve) {
        return FiberAnimation::EvaluateNormalized(curve, time < duration ? std::max(time / duration, 0.0f) : 1);
    };
    const float popIn = popInAnimationDurationInSecs, shrinkOut = shrinkOutAnimationDurationInSecs;
    for (float time = 0; hand; time += engine::Clock::FrameTime()) {
        const Vec3 from = start(), to = end ? end() : from;
        const float there = end ? std::fmod(time, pause + drag) - pause : time;  // since it came
        const float part = there / drag;
        const float way = end ? movementCurve.Evaluate(part) : 0;
        const float press = !end ? 0.5f - 0.5f * std::cos(time / tapDuration * 2 * glm::pi<float>())
                            : part > 0.15f && part < 0.85f ? 1.0f
                                                           : 0.0f;
        const float z = hand->transform.Position().z;
        hand->transform.SetPosition({Vec2(from) + (Vec2(to) - Vec2(from)) * way + tip * Vec2(side, 1), z});
        const float gone = end ? done(there - (drag - shrinkOut), shrinkOut, shrinkOutAnimationCurve) : 0;
        const float size = done(there, popIn, popInAnimationCurve) * (1 - gone);
        const float scale = (1.1f - 0.14f * press) * size;
        hand->transform.SetLocalScale({side * scale, scale, 1});
        co_await Frame{};
    }
}

bool IsWaitedFor(const MergeGame& game, const Piece& piece) {
    int wanted = 0;
    for (auto* order : game.GetObjectives().Current())
        for (auto& goal : order->Goals)
            if (goal.Piece == piece.Id()) wanted += goal.Amount;
    return wanted > 0 && game.GetBoard().CountUncovered(piece.Id()) <= wanted;
}

void MergeGameView::SellClicked() {
    if (!game || board->Locks > 0) return;
    constexpr double apart = 0.5;  // seconds: a second press meant the button that was there
    if (engine::Clock::Time() - buttonChanged < apart) return;
    constexpr int highestSoldAtOnce = 5;
    const PiecePtr piece = game->CanRestore() ? nullptr : game->SelectedPiece();
    if (piece && (game->Pieces().PieceLevel(piece->Id()) > highestSoldAtOnce || IsWaitedFor(*game, *piece)))
        SellAsked.Raise(piece);
    else
        Sell();
}
void MergeGameView::Sell() {
    if (game->CanRestore()) {
        game->RestoreDestroyedPiece();
    } else if (game->DestroySelectedPiece()) {
        Sounds::Play(pieceSoldSoundId);
    }
    buttonChanged = engine::Clock::Time();
    board->RefreshAll();
    Refresh();
}

void MergeGameView::PayClicked() {
    if (game && board->Locks == 0 && game->SelectedPiece()) PayAsked.Raise(game->SelectedPiece());
}

void MergeGameView::FilmClicked() {
    if (game && board->Locks == 0 && game->SelectedPiece()) FilmAsked.Raise(game->SelectedPiece());
}

void MergeGameView::GiveBought(const PiecePtr& piece) {
    if (!game) return;
    const auto cover = game->GetBoard().CoverOf(piece->At);
    if (!game->GiveBought(piece)) return;
    buttonChanged = engine::Clock::Time();
    soundOfBought = !cover                         ? waitingSkipPurchaseSoundId
                    : cover->Is(PieceRole::Bubble) ? bubbledItemPurchaseSoundId
                                                   : coverRemovalPurchaseSoundId;
    ShowBought(piece);
    board->RefreshAll();
    Refresh();
}
void MergeGameView::ShowBought(const PiecePtr& piece) {
    Sounds::Play(soundOfBought);
    if (auto* visual = board->Find(piece)) visual->React(Bounce(visual->body, 0.8f, 1.2f, 0.4f));
}

void MergeGameView::ServeClicked(ui::UIEvent event) {
    const auto index = static_cast<size_t>(event.id);
    if (!game || index >= objectives.size()) return;
    if (serving.IsTerminated())
        StartServing(objectives[index]);
    else if (!objectives[index]->IsLeaving)
        servedNext = objectives[index];
}
void MergeGameView::StartServing(Handle<ObjectiveView> slot) {
    if (board->Locks == 0 && slot->Objective && !slot->IsLeaving) serving.Start(Serve(slot));
}

// It is done and paid at once; then the player sees it.
Routine<> MergeGameView::Serve(Handle<ObjectiveView> slot) {
    const ObjectiveDefinition& objective = *slot->Objective;
    if (board->IsDragging()) board->InterruptDrag();
    if (!game->CompleteObjective(objective)) co_return;
    slot->IsLeaving = true;
    Handle<MergeGameView> self = this;
    ++board->Locks;
    const int gifts = objective.PieceReward.empty() ? 0 : 1;
    board->ExpectGifts(gifts);
    OnExit done{[self, slot, gifts] {
        if (!self || !self->game) return;
        --self->board->Locks;
        self->board->ExpectGifts(-gifts);
        self->Refresh();
        self->leaving.Run(self->SeeOff(slot), true);
    }};
    const auto& setup = foundation::SingletonAsset<CompleteObjectiveItemAnimatorSetup>::Instance();
    const FlightAway flight{setup.objectivePiecesAnimationDuration, 1, setup.objectivePiecesAnimationCurve};
    std::vector<Routine<>> flights;
    for (auto& piece : board->TakeLeaving())  // all arrive together
        if (piece) flights.push_back(board->FlyAway(piece, slot->GoalPosition(piece->Piece->Id()), flight));
    SetShown(slot->serve, false);
    Sounds::Play("Goal");
    co_await FiberHelper::RunParallel(std::move(flights));
    board->RefreshAll();  // now one sees what the next one wants
    Sounds::Play(objective.Goals.size() > 1 ? completedObjectiveWithMultipleGoalsSoundId
                                            : completedObjectiveWithSingleGoalSoundId);
    ObjectiveServed.Raise(objective, *slot);
    if (gifts > 0)
        board->FlyToBox(objective.PieceReward, gifts, slot->piece->GetTransform().Position(), {},
                        slot->piece->Size().x);
}

// Others are served meanwhile.
Routine<> MergeGameView::SeeOff(Handle<ObjectiveView> slot) {
    Handle<MergeGameView> self = this;
    OnExit gone{[self, slot] {
        if (!self || !self->game) return;
        slot->IsLeaving = false;
        slot->Objective = nullptr;  // the next one may be the same, and comes in all the same
        self->ArrangeObjectives();
        self->Refresh();
    }};
    slot->face->GetTransform().SetLocalScale(1);
    co_await Bounce(&slot->face->GetObject(), 0.9f, 1.15f, 0.45f);
    co_await slot->SlideOut();
}

// ---- A chain ----

// Why none of them gives anything yet.
static std::string AboutMakers(const MergeGame& game, const std::vector<const PieceDefinition*>& makers) {
    if (makers.empty()) return "";
    const auto isFound = [&](auto* maker) { return !maker->IsFinite && game.GetBoard().CountUncovered(maker->Id) > 0; };
    const auto found = std::ranges::find_if(makers, isFound);
    if (found == makers.end()) return L::Get("Still hidden in a crate!");
    return (*found)->Eats.empty() ? "" : L::Get((*found)->Description);
}

void MergeSetView::Show(const MergeGame& game, const std::string& id) {
    const PieceSet& pieces = game.Pieces();
    auto& known = const_cast<MergeGame&>(game).BasicData().KnownPieces;
    for (auto& [_, chain] : pieces.Chains())
        if (&chain.Chain == &pieces.MergeSet(id)) name->SetText(L::Get(chain.Name));

    auto fill = [&](Object& row, const std::vector<const PieceDefinition*>& shown, int columns) {
        const float step = 118;
        const int count = static_cast<int>(shown.size()), inRow = std::min(columns, count);
        while (row.Children().size() < shown.size()) row.Children().front()->Copy(&row);
        for (size_t i = 0; i < row.Children().size(); ++i) row.Children()[i]->SetActive(i < shown.size());
        for (int i = 0; i < count; ++i) {
            Object& slot = *row.Children()[static_cast<size_t>(i)];
            slot.transform.SetLocalPosition(
                {(static_cast<float>(i % columns) - static_cast<float>(inRow - 1) / 2) * step,
                 -static_cast<float>(i / columns) * step, 0});
            const bool isKnown = known.Contains(shown[i]->Id);
            slot.Get<ui::UISprite>()->SetSprite(isKnown && shown[i]->Id == id ? "CellWanted" : "CellDark");
            auto& icon = *slot.FindChild("icon")->Get<ui::UISprite>();
            icon.SetSprite(shown[i]->Icon());
            icon.SetColor(isKnown ? Color{1, 1, 1, 1} : Color{0.35f, 0.22f, 0.1f, 0.28f});
            if (Object* index = slot.FindChild("index")) index->Get<ui::UILabel>()->SetText(fmt::to_string(i + 1));
            if (Object* star = slot.FindChild("star")) {  // where the chain ends the ground is golden, too
                star->SetActive(isKnown && i + 1 == count);
                slot.Get<ui::UISprite>()->SetColor(i + 1 == count ? Color{1, 0.92f, 0.6f, 1} : Color{1, 1, 1, 1});
            }
            if (Object* link = slot.FindChild("chain")) link->SetActive(isKnown && pieces.HasSet(shown[i]->Id));
        }
    };
    std::vector<const PieceDefinition*> chain;
    for (auto& piece : pieces.MergeSet(id)) chain.push_back(&piece);
    fill(*slots, chain, 4);
    makers = pieces.DropsFrom(id);
    SetShown(sources, !makers.empty());
    SetShown(sourcesTitle, !makers.empty());
    if (!makers.empty()) fill(*sources, makers, 4);
    sourceText->SetText(AboutMakers(game, makers));
    shownOf = &game;
}

void MergeSetView::MakerClicked(ui::UIEvent event) {
    const int slot = event.sender->Parent()->Parent()->SiblingIndex();
    if (!IsClosing()) Show(*shownOf, makers.at(static_cast<size_t>(slot))->Id);
}

}  // namespace mergeboard
