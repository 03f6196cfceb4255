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
// <row> along a line, <scatter> at random. <part name="Lid" at="x y"/> stands for what Lid.svg beside it holds.
//
// Things that stand on the map are made of bodies instead, so that nobody draws their perspective by hand:
//
//     <svg viewBox="-90 -90 180 130">                   0 0 stands on the ground
//         <cast disc="14 10 0 70"/>                     a shadow; disc and solid stand for a path too, see Paths.h
//         <block t="mint" at="-56 14 0" size="8 10 66"/>
//         <drum t="rock" at="0 0 8" r="74 78" h="24"/>
//         <on at="0 -6 69" side="left">…</on>           a flat drawing on a wall, from that place to the right and down
//         <lit t="roof" solid="3 …"/>                   any plane
//     </svg>

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <pugixml.hpp>
#include <stdexcept>
#include <string>
#include <vector>

#include "Paths.h"

struct Area {
    double x, y, width, height;
};

class Look {
public:
    explicit Look(const std::filesystem::path& folder);
    // The picture as plain SVG, or a part of it.
    std::string Draw(const pugi::xml_document& picture, const std::optional<Area>& seen = {}) const;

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

// All of these throw if something is wrong; those that get a file name it, and the place.
void Load(pugi::xml_document& document, const std::filesystem::path& file, pugi::xml_node change = {});
Picture DrawPicture(const Look& look, const std::filesystem::path& file, double enlarged = 1,
                    pugi::xml_node change = {});  // see Changes.h

// Fills a picture that has its size; the drawing may be wider.
void Render(const std::string& svg, Picture& picture, int width);
