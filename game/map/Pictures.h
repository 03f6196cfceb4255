#pragma once

// The art of the map. Every thing is a picture that stands upright, faces the viewer and has its foot on the ground:
//
//     area Orchard atlas=Atlases/Orchard
//         floor Lawn 0,0,0 sprite=Lawn
//         piece Tree 120,0,-340 sprite=TreeApple
//
// The object is at the picture's foot, at height 0; how high a thing is belongs to its picture. What stands further
// forward is drawn later. An arch or a fence is cut into pieces, each with a foot of its own, so that people can pass.

#include "engine/assets/Bundle.h"
#include "engine/render/Renderer.h"
#include "game/map/Components.h"

namespace ui {
class UIAtlas;
}

namespace map {

// On the root of an area.
//
// Before the story opens it, it is overgrown and pale, and nothing in it can be chosen: its object "Locked" is there, and
// "Tended" is not.
class COMPONENT() MapArea : public Component {
public:
    FIELD() Handle<ui::UIAtlas> atlas;  // of all pictures below that name no other
    FIELD() std::string title;          // for the player: "The orchard"
    FIELD() bool isOpen = true;
    void SetOpen(bool open);
    // Its colours: of its own accord it is pale as long as it is closed. 1 is in full colour.
    void SetVividness(float to);
    Color Shade() const;

    // Further pictures of its bundle: icons, halos. They are read when they are needed.
    std::shared_ptr<engine::Bundle> bundle;
    Handle<engine::Texture> LoadPicture(std::string_view name) const {
        return bundle ? bundle->Load<engine::Texture>(name) : nullptr;
    }
    Handle<engine::Material> MaterialOf(const std::string& file);  // of a sprite that is on no page
    std::vector<std::string> FilesInUse() const;                   // of such sprites

private:
    float vividness = 1;
    std::map<std::string, engine::Material> ownMaterials;
};

// Flat things lie on the ground, below all that stands; overlays are above everything.
enum class MapZLayer { Upright = 0, Flat = 1, Overlay = 2 };
int GetSortingLayer(MapZLayer layer, bool isBackground);

class COMPONENT() MapProjectedImage : public engine::Renderer {
public:
    FIELD() std::string sprite;  // empty: its object's name
    FIELD() Handle<ui::UIAtlas> atlas;
    FIELD() Vec2 offset{0, 0};    // of the picture from its foot
    FIELD() float turn = 0;       // about its foot, degrees
    FIELD() bool facesUs = true;  // else it is turned as its object is, like a wheel
    FIELD() bool isMirrored = false;
    FIELD() MapZLayer zLayer = MapZLayer::Upright;
    FIELD() bool isBackground = false;  // of a wall or the whole floor: below all else
    FIELD() float shownPart = 1;        // from the left
    FIELD() float order = 0;            // drawn as though it stood so much further forward
    FIELD() Color tint;
    FIELD() float glow = 0;  // brighter by so much of itself
    void SetGlow(float to);
    Handle<engine::Material> effect;  // it is drawn with this, as long as there is one

    std::string File() const;  // empty if it is on a page
    const std::string& SpriteName() const { return sprite.empty() ? GetObject().name : sprite; }
    void SetSprite(std::string name);
    Rect PicturePlace() const;  // on the map's pictures, from its foot
    Rect SeenAt() const;        // the same, with its foot where it stands
    Handle<engine::Texture> Picture() const;
    std::vector<Vec2> Foot() const;  // what it takes up of the ground: x and z of the outline's corners; may be none
    bool IsOpaqueAt(Vec2 onPicture) const;  // a point of the map's pictures, see ClientGameSetup

    // Keeps its place in the order, whatever moves it.
    void Lock();
    void Unlock() { isLocked = false, place.reset(); }

    void Collect(std::vector<engine::Submesh>& submeshes) override;
    void FieldsChanged() override { isFilled = false; }

protected:
    void AfterLoad() override { isFilled = false; }

private:
    struct Place {
        unsigned version = 0;
        engine::Matrix toWorld{1};
    };
    void Sort();
    void Fill() const;
    void FillGlow() const;
    void AddQuad(engine::Mesh& to, engine::Pixel color) const;
    const ui::UIAtlas* UsedAtlas() const;

    // Made when they are first needed.
    mutable engine::Mesh mesh, glowing;
    mutable Rect picturePlace, textureArea;
    mutable Handle<engine::Material> material;
    mutable bool isFilled = false;

    std::optional<Place> place;
    bool isLocked = false;
};

// What is shown of a thing. What lies flat is its shadow, unless it has nothing else, as a carpet.
std::vector<MapProjectedImage*> BodyOf(const Object& object);
Rect SeenAt(const Object& object);  // where that is on the map's pictures; empty if there is nothing

bool IsBackground(const Object& object);  // a wallpaper, or a floor

Rect Around(const Rect& a, const Rect& b);  // both; the first one may be empty

// Puts what is drawn for the screen in front of the map, at a place of its pictures; a whole screen would be so wide there.
void PlaceInFront(Object& object, Vec2 onPicture, float screenWidth);

}  // namespace map
