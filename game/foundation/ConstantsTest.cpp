#include "game/foundation/Constants.h"

#include "game/foundation/Assets.h"
#include "game/foundation/ConstantsTestTypes.h"

using namespace foundation;

TEST(ConstantsTest, ByName) {
    ConstantsProvider constants;
    constants.AddConstantRepository(TypeOf<testtypes::NoConstants>);
    auto errorOf = [&](auto action) -> std::string {
        try {
            action();
        } catch (const std::logic_error& error) {
            return error.what();
        }
        return "";
    };
    EXPECT_TRUE(
        errorOf([&] { constants.GetConstantValue("GAME_ID"); }).starts_with("No constant providers registered."));
    constants.AddConstantRepository(TypeOf<Constants>);
    EXPECT_EQ(constants.GetConstantValue("GAME_ID"), "hollow-mere");
    EXPECT_EQ(errorOf([&] { constants.GetConstantValue("game_id"); }), "Could not find a constant with name game_id");
    EXPECT_THROW(constants.AddConstantRepository(TypeOf<testtypes::OtherConstants>), std::logic_error);
    EXPECT_THROW(constants.AddConstantRepository(TypeOf<testtypes::NumberConstant>), std::logic_error);
    EXPECT_EQ(constants.GetConstantValue("GAME_ID"), "hollow-mere");
}

TEST(ConstantsTest, SettingsOfTheBuild) {
    auto settings = ReadBuildSettings("\uFEFFA=b=c \r\n# ours\n\nnothing\nB=\n A_2 = x y\n");
    EXPECT_EQ(settings, (std::map<std::string, std::string>{{"A", "b=c"}, {"B", ""}, {"A_2", "x y"}}))
        << "blanks around them don't count";
}
