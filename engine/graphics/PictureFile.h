#pragma once

// Pictures that nobody has seen for a while leave memory, and come back from their files when they are drawn again. Those of
// bundles take some frames for that, also the first time; who knows that one will soon be seen says so until it is:
//
//     ExpectPicture(*texture);

#include "engine/graphics/Graphics.h"

namespace engine {

class FileView;

void ExpectPicture(Texture& texture);
void ExpectPictures(const std::vector<Handle<Texture>>& textures);  // those that are left of them
bool IsPictureAway(const Texture& texture);                         // or still on its way back
// For who shows it now. If not, it leaves a hole, and comes before all that is only expected.
bool IsPictureThere(Texture& texture);
bool HasScreenHoles();  // something that is shown now is still on its way

// While there is one of these, more is handed to the device in a frame: for who waits for large pictures and nothing else.
class PictureHaste {
public:
    PictureHaste() { ++count; }
    ~PictureHaste() { --count; }
    PictureHaste(const PictureHaste&) = delete;
    static bool IsOn() { return count > 0; }

private:
    static inline int count = 0;
};

// How often a picture of the game's package is halved on its way to the device: for who has little memory
// (Texture::skippedLevels), and on a small screen, where thin lines would else fall between its pixels.
int TimesHalved(const Texture& texture);

// Where a picture can be had again, as long as it is as it was there.
struct PictureFile {
    std::shared_ptr<const FileView> view;  // in the game's folder: looked at where it lies
    std::function<std::string()> read;     // in a bundle
    double expectedAt = 0;                 // last
    bool isAway = false;                   // neither on the device nor in memory

    static PictureFile At(const std::string& path);  // for who reads it just now
    static std::unordered_map<Texture*, PictureFile>& All();
    static PictureFile* Of(const Texture& texture);  // none if it has none
};

COMMAND("pictures", "Which large pictures are in memory") std::string ListPictures();

}  // namespace engine
