/*
 * Reads, writes, lists and deletes files, and settles which folders the game uses. Questions about
 * a file answer with an empty or special value when it is missing, while failed writing, appending
 * and renaming throw std::system_error. For the data and asset folders, a path set by the program
 * goes before the environment, and that before the default; the set paths are shared by the whole
 * process.
 */
#include "engine/base/Files.h"

#include <fcntl.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "engine/base/Log.h"

namespace engine {

namespace fs = std::filesystem;

namespace {
std::string dataFolder, assetFolder;

[[noreturn]] void Fail(const char* what, const std::string& path) {
    throw std::system_error(errno, std::generic_category(), fmt::format("{} '{}'", what, path));
}

void MakeParent(const std::string& path) {
    // A folder that can't be made shows up right afterwards, when the caller fails to open the
    // file in it.
    std::error_code ignored;
    fs::create_directories(fs::path(path).parent_path(), ignored);
}

std::string FromEnvironment(const char* name) {
    const char* value = getenv(name);
    return value ? value : "";
}
}  // namespace

std::optional<std::string> Files::Read(const std::string& path, FileProblem* problem) {
    if (problem) *problem = FileProblem::None;
    std::error_code error;
    std::ifstream file;
    // Linux lets a folder be opened for reading and fails only at the read itself, so folders are
    // turned away first.
    if (!fs::is_directory(path, error)) file.open(path, std::ios::binary);
    if (!file.is_open() || !file) {
        if (problem)
            *problem = errno == EACCES                                    ? FileProblem::AccessDenied
                       : !fs::exists(fs::path(path).parent_path(), error) ? FileProblem::FolderMissing
                       : !fs::exists(path, error)                         ? FileProblem::Missing
                                                                          : FileProblem::Other;
        return std::nullopt;
    }
    const auto size = fs::file_size(path, error);
    std::string bytes;
    // Reserves the space without filling it with zeros; the string ends up as long as what was
    // really read.
    bytes.resize_and_overwrite(error ? 0 : size, [&](char* to, size_t length) {
        file.read(to, static_cast<std::streamsize>(length));
        return file.gcount();
    });
    bytes.append(std::istreambuf_iterator<char>(file), {});  // files without a size, or that have grown
    return bytes;
}

void Files::Write(const std::string& path, std::string_view bytes) {
    MakeParent(path);
    // The thread's number keeps writers apart. The new file lies beside the old one, and so on the
    // same file system, which rename needs.
    const std::string fresh = fmt::format("{}.{}.new", path, gettid());  // others may write the same
    const int file = open(fresh.c_str(), O_CREAT | O_WRONLY | O_TRUNC | O_CLOEXEC, 0600);
    if (file < 0) Fail("Can't write", path);
    // write may take fewer bytes than it is given, so the rest is offered again until nothing is
    // left.
    for (size_t at = 0; at < bytes.size();) {
        const ssize_t written = write(file, bytes.data() + at, bytes.size() - at);
        // A signal came before anything was written; the same bytes are tried once more.
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) {
            close(file);
            unlink(fresh.c_str());
            Fail("Can't write", path);
        }
        at += static_cast<size_t>(written);
    }
    close(file);
    // Replaces the old file in one step: whoever opens the path gets the old bytes or the new
    // ones, never a part.
    if (rename(fresh.c_str(), path.c_str()) != 0) Fail("Can't write", path);
}

void Files::Append(const std::string& path, std::string_view bytes) {
    MakeParent(path);
    std::ofstream file(path, std::ios::binary | std::ios::app);
    file.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    // Flushed here because the stream's destructor would swallow a failure.
    if (!file.flush()) Fail("Can't append to", path);
}

bool Files::Exists(const std::string& path) {
    std::error_code error;
    return fs::exists(path, error);
}

int64_t Files::Length(const std::string& path) {
    std::error_code error;
    const auto size = fs::file_size(path, error);
    return error ? -1 : static_cast<int64_t>(size);
}

void Files::Rename(const std::string& from, const std::string& to) {
    if (rename(from.c_str(), to.c_str()) != 0) Fail("Can't rename", from);
}

void Files::Delete(const std::string& path) {
    std::error_code error;
    fs::remove_all(path, error);
    // No warning if the path has gone in the end, for example because somebody else deleted it at
    // the same time.
    if (error && Exists(path)) LogWarning("Not all of '{}' could be deleted: {}", path, error.message());
}

int64_t Files::WrittenAt(const std::string& path) {
    std::error_code error;
    const auto time = fs::last_write_time(path, error);
    if (error) return 0;
    // The file clock may count from another epoch than the system clock, so the time is converted
    // before it is counted in seconds.
    return std::chrono::duration_cast<std::chrono::seconds>(std::chrono::file_clock::to_sys(time).time_since_epoch())
        .count();
}

// A folder that can't be opened gives an empty list. The pattern is held against the file's name
// alone, also below: "*.png" finds "a/b.png".
std::vector<std::string> Files::List(const std::string& folder, std::string_view pattern, bool below) {
    std::vector<std::string> names;
    std::error_code error;
    auto add = [&](const fs::directory_entry& entry) {
        if (entry.is_regular_file(error) && MatchesPattern(entry.path().filename().string(), pattern))
            names.push_back(entry.path().lexically_relative(folder).string());
    };
    if (below) {
        for (auto& entry : fs::recursive_directory_iterator(folder, error)) add(entry);
    } else {
        for (auto& entry : fs::directory_iterator(folder, error)) add(entry);
    }
    std::ranges::sort(names);
    return names;
}

std::string Files::DataFolder() {
    if (!dataFolder.empty()) return dataFolder;
    // A variable that is set but empty counts as not set.
    if (std::string chosen = FromEnvironment("GARDEN_DATA"); !chosen.empty()) return chosen;
    return UserFolder() + "/garden";
}

std::string Files::UserFolder() {
    const std::string chosen = FromEnvironment("XDG_DATA_HOME");
    return chosen.empty() ? FromEnvironment("HOME") + "/.local/share" : chosen;
}

std::string Files::CacheFolder() { return DataFolder() + "/cache"; }

std::string Files::AssetFolder() {
    if (!assetFolder.empty()) return assetFolder;
    if (std::string chosen = FromEnvironment("GARDEN_ASSETS"); !chosen.empty()) return chosen;
    // Looked up once, by the first call that gets this far. The search climbs from the program's
    // folder to the nearest one that contains "packed": for /opt/game/bin/run it tries
    // /opt/game/bin, /opt/game and /opt, and stops at the root. After that, the path is relative
    // to the working directory.
    static const std::string besideProgram = [] {
        std::error_code error;
        for (fs::path folder = fs::read_symlink("/proc/self/exe", error).parent_path(); folder.has_relative_path();
             folder = folder.parent_path())
            if (fs::is_directory(folder / "packed", error)) return (folder / "packed").string();
        return std::string("packed");
    }();
    return besideProgram;
}

void Files::SetDataFolder(std::string path) { dataFolder = std::move(path); }
void Files::SetAssetFolder(std::string path) { assetFolder = std::move(path); }

// A star stands for nothing at first; each later mismatch goes back to the last star and lets it
// take one character more. With "*ab" and "aab", the first a matches, b fails against the second
// a, the star takes the first a, and the rest fits.
bool MatchesPattern(std::string_view name, std::string_view pattern) {
    size_t n = 0, p = 0, star = pattern.npos, mark = 0;
    while (n < name.size()) {
        if (p < pattern.size() && (pattern[p] == '?' || pattern[p] == name[n])) {
            ++n, ++p;
        } else if (p < pattern.size() && pattern[p] == '*') {
            star = p++;
            mark = n;
        } else if (star != pattern.npos) {
            p = star + 1;
            n = ++mark;
        } else {
            return false;
        }
    }
    while (p < pattern.size() && pattern[p] == '*') ++p;
    // Stars left over match nothing, but any other rest of the pattern means that the name was too
    // short.
    return p == pattern.size();
}

std::string ToLower(std::string_view text) {
    // Bytes outside A to Z stay as they are, which keeps UTF-8 sequences whole.
    std::string lower(text);
    for (char& c : lower)
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    return lower;
}

}  // namespace engine
