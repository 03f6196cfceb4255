#include "game/match3/visual/PieceLooks.h"

#include "game/foundation/FiberAnimation.h"
#include "game/match3/Merging.h"

namespace match3 {

namespace {
constexpr std::array colorNames{"Red", "Green", "Blue", "Yellow", "Pink", "Purple", ""};
std::string NameOf(ColorType color) { return colorNames[static_cast<size_t>(color)]; }
}  // namespace

std::string VisualPieceSprite::SpriteName(const ui::UIAtlas& atlas, const Entity& piece) {
    if (auto* health = piece.GetComponent<Health>())
        if (auto name = piece.Id() + std::to_string(std::max(health->Hitpoints(), 1)); atlas.GetSprite(name))
            return name;
    return WholeSpriteName(atlas, piece);
}

std::string VisualPieceSprite::WholeSpriteName(const ui::UIAtlas& atlas, const Entity& piece) {
    const std::string& id = piece.Id();
    if (auto* colorable = piece.GetComponent<Colorable>())
        if (auto name = id + NameOf(colorable->Color()); atlas.GetSprite(name)) return name;
    if (atlas.GetSprite(id)) return id;
    for (int hitpoints = 9; hitpoints > 0; --hitpoints)
        if (auto name = id + std::to_string(hitpoints); atlas.GetSprite(name)) return name;
    return id;
}

Vec2 VisualPieceSprite::SizeInCells(const Entity& piece) {
    auto* element = piece.GetComponent<CellElement>();
    return element ? Vec2(element->Size.x, element->Size.y) : Vec2(1);
}

void VisualPieceSprite::OnCreated(Identifiable& identifiable) {
    const Entity& piece = *identifiable.entity;
    // What else is on its object may have given it another picture meanwhile.
    auto fit = [this, &piece, named = std::string()]() mutable {
        if (auto name = SpriteName(*sprite->Atlas, piece); name != named) sprite->SetSprite(named = name);
        const Vec2 size = SizeInCells(piece);
        sprite->SetSize(size * cellSize);
        // A large piece stands in its lower left cell.
        sprite->GetTransform().SetLocalPosition({(size - 1.0f) * cellSize / 2.0f, 0});
    };
    fit();
    React(identifiable.entity->Deserialized, fit);  // the level may make it larger
    if (auto* health = piece.GetComponent<Health>())
        React(health->HealthChanged, [this, &piece] {  // of several hits each shows what it has left
            Run([this, name = SpriteName(*sprite->Atlas, piece)] { sprite->SetSprite(name); });
        });
    if (auto* colorable = piece.GetComponent<Colorable>()) {
        Follow(colorable->ColorChanged, [this, &piece] { Show(piece); });
        React(colorable->ColorChangedInstant, [this, &piece] { Show(piece); });
    }
    if (auto* colorer = piece.GetComponent<HittableColorer>())
        Follow(colorer->Colored, [this, &piece] { Show(piece); });
}

void VisualPieceSprite::Show(const Entity& piece) { sprite->SetSprite(SpriteName(*sprite->Atlas, piece)); }

VisualNormalPiece* VisualNormalPiece::Of(const Entity& piece) {
    const Entity* twin = EntityReference::Of(piece);
    const auto* look = twin ? twin->GetComponent<Renderable>() : nullptr;
    return look && look->SceneObject ? look->SceneObject->FindBelow<VisualNormalPiece>(Inactive::Include) : nullptr;
}

void VisualNormalPiece::OnCreated(Colorable& newColorable, Matchable& matchable) {
    colorable = &newColorable;
    oldColor.reset();
    hidesSign.reset();
    // Power and direction are read when playback comes to the change.
    Follow(colorable->ColorChanged, [this] { UpdateInstantly(); });
    Follow(matchable.GroupSizeChanged, [this] { UpdateInstantly(); });
    UpdateInstantly();
}

void VisualNormalPiece::UpdateInstantly() {
    const auto old = oldColor.lock();
    SetColorInstantly(old ? *old : CurrentColor());
}

void VisualNormalPiece::SetColorInstantly(ColorType color) {
    auto* info = setup ? setup->GetPieceInfo(color) : nullptr;
    if (!nakedIcon || !info) return;
    // One that the paint has not reached yet doesn't look like a part of its new group.
    const bool isInGroup = color == CurrentColor() && hidesSign.expired();
    auto* merge = isInGroup ? colorable->entity->GetComponent<ClusterMergeInfo>() : nullptr;
    const std::string& power = merge ? setup->GetPowerIcon(merge->groupMergeType, merge->directionType) : std::string();
    auto* matchable = power.empty() ? colorable->entity->GetComponent<Matchable>() : nullptr;
    nakedIcon->SetSprite(setup->GetSprite(*info, matchable ? matchable->GroupSize() : 0));
    if (!power.empty()) {
        mergeIcon->SetSprite(power);
        mergeIcon->SetColor(VisualNormalPiecesSetup::SignColor(*info));
    }
    ShowSign(!power.empty());
}

// One that comes up during play springs up.
void VisualNormalPiece::ShowSign(bool shown) {
    Object& sign = mergeIcon->GetObject();
    if (shown == sign.IsActive()) return;
    sign.SetActive(shown);
    growing.Terminate();
    sign.transform.SetLocalScale(IsFirstFrame() ? 1 : 0);
    if (!shown || IsFirstFrame()) return;
    static const Curve curve({{0, 0, 12, 12}, {0.14f, 1.2f, 0, 0}, {0.24f, 1, 0, 0}});
    growing.Start(FiberAnimation::ScaleTransform(&sign, Vec3(0), Vec3(1), curve, 0));
}

const VisualNormalPiecesSetup::PieceInfo* VisualNormalPiecesSetup::GetPieceInfo(ColorType color) const {
    const auto found = std::ranges::find(pieces, color, &PieceInfo::colorType);
    return found == pieces.end() ? nullptr : &*found;
}

const std::string& VisualNormalPiecesSetup::GetSprite(const PieceInfo& piece, int groupSize) const {
    const auto fits = std::ranges::find_if(groupSizes, [=](int size) { return groupSize >= size; });
    const auto index = static_cast<size_t>(fits - groupSizes.begin());
    return index < piece.groupSprites.size() ? piece.groupSprites[index] : piece.sprite;
}

Color VisualNormalPiecesSetup::SignColor(const PieceInfo& piece) {
    const auto& [r, g, b, a] = piece.color;
    const float grey = 0.3f * r + 0.59f * g + 0.11f * b;
    const auto shown = [&](float part) { return std::lerp(grey, part, piece.saturation) * piece.colorBoost; };
    return {shown(r), shown(g), shown(b), a};
}

const std::string& VisualNormalPiecesSetup::GetPowerIcon(const EntityType& type, DirectionType direction) const {
    static const std::string none;
    const auto suits = IsHorizontal(direction) ? OverlayDirection::Horizontal : OverlayDirection::Vertical;
    for (auto& overlay : mergeIcons)
        if (overlay.type == type.id && (overlay.direction == OverlayDirection::Any || overlay.direction == suits))
            return overlay.sprite;
    return none;
}

void VisualHealth::OnCreated(Health& health) {
    Show(health.Hitpoints());
    React(health.HealthChanged,
          [this](Health& changed) { Run([this, hitpoints = changed.Hitpoints()] { Show(hitpoints); }); });
}

void VisualHealth::Show(int hitpoints) {
    for (int i = 0; i < static_cast<int>(pivots.size()); ++i)
        pivots[static_cast<size_t>(i)]->SetActive((showOnePivot ? i == hitpoints - 1 : i < hitpoints) != inverse);
}

void VisualRotatable::OnCreated(Rotatable& rotatable) {
    const auto turn = [this, &rotatable] {
        const int direction = static_cast<int>(rotatable.Direction());
        const auto own = overrideDirections.find(std::string(TypeOf<DirectionType>.NameOf(direction)));
        const float angle = own == overrideDirections.end() ? 90.0f * static_cast<float>(direction) : own->second;
        pivot->transform.SetLocalAngles({0, 0, angle});
    };
    turn();
    Follow(rotatable.DirectionChanged, [turn, matchable = rotatable.entity->GetComponent<Matchable>()] {
        if (!matchable || !matchable->IsMerging) turn();  // else it is just vanishing in another
    });
}

void VisualEdgeBlocker::OnCreated(EdgeBlocker& blocker) {
    const auto show = [this, &blocker] {
        const std::array edges{Bottom, Left, Top, Right};
        for (int i = 0; i < std::ssize(edges); ++i)
            edges[static_cast<size_t>(i)]->SetActive(i == blocker.OccupiedEdge());
    };
    show();
    Follow(blocker.EdgeChanged, show);
}

void VisualHasElementsUnderneath::OnCreated(CellElement& element) {
    const auto show = [this, &element] {
        const bool something = HasElementsUnderneath(element);
        for (auto& object : shownWhenNoneUnderneath) object->SetActive(!something);
        for (auto& object : shownWhenSomethingUnderneath) object->SetActive(something);
    };
    show();
    Follow(element.CellChanged, show);
}

bool VisualHasElementsUnderneath::HasElementsUnderneath(const CellElement& element) {
    auto* layer = element.entity->GetComponent<CellLayer>();
    if (!element.Cell() || !layer) return false;
    return std::ranges::any_of(element.Cell()->Elements(), [&](const CellElement* other) {
        auto* otherLayer = other->entity->GetComponent<CellLayer>();
        return otherLayer && otherLayer->Layer < layer->Layer;
    });
}

}  // namespace match3
