#pragma once

// The longer form of LiveFeature.h, which new features use. Offers still stand on this one, with a class for what an event is:
//
//     struct RaceMetaData : FeatureMetaData { KEY("goal") int Goal = 10; };                 // the service says
//     struct RaceData : FeatureInstanceCustomData { KEY("p") int Progress = 0; };           // the player has reached
//
//     class RaceHandler : public FeatureHandler<RaceMetaData, RaceData> {
//     public:
//         explicit RaceHandler(FeatureManager& manager) : FeatureHandler(manager, {.type = "race"}) {}
//     protected:
//         void MergeInstance(RaceData& into, const RaceData& here, const RaceData& there) override {
//             into.Progress = std::max(here.Progress, there.Progress);                      // he has played on two devices
//         }
//     };
//     handler.Data()->Progress += 1;
//     handler.Save();
//
// and one for what starts and ends it, at a moment of their own:
//
//     class RaceActivation : public FeatureActivation<RaceHandler> {
//     public:
//         RaceActivation(RaceHandler& handler, ConfigGetter<RaceConfig> config) : FeatureActivation(handler), config(config) {}
//         bool FeatureEnabled() const override { return config->Enabled; }
//     protected:
//         Conditions Requirements(const RaceMetaData&) override {                           // besides the schedule
//             return Conditions({{"LevelReached", [this] { return levels.CurrentLevel() >= config->Level; }}});
//         }
//     };
//     activation.EndOrBegin();
//
// The console's "features" names the requirement that is not met.

#include "game/liveops/Conditions.h"
#include "game/liveops/FeatureManager.h"

namespace liveops {

template <class Meta, class InstanceData = FeatureInstanceCustomData, class TypeData = FeatureTypeCustomData>
class FeatureHandler : public IFeatureTypeHandler {
public:
    using MetaData = Meta;

    FeatureHandler(FeatureManager& manager, Facts facts) : IFeatureTypeHandler(std::move(facts)), manager(manager) {}

    // Of the running instance; none while there is none. Fetch it anew after a wait.
    InstanceData* Data() const {
        auto* running = manager.GetActivatedFeature(*this);
        return running ? &running->CustomData.template As<InstanceData>() : nullptr;
    }
    InstanceData& DataOf(const ActivatedFeatureInstanceData& running) const {
        return running.CustomData.template As<InstanceData>();
    }
    // What outlasts the instances.
    TypeData& Type() const { return manager.GetFeatureTypeData(*this).CustomData.template As<TypeData>(); }
    void Save() const { manager.Save(); }

    // What the service says of the running instance. None while there is none, and if it can't be read.
    std::shared_ptr<const Meta> GetMetaData() const {
        auto* running = manager.GetActivatedFeature(*this);
        return running ? MetaDataOf(running->Id()) : nullptr;
    }
    std::shared_ptr<const Meta> MetaDataOf(const std::string& id) const {
        if (revision != manager.MetaDataRevision()) read.clear();
        revision = manager.MetaDataRevision();
        auto [entry, isNew] = read.try_emplace(id);
        if (isNew) entry->second = Read(id);
        return entry->second;
    }
    // Of the instances that are on, and those that could begin.
    std::vector<std::shared_ptr<const Meta>> AllMetaData() const {
        std::set<std::string> ids;
        for (auto& feature : manager.GetAvailableFeatures(*this)) ids.insert(feature.Id);
        for (auto* running : manager.GetActivatedFeatures(*this)) ids.insert(running->Id());
        std::vector<std::shared_ptr<const Meta>> all;
        for (auto& id : ids)
            if (auto meta = MetaDataOf(id)) all.push_back(std::move(meta));
        return all;
    }

    FeatureManager& manager;

protected:
    // The player has taken part on two devices. Without a word, this device's data is kept.
    virtual void MergeInstance(InstanceData& into, const InstanceData& here, const InstanceData& /*there*/) {
        into = here;
    }
    virtual void MergeType(TypeData& into, const TypeData& here, const TypeData& /*there*/) { into = here; }
    virtual InstanceData NewInstance(const FeatureData&) { return {}; }

    // Whoever says that "meta" has a second version also says how to get there.
    std::optional<Json> UpgradeMetaData(Json, int /*from*/, int /*to*/) override { return std::nullopt; }

private:
    CustomData NewFeatureInstanceCustomData(const FeatureData& feature) final {
        return CustomData::Of(NewInstance(feature));
    }
    CustomData NewFeatureTypeCustomData() final { return CustomData::Of(TypeData{}); }
    CustomData MergeFeatureInstanceStates(const CustomData& here, const CustomData& there, const CustomData*) final {
        InstanceData merged{};
        MergeInstance(merged, here.As<InstanceData>(), there.As<InstanceData>());
        return CustomData::Of(std::move(merged));
    }
    CustomData MergeFeatureTypeState(const CustomData& here, const CustomData& there, const CustomData*) final {
        TypeData merged{};
        MergeType(merged, here.As<TypeData>(), there.As<TypeData>());
        return CustomData::Of(std::move(merged));
    }
    std::shared_ptr<const Meta> Read(const std::string& id) const {
        auto* data = manager.GetMetaData(id);
        if (!data) return nullptr;
        try {
            return std::make_shared<Meta>(JsonSerializer::FromJson<Meta>(data->MetaData));
        } catch (const JsonException& error) {
            manager.ReportUnreadable(facts.type, id, error.what());
            return nullptr;
        }
    }
    mutable int revision = -1;
    mutable std::map<std::string, std::shared_ptr<const Meta>> read;
};

// When an instance begins and ends; and what others ask a feature. Makes its handler known to the manager.
class FeatureActivationBase {
public:
    FeatureActivationBase(FeatureManager& manager, IFeatureTypeHandler& handler);
    FeatureActivationBase(const FeatureActivationBase&) = delete;
    virtual ~FeatureActivationBase() = default;

    Event<ActivatedFeatureInstanceData&> FeatureActivated;
    Event<const ActivatedFeatureInstanceData&> FeatureDeactivated;

    virtual bool FeatureEnabled() const = 0;
    bool HasActiveFeature() const { return manager.HasActiveFeature(handler); }
    std::string FeatureID() const;  // empty while none is running
    int GetSecondsLeft() const { return manager.GetStabilizedTimeLeftToFeatureDurationEnd(handler); }

    bool ShouldActivateFeature() const { return manager.CanActivateFeature(handler) && Missing().empty(); }
    bool ShouldDeactivateFeature() const { return manager.ShouldDeactivateFeature(handler); }
    bool ActivateFeature();  // false if there is none to begin
    void DeactivateFeature() { manager.DeactivateFeature(handler); }
    void EndOrBegin();  // the one whose time is over, or else the next; for a quiet moment

    // Instances that the game begins by itself, without a schedule.
    bool ShouldActivateLocalFeature(int unlockedLevelIndex) const;
    bool ActivateLocalFeature();

protected:
    virtual Conditions RequirementsFor(const std::string& id) const = 0;
    virtual bool ShouldActivateLocalFeatureInternal(int /*unlockedLevelIndex*/) const { return false; }
    virtual int LocalFeatureDuration() const { return 0; }  // seconds
    virtual void SetupFeatureInstance(ActivatedFeatureInstanceData&) {}

    FeatureManager& manager;

private:
    std::string Missing() const;
    bool Begin(ActivatedFeatureInstanceData* begun);
    IFeatureTypeHandler& handler;
    On ended;
};

template <class Handler> class FeatureActivation : public FeatureActivationBase {
public:
    explicit FeatureActivation(Handler& handler) : FeatureActivationBase(handler.manager, handler), handler(handler) {}

protected:
    virtual Conditions Requirements(const typename Handler::MetaData&) const { return Conditions({}); }
    Handler& handler;

private:
    Conditions RequirementsFor(const std::string& id) const final {
        auto meta = handler.MetaDataOf(id);
        return meta ? Requirements(*meta) : Conditions({{"ReadableMetaData", [] { return false; }}});
    }
};

}  // namespace liveops
