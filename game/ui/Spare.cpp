/*
 * Builds and reshapes the meshes of less common sprites, fits an element to its children, snaps a
 * picker to its cells and checks input texts. Sprites fill a mesh in OnFill, and modifiers change
 * a finished mesh in Modify; both work in the element's own space, where y falls from 0 at the
 * top. Setters that alter the look call MarkAsChanged. The picker lets its base class scroll first
 * and then pulls the offset towards the cell in the middle.
 */
#include "game/ui/Spare.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "game/foundation/Texts.h"
#include "game/ui/Label.h"
#include "game/ui/Settings.h"

namespace ui {

using engine::Clock;

void UITiledSprite::OnFill(MeshData& mesh) {
    auto* sprite = Sprite();
    auto texture = MainTexture();
    const Vec2 size = Size();
    if (!sprite || !texture || size.x == 0 || size.y == 0) return;
    const Rect uv = UsedAtlas()->TexCoords(sprite->inner);
    // The size of one tile as a fraction of the sprite: a tile of 50 units on a width of 200 gives
    // 0.25, so four columns. The lower limit of 0.01 keeps the loops to about 100 by 100 quads and
    // from standing still at 0.
    Vec2 tile = glm::abs(Vec2(uv.width * texture->width, uv.height * texture->height) / size) *
                (UsedAtlas()->pixelSize * PixelSizeFactor);
    if (tile.x < 0.01f || tile.y < 0.01f) {
        engine::LogWarning("The tiled sprite ({}) is too small.\nConsider using a bigger one.", GetObject().Path());
        tile = {0.01f, 0.01f};
    }
    for (float top = 0; top < 1; top += tile.y)
        for (float left = 0; left < 1; left += tile.x) {
            // With a tile of 0.4 the third column starts at 0.8 and has part 0.2 / 0.4 = 0.5.
            // Place and texture are cut by the same part, so the picture is not squeezed.
            const Vec2 part = glm::min((Vec2(1) - Vec2(left, top)) / tile, Vec2(1));  // the last ones are cut
            const float x0 = left * size.x, x1 = (left + tile.x * part.x) * size.x, y1 = -top * size.y,
                        y0 = -(top + tile.y * part.y) * size.y;
            const float u1 = uv.x + uv.width * part.x, v0 = uv.Top() - uv.height * part.y;
            mesh.AddCorners({Vec2(x1, y1), Vec2(x1, y0), Vec2(x0, y0), Vec2(x0, y1)},
                            {Vec2(u1, uv.Top()), Vec2(u1, v0), Vec2(uv.x, v0), Vec2(uv.x, uv.Top())}, color);
        }
}

void UITaperedSprite::SetTaperAmount(float amount) {
    if (std::exchange(taperAmount, amount) != amount) MarkAsChanged();
}

void UITaperedSprite::OnFill(MeshData& mesh) {
    UISprite::OnFill(mesh);
    UIBounds bounds;
    for (auto& vertex : mesh.verts) bounds.Encapsulate(Vec2(vertex));
    const Vec2 size = bounds.Size();
    if (mesh.IsEmpty() || size.y == 0) return;
    for (auto& vertex : mesh.verts) {
        // The top edge stays and the bottom moves most: at 100 wide and an amount of 0.5 each
        // lower corner goes in by 25, leaving 50. Stopping at the center keeps the sides from
        // crossing.
        const float shift = size.x * taperAmount * 0.5f * (bounds.max.y - vertex.y) / size.y,
                    center = bounds.Center().x;
        vertex.x = vertex.x > center ? std::max(vertex.x - shift, center) : std::min(vertex.x + shift, center);
    }
}

Handle<Material> UIRoundedRect::GetMaterial() {
    // Shared by all rounded rects without a material of their own, and kept once made.
    static Material* plain = new Material();
    return material ? material : Handle<Material>(plain);
}

void UIRoundedRect::OnFill(MeshData& mesh) {
    const Vec2 size = Size();
    const float r = cornerSize;
    // A fan around the middle of the outline.
    std::vector<Vec2> outline;
    const Vec2 corners[] = {{0, 0}, {size.x, 0}, {size.x, -size.y}, {0, -size.y}};
    for (int corner = 0; corner < 4; ++corner)
        for (int i = 0; i <= std::max(cornerSegments, 1); ++i) {
            // The arcs are centred on the element's own corners, so the shape reaches cornerSize
            // beyond each side. They run clockwise from the left of the upper left corner; at
            // least one segment avoids a division by zero.
            const float angle = glm::radians(-90 + 90 * (corner + static_cast<float>(i) / std::max(cornerSegments, 1)));
            outline.push_back(corners[corner] + r * Vec2(std::sin(angle), std::cos(angle)));
        }
    auto add = [&](Vec2 place) {
        mesh.verts.emplace_back(place, 0);
        mesh.colors.push_back(color);
        mesh.uvs.emplace_back(0, 0);
    };
    add({size.x / 2, -size.y / 2});
    for (Vec2 place : outline) add(place);
    auto& indices = mesh.GetIndices(0);
    const int count = static_cast<int>(outline.size());
    // Vertex 0 is the middle, so the outline starts at 1; the modulo joins its last point to its
    // first.
    for (int i = 0; i < count; ++i) indices.insert(indices.end(), {0, 1 + i, 1 + (i + 1) % count});
}

void UIDissolveModifier::SetProgress(float value) {
    progress = value;
    MarkAsChanged();
}

void UIDissolveModifier::Modify(MeshData& mesh) {
    const UIBounds bounds = BoundsOfMesh(mesh);
    if (dissolveWidth == 0) return;
    // With progress 0.5, a mesh 200 wide and dissolveWidth 20, alpha is 0 up to x = 100, half at
    // 110 and whole from 120 on.
    for (size_t i = 0; i < mesh.verts.size(); ++i)
        mesh.colors[i].a *= Clamp01((mesh.verts[i].x - progress * bounds.Size().x) / dissolveWidth);
}

void UICurveModifier::Modify(MeshData& mesh) {
    const UIBounds bounds = BoundsOfMesh(mesh);
    // Without a width of its own the arch spans the mesh: its ends stay and the middle rises by
    // height. With a width of 100 on a mesh of 200 the outer ends lie half a span outside and sink
    // by height.
    const float span = width > 1e-5f ? width : bounds.Size().x, start = bounds.Center().x - span / 2;
    if (span == 0) return;
    for (auto& vertex : mesh.verts)
        vertex = {vertex.x, vertex.y + std::sin((vertex.x - start) / span * 3.14159265f) * height, 0};
}

void UITaperModifier::Modify(MeshData& mesh) {
    const UIBounds bounds = BoundsOfMesh(mesh);
    const Vec2 size = bounds.Size();
    if (size.y == 0) return;
    for (auto& vertex : mesh.verts) {
        // Here height is a share of the width and no distance: 0.5 narrows the bottom edge to
        // half.
        const float shift = size.x * height / 2 / size.y * (bounds.max.y - vertex.y), center = bounds.Center().x;
        vertex.x = vertex.x > center ? std::max(vertex.x - shift, center) : std::min(vertex.x + shift, center);
    }
}

void UIShadowModifier::Modify(MeshData& mesh) {
    // The triangles must be listed before they are copied. The originals are kept apart because
    // every copy goes into the same index lists.
    mesh.AddTrisAutomatically();
    const size_t count = mesh.verts.size();
    std::vector<std::vector<int>> original(mesh.numSubmeshes);
    for (int i = 0; i < mesh.numSubmeshes; ++i) original[i] = mesh.GetIndices(i);
    auto addCopy = [&](const Color& copyColor, Vec2 offset) {  // below all that is there
        const int first = static_cast<int>(mesh.verts.size());
        for (size_t i = 0; i < count; ++i) {
            mesh.verts.push_back(mesh.verts[i] + Vec3(offset, 0));
            // The copy's alpha counts twice: 0.5 on an opaque mesh gives 0.25.
            mesh.colors.push_back(
                {copyColor.r, copyColor.g, copyColor.b, copyColor.a * copyColor.a * mesh.colors[i].a});
            mesh.uvs.push_back(mesh.uvs[i]);
        }
        for (int submesh = 0; submesh < mesh.numSubmeshes; ++submesh) {
            auto copy = original[submesh];
            for (int& index : copy) index += first;
            auto& indices = mesh.GetIndices(submesh);
            // What comes first in the list is drawn first, so each copy lies beneath the earlier
            // ones. The shadow is added last and ends up below the stroke.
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

void UIQuadAnimatorModifier::SetProgress(float value) {
    progress = value;
    MarkAsChanged();
}

void UIQuadAnimatorModifier::Modify(MeshData&) {
    // The mesh is left alone here; the work is done when bendModifier calls back. The callback
    // holds this, so the animator must live as long as it can be called.
    if (bendModifier) bendModifier->OnFill = [this](MeshData& mesh) { Animate(mesh); };
}

void UIQuadAnimatorModifier::Animate(MeshData& mesh) const {
    std::vector<Vec3> centers;
    for (size_t i = 0; i + 3 < mesh.verts.size(); i += 4)
        centers.push_back((mesh.verts[i] + mesh.verts[i + 1] + mesh.verts[i + 2] + mesh.verts[i + 3]) / 4.f);
    if (centers.empty()) return;
    const auto [low, high] = std::ranges::minmax(centers, {}, &Vec3::x);
    // Quads all at one x, or a single quad, would give a span of 0 to divide by.
    const float span = high.x > low.x ? high.x - low.x : 1;
    for (size_t q = 0; q < centers.size(); ++q) {
        // The multiplier shifts the time across the row: at -0.5 the rightmost quad runs half a
        // unit behind the leftmost.
        const float time = progress + progressXposMultiplier * (centers[q].x - low.x) / span;
        // A curve value of 0 puts the quad the full deltaMovement away, and 1 puts it in its
        // place.
        const Vec3 place = centers[q] + Vec3(deltaMovement * (1 - movementCurve.Evaluate(time)), 0);
        for (size_t i = q * 4; i < q * 4 + 4; ++i) {
            mesh.verts[i] = place + (mesh.verts[i] - centers[q]) * scaleCurve.Evaluate(time);
            mesh.colors[i].a = alphaCurve.Evaluate(time);
        }
    }
}

void UIGradient::Modify(MeshData& mesh) {
    const UIBounds bounds = BoundsOfMesh(mesh);
    const Vec2 size = bounds.Size();
    for (size_t i = 0; i < mesh.verts.size(); ++i) {
        // Measured from the lower left, hence the swapped colours below: color1 is at the top. The
        // colours replace those of the mesh, and the small minimum keeps a flat mesh from dividing
        // by zero.
        const Vec2 part = (Vec2(mesh.verts[i]) - bounds.min) / glm::max(size, Vec2(1e-6f));
        mesh.colors[i] = direction == GradientDirection::Horizontal ? engine::Mix(color1, color2, Clamp01(part.x))
                                                                    : engine::Mix(color2, color1, Clamp01(part.y));
    }
}

void UIContentFitter::Layout() {
    std::vector<std::pair<UIElement*, Vec3>> places;
    UIBounds bounds;
    for (auto* child : GetChildElements(All)) {
        // World places are noted before the element is resized and moved, because the children
        // move along with it; afterwards they are put back.
        places.emplace_back(child, child->GetTransform().Position());
        bounds.Encapsulate(child->GetRectInWorldPos());
    }
    if (places.empty()) bounds = {{0, 0}, {0, 0}};
    Element().SetNewSize(bounds.Size(), false);
    GetTransform().SetPosition({bounds.Center(), GetTransform().Position().z});
    for (auto& [child, place] : places) child->GetTransform().SetPosition(place);
}

int UIPickerPanel::Clamped(float index) const {
    if (snapSize <= 0) return 0;
    const float last = std::nearbyint(TotalContentSize.x / snapSize) - 1;
    // The lower limit is applied last, since an empty picker has last = -1 and must still give 0.
    // Five cells of 100 give 4.
    return static_cast<int>(std::max(std::min(index, last), 0.f));
}

void UIPickerPanel::SetSnapIndex(int index, bool animation) {
    currentSnapIndex = Clamped(static_cast<float>(index));
    snapOffsetTarget = IndexToOffset();
    // When animated, only the target is set; ScrollLogic moves there and reads the index anew from
    // the offset on the way.
    if (animation) return;
    SetActualScrollOffset({snapOffsetTarget, ActualScrollOffset().y});
    UpdateCellVisibility(false);
}

void UIPickerPanel::UpdateSnapIndex() {
    if (scrollAxis == ScrollAxis::Horizontal && snapSize > 0)
        currentSnapIndex = Clamped(std::floor(-ActualScrollOffset().x / snapSize));
}

void UIPickerPanel::OnPress(bool pressed) {
    // A press during a glide picks the cell now in the middle. It has to happen before the base
    // class takes the press, because at speed 0 ScrollLogic keeps the old target.
    if (pressed && glm::length(speed) > 0.01f) {
        UpdateSnapIndex();
        snapOffsetTarget = IndexToOffset();
    }
    UIListPanelBase::OnPress(pressed);
}

void UIPickerPanel::ScrollLogic(Vec2& next, Edge vertical, Edge horizontal) {
    const int before = currentSnapIndex;
    UIListPanelBase::ScrollLogic(next, vertical, horizontal);
    UpdateSnapIndex();
    if (std::abs(speed.x) < 10) {
        if (IsDragging()) {
            snapOffsetTarget = IndexToOffset();
        } else if (snapSize > 0) {
            // A glide that is dying out settles on the cell it has reached. At speed 0 the target
            // stays, which lets one from SetSnapIndex be reached.
            if (speed.x != 0) snapOffsetTarget = IndexToOffset();
            if (scrollAxis == ScrollAxis::Horizontal) {
                speed.x = 0;
                const float way = snapOffsetTarget - next.x;
                // Farther than 2% of the panel's width it covers a share of the rest, a sixth per
                // frame at snapSpeed 10 and 60 frames a second; nearer it lands exactly. The limit
                // of 1 prevents overshooting.
                next.x = std::abs(way) > 0.02f * Size().x
                             ? next.x + way * std::min(Clock::FrameTime() * static_cast<float>(snapSpeed), 1.f)
                             : snapOffsetTarget;
            }
        }
    }
    // Compared once per call, so cells skipped within one call are not told.
    if (currentSnapIndex != before) IndexChanged.Raise(currentSnapIndex);
}

void InputEmojiSanitizer::Sanitize() { Field().SetText(StripEmojis(Input())); }

bool InputDefaultOrEmptyValidator::IsValid() const { return !Input().empty() && Input() != Field().DefaultValue(); }

bool InputEmailValidator::IsValid() const { return Input().contains('@') && Input().contains('.'); }

// The object must carry a UILabel, which is used here and in SetText without a check.
std::string LabelText::Text() const { return GetObject().Get<UILabel>()->text; }

void LabelText::SetText(const std::string& text) { GetObject().Get<UILabel>()->SetText(text); }

}  // namespace ui
