#include "game/content/AssetIdentifier.h"

#include "engine/base/StableHash.h"
#include "engine/base/Text.h"
#include "engine/base/Unicode.h"

namespace content {

bool AssetIdentifier::IsValid() const {
    return !id.empty() && std::ranges::none_of(tags, [](auto& tag) { return tag.empty(); });
}

int32_t AssetIdentifier::GetHashCode() const {
    auto hashOf = [](const std::string& text) { return StableHash(std::u16string_view(ToUtf16(text))); };
    int32_t hash = hashOf(id);
    for (auto& tag : tags) hash ^= hashOf(tag);
    return hash;
}

std::string AssetIdentifier::GetFilenameId() const {
    std::vector<std::u16string> sorted;
    for (auto& tag : tags) sorted.push_back(ToUtf16(tag));
    std::ranges::sort(sorted);
    std::string name = GetFilenameFriendlyName(id);
    for (auto& tag : sorted) name += "-" + GetFilenameFriendlyName(ToUtf8(tag));
    return name;
}

std::string GetFilenameFriendlyName(std::string_view name) {
    constexpr std::u16string_view connectors = u"_‿⁀⁔︳︴﹍﹎﹏＿";
    std::u16string units = ToUtf16(name);
    for (auto& unit : units)
        if (!connectors.contains(unit) && !engine::IsLetterOrDigit(unit) && !engine::IsCombining(unit)) unit = '_';
    return ToUtf8(units);
}

std::string_view DigestIn(std::string_view filename) {
    const size_t end = filename.rfind('.'), begin = end ? filename.rfind('.', end - 1) : filename.npos;
    if (end == filename.npos || begin == filename.npos || end - begin != 17) return "";
    const std::string_view digest = filename.substr(begin + 1, 16);
    return digest.find_first_not_of("0123456789abcdef") == digest.npos ? digest : "";
}

}  // namespace content
