#include "service/Others.h"

#include "game/foundation/Random.h"

namespace service {

static constexpr std::array firstNames{
    "Ada",  "Alba",  "Amir",  "Anna", "Bea",   "Ben",   "Carla", "Chen", "Clara", "Dora",  "Edo",
    "Elif", "Emma",  "Enzo",  "Eva",  "Fatma", "Finn",  "Greta", "Hana", "Hugo",  "Ida",   "Ines",
    "Ivo",  "Jana",  "Jonas", "Kaia", "Lara",  "Leo",   "Lina",  "Luca", "Maja",  "Marta", "Mika",
    "Milo", "Mina",  "Nadia", "Nils", "Nora",  "Olga",  "Oskar", "Paul", "Petra", "Ravi",  "Rosa",
    "Sara", "Selma", "Sofia", "Tara", "Theo",  "Tilda", "Uma",   "Vera", "Wanda", "Yuki",  "Zoe"};
static constexpr std::array countries{"DE", "GB", "US", "FR", "IT", "ES", "JP", "TR", "PL", "BR", "NL", "SE"};
static constexpr std::array teamWords{"Rose",  "Tulip", "Fern",   "Willow", "Poppy", "Clover",
                                      "Maple", "Thyme", "Cherry", "Ivy",    "Daisy", "Lavender"};
static constexpr std::array teamEnds{"Garden", "Friends", "Club", "Corner", "Company", "Lane", "Circle", "Stars"};
static constexpr std::array sayings{"Good morning, everybody!",     "That level was a hard one.",
                                    "Thank you for the lives!",     "Who has seen the new flowers?",
                                    "One more level, then to bed.", "We can win this one!",
                                    "Hello from the garden."};

uint32_t OtherPlayer::Draw(uint32_t what) const { return NoiseRNG::Value(what, number); }

double OtherPlayer::Eagerness() const {
    const double luck = Draw(1) / 4294967295.0;
    return luck * luck * luck;
}

std::string OtherPlayer::Name() const {
    const std::string name = firstNames[Draw(0) % firstNames.size()];
    const uint32_t kind = Draw(4) % 4;  // some add a number, some a letter
    if (kind == 0) return fmt::format("{}{}", name, Draw(5) % 99 + 1);
    if (kind == 1) return fmt::format("{} {}.", name, static_cast<char>('A' + Draw(5) % 26));
    return name;
}

std::string OtherPlayer::Country() const { return countries[Draw(2) % countries.size()]; }

std::string OtherPlayer::NameOfTeam(uint32_t team) {
    const uint32_t draw = NoiseRNG::Value(7, ~team);
    return fmt::format("{} {}", teamWords[draw % teamWords.size()], teamEnds[draw / 100 % teamEnds.size()]);
}

int OtherPlayer::Level(int64_t now) const {
    constexpr int64_t opening = 1'735'689'600;  // of the game, 1 January 2025
    const int64_t joined = opening + Draw(6) % (365 * 86400);
    const double days = static_cast<double>(std::max<int64_t>(now - joined, 0)) / 86400;
    return 1 + static_cast<int>(days * (0.5 + 20 * Eagerness()));
}

int OtherPlayer::Points(uint32_t event, int64_t start, int64_t now, int mostADay) const {
    // He plays once in each quarter of a day, at a time and with a success of its own.
    constexpr int64_t quarter = 6 * 3600;
    double points = 0;
    for (int64_t i = 0; start + i * quarter < now; ++i) {
        const uint32_t draw = NoiseRNG::Value(static_cast<uint32_t>(i), number ^ event);
        if (start + i * quarter + draw % quarter > now) break;
        points += mostADay / 4.0 * Eagerness() * (draw >> 16) / 65535;
    }
    return static_cast<int>(points);
}

std::string OtherPlayer::Words(int64_t now) const {
    const uint32_t draw = Draw(static_cast<uint32_t>(now / 3600));
    return draw % 8 == 0 ? sayings[draw / 8 % sayings.size()] : "";
}

}  // namespace service
