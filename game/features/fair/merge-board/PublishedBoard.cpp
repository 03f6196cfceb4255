/*
 * Measures a fetched bundle against the game's own fair, then makes content of it and lays its
 * atlas over the game's. Check refuses by throwing the reason, and Read takes whatever bundle Open
 * yields, or else the content in the resources. Both read the bundle through FilesOf, while
 * ShowPictures keeps the one lasting state, the atlas that is replaced for now.
 */
#include "game/features/fair/merge-board/PublishedBoard.h"

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/scene/Scene.h"
#include "game/content/ListedBundles.h"
#include "game/ui/Sprite.h"

namespace features::merge_board {

using mergeboard::MergeContent;
using mergeboard::MergeFiles;

static MergeFiles FilesOf(engine::Bundle& bundle) {
    MergeFiles files = MergeFiles::Read([&](std::string_view path) { return bundle.ReadFile(path, ".json"); });
    files.MayBeNewer = true;
    return files;
}

// Takes the pieces in a chain and those beside it alike. As a set, the ids can be compared
// whatever their order or chain.
static std::set<std::string> IdsOf(const MergeContent& content) {
    std::set<std::string> ids;
    for (auto& [_, chain] : content.Pieces.Chains())
        for (auto* pieces : {&chain.Chain, &chain.Others})
            for (auto& piece : *pieces) ids.insert(piece.Id);
    return ids;
}

// The package has its own among its resources, and not as a bundle.
PublishedBoard::PublishedBoard(content::ManualAssetBundlesHandler& listed, content::AssetBundleDownloader& downloader)
    : UpdateableBundle(listed, downloader, MergeFiles::Bundle, "") {
    listed.CheckForDownloads();  // the list may have come before
}

void PublishedBoard::Check(engine::Bundle& bundle) const {
    const auto own = engine::Resources::Load<ui::UIAtlas>(MergeFiles::Atlas);
    const auto atlas = bundle.Load<ui::UIAtlas>(MergeFiles::Atlas);
    if (!atlas || !bundle.ReadFile(MergeFiles::Atlas, ".texture")) throw std::runtime_error("it has no pictures");
    std::set<std::string> pictures;
    for (auto& sprite : atlas->sprites) pictures.insert(sprite.name);
    // Pictures beyond the game's own are let through; one missing name is enough to refuse.
    for (auto& sprite : own->sprites)
        if (!pictures.contains(sprite.name)) throw std::runtime_error("it has no picture " + sprite.name);
    const MergeFiles files = FilesOf(bundle);
    const auto faults = MergeContent::Check(files, pictures);
    if (!faults.empty()) throw std::runtime_error(faults.front());
    // Equal both ways: a piece too many is refused just like one too few.
    if (IdsOf(MergeContent(files)) != IdsOf(MergeContent::FromResources()))
        throw std::runtime_error("it has other pieces than this game");
}

std::unique_ptr<MergeContent> PublishedBoard::Read() {
    auto own = std::make_unique<MergeContent>(MergeContent::FromResources());
    const auto bundle = Open();
    // Called without a bundle too, so that pictures shown from an earlier one are taken back.
    ShowPictures(bundle ? bundle->Load<ui::UIAtlas>(MergeFiles::Atlas) : nullptr);
    if (!bundle) return own;
    auto newest = std::make_unique<MergeContent>(FilesOf(*bundle));
    newest->LevelGuid = own->LevelGuid;  // the boards that players have stay theirs
    // Comes last, as FilesOf still reads from the bundle above.
    bundle->Unload(false);
    return newest;
}

// Null gives the game's own pictures back. The atlas is held only while another stands in for it,
// so the call from the destructor does nothing if none does.
void PublishedBoard::ShowPictures(Handle<ui::UIAtlas> newest) {
    if (!newest && !replaced) return;
    if (!replaced) replaced = engine::Resources::Load<ui::UIAtlas>(MergeFiles::Atlas);
    replaced->replacement = newest;
    if (newest)
        for (auto& page : newest->textures) page->comesAtOnce = true;  // as the game's own does
    // Hidden sprites count as well, or they would come back with what they drew before.
    for (auto* sprite : engine::Scene::FindAll<ui::UISprite>(engine::Inactive::Include))
        if (sprite->Atlas == replaced) sprite->MarkAsChanged();
    // Let go only now, as the loop above still compares with it.
    if (!newest) replaced = nullptr;
}

}  // namespace features::merge_board
