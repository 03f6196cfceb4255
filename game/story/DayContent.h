#pragma once

// Pictures and sounds of the story, and the figures of those who speak in it. What only one day shows lies in that day's
// bundle, at the path that it would have in the game's resources; so it also reaches games that were installed before:
//
//     assets/bundles/Story_Main_07/Story/Tasks/Castle.svg      the picture of a task
//     assets/bundles/Story_Main_07/Skeletons/Ada.skeleton      who speaks: {"Name": "Ada", "skeleton": "Skeletons/Ada"}
//     assets/bundles/Story_Main_07/Audio/Drawbridge.ogg        "Sound sound=Drawbridge"
//
// Whoever stays for more than a day has a bundle of his own, and is asked for by its name: "skeleton": "Ada".
//
//     if (auto picture = days.Load<engine::Texture>({"Main", 7}, "Story/Tasks/Castle")) …

#include "game/content/VistelAssetLoader.h"
#include "game/story/Tasks.h"

namespace content {
class DownloadRequestFactory;
class ExistenceQuerier;
}  // namespace content
namespace engine {
class Bundle;
}

namespace story {

// The day's own comes first, then what has a bundle, last what the game has. `open` answers none for what is not there.
using OpenBundle = std::function<std::shared_ptr<engine::Bundle>(const std::string& id)>;
Handle<engine::Asset> FindContent(const Type& type, const std::string& name, engine::Bundle* day,
                                  const OpenBundle& open);

class DayContent {
public:
    DayContent(content::IVistelAssetLoader& assets, content::DownloadRequestFactory& requests,
               content::ExistenceQuerier& existence)
        : assets(assets), requests(requests), existence(existence) {}

    // At once, of what is on the device; else none.
    template <class T> Handle<T> Load(const StorylineChapter& day, const std::string& name) {
        return dynamic_cast<T*>(Load(TypeOf<T>, day, name).Get());
    }
    template <class T> Handle<T> LoadOwn(const StorylineChapter& day, const std::string& name) {  // only of its bundle
        return dynamic_cast<T*>(LoadOwn(TypeOf<T>, day, name).Get());
    }
    void Close();  // newer content is coming

private:
    Handle<engine::Asset> Load(const Type& type, const StorylineChapter& day, const std::string& name);
    Handle<engine::Asset> LoadOwn(const Type& type, const StorylineChapter& day, const std::string& name);
    engine::Bundle* BundleOf(const StorylineChapter& day);
    std::shared_ptr<engine::Bundle> Open(const std::string& id) const;
    content::IVistelAssetLoader& assets;
    content::DownloadRequestFactory& requests;
    content::ExistenceQuerier& existence;
    StorylineChapter opened;  // stays open until another one is asked for
    std::shared_ptr<engine::Bundle> bundle;
};

}  // namespace story
