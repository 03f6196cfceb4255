#include "game/ui/Widget.h"

#include "engine/scene/Application.h"
#include "game/ui/UIMath.h"

namespace ui {

// ---- Mesh data ----

void MeshData::Clear() {
    numSubmeshes = 1;
    verts.clear();
    uvs.clear();
    colors.clear();
    for (auto& indices : indicesList) indices.clear();
}

std::vector<int>& MeshData::GetIndices(int subMesh) {
    if (indicesList.size() <= static_cast<size_t>(subMesh)) indicesList.resize(subMesh + 1);
    return indicesList[subMesh];
}

bool MeshData::HasAnyIndices() const {
    return std::ranges::any_of(indicesList, [](auto& indices) { return !indices.empty(); });
}

void MeshData::AddCorners(std::array<Vec2, 4> corners, std::array<Vec2, 4> texCoords, const Color& color) {
    for (int i = 0; i < 4; ++i) {
        verts.emplace_back(corners[i], 0);
        uvs.push_back(texCoords[i]);
        colors.push_back(color);
    }
}

void MeshData::AddTrianglesForQuads(int amount, int subMesh) {
    auto& indices = GetIndices(subMesh);
    for (int v = static_cast<int>(verts.size()) - amount * 4; v < static_cast<int>(verts.size()); v += 4)
        indices.insert(indices.end(), {v, v + 1, v + 2, v + 2, v + 3, v});
}

void MeshData::AddTrisAutomatically() {
    if (!HasAnyIndices()) AddTrianglesForQuads(static_cast<int>(verts.size()) / 4, 0);
}

Alignment GetAlignment(UIPivot pivot) { return static_cast<Alignment>(static_cast<int>(pivot) % 3); }
VAlignment GetVAlignment(UIPivot pivot) { return static_cast<VAlignment>(static_cast<int>(pivot) / 3); }

// ---- Widgets ----

// Rebuilds everything that was marked during the frame, also what is marked by the rebuilding itself.
class WidgetPass {
public:
    static void Add(UIWidget& widget) {
        if (!std::exchange(widget.isWaiting, true)) waiting.push_back(&widget);
    }

private:
    static void Run() {
        for (int pass = 0; pass < 100 && !waiting.empty(); ++pass)
            for (auto& widget : std::exchange(waiting, {})) {
                if (!widget) continue;
                widget->isWaiting = false;
                widget->UpdateGeometry();
            }
    }
    static inline std::vector<Handle<UIWidget>> waiting;
    static inline On late{Application::LateUpdates, [](Late phase) {
                              if (phase == Late::WidgetMeshes) Run();
                          }};
};

void UIWidget::Mark(UIChangeFlags flags) {
    changeFlags = static_cast<UIChangeFlags>(static_cast<int>(changeFlags) | static_cast<int>(flags));
    WidgetPass::Add(*this);
}

void UIWidget::MarkAsChanged() { Mark(UIChangeFlags::All); }

void UIWidget::SetColor(const Color& value) {
    if (NearlyEqual(value, color)) return;
    color = value;
    Mark(UIChangeFlags::Colors);
}

void UIWidget::SetPivot(UIPivot value) {
    if (std::exchange(pivot, value) != value) MarkAsChanged();
}

void UIWidget::SetSize(Vec2 size) {
    if (auto* element = Element()) {
        element->SetSize(size);
        MarkAsChanged();
    }
}

void UIWidget::UIElementNeedDefaultSize() {
    UIBounds bounds;
    for (auto& mesh : meshes)
        for (auto& vertex : mesh.vertices) bounds.Encapsulate(Vec2(vertex.position));
    if (bounds.min.x <= bounds.max.x) SetSize(bounds.Size());
}

Handle<Texture> UIWidget::MainTexture() {
    auto material = GetMaterial();
    return material ? material->texture : nullptr;
}

void UIWidget::Created() {
    Initialize();
    MarkAsChanged();
}

void UIWidget::UpdateGeometry() {
    static MeshData data;
    const auto flags = std::exchange(changeFlags, UIChangeFlags::None);
    if (flags == UIChangeFlags::None) return;
    if (flags == UIChangeFlags::Colors && !OnPostFill.HasHandlers()) {  // modifiers may colour it too
        static std::vector<Color> colors;
        colors.clear();
        size_t count = 0;
        for (auto& mesh : meshes) count += mesh.vertices.size();
        if (meshes.size() == 1 && UpdateGeometryColorsOnly(colors, count)) {
            for (size_t i = 0; i < count; ++i) meshes[0].vertices[i].color = engine::Premultiplied(colors[i]);
            return;
        }
    }
    data.Clear();
    OnFill(data);
    OnPostFill.Raise(data);
    data.AddTrisAutomatically();
    const Vec2 size = Size();
    const Vec3 toCenter{-size.x / 2, size.y / 2, 0};
    // Submeshes share the vertices; each mesh takes those that it uses, in their order. An index has 16 bits: what is
    // larger goes on in a further mesh, whole quads at a time.
    constexpr size_t mostVertices = 65536;
    static std::vector<int> places;
    size_t used = 0;
    auto nextMesh = [&](int submesh) -> engine::Mesh& {
        if (meshes.size() <= used) meshes.resize(used + 1);
        materials.resize(meshes.size());
        materials[used] = GetMaterials(submesh);
        meshes[used].Clear();
        places.assign(data.verts.size(), -1);
        return meshes[used++];
    };
    for (int i = 0; i < (data.IsEmpty() ? 0 : data.numSubmeshes); ++i) {
        engine::Mesh* mesh = &nextMesh(i);
        const auto& indices = data.GetIndices(i);
        for (size_t k = 0; k < indices.size(); ++k) {
            if (k % 6 == 0 && mesh->vertices.size() + 6 > mostVertices) mesh = &nextMesh(i);
            const size_t index = indices[k];
            if (places[index] < 0) {
                places[index] = static_cast<int>(mesh->vertices.size());
                const Vec2 uv = index < data.uvs.size() ? data.uvs[index] : Vec2(0);
                const Color color = index < data.colors.size() ? data.colors[index] : Color();
                mesh->vertices.push_back(
                    {data.verts[index] + toCenter, engine::Premultiplied(color), {uv.x, 1 - uv.y}});
            }
            mesh->indices.push_back(static_cast<uint16_t>(places[index]));
        }
    }
    meshes.resize(used);
    materials.resize(used);
}

void UIWidget::Collect(std::vector<engine::Submesh>& submeshes) {
    for (size_t i = 0; i < meshes.size(); ++i) submeshes.push_back({&meshes[i], materials[i]});
}

}  // namespace ui
