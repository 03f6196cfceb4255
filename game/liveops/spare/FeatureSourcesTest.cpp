#include "game/liveops/spare/FeatureSources.h"

TEST(FeatureSourcesTest, TheFirstSourceCountsWhereTwoListTheSame) {
    liveops::FeatureSources sources{"cloud", "debug"};
    int news = 0;
    engine::On told{sources.Updated, [&] { ++news; }};
    const auto available = [&] {
        std::string text;
        for (auto& one : sources.All().available) text += one.Id + ":" + one.Type + "/" + *one.Source + " ";
        return text;
    };
    sources.Update("debug", {.available = {{.Id = "1", .Type = "own"}, {.Id = "2", .Type = "own"}}});
    EXPECT_EQ(available(), "1:own/debug 2:own/debug ");
    sources.Update("cloud", {.available = {{.Id = "2", .Type = "race"}}, .upcoming = {{.Id = "1", .Type = "race"}}});
    EXPECT_EQ(available(), "2:race/cloud 1:own/debug ") << "each list for itself";
    sources.Update("cloud", {});
    EXPECT_EQ(available(), "1:own/debug 2:own/debug ");
    EXPECT_EQ(news, 3);
}
