/*
 * Reads, writes and lists files for the packer. Failures are thrown as exceptions, which main
 * prints before it returns 1.
 */
#include "Files.h"

#include <algorithm>
#include <fstream>
#include <stdexcept>

namespace fs = std::filesystem;

void Fail(const std::string& message) { throw std::runtime_error(message); }

std::string Read(const fs::path& file) {
    std::ifstream stream(file, std::ios::binary);
    if (!stream) Fail(file.string() + ": can't be read");
    std::string bytes{std::istreambuf_iterator<char>(stream), {}};
    if (bytes.starts_with("\xEF\xBB\xBF")) bytes.erase(0, 3);  // so some editors begin a text
    return bytes;
}

void Write(const fs::path& file, std::string_view bytes) {
    // Sizes are compared first, which spares reading most changed files.
    if (fs::exists(file) && fs::file_size(file) == bytes.size() && Read(file) == bytes) return;
    fs::create_directories(file.parent_path());
    // Written beside the target and then renamed, so that nobody finds a half-written file under
    // the final name.
    const fs::path half = file.string() + ".half";
    std::ofstream(half, std::ios::binary) << bytes;
    fs::rename(half, file);
}

std::vector<fs::path> FilesIn(const fs::path& folder, const char* extension) {
    std::vector<fs::path> files;
    if (!fs::exists(folder)) return files;
    for (auto& entry : fs::directory_iterator(folder))
        if (entry.path().extension() == extension) files.push_back(entry.path());
    // Directories come in no certain order; sorting keeps the output equal between runs.
    std::ranges::sort(files);
    return files;
}
