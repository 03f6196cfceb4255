/*
 * Writes a merge board out as text and plays it by fixed preferences, so that weeks of visits can
 * be run and measured. PlayStep makes one move at a time: it asks the Choose functions for a
 * candidate and hands it to the game as ordinary input. PlayLife repeats PlayStep over many
 * visits, with one PlainWorld as clock, purse and store. The board reaches the next visit only
 * through world.saved, so a visit has to save before the next game is built.
 */
#include "game/mergeboard/Headless.h"

#include "engine/base/Durations.h"
#include "engine/base/Files.h"

namespace mergeboard {

std::set<std::string> AuthoredPictures() {
    std::set<std::string> pictures;
    // Only the last extension goes: "a.b.png" becomes "a.b". A name without a dot stays whole,
    // because rfind then gives npos.
    for (auto& file : engine::Files::List("assets/resources/Atlases/Merge.atlas"))
        pictures.insert(file.substr(0, file.rfind('.')));
    return pictures;
}

std::string ToText(const MergeGame& game) {
    const Board& board = game.GetBoard();
    std::string text;
    // The highest y comes first, as y grows upward and text is read downward.
    for (int y = board.Rows() - 1; y >= 0; --y) {
        for (int x = 0; x < board.Columns(); ++x) {
            std::string word;
            if (board.Get({x, y}, Layer::Attachments)) word += '#';
            if (auto top = board.Get({x, y}, Layer::Top)) word += top->Bubble ? 'o' : '%';
            auto piece = board.Get({x, y});
            // Null gives no word at all, while a piece with the Empty role gives a dot. The marks
            // of covers stand in front, as in "#%Shed".
            word += !piece ? "" : piece->Is(PieceRole::Empty) ? "." : piece->Id();
            text += fmt::format("{:<10}", word);
        }
        // In a blank row the search stops at the previous line break, which stays. In a blank
        // first row it gives npos, and npos + 1 is 0, so all blanks go.
        text.erase(text.find_last_not_of(' ') + 1);
        text += '\n';
    }
    return text;
}

namespace {

// How much of each chain the current goals still ask for, in pieces of its first step.
std::map<const std::vector<PieceDefinition>*, int> WantedChains(const MergeGame& game) {
    // The keys are addresses of chains, so a lookup works only with the reference that MergeSet
    // gives for the same chain.
    std::map<const std::vector<PieceDefinition>*, int> wanted;
    for (auto* objective : game.GetObjectives().Current()) {
        for (auto& goal : objective->Goals) {
            const int missing = goal.Amount - game.GetBoard().CountUncovered(goal.Piece);
            // Each level takes two pieces of the one below, so three missing pieces of level 4
            // count as 3 << 3 = 24 of level 1.
            if (missing > 0)
                wanted[&game.Pieces().MergeSet(goal.Piece)] += missing << (game.Pieces().PieceLevel(goal.Piece) - 1);
        }
    }
    return wanted;
}

bool IsSpare(const MergeGame& game, const Piece& piece) {  // it isn't one of those that a goal asks for
    int wanted = 0;
    for (auto* objective : game.GetObjectives().Current())
        for (auto& goal : objective->Goals)
            if (goal.Piece == piece.Id()) wanted += goal.Amount;
    // Amounts add up over all goals. If two goals ask for 2 and 1 of a piece, three uncovered ones
    // are all kept; with a fourth, each of them passes as spare.
    return wanted == 0 || game.GetBoard().CountUncovered(piece.Id()) > wanted;
}

// The best pair: what frees a web, then what opens crates, then the lowest.
std::optional<MergeInputInfo> ChooseMerge(const MergeGame& game) {
    const Board& board = game.GetBoard();
    std::map<std::string, std::vector<PiecePtr>> same;
    for (auto& piece : board.Pieces())
        if (game.IsAvailableForMerge(*piece)) same[piece->Id()].push_back(piece);
    std::optional<MergeInputInfo> best;
    int bestValue = 0;
    for (auto& [id, group] : same) {
        for (auto& from : group) {
            if (!game.CanMove(*from)) continue;
            for (auto& to : group) {
                const bool isWebbed = board.IsCovered(to->At);
                // A webbed target needn't be spare, since goals count only uncovered pieces. The
                // moved piece always must be.
                if (from == to || !IsSpare(game, *from) || (!isWebbed && !IsSpare(game, *to))) continue;
                int crates = 0;
                for (int x = -1; x <= 1; ++x)
                    for (int y = -1; y <= 1; ++y)
                        crates += board.Get(to->At + Coord{x, y}, Layer::Attachments) != nullptr;
                // A webbed target of level 3 beside one crate gives 100 + 50 + 10 - 3 = 157, a
                // free one of level 1 without crates 99. The 100 keeps pairs of high level above
                // the initial 0.
                const int value = 100 + isWebbed * 50 + crates * 10 - game.Pieces().PieceLevel(id);
                // Of equal values the first stays, so the order of ids decides, then that of the
                // board.
                if (value <= bestValue) continue;
                bestValue = value;
                best = MergeInputInfo{from->At, to->At, true};
            }
        }
    }
    return best;
}

std::optional<MergeInputInfo> ChooseFood(const MergeGame& game) {
    for (auto& consumer : game.GetBoard().Pieces()) {
        auto* state = consumer->Consumer();
        if (!state || state->WasMaxLevelReached || game.GetBoard().IsCovered(consumer->At)) continue;
        for (auto& food : consumer->Definition->Eats) {
            // The list repeats an id for each piece eaten: with two entries and an Amount of 3,
            // one more is welcome.
            if (std::ranges::count(state->ConsumedPiecesIds, food.Piece) >= food.Amount) continue;
            for (auto& piece : game.GetBoard().Pieces())
                if (piece->Id() == food.Piece && game.CanMove(*piece) && IsSpare(game, *piece))
                    return MergeInputInfo{piece->At, consumer->At, true};
        }
    }
    return std::nullopt;
}

int CountFree(const Board& board) {
    return static_cast<int>(std::ranges::count_if(board.Cells(), [&](Coord at) { return board.IsEmpty(at); }));
}

// Gifts first, then whoever makes what is wanted most.
PiecePtr ChooseSpawner(MergeGame& game) {
    const auto wanted = WantedChains(game);
    PiecePtr best;
    // Below zero, so that a spawner which nobody asks for is still taken when there is no better
    // one.
    int bestValue = -1;
    for (auto& piece : game.GetBoard().Pieces()) {
        if (game.GetBoard().IsCovered(piece->At) || !game.CanSpawn(*piece)) continue;
        if (piece->Definition->Cost > game.World().CurrentEnergy() && !piece->Is(PieceRole::RewardBox)) continue;
        int value = 0;
        if (piece->Is(PieceRole::RewardBox) || piece->Definition->IsFinite) {
            value = 1 << 20;
        } else {
            // Only the first entry of Spawns decides what a maker is good for, so that list must
            // not be empty here.
            const auto found = wanted.find(&game.Pieces().MergeSet(piece->Definition->Spawns.front().Piece));
            if (found != wanted.end()) value = found->second;
        }
        // The sheep gives wool only for what shed and tree have made.
        if (value == 0 && (piece->Id() == "Shed" || piece->Id() == "Orchard"))
            for (auto& [chain, amount] : wanted)
                if (!chain->empty() && chain->front().Id == "Wool1") value = 1;
        if (value <= bestValue) continue;
        bestValue = value;
        best = piece;
    }
    return best;
}

PiecePtr ChooseToSell(const MergeGame& game) {
    const auto wanted = WantedChains(game);
    PiecePtr best;
    std::pair<bool, int> bestValue;
    for (auto& piece : game.GetBoard().Pieces()) {
        if (!game.CanBeSold(*piece) || !IsSpare(game, *piece)) continue;
        // False sorts before true: a level 5 piece of an unwanted chain is sold before a level 1
        // piece of a wanted one.
        const std::pair value(wanted.contains(&game.Pieces().MergeSet(piece->Id())),
                              game.Pieces().PieceLevel(piece->Id()));
        // Without the test of best nothing would ever be chosen, as bestValue starts at (false,
        // 0), the lowest value.
        if (best && value >= bestValue) continue;
        best = piece;
        bestValue = value;
    }
    return best;
}

}  // namespace

bool PlayStep(MergeGame& game) {
    // The step ends with the first completed objective, so the loop doesn't go on over a list that
    // has changed meanwhile.
    for (auto* objective : game.GetObjectives().Current())
        if (game.CompleteObjective(*objective)) return true;
    // The first move found is final: if the game refuses it, the step is false and nothing below
    // is tried.
    if (auto merge = ChooseMerge(game)) return game.HandleInput(*merge).Type == MergeInputResultType::Merge;
    if (auto food = ChooseFood(game)) return game.HandleInput(*food).Type == MergeInputResultType::Consume;
    const PiecePtr spawner = ChooseSpawner(game);
    if (!spawner) return false;
    // Selling is a whole step. The spawner gets its tap in a later call, when there is room.
    if (CountFree(game.GetBoard()) == 0) {
        const PiecePtr spare = ChooseToSell(game);
        if (!spare) return false;
        game.Select(spare);
        return game.DestroySelectedPiece();
    }
    game.Select(spawner);
    return game.HandleInput({spawner->At, spawner->At}).Type == MergeInputResultType::Spawn;
}

MergeInputInfo AnyInput(const MergeGame& game, IRandom& random) {
    const Board& board = game.GetBoard();
    // Both ranges reach past the edges, so places outside the board come up too.
    auto any = [&] { return Coord{random.Range(-1, board.Columns() + 1), random.Range(-1, board.Rows() + 1)}; };
    const Coord from = any();
    if (random.Range(0, 3) == 0) return {from, from, random.Range(0, 4) == 0};
    return {from, any(), true};
}

PlayerLife PlayLife(const MergeContent& content, const PlayerHabits& habits, int seed, PlainWorld* after) {
    PlainWorld world;
    PlayerLife life;
    world.energy = 0;
    world.saved = content.Level;
    const DateTime start = world.now;
    for (int day = 0; day < habits.days; ++day) {
        for (int visit = 0; visit < habits.visits; ++visit) {
            world.now = start.AddDays(day).AddSeconds(visit * 5 * 3600);
            // With the default habits an empty purse becomes 50 + 50 / 4 = 62. Whoever has 70 left
            // keeps them and gets 82.
            world.energy = std::max(world.energy, habits.energyAVisit) + habits.energyOfLevels / habits.visits;
            // Each visit has its own seed, and the same life can be repeated: seed 3, day 2, visit
            // 1 give 3021.
            MergeGame game(content.Pieces, content.Objectives, world.saved, world, seed * 1000 + day * 10 + visit);
            // Goals are noted at the moment they are reached. The pointer outlives this game, so
            // the definition must live as long as the result.
            On reached{game.GetObjectives().ObjectiveCompleted, [&](const ObjectiveDefinition& goal) {
                           life.goals.push_back({&goal, world.energySpent, game.BasicData().PhotoAlbumCurrency,
                                                 static_cast<float>((world.now - start) / oneDay)});
                       }};
            const int coins = world.coins;
            const size_t goals = life.goals.size();
            // An hour at most: what rests is full again after a while.
            for (int idle = 0; idle < 30;) {
                game.Tick(1);
                world.now = world.now.AddSeconds(2);
                if (PlayStep(game)) {
                    idle = 0;
                } else {
                    ++idle;
                    world.now = world.now.AddSeconds(30);
                }
            }
            life.sold += world.coins - coins;
            life.fullVisits += world.energy > 0;
            life.emptyVisits += life.goals.size() == goals;
            game.SaveImmediately();
            int covers = 0;
            for (auto& piece : game.GetBoard().Pieces()) {
                covers += piece->Is(PieceRole::Crate) || piece->Is(PieceRole::Web);
                const bool makes = piece->Definition->IsSpawner() && !piece->Definition->IsFinite;
                // emplace leaves an existing entry alone, so the first day stays.
                if (makes && !game.GetBoard().IsCovered(piece->At))
                    life.makers.emplace(piece->Id(), static_cast<float>((world.now - start) / oneDay));
            }
            // One entry a day, after its last visit. Goals, energy and film are totals since the
            // start, not those of the day.
            if (visit == habits.visits - 1)
                life.days.push_back({static_cast<int>(life.goals.size()), world.energySpent,
                                     game.BasicData().PhotoAlbumCurrency, covers});
        }
    }
    if (after) *after = std::move(world);
    return life;
}

}  // namespace mergeboard
