#include "game/map/PropAnimators.h"

#include "engine/render/Renderer.h"
#include "game/map/MapTestTypes.h"
#include "game/map/Pictures.h"
#include "game/map/spare/MaterialAnimations.h"
#include "game/map/spare/PropAnimationPreviewer.h"

using namespace map;

TEST(PropAnimatorsTest, PiecesComeOneAfterTheOtherAndAreWholeAgainWhenCutShort) {
    TestMap world;
    Object& fence = world.AddArea("Fence", R"(object area
    object Near 100,0,0
    object Middle 300,0,0
    object Far 500,0,0)");
    auto& bounce = fence.Add<PropBounceAnimation>();
    bounce.Duration = 1;
    bounce.SquashAmount = {1, 0.5f, 1};
    bounce.BounceOffset = {0, 10, 0};
    auto& animator = fence.Add<PropChildrenAnimator>();
    animator.buildDelayCalculator = fence.Add<DistanceDelayCalculator>();
    auto seen = [&] {
        std::string names;
        for (auto& child : fence.Children())
            if (child->IsActive()) names += child->name + " ";
        return names;
    };

    Fiber building{FiberBucket::Update};
    building.Start(animator.Build(false));
    world.Pass(0.5f);
    EXPECT_EQ(seen(), "Near ");
    EXPECT_NEAR(fence.FindChild("Near")->transform.LocalScale().y, 0.75f, 0.05f);
    world.Pass(0.6f);
    EXPECT_EQ(seen(), "Near Middle ");
    building.Terminate();
    EXPECT_EQ(seen(), "Near Middle Far ");
    for (auto& child : fence.Children()) {
        EXPECT_EQ(child->transform.LocalScale(), Vec3(1));
        EXPECT_EQ(child->transform.LocalPosition().y, 0);
    }
    animator.build = bounce;
    const Fiber chosen(animator.PlaySelectionAnimation());
    EXPECT_TRUE(chosen.IsTerminated()) << "this one is for building alone";
}

TEST(PropAnimatorsTest, ALookThatWasNeverSeenKeepsItsPlaceInTheOrderWhileItArrives) {
    TestMap world;
    world.AddArea("Garden", R"(object area
    object Arch +MapObjectID +MapProp
        object Wood +MapPropVariation id=1 icon=W +MapProjectedImage order=-33 +PropAnimator +PropBounceAnimation Duration=1 BounceOffset=[0,50,0] BounceCurve=[[0,1],[1,0]])");
    auto& arch = world.Get<MapProp>("Arch");
    arch.SetCurrentVariation(1);
    auto& look = arch.CurrentVariation()->GetObject();
    Fiber building(arch.WaitForBuildAnimation());
    for (float height : {50.f, 25.f}) {  // it comes down
        EXPECT_NEAR(look.transform.LocalPosition().y, height, 2);
        std::vector<engine::Submesh> drawn;
        look.Get<MapProjectedImage>()->Collect(drawn);
        EXPECT_NEAR(look.Get<MapProjectedImage>()->sortingDistance.value_or(0), 33, 0.01f) << height;
        world.Pass(0.5f);
    }
}

TEST(PropAnimatorsTest, WhatIsBuiltGlittersWhereItsLookStands) {
    TestMap world;
    world.AddArea("Garden", R"(object area
    object Rose 900,0,0 +MapObjectID +MapProp
        object Wall -200,0,0 +MapPropVariation id=1 icon=W
        object Well 200,0,50 +MapPropVariation id=2 icon=W)");
    auto& rose = world.Get<MapProp>("Rose");
    rose.SetCurrentVariation(2);
    const Fiber building(rose.WaitForBuildAnimation());
    const auto* stars = engine::Scene::Find("PropBuilt(Clone)");
    ASSERT_TRUE(stars);
    EXPECT_EQ(stars->transform.Position(), Vec3(1100, 0, 50));
}

TEST(PropAnimatorsTest, WhatHasOneLookOnlyMovesLikeAllOthers) {
    TestMap world;
    world.AddArea("Garden", R"(object area
    object Swing +MapObjectID +MapProp defaultVariationID=1
        object Wood +MapPropVariation id=1 icon=W +PropAnimator +PropBounceAnimation Duration=1 SquashAmount=[1,0.5,1]
    object Kite +MapObjectID +MapProp
        object Silk +MapPropVariation id=1 icon=S +PropAnimator +PropBounceAnimation Duration=1 SquashAmount=[1,0.5,1])");
    auto& swing = world.Get<MapProp>("Swing");
    auto& kite = world.Get<MapProp>("Kite");  // hidden until it is built
    kite.SetCurrentVariation(1);
    Fiber chosen{FiberBucket::Update}, built{FiberBucket::Update};
    chosen.Start(swing.PlaySelectionAnimation());
    built.Start(kite.WaitForBuildAnimation());
    world.Pass(0.5f);
    for (auto* prop : {&swing, &kite})
        EXPECT_NEAR(prop->CurrentVariation()->GetTransform().LocalScale().y, 0.75f, 0.05f) << prop->GetObject().name;
}

TEST(PropAnimatorsTest, AWallpaperIsUnrolledOverTheOneBeforeIt) {
    TestMap world;
    world.AddArea("Room", R"(object area
    object Wall +MapObjectID +MapProp defaultVariationID=1
        object Roses +MapPropVariation id=1 icon=R +MapProjectedImage +PropAnimator +SurfaceWallpaperAnimation duration=1
        object Stripes +MapPropVariation id=2 icon=S +MapProjectedImage +PropAnimator +SurfaceWallpaperAnimation duration=1)");
    auto& wall = world.Get<MapProp>("Wall");
    const auto seen = [&] {
        std::string parts;
        for (auto& paper : wall.GetObject().Children())
            if (paper->IsActive())
                parts += fmt::format("{} {:.1f} ", paper->name, paper->Get<MapProjectedImage>()->shownPart);
        return parts;
    };
    world.Pass(1);
    Fiber play(wall.PlaySelectionAnimation());
    world.Pass(0.5f);
    EXPECT_EQ(seen(), "Roses 1.0 ") << "it hangs there already";
    EXPECT_FALSE(engine::Scene::Find("Unrolled(Clone)"));
    wall.SetCurrentVariation(2);
    play.Start(wall.PlaySelectionAnimation());
    world.Pass(0.5f);
    EXPECT_EQ(seen(), "Roses 1.0 Stripes 0.5 ");
    EXPECT_TRUE(engine::Scene::Find("Unrolled(Clone)")) << "it rustles";
    wall.SetCurrentVariation(1);
    play.Terminate();
    EXPECT_EQ(seen(), "Roses 1.0 ") << "he has changed his mind";
    wall.SetCurrentVariation(2);
    play.Start(wall.WaitForBuildAnimation());
    world.Pass(1.2f);
    EXPECT_EQ(seen(), "Stripes 1.0 ");
}

TEST(PropAnimatorsTest, AThingGlintsAndThenHasItsOwnMaterialAgain) {
    TestMap world;
    Object& stone = world.AddArea("Stone", "object Stone\n    object face +MeshRenderer");
    engine::Texture picture(1, 1);
    engine::Material own, glint("Glint");
    own.texture = picture;
    auto& renderer = *stone.FindBelow<engine::MeshRenderer>();
    renderer.material = own;
    auto& animation = stone.Add<PropMaterialProgressAnimation>();
    animation.sourceMaterial = glint;
    animation.progressParameterName = "_Progress";
    animation.progressAnimationCurve = engine::Curve::Linear(0, 0, 2, 10);
    for (float cutAfter : {1.f, 5.f}) {
        SCOPED_TRACE(cutAfter);
        Fiber glinting{FiberBucket::Update};
        glinting.Start(static_cast<PropAnimation&>(animation).Animate(stone));
        world.Pass(1);
        EXPECT_EQ(renderer.material->shader, "Glint");
        EXPECT_EQ(renderer.material->texture.Get(), &picture);
        EXPECT_NEAR(renderer.material->floats["_Progress"], 5, 0.2f);
        world.Pass(cutAfter - 1);
        glinting.Terminate();
        EXPECT_EQ(renderer.material.Get(), &own);
    }
    EXPECT_TRUE(glint.floats.empty()) << "others use it too";
    auto& previewer = Object::Create("previewer").Add<PropAnimationPreviewer>();
    Fiber preview(previewer.Preview(stone));
    EXPECT_EQ(renderer.material->shader, "Glint");
    preview.Terminate();
    EXPECT_EQ(renderer.material.Get(), &own);
    EXPECT_TRUE(Fiber(previewer.Preview(previewer.GetObject())).IsTerminated()) << "it has none";
    previewer.GetObject().Destroy();
    renderer.material = nullptr;
    Fiber bare(static_cast<PropAnimation&>(animation).Animate(stone));
    EXPECT_TRUE(bare.IsTerminated());
}

TEST(PropAnimatorsTest, APictureOfTheMapGlintsToo) {
    TestMap world;
    Object& garden =
        world.AddArea("Garden", "object area +MapArea atlas=Atlases/Main\n    object Coin +MapProjectedImage");
    auto& coin = *garden.FindBelow<MapProjectedImage>();
    engine::Material glint("Glint");
    auto& animation = garden.Add<PropMaterialProgressAnimation>();
    animation.sourceMaterial = glint;
    const auto drawnWith = [&] {
        std::vector<engine::Submesh> drawn;
        coin.Collect(drawn);
        EXPECT_EQ(drawn.at(0).material->texture, coin.Picture());
        return drawn.at(0).material->shader;
    };
    const std::string before = drawnWith();
    Fiber glinting(static_cast<PropAnimation&>(animation).Animate(coin.GetObject()));
    EXPECT_EQ(drawnWith(), "Glint");
    glinting.Terminate();
    EXPECT_EQ(drawnWith(), before);
}
