#include "game/features/account/profile/Profile.h"

#include "engine/assets/Resources.h"
#include "game/backend/Appearance.h"
#include "game/foundation/Localization.h"
#include "game/platform/DeviceUtils.h"
#include "game/ui/Label.h"

namespace features::profile {

// ---- The view ----

void ProfileEditView::Initialize(const std::string& name, const Avatar& current,
                                 const std::optional<Avatar>& ownPicture) {
    features = current.Features;
    if (!name.empty()) nameInputFieldsForm->SetFieldValues({{PROFILE_NAME_INPUT_KEY, name}});
    std::vector<Avatar> all;
    if (ownPicture) all.push_back(*ownPicture);
    for (auto& sprite : accounts::AllAvatarSprites()) all.push_back({.Id = sprite, .Type = "game"});

    const auto look = engine::Resources::Load<engine::Template>("ProfileViews/AvatarSelectorWidget");
    gridPanel->BeginAdding();
    for (auto& avatar : all) {
        auto& tile = look->Create<AvatarSelectorWidget>();
        tile.GetObject().name = avatar.Id;
        tile.image->Show(avatar);
        tile.checkMark->SetActive(avatar.Id == current.Id && avatar.Type == current.Type);
        gridPanel->AddToContent(*ui::GetElement(tile.GetObject()));
        choices.push_back({avatar, &tile, On(tile.Pressed, [this, avatar] { Select(avatar); })});
    }
    gridPanel->EndAdding();
    if (current.Id.empty() && !all.empty()) {
        Select(all.front());
    } else {
        Select(current);
    }
    const auto chosen = std::ranges::find_if(choices, [](auto& one) { return one.tile->selectionFrame->IsActive(); });
    if (chosen != choices.end()) gridPanel->SetScrollToItem(static_cast<int>(chosen - choices.begin()));
}

void ProfileEditView::Select(const Avatar& avatar) {
    selected = {avatar.Id, avatar.Type, features};
    face->Show(selected);
    for (auto& choice : choices)
        choice.tile->selectionFrame->SetActive(choice.avatar.Id == avatar.Id && choice.avatar.Type == avatar.Type);
}

std::string ProfileEditView::GetTypedName() const { return nameInputFieldsForm->fields.at(0)->Typed(); }

void EditProfileButton::Show(const accounts::Profile& profile) const {
    face->Show(profile.Avatar);
    accounts::ShowName(*name, profile.IsValid() ? profile.Name : L::Get("Who are you?"));
}

// ---- The feature ----

void Profile::Refresh() const {
    if (auto* live = dynamic_cast<EditProfileButton*>(button.Live())) live->Show(needs.profiles.GetLocalProfile());
}

std::optional<Avatar> Profile::OwnPicture() const {
    auto& user = needs.google.GetCurrentGoogleUser();
    if (!user || user->PictureUrl.empty()) return std::nullopt;
    return Avatar{.Id = user->PictureUrl, .Type = needs.google.AccountType()};
}

Routine<> Profile::Tell(std::string message) {
    co_await views::Tell(needs.views, L::Get("Error"), L::Get(message), "OK");
}

Routine<bool> Profile::ShowEditView() {
    if (!needs.connection.IsConnected()) {
        co_await Tell("You need to be connected to the internet to edit your profile.");
        co_return false;
    }
    needs.spinner.ShowView(L::Get("Please Wait"));
    {
        OnExit arrived{[this] { needs.spinner.CloseView(); }};
        co_await needs.profiles.Synchronize();
    }
    auto& view = Create<ProfileEditView>("ProfileViews/ProfileEditView");
    const accounts::Profile current = needs.profiles.GetLocalProfile();
    const auto user = needs.externalAccounts.GetUser();
    view.title->SetText(L::Get(current.IsValid() ? view.editProfileHeaderText : view.createProfileHeaderText));
    const std::string name = current.IsValid() ? current.Name : user ? user->FirstName : "";
    view.Initialize(unsavedName.empty() ? name : unsavedName, current.Avatar, OwnPicture());

    const views::ScopedView closes{&view};
    if (!co_await views::Ask<bool>(needs.views, view, views::Closes::ByCaller, {{view.ConfirmPressed, true}}))
        co_return false;
    Avatar chosen = view.GetSelectedAvatar();
    chosen.Features = needs.profiles.GetLocalProfile().Avatar.Features;  // he may have got a frame meanwhile
    co_return co_await Save(view.GetTypedName(), std::move(chosen));
}

Routine<bool> Profile::Save(std::string name, Avatar avatar) {
    std::string problem;
    if (backend::HasNothingToSee(name)) {
        problem = "You need to choose a profile name.";
    } else if (backend::SeemsToBeTheTeam(name)) {
        problem = "This name is taken. Please choose another one.";
    } else if (avatar.Id.empty()) {
        problem = "You need to choose an avatar.";
    } else {
        needs.spinner.ShowView(L::Get("Please Wait"));
        isSaving = true;
        OnExit answered{[this] {
            needs.spinner.CloseView();
            isSaving = false;
        }};
        unsavedName = name;
        if (co_await needs.profiles.SetProfileInformation(std::move(name), std::move(avatar)))
            unsavedName.clear();
        else
            problem = "Something went wrong, please try again later";
    }
    UpdateFrame();
    if (problem.empty()) co_return true;
    co_await Tell(problem);
    co_return false;
}

Routine<> Profile::EnsureChosen() {
    if (needs.profiles.HasValidLocalProfile()) co_return;
    needs.spinner.ShowView(L::Get("Please Wait"));  // until the choice comes
    OnExit arrived{[this] { needs.spinner.CloseView(); }};
    if (co_await needs.profiles.EnsureProfileExists()) co_await ShowEditView();
}

// A frame that he may not have any more goes, and the one for everybody comes.
static std::string FrameToWear(const std::string& frame, const accounts::AvatarFrames& frames) {
    const auto settings =
        engine::Resources::Load<AvatarFrameProfileUpdaterSettings>("AvatarFrameProfileUpdaterSettings");
    const std::string& forced = settings->forcedFrameId;
    if (!frame.empty() && !frames.IsAvatarFrameAccessible(frame)) return "";
    return !forced.empty() && frames.IsAvatarFrameAccessible(forced) ? forced : frame;
}

void Profile::UpdateFrame() {
    if (frameUpdate.IsTerminated()) frameUpdate.Start(TellFrame());
}

// While the service takes one, he may have won or lost another: then it is told again.
Routine<> Profile::TellFrame() {
    const accounts::Profile& profile = needs.profiles.GetLocalProfile();
    const auto orDefault = [](const std::string& text, const char* usual) { return text.empty() ? usual : text; };
    std::optional<std::string> told;
    while (profile.IsValid() && !isSaving) {
        const std::string frame = profile.Avatar.GetAvatarFeatures().Frame, wanted = FrameToWear(frame, avatarFrames);
        if (wanted == frame || wanted == told) co_return;
        told = wanted;
        Avatar changed = profile.Avatar;
        changed.Features["frame"] = wanted;
        changed.Type = changed.Id.empty() ? "game" : orDefault(changed.Type, "game");
        changed.Id = orDefault(changed.Id, "default");
        if (!co_await needs.profiles.SetProfileInformation(orDefault(profile.Name, "default"), changed)) co_return;
    }
}

// ---- Pictures from elsewhere ----

Routine<Handle<engine::Texture>> GooglePortraitsSystem::Get(std::string url) {
    constexpr int largestSide = 1024;
    if (!backend::IsPictureOfGoogle(url)) co_return nullptr;
    const bool isKept = pictures.contains(url) || co_await cacher.Cache(url);
    if (isKept && !pictures.contains(url))  // another widget may have shown it meanwhile
        pictures[url] = cacher.LoadTextureFromCache(url, largestSide);
    const auto found = pictures.find(url);
    co_return found == pictures.end() ? nullptr : Handle<engine::Texture>(found->second.get());
}

}  // namespace features::profile
