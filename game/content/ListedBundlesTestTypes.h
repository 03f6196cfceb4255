#pragma once

#include <unistd.h>

#include "engine/assets/Bundle.h"
#include "engine/base/Files.h"
#include "engine/device/WebRequest.h"
#include "game/content/ListedBundles.h"

namespace content {

// A web site with bundles, and the service that lists them:
//
//     site.files = {{"new", ListedSite::Pack({{"Words.txt", "hello"}})}, {"rubbish", "rubbish"}};
//     site.List(game.Get<ManualAssetBundlesHandler>(), {{"Main", "new"}});
class ListedSite {
public:
    static constexpr auto Address = "https://news.garden";
    std::map<std::string, std::string> files;
    std::string publishedAt;

    // The file of each bundle. One without a file is not on the list.
    void List(ManualAssetBundlesHandler& bundles, const std::map<std::string, std::string>& names) {
        backend::AssetBundlesGetResult list{.Version = ++version, .AssetBundles{std::in_place}};
        for (auto& [id, name] : names)
            if (!name.empty())
                (*list.AssetBundles)[id] = {
                    .URL = fmt::format("{}/{}", Address, name), .Filename = name, .UpdatedAt = publishedAt};
        bundles.TakeOver(list);
    }
    static std::string Pack(const std::vector<std::pair<std::string, std::string>>& entries) {
        const std::string file = fmt::format("/tmp/listed-bundle-{}", getpid());
        engine::PackBundle(file, entries);
        auto bytes = engine::Files::Read(file).value();
        engine::Files::Delete(file);
        return bytes;
    }

private:
    int version = 0;
    const std::shared_ptr<void> served = engine::WebRequest::Serve(
        Address, [this](auto& question) { return engine::WebAnswer{.body = files[question.path.substr(1)]}; });
};

}  // namespace content
