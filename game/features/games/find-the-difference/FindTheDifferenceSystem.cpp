/*
 * Leads the player from the map through a run of puzzles to the prize. Start shows the event and
 * calls Play again after each failure, as long as he wants to and the event is on. Play takes the
 * puzzles one by one through Solve, and the first that isn't completed ends the run; GivePrize
 * follows only a completed one. These routines wait over many frames in which a view can go or the
 * event can end, so views are held by handle and the event is asked again before another try.
 */
#include "game/features/games/find-the-difference/FindTheDifferenceSystem.h"

#include "engine/base/Clock.h"
#include "engine/graphics/PictureFile.h"
#include "game/analytics/Analytics.h"
#include "game/audio/Sounds.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/ui/Label.h"
#include "game/ui/UICamera.h"
#include "game/views/Buttons.h"

namespace features::find_the_difference {

constexpr auto tag = "FindTheDifferenceRewards";
constexpr size_t differences = 5;
constexpr float warmUp = 1, pause = 1.5f;  // seconds: to look at the first picture, and at a solved one

// ---- On the map ----

std::shared_ptr<const FindTheDifferenceMetaData> FindTheDifferenceSystem::Meta() const {
    // A local event has no schedule to take its puzzles from, so they come from the config; the id
    // tells which kind it is.
    const bool isLocal = event.Id().starts_with(FeatureData::LOCAL_FEATURE_INSTANCE_PREFIX);
    return isLocal ? std::make_shared<const FindTheDifferenceMetaData>(config->LocalGameConfig) : event.Meta();
}

void FindTheDifferenceSystem::BeginLocal() {
    auto& ever = event.Always();
    // Once for each player, unless one has been requested; the request is used up below only when
    // an event really begins.
    const bool hasHadHis = ever.HasEverStartedLocalFeature && !isLocalRequested;
    if (event.IsOn() || hasHadHis || config->MaxPlayTimeDurationLocal < 1) return;
    const int level = needs.levels.GetFarthestUnlockedHumanNumber();
    const auto& game = config->LocalGameConfig;
    if (level < config->LevelRequiredLocal || !HasReached(game) || game.Puzzles.empty()) return;
    // The flag is set only after this succeeds, so a start that fails doesn't cost him his one
    // local game.
    if (!event.BeginLocal(config->MaxPlayTimeDurationLocal)) return;
    ever.HasEverStartedLocalFeature = true;
    isLocalRequested = false;
    event.Save();
}

// It shows itself once in each event, unless he has found it himself.
Routine<> FindTheDifferenceSystem::AtMap(PlacementViewMediator& views, bool& breakFlow) {
    // IsOn is asked before Data is used. If the assets aren't ready, nothing is marked as shown,
    // so a later visit to the map can still open it.
    if (!event.IsOn() || !assets.AreAssetsReady() || event.Data()->StartViewShownOnce) co_return;
    breakFlow = true;
    co_await Start(views);
}

Routine<> FindTheDifferenceSystem::Start(views::IViewPresentation& views) {
    if (!event.Data()) co_return;
    // Marked and saved before the view opens, so it counts as shown even if the game is closed
    // while he looks at it. Later calls find it set and save nothing.
    if (!std::exchange(event.Data()->StartViewShownOnce, true)) event.Save();
    const auto meta = Meta();
    if (!meta || meta->Puzzles.empty()) co_return;
    auto& start = assets.Create<FindTheDifferenceStartGameView>("Views/FindTheDifferenceStartGameView");
    start.rewards->Promise(needs.inventory, meta->Rewards, true);
    start.description->SetText(
        L::Format("Complete {0} Find the difference puzzles within the time limit to win!", std::ssize(meta->Puzzles)));
    // Runs beside the question below and closes the view when the event's time is up.
    Fiber timer(CountDown(&start));
    bool plays = co_await views::Ask<bool>(views, start, {{start.StartGameClickedEvent, true}});
    // Only a failure goes round again. A completed run gives its prize and leaves; an abandoned
    // one leaves without asking.
    while (plays && event.IsOn()) {
        const Result result = co_await Play();
        if (result == Result::Completed) co_await GivePrize();
        if (result != Result::Failed) co_return;
        if (!event.IsOn()) co_return;
        auto& failed = assets.Create<FindTheDifferenceFailedGameView>("Views/FindTheDifferenceFailedGameView");
        failed.rewards->Promise(needs.inventory, meta->Rewards, true);
        failed.description->SetText(L::Format("Oh no! You ran out of time!\nComplete all {0} puzzles to win a prize.",
                                              std::ssize(meta->Puzzles)));
        plays = co_await views::Ask<bool>(needs.views, failed, {{failed.StartGameClickedEvent, true}});
    }
}

// With the event's time the view goes too.
Routine<> FindTheDifferenceSystem::CountDown(Handle<FindTheDifferenceStartGameView> view) const {
    co_await views::ShowCountdown(
        {.label = view->timerLabel,
         .secondsLeft = [this] { return event.SecondsLeft(); },
         .timeUp = L::Get("Ended"),
         .format = [](int seconds) { return L::FormatSecondsAsColumnSeparated(seconds, "", DetailedDaysFormatting); }});
    // The view may have gone, or begun to close, during the countdown.
    if (view && !view->IsClosing()) view->Close();
}

// His in the frame in which the event ends; so it comes once.
Routine<> FindTheDifferenceSystem::GivePrize() {
    const auto meta = Meta();
    if (!event.Data() || !meta) co_return;
    // The prize is granted before it is shown, and nothing waits between here and End. If the game
    // is closed during the show, the prize is already his and the event is over.
    auto prize = needs.rewards.Grant(meta->Rewards, tag);
    // MergeFromOther compares these two with another save to find a prize that was paid twice.
    event.Always().LatestWin = event.Id();
    event.Always().Prize = meta->Rewards;
    event.End();
    DefaultGiftRewardData gift;
    gift.RewardTier = GiftRewardTier::Regular;
    co_await needs.rewards.Show(std::move(prize), std::move(gift));
}

void FindTheDifferenceSystem::TakeBackWhatWasPaidTwice() {
    if (event.Always().PaidTwice.empty()) return;
    // The list is emptied as it is handed over, so a second call finds nothing to take.
    TakeBack(needs.inventory, std::exchange(event.Always().PaidTwice, {}), tag);
    event.Save();
}

// ---- A game ----

Routine<FindTheDifferenceGameResult> FindTheDifferenceSystem::Play() {
    // In place of a picture that only a later version has comes another one of this week's.
    const auto isMissing = [this](const std::string& picture) {
        return !assets.Load<FindTheDifferencePicture>("Puzzles/" + picture);
    };
    // A copy, since the ids of missing pictures are cleared in it. PuzzlesOf takes an empty id as
    // a place for one of this week's pictures.
    auto meta = *Meta();
    for (auto& puzzle : meta.Puzzles)
        if (isMissing(puzzle.PuzzleID)) puzzle.PuzzleID.clear();
    auto pictures = config->Pictures;
    // Taken out before PuzzlesOf counts them, so no turn lands on a missing one. It also moves the
    // others: turn 13 is picture 6 of 7, but picture 1 of 6.
    std::erase_if(pictures, isMissing);
    const auto puzzles = PuzzlesOf(meta, event.Data()->Week, pictures);
    needs.analytics.LogEvent(FindTheDifferenceStartedEvent{.FeatureInstanceID = event.Id(),
                                                           .PuzzleCount = static_cast<int>(puzzles.size())});
    auto& made = assets.Create<FindTheDifferenceGameView>("Views/FindTheDifferenceGameView");
    Handle<FindTheDifferenceGameView> view = &made;
    auto shown = needs.views.ShowView(*view);
    // Stays so if there are no puzzles at all; otherwise the latest puzzle decides.
    Result result = Result::Abandoned;
    {
        // Closes the view at the end of this block, which therefore has to end before
        // WaitForClose.
        views::ScopedView closes{view};
        int number = 0;
        for (auto& puzzle : puzzles) {
            // The view can go during the pause after a solved puzzle. With more puzzles to come
            // the run is then abandoned; after the last one it stays completed.
            if (!view) {
                result = Result::Abandoned;
                break;
            }
            view->levelProgressText->SetText(fmt::format("{}/{}", ++number, puzzles.size()));
            // `number` has just been raised and counts from 1, so it is also the index of the next
            // puzzle. At 3 of 3 there is none.
            const Puzzle* next =
                std::cmp_less(number, puzzles.size()) ? &puzzles[static_cast<size_t>(number)] : nullptr;
            result = co_await Solve(view, puzzle, number, next);
            // One failure ends the whole run; another try begins again at the first puzzle, with
            // the same pictures and differences.
            if (result != Result::Completed) break;
        }
    }
    co_await shown->WaitForClose();
    co_return result;
}

bool FindTheDifferenceSystem::Show(FindTheDifferenceGameView& view, const Puzzle& puzzle) {
    const std::string path = "Puzzles/" + puzzle.picture;
    const auto about = assets.Load<FindTheDifferencePicture>(path);
    const auto picture = assets.Load<engine::Texture>(path);
    const auto changes = assets.Load<ui::UIAtlas>(path + "Changes");
    // All three are needed, and they are checked before the view is touched.
    if (!about || !picture || !changes) return false;
    std::vector<FindTheDifferencePicture::Difference> shown;
    for (const size_t i : ChooseDifferences(puzzle.seed, differences, about->differences.size()))
        shown.push_back(about->differences[i]);
    // Both sides get the same picture and the same places; only the second gets the atlas with the
    // changes.
    view.FirstPuzzle->Initialize(picture, shown, nullptr);
    view.SecondPuzzle->Initialize(picture, shown, &*changes);
    // Counts what was really chosen, since a picture may have fewer than `differences`.
    view.ResetFlowers(shown.size());
    view.UpdateTimerUI(puzzle.seconds);
    return true;
}

// Else its frames would be empty at first.
void FindTheDifferenceSystem::Expect(const Puzzle& puzzle) {
    const std::string path = "Puzzles/" + puzzle.picture;
    // A picture that can't be loaded is passed over here; Show finds that out again when its turn
    // comes.
    if (const auto picture = assets.Load<engine::Texture>(path)) engine::ExpectPicture(*picture);
    if (const auto changes = assets.Load<ui::UIAtlas>(path + "Changes"))
        for (auto& page : changes->textures) engine::ExpectPicture(*page);
}

// `next` points into the list that Play keeps while it waits for this routine.
Routine<FindTheDifferenceGameResult> FindTheDifferenceSystem::Solve(Handle<FindTheDifferenceGameView> view,
                                                                    Puzzle puzzle, int number, const Puzzle* next) {
    if (!Show(*view, puzzle)) {
        Log::Error("FindTheDifference", "There is no picture '{}'", puzzle.picture);
        co_return Result::Abandoned;
    }
    bool hasLeft = false;
    On leaves{view->DismissClickedEvent, [&] { hasLeft = true; }};
    // Only the first puzzle gives time to look. What he finds in that time counts already, but the
    // clock stands still.
    float secondsLeft = puzzle.seconds, toLook = number == 1 ? warmUp : 0;
    Result result = Result::InProgress;
    view->ShowInProgress(true);
    while (result == Result::InProgress) {
        co_await Frame{};
        // The order matters: leaving goes before winning, and winning before the clock, so a last
        // find seen in this frame still wins however little time was left.
        if (!view || view->IsClosing() || hasLeft) {
            result = Result::Abandoned;
        } else if (view->FirstPuzzle->AreAllItemsFound()) {
            result = Result::Completed;
        } else if (toLook > 0) {
            toLook -= engine::Clock::FrameTime();
        } else {
            // Stops at exactly 0, which the comparison below relies on.
            secondsLeft = std::max(0.f, secondsLeft - engine::Clock::FrameTime());
            view->UpdateTimerUI(secondsLeft);
            if (secondsLeft == 0) result = Result::Failed;
        }
    }
    if (view) view->ShowInProgress(false);
    // Abandoned puzzles are logged too. The time to look isn't part of the time passed, and
    // fractions are cut off: 60 seconds with 17.4 left gives 42.
    needs.analytics.LogEvent(FindTheDifferencePuzzleResultEvent{
        .FeatureInstanceID = event.Id(),
        .FtdPuzzleNumber = number,
        .FtdPuzzleName = puzzle.picture,
        .TimeLimitSeconds = static_cast<int>(puzzle.seconds),
        .TimePassedSeconds = static_cast<int>(puzzle.seconds - secondsLeft),
        .PuzzleResult = std::string(TypeOf<Result>.NameOf(static_cast<int>(result)))});
    if (result == Result::Abandoned) co_return result;

    // Held until the routine returns, so it covers the sign and the pause.
    ui::InputLock lock;
    const bool isSolved = result == Result::Completed;
    if (view) {
        audio::Sounds::Play(isSolved ? view->levelCompletedSoundDefinition : view->levelLostSoundDefinition);
        const auto sign = isSolved ? view->levelCompletedPivot : view->levelFailedPivot;
        sign->SetActive(true);
        if (auto* grows = sign->Get<views::WobbleAnimation>()) grows->PlayAppearAnim(0);
    }
    // Uses the pause to get the next picture ready; after a failure there is no next one in this
    // run.
    if (isSolved && next) Expect(*next);
    co_await Wait{pause};
    // The same view serves the next puzzle, so both signs are hidden again.
    if (view)
        for (auto& sign : {view->levelCompletedPivot, view->levelFailedPivot}) sign->SetActive(false);
    co_return result;
}

}  // namespace features::find_the_difference
