/*
 * Packs two small scenes into a bundle and follows each from Load to its end. The intact one must
 * appear, be found by name, outlast its bundle and vanish on Unload. The malformed one must finish
 * loading without ever counting as loaded.
 */
#include "engine/scene/AddedScene.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "engine/scene/SceneTestTypes.h"

using namespace testtypes;

TEST(AddedSceneTest, AreasComeOutOfABundleAndGo) {
    Clock::MakeVirtual();
    const std::string file = testing::TempDir() + "/areas.assetbundle";
    PackBundle(file, {{"Scenes/Lighthouse.json",
                       R"({"children": [{"name": "tower", "components": [{"class": "Lamp", "switchObject": "/door"}]},
                                                     {"name": "door"}]})"},
                      {"Scenes/Broken.json", R"({"children": [3]})"}});
    auto bundle = Bundle::Open(file);
    ASSERT_TRUE(bundle);

    EXPECT_EQ(AddedScene::Load(bundle, "Nowhere"), nullptr);
    auto area = AddedScene::Load(bundle, "Lighthouse");
    ASSERT_TRUE(area);
    while (!area->IsDone()) std::this_thread::yield();
    // The polling above is what creates these roots, since IsDone makes the objects itself.
    ASSERT_EQ(area->Roots().size(), 2u);
    EXPECT_EQ(area->Roots()[0]->name, "tower");
    // The path "/door" has to lead to the other root of the same area.
    EXPECT_EQ(area->Roots()[0]->Get<Lamp>()->switchObject, area->Roots()[1]);
    EXPECT_EQ(AddedScene::Find("Lighthouse"), area);
    bundle->Unload(true);
    EXPECT_TRUE(area->IsLoaded()) << "its objects are the scene's, not the bundle's";
    area->Unload();
    // Already false in the same frame, without waiting for the objects' destruction.
    EXPECT_FALSE(area->IsLoaded());
    EXPECT_EQ(AddedScene::Find("Lighthouse"), nullptr);

    EngineLog::SetTerminal(false);
    // Load still returns a scene, because the bundle does contain the path; the number 3 in place
    // of a child shows up only later.
    auto broken = AddedScene::Load(Bundle::Open(file), "Broken");
    ASSERT_TRUE(broken);
    while (!broken->IsDone()) std::this_thread::yield();
    EXPECT_FALSE(broken->IsLoaded());
    EngineLog::SetTerminal(true);
    Scene::Clear();
}
