/*
 * Turns PNG, JPEG and packed files into textures of premultiplied BGRA pixels, and back into PNG
 * or packed bytes. The pixels of a texture may lie in its vector, in the packed bytes or in a file
 * listed in PictureFile::All, and Row finds them wherever they are. Pixels copies them into the
 * vector and gives up the other places, which Change needs before it writes. Change widens the
 * range of changed rows, and Uploaded empties it and frees what can be spared.
 */
#include <png.h>
#include <turbojpeg.h>

#include "engine/assets/AssetSource.h"
#include "engine/base/FileView.h"
#include "engine/base/Log.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Graphics.h"
#include "engine/graphics/PictureFile.h"

namespace engine {

namespace {

constexpr std::string_view packedMark = "BGRA1\n";
constexpr size_t packedStart = packedMark.size() + 2 * sizeof(int32_t);  // width and height

// Product of two bytes as fractions of 255, rounded to the nearest: 200 and 128 give 25727 / 255 =
// 100. With 255 the other value stays as it is.
uint8_t Times(int x, int y) { return static_cast<uint8_t>((x * y + 127) / 255); }

size_t SizeOfPixels(const Texture& texture) { return size_t(texture.width) * texture.height * sizeof(Pixel); }

std::unique_ptr<Texture> DecodePng(std::string_view bytes) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, bytes.data(), bytes.size())) return nullptr;
    image.format = PNG_FORMAT_BGRA;
    // With both sides at most 16384 the pixels take no more than 2^30 bytes. Giving up here needs
    // png_image_free, because only png_image_finish_read would release the image otherwise.
    if (image.width > 16384 || image.height > 16384) {
        png_image_free(&image);
        return nullptr;
    }
    auto texture = std::make_unique<Texture>(image.width, image.height);
    bool read = false;
    texture->Change(0, texture->height, [&](auto& pixels) {
        read = png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr);
        // PNG keeps colours apart from alpha, while textures hold them multiplied by it.
        for (auto& pixel : pixels)
            pixel = {Times(pixel.b, pixel.a), Times(pixel.g, pixel.a), Times(pixel.r, pixel.a), pixel.a};
    });
    return read ? std::move(texture) : nullptr;
}

std::unique_ptr<Texture> DecodeJpeg(std::string_view bytes) {
    // The deleter frees the decoder on each way out.
    const std::unique_ptr<void, decltype(&tjDestroy)> decoder{tjInitDecompress(), tjDestroy};
    auto* start = reinterpret_cast<const unsigned char*>(bytes.data());
    int width = 0, height = 0, sampling = 0, colours = 0;
    if (tjDecompressHeader3(decoder.get(), start, bytes.size(), &width, &height, &sampling, &colours) != 0 ||
        width > 16384 || height > 16384)
        return nullptr;
    auto texture = std::make_unique<Texture>(width, height);
    bool isRead = false;
    texture->Change(0, height, [&](auto& pixels) {
        auto* to = reinterpret_cast<unsigned char*>(pixels.data());
        // A warning still counts as read, so a JPEG with minor damage gives a picture. Alpha comes
        // out as 255, which leaves nothing to premultiply.
        isRead = tjDecompress2(decoder.get(), start, bytes.size(), to, width, 0, height, TJPF_BGRA, 0) == 0 ||
                 tjGetErrorCode(decoder.get()) == TJERR_WARNING;
    });
    return isRead ? std::move(texture) : nullptr;
}

std::unique_ptr<Texture> ReadPicture(std::string& bytes, const std::string& path) {
    auto texture = Texture::Decode(std::move(bytes));
    if (!texture) LogError("'{}' is no picture", path);
    return texture;
}

const bool reader = AssetSource::AddReader(TypeOf<Texture>, {".png", ".jpg"}, ReadPicture);

const bool packedReader = AssetSource::AddReader(
    TypeOf<Texture>, {".texture"},
    [](auto& bytes, auto& path) {
        // To be asked before ReadPicture, which moves the bytes away.
        const bool isStart = bytes.size() == packedStart;
        auto texture = ReadPicture(bytes, path);
        if (!texture) return texture;
        PictureFile file = PictureFile::At(path);
        const size_t size = packedStart + SizeOfPixels(*texture);
        if (file.read) {
            file.isAway = isStart;
            file.read = [read = std::move(file.read), size] {
                // Contents of another size come back empty, so Row finds no pixels instead of
                // reading past the end.
                std::string whole = read();
                if (whole.size() != size) whole.clear();
                return whole;
            };
        } else if (!file.view || file.view->Bytes().size() != size) {
            LogError("'{}' is damaged", path);
            return std::unique_ptr<Texture>();
        }
        if (isStart || file.view) texture->TakeFile();
        // The key is the bare address; the destructor removes the entry, or a later texture at
        // that address would inherit it.
        PictureFile::All()[texture.get()] = std::move(file);
        return texture;
    },
    packedStart);

}  // namespace

Pixel Premultiplied(const Color& color) {
    // Adding a half rounds to the nearest: 0.5 becomes 127.5 + 0.5 = 128.
    auto byte = [](float value) { return static_cast<uint8_t>(std::clamp(value, 0.f, 1.f) * 255 + 0.5f); };
    const float alpha = std::clamp(color.a, 0.f, 1.f);
    return {byte(color.b * alpha), byte(color.g * alpha), byte(color.r * alpha), byte(alpha)};
}

Pixel operator*(Pixel x, Pixel y) { return {Times(x.b, y.b), Times(x.g, y.g), Times(x.r, y.r), Times(x.a, y.a)}; }

static int64_t totalBytes = 0;
static int64_t BytesOf(const Texture& texture) { return int64_t{texture.width} * texture.height * 4; }

// Each halving of both sides leaves a quarter of the bytes: 4 MiB halved once is 1 MiB. Zero while
// the device has no copy.
int64_t Texture::BytesOnDevice() const { return deviceGeneration ? BytesOf(*this) >> 2 * halvedOnDevice : 0; }

int64_t Texture::TotalBytes() {
    int64_t total = totalBytes;
    // The running sum counts every texture in full; one that has a file counts only with what it
    // takes on the device.
    for (auto& [picture, _] : PictureFile::All()) total -= BytesOf(*picture) - picture->BytesOnDevice();
    return total;
}

// The whole height starts as changed. A target gets no pixels in memory.
Texture::Texture(int width, int height, bool isTarget)
    : width(width),
      height(height),
      isTarget(isTarget),
      changedFrom(0),
      changedTo(height),
      pixels(isTarget ? 0 : width * height) {
    totalBytes += BytesOf(*this);
}

// The pixels stay inside the packed bytes until Pixels unpacks them; these bytes may also be the
// head alone.
Texture::Texture(int width, int height, std::string packed)
    : width(width),
      height(height),
      isTarget(false),
      changedFrom(0),
      changedTo(height),
      isPacked(true),
      packed(std::move(packed)) {
    totalBytes += BytesOf(*this);
}

Texture::~Texture() {
    totalBytes -= BytesOf(*this);
    PictureFile::All().erase(this);
    if (deviceGeneration && Device::Current()) Device::Current()->Free(*this);
}

std::unique_ptr<Texture> Texture::Decode(std::string bytes) {
    if (bytes.starts_with("\xFF\xD8")) return DecodeJpeg(bytes);
    if (!bytes.starts_with(packedMark)) return DecodePng(bytes);
    int32_t size[2] = {0, 0};
    // Copied, since the numbers need not be aligned within the string. If the bytes are too short,
    // the sides stay 0 and are refused below.
    if (bytes.size() >= packedStart) memcpy(size, bytes.data() + packedMark.size(), sizeof(size));
    // The sides are checked before they are multiplied, which keeps the product within an int.
    if (size[0] < 1 || size[1] < 1 || size[0] > 16384 || size[1] > 16384 ||
        (bytes.size() != packedStart && bytes.size() - packedStart != size[0] * size[1] * sizeof(Pixel)))
        return nullptr;  // the start alone is enough for who has the pixels elsewhere
    return std::unique_ptr<Texture>(new Texture(size[0], size[1], std::move(bytes)));
}

// Const to the caller, yet it may move the pixels to their final place. The rows point into the
// packed bytes or the file, so they are copied before either is let go.
const std::vector<Pixel>& Texture::Pixels() const {
    if (const Pixel* rows = pixels.empty() ? Row(0) : nullptr) {
        pixels.assign(rows, rows + width * height);
        std::string().swap(packed);
        PictureFile::All().erase(const_cast<Texture*>(this));
    } else if (isPacked && pixels.empty()) {
        // Whoever indexes the vector still finds one of the full size.
        pixels.resize(SizeOfPixels(*this) / sizeof(Pixel));  // its file has gone
    }
    return pixels;
}

const Pixel* Texture::RowsOf(const std::string& file) {
    return reinterpret_cast<const Pixel*>(file.data() + packedStart);
}

// Null if there are no pixels to be had. What is read from the file stays in packed for the next
// call, until Uploaded or Pixels drops it.
const Pixel* Texture::Row(int y) const {
    if (!pixels.empty()) return &pixels[y * width];
    auto* file = PictureFile::Of(*this);
    if (file && file->view) return reinterpret_cast<const Pixel*>(file->view->Bytes().data() + packedStart) + y * width;
    if (file && packed.empty()) packed = file->read();  // some pixel is asked for
    return packed.size() <= packedStart ? nullptr : RowsOf(packed) + y * width;
}

Handle<Texture> Texture::White() {
    static Texture* white = new Texture(1, 1);
    return white;
}

// The callback gets all pixels, but only the rows named here are marked. After an upload of a
// picture 8 high the range is 8 to 0, and changing 2 rows from 3 makes it 3 to 5.
void Texture::Change(int firstRow, int rows, const std::function<void(std::vector<Pixel>&)>& change) {
    Pixels();
    change(pixels);
    changedFrom = std::min(changedFrom, firstRow);
    changedTo = std::max(changedTo, firstRow + rows);
}

namespace {
constexpr int opacityStep = 4;
constexpr uint8_t leastOpaque = 150;
// Rounds up, so a width of 10 has 3 cells.
int Steps(int pixels) { return (pixels + opacityStep - 1) / opacityStep; }
}  // namespace

std::vector<Handle<Texture>>& Texture::Arriving() {
    static auto& arriving = *new std::vector<Handle<Texture>>();
    return arriving;
}

// Keeps one flag for each cell of 4 by 4 pixels, taken from a pixel in its middle. That is all
// IsOpaque needs, so Uploaded may then drop the pixels. A second call does nothing.
void Texture::KeepOnlyOpacity() {
    if (isTarget || !opacity.empty() || !Row(0)) return;
    opacity.resize(static_cast<size_t>(Steps(width)) * Steps(height));
    for (int y = opacityStep / 2; y < height; y += opacityStep) {
        const Pixel* row = Row(y);
        const int first = y / opacityStep * Steps(width);
        for (int x = opacityStep / 2; x < width; x += opacityStep)
            opacity[first + x / opacityStep] = row[x].a >= leastOpaque;
    }
    if (comesAtOnce || (Device::Current() && Device::Current()->TakesPicturesAtOnce())) return;
    isArriving = true;
    Arriving().emplace_back(this);
}

bool Texture::IsOpaque(Vec2 uv) const {
    // Floor rather than a bare cast, which would turn -0.3 into 0 and count a point outside as
    // inside.
    const int x = static_cast<int>(std::floor(uv.x * width)), y = static_cast<int>(std::floor(uv.y * height));
    if (x < 0 || y < 0 || x >= width || y >= height) return false;
    if (!opacity.empty()) return opacity[y / opacityStep * Steps(width) + x / opacityStep];
    // A texture without pixels to look at counts as opaque.
    return !Row(0) || Row(y)[x].a >= leastOpaque;
}

void Texture::Uploaded() {
    // An empty range, the wrong way round, so that min and max in Change take over the next rows
    // exactly.
    changedFrom = height;
    changedTo = 0;
    isArriving = false;
    auto* file = PictureFile::Of(*this);
    if (file) file->isAway = false;
    if (file && file->view) file->view->GiveBack();
    // Without a file or the opacity flags the packed bytes are the only copy and have to stay.
    // Swapping gives the memory back, which clear need not do.
    if (file || !opacity.empty()) std::string().swap(packed);
    if (!opacity.empty()) std::vector<Pixel>().swap(pixels);
}

// Mark, width, height, then the premultiplied pixels: the layout that Decode expects.
std::string Texture::EncodePacked() const {
    const int32_t size[2] = {width, height};
    std::string bytes(packedMark);
    bytes.append(reinterpret_cast<const char*>(size), sizeof(size));
    bytes.append(reinterpret_cast<const char*>(Pixels().data()), Pixels().size() * sizeof(Pixel));
    return bytes;
}

std::string Texture::EncodePng() const {
    std::vector<Pixel> straight = Pixels();
    for (auto& p : straight) {
        // Alpha 0 can't be divided by, and 255 changes nothing.
        if (p.a == 0 || p.a == 255) continue;
        // Undoes the premultiplying, rounded: 64 at alpha 128 gives 16384 / 128 = 128. The limit
        // catches a channel larger than its alpha.
        auto divide = [&](int value) { return static_cast<uint8_t>(std::min(255, (value * 255 + p.a / 2) / p.a)); };
        p = {divide(p.b), divide(p.g), divide(p.r), p.a};
    }
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = width;
    image.height = height;
    image.format = PNG_FORMAT_BGRA;
    image.flags = PNG_IMAGE_FLAG_FAST;
    // An upper bound for the buffer; writing replaces it with the true size, to which the bytes
    // are then cut.
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
    std::string bytes(size, '\0');
    if (!png_image_write_to_memory(&image, bytes.data(), &size, 0, straight.data(), 0, nullptr))
        throw std::runtime_error("can't encode the picture");
    bytes.resize(size);
    return bytes;
}

}  // namespace engine
