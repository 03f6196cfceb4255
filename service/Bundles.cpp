#include "engine/base/DateTime.h"
#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "game/backend/LiveContent.h"
#include "service/Publish.h"
#include "service/Service.h"

// The game's content that does not come with it, handed out from any byte on: bundles, and pictures of what comes and goes. It
// lies beside the service's program, or was published later (Publish.h). Of that, some bundles are listed by name, for
// whoever knows them by that alone. A change needs another file name, since games keep what they have by it.

namespace service {

using namespace backend;
using engine::Files;
using engine::WebAnswer;
using engine::WebQuestion;

// The same files have the same number, on every service. Nothing for a game that has newer content of its own.
static AssetBundlesGetResult ListBundles(const Service& service, int64_t gameVersion) {
    AssetBundlesGetResult list;
    auto& listed = list.AssetBundles.emplace();
    std::string all;
    const std::string folder = service.contentFolder + "/";
    const auto text = Files::Read(folder + PublishedContent::file);
    auto published = JsonSerializer::Decode<PublishedContent>(text.value_or("{}")).value_or(PublishedContent());
    constexpr int firstThatPassesOver = 2;  // what it doesn't know; earlier games would lose whole files for it
    if (gameVersion > published.Version ||
        (gameVersion < firstThatPassesOver && published.Version >= firstThatPassesOver))
        published.Bundles.clear();
    for (auto& [id, file] : published.Bundles) {
        const auto written = engine::DateTime::FromUnix(static_cast<double>(Files::WrittenAt(folder + file)));
        all += fmt::format("{} {} ", file, Files::Length(folder + file));
        listed[id] = {.URL = service.address + "/bundles/" + file,
                      .Filename = file,
                      .UpdatedAt = written.Format("yyyy-MM-ddTHH:mm:ssZ")};
    }
    const std::string digest = engine::Md5(all);
    std::memcpy(&list.Version, digest.data(), sizeof list.Version);
    list.Version &= std::numeric_limits<int>::max();
    return list;
}

// Where the rest begins that is asked for; none if it is all.
static std::optional<int64_t> BeginOf(const std::string& range) {
    int64_t from = 0;
    if (!range.starts_with("bytes=") || !range.ends_with('-')) return std::nullopt;
    const auto [end, problem] = std::from_chars(range.data() + 6, range.data() + range.size(), from);
    return problem == std::errc() && from >= 0 ? std::optional(from) : std::nullopt;
}

static WebAnswer HandOut(const std::string& file, const WebQuestion& question) {
    const auto begin = BeginOf(question.Header("Range"));
    const int64_t from = begin.value_or(0), length = Files::Length(file);
    if (begin && from >= length) return {416, {{"Content-Range", fmt::format("bytes */{}", length)}}, ""};
    WebAnswer answer{begin ? 206 : 200, {}, ""};
    if (begin) answer.headers.emplace_back("Content-Range", fmt::format("bytes {}-{}/{}", from, length - 1, length));
    if (question.Header(takesFiles).empty())
        answer.body = Files::Read(file).value_or("").substr(static_cast<size_t>(from));
    else
        answer.headers.emplace_back(fileToSend, fmt::format("{} {}", from, file));
    return answer;
}

WebAnswer HandOut(const WebQuestion& question, const std::vector<std::string>& folders) {
    const std::string path = question.path.substr(0, question.path.find('?')), name = path.substr(path.rfind('/') + 1);
    const bool isPlain = !name.starts_with('.') && std::ranges::all_of(name, [](unsigned char c) {
        return std::isalnum(c) || c == '.' || c == '-' || c == '_';
    });
    if (name.empty() || !isPlain) return {404, {}, ""};
    for (const std::string& folder : folders)
        if (const std::string file = folder + "/" + name; Files::Exists(file)) return HandOut(file, question);
    return {404, {}, ""};
}

void AddBundles(Service& service) {
    service.On(AssetBundlesGet, [&](Asked& asked, const AssetBundlesGetParameters& wanted) {
        const AssetBundlesGetResult list = ListBundles(service, asked.context["versionCode"].Int());
        if (wanted.Version != list.Version) return list;
        asked.code = ReturnCode::NoErrorAlreadyLatestVersion;
        return AssetBundlesGetResult{.Version = list.Version};
    });
    service.OnPath("/bundles/", [&](const WebQuestion& question) {
        return HandOut(question,
                       {service.contentFolder, Files::AssetFolder() + "/fetched", Files::AssetFolder() + "/bundles"});
    });
    service.OnPath("/pictures/", [&](const WebQuestion& question) {
        return HandOut(question, {service.contentFolder, Files::AssetFolder() + "/pictures"});
    });
}

}  // namespace service
