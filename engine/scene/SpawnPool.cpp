/*
 * Lends out copies of a source object and takes them back instead of destroying them. Copies are
 * made inactive below the owner and listed by the source's id, while a second table leads from a
 * copy back to its source, so that a returned one finds its list.
 */
#include "engine/scene/SpawnPool.h"

#include "engine/scene/Template.h"

namespace engine {

SpawnPool::Entry& SpawnPool::Make(const Object& source) {
    // Switched off before CopyTree decides on activation, so a fresh copy does not come to life
    // here.
    Object& instance = Template::CopyTree(source, owner.Get(), [](Object& copy) { copy.SetActive(false); });
    sources[instance.id] = const_cast<Object&>(source);
    return entries[source.id].emplace_back(Entry{instance});
}

void SpawnPool::Prepare(const Object& source, int idle) {
    auto& known = entries[source.id];
    std::erase_if(known, [](auto& entry) { return !entry.instance; });
    for (auto ready = std::ranges::count_if(known, &Entry::isIdle); ready < idle; ++ready) Make(source);
}

Object& SpawnPool::Spawn(const Object& source, const Vec3& position) {
    auto& known = entries[source.id];
    std::erase_if(known, [](auto& entry) { return !entry.instance; });
    auto idle = std::ranges::find_if(known, &Entry::isIdle);
    Entry& entry = idle == known.end() ? Make(source) : *idle;
    entry.isIdle = false;
    Object& instance = *entry.instance;
    // Placed while still inactive, so it does not come alive at its old place.
    instance.transform.SetPosition(position);
    instance.SetActive(true);
    return instance;
}

void SpawnPool::Despawn(Object& instance) {
    auto* source = SourceOf(instance);
    if (!source) return;
    for (auto& entry : entries[source->id]) {
        // The exchange runs only for the matching entry; if that was idle already, it yields true
        // and nothing more happens.
        if (entry.instance != &instance || std::exchange(entry.isIdle, true)) continue;
        instance.SetActive(false);
        instance.SetParent(owner.Get(), Keep::Local);
        instance.Send("OnDespawned");
        return;
    }
}

const Object* SpawnPool::SourceOf(const Object& instance) const {
    auto found = sources.find(instance.id);
    return found == sources.end() ? nullptr : found->second.Get();
}

}  // namespace engine
