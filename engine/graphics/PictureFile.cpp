/*
 * Keeps track of where pictures can be read again and when they were last expected, and queues
 * those that are away. ExpectPicture puts a picture into Texture::Arriving(), and IsPictureThere
 * moves it to the front because it is wanted now. The rest decides how far pictures are halved for
 * the device and lists what they take there.
 */
#include "engine/graphics/PictureFile.h"

#include "engine/assets/AssetSource.h"
#include "engine/assets/Bundle.h"
#include "engine/base/Clock.h"
#include "engine/base/FileView.h"
#include "engine/base/Files.h"
#include "engine/graphics/Device.h"

namespace engine {

// Pictures of the game's own folder are looked at where they lie, and so take no memory beside the device's.
PictureFile PictureFile::At(const std::string& path) {
    if (auto* bundle = dynamic_cast<Bundle*>(AssetSource::Reading()))
        return {.read = bundle->ReaderOf(path), .expectedAt = Clock::Time()};
    return {.view = FileView::Open(Files::AssetFolder() + "/resources/" + path), .expectedAt = Clock::Time()};
}

std::unordered_map<Texture*, PictureFile>& PictureFile::All() {
    // Never deleted, so that textures destroyed at the program's end can still look themselves up.
    static auto& all = *new std::unordered_map<Texture*, PictureFile>();
    return all;
}

PictureFile* PictureFile::Of(const Texture& texture) {
    auto found = All().find(const_cast<Texture*>(&texture));
    return found == All().end() ? nullptr : &found->second;
}

void ExpectPicture(Texture& texture) {
    auto* file = PictureFile::Of(texture);
    if (!file) return;
    file->expectedAt = Clock::Time();
    // The exchange must come last: it marks the picture as arriving only if it really gets queued,
    // and an earlier mark keeps it from being queued twice.
    if (!file->isAway || texture.comesAtOnce || std::exchange(texture.isArriving, true)) return;
    Texture::Arriving().emplace_back(texture);
}

void ExpectPictures(const std::vector<Handle<Texture>>& textures) {
    for (auto& texture : textures)
        if (texture) ExpectPicture(*texture);
}

bool IsPictureAway(const Texture& texture) {
    auto* file = PictureFile::Of(texture);
    return file && file->isAway;
}

// Far enough back that frame 0 does not count as having a hole.
static int lastHole = -100;  // frame

bool IsPictureThere(Texture& texture) {
    ExpectPicture(texture);
    // A picture that comes at once is not queued by ExpectPicture, so it counts as there even
    // while it is away.
    if (!texture.isArriving) return true;
    lastHole = Clock::FrameCount();
    auto& arriving = Texture::Arriving();
    const auto place = std::ranges::find(arriving, &texture, &Handle<Texture>::Get);
    // The others keep their order: a b c becomes c a b if c is wanted. The picture may be marked
    // as arriving and yet not be in the list.
    if (place != arriving.end()) std::rotate(arriving.begin(), place, place + 1);
    return false;
}

bool HasScreenHoles() {
    constexpr int undrawn = 2;  // frames between two pictures
    // A hole in frame 10 still counts in frame 12, so the answer does not flicker when frames go
    // undrawn.
    return std::abs(Clock::FrameCount() - lastHole) <= undrawn;
}

int TimesHalved(const Texture& texture) {
    constexpr int smallest = 64;        // such as icons, which stay as they are; so do letters
    constexpr float smallScreen = 440;  // pixels across: less than half of what our art is drawn for
    const Vec2 screen = Device::ScreenSize();
    // Width is measured as on a 9:16 screen: 1000 x 700 counts as about 394 across, and so as
    // small.
    const bool isSmall = std::min(screen.x, screen.y * 9 / 16) < smallScreen;
    int times = 0;
    // A small screen adds one halving to the skipped levels. With two allowed, a shorter side of
    // 300 is halved twice (150, 75), one of 200 only once, as 50 would be below the smallest.
    while (times < Texture::skippedLevels + isSmall && texture.IsPacked() &&
           std::min(texture.width, texture.height) >> (times + 1) >= smallest)
        ++times;
    return times;
}

std::string ListPictures() {
    constexpr float megabyte = 1 << 20, least = 0.5f;
    std::vector<std::pair<float, std::string>> all;
    const int64_t total = Texture::TotalBytes();
    int64_t others = total;  // they come from no such file
    for (auto& [texture, _] : PictureFile::All()) {
        const int64_t bytes = texture->BytesOnDevice();
        // Subtracted before the size is checked, so pictures too small for the list are not
        // counted among the others. The lines can therefore add up to less than the total.
        others -= bytes;
        if (const float size = static_cast<float>(bytes) / megabyte; size >= least)
            all.emplace_back(size, texture->name);
    }
    all.emplace_back(static_cast<float>(others) / megabyte, "(fonts, figures and surfaces to draw on)");
    std::ranges::sort(all, std::greater());
    std::string text;
    for (auto& [size, name] : all) text += fmt::format("{:5.1f} MB  {}\n", size, name);
    return text + fmt::format("{:5.1f} MB in all", static_cast<float>(total) / megabyte);
}

}  // namespace engine
