#pragma once

// One look into the album, from a tap on its button to the way back. What has happened since the last look is played first:
// the bar fills, steps open, new photos turn over, and four of them become one. All of it is the player's already; who leaves
// in the middle sees the rest the next time.

#include "engine/graphics/Graphics.h"
#include "game/feature/FeatureBundle.h"
#include "game/feature/RewardGiver.h"
#include "game/features/fair/album/PhotoAlbumView.h"
#include "game/foundation/FiberRunner.h"
#include "game/views/Presentation.h"

namespace features::album {

class ClientPhotoAlbumFlow {
public:
    struct Services {
        PhotoAlbum& album;
        const FeatureBundle& assets;
        economy::InventoryService& inventory;
        const RewardGiver& rewards;
        views::IViewPresentation& views;
    };
    explicit ClientPhotoAlbumFlow(Services needs) : needs(needs) {}
    Routine<> Run();  // the bundle has arrived

private:
    using Page = PhotoAlbumView::Page;
    bool IsOpen() const { return view && !view->IsClosing() && needs.album.IsOn(); }
    Routine<> ShowPages();
    std::vector<Handle<Texture>> PicturesOfAllPages() const;
    Routine<Page> ShowRewards();
    Routine<Page> ShowCollection();
    Routine<> UntilHeHasRead();  // what the "i" says covers the page: nothing new comes below it

    const GroupPhotoDefinition& GroupToShow() const;
    void ShowPhotos();
    Routine<> RevealPhotos();
    void ShowStages();
    Routine<> FillBar();
    void EndBarAt(int film);
    Routine<> FeedBar(int film);
    Routine<> DropFilm(float delay);
    void LayBarBelow(Object& firstStep);
    void SetBar(float film, float fill);
    float FillFor(float film) const;
    Routine<> Claim(int step);
    void GoToNextGift();
    void ShowCollections();
    void ShowCollection(const GroupPhotoDefinition& one);
    void ShowGroupPhoto(const GroupPhotoDefinition& one);
    void ShowInCollection(PhotoAlbumPhotoDisplay& display, const GroupPhotoDefinition& one, const AlbumPhoto& photo);
    Routine<> ShowNewCollections();
    bool IsWhole(const GroupPhotoDefinition& one) const;
    bool HasBecomeOne(const GroupPhotoDefinition& one) const;  // and he has not seen that yet

    AlbumPhoto PhotoOf(const GroupPhotoDefinition& group, const std::string& id = {}) const;
    Handle<Texture> TextureOf(const std::string& id) const { return needs.assets.Load<Texture>("Photos/" + id); }
    void MagnifyWhenTapped(PhotoAlbumPhotoDisplay& display, const AlbumPhoto& photo);

    const Services needs;
    const FeatureLook<PhotoAlbumView> look{needs.assets, "Views/PhotoAlbumView"};
    const FeatureLook<StageDisplay> stageLook{needs.assets, "Widgets/StageDisplay"};
    const FeatureLook<views::AnimatedProgressBar> barLook{needs.assets, "Widgets/StagesProgressBar"};
    const FeatureLook<ui::UISprite> filmLook{needs.assets, "Widgets/FeedToken"};
    const FeatureLook<PhotoAlbumCollectionDisplay> collectionLook{needs.assets, "Widgets/CollectionDisplay"};
    const FeatureLook<PhotoAlbumCollectionDisplay> groupPhotoLook{needs.assets, "Widgets/GroupPhotoDisplay"};

    // Of the current look.
    Handle<PhotoAlbumView> view;
    const PhotoAlbumDefinition* album = nullptr;
    const GroupPhotoDefinition* group = nullptr;
    std::vector<PhotoAlbum::Stage> stages;
    std::vector<Handle<StageDisplay>> stageDisplays;
    Handle<views::AnimatedProgressBar> bar;
    float stageWidth = 0;
    bool canTap = false;
    struct Arriving {  // it waits until its turn
        int group;     // its place in the list
        Handle<PhotoAlbumPhotoDisplay> display;
        AlbumPhoto photo;
    };
    std::vector<Arriving> arriving;
    std::map<std::string, Handle<PhotoAlbumCollectionDisplay>> groupPhotos;  // on the page, by their group
    std::vector<On> taps;
    Fiber magnified;
    FiberRunner claims{};  // he may take the next gift while the first one flies
};

}  // namespace features::album
