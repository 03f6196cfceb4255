#include "engine/base/DateTime.h"
#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "game/backend/LiveContent.h"
#include "service/Service.h"

// The game's content that does not come with it: files beside the service's program, handed out from any byte on. Those in
// the folder "online" are listed by their names, for whoever knows a bundle by that alone: "Texts.0123456789abcdef.assetbundle"
// is "Texts". A change needs another file name, since games keep what they have by it.

namespace service {

using namespace backend;
using engine::Files;
using engine::WebAnswer;
using engine::WebQuestion;

static std::string FolderOfListed() { return Files::AssetFolder() + "/online"; }

// The same files have the same number, on every service.
static AssetBundlesGetResult ListBundles(const std::string& address) {
    AssetBundlesGetResult list;
    std::string all;
    for (auto& file : Files::List(FolderOfListed())) {
        const std::string path = FolderOfListed() + "/" + file;
        const auto written = engine::DateTime::FromUnix(static_cast<double>(Files::WrittenAt(path)));
        all += fmt::format("{} {} ", file, Files::Length(path));
        list.AssetBundles[file.substr(0, file.find('.'))] = {
            .URL = address + "/bundles/" + file, .Filename = file, .UpdatedAt = written.Format("yyyy-MM-ddTHH:mm:ssZ")};
    }
    const std::string digest = engine::Md5(all);
    std::memcpy(&list.Version, digest.data(), sizeof list.Version);
    list.Version &= std::numeric_limits<int>::max();
    return list;
}

static WebAnswer HandOut(const std::string& file, const std::string& range) {
    auto bytes = Files::Read(file);
    if (!bytes) return {404, {}, ""};
    size_t from = 0;
    if (!range.starts_with("bytes=") || !range.ends_with('-')) return {200, {}, std::move(*bytes)};
    const char* first = range.data() + 6;
    if (std::from_chars(first, range.data() + range.size(), from).ec != std::errc())
        return {200, {}, std::move(*bytes)};
    if (from >= bytes->size()) return {416, {{"Content-Range", fmt::format("bytes */{}", bytes->size())}}, ""};
    return {206,
            {{"Content-Range", fmt::format("bytes {}-{}/{}", from, bytes->size() - 1, bytes->size())}},
            bytes->substr(from)};
}

void AddBundles(Service& service) {
    service.On(AssetBundlesGet, [&](Asked& asked, const AssetBundlesGetParameters& wanted) {
        const AssetBundlesGetResult list = ListBundles(service.address);
        if (wanted.Version != list.Version) return list;
        asked.code = ReturnCode::NoErrorAlreadyLatestVersion;
        return AssetBundlesGetResult{.Version = list.Version};
    });
    service.OnPath("/bundles/", [](const WebQuestion& question) -> WebAnswer {
        const std::string path = question.path.substr(0, question.path.find('?')),
                          name = path.substr(path.rfind('/') + 1);
        const bool isPlain = !name.starts_with('.') && std::ranges::all_of(name, [](unsigned char c) {
            return std::isalnum(c) || c == '.' || c == '-' || c == '_';
        });
        if (name.empty() || !isPlain) return {404, {}, ""};
        for (const std::string& folder :
             {FolderOfListed(), Files::AssetFolder() + "/fetched", Files::AssetFolder() + "/bundles"})
            if (const std::string file = folder + "/" + name; Files::Exists(file))
                return HandOut(file, question.Header("Range"));
        return {404, {}, ""};
    });
}

}  // namespace service
