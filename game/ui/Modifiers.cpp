#include "game/ui/Modifiers.h"

namespace ui {

namespace {
UIBounds BoundsOf(const MeshData& mesh) {
    UIBounds bounds;
    for (auto& vertex : mesh.verts) bounds.Encapsulate(Vec2(vertex));
    if (mesh.IsEmpty()) bounds = {{0, 0}, {0, 0}};
    return bounds;
}
}  // namespace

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
    const UIBounds bounds = BoundsOf(mesh);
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
    const UIBounds bounds = BoundsOf(mesh);
    if (dissolveWidth == 0) return;
    for (size_t i = 0; i < mesh.verts.size(); ++i)
        mesh.colors[i].a *= Clamp01((mesh.verts[i].x - progress * bounds.Size().x) / dissolveWidth);
}

void UICurveModifier::Modify(MeshData& mesh) {
    const UIBounds bounds = BoundsOf(mesh);
    const float span = width > 1e-5f ? width : bounds.Size().x, start = bounds.Center().x - span / 2;
    if (span == 0) return;
    for (auto& vertex : mesh.verts)
        vertex = {vertex.x, vertex.y + std::sin((vertex.x - start) / span * 3.14159265f) * height, 0};
}

void UITaperModifier::Modify(MeshData& mesh) {
    const UIBounds bounds = BoundsOf(mesh);
    const Vec2 size = bounds.Size();
    if (size.y == 0) return;
    for (auto& vertex : mesh.verts) {
        const float shift = size.x * height / 2 / size.y * (bounds.max.y - vertex.y), center = bounds.Center().x;
        vertex.x = vertex.x > center ? std::max(vertex.x - shift, center) : std::min(vertex.x + shift, center);
    }
}

void UIShadowModifier::Modify(MeshData& mesh) {
    mesh.AddTrisAutomatically();
    const size_t count = mesh.verts.size();
    std::vector<std::vector<int>> original(mesh.numSubmeshes);
    for (int i = 0; i < mesh.numSubmeshes; ++i) original[i] = mesh.GetIndices(i);
    auto addCopy = [&](const Color& copyColor, Vec2 offset) {  // below all that is there
        const int first = static_cast<int>(mesh.verts.size());
        for (size_t i = 0; i < count; ++i) {
            mesh.verts.push_back(mesh.verts[i] + Vec3(offset, 0));
            mesh.colors.push_back(
                {copyColor.r, copyColor.g, copyColor.b, copyColor.a * copyColor.a * mesh.colors[i].a});
            mesh.uvs.push_back(mesh.uvs[i]);
        }
        for (int submesh = 0; submesh < mesh.numSubmeshes; ++submesh) {
            auto copy = original[submesh];
            for (int& index : copy) index += first;
            auto& indices = mesh.GetIndices(submesh);
            indices.insert(indices.begin(), copy.begin(), copy.end());
        }
    };
    const float s = stroke;
    if (s != 0)
        for (Vec2 offset :
             {Vec2(s, -s), Vec2(-s, -s), Vec2(s, s), Vec2(-s, s), Vec2(-s, 0), Vec2(s, 0), Vec2(0, -s), Vec2(0, s)})
            addCopy(strokeColor, offset);
    if (!NearlyZero(shadow)) addCopy(shadowColor, {shadow.x, -shadow.y});
}

void UIBendModifier::Modify(MeshData& mesh) {
    const UIBounds bounds = BoundsOf(mesh);
    if (bendAmount != 0)
        for (auto& vertex : mesh.verts) {
            const float angle = (vertex.x - bounds.Center().x) / bendAmount,
                        height = bendAmount + HeightOffset(bounds) + vertex.y;
            vertex = {bounds.Center().x + height * std::sin(angle),
                      bounds.Center().y - bendAmount + height * std::cos(angle), 0};
        }
    if (OnFill) OnFill(mesh);
}

void UIQuadAnimatorModifier::SetProgress(float value) {
    progress = value;
    MarkAsChanged();
}
void UIQuadAnimatorModifier::Modify(MeshData&) {
    if (bendModifier) bendModifier->OnFill = [this](MeshData& mesh) { Animate(mesh); };
}
void UIQuadAnimatorModifier::Animate(MeshData& mesh) const {
    std::vector<Vec3> centers;
    for (size_t i = 0; i + 3 < mesh.verts.size(); i += 4)
        centers.push_back((mesh.verts[i] + mesh.verts[i + 1] + mesh.verts[i + 2] + mesh.verts[i + 3]) / 4.f);
    if (centers.empty()) return;
    const auto [low, high] = std::ranges::minmax(centers, {}, &Vec3::x);
    const float span = high.x > low.x ? high.x - low.x : 1;
    for (size_t q = 0; q < centers.size(); ++q) {
        const float time = progress + progressXposMultiplier * (centers[q].x - low.x) / span;
        const Vec3 place = centers[q] + Vec3(deltaMovement * (1 - movementCurve.Evaluate(time)), 0);
        for (size_t i = q * 4; i < q * 4 + 4; ++i) {
            mesh.verts[i] = place + (mesh.verts[i] - centers[q]) * scaleCurve.Evaluate(time);
            mesh.colors[i].a = alphaCurve.Evaluate(time);
        }
    }
}

void UIGradient::Modify(MeshData& mesh) {
    const UIBounds bounds = BoundsOf(mesh);
    const Vec2 size = bounds.Size();
    for (size_t i = 0; i < mesh.verts.size(); ++i) {
        const Vec2 part = (Vec2(mesh.verts[i]) - bounds.min) / glm::max(size, Vec2(1e-6f));
        mesh.colors[i] = direction == GradientDirection::Horizontal ? engine::Mix(color1, color2, Clamp01(part.x))
                                                                    : engine::Mix(color2, color1, Clamp01(part.y));
    }
}

}  // namespace ui
