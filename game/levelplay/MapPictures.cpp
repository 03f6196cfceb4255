#include "game/levelplay/MapPictures.h"

#include "engine/base/Clock.h"
#include "engine/graphics/PictureFile.h"
#include "engine/scene/Application.h"

namespace levelplay {

std::vector<Handle<engine::Texture>> MapPictures::ShownNow() {
    constexpr double justNow = 0.5;  // seconds
    std::vector<Handle<engine::Texture>> pictures;
    for (auto& [picture, file] : engine::PictureFile::All())
        if (engine::Clock::Time() - file.expectedAt < justNow) pictures.emplace_back(picture);
    return pictures;
}

void MapPictures::Expect() {
    constexpr double longest = 30;  // who stays longer may need the memory for another attempt
    expectedUntil = engine::Clock::Time() + longest;
    frame = On(engine::Application::FrameBegan, [this] {
        if (engine::Clock::Time() > expectedUntil) return frame.End();
        engine::ExpectPictures(shown);
    });
}

}  // namespace levelplay
