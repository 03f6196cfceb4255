#pragma once

// Pictures are authored as outlines with a tint; the look says how such an outline is drawn. So all art keeps one
// style, which is changed in one place.
//
//     <svg viewBox="0 0 100 100" width="80">        width in pixels; slice="left top right bottom" for nine-slices
//         <b t="red" d="M50 90 C…"/>                a shape of the look: its layers, drawn in the tint's colours
//         <b t="leaf" oval="50 20 22 9 -15"/>       circle, oval, box, poly and star stand for a path
//         <path fill="{red.deep}" d="…"/>           ordinary SVG, with colours of the look
//     </svg>
//
// The look is a folder of XML files with tints and shapes. In a shape, {name} is an attribute of the element that uses
// it or a default beside the shape's name ({w+4}: that much more), {light} {base} {deep} {rim} are its tint's colours,
// {id} differs each time, and <inside/> stands for what the element holds. <ring> repeats what it holds around a point,
// <scatter> at random.

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <pugixml.hpp>
#include <stdexcept>
#include <string>
#include <vector>

class Look {
public:
    explicit Look(const std::filesystem::path& folder);
    // The picture as plain SVG.
    std::string Draw(const pugi::xml_document& picture) const;

private:
    using Values = std::map<std::string, std::string, std::less<>>;
    struct Drawing;
    void Copy(Drawing& drawing, pugi::xml_node from, pugi::xml_node to, const Values& values, pugi::xml_node inside,
              const Values& outer) const;
    void CopyChildren(Drawing& drawing, pugi::xml_node from, pugi::xml_node to, const Values& values,
                      pugi::xml_node inside, const Values& outer) const;
    std::string Filled(std::string_view text, const Values& values) const;

    std::vector<std::unique_ptr<pugi::xml_document>> files;
    std::map<std::string, pugi::xml_node, std::less<>> shapes;
    Values colours;  // "red.deep"
};

struct Picture {
    std::string name;
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;  // premultiplied, blue in the lowest byte; top row first
    int slice[4] = {0, 0, 0, 0};   // borders that keep their size: left, top, right, bottom
    bool isHalf = false;           // only the left half; the right one is its mirror image
    uint32_t& At(int x, int y) { return pixels[static_cast<size_t>(y) * width + x]; }
};

// Throws, with file and place, if the picture is wrong.
Picture DrawPicture(const Look& look, const std::filesystem::path& file, double enlarged = 1);
