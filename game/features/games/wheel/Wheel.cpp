#include "game/features/games/wheel/Wheel.h"

#include "engine/base/Collections.h"
#include "engine/base/Random.h"
#include "game/economy/Inventory.h"

namespace features::wheel {

// ---- Prices ----

std::vector<std::string> PaymentTypes() { return {"Coins", "Ads"}; }

bool WheelOfFortuneStepCost::HasOption(std::string_view type) const {
    return Contains(Options, type, &WheelOfFortuneStepPaymentOption::Id);
}
int WheelOfFortuneStepCost::GetAmount(std::string_view type) const {
    const auto found = std::ranges::find(Options, type, &WheelOfFortuneStepPaymentOption::Id);
    return found == Options.end() ? 0 : found->Amount;
}

// ---- Two phones ----

// A day counts as on the phone with more turns, and so does its tower: it is empty again once it was full.
void WheelOfFortuneInstanceCustomData::MergeFromOther(const WheelOfFortuneInstanceCustomData& newest,
                                                      const WheelOfFortuneInstanceCustomData*) {
    const auto here = *this;
    const bool isSameDay = here.LastSpinTimeStamp.Date() == newest.LastSpinTimeStamp.Date();
    if (newest.LastSpinTimeStamp > here.LastSpinTimeStamp) *this = newest;
    if (isSameDay) {
        const auto turns = [](auto& phone) { return phone.SpinsMade.empty() ? 0 : phone.SpinsMade.rbegin()->second; };
        Progress = turns(here) == turns(newest)  ? std::max(here.Progress, newest.Progress)
                   : turns(here) > turns(newest) ? here.Progress
                                                 : newest.Progress;
        for (auto* phone : {&here, &newest})
            for (auto& [date, spins] : phone->SpinsMade) SpinsMade[date] = std::max(SpinsMade[date], spins);
    }
    Resets = std::max(here.Resets, newest.Resets);
    HasShownIntroView = here.HasShownIntroView || newest.HasShownIntroView;
}

// ---- A day at the wheel ----

static std::string KeyOf(DateTime date) { return date.Date().Format("yyyy-MM-dd HH:mm:ss"); }

std::shared_ptr<const WheelOfFortuneMetadata> Wheel::Meta() const {
    static const auto none = std::make_shared<const WheelOfFortuneMetadata>();
    const auto meta = event.Meta();
    if (!meta) return none;
    if (std::exchange(sent, meta) != meta) {
        auto known = std::make_shared<WheelOfFortuneMetadata>(*meta);
        std::erase_if(known->Rewards, [this](auto& prize) { return !IsWorthATurn(prize); });
        usable = std::move(known);
    }
    return usable;
}

// Nobody pays for what is empty, or what only a later version knows.
bool Wheel::IsWorthATurn(const WheelOfFortuneReward& prize) const {
    return !inventory.WhatCanBeGiven(prize.Reward).empty();
}

// Whoever has turned it on a later day, by his phone's clock, is there until that has come.
DateTime Wheel::Now() const {
    auto* data = event.Data();
    return data ? std::max(day.Now(), data->LastSpinTimeStamp) : day.Now();
}

int Wheel::SpinsMadeToday() const {
    auto* data = event.Data();
    const auto found = data ? data->SpinsMade.find(KeyOf(Now())) : decltype(data->SpinsMade.end()){};
    return data && found != data->SpinsMade.end() ? found->second : 0;
}

int Wheel::Progress() const {
    auto* data = event.Data();
    const bool isFromToday = data && data->LastSpinTimeStamp.Date() == Now().Date();
    return isFromToday ? std::min(data->Progress, Steps()) : 0;
}

int Wheel::SpinsLeft() const { return std::max(0, Meta()->StepsConfig.DailySpins - SpinsMadeToday()); }

int Wheel::SecondsOfRest() const {
    auto* data = event.Data();
    if (!data || SpinsLeft() == 0) return day.SecondsLeft() + static_cast<int>(Now().Date() - day.Now().Date());
    if (!data->DidLastSpinTriggerProgressCooldown) return 0;
    const int rest = Meta()->StepsConfig.CooldownAfterReset;
    const double passed = day.SecondsSince(data->LastSpinUtc, data->LastSpinTimeStamp);
    return passed < rest ? rest - static_cast<int>(passed) : 0;
}

WheelOfFortuneStepCost Wheel::Cost() const {
    const auto meta = Meta();
    const auto& steps = meta->StepsConfig.Steps;
    const bool isFree = steps.empty() || (meta->StepsConfig.FirstSpinFree && SpinsMadeToday() == 0);
    return isFree ? WheelOfFortuneStepCost{} : steps[static_cast<size_t>(Progress()) % steps.size()].Cost;
}

int Wheel::Draw() const { return engine::GlobalRandom::Int(0, static_cast<int>(Meta()->Rewards.size())); }

Spin Wheel::Turn(int prize) {
    const auto meta = Meta();
    auto* data = event.Data();
    if (!data || meta->Rewards.empty()) throw std::logic_error("There is no wheel to turn");
    Spin spin{.prize = prize, .progress = Progress() + 1};
    spin.won = rewards.Grant(meta->Rewards.at(static_cast<size_t>(prize)).Reward, "WheelOfFortune");

    const bool isFull = Steps() > 0 && spin.progress >= Steps();  // the service may have made it shorter
    if (isFull) spin.chest = rewards.Grant(meta->GoalReward.Reward, "WheelOfFortuneGoal");
    if (SpinsMadeToday() == 0 && data->LastSpinTimeStamp != DateTime()) ++data->Resets;
    data->Progress = isFull ? 0 : spin.progress;
    data->SpinsMade = {{KeyOf(Now()), SpinsMadeToday() + 1}};
    data->DidLastSpinTriggerProgressCooldown = isFull && SpinsLeft() > 0;  // else it rests until midnight
    data->LastSpinTimeStamp = Now();
    data->LastSpinUtc = day.Utc();
    event.Save();
    return spin;
}

}  // namespace features::wheel
