#pragma once

// Files, and the folders that the game may use. Paths are UTF-8. Reading what is missing gives none; writing throws.

namespace engine {

enum class FileProblem { None, Missing, FolderMissing, AccessDenied, Other };

class Files {
public:
    static std::optional<std::string> Read(const std::string& path, FileProblem* problem = nullptr);
    static void Write(const std::string& path, std::string_view bytes);  // whole or not at all; makes the parent folder
    static void Append(const std::string& path, std::string_view bytes);
    static bool Exists(const std::string& path);
    static int64_t Length(const std::string& path);  // -1 if missing
    static void Rename(const std::string& from, const std::string& to);
    static void Delete(const std::string& path);        // a folder with all in it; what is missing is fine
    static int64_t WrittenAt(const std::string& path);  // UTC seconds, 0 if missing
    // Names below a folder that match a pattern of * and ?, sorted; relative to the folder.
    static std::vector<std::string> List(const std::string& folder, std::string_view pattern = "*", bool below = false);

    static std::string DataFolder();   // the player's own, kept: $GARDEN_DATA or ~/.local/share/garden
    static std::string UserFolder();   // of whoever uses this machine, for all of his games: ~/.local/share
    static std::string CacheFolder();  // may be emptied at any time
    static std::string AssetFolder();  // packed beside the program
    static void SetDataFolder(std::string path);
    static void SetAssetFolder(std::string path);
};

bool MatchesPattern(std::string_view name, std::string_view pattern);
std::string ToLower(std::string_view ascii);

}  // namespace engine
