/*
 * Connects the rules in Help with what the player sees: rows in the chat, the view in which he
 * chooses what to ask for, and the show of what he gets. Pleas come from the chat's data and
 * become rows whose presses start Give or Claim; Choose leads from the selection to Help::Ask.
 * After a help, a claim or a request the chat is asked for news, since its data is what the rows
 * are built from. While a help is being shown, the rows are held, so that an answer can't take the
 * row away under it.
 */
#include "game/features/teams/help/HelpSystem.h"

#include "game/audio/Sounds.h"
#include "game/economy/Inventory.h"
#include "game/economy/RewardGrid.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"

namespace features::teams {

// ---- A request in the chat ----

// Each once; what this build doesn't know is left out. One alone stands in the middle.
static void ShowItems(std::vector<Handle<UISprite>> places, std::vector<std::string> items,
                      const economy::InventoryService& inventory) {
    std::set<std::string> seen;
    // The set lets the first of equal items through and has the others removed; the order stays.
    std::erase_if(items, [&](auto& item) { return !inventory.DoesItemExist(item) || !seen.insert(item).second; });
    if (items.size() == 1) {
        // Sorted from left to right, the middle place is turned to the front, where the one item
        // goes: of places at -50, 0 and 50, the one at 0 becomes the first. The list is a copy, so
        // the view keeps its own order.
        std::ranges::sort(places, {}, [](auto& place) { return place->GetTransform().LocalPosition().x; });
        std::ranges::rotate(places, places.begin() + std::ssize(places) / 2);
    }
    // Places without an item are hidden, and items beyond the last place aren't shown. A row can
    // be used again for another plea, so both states are set.
    for (size_t i = 0; i < places.size(); ++i) {
        places[i]->GetObject().SetActive(i < items.size());
        if (i < items.size()) economy::SetSpriteForItem(inventory, *places[i], items[i]);
    }
}

static std::string InfoOf(const Plea& plea, bool isOwn, int reward) {
    const bool isForLives = plea.Kind == HelpKind::Lives;
    std::string info =
        L::Get(isForLives ? "Each friend can send one life." : "The more friends help, the longer the boosters last.");
    if (isOwn && isForLives) info += "\n" + L::Get("They arrive in the inbox.");
    if (!isOwn && reward > 0) info += "\n" + L::Format("You get {0} coins for helping.", reward);
    return info;
}

// The text sits in a box, and it is the box as a whole that opens and closes.
void PleaEntry::ToggleInfo(ui::UIEvent) {
    engine::Object& box = *info->GetObject().Parent();
    box.SetActive(!box.IsActive());
}

// Own requests and those of others come from different templates, so the parts that are checked
// first may be missing in one of them. The bar and the info have to be in both. Can be called
// again for the same row with a newer plea.
void PleaEntry::Show(const Plea& plea, const Help& rules, const engine::Template& tierLook) {
    const MyTeam& mine = rules.needs.mine;
    const bool isOwn = plea.By.Id == mine.ProfileId();
    if (face) face->Show(AvatarOf(plea.By));
    if (nameLabel) accounts::ShowName(*nameLabel, plea.By.UserName);
    if (dateLabel) dateLabel->SetText(AgeText(mine.SecondsSince(plea.CreatedAt)));
    // More may have helped than were needed: 6 helpers for an amount of 5 are shown as 5/5.
    const int helpers = std::min(static_cast<int>(plea.Helpers.size()), plea.Amount);  // some help him all the same
    bar->SetValue(static_cast<float>(helpers), plea.Amount);
    if (helped) helped->SetText(fmt::format("{}/{}", helpers, plea.Amount));
    bar->progressLabel->GetObject().SetActive(!helped);  // its tiers say it
    if (gift) gift->SetText(std::to_string(rules.needs.access.config->HelpReward));
    if (help) ShowGiven(rules.HasGiven(plea), rules);
    if (claim) claim->SetGrayed(!rules.CanClaim(plea));
    ShowItems(items, plea.Items, rules.needs.inventory);
    info->SetText(InfoOf(plea, isOwn, rules.needs.access.config->HelpReward));
    ShowTiers(plea, isOwn, tierLook);
}

// Also used alone, to turn the button gray before the bar starts to move. The coins beside it
// vanish once he has helped, or if there are none to get.
void PleaEntry::ShowGiven(bool isGiven, const Help& rules) const {
    help->SetGrayed(isGiven);
    gift->GetObject().Parent()->SetActive(!isGiven && rules.needs.access.config->HelpReward > 0);
}

// First makes as many marks as there are tiers, keeping those of an earlier plea, then fills them
// all in. Without tiers, as for lives, none are left.
void PleaEntry::ShowTiers(const Plea& plea, bool isOwn, const engine::Template& look) {
    while (tiers.size() < plea.Tiers.size()) {
        tiers.emplace_back(look.Create<HelpTier>());
        tiers.back()->GetObject().SetParent(&bar->GetObject(), engine::Keep::Local);
        tiers.back()->GetObject().SetLayerBelow(GetObject().layer);
    }
    for (; tiers.size() > plea.Tiers.size(); tiers.pop_back()) tiers.back()->GetObject().Destroy();
    for (size_t i = 0; i < plea.Tiers.size(); ++i) {
        const auto& tier = plea.Tiers[i];
        auto& shown = *tiers[i];
        shown.own->SetActive(isOwn);
        shown.other->SetActive(!isOwn);
        // Counts all helpers, not the number limited to the plea's amount.
        shown.done->SetActive(static_cast<int>(plea.Helpers.size()) >= tier.Helps);
        shown.time->SetText(L::Format("{0} min.", tier.Reward));
        // The place is the tier's share of the full amount: 2 helps of 4 are at 0.5. The 1 keeps
        // an amount of 0 from being divided by.
        bar->PlaceTransformAtFillPosition(shown.GetObject(), static_cast<float>(tier.Helps) / std::max(plea.Amount, 1),
                                          -4);
    }
}

void HelpSystem::Add(std::vector<ChatRow>& rows, Plea plea) {
    const bool isOwn = plea.By.Id == needs.mine.ProfileId();
    const std::string folder = plea.Kind == HelpKind::Lives ? "TeamLivesRequestsAssets/" : "TeamBoosterRequestsAssets/";
    const std::string kind = plea.Kind == HelpKind::Lives ? "LivesRequestMessage" : "BoosterRequestMessage";
    const engine::DateTime created = TimeOf(plea.CreatedAt);
    const bool waits = isOwn && plea.Kind == HelpKind::Boosters;  // for him to take what is in it
    // Rows are sorted by time. His own request for boosters counts as at least as new as CameAt,
    // so older talk doesn't bury it; the others keep the time at which they were made.
    rows.push_back(
        {waits ? std::max(created, needs.rows.CameAt) : created,
         {plea.Id, needs.assets.GetTemplate(folder + (isOwn ? "My" : "Other") + kind), [this, plea](Object& row, int) {
              auto& entry = *row.Get<PleaEntry>();
              entry.Show(plea, help, *needs.assets.GetTemplate("TeamBoosterRequestsAssets/BoosterHelpTierIndicator"));
              // The row may have served another plea before. Without this, one press would also
              // start what was meant for that one. The plea is captured as a copy, since the list
              // it came from is gone by the time of a press.
              entry.presses.clear();
              entry.presses.emplace_back(entry.HelpPressed, [this, plea, shown = Handle(entry)] {
                  // While the thanks for this plea are still being shown, a second press does
                  // nothing, instead of telling him that he has already helped.
                  if (!thanked.contains(plea.Id)) Do(Give(plea, shown));
              });
              entry.presses.emplace_back(entry.ClaimPressed, [this, plea, shown = Handle(entry)] {
                  // Decided at the press and not when the row was filled, as it may have been
                  // claimed since then.
                  Do(help.CanClaim(plea) ? Claim(plea.Id, Help::Claims::NowPressed, shown) : SayWhyNot(plea.Id));
              });
          }}});
}

// A kind that is hidden adds no rows, even if the chat has requests of it.
void HelpSystem::AddPleas(std::vector<ChatRow>& rows) {
    if (!IsHidden(HelpKind::Lives))
        for (auto& request : needs.chat.LifeRequests()) Add(rows, Plea::From(request));
    if (!IsHidden(HelpKind::Boosters))
        for (auto& request : needs.chat.BoosterRequests()) Add(rows, Plea::From(request));
}

// The tier that it reaches is marked as soon as the bar is there.
Routine<> HelpSystem::ShowHelp(Handle<PleaEntry> entry, Plea plea) {
    // The plea is still the one from before the help, so the bar goes from its number to one more,
    // say from 2 to 3 of 5. Then the player is added to the helpers, and the whole row is shown
    // from that. The entry is checked again, as the row may have gone during the animation.
    const int helpers = static_cast<int>(plea.Helpers.size());
    entry->ShowGiven(true, help);
    co_await entry->bar->Animate(helpers, helpers + 1, plea.Amount, entry->progressBarAnimationTime);
    plea.Helpers.push_back(needs.mine.ProfileId());
    if (entry) entry->Show(plea, help, *needs.assets.GetTemplate("TeamBoosterRequestsAssets/BoosterHelpTierIndicator"));
}

// A failed help ends here without a show. Otherwise Thank is handed over and not awaited, so this
// routine ends while the coins are still flying.
Routine<> HelpSystem::Give(Plea plea, Handle<PleaEntry> entry) {
    if (const auto thanks = co_await help.Give(plea)) thanking.Run(Thank(thanks, std::move(plea), entry));
}

// Meanwhile he may help others. With the last help a request goes: its row stays until that has been seen.
Routine<> HelpSystem::Thank(RewardGiver::Granted thanks, Plea plea, Handle<PleaEntry> entry) {
    // Set before the first wait, so that no press gets in between. The cleanup runs however the
    // routine ends; a plea left in the set would ignore presses from then on, and asking the chat
    // lets a finished request go.
    thanked.insert(plea.Id);
    OnExit seen{[this, id = plea.Id] {
        thanked.erase(id);
        needs.chat.Ask();
    }};
    // The wait for the call has to be gone before the show starts, and the rows are already held
    // during it.
    co_await needs.rows.Hold(TeamCalls::UntilWaitHasGone());
    economy::QuickRewardData coins;
    std::vector<Routine<>> all;
    // Without a row there is no bar to move and no place for the coins to start from, but the
    // coins are shown all the same.
    if (entry) {
        all.push_back(ShowHelp(entry, plea));
        coins.WorldPos = entry->help->GetTransform().Position();
        coins.Layer = entry->GetObject().layer;
    }
    if (needs.access.config->HelpReward > 0) {
        audio::Sounds::Play("Coin");
        all.push_back(needs.rewards.Show(thanks, std::move(coins)));
    }
    // The bar and the coins run side by side, and the rows are held until both have ended.
    co_await needs.rows.HoldWhile(FiberHelper::RunParallel(std::move(all)));
}

// CanClaim says no for two reasons. Having taken it is checked first, since such a request may
// well have had enough help.
Routine<> HelpSystem::SayWhyNot(std::string plea) {
    if (help.taken.contains(plea))
        co_return co_await needs.calls.Tell(L::Get("Already claimed"),
                                            L::Get("You have already claimed the contents of this request."));
    co_await needs.calls.Tell(L::Get("Not enough help"),
                              L::Get("You have not yet received the minimum amount of help. You can't claim until your "
                                     "request reaches the lowest tier."));
}

Routine<> HelpSystem::Claim(std::string plea, Help::Claims when, Handle<PleaEntry> entry) {
    const auto boosters = co_await help.Claim(plea, when);
    // Asked whatever came of the claim: after a refusal too, the chat may be showing something
    // that is out of date.
    needs.chat.Ask();
    if (entry && help.taken.contains(plea)) entry->claim->SetGrayed(true);  // until the chat's next answer, without it
    // Nothing to show after a failure, or if no tier had been reached.
    if (!boosters) co_return;
    economy::DefaultGiftRewardData present;
    present.RewardTier = economy::GiftRewardTier::Regular;
    present.RewardText = L::Get("From your friends");
    co_await needs.rewards.Show(boosters, std::move(present));
}

// ---- Asking for something ----

bool HelpSystem::CanAskFor(HelpKind kind) const {
    if (IsHidden(kind)) return false;
    if (kind == HelpKind::Lives) return true;
    const TeamConfig& rules = *needs.access.config;
    const auto isKnown = [this](auto& item) { return needs.inventory.DoesItemExist(item.ItemId); };
    return rules.EnableBoostersHelpRequests && !rules.BoosterTiers.empty() &&
           std::ranges::any_of(rules.HelpBoosters, isKnown);  // others only later versions can give
}

static void ShowGray(const Object& choice, bool isGray) {  // its pictures; the button has a look of its own
    // Looks at the direct children alone. White gives a picture its own colors back.
    for (auto& child : choice.Children())
        if (auto* picture = child->Get<UISprite>(); picture && !child->Get<views::AnimatedButton>())
            picture->SetColor(isGray ? engine::Color(0.6f, 0.6f, 0.6f, 1) : engine::Color(1, 1, 1, 1));
}

// Brings the button up to date twice a second until the pause is over. It then ends, with the
// button still gray if the inbox is full of lives. The handle ends the loop when the view has gone
// before that.
Routine<> HelpSystem::ShowPause(Handle<views::AnimatedButton> button, HelpKind kind) {
    while (button) {
        const int64_t left = help.SecondsLeft(kind);
        const bool isGray = left > 0 || (kind == HelpKind::Lives && help.IsInboxFull());
        button->SetGrayed(isGray);
        ShowGray(*button->GetObject().Parent(), isGray);
        button->SetTitle(left > 0 ? L::FormatSecondsAsColumnSeparated(left, "", HideHoursIfZero) : L::Get("Request"));
        if (left == 0) co_return;
        co_await Wait{0.5f};
    }
}

Routine<> HelpSystem::SayInboxFull() {
    co_await needs.calls.Tell(L::Get("Inbox full"),
                              L::Get("You need to claim lives from your inbox before making a new request."));
}

// The first of his own requests that has reached a tier and isn't taken yet; an empty text if
// there is none.
std::string HelpSystem::RequestToClaim() const {
    for (auto& request : needs.chat.BoosterRequests()) {
        const Plea plea = Plea::From(request);
        if (plea.By.Id == needs.mine.ProfileId() && help.CanClaim(plea)) return plea.Id;
    }
    return {};
}

// A press on what can't be asked for now leaves the choice open, unless he finds boosters behind it.
Routine<std::optional<HelpKind>> HelpSystem::ChooseKind() {
    auto& view = needs.assets.Create<RequestSelectorView>("TeamChatAssets/RequestSelectorView");
    view.amount->SetText(fmt::format("+{}", needs.lives.LifeRegenerationMaxCount()));
    view.lives->SetActive(CanAskFor(HelpKind::Lives));
    view.boosters->SetActive(CanAskFor(HelpKind::Boosters));
    // Different means that exactly one is shown. Its height and depth are kept, and just the
    // sideways position goes to 0.
    if (view.lives->IsActive() != view.boosters->IsActive()) {  // one alone stands in the middle
        auto& place = (view.lives->IsActive() ? view.lives : view.boosters)->transform;
        place.SetLocalPosition(Vec3(0, place.LocalPosition().y, place.LocalPosition().z));
    }
    std::vector<std::string> items;
    for (auto& item : needs.access.config->HelpBoosters) items.push_back(item.ItemId);
    ShowItems(view.items, std::move(items), needs.inventory);
    // These run beside the question and belong to this routine, so the buttons count down for as
    // long as the view waits for an answer.
    const Fiber lives(ShowPause(view.askForLives, HelpKind::Lives)),
        boosters(ShowPause(view.askForBoosters, HelpKind::Boosters));
    Fiber saying;
    // The question below ends with the first event that it is given. The buttons' own events can't
    // be used for that, since some presses must leave the view open.
    Event<> asksForLives, asksForBoosters, goesBack;
    const On livesPressed{view.LivesPressed, [&] {
                              // During a pause a press does nothing, as the button shows the time
                              // that is left. A full inbox is explained instead, and the view
                              // stays.
                              if (help.SecondsLeft(HelpKind::Lives) > 0) return;
                              if (help.IsInboxFull())
                                  saying.Start(SayInboxFull());
                              else
                                  asksForLives.Raise();
                          }};
    const On boostersPressed{view.BoostersPressed, [&] {
                                 if (help.SecondsLeft(HelpKind::Boosters) == 0)
                                     asksForBoosters.Raise();
                                 else if (const std::string open = RequestToClaim(); !open.empty()) {
                                     // Raised before the view closes, so that the chat is already
                                     // on its way to the boosters that wait for him.
                                     needs.rows.Wanted.Raise(open);
                                     goesBack.Raise();
                                 }
                             }};
    // Closing, going back, losing the team and losing the connection all give an empty result,
    // which Choose takes as no wish at all.
    co_return co_await views::Ask<std::optional<HelpKind>>(needs.views, view,
                                                           {{asksForLives, HelpKind::Lives},
                                                            {asksForBoosters, HelpKind::Boosters},
                                                            {goesBack, {}},
                                                            {view.ClosePressed, {}},
                                                            {needs.mine.Moved, {}},  // he has been sent away
                                                            {needs.calls.ConnectionLost, {}}});
}

Routine<> HelpSystem::Choose() {
    const auto kind = co_await ChooseKind();
    if (!kind) co_return;
    // The pause may be over while boosters from the last request still wait. They have to be
    // claimed first, so this is checked before the service is asked, and the chat goes to that
    // request.
    if (const std::string open = RequestToClaim(); *kind == HelpKind::Boosters && !open.empty()) {
        needs.rows.Wanted.Raise(open);
        co_return co_await needs.calls.Tell(
            L::Get("Claim Boosters"),
            L::Get("You need to claim boosters from your current request before making a new one."));
    }
    // A request that failed ends here. Otherwise the chat hears that he has spoken and is asked at
    // once, so that his new request appears without waiting.
    if (!co_await help.Ask(*kind)) co_return;
    needs.rows.Spoke.Raise();
    needs.chat.Ask();
}

}  // namespace features::teams
