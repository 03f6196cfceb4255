#pragma once

// What comes and goes as the service says, such as a race, an offer or a season, is one member of its feature. This one
// counts acorns, and pays at its end what the player has not fetched:
//
//     struct SCHEDULED("acorns") AcornsMetaData : FeatureMetaData {    // what the service says of it
//         KEY("steps") std::vector<Step> Steps;
//     };
//     struct AcornsData : FeatureInstanceCustomData {                  // what the player has reached; it goes at the end
//         KEY("a") int Acorns = 0;
//         void MergeFromOther(const AcornsData& newest, const AcornsData* last) {       // also on his other phone
//             persistence::AddUp(*this, newest, last, &AcornsData::Acorns);
//         }
//     };
//     LiveFeature<AcornsMetaData, AcornsData> event{
//         needs.features, {.type = "acorns",
//                          .conditions = {{"LevelReached", [this] { return needs.levels.CurrentLevel() >= 12; }}},
//                          .ended = [this](auto& over) { Pay(over.data, over.meta); }}};
//
//     if (event.IsOn()) event.Data()->Acorns += 3, event.Save();       // ask anew after each wait
//
// It begins and ends while the player comes to the map. A feature that knows a better moment, such as one with a board on
// which he may just be playing, names it; so do offers, of which several may be on:
//
//     LiveFeature<OfferMetaData, OfferData> offers{
//         needs.features, {.type = "special-offer", .many = true, .moment = Moment::Own}};
//     offers.EndOrBegin();                                             // all whose time has come
//     for (auto& offer : offers.All())
//         if (!offer.data.IsSeen) Show(offer.id, *offer.meta);
//     offers.End(id);                                                  // he has bought it
//
// Whoever wants to choose among them goes by KnownIds, Meta(id) and Begin(id).
//
// A gift for a player who has lost much needs no schedule:
//
//     LiveFeature<> luck{needs.features, {.type = "beginners-luck", .moment = Moment::Own}};
//     if (losses > 3) luck.BeginLocal(1800);                           // seconds; false if it can't be
//
// `ended` hears of each end: by time, by the service, on the player's other phone. What it gives is saved together with the
// end. It notes in the data what it has given, since it hears once more if the other phone brings progress later.
//
// The console's "features" tells what is on, what comes, and which condition holds a feature back; "begin acorns" begins it
// all the same.

#include "engine/base/Event.h"
#include "game/foundation/Routine.h"
#include "game/liveops/Features.h"

namespace foundation {
class FeatureGuard;
}
namespace views {
class InternetRequiredCommandFlow;
}

namespace liveops {

class FeatureManager;

// What does not depend on the feature's records.
class LiveFeatureBase : public IFeatureTypeHandler {
public:
    ~LiveFeatureBase() override;

    bool IsOn() const;        // there is one, and its time is not over
    std::string Id() const;   // empty while there is none
    int SecondsLeft() const;  // 0 while there is none
    void Save() const;        // with all other changes of this frame

    Event<> Changed;      // one has begun or ended, or progress has come from another phone
    void EndOrBegin();    // what is over ends, or else what can begin does
    bool IsOver() const;  // there is one, its time is over, and the service has confirmed that
    bool Begin();         // false if none can
    void End();           // now, whatever its time
    bool BeginAnyway();   // on a day of the schedule, whatever it waits for
    // The same as IsOver, for who would end it since no time seems to be left: the phone's clock may only be ahead. So the
    // service is asked first, and the player waits.
    Routine<bool> AskWhetherOver(views::InternetRequiredCommandFlow& internet);

    // The first on offer whose conditions all hold: the one that begins.
    std::optional<FeatureData> Next() const;

    // Where several may be on, each by its id.
    std::vector<std::string> IdsOn() const;     // the oldest first; also after their time, until they have ended
    std::vector<std::string> IdsOver() const;   // whose time is over, and the service has confirmed that
    std::vector<std::string> KnownIds() const;  // of those that are on, or could begin
    int SecondsLeft(const std::string& id) const;
    bool Begin(const std::string& id);  // whatever the conditions say
    void End(const std::string& id);

    FeatureManager& manager;

protected:
    using Running = ActivatedFeatureInstanceData;
    LiveFeatureBase(FeatureManager& manager, Facts facts, Moment moment, std::function<bool()> enabled);
    void Register(const Type& meta);  // once the whole object is there
    bool IsEnabled() const;
    std::vector<Running*> AllRunning() const;
    Running* First() const;
    Running* Find(const std::string& id) const;
    const CustomData& TypeData() const;
    int SecondsLeftOf(const Running& running) const;
    bool BeginLocal(int seconds, Json meta);
    // "meta" of an instance, read by `read`; none if it isn't there, or can't be read.
    std::shared_ptr<const void> MetaOf(const std::string& id) const;
    std::shared_ptr<const void> Read(const std::string& id, const Json& meta) const;
    bool CanRead(const std::string& id, const Json& meta) const override { return Read(id, meta) != nullptr; }

    virtual std::shared_ptr<const void> ReadMeta(const Json& meta) const = 0;
    virtual void HasBegun(Running& running) = 0;
    virtual void HasEnded(FeatureEnded& ended) = 0;

private:
    std::string WhyNot() const;
    bool Begin(Running* begun);
    const foundation::FeatureGuard* const guard;
    const std::function<bool()> enabled;
    On came, ended, merged;
    mutable int revision = -1;
    mutable std::map<std::string, std::shared_ptr<const void>> read;
};

template <class M = FeatureMetaData, class D = FeatureInstanceCustomData, class T = FeatureTypeCustomData>
class LiveFeature final : public LiveFeatureBase {
public:
    using MetaData = M;

    struct Ended {
        std::string id;
        D& data;        // as the player has left it
        const M& meta;  // a fresh one if it can't be read
        EndReason reason;
    };
    struct Condition {
        // It may take the metadata, and what the schedule says of its time.
        template <class F> Condition(std::string name, F question) : name(std::move(name)) {
            if constexpr (std::is_invocable_v<F&, const M&, const FeatureData&>) {
                holds = std::move(question);
            } else if constexpr (std::is_invocable_v<F&, const M&>) {
                holds = [question = std::move(question)](const M& meta, auto&) { return question(meta); };
            } else {
                holds = [question = std::move(question)](const M&, auto&) { return question(); };
            }
        }
        std::string name;
        std::function<bool(const M&, const FeatureData&)> holds;
    };
    struct Options {
        std::string type;                        // as the schedule names it
        int metaVersion = 1;                     // the newest layout of "meta" that M can read
        bool many = false;                       // several may be on side by side
        bool endsAtLogout = false;               // it belongs to the player's account
        Removed removed = Removed::EndsNow;      // from the schedule, while it is on
        Moment moment = Moment::Map;             // when it may begin and end
        std::function<bool()> enabled = {};      // by its configuration: else it neither begins nor shows
        std::vector<Condition> conditions = {};  // of its beginning; the console names the first that does not hold
        std::function<void(D&)> begun = {};
        std::function<void(const Ended&)> ended = {};
        // Messages to a player who is away, so many seconds before the end.
        std::function<std::vector<int>()> remindAt = {};
        std::function<std::string(int secondsLeft, const M& meta)> reminder = {};
        // "meta" as the next version has it; none if that can't be, and such an instance ends.
        std::function<std::optional<Json>(Json meta, int fromVersion)> upgrade = {};
    };
    LiveFeature(FeatureManager& manager, Options given)
        : LiveFeatureBase(manager,
                          {.type = given.type,
                           .metaVersion = given.metaVersion,
                           .removed = given.removed,
                           .many = given.many,
                           .endsAtLogout = given.endsAtLogout},
                          given.moment, given.enabled),
          options(std::move(given)) {
        Register(engine::TypeOf<M>);
    }

    // None while there is none. Also after its time, until it has ended.
    D* Data() const { return DataOf(First()); }
    D* Data(const std::string& id) const { return DataOf(Find(id)); }
    std::shared_ptr<const M> Meta() const {
        auto* running = First();
        return running ? Meta(running->Id()) : nullptr;
    }
    std::shared_ptr<const M> Meta(const std::string& id) const {  // also of one that could begin
        return std::static_pointer_cast<const M>(MetaOf(id));
    }
    T& Always() const { return TypeData().template As<T>(); }  // what outlasts the instances

    struct Instance {  // until the next wait
        std::string id;
        D& data;
        std::shared_ptr<const M> meta;
        int secondsLeft;
    };
    std::vector<Instance> All() const {
        std::vector<Instance> all;
        for (auto* one : AllRunning()) all.push_back({one->Id(), *DataOf(one), Meta(one->Id()), SecondsLeftOf(*one)});
        return all;
    }
    std::vector<std::shared_ptr<const M>> AllMetaData() const {  // also of those that could begin
        std::vector<std::shared_ptr<const M>> all;
        for (auto& id : KnownIds())
            if (auto meta = Meta(id)) all.push_back(std::move(meta));
        return all;
    }
    bool BeginLocal(int seconds, const M& meta = {}) {
        return LiveFeatureBase::BeginLocal(seconds, JsonSerializer::ToJson(meta));
    }

private:
    const Options options;

    static D* DataOf(const Running* running) { return running ? &running->CustomData.template As<D>() : nullptr; }
    std::shared_ptr<const void> ReadMeta(const Json& meta) const override {
        return std::make_shared<const M>(JsonSerializer::FromJson<M>(meta));
    }
    std::string HeldBackBy(const FeatureData& next) const override {  // the name of a condition
        if (!IsEnabled()) return "Enabled";
        const auto meta = Meta(next.Id);
        if (!meta) return "ReadableMetaData";
        for (auto& condition : options.conditions)
            if (!condition.holds(*meta, next)) return condition.name;
        return {};
    }
    void HasBegun(Running& running) override {
        if (options.begun) options.begun(*DataOf(&running));
    }
    void HasEnded(FeatureEnded& over) override {
        if (!options.ended) return;
        const auto meta = std::static_pointer_cast<const M>(Read(over.Id(), over.MetaData.MetaData));
        options.ended({over.Id(), *DataOf(&over.Instance), meta ? *meta : M{}, over.Reason});
    }

    std::optional<Json> UpgradeMetaData(Json meta, int from, int) override {
        return options.upgrade ? options.upgrade(std::move(meta), from) : std::nullopt;
    }
    std::vector<int> NotificationTimes() const override {
        return options.remindAt ? options.remindAt() : std::vector<int>{};
    }
    std::string GetNotificationText(int secondsLeft, const Running& running) const override {
        const auto meta = Meta(running.Id());
        return options.reminder && meta ? options.reminder(secondsLeft, *meta) : "";
    }

    CustomData NewFeatureInstanceCustomData(const FeatureData&) override { return CustomData::Of(D{}); }
    CustomData NewFeatureTypeCustomData() override { return CustomData::Of(T{}); }
    CustomData MergeFeatureInstanceStates(const CustomData& here, const CustomData& there,
                                          const CustomData* last) override {
        return Merged<D, FeatureInstanceCustomData>(here, there, last);
    }
    CustomData MergeFeatureTypeState(const CustomData& here, const CustomData& there, const CustomData* last) override {
        return Merged<T, FeatureTypeCustomData>(here, there, last);
    }
    template <class Record, class Base>
    static CustomData Merged(const CustomData& here, const CustomData& there, const CustomData* last) {
        Record merged = here.As<Record>();
        if constexpr (!std::is_same_v<Record, Base>) {
            static_assert(
                requires { merged.MergeFromOther(merged, &merged); },
                "The player may have two phones: give the record a MergeFromOther, as in game/persistence/Saved.h");
            merged.MergeFromOther(there.As<Record>(), last ? &last->As<Record>() : nullptr);
        }
        return CustomData::Of(std::move(merged));
    }
};

}  // namespace liveops
