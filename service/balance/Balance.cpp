/*
 * Sends simulated players through the calendar and adds up how coins, lives, energy and boosters
 * come in and go out. The constructor measures first: each level file is played with zero to four
 * boosters, forty lives at the fair are simulated, and the schedule is laid out day by day in a
 * `World`. `Play` then runs one `Player` per seed, who draws from these measurements instead of
 * playing, and whose results go into one shared `Outcome` that is averaged at the end. The days
 * asked for must not go beyond those laid out, since the calendar is indexed by day.
 */
#include "service/balance/Balance.h"

#include <regex>

#include "engine/base/Files.h"
#include "game/match3/Headless.h"
#include "game/mergeboard/Headless.h"
#include "service/Service.h"

namespace service {

using economy::ItemAmount, economy::InventoryItem;
using engine::DateTime;

constexpr int fairDays = 14, secondsOfAttempt = 180;

std::vector<Kind> AllKinds() {
    return {{.name = "never pays"},
            {.name = "pays now and then", .buysSeason = true, .buysOffers = 0.2},
            {.name = "pays gladly", .visits = 4, .buysSeason = true, .buysOffers = 0.8}};
}

double Sum(const Flows& flows) {
    double sum = 0;
    for (auto& [name, byWeek] : flows) sum += Sum(byWeek);
    return sum;
}

namespace {

// What a list of presents holds, in either of the two forms that configurations have.
std::vector<ItemAmount> ItemsOf(const Json& list) {
    std::vector<ItemAmount> items;
    for (auto& item : list.Items()) {
        const Json& id = item["Type"].IsNull() ? item["itemId"] : item["Type"];
        const Json& amount = item["Amount"].IsNull() ? item["amount"] : item["Amount"];
        if (!id.IsNull()) items.push_back({id.Text(), static_cast<int>(amount.Int())});
    }
    return items;
}

// The measured games stand in for playing: `needed[2]` holds one number per seed, for play with
// two boosters.
struct LevelOdds {
    int moves = 0;
    bool isHard = false;
    std::array<std::vector<int>, 5> needed;  // moves in each measured game, with so many boosters
};

std::vector<LevelOdds> MeasureLevels(int games) {
    static const std::array<std::string, 4> boosters{"Rocket", "Bomb", "Cross", "Magic"};
    const std::string folder = "assets/resources/Levels/";
    const auto pieces = match3::EntityTemplateDatabase::FromFolder("assets/resources");
    std::vector<std::string> files = engine::Files::List(folder, "*.json");
    std::ranges::sort(files);
    // Sized before the threads start: each writes only to the elements whose index it has drawn
    // from `next`, so no lock is needed.
    std::vector<LevelOdds> all(files.size());
    std::atomic<size_t> next = 0;
    std::vector<std::jthread> threads;
    for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i)
        threads.emplace_back([&] {
            match3::LevelSimulation simulation(pieces);
            for (size_t at; (at = next++) < files.size();) {
                const auto level = match3::Level::FromJson(*engine::Files::Read(folder + files[at]), files[at]);
                LevelOdds& odds = all[at];
                odds = {level->Moves, level->difficulty >= match3::LevelDifficulty::Hard, {}};
                level->Moves += 15;  // the strategy does not look at the moves that are left
                // The seeds are the same for each count, so that a difference comes from the
                // boosters and not from other seeds. Two means Rocket and Bomb.
                for (size_t count = 0; count < odds.needed.size(); ++count)
                    for (int seed = 0; seed < games; ++seed) {
                        const auto game = match3::PlayGame(simulation, *level, seed, match3::ChooseTap,
                                                           std::span(boosters).first(count));
                        // Moves used. A level with 20 moves is played with 35; 12 left make 23,
                        // three more than a player has. 99 marks a game not won even so.
                        odds.needed[count].push_back(game.won ? level->Moves - game.movesLeft : 99);
                    }
            }
        });
    return all;
}

std::string FolderOf(int storyDay) { return fmt::format("assets/bundles/Story_Main_{:02}/", storyDay); }

int StarsOf(int storyDay) {
    const std::string folder = FolderOf(storyDay);
    int stars = 0;
    for (auto& file : engine::Files::List(folder, "*.task")) {
        const std::string text = engine::Files::Read(folder + file).value();
        if (std::smatch found; std::regex_search(text, found, std::regex("stars=([0-9]+)")))
            stars += std::stoi(found[1]);
    }
    return stars;
}

// In days after the first start; the first ones are open from then on.
int OpeningOf(int storyDay, const Json& schedule) {
    // An event that starts on "8d" and allows chapter 4 at most makes 8 the opening of chapter 4.
    // `stoi` stops at the letter.
    for (auto& [name, event] : schedule.Entries())
        for (auto& story : event["meta"]["MaxChapterForStories"].Items())
            if (story["MaxAvailableChapter"].Int() == storyDay) return std::stoi(event["start"].Text());  // "8d"
    return 0;
}

}  // namespace

// Filled once by the constructor of `Balance` and only read by the players. `isOn` and `fairDay`
// are indexed by the day played, `starsForStory` and `storyOpens` by the story day less one.
struct Balance::World {
    Json configuration = PackagedFiles("Configuration/configuration");
    Json schedule = PackagedFiles("Schedule/schedule");
    std::vector<std::set<std::string>> isOn;  // on each day, by the names of the calendar
    std::vector<int> fairDay;                 // since it began, -1 without one
    std::vector<LevelOdds> levels;
    std::vector<int> starsForStory;  // for all days up to this one
    std::vector<int> storyOpens;     // its days, in days after the first start
    mergeboard::MergeContent fair = mergeboard::MergeContent::FromFolder("assets/resources/MergeBoard");
    std::vector<mergeboard::PlayerLife> fairLives;
    DateTime first{2026, 12, 20};
};

// ---- One player ----

class Balance::Player {
public:
    // Keeps references, so what is passed in must outlive the player. The fair lives are shared
    // out by seed: with 40 of them, players 3 and 43 get the same one.
    Player(const World& world, const Kind& kind, Outcome& outcome, int seed)
        : world(world),
          kind(kind),
          outcome(outcome),
          chance(seed),
          life(seed % static_cast<int>(world.fairLives.size())) {}

    // The order counts: the morning's boosters and free attempts are there for the visits, and the
    // evening pays for what `wonToday` says.
    void Live(int days) {
        for (day = 0; day < days; ++day) {
            wonToday = 0;
            playsOn = 0;
            Morning();
            for (int visit = 0; visit < kind.visits; ++visit) Visit();
            Evening();
            outcome.coinsAfterDay[day + 1] += coins;
            outcome.levelsAfterDay[day + 1] += levelsWon;
        }
    }

private:
    bool IsOn(const char* name) const { return world.isOn[static_cast<size_t>(day)].contains(name); }
    const Json& Config(const char* name) const { return world.configuration[name]; }
    const Json& Meta(const std::string& event) const { return world.schedule[event]["meta"]; }
    bool Happens(double part) { return chance.Value() < part; }

    void Count(std::array<Flows, static_cast<size_t>(Good::Count)>& flows, Good good, const std::string& name,
               double amount) {
        flows[static_cast<size_t>(good)][name][static_cast<size_t>(day / 7)] += amount;
    }
    void Earn(const std::string& source, int amount) {
        coins += amount;
        Count(outcome.in, Good::Coins, source, amount);
    }
    // `keeps` is what must remain: 100 coins with 400 to keep need 500. If refused, nothing
    // changes.
    bool Pay(const std::string& use, int amount, int keeps = 0) {
        if (coins < amount + keeps) return false;
        coins -= amount;
        Count(outcome.out, Good::Coins, use, amount);
        return true;
    }
    int PriceOf(const std::string& shopItem) const {
        const auto& items = Config("ShopCatalogConfig")["CatalogItems"].Items();
        const auto found =
            std::ranges::find_if(items, [&](auto& item) { return item["Identifier"].Text() == shopItem; });
        return static_cast<int>(found->Find("Purchase")->Find("CoinPrice")->Int());
    }
    void Give(const std::string& source, const std::vector<ItemAmount>& items) {
        for (auto& item : items) {
            if (item.ItemId == InventoryItem::Coin) {
                Earn(source, item.Amount);
            } else if (item.ItemId == InventoryItem::UnlimitedLives) {
                // The longer stretch wins; they do not add up. 1800 seconds make ten attempts, and
                // are counted as three lives. What comes in the evening lasts until the first
                // visit of the next day is over.
                freeAttempts = std::max(freeAttempts, item.Amount / secondsOfAttempt);
                Count(outcome.in, Good::Lives, source, item.Amount / 600.);
            } else if (item.ItemId == InventoryItem::MergeBoardEnergy) {
                // Counted but not held: progress at the fair comes from a life measured before,
                // whatever energy there is.
                Count(outcome.in, Good::Energy, source, item.Amount);
            } else if (item.ItemId.starts_with("Booster") && !item.ItemId.contains("Unlimited")) {
                boosters += item.Amount;
                Count(outcome.in, Good::Boosters, source, item.Amount);
            }
        }
    }

    // ---- Levels ----

    void Visit() {
        // 14 hours of a day are shared among the visits. With 4 visits and 1800 seconds a life,
        // 3.5 hours would bring 7 lives, but only those missing up to 5 are added. Parts of a life
        // stay.
        const double hours = 14. / kind.visits;
        const double came = std::min(
            5 - lives, hours * 3600 / static_cast<double>(Config("LivesConfig")["LifeRegenerationTime"].Int()));
        lives += came;
        Count(outcome.in, Good::Lives, "Time", came);
        for (int played = 0; played < kind.levelsAVisit; ++played) {
            if (lives < 1 && freeAttempts == 0 && !Refill()) break;
            Attempt();
        }
        freeAttempts = 0;
    }

    bool Refill() {
        if (!Pay("Lives", PriceOf("ShopItemExtraLives"), 400)) return false;
        lives = 5;
        Count(outcome.in, Good::Lives, "Coins", 5);
        return true;
    }

    // After the last level earlier ones come again.
    const LevelOdds& Level() const { return world.levels[static_cast<size_t>(levelsWon) % world.levels.size()]; }

    // Draws one measured game with as many boosters as he has help, and compares its moves with
    // the level's. A streak of 2 while that event is on and one booster on the second try look
    // into `needed[3]`.
    void Attempt() {
        ++attempts;
        const LevelOdds& level = Level();
        int helps = IsOn("win-streak") ? std::min(streak, 3) : 0;
        if (attempts > 1 || level.isHard) helps += UseBoosters(attempts > 2 ? 2 : 1);
        const auto& games = level.needed[std::min(static_cast<size_t>(helps), level.needed.size() - 1)];
        const int needed = static_cast<int>(std::lround(games[chance.NextValue() % games.size()] * kind.carelessness));
        const int missing = needed - level.moves;
        const bool isWon = missing <= 0 || PlayOn(missing);
        // An unlimited attempt is used up even by a win; a life is lost only by a defeat.
        if (freeAttempts > 0)
            --freeAttempts;
        else if (!isWon)
            --lives, Count(outcome.out, Good::Lives, "Levels", 1);
        // `attempts` stays, since the next try is at the same level and goes by it.
        if (!isWon) return void(streak = 0);
        Win(level, std::max(level.moves - needed, 0));
    }

    // Who has plenty of coins buys what a hard level asks for; others when they are stuck.
    int UseBoosters(int most) {
        // One purchase brings three: with 1 left and 2 wanted, he then has 4, uses 2 and keeps 2.
        if (boosters < most && Pay("Boosters", PriceOf("ShopItemBoosterBomb"), attempts > 2 ? 200 : 500)) {
            boosters += 3;
            Count(outcome.in, Good::Boosters, "Coins", 3);
        }
        const int used = std::min(most, boosters);
        boosters -= used;
        Count(outcome.out, Good::Boosters, "Levels", used);
        return used;
    }

    // A film for one who watches them, else coins, if some stay. Whoever has lost here before gets more moves for them.
    bool PlayOn(int missing) {
        constexpr int movesOfFilm = 5;
        // The order of the conditions matters: only misses of up to five moves use up one of the
        // day's five chances, and they do so even if no film is seen.
        if (missing <= movesOfFilm && playsOn++ < 5 && levelsWon >= 10 && Happens(0.5)) return true;
        const Json& moves = Config("MovesFromFails");
        const auto step = moves["MovesAddedPerStage"].Int(), often = moves["NumberOfFailsPerStage"].Int();
        // With 5 moves added per stage, 2 fails per stage and at most 15 moves, the first two
        // tries get 5, the third 10, the fourth and later ones 15.
        const auto bought = std::min(step * std::max<int64_t>(attempts - often + 1, 1), moves["MaxMovesToGive"].Int());
        return missing <= bought && Happens(attempts > 1 ? 0.8 : 0.4) &&
               Pay("Playing on", PriceOf("ShopItemContinue"), 100);
    }

    void Win(const LevelOdds& level, int spare) {
        const Json& prices = Config("CoinAftermathConfig")[level.isHard ? "HardLevelSettings" : "RegularLevelSettings"];
        const Json& pieces = prices["BoostersSettings"];
        double sum = 0, weights = 0;
        for (const char* piece : {"Rocket", "Bomb"}) {
            const auto weight = static_cast<double>(pieces[piece]["LotteryWeightChance"].Int());
            sum += weight * static_cast<double>(pieces[piece]["CoinsValue"].Int());
            weights += weight;
        }
        // Each spare move pays the weighted mean of the two pieces. Weights 3 and 1 with values 2
        // and 6 give 3 coins a move, so 4 spare moves add 12.
        Earn("Levels", static_cast<int>(prices["BaseCoinsAmount"].Int() + std::lround(spare * sum / weights)));
        if (attempts == 1 && IsOn("BeginnersLuck")) Medal(level.isHard ? 2 : 1);
        if (IsOn("merge-board") || FairDay() >= 0)
            Count(outcome.in, Good::Energy, "Levels", std::max(6, 12 - 2 * attempts));
        // 10 points at the first try, 7 at the second, then 5; a hard level gives twice that.
        seasonPoints += (level.isHard ? 2 : 1) * std::max(5, 13 - 3 * attempts);
        ++levelsWon;
        ++wonToday;
        ++streak;
        // Last, since medals, energy and points above go by it.
        attempts = 0;
    }

    void Medal(int count) {
        constexpr int shelf = 5;
        const int before = medals / shelf;
        medals += count;
        const auto& rewards = Config("BeginnersLuck")["Rewards"].Items();
        const auto full = static_cast<size_t>(medals / shelf);
        // A hard level can step over the edge: 4 medals and 2 more fill the first shelf, and the
        // sixth counts for the next.
        if (medals / shelf > before && full <= rewards.size())
            Give("Beginner's luck", ItemsOf(rewards[full - 1]["Items"]));
    }

    // ---- The day ----

    int FairDay() const { return world.fairDay[static_cast<size_t>(day)]; }

    void Morning() {
        const auto& gifts = Config("DailyRewardConfig")["DailyRewardsList"]["Rewards"].Items();
        Give("Daily gifts", ItemsOf(gifts[static_cast<size_t>(day) % gifts.size()]["Items"]));
        // Milestones come round every 30 days: day 0 and day 30 both count as day 1.
        for (auto& milestone : Config("DailyRewardConfig")["MilestoneRewards"].Items())
            if (milestone["Day"].Int() == (day % 30) + 1) Give("Daily gifts", ItemsOf(milestone["Items"]));
        if (IsOn("Wheel") || day >= 10) Spin();
        for (int film = 0; film < 3; ++film)
            if (levelsWon >= 10 && Happens(0.5)) Earn("Films", 15);
    }

    void Spin() {
        const auto& prizes = Meta("Wheel")["rewards"].Items();
        const Json& next =
            Meta("Wheel")["stepsConfig"]["steps"].Items().front()["cost"]["paymentOptions"].Items().front();
        const int price = static_cast<int>(next["amount"].Int());
        const int spins = 1 + Happens(0.5) + Happens(0.3);  // the first is free, the others cost a film
        // After the 1 to 3 spins without coins he may pay for more, up to five in all. `Pay`
        // stands last, as it takes the coins.
        for (int i = 0; i < spins || (i < 5 && Happens(0.3) && Pay("Wheel", price, 600)); ++i)
            Give("Wheel", ItemsOf(prizes[chance.NextValue() % prizes.size()]["reward"]));
    }

    void Evening() {
        for (const char* calendar : {"WinterGifts", "SweetDays"})
            if (IsOn(calendar)) OpenDoor(calendar);
        Story();
        Season("SeasonFireflies");
        Season("SeasonHarvest");
        Fair();
        if (IsOn("Puzzles") && world.first.AddDays(day).GetParts().weekday == 6)
            Give("Puzzles", ItemsOf(Meta("Puzzles")["Rewards"]));
        Presents("LevelRush", "Level rush", Config("LevelRushConfig")["Rewards"]);
        Presents("HardLevels", "Hard levels", Meta("HardLevels")["HardLevelRushRewards"]);
        if (IsOn("Survey") && !hasAnswered && (hasAnswered = true))
            Give("Survey", ItemsOf(Meta("Survey")["SurveyData"]["Reward"]["Items"]));
        if (day > 5) Earn("Team", static_cast<int>(Config("Teams")["HelpReward"].Int() * (chance.NextValue() % 4)));
        Offers();
    }

    void OpenDoor(const char* calendar) {
        const std::string today = world.first.AddDays(day).Format("MM-dd");
        // The date has no year. A door whose levels were not won that day stays shut; nothing is
        // carried over.
        for (auto& door : Meta(calendar)["Days"].Items())
            if (door["Date"].Text() == today && wonToday >= door["requiredCompletedLevels"].Int())
                Give("Calendars", ItemsOf(door["dayRewards"]["Rewards"]));
    }

    void Story() {
        // `storyDays` counts finished days, so it is also the index of the next one. A won level
        // counts as one star. With 10 and 22 needed in all, 23 wins can finish both on one
        // evening, if both are open.
        while (storyDays < std::ssize(world.storyOpens) && day >= world.storyOpens[static_cast<size_t>(storyDays)] &&
               levelsWon >= world.starsForStory[static_cast<size_t>(storyDays)]) {
            outcome.storyFinished[++storyDays] += day + 1;
            for (const char* list : {"Rewards", "DefaultRewards"})
                for (auto& reward : Config("StoryConfig")[list].Items()) {
                    const bool isRule = !reward["Rule"].IsNull();
                    // Entries with a rule apply from the fourth day on, "Even" to 4, 6 and so on,
                    // other rules to 5, 7 and so on; those without one belong to a single chapter.
                    const bool isMeant =
                        isRule ? storyDays > 3 && (reward["Rule"].Text() == "Even") == (storyDays % 2 == 0)
                               : reward["Chapter"].Int() == storyDays;
                    if (isMeant) Give("Story", ItemsOf(reward["Items"]));
                }
        }
    }

    void Season(const char* name) {
        if (!IsOn(name)) return;
        // Both seasons share these fields, so they must not be on at the same time. Points won
        // before the first evening of a new season are dropped.
        if (season != name) season = name, seasonPoints = 0, seasonStage = 0;
        const auto& stages = Meta(season)["rewards"].Items();
        for (; static_cast<size_t>(seasonStage) < stages.size(); ++seasonStage) {
            const Json& next = stages[static_cast<size_t>(seasonStage)];
            if (seasonPoints < next["points"].Int()) break;
            // A stage's points are spent: 25 points with stages of 10 reach two and keep 5.
            seasonPoints -= static_cast<int>(next["points"].Int());
            Give("Season", ItemsOf(next["freeRewards"]["rewardItems"]));
            if (kind.buysSeason) Give("Season, paid side", ItemsOf(next["premiumRewards"]["rewardItems"]));
        }
    }

    void Fair() {
        const int today = FairDay();
        if (today < 0) return;
        if (today == 0) filmOfAlbum = 0;
        Count(outcome.in, Good::Energy, "Time", 100);
        const auto& refills = Config("MergeBoardConfig")["MergeEnergyShopConfig"]["OffersPerShopProgress"].Items();
        for (size_t bought = 0; !refills.empty() && Happens(0.5); ++bought) {  // the last one is sold on and on
            const Json& refill = refills[std::min(bought, refills.size() - 1)];
            const int price = static_cast<int>(refill["CoinPrice"].Int());
            if (!Pay("Fair", price, 4 * price)) break;
            Count(outcome.in, Good::Energy, "Coins", static_cast<double>(refill["EnergyAmount"].Int()));
        }
        const auto& reached = world.fairLives[static_cast<size_t>(life)].goals;
        const Json& album = Meta("GardenFair")["album"];
        for (size_t i = 0; i < reached.size(); ++i) {
            if (static_cast<int>(reached[i].day) != today) continue;
            const auto& orders = world.fair.Objectives.Objectives;
            const auto& order = orders[std::min(i, orders.size() - 1)];
            Earn("Fair", order.CurrencyReward);
            // `energy` adds up over the life, so an order costs the difference to the goal before.
            Count(outcome.out, Good::Energy, "Orders", reached[i].energy - (i ? reached[i - 1].energy : 0));
            const int before = std::exchange(filmOfAlbum, filmOfAlbum + order.PhotoAlbumReward);
            // Steps above the old total and up to the new one: from 40 to 55, a step at 50 is
            // given, while one at 40 has been given before.
            for (auto& step : album["stagesConfig"].Items())
                if (step["currency"].Int() > before && step["currency"].Int() <= filmOfAlbum)
                    Give("Fair", ItemsOf(Json::Array({step["reward"]})));
        }
    }

    // Won levels that lead from one to the next.
    void Presents(const char* event, const char* source, const Json& presents) {
        int& before = wonInEvent[event];
        // Starts from 0 again when the event comes back.
        if (!IsOn(event)) return void(before = 0);
        for (auto& present : presents.Items())
            if (present["LevelIndex"].Int() > before && present["LevelIndex"].Int() <= before + wonToday)
                Give(source, ItemsOf(present["Items"]));
        before += wonToday;
    }

    void Offers() {
        if (IsOn("SpecialOfferCoins") && Happens(0.5) &&
            Pay("Offers", std::stoi(Meta("SpecialOfferCoins")["NewPrice"]["CoinOrStarPriceNow"].Text()), 200))
            Give("Offers", ItemsOf(Meta("SpecialOfferCoins")["Rewards"]["reward"]));
        // Chances for each day: who has 0.8 takes this offer at 0.4 and the coins below at 0.2,
        // the latter only with fewer than 200 left.
        if (IsOn("RoseFeast") && Happens(kind.buysOffers / 2))
            Give("Money", ItemsOf(Meta("RoseFeast")["Rewards"]["reward"]));
        if (kind.buysOffers > 0 && coins < 200 && Happens(kind.buysOffers / 4)) Earn("Money", 5500);
    }

    const World& world;
    const Kind& kind;
    Outcome& outcome;
    // The player's draws come from here alone: one added or skipped anywhere shifts those that
    // follow.
    match3::Random chance;
    const int life;  // of those at the fair

    int day = 0, coins = 200, boosters = 0, levelsWon = 0, wonToday = 0, attempts = 0, streak = 0, playsOn = 0,
        medals = 0;
    double lives = 5;
    int freeAttempts = 0;  // lives without a limit last for this visit
    int storyDays = 0;
    int seasonPoints = 0, seasonStage = 0;  // the next one to reach
    int filmOfAlbum = 0;                    // at the fair
    std::map<std::string, int> wonInEvent;
    bool hasAnswered = false;
    std::string season;
};

// ---- All players ----

Balance::Balance(int gamesALevel) {
    // `gamesALevel` must be at least 1, since `Attempt` takes a remainder by the number of games.
    auto made = std::make_unique<World>();
    made->levels = MeasureLevels(gamesALevel);
    // Story folders count from 1 without a gap; the first missing one ends the list.
    for (int day = 1; engine::Files::Exists(FolderOf(day)); ++day) {
        made->starsForStory.push_back(StarsOf(day) + (day > 1 ? made->starsForStory.back() : 0));
        made->storyOpens.push_back(OpeningOf(day, made->schedule));
    }
    for (int seed = 0; seed < 40; ++seed)
        made->fairLives.push_back(mergeboard::PlayLife(made->fair, {.visits = 3, .days = fairDays}, seed));

    const Schedule schedule(made->schedule);
    std::set<std::string> always;
    for (auto& day : LiveThrough(schedule, PackagedTable(), made->first, weeks * 7)) {
        auto& on = made->isOn.emplace_back(day.isOn.begin(), day.isOn.end());
        for (auto& name : day.isNew) {
            on.insert(name);
            // A new name that has no entry in the schedule has no end there either: it stays on
            // for the days after.
            if (made->schedule[name].IsNull()) always.insert(name);
        }
        on.insert(always.begin(), always.end());
        // Off, on, on, off gives -1, 0, 1, -1.
        const int before = made->fairDay.empty() ? -1 : made->fairDay.back();
        made->fairDay.push_back(on.contains("GardenFair") ? before + 1 : -1);
    }
    world = std::move(made);
}

// Here, where `World` is complete, as deleting it requires.
Balance::~Balance() = default;

Outcome Balance::Play(const Kind& kind, int players, int days) const {
    Outcome sum;
    // Seeds start at 0 for each kind, so kinds are compared on the same fair lives and the same
    // generators.
    for (int seed = 0; seed < players; ++seed) Player(*world, kind, sum, seed).Live(days);
    // Pointers, since a list of the members themselves would hold copies and the division would be
    // lost.
    for (auto* side : {&sum.in, &sum.out})
        for (auto& flows : *side)
            for (auto& [name, byWeek] : flows)
                for (double& amount : byWeek) amount /= players;
    for (auto* figures : {&sum.coinsAfterDay, &sum.levelsAfterDay, &sum.storyFinished})
        for (auto& [day, amount] : *figures) amount /= players;
    return sum;
}

}  // namespace service
