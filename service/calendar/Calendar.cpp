/*
 * Replays a player's days against the schedule and the table of new things, and prints the result
 * as a calendar or as the answer for a single day. For each day the offers are gathered and
 * sorted, and the state of what he has met decides which may begin. That state is carried from day
 * to day, so a later day can't be told without living through those before it.
 */
#include "service/calendar/Calendar.h"

#include "engine/base/Durations.h"
#include "service/InGame.h"

namespace service {

using engine::DateTime;
using features::NewThing, features::NewTodayConfig;

constexpr int levelsADay = 6, year = 365 * oneDay;

namespace {

struct Offer {
    std::string name;  // of its file in the schedule, or of the feature itself
    std::string id;    // each is new once
    // Points into the table, which must outlive the offer; null if the table has nothing for this
    // type.
    const NewThing* thing;
    bool comesAndGoes = false;
    // The default is far beyond the days that are played, and so stands for no limit.
    int mostDays = year;  // that it stays, once it has begun for him
};

// What could begin, in the order in which it may: stories and what comes by date first.
std::vector<Offer> OffersOf(const std::vector<backend::FeatureDTO>& on, const std::set<std::string>& scheduled,
                            const NewTodayConfig& table) {
    std::vector<Offer> offers;
    for (auto& feature : on)
        offers.push_back({feature.Name, feature.Id, table.Find(feature.Type), feature.EndAt - feature.StartAt < year,
                          feature.MaxDuration > 0 ? feature.MaxDuration / oneDay : year});
    // The table adds what has no date and isn't of a type in the schedule, so that nothing is
    // offered twice.
    for (auto& thing : table.Things)
        if (!thing.ByDate && !scheduled.contains(thing.Feature))
            offers.push_back({thing.Feature, thing.Feature, &thing});
    // The order matters, as whatever begins first changes the state by which later offers are
    // judged. At equal rank, the schedule stays before the table.
    std::ranges::stable_sort(offers, {}, [](auto& offer) {
        return !offer.thing ? -2 : offer.thing->ByDate ? -1 : offer.thing->Day;
    });
    return offers;
}

}  // namespace

std::vector<CalendarDay> LiveThrough(const Schedule& schedule, const NewTodayConfig& table, DateTime first, int days) {
    backend::FeaturesGetParametersV2 asked;
    for (auto& type : schedule.Types()) asked.AcceptedVersions[type] = 1;
    features::NewTodayState state{.FirstDay = 1};
    std::map<std::string, int> begun;  // on which day
    std::vector<CalendarDay> lived;
    for (int number = 1; number <= days; ++number) {
        CalendarDay day{number, first.AddDays(number - 1), {}, {}};
        const auto now = static_cast<int64_t>(day.date.ToUnix());
        const auto on = schedule.List(static_cast<int64_t>(first.ToUnix()), now, asked).Available;
        for (auto& [name, id, thing, comesAndGoes, mostDays] : OffersOf(on, schedule.Types(), table)) {
            // A later run of an event has another id, but if the table's thing is known already,
            // it isn't new again.
            const bool isNew = !begun.contains(id) && (!thing || !state.Knows(*thing));
            // Put off, not dropped: begun stays without it, and the next day asks again with six
            // more levels, such as 18 on day 3.
            if (thing && isNew && !state.WhyNot(*thing, number, levelsADay * number).empty()) continue;
            if (isNew) thing ? state.Meet(*thing, number) : void(state.LatestNew = number);
            // emplace keeps the first day. What began on day 3 and stays 7 days is shown up to day
            // 9, as 10 - 3 reaches the limit.
            const int since = begun.emplace(id, number).first->second;
            if (number - since >= mostDays) continue;
            if (isNew && !(thing && thing->IsQuiet))
                day.isNew.push_back(name);
            else if (comesAndGoes)
                day.isOn.push_back(name);
        }
        lived.push_back(std::move(day));
    }
    return lived;
}

std::string CalendarPage(const std::vector<CalendarDay>& days) {
    std::string page = "| Mon | Tue | Wed | Thu | Fri | Sat | Sun |\n|";
    for (int i = 0; i < 7; ++i) page += " --- |";
    int column = 0;
    // Blank cells before the first day in weeks that begin on Monday: a Sunday such as 20 December
    // 2026 gets six.
    const int first = (days.front().date.GetParts().weekday + 6) % 7;
    for (int i = 0; i < first; ++i) page += (column++ ? "" : "\n|") + std::string(" |");
    for (auto& day : days) {
        if (column++ % 7 == 0) page += "\n|";
        page += fmt::format(" {}<br>", day.date.Format("d MMM"));
        for (auto& name : day.isNew) page += fmt::format("**{}**<br>", name);
        page += fmt::format("{} |", fmt::join(day.isOn, "<br>"));
    }
    return page + "\n";
}

std::string FeaturesOn(int number, const std::string& date) {
    const auto then = DateTime::Parse(date, "yyyy-MM-dd");
    // Below 1 there would be no day lived, and back() needs one.
    if (!then || number < 1) throw std::invalid_argument("Which day, and when? features.on 12 2027-02-13");
    // Counts back to his first start: whoever is in day 12 on 13 February began on 2 February.
    const auto day = LiveThrough(ScheduleOfWorld(), PackagedTable(), then->AddDays(1 - number), number).back();
    return fmt::format("New: {}\nOn: {}\n", fmt::join(day.isNew, ", "), fmt::join(day.isOn, ", "));
}

NewTodayConfig PackagedTable() {
    return JsonSerializer::FromJson<NewTodayConfig>(PackagedFiles("Configuration/configuration")["NewToday"]);
}

}  // namespace service
