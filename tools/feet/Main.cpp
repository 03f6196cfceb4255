// Finds out what a new picture of the map takes up of the ground, so that people walk around it, and writes that into its file:
//
//     cmake --build build/dev --target feet
//     build/dev/feet assets/garden/Cart.svg             a body; flatx, flatz, lying and quad stand for what has no thickness
//     build/dev/feet flatx assets/garden/Fence.svg
//
// Pictures that are made of bodies need none, and one that has a foot keeps it. Where it is wrong, correct it by hand
// (tools/packer/Cutouts.h).

#include <cmath>
#include <iostream>

#include "Silhouette.h"
#include "tools/packer/Files.h"

namespace fs = std::filesystem;

static Body Fit(const std::string& form, const fs::path& file) {
    Picture picture = DrawPicture(Look("assets/look"), file);
    pugi::xml_document document;
    Load(document, file);
    const auto box = Numbers(document.document_element().attribute("viewBox").value(), 4);
    const double scale = picture.width / box[2];
    const Point origin{-box[0] * scale, -box[1] * scale};
    if (form == "quad") return FitQuad(picture, origin, scale);
    return FitBox(picture, origin, scale,
                  form == "flatx"   ? Flat::AlongX
                  : form == "flatz" ? Flat::AlongZ
                  : form == "lying" ? Flat::Lying
                                    : Flat::Nowhere);
}

int main(int count, char** words) {
    std::string form;
    try {
        for (const std::string& word : std::vector<std::string>(words + 1, words + count)) {
            if (!word.ends_with(".svg")) {
                if (word != "flatx" && word != "flatz" && word != "lying" && word != "quad")
                    Fail(word + ": expected flatx, flatz, lying or quad");
                form = word;
                continue;
            }
            std::string text = Read(word);
            const size_t begin = text.find("<svg "), end = text.find('>', begin);
            if (begin == std::string::npos) Fail(word + ": expected <svg>");
            if (text.substr(begin, end - begin).contains(" foot=")) {
                std::cout << word << " has a foot\n";
                continue;
            }
            std::string foot;
            for (auto& corner : FootOf(Fit(form, word)))
                foot += (foot.empty() ? "" : " ") + Number(std::round(corner.x)) + " " + Number(std::round(corner.y));
            Write(word, text.insert(begin + 5, "foot=\"" + foot + "\" "));
            std::cout << word << " stands on " << foot << '\n';
        }
    } catch (const std::exception& error) {
        std::cerr << "error: " << error.what() << '\n';
        return 1;
    }
}
