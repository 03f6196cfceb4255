#include "game/features/progress/level-calendar/LevelCalendarSystem.h"

#include "engine/base/Collections.h"
#include "engine/base/Durations.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"

namespace features::level_calendar {

static std::string TagOf(const std::string& calendar, int dayIndex) {
    return fmt::format("{}_{}", calendar, dayIndex + 1);
}

std::optional<Json> LevelCalendarSystem::Upgrade(Json meta, int from) {
    if (from < 0) return std::nullopt;
    for (auto& one : meta["Days"].Items()) {
        Json& day = const_cast<Json&>(one);
        if (from == 1) day["requiredCompletedLevels"] = 1;
        if (from == 2) day["dayRewards"] = Json(day["PrimaryRewards"]);  // a new entry moves the others
    }
    return meta;
}

// ---- Levels ----

void LevelCalendarSystem::Count(const levelplay::LevelResult& level) {
    latest = {};
    if (!level.IsWon() || !inTime || !config->Enabled || !event.Data() || !event.Data()->PeriodInfoShownOnce) return;
    const int next = calendar.NextToComplete();
    const int before = event.Data()->CompletedLevels;
    calendar.LevelWon();
    if (next < 0 || (event.Data()->CompletedLevels == before && calendar.NextToComplete() == next)) return;
    latest.required = calendar.Days()[static_cast<size_t>(next)].RequiredCompletedLevels;
    latest.completed = before < latest.required ? before + 1 : 0;  // else its levels are won, and its date is to come
}

// Whoever asks for one that can't be shown yet has it fetched.
void LevelCalendarSystem::FetchPrizes() const {
    for (auto& meta : event.AllMetaData())
        for (auto& day : meta->Days)
            if (const auto& special = day.DayRewards.SpecialItemId; !special.empty()) needs.prizes.Find(special);
}

void LevelCalendarSystem::GiveWhatWaits(const CalendarEvent::Ended& over) {
    TakeBackWhatWasPaidTwice(over.data, over.meta);
    std::vector<GiftsAtMap::Part> presents;
    for (int day : std::exchange(over.data.RewardsToGiveIndexes, {})) {
        over.data.Opened.push_back(day);
        if (day >= std::ssize(over.meta.Days)) continue;
        const auto& present = over.meta.Days[static_cast<size_t>(day)].DayRewards;
        const std::string tag = TagOf(over.meta.Id, day);
        presents.push_back({present.All(), tag});
        if (!present.SpecialItemId.empty()) sales.Tell({{present.SpecialItemId, 1}}, tag);
    }
    needs.gifts.Give(presents, "A gift a day");
}

// An animal stays: there is one of it all the same.
void LevelCalendarSystem::TakeBackWhatWasPaidTwice(LevelCalendarInstanceCustomData& data,
                                                   const LevelCalendarMetaData& meta) {
    for (int day : std::exchange(data.PaidTwice, {}))
        if (day < std::ssize(meta.Days))
            TakeBack(needs.inventory, meta.Days[static_cast<size_t>(day)].DayRewards.Rewards, TagOf(meta.Id, day));
}

// ---- The map ----

MapButton::Options LevelCalendarSystem::ButtonIn(const char* area, const char* look) {
    return {.area = area,
            .look = look,
            .assets = &assets,
            .event = &event,
            .clicked = [this] { return Visit(needs.views, hasBegunLevel, true); },
            .hasNews = [this] { return std::exchange(isPointedOut, false); }};
}

// At first he only hears of it: the calendar is a tap on its button away, or comes with the first present of a day, then
// without its rules. Whoever catches up opens the others right on the map.
Routine<> LevelCalendarSystem::AtMap(PlacementViewMediator& views, bool& breakFlow) {
    if (!IsReady()) co_return;
    calendar.CompleteDays();
    if (!event.Data()->PeriodInfoShownOnce && event.Meta()->ShowInfoPopupFirst) {
        NoteAsSeen();
        isPointedOut = true;
        co_await ShowPromise(views);
        co_return;
    }
    const auto catchesUp = [this] {
        return event.Data()->OpenedOn == needs.day.Today() && calendar.NextToComplete() >= 0;
    };
    while (calendar.Waiting() >= 0 && catchesUp()) {
        co_await Open(calendar.Waiting());
        if (!event.Data()) co_return;  // it has just ended on his other phone
        calendar.CompleteDays();
    }
    if (calendar.IsFinished()) {
        event.End();
    } else if (calendar.Waiting() >= 0 || !event.Data()->PeriodInfoShownOnce) {
        co_await Visit(views, breakFlow, !event.Data()->PeriodInfoShownOnce);
    }
}

void LevelCalendarSystem::NoteAsSeen() {
    event.Data()->PeriodInfoShownOnce = true;
    event.Save();
}

Routine<> LevelCalendarSystem::Introduce(views::IViewPresentation& views, bool explains) {
    if (!event.Data()->PeriodInfoShownOnce) {
        NoteAsSeen();
        if (event.Meta()->ShowInfoPopupFirst) co_await ShowPromise(views);
        if (!IsReady()) co_return;
    }
    if (!explains || std::exchange(event.Data()->HasSeenRules, true)) co_return;
    event.Save();
    co_await ShowInfo();
}

Routine<> LevelCalendarSystem::Visit(views::IViewPresentation& views, bool& hasBegunLevel, bool explains) {
    if (!IsReady()) co_return;
    calendar.CompleteDays();  // a new day may have come while he was at the map
    co_await Introduce(views, explains);
    if (!IsReady()) co_return;
    auto& view = assets.Create<LevelCalendarView>("Views/LevelCalendarView");
    Build(view);
    std::optional<bool> plays;
    bool wantsToKnow = false;
    On close{view.OnCloseViewClicked, [&] { plays = plays.value_or(false); }};
    On play{view.OnPlayButtonClicked, [&] { plays = true; }};
    On info{view.ShowInfoView, [&] { wantsToKnow = true; }};
    bool hasNews = false;
    On changed{event.Changed, [&] { hasNews = true; }};  // levels that he has won on his other phone
    int today = needs.day.Today();
    {
        views::ScopedView closed(&view);
        auto state = views.ShowView(view);
        co_await OpenPresents(&view);
        if (calendar.IsFinished()) {  // he sees the whole house lit, and that was it
            co_await FiberHelper::RunWhile(FiberHelper::Wait(2), [&] { return !plays; });
            plays = plays.value_or(false);
        }
        while (!plays && !state->ClosingResult.has_value() && event.Data()) {
            const int date = needs.day.Today();
            const bool isNewDay = std::exchange(today, date) != date;  // opens the next window
            if (std::exchange(hasNews, false) || isNewDay) {
                calendar.CompleteDays();
                ShowLooks(view);
                co_await OpenPresents(&view);
            }
            if (std::exchange(wantsToKnow, false)) co_await ShowInfo();
            co_await Frame{};
        }
    }
    taps.clear();
    if (calendar.IsFinished()) event.End();
    if (plays.value_or(false)) hasBegunLevel = needs.levelFlows.StartNextLevelFlow();
}

// Its great present: the first day with a prize of its own, or the last one.
Routine<> LevelCalendarSystem::ShowPromise(views::IViewPresentation& views) {
    auto& view = assets.Create<LevelCalendarPopupInfoView>("Views/LevelCalendarPopupInfoView");
    const auto days = calendar.Days();
    auto great = std::ranges::find_if(days, [](auto& one) { return !one.DayRewards.SpecialItemId.empty(); });
    if (great == days.end() && !days.empty()) --great;
    view.spotLight->SetActive(great != days.end());
    On came;
    if (great != days.end()) {
        view.ShowDay(static_cast<int>(great - days.begin()) + 1);
        view.rewards->Promise(needs.inventory, great->DayRewards.Rewards, true);
        const bool isWeak = needs.tier.GetTier().CurrentTier == performance::TierType::Low;  // nothing moves there
        const auto show = [this, isWeak, special = great->DayRewards.SpecialItemId, presenter = view.modelPresenter,
                           parcel = view.parcel] {
            if (!presenter || !presenter->Children().empty()) return;
            const auto prize = needs.prizes.Find(special);
            if (!prize) return;
            ShowPrize(*prize, *presenter, isWeak ? PrizeMoves::Still : PrizeMoves::Idle);
            if (parcel) parcel->GetObject().SetActive(false);
        };
        show();
        came = On(needs.prizes.Came, show);
    }
    co_await views::Ask<bool>(views, view, {{view.CloseViewClicked, true}});
}

Routine<> LevelCalendarSystem::ShowInfo() const {
    if (IsReady()) co_await needs.views.ShowViewAndWait(assets.Create<views::UIView>("Views/LevelCalendarInfoView"));
}

// ---- The days ----

void LevelCalendarSystem::Build(LevelCalendarView& view) {
    taps.clear();
    std::vector<Handle<VisualDay>> made;
    const int count = static_cast<int>(calendar.Days().size());
    for (int i = 0; i < count; ++i) {
        auto& visual = assets.GetTemplate("Views/VisualDay")->Create<VisualDay>(&*view.days);
        visual.GetObject().SetLayerBelow(view.GetObject().layer);
        taps.push_back(On(visual.Clicked, [this, i, tapped = Handle<VisualDay>(&visual)] {
            if (!tapped) return;
            if (const std::string text = Explain(i, *tapped); !text.empty()) tapped->Say(text);
        }));
        made.push_back(&visual);
    }
    view.Place(std::move(made));
    ShowLooks(view);
    view.playButton->SetActive(!needs.levelFlows.IsPlaying());
    view.UpdateTime = [this, shown = Handle<LevelCalendarView>(&view)] { ShowTime(*shown); };
}

void LevelCalendarSystem::ShowLooks(const LevelCalendarView& view) const {
    using enum VisualDay::Look;
    constexpr int christmasEve = 24;
    const auto days = calendar.Days();
    const auto& data = *event.Data();
    const int next = calendar.NextToComplete(), count = static_cast<int>(days.size());
    const bool catchesUp = calendar.Waiting() >= 0 || data.OpenedOn == needs.day.Today();
    for (int i = 0; i < count && view.DayAt(i); ++i) {
        const CalendarDay& one = days[static_cast<size_t>(i)];
        VisualDay& visual = *view.DayAt(i);
        const auto state = calendar.StateOf(one);
        const bool waits = Contains(data.RewardsToGiveIndexes, i);
        const bool isNext = i == next && state == DayState::Available;
        visual.IsToday = GetDayIDFromDate(one.Date) == needs.day.Today();
        visual.Show(i + 1,
                    waits                          ? Ready
                    : state == DayState::Completed ? Lit
                    : isNext                       ? Next
                    : state == DayState::Available ? Missed
                                                   : Shut,
                    i % 5 == 4 || i + 1 == count || i + 1 == christmasEve);
        if ((isNext || waits) && i > data.LastUnlockedDayIndex)
            visual.KeepShut(waits || (visual.IsToday && !catchesUp));
        const bool isKnown = i == data.LastUnlockedDayIndex;  // what has come since then is about to be played
        if (isNext || (waits && isKnown))
            visual.ShowProgress(isKnown ? data.SeenLevels : data.CompletedLevels, one.RequiredCompletedLevels);
    }
}

void LevelCalendarSystem::ShowTime(const LevelCalendarView& view) const {
    const int today = needs.day.Today();
    std::optional<int> next;  // day that has a window
    for (auto& one : calendar.Days())
        if (const int date = GetDayIDFromDate(one.Date); date > today) next = std::min(next.value_or(date), date);
    const int seconds = next ? (*next - today - 1) * oneDay + needs.day.SecondsLeft() : event.SecondsLeft();
    const bool isOver = !next && seconds < 1;  // while he looks
    view.timeInfoText->SetText(L::Get(next ? "Next gift in:" : isOver ? "Ended" : "Ends in:"));
    view.timeText->SetText(L::FormatSecondsAsColumnSeparated(seconds, "", next ? 0 : UnifiedTimerFormatting));
}

std::string LevelCalendarSystem::Explain(int dayIndex, const VisualDay& visual) const {
    const auto days = calendar.Days();
    if (dayIndex >= std::ssize(days)) return {};  // it has just ended on his other phone
    const CalendarDay& one = days[static_cast<size_t>(dayIndex)];
    const auto state = calendar.StateOf(one);
    if (state != DayState::Completed && !event.IsOn()) return L::Get("Ended");
    const int toGo = calendar.LevelsToGo(dayIndex);
    switch (state) {
        case DayState::Completed:
            return {};
        case DayState::Available:
            if (dayIndex != calendar.NextToComplete()) return L::Get(visual.collectPreviousFirstMessage);
            return L::Format(toGo < 2 ? visual.singleLevelToCompleteMessage : visual.multipleLevelsToCompleteMessage,
                             toGo);
        case DayState::Unavailable:
            break;
    }
    const int wholeDays = GetDayIDFromDate(one.Date) - needs.day.Today() - 1;
    return L::Format(wholeDays < 1    ? visual.unlocksInLessThan1DayMessage
                     : wholeDays == 1 ? visual.unlocksIn1DayMessage
                                      : visual.unlocksInXDaysMessage,
                     wholeDays);
}

// ---- Presents ----

Routine<> LevelCalendarSystem::OpenPresents(Handle<LevelCalendarView> view) {
    co_await Wait{0.5f};  // the view comes first
    for (int day = calendar.Waiting(); day >= 0 && view; day = calendar.Waiting()) {
        const Handle<VisualDay> visual = view->DayAt(day);
        co_await CrackIce(visual, day, calendar.Days()[static_cast<size_t>(day)].RequiredCompletedLevels);
        if (visual) co_await visual->Open();
        if (visual) co_await visual->Stir();
        if (calendar.Waiting() != day) break;  // it has just been given at its end, on his other phone
        co_await Open(day);
        if (visual) co_await visual->LightUp();
        calendar.CompleteDays();
        if (view && event.Data()) ShowLooks(*view);
    }
    const int next = calendar.NextToComplete();
    if (!view || next < 0 || calendar.StateOf(calendar.Days()[static_cast<size_t>(next)]) != DayState::Available)
        co_return;
    const Handle<VisualDay> visual = view->DayAt(next);
    if (!visual) co_return;
    auto& data = *event.Data();
    if (next <= data.LastUnlockedDayIndex) co_return co_await CrackIce(visual, next, data.CompletedLevels);
    data.LastUnlockedDayIndex = next;
    data.SeenLevels = data.CompletedLevels;
    event.Save();
    co_await visual->Open();
    if (visual) co_await visual->Hop();
}

// What he has won for it since he was here.
Routine<> LevelCalendarSystem::CrackIce(Handle<VisualDay> visual, int dayIndex, int levels) {
    auto& data = *event.Data();
    if (dayIndex != data.LastUnlockedDayIndex || levels <= data.SeenLevels) co_return;
    const int required = calendar.Days()[static_cast<size_t>(dayIndex)].RequiredCompletedLevels;
    int level = std::exchange(data.SeenLevels, levels);
    event.Save();
    while (++level <= levels && visual) co_await visual->Crack(level, required);
}

// Given in the frame in which it is noted as taken.
Routine<> LevelCalendarSystem::Open(int dayIndex) {
    const std::string special = calendar.Days().at(static_cast<size_t>(dayIndex)).DayRewards.SpecialItemId;
    event.Data()->OpenedOn = needs.day.Today();
    const std::string tag = TagOf(event.Meta()->Id, dayIndex);
    const auto granted = needs.rewards.Grant(calendar.TakePresent(dayIndex), tag);
    if (!special.empty()) sales.Tell({{special, 1}}, tag);
    DefaultGiftRewardData gift;
    gift.RewardTier = GiftRewardTier::Regular;
    if (const auto look = assets.Load<engine::Template>("Views/VisualGift")) {  // else the usual parcel comes
        auto& parcel = look->Create<LevelCalendarVisualGift>();
        if (dayIndex + 1 == std::ssize(calendar.Days())) parcel.GetTransform().SetLocalScale(1.25f);  // the greatest
        gift.CustomVisualGift = &parcel;
    }
    co_await needs.rewards.Show(granted, gift);
    if (!special.empty()) co_await needs.prizes.Celebrate(special);
}

}  // namespace features::level_calendar
