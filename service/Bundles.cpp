#include "engine/base/Files.h"
#include "service/Service.h"

// The game's content that does not come with it: files beside the service's program, handed out from any byte on.

namespace service {

using engine::Files;
using engine::WebAnswer;
using engine::WebQuestion;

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
    service.OnPath("/bundles/", [](const WebQuestion& question) -> WebAnswer {
        const std::string path = question.path.substr(0, question.path.find('?')),
                          name = path.substr(path.rfind('/') + 1);
        const bool isPlain = !name.starts_with('.') && std::ranges::all_of(name, [](unsigned char c) {
            return std::isalnum(c) || c == '.' || c == '-' || c == '_';
        });
        if (name.empty() || !isPlain) return {404, {}, ""};
        for (const char* folder : {"/online/", "/bundles/"})
            if (const std::string file = Files::AssetFolder() + folder + name; Files::Exists(file))
                return HandOut(file, question.Header("Range"));
        return {404, {}, ""};
    });
}

}  // namespace service
