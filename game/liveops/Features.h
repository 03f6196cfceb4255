#pragma once

// What is on for a while: a season, a race, an offer, a survey. These are the records of it. LiveFeature.h is what a
// feature builds on, FeatureManager.h starts and ends them; read those first.
//
//     scheduled       the service lists a FeatureData: an id that is never used again, a type, its time, and "meta"
//     activated       the player takes part: an instance in his saved state, with data of its own
//     deactivated     it is over for him, and can't begin again
//
// All times are the service's, in seconds since 1970.

#include "engine/base/Collections.h"
#include "engine/types/Marks.h"
#include "game/foundation/JsonSerializer.h"

namespace liveops {

struct FeatureData {
    KEY("id") std::string Id;
    KEY("type") std::string Type;
    KEY("startAt") int64_t StartUnixTime = 0;
    KEY("endAt") int64_t EndUnixTime = 0;             // below 1: none
    KEY("maxDuration") int MaxDuration = 0;           // of an activated instance; below 1: none
    KEY("minDuration") int MinDuration = 0;           // so many seconds before its end it can't begin any more
    KEY("source") std::optional<std::string> Source;  // who lists it; none: the service

    int64_t CorrectedEndUnixTime() const { return EndUnixTime < 1 ? INT64_MAX : EndUnixTime; }
    static constexpr std::string_view LOCAL_FEATURE_INSTANCE_PREFIX = "local-";
    bool IsLocal() const { return Id.starts_with(LOCAL_FEATURE_INSTANCE_PREFIX); }  // the service does not know it
    static constexpr std::string_view CLOUD_SOURCE = "cloud";
    bool IsCloudFeature() const { return !IsLocal() && (!Source || Source->empty() || *Source == CLOUD_SOURCE); }
};

// The bases of what a feature type keeps: for all its instances, and for each one; and of what the schedule says of one.
struct FeatureTypeCustomData {
    KEY("sv") int SerializedVersion = 1;
};
struct FeatureInstanceCustomData {
    KEY("sv") int SerializedVersion = 1;
};
struct FeatureMetaData {};
// The mark of such a record: of which types it reads the "meta". So the build can refuse a key that nobody knows.
#define SCHEDULED(...) MARK("Scheduled", __VA_ARGS__)

// A record whose class only its feature knows: plain JSON until somebody asks for it.
class CustomData {
public:
    CustomData() : json(Json::Object{}) {}
    explicit CustomData(Json json) : json(std::move(json)) {}
    CustomData(const CustomData& other) : json(other.ToJson()) {}
    CustomData(CustomData&&) noexcept = default;
    CustomData& operator=(CustomData other) noexcept {
        std::swap(json, other.json);
        std::swap(live, other.live);
        std::swap(type, other.type);
        return *this;
    }

    template <class T> static CustomData Of(T value) {
        CustomData data;
        data.Live(std::move(value));
        return data;
    }
    // The live record, changed in place. What can't be read is a fresh one, and told in the log.
    template <class T> T& As() const {
        if (type != &TypeOf<T>) Live(Read<T>());
        return *static_cast<T*>(live.get());
    }
    Json ToJson() const { return live ? JsonSerializer::EncodeValue(*type, live.get()) : json; }

private:
    template <class T> void Live(T value) const {
        live = std::make_shared<T>(std::move(value));
        type = &TypeOf<T>;
    }
    template <class T> T Read() const {
        try {
            return JsonSerializer::FromJson<T>(ToJson());
        } catch (const JsonException& error) {
            Complain(TypeOf<T>, error.what());
            return T{};
        }
    }
    void Complain(const Type& type, const char* problem) const;

    Json json;
    mutable std::shared_ptr<void> live;
    mutable const Type* type = nullptr;
};

struct FeatureInstanceActivationData {
    KEY("afd") FeatureData ActivatedFeatureData;  // follows the schedule as long as that lists it
    KEY("ast") int64_t ActivationServerTimeStamp = 0;
};

struct ActivatedFeatureInstanceData {
    KEY("fiad") FeatureInstanceActivationData FeatureInstanceActivationData;
    KEY("ficd") Json SerializedCustomData() const { return CustomData.ToJson(); }
    void SetSerializedCustomData(Json json) { CustomData = liveops::CustomData(std::move(json)); }

    liveops::CustomData CustomData;
    FeatureData& Feature() { return FeatureInstanceActivationData.ActivatedFeatureData; }
    const FeatureData& Feature() const { return FeatureInstanceActivationData.ActivatedFeatureData; }
    const std::string& Id() const { return Feature().Id; }
};

// "meta" of what is scheduled or running. Kept on the device, so that a running feature does not need the service.
struct PersistedFeatureMetaData {
    KEY("metaData") Json MetaData;
    KEY("metaDataVersion") int MetaDataVersion = 0;
};

enum class EndReason {
    Time,         // it was over, or the service has taken it back
    Done,         // the feature has ended it
    OtherDevice,  // it has ended there
    Unreadable,   // this version of the game can't go on with it
};

// The last that was known of an instance. It is kept for a while, since the player's other phone may bring more of it.
struct FeatureEnded {
    KEY("i") ActivatedFeatureInstanceData Instance;
    KEY("m") PersistedFeatureMetaData MetaData;
    KEY("r") EndReason Reason = EndReason::Time;
    KEY("t") bool IsTold = false;  // to its feature
    const std::string& Id() const { return Instance.Id(); }
};

struct FeatureTypeData {
    KEY("ended") std::vector<FeatureEnded> Ended;                                         // the latest few
    KEY("afid") std::vector<ActivatedFeatureInstanceData> ActivatedFeatureInstanceDatas;  // the oldest first
    KEY("fhpsb") Json SerializedCustomData() const { return CustomData.ToJson(); }
    void SetSerializedCustomData(Json json) { CustomData = liveops::CustomData(std::move(json)); }

    liveops::CustomData CustomData;
};

// The persisted state for the FeatureManager.
struct RECORD("fmps") FeatureManagerPersistableState {
    static constexpr size_t MAX_DEACTIVATED_FEATURES = 500;
    KEY("fid") std::map<std::string, FeatureTypeData> FeatureTypeDatas;  // by type
    KEY("df") std::vector<std::string> DeactivatedFeatures;              // ids, the oldest first
    KEY("dfp") std::vector<std::string> DeactivatedFeaturesPermanent;    // where earlier versions kept some of them
    KEY("st") int64_t ServerTimestamp = 0;                               // of the latest answer

    void MergeFromOther(const FeatureManagerPersistableState& newest, const FeatureManagerPersistableState* last);
    const FeatureTypeData* Find(const std::string& type) const {
        auto found = FeatureTypeDatas.find(type);
        return found == FeatureTypeDatas.end() ? nullptr : &found->second;
    }
    bool IsDeactivated(const std::string& id) const { return Contains(DeactivatedFeatures, id); }
    void MarkAsDeactivated(const std::string& id) {
        if (!IsDeactivated(id)) DeactivatedFeatures.push_back(id);
    }
    void TakeDeactivatedOf(const std::vector<std::string>& earlierVersion) {
        for (auto& id : earlierVersion) MarkAsDeactivated(id);
    }
};

// Has the service taken a running feature off its list?
enum class Removed {
    Nothing,  // it goes on
    EndsNow,  // as if its time were over
    RunsOut,  // as if the player had taken part for as long as he may
};

// When a feature may begin, and end once its time is over: never under the player's finger.
enum class Moment {
    Map,         // while the player comes to the map
    LevelStart,  // also before the start view of a level
    Own,         // the feature says so itself
};

// One for each type of feature; LiveFeature is how to write it.
class IFeatureTypeHandler {
public:
    struct Facts {
        std::string type;     // as the schedule names it
        int metaVersion = 1;  // the newest layout of "meta" that the game understands
        Removed removed = Removed::EndsNow;
        bool many = false;          // several instances may run side by side
        bool endsAtLogout = false;  // it belongs to the player's account
    };
    explicit IFeatureTypeHandler(Facts facts) : facts(std::move(facts)) {}
    IFeatureTypeHandler(const IFeatureTypeHandler&) = delete;
    virtual ~IFeatureTypeHandler() = default;
    const Facts facts;

    // "meta" as the next version has it; none if that can't be: such an instance ends. May throw, with the same effect.
    virtual std::optional<Json> UpgradeMetaData(Json metaData, int fromVersion, int toVersion) = 0;
    virtual bool CanRead(const std::string& /*id*/, const Json& /*metaData*/) const { return true; }

    virtual CustomData NewFeatureInstanceCustomData(const FeatureData& feature) = 0;
    virtual CustomData NewFeatureTypeCustomData() = 0;
    // The player has played on two devices. `last` is what both began from, if that is known.
    virtual CustomData MergeFeatureInstanceStates(const CustomData& current, const CustomData& cloud,
                                                  const CustomData* last) = 0;
    virtual CustomData MergeFeatureTypeState(const CustomData& current, const CustomData& cloud,
                                             const CustomData* last) = 0;
    // There a different instance is running. None: the one that runs longer is kept.
    virtual const ActivatedFeatureInstanceData* PickInstance(const ActivatedFeatureInstanceData& /*current*/,
                                                             const ActivatedFeatureInstanceData& /*cloud*/) {
        return nullptr;
    }

    virtual void FeatureRemovedFromDashboard(ActivatedFeatureInstanceData& instance);

    // Messages to a player who is away, so many seconds before it ends.
    virtual std::vector<int> NotificationTimes() const { return {}; }
    virtual std::string GetNotificationText(int /*secondsLeft*/, const ActivatedFeatureInstanceData&) const {
        return {};
    }

    // What keeps this one from beginning, although it is scheduled, or all of its type; empty: nothing.
    virtual std::string HeldBackBy(const FeatureData& /*scheduled*/) const { return {}; }
    std::function<std::string()> missing;
};

// In a feature's configuration: when the player is reminded of its end.
struct FeatureNotificationSettings {
    KEY("NotificationsEnabled") bool NotificationsEnabled = false;
    KEY("NotificationTimes") std::vector<int> NotificationTimes;
    std::vector<int> GetNotificationTimes() const {
        return NotificationsEnabled ? NotificationTimes : std::vector<int>{};
    }
};
// None: whoever has written that configuration has left them out, which is an error.
std::vector<int> NotificationTimesOf(const std::optional<FeatureNotificationSettings>& settings, std::string_view type);

}  // namespace liveops
