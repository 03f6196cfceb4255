#include "game/foundation/Random.h"

using namespace foundation;

TEST(RandomTest, Noise) {
    EXPECT_EQ(NoiseRNG::Value(1, 0), 0x0258FDE3u);
    EXPECT_EQ(NoiseRNG::Value(3, 12345), 0xE122E337u);
    EXPECT_EQ(NoiseRNG::Value(2, static_cast<uint32_t>(-1)), 0x628123BFu);
    NoiseRNG random;
    EXPECT_EQ(random.Range(0, 10), 0);
    EXPECT_EQ(random.Range(3, 3), 3) << "is a draw too";
    EXPECT_EQ(random.Range(0, 10), 2);
    EXPECT_EQ(NoiseRNG::IntInRange(0, 5, 10), 5);
    EXPECT_EQ(NoiseRNG::IntInRange(1, 0, 10), 0);
    EXPECT_EQ(NoiseRNG::IntInRange(1, 2'000'000'000, 2'000'000'010), 2'000'000'000);
    EXPECT_EQ(NoiseRNG::IntInRange(0xFFFFFFFF, 0, 10), 9);
    EXPECT_EQ(NoiseRNG::IntInRange(0xFFFFFFFF, INT_MIN, INT_MAX), INT_MAX - 1);
    EXPECT_THROW(EngineRandomFactory().MakeRandom(1), std::invalid_argument);
}

TEST(RandomTest, RangesAndShuffles) {
    SeededRandom seeded(5), same(5);
    EngineRandom shared;
    for (IRandom* random : std::initializer_list<IRandom*>{&seeded, &shared}) {
        std::set<int> drawn;
        for (int i = 0; i < 500; ++i) drawn.insert(random->Range(-2, 3));
        EXPECT_EQ(drawn, (std::set{-2, -1, 0, 1, 2}));
        EXPECT_GE(random->Range(INT_MIN, INT_MAX), INT_MIN);
    }
    for (int i = 0; i < 501; ++i) same.Range(0, 1);
    EXPECT_EQ(seeded.GetNextFloat(), same.GetNextFloat()) << "each draw takes one step";

    std::vector<int> list(10);
    std::iota(list.begin(), list.end(), 0);
    ShuffleNoSameIndices(list, seeded);
    for (int i = 0; i < 10; ++i) EXPECT_NE(list[i], i);
    Shuffle(list, seeded);
    std::ranges::sort(list);
    for (int i = 0; i < 10; ++i) EXPECT_EQ(list[i], i);
    EXPECT_EQ(GetRandom(std::vector<int>()), 0);
}

TEST(RandomTest, Lottery) {
    struct Fixed : IRandom {
        float next = 0;
        float GetNextFloat() override { return next; }
        int Range(int from, int) override { return from; }
        float RangeFloat(float from, float) override { return from; }
    } random;
    Lottery<std::string> lottery;
    EXPECT_EQ(lottery.PickRandomItem(random), std::nullopt);
    lottery.Add(1, "a");
    lottery.Add(3, "b");
    lottery.Add(0, "never");
    for (auto [drawn, item] :
         std::vector<std::pair<float, std::string>>{{0, "a"}, {0.25f, "a"}, {0.3f, "b"}, {1, "b"}}) {
        random.next = drawn;
        EXPECT_EQ(lottery.PickRandomItem(random), item) << drawn;
    }
    lottery.ChanceModifier = [](const std::string& item, float weight) { return item == "b" ? 0 : weight; };
    EXPECT_EQ(Lottery(lottery).PickRandomItem(random), "b") << "a copy has the tickets only";
    EXPECT_EQ(lottery.PickRandomItem(random, true), "a");
    EXPECT_EQ(lottery.PickRandomItem(random, true), "b") << "all weigh nothing: the first";
    EXPECT_EQ(lottery.Count(), 1);
}
