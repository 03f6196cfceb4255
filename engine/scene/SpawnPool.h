#pragma once

// Effects that come and go by the dozen: copies that are used again. They hang below the pool's owner.
//
//     SpawnPool effects{Object::Create("[EffectPool]")};
//     effects.Prepare(sparkle->Root(), 10);
//     Object& one = effects.Spawn(sparkle->Root(), place);       // active
//     effects.Despawn(one);                                      // inactive, then it hears "OnDespawned"

#include "engine/scene/Object.h"

namespace engine {

class SpawnPool {
public:
    explicit SpawnPool(Object& owner) : owner(owner) {}

    void Prepare(const Object& source, int idle);  // makes copies until so many are idle
    Object& Spawn(const Object& source, const Vec3& position);
    void Despawn(Object& instance);  // of another pool, or idle already: nothing happens
    const Object* SourceOf(const Object& instance) const;

private:
    struct Entry {
        Handle<Object> instance;
        bool isIdle = true;
    };
    Entry& Make(const Object& source);

    Handle<Object> owner;
    std::map<int, std::vector<Entry>> entries;        // by the source's id
    std::unordered_map<int, Handle<Object>> sources;  // by the instance's id
};

}  // namespace engine
