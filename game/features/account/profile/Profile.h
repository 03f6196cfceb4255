#pragma once

// The player chooses his name and his face, as others see them, from a line in the settings. Whoever needs him to have
// both asks first:
//
//     co_await profile.EnsureChosen();                     // shows the choice once, and only to who has never made it

#include "game/accounts/Account.h"
#include "game/accounts/GoogleAccount.h"
#include "game/accounts/Portraits.h"
#include "game/accounts/Profile.h"
#include "game/backend/UrlCache.h"
#include "game/feature/MapButton.h"
#include "game/ui/InputFields.h"
#include "game/ui/ListPanels.h"
#include "game/views/SharedViews.h"

namespace features::profile {

using accounts::Avatar;

// One of the faces to choose from.
class COMPONENT() AvatarSelectorWidget : public engine::Component {
public:
    FIELD() Handle<accounts::UserImageWidget> image;
    FIELD() Handle<Object> checkMark;       // he has it now
    FIELD() Handle<Object> selectionFrame;  // he would get it
    BUTTON(Press) Event<> Pressed;
};

class COMPONENT() ProfileEditView : public views::UIView {
public:
    static constexpr const char* PROFILE_NAME_INPUT_KEY = "Name";
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<accounts::UserImageWidget> face;  // as it would be
    FIELD() Handle<ui::InputFieldsForm> nameInputFieldsForm;
    FIELD() Handle<ui::UIGridPanel> gridPanel;
    FIELD() std::string createProfileHeaderText = "Create Profile", editProfileHeaderText = "Edit Profile";
    BUTTON(Create) Event<> ConfirmPressed;

    // The first choice is an account's own picture, if there is one.
    void Initialize(const std::string& name, const Avatar& current, const std::optional<Avatar>& ownPicture);
    std::string GetTypedName() const;  // empty while he has written none
    const Avatar& GetSelectedAvatar() const { return selected; }

private:
    struct Choice {
        Avatar avatar;
        Handle<AvatarSelectorWidget> tile;
        On pressed;
    };
    void Select(const Avatar& avatar);
    std::vector<Choice> choices;
    Avatar selected;
    Json features = Json::Object{};  // what belongs to every face of his, such as the frame
};

// His line in the settings.
class COMPONENT() EditProfileButton : public ButtonAreaButton {
public:
    FIELD() Handle<accounts::UserImageWidget> face;
    FIELD() Handle<ui::UILabel> name;
    void Show(const accounts::Profile& profile) const;
};

// The frame that everybody wears who may.
class ASSET() AvatarFrameProfileUpdaterSettings : public engine::DataAsset {
public:
    FIELD() std::string forcedFrameId;  // empty: none
};

struct Profile : composition::SystemComposer {
    struct Needs {
        accounts::Account& account;
        accounts::ProfileAccess& profiles;
        accounts::ExternalAccountRepository& externalAccounts;
        accounts::GoogleExternalAccount& google;
        ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
        views::SpinnerViewController& spinner;
        platform::InternetConnectionStatus& connection;
    } needs;
    PROVIDES accounts::AvatarFrames avatarFrames;
    MapButton button{needs.buttons,
                     {.look = "ProfileViews/EditProfileButton",
                      .clicked = [this] { return Edit(); },
                      .created = [this](auto&) { Refresh(); }}};
    On updated{needs.profiles.ProfileUpdated, [this] { Refresh(); }};
    On synchronized{needs.profiles.ProfileSynchronized, [this] { Refresh(), UpdateFrame(); }};
    On loggedOut{needs.account.LoggedOut, [this] {
                     unsavedName.clear();
                     Refresh();  // he may have deleted it
                 }};
    On framesChanged{avatarFrames.RequirementsChanged, [this] { UpdateFrame(); }};

    std::string unsavedName;  // that the service could not take: the player finds it again
    Fiber frameUpdate;
    bool isSaving = false;  // what he has chosen: the frame waits, or it would bring his old name and face back

    Routine<bool> ShowEditView();  // true: he has another name or face now
    Routine<> EnsureChosen();

private:
    Routine<> Edit() {
        if (co_await ShowEditView()) Refresh();
    }
    void Refresh() const;
    void UpdateFrame();
    Routine<> TellFrame();
    Routine<bool> Save(std::string name, Avatar avatar);
    Routine<> Tell(std::string message);
    std::optional<Avatar> OwnPicture() const;
};

// Pictures that players have with Google. Their addresses come from other players: whatever is no small picture is not
// shown.
struct GooglePortraitsSystem : composition::SystemComposer {
    struct Needs {
        backend::UrlCachingService& caching;
    } needs;
    backend::UrlCacher cacher = needs.caching.Create("GooglePortraits", 2 << 20);
    std::map<std::string, std::unique_ptr<engine::Texture>> pictures;  // by address, for as long as the game runs
    accounts::WebPictureSource source{"google", [this](std::string url) { return Get(std::move(url)); }};
    Routine<Handle<engine::Texture>> Get(std::string url);
};

}  // namespace features::profile
