#pragma once

// What one player does brings his whole team something: he buys a season's ticket, and all others find a gift in the chat.
// What is in it stands in the configuration "TeamGift", by what it is for. Another one is a line there, and one here that
// shares it:
//
//     On bought{needs.season.TicketGiven, [this] { ShareIfEnabled(seasonPassBought); }};

#include "game/economy/RewardGrid.h"
#include "game/feature/RewardGiver.h"
#include "game/feature/TakenGifts.h"
#include "game/features/season/pass/Season.h"
#include "game/features/teams/chat/ChatTab.h"
#include "game/foundation/FiberRunner.h"
#include "game/persistence/PlayersRecord.h"

namespace features::teams {

ENUMVALUES("TeamGiftSourceIds") std::vector<std::string> TeamGiftSourceIds();

ENUMVALUES("TeamGiftRewardItemIds") std::vector<std::string> TeamGiftRewardItemIds();  // "Inventory|Coin"

struct TeamGiftReward {
    KEY("id") TITLE("Id") MARK("GridColumns", 9) SCHEMAENUM("TeamGiftRewardItemIds") std::string Id;
    KEY("amount") TITLE("Amount") MARK("GridColumns", 3) int Amount = 0;
};
struct TeamGiftRewardsPackage {
    KEY("items") TITLE("Items") std::vector<TeamGiftReward> Items;
};
struct TeamGiftData {
    KEY("Source") SCHEMAENUM("TeamGiftSourceIds") std::string Source;  // Source of gift
    KEY("Rewards") TeamGiftRewardsPackage Rewards;                     // Awarded upon claiming shared gift in TeamChat
    DESCRIPTION("Toggle to disable sending this gift, but keep rewards in config for requests done before disabling")
    KEY("Enabled") bool Enabled = false;
};
struct CONFIG("TeamGift") REQUIREALL TeamGiftConfig {
    DESCRIPTION("Maps source of shared team gift(ex. SeasonPassBought) and rewards to claim in team chat")
    KEY("TeamGifts") std::vector<TeamGiftData> TeamGifts;
    DESCRIPTION(
        "Time to show chat messages in hours, ex. 72 means team gift messages from last 3 days will be shown in family "
        "chat")
    KEY("ExpirationTimeInHours") int ExpirationTimeInHours = 72;

    const TeamGiftData* Find(const std::string& source) const;  // one with something in it; none if there is none
};

inline constexpr const char* seasonPassBought = "SeasonPassBought";

// In the chat: another member's, with what is in it, or one's own, with how many have had it.
class COMPONENT() REQUIRES(ui::UIElement) TeamGiftEntry : public Component {
public:
    FIELD(0) Handle<accounts::UserImageWidget> face;
    FIELD(0) Handle<UILabel> nameLabel, dateLabel, taken;
    FIELD() std::vector<Handle<economy::RewardItem>> rewards;
    FIELD(0) Handle<views::AnimatedButton> take;
    FIELD() Handle<engine::Object> about;  // says why it is there; a press on the row shows and hides it
    HANDLER void ToggleInfo(ui::UIEvent) { about->SetActive(!about->IsActive()); }
    BUTTON(TakeGift) Event<> TakePressed;
    On pressed;
    void Show(const economy::InventoryService& inventory, const std::vector<economy::ItemAmount>& items);

protected:
    void Created() override;

private:
    float plainHeight = 0;  // with one row of rewards
};

struct TeamGifts : composition::SystemComposer {
    struct Needs {
        backend::Backend& backend;
        TeamAssets& assets;
        MyTeam& mine;
        TeamCalls& calls;
        TeamWindow& window;
        Chat& chat;
        ChatRows& rows;
        season::SeasonPass& season;
        RewardGiver& rewards;
        economy::InventoryService& inventory;
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        analytics::IAnalytics& analytics;
    } needs;
    const ConfigGetter<TeamGiftConfig> config = needs.configuration.GetConfiguration<TeamGiftConfig>();
    const persistence::PlayersRecord<Claiming> giving{needs.settings, needs.storage, "Team", "GivingGift"},
        taking{needs.settings, needs.storage, "Team", "TakingGift"};
    Fiber sharing, action;
    FiberRunner showing{};
    const persistence::Saved<TakenGifts> taken{needs.settings};  // the chat may still list them
    std::set<std::string> missing;  // in the configuration: sources of gifts that he has seen; each is logged once
    composition::Step rows{[this] {
        needs.rows.Sources.emplace_back([this](std::vector<ChatRow>& rows) { AddGifts(rows); });
        needs.window.joining.untaken.emplace_back(
            [this] { return std::ranges::any_of(needs.chat.Gifts(), [this](auto& gift) { return CanTake(gift); }); });
    }};
    On bought{needs.season.TicketGiven, [this] { ShareIfEnabled(seasonPassBought); }};
    On opened{needs.window.Opened, [this] {
                  if (const std::string source = giving.Load().Id; !source.empty()) sharing.Start(Share(source));
                  if (const std::string id = taking.Load().Id; !id.empty()) Do(Take(id, nullptr));
              }};

    bool IsEnabled(const std::string& source) const;
    std::vector<economy::ItemAmount> ItemsOf(const std::string& source) const;  // that this game can give
    void ShareIfEnabled(const std::string& source) {
        if (IsEnabled(source)) sharing.Start(Share(source));
    }
    Routine<> Share(std::string source);  // nobody waits for it: without a line it is done later
    Routine<> Take(std::string gift, Handle<TeamGiftEntry> entry);
    void Do(Routine<> next) {
        if (action.IsTerminated()) action.Start(needs.rows.Hold(std::move(next)));
    }

private:
    bool IsShown(const backend::TeamGiftDTO& gift) const;
    bool IsOwn(const backend::TeamGiftDTO& gift) const;
    bool CanTake(const backend::TeamGiftDTO& gift) const;
    void AddGifts(std::vector<ChatRow>& rows);
    void Fill(TeamGiftEntry& entry, const backend::TeamGiftDTO& gift);
};

COMMAND("RequestTeamGift", "Sends request to share gift with family") void RequestTeamGift(TeamGifts& gifts,
                                                                                           const std::string& source);
COMMAND("ClaimTeamGift", "Sends request to claim team gift with given request id") void ClaimTeamGift(
    TeamGifts& gifts, const std::string& requestId);
COMMAND("IsSourceEnabled", "Checks if given source is enabled in config") std::string IsSourceEnabled(
    TeamGifts& gifts, const std::string& source);

}  // namespace features::teams
