#include "game/features/season/pass/SeasonPassSystem.h"

#include "game/foundation/Localization.h"
#include "game/levelplay/Levels.h"
#include "game/match3/Level.h"

namespace features::season {

using foundation::L;

void SeasonPassSystemComposer::OwnersMayHaveChanged() {
    needs.lives.MaxLivesMayHaveChanged();
    needs.frames.RequirementsChanged.Raise();
}

std::string SeasonPassSystemComposer::ReminderOfEnd(int) const {
    const auto meta = feature.Meta();
    return meta ? L::Format("{0} end soon: your gifts are waiting!", L::Get(meta->SeasonName)) : "";
}

Routine<> SeasonPassSystemComposer::Open(views::IViewPresentation& views) {
    if (!season.IsOn() || !assets.AreAssetsReady()) co_return;
    if (feature.SecondsLeft() > 0) {
        co_await screens.Visit(views);
        moments.SeasonWasShown();
        hasNewPoints = false;
    }
    if (feature.SecondsLeft() > 0) co_return;
    feature.End();  // while he was there
    co_await screens.ShowEnded(views);
}

// He may be here before the season's pictures.
Routine<> SeasonPassSystemComposer::Follow(PlacementViewMediator& views) {
    if (season.IsOn() && co_await assets.FetchNow(needs.downloads)) co_await Open(views);
}

Routine<> SeasonPassSystemComposer::PopUp(PlacementViewMediator& views, bool& breakFlow) {
    if (!season.IsOn() || !assets.AreAssetsReady()) co_return;
    const bool hadTicket = season.HasTicket();
    if (moments.IsSeasonDue(screens.SeenPoints(), screens.HasNewTicket())) {
        const bool isNew = !season.Data()->HasSeenIntroView;
        if (!needs.placements.HasRoomFor(isNew ? 2 : 1)) co_return;
        if (isNew) {
            season.Data()->HasSeenIntroView = true;
            feature.Save();
            co_await screens.ShowIntro(views);
        }
        co_await Open(views);
    }
    if (!needs.placements.IsFull(1) && moments.TakeReminder()) co_await screens.OfferTicket(views, "Reminder", true);
    breakFlow = season.HasTicket() && !hadTicket;
}

Routine<> SeasonPassSystemComposer::TellOfDoubleTokens(PlacementViewMediator& views) {
    if (assets.AreAssetsReady() && doubleTokens.TakeFirstSight()) co_await screens.ShowDoubleTokens(views);
}

// ---- Around a level ----

int SeasonPassSystemComposer::UsualPoints(int attemptsLater) const {
    const auto difficulty = needs.levels.AllLevelsCompleted() ? match3::LevelDifficulty::Normal
                                                              : needs.levels.GetNextLevelProxyToPlay().Difficulty();
    return season.PointsForLevel(needs.results.CurrentAttempt() + attemptsLater, levelplay::ToString(difficulty));
}

void SeasonPassSystemComposer::FillLoss(Object& made) const {
    auto& loss = *made.Get<SeasonPassQuitConsequencesDisplay>();
    loss.fromAmountLabel->SetText(std::to_string(season.Multiplier() * UsualPoints()));
    loss.toAmountLabel->SetText(std::to_string(season.Multiplier() * UsualPoints(1)));
}

}  // namespace features::season
