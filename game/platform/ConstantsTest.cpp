#include "game/platform/Constants.h"

namespace platform {
namespace {

TEST(Constants, ComeFromTheBuildAndTheEnvironment) {
    setenv("ITUNES_ID", "0123456789", 1);
    const ConstantsProvider constants;
    unsetenv("ITUNES_ID");
    EXPECT_EQ(constants.GetConstantValue("GAME_ID"), "hollow-mere");
    EXPECT_EQ(constants.GetConstantValue("ITUNES_ID"), "0123456789");
    EXPECT_EQ(constants.GetConstantValue("HMAC_SIGNATURE_SECRET"), "");
    EXPECT_THROW(constants.GetConstantValue("game_id"), std::out_of_range);
}

}  // namespace
}  // namespace platform
