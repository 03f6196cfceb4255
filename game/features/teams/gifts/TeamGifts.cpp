#include "game/features/teams/gifts/TeamGifts.h"

#include "engine/base/Collections.h"
#include "game/analytics/Analytics.h"
#include "game/audio/Sounds.h"
#include "game/economy/GameItems.h"
#include "game/economy/Inventory.h"
#include "game/economy/ItemDefinitions.h"
#include "game/features/teams/help/Help.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"
#include "game/ui/Label.h"

namespace features::teams {

using backend::TeamGiftDTO;

std::vector<std::string> TeamGiftSourceIds() { return {seasonPassBought}; }
std::vector<std::string> TeamGiftRewardItemIds() { return economy::GameItemIds(); }

const TeamGiftData* TeamGiftConfig::Find(const std::string& source) const {
    const auto fits = [&](auto& gift) { return gift.Source == source && !gift.Rewards.Items.empty(); };
    const auto found = std::ranges::find_if(TeamGifts, fits);
    return found == TeamGifts.end() ? nullptr : &*found;
}

std::vector<economy::ItemAmount> TeamGifts::ItemsOf(const std::string& source) const {
    std::vector<economy::ItemAmount> items;
    if (const auto* known = config->Find(source))
        for (auto& reward : known->Rewards.Items)
            items.push_back({economy::GameItemId::Deserialize(reward.Id).item, reward.Amount});
    return needs.inventory.WhatCanBeGiven(std::move(items));
}

static void LogMissing(const std::string& source) {
    Log::Error("Teams", "Gift source: {} is either missing or has missing rewards in TeamGiftConfig", source);
}

// ---- In the chat ----

void TeamGiftEntry::Created() { plainHeight = ui::GetElementSize(GetObject()).y; }

void TeamGiftEntry::Show(const economy::InventoryService& inventory, const std::vector<economy::ItemAmount>& items) {
    for (size_t i = 0; i < rewards.size(); ++i) {
        rewards[i]->GetObject().SetActive(i < items.size());
        if (i < items.size()) rewards[i]->Show(inventory, items[i]);
    }
    const bool isCounted =
        items.size() == 1 && !inventory.GetItemMetaData<economy::UnlimitedItemMetaData>(items[0].ItemId);
    if (isCounted && !rewards.empty()) rewards[0]->label->SetText(L::FormatNumber(items[0].Amount));  // "2", not "x2"
    constexpr size_t inOneRow = 2;
    constexpr float rowHeight = 92;
    const bool hasSecondRow = rewards.size() > inOneRow && items.size() > inOneRow;
    auto& element = *ui::GetElement(GetObject());
    element.SetSizeAndDoLayout({element.Size().x, plainHeight + (hasSecondRow ? rowHeight : 0)});
}

void TeamGifts::Fill(TeamGiftEntry& entry, const TeamGiftDTO& gift) {
    if (entry.face && gift.Profile) entry.face->Show(AvatarOf(*gift.Profile));
    const std::string name = accounts::NameToShow(gift.Profile ? gift.Profile->UserName : "");
    if (entry.nameLabel) entry.nameLabel->SetText(L::Format("{0}'s treat", name));
    if (entry.dateLabel) entry.dateLabel->SetText(AgeText(needs.mine.SecondsSince(gift.CreatedAt)));
    if (entry.taken) entry.taken->SetText(std::to_string(gift.AlreadyClaimedIds.size()));
    const std::string& source = gift.TriggerEventId;
    if (!config->Find(source) && missing.insert(source).second) LogMissing(source);
    const auto items = ItemsOf(source);
    entry.Show(needs.inventory, items);
    if (entry.take) entry.take->SetGrayed(items.empty() || taken->Has(gift.Id));  // he would get nothing for it
    entry.pressed = On(entry.TakePressed, [this, id = gift.Id, isEmpty = items.empty(), shown = Handle(entry)] {
        if (!isEmpty && !taken->Has(id)) Do(Take(id, shown));
    });
}

bool TeamGifts::IsOwn(const TeamGiftDTO& gift) const {
    return gift.Profile && gift.Profile->Id == needs.mine.ProfileId();
}

// One whose date can't be read is over.
bool TeamGifts::IsShown(const TeamGiftDTO& gift) const {
    if (needs.chat.IsHidden(ChatMessageType::GiftRequest)) return false;
    const int64_t age = needs.mine.Now() - static_cast<int64_t>(TimeOf(gift.CreatedAt).ToUnix());
    const bool isOver = age > int64_t{3600} * config->ExpirationTimeInHours;
    return !isOver && !Contains(gift.AlreadyClaimedIds, needs.mine.ProfileId());
}

bool TeamGifts::CanTake(const TeamGiftDTO& gift) const {
    return IsShown(gift) && !IsOwn(gift) && !taken->Has(gift.Id) && !ItemsOf(gift.TriggerEventId).empty();
}

void TeamGifts::AddGifts(std::vector<ChatRow>& rows) {
    for (auto& gift : needs.chat.Gifts()) {
        if (!IsShown(gift)) continue;
        const engine::DateTime created = TimeOf(gift.CreatedAt);
        const std::string whose = IsOwn(gift) ? "My" : "Other";
        const auto look = [&](const std::string& source) {
            return needs.assets.Load<engine::Template>(
                fmt::format("TeamGiftRequestsAssets/{}{}TeamGiftRequestMessage", whose, source));
        };
        const auto own = look(gift.TriggerEventId);
        rows.push_back({whose == "Other" ? std::max(created, needs.rows.CameAt) : created,
                        {gift.Id, own ? own : look(""),
                         [this, gift](Object& row, int) { Fill(*row.Get<TeamGiftEntry>(), gift); }}});
    }
}

// ---- Giving and taking ----

bool TeamGifts::IsEnabled(const std::string& source) const {
    const auto* gift = config->Find(source);
    return gift && gift->Enabled;
}

Routine<> TeamGifts::Share(std::string source) {
    if (!config->Find(source)) co_return LogMissing(source);
    if (!needs.mine.IsMember()) co_return;
    giving.Save({source});
    const auto reply =
        co_await needs.backend.Call(backend::TeamGiftShareRequest, {source}, backend::Priority::Interactive);
    if (!reply.WasAnswered()) co_return;
    giving.Delete();
    if (!reply.WasSuccessful()) co_return;
    needs.analytics.LogEvent(TeamActivityEvent{{.TeamId = needs.mine.Get().Id},
                                               reply.result.Gift ? reply.result.Gift->Id : "",
                                               "TEAM_GIFT source:" + source,
                                               "REQUEST"});
    needs.chat.Ask();
}

Routine<> TeamGifts::Take(std::string gift, Handle<TeamGiftEntry> entry) {
    if (!taking.Keep({gift})) co_return;
    const Failure failure{entry ? "This gift can't be taken right now." : nullptr,  // not since the last run
                          {{backend::team_refusals::giftTakenBefore, "You already claimed these items."}}};
    const auto reply = co_await needs.calls.Ask(backend::GiftClaimRequest, {gift}, failure);
    if (!reply.WasAnswered()) co_return;
    taking.Delete();
    needs.chat.Ask();
    const auto items =
        reply.result.Gift ? ItemsOf(reply.result.Gift->TriggerEventId) : std::vector<economy::ItemAmount>();
    if (!reply.WasSuccessful() || items.empty() || !taken->Add(gift)) co_return;
    taken.Save();
    const auto granted = needs.rewards.Grant(items, "TeamGiftClaimed");
    if (entry) entry->take->SetGrayed(true);
    constexpr size_t mostInPassing = 2;  // more are shown in a view of their own
    if (items.size() > mostInPassing) {
        economy::DefaultRewardData all;
        all.BlockOtherViews = true;
        co_return co_await needs.rewards.Show(granted, std::move(all));
    }
    co_await TeamCalls::UntilWaitHasGone();
    economy::QuickRewardData shown;
    if (entry) {
        shown.WorldPos = entry->take->GetTransform().Position();
        shown.Layer = entry->GetObject().layer;
    }
    audio::Sounds::Play("Gathered");
    // Meanwhile he may take the next one.
    showing.Run(needs.rows.HoldWhile(needs.rewards.Show(granted, std::move(shown))));
}

// ---- For the console ----

void RequestTeamGift(TeamGifts& gifts, const std::string& source) { gifts.sharing.Start(gifts.Share(source)); }
void ClaimTeamGift(TeamGifts& gifts, const std::string& requestId) { gifts.Do(gifts.Take(requestId, nullptr)); }
std::string IsSourceEnabled(TeamGifts& gifts, const std::string& source) {
    return TrueOrFalse(gifts.IsEnabled(source));
}

}  // namespace features::teams
