#include "game/liveops/FeatureReports.h"

#include "engine/base/Collections.h"
#include "engine/base/DateTime.h"
#include "game/foundation/Logging.h"

namespace liveops {

FeatureReports::FeatureReports(ILocalStorage& storage, analytics::IAnalytics& analytics)
    : analytics(analytics),
      receivedBook(storage, "FeatureManager", "ReceivedFeatureEvents"),
      availabilityBook(storage, "FeatureAvailabilityModel", "PersistedState"),
      received(receivedBook.Load()),
      availability(availabilityBook.Load()) {}

void FeatureReports::LogReceived(const FeatureData& feature) {
    auto& book = received.LoggedFeatures;
    if (Contains(book, feature.Id)) return;
    book.push_back(feature.Id);
    if (book.size() > FeatureReceivedEventLoggingState::MAX_ENTRIES) book.erase(book.begin());
    receivedBook.Save(received);
    // Within the calendar, also if somebody has written milliseconds.
    const auto start = DateTime::FromUnix(0).AddSeconds(static_cast<double>(feature.StartUnixTime));
    Log(feature, FeatureReceivedEvent{.StartDate = start.Format("MM/dd/yyyy HH:mm:ss")});
}

void FeatureReports::LogDisappeared(const std::vector<FeatureData>& listed) {
    const auto gone = std::ranges::stable_partition(received.LoggedFeatures,
                                                    [&](auto& id) { return Contains(listed, id, &FeatureData::Id); });
    if (gone.empty()) return;
    for (auto& id : gone) analytics.LogEvent(FeatureDisappearedEvent{id});
    received.LoggedFeatures.erase(gone.begin(), gone.end());
    receivedBook.Save(received);
}

void FeatureReports::LogAvailability(const FeatureData& feature, bool isAvailable, bool isMetaDataVersionCompatible) {
    auto [book, isNew] = availability.Availability.try_emplace(feature.Id, isAvailable);
    if (!isNew && book->second == isAvailable) return;
    book->second = isAvailable;
    availabilityBook.Save(availability);
    if (isAvailable) return Log<FeatureAvailableEvent>(feature);
    Log(feature,
        FeatureUnAvailableEvent{.Reason = isMetaDataVersionCompatible ? "other" : "metaDataVersionIncompatible"});
}

void FeatureReports::ForgetAvailability(const std::string& id) {
    if (availability.Availability.erase(id)) availabilityBook.Save(availability);
}

void FeatureReports::LogError(const std::string& name, std::vector<std::string> data,
                              std::optional<std::string> exception) {
    Log::Error("FeatureManager", "{}: {} {}", name, fmt::join(data, ", "), exception.value_or(""));
    const auto part = [&](size_t i) { return i < data.size() ? std::optional(data[i]) : std::nullopt; };
    analytics.LogEvent(analytics::ClientErrorEvent{.errorName = name,
                                                   .exception = std::move(exception),
                                                   .data0 = part(0),
                                                   .data1 = part(1),
                                                   .data2 = part(2),
                                                   .data3 = part(3)});
}

}  // namespace liveops
