#include "game/liveops/spare/MoreExperiments.h"

// The service knows an experiment by this text.
TEST(MoreExperimentsTest, AnExperimentIsDescribedByItsParameters) {
    EXPECT_EQ(liveops::FirstAttemptBiasedRockets().parameters,
              "FirstAttemptBiasedRocketsAbTestMetadata-MinimumLevelsBeforeEndOfContent-Int32-");
    EXPECT_EQ(liveops::OnlyOdrinLevels().parameters, "");
}
