#include "game/liveops/LiveFeature.h"

#include "engine/base/Collections.h"
#include "game/foundation/FeatureGuard.h"
#include "game/foundation/Localization.h"
#include "game/liveops/FeatureManager.h"
#include "game/views/InternetRequired.h"

namespace liveops {

LiveFeatureBase::LiveFeatureBase(FeatureManager& manager, Facts facts, Moment moment, std::function<bool()> enabled)
    : IFeatureTypeHandler(std::move(facts)),
      manager(manager),
      guard(FeatureGuard::Current()),
      enabled(std::move(enabled)) {
    if (moment != Moment::Own)
        came = On(manager.MomentCame, [this, moment](Moment now) {
            if (now == Moment::Map || now == moment) EndOrBegin();
        });
}

bool LiveFeatureBase::IsEnabled() const { return (!guard || !guard->IsOff()) && (!enabled || enabled()); }

LiveFeatureBase::~LiveFeatureBase() { manager.Forget(*this); }

void LiveFeatureBase::Register(const Type& meta) {
    if (const auto* scheduled = meta.Find("Scheduled"))
        if (!Contains(scheduled->arguments, facts.type, &engine::Argument::text))
            throw std::logic_error(fmt::format("A LiveFeature has the type '{}', but its {} is SCHEDULED(\"{}\")",
                                               facts.type, meta.Name(), scheduled->Text()));
    missing = [this] { return WhyNot(); };
    manager.RegisterFeatureHandler(*this);
    ended = On(manager.OnFeatureEnded, [this](FeatureEnded& over) {
        if (over.Instance.Feature().Type != facts.type) return;
        HasEnded(over);
        Changed.Raise();
    });
    merged = On(manager.OnFeaturesMerged, [this] { Changed.Raise(); });
}

// ---- What is on ----

std::vector<LiveFeatureBase::Running*> LiveFeatureBase::AllRunning() const {
    auto all = manager.GetActivatedFeatures(*this);
    std::erase_if(all, [this](auto* one) { return !MetaOf(one->Id()); });
    return all;
}

LiveFeatureBase::Running* LiveFeatureBase::First() const {
    const auto all = AllRunning();
    return all.empty() ? nullptr : all.front();
}

LiveFeatureBase::Running* LiveFeatureBase::Find(const std::string& id) const {
    const auto all = manager.GetActivatedFeatures(*this);
    const auto found = std::ranges::find(all, id, [](auto* one) { return one->Id(); });
    return found == all.end() ? nullptr : *found;
}

std::vector<std::string> LiveFeatureBase::IdsOn() const {
    std::vector<std::string> ids;
    for (auto* running : manager.GetActivatedFeatures(*this)) ids.push_back(running->Id());
    return ids;
}

std::vector<std::string> LiveFeatureBase::IdsOver() const {
    auto ids = IdsOn();
    std::erase_if(ids, [this](auto& id) { return !manager.ShouldDeactivateFeature(*Find(id)); });
    return ids;
}

std::vector<std::string> LiveFeatureBase::KnownIds() const {
    auto ids = IdsOn();
    for (auto& feature : manager.GetAvailableFeatures(*this))
        if (!Contains(ids, feature.Id)) ids.push_back(feature.Id);
    return ids;
}

bool LiveFeatureBase::IsOn() const {
    return IsEnabled() && std::ranges::any_of(AllRunning(), [this](auto* one) { return SecondsLeftOf(*one) > 0; });
}

std::string LiveFeatureBase::Id() const {
    auto* running = First();
    return running ? running->Id() : "";
}

int LiveFeatureBase::SecondsLeft() const {
    auto* running = First();
    return running ? SecondsLeftOf(*running) : 0;
}

int LiveFeatureBase::SecondsLeft(const std::string& id) const {
    auto* running = Find(id);
    return running ? SecondsLeftOf(*running) : 0;
}

int LiveFeatureBase::SecondsLeftOf(const Running& running) const {
    return manager.GetStabilizedTimeLeftToFeatureDurationEnd(running);
}

void LiveFeatureBase::Save() const { manager.Save(); }

const CustomData& LiveFeatureBase::TypeData() const { return manager.GetFeatureTypeData(*this).CustomData; }

// ---- What the service says ----

std::shared_ptr<const void> LiveFeatureBase::MetaOf(const std::string& id) const {
    if (revision != manager.MetaDataRevision()) read.clear();
    revision = manager.MetaDataRevision();
    auto [entry, isNew] = read.try_emplace(id);
    auto* data = isNew ? manager.GetMetaData(id) : nullptr;
    if (data) entry->second = Read(id, data->MetaData);
    return entry->second;
}

std::shared_ptr<const void> LiveFeatureBase::Read(const std::string& id, const Json& meta) const {
    if (meta.IsNull()) return nullptr;
    try {
        return ReadMeta(meta);
    } catch (const JsonException& error) {
        manager.ReportUnreadable(facts.type, id, error.what());
        return nullptr;
    }
}

// ---- Beginning and end ----

std::string LiveFeatureBase::WhyNot() const {
    if (!IsEnabled()) return "Enabled";
    if (Next()) return {};
    for (auto& feature : manager.GetAvailableFeatures(*this))
        if (auto why = HeldBackBy(feature); !why.empty()) return why;
    return "AvailableFeature";
}

bool LiveFeatureBase::Begin(Running* begun) {
    if (!begun) return false;
    HasBegun(*begun);
    Changed.Raise();
    return true;
}

bool LiveFeatureBase::IsOver() const { return !IdsOver().empty(); }

Routine<bool> LiveFeatureBase::AskWhetherOver(views::InternetRequiredCommandFlow& internet) {
    const auto ask = [this](this auto) -> Routine<bool> {
        const bool hasAnswer = co_await manager.AskAndWait();
        constexpr int aMoment = 2;  // by which clocks differ that count whole seconds
        while (hasAnswer && First() && !IsOver() && SecondsLeft() <= aMoment) co_await Frame{};
        co_return hasAnswer;
    };
    if (First() && !IsOver()) {
        const auto hasAnswer = co_await internet.Run(ask());
        if (hasAnswer && !*hasAnswer)
            co_await internet.Tell(L::Get("Lost connection"),
                                   L::Get("Please check your internet connection and try again."));
    }
    co_return IsOver();
}

void LiveFeatureBase::EndOrBegin() {
    const auto over = IdsOver();
    for (auto& id : over) End(id);
    if (over.empty()) Begin();
}

std::optional<FeatureData> LiveFeatureBase::Next() const {
    if (!facts.many && !manager.GetFeatureTypeData(*this).ActivatedFeatureInstanceDatas.empty()) return std::nullopt;
    for (auto& feature : manager.GetAvailableFeatures(*this))
        if (!Find(feature.Id) && HeldBackBy(feature).empty()) return feature;
    return std::nullopt;
}

bool LiveFeatureBase::Begin() {
    bool hasBegun = false;
    for (auto next = Next(); next && Begin(next->Id); next = Next()) hasBegun = true;
    return hasBegun;
}

bool LiveFeatureBase::Begin(const std::string& id) {
    for (auto& feature : manager.GetAvailableFeatures(*this))
        if (feature.Id == id && IsEnabled() && manager.CanActivateFeature(*this, feature))
            return Begin(manager.ActivateFeature(*this, feature));
    return false;
}

bool LiveFeatureBase::BeginAnyway() {
    const auto& listed = manager.Schedule().available;
    const auto next =
        std::ranges::find_if(listed, [this](auto& one) { return one.Type == facts.type && !Find(one.Id); });
    return next != listed.end() && Begin(manager.ActivateFeature(*this, *next));
}

bool LiveFeatureBase::BeginLocal(int seconds, Json meta) {
    return IsEnabled() && manager.CanActivateLocalFeature(*this) &&
           Begin(manager.ActivateLocalFeature(*this, seconds, std::move(meta)));
}

void LiveFeatureBase::End() { End(Id()); }

void LiveFeatureBase::End(const std::string& id) {
    const auto* running = Find(id);
    if (!running) return;
    const bool isOver = manager.ShouldDeactivateFeature(*running);
    manager.DeactivateFeature(*this, *running, isOver ? EndReason::Time : EndReason::Done);
}

}  // namespace liveops
