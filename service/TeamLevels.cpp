/*
 * Keeps requests for help with a level inside a team. Table hardLevel holds a row for each
 * request, and table attempt one for each helper's try. AddLevelHelp registers handlers that read
 * the caller's team anew through LevelHelpOf, refuse what doesn't fit, write, and read the request
 * back where they tell it. A request stays visible from its creation until it is claimed, which
 * needs a pass or all attempts used up.
 */
#include "engine/base/Collections.h"
#include "service/Teams.h"

namespace service {

using namespace backend;
using engine::Row;

// One query gathers the open requests, oldest first, then one more for each fills in its helpers:
// a team with 5 requests costs 6 queries.
std::vector<LevelHelpRequestDTO> Teams::LevelHelpOf(const std::string& team, Faces& faces) const {
    std::vector<LevelHelpRequestDTO> requests;
    file.Each(
        "SELECT id, profile, levels, level, attempts, time FROM hardLevel WHERE team = ? AND NOT isClaimed ORDER BY "
        "time",
        [&](const Row& row) {
            // The numbers are places in the SELECT above, so 4 is attempts and 2 is levels; a
            // change of its columns has to be followed here.
            requests.push_back({.Id = row.Text(0),
                                .Attempts = static_cast<int>(row.Int(4)),
                                .LevelDatabaseId = row.Text(2),
                                .LevelId = static_cast<int>(row.Int(3)),
                                .Team = team,
                                .Profile = faces.Of(row.Text(1)),
                                .CreatedAt = TimeText(row.Number(5))});
        },
        team);
    for (auto& request : requests)
        file.Each(
            "SELECT profile, time, hasPassed FROM attempt WHERE hardLevel = ? ORDER BY time",
            [&](const Row& row) {
                request.Helpers.push_back({faces.Of(row.Text(0)), TimeText(row.Number(1)), row.Int(2) != 0});
            },
            request.Id);
    return requests;
}

void Teams::AddLevelHelp() {
    const auto find = [this](const std::string& me, int64_t now,
                             const auto& fits) -> std::optional<LevelHelpRequestDTO> {
        Faces faces(service.records, now);
        // Profile is tested first because the conditions and the handlers dereference it. A
        // request without one is passed over.
        for (auto& request : LevelHelpOf(Own(me).id, faces))
            if (request.Profile && fits(request)) return request;
        return std::nullopt;
    };
    // Captured by value, here and in the handlers, since they run after AddLevelHelp has returned.
    const auto own = [find](const std::string& me, int64_t now) {
        return find(me, now, [&](auto& request) { return request.Profile->Id == me; });
    };
    service.On(CreateLevelHelpRequest, [this, own](Asked& asked, const CreateLevelHelpRequestParameters& wanted) {
        constexpr size_t longestName = 100;
        const std::string me = OwnProfile(service, asked).Id;
        const Team team = Own(me);
        // The asker can't help himself, so at most mostTeamMembers - 1 attempts make sense.
        if (wanted.Attempts < 1 || wanted.Attempts >= mostTeamMembers || wanted.LevelId < 0 ||
            wanted.LevelDatabaseId.size() > longestName)
            throw Refusal(ReturnCode::ValidationError, "Nobody can help with this");
        // One open request for each member; a claimed one is no longer found, so he may ask again.
        if (own(me, asked.now)) throw Refusal(ReturnCode::NotAllowedOperation, "He has asked already");
        service.records.NoteChange("HardLevel", me);
        file.Do("INSERT INTO hardLevel VALUES (?, ?, ?, ?, ?, ?, ?, 0)", service.NewId(), team.id, me,
                wanted.LevelDatabaseId, wanted.LevelId, wanted.Attempts, asked.now);
        return CreateLevelHelpRequestResult{own(me, asked.now)};
    });
    service.On(UpdateLevelHelpRequestAttempt, [this, find](Asked& asked,
                                                           const UpdateLevelHelpRequestParameters& wanted) {
        const std::string me = OwnProfile(service, asked).Id;
        const auto isIt = [&](auto& request) { return request.Id == wanted.LevelHelpRequestId; };
        const auto request = find(me, asked.now, isIt);
        // With 3 attempts wanted and 3 helpers noted, a fourth is refused, whether those have
        // passed or not.
        if (!request || request->Profile->Id == me || static_cast<int>(request->Helpers.size()) >= request->Attempts)
            throw Refusal(ReturnCode::NotAllowedOperation, "Nobody asks him for this");
        // One try for each helper and request, also after a failure.
        if (file.Find("SELECT time FROM attempt WHERE hardLevel = ? AND profile = ?", request->Id, me))
            throw Refusal(ReturnCode::NotAllowedOperation, "He has tried it already");
        service.records.NoteChange("HardLevel", request->Id);
        file.Do("INSERT INTO attempt VALUES (?, ?, ?, ?)", request->Id, me, wanted.PassedLevel, asked.now);
        return UpdateLevelHelpRequestResult{find(me, asked.now, isIt)};
    });
    // Once somebody has passed it, or all attempts are used up.
    service.On(ClaimLevelHelpReward, IfLost::UntilHeard,
               [this, own](Asked& asked, const ClaimLevelHelpParameters& wanted) {
                   // Only an open request is found, so a second claim of the same one is refused.
                   const auto request = own(OwnProfile(service, asked).Id, asked.now);
                   if (!request || request->Id != wanted.LevelHelpRequestId)
                       throw Refusal(ReturnCode::NotAllowedOperation, "This is not his");
                   const bool isPassed = Contains(request->Helpers, true, &LevelHelpAttemptDTO::PassedLevel);
                   // Of 3 attempts, one pass is enough; two failures still wait for the third, and
                   // three failures end it.
                   if (!isPassed && static_cast<int>(request->Helpers.size()) < request->Attempts)
                       throw Refusal(ReturnCode::NotAllowedOperation, "Others may still help");
                   service.records.NoteChange("HardLevel", request->Id);
                   file.Do("UPDATE hardLevel SET isClaimed = 1 WHERE id = ?", request->Id);
                   return ClaimLevelHelpResult();
               });
    service.On(GetLevelHelpRequestByProfile, [this, own](Asked& asked, const NullParameters&) {
        return GetLevelHelpRequestByProfileResult{own(OwnProfile(service, asked).Id, asked.now)};
    });
}

}  // namespace service
