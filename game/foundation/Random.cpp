#include "game/foundation/Random.h"

namespace foundation {

uint32_t NoiseRNG::Value(uint32_t position, uint32_t seed) {
    uint32_t mixed = position * 0xB529711Du + seed;
    mixed ^= mixed >> 8;
    mixed += 0x5BC2D348u;
    mixed ^= mixed << 8;
    mixed *= 0x1B56C4F5u;
    return mixed ^ (mixed >> 8);
}

int NoiseRNG::IntInRange(uint32_t value, int minInclusive, int maxExclusive) {
    const double width = static_cast<double>(maxExclusive) - minInclusive;
    const double drawn = std::ceil(value / 4294967295.0 * width + minInclusive) - 1;
    return static_cast<int>(std::max<double>(drawn, minInclusive));  // 0, or next to nothing, would give one less
}

int NoiseRNG::Range(int minInclusive, int maxExclusive) {
    const uint32_t value = GetNextValue();
    return minInclusive >= maxExclusive ? minInclusive : IntInRange(value, minInclusive, maxExclusive);
}

float NoiseRNG::RangeFloat(float minInclusive, float maxInclusive) {
    const float drawn = GetNextFloat();
    return minInclusive >= maxInclusive ? minInclusive : (maxInclusive - minInclusive) * drawn + minInclusive;
}

int SeededRandom::Range(int minValue, int maxExclusive) {
    const uint64_t drawn = source();
    if (minValue >= maxExclusive) return minValue;
    return static_cast<int>(minValue +
                            static_cast<int64_t>(drawn * (static_cast<int64_t>(maxExclusive) - minValue) >> 32));
}

float SeededRandom::RangeFloat(float minValue, float maxValue) {
    const float drawn = GetNextFloat();
    return minValue < maxValue ? (maxValue - minValue) * drawn + minValue : minValue;
}

const std::string& RandomName(int seed) {
    static const std::vector<std::string> names{
        "Ada",       "Adam",      "Adele",   "Agnes",    "Aidan",     "Alan",     "Albert",   "Alex",    "Alice",
        "Alma",      "Amber",     "Amelia",  "Amy",      "Andrea",    "Andrew",   "Angela",   "Anna",    "Anthony",
        "Arthur",    "Audrey",    "Barbara", "Beatrice", "Ben",       "Bella",    "Benjamin", "Bernard", "Bess",
        "Beth",      "Blake",     "Brenda",  "Brian",    "Bruce",     "Camille",  "Carl",     "Carla",   "Caroline",
        "Catherine", "Cecil",     "Celia",   "Charles",  "Charlotte", "Chloe",    "Chris",    "Clara",   "Claire",
        "Clive",     "Colin",     "Connie",  "Cora",     "Craig",     "Daisy",    "Daniel",   "Daphne",  "David",
        "Dawn",      "Dean",      "Deborah", "Dennis",   "Diana",     "Dominic",  "Donna",    "Doris",   "Dorothy",
        "Douglas",   "Duncan",    "Dylan",   "Edgar",    "Edith",     "Edward",   "Eileen",   "Elaine",  "Eleanor",
        "Elisa",     "Elizabeth", "Ella",    "Ellen",    "Elliot",    "Elsa",     "Emily",    "Emma",    "Eric",
        "Erin",      "Ernest",    "Esther",  "Ethan",    "Eva",       "Evelyn",   "Faith",    "Felix",   "Fiona",
        "Flora",     "Florence",  "Frances", "Francis",  "Frank",     "Fred",     "Gabriel",  "Gail",    "Gareth",
        "Gary",      "Gemma",     "George",  "Georgia",  "Gerald",    "Gina",     "Gladys",   "Glen",    "Gloria",
        "Grace",     "Graham",    "Grant",   "Gregory",  "Hannah",    "Harold",   "Harriet",  "Harry",   "Hazel",
        "Heather",   "Helen",     "Henry",   "Hilda",    "Holly",     "Hugo",     "Ian",      "Ida",     "Irene",
        "Iris",      "Isaac",     "Isabel",  "Ivan",     "Ivy",       "Jack",     "Jacob",    "James",   "Jane",
        "Janet",     "Jasmine",   "Jason",   "Jean",     "Jeffrey",   "Jennifer", "Jeremy",   "Jessica", "Joan",
        "Joel",      "John",      "Jonas",   "Joseph",   "Joyce",     "Judith",   "Julia",    "Julian",  "June",
        "Karen",     "Karl",      "Kate",    "Keith",    "Kevin",     "Kim",      "Laura",    "Lauren",  "Lawrence",
        "Leah",      "Leo",       "Leonard", "Lewis",    "Lila",      "Linda",    "Lisa",     "Louis",   "Louise",
        "Lucas",     "Lucy",      "Luke",    "Lydia",    "Mabel",     "Marcus",   "Margaret", "Maria",   "Marion",
        "Mark",      "Martha",    "Martin",  "Mary",     "Matthew",   "Maurice",  "Max",      "May",     "Megan",
        "Melissa",   "Michael",   "Mildred", "Miles",    "Molly",     "Monica",   "Nancy",    "Naomi",   "Nathan",
        "Neil"};
    if (seed == -1) seed = GlobalRandom::Int(0, 1000);
    return names[std::abs(seed % static_cast<int>(names.size()))];
}

std::string RandomString(int minLength, int maxLengthExclusive) {
    static constexpr std::string_view pool = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz1234567890";
    std::string text(GlobalRandom::Int(minLength, maxLengthExclusive), ' ');
    for (char& c : text) c = pool[GlobalRandom::Int(0, static_cast<int>(pool.size()))];
    return text;
}

}  // namespace foundation
