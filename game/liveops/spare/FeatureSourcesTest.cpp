#include "game/liveops/spare/FeatureSources.h"

TEST(FeatureSourcesTest, TheFirstSourceCountsWhereTwoListTheSame) {
    liveops::FeatureSources sources{"cloud", "debug"};
    int news = 0;
    engine::On told{sources.Updated, [&] { ++news; }};
    const auto available = [&] {
        std::string text;
        for (auto& one : sources.All().available) text += one.Id + ":" + one.Type + " ";
        return text;
    };
    sources.Update("debug", {.available = {{.Id = "1", .Type = "own"}, {.Id = "2", .Type = "own"}}});
    EXPECT_EQ(available(), "1:own 2:own ");
    sources.Update("cloud", {.available = {{.Id = "2", .Type = "race"}}, .upcoming = {{.Id = "1", .Type = "race"}}});
    EXPECT_EQ(available(), "2:race 1:own ") << "each list for itself";
    sources.Update("cloud", {});
    EXPECT_EQ(available(), "1:own 2:own ");
    EXPECT_EQ(news, 3);
}
