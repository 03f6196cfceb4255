#pragma once

// How a player looks wherever players are shown: his picture in its frame, and his name.
//
//     portrait face -180,0,-1 92x92                        # in a .view; all else follows from its size
//     text name "" 20,0,-1 250x60
//
//     face->Show(profile.Avatar);                          // FIELD() Handle<accounts::UserImageWidget> face
//     accounts::ShowName(*name, profile.Name);             // whatever he calls himself
//
// Pictures and frames lie in the atlas Profile. A frame that must be earned gets a rule from whoever gives it:
//
//     frames.AddFrameRequirement({"Gold", [this] { return HasSeasonPass(); }});

#include "engine/scene/Component.h"
#include "game/foundation/Routine.h"
#include "game/ui/Names.h"

namespace engine {
class Texture;
}

namespace accounts {

struct Avatar;

// In the order in which a player chooses from them.
std::vector<std::string> AllAvatarSprites();
std::vector<std::string> AllAvatarFrames();

class COMPONENT() UserImageWidget : public engine::Component {
public:
    FIELD() Handle<ui::UISprite> picture;
    FIELD() Handle<ui::UITextureQuad> texture;  // a picture from elsewhere
    FIELD() Handle<ui::UISprite> frame;

    // What is unknown looks like the first of its kind; a picture from the web comes when it has arrived.
    void Show(const Avatar& avatar);

    // Gives the picture of an account elsewhere; none if there is no such picture.
    using WebPicture = std::function<Routine<Handle<engine::Texture>>(std::string url)>;

protected:
    void Started() override;

private:
    void Fit();
    Routine<> ShowFromWeb(WebPicture get, std::string url);
    Fiber download;
    On resized;
};

// Pictures of avatars of this type come from there, for as long as it lives.
class WebPictureSource {
public:
    WebPictureSource(std::string avatarType, UserImageWidget::WebPicture get);
    ~WebPictureSource();
    WebPictureSource(const WebPictureSource&) = delete;

private:
    const std::string avatarType;
};

// Names come from people: in any script, with signs that mean something in our own texts, and as long as they like.
std::string NameToShow(std::string_view name);
void ShowName(ui::UILabel& label, std::string_view name);

struct AvatarFrameRequirement {
    std::string FrameID;
    std::function<bool()> IsRequirementMet;
};

class AvatarFrames {
public:
    Event<> RequirementsChanged;  // to be raised by whoever has added one
    void AddFrameRequirement(AvatarFrameRequirement requirement) { all.push_back(std::move(requirement)); }
    bool IsAvatarFrameAccessible(std::string_view id) const {
        return std::ranges::all_of(all, [&](auto& one) { return one.FrameID != id || one.IsRequirementMet(); });
    }

private:
    std::vector<AvatarFrameRequirement> all;
};

}  // namespace accounts
