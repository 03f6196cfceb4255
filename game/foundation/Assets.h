#pragma once

// Data assets of which the game has one, and folders of them that are asked by name.
//
//     class ASSET("Match3Setup") Match3Setup : public DataAsset { … };      // the path of the one asset
//     SingletonAsset<Match3Setup>::Instance().hintDelay
//
//     ManagerWithMetaData<CatalogItem> items{"CatalogItemMetaData"};
//     if (auto coins = items.GetMetaData("Coins")) …

#include "engine/base/Asset.h"
#include "engine/types/Type.h"
#include "game/foundation/Names.h"

namespace foundation {

namespace detail {
engine::Asset* LoadAsset(const engine::Type& type, std::string_view path);
std::vector<engine::Asset*> LoadAssets(const engine::Type& type, std::string_view folder);
}  // namespace detail

template <class T> class SingletonAsset {
public:
    static T& Instance() {
        static Handle<T> instance;
        if (!instance) instance = dynamic_cast<T*>(detail::LoadAsset(TypeOf<T>, Path()));
        if (!instance) throw std::runtime_error(fmt::format("There is no asset '{}' for {}", Path(), TypeOf<T>.Name()));
        return *instance;
    }
    static std::string_view Path() {
        auto* mark = TypeOf<T>.Find("Asset");
        return mark ? mark->Text() : std::string_view();
    }
};

void TellMissingMetaData(std::string_view identifier, std::string_view folder);

template <class MetaData> class ManagerWithMetaData {
public:
    explicit ManagerWithMetaData(std::string folder) : folder(std::move(folder)) {
        for (auto* asset : detail::LoadAssets(TypeOf<MetaData>, this->folder))
            if (auto* one = dynamic_cast<MetaData*>(asset)) {
                std::erase_if(all, [&](auto& earlier) { return earlier->name == one->name; });
                all.emplace_back(one);
            }
    }

    int MetaDataCount() const { return static_cast<int>(all.size()); }
    const std::vector<Handle<MetaData>>& GetAllMetaData() const { return all; }
    template <class T> std::vector<Handle<T>> GetAllMetaDataOf() const {  // those of this class
        std::vector<Handle<T>> found;
        for (auto& one : all)
            if (auto* wanted = dynamic_cast<T*>(one.Get())) found.emplace_back(wanted);
        return found;
    }

    // None if it is of another class; also, with a line in the log, if there is none of that name.
    template <class T = MetaData> Handle<T> GetMetaData(std::string_view identifier) const {
        for (auto& one : all)
            if (one && one->name == identifier) return dynamic_cast<T*>(one.Get());
        TellMissingMetaData(identifier, folder);
        return nullptr;
    }

private:
    const std::string folder;
    std::vector<Handle<MetaData>> all;
};

// "Assets/[Settings]/Resources/Pets/PetDatabase.asset" is the resource "Pets/PetDatabase".
inline std::string_view AssetPathToResourcePath(std::string_view assetPath) {
    constexpr std::string_view folder = "Resources/";
    if (const size_t start = assetPath.find(folder); start != assetPath.npos)
        assetPath.remove_prefix(start + folder.size());
    const size_t dot = assetPath.rfind('.'), slash = assetPath.rfind('/');
    return dot != assetPath.npos && (slash == assetPath.npos || dot > slash) ? assetPath.substr(0, dot) : assetPath;
}

}  // namespace foundation
