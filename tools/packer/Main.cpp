// Turns what the team authors (assets/) into what the game reads (packed/, beside the program). The build runs it:
//
//     packer files FOLDER OUT [BUNDLES]    text files as they are; the entries of each NAME.list joined into NAME.json;
//     packer atlas LOOK FOLDER OUT PATH    the pictures of a NAME.atlas folder on one page, and where each lies
//     packer cutouts LOOK FOLDER GARDEN OUT   things that stand on the map, see Cutouts.h
//     packer tiles LOOK FOLDER OUT         the squares of a NAME.tiles folder, see Tiles.h
//     packer picture LOOK SVG OUT          one picture as a texture of its own, or as OUT.png for the web
//     packer bundles BUNDLES FOLDER OUT    the packed folder of each of them as one file; and the game's tables of them
// and by hand, to look at art while drawing it:
//     packer sheet LOOK OUT.png SCALE SVG-OR-FOLDER…
//
// What is wrong is told with file and line, and fails the build.

#include <glib.h>
#include <zip.h>

#include <algorithm>
#include <fstream>
#include <iostream>
#include <set>
#include <sstream>

#include "Changes.h"
#include "Cutouts.h"
#include "Files.h"
#include "Pages.h"
#include "Phrases.h"
#include "Tiles.h"
#include "engine/base/StableHash.h"

namespace fs = std::filesystem;

namespace {

std::string Lower(std::string text) {
    std::ranges::transform(text, text.begin(), [](unsigned char c) { return std::tolower(c); });
    return text;
}

// Some editors add an end of their own, "031.json.txt", or change it, "031.JSON". Nobody would read such a file.
void CheckEnd(const fs::path& file) {
    const fs::path written = file.extension(), meant = written == ".txt" ? file.stem().extension() : written;
    for (const char* end : {".json", ".task", ".view", ".skeleton", ".figure", ".changes", ".svg", ".ogg"})
        if (Lower(meant) == end && written != end) Fail(file.string() + ":1: it does not end with " + end);
}

// ---- Texts ----

// {"Name": entry, …} by the files' names. A file "_.json" may give the whole another form: "*" in it is the list of the
// entries.
std::string Joined(const fs::path& folder) {
    std::string entries, list, head;
    for (auto& entry : fs::directory_iterator(folder)) {
        const std::string name = entry.path().filename();
        if (!name.ends_with(".json") && !name.starts_with('.') && !name.ends_with('~'))
            Fail(entry.path().string() + ":1: it does not end with .json");
    }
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
        if (!name.ends_with(".ttf") && !name.ends_with(".otf") && !name.ends_with(".ttc")) continue;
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

constexpr const char* tables[]{"AutomaticAssetBundleUrlDatabase.json", "LocalBundlesDatabase.json"};

struct Fetched {
    std::string name;
    int fromDay;
};

// The lines of the file beside the folder of all bundles: those that the game fetches later, in that order.
std::vector<Fetched> FetchedBundles(const fs::path& bundles) {
    const fs::path list = bundles.parent_path() / "fetched-bundles.txt";
    constexpr std::string_view heading = "from day ";
    int day = 1;
    std::vector<Fetched> fetched;
    if (!fs::exists(list)) return fetched;
    std::istringstream lines(Read(list));
    for (std::string line; std::getline(lines, line);) {
        if (line.empty() || line[0] == '#') continue;
        if (line.starts_with(heading)) {
            day = std::atoi(line.c_str() + heading.size());
            continue;
        }
        if (!fs::is_directory(bundles / line)) Fail(list.string() + ": there is no bundle '" + line + "'");
        fetched.push_back({line, day});
    }
    return fetched;
}

// The tables name a bundle by what it holds, so that a change is another file: "Woods.0123456789abcdef.assetbundle".
std::string NameByContent(const std::string& file, const fs::path& packed) {
    const std::string bytes = Read(packed);
    char* digest =
        g_compute_checksum_for_data(G_CHECKSUM_SHA256, reinterpret_cast<const guchar*>(bytes.data()), bytes.size());
    const std::string name = file.substr(0, file.rfind('.')) + "." + std::string(digest, 16) + ".assetbundle";
    g_free(digest);
    return name;
}

// Which bundles there are, and which of them come with the game.
void WriteTables(const fs::path& bundles, const fs::path& packed, const fs::path& fetchedFolder,
                 const fs::path& resources) {
    std::map<int32_t, std::string> known;
    std::string entries, names;
    fs::remove_all(fetchedFolder);
    fs::create_directories(fetchedFolder);
    const auto fetched = FetchedBundles(bundles);
    auto add = [&](const fs::path& folder, bool isLocal, int fromDay = 0) {
        const BundleName name(folder);
        if (auto [other, isNew] = known.emplace(name.hash, name.id); !isNew)
            Fail(folder.string() + ": the game can't tell it from the bundle '" + other->second + "'");
        const std::string file = NameByContent(name.file, packed / name.file);
        if (isLocal) {
            names += (names.empty() ? "\"" : ", \"") + file + "\"";
        } else {
            fs::create_hard_link(packed / name.file, fetchedFolder / file);
        }
        entries += std::string(entries.empty() ? "" : ",") + "\n{\"AssetId\": " + std::to_string(name.hash) +
                   ", \"Filename\": \"" + file + "\", \"IsLocal\": " + (isLocal ? "true" : "false") +
                   (fromDay > 1 ? ", \"FromDay\": " + std::to_string(fromDay) : "") + "}";
    };
    for (auto& bundle : fetched) add(bundles / bundle.name, false, bundle.fromDay);
    for (auto& folder : FoldersIn(bundles))
        if (std::ranges::find(fetched, folder.filename().string(), &Fetched::name) == fetched.end()) add(folder, true);
    Write(resources / tables[0], "{\"class\": \"AssetBundleUrlDatabase\", \"entries\": [" + entries + "\n]}\n");
    Write(resources / tables[1], "{\"filenames\": [" + names + "]}\n");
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
        const auto kind = entry->path().extension();
        const bool isWhole = kind == ".atlas" || kind == ".cutouts" || kind == ".tiles" || kind == ".list";
        if (isWhole) entry.disable_recursion_pending();
        if (isWhole || entry->is_regular_file()) sources.push_back(entry->path());
    }
    std::ranges::sort(sources);
    for (auto& source : sources) {
        const fs::path path = source.lexically_relative(folder);
        const auto extension = path.extension();
        if (path.filename().string().starts_with('.')) continue;
        CheckEnd(source);
        if (extension == ".svg") {
            claim(fs::path(path).replace_extension(".texture"), source);
        } else if (extension == ".atlas" || extension == ".cutouts") {
            claim(fs::path(path).replace_extension(".texture"), source);
            claim(fs::path(path).replace_extension(".json"), source);
            if (extension == ".cutouts") {
                for (auto& name : IconNames(folder / "Scenes"))
                    for (auto* kind : {"", "Halo"}) claim("Icons/" + name + kind + ".texture", source);
                for (auto& name : PassingNames(folder / "Scenes"))
                    claim(fs::path(path).replace_extension() / (name + ".texture"), source);
            }
        } else if (extension == ".changes") {
            const std::string name = fs::path(path).replace_extension().string();
            for (auto* made : {".json", "Changes.texture", "Changes.json"}) claim(name + made, source);
        } else if (extension == ".tiles") {
            const TileGrid grid = GridOf(source);
            claim(fs::path(path).replace_extension(".json"), source);
            for (int i = 0; i < grid.across * grid.down; ++i)
                claim(fs::path(path).replace_extension() /
                          (std::to_string(i % grid.across) + "_" + std::to_string(i / grid.across) + ".texture"),
                      source);
        } else if (extension == ".list") {
            const fs::path joined = fs::path(path).replace_extension(".json");
            claim(joined, source);
            Write(out / joined, path.parent_path() == "Talk" ? MarkPhrases(Joined(source)) : Joined(source));
        } else {
            claim(path, source);
            const bool isTranslated = extension == ".json" && path.parent_path() == "Localization";
            Write(out / path, isTranslated ? MarkPhrases(Read(source)) : Read(source));
            if (extension == ".font") CopyFonts(source, out.parent_path() / "fonts");
        }
    }
    if (!bundles.empty())
        for (const char* name : tables) claim(name, bundles);  // written with the bundles
    fs::create_directories(out);
    std::vector<fs::path> gone;
    for (auto& entry : fs::recursive_directory_iterator(out))
        if (entry.is_regular_file() && entry.path().extension() != ".half" &&  // being written by another command
            !made.contains(entry.path().lexically_relative(out).string()))
            gone.push_back(entry.path());
    for (auto& file : gone) fs::remove(file);
}

// A bundle may be like another one but for what lies in it: LIKE.txt names that one, whose other files it gets.
constexpr const char* likeAnother = "LIKE.txt";

void PackBundle(const std::vector<fs::path>& folders, const fs::path& out) {
    std::map<std::string, fs::path> files;  // by their name in the bundle
    for (auto& folder : folders)
        for (auto& entry : fs::recursive_directory_iterator(folder))
            if (entry.is_regular_file() && entry.path().filename() != likeAnother)
                files.emplace(entry.path().lexically_relative(folder).string(), entry.path());
    fs::create_directories(out.parent_path());
    const std::string half = out.string() + ".half";
    zip_t* zip = zip_open(half.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    if (!zip) Fail(out.string() + ": can't be written");
    for (auto& [name, file] : files) {
        const auto index = zip_file_add(zip, name.c_str(), zip_source_file(zip, file.c_str(), 0, -1), ZIP_FL_ENC_UTF_8);
        if (index < 0) Fail(out.string() + ": " + zip_strerror(zip));
        zip_file_set_mtime(zip, index, 315532800, 0);     // so that equal contents give equal files
        const bool isSmall = file.extension() == ".ogg";  // as it is
        zip_set_file_compression(zip, index, isSmall ? ZIP_CM_STORE : ZIP_CM_DEFLATE, 1);
    }
    if (zip_close(zip) != 0) Fail(out.string() + ": " + zip_strerror(zip));
    fs::rename(half, out);
}

void PackBundles(const fs::path& bundles, const fs::path& folder, const fs::path& out) {
    std::set<std::string> made;
    for (auto& source : FoldersIn(bundles)) {
        std::vector<fs::path> parts{folder / source.filename()};
        if (const fs::path like = source / likeAnother; fs::exists(like)) {
            std::string name = Read(like);
            name.erase(name.find_last_not_of(" \n") + 1);
            parts.push_back(folder / name);
            if (!fs::is_directory(parts.back())) Fail(like.string() + ": there is no bundle '" + name + "'");
        }
        const std::string file = BundleName(source).file;
        made.insert(file);
        bool isOld = !fs::exists(out / file);
        for (auto& part : parts) {
            if (isOld) break;
            const auto packed = fs::last_write_time(out / file);
            for (auto& entry : fs::recursive_directory_iterator(part))  // folders too: a file may have gone
                isOld = isOld || fs::last_write_time(entry) > packed;
            isOld = isOld || fs::last_write_time(part) > packed;
        }
        if (isOld) PackBundle(parts, out / file);
    }
    fs::create_directories(out);
    std::vector<fs::path> gone;
    for (auto& entry : fs::directory_iterator(out))
        if (!made.contains(entry.path().filename().string())) gone.push_back(entry.path());
    for (auto& file : gone) fs::remove(file);
    WriteTables(bundles, out, out.parent_path() / "fetched", out.parent_path() / "resources");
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
        } else if (is("cutouts", 4)) {
            PackCutouts(Look(arguments[1]), {arguments[2], arguments[3]}, arguments[4]);
        } else if (is("tiles", 3)) {
            PackTiles(Look(arguments[1]), arguments[2], arguments[3]);
        } else if (is("picture", 3)) {
            const Picture picture = DrawPicture(Look(arguments[1]), arguments[2]);
            arguments[3].ends_with(".png") ? WriteImage(picture, arguments[3]) : Write(arguments[3], Packed(picture));
        } else if (is("changes", 4)) {
            PackChanges(Look(arguments[1]), arguments[2], arguments[3], arguments[4]);
        } else if (is("bundles", 3)) {
            PackBundles(arguments[1], arguments[2], arguments[3]);
        } else if (is("sheet", 4)) {
            DrawSheet(Look(arguments[1]), arguments[2], std::stod(arguments[3]),
                      {arguments.begin() + 4, arguments.end()});
        } else {
            std::cerr << "packer files|atlas|cutouts|tiles|picture|bundles|sheet …; the top of tools/packer/Main.cpp "
                         "explains them\n";
            return 2;
        }
    } catch (const std::exception& error) {
        std::cerr << "error: " << error.what() << '\n';
        return 1;
    }
}
