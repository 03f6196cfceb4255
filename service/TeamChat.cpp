/*
 * Keeps a team's messages and its pleas for help in database tables and answers the game's
 * requests about them. AddChat, AddHelp and AddBoosterHelp register the handlers; a handler works
 * out who asks and which team he is in, checks limits, writes rows and, where something new was
 * said, asked or helped, tells life. Pleas for lives and for boosters share one table and one
 * type, told apart only by whether tiers is empty. A plea goes from Ask through Answer and Help
 * until it is closed by enough lives, by a claim or by its age. The chat answer gathers messages,
 * pleas and gifts in one reply.
 */
#include "engine/base/DateTime.h"
#include "engine/base/Durations.h"
#include "engine/base/Text.h"
#include "game/foundation/Texts.h"
#include "service/Others.h"
#include "service/Players.h"
#include "service/TeamLife.h"
#include "service/Teams.h"

namespace service {

using namespace backend;
using namespace backend::team_refusals;
using engine::Row;

// ---- What is said ----

void Teams::Say(const std::string& team, const std::string& sender, std::string_view type, std::string_view text,
                double time) {
    // The id is left to the table. The rest of the code takes a higher id to mean a later message,
    // both for what a game has yet to receive and for which message is the oldest.
    file.Do("INSERT INTO message (team, time, sender, type, text) VALUES (?, ?, ?, ?, ?)", team, time, sender, type,
            text);
    NoteSeen(sender, static_cast<int64_t>(time));
    // Runs after the insert, so the new message is counted too: the 1001st makes tooMany 1, and
    // one old message goes.
    ForgetOldWords(team, sender, static_cast<int64_t>(time));
}

// The oldest go; but strangers who come to talk don't wipe out what its members have said.
void Teams::ForgetOldWords(const std::string& team, const std::string& sender, int64_t now) {
    constexpr int kept = 1000, ofStrangers = 500;
    const int tooMany = std::stoi(*file.Find("SELECT count(*) FROM message WHERE team = ?", team)) - kept;
    if (tooMany <= 0) return;
    std::string whose;
    // With 1001 messages, 501 of them by senders IsNew picks out, only the oldest of those 501
    // goes; with 500 of them, the oldest of all goes, whoever wrote it. When the sender is an
    // OtherPlayer, whose stays empty and the oldest of all goes as well.
    if (!OtherPlayer::OfProfile(sender)) {
        const std::string byStrangers = " AND " + IsNew("sender", "message.team", "?2");
        const auto count = file.Find("SELECT count(*) FROM message WHERE team = ?1" + byStrangers, team, now);
        if (std::stoi(*count) > ofStrangers) whose = byStrangers;
    }
    // The parameters are numbered because ?2 appears only inside whose; without the numbers,
    // tooMany would move to another place when whose is empty.
    file.Do(
        "DELETE FROM message WHERE id IN (SELECT id FROM message WHERE team = ?1" + whose + " ORDER BY id LIMIT ?3)",
        team, now, tooMany);
}

// The max keeps the time from going back when an older moment is noted after a newer one. A
// profile without a member row changes nothing.
void Teams::NoteSeen(const std::string& profile, int64_t now) {
    file.Do("UPDATE member SET seen = max(seen, ?) WHERE profile = ?", now, profile);
}

// Expects the columns id, time, sender, type, text in that order. The sender is left for the
// caller to fill in, as that takes Faces. A system message carries its text as the trigger in Meta
// and leaves Text empty.
static ChatMessageDTO ReadMessage(const Row& row, const std::string& team) {
    const std::string type = row.Text(3), text = row.Text(4);
    const bool isSystem = type == "system";
    return {.Id = row.Text(0),
            .Text = isSystem ? "" : text,
            .Meta = isSystem ? Json(Json::Object{{"trigger", text}}) : Json(),
            .Team = team,
            .Type = type,
            .CreatedAt = engine::DateTime::FromUnix(row.Number(1)).Format("yyyy-MM-ddTHH:mm:ss.fffZ")};
}

void Teams::AddChat() {
    service.On(GetTeamChat, [this](Asked& asked, const GetTeamChatParameters& wanted) {
        const std::string me = OwnProfile(service, asked).Id;
        const Team team = Own(me);
        // Comes before anything is read, so that whatever it adds is already part of this answer.
        CatchUp(me, asked.now);

        Faces faces(service.records, asked.now);
        // The id counts only if that message still exists in this team. After it has been
        // forgotten, or after a change of team, last is empty: the game is told to refresh fully
        // and gets all messages from id 0 on.
        const auto last = wanted.LastReceivedMessageId
                              ? file.Find("SELECT id FROM message WHERE id = ? AND team = ?",
                                          std::atoll(wanted.LastReceivedMessageId->c_str()), team.id)
                              : std::nullopt;
        GetTeamChatResult result{.FullRefresh = !last};
        // Read from the newest down so that faces.Of is asked about a sender's latest message
        // first; the reverse below puts the list back into the order it was said.
        file.Each(
            "SELECT id, time, sender, type, text FROM message WHERE team = ? AND id > ? ORDER BY id DESC",
            [&](const Row& row) {
                result.Messages.push_back(ReadMessage(row, team.id));
                result.Messages.back().Sender = faces.Of(row.Text(2));  // games show the latest one with all his words
            },
            team.id, last ? std::stoll(*last) : 0);
        std::ranges::reverse(result.Messages);
        // Empty tiers mean a plea for lives, others go to the list for boosters. HelpsFor is asked
        // with the viewer, so he finds his own help among those received.
        for (auto& plea : PleasFor(me, team.id, asked.now)) {
            const auto received = HelpsFor(plea, me, asked.now);
            if (plea.tiers.empty())
                result.LifeRequests.push_back(
                    {plea.id, faces.Of(plea.profile), plea.amount, received, TimeText(static_cast<double>(plea.time))});
            else
                result.TierHelpRequests.push_back({plea.id, faces.Of(plea.profile), plea.amount, received,
                                                   TimeText(static_cast<double>(plea.time)), plea.items, plea.tiers});
        }
        result.LevelHelpRequests = LevelHelpOf(team.id, faces);
        result.ClaimableGifts = GiftsFor(me, team.id, asked.now, faces);
        for (auto& member : MembersOf(team.id)) {
            const auto other = OtherPlayer::OfProfile(member.profile);
            // Someone seen 119 seconds ago is online, at exactly 120 he no longer is. An
            // OtherPlayer can also count by his own IsOnline, whatever his row says.
            result.OnlineMembersCount += member.seen > asked.now - 120 || (other && other->IsOnline(asked.now));
        }
        return result;
    });

    service.On(SendTeamChatMessage, [this](Asked& asked, const SendTeamChatMessageParameters& wanted) {
        constexpr int mostAMinute = 10;
        const std::string me = OwnProfile(service, asked).Id;
        const Team team = Own(me);
        // Cut twice: first to double the limit, so that PlainText never gets an endless text yet
        // has some to spare for what it and Trim take away, then to the limit itself.
        const std::string plain = PlainText(engine::FirstCharacters(wanted.Text, 2 * mostChatCharacters)),
                          text = engine::FirstCharacters(std::string(foundation::Trim(plain)), mostChatCharacters);
        // Checked after trimming, so a message of nothing but blanks is refused here as well.
        if (text.empty()) throw Refusal(ReturnCode::InvalidOrMissingDataInBody, "There is nothing to say");
        // Only messages of type text count, so system messages about him don't use up his share.
        // The eleventh within 60 seconds is refused.
        const auto lately = file.Find("SELECT count(*) FROM message WHERE sender = ? AND type = 'text' AND time > ?",
                                      me, asked.now - 60);
        if (std::stoi(*lately) >= mostAMinute) throw Refusal(ReturnCode::ValidationError, "Too many messages");
        CatchUp(me, asked.now);
        // Stored before life hears of it, so that anything said in return gets a higher id and
        // stands below it in the chat.
        Say(team.id, me, "text", text, service.clock.Now());
        life->Heard(team.id, me, text, asked.now);
        return NullResult();
    });
}

// ---- Help ----

constexpr int64_t longestForLives = oneDay;
// In PleasOf these decide how long a plea is shown to the team; which of the two applies depends
// on its tiers.
constexpr int64_t longestForBoosters = 3 * oneDay;

// The columns must stay in the order ReadPlea reads them by number. It ends in AND, so a condition
// has to follow.
static constexpr std::string_view openPleas =
    "SELECT id, team, profile, amount, items, tiers, time FROM plea WHERE isOpen AND ";
static Plea ReadPlea(const Row& row) {
    return {row.Text(0), row.Text(1),
            row.Text(2), static_cast<int>(row.Int(3)),
            row.Text(4), JsonSerializer::FromJson<std::vector<RequestTierBoosterDTO>>(Json::Parse(row.Text(5))),
            row.Int(6)};
}

// The iif picks the age by kind: after two days a plea for lives is left out, while one for
// boosters stays for another day. It compares with the text '[]', which is how Ask stores an empty
// list of tiers.
std::vector<Plea> Teams::PleasOf(const std::string& team, int64_t now) const {
    std::vector<Plea> pleas;
    file.Each(
        std::string(openPleas) + "team = ? AND time > ? - iif(tiers = '[]', ?, ?) ORDER BY time",
        [&](const Row& row) { pleas.push_back(ReadPlea(row)); }, team, now, longestForLives, longestForBoosters);
    return pleas;
}

// Adds to the team's running pleas the viewer's own for boosters that are past their three days
// but still unclaimed, if the first tier was reached; otherwise he would lose what he was helped
// to. The two queries split at the same moment, <= here and > in PleasOf, so no plea comes twice.
std::vector<Plea> Teams::PleasFor(const std::string& viewer, const std::string& team, int64_t now) const {
    std::vector<Plea> pleas;
    file.Each(
        std::string(openPleas) + "team = ? AND profile = ? AND tiers != '[]' AND time <= ? ORDER BY time",
        [&](const Row& row) {
            Plea plea = ReadPlea(row);
            // tiers.front() exists because the query leaves out '[]'. The comparison is between an
            // unsigned size and a signed number, hence cmp_greater_equal.
            if (std::cmp_greater_equal(HelpsFor(plea, viewer, now).size(), plea.tiers.front().Helps))
                pleas.push_back(std::move(plea));
        },
        team, viewer, now - longestForBoosters);
    for (auto& plea : PleasOf(team, now)) pleas.push_back(std::move(plea));
    return pleas;
}

// Helps count for a week.
void Teams::ForgetOldPleas(const std::string& team, int64_t now) {
    // Pleas go after ten days: three in which boosters can be sent and seven more. Gifts stay at
    // least as long as they are valid: at 72 hours the ten days decide, at 300 hours the 12.5 days
    // do.
    const int64_t old = now - 7 * oneDay - longestForBoosters, oldGift = std::min(old, now - GiftsLast());
    // Helps go before their pleas, since they are found through them; the other way round they
    // would stay behind for good. The same holds for attempts and taken gifts below.
    file.Do("DELETE FROM help WHERE plea IN (SELECT id FROM plea WHERE team = ? AND time < ?)", team, old);
    file.Do("DELETE FROM plea WHERE team = ? AND time < ?", team, old);
    file.Do("DELETE FROM attempt WHERE hardLevel IN (SELECT id FROM hardLevel WHERE team = ? AND time < ?)", team, old);
    file.Do("DELETE FROM hardLevel WHERE team = ? AND time < ?", team, old);
    file.Do("DELETE FROM taken WHERE gift IN (SELECT id FROM gift WHERE team = ? AND time < ?)", team, oldGift);
    file.Do("DELETE FROM gift WHERE team = ? AND time < ?", team, oldGift);
}

// Stores the plea without checking the pause between two, which is up to the caller through
// MayAsk. The values follow the order of the table's columns, and the closing 1 is isOpen.
std::string Teams::Ask(const std::string& team, const std::string& profile, int amount, const std::string& items,
                       const std::vector<RequestTierBoosterDTO>& tiers, int64_t now) {
    const std::string id = service.NewId();
    service.records.NoteChange("Plea", profile);
    file.Do("INSERT INTO plea VALUES (?, ?, ?, ?, ?, ?, ?, 1)", id, team, profile, amount, items,
            JsonSerializer::ToJson(tiers).Write(), now);
    return id;
}

void Teams::Help(const Plea& plea, const std::string& sender, int64_t now) {
    const bool isForLives = plea.tiers.empty();
    // One help from each sender for a plea. This comes before the insert, so a repeated request
    // neither counts twice nor sends a second life.
    if (file.Find("SELECT time FROM help WHERE plea = ? AND sender = ?", plea.id, sender))
        throw Refusal(ReturnCode::NotAllowedOperation, isForLives ? lifeSentBefore : boosterSentBefore);
    service.records.NoteChange("Plea", plea.id);
    file.Do("INSERT INTO help VALUES (?, ?, ?)", plea.id, sender, now);
    NoteSeen(sender, now);
    // A plea for boosters ends here: it stays open for further tiers until it is claimed or too
    // old, and nothing is put into an inbox.
    if (!isForLives) return;
    // The help just stored is counted, so with an amount of 5 the fifth one closes the plea and
    // PleasOf no longer finds it.
    if (CountHelps(plea.id) >= plea.amount) file.Do("UPDATE plea SET isOpen = 0 WHERE id = ?", plea.id);
    if (OtherPlayer::OfProfile(plea.profile)) return;
    auto received = service.records.Get<ReceivedItems>(plea.profile);
    InboxGetResultProfileInbox life{.Id = service.NewId(), .Type = "life"};
    // If the sender's profile can't be found, the life still arrives, only without a name and
    // picture.
    if (const auto from = FindProfile(service.records, sender, now)) life.Sender = {from->Avatar, from->UserName};
    received.Items.push_back(std::move(life));
    service.records.Save(plea.profile, received);
}

// Counts all helps as they are, unlike HelpsFor, which may leave out some from newcomers.
int Teams::CountHelps(const std::string& plea) const {
    return std::stoi(*file.Find("SELECT count(*) FROM help WHERE plea = ?", plea));
}

// For boosters, the help of many who have just come counts once they have stayed for a day.
std::vector<ReceivedItemsDTO> Teams::HelpsFor(const Plea& plea, const std::string& viewer, int64_t now) const {
    std::vector<ReceivedItemsDTO> helps;
    int newcomers = 0;
    file.Each(
        "SELECT sender, time, " + IsNew("sender", "?1", "?2") + " FROM help WHERE plea = ?3 ORDER BY time",
        [&](const Row& row) {
            // The order of the tests matters: newcomers goes up only for a booster plea and a
            // sender who is new, so the earliest mostOfNewcomers of them count and later ones
            // don't.
            const bool counts = plea.tiers.empty() || row.Int(2) == 0 || ++newcomers <= mostOfNewcomers;
            // A helper sees his own help even when it doesn't count yet, so he can tell that he
            // has sent it.
            if (counts || row.Text(0) == viewer) helps.push_back({row.Text(0), TimeText(row.Number(1))});
        },
        plea.team, now, plea.id);
    return helps;
}

// Once in a while, as the game is configured; until then the one that was made stands.
void Teams::MayAsk(const std::string& profile, bool forLives, int64_t now) const {
    // The game counts a little longer.
    const int64_t pause = Configured("Teams")["Request Cooldown Duration"].Int() - 60;
    // Lives and boosters have separate pauses. Closed pleas count as well. With 3600 seconds
    // configured the pause is 3540, so one made 3540 seconds ago no longer stands in the way.
    if (file.Find("SELECT id FROM plea WHERE profile = ? AND (tiers = '[]') = ? AND time > ?", profile, forLives,
                  now - pause))
        throw Refusal(ReturnCode::NotAllowedOperation, "He has asked already");
}

// Looks only among the running pleas of the helper's own team, so one that is closed, too old, of
// the other kind, from another team or his own gets the same refusal.
Plea Teams::OpenPlea(const std::string& id, bool forLives, const std::string& helper, int64_t now) const {
    for (auto& plea : PleasOf(Own(helper).id, now))
        if (plea.id == id && plea.tiers.empty() == forLives && plea.profile != helper) return plea;
    throw Refusal(ReturnCode::NotAllowedOperation, forLives ? noLifeRequest : noBoosterRequest);
}

// Helping is rewarded.
void Teams::MayHelp(const std::string& profile, const Plea& plea, int64_t now) const {
    // The limit matters only if the one who asks was new when he asked. Then the helps given
    // within the last day to people who have since gone from the team are counted, and at
    // mostOfNewcomers the help is refused. Helping long-standing members is never held back here.
    if (file.Find("SELECT id FROM plea WHERE id = ? AND " + IsNew("plea.profile", "plea.team", "plea.time"), plea.id) &&
        std::stoi(*file.Find("SELECT count(*) FROM help JOIN plea ON plea.id = help.plea WHERE sender = ? AND "
                             "help.time > ? AND " +
                                 IsGone("plea.profile", "plea.team"),
                             profile, now - oneDay)) >= mostOfNewcomers)
        throw Refusal(ReturnCode::NotAllowedOperation, "He has helped many who came and went");
}

// The common path for lives and boosters. The checks throw before anything is stored, and life is
// told only once the help is in the table.
Plea Teams::Answer(Asked& asked, const std::string& plea, bool forLives) {
    const std::string me = OwnProfile(service, asked).Id;
    const Plea open = OpenPlea(plea, forLives, me, asked.now);
    MayHelp(me, open, asked.now);
    Help(open, me, asked.now);
    life->Helped(open, me, asked.now);
    return open;
}

void Teams::AddHelp() {
    service.On(RequestLivesInTeam, [this](Asked& asked, const RequestLivesInTeamParameters& wanted) {
        constexpr int most = 8;
        const std::string me = OwnProfile(service, asked).Id;
        const Team team = Own(me);
        MayAsk(me, true, asked.now);
        // Without an amount he asks for 5; 0 becomes 1 and 20 becomes 8.
        const std::string id = Ask(team.id, me, std::clamp(wanted.Amount.value_or(5), 1, most), "", {}, asked.now);
        life->Asked(team.id, id, asked.now);
        return RequestLivesInTeamResult{CreatedDTO{id}};
    });
    service.On(SendLifeInTeam, [this](Asked& asked, const SendLifeInTeamParameters& wanted) {
        Answer(asked, wanted.LifeRequestId, true);
        return NullResult();
    });
}

void Teams::AddBoosterHelp() {
    service.On(RequestTierBoostersInTeam, [this](Asked& asked, const RequestTierBoostersInTeamParameters& wanted) {
        constexpr size_t mostTiers = 10;
        constexpr int mostHelps = 1000;
        const std::string me = OwnProfile(service, asked).Id;
        const Team team = Own(me);
        // All others see them on a bar, one behind the other.
        const bool isInOrder = std::ranges::adjacent_find(wanted.Tiers, std::greater_equal(),
                                                          &RequestTierBoosterDTO::Helps) == wanted.Tiers.end();
        // The numbers of helps must strictly rise: 1, 3, 5 is fine, 3, 3 is not. That is why
        // checking the first against 1 and the last against mostHelps covers those between. An
        // empty list is refused first, before front and back are reached.
        if (wanted.Tiers.empty() || wanted.Tiers.size() > mostTiers || wanted.Type.size() > 200 || !isInOrder ||
            wanted.Tiers.front().Helps < 1 || wanted.Tiers.back().Helps > mostHelps)
            throw Refusal(ReturnCode::ValidationError, "Nobody can help with this");
        MayAsk(me, false, asked.now);
        // The last tier's number of helps becomes the amount, the most that can be of use.
        const std::string id = Ask(team.id, me, wanted.Tiers.back().Helps, wanted.Type, wanted.Tiers, asked.now);
        life->Asked(team.id, id, asked.now);
        return RequestBoostersInTeamResult{CreatedDTO{id}};
    });
    service.On(SendTierBoosterInTeam, [this](Asked& asked, const BoostersRequestParameters& wanted) {
        return RequestBoostersInTeamResult{CreatedDTO{Answer(asked, wanted.InventoryItemRequestId, false).id}};
    });
    // What he gets is worked out by the game from this answer, which is given again until he has heard it.
    service.On(
        ClaimTierBoostersInTeam, IfLost::UntilHeard, [this](Asked& asked, const BoostersRequestParameters& wanted) {
            const std::string me = OwnProfile(service, asked).Id;
            for (auto& plea : PleasFor(me, Own(me).id, asked.now)) {
                // PleasFor also gives the pleas of others, and those for lives; only his own for
                // boosters can be claimed.
                if (plea.id != wanted.InventoryItemRequestId || plea.profile != me || plea.tiers.empty()) continue;
                const int helps = static_cast<int>(HelpsFor(plea, me, asked.now).size());
                // Still needed, as PleasFor checks the first tier only for pleas past their time;
                // running ones come with however little help they have.
                if (helps < plea.tiers.front().Helps)
                    throw Refusal(ReturnCode::NotAllowedOperation, "Nobody has helped enough yet");
                service.records.NoteChange("Plea", plea.id);
                // Closing it takes it out of both queries behind PleasFor, so a new claim finds
                // nothing and ends in the refusal below.
                file.Do("UPDATE plea SET isOpen = 0 WHERE id = ?", plea.id);
                return ClaimTierBoostersInTeamResult{InventoryTierItemDTO{plea.id, plea.items, plea.tiers, helps}};
            }
            throw Refusal(ReturnCode::NotAllowedOperation, claimedBefore);
        });
}

}  // namespace service
