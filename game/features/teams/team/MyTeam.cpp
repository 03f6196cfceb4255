#include "game/features/teams/team/MyTeam.h"

#include "engine/base/DateTime.h"
#include "engine/device/Phone.h"
#include "game/analytics/Analytics.h"
#include "game/backend/Backend.h"
#include "game/levelplay/Levels.h"

namespace features::teams {

MyTeam::MyTeam(backend::Backend& backend, accounts::Account& account, persistence::UserSettings& settings,
               ILocalStorage& storage, analytics::IAnalytics& analytics, const liveops::FeatureManager& features)
    : backend(backend),
      account(account),
      analytics(analytics),
      features(features),
      record(settings),
      stored(storage, "Team", "MyTeam"),
      loggedOut(account.UserChanged, [this](const accounts::CloudUser* user) {
          if (user) return;
          ++logouts;
          Show({});  // his progress still knows it
      }) {
    if (TeamDTO kept = stored.Load(); kept.Id == record->Id) team = std::move(kept);
}

// What is no time counts as now.
int64_t MyTeam::SecondsSince(const std::string& text) const {
    const auto time = engine::DateTime::ParseAny(text);
    return time ? std::max<int64_t>(Now() - static_cast<int64_t>(time->ToUnix()), 0) : 0;
}

Routine<bool> MyTeam::Synchronize(bool knowsIfSentAway) {
    const int before = logouts;
    const auto reply = co_await backend.Call(backend::GetTeam, {}, backend::Priority::Interactive);
    if (!reply.WasSuccessful() || logouts != before) co_return false;
    const bool hasLeftElsewhere = record->Id != team.Id;
    if (IsMember() && !reply.result.Team && !hasLeftElsewhere && !knowsIfSentAway) record->Lost = team.Name;
    Set(reply.result.Team.value_or(TeamDTO{}));
    TellStatus(team.Id);
    co_return true;
}

std::string MyTeam::TakeLost() const {
    if (record->Lost.empty()) return {};
    const std::string name = std::exchange(record->Lost, {});
    record.Save();
    return IsMember() ? "" : name;
}

void MyTeam::Refresh() {
    constexpr float pause = 5;
    refreshing.Start([](this auto, MyTeam& mine) -> Routine<> {
        while (!co_await mine.Synchronize() && mine.IsMember() && mine.Get().Members.empty()) {
            do co_await Wait{pause};
            while (engine::Phone::Get().Reachability() == 0);  // it could only fail again
        }
    }(*this));
}

Routine<> MyTeam::LookUp(bool trustsSaved) {
    if (!account.Profiles().HasValidLocalProfile()) co_return;
    const auto reply = co_await backend.Call(backend::GetTeam, {.Fields = {"_id"}});
    if (!reply.WasSuccessful()) co_return;
    const std::string now = reply.result.Team.value_or(TeamDTO{}).Id;
    const bool isKnown = trustsSaved && now == team.Id;
    const int before = logouts;
    if (!isKnown && co_await Synchronize()) co_return;  // which has told it
    if (logouts == before) TellStatus(now);
}

void MyTeam::TellStatus(const std::string& teamId) const {
    TeamStatusEvent status{.ProfileId = ProfileId(), .IsInTeam = !teamId.empty()};
    if (!teamId.empty()) status.TeamId = teamId;
    analytics.LogEvent(status);
}

void MyTeam::Set(TeamDTO now) {
    record->Id = now.Id;
    record.Save();
    Show(std::move(now));
}

void MyTeam::Show(TeamDTO now) {
    const bool isOther = team.Id != now.Id;
    team = std::move(now);
    stored.Save(team);
    Changed.Raise();
    if (isOther) Moved.Raise();
}

int LevelsWonBy(const backend::ProfileDTO& profile) {
    return static_cast<int>(profile.PublicData["userProgression"]["progress"].Int());
}

int LevelOf(const backend::ProfileDTO& profile) {
    const auto levels = levelplay::LevelDatabaseCollection::GetLevelDatabase("Main");
    const int next = LevelsWonBy(profile) + 1;
    return levels ? std::clamp(next, 1, std::max(levels->NumberOfAvailableLevels(), 1)) : next;
}

accounts::Avatar AvatarOf(const backend::ProfileDTO& profile) { return accounts::ProfileData::From(profile).Avatar; }

std::string MembersText(int count) { return fmt::format("{}/{}", count, backend::mostTeamMembers); }

}  // namespace features::teams
