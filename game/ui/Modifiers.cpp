#include "game/ui/Modifiers.h"

namespace ui {

UIBounds UIWidgetModifier::BoundsOfMesh(const MeshData& mesh) {
    UIBounds bounds;
    for (auto& vertex : mesh.verts) bounds.Encapsulate(Vec2(vertex));
    if (mesh.IsEmpty()) bounds = {{0, 0}, {0, 0}};
    return bounds;
}

void UIWidgetModifier::Enabled() {
    if (auto* widget = GetObject().Get<UIWidget>())
        filled = On(widget->OnPostFill, [this](MeshData& mesh) { Modify(mesh); });
    MarkAsChanged();
}
void UIWidgetModifier::Disabled() {
    filled.End();
    MarkAsChanged();
}
void UIWidgetModifier::MarkAsChanged() {
    if (auto* widget = GetObject().Get<UIWidget>()) widget->MarkAsChanged();
}

void UIFillModifier::SetFillAmount(float amount) {
    fillAmount = amount;
    MarkAsChanged();
}
void UIFillModifier::SetFillAmountVertical(float amount) {
    fillAmountVertical = amount;
    MarkAsChanged();
}

void UIFillModifier::Modify(MeshData& mesh) {
    const UIBounds bounds = BoundsOfMesh(mesh);
    const Vec2 slice = bounds.min + bounds.Size() * Vec2(fillAmount, fillAmountVertical);
    // Quads are upper right, lower right, lower left, upper left. A vertex that lies beyond the slice moves back along
    // its edge, and its place on the texture with it.
    auto cut = [&](int moved, int fixed, float part) {
        mesh.verts[moved] = glm::mix(mesh.verts[fixed], mesh.verts[moved], part);
        mesh.uvs[moved] = glm::mix(mesh.uvs[fixed], mesh.uvs[moved], part);
    };
    for (int i = 0; i + 3 < static_cast<int>(mesh.verts.size()); i += 4) {
        auto along = [&](float from, float to, float at) {
            return to <= from ? (at >= from ? 1.f : 0.f) : Clamp01((at - from) / (to - from));
        };
        const float across = along(mesh.verts[i + 3].x, mesh.verts[i].x, slice.x),
                    up = along(mesh.verts[i + 1].y, mesh.verts[i].y, slice.y);
        const bool hidden = slice.x <= mesh.verts[i + 3].x || slice.y <= mesh.verts[i + 1].y;
        if (across < 1) cut(i, i + 3, across), cut(i + 1, i + 2, across);
        if (up < 1) cut(i, i + 1, up), cut(i + 3, i + 2, up);
        if (hidden)
            for (int k = 0; k < 4; ++k) mesh.colors[i + k].a = 0;
    }
}

void UIDissolveModifier::SetProgress(float value) {
    progress = value;
    MarkAsChanged();
}

void UIDissolveModifier::Modify(MeshData& mesh) {
    const UIBounds bounds = BoundsOfMesh(mesh);
    for (size_t i = 0; i < mesh.verts.size(); ++i) {
        const float beyond = mesh.verts[i].x - progress * bounds.Size().x;
        mesh.colors[i].a *= dissolveWidth == 0 ? (beyond < 0 ? 0.f : 1.f) : Clamp01(beyond / dissolveWidth);
    }
}

void UIBendModifier::Modify(MeshData& mesh) {
    const UIBounds bounds = BoundsOfMesh(mesh);
    if (bendAmount != 0)
        for (auto& vertex : mesh.verts) {
            const float angle = (vertex.x - bounds.Center().x) / bendAmount,
                        height = bendAmount + HeightOffset(bounds) + vertex.y;
            vertex = {bounds.Center().x + height * std::sin(angle),
                      bounds.Center().y - bendAmount + height * std::cos(angle), 0};
        }
    if (OnFill) OnFill(mesh);
}

}  // namespace ui
