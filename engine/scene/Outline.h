#pragma once

// The short way to write a template: a file "Name.view" with a line for each object, children further in.
//
//     view LivesView 560x580 +OutOfLivesView heart=/heart
//         title "Out of lives" 0,215
//         sprite heart 0,100 140x140 sprite=StarBig color="#FFFFFF80"
//         button buy "Refill" 0,-130 -> BuyClicked(3)
//         close -> CloseClicked
//
// The first word is a kind: the template Kinds/KIND, which says what such a thing is made of and how it looks; "object"
// is an empty one. Files in a folder Scenes take those of Kinds/Scenes first. Then, in any order: a name, the place
// (x,y or x,y,z), the size (WxH), a text, further components (+Class), and fields (name=value, a JSON value or a bare
// word, also in a [list]). "-> Handler" or "-> Handler(payload)" is called on the root. A field is that of the first
// component that has one of the name, the object's own before its children's; label.color=… and UIButton.clickType=…
// choose. layer, angles, scale and active are the object's, icon.active and icon.position those of its kind's child.
// # begins a remark.

#include "engine/base/Asset.h"
#include "engine/base/Json.h"

namespace engine {

// What stands in a template's file, before anything is made of it. Kinds are in every template, many times; so they stay read.
class TemplateSource : public Asset {
public:
    Json json;
};

// The same template as Template.h describes; what is found wrong in it later is still at its line of this text.
Json ReadOutline(std::string_view text, const std::string& file);

// For other files of lines. Both throw std::invalid_argument for what can't be read.
std::vector<std::string> OutlineWords(std::string_view line);  // split at spaces, but not within quotes and brackets
std::string OutlineValue(const std::string& word);             // as JSON; a bare word is a text

}  // namespace engine
