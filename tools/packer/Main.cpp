// Turns what the team authors (assets/) into what the game reads (packed/, beside the program). The build runs it:
//
//     packer files FOLDER OUT [BUNDLES]    text files as they are; the entries of each NAME.list joined into NAME.json;
//                                          and the tables of the bundles that the game carries
//     packer atlas LOOK FOLDER OUT PATH    the pictures of a NAME.atlas folder on one page, and where each lies
//     packer picture LOOK SVG OUT          one picture as a texture of its own
//     packer bundles BUNDLES FOLDER OUT    the packed folder of each of them as one file
// and by hand, to look at art while drawing it:
//     packer sheet LOOK OUT.png SCALE SVG-OR-FOLDER…
//
// What is wrong is told with file and line, and fails the build.

#include <cairo.h>
#include <zip.h>

#include <algorithm>
#include <atomic>
#include <fstream>
#include <functional>
#include <iostream>
#include <set>
#include <sstream>
#include <thread>

#include "Art.h"
#include "engine/base/StableHash.h"

namespace fs = std::filesystem;

namespace {

[[noreturn]] void Fail(const std::string& message) { throw std::runtime_error(message); }

std::string Read(const fs::path& file) {
    std::ifstream stream(file, std::ios::binary);
    if (!stream) Fail(file.string() + ": can't be read");
    return {std::istreambuf_iterator<char>(stream), {}};
}

// Leaves files alone whose contents stay, so that nothing that depends on them is made anew.
void Write(const fs::path& file, std::string_view bytes) {
    if (fs::exists(file) && fs::file_size(file) == bytes.size() && Read(file) == bytes) return;
    fs::create_directories(file.parent_path());
    const fs::path half = file.string() + ".half";
    std::ofstream(half, std::ios::binary) << bytes;
    fs::rename(half, file);
}

std::string Lower(std::string text) {
    std::ranges::transform(text, text.begin(), [](unsigned char c) { return std::tolower(c); });
    return text;
}

std::vector<fs::path> FilesIn(const fs::path& folder, const char* extension) {
    std::vector<fs::path> files;
    for (auto& entry : fs::directory_iterator(folder))
        if (entry.path().extension() == extension) files.push_back(entry.path());
    std::ranges::sort(files);
    return files;
}

// ---- Pictures ----

std::string Packed(const Picture& picture) {
    const int32_t size[2] = {picture.width, picture.height};
    std::string bytes = "BGRA1\n";
    bytes.append(reinterpret_cast<const char*>(size), sizeof size);
    return bytes.append(reinterpret_cast<const char*>(picture.pixels.data()), picture.pixels.size() * 4);
}

std::vector<Picture> DrawAll(const Look& look, const std::vector<fs::path>& files, double enlarged) {
    std::vector<Picture> pictures(files.size());
    std::vector<std::string> problems(files.size());
    std::atomic<size_t> next = 0;
    auto draw = [&] {
        for (size_t i; (i = next++) < files.size();) {
            try {
                pictures[i] = DrawPicture(look, files[i], enlarged);
            } catch (const std::exception& error) {
                problems[i] = error.what();
            }
        }
    };
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 3; ++i) threads.emplace_back(draw);
    }
    std::string all;
    for (auto& problem : problems)
        if (!problem.empty()) all += (all.empty() ? "" : "\n") + problem;
    if (!all.empty()) Fail(all);
    return pictures;
}

struct Place {
    int x, y;
};

// Rows of falling height, 1 pixel apart; the smallest page on which they fit.
Picture Arrange(const std::vector<Picture>& pictures, std::vector<Place>& places) {
    std::vector<size_t> order(pictures.size());
    for (size_t i = 0; i < order.size(); ++i) order[i] = i;
    std::ranges::stable_sort(order, std::greater(), [&](size_t i) { return pictures[i].height; });
    places.resize(pictures.size());
    for (int width = 64, height = 64;; width <= height ? width *= 2 : height *= 2) {
        if (width > 4096) Fail("the pictures don't fit on one page of 4096 x 4096");
        int x = 1, y = 1, row = 0;
        bool fits = true;
        for (size_t i : order) {
            if (x + pictures[i].width + 1 > width) x = 1, y += row + 1, row = 0;
            fits = fits && x + pictures[i].width + 1 <= width && y + pictures[i].height + 1 <= height;
            places[i] = {x, y};
            x += pictures[i].width + 1;
            row = std::max(row, pictures[i].height);
        }
        if (!fits) continue;
        Picture page;
        page.width = width;
        page.height = height;
        page.pixels.resize(static_cast<size_t>(width) * height);
        for (size_t i = 0; i < pictures.size(); ++i)
            for (int line = 0; line < pictures[i].height; ++line)
                std::copy_n(&pictures[i].pixels[static_cast<size_t>(line) * pictures[i].width], pictures[i].width,
                            &page.At(places[i].x, places[i].y + line));
        return page;
    }
}

void PackAtlas(const Look& look, const fs::path& folder, const std::string& out, const std::string& path) {
    const auto pictures = DrawAll(look, FilesIn(folder, ".svg"), 1);
    std::vector<Place> places;
    const Picture page = Arrange(pictures, places);
    std::ostringstream json;
    json << "{\"class\": \"UIAtlas\", \"textures\": [\"" << path << "\"], \"sprites\": [";
    for (size_t i = 0; i < pictures.size(); ++i) {
        const Picture& picture = pictures[i];
        const int* slice = picture.slice;
        json << (i ? ",\n" : "\n") << "{\"name\": \"" << picture.name << "\", \"outer\": [" << places[i].x << ", "
             << places[i].y << ", " << picture.width << ", " << picture.height << "], \"inner\": ["
             << places[i].x + slice[0] << ", " << places[i].y + slice[1] << ", "
             << picture.width - slice[0] - (picture.isHalf ? 0 : slice[2]) << ", "
             << picture.height - slice[1] - slice[3] << "]" << (picture.isHalf ? ", \"halfSpriteX\": true" : "") << "}";
    }
    json << "\n]}\n";
    Write(out + ".texture", Packed(page));
    Write(out + ".json", json.str());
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
    std::vector<Place> places;
    for (auto& picture : pictures) {
        if (x > 10 && x + picture.width + 10 > width) x = 10, y += row + 10, row = 0;
        places.push_back({x, y});
        x += picture.width + 10;
        row = std::max(row, picture.height);
        width = std::max(width, picture.width + 20);
    }
    auto* surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, y + row + 10);
    auto* context = cairo_create(surface);
    cairo_set_source_rgb(context, 0.53, 0.38, 0.31);
    cairo_paint(context);
    for (size_t i = 0; i < pictures.size(); ++i) {
        auto* sprite = cairo_image_surface_create_for_data(
            reinterpret_cast<unsigned char*>(const_cast<uint32_t*>(pictures[i].pixels.data())), CAIRO_FORMAT_ARGB32,
            pictures[i].width, pictures[i].height, pictures[i].width * 4);
        cairo_set_source_surface(context, sprite, places[i].x, places[i].y);
        cairo_paint(context);
        cairo_surface_destroy(sprite);
    }
    cairo_surface_write_to_png(surface, out.c_str());
    cairo_destroy(context);
    cairo_surface_destroy(surface);
}

// ---- Texts ----

// {"Name": entry, …} by the files' names. A file "_.json" may give the whole another form: "*" in it is the list of the
// entries.
std::string Joined(const fs::path& folder) {
    std::string entries, list, head;
    for (auto& file : FilesIn(folder, ".json")) {
        std::string text = Read(file);
        while (!text.empty() && std::isspace(static_cast<unsigned char>(text.back()))) text.pop_back();
        if (text.empty()) Fail(file.string() + ":1: it is empty");
        if (file.stem() == "_") {
            head = text;
            continue;
        }
        entries += (entries.empty() ? "" : ",\n") + ("\"" + file.stem().string() + "\": ") + text;
        list += (list.empty() ? "" : ",\n") + text;
    }
    if (head.empty()) return "{\n" + entries + "\n}\n";
    const size_t place = head.find("\"*\"");
    if (place == head.npos) Fail((folder / "_.json").string() + ":1: \"*\" must stand where the entries belong");
    return head.replace(place, 3, "[\n" + list + "\n]") + "\n";
}

// Fonts come from the system's packages; the game carries those that it names.
void CopyFonts(const fs::path& file, const fs::path& fonts) {
    const std::string text = Read(file);
    for (size_t start = 0, end; (start = text.find('"', start)) != text.npos; start = end + 1) {
        end = text.find('"', ++start);
        if (end == text.npos) return;
        const std::string name = text.substr(start, end - start);
        if (!name.ends_with(".ttf") && !name.ends_with(".otf")) continue;
        if (fs::exists(fonts / name)) continue;
        fs::path found;
        for (auto& entry : fs::recursive_directory_iterator("/usr/share/fonts"))
            if (entry.path().filename() == name) found = entry.path();
        if (found.empty())
            Fail(file.string() + ":" + std::to_string(1 + std::count(text.begin(), text.begin() + start, '\n')) +
                 ": no font '" + name + "' is installed");
        Write(fonts / name, Read(found));
    }
}

// ---- Bundles ----

// A bundle's folder is named by its id and, after +, its tags: "Chapter 3+hd".
struct BundleName {
    explicit BundleName(const fs::path& folder) {
        std::string word;
        std::istringstream words(folder.filename().string());
        for (bool isFirst = true; std::getline(words, word, '+'); isFirst = false) {
            if (std::ranges::any_of(word, [](unsigned char c) { return c >= 128; }) || word.empty())
                Fail(folder.string() + ": the names of bundles are plain letters");
            hash ^= engine::StableHash(std::string_view(word));
            isFirst ? id = word : tags.emplace_back(word), void();
        }
        std::ranges::sort(tags);
        file = Friendly(id);
        for (auto& tag : tags) file += "-" + Friendly(tag);
        file += ".assetbundle";
    }

    std::string id, file;
    std::vector<std::string> tags;
    int32_t hash = 0;  // by which the game finds it

private:
    static std::string Friendly(std::string text) {
        std::ranges::replace_if(text, [](unsigned char c) { return !std::isalnum(c) && c != '_'; }, '_');
        return text;
    }
};

std::vector<fs::path> FoldersIn(const fs::path& folder) {
    std::vector<fs::path> folders;
    if (fs::exists(folder))
        for (auto& entry : fs::directory_iterator(folder))
            if (entry.is_directory()) folders.push_back(entry.path());
    std::ranges::sort(folders);
    return folders;
}

std::string UrlDatabase(const std::vector<fs::path>& bundles) {
    std::string entries;
    std::map<int32_t, std::string> known;
    for (auto& folder : bundles) {
        const BundleName name(folder);
        if (auto [other, isNew] = known.emplace(name.hash, name.id); !isNew)
            Fail(folder.string() + ": the game can't tell it from the bundle '" + other->second + "'");
        entries += std::string(entries.empty() ? "" : ",") + "\n{\"AssetId\": " + std::to_string(name.hash) +
                   ", \"Filename\": \"" + name.file + "\", \"IsLocal\": true}";
    }
    return "{\"class\": \"AssetBundleUrlDatabase\", \"entries\": [" + entries + "\n]}\n";
}

std::string LocalBundles(const std::vector<fs::path>& bundles) {
    std::string names;
    for (auto& folder : bundles) names += (names.empty() ? "\"" : ", \"") + BundleName(folder).file + "\"";
    return "{\"filenames\": [" + names + "]}\n";
}

void PackFiles(const fs::path& folder, const fs::path& out, const fs::path& bundles) {
    std::set<std::string> made;
    std::map<std::string, std::string> names;  // without case -> as written
    auto claim = [&](const fs::path& path, const fs::path& source) {
        std::string whole;
        for (auto& part : fs::path(path).replace_extension()) {
            whole += (whole.empty() ? "" : "/") + part.string();
            auto [known, isNew] = names.emplace(Lower(whole), whole);
            if (!isNew && known->second != whole)
                Fail(source.string() + ": differs only in case from '" + known->second + "'");
        }
        if (!made.insert(path.string()).second) Fail(source.string() + ": there is another '" + path.string() + "'");
    };
    std::vector<fs::path> sources;
    for (auto entry = fs::recursive_directory_iterator(folder); entry != fs::recursive_directory_iterator(); ++entry) {
        const bool isWhole = entry->path().extension() == ".atlas" || entry->path().extension() == ".list";
        if (isWhole) entry.disable_recursion_pending();
        if (isWhole || entry->is_regular_file()) sources.push_back(entry->path());
    }
    std::ranges::sort(sources);
    for (auto& source : sources) {
        const fs::path path = source.lexically_relative(folder);
        const auto extension = path.extension();
        if (path.filename().string().starts_with('.')) continue;
        if (extension == ".svg") {
            claim(fs::path(path).replace_extension(".texture"), source);
        } else if (extension == ".atlas") {
            claim(fs::path(path).replace_extension(".texture"), source);
            claim(fs::path(path).replace_extension(".json"), source);
        } else if (extension == ".list") {
            const fs::path joined = fs::path(path).replace_extension(".json");
            claim(joined, source);
            Write(out / joined, Joined(source));
        } else {
            claim(path, source);
            Write(out / path, Read(source));
            if (extension == ".font") CopyFonts(source, out.parent_path() / "fonts");
        }
    }
    if (!bundles.empty()) {
        const auto folders = FoldersIn(bundles);
        for (auto& [name, text] :
             std::map<std::string, std::string>{{"AutomaticAssetBundleUrlDatabase.json", UrlDatabase(folders)},
                                                {"LocalBundlesDatabase.json", LocalBundles(folders)}}) {
            claim(name, bundles);
            Write(out / name, text);
        }
    }
    fs::create_directories(out);
    std::vector<fs::path> gone;
    for (auto& entry : fs::recursive_directory_iterator(out))
        if (entry.is_regular_file() && entry.path().extension() != ".half" &&  // being written by another command
            !made.contains(entry.path().lexically_relative(out).string()))
            gone.push_back(entry.path());
    for (auto& file : gone) fs::remove(file);
}

void PackBundle(const fs::path& folder, const fs::path& out) {
    std::vector<fs::path> files;
    for (auto& entry : fs::recursive_directory_iterator(folder))
        if (entry.is_regular_file()) files.push_back(entry.path());
    std::ranges::sort(files);
    fs::create_directories(out.parent_path());
    const std::string half = out.string() + ".half";
    zip_t* zip = zip_open(half.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    if (!zip) Fail(out.string() + ": can't be written");
    for (auto& file : files) {
        const std::string name = file.lexically_relative(folder).string();
        const auto index = zip_file_add(zip, name.c_str(), zip_source_file(zip, file.c_str(), 0, -1), ZIP_FL_ENC_UTF_8);
        if (index < 0) Fail(out.string() + ": " + zip_strerror(zip));
        zip_file_set_mtime(zip, index, 315532800, 0);  // so that equal contents give equal files
        zip_set_file_compression(zip, index, ZIP_CM_DEFLATE, 1);
    }
    if (zip_close(zip) != 0) Fail(out.string() + ": " + zip_strerror(zip));
    fs::rename(half, out);
}

void PackBundles(const fs::path& bundles, const fs::path& folder, const fs::path& out) {
    std::set<std::string> made;
    for (auto& source : FoldersIn(bundles)) {
        const fs::path bundle = folder / source.filename();
        const std::string file = BundleName(source).file;
        made.insert(file);
        bool isOld = !fs::exists(out / file);
        if (!isOld) {
            const auto packed = fs::last_write_time(out / file);
            for (auto& entry : fs::recursive_directory_iterator(bundle))  // folders too: a file may have gone
                isOld = isOld || fs::last_write_time(entry) > packed;
            isOld = isOld || fs::last_write_time(bundle) > packed;
        }
        if (isOld) PackBundle(bundle, out / file);
    }
    fs::create_directories(out);
    std::vector<fs::path> gone;
    for (auto& entry : fs::directory_iterator(out))
        if (!made.contains(entry.path().filename().string())) gone.push_back(entry.path());
    for (auto& file : gone) fs::remove(file);
}

}  // namespace

int main(int count, char** words) {
    const std::vector<std::string> arguments(words + 1, words + count);
    auto is = [&](const char* command, size_t least) {
        return !arguments.empty() && arguments[0] == command && arguments.size() > least;
    };
    try {
        if (is("files", 2)) {
            PackFiles(arguments[1], arguments[2], arguments.size() > 3 ? arguments[3] : "");
        } else if (is("atlas", 4)) {
            PackAtlas(Look(arguments[1]), arguments[2], arguments[3], arguments[4]);
        } else if (is("picture", 3)) {
            Write(arguments[3], Packed(DrawPicture(Look(arguments[1]), arguments[2])));
        } else if (is("bundles", 3)) {
            PackBundles(arguments[1], arguments[2], arguments[3]);
        } else if (is("sheet", 4)) {
            DrawSheet(Look(arguments[1]), arguments[2], std::stod(arguments[3]),
                      {arguments.begin() + 4, arguments.end()});
        } else {
            std::cerr << "packer files|atlas|picture|bundles|sheet …; the top of tools/packer/Main.cpp explains them\n";
            return 2;
        }
    } catch (const std::exception& error) {
        std::cerr << "error: " << error.what() << '\n';
        return 1;
    }
}
