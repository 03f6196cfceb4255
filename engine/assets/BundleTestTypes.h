/*
 * Packs pairs of name and text into a zip archive, replacing what was there, and throws if it
 * can't be written.
 */
#pragma once

#include <zip.h>

#include "engine/base/Files.h"

namespace engine {

// Writes a bundle as the build does.
inline void PackBundle(const std::string& file, const std::vector<std::pair<std::string, std::string>>& entries) {
    Files::Write(file, "");
    zip_t* zip = zip_open(file.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    for (auto& [name, text] : entries)
        zip_file_add(zip, name.c_str(), zip_source_buffer(zip, text.data(), text.size(), 0), 0);
    // libzip reads the texts only here, so the entries must live until then.
    if (zip_close(zip) != 0) throw std::runtime_error("Can't write " + file);
}

}  // namespace engine
