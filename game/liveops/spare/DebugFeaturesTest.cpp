#include "game/liveops/spare/DebugFeatures.h"

TEST(DebugFeaturesTest, ADevelopersListIsOnAsItSaysUntilHeTurnsIt) {
    liveops::DebugFeatureConfig list;
    list.IsActive = true;
    liveops::DebugFeatureSwitch own;
    EXPECT_FALSE(own.IsConfigEnabled(nullptr));
    EXPECT_TRUE(own.IsConfigEnabled(&list));
    EXPECT_FALSE(own.Toggle(&list));
    EXPECT_FALSE(own.IsConfigEnabled(&list));
    own.Reset(&list);
    EXPECT_TRUE(own.IsConfigEnabled(&list));
    list.IsActive = false;
    EXPECT_FALSE(own.IsConfigEnabled(&list)) << "it has no say against the list";
}
