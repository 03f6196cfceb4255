#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

[[noreturn]] void Fail(const std::string& message);

std::string Read(const std::filesystem::path& file);
// Leaves files alone whose contents stay, so that nothing that depends on them is made anew.
void Write(const std::filesystem::path& file, std::string_view bytes);
std::vector<std::filesystem::path> FilesIn(const std::filesystem::path& folder, const char* extension);
