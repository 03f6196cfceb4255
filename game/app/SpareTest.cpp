#include "engine/graphics/Device.h"
#include "engine/graphics/Graphics.h"
#include "engine/scene/Application.h"
#include "engine/scene/Component.h"
#include "engine/scene/Scene.h"
#include "game/ui/UICamera.h"

using engine::Type;

// Nobody uses them yet, so nobody else would notice: each can be named in a template, and lives without any of its fields.
TEST(SpareTest, EachComponentCanBeBuilt) {
    engine::Device::SetCurrent(std::make_unique<engine::RecordingDevice>());
    int count = 0;
    for (auto* type : Type::All()) {
        if (!type->Header().contains("/spare/") || !type->Find("Component") || !type->CanCreate()) continue;
        SCOPED_TRACE(type->FullName());
        EXPECT_EQ(Type::FindByName(type->Name(), "Component"), type);
        engine::Object& object = engine::Object::Create("spare");
        EXPECT_EQ(&Type::Of(object.Add(*type)), type);
        for (int frame = 0; frame < 3; ++frame) engine::Application::Step(1 / 60.f);
        object.DestroyNow();
        ++count;
    }
    EXPECT_GT(count, 50);
    engine::Scene::Clear();
    ui::UICamera::ResetState();
    engine::Device::SetCurrent(nullptr);
}
