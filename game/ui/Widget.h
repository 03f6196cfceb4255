#pragma once

// Everything that a screen draws is a widget: it fills its element's rectangle with quads, and does so again only after
// something has changed, at the end of the frame. Fillers count from the element's upper left corner, y upwards, so
// that content lies at negative y.

#include "engine/render/Renderer.h"
#include "game/ui/Element.h"

namespace ui {

struct MeshData {
    int numSubmeshes = 1;
    std::vector<Vec3> verts;
    std::vector<Vec2> uvs;
    std::vector<Color> colors;
    std::vector<std::vector<int>> indicesList;

    void Clear();
    bool IsEmpty() const { return verts.empty(); }
    std::vector<int>& GetIndices(int subMesh);
    bool HasAnyIndices() const;
    // The corners in order; all of one colour.
    void AddCorners(std::array<Vec2, 4> corners, std::array<Vec2, 4> texCoords, const Color& color);
    void AddTrianglesForQuad(int subMesh) { AddTrianglesForQuads(1, subMesh); }
    void AddTrianglesForQuads(int amount, int subMesh);  // of the last corners
    void AddTrisAutomatically();                         // if the filler has left that to us
};

enum class UIPivot { TopLeft = 0, Top, TopRight, Left, Center, Right, BottomLeft, Bottom, BottomRight };
enum class Alignment { Left = 0, Center = 1, Right = 2 };
Alignment GetAlignment(UIPivot pivot);
VAlignment GetVAlignment(UIPivot pivot);

// How a picture in a text takes the text's colour.
enum class ColorBlendMode { Opaque = 0, AlphaOnly = 1, FullBlend = 2 };

enum class UIChangeFlags { None = 0, Verts = 1, Colors = 2, All = 255 };

class UIWidget : public engine::Renderer {
public:
    FIELD() Color color;
    FIELD() UIPivot pivot = UIPivot::Center;

    Event<MeshData&> OnPostFill;  // modifiers reshape here what the widget has filled

    void SetColor(const Color& value);
    float Alpha() const { return color.a; }
    void SetAlpha(float alpha) { SetColor({color.r, color.g, color.b, alpha}); }
    void SetPivot(UIPivot value);

    UIElement* Element() const { return GetElement(GetObject()); }
    Vec2 Size() const { return GetElementSize(GetObject()); }
    void SetSize(Vec2 size);
    virtual void CorrectAspect(AspectCorrection) {}

    virtual Handle<Material> GetMaterial() = 0;  // of submesh 0
    virtual Handle<Material> GetMaterials(int index) { return index == 0 ? GetMaterial() : nullptr; }
    Handle<Texture> MainTexture();

    bool IsMarkedForChange() const { return changeFlags != UIChangeFlags::None; }
    virtual void MarkAsChanged();
    void UpdateGeometry();  // now, if it is marked
    void FieldsChanged() override { MarkAsChanged(); }

    void Collect(std::vector<engine::Submesh>& submeshes) override;
    HANDLER void UIElementNeedDefaultSize();

protected:
    virtual void Initialize() {}
    virtual void OnFill(MeshData& mesh) = 0;
    // Only the colour has changed: true if that could be brought into the mesh without filling it anew.
    virtual bool UpdateGeometryColorsOnly(std::vector<Color>& /*colors*/, size_t /*vertexCount*/) { return false; }

    void Created() override;
    void Destroyed() override {}

private:
    void Mark(UIChangeFlags flags);
    UIChangeFlags changeFlags = UIChangeFlags::None;
    bool isWaiting = false;
    std::vector<engine::Mesh> meshes;  // one for each submesh
    std::vector<Handle<Material>> materials;
    friend class WidgetPass;
};

}  // namespace ui
