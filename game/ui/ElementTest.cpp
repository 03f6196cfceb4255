#include "game/ui/Element.h"

#include "game/ui/Layouts.h"
#include "game/ui/Modifiers.h"
#include "game/ui/UITestTypes.h"
#include "game/ui/spare/AroundPivot.h"
#include "game/ui/spare/BendCentered.h"
#include "game/ui/spare/ContentFitter.h"
#include "game/ui/spare/Curve.h"
#include "game/ui/spare/Gradient.h"
#include "game/ui/spare/Shadow.h"
#include "game/ui/spare/Taper.h"

using namespace testtypes;

namespace {

class ElementTest : public Screen {
protected:
    using enum UIAutoSizing;
    static std::vector<Vec2> Places(const Object& parent) {
        std::vector<Vec2> places;
        for (auto& child : parent.Children()) places.push_back(GetElement(*child)->LocalPosition());
        return places;
    }
    template <class T> static T& Fill(Vec2 size, const std::vector<Vec2>& children) {
        auto& parent = Make("parent", {0, 0, size.x, size.y});
        T& layout = parent.GetObject().Add<T>();
        for (size_t i = 0; i < children.size(); ++i)
            Make(std::to_string(i), {0, 0, children[i].x, children[i].y}, &parent.GetObject());
        return layout;
    }
};

}  // namespace

TEST_F(ElementTest, ChildrenKeepTheirMargins) {
    struct Case {
        const char* name;
        UIAutoSizing flags;
        float x, width, newX, newWidth;
    };
    for (auto& [name, flags, x, width, newX, newWidth] :
         std::vector<Case>{{"left", LeftAnchor, -30, 20, -80, 20},
                           {"right", RightAnchor, 30, 20, 80, 20},
                           {"both", LeftAnchor | RightAnchor, 0, 20, 0, 120},
                           {"none", None, 10, 20, 10, 20},
                           {"flexible", FlexibleWidth, -30, 20, -60, 40}}) {
        auto& parent = Make("parent", {0, 0, 100, 100});
        auto& child = Make("child", {x, 5, width, 10}, &parent.GetObject());
        child.autoSizing = flags;
        Frames(1);
        parent.SetSize({200, 100});
        EXPECT_EQ(child.LocalPosition().x, x) << "not before the end of the frame";
        Frames(1);
        EXPECT_NEAR(child.LocalPosition().x, newX, 1e-4) << name;
        EXPECT_NEAR(child.Size().x, newWidth, 1e-4) << name;
        EXPECT_EQ(child.LocalPosition().y, 5) << name;

        // Squeezed to nothing and back: no position is lost for good.
        parent.SetSize({0, 100});
        Frames(1);
        parent.SetSize({200, 100});
        Frames(1);
        EXPECT_TRUE(std::isfinite(child.LocalPosition().x) && std::isfinite(child.Size().x)) << name;
    }
}

TEST_F(ElementTest, SizesReachWidgetsCollidersAndListeners) {
    auto& element = Make("a", {0, 0, 0, 0});
    element.GetObject().Add<BoxCollider>();
    Frames(1);
    EXPECT_EQ(element.Size(), Vec2(1, 1)) << "nobody knew a better one";
    int changes = 0;
    On changed{element.SizeHasChanged, [&] { ++changes; }};
    element.SetSize({30, 40});
    element.SetSize({30, 40});
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(element.GetObject().Get<BoxCollider>()->size, Vec3(30, 40, 1));

    element.pivot = {0, 0};
    element.RotateAroundPivot(90);
    EXPECT_LT(glm::distance(element.PivotPosition(), Vec2(-15, -20)), 1e-4f);
    EXPECT_LT(glm::distance(element.LocalPosition(), Vec2(-35, -5)), 1e-4f);
    RotateAroundPivot(element, 0, {0.5f, 0.5f});
    ScaleAroundPivot(element, {10, 40}, {1, 0.5f});
    EXPECT_LT(glm::distance(element.LocalPosition(), Vec2(-25, -5)), 1e-4f) << "its right edge stays";
    EXPECT_EQ(element.pivot, Vec2(0, 0));
}

TEST_F(ElementTest, LayoutsArrangeTheirChildren) {
    auto& flow = Fill<UIFlowLayout>({100, 100}, {{40, 20}, {40, 30}, {40, 20}, {40, 10}, {40, 20}});
    flow.padding = {10, 5};
    flow.Layout();
    EXPECT_EQ(Places(flow.GetObject()), (std::vector<Vec2>{{-20, 40}, {30, 35}, {-20, 5}, {30, 10}, {-20, -30}}));

    auto& grid = Fill<UIGridLayout>({300, 300}, std::vector<Vec2>(7, {10, 10}));
    grid.centerAlign = true;
    grid.Layout();
    EXPECT_EQ(Places(grid.GetObject())[6], Vec2(0, -100));
    auto& fromRight = Fill<UIGridLayout>({300, 100}, std::vector<Vec2>(2, {10, 10}));
    fromRight.rightAlign = true;
    fromRight.Layout();
    EXPECT_EQ(Places(fromRight.GetObject()), (std::vector<Vec2>{{100, 0}, {0, 0}}));
    fromRight.GetObject().Children()[0]->Destroy();
    fromRight.Layout();
    EXPECT_EQ(Places(fromRight.GetObject())[1], Vec2(100, 0)) << "what is about to go has no place";

    auto& named = Fill<UIVerticalLayout>({10, 30}, std::vector<Vec2>(3, {10, 10}));
    for (int i = 0; i < 3; ++i) named.GetObject().Children()[i]->name = std::array{"Shop", "play", "Help"}[i];
    named.Layout();
    EXPECT_EQ(Places(named.GetObject()), (std::vector<Vec2>{{0, -10}, {0, 0}, {0, 10}}));

    auto& row = Fill<UIFlowLayout>({100, 40}, std::vector<Vec2>(4, {50, 40}));
    row.shrinkToFit = row.centerY = true;
    row.Layout();
    EXPECT_EQ(Places(row.GetObject()), (std::vector<Vec2>{{-37.5f, 0}, {-12.5f, 0}, {12.5f, 0}, {37.5f, 0}}));

    auto& stack = Fill<UIVerticalLayout>({80, 100}, {{10, 20}, {10, 30}});
    stack.spacing = 10;
    stack.alignment = VAlignment::Bottom;
    stack.Layout();
    EXPECT_EQ(Places(stack.GetObject()), (std::vector<Vec2>{{0, 0}, {0, -35}}));
    EXPECT_EQ(GetElementSize(*stack.GetObject().Children()[0]), Vec2(80, 20));
    auto& crowd = Fill<UIVerticalLayout>({80, 100}, {{10, 100}, {10, 60}, {10, 40}});
    crowd.shrinkToFit = true;
    crowd.Layout();
    EXPECT_EQ(Places(crowd.GetObject()), (std::vector<Vec2>{{0, 25}, {0, -15}, {0, -40}}));
    EXPECT_EQ(crowd.GetObject().Children()[0]->transform.LocalScale().y, 0.5f);

    auto& advanced = Fill<UIAdvancedFlowLayout>({100, 100}, {{40, 20}, {40, 20}, {40, 20}});
    advanced.HorizontalAlignment = HorizontalFlowAlignment::Center;
    advanced.VerticalAlignment = VerticalFlowAlignment::Center;
    advanced.Layout();
    EXPECT_EQ(Places(advanced.GetObject()), (std::vector<Vec2>{{-20, 10}, {20, 10}, {0, -10}}));

    auto& fitter = Fill<UIContentFitter>({1, 1}, {{20, 20}, {20, 20}});
    fitter.GetObject().Children()[1]->transform.SetLocalPosition({30, 10, 0});
    fitter.Layout();
    EXPECT_EQ(fitter.Element().Size(), Vec2(50, 30));
    EXPECT_EQ(fitter.GetObject().Children()[1]->transform.Position(), Vec3(30, 10, 0));

    auto& plate = Fill<LabelContentFitter>({10, 30}, {{80, 20}});
    plate.label = &plate.GetObject().Children()[0]->Add<UILabel>();
    plate.sideMargins = 7;
    plate.Layout();
    EXPECT_EQ(plate.Element().Size(), Vec2(94, 30));
    plate.minWidth = 120;
    plate.Layout();
    EXPECT_EQ(plate.Element().Size(), Vec2(120, 30));
}

TEST_F(ElementTest, WidgetsFillOnlyAfterAChange) {
    auto& quads = Make("q", {0, 0, 100, 50}).GetObject().Add<Quads>();
    Frames(2);
    EXPECT_EQ(std::exchange(quads.fills, 0), 1);
    quads.SetColor(quads.color);
    Frames(1);
    EXPECT_EQ(quads.fills, 0);
    quads.Element()->SetSize({200, 50});
    quads.SetAlpha(0.5f);
    Frames(2);
    EXPECT_EQ(std::exchange(quads.fills, 0), 1) << "two changes, one filling";

    std::vector<engine::Submesh> meshes;
    quads.Collect(meshes);
    ASSERT_EQ(meshes.size(), 1u);
    EXPECT_EQ(meshes[0].mesh->vertices[0].position, Vec3(-100, -25, 0)) << "around the object's place";
    EXPECT_EQ(meshes[0].mesh->indices, (std::vector<uint16_t>{0, 1, 2, 2, 3, 0}));

    // More than an index can tell apart.
    quads.count = 20'000;
    quads.MarkAsChanged();
    Frames(1);
    meshes.clear();
    quads.Collect(meshes);
    size_t vertices = 0, indices = 0;
    for (auto& part : meshes) {
        EXPECT_LE(part.mesh->vertices.size(), 65'536u);
        EXPECT_TRUE(part.material);
        vertices += part.mesh->vertices.size();
        indices += part.mesh->indices.size();
    }
    EXPECT_EQ(vertices, 80'000u);
    EXPECT_EQ(indices, 120'000u);
}

TEST_F(ElementTest, ShadowAndStrokeLieBelowWhatCastsThem) {
    MeshData mesh;
    mesh.AddCorners({{{0, 0}, {1, 0}, {1, 1}, {0, 1}}}, {}, {});
    Object& object = Make("m", {0, 0, 10, 10}).GetObject();
    object.Add<UIShadowModifier>().Modify(mesh);
    auto& indices = mesh.GetIndices(0);
    ASSERT_EQ(indices.size(), 60u);
    std::vector<int> copies;
    for (size_t i = 0; i < indices.size(); i += 6) copies.push_back(indices[i] / 4);
    EXPECT_EQ(copies, (std::vector<int>{9, 8, 7, 6, 5, 4, 3, 2, 1, 0}));

    object.transform.SetLocalScale({0, 1, 1});
    const size_t before = mesh.verts.size();
    object.Get<UIShadowModifier>()->Modify(mesh);
    EXPECT_EQ(mesh.verts.size(), before) << "on its way to be seen";
}

TEST_F(ElementTest, MathFollowsItsConventions) {
    EXPECT_EQ(UIMath::HexToDecimal('g'), 15);
    EXPECT_EQ(UIMath::DecimalToHex(0x1ABCDEF), "ABCDEF");
    EXPECT_EQ(UIMath::ColorToInt({1, 1, 1, 1}), -1);
    EXPECT_EQ(UIUtility::CorrectSizeToAspect({100, 100}, 2, AspectCorrection::Fit), Vec2(100, 50));
    EXPECT_EQ(UIUtility::CorrectSizeToAspect({100, 100}, 2, AspectCorrection::Fill), Vec2(200, 100));
    engine::Device::SetScreenSize({1125, 2436});
    Rect area;
    SafeArea::EmulateSafeArea(area);
    EXPECT_EQ(area, (Rect{0, 102, 1125, 2202}));
}

TEST_F(ElementTest, ModifiersLeaveFlatAndEmptyShapesFinite) {
    Object& object = Make("m", {0, 0, 10, 10}).GetObject();
    std::vector<UIWidgetModifier*> modifiers{&object.Add<UIFillModifier>(),   &object.Add<UIDissolveModifier>(),
                                             &object.Add<UICurveModifier>(),  &object.Add<UITaperModifier>(),
                                             &object.Add<UIShadowModifier>(), &object.Add<UIBendModifier>(),
                                             &object.Add<UIGradient>(),       &object.Add<UIBendModifierCentered>()};
    object.Get<UIFillModifier>()->fillAmount = object.Get<UIFillModifier>()->fillAmountVertical = 0.5f;
    object.Get<UITaperModifier>()->height = object.Get<UICurveModifier>()->height = 5;
    object.Get<UIDissolveModifier>()->dissolveWidth = 0;
    for (auto* modifier : modifiers)
        for (Vec2 size : {Vec2(10, 0), Vec2(0, 10), Vec2(0, 0)}) {
            MeshData mesh, empty;
            mesh.AddCorners({{{size.x, size.y}, {size.x, 0}, {0, 0}, {0, size.y}}}, {}, {});
            modifier->Modify(mesh);
            modifier->Modify(empty);
            const auto name = engine::Type::Of(*modifier).Name();
            for (auto& vertex : mesh.verts) EXPECT_TRUE(std::isfinite(vertex.x) && std::isfinite(vertex.y)) << name;
            for (auto& color : mesh.colors) EXPECT_TRUE(std::isfinite(color.r) && std::isfinite(color.a)) << name;
        }
}
