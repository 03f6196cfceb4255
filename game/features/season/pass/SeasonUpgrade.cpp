/*
 * Takes the JSON of a season through one upgrade step, the one that `from` names. A number outside
 * 0 to 16 gives nullopt, and one without a branch here gives the season back unchanged. The stages
 * are edited in the copy `rows`, which goes back into `meta` at the end.
 */
#include "game/features/season/pass/SeasonData.h"

namespace features::season {

using engine::Json;

static Json Reminder(int minimumStage, int times, int days, int hours) {
    return Json::Object{{"minimumStage", minimumStage},
                        {"maximumTimes", times},
                        {"daysBeforeEndToStartShowingView", days},
                        {"minimumHoursGap", hours}};
}

static Json Group(const Json& row, const std::string& side) {
    return Json::Object{{"rewardItems", row[side + "Reward"]},
                        {"chestTier", row[side + "RewardChest"].Int()},
                        {"timeLimitedRewardSeconds", 0},
                        {"isTimeLimitedDoubleUp", false}};
}

std::optional<Json> UpgradedSeason(Json meta, int from) {
    if (from < 0 || from >= 17) return std::nullopt;
    const auto hasPoints = [](const Json& row) { return row["points"].IsNumber(); };
    const Json rewards = std::as_const(meta)["rewards"];  // makes no entry where there is none
    Json::Array rows = rewards.Items();
    // Step 7 subtracts points, so a row without a number stops it. An empty array passes both
    // checks.
    if ((from == 7 && !std::ranges::all_of(rows, hasPoints)) || ((from == 7 || from == 8) && !rewards.IsArray()))
        throw std::invalid_argument("the season has no stages that can be read");
    if (from == 2) meta["aboutToEndView"] = Reminder(6, 4, 5, 16);
    if (from == 3) {
        meta["rewardPromotion"] = Json::Object{{"promotedRewardIdentifier", "PF_Chihuahua"}};
        // The row at index 20 gets mode 2, the one at index 5 gets mode 4. `at` throws
        // std::out_of_range if there are fewer than 21 rows, or if one of these two has no premium
        // item.
        for (auto [row, mode] : {std::pair(20u, 2), {5u, 4}}) {
            Json::Array items = rows.at(row)["premiumReward"].Items();
            items.at(0)["spotlightDisplayMode"] = mode;
            rows[row]["premiumReward"] = std::move(items);
        }
    }
    if (from == 4)
        meta["extraStagesPurchase"] = Json::Object{
            {"extraStagesIAPIdentifier", ""}, {"offerFromStage", 0}, {"offerUntilStage", 0}, {"extraStagesAmount", 0}};
    if (from == 5) {
        // The old key stays in the season, with null in it.
        const Json view = std::exchange(meta["aboutToEndView"], nullptr);
        meta["aboutToEndReminder"] = view.IsNull() ? Reminder(5, 5, 10, 24) : view;
        meta["targetedStagesReminder"] = Json::Object{{"targetStagesToShowReminder", Json::Array{5, 10, 15}}};
    }
    if (from == 6)
        meta["mainViewContext"] = Json::Object{{"showMainViewOnAppLaunchUnclaimedRewards", false},
                                               {"showMainViewOnAppLaunchNonPurchaser", false}};
    // Goes from the last row to the first, since a row needs the running total before it: 10, 30,
    // 60 becomes 10, 20, 30. Forwards, the last would be 60 - 20 = 40. The first row keeps its
    // number.
    if (from == 7)  // they were counted from the beginning
        for (size_t i = rows.size(); i-- > 1;)
            rows[i]["points"] = rows[i]["points"].Int() - rows[i - 1]["points"].Int();
    if (from == 8)
        for (auto& row : rows) {
            row["premiumRewards"] = Group(row, "premium");
            row["freeRewards"] = Group(row, "free");
        }
    if (from >= 9 && from <= 12) meta["skin"] = "";
    // Without rows nothing is written, so a season that had no rewards doesn't gain an empty list.
    if (!rows.empty()) meta["rewards"] = std::move(rows);
    return meta;
}

}  // namespace features::season
