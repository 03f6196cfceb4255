/*
 * Turns one gesture into one change of the board and keeps everything on it that depends on the
 * clock. HandleInput looks up the two pieces, Handle picks the first case that fits and may pass
 * it to TryConsume, TryMerge or TrySpawn, and HandleInput then saves and raises the event. Tick
 * ends waits, bursts bubbles and writes changes that were put off. The selected piece, the sold
 * piece and the pauses live only in memory, while the board and the basic data go into each save.
 * Objectives works on the same basic data, so goals are saved with the board.
 */
#include "game/mergeboard/MergeGame.h"

#include "engine/base/Collections.h"
#include "game/foundation/Logging.h"

namespace mergeboard {

using Type = MergeInputResultType;

// ---- Beginning ----

static std::shared_ptr<MergeLevelBasicData> OwnBasicData(const LevelData& level) {
    // Play changes this data, so it works on a copy of its own and the loaded level stays as it
    // was; Save puts a fresh copy back.
    auto* saved = level.GetData<MergeLevelBasicData>("mb");
    return saved ? std::make_shared<MergeLevelBasicData>(*saved) : std::make_shared<MergeLevelBasicData>();
}

// What is drawn on a board with a seed begins with the same numbers, so that each visit to it goes the same way.
static int SeedOf(const LevelData& level, int otherwise) { return level.Seed >= 0 ? level.Seed : otherwise; }

static bool HasEatenEnough(const Piece& piece) {
    const auto* consumer = piece.Consumer();
    return consumer && static_cast<int>(consumer->ConsumedPiecesIds.size()) >= piece.Definition->GetTotalPieceCount();
}

// The members are built in the order in which the header declares them: the level has to be there
// before the basic data and the board are read from it, and both of these before the objectives
// that refer to them.
MergeGame::MergeGame(const PieceSet& pieces, const ObjectivesDefinitions& definitions, LevelData given,
                     IMergeWorld& world, int seed)
    : pieces(pieces),
      world(world),
      level(std::move(given)),
      basic(OwnBasicData(level)),
      board(pieces, level.BoardData),
      random(SeedOf(level, seed)),
      bubbleRandom(seed),  // whether one comes is luck at each visit
      objectives(definitions, board, *basic, SeedOf(level, seed)) {
    // The board has loaded its pieces before anyone listens, so this hears only of later ones; the
    // loop below notes the pieces that are there already.
    added = On(board.PieceAdded, [this](const PiecePtr& piece) { NoteKnownPiece(*piece); });
    // A piece that goes must leave neither a pause nor a selection behind. If it was a cover, the
    // piece below may now become known.
    removed = On(board.PieceRemoved, [this](const PiecePtr& piece) {
        paused.erase(piece->Number);
        if (!piece->IsMain()) {
            if (auto below = board.Get(piece->At)) NoteKnownPiece(*below);
        }
        if (piece == selected) Select(nullptr);
    });
    // The order counts: every cell needs a main piece before UncoverWhatCanNotMerge asks for its
    // id, and rewards are sorted before RestoreMissingPieces puts more at their end.
    FillFreeCells(level.GetData<MergeBoardSpawningConfiguration>("MergeBoardSpawnC"));
    for (auto& piece : board.Pieces()) NoteKnownPiece(*piece);
    LeaveUnknownRewards();
    UncoverWhatCanNotMerge();
    RestoreMissingPieces();
    // The old flag is exchanged so that a consumer is opened only once. A wait of 0 seconds merely
    // sets its spawn count back, so it can spawn at once.
    for (auto& piece : board.Pieces())  // it may want less since an update
        if (HasEatenEnough(*piece) && !std::exchange(piece->Consumer()->WasMaxLevelReached, true)) EnterWait(*piece, 0);
}

// Planned pieces belong to a column, and their y only says which comes first. With two planned for
// x = 2, at y = 5 and y = 3, the first free cell of that column gets the one with y = 3.
void MergeGame::FillFreeCells(const MergeBoardSpawningConfiguration* configuration) {
    auto planned = configuration ? configuration->PreDeterminedPieces : std::vector<PieceData>();
    std::ranges::stable_sort(planned, {}, &PieceData::y);
    for (Coord at : board.Cells()) {
        while (!board.Get(at)) {
            const auto next = std::ranges::find(planned, at.x, &PieceData::x);
            if (next == planned.end()) {
                board.Create(PieceDefinition::EmptyPiece, at);
                break;
            }
            // An entry is used up even if nothing came of it. The loop then tries the next one of
            // the column, until the cell is filled or an empty piece ends the search.
            board.Create(next->id, at, next->states);  // nothing, if there is no such piece
            planned.erase(next);
        }
    }
}

// A web over such a piece could never be merged away.
void MergeGame::UncoverWhatCanNotMerge() {
    // Bubbles lie on the same layer as webs, so the role has to be asked too.
    for (Coord at : board.Cells()) {
        auto web = board.Get(at, Layer::Top);
        if (web && web->Is(PieceRole::Web) && !pieces.MergeResult(board.Get(at)->Id())) board.Remove(web);
    }
}

// A piece that a goal has paid and that nothing can make again comes back if it has got lost.
void MergeGame::RestoreMissingPieces() {
    // Each id is gathered once: if two goals have paid the same piece and none is left, one comes
    // back, and if one is still on the board or in the box, none does.
    std::vector<std::string> missing;
    auto& waiting = world.RewardedPieces();
    for (auto& objective : basic->CompletedObjectives.TrackedCompletedObjectives) {
        const std::string& id = objective.MergeBoardPieceReward;
        const auto* piece = pieces.Find(id);
        if (!piece || pieces.HasSet(id) || piece->IsFinite) continue;
        const bool isThere = Contains(missing, id) || Contains(waiting, id) ||
                             std::ranges::any_of(board.Pieces(), [&](auto& other) { return other->Id() == id; });
        if (!isThere) missing.push_back(id);
    }
    if (missing.empty()) return;
    Log::Debug("MergeBoard", "Restored {} missing pieces!", missing.size());
    // The box is emptied from the end, so these are the next to come out.
    waiting.insert(waiting.end(), missing.begin(), missing.end());
    Save(true);
}

// There has to be something below a crate or a web.
static bool CanLieFree(const PieceSet& pieces, const std::string& id) {
    const auto* piece = pieces.Find(id);
    return piece && !piece->IsCover();
}

// Another phone with a newer game may have won them. They are still his there: here they lie below all others.
void MergeGame::LeaveUnknownRewards() {
    // Both groups keep their own order: with an unknown b, the list a, b, c becomes b, a, c, and c
    // is still the first to come out.
    std::ranges::stable_partition(world.RewardedPieces(), [&](auto& id) { return !CanLieFree(pieces, id); });
}

int MergeGame::GiftsInBox() const {
    return static_cast<int>(
        std::ranges::count_if(world.RewardedPieces(), [&](auto& id) { return CanLieFree(pieces, id); }));
}

// A crate keeps its secret.
void MergeGame::NoteKnownPiece(const Piece& piece) {
    // Only the attachment layer hides a piece. One below a web or in a bubble can be seen, and is
    // noted.
    if (piece.IsMain() && board.Get(piece.At, Layer::Attachments)) return;
    basic->KnownPieces.Add(piece.Id());
}

// ---- Input ----

MergeInputResult MergeGame::HandleInput(const MergeInputInfo& info) {
    // Without a piece to start from, the type stays None, and nothing is saved or raised.
    Result result;
    result.Info = info;
    result.FromPiece = board.Get(info.From);
    result.ToPiece = board.Get(info.To);
    if (!result.FromPiece) return result;
    Handle(result);
    // While a lesson restricts input, a drag that fails is reported only to the caller: listeners
    // hear nothing.
    if (result.Type == Type::Return && onlyInput && !info.SingleCellClick()) {  // as if it had never left
        result.Info = {info.From, info.From};
        return result;
    }

    // What also changes energy, rewards or the free bubble has to be written at once. A plain
    // merge or a swap touches only the board and can wait for Tick.
    switch (result.Type) {
        case Type::Spawn:
        case Type::Consume:
            Save(true);
            break;
        case Type::Merge:
            Save(result.Bubble != nullptr);
            break;
        case Type::Swap:
            Save(false);
            break;
        default:
            break;
    }
    HandledInput.Raise(result);
    return result;
}

// The first of these that fits decides.
void MergeGame::Handle(Result& result) {
    const auto& [from, to, isDrag] = result.Info;
    const bool isTap = result.Info.SingleCellClick();
    auto allowed = [&](Type type) { return !onlyInput || *onlyInput == type; };
    auto is = [&](Type type) {
        result.Type = type;
        return true;
    };
    if (!result.ToPiece) {
        is(Type::OutOfBounds);
    } else if (isTap && board.IsCovered(to)) {
        // A tap with isDrag set is a piece that was lifted and dropped on its own cell, so it has
        // to go back; a mere tap only clicks.
        if (!allowed(Type::Select)) return void(is(isDrag ? Type::Return : Type::Click));
        Select(result.ToPiece);
        is(Type::SelectedCoveredPiece);
    } else if (result.FromPiece->Is(PieceRole::Empty)) {
        // This comes after the covered cells, so an empty piece below a cover can still be
        // selected.
        is(Type::None);
    } else if (isTap && !isDrag && result.ToPiece != selected && allowed(Type::Select)) {
        // The first tap selects, and only a tap on the selected piece gets as far as spawning. If
        // a lesson allows Spawn alone, this case is passed over and the first tap spawns.
        Select(result.ToPiece);
        is(Type::Select);
    } else if (isTap && !isDrag) {
        if (!allowed(Type::Spawn) || !TrySpawn(result)) is(Type::Click);
    } else if (isTap || !CanMove(*result.FromPiece)) {
        is(Type::Return);
    } else if (allowed(Type::Consume) && TryConsume(result)) {
    } else if (result.ToPiece->Definition->IsFixed || board.Get(to, Layer::Attachments) ||
               BubbleOver(*result.ToPiece)) {
        // Feeding is tried before this, so a fixed consumer can still be fed. A web is not refused
        // here, because merging into the piece below it is the way to take it off.
        is(Type::Invalid);
    } else if (allowed(Type::Merge) && TryMerge(result)) {
    } else if (board.IsCovered(to)) {
        is(Type::Invalid);
    } else if (!allowed(Type::Swap)) {
        is(Type::Return);
    } else {
        // A free cell holds an empty piece, so moving a piece there is a swap as well.
        board.SwapMainPieces(from, to);
        is(Type::Swap);
    }
}

bool MergeGame::TryMerge(Result& result) {
    const auto &from = result.FromPiece, &to = result.ToPiece;
    // Equal ids are not enough: the last piece of a chain has no result, and such a pair goes on
    // to be swapped.
    const auto* merged = from->Id() == to->Id() ? pieces.MergeResult(from->Id()) : nullptr;
    if (!merged) return false;
    board.Remove(from);
    // False is passed wherever a new piece is created in the same cell right afterwards.
    board.Remove(to, false);
    result.Made = board.Create(merged->Id, result.Info.To);
    result.Type = Type::Merge;

    auto uncover = [&](Coord at, int layer, PieceRole role) {
        auto cover = board.Get(at, layer);
        if (!cover || !cover->Is(role)) return;
        board.Remove(cover);
        result.Uncovered.push_back(cover);
    };
    // Crates go from the eight cells around the merge. The middle is left out: Handle has already
    // refused a target with an attachment, and there only a web can come off.
    for (int x = -1; x <= 1; ++x)
        for (int y = -1; y <= 1; ++y)
            if (x || y) uncover(result.Info.To + Coord{x, y}, Layer::Attachments, PieceRole::Crate);
    uncover(result.Info.To, Layer::Top, PieceRole::Web);
    Select(result.Made);
    MaybeMakeBubble(result);
    return true;
}

// Its time begins, and it may be a gift.
static void Fill(BubbleRuntimeState& bubble, const PieceDefinition& inside, IMergeWorld& world) {
    bubble.CreationTime = SerializableDateTime::FromDateTime(world.Now());
    bubble.LastWaitTimeDurationInSeconds = inside.BubbleSeconds;
    bubble.ShouldWaitUntilBought = world.TakeFreeBubble();
}

void MergeGame::MaybeMakeBubble(Result& result) {
    auto& played = basic->TutorialsData.PlayedSequences;
    const bool blocked =
        std::ranges::any_of(BubbleRequirements, [&](auto& lesson) { return !Contains(played, lesson); });
    const PieceDefinition& inside = *result.Made->Definition;
    // A chance of 15 lets a draw of 14 through and stops one of 15. While lessons are still to be
    // played, no number is drawn at all.
    if (blocked || inside.BubbleChance <= bubbleRandom.Range(0, 100)) return;
    // The cell is looked for before Fill, so that a full board does not use up the free bubble.
    const auto at = board.NearestEmptyCell(result.Info.To);
    if (!at) return;
    auto state = std::make_shared<BubbleRuntimeState>();
    Fill(*state, inside, world);
    board.Remove(board.Get(*at), false);
    // Two pieces share the cell: a second copy of the merged piece, and above it the bubble that
    // holds the time. Popping the bubble leaves the copy, expiring takes both.
    board.Create(inside.Id, *at);
    result.Bubble = board.Create(PieceDefinition::BubblePiece, *at, {state});
}

bool MergeGame::TryConsume(Result& result) {
    const PiecePtr eaten = result.FromPiece, consumer = result.ToPiece;
    auto* state = consumer->Consumer();
    // False lets Handle go on to merging or swapping. A consumer that wants this kind, but not
    // now, answers for itself below, so the food is not swapped with it.
    if (!state || consumer->Definition->CountPieceToConsume(eaten->Id()) == 0) return false;
    if (!CanEat(*consumer, *eaten)) {
        result.Type = Type::ConsumerCantConsume;
        return true;
    }
    state->ConsumedPiecesIds.push_back(eaten->Id());
    board.Remove(eaten);
    // The last bite opens the consumer for spawning, but only after its downtime; EnterWait also
    // sets the spawn count back for the new round.
    if (HasEatenEnough(*consumer)) {
        state->WasMaxLevelReached = true;
        EnterWait(*consumer, consumer->Definition->DowntimeInSeconds);
    }
    Select(consumer);
    result.Type = Type::Consume;
    return true;
}

bool MergeGame::TrySpawn(Result& result) {
    const PiecePtr spawner = result.FromPiece;
    const PieceDefinition& definition = *spawner->Definition;
    auto& waiting = world.RewardedPieces();
    const bool isBox = spawner->Is(PieceRole::RewardBox);
    if (!isBox && !spawner->Spawner) return false;

    // Every check comes before the first change, so a refusal costs nothing. Energy is asked
    // first: a waiting spawner that is also too dear reports the missing energy.
    if (!isBox && world.CurrentEnergy() < definition.Cost) {
        result.Type = Type::NoEnergyForSpawn;
        return true;
    }
    if (!CanSpawn(*spawner)) {
        result.Type = Type::SpawnerCantSpawn;
        return true;
    }
    const auto at = board.NearestEmptyCell(spawner->At);
    if (!at) {
        result.Type = Type::NoRoomForSpawn;
        return true;
    }
    // CanSpawn has made sure that the box holds a gift that can be placed, so the list is not
    // empty. PickSpawn uses up a random number and the forced piece, and therefore comes after the
    // checks.
    const std::string id = isBox ? waiting.back() : PickSpawn(definition);
    // The last gift can still be an unknown one if it was added since the last Tick; the next Tick
    // moves it down.
    if (!CanLieFree(pieces, id)) {  // nothing is paid for nothing
        result.Type = Type::SpawnerCantSpawn;
        return true;
    }
    board.Remove(board.Get(*at), false);
    result.Made = board.Create(id, *at);
    result.Type = Type::Spawn;
    if (isBox) {
        waiting.pop_back();
        return true;
    }
    world.UseEnergy(definition.Cost);
    // With MaxSpawns at 3, the first two spawns end here and the third goes on to use up the
    // spawner.
    if (++spawner->Spawner->SpawnCount < definition.MaxSpawns) return true;
    if (definition.IsFinite) {
        board.Remove(spawner);
        // A fresh state has eaten nothing, so CanSpawn refuses until it is full again. The spawn
        // count stays as it is until EnterWait clears it then.
        result.WasSpawnerDestroyed = true;
    } else if (auto* consumer = spawner->Consumer()) {  // hungry again
        *consumer = {};
    } else {
        EnterWait(*spawner, definition.DowntimeInSeconds);
    }
    return true;
}

std::string MergeGame::PickSpawn(const PieceDefinition& spawner) {
    float total = 0;
    for (auto& spawn : spawner.Spawns) total += spawn.Chance;
    float drawn = random.RangeFloat(0, 1);  // also when a lesson has decided, so that the next ones stay the same
    if (!forcedPiece.empty()) return std::exchange(forcedPiece, {});
    // Chances are weights. With 1 and 3 the shares are 0.25 and 0.75: a draw of 0.6 passes the
    // first, leaves 0.35 and takes the second.
    for (auto& spawn : spawner.Spawns) {
        const float chance = spawn.Chance / total;
        if (drawn <= chance) return spawn.Piece;
        drawn -= chance;
    }
    // Rounding can leave a tiny rest after the last share, which then counts as the last piece.
    return spawner.Spawns.back().Piece;
}

// ---- Time ----

void MergeGame::Tick(float seconds) {
    // The world can add rewards at any time, so they are sorted again at each tick.
    LeaveUnknownRewards();
    // The loop runs over a copy, because bursting bubbles and those who listen to the events may
    // change the board meanwhile.
    const std::vector<PiecePtr> all = board.Pieces();
    for (auto& piece : all) {
        if (piece->Bubble && !piece->Bubble->CreationTime) {  // the level has put it there
            Fill(*piece->Bubble, *board.Get(piece->At)->Definition, world);
            Save(false);
        }
        auto* start = piece->Bubble    ? &piece->Bubble->CreationTime
                      : piece->Spawner ? &piece->Spawner->LastWaitStartDateTime
                                       : nullptr;
        // The phone's clock was ahead when it began: then it begins now.
        if (start && *start && (*start)->ToDateTime() > world.Now()) {
            *start = SerializableDateTime::FromDateTime(world.Now());
            Save(false);
        }
        // WasWaiting tells a wait that has just run out from a spawner that was idle all along, so
        // WaitEnded is raised once for each wait.
        if (piece->Spawner && piece->Spawner->WasWaiting && !IsWaiting(*piece)) LeaveWait(piece);
        if (piece->Bubble && GetRemainingWaitTime(*piece) <= 0) ExpireBubble(piece);
    }
    sinceWriting += std::max(seconds, 0.0f);
    // The time runs from the last immediate save, not from the change. After a quiet while a swap
    // is written at the next tick; many in a row are written about twice a second.
    if (needsWriting && sinceWriting > 0.5f) Save(true);
}

float MergeGame::GetTotalWaitTime(const Piece& piece) const {
    if (piece.Bubble) return static_cast<float>(std::max(piece.Bubble->LastWaitTimeDurationInSeconds, 0));
    if (!piece.Spawner || !piece.Spawner->LastWaitStartDateTime) return 0;
    return static_cast<float>(std::max(piece.Spawner->LastWaitTimeDurationInSeconds, 0));
}

float MergeGame::GetRemainingWaitTime(const Piece& piece) const {
    const auto& start = piece.Bubble    ? piece.Bubble->CreationTime
                        : piece.Spawner ? piece.Spawner->LastWaitStartDateTime
                                        : std::nullopt;
    const float total = GetTotalWaitTime(piece);
    // At least one second is always left, so Tick never bursts a bubble that waits to be bought.
    if (piece.Bubble && piece.Bubble->ShouldWaitUntilBought) return std::max(total, 1.0f);
    if (!start) return 0;
    const auto pause = paused.find(piece.Number);
    const DateTime now = pause == paused.end() ? world.Now() : pause->second;
    const float left = total - static_cast<float>(now - start->ToDateTime());
    // A pause stops the clock at its beginning: of 60 seconds, paused after 45, there stay 15
    // however long it lasts. At least 1 is left so that nothing ends meanwhile. After Unpause the
    // real time counts again, and the wait may be over at once.
    return std::max(left, pause == paused.end() ? 0.0f : 1.0f);
}

void MergeGame::EnterWait(Piece& piece, int seconds) {
    auto& state = *piece.Spawner;
    // This comes before the return, because a consumer without downtime needs its count cleared
    // too.
    state.SpawnCount = 0;
    if (seconds <= 0) return;
    state.LastWaitStartDateTime = SerializableDateTime::FromDateTime(world.Now());
    state.LastWaitTimeDurationInSeconds = seconds;
    state.WasWaiting = true;
}

void MergeGame::LeaveWait(const PiecePtr& piece) {
    auto& state = *piece->Spawner;
    state.LastWaitStartDateTime.reset();
    state.LastWaitTimeDurationInSeconds = 0;
    state.WasWaiting = false;
    state.SpawnCount = 0;
    Save(false);
    WaitEnded.Raise(piece);
}

void MergeGame::ExpireBubble(const PiecePtr& bubble) {
    // Listeners are told while the bubble and the piece inside still lie on the board.
    BubbleExpired.Raise(bubble);
    board.Remove(bubble);
    board.Remove(board.Get(bubble->At));
    Save(false);
}

void MergeGame::Pause(const PiecePtr& piece) {
    // The piece and its bubble are paused under their own numbers. Pausing again moves the moment
    // at which the clock stands still.
    for (auto& waiting : {piece, BubbleOver(*piece)})
        if (waiting) paused[waiting->Number] = world.Now();
}
void MergeGame::Unpause(const PiecePtr& piece) {
    for (auto& waiting : {piece, BubbleOver(*piece)})
        if (waiting) paused.erase(waiting->Number);
}

// ---- A piece ----

bool MergeGame::CanBePickedUp(Coord at) const {
    auto piece = board.Get(at);
    // Covered and fixed pieces pass, since they can be selected; whether a drag moves them is for
    // CanMove to say. Scenery on any layer stops it.
    if (!piece || (piece->Is(PieceRole::Empty) && !board.IsCovered(at))) return false;
    for (int layer = 0; layer < Layer::Count; ++layer)
        if (const auto there = board.Get(at, layer); there && there->Definition->IsScenery) return false;
    return !onlyCells || Contains(*onlyCells, at);
}

bool MergeGame::IsAvailableForMerge(const Piece& piece) const {
    // A web is no obstacle: the piece below it can't be moved, but another can be dragged onto it.
    return piece.IsMain() && !piece.Definition->IsFixed && pieces.MergeResult(piece.Id()) &&
           !board.Get(piece.At, Layer::Attachments) && !BubbleOver(piece);
}

bool MergeGame::CanSpawn(const Piece& piece) const {
    if (piece.Is(PieceRole::RewardBox)) return GiftsInBox() > 0;
    if (!piece.Spawner || IsWaiting(piece)) return false;
    auto* consumer = piece.Consumer();
    return !consumer || consumer->WasMaxLevelReached;
}

bool MergeGame::CanEat(const Piece& consumer, const Piece& food) const {
    const auto* state = consumer.Consumer();
    // A consumer that wants two of a kind takes the first and the second, and refuses a third even
    // while it still lacks other kinds.
    return state && !board.IsCovered(consumer.At) && !state->WasMaxLevelReached &&
           std::ranges::count(state->ConsumedPiecesIds, food.Id()) <
               consumer.Definition->CountPieceToConsume(food.Id());
}

PiecePtr MergeGame::BubbleOver(const Piece& piece) const {
    auto top = board.Get(piece.At, Layer::Top);
    return top && top->Bubble ? top : nullptr;
}

// ---- The selected piece ----

void MergeGame::Select(const PiecePtr& piece) {
    // The reference may be to the selected or the sold piece itself, which the next lines change,
    // so it is copied first.
    const PiecePtr next = piece;
    // Selecting another piece gives up the sold one. Selecting nothing does not, or selling would
    // lose it again.
    if (next) destroyed = nullptr;
    if (next == selected) return;
    selected = next;
    SelectedPieceChanged.Raise(next);
}

bool MergeGame::CanBeSold(const Piece& piece) const {
    return !piece.Is(PieceRole::Empty) && !piece.Definition->CanNotBeSold && !board.IsCovered(piece.At);
}

bool MergeGame::DestroySelectedPiece() {
    if (!selected || !CanBeSold(*selected)) return false;
    // Removing the piece clears the selection through the board's event, so it has to be held here
    // to be kept as the sold one.
    const PiecePtr piece = selected;
    board.Remove(piece);
    destroyed = piece;
    world.GiveCoins(1, "PieceDestroyed");
    Save(true);
    return true;
}

PiecePtr MergeGame::RestoreDestroyedPiece() {
    if (!destroyed || !CanRestore()) return nullptr;
    // It is taken out first, so that it can be restored only once.
    const PiecePtr old = std::exchange(destroyed, nullptr);
    board.Remove(board.Get(old->At), false);
    auto piece = board.Create(old->Id(), old->At, old->States());
    world.TryConsumeCoins(1, "PieceRestored");  // who has spent it keeps the piece all the same
    Select(piece);
    Save(true);
    PieceRestored.Raise(piece);
    return piece;
}

std::optional<int> MergeGame::PriceOf(const Piece& piece) const {
    // Nothing means that there is nothing to buy, and 0 that it is free; GiveBought relies on the
    // difference. The bubble is asked first, as it lies on the same layer as a web.
    if (auto bubble = BubbleOver(piece))
        return bubble->Bubble->ShouldWaitUntilBought ? 0 : piece.Definition->BubblePrice;
    if (board.Get(piece.At, Layer::Attachments)) return std::nullopt;
    if (board.Get(piece.At, Layer::Top)) {
        const int cost = piece.Definition->WebCost;
        return cost < 0 ? std::nullopt : std::optional(cost);
    }
    if (!piece.Spawner || !IsWaiting(piece)) return std::nullopt;
    if (world.HasFreeSkip(piece.Definition->Role)) return 0;
    const float seconds = std::nearbyint(GetRemainingWaitTime(piece));
    // Parts of a coin are rounded up: 91 seconds at 0.1 cost 10. The small deduction keeps 90
    // seconds at 9 if the product comes out a hair above it.
    return static_cast<int>(std::ceil(seconds * piece.Definition->SkipCost - 0.001f));
}

bool MergeGame::GiveBought(const PiecePtr& piece) {
    // This is asked again because the wait may have ended or the bubble burst while the player was
    // paying.
    if (!PriceOf(*piece)) return false;
    if (const auto cover = board.Get(piece->At, Layer::Top)) {
        board.Remove(cover);
    } else {
        world.CountSkip(piece->Definition->Role);
        // A pause left behind would hold the spawner's next wait at its old moment, and that wait
        // would not end.
        paused.erase(piece->Number);
        LeaveWait(piece);
    }
    Save(true);
    return true;
}

// ---- Goals and hints ----

bool MergeGame::CompleteObjective(const ObjectiveDefinition& objective) {
    // If the goal can't be completed, nothing is given; otherwise the reward and the board are
    // saved together.
    if (!objectives.Complete(objective)) return false;
    world.GiveReward(objective);
    if (!objective.PieceReward.empty()) world.RewardedPieces().push_back(objective.PieceReward);
    Save(true);
    return true;
}

bool MergeGame::IsAnyMergeAvailable() const {
    std::set<std::string> seen, movable;
    for (auto& piece : board.Pieces()) {
        if (!IsAvailableForMerge(*piece)) continue;
        const bool canMove = CanMove(*piece);
        // One of the two must be movable. Two equal pieces below webs do not count, but a free
        // third one does, whether it comes before or after them.
        if (canMove ? seen.contains(piece->Id()) : movable.contains(piece->Id())) return true;
        seen.insert(piece->Id());
        if (canMove) movable.insert(piece->Id());
    }
    return false;
}

bool MergeGame::IsStuck() const {
    const auto isServable = [this](auto* objective) { return objectives.CanBeCompleted(*objective); };
    const auto isFood = [this](auto& food) {
        return CanMove(*food) && std::ranges::any_of(board.Pieces(), [&](auto& one) { return CanEat(*one, *food); });
    };
    // A single free cell is enough not to be stuck, and is asked first. Spawners need no look
    // here, as they have no room on a full board.
    return std::ranges::none_of(board.Cells(), [this](Coord at) { return board.IsEmpty(at); }) &&
           !IsAnyMergeAvailable() && std::ranges::none_of(objectives.Current(), isServable) &&
           std::ranges::none_of(board.Pieces(), isFood);
}

PiecePtr MergeGame::FindSpawner(const std::string& id) const {
    for (auto& piece : board.Pieces()) {
        if (!id.empty() && piece->Id() != id) continue;
        // CanSpawn does not look at covers, so they are asked separately.
        const bool isOpen = piece->Spawner && !board.IsCovered(piece->At) && CanSpawn(*piece);
        if (isOpen && world.CurrentEnergy() >= piece->Definition->Cost && board.NearestEmptyCell(piece->At))
            return piece;
    }
    return nullptr;
}

// A pair with the selected piece comes first, then pieces that both can be moved, then near ones.
std::optional<MergeMatch> MergeGame::FindHint(const std::string& id) const {
    std::vector<PiecePtr> open;
    // Without an id, pieces that a goal wants are left out, so that no hint merges them away.
    for (auto& piece : board.Pieces())
        if (IsAvailableForMerge(*piece) && (id.empty() ? !objectives.IsWanted(piece->Id()) : piece->Id() == id))
            open.push_back(piece);

    std::optional<MergeMatch> best;
    std::tuple<int, int> bestRank;
    for (size_t i = 0; i < open.size(); ++i) {
        for (size_t j = i + 1; j < open.size(); ++j) {
            const auto &one = open[i], &other = open[j];
            const int movable = CanMove(*one) + CanMove(*other);
            if (one->Id() != other->Id() || movable == 0) continue;
            const bool isSelected = one == selected || other == selected;
            // A pair that can both be moved comes before one with a fixed side, even if the
            // selected piece is in the latter; within each kind, the selected piece decides.
            const int tier = movable == 2 ? (isSelected ? 0 : 1) : isSelected ? 2 : 3;
            const Coord way = one->At - other->At;
            const std::tuple rank(tier, way.x * way.x + way.y * way.y);
            // The squared distance breaks a tie, so a pair 2 across and 1 down counts 5. If that
            // is equal too, the pair found first stays.
            if (best && rank >= bestRank) continue;
            best = CanMove(*one) ? MergeMatch{one, other} : MergeMatch{other, one};
            bestRank = rank;
        }
    }
    return best;
}

void MergeGame::Save(bool immediately) {
    // Either way the world gets the whole level now; a save that is not immediate only leaves a
    // mark for Tick to have it written soon.
    needsWriting = !immediately;
    if (immediately) sinceWriting = 0;
    LevelData saved = level;
    saved.BoardData = board.Save();
    if (auto* planned = saved.GetData<MergeBoardSpawningConfiguration>("MergeBoardSpawnC")) {
        // The list is cleared in a copy, so that the configuration held by the loaded level is not
        // changed.
        auto rest = std::make_shared<MergeBoardSpawningConfiguration>(*planned);
        rest->PreDeterminedPieces.clear();  // have been handed out
        saved.LevelSubDatas["MergeBoardSpawnC"] = rest;
        if (rest->Spawners.empty()) saved.LevelSubDatas.erase("MergeBoardSpawnC");
    }
    // The save gets its own copy, so that play going on can't change what may not be written yet.
    saved.LevelSubDatas["mb"] = std::make_shared<MergeLevelBasicData>(*basic);
    world.Save(std::move(saved), immediately);
}

}  // namespace mergeboard
