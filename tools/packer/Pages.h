#pragma once

// Many pictures on one page, and the files that hold them.

#include "Art.h"

struct Corner {
    int x, y;
};

std::vector<Picture> DrawAll(const Look& look, const std::vector<std::filesystem::path>& files, double enlarged);

// 1 pixel apart, on the smallest page that holds them all.
Picture Arrange(const std::vector<Picture>& pictures, std::vector<Corner>& corners);

std::string Packed(const Picture& picture);  // a texture's file
void WriteImage(const Picture& picture, const std::filesystem::path& png);

// NAME.texture, and NAME.json for the screens' sprites.
void WriteAtlas(const std::vector<Picture>& pictures, const std::string& out, const std::string& path);
void PackAtlas(const Look& look, const std::filesystem::path& folder, const std::string& out, const std::string& path);

// All of them side by side, to look at.
void DrawSheet(const Look& look, const std::filesystem::path& out, double scale,
               const std::vector<std::filesystem::path>& sources);
