/*
 * Holds the rules for helping in a team, without any views of its own. Records from the service
 * become Pleas; asking, giving and claiming go through TeamCalls, and what is won goes to the
 * RewardGiver. Three kinds of memory work together: the pauses between requests are saved, a claim
 * is noted until it has been answered, and the sets given and taken bridge the time until the
 * chat's data has caught up. Give and Claim return nullptr when there is nothing to show.
 */
#include "game/features/teams/help/Help.h"

#include "engine/base/Collections.h"
#include "engine/base/DateTime.h"
#include "engine/base/Durations.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Localization.h"

namespace features::teams {

using namespace backend::team_refusals;
using economy::ItemAmount;

// ---- Requests ----

static std::vector<std::string> SendersOf(const std::vector<backend::ReceivedItemsDTO>& received) {
    // Somebody who is listed twice stays in twice, as the length of this list counts as the number
    // of helps.
    std::vector<std::string> senders;
    for (auto& item : received) senders.push_back(item.Sender);
    return senders;
}

// Splits at commas and drops empty parts: "A,,B" gives A and B, and an empty text gives nothing.
// Spaces are kept as part of a name.
static std::vector<std::string> ItemsOf(std::string_view joined) {
    std::vector<std::string> items;
    for (auto part : joined | std::views::split(','))
        if (!part.empty()) items.emplace_back(part.begin(), part.end());
    return items;
}

// A request without a profile gets an empty one, so its By.Id is empty. Items and Tiers stay empty
// for lives.
Plea Plea::From(const backend::LivesRequestDTO& request) {
    return {.Kind = HelpKind::Lives,
            .Id = request.Id,
            .CreatedAt = request.CreatedAt,
            .By = request.Profile.value_or(backend::ProfileDTO()),
            .Amount = request.Amount,
            .Helpers = SendersOf(request.ReceivedLives)};
}

// The full amount is what the last tier needs, which relies on the tiers coming with the lowest
// first: tiers at 1, 3 and 5 helps give 5. Without tiers it is 0.
Plea Plea::From(const backend::TierBoostersRequestDTO& request) {
    return {.Kind = HelpKind::Boosters,
            .Id = request.Id,
            .CreatedAt = request.CreatedAt,
            .By = request.Profile.value_or(backend::ProfileDTO()),
            .Amount = request.Tiers.empty() ? 0 : request.Tiers.back().Helps,
            .Helpers = SendersOf(request.ReceivedItems),
            .Items = ItemsOf(request.Type),
            .Tiers = request.Tiers};
}

// The last tier that has been reached decides, so the tiers must be in rising order. With 10
// minutes for 1 help and 30 for 3, four helps give 30 * 60 = 1800 seconds of each booster. Below
// the first tier nothing is won, and the list is empty.
std::vector<ItemAmount> WonBoosters(const backend::InventoryTierItemDTO& claimed) {
    int minutes = 0;
    for (auto& tier : claimed.Tiers)
        if (tier.Helps <= claimed.ReceivedHelps) minutes = tier.Reward;
    std::vector<ItemAmount> won;
    if (minutes > 0)
        for (auto& item : ItemsOf(claimed.Type)) won.push_back({item, minutes * 60});
    return won;
}

// ---- When he may ask ----

static std::string NameOf(HelpKind kind) { return kind == HelpKind::Lives ? "LIFE" : "BOOSTER"; }

// These are keys in the saved state. With another text, a pause that is already saved would no
// longer be found.
static const char* PauseOf(HelpKind kind) {
    return kind == HelpKind::Lives ? "TeamLivesForVistellivesRequestCooldown"
                                   : "TeamBoostersForVistelboostersRequestCooldown";
}

constexpr int64_t ticksPerSecond = 10'000'000;
// The whole text has to be a number: "12x" gives 0, and so does one too big for 64 bits, as
// from_chars then leaves ticks as it was. The upper limit is 10,000 years of 366 days, about 3.2 *
// 10^18 ticks, so that differences with the present stay far within 64 bits.
static int64_t ReadTicks(const std::string& text) {  // 0 if it is no time
    constexpr int64_t most = 10'000 * 366 * int64_t{oneDay} * ticksPerSecond;
    int64_t ticks = 0;
    const char* end = text.data() + text.size();
    const bool isNumber = std::from_chars(text.data(), end, ticks).ptr == end;
    return isNumber && ticks > 0 && ticks < most ? ticks : 0;
}

// Moves the start of counting from 1970 back to that of an empty DateTime, then goes from seconds
// to ticks. The saved pauses are in this form.
static int64_t TicksOf(int64_t secondsSince1970) {
    return (secondsSince1970 + static_cast<int64_t>(engine::DateTime::FromUnix(0) - engine::DateTime())) *
           ticksPerSecond;
}

// Times are compared as numbers first, since as texts "9" would come after "10". A kind that is
// missing here starts as an empty text, which reads as 0, so the other side's end is taken. Kinds
// that just this side has are left alone.
void HelpState::MergeFromOther(const HelpState& newest, const HelpState*) {
    for (auto& [kind, end] : newest.PauseEnds)
        PauseEnds[kind] = std::ranges::max(PauseEnds[kind], end, {}, [](const std::string& text) {
            return std::pair(ReadTicks(text), text);  // what can't be read still has to end the same on both phones
        });
}

// No saved pause, an unreadable one and one that is over all give 0. The division drops the rest:
// 25,000,000 ticks are 2 seconds, and less than one second counts as over.
int64_t Help::SecondsLeft(HelpKind kind) const {
    const auto end = state->PauseEnds.find(PauseOf(kind));
    if (end == state->PauseEnds.end()) return 0;
    return std::max<int64_t>(ReadTicks(end->second) - TicksOf(needs.mine.Now()), 0) / ticksPerSecond;
}

// Replaces the old end even if that was later, and saves at once. With 0 seconds the entry stays
// but ends now, which SecondsLeft reads as no pause.
void Help::SetPause(HelpKind kind, int64_t seconds) {
    state->PauseEnds[PauseOf(kind)] = std::to_string(TicksOf(needs.mine.Now() + seconds));
    state.Save();
}

// Shortens but never lengthens: with 7200 seconds left and 3600 configured, 3600 remain, while a
// pause of 600 stays as it is.
void Help::LimitPauses() {
    const int longest = needs.access.config->RequestCooldownDuration;
    for (const HelpKind kind : {HelpKind::Lives, HelpKind::Boosters})
        if (SecondsLeft(kind) > longest) SetPause(kind, longest);
}

void Help::EndPauses() {
    for (const HelpKind kind : {HelpKind::Lives, HelpKind::Boosters}) SetPause(kind, 0);
}
void AskTeamAgain(Help& help) { help.EndPauses(); }

bool Help::IsInboxFull() const {
    constexpr int full = 15;
    return std::ranges::count_if(needs.inbox.GetAll(), [](auto& item) { return item->ItemType() == "life"; }) >= full;
}

void Help::Tell(const std::string& plea, HelpKind kind, const char* what) const {
    needs.analytics.LogEvent(TeamActivityEvent{{.TeamId = needs.mine.Get().Id}, plea, NameOf(kind), what});
}

Routine<bool> Help::Ask(HelpKind kind) {
    std::string id;
    if (kind == HelpKind::Lives) {
        const auto wanted = [this] {
            return backend::RequestLivesInTeamParameters{.Amount = needs.lives.LifeRegenerationMaxCount(),
                                                         .KeepInventoryItemRequests = true};
        };
        const auto reply = co_await needs.calls.Ask(backend::RequestLivesInTeam, wanted,
                                                    {"Failed to send request for life. Please try again later."});
        if (!reply.WasSuccessful()) co_return false;
        if (reply.result.LivesRequest) id = reply.result.LivesRequest->Id;
    } else {
        const auto wanted = [this] {
            backend::RequestTierBoostersInTeamParameters now{.KeepProfileLivesRequests = true};
            for (auto& tier : needs.access.config->BoosterTiers)
                now.Tiers.push_back({tier.Helps, tier.UnlimitedDuration});
            std::vector<std::string> items;
            for (auto& item : needs.access.config->HelpBoosters) items.push_back(item.ItemId);
            // The same form with commas that ItemsOf takes apart when the request comes back.
            now.Type = fmt::format("{}", fmt::join(items, ","));
            return now;
        };
        const auto reply = co_await needs.calls.Ask(backend::RequestTierBoostersInTeam, wanted,
                                                    {"Failed to send request for boosters. Please try again later."});
        if (!reply.WasSuccessful()) co_return false;
        if (reply.result.InventoryItemRequest) id = reply.result.InventoryItemRequest->Id;
    }
    // Reached after a success, so a request that failed costs no pause and he can try again at
    // once. The id may be empty here if the answer had no request in it; that still counts as
    // asked.
    SetPause(kind, needs.access.config->RequestCooldownDuration);
    Tell(id, kind, "REQUEST");
    co_return true;
}

// ---- Helping ----

bool Help::HasGiven(const Plea& plea) const {
    return given.contains(plea.Id) || Contains(plea.Helpers, needs.mine.ProfileId());
}

// The plea is taken by value because the routine goes on after its caller's copy may be gone.
// Somebody who has helped before is told so without a call to the service.
Routine<RewardGiver::Granted> Help::Give(Plea plea) {
    if (HasGiven(plea)) {
        co_await needs.calls.Tell(
            L::Get("Already helped"),
            L::Get("You already helped this member with their request. You can only help once for "
                   "each request."));
        co_return nullptr;
    }
    bool isGiven = false;
    if (plea.Kind == HelpKind::Lives) {
        const Failure failure{"Could not send life. Please try again later.",
                              {{noLifeRequest, "All lives for this request has already been sent."},
                               {lifeSentBefore, "You already sent a life to this request."}}};
        isGiven = (co_await needs.calls.Ask(backend::SendLifeInTeam, {plea.Id}, failure)).WasSuccessful();
    } else {
        const Failure failure{"Could not send booster. Please try again later.",
                              {{noBoosterRequest, "All boosters for this request has already been sent."},
                               {boosterSentBefore, "You already sent a booster to this request."}}};
        isGiven = (co_await needs.calls.Ask(backend::SendTierBoosterInTeam, {plea.Id}, failure)).WasSuccessful();
    }
    if (!isGiven) co_return nullptr;
    // Noted before anything else happens, so that HasGiven is true at once for the rows and for a
    // second press.
    given.insert(plea.Id);
    Tell(plea.Id, plea.Kind, "ACCEPT");
    std::vector<ItemAmount> thanks;  // also without any he has helped
    if (const int coins = needs.access.config->HelpReward; coins > 0)
        thanks.push_back({economy::InventoryItem::Coin, coins});
    co_return needs.rewards.Grant(thanks, "TeamSendItem");
}

// ---- Boosters that others have given ----

Routine<RewardGiver::Granted> Help::Claim(std::string plea, Claims when) {
    // The note is written before the service is asked; if it can't be kept, nothing is claimed.
    // Otherwise a lost answer would leave boosters that are handed out there and missing here.
    if (!claiming.Keep({plea})) co_return nullptr;
    const Failure failure{"Could not claim boosters. Please try again later.",
                          {{claimedBefore, "You already claimed these items."},
                           {boosterSentBefore, "You already sent a booster to this request."}}};
    const auto reply = co_await needs.calls.Ask(backend::ClaimTierBoostersInTeam, {plea},
                                                when == Claims::NowPressed ? failure : Failure());
    // Without an answer nobody knows whether the claim went through, so the note stays, and
    // Unheard names it for another try. Any answer ends it, a refusal too.
    if (!reply.WasAnswered()) co_return nullptr;
    claiming.Delete();
    if (!reply.WasSuccessful() || !reply.result.InventoryItemRequest) co_return nullptr;
    // Comes before the look at what was won, so that a request with nothing in it counts as taken
    // as well.
    taken.insert(plea);
    const auto won = WonBoosters(*reply.result.InventoryItemRequest);
    if (won.empty()) co_return nullptr;
    co_return needs.rewards.Grant(won, when == Claims::NowPressed ? "TeamClaimDonation" : "UnclaimedTeamDonation");
}

}  // namespace features::teams
