/*
 * Finds story assets for a day: in that day's bundle, in a bundle that bears the asked name, or in
 * the game's resources. Loading goes through BundleOf, which keeps one day's bundle between calls,
 * and Open, which turns an id into a bundle that is already on the device. Close drops the held
 * bundle, so the next call opens it anew.
 */
#include "game/story/DayContent.h"

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "game/content/AssetBundleDownloader.h"
#include "game/story/Storylines.h"

namespace story {

Handle<engine::Asset> FindContent(const Type& type, const std::string& name, engine::Bundle* day,
                                  const OpenBundle& open) {
    if (name.empty()) return nullptr;
    if (day)
        if (auto* own = day->AssetSource::Load(type, name)) return own;  // a picture may be called like a person
    // The name serves as a bundle id here, and the first listed asset of the wanted type is taken.
    if (const auto own = open(name))
        for (auto& path : own->List())
            if (auto* found = own->AssetSource::Load(type, path)) return found;
    return engine::Resources::Load(type, name);
}

std::shared_ptr<engine::Bundle> DayContent::Open(const std::string& id) const {
    // Without a cached copy the loop below would hold up the caller for a whole download.
    if (!existence.DoesAssetBundleExist({id, {}}) || !existence.IsAssetBundleCached({id, {}})) return nullptr;
    content::DownloadResult result;
    Fiber opening(
        [](this auto, content::DownloadRequest request, content::DownloadResult* result) -> Routine<> {
            *result = co_await request.Download();
        }(requests.CreateRequest({id, {}}), &result),
        FiberBucket::Manual);
    opening.StepUntilTerminated();  // it is on the device
    return result.assetBundle;
}

engine::Bundle* DayContent::BundleOf(const StorylineChapter& day) {
    const auto database = assets.LoadAsset<StorylineDatabase>();
    // A day whose bundle was not there is looked for again on the next call, so it is found once
    // it has arrived.
    if (database && (!bundle || opened != day)) {
        const auto* id = database->HasStoryline(day.StorylineId)
                             ? database->GetStoryline(day.StorylineId).BundleOf(day.Chapter)
                             : nullptr;
        bundle = id ? Open(*id) : nullptr;
        opened = day;
    }
    // Borrowed: asking for another day or calling Close lets go of it.
    return bundle.get();
}

Handle<engine::Asset> DayContent::Load(const Type& type, const StorylineChapter& day, const std::string& name) {
    return FindContent(type, name, BundleOf(day), [this](auto& id) { return Open(id); });
}

Handle<engine::Asset> DayContent::LoadOwn(const Type& type, const StorylineChapter& day, const std::string& name) {
    auto* own = BundleOf(day);
    return own ? own->AssetSource::Load(type, name) : nullptr;
}

void DayContent::Close() { bundle = nullptr; }

}  // namespace story
