#include "game/foundation/ObjectPool.h"

#include "engine/base/Collections.h"

namespace foundation {

SceneObjectPool::SceneObjectPool(Handle<Object> source, int batchSize)
    : source(std::move(source)), batchSize(std::max(batchSize, 1)) {
    Alloc(this->batchSize);
}

void SceneObjectPool::Alloc(int amount) {
    for (int i = 0; i < amount && source; ++i) PutBack(*free, source->Copy());
}

void SceneObjectPool::PutBack(std::vector<Handle<Object>>& free, Handle<Object> instance) {
    if (!instance || Contains(free, instance)) return;
    instance->SetActive(false);
    instance->SetParent(nullptr, Keep::Local);
    free.push_back(std::move(instance));
}

Handle<Object> SceneObjectPool::Instantiate() {
    std::erase_if(*free, [](auto& one) { return !one; });  // destroyed by somebody else
    if (free->empty()) Alloc(batchSize);
    if (free->empty()) return nullptr;
    Handle<Object> instance = free->back();
    free->pop_back();
    instance->SetActive(true);
    instance->transform.SetLocalScale(1);
    return instance;
}

void SceneObjectPool::Destroy(Handle<Object> instance) { PutBack(*free, std::move(instance)); }

void SceneObjectPool::Destroy() {
    for (auto& instance : *free)
        if (instance) instance->Destroy();
    free->clear();
}

void SceneObjectPool::SetLayer(int layer) {
    for (auto& instance : *free)
        if (instance) instance->SetLayerBelow(layer);
}

ScopedPoolInstance SceneObjectPool::InstantiateScopedObject() { return *this; }

ScopedPoolInstance& ScopedPoolInstance::operator=(ScopedPoolInstance&& other) noexcept {
    if (this == &other) return *this;
    Dispose();
    free = std::move(other.free);
    instance = std::exchange(other.instance, nullptr);
    return *this;
}

void ScopedPoolInstance::Dispose() {
    Handle<Object> back = std::exchange(instance, nullptr);
    if (auto pool = free.lock()) {
        SceneObjectPool::PutBack(*pool, std::move(back));
    } else if (back) {
        back->Destroy();
    }
}

}  // namespace foundation
