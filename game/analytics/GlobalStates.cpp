#include "game/analytics/GlobalStates.h"

#include "engine/base/DateTime.h"
#include "engine/base/Digest.h"
#include "game/analytics/Definitions.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Texts.h"

namespace analytics {

GlobalStates::GlobalStates(Analytics& analytics, ILocalStorage& storage)
    : analytics(analytics), stored(storage.Signed("CorvaneAnalytics", "GlobalStateRepository")) {
    try {
        told = JsonSerializer::Decode<ToldStates>(stored->Load()).value_or(ToldStates());
    } catch (const JsonException&) {  // then all is told anew
    }
    // What went with an update is no change.
    std::erase_if(told.States, [](auto& state) { return !Definitions().contains(state.first); });
    for (auto& [name, last] : told.States) {
        const auto& definition = Definitions().find(name)->second;
        last.Parameters = definition.Decode(definition.Encode(last.Parameters));
    }
    willTell = On(analytics.WillTell, [this] { TellChanges(); });
}

int64_t GlobalStates::Hash(const std::string& name) const {
    const auto state = told.States.find(name);
    return static_cast<int64_t>(
        Fingerprint64(state != told.States.end() ? state->second.Id : "00000000-0000-0000-0000-000000000000"));
}

static bool IsSame(const Json& before, const Json& now) {  // a whole number may have been written as one
    return before == now || (before.IsNumber() && now.IsNumber() && before.Number() == now.Number());
}

void GlobalStates::TellChanges() {
    const std::string today = engine::DateTime::UtcNow().Format("yyyy-MM-dd");
    for (auto& state : analytics.States()) {
        const std::string name(state.type->Find("Event")->Text());
        Json now = analytics.ParametersNow(state);
        auto& last = told.States[name];
        auto areIn = [&](const Json& others, const Json& these) {
            return std::ranges::all_of(these.Entries(), [&](auto& entry) {
                return IsSame(others[entry.first], entry.second) || state.quiet.contains(entry.first);
            });
        };
        const bool isSame = areIn(last.Parameters, now) && areIn(now, last.Parameters);  // one may have gone
        if (last.Day == today && isSame) continue;
        last = {engine::NewUuid(), today, now};
        isChanged = true;
        analytics.Tell(name, std::move(now));
    }
}

void GlobalStates::Keep() {
    if (std::exchange(isChanged, false)) stored->Save(JsonSerializer::Encode(told));
}

}  // namespace analytics
