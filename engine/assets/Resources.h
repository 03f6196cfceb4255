#pragma once

// What the team authored, by its path below assets/resources without extension; letter case does not count.
//
//     Handle<Texture> leaf = Resources::Load<Texture>("Effects/Leaf");            // one shared object; none if missing
//     for (auto& effect : Resources::LoadAll<Template>("Effects")) …              // by name
//     Handle<PieceLooks> looks = Resources::Load<PieceLooks>("VisualNormalPiecesSetup");   // a data asset of our own
//     auto garden = Resources::LoadAsync<Texture>("Backgrounds/Garden");          // see AssetRequest
//
// A data asset is a class with the mark ASSET() and FIELD members, written as JSON: {"class": "PieceLooks", …}.

#include "engine/base/Asset.h"
#include "engine/types/Type.h"

namespace engine {

class AssetRequest;

class TextAsset : public Asset {
public:
    std::string text;
};

class Resources {
public:
    template <class T> static Handle<T> Load(std::string_view path) { return dynamic_cast<T*>(Load(TypeOf<T>, path)); }
    template <class T> static std::vector<Handle<T>> LoadAll(std::string_view folder) {
        std::vector<Handle<T>> all;
        for (auto& path : List(folder))
            if (auto asset = Load<T>(path)) all.push_back(asset);
        return all;
    }
    template <class T> static std::shared_ptr<AssetRequest> LoadAsync(std::string path) {
        return LoadAsync(TypeOf<T>, std::move(path));
    }
    static Asset* Load(const Type& type, std::string_view path);
    static std::shared_ptr<AssetRequest> LoadAsync(const Type& type, std::string path);
    static std::vector<std::string> List(std::string_view folder);  // paths without extension, sorted, also below it
    static std::optional<std::string> ReadFile(std::string_view path, std::string_view extension);

    static std::vector<Asset*> Loaded(const Type& type);  // what has been read and is still there

    static void Unload(Asset& asset);  // all handles read none
    static int UnloadUnused();         // those without a handle, of bundles too; gives their number

    static void Reset();  // forgets everything loaded, and looks at the folder anew
};

}  // namespace engine
