/*
 * Computes the name, country, level, points and online times of players of whom only a number is
 * kept. Draw mixes that number with one for the trait in question, so the same arguments give the
 * same answer and nothing else needs to be stored. Level, Points and Helps take the time as an
 * argument and work out what has come together until then. Profile gathers several of these values
 * in a backend::ProfileDTO, and OfProfile leads from a profile's id back to the number.
 */
#include "service/Others.h"

#include "engine/assets/Resources.h"
#include "engine/base/DateTime.h"
#include "engine/base/Durations.h"
#include "game/foundation/Random.h"

namespace service {

static constexpr std::array firstNames{
    "Ada",   "Akira", "Alba",  "Alma",  "Amara", "Amir",  "Anna",  "Anton", "Arjun", "Aya",   "Bea",   "Ben",
    "Carla", "Chen",  "Clara", "Dario", "Diego", "Dora",  "Edda",  "Edo",   "Elif",  "Elsa",  "Emma",  "Enzo",
    "Erik",  "Eva",   "Fatma", "Felix", "Finn",  "Flora", "Frida", "Gino",  "Greta", "Hana",  "Haru",  "Henry",
    "Hugo",  "Ida",   "Ilse",  "Ines",  "Iris",  "Ivo",   "Jana",  "Jonas", "Kaia",  "Karl",  "Kofi",  "Lara",
    "Leila", "Lena",  "Leo",   "Lina",  "Luca",  "Lucy",  "Maja",  "Malik", "Marta", "Maya",  "Mika",  "Milo",
    "Mina",  "Nadia", "Nils",  "Noah",  "Nora",  "Olga",  "Omar",  "Oskar", "Otto",  "Paul",  "Pearl", "Petra",
    "Pia",   "Ravi",  "Rei",   "Rosa",  "Ruth",  "Sam",   "Sara",  "Selma", "Sofia", "Sora",  "Stan",  "Tara",
    "Theo",  "Tilda", "Tom",   "Uma",   "Vera",  "Viola", "Wanda", "Yara",  "Yuki",  "Yusuf", "Zoe"};
static constexpr std::array endings{"",     "Rose", "Bee",  "Moon",  "Fox", "Tea", "Sun", "Fern",
                                    "Plum", "Owl",  "Snow", "Berry", " B.", " K.", " M.", " S."};
static constexpr std::array countries{"DE", "GB", "US", "FR", "IT", "ES", "JP", "TR", "PL", "BR", "NL", "SE"};

// Each trait has its own `what`: 1 for eagerness, 2 for the country, 3 for the face, 5 for helps,
// 6 for the level. Two traits with the same one would rise and fall together.
uint32_t OtherPlayer::Draw(uint32_t what) const { return NoiseRNG::Value(what, number); }

double OtherPlayer::Eagerness() const {
    const double luck = Draw(1) / 4294967295.0;
    return luck * luck * luck;
}

std::optional<OtherPlayer> OtherPlayer::OfProfile(std::string_view id) {
    constexpr std::string_view kind = "other-";
    uint32_t number = 0;
    if (!id.starts_with(kind)) return std::nullopt;
    const char* end = id.data() + id.size();
    // For an unsigned number from_chars takes neither sign nor blank and reports an overflow; the
    // comparison with end refuses whatever follows the digits.
    const auto [read, error] = std::from_chars(id.data() + kind.size(), end, number);
    return error == std::errc() && read == end ? std::optional(OtherPlayer(number)) : std::nullopt;
}

// All names with all endings, in an order that looks like none; after them the same with numbers, as people do.
std::string OtherPlayer::Name() const {
    constexpr uint32_t all = firstNames.size() * endings.size(), step = 1009;
    static_assert(std::gcd(all, step) == 1);
    // 95 names and 16 endings make 1520 places. Number 1 gets place 1009, which is name 59 with
    // ending 10: MiloSnow. Without a common factor of step and all, 1520 numbers in a row fill
    // each place once.
    const uint32_t place = number % all * step % all, round = number / all;
    std::string name = fmt::format("{}{}", firstNames[place % firstNames.size()], endings[place / firstNames.size()]);
    if (round == 0) return name;
    std::erase_if(name, [](char c) { return c == ' ' || c == '.'; });  // "Carla K.", but "CarlaK62"
    // 37 and 90 have no common factor, so at one place the rounds 1 to 89 get different numbers
    // from 10 to 99, and later rounds go on from 100. Number 1521 is MiloSnow64.
    return round < 90 ? fmt::format("{}{}", name, 10 + (round * 37 + place * 53) % 90)
                      : fmt::format("{}{}", name, round + 10);
}

std::string OtherPlayer::Country() const { return countries[Draw(2) % countries.size()]; }

int NumberOfLevels() {
    static const int count = std::max<int>(1, static_cast<int>(engine::Resources::List("Levels").size()));
    return count;
}

int OtherPlayer::Level(int64_t now) const {
    constexpr int64_t opening = 1'767'225'600;  // 1 January 2026
    constexpr int least = 14;                   // who plays with others has come so far
    const int most = NumberOfLevels();
    const double luck = Draw(6) / 4294967295.0,
                 days = static_cast<double>(std::max<int64_t>(now - opening, 0)) / oneDay;
    // With 214 levels, a luck of 0.5 and an eagerness of 0.125, he starts at 14 + 0.25 * 200 = 64
    // and has 72 after 100 days.
    const double level = least + luck * luck * (most - least) + days * (0.02 + 0.5 * Eagerness());
    return std::min(static_cast<int>(level), most);
}

int OtherPlayer::Points(uint32_t event, int64_t start, int64_t now, int mostADay) const {
    // He plays once in each quarter of a day, at a time and with a success of its own.
    constexpr int64_t quarter = 6 * 3600;
    double points = 0;
    for (int64_t i = 0; start + i * quarter < now; ++i) {
        const uint32_t draw = NoiseRNG::Value(static_cast<uint32_t>(i), number ^ event);
        // The plays of later quarters lie later still, so the first one yet to come ends the sum.
        if (start + i * quarter + draw % quarter > now) break;
        points += mostADay / 4.0 * Eagerness() * (draw >> 16) / 65535;
    }
    return static_cast<int>(points);
}

int OtherPlayer::Helps(int64_t since, int64_t now) const {
    // Drawn for the day of `since`, so one rate holds for the whole span, however long it gets.
    const double luck = NoiseRNG::Value(static_cast<uint32_t>(since / oneDay), Draw(5)) / 4294967295.0;
    const double aDay = 6 + 8 * std::pow(luck, 4);  // few help much more than others
    return static_cast<int>(aDay * static_cast<double>(std::max<int64_t>(now - since, 0)) / oneDay);
}

bool OtherPlayer::IsOnline(int64_t now) const { return Draw(static_cast<uint32_t>(now / 1200)) % 5 == 0; }

backend::ProfileDTO OtherPlayer::Profile(int64_t now) const {
    const int64_t away = IsOnline(now) ? 0 : Draw(static_cast<uint32_t>(now / oneDay)) % (3 * oneDay);
    const Json progress = Json::Object{{"userProgression", Json::Object{{"progress", Level(now)}}}};
    return {.Id = ProfileId(),
            .UserName = Name(),
            .Country = Country(),
            .PublicData = progress,
            .Avatar = backend::AvatarDTO{.Type = "game", .Value = Portrait()},
            .LastActiveAt = engine::DateTime::FromUnix(static_cast<double>(now - away)).Format("yyyy-MM-ddTHH:mm:ssZ")};
}

}  // namespace service
