#pragma once

// What was published of the fair after the game was built: orders, numbers and pictures. It is fetched by itself as soon as
// there is a fair for the player, and nobody waits for it.
//
//     if (published.ApplyChange()) content = nullptr;   // between two visits
//     if (!content) content = published.Read();
//
// Pieces lie on saved boards. So one that has others than the game changes nothing, as does one that can't be read.

#include "game/content/UpdateableBundle.h"
#include "game/mergeboard/Content.h"

namespace ui {
class UIAtlas;
}

namespace features::merge_board {

class PublishedBoard final : public content::UpdateableBundle {
public:
    PublishedBoard(content::ManualAssetBundlesHandler& listed, content::AssetBundleDownloader& downloader);
    ~PublishedBoard() override { ShowPictures(nullptr); }
    // The game's own if there is nothing newer. From now on its pictures are seen.
    std::unique_ptr<mergeboard::MergeContent> Read();

private:
    void Check(engine::Bundle& bundle) const override;
    void ShowPictures(Handle<ui::UIAtlas> newest);
    Handle<ui::UIAtlas> replaced;  // the game's own, which leads to the newest
};

}  // namespace features::merge_board
