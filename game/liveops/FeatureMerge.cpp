// What FeatureManager does when two devices of a player meet, and when he logs in or out.

#include "engine/base/Collections.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/FeatureReports.h"
#include "game/liveops/ListedFeatures.h"
#include "game/persistence/UserSettings.h"

namespace liveops {

namespace {

// What a device has of an instance, whether it is still on there or over.
struct Known {
    const ActivatedFeatureInstanceData* running = nullptr;
    const FeatureEnded* ended = nullptr;

    Known(const FeatureTypeData* data, const std::string& id) {
        if (!data) return;
        for (auto& one : data->ActivatedFeatureInstanceDatas)
            if (one.Id() == id) running = &one;
        for (auto& one : data->Ended)
            if (one.Id() == id) ended = &one;
    }
    const ActivatedFeatureInstanceData* Instance() const {
        return running ? running : ended ? &ended->Instance : nullptr;
    }
    const CustomData* Data() const { return Instance() ? &Instance()->CustomData : nullptr; }
};

std::vector<std::string> IdsOf(std::initializer_list<const FeatureTypeData*> devices) {
    std::vector<std::string> ids;
    const auto add = [&](const std::string& id) {
        if (!Contains(ids, id)) ids.push_back(id);
    };
    for (auto* data : devices) {
        for (auto& one : data->ActivatedFeatureInstanceDatas) add(one.Id());
        for (auto& one : data->Ended) add(one.Id());
    }
    return ids;
}

}  // namespace

void FeatureManager::Merge(Handler& handler, FeatureManagerPersistableState& state, FeatureTypeData& own,
                           FeatureTypeData cloud, const FeatureTypeData* last) {
    FeatureTypeData merged;
    merged.CustomData =
        handler.MergeFeatureTypeState(own.CustomData, cloud.CustomData, last ? &last->CustomData : nullptr);
    for (auto& id : IdsOf({&own, &cloud})) {
        if (HasLeftBehind(id)) continue;  // an answer that comes after his logout: neither over nor the next player's
        const Known here(&own, id), there(&cloud, id), before(last, id);
        Running one = here.Instance() ? *here.Instance() : *there.Instance();
        if (here.Instance() && there.Instance()) {
            // Where both end together the other's is taken, so that both devices end with the same.
            if (TimeLeft(*there.Instance(), ServerTime()) >= TimeLeft(one, ServerTime())) one = *there.Instance();
            const CustomData nothing;  // both have begun it since they met
            try {
                one.CustomData = handler.MergeFeatureInstanceStates(*here.Data(), *there.Data(),
                                                                    last && !before.Data() ? &nothing : before.Data());
            } catch (const std::exception& error) {
                const auto text = [](const Known& known) { return JsonSerializer::ToJson(*known.Instance()).Write(); };
                reports->LogError("MergeSingleFailed", {handler.facts.type, text(here), text(there)}, error.what());
                throw;
            }
        }
        // Once the service has forgotten an end, it is not among the deactivated ones any more.
        const bool isGone = !here.Instance() && before.Instance();
        if (state.IsDeactivated(id) || here.ended || there.ended || isGone) {
            // Whoever had it on hears of the end. Whoever had heard of it does so again only if the other device brought more.
            const CustomData& told = here.ended ? *here.Data() : isGone ? *before.Data() : one.CustomData;
            const bool isNew = one.CustomData.ToJson() != told.ToJson();
            if (here.running || there.running) reports->Log<FeatureEndedFromMergeEvent>(one.Feature());
            PutAway(merged, one, EndReason::OtherDevice, !here.running && !isNew);
            if (auto* known = here.ended ? here.ended : there.ended) merged.Ended.back().MetaData = known->MetaData;
        } else {
            if (!here.running) reports->Log<FeatureStartedFromMergeEvent>(one.Feature());
            const auto listed = schedule.All();
            if (auto* newer = Find(listed, one.Feature())) one.Feature() = *newer;
            merged.ActivatedFeatureInstanceDatas.push_back(std::move(one));
        }
    }
    if (const auto& running = merged.ActivatedFeatureInstanceDatas; !handler.facts.many && running.size() > 1)
        reports->LogError("MergingMultipleActiveInstancesOfSingleFeature",
                          {handler.facts.type, running[0].Id(), running[1].Id()});
    KeepOne(handler, state, merged);
    own = std::move(merged);
    hasUntoldEnds = true;
    // What runs there goes on here once its metadata has come. An answer that is on its way may not have it: the service tells
    // of what is over only to who runs it.
    if (!std::ranges::all_of(own.ActivatedFeatureInstanceDatas, [&](auto& one) { return GetMetaData(one.Id()); })) {
        update.Start([](this auto, FeatureManager& self) -> Routine<> {
            co_await Frame{};  // then the other types are merged, too
            co_await self.AskForFeatures();
        }(*this));
    }
}

// Of a type that runs one at a time. Whoever has played on two devices may have begun one on each.
void FeatureManager::KeepOne(Handler& handler, FeatureManagerPersistableState& state, FeatureTypeData& data) {
    auto& running = data.ActivatedFeatureInstanceDatas;
    while (!handler.facts.many && running.size() > 1) {
        const Running* kept = handler.PickInstance(running[0], running[1]);
        if (!kept) kept = &running[TimeLeft(running[0], ServerTime()) > TimeLeft(running[1], ServerTime()) ? 0 : 1];
        const auto dropped = running.begin() + (kept == &running[0] ? 1 : 0);
        reports->Log<FeatureEndedFromMergeEvent>(dropped->Feature());
        PutAway(data, *dropped, EndReason::OtherDevice);
        state.MarkAsDeactivated(dropped->Id());
        running.erase(dropped);
    }
}

// ---- The player's account ----

// Who has only looked in, and has not taken over what was played here, leaves nothing behind.
void FeatureManager::PlayerLeft(const std::string& userId) {
    if (!settings.CloudCopy() || settings.CloudCopy()->UserId != userId) return;
    leftBehind = {.UserId = userId};
    for (auto* handler : handlers) {
        if (!handler->facts.endsAtLogout) continue;
        for (auto& one : std::exchange(GetFeatureTypeData(*handler).ActivatedFeatureInstanceDatas, {})) {
            CancelNotifications(*handler, one.Id());
            reports->Log<FeatureEndedEvent>(one.Feature());
            auto* meta = GetMetaData(one.Id());
            leftBehind.Features.push_back({.Instance = one, .MetaData = meta ? *meta : PersistedFeatureMetaData{}});
        }
    }
    storedLeftBehind.Save(leftBehind);
    Save();
    OnFeaturesMerged.Raise();
}

void FeatureManager::PlayerCame(const std::string& userId) {
    if (leftBehind.UserId != userId) return;
    const auto known = std::exchange(leftBehind, {}).Features;
    storedLeftBehind.Delete();
    if (!settings.CloudCopy() || settings.CloudCopy()->UserId != userId) return;  // it comes with his progress
    for (auto& one : known) {
        auto* handler = FindHandler(one.Instance.Feature().Type);
        if (!handler) continue;
        if (!GetMetaData(one.Id())) SetMetaData(one.Id(), one.MetaData.MetaData, one.MetaData.MetaDataVersion);
        auto& own = GetFeatureTypeData(*handler);
        std::erase(State().DeactivatedFeatures, one.Id());  // it is over for who has played without him
        std::erase_if(own.Ended, [&](auto& over) { return over.Id() == one.Id(); });
        const FeatureTypeData before{.CustomData = own.CustomData};
        FeatureTypeData his = before;
        his.ActivatedFeatureInstanceDatas = {one.Instance};
        Merge(*handler, State(), own, std::move(his), &before);
    }
    storedMetaData.Save({metaData});
    Save();
    hasMerged = true;
    TellEnds();
}

bool FeatureManager::HasLeftBehind(const std::string& id) const {
    return settings.CloudCopy() && settings.CloudCopy()->UserId == leftBehind.UserId &&
           Contains(leftBehind.Features, id, &FeatureEnded::Id);
}

}  // namespace liveops
