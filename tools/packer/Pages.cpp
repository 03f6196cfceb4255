/*
 * Draws SVG files into pictures on several threads, packs them onto one page and writes that page
 * beside a JSON list of where each sprite lies. PackAtlas goes the whole way: the files of a
 * folder pass through DrawAll, then WriteAtlas lets Arrange choose the page and its corners, and
 * Packed turns the pixels into a texture's bytes. Corners keep the order of the pictures
 * throughout, since the index is all that ties the two together. WriteImage and DrawSheet hand the
 * pixels to cairo instead, to get a PNG.
 */
#include "Pages.h"

#include <cairo.h>

#include <algorithm>
#include <atomic>
#include <functional>
#include <sstream>
#include <thread>

#include "Files.h"

namespace fs = std::filesystem;

// Six bytes of mark, width and height as 32-bit integers in the machine's own byte order, then 4
// bytes a pixel: 2 x 3 pixels make 6 + 8 + 24 = 38 bytes.
std::string Packed(const Picture& picture) {
    const int32_t size[2] = {picture.width, picture.height};
    std::string bytes = "BGRA1\n";
    bytes.append(reinterpret_cast<const char*>(size), sizeof size);
    return bytes.append(reinterpret_cast<const char*>(picture.pixels.data()), picture.pixels.size() * 4);
}

std::vector<Picture> DrawAll(const Look& look, const std::vector<fs::path>& files, double enlarged) {
    std::vector<Picture> pictures(files.size());
    std::vector<std::string> problems(files.size());
    // Each thread takes the next index from here, so no two write to the same element, and the
    // vectors, which keep their size, need no lock.
    std::atomic<size_t> next = 0;
    auto draw = [&] {
        for (size_t i; (i = next++) < files.size();) {
            try {
                pictures[i] = DrawPicture(look, files[i], enlarged);
            } catch (const std::exception& error) {
                // An exception that left a thread would end the program, so its text waits here
                // until the threads are done.
                problems[i] = error.what();
            }
        }
    };
    {
        // A jthread joins when it is destroyed, so the end of this block waits for all drawing
        // before the results are read.
        std::vector<std::jthread> threads;
        for (int i = 0; i < 3; ++i) threads.emplace_back(draw);
    }
    std::string all;
    for (auto& problem : problems)
        if (!problem.empty()) all += (all.empty() ? "" : "\n") + problem;
    if (!all.empty()) Fail(all);
    return pictures;
}

// Lays each picture as far up as it can, the highest first, and gives the height that they need.
static int Lay(const std::vector<Picture>& pictures, const std::vector<size_t>& order, int width,
               std::vector<Corner>& corners) {
    constexpr int step = 8;  // pixels; a finer one hardly saves any room
    // For each strip of 8 pixels, the first row that is still free. It starts at 1 to leave an
    // empty line at the page's edge.
    std::vector<int> filled(width / step, 1);
    for (size_t i : order) {
        // Strips for the picture and at least one empty column: a width of 6 takes one strip, 7
        // takes two.
        const int count = (pictures[i].width + 1) / step + 1;
        if (count > std::ssize(filled)) return std::numeric_limits<int>::max();
        int best = 0, top = std::numeric_limits<int>::max();
        // A picture rests on the fullest strip below it. Of equally high places the leftmost wins,
        // because only a smaller y replaces the best.
        for (int x = 0; x + count <= std::ssize(filled); ++x)
            if (const int y = *std::max_element(&filled[x], &filled[x] + count); y < top) best = x, top = y;
        corners[i] = {best * step + 1, top};
        std::fill_n(&filled[best], count, top + pictures[i].height + 1);
    }
    return std::ranges::max(filled);
}

Picture Arrange(const std::vector<Picture>& pictures, std::vector<Corner>& corners) {
    constexpr int largest = 2048;  // as much as OpenGL ES 3.0 promises
    // Indices are sorted rather than the pictures, so that corners[i] still belongs to
    // pictures[i].
    std::vector<size_t> order(pictures.size());
    for (size_t i = 0; i < order.size(); ++i) order[i] = i;
    std::ranges::stable_sort(order, std::greater(), [&](size_t i) { return pictures[i].height; });
    corners.resize(pictures.size());
    Picture page;
    for (int width = 64; width <= largest; width += 64) {
        const int needed = Lay(pictures, order, width, corners);
        if (needed > largest) continue;
        // Rounded up to a multiple of 16: one picture 40 high needs 1 + 40 + 1 = 42 rows and gets
        // 48. As 2048 is such a multiple, this can't exceed the limit.
        const int height = (needed + 15) / 16 * 16;
        if (page.width == 0 || width * height < page.width * page.height) page.width = width, page.height = height;
    }
    if (page.width == 0) {
        // An empty list fits on the first width, so there is at least one picture here.
        const Picture& first =
            *std::ranges::max_element(pictures, {}, [](auto& one) { return int64_t(one.width) * one.height; });
        Fail("the pictures don't fit on one page of 2048 x 2048; the largest is '" + first.name + "' with " +
             std::to_string(first.width) + " x " + std::to_string(first.height));
    }
    // The corners are still those of the last width tried, so they are laid again for the chosen
    // one.
    Lay(pictures, order, page.width, corners);
    page.pixels.resize(static_cast<size_t>(page.width) * page.height);
    for (size_t i = 0; i < pictures.size(); ++i)
        for (int line = 0; line < pictures[i].height; ++line)
            std::copy_n(&pictures[i].pixels[static_cast<size_t>(line) * pictures[i].width], pictures[i].width,
                        &page.At(corners[i].x, corners[i].y + line));
    return page;
}

void PackAtlas(const Look& look, const fs::path& folder, const std::string& out, const std::string& path) {
    WriteAtlas(DrawAll(look, FilesIn(folder, ".svg"), 1), out, path);
}

void WriteAtlas(const std::vector<Picture>& pictures, const std::string& out, const std::string& path) {
    std::vector<Corner> corners;
    const Picture page = Arrange(pictures, corners);
    std::ostringstream json;
    json << "{\"class\": \"UIAtlas\", \"textures\": [\"" << path << "\"], \"sprites\": [";
    for (size_t i = 0; i < pictures.size(); ++i) {
        const Picture& picture = pictures[i];
        // Borders in the order left, top, right, bottom. A half sprite keeps its right one within
        // the inner part: 40 wide with borders of 10 and 8 gives 22, or 30 if it is half.
        const int* slice = picture.slice;
        json << (i ? ",\n" : "\n") << "{\"name\": \"" << picture.name << "\", \"outer\": [" << corners[i].x << ", "
             << corners[i].y << ", " << picture.width << ", " << picture.height << "], \"inner\": ["
             << corners[i].x + slice[0] << ", " << corners[i].y + slice[1] << ", "
             << picture.width - slice[0] - (picture.isHalf ? 0 : slice[2]) << ", "
             << picture.height - slice[1] - slice[3] << "]" << (picture.isHalf ? ", \"halfSpriteX\": true" : "") << "}";
    }
    json << "\n]}\n";
    Write(out + ".texture", Packed(page));
    Write(out + ".json", json.str());
}

// The surface borrows the pixels without copying them, so the picture must outlive it and keep its
// size.
static cairo_surface_t* SurfaceOf(const Picture& picture) {
    return cairo_image_surface_create_for_data(
        reinterpret_cast<unsigned char*>(const_cast<uint32_t*>(picture.pixels.data())), CAIRO_FORMAT_ARGB32,
        picture.width, picture.height, picture.width * 4);
}

void WriteImage(const Picture& picture, const fs::path& png) {
    fs::create_directories(png.parent_path());
    auto* surface = SurfaceOf(picture);
    const auto status = cairo_surface_write_to_png(surface, png.c_str());
    cairo_surface_destroy(surface);
    if (status != CAIRO_STATUS_SUCCESS) Fail(png.string() + ": " + cairo_status_to_string(status));
}

void DrawSheet(const Look& look, const fs::path& out, double scale, const std::vector<fs::path>& sources) {
    std::vector<fs::path> files;
    for (auto& source : sources) {
        if (fs::is_directory(source)) {
            for (auto& file : FilesIn(source, ".svg")) files.push_back(file);
        } else {
            files.push_back(source);
        }
    }
    const auto pictures = DrawAll(look, files, scale);
    int width = 1400, x = 10, y = 10, row = 0;
    std::vector<Corner> corners;
    for (auto& picture : pictures) {
        if (x > 10 && x + picture.width + 10 > width) x = 10, y += row + 10, row = 0;
        corners.push_back({x, y});
        x += picture.width + 10;
        row = std::max(row, picture.height);
        width = std::max(width, picture.width + 20);
    }
    auto* surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, y + row + 10);
    auto* context = cairo_create(surface);
    cairo_set_source_rgb(context, 0.53, 0.38, 0.31);
    cairo_paint(context);
    for (size_t i = 0; i < pictures.size(); ++i) {
        auto* sprite = SurfaceOf(pictures[i]);
        cairo_set_source_surface(context, sprite, corners[i].x, corners[i].y);
        cairo_paint(context);
        cairo_surface_destroy(sprite);
    }
    cairo_surface_write_to_png(surface, out.c_str());
    cairo_destroy(context);
    cairo_surface_destroy(surface);
}
