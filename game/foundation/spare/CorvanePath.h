#pragma once

// Paths of files with forward slashes, whichever they came with; for tools.

#include <unistd.h>

#include <filesystem>

#include "game/foundation/Random.h"

namespace foundation {

struct CorvanePath {
    static constexpr char DirectorySeparatorChar = '/', AltDirectorySeparatorChar = '/', VolumeSeparatorChar = '/',
                          PathSeparator = ':';  // the last: between the paths of a list
    static constexpr std::string_view InvalidFileNameChars{"\0/", 2}, InvalidPathChars{"\0", 1};

    static std::string NormalizeDirectorySeparators(std::string path) {
        std::ranges::replace(path, '\\', '/');
        return path;
    }
    // A second path that begins at the root replaces the first.
    static std::string Combine(const std::string& path1, const std::string& path2) {
        return (std::filesystem::path(NormalizeDirectorySeparators(path1)) / NormalizeDirectorySeparators(path2))
            .string();
    }
    // Joined as they are.
    static std::string Combine(const std::vector<std::string>& paths) {
        return NormalizeDirectorySeparators(fmt::format("{}", fmt::join(paths, "/")));
    }
    static std::string GetDirectoryName(const std::string& path) { return Of(path).parent_path().string(); }
    static std::string GetFullPath(const std::string& path) { return std::filesystem::absolute(Of(path)).string(); }
    static std::string GetFileName(const std::string& path) { return Of(path).filename().string(); }
    static std::string GetFileNameWithoutExtension(const std::string& path) { return Of(path).stem().string(); }
    static std::string GetExtension(const std::string& path) { return Of(path).extension().string(); }
    static bool HasExtension(const std::string& path) { return Of(path).has_extension(); }
    static bool IsPathRooted(const std::string& path) { return Of(path).is_absolute(); }
    static std::string GetPathRoot(const std::string& path) { return Of(path).root_path().string(); }
    static std::string GetTempPath() { return std::filesystem::temp_directory_path().string(); }
    static std::string GetTempFileName() {  // an empty file that nobody else has
        std::string path = Combine(GetTempPath(), "tmpXXXXXX");
        const int file = mkstemp(path.data());
        if (file < 0) throw std::system_error(errno, std::generic_category(), path);
        close(file);
        return path;
    }
    static std::string GetRandomFileName() { return RandomString(8, 9) + "." + RandomString(3, 4); }

private:
    static std::filesystem::path Of(const std::string& path) { return NormalizeDirectorySeparators(path); }
};

}  // namespace foundation
