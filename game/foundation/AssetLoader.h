#pragma once

// One asset out of a bundle, by its path inside: an asset, or a component of a template, also by its interface.
//
//     auto& view = AssetLoader::GetAssetImplementingType<IShopView>(*bundle, "Views/ShopView.prefab");
//     auto icon = co_await AssetLoader::GetAssetAsync<Texture>(bundle, "Icons/Coin.png");
//
// What is missing throws. `change` may alter a loaded template before it is used.

#include "engine/assets/Bundle.h"
#include "engine/scene/Template.h"
#include "game/foundation/Routine.h"

namespace foundation::AssetLoader {

using Change = std::function<void(Object&)>;

namespace detail {
std::string NameOf(std::string_view subPathWithExtension);
Asset& Given(Asset* asset, const std::string& name);
[[noreturn]] void ThrowNoImplementation(const Type& wanted, bool byTemplate);

template <class T> constexpr bool isComponent = std::is_base_of_v<Component, T>;
template <class T> using Loaded = std::conditional_t<isComponent<T>, Template, T>;

template <class T> Handle<T> Take(Asset* asset, const std::string& name, const Change& change) {
    Given(asset, name);
    if constexpr (std::is_same_v<Loaded<T>, Template>) {
        Object& root = dynamic_cast<Template&>(*asset).Root();
        if (change) change(root);
        if constexpr (isComponent<T>) return root.Get<T>();
    }
    return dynamic_cast<T*>(asset);
}

template <class T> Handle<T> TakeImplementing(Asset* asset, const std::string& name, const Change& change) {
    Given(asset, name);
    auto* const loaded = dynamic_cast<Template*>(asset);
    if (loaded) {
        if (change) change(loaded->Root());
        if (auto* found = loaded->Root().Get<T>()) return found;
    } else if (auto* found = dynamic_cast<T*>(asset)) {
        return found;
    }
    ThrowNoImplementation(TypeOf<T>, loaded);
}
}  // namespace detail

// A template without the wanted component gives none.
template <class T>
Handle<T> GetAsset(Bundle& bundle, std::string_view subPathWithExtension, const Change& change = {}) {
    const std::string name = detail::NameOf(subPathWithExtension);
    return detail::Take<T>(bundle.Load<detail::Loaded<T>>(name).Get(), name, change);
}

// The asset itself or the first of its components that is a T.
template <class T>
Handle<T> GetAssetImplementingType(Bundle& bundle, std::string_view subPathWithExtension, const Change& change = {}) {
    const std::string name = detail::NameOf(subPathWithExtension);
    return detail::TakeImplementing<T>(bundle.Load<Asset>(name).Get(), name, change);
}

// The same without stopping the game meanwhile.
template <class T>
Routine<Handle<T>> GetAssetAsync(std::shared_ptr<Bundle> bundle, std::string subPathWithExtension, Change change = {}) {
    const std::string name = detail::NameOf(subPathWithExtension);
    auto request = bundle->LoadAsync<detail::Loaded<T>>(name);
    co_await request;
    co_return detail::Take<T>(request->template Get<Asset>().Get(), name, change);
}
template <class T>
Routine<Handle<T>> GetAssetImplementingTypeAsync(std::shared_ptr<Bundle> bundle, std::string subPathWithExtension,
                                                 Change change = {}) {
    const std::string name = detail::NameOf(subPathWithExtension);
    auto request = bundle->LoadAsync<Asset>(name);
    co_await request;
    co_return detail::TakeImplementing<T>(request->template Get<Asset>().Get(), name, change);
}

}  // namespace foundation::AssetLoader
