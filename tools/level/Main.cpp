// Plays levels without a screen.
//
//     level run [LEVEL…]          plays each level with a thousand seeds on all cores, as a table: how often it is won
//     level moves [LEVEL…]        how many moves a level needs to be won by 95, 90 … 20 % of players
//     level chart FILE.svg        how often each level is won, as a picture
//     level play LEVEL [SEED]     shows the board as text and takes taps: column and row, counted from the lower left
//     level watch LEVEL [SEED]    shows every tap of the strategy
//     level check [LEVEL…]        names what is wrong with them
//     level digest [LEVEL…]       one number for all boards of some games: the same on every build and machine
//     level components [WORD]     all that a piece may have: name, what it does, and its keys
//
// LEVEL is a file, or the beginning of a file's name in assets/resources/Levels; none means all of them.
// --seeds N changes the number of seeds, --random taps anything that can be tapped instead of thinking, and
// --character ID plays with the powers of another character, --with PIECE begins with such a piece on the board; may be repeated.

#include <filesystem>
#include <fstream>
#include <iostream>

#include "engine/base/Json.h"
#include "game/match3/Goals.h"
#include "game/match3/Headless.h"

using namespace match3;

namespace {

const std::filesystem::path levelFolder = "assets/resources/Levels";
const std::string resources = "assets/resources";

// Filled by main and only read afterwards, so the threads of PlayAll share one without a lock.
struct Options {
    // Stays at 1 or more: percentages divide by it, and Moves takes places from the list of its
    // games.
    int seeds = 1000;
    bool random = false;
    std::vector<ClusterPower> powers;  // none: the first character's
    std::vector<std::string> pieces;   // on the board from the start
};

std::string ReadFile(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) throw std::runtime_error("can't read " + path.string());
    return {std::istreambuf_iterator<char>(file), {}};
}

std::vector<std::filesystem::path> FindLevels(const std::vector<std::string>& names) {
    std::vector<std::filesystem::path> all, found;
    for (auto& entry : std::filesystem::directory_iterator(levelFolder))
        if (entry.path().extension() == ".json") all.push_back(entry.path());
    // directory_iterator promises no order; sorted, tables and digests come out the same each
    // time.
    std::ranges::sort(all);
    if (names.empty()) return all;
    // Each name must find something, so a list asked for by name is not empty and main may take
    // its front. A name is tried as a file first, then as the beginning of a stem: 12 finds 12,
    // 120 and 125. A level that two names find is listed twice.
    for (const std::string& name : names) {
        const size_t before = found.size();
        if (std::filesystem::is_regular_file(name))
            found.push_back(name);
        else
            std::ranges::copy_if(all, std::back_inserter(found),
                                 [&](auto& path) { return path.stem().string().starts_with(name); });
        if (found.size() == before)
            throw std::runtime_error(
                fmt::format("there is no level {0}: nothing in {1} begins with {0} and ends with .json", name,
                            levelFolder.string()));
    }
    return found;
}

Json Characters() {
    const std::string path = resources + "/Rpg/CharacterDatabase.json";
    return Json::Parse(ReadFile(path), path)["characters"];
}

std::vector<ClusterPower> PowersOf(const std::string& character) {
    const Json characters = Characters();
    std::vector<ClusterPower> powers;
    for (const Json& definition : characters.Items()) {
        if (definition["id"].Text() != character) continue;
        for (const Json& ability : definition["abilities"].Items()) {
            auto& power = powers.emplace_back(static_cast<int>(ability["clusterSize"].Int(10)));
            power.typeToSpawn.id = ability["typeToSpawn"].Text();
            for (const Json& color : ability["colors"].Items())
                power.colors.push_back(static_cast<ColorType>(TypeOf<ColorType>.ValueOf(color.Text()).value()));
        }
    }
    // A character without abilities ends here too. An empty list must not get out, since Options
    // reads it as no choice, and games would run with the powers the simulation has by itself.
    if (powers.empty()) throw std::runtime_error("there is no character " + character);
    return powers;
}

std::unique_ptr<Level> LoadLevel(const std::filesystem::path& path) {
    auto level = Level::FromJson(ReadFile(path), path.string());
    if (level->title.empty()) level->title = path.stem().string();
    return level;
}

std::string GoalText(const LevelSimulation& simulation) {
    std::string text;
    for (CollectGoal* goal : simulation.System<CollectSlotAssignSystem>().Goals()) {
        auto* colorable = goal->entity->GetComponent<Colorable>();
        const auto color = colorable ? TypeOf<ColorType>.NameOf(static_cast<int>(colorable->Color())) : "";
        text += fmt::format("{}{} {}{}{}", text.empty() ? "" : ", ", goal->AmountLeft(), color, colorable ? " " : "",
                            goal->entity->Id());
    }
    return text;
}

void Show(const LevelSimulation& simulation, int movesLeft) {
    std::cout << ToText(simulation) << fmt::format("{} moves, {} to go\n\n", movesLeft, GoalText(simulation));
}

// Plays one game on the console, tapped by the strategy if watch is set. Returns false only if the
// input ends or is no number; a lost game gives true as well.
bool Play(const EntityTemplateDatabase& pieces, const Level& level, int seed, bool watch, const Options& options) {
    LevelSimulation simulation(pieces);
    if (!options.powers.empty()) simulation.ClusterPowers = options.powers;
    // A Seed of 0 or more in the level wins over the one asked for. choice below still uses the
    // asked one, so a watched strategy can play the same board in different ways.
    simulation.LoadLevel(level, level.Seed >= 0 ? level.Seed : seed);
    simulation.ComeToRest();
    Random choice(seed);
    int moves = level.Moves;
    auto result = LevelSimulation::SimulationResult::Running;
    std::cout << level.title << "\n\n";
    while (moves > 0 && result == LevelSimulation::SimulationResult::Running) {
        Show(simulation, moves);
        std::optional<Point> tap;
        if (watch) {
            tap = options.random ? ChooseRandomTap(simulation, choice) : ChooseTap(simulation, choice);
            // Without a tap the loop ends with moves to spare, which the last line reports as no
            // more matches.
            if (!tap) break;
            std::cout << fmt::format("tap {} {}\n", tap->x, tap->y);
        } else {
            std::cout << "tap: " << std::flush;
            Point read;
            if (!(std::cin >> read.x >> read.y)) return false;
            tap = read;
        }
        const int before = moves;
        // moves goes down only through this callback, so a count that stays the same tells that
        // the tap cost nothing.
        result = simulation.Simulate(tap, [&] { --moves; });
        if (moves == before) std::cout << "Nothing happens there.\n";
    }
    Show(simulation, moves);
    // Asked before the moves are, since a goal reached with the last move is won although moves is
    // 0.
    const bool won = result == LevelSimulation::SimulationResult::GoalComplete;
    std::cout << (won ? "Won!" : moves > 0 ? "No more matches." : "Out of moves.") << "\n";
    return true;
}

// All seeds on all cores, in the order of the seeds.
std::vector<GameResult> PlayAll(const EntityTemplateDatabase& pieces, const Level& level, const Options& options) {
    // Sized before any thread starts: each writes only to the places of its own seeds, so no lock
    // is needed and the order does not depend on which thread is faster.
    std::vector<GameResult> games(static_cast<size_t>(options.seeds));
    // Hands out each seed once. Every thread draws until it gets one past the end, so 1000 seeds
    // on 8 threads leave it at 1008.
    std::atomic<int> nextSeed = 0;
    std::vector<std::thread> threads;
    for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i) {
        threads.emplace_back([&] {
            // One simulation per thread, used again for game after game. Results repeat from run
            // to run only if PlayGame takes nothing over from the game before, since it is chance
            // which seeds share a simulation.
            LevelSimulation simulation(pieces);
            if (!options.powers.empty()) simulation.ClusterPowers = options.powers;
            for (int seed; (seed = nextSeed++) < options.seeds;)
                games[static_cast<size_t>(seed)] =
                    PlayGame(simulation, level, seed, options.random ? ChooseRandomTap : ChooseTap, options.pieces);
        });
    }
    // The threads hold references to games, nextSeed and the arguments, so all must end before
    // this returns.
    for (auto& thread : threads) thread.join();
    return games;
}

// 373 won of 1000 is 37.3. An empty list would divide 0 by 0, which is why main asks for at least
// one seed.
double PercentWon(const std::vector<GameResult>& games) {
    return 100.0 * static_cast<double>(std::ranges::count(games, true, &GameResult::won)) /
           static_cast<double>(games.size());
}

void Run(const EntityTemplateDatabase& pieces, const std::vector<std::filesystem::path>& paths,
         const Options& options) {
    // 38 wide, as the rows put a name, a space and 34 for the title there: with names of three
    // characters the columns meet.
    std::cout << fmt::format("{:<38} {:>5} {:>7} {:>10} {:>8} {:>13}\n", "level", "moves", "won", "moves left", "stuck",
                             "with shuffles");
    for (auto& path : paths) {
        const auto level = LoadLevel(path);
        const auto games = PlayAll(pieces, *level, options);
        // shuffled counts games with at least one shuffle, not shuffles. movesLeft adds up won
        // games only: wins with 2, 5 and 8 left show 5.0, and without a win the row shows 0.0.
        int stuck = 0, shuffled = 0, movesLeft = 0, won = 0;
        for (const GameResult& game : games) {
            stuck += game.stuck;
            shuffled += game.shuffles > 0;
            won += game.won;
            if (game.won) movesLeft += game.movesLeft;
        }
        std::cout << fmt::format("{} {:<34} {:>5} {:>6.1f}% {:>10.1f} {:>7.1f}% {:>12.1f}%\n", path.stem().string(),
                                 level->title, level->Moves, PercentWon(games), won ? 1.0 * movesLeft / won : 0.0,
                                 100.0 * stuck / options.seeds, 100.0 * shuffled / options.seeds)
                  << std::flush;
    }
}

// The strategy does not look at the moves that are left, so one long game tells of all shorter ones.
void Moves(const EntityTemplateDatabase& pieces, const std::vector<std::filesystem::path>& paths,
           const Options& options) {
    std::vector<int> percents;
    for (int percent = 95; percent >= 20; percent -= 5) percents.push_back(percent);
    std::cout << fmt::format("{:<38}", "level");
    for (const int percent : percents) std::cout << fmt::format(" {:>2}%", percent);
    std::cout << "\n";
    for (auto& path : paths) {
        const auto level = LoadLevel(path);
        // Room for long games: won with 97 of 120 left means 23 were needed. The level was loaded
        // just for this, so the change stays in here.
        level->Moves = 120;
        // A game not won in 120 moves counts as 999 and sorts behind all others, so a column shows
        // 999 where too few games are won.
        std::vector<int> needed;
        for (const GameResult& game : PlayAll(pieces, *level, options))
            needed.push_back(game.won ? level->Moves - game.movesLeft : 999);
        std::ranges::sort(needed);
        std::cout << fmt::format("{} {:<34}", path.stem().string(), level->title);
        // Place p of the sorted list is what p + 1 games got by with. For 95 % of 1000 games that
        // is 999 * 95 / 100 = 949, so 950 games needed no more than the number printed.
        for (const int percent : percents)
            std::cout << fmt::format(" {:>3}", needed[(needed.size() - 1) * static_cast<size_t>(percent) / 100]);
        std::cout << "\n" << std::flush;
    }
}

// A bar for each level; hard ones have a colour of their own. A line across it says how often the second character wins.
void Chart(const EntityTemplateDatabase& pieces, const std::string& file, const Options& options) {
    const auto paths = FindLevels({});
    constexpr int left = 44, top = 16, bar = 14, height = 240;
    const int width = left + static_cast<int>(paths.size()) * bar + 12;
    std::string svg = fmt::format(
        R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 {} {}" font-family="sans-serif" font-size="11" fill="#5A3A22">)",
        width, top + height + 30);
    svg += R"(<rect width="100%" height="100%" fill="#FFF6E3"/>)";
    for (const int percent : {0, 25, 50, 75, 100}) {
        // y grows downwards in SVG, so higher percentages get smaller values: 25 % lies at 16 +
        // 240 - 60 = 196.
        const int y = top + height - height * percent / 100;
        svg += fmt::format(
            R"(<path d="M{0} {1}H{2}" stroke="#E2CFAE"/><text x="{3}" y="{4}" text-anchor="end">{5} %</text>)", left, y,
            width - 8, left - 6, y + 4, percent);
    }
    int place = 0;
    for (auto& path : paths) {
        const auto level = LoadLevel(path);
        const double won = PercentWon(PlayAll(pieces, *level, options));
        // A level won in half its games gets a bar of 120 that starts at y 136 and ends on the
        // line of 0 %.
        const int length = static_cast<int>(std::lround(height * won / 100)), x = left + place * bar;
        const char* color = level->difficulty == LevelDifficulty::SuperHard ? "#C8476B"
                            : level->difficulty == LevelDifficulty::Hard    ? "#8E5CC0"
                                                                            : "#6FAE3D";
        svg +=
            fmt::format(R"(<rect x="{}" y="{}" width="{}" height="{}" fill="{}"><title>{} {}: {:.0f} %</title></rect>)",
                        x + 2, top + height - length, bar - 3, length, color, place + 1, level->title, won);
        // Only the powers differ; level, seeds and pieces stay the same, so the line and the bar
        // can be compared.
        Options second = options;
        second.powers = PowersOf("B");
        const double wonBySecond = PercentWon(PlayAll(pieces, *level, second));
        svg += fmt::format(R"(<path d="M{} {}h{}" stroke="#5A3A22" stroke-width="2"/>)", x + 1,
                           top + height - std::lround(height * wonBySecond / 100), bar - 1);
        if (++place % 5 == 0)
            svg += fmt::format(R"(<text x="{}" y="{}" text-anchor="middle">{}</text>)", x + bar / 2, top + height + 16,
                               place);
    }
    // Opened only now, so a level that can't be read leaves an older picture as it was.
    std::ofstream(file) << svg << "</svg>\n";
}

// Of all levels: one with a wrong name is no level, or moves others on.
bool CheckNames() {
    bool good = true;
    for (auto& entry : std::filesystem::directory_iterator(levelFolder)) {
        const auto& path = entry.path();
        if (path.filename().string().starts_with('.')) continue;
        const std::string fault =
            path.extension() == ".json" ? Level::CheckName(path.stem().string()) : "it does not end with .json";
        if (!fault.empty()) std::cout << path.string() << ": " << fault << "\n";
        good &= fault.empty();
    }
    return good;
}

// Prints faults as it goes; main turns false into exit code 1. The names of all levels are checked
// even if only some were asked for.
bool Check(const EntityTemplateDatabase& pieces, const std::vector<std::filesystem::path>& paths) {
    for (auto& fault : pieces.Check()) std::cout << fault << "\n";
    // CheckNames stands first because && skips what follows a false: the other way round, faulty
    // pieces would hide faults in names.
    bool good = CheckNames() && pieces.Check().empty();
    std::vector<std::string> characters;
    const Json known = Characters();
    for (const Json& character : known.Items()) characters.push_back(character["id"].Text());
    for (auto& path : paths) {
        std::vector<std::string> faults;
        // Caught for each level, so that a damaged file is one more fault and the levels after it
        // still get their turn.
        try {
            faults = CheckByPlaying(*LoadLevel(path), pieces, characters);
        } catch (const std::exception& error) {
            faults.push_back(error.what());
        }
        for (const std::string& fault : faults)  // damaged ones say where
            std::cout << (fault.starts_with(path.string()) ? "" : path.string() + ": ") << fault << "\n";
        good &= faults.empty();
    }
    return good;
}

void Digest(const EntityTemplateDatabase& pieces, const std::vector<std::filesystem::path>& paths) {
    // FNV-1a with 64 bits: each byte is mixed in, then multiplied, so order counts, and unsigned
    // overflow wraps the same everywhere.
    uint64_t digest = 14695981039346656037u;
    auto add = [&](std::string_view text) {
        // char is signed on some platforms only; without the cast, bytes above 127 would give
        // another number there.
        for (const char c : text) digest = (digest ^ static_cast<uint8_t>(c)) * 1099511628211u;
    };
    LevelSimulation simulation(pieces);
    for (auto& path : paths) {
        const auto level = LoadLevel(path);
        // Five fixed seeds and random taps for each level, whatever the options and the level's
        // own Seed say, so that digests of the same levels can be compared.
        for (int seed = 0; seed < 5; ++seed) {
            simulation.LoadLevel(*level, seed);
            simulation.ComeToRest();
            Random choice(seed);
            // The result of Simulate is not looked at: a win does not end the loop, only Moves
            // taps or a board without a tap do.
            for (int move = 0; move < level->Moves; ++move) {
                const auto tap = ChooseRandomTap(simulation, choice);
                if (!tap) break;
                simulation.Simulate(tap);
                for (const EntityType& piece : simulation.GetState()) add(piece.id + piece.data);
            }
        }
    }
    std::cout << fmt::format("{:016x}\n", digest);
}

// What stands in the header above the class.
std::string CommentOf(const Type& component) {
    std::istringstream header(ReadFile(std::string(component.Header())));
    // The bracket before and the colon after the name keep Box from finding BoxLid. The beginning
    // of the class has to stand on one line for this.
    const std::string declared = fmt::format(") {} :", component.Name());
    std::string comment;
    for (std::string line; std::getline(header, line);) {
        if (line.starts_with("class BOARDCOMPONENT(") && line.contains(declared)) return comment;
        // A line that is no comment, even a blank one or a bare //, starts afresh, so only the
        // block right above the class is left when its line comes.
        if (!line.starts_with("// "))
            comment.clear();
        else
            comment += "    " + line.substr(3) + "\n";
    }
    return "";
}

// What may stand after a key: true, 7, "text", one of some names, a list, or a record with keys of its own.
std::string FormOf(const Type& type, int depth = 0) {
    using enum Type::Kind;
    switch (type.GetKind()) {
        case Bool:
            return "true|false";
        case Integer:
        case Real:
            return "number";
        case Text:
            return "\"text\"";
        case Optional:
        case Pointer:
            // Neither adds brackets here, so depth stays the same; only records count it up.
            return FormOf(type.Element(), depth);
        case List:
            return fmt::format("[{}, …]", FormOf(type.Element(), depth));
        case Map:
            return fmt::format("{{\"…\": {}}}", FormOf(type.Element(), depth));
        case Enumeration: {
            std::vector<std::string_view> names;
            for (auto& one : type.Enumerators()) names.push_back(one.name);
            return fmt::format("{}", fmt::join(names, "|"));
        }
        default:
            break;
    }
    // Records at depth 0, 1 and 2 are spelled out, deeper ones only named. Without this, a record
    // that holds its own type would never end.
    if (depth > 2) return std::string(type.Name());
    std::vector<std::string> keys;
    // Members without a Key are left out; a record that has none at all goes by its type's name.
    for (auto* member : type.Members())
        if (auto* key = member->Find("Key"))
            keys.push_back(fmt::format("\"{}\": {}", key->Text(), FormOf(*member->type, depth + 1)));
    return keys.empty() ? std::string(type.Name()) : fmt::format("{{{}}}", fmt::join(keys, ", "));
}

void ListComponents(const std::string& word) {
    auto all = Type::Marked("BoardComponent");
    std::ranges::sort(all, {}, &Type::Name);
    for (const Type* component : all) {
        if (!component->Name().contains(word)) continue;
        std::cout << component->Name() << "\n" << CommentOf(*component);
        for (auto* member : component->Members())
            if (auto* key = member->Find("Key"))
                std::cout << fmt::format("    \"{}\": {}\n", key->Text(), FormOf(*member->type));
    }
}

}  // namespace

// Exit codes: 0 for done, 1 for an exception or for faults found by check, 2 for a command that is
// not understood.
int main(int argc, char** argv) try {
    std::vector<std::string> words;
    Options options;
    for (int i = 1; i < argc; ++i) {
        const std::string word = argv[i];
        // Options may stand before or after the command. One that lacks its value at the end is
        // taken as a word. atoi makes 0 of what is no number, and so --seeds gets 1.
        if (word == "--random")
            options.random = true;
        else if (word == "--character" && i + 1 < argc)
            options.powers = PowersOf(argv[++i]);
        else if (word == "--with" && i + 1 < argc)
            options.pieces.push_back(argv[++i]);
        else if (word == "--seeds" && i + 1 < argc)
            options.seeds = std::max(1, std::atoi(argv[++i]));
        else
            words.push_back(word);
    }
    const std::string command = words.empty() ? "run" : words[0];
    if (!words.empty()) words.erase(words.begin());

    // Comes before the pieces are loaded, as it asks only the type tables and the headers.
    if (command == "components") return ListComponents(words.empty() ? "" : words[0]), 0;
    const auto pieces = EntityTemplateDatabase::FromFolder(resources);
    if (command == "run") {
        Run(pieces, FindLevels(words), options);
    } else if (command == "moves") {
        Moves(pieces, FindLevels(words), options);
    } else if (command == "chart" && words.size() == 1) {
        Chart(pieces, words[0], options);
    } else if (command == "check") {
        return Check(pieces, FindLevels(words)) ? 0 : 1;
    } else if (command == "digest") {
        Digest(pieces, FindLevels(words));
    } else if ((command == "play" || command == "watch") && !words.empty()) {
        const int seed = words.size() > 1 ? std::atoi(words[1].c_str()) : 0;
        // If the name fits several levels, the first in order is played. The loaded level lives
        // until the end of this statement, long enough for Play.
        Play(pieces, *LoadLevel(FindLevels({words[0]}).front()), seed, command == "watch", options);
    } else {
        std::cerr << "level run|moves|check|digest [LEVEL…], level chart FILE.svg, level play|watch LEVEL [SEED], "
                     "level components [WORD]\n";
        return 2;
    }
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
}
