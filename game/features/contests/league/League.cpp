#include "game/features/contests/league/League.h"

#include "engine/base/Digest.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/RewardTrack.h"
#include "game/features/contests/league/LeagueReports.h"
#include "game/foundation/LiveProfilerHooks.h"
#include "game/liveops/FeatureManager.h"
#include "game/story/Release.h"

namespace features::contests {

// ---- Two phones ----

void LeagueInstanceCustomData::MergeFromOther(const LeagueInstanceCustomData& newest,
                                              const LeagueInstanceCustomData* last) {
    using Data = LeagueInstanceCustomData;
    if (JoinedInstanceId.empty()) {
        JoinedInstanceId = newest.JoinedInstanceId;
        TournamentBucketId = newest.TournamentBucketId;
    }
    // A run that he has lost or saved on one of them doesn't come back from the other. Where it has ended on both, each has
    // begun one of its own.
    const bool areNew = last && std::min(RunsEnded, newest.RunsEnded) > last->RunsEnded;
    const int wonSince = areNew ? PendingLeagueProgress + newest.PendingLeagueProgress : 0;
    persistence::AddUp(*this, newest, last, &Data::QualifyingGoalProgress, &Data::Score, &Data::LevelProgress,
                       &Data::PendingLeagueProgress, &Data::RiskedProgress, &Data::RunsEnded,
                       &Data::LevelsPlayedSinceScoreEvent, &Data::PointsTooLate);
    PendingLeagueProgress = std::max(PendingLeagueProgress, wonSince);
    RiskedProgress = std::min(RiskedProgress, PendingLeagueProgress);  // he may have chosen on both
    if (last) {
        QualificationPaidTwice |=
            !last->HasClaimedQualifyingReward && HasClaimedQualifyingReward && newest.HasClaimedQualifyingReward;
        GroupGoalsPaidTwice = MergedSteps(
            GroupGoalsPaidTwice, PaidTwice(HighestClaimedGroupRewardIndex, newest.HighestClaimedGroupRewardIndex,
                                           last->HighestClaimedGroupRewardIndex));
    }
    for (auto highest : {&Data::BestProgress, &Data::SubmittedScore, &Data::HighestClaimedGroupRewardIndex,
                         &Data::LastShownQualificationProgress, &Data::LastShownGroupGoalProgress})
        this->*highest = std::max(this->*highest, newest.*highest);
    TriesBefore = std::min(TriesBefore, newest.TriesBefore);
    HasClaimedQualifyingReward |= newest.HasClaimedQualifyingReward;
    InfoViewShown |= newest.InfoViewShown;
}

void LeagueTypeCustomData::MergeFromOther(const LeagueTypeCustomData& newest, const LeagueTypeCustomData*) {
    TimesSeenInfoView = std::max(TimesSeenInfoView, newest.TimesSeenInfoView);
    if (newest.ChangedTimestamp < ChangedTimestamp) return;
    CurrentTier = newest.CurrentTier;
    ChangedTimestamp = newest.ChangedTimestamp;
}

LeagueSegment LeagueOutcome::SegmentOf(int rank) const {
    using enum LeagueSegment;
    if (rank > 0 && rank <= lastToGoUp) return Promoted;
    return firstToGoDown > 0 && rank >= firstToGoDown ? Demoted : Remain;
}

LeagueOutcome LeagueOutcome::ForLater() const {
    auto kept = *this;
    for (auto* gifts : {&kept.groupGifts, &kept.rewards})
        for (auto& gift : *gifts) gift.granted.reset();
    return kept;
}

// ---- What it is ----

TournamentRequestError ErrorOf(const backend::ReplyStatus& status) {
    using enum TournamentRequestError;
    using namespace backend::tournament_refusals;
    if (status.errorInfo == notRunning) return JoinWindowEnded;
    if (status.errorInfo == hasEnded) return SubmitWindowEnded;
    using Code = backend::ReturnCode;  // the list, or the profile that was in it
    const bool hasNoEntry = status.code == Code::InvalidOrMissingDataInBody && status.errorInfo == noEntry;
    if (hasNoEntry || status.code == Code::NotFound || status.code == Code::ProfileMissing) return TournamentNotFound;
    return status.code == Code::NoError ? NoError : UnknownError;
}

LeagueEvent::Options League::EventOptions() {
    std::vector<LeagueEvent::Condition> conditions{
        {"LevelReached", [this] { return needs.levels.CurrentLevel() >= Config().LevelRequired; }},
        {"LevelsLeft",
         [this](const LeagueMetaData& meta) {
             const int least = meta.LeastLevels() < 0 ? Config().LeastLevels() : meta.LeastLevels();
             return least <= 0 || needs.levels.NumberOfAvailableLevels() - needs.levels.CurrentLevel() > least;
         }},
        {"Release",
         [this](const LeagueMetaData& meta) {
             return meta.TargetChapter < 1 || meta.TargetChapter == needs.chapters.GetMaxAvailableChapter("Main");
         }},
        {"TimeLeft", [this](const LeagueMetaData& meta, const FeatureData& next) {
             return next.CorrectedEndUnixTime() - needs.features.ServerTime() >=
                    meta.MinimumHoursRemainingToActivate * 3600;
         }}};
    for (auto& more : options.conditions) conditions.push_back(more);
    return {.type = options.type,
            .metaVersion = options.metaVersion,
            .endsAtLogout = true,
            .moment = Moment::Own,
            .enabled = [this] { return Config().FeatureEnabled; },
            .conditions = std::move(conditions),
            .begun = options.begun,
            .ended = [this](auto& over) { TakeBackWhatCameTwice(over.data, over.meta); },
            .upgrade =
                [this](Json meta, int from) {
                    return from >= options.oldestMetaVersion ? std::optional(std::move(meta)) : std::nullopt;
                }};
}

League::League(const LeagueServices& services, Options given)
    : options(std::move(given)),
      needs(services.needs),
      event(needs.features, EventOptions()),
      changed(event.Changed, [this] {
          if (listed != event.Id()) {  // perhaps the next one has begun on his other phone
              latest.reset();
              refusedScore = 0;
          }
          if (!event.Data()) return;
          TakeBackWhatCameTwice(*event.Data(), *event.Meta());
          if (QualifyingGoal() > 0)
              event.Data()->QualifyingGoalProgress = std::min(event.Data()->QualifyingGoalProgress, QualifyingGoal());
          event.Save();
      }) {}

// ---- Taking part ----

std::optional<std::string> League::Objective() const {
    return event.IsOn() ? std::optional(event.Meta()->ObjectiveType) : std::nullopt;
}

int League::QualifyingGoal() const {
    if (!event.Data()) return 0;
    const int own = event.Meta()->QualifyingGoalAmount;
    return own > 0 ? own : Config().QualifyingGoalAmount;
}

// Whoever is in stays in, also when the settings ask for more now.
bool League::HasQualified() const {
    const auto* data = event.Data();
    return data && (data->HasClaimedQualifyingReward || data->QualifyingGoalProgress >= QualifyingGoal());
}

void League::Won(int points) {
    if (!event.IsOn()) {
        if (!HasJoined() || points < 1) return;
        event.Data()->PointsTooLate += points;  // he saw them beside the board, and is told
        return event.Save();
    }
    auto& data = *event.Data();
    if (data.HasClaimedQualifyingReward) ++data.LevelProgress;
    if (points < 1) return event.Save();
    const bool hadQualified = HasQualified();
    const int missing = hadQualified ? 0 : QualifyingGoal() - data.QualifyingGoalProgress;
    const int used = std::min(points, missing);
    data.QualifyingGoalProgress += used;
    if (points > used) options.counts(data, points - used);
    event.Save();
    if (!hadQualified && HasQualified())
        needs.analytics.LogEvent(About(TournamentQualifiedEvent{.SurplusScore = points - used}));
}

RewardGiver::Granted League::ClaimQualificationRewards() {
    if (!HasQualified() || event.Data()->HasClaimedQualifyingReward) return nullptr;
    event.Data()->HasClaimedQualifyingReward = true;
    event.Save();
    if (Config().QualificationRewards.empty()) return nullptr;
    return needs.rewards.Grant(Config().QualificationRewards, options.name + "QualifyingReward");
}

// Two phones may have been paid for the same, and both have gone all the way into it.
void League::TakeBackWhatCameTwice(LeagueInstanceCustomData& data, const LeagueMetaData& meta) {
    if (std::exchange(data.QualificationPaidTwice, false))
        TakeBack(needs.inventory, Config().QualificationRewards, options.name + "QualifyingReward");
    const auto goals = GroupGoalsOf(meta);
    for (const int goal : std::exchange(data.GroupGoalsPaidTwice, {}))
        if (goal < std::ssize(goals))
            TakeBack(needs.inventory, goals[static_cast<size_t>(goal)].Rewards, options.name + "GroupGoal");
}

// ---- The list ----

static TournamentLeaderboard ReadLeaderboard(const backend::GenericTournamentProfileBaseResponseDTO& answer,
                                             const accounts::Profile& own) {
    if (!answer.Competitors) return {};
    std::vector<TournamentLeaderboardEntry> rows;
    for (auto& entry : answer.Competitors->Entries)
        rows.push_back(
            {.ProfileId = entry.Profile, .Score = static_cast<int>(entry.Score[backend::tournamentPoints].Int())});
    std::vector<accounts::Profile> profiles;
    for (auto& profile : answer.Competitors->Profiles) profiles.push_back(accounts::Profile::From(profile));
    return BuildLeaderboard(std::move(rows), profiles, answer.Entry ? answer.Entry->Profile : "", own);
}

bool League::HasUnsentPoints() const {
    return event.Data()->WholeScore() > std::max(event.Data()->SubmittedScore, refusedScore);
}

Json League::Points() const { return Json::Object{{backend::tournamentPoints, event.Data()->WholeScore()}}; }

League::Request::Request(const char* type) : type(type), id(engine::NewUuid()) {}

// How long he waits for his list is measured. Two may be under way: he saves a run before he has seen its place.
template <class Parameters, class Result>
Routine<backend::Reply<Result>> League::Ask(Request request, backend::Endpoint<Parameters, Result> endpoint,
                                            Parameters parameters, Priority priority) {
    const foundation::ProfiledStretch waiting{options.name + "Leaderboard", request.type, request.id, request.id};
    auto reply = co_await needs.backend.Call(endpoint, std::move(parameters), priority);
    line.Note(reply);
    co_return reply;
}

template <class Result>
TournamentRequestError League::Take(const backend::Reply<Result>& reply, const std::string& id,
                                    const Request& request) {
    if (event.Id() != id) return Error::UnknownError;
    const Error error = latestError = ErrorOf(reply);
    if (IsOutOfReach()) {
        needs.analytics.LogEvent(About(TournamentRequestErrorEvent{.ClientErrorCategory = static_cast<int>(error),
                                                                   .ServerErrorCode = static_cast<int>(reply.code),
                                                                   .RequestType = request.type,
                                                                   .ServerErrorMessage = reply.errorInfo,
                                                                   .RequestId = request.id}));
        return error;
    }
    if constexpr (requires { reply.result.Competitors; }) {
        latest = WithMadeUp(ReadLeaderboard(reply.result, needs.profiles.GetLocalProfile()));
        listed = id;
        listedAt = needs.features.ServerTime();
    }
    return Error::NoError;
}

TournamentLeaderboard League::WithMadeUp(TournamentLeaderboard board) const {
    if (madeUp.empty()) return board;
    board.Entries.insert(board.Entries.end(), madeUp.begin(), madeUp.end());
    return TournamentLeaderboard(std::move(board.Entries));
}

// Without points those that were made up before go again.
void League::MakeUpPlayers(const std::function<int(int place)>& points) {
    constexpr int count = 49;
    madeUp.clear();
    for (int i = 0; points && i < count; ++i) {
        const std::string id = fmt::format("Test{}", i);
        madeUp.push_back(
            {.ProfileId = id, .Score = points(i), .LeaderboardUser = {{}, RandomNames::GetRandomName(id)}});
    }
}

// He needs a name for it, and may have come in without a line.
Routine<TournamentRequestError> League::Join() {
    if (!co_await needs.profiles.EnsureProfileExists()) co_return latestError = Error::UnknownError;
    if (!event.Data()) co_return Error::UnknownError;
    const std::string id = event.Id();
    const int score = event.Data()->WholeScore(), tier = Tier();
    const Json about = Json::Object{{"tier", tier}, {"level", needs.levels.CurrentLevel()}};
    const Request request{"Join"};
    const auto reply = co_await Ask(request, backend::GenericTournamentProfileJoin, {{id}, about, Points()});
    const Error error = Take(reply, id, request);
    if (error != Error::NoError || !reply.result.Entry) co_return error;
    auto& data = *event.Data();
    data.JoinedInstanceId = id;
    data.TournamentBucketId = std::to_string(reply.result.Entry->TournamentId);
    data.SubmittedScore = std::max({data.SubmittedScore, score, latest->GetUserScore()});
    if (options.joined) options.joined(data, latest->GetUserScore());
    event.Save();
    needs.analytics.LogEvent(About(
        TournamentJoinedEvent{.StartingScore = score, .League = HasTiers() ? std::optional(tier) : std::nullopt}));
    co_return error;
}

Routine<TournamentRequestError> League::Submit(Priority forList) {
    const std::string id = event.Id();
    const int score = event.Data()->WholeScore();
    const Request request{"Submit"};
    const auto reply =
        co_await Ask(request, backend::GenericTournamentProfileSubmit, {{id}, Points()}, Priority::Default);
    const Error error = Take(reply, id, request);
    if (error == Error::UnknownError && reply.WasAnswered() && event.Id() == id) {
        refusedScore = score;
        co_return co_await AskForStatus(forList);  // the list is there all the same
    }
    if (error != Error::NoError) co_return error;
    event.Data()->SubmittedScore = std::max(event.Data()->SubmittedScore, score);  // more may have been won meanwhile
    event.Save();
    PointsAccepted.Raise(score);
    co_return co_await AskForStatus(forList);
}

Routine<TournamentRequestError> League::AskForStatus(Priority priority) {
    const std::string id = event.Id();
    const Request request{"Status"};
    const auto reply = co_await Ask(request, backend::GenericTournamentProfileStatus, {id}, priority);
    const Error error = Take(reply, id, request);
    // The service has gone back to an older copy of what it knew.
    if (error == Error::NoError && event.IsOn() && reply.result.Entry)
        if (int& known = event.Data()->SubmittedScore; latest->GetUserScore() < known) {
            known = latest->GetUserScore();
            event.Save();
        }
    co_return error;
}

// What is on its way already is new enough: on a slow line he would wait for it twice.
Routine<TournamentRequestError> League::Synchronize() {
    const bool wasRefreshing = IsRefreshing();
    while (IsRefreshing()) co_await Frame{};
    const bool isNew = IsOutOfReach() || (latest && HasJoined() && !HasUnsentPoints());
    if (wasRefreshing && isNew) co_return latestError;
    co_return co_await Exchange();
}

void League::Refresh() {
    if (!IsRefreshing()) sending.Start([](this auto, League& self) -> Routine<> { co_await self.Exchange(); }(*this));
}

Routine<TournamentRequestError> League::Exchange() {
    if (!event.Data()) co_return Error::UnknownError;
    refusedScore = 0;
    if (!HasJoined()) co_return co_await Join();
    Error error = HasUnsentPoints() ? co_await Submit() : co_await AskForStatus();
    if (error == Error::NoError && event.IsOn() && HasUnsentPoints()) error = co_await Submit();
    co_return co_await JoinAnewIfLost(error);
}

// The service has lost his list, or he plays under another name now. Until he is in another one he still counts as
// joined, so that he is thanked at the end.
Routine<TournamentRequestError> League::JoinAnewIfLost(Error error) {
    const bool isLost = error == Error::TournamentNotFound && event.IsOn();
    co_return isLost ? co_await Join() : error;
}

void League::Send() {
    if (!event.IsOn() || IsRefreshing() || AsksInVain()) return;
    const bool mayJoin = event.Data()->HasClaimedQualifyingReward && needs.profiles.HasValidLocalProfile();
    if (HasJoined() ? HasUnsentPoints() : mayJoin) sending.Start(SendAll());
}

Routine<> League::SendAll() {
    if (!HasJoined() && co_await Join() != Error::NoError) co_return;
    Error error = Error::NoError;
    while (error == Error::NoError && event.IsOn() && HasUnsentPoints()) error = co_await Submit(Priority::Default);
    co_await JoinAnewIfLost(error);  // what else went wrong waits for the next win, or until he looks at the list
}

int League::PointsSoFar() const {
    auto* data = event.Data();
    if (!data) return 0;
    return data->WholeScore() + (data->HasClaimedQualifyingReward ? 0 : data->QualifyingGoalProgress);
}

bool League::IsListOld() const {
    constexpr int64_t oneHour = 3600;
    return !latest || std::abs(needs.features.ServerTime() - listedAt) > oneHour;
}

bool League::HasNews() const {
    if (IsListOld() || IsOutOfReach() || !HasJoined()) return false;
    auto& data = *event.Data();
    auto goals = GroupGoals();
    int claimed = data.HighestClaimedGroupRewardIndex;
    if (!GroupGoalTrack(goals, latest->GetTotalScore(), claimed).Waiting().empty()) return true;
    const int interval = Config().MinimumAutomaticLeaderboardInterval;
    const bool isEarly = std::abs(needs.features.ServerTime() - data.LeaderboardShowTime) <= interval;
    if (options.opensRegularly) return interval >= 0 && !isEarly;
    if (interval >= 0 && isEarly) return false;
    return SegmentOf(latest->GetUserRank()) != SegmentOf(PreviousRank());
}

int League::PreviousRank() const {
    const int seen = event.Data()->LastShownLeaderboardRank;
    return seen > 0 && latest->GetUserScore() > 0 ? seen : latest->GetUserRank();
}

// Without points he stands before all others who have none; but his first ones let him climb, from the last place.
void League::ListWasShown(bool cameByItself) {
    auto& data = *event.Data();
    data.LastShownLeaderboardRank =
        latest->GetUserScore() == 0 ? static_cast<int>(latest->Entries.size()) : latest->GetUserRank();
    data.LastShownGroupGoalProgress = latest->GetTotalScore();
    if (cameByItself || options.opensRegularly) data.LeaderboardShowTime = needs.features.ServerTime();
    event.Save();
}

// ---- What it gives ----

std::vector<ItemAmount> League::DefaultRewards() const {
    return event.Data() ? OwnOrCommon(event.Meta()->DefaultRewards, Config().DefaultRewards) : Config().DefaultRewards;
}

TournamentLeagueTiers League::Tiers() const {
    static const LeagueMetaData none;
    const auto meta = event.Meta();
    auto tiers = OwnOrCommon(meta ? meta->Tiers : none.Tiers, Config().Tiers);
    if (tiers.empty())
        tiers.push_back(
            {.RankRewards = OwnOrCommon(meta ? meta->RankRewards : none.RankRewards, Config().RankRewards)});
    return {std::move(tiers), DefaultRewards(), event.Always().CurrentTier};
}

int League::Tier() const { return Tiers().CurrentTier(); }
int League::HighestTier() const { return Tiers().NumberOfTiers() - 1; }
TournamentLeagueTierConfig League::TierConfig() const { return Tiers().GetCurrentTierConfig(); }
LeagueSegment League::SegmentOf(int rank) const { return Tiers().GetSegmentForRank(rank); }
TournamentRewards League::Rewards() const { return Tiers().Rewards(); }

std::vector<TournamentGroupGoalConfig> League::GroupGoals() const {
    return event.Data() ? GroupGoalsOf(*event.Meta()) : std::vector<TournamentGroupGoalConfig>();
}
std::vector<TournamentGroupGoalConfig> League::GroupGoalsOf(const LeagueMetaData& meta) const {
    if (!meta.EnableGroupGoals) return {};
    return SortedGoals(OwnOrCommon(meta.GroupGoals, Config().GroupGoals));
}

LeagueGift League::Give(const std::vector<ItemAmount>& items, const std::string& tag, GiftRewardTier tier) const {
    auto granted = needs.rewards.Grant(items, tag);
    return {tier, granted->GetItems(), granted};
}

std::vector<LeagueGift> League::ClaimGroupGoals() {
    using enum GiftRewardTier;
    std::vector<LeagueGift> gifts;
    const auto goals = GroupGoals();
    auto track = GroupGoalTrack(goals, latest->GetTotalScore(), event.Data()->HighestClaimedGroupRewardIndex);
    while (auto goal = track.TakeNext()) {
        const int stillToCome = static_cast<int>(goals.size()) - 1 - *goal;
        gifts.push_back(Give(goals[static_cast<size_t>(*goal)].Rewards, options.name + "GroupGoal",
                             stillToCome == 0   ? Gold
                             : stillToCome == 1 ? Silver
                                                : Bronze));
        needs.analytics.LogEvent(About(TournamentGroupGoalObtainedEvent{.GroupGoalObtained = *goal}));
    }
    event.Save();
    return gifts;
}

// ---- The end ----

Routine<League::Outcome> League::Finish() {
    const std::string id = event.Id();
    if (!HasJoined()) co_return ThankForTakingPart(End::NeverJoined, options.name + "Participation");
    const Request request{"Present"};
    const auto reply = co_await Ask(request, backend::GenericTournamentProfilePresent, {id});
    const Error error = Take(reply, id, request);
    using enum backend::PresentResponseResult;
    if (event.Id() != id) co_return Outcome();
    if (error == Error::TournamentNotFound || (error == Error::NoError && reply.result.PresentResult == NoValidEntry))
        co_return ThankForTakingPart(End::NotFound, options.nameIfLost);
    if (error == Error::NoError && reply.result.PresentResult == Presented) co_return Settle();
    if (error == Error::NoError && reply.result.PresentResult == PreviouslyPresented)
        co_return Ended({.end = End::TakenElsewhere});
    co_return Outcome();
}

static GiftRewardTier GiftForRank(int rank) {
    using enum GiftRewardTier;
    return rank == 1 ? Gold : rank == 2 ? Silver : rank == 3 ? Bronze : Regular;
}

// Reward, tier and end are one step, so that a game that is killed now neither loses nor doubles any of them.
League::Outcome League::Settle() {
    const int rank = latest->GetUserRank(), tier = Tier();
    const auto& data = *event.Data();
    Outcome outcome{.end = End::Presented,
                    .Entries = latest->Entries,
                    .PreviousRank = PreviousRank(),
                    .RankRewards = TierConfig().RankRewards,
                    .DefaultRewards = DefaultRewards(),
                    .GroupGoals = GroupGoals(),
                    .GroupProgress = data.LastShownGroupGoalProgress,
                    .GroupClaimed = data.HighestClaimedGroupRewardIndex,
                    .tier = tier,
                    .highestTier = HighestTier(),
                    .segment = SegmentOf(rank),
                    .lastToGoUp = tier < HighestTier() ? TierConfig().ThresholdForPromotion : 0,
                    .firstToGoDown = tier > 0 ? TierConfig().ThresholdForDemotion : 0};
    const int reached = std::max(data.WholeScore(), data.PendingLeagueProgress);
    outcome.pointsTooLate = std::max(0, reached - latest->GetUserScore()) + data.PointsTooLate;
    outcome.groupGifts = ClaimGroupGoals();
    if (auto items = Rewards().GetRankRewards(rank); !items.empty())
        outcome.rewards.push_back(Give(items, options.name + "Reward", GiftForRank(rank)));
    TournamentEndedEvent ended{.FinalScore = latest->GetUserScore(),
                               .FinalRank = rank,
                               .HighestGroupGoalAchieved = event.Data()->HighestClaimedGroupRewardIndex + 1};
    if (HasTiers()) ended.LeagueAdvancement = engine::TypeOf<LeagueSegment>.NameOf(static_cast<int>(outcome.segment));
    needs.analytics.LogEvent(About(std::move(ended)));
    Tiers().ResolveTier(rank);
    outcome.newTier = Tier();
    if (outcome.newTier != tier) event.Always().ChangedTimestamp = needs.features.ServerTime();
    return Ended(std::move(outcome));
}

// Whoever was let in gets something, whatever has become of his list.
League::Outcome League::ThankForTakingPart(End end, const std::string& tag) {
    Outcome outcome{.end = end};
    // Without a goal all are let in, also who never came.
    const bool hasPlayed = PointsSoFar() + event.Data()->PendingLeagueProgress > 0;
    if (!HasJoined() && QualifyingGoal() < 1 && !hasPlayed) return Ended(std::move(outcome));
    if (auto forTheWay = ClaimQualificationRewards())
        outcome.rewards.push_back({GiftRewardTier::Bronze, forTheWay->GetItems(), forTheWay});
    const bool isThanked = HasJoined() || options.thanksWhoNeverJoined;
    if (isThanked && HasQualified() && !DefaultRewards().empty())
        outcome.rewards.push_back(Give(DefaultRewards(), tag, GiftRewardTier::Bronze));
    return Ended(std::move(outcome));
}

// What is to be told of it is kept in the same step. Of who has had no part in it there is nothing to tell.
League::Outcome League::Ended(Outcome outcome) {
    std::erase_if(outcome.rewards, [](auto& gift) { return gift.Items.empty(); });  // for a later version
    outcome.FeatureInstanceId = event.Id();
    outcome.TournamentBucketId = event.Data()->TournamentBucketId;
    outcome.ObjectiveType = event.Meta()->ObjectiveType;
    if (outcome.end != End::NeverJoined || !outcome.rewards.empty()) event.Always().Ended = outcome.ForLater();
    event.End();
    return outcome;
}

}  // namespace features::contests
