#include "game/match3/Random.h"

#include "game/match3/spare/TestColors.h"

using namespace match3;

TEST(RandomTest, SequencesAreFixedBySeed) {
    Random random;
    std::vector<int> drawn;
    for (int i = 0; i < 10; ++i) drawn.push_back(random.Range(0, 6));
    EXPECT_EQ(drawn, (std::vector{0, 0, 1, 2, 0, 1, 1, 1, 3, 5}));
    random.Reset(12345);
    EXPECT_EQ(random.NextValue(), 1029264252u);
    EXPECT_EQ(random.NextValue(), 647913051u);
    random.Reset(-1);
    EXPECT_EQ(random.Value(), 0.0091704065f);
    EXPECT_EQ(random.Value(), 0.0492555f);

    random.Reset(0);
    std::vector list{0, 1, 2, 3, 4, 5, 6, 7};
    random.ShuffleList(list);
    EXPECT_EQ(list, (std::vector{0, 1, 3, 5, 4, 2, 6, 7}));
}

TEST(RandomTest, StateIsKeptAndRestored) {
    Random random(7);
    EXPECT_EQ(random.Range(5, 5), 5);
    const auto state = random.StoreState();
    const std::array next{random.NextValue(), random.NextValue()};
    EXPECT_TRUE(random.RestoreState(state));
    EXPECT_EQ(next, (std::array{random.NextValue(), random.NextValue()}));
    EXPECT_FALSE(random.RestoreState(std::span(state).first(7)));
}

TEST(RandomTest, AColourOfAllTakesOneDraw) {
    Random random;
    EXPECT_EQ(TestDefaultRandomColorProvider(random).GetRandomColor(1), ColorType::Red);
    EXPECT_EQ(random.NextValue(), 211550770u);
}

TEST(RandomTest, AChosenItemWaitsForOthers) {
    Random random(3);
    SmartRandomPicker<char> picker(random);
    for (char item : {'a', 'b', 'c'}) picker.Add(item);
    char last = 0;
    for (int i = 0; i < 200; ++i) {
        const char picked = picker.PickRandomFromGroup();
        EXPECT_NE(picked, last);
        last = picked;
    }
    const std::array invalid{'a', 'c'};
    EXPECT_EQ(picker.PickRandomFromGroup(invalid), 'b');
}

TEST(RandomTest, PrioritiesDecideWhoIsChosen) {
    Random random;
    World world;
    auto make = [&](int priority) {
        Entity& entity = world.CreateEntity();
        entity.AddComponent<Priority>()->PriorityNumber = priority;
        return entity.AddComponent<Identifiable>();
    };
    Identifiable *x = make(0), *y = make(3), *z = make(3);
    PriorityPicker<Identifiable> picker(random, 2);
    for (auto* item : {x, y, z}) picker.Add(item);
    EXPECT_EQ(picker.PickPrioritizedComponent(nullptr), x);
    EXPECT_NE(picker.PickPrioritizedComponent(x), x);

    const auto first = picker.PickPrioritizedComponentGroup();
    ASSERT_EQ(first.size(), 2u);
    EXPECT_EQ(first[0], x);
    // Those of the choice before are passed over, unless they are given.
    const auto second = picker.PickPrioritizedComponentGroup();
    ASSERT_EQ(second.size(), 1u);
    EXPECT_EQ(second[0], first[1] == y ? z : y);
    EXPECT_EQ(picker.PickPrioritizedComponentGroup({x})[0], x);
}
