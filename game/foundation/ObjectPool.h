#pragma once

// Ready-made copies of a template for effects that come often.
//
//     SceneObjectPool coins{coinTemplate, 10};
//     auto coin = coins.InstantiateScopedObject();               // goes back when `coin` does
//     co_await FiberAnimation::MoveTransform(coin.Instance(), from, to, setup.flight, 0.6f);

#include "engine/scene/Object.h"
#include "game/foundation/Names.h"

namespace foundation {

class ScopedPoolInstance;

class SceneObjectPool {
public:
    SceneObjectPool(Handle<Object> source, int batchSize);
    SceneObjectPool(const SceneObjectPool&) = delete;
    ~SceneObjectPool() { Destroy(); }

    void Alloc(int amount);
    Handle<Object> Instantiate();           // active, scale 1; a new batch is made when none is free
    void Destroy(Handle<Object> instance);  // back into the pool
    void Destroy();                         // the free ones; those in use stay
    void SetLayer(int layer);               // of the free ones
    ScopedPoolInstance InstantiateScopedObject();
    int FreeCount() const { return static_cast<int>(free->size()); }

private:
    friend class ScopedPoolInstance;
    static void PutBack(std::vector<Handle<Object>>& free, Handle<Object> instance);

    const Handle<Object> source;
    const int batchSize;
    std::shared_ptr<std::vector<Handle<Object>>> free = std::make_shared<std::vector<Handle<Object>>>();
};

class [[nodiscard]] ScopedPoolInstance {
public:
    ScopedPoolInstance(ScopedPoolInstance&& other) noexcept = default;
    ScopedPoolInstance& operator=(ScopedPoolInstance&& other) noexcept;
    ~ScopedPoolInstance() { Dispose(); }
    const Handle<Object>& Instance() const { return instance; }
    void Dispose();

private:
    friend class SceneObjectPool;
    ScopedPoolInstance(SceneObjectPool& pool) : free(pool.free), instance(pool.Instantiate()) {}
    std::weak_ptr<std::vector<Handle<Object>>> free;
    Handle<Object> instance;
};

}  // namespace foundation
