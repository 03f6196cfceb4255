/*
 * Cuts one large SVG into square tiles and writes each as a texture, with a JSON index of the
 * grid. PackTiles first draws the whole to get a hash of it, and stops if the index on disk
 * already says the same. Otherwise three threads share a counter and render a tile each with a
 * margin around it, which Inner cuts off before Packed makes the file. The index is written last,
 * so a run that fails is done again.
 */
#include "Tiles.h"

#include <atomic>
#include <cmath>
#include <thread>

#include "Files.h"
#include "Pages.h"

namespace fs = std::filesystem;

namespace {

// In units of the viewBox, not in pixels.
constexpr double side = 512;
constexpr auto wholeFile = "_.svg";

// Tiles are drawn with what surrounds them, since soft edges reach from one into the next.
constexpr int margin = 64;

Picture Inner(Picture& large) {
    Picture inner;
    inner.width = large.width - 2 * margin;
    inner.height = large.height - 2 * margin;
    for (int y = margin; y < margin + inner.height; ++y)
        inner.pixels.insert(inner.pixels.end(), &large.At(margin, y), &large.At(margin, y) + inner.width);
    return inner;
}

std::vector<double> BoxOf(const pugi::xml_document& document) {
    return Numbers(document.document_element().attribute("viewBox").value(), 4);
}

}  // namespace

TileGrid GridOf(const fs::path& folder) {
    pugi::xml_document document;
    Load(document, folder / wholeFile);
    const auto box = BoxOf(document);
    // Rounded up, so a rest gets a tile of its own: 1300 units make 3 tiles.
    return {static_cast<int>(std::ceil(box[2] / side)), static_cast<int>(std::ceil(box[3] / side))};
}

void PackTiles(const Look& look, const fs::path& folder, const fs::path& out) {
    const fs::path file = folder / wholeFile;
    pugi::xml_document document;
    Load(document, file);
    const auto box = BoxOf(document);
    // Pixels per unit; 1 if the file gives no width.
    const double scale = document.document_element().attribute("width").as_double(box[2]) / box[2];
    auto pixels = [&](double units) { return static_cast<int>(std::lround(units * scale)) + 2 * margin; };
    const TileGrid grid = GridOf(folder);
    auto draw = [&](const std::optional<Area>& seen) {
        try {
            return look.Draw(document, seen);
        } catch (const std::exception& error) {
            Fail(file.string() + ": " + error.what());
        }
    };

    // It takes long, and most changes of the look don't touch it.
    const size_t drawing = std::hash<std::string>()(draw({}) + Number(scale)) >> 12;
    // This text is also what the next run compares. The y axis is turned upwards here: a viewBox
    // of 0 0 1000 800 has its lower left at 0, -800.
    const std::string index = "{\"class\": \"MapTileDatabase\", \"across\": " + std::to_string(grid.across) +
                              ", \"down\": " + std::to_string(grid.down) + ", \"lowerLeft\": [" + Number(box[0]) +
                              ", " + Number(-box[1] - box[3]) + "], \"size\": [" + Number(box[2]) + ", " +
                              Number(box[3]) + "], \"drawing\": " + std::to_string(drawing) + "}\n";
    const fs::path indexFile = out.string() + ".json";
    if (fs::exists(indexFile) && Read(indexFile) == index) return;

    std::atomic<int> next = 0;
    std::string problem;
    auto drawTiles = [&] {
        for (int i; (i = next++) < grid.across * grid.down;) {
            const int x = i % grid.across, y = i / grid.across;
            const double around = margin / scale;
            // The last tile of a row or column holds only the rest: 1300 - 2 * 512 = 276 units.
            const double wide = std::min(side, box[2] - x * side), high = std::min(side, box[3] - y * side);
            Picture tile;
            tile.width = pixels(wide);
            tile.height = pixels(high);
            try {
                // Rows count from the bottom, but an Area from the top. With a height of 800, row
                // 0 begins at 800 - 512 = 288, and row 1, which is 288 high, at 0; then the margin
                // widens it on all sides.
                Render(draw(Area{box[0] + x * side - around, box[1] + box[3] - y * side - high - around,
                                 wide + 2 * around, high + 2 * around}),
                       tile, tile.width);
            } catch (const std::exception& error) {
                problem = error.what();
                return;
            }
            Write(out / (std::to_string(x) + "_" + std::to_string(y) + ".texture"), Packed(Inner(tile)));
        }
    };
    {
        // Joined at the end of the block, before `problem` is read.
        std::vector<std::jthread> threads;
        for (int i = 0; i < 3; ++i) threads.emplace_back(drawTiles);
    }
    if (!problem.empty()) Fail(file.string() + ": " + problem);
    Write(indexFile, index);
}
