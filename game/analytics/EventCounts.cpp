#include "game/analytics/EventCounts.h"

#include "engine/base/DateTime.h"
#include "engine/base/Digest.h"
#include "game/platform/SystemInfo.h"

namespace analytics {

using engine::DateTime;
using platform::SystemInfo;

constexpr int mostDays = 30;
static std::string DayOf(double time) { return DateTime::FromUnix(time).Format("yyyy-MM-dd"); }

EventCounts::EventCounts(ILocalStorage& storage, EventStore& store, const std::string& name)
    : text(storage.Signed("", name)) {
    try {
        counts = JsonSerializer::Decode<StoredCounts>(text->Load()).value_or(StoredCounts());
    } catch (const JsonException&) {  // counting starts anew
    }
    const std::string oldest = DayOf(DateTime::UtcNow().AddDays(-mostDays).ToUnix());
    for (auto* packages : {&counts.Counting, &counts.Packages})
        std::erase_if(*packages, [&](auto& package) { return package.EventDate < oldest; });
    const Json uncounted = Json::Parse(store.Since(counts.CountedTo));
    for (auto& event : uncounted.Items())
        Add(event["eventName"].Text(), event["eventSchemaHash"].Text(), event["eventTimestamp"].Number());
    Keep(store.End());
}

template <class T> static T& FindOrAdd(std::vector<T>& all, auto isIt, T otherwise) {
    const auto found = std::ranges::find_if(all, isIt);
    return found != all.end() ? *found : all.emplace_back(std::move(otherwise));
}

void EventCounts::Add(const std::string& eventName, const std::string& schemaHash, double time) {
    const EventCountPackage now{.EventDate = DayOf(time),
                                .VersionName = SystemInfo::GetVersionName(),
                                .VersionCode = SystemInfo::GetVersionCode(),
                                .Platform = SystemInfo::IsKindleFire() ? "FIREOS" : "ANDROID"};
    const auto keyOf = [](auto& one) { return std::tie(one.EventDate, one.VersionName, one.VersionCode); };
    auto& package = FindOrAdd(counts.Counting, [&](auto& one) { return keyOf(one) == keyOf(now); }, now);
    auto isIt = [&](auto& one) { return one.EventName == eventName && one.EventSchemaHash == schemaHash; };
    ++FindOrAdd(package.EventCounts, isIt, EventCount{schemaHash, eventName}).Count;
    isChanged = true;
}

void EventCounts::Keep(const EventStore::Place& storedTo) {
    if (!std::exchange(isChanged, false)) return;
    counts.CountedTo = storedTo;
    text->Save(JsonSerializer::Encode(counts));
}

const std::vector<EventCountPackage>& EventCounts::PackagesToSend() {
    if (counts.Packages.empty() && !counts.Counting.empty()) {
        counts.Packages = std::exchange(counts.Counting, {});
        for (auto& package : counts.Packages) package.PackageId = engine::NewUuid();
        isChanged = true;
    }
    return counts.Packages;
}

void EventCounts::Accepted(const std::string& packageId) {
    std::erase_if(counts.Packages, [&](auto& package) { return package.PackageId == packageId; });
    isChanged = true;
}

}  // namespace analytics
