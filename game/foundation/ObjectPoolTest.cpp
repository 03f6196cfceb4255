#include "game/foundation/ObjectPool.h"

#include "engine/scene/Scene.h"

using namespace foundation;

TEST(ObjectPoolTest, CopiesComeAndGo) {
    Handle<Object> coin = Object::Create("coin");
    std::optional<SceneObjectPool> pool(std::in_place, coin, 5);
    EXPECT_EQ(pool->FreeCount(), 5);
    std::vector<Handle<Object>> taken;
    for (int i = 0; i < 6; ++i) taken.push_back(pool->Instantiate());
    EXPECT_EQ(pool->FreeCount(), 4);

    taken[0]->transform.SetLocalScale(3);
    taken[0]->SetParent(coin.Get(), Keep::Local);
    pool->Destroy(taken[0]);
    pool->Destroy(nullptr);
    pool->Destroy(taken[0]);
    EXPECT_EQ(pool->FreeCount(), 5) << "one copy never serves two";
    EXPECT_FALSE(taken[0]->IsActive());
    EXPECT_EQ(pool->Instantiate(), taken[0]);
    EXPECT_TRUE(taken[0]->IsActiveInHierarchy());
    EXPECT_EQ(taken[0]->transform.LocalScale(), Vec3(1));

    std::optional<ScopedPoolInstance> scoped = pool->InstantiateScopedObject();
    const Handle<Object> instance = scoped->Instance();
    EXPECT_EQ(pool->FreeCount(), 3);
    scoped.reset();
    EXPECT_EQ(pool->FreeCount(), 4);

    scoped = pool->InstantiateScopedObject();
    pool.reset();
    scoped.reset();
    Scene::DestroyPending();
    EXPECT_FALSE(instance) << "no pool to go back to";
    Scene::Clear();
}
