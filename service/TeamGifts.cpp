/*
 * Lets a member give a present to his whole team and lets the others claim it once each. A gift is
 * a single row for the team, and each claim adds a row to taken, which is what HasTaken and the
 * lists in GiftsFor read. Sharing goes through the checks in AddGifts to GiveToAll, claiming
 * through HasTaken to TakeGift. GiftsLast sets how long a gift can be seen and claimed and how
 * soon the same source can be shared again.
 */
#include "engine/base/Collections.h"
#include "engine/base/Durations.h"
#include "service/TeamLife.h"
#include "service/Teams.h"

namespace service {

using namespace backend;
using engine::Row;

// In seconds, to be compared with the times in the tables; without a configured value it is 72
// hours, so 259200.
int64_t Teams::GiftsLast() const {
    const Json gifts = Configured("TeamGift");
    return 3600 * (gifts.Has("ExpirationTimeInHours") ? gifts["ExpirationTimeInHours"].Int() : 72);
}

// Checks nothing itself: whether the source is known and the sender may give again is up to the
// caller. The values follow the order of the table's columns.
std::string Teams::GiveToAll(const std::string& team, const std::string& sender, const std::string& source,
                             int64_t now) {
    const std::string id = service.NewId();
    service.records.NoteChange("Gift", sender);
    file.Do("INSERT INTO gift VALUES (?, ?, ?, ?, ?)", id, team, sender, source, now);
    return id;
}

bool Teams::HasTaken(const std::string& gift, const std::string& profile) const {
    return file.Find("SELECT gift FROM taken WHERE gift = ? AND profile = ?", gift, profile).has_value();
}

// Nobody changes teams for the sake of gifts.
std::optional<std::string> Teams::TakeGift(const std::string& gift, const std::string& profile, int64_t now) {
    // One query settles who may take it: a current member of the gift's team, not the giver, who
    // joined before it was given, while it still lasts. A gift from the very second he joined is
    // not for him, as the comparison is strict.
    const auto source = file.Find(
        "SELECT source FROM gift JOIN member ON member.team = gift.team WHERE gift.id = ? AND member.profile = ? AND "
        "gift.profile != member.profile AND gift.time > member.since AND gift.time >= ?",
        gift, profile, now - GiftsLast());
    // Empty means that he gets nothing and nothing was stored; the caller isn't told which
    // condition failed.
    if (!source || HasTaken(gift, profile)) return std::nullopt;
    // The same kind of limit as for helping: only for a gift whose giver was new when he gave it,
    // counting the gifts of the last day he took from people who have since gone from the team.
    // Gifts from long-standing members are not held back.
    if (file.Find("SELECT id FROM gift WHERE id = ? AND " + IsNew("gift.profile", "gift.team", "gift.time"), gift) &&
        std::stoi(*file.Find("SELECT count(*) FROM taken JOIN gift ON gift.id = taken.gift WHERE taken.profile = ? AND "
                             "gift.time > ? AND " +
                                 IsGone("gift.profile", "gift.team"),
                             profile, now - oneDay)) >= mostOfNewcomers)
        return std::nullopt;
    service.records.NoteChange("Gift", gift);
    file.Do("INSERT INTO taken VALUES (?, ?)", gift, profile);
    return source;
}

// Leaves out gifts from before the member joined, as TakeGift does, but keeps his own and those
// already claimed.
std::vector<TeamGiftDTO> Teams::GiftsFor(const std::string& profile, const std::string& team, int64_t now,
                                         Faces& faces) const {
    std::vector<TeamGiftDTO> gifts;
    file.Each(
        "SELECT gift.id, gift.profile, source, time FROM gift JOIN member ON member.team = gift.team "
        "WHERE gift.team = ? AND member.profile = ? AND time > since AND time >= ? ORDER BY time",
        [&](const Row& row) {
            gifts.push_back({.Id = row.Text(0),
                             .Team = TeamDTO{.Id = team},
                             .Profile = faces.Of(row.Text(1)),
                             .TriggerEventId = row.Text(2),
                             .CreatedAt = TimeText(row.Number(3))});
        },
        team, profile, now - GiftsLast());
    // Adds who has claimed each gift, so the game can tell whether the viewer is among them.
    for (auto& gift : gifts)
        file.Each(
            "SELECT profile FROM taken WHERE gift = ?",
            [&](const Row& row) { gift.AlreadyClaimedIds.push_back(row.Text(0)); }, gift.Id);
    return gifts;
}

void Teams::AddGifts() {
    service.On(TeamGiftShareRequest, [this](Asked& asked, const ShareTeamGiftRequestParameters& wanted) {
        const std::string me = OwnProfile(service, asked).Id, &source = wanted.TriggerEventId;
        const Team team = Own(me);
        // Only sources the game is configured with are accepted, so no made-up text gets into the
        // table and out to the team.
        if (!Contains(Configured("TeamGift")["TeamGifts"].Items(), source,
                      [](auto& gift) { return gift["Source"].Text(); }))
            throw Refusal(ReturnCode::ValidationError, "What is this gift for?");
        // One gift for each source at a time: he can share the same one again once the last has
        // run out. Another source is not affected.
        if (file.Find("SELECT id FROM gift WHERE profile = ? AND source = ? AND time >= ?", me, source,
                      asked.now - GiftsLast()))
            throw Refusal(ReturnCode::NotAllowedOperation, "His last one is still there");
        constexpr int mostGifts = 5;  // of one member, all in each answer to all others
        // Counts his gifts from all sources over three days; with five there, the sixth is
        // refused.
        if (std::stoi(*file.Find("SELECT count(*) FROM gift WHERE profile = ? AND time > ?", me,
                                 asked.now - 3 * oneDay)) >= mostGifts)
            throw Refusal(ReturnCode::NotAllowedOperation, "So many presents can't be true");
        const std::string id = GiveToAll(team.id, me, source, asked.now);
        life->Gave(team.id, id, asked.now);
        return ShareTeamGiftRequestResult{TeamGiftDTO{.Id = id}};
    });
    // What it brings is known to the game, which asks until it has heard the answer.
    service.On(GiftClaimRequest, IfLost::UntilHeard, [this](Asked& asked, const ClaimGiftRequestParameters& wanted) {
        const std::string me = OwnProfile(service, asked).Id;
        // Asked here as well as in TakeGift, because TakeGift answers all failures alike and the
        // game should hear that he has taken it before rather than that there is no gift.
        if (HasTaken(wanted.GiftId, me)) throw Refusal(ReturnCode::NotAllowedOperation, team_refusals::giftTakenBefore);
        const auto source = TakeGift(wanted.GiftId, me, asked.now);
        if (!source) throw Refusal(ReturnCode::NotAllowedOperation, team_refusals::noGift);
        // The source goes back with the id, since it is what tells the game which gift this was.
        return ClaimGiftRequestResult{TeamGiftDTO{.Id = wanted.GiftId, .TriggerEventId = *source}};
    });
}

}  // namespace service
