/*
 * Looks for mistakes in the authored files and returns them as lines of text with path and line.
 * It works in stages, from raw JSON to decoded pieces and objectives, and then to a whole
 * MergeContent with a trial game on it. A later stage relies on what the earlier ones have made
 * sure of, so the work stops between them once there is a fault. Faults gathers the lines;
 * FindComing and FindMakers work out which pieces can come up, and which givers never run dry.
 */
#include "engine/base/Collections.h"
#include "game/foundation/Mistakes.h"
#include "game/mergeboard/Headless.h"

namespace mergeboard {

using engine::Json;

namespace {

constexpr auto atlas = "Atlases/Merge.atlas";
constexpr int mostWanted = 5;  // of one piece: they are merged of many, and lie on the board side by side

// Goes through both lists of a chain. It reads raw JSON, so that it can serve before anything is
// decoded, and passes the file along for its path in messages.
template <class F> void ForEachPiece(const MergeFiles& files, F use) {
    for (auto& [_, chain] : files.Chains)
        for (auto* list : {"chain", "others"})
            for (auto& piece : chain.Content[list].Items()) use(chain, piece);
}

// Who gives pieces for ever, and gets what he eats from others who do.
std::set<std::string> FindMakers(const MergeContent& content, const std::set<std::string>& coming) {
    std::set<std::string> makers;
    const auto isMade = [&](auto& food) {
        return std::ranges::any_of(content.Pieces.DropsFrom(food.Piece),
                                   [&](auto* maker) { return makers.contains(maker->Id); });
    };
    // Rounds go on until one adds nobody. A lasting spawner that eats nothing gets in at once,
    // since all_of is true for an empty list; one that eats follows when its food has a maker. Two
    // who live only on each other never get in.
    size_t before;
    do {
        before = makers.size();
        // An id added here counts at once for those after it; one that was passed over too early
        // gets its turn in the next round.
        for (auto& id : coming)
            if (auto& piece = content.Pieces.Get(id);
                piece.IsSpawner() && !piece.IsFinite && std::ranges::all_of(piece.Eats, isMade))
                makers.insert(id);
    } while (makers.size() > before);
    return makers;
}

// What lies on the board one day: from the beginning, as thanks for an order, merged, or out of something else.
std::set<std::string> FindComing(const MergeContent& content) {
    std::set<std::string> coming;
    const std::function<void(const std::string&)> add = [&](const std::string& id) {
        // Known ids end the recursion, which would go round for ever where two pieces give each
        // other.
        if (!coming.insert(id).second) return;
        if (const auto* merged = content.Pieces.MergeResult(id)) add(merged->Id);
        // A spawn with a chance of 0 is listed, but doesn't count as coming.
        for (auto& spawn : content.Pieces.Get(id).Spawns)
            if (spawn.Chance > 0) add(spawn.Piece);
    };
    for (auto& piece : content.Level.BoardData.pieces) add(piece.id);
    for (auto& objective : content.Objectives.Objectives)
        if (!objective.PieceReward.empty()) add(objective.PieceReward);
    return coming;
}

struct Faults {
    const MergeFiles& files;
    const std::set<std::string>& pictures;
    std::vector<std::string> lines;

    template <class... A>
    void Add(const MergeFile& file, const Json& at, fmt::format_string<A...> text, A&&... values) {
        const std::string line =
            fmt::format("{}:{}: {}", file.Path, std::max(at.Line(), 1), fmt::format(text, std::forward<A>(values)...));
        // The same fault can be met more than once, as in a row with one unknown piece in two
        // cells; it is told once.
        if (!Contains(lines, line)) lines.push_back(line);
    }

    // Each step believes what those before it have found right.
    void CheckWords();
    void CheckNames();
    void CheckPieces();
    void CheckNumbers(const MergeFile& file, const Json& json, const PieceDefinition& piece);
    void CheckReward(const Json& json, const ObjectiveDefinition& objective);
    void CheckObjectives();
    void CheckBoard(const MergeContent& content);
    void CheckSupply(const MergeContent& content);

private:
    template <class T> void CheckWords(const MergeFile& file);
    void CheckRow(const Json& row, const MergeContent& content);
};

template <class T> void Faults::CheckWords(const MergeFile& file) {
    if (!file.Content.IsObject()) return Add(file, file.Content, "there is no such file, or nothing in it");
    const auto tell = [&](auto& what, auto& at) { Add(file, at, "{}", what); };
    // Files from a newer build may hold words that this one doesn't know, so they go to another
    // function than the game's own.
    foundation::FindDoubles(file.Content, tell);
    (files.MayBeNewer ? foundation::FindMisfits : foundation::FindMistakes)(TypeOf<T>, file.Content, tell);
}

void Faults::CheckWords() {
    for (auto& [_, chain] : files.Chains) CheckWords<PieceChain>(chain);
    CheckWords<ObjectivesDefinitions>(files.Objectives);
    CheckWords<BoardPlan>(files.Board);
}

// Works on raw JSON, because the names have to be right before a MergeContent is built from them.
void Faults::CheckNames() {
    std::set<std::string> ids;
    // A first round over all chains gathers the ids, so that a piece may name another that is
    // written further down or in another file.
    ForEachPiece(files, [&](auto& file, auto& piece) {
        const std::string& id = piece["id"].Text();
        if (id.empty()) Add(file, piece, "a piece needs an 'id'");
        if (!ids.insert(id).second) Add(file, piece, "there is another piece '{}'", id);
    });
    const auto check = [&](const MergeFile& file, const Json& at, const std::string& id) {
        if (!ids.contains(id)) Add(file, at, "there is no piece '{}'", id);
    };
    ForEachPiece(files, [&](auto& file, auto& piece) {
        for (auto* list : {"spawns", "eats"})
            for (auto& other : piece[list].Items()) check(file, other, other["id"].Text());
    });
    for (auto& objective : files.Objectives.Content["objectives"].Items()) {
        for (auto& goal : objective["wants"].Items()) check(files.Objectives, goal, goal["id"].Text());
        if (const Json* gift = objective.Find("piece")) check(files.Objectives, *gift, gift->Text());
    }
    // Each row is read as a board of its own, by the same code that reads the real one, so that
    // the message can point to the row.
    for (auto& row : files.Board.Content["rows"].Items())
        for (auto& piece : BoardPlan{"", {row.Text()}}.ToBoardData().pieces) check(files.Board, row, piece.id);
    // These have to exist even if no file names them, since the code knows them by fixed names. No
    // single line is to blame, so the message goes to the board file as a whole.
    for (auto* needed : {PieceDefinition::EmptyPiece, PieceDefinition::BubblePiece, PieceDefinition::WebPiece,
                         PieceDefinition::CratePiece})
        check(files.Board, files.Board.Content, needed);
}

void Faults::CheckNumbers(const MergeFile& file, const Json& json, const PieceDefinition& piece) {
    // Both limits are allowed values: a bubbleChance of 0 or 100 passes, 101 doesn't.
    const auto check = [&](const char* key, int value, int least, int most = std::numeric_limits<int>::max()) {
        if (value < least || value > most) Add(file, json, "{} can't have {} as its '{}'", piece.Id, value, key);
    };
    check("cost", piece.Cost, 0);
    check("charges", piece.MaxSpawns, 1);
    check("rest", piece.DowntimeInSeconds, 0);
    check("bubbleChance", piece.BubbleChance, 0, 100);
    check("bubblePrice", piece.BubblePrice, 0);
    check("bubbleTime", piece.BubbleSeconds, 1);
    for (auto& food : piece.Eats) check("amount", food.Amount, 1);
}

void Faults::CheckPieces() {
    ForEachPiece(files, [&](auto& file, auto& json) {
        const auto piece = JsonSerializer::FromJson<PieceDefinition>(json);
        float chances = 0;
        for (auto& spawn : piece.Spawns) {
            if (spawn.Chance < 0) Add(file, json, "{} gives {} with a chance below 0", piece.Id, spawn.Piece);
            chances += spawn.Chance;
        }
        // The sum matters, not the number of spawns: with two of them at a chance of 0 a spawner
        // still gives nothing.
        if (piece.IsSpawner() && chances <= 0) Add(file, json, "{} gives nothing: it needs 'spawns'", piece.Id);
        if (!piece.IsSpawner() && !piece.Spawns.empty())
            Add(file, json, "{} gives nothing: it needs the 'role' Spawner or Consumer", piece.Id);
        if (piece.Name.empty() && piece.Role != PieceRole::Empty) Add(file, json, "{} needs a 'name'", piece.Id);
        CheckNumbers(file, json, piece);
        const size_t kinds = piece.Eats.size();
        if (piece.Role == PieceRole::Consumer && (kinds < 1 || kinds > 2))
            Add(file, json, "{} eats {} kinds of pieces, and not one or two", piece.Id, kinds);
        // With the icon 'Hive', a RewardBox or a spawner that isn't finite needs both 'Hive' and
        // 'HiveLow'; another piece needs 'Hive' alone.
        const bool canBeEmpty = piece.Role == PieceRole::RewardBox || (piece.IsSpawner() && !piece.IsFinite);
        for (const std::string& picture : {piece.Icon(), piece.Icon() + "Low"})
            if ((picture == piece.Icon() || canBeEmpty) && !pictures.contains(picture))
                Add(file, json, "{} has no picture '{}' in {}", piece.Id, picture, atlas);
    });
}

// A newer build may have good reasons to pay more than anybody did before.
void Faults::CheckReward(const Json& json, const ObjectiveDefinition& objective) {
    if (std::min({objective.EnergyReward, objective.CurrencyReward, objective.PhotoAlbumReward}) < 0)
        Add(files.Objectives, json, "{} pays less than nothing", objective.Person);
    if (files.MayBeNewer) return;
    if (std::max({objective.EnergyReward, objective.CurrencyReward, objective.PhotoAlbumReward,
                  objective.SeasonReward}) == 0 &&
        objective.PieceReward.empty())
        Add(files.Objectives, json, "{} pays nothing", objective.Person);
    // An amount equal to the limit is fine: 100 energy passes, 101 is told.
    const auto check = [&](const char* key, int paid, int most) {
        if (paid > most) Add(files.Objectives, json, "{} pays {} '{}': {} at most", objective.Person, paid, key, most);
    };
    check("energy", objective.EnergyReward, 100);
    check("currency", objective.CurrencyReward, 50);
    check("album", objective.PhotoAlbumReward, 300);
    check("season", objective.SeasonReward, 50);
}

void Faults::CheckObjectives() {
    const MergeFile& file = files.Objectives;
    // Views into the strings of pictures, which stay alive for the whole check; substr(4) cuts off
    // 'Face'.
    std::vector<std::string_view> people;
    for (const std::string_view picture : pictures)
        if (picture.starts_with("Face")) people.push_back(picture.substr(4));
    std::set<std::string> wishes, ids;
    bool isAnyLooped = false;
    for (auto& json : file.Content["objectives"].Items()) {
        const auto objective = JsonSerializer::FromJson<ObjectiveDefinition>(json);
        if (!Contains(people, objective.Person))
            Add(file, json, "there is no picture 'Face{}' in {}; those who have one are {}", objective.Person, atlas,
                fmt::join(people, ", "));
        if (objective.Goals.empty() || objective.Goals.size() > 2)
            Add(file, json, "{} wants {} kinds of pieces, and not one or two", objective.Person,
                objective.Goals.size());
        // Amounts and pieces as one text, such as "2 Rose3,1 Hive,", by which equal wishes are
        // found.
        std::string wish;
        for (auto& goal : objective.Goals) {
            if (goal.Amount < 1 || goal.Amount > mostWanted)
                Add(file, json, "{} wants {} {}, and not 1 to {}", objective.Person, goal.Amount, goal.Piece,
                    mostWanted);
            wish += fmt::format("{} {},", goal.Amount, goal.Piece);
        }
        if (objective.Goals.size() == 2 && objective.Goals[0].Piece == objective.Goals[1].Piece)
            Add(file, json, "{} wants {} twice: use its 'amount'", objective.Person, objective.Goals[0].Piece);
        CheckReward(json, objective);
        // Looped objectives may repeat a wish, but not an id. The test itself fills both sets:
        // insert says whether the entry is new.
        if ((!objective.CanBeLooped && !wishes.insert(wish).second) || !ids.insert(objective.Id()).second)
            Add(file, json, "somebody wants the same already");
        isAnyLooped |= objective.CanBeLooped;
    }
    // An empty list of objectives ends up here too, as nothing has set the flag.
    if (!isAnyLooped)
        Add(file, file.Content, "who has served all would wait in vain: some need \"loop\": true, and come again");
}

void Faults::CheckRow(const Json& row, const MergeContent& content) {
    const BoardData cells = BoardPlan{"", {row.Text()}}.ToBoardData();
    // The board is as wide as its widest row, so the shorter rows are the ones told: of two with 7
    // and 6 cells, the second.
    const int width = content.Level.BoardData.width;
    if (cells.width != width) Add(files.Board, row, "this row has {} cells, another one {}", cells.width, width);
    for (auto& web : cells.pieces) {
        if (web.id != PieceDefinition::WebPiece) continue;
        // Looks for the piece in the same column that is no cover itself, so that neither the web
        // nor a crate over it is taken for what lies below.
        const auto below = std::ranges::find_if(
            cells.pieces, [&](auto& one) { return one.x == web.x && !content.Pieces.Get(one.id).IsCover(); });
        if (below == cells.pieces.end())
            Add(files.Board, row, "column {}: there is nothing below the web", web.x + 1);
        else if (!content.Pieces.MergeResult(below->id))
            Add(files.Board, row, "column {}: {} doesn't merge, so that no twin frees it from a web", web.x + 1,
                below->id);
    }
}

void Faults::CheckBoard(const MergeContent& content) {
    const MergeFile& file = files.Board;
    const Json& rows = file.Content["rows"];
    if (rows.Items().empty()) return Add(file, file.Content, "there is no board: it needs 'rows'");
    if (content.LevelGuid.empty()) Add(file, file.Content, "the board needs a 'guid', by which it is saved");
    for (auto& row : rows.Items()) CheckRow(row, content);
    if (std::ranges::none_of(content.Level.BoardData.pieces,
                             [&](auto& one) { return content.Pieces.Get(one.id).Role == PieceRole::RewardBox; }))
        Add(file, rows, "there is no RewardBox for what the player is given");
    PlainWorld world;
    // A real game is set up on the content, so that its own rules say whether there is a first
    // move: a spawner it can find, or a merge.
    const MergeGame game(content.Pieces, content.Objectives, content.Level, world, 0);
    if (!game.FindSpawner() && !game.IsAnyMergeAvailable())
        Add(file, rows, "nobody can begin here: leave a maker open with a free cell near it, or two of a kind");
}

// Who gives one away, or feeds somebody with it, can have another.
void Faults::CheckSupply(const MergeContent& content) {
    // Makers are sought among what can come up on this board, so a spawner that is written down
    // but can't be reached supplies nobody.
    const auto makers = FindMakers(content, FindComing(content));
    // A cover belongs on top of something, and the empty piece stands for a free cell, so neither
    // can be given.
    const auto liesFree = [&](const std::string& id) {
        auto& piece = content.Pieces.Get(id);
        return !piece.IsCover() && piece.Role != PieceRole::Empty;
    };
    std::set<std::string> missing;  // each chain once, however many want it
    const auto check = [&](const MergeFile& file, const Json& at, const std::string& who, const char* does) {
        const std::string& id = at["id"].Text();
        // Pieces of one merge set go by its first, so that orders for two steps of it give one
        // line; a piece without a set goes by its own id.
        const std::string& first = content.Pieces.HasSet(id) ? content.Pieces.MergeSet(id).front().Id : id;
        // The insert comes last, so that only a piece without a maker is noted as missing.
        if (std::ranges::none_of(content.Pieces.DropsFrom(id),
                                 [&](auto* maker) { return makers.contains(maker->Id); }) &&
            missing.insert(first).second)
            Add(file, at, "{} {} {}, but nothing on the board makes it again and again", who, does, id);
    };
    ForEachPiece(files, [&](auto& file, auto& piece) {
        for (auto& food : piece["eats"].Items()) check(file, food, piece["id"].Text(), "eats");
        for (auto& spawn : piece["spawns"].Items())
            if (!liesFree(spawn["id"].Text())) Add(file, spawn, "{} can't lie by itself", spawn["id"].Text());
    });
    for (auto& objective : files.Objectives.Content["objectives"].Items()) {
        for (auto& goal : objective["wants"].Items())
            check(files.Objectives, goal, objective["person"].Text(), "wants");
        if (const Json* gift = objective.Find("piece"); gift && !liesFree(gift->Text()))
            Add(files.Objectives, *gift, "{} can't lie by itself, and is no gift", gift->Text());
    }
}

}  // namespace

// An empty result means that nothing was found.
std::vector<std::string> MergeContent::Check(const MergeFiles& files, const std::set<std::string>& pictures) {
    Faults faults{files, pictures, {}};
    faults.CheckWords();
    if (faults.lines.empty()) faults.CheckNames();
    // Stops for faults of either step above, since the next ones decode the JSON and take its
    // shape for granted.
    if (!faults.lines.empty()) return faults.lines;
    // These two don't depend on each other, so the faults of both are told together.
    faults.CheckPieces();
    faults.CheckObjectives();
    if (!faults.lines.empty()) return faults.lines;
    // Built only now, because the constructor can throw where the checks above give a line of
    // text.
    const MergeContent content(files);
    faults.CheckBoard(content);
    if (faults.lines.empty()) faults.CheckSupply(content);
    return faults.lines;
}

}  // namespace mergeboard
