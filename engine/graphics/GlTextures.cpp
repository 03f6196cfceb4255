/*
 * Keeps textures on the device in step with their pixels in memory. Drawing asks Prepare for an
 * id, and Update first hands over the changed rows. Textures marked as arriving are brought by
 * BeginFrame instead: whole, one at a time on another thread with a second context, or in pieces
 * on this one. BeginFrame also drops pictures from files that have not been drawn for a while. A
 * texture is new to this device if its deviceGeneration differs; changedFrom and changedTo bound
 * the rows still to hand over.
 */
#include "engine/graphics/GlTextures.h"

#include <malloc.h>

#include "engine/base/Clock.h"
#include "engine/base/FileView.h"
#include "engine/graphics/PictureFile.h"
#include "engine/input/Input.h"

namespace engine {

namespace {

void SetFilters() {
    // No smaller levels are supplied, and the default filter would need them.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
}

void SetWrap(bool repeats) {
    const GLint wrap = repeats ? GL_REPEAT : GL_CLAMP_TO_EDGE;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap);
}

// Some rows of the halved picture: each pixel is the mean of those that it stands for.
std::vector<Pixel> Halved(const Pixel* pixels, int fullWidth, int from, int to, int level) {
    // At level 1 a step is 2: four pixels of 10, 20, 30 and 41 sum up to 101, and 101 >> 2 gives
    // 25. A width of 5 becomes 2, and the last column is dropped.
    const int step = 1 << level, width = fullWidth >> level;
    std::vector<Pixel> halved;
    halved.reserve(static_cast<size_t>(width) * std::max(to - from, 0));
    for (int y = from; y < to; ++y) {
        for (int x = 0; x < width; ++x) {
            std::array<int, 4> sum{};
            for (int i = 0; i < step * step; ++i) {
                const Pixel& p = pixels[(y * step + i / step) * fullWidth + x * step + i % step];
                sum = {sum[0] + p.b, sum[1] + p.g, sum[2] + p.r, sum[3] + p.a};
            }
            auto mean = [&](int part) { return static_cast<uint8_t>(sum[part] >> 2 * level); };
            halved.push_back({mean(0), mean(1), mean(2), mean(3)});
        }
    }
    return halved;
}

void UpdateHalved(const Texture& texture, int rows, int level) {
    const int step = 1 << level, from = texture.changedFrom >> level;
    // Every halved row that a changed one touches is built anew: rows 3 to 6 at level 1 give from
    // 1 and to 4. An odd last row is cut off by the height.
    const int to = std::min((texture.changedFrom + rows + step - 1) >> level, texture.height >> level);
    const auto halved = Halved(texture.Row(0), texture.width, from, to, level);
    if (!halved.empty())
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, from, texture.width >> level, to - from, GL_BGRA_EXT, GL_UNSIGNED_BYTE,
                        halved.data());
}

}  // namespace

static int count = 0;  // of the devices that there have been

// Counts from 1, so 0 in a texture means that no device has it.
GlTextures::GlTextures(std::function<void(bool)> useSecond) : useSecond(std::move(useSecond)), generation(++count) {}

// The job writes into this object, so it has to end first.
GlTextures::~GlTextures() {
    while (bringing && !bringing->IsDone()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

void GlTextures::BeginFrame() {
    LetUnseenGo();
    useSecond ? BringOneBeside() : BringPieces();
}

void GlTextures::LetUnseenGo() {
    constexpr double rest = 10;  // seconds
    for (auto& [texture, file] : PictureFile::All()) {
        const bool isSeen = Clock::Time() - file.expectedAt < rest;
        // The halving wanted may have changed since the upload; then even a picture in use is
        // dropped and comes anew.
        const bool fits = !Has(*texture) || texture->halvedOnDevice == TimesHalved(*texture);
        if (texture->isArriving || (isSeen && fits)) continue;
        if (Has(*texture)) {
            canGiveBack = true;
            glDeleteTextures(1, &texture->deviceId);
            texture->deviceId = 0;
            texture->deviceGeneration = 0;
            texture->repeatsOnDevice = false;
            texture->changedFrom = 0;
            texture->changedTo = texture->height;
        }
        if (isSeen) continue;  // the next drawing brings it in its new size
        // Only what can be read again gives up its bytes in memory; TakeFile's result is dropped
        // here.
        file.isAway = file.read != nullptr;
        if (file.isAway) texture->TakeFile();
    }
    // What else is free goes back, too. That takes longer than a frame may: not while he watches what he has set off.
    constexpr double quiet = 4;  // seconds
    if (!Input::Touches().empty()) touchedAt = Clock::Time();
    if (canGiveBack && Clock::Time() - touchedAt > quiet) malloc_trim(0), canGiveBack = false;
}

// Room for a large picture takes the driver many times as long as a frame may last.
void GlTextures::BringOneBeside() {
    if (bringing && !bringing->IsDone()) return;
    // The finished upload is taken over here, on the drawing thread. If the texture has gone
    // meanwhile, the new id has no owner and is deleted.
    if (std::exchange(bringing, nullptr)) {
        if (brought) {
            brought->deviceId = broughtId;
            brought->deviceGeneration = generation;
            brought->halvedOnDevice = broughtLevel;
            brought->Uploaded();
        } else {
            glDeleteTextures(1, &broughtId);
        }
    }
    auto& arriving = Texture::Arriving();
    std::erase_if(arriving, [](auto& texture) { return !texture || !texture->isArriving; });
    if (arriving.empty()) return;
    auto* known = PictureFile::Of(*arriving.front());
    const auto view = known ? known->view : nullptr;
    auto file = std::make_shared<std::string>(arriving.front()->TakeFile());
    const bool isAway = IsPictureAway(*arriving.front());
    if (file->empty() && !isAway && !view) return BringPieces();
    brought = arriving.front();
    broughtLevel = TimesHalved(*brought);
    // The job gets copies of the sizes and the level, as the texture may be gone before it ends.
    bringing = Background::Run([this, view, pixels = view ? brought->Row(0) : nullptr, file, width = brought->width,
                                height = brought->height, level = broughtLevel, read = isAway ? known->read : nullptr] {
        if (read && file->empty()) *file = read();
        // Must come before the first call to the driver on this thread, which has no context until
        // then.
        useSecond(true);
        glGenTextures(1, &broughtId);
        glBindTexture(GL_TEXTURE_2D, broughtId);
        SetFilters();
        SetWrap(false);
        const Pixel* rows = file->empty() ? pixels : Texture::RowsOf(*file);
        const auto halved = level > 0 && rows ? Halved(rows, width, 0, height >> level, level) : std::vector<Pixel>();
        glTexImage2D(GL_TEXTURE_2D, 0, GL_BGRA_EXT, width >> level, height >> level, 0, GL_BGRA_EXT, GL_UNSIGNED_BYTE,
                     halved.empty() ? rows : halved.data());
        // The drawing context may use the texture only once it is complete.
        glFinish();
        useSecond(false);
    });
}

// A piece of those that are on their way; the first ones first.
void GlTextures::BringPieces() {
    const int mostBytes = (PictureHaste::IsOn() ? 12 : 3) << 20;
    auto& arriving = Texture::Arriving();
    for (int bytes = mostBytes; bytes > 0 && !arriving.empty();) {
        if (Texture* texture = arriving.front().Get(); texture && texture->isArriving) {
            // At least one row, so that even a very wide picture gets on. With 3 << 20 bytes and a
            // width of 2048, a row is 8192 bytes and 384 rows go at once.
            const int rows = std::max(bytes / (texture->width * 4), 1);
            bytes -= std::min(rows, texture->changedTo - texture->changedFrom) * texture->width * 4;
            Update(*texture, rows);
        } else {
            arriving.erase(arriving.begin());
        }
    }
}

GLuint GlTextures::Prepare(Texture& texture) {
    if (auto* file = PictureFile::Of(texture)) file->expectedAt = Clock::Time();
    // An arriving texture is left to BeginFrame, else this drawing would wait for all its rows.
    if (!texture.isArriving) Update(texture, texture.height);
    return texture.deviceId;
}

// Hands over what has changed, but not more rows than these.
void GlTextures::Update(Texture& texture, int mostRows) {
    const bool isNew = texture.deviceGeneration != generation;
    const bool wrapsAnew = isNew || texture.repeats != texture.repeatsOnDevice;
    if (!wrapsAnew && texture.changedFrom >= texture.changedTo) return;
    if (isNew) {
        glGenTextures(1, &texture.deviceId);
        texture.deviceGeneration = generation;
    }
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, texture.deviceId);
    if (wrapsAnew) {
        SetWrap(texture.repeats);
        texture.repeatsOnDevice = texture.repeats;
    }
    if (isNew) texture.halvedOnDevice = TimesHalved(texture);
    const int level = texture.halvedOnDevice;
    // All rows at once go along with the making of the texture; otherwise null only reserves room,
    // and the rows follow below.
    const bool isWhole = isNew && mostRows >= texture.height && level == 0;
    if (isNew) {
        SetFilters();
        glTexImage2D(GL_TEXTURE_2D, 0, GL_BGRA_EXT, texture.width >> level, texture.height >> level, 0, GL_BGRA_EXT,
                     GL_UNSIGNED_BYTE, isWhole ? texture.Row(0) : nullptr);
    }
    const int rows = std::min(mostRows, texture.changedTo - texture.changedFrom);
    // Without pixels in memory nothing is copied, but the rows count as done.
    if (!isWhole && rows > 0 && texture.Row(0)) {
        if (level > 0)
            UpdateHalved(texture, rows, level);
        else
            glTexSubImage2D(GL_TEXTURE_2D, 0, 0, texture.changedFrom, texture.width, rows, GL_BGRA_EXT,
                            GL_UNSIGNED_BYTE, texture.Row(texture.changedFrom));
    }
    texture.changedFrom += rows;
    if (texture.changedFrom >= texture.changedTo) texture.Uploaded();
}

}  // namespace engine
