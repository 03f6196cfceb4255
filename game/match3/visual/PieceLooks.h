#pragma once

// What a piece looks like. Its object is Board/Pieces/<id>; a piece without one of its own uses Board/Pieces/Plain,
// which shows the picture named after its id, colour and hit points.

#include "game/match3/Gravity.h"
#include "game/match3/Pieces.h"
#include "game/match3/visual/VisualWorld.h"
#include "game/ui/Sprite.h"

namespace match3 {

// The first picture of the atlas that fits: "Rock2", "PaintBucketRed", "Box".
class COMPONENT() VisualPieceSprite : public VisualComponent<Identifiable> {
public:
    FIELD() Handle<ui::UISprite> sprite;

    static std::string SpriteName(const ui::UIAtlas& atlas, const Entity& piece);
    static std::string WholeSpriteName(const ui::UIAtlas& atlas, const Entity& piece);  // whatever has hit it
    static Vec2 SizeInCells(const Entity& piece);

protected:
    void OnCreated(Identifiable& identifiable) override;

private:
    void Show(const Entity& piece);
};

class VisualNormalPiecesSetup;

// A normal piece, with a sign of the power that a tap on its cluster would make.
class COMPONENT() VisualNormalPiece : public VisualComponent<Colorable, Matchable> {
public:
    FIELD() Handle<ui::UISprite> nakedIcon;
    FIELD() Handle<ui::UISprite> mergeIcon;
    FIELD() Handle<VisualNormalPiecesSetup> setup;

    static VisualNormalPiece* Of(const Entity& piece);  // of the rules; none once it is no longer shown
    ColorType CurrentColor() const { return colorable ? colorable->Color() : ColorType::Random; }
    void SetColorInstantly(ColorType color);
    void UpdateInstantly();
    // Shown while that is there: the rules have coloured the piece already.
    void KeepColor(const std::shared_ptr<const ColorType>& old) { oldColor = old; }
    // As long as that is there: its new group has not come together yet.
    void HideSign(const std::shared_ptr<const void>& whileThere) { hidesSign = whileThere; }

protected:
    void OnCreated(Colorable& colorable, Matchable& matchable) override;

private:
    void ShowSign(bool shown);
    Colorable* colorable = nullptr;
    std::weak_ptr<const ColorType> oldColor;
    std::weak_ptr<const void> hidesSign;
    Fiber growing;  // the sign
};

class ASSET() VisualNormalPiecesSetup : public engine::DataAsset {
public:
    enum class OverlayDirection { Any, Horizontal, Vertical };
    struct PieceInfo {
        FIELD() ColorType colorType = ColorType::Red;
        FIELD() std::string sprite;
        FIELD() Color color{0.5f, 0.5f, 0.5f, 1};       // of the sign
        FIELD() float colorBoost = 1;                   // makes that brighter
        FIELD() float saturation = 1;                   // 0: grey
        FIELD() std::vector<std::string> groupSprites;  // in place of the sprite, for each of groupSizes
    };
    struct PowerOverlay {
        FIELD() std::string type;  // the piece that would be made
        FIELD() OverlayDirection direction = OverlayDirection::Any;
        FIELD() std::string sprite;
    };
    FIELD() std::vector<PieceInfo> pieces;
    FIELD() std::vector<PowerOverlay> mergeIcons;
    FIELD() std::vector<int> groupSizes;  // from so many in a group on; the largest first

    const PieceInfo* GetPieceInfo(ColorType color) const;
    const std::string& GetSprite(const PieceInfo& piece, int groupSize) const;
    static Color SignColor(const PieceInfo& piece);
    const std::string& GetPowerIcon(const EntityType& type, DirectionType direction) const;  // empty: none
};

// Turns the piece with its direction.
class COMPONENT() VisualRotatable : public VisualComponent<Rotatable> {
public:
    FIELD() Handle<Object> pivot;
    FIELD() std::map<std::string, float> overrideDirections;  // {"Up": 45}; else a quarter turn for each

protected:
    void OnCreated(Rotatable& rotatable) override;
};

// A fence stands at one edge of its cell.
class COMPONENT() VisualEdgeBlocker : public VisualComponent<EdgeBlocker> {
public:
    FIELD() Handle<Object> Bottom;
    FIELD() Handle<Object> Left;
    FIELD() Handle<Object> Top;
    FIELD() Handle<Object> Right;

protected:
    void OnCreated(EdgeBlocker& blocker) override;
};

// As many sub-objects as the piece has hit points; or only the one that stands for them.
class COMPONENT() VisualHealth : public VisualComponent<Health> {
public:
    FIELD() std::vector<Handle<Object>> pivots;
    FIELD() bool showOnePivot = false;
    FIELD() bool inverse = false;

protected:
    void OnCreated(Health& health) override;

private:
    void Show(int hitpoints);
};

// Sub-objects that start the same way whenever the object is used again.
class COMPONENT() VisualInitialObjectState : public VisualComponentBase {
public:
    FIELD() std::vector<Handle<Object>> activeObjects;
    FIELD() std::vector<Handle<Object>> deactiveObjects;

protected:
    void Create(Entity&) override {
        for (auto& object : activeObjects) object->SetActive(true);
        for (auto& object : deactiveObjects) object->SetActive(false);
    }
};

// Shows by which sub-objects whether another element lies below in the same cell.
class COMPONENT() VisualHasElementsUnderneath : public VisualComponent<CellElement> {
public:
    FIELD() std::vector<Handle<Object>> shownWhenNoneUnderneath;
    FIELD() std::vector<Handle<Object>> shownWhenSomethingUnderneath;

    static bool HasElementsUnderneath(const CellElement& element);

protected:
    void OnCreated(CellElement& element) override;
};

}  // namespace match3
