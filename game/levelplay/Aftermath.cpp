/*
 * Turns a won level into coins: the sum is fixed in the win event, and the animation afterwards
 * acts it out without changing it. The constructor hooks each new game, so that LevelWon leads to
 * Settle and LevelCompleted to Run. Settle stores settings, plan and coinsToReceive and reports
 * the sum; Run reads them, so it must come second. Run plays Show, in which the base coins fly out
 * of the words, spare moves become power pieces, and these blow up. A skip abandons Show and sends
 * the coins still missing; on both paths the counter ends at coinsToReceive.
 */
#include "game/levelplay/Aftermath.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "engine/scene/Template.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Random.h"
#include "game/levelplay/GameBoard.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/PlayLevel.h"
#include "game/match3/Attacks.h"
#include "game/match3/Boosters.h"
#include "game/match3/Goals.h"
#include "game/match3/effects/FlyingEffects.h"
#include "game/ui/Modifiers.h"
#include "game/ui/UICamera.h"
#include "game/views/Presentation.h"

namespace levelplay {

namespace {

// Caps the pay as well as the show: with 40 moves left, at most 30 of them become pieces and bring
// coins.
constexpr size_t mostPiecesToSpawn = 30;
constexpr double spawnDuration = 0.7;
constexpr float untilCoinsLeave = 0.2f;  // after the blow

// Points into the given settings, so the result lives as long as they do. Null means an id without
// coins; MakePlan relies on its five ids being known here.
const CoinAftermathConfigBoosterSettings* Find(const CoinAftermathConfigBoostersSettings& pieces, std::string_view id) {
    return id == "Rocket"          ? &pieces.Rocket
           : id == "Bomb"          ? &pieces.Bomb
           : id == "Magic"         ? &pieces.Magic
           : id == "HelperMissile" ? &pieces.HelperMissile
           : id == "Cross"         ? &pieces.Cross
                                   : nullptr;
}

// The order is that of the world's entities, and PrepareBlow takes it as the order of the
// explosions.
std::vector<match3::Entity*> FindPowerPieces(const match3::World& world) {
    std::vector<match3::Entity*> found;
    for (match3::Entity* piece : world.Entities())
        if (piece->HasComponent<match3::Power>() && piece->HasComponent<match3::Attacker>()) found.push_back(piece);
    return found;
}

// The piece must have a BoardPosition. Rehearse also uses this as the projection when it searches
// by place.
match3::Point PlaceOf(const match3::Entity* piece) { return piece->GetComponent<match3::BoardPosition>()->Position(); }

// All of them go off, one soon after the other.
match3::BoosterInfo PrepareBlow(match3::LevelSimulation& simulation, const std::vector<match3::Entity*>& pieces) {
    // Pieces must not be empty, as the count divides and the first piece is read; callers check
    // that. Up to five pieces go off 0.2 s apart. More share one second: ten have a step of 1 / 10
    // = 0.1 s, and the last goes at 0.9 s.
    const auto count = static_cast<float>(pieces.size());
    const float step = std::min(count * 0.2f, 1.0f) / count;
    auto blow = match3::LevelSimulationBoosterModifer(simulation).CreateBooster(PlaceOf(pieces[0]));
    for (float time = 0; match3::Entity * piece : pieces) {
        blow.AddLocation(PlaceOf(piece), time);
        time += step;
    }
    return blow;
}

}  // namespace

// Limits each configured value, not their sum.
constexpr int mostCoins = 1000;  // each flies

// A configured 1500 counts as 1000 and a negative value as 0, so a piece can't reduce the sum.
int CoinAftermathConfigSettings::GetCoinsForPowerPieceId(std::string_view id) const {
    auto* piece = Find(BoostersSettings, id);
    return piece ? std::clamp(piece->CoinsValue, 0, mostCoins) : 0;
}

// ---- The view ----

void AftermathView::SetAmount(int coins) {
    // Coins that have landed; those that have set out are counted in sent, which runs ahead of
    // this.
    amount = coins;
    coinLabel->SetText(L::FormatNumber(coins));
}

// From the left into the middle, and out to the right.
float AftermathView::BannerWay() const {
    // Added to half the view's width, it puts the banner's middle beyond the edge: for a width of
    // 1000, 500 + 380 = 880. The width is read at each call, so the way follows a window that is
    // resized during the slide.
    constexpr float halfBanner = 380;
    return ui::GetElementSize(GetObject()).x / 2 + halfBanner;
}

void AftermathView::Initialize() {
    SetAmount(0);
    coin->GetObject().SetActive(false);
    counter->SetActive(false);
    skipHint->SetActive(false);
    // Must be stored before the banner is moved away. A second call would take the hidden place
    // for the resting one.
    bannerPlace = banner->transform.LocalPosition();
    banner->transform.SetLocalPosition(bannerPlace - Vec3(BannerWay(), 0, 0));
}

Routine<> AftermathView::AnimateBannerIn() {
    return FiberAnimation::Animate(0, bannerCurve, [this](float shown) {
        // At 0 the banner is a whole way to the left, at 1 in its place; a curve that goes above 1
        // carries it past the middle and back.
        banner->transform.SetLocalPosition(bannerPlace + Vec3(BannerWay() * (shown - 1), 0, 0));
    });
}

void AftermathView::ShowCounter(Object& goals) {
    // Run calls this again after a skip, which may come before or after Show has done so.
    if (counter->IsActive()) return;
    goals.SetActive(false);
    counter->SetActive(true);
    popping.Start(Pop());
}

// From left to right, in a cloud of sparks, out of which coins fly in pairs.
Routine<> AftermathView::DissolveWords(int coins) {
    // Holds its own handle instead of the view, and stops the dust also if a skip drops this
    // routine halfway.
    OnExit end([dust = dust] {
        if (dust) dust->Stop();
    });
    const Handle letters = words->Get<ui::UIDissolveModifier>();
    auto& label = *words->Get<ui::UIWidget>();
    const float middle = label.Size().x / 2;
    // The whole label serves until a mesh has been measured.
    float start = 0, width = label.Size().x;  // of the words in their label
    // For words from 50 to 350 in a label 400 wide, start is 50 and width 300. At progress 0.5 the
    // dust is then at 50 + 150 - 200 = 0, the label's middle.
    On measured{label.OnPostFill, [&](const ui::MeshData& mesh) {
                    ui::UIBounds bounds;
                    for (auto& vertex : mesh.verts) bounds.Encapsulate(Vec2(vertex));
                    if (!mesh.IsEmpty()) std::tie(start, width) = std::pair(bounds.min.x, bounds.Size().x);
                }};
    int flown = 0;
    co_await FiberAnimation::Animate(0, dissolveCurve, [&, this](float progress) {
        // The gap before the words is added as a share of their width, here 50 / 300, since
        // progress counts along the words and not along the label.
        if (letters) letters->SetProgress(progress + start / width);
        auto& place = dust->GetTransform();
        place.SetLocalPosition({start + progress * width - middle, place.LocalPosition().y, place.LocalPosition().z});
        if (progress < 0) return;  // no letter goes yet
        if (!dust->IsPlaying()) dust->Play();
        // Five coins leave as 2, 2 and 1, at progress 0, 0.5 and 1, so for an odd number the curve
        // must reach 1. The loop lets a long frame catch up on several pairs.
        for (; flown < coins && static_cast<float>(flown) <= progress * static_cast<float>(coins - 1); flown += 2)
            FlyCoins(std::min(2, coins - flown), place.Position());
    });
}

Routine<> AftermathView::AnimateBannerOut() {
    // Starts from wherever the banner is, because a skip can catch it on its way in or out.
    const Vec3 from = banner->transform.LocalPosition();
    co_await FiberAnimation::Animate(0, slideOutCurve, [this, from](float gone) {
        banner->transform.SetLocalPosition(from + Vec3(BannerWay() * gone, 0, 0));
    });
    banner->SetActive(false);  // a wider window would show it again
}

void AftermathView::FlyCoins(int number, Vec3 from, float delay) {
    // Explosions may still report hits after a skip, but FlyRemainingCoins has already sent their
    // coins.
    if (isHurried) return;
    // Coins that still wait for their delay count as sent, too, or a skip would send them twice.
    sent += number;
    for (int i = 0; i < number; ++i)
        flights.Run(FlyCoin(from, delay + delayBetweenPairs * static_cast<float>(i / 2)), true);
}

void AftermathView::FlyRemainingCoins(int total, const std::vector<Vec3>& from) {
    // Set first: it ends the delays of waiting coins and closes FlyCoins.
    isHurried = true;
    // With 58 in total and 50 sent, eight more leave, taking the places in turn. There must be at
    // least one place, or the remainder would divide by zero.
    for (int i = 0; sent < total; ++i, ++sent)
        flights.Run(FlyCoin(from[static_cast<size_t>(i) % from.size()], 0), true);
}

Routine<> AftermathView::FlyCoin(Vec3 from, float delay) {
    // Counted frame by frame, so that a skip can cut the wait short.
    for (float waited = 0; waited < delay && !isHurried; waited += engine::Clock::FrameTime()) co_await Frame{};
    Object& flying = coin->GetObject().Copy(&GetObject());
    OnExit remove([object = Handle<Object>(&flying)] {
        if (object) object->Destroy();
    });
    flying.SetActive(true);
    const Vec3 to = coinTarget->transform.Position();
    // A point within a circle of radius flyRandomOffset. It comes from the global generator and
    // not from the simulation's.
    const Vec2 aside = engine::GlobalRandom::InUnitCircle() * flyRandomOffset;
    flying.transform.SetLocalAngles({0, 0, 2 * aside.x});  // each lies differently
    co_await FiberAnimation::Animate(flyDuration, flyCurve, [&](float t) {
        // Zero at both ends and 1 halfway, so the detour bends the path but not its start or
        // target. The clamp keeps it from turning negative when the curve leaves 0 to 1.
        const float arc = std::sin(glm::pi<float>() * std::clamp(t, 0.0f, 1.0f));
        flying.transform.SetPosition(from + (to - from) * t + Vec3(aside.x * arc, (aside.y + flyHeight) * arc, -20));
        if (scaleCurve.KeyCount()) flying.transform.SetLocalScale(FiberAnimation::EvaluateNormalized(scaleCurve, t));
    });
    SetAmount(amount + 1);
    landing.Play();
    popping.Start(Pop());
}

Routine<> AftermathView::Pop() {
    if (shine) shine->Play();
    return FiberAnimation::Animate(0, popCurve, [this](float size) {
        coinTarget->transform.SetLocalScale(size);
        // The number swells half as much as the coin: at size 1.4 it is scaled by 1.2.
        coinLabel->GetTransform().SetLocalScale(Vec3((size + 1) / 2));
    });
}

// ---- The plan, and what happens on the board ----

CoinAftermath::Plan CoinAftermath::MakePlan(const GameBoard& board, const CoinAftermathConfigSettings& settings) {
    Plan plan;
    auto& simulation = board.Simulation();
    // Power pieces already on the board pay without costing a move.
    for (match3::Entity* piece : FindPowerPieces(simulation.World())) {
        plan.powerPieces.push_back(piece->Id());
        plan.coins += settings.GetCoinsForPowerPieceId(piece->Id());
    }

    auto replaceable = match3::LevelSimulationBoosterModifer(simulation).FindReplacableEntities();
    // Taking the first ones of a shuffled list gives random pieces without picking one twice.
    simulation.Random.ShuffleList(replaceable);
    // Negative moves become 0 before the cast, which would otherwise make them a huge number. With
    // 50 replaceable pieces and 12 moves, 12 are replaced.
    const size_t number =
        std::min({replaceable.size(), static_cast<size_t>(std::max(board.MovesLeft(), 0)), mostPiecesToSpawn});
    Lottery<std::string> kinds;
    for (std::string id : {"Rocket", "Bomb", "Magic", "HelperMissile", "Cross"})
        kinds.Add(static_cast<float>(Find(settings.BoostersSettings, id)->LotteryWeightChance), id);
    for (size_t i = 0; i < number; ++i) {
        // If the lottery yields nothing, the move becomes a Rocket and is paid as one.
        const std::string kind = kinds.PickRandomItem().value_or("Rocket");
        // Just noted here; the board itself changes later, in SpawnPowerPieces.
        plan.replacements.emplace_back(replaceable[i], kind);
        plan.powerPieces.push_back(kind);
        plan.coins += settings.GetCoinsForPowerPieceId(kind);
    }
    return plan;
}

void CoinAftermath::Rehearse(const GameBoard& board, const Plan& plan,
                             const std::function<void(match3::Entity&)>& collected) {
    match3::LevelSimulation copy(board.Simulation().Database());
    copy.CopyFrom(board.Simulation());
    match3::LevelSimulationBoosterModifer modifier(copy);
    // The plan points at pieces of the real board, so their counterparts in the copy are found by
    // place. The list is fetched anew each time, as a replacement may change it; a piece without a
    // counterpart is passed over.
    for (auto& [replaced, kind] : plan.replacements) {
        const auto all = modifier.FindReplacableEntities();
        if (const auto same = std::ranges::find(all, PlaceOf(replaced), PlaceOf); same != all.end())
            modifier.ReplaceEntity(**same, kind);
    }
    // Must listen before the blow is executed, or early pieces would be missed.
    const On gone(copy.System<match3::CollectSlotCollectSystem>().EntityCollected, collected);
    if (const auto pieces = FindPowerPieces(copy.World()); !pieces.empty()) PrepareBlow(copy, pieces).Execute();
}

// Each at its moment; of many, several begin in one frame.
Routine<> CoinAftermath::SpawnPowerPieces(GameBoard& board) {
    // Starts are measured from this moment, so late frames don't add up. Seven pieces begin 0.1 s
    // apart, the last after 0.6 s.
    const double began = engine::Clock::Time();
    const int number = static_cast<int>(plan.replacements.size()), moves = board.MovesLeft();
    FiberRunner flights;
    for (int i = 0; auto& [piece, kind] : plan.replacements) {
        while (engine::Clock::Time() < began + spawnDuration * i / number) co_await Frame{};
        ++i;
        // Shares out the whole number even when it exceeds the pieces: 45 moves and 30 pieces show
        // 43 after the first, and 0 at the last.
        board.movesCounter->SetMovesLeft(moves * (number - i) / number);
        flights.Run(SpawnPowerPiece(board, *piece, kind), true);
    }
    while (!flights.IsDone()) co_await Frame{};
}

// A light flies from the number of moves to the piece that it changes.
Routine<> CoinAftermath::SpawnPowerPiece(GameBoard& board, match3::Entity& replaced, std::string kind) {
    if (replaced.IsRemoved()) co_return;  // it has left the board since the level was won
    const auto& visuals = board.VisualLevelSimulation();
    const Vec3 to = visuals.WorldPositionFromLocation(replaced.GetComponent<match3::BoardPosition>()->Position());
    const Object& root = visuals.GetObject();
    auto& effects = match3::EffectPool::Instance();
    const match3::EffectPlace start{board.movesCounter->MovesLabelPosition(), root.layer, root.transform.Scale().x};
    effects.SpawnEffect("AftermathMovesStartEffect", start);
    auto* trail = effects.SpawnEffect("AftermathMovesTrailEffect", start, {.targets = {{to}}});
    // Without such a trail there is nothing to wait for, and the piece changes at once.
    if (const Handle flight = dynamic_cast<match3::AftermathMovesTrailEffect*>(trail)) {
        bool hasArrived = false;
        OnExit cut([&] {  // the player won't wait
            if (!hasArrived && flight) flight->HasInterrupted = true;
        });
        co_await Wait{flight->Duration()};
        hasArrived = true;
    }
    // Checked again, since the piece may have gone while the light was flying.
    if (!replaced.IsRemoved()) match3::LevelSimulationBoosterModifer(board.Simulation()).ReplaceEntity(replaced, kind);
}

void CoinAftermath::BlowPowerPieces(GameBoard& board, AftermathView& view,
                                    const CoinAftermathConfigSettings& settings) {
    auto& simulation = board.Simulation();
    auto& visuals = board.VisualLevelSimulation();
    // Searched on the board rather than taken from the plan, so SpawnPowerPieces must have
    // finished.
    const auto pieces = FindPowerPieces(simulation.World());
    if (pieces.empty()) return;
    // These listeners end with this function, so they hear just the hits that come during Execute.
    std::vector<On> hits;
    auto blow = PrepareBlow(simulation, pieces);
    for (match3::Entity* piece : pieces) {
        const match3::Point point = PlaceOf(piece);
        auto* hittable = piece->GetComponent<match3::Hittable>();
        if (!hittable) continue;
        // Place and id are copied, so that the hit doesn't depend on the piece still being there.
        // Several explosions can hit one piece, but the first alone pays.
        hits.push_back(On(hittable->Hitted, [&, point, isHit = false, id = piece->Id()]() mutable {
            if (std::exchange(isHit, true)) return;
            const Vec3 place = visuals.WorldPositionFromLocation(point);
            const Vec3 from = ui::UICamera::MovePosition(place, visuals.GetObject(), view.GetObject());
            // May run after the view has closed, hence the handle, and the coins are worked out
            // beforehand.
            visuals.EventRunner().Run(
                [shown = Handle<AftermathView>(&view), from, coins = settings.GetCoinsForPowerPieceId(id)] {
                    if (shown) shown->FlyCoins(coins, from, untilCoinsLeave);
                });
        }));
    }
    blow.Execute();
}

// ---- The whole ----

CoinAftermath::CoinAftermath(PlayLevelFactory& playLevels, LevelResults& results, views::IViewPresentation& views,
                             ConfigGetter<CoinAftermathConfig> config)
    : results(results), views(views), config(config) {
    newGame = On(playLevels.NewGameStarted, [this](PlayLevelImplementation& game) {
        // Drops the hooks of the previous game, so that one win isn't paid by two sets.
        hooks.clear();
        hooks.push_back(On(game.LevelWon, [this](PlayLevelImplementation& won) { Settle(won); }));
        hooks.push_back(game.LevelCompleted.Register([this](PlayLevelImplementation& won) { return Run(won); }));
    });
}

void CoinAftermath::Settle(PlayLevelImplementation& game) {
    const bool isHard = game.Level.Difficulty() >= match3::LevelDifficulty::Hard;
    // A copy, so the show pays by the same values as the sum.
    settings = isHard ? config->HardLevelSettings : config->RegularLevelSettings;
    settings.BaseCoinsAmount = std::clamp(settings.BaseCoinsAmount, 0, mostCoins);
    plan = MakePlan(*game.Board(), settings);
    // With a base of 50, two pieces worth 3 and one worth 2, this is 58.
    coinsToReceive = settings.BaseCoinsAmount + plan.coins;
    Planned.Raise(plan);
    results.LevelWon(coinsToReceive);
}

Routine<> CoinAftermath::Show(AftermathView& view, GameBoard& board) {
    co_await view.AnimateBannerIn();
    // Before the words dissolve, since their coins fly to the counter.
    view.ShowCounter(*board.goals);
    view.skipHint->SetActive(true);
    co_await Wait{0.3f};
    co_await view.DissolveWords(settings.BaseCoinsAmount);
    co_await view.AnimateBannerOut();
    co_await SpawnPowerPieces(board);
    BlowPowerPieces(board, view, settings);
    while (!board.VisualLevelSimulation().IsAtRest() || view.AreCoinsFlying()) co_await Frame{};
}

// Where the power pieces are, or were to be.
std::vector<Vec3> CoinAftermath::CoinPlaces(GameBoard& board, AftermathView& view) const {
    std::vector<Vec3> places;
    const auto add = [&](match3::Entity& piece) {
        const Vec3 place = board.VisualLevelSimulation().WorldPositionFromLocation(
            piece.GetComponent<match3::BoardPosition>()->Position());
        places.push_back(ui::UICamera::MovePosition(place, board.GetObject(), view.GetObject()));
    };
    for (match3::Entity* piece : FindPowerPieces(board.Simulation().World())) add(*piece);
    for (auto& [piece, kind] : plan.replacements)
        if (!piece->IsRemoved()) add(*piece);
    // FlyRemainingCoins needs at least one place, even on a board with no such pieces left.
    if (places.empty()) places.push_back(view.GetObject().transform.Position());
    return places;
}

Routine<> CoinAftermath::Run(PlayLevelImplementation& game) {
    AftermathStarted.Raise();
    audio::Sounds::Play("Win");
    GameBoard& board = *game.Board();
    auto& view = Create<AftermathView>("Aftermath/AftermathView");
    view.Initialize();
    views.ShowView(view);
    views::ScopedView closed(&view);
    // Restores normal speed however this routine ends.
    OnExit speed([] { engine::Clock::SetTimeScale(1); });
    bool isSkipped = false;
    On skip{view.SkipClicked, [&] {
                if (std::exchange(isSkipped, true)) return;
                engine::Clock::SetTimeScale(1.65f);
                view.skipHint->SetActive(false);
                board.SkipVisualEndState = true;
            }};

    // Ends when Show is done or as soon as the player skips; then the guards inside Show's
    // routines clean up.
    co_await FiberHelper::RunWhile(Show(view, board), [&isSkipped] { return !isSkipped; });
    if (isSkipped) {
        view.ShowCounter(*board.goals);
        if (!plan.replacements.empty()) board.movesCounter->SetMovesLeft(0);
        view.FlyRemainingCoins(coinsToReceive, CoinPlaces(board, view));
        co_await view.AnimateBannerOut();
        while (view.AreCoinsFlying()) co_await Frame{};
    }
    // Makes the number exact even if some coins never flew, such as those of a piece that left the
    // board before the blow.
    view.SetAmount(coinsToReceive);
    view.skipHint->SetActive(false);
    if (!isSkipped) co_await Wait{0.6f};
}

}  // namespace levelplay
