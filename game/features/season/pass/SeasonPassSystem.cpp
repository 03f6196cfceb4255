#include "game/features/season/pass/SeasonPassSystem.h"

#include "game/economy/ItemDefinitions.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/Levels.h"
#include "game/liveops/FeatureManager.h"
#include "game/ui/Sprite.h"

namespace features::season {

using foundation::L;

void SeasonPassSystemComposer::Begin() {
    season.Begin();
    season.NoteWhatHeHas();
    auto& data = *season.Data();
    if (data.FirstDay > 0) return;  // on his other phone
    data.FirstDay = needs.day.Today();
    ForgetTries();
}

void SeasonPassSystemComposer::ForgetTries() {
    season.Data()->LevelAtBeginning = needs.levels.GetFarthestUnlockedHumanNumber();
    season.Data()->TriesBefore = needs.results.CurrentAttempt() - 1;
    feature.Save();
}

// The season may end in the middle of it.
tutorials::TutorialModel SeasonPassSystemComposer::LessonKeptAs(
    std::function<std::string(const std::string& id)> name) {
    return {.HasCompleted = [=, this](auto& id) { return !season.IsOn() || lessons->Has(name(id)); },
            .SetCompleted =
                [=, this](auto& id, bool isCompleted) {
                    if (!season.IsOn()) return;
                    isCompleted ? lessons->Add(name(id)) : void(std::erase(lessons->CompletedTutorials, name(id)));
                    lessons.Save();
                },
            .Name = [this] { return season.IsOn() ? L::Get(feature.Meta()->SeasonName) : ""; }};
}

Routine<> SeasonPassSystemComposer::Watch() {
    for (;; co_await Wait{1}) {
        season.SettleCountdowns();
        season.NoteWhatHeHas();
    }
}

void SeasonPassSystemComposer::DressPoints() {
    if (auto* points = needs.inventory.GetItemMetaData(InventoryItem::SeasonPassPoints))
        points->IconAtlas = assets.Load<ui::UIAtlas>("Atlases/Season");
}

void SeasonPassSystemComposer::KeepFrame() {
    const std::string& now = config->SeasonPassAvatarFrameId;
    if (std::exchange(frame, now) != now)
        needs.frames.AddFrameRequirement({now, [this] { return season.HasTicket(); }});
}

bool SeasonPassSystemComposer::IsTicketForSale() const {
    return season.IsTicketForSale() && assets.AreAssetsReady() &&
           screens.IsKnownToStore(feature.Meta()->Ticket.IAPIdentifier);
}

void SeasonPassSystemComposer::OwnersMayHaveChanged() {
    needs.lives.MaxLivesMayHaveChanged();
    needs.frames.RequirementsChanged.Raise();
}

std::vector<int> SeasonPassSystemComposer::RemindersOfEnd() const {
    return NotificationTimesOf(config->FeatureNotificationSettings, "season-pass");
}

std::string SeasonPassSystemComposer::ReminderOfEnd(int) const {
    const auto meta = feature.Meta();
    return meta ? L::Format("{0} end soon: your gifts are waiting!", L::Get(meta->SeasonName)) : "";
}

Routine<> SeasonPassSystemComposer::Open(views::IViewPresentation& views) {
    if (!season.IsOn() || !assets.AreAssetsReady()) co_return;
    bool isOver = !season.HasTimeLeft() && co_await feature.AskWhetherOver(needs.internet);
    if (season.HasTimeLeft() && assets.AreAssetsReady()) {  // another one may have begun meanwhile, on his other phone
        co_await screens.Visit(views);
        moments.SeasonWasShown();
        shownPoints = season.Points();
        isOver = feature.IsOver() || (feature.SecondsLeft() <= 0 && co_await feature.AskWhetherOver(needs.internet));
    }
    if (!isOver) co_return;
    feature.End();
    co_await screens.ShowEnded(views);
}

// He may be here before the season's pictures.
Routine<> SeasonPassSystemComposer::Follow(PlacementViewMediator& views) {
    if (season.IsOn() && feature.IsOn() && co_await assets.FetchNow(needs.downloads) && season.IsOn())
        co_await GreetAndOpen(views);
}

Routine<> SeasonPassSystemComposer::GreetAndOpen(views::IViewPresentation& views) {
    if (!season.Data()->HasSeenIntroView) {
        co_await screens.ShowIntro(views);
        if (!season.IsOn()) co_return;
        season.Data()->HasSeenIntroView = true;  // who closes the game before that is greeted again
        feature.Save();
    }
    co_await Open(views);
}

Routine<> SeasonPassSystemComposer::PopUp(PlacementViewMediator& views, bool& breakFlow) {
    if (!season.IsOn() || !feature.IsOn() || !assets.AreAssetsReady()) co_return;  // or its time is up
    const auto hasTried = [this, before = screens.CountPurchases()] { return screens.CountPurchases() > before; };
    if (moments.IsSeasonDue(screens.SeenPoints(), screens.HasNewTicket() || screens.HasLocksToOpen())) {
        const bool isNew = !season.Data()->HasSeenIntroView;
        if (!needs.placements.HasRoomFor(isNew ? 2 : 1)) co_return;
        co_await GreetAndOpen(views);
        if (!season.IsOn()) co_return;
    }
    // Whoever has turned back at the cash desk is not sent there again.
    if (!hasTried() && !needs.placements.IsFull(1) && moments.TakeReminder())
        co_await screens.OfferTicket(views, "Main", true);
    if (screens.HasNewTicket()) co_await Open(views);  // he has bought it just now
    breakFlow = hasTried();
}

Routine<> SeasonPassSystemComposer::TellOfDoubleTokens(PlacementViewMediator& views) {
    if (assets.AreAssetsReady() && doubleTokens.TakeFirstSight()) co_await screens.ShowDoubleTokens(views);
}

// ---- Around a level ----

int SeasonPassSystemComposer::UsualPoints(int attemptsLater) const {
    if (comesAgain) return season.PointsForLevel(1, difficulty);
    const int attempt = season.AttemptInSeason(needs.results.CurrentAttempt(), levelNumber);
    return season.PointsForLevel(attempt + attemptsLater, difficulty);
}

void SeasonPassSystemComposer::FillBoard(Object& made) const {
    made.Get<SeasonPassGameBoardWidget>()->Show("", UsualPoints(), season.Multiplier());
}
void SeasonPassSystemComposer::FillGain(Object& made) const {
    auto& gain = *made.Get<SeasonPassGameBoardWidget>();
    gain.Show("+", justWon / season.Multiplier(), season.Multiplier());
    gain.Multiply();
}
void SeasonPassSystemComposer::FillLoss(Object& made) const {
    auto& loss = *made.Get<SeasonPassQuitConsequencesDisplay>();
    loss.fromAmountLabel->SetText(std::to_string(season.Multiplier() * UsualPoints()));
    loss.toAmountLabel->SetText(std::to_string(season.Multiplier() * UsualPoints(1)));
}

std::string SeasonPassSystemComposer::DescribeLoss() const {
    return fmt::format("Points to be gained currently: {} | Points to be gained from next attempt: {}",
                       season.Multiplier() * UsualPoints(), season.Multiplier() * UsualPoints(1));
}

}  // namespace features::season
