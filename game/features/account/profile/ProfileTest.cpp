#include "game/features/account/profile/Profile.h"

#include "engine/device/Phone.h"
#include "engine/device/Plugin.h"
#include "engine/device/WebRequest.h"
#include "engine/device/WebTrouble.h"
#include "engine/scene/Scene.h"
#include "game/backend/BackendTestTypes.h"
#include "game/feature/testing/TestGame.h"
#include "game/settings/Settings.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"

namespace features::profile {

class ProfileTest : public testing::Test {
protected:
    ProfileTest() {
        game.backend.answers[backend::GetProfile.path] = [this](const Json&) {
            return service.IsNull() ? Json(Json::Object{{"returnCode", -19}}) : Reply();
        };
        for (auto* path : {backend::CreateProfile.path, backend::UpdateProfile.path})
            game.backend.answers[path] = [this](const Json& wanted) {
                if (service.IsNull()) service = Json::Object{{"_id", "p1"}};
                for (auto* part : {"userName", "avatar", "publicData"})
                    if (wanted.Has(part)) service[part] = wanted[part];
                return Reply();
            };
        engine::Phone::Get().reachability.reset();
    }
    ~ProfileTest() override { engine::Phone::Get().reachability.reset(); }
    Json Reply() const { return Json::Object{{"profile", service}}; }
    void Write(const char* name) {
        game.Await<ProfileEditView>().nameInputFieldsForm->SetFieldValues({{"Name", name}});
    }
    void CloseDialog() {
        game.Await<views::BasicDialogView>();
        game.Seconds(1);
        game.View<views::BasicDialogView>()->Button0Clicked();
        game.Seconds(1);
    }
    const accounts::Profile& Known() { return game.Get<accounts::ProfileAccess>().GetLocalProfile(); }

    TestGame game;
    Json service;  // the profile as the service has it
};

TEST_F(ProfileTest, AFaceAndANameStayUntilTheyAreChangedAndTheFrameStaysWithThem) {
    auto& profile = game.Get<Profile>();
    profile.avatarFrames.AddFrameRequirement({"Night", [] { return false; }});
    std::optional<bool> isSaved;
    const auto edit = [&](this auto) -> Routine<> { isSaved = co_await profile.ShowEditView(); };
    Fiber editing(edit());
    Write("さくら 🌹");
    const auto all = accounts::AllAvatarSprites();
    // Beside it, where the view opens the next time.
    const std::string face = all.back(), another = all[all.size() - 2];
    const Object& tiles = game.Await<ProfileEditView>().gridPanel->GetObject();
    tiles.FindAllBelow<AvatarSelectorWidget>(engine::Inactive::Include).back()->Pressed.Raise();
    game.Play("tap save\nwait 2");
    EXPECT_EQ(isSaved, true);
    EXPECT_EQ(Known().Name, "さくら 🌹");
    EXPECT_EQ(Known().Avatar.Id, face);

    service["avatar"]["features"]["frame"] = "Gold";
    game.Get<accounts::ProfileAccess>().ClearCachedCloudProfile();
    isSaved.reset();
    editing.Start(edit());
    EXPECT_EQ(game.Await<ProfileEditView>().GetTypedName(), "さくら 🌹");
    EXPECT_EQ(game.View<ProfileEditView>()->GetSelectedAvatar().Id, face);
    game.Play("tap " + another + "\ntap save\nwait 2");
    EXPECT_EQ(isSaved, true);
    EXPECT_EQ(service["avatar"]["value"].Text(), another);
    EXPECT_EQ(service["avatar"]["features"]["frame"].Text(), "Gold");

    editing.Start(edit());
    game.Await<ProfileEditView>();
    const auto earnFrame = [&](this auto) -> Routine<> {
        Avatar framed = Known().Avatar;
        framed.Features["frame"] = "Silver";
        co_await game.Get<accounts::ProfileAccess>().SetProfileInformation(Known().Name, framed);
    };
    Fiber earning(earnFrame());  // while he chooses
    game.Play("tap save\nwait 2");
    EXPECT_EQ(service["avatar"]["features"]["frame"].Text(), "Silver");

    // How far he has come is told by itself.
    service["publicData"] = Json::Object{};
    auto& profiles = game.Get<accounts::ProfileAccess>();
    profiles.ClearCachedCloudProfile();
    Fiber telling(profiles.Synchronize());
    game.Seconds(1);
    EXPECT_TRUE(service["publicData"].Has("userProgression"));
    EXPECT_EQ(Known().Name, "さくら 🌹");
    EXPECT_EQ(Known().Avatar.Id, another);
}

TEST_F(ProfileTest, WhoWaitsForHisFirstChoiceSeesThatItTakesAMoment) {
    bool wasTold = false;
    auto& create = game.backend.answers[backend::CreateProfile.path];
    create = [this, &wasTold, answer = create](const Json& wanted) {
        wasTold = bool(game.View<views::SpinnerView>());
        return answer(wanted);
    };
    Fiber choosing(game.Get<Profile>().EnsureChosen());
    game.Await<ProfileEditView>();
    EXPECT_TRUE(wasTold);
    game.Seconds(1);
    EXPECT_FALSE(game.View<views::SpinnerView>());
}

// He need only press "Save".
TEST_F(ProfileTest, WhoSignsInIsOfferedTheNameAndThePictureThatHeHasThere) {
    const auto site = engine::WebRequest::Serve("https://lh3.googleusercontent.com",
                                                [](auto&) { return engine::WebAnswer{.status = 404}; });
    game.Get<Profile>();
    engine::Plugin::Find("org.corvane.oauth.OAuth")
        ->Script("GetUserInformation", {.answer = Json(R"({"subject": "u1", "given_name": "Rose",
            "id_token": "h.eyJwaWN0dXJlIjoiaHR0cHM6Ly9saDMuZ29vZ2xldXNlcmNvbnRlbnQuY29tL3Jvc2UifQ.s"})")});
    Fiber signingIn([](this auto, accounts::GoogleExternalAccount& google) -> Routine<> {
        co_await google.DoLogin();
    }(game.Get<accounts::GoogleExternalAccount>()));
    game.Seconds(3);
    engine::Plugin::ResetScripts();
    Fiber editing(
        [](this auto, Profile& profile) -> Routine<> { co_await profile.ShowEditView(); }(game.Get<Profile>()));
    game.Await<ProfileEditView>();
    game.Play("wait 1\ntap save\nwait 2");
    EXPECT_EQ(service["userName"].Text(), "Rose");
    EXPECT_EQ(service["avatar"]["type"].Text(), "google");
    EXPECT_EQ(service["avatar"]["value"].Text(), "https://lh3.googleusercontent.com/rose");
}

TEST_F(ProfileTest, WhoIsRefusedHearsWhyAndNothingChanges) {
    auto& profile = game.Get<Profile>();
    std::optional<bool> isSaved;
    const auto edit = [&](this auto) -> Routine<> { isSaved = co_await profile.ShowEditView(); };
    for (auto* name : {"   ", "Rose"}) {  // the service does not take the second one
        if (name[0] == 'R') game.backend.answers.erase(backend::CreateProfile.path);
        isSaved.reset();
        Fiber editing(edit());
        Write(name);
        game.Play("tap save");
        CloseDialog();
        EXPECT_EQ(isSaved, false) << name;
    }
    Fiber again(edit());
    EXPECT_EQ(game.Await<ProfileEditView>().GetTypedName(), "Rose") << "he need not write it anew";
    game.Play("tap close\nwait 1");
    engine::Phone::Get().reachability = 0;
    isSaved.reset();
    Fiber offline(edit());
    CloseDialog();
    EXPECT_EQ(isSaved, false);
    EXPECT_FALSE(Known().IsValid());
    EXPECT_TRUE(service.IsNull());
}

// Its address comes from another player's profile.
TEST_F(ProfileTest, APictureFromElsewhereShowsOnceItHasArrivedUnlessItIsTooLarge) {
    game.Get<GooglePortraitsSystem>();
    const auto site =
        engine::WebRequest::Serve("https://lh3.googleusercontent.com", [](const engine::WebQuestion& question) {
            return engine::WebAnswer{.body = engine::Texture(question.path == "/large" ? 1025 : 64, 2).EncodePng()};
        });
    auto& widget = Create<AvatarSelectorWidget>("ProfileViews/AvatarSelectorWidget");
    for (auto [url, isShown] : {std::pair("https://lh3.googleusercontent.com/ann", true),
                                {"https://lh3.googleusercontent.com/large", false},
                                {"http://lh3.googleusercontent.com/ann", false},
                                {"https://elsewhere.example/ann", false}}) {
        widget.image->Show({.Id = url, .Type = "google", .Features = "rubbish"});
        game.Seconds(1);
        EXPECT_EQ(widget.image->texture->GetObject().IsActive(), isShown) << url;
        EXPECT_EQ(widget.image->picture->GetObject().IsActive(), !isShown) << url;
    }
}

TEST_F(ProfileTest, APictureFromElsewhereShowsInTwoPlacesAtOnce) {
    game.Get<GooglePortraitsSystem>();
    const auto site = engine::WebRequest::Serve("https://lh3.googleusercontent.com", [](auto&) {
        return engine::WebAnswer{.body = engine::Texture(64, 2).EncodePng()};
    });
    engine::WebSlow(1);
    std::vector<AvatarSelectorWidget*> widgets;
    for (int i = 0; i < 2; ++i) {
        widgets.push_back(&Create<AvatarSelectorWidget>("ProfileViews/AvatarSelectorWidget"));
        widgets[i]->image->Show({.Id = "https://lh3.googleusercontent.com/ben", .Type = "google"});
    }
    game.Seconds(3);
    engine::WebOk();
    for (auto* widget : widgets) EXPECT_TRUE(widget->image->texture->texture);
}

TEST_F(ProfileTest, AFrameThatMustBeEarnedGoesWhenItIsNoLongerHis) {
    auto& profile = game.Get<Profile>();
    bool hasPass = true;
    profile.avatarFrames.AddFrameRequirement({"Gold", [&] { return hasPass; }});
    profile.avatarFrames.AddFrameRequirement({"Night", [] { return false; }});
    Fiber saving([](this auto, accounts::ProfileAccess& profiles) -> Routine<> {
        Avatar golden{.Id = "Face01", .Type = "game"};
        golden.Features["frame"] = "Gold";
        co_await profiles.SetProfileInformation("Ann", golden);
    }(game.Get<accounts::ProfileAccess>()));
    game.Seconds(1);
    profile.avatarFrames.RequirementsChanged.Raise();
    game.Seconds(1);
    EXPECT_EQ(Known().Avatar.GetAvatarFeatures().Frame, "Gold");
    hasPass = false;
    profile.avatarFrames.RequirementsChanged.Raise();
    game.Seconds(1);
    EXPECT_EQ(Known().Avatar.GetAvatarFeatures().Frame, "");
    EXPECT_EQ(service["avatar"]["value"].Text(), "Face01");
}

// The golden ticket promises it.
TEST_F(ProfileTest, WhoMayWearTheNightFrameHasIt) {
    auto& profile = game.Get<Profile>();
    bool hasPass = false;
    profile.avatarFrames.AddFrameRequirement({"Night", [&] { return hasPass; }});
    Fiber saving([](this auto, accounts::ProfileAccess& profiles) -> Routine<> {
        co_await profiles.SetProfileInformation("Ann", {.Id = "Face01", .Type = "game"});
    }(game.Get<accounts::ProfileAccess>()));
    for (const bool may : {false, true, false}) {
        hasPass = may;
        profile.avatarFrames.RequirementsChanged.Raise();
        game.Seconds(1);
        EXPECT_EQ(service["avatar"]["features"]["frame"].Text(), may ? "Night" : "");
    }
}

// A new phone hears of his profile a moment before it hears of his ticket.
TEST_F(ProfileTest, AFrameThatIsHisAgainWhileItIsTakenAwayStays) {
    auto& profile = game.Get<Profile>();
    bool hasPass = false;
    profile.avatarFrames.AddFrameRequirement({"Night", [&] { return hasPass; }});
    service = Json::Parse(R"({"_id": "p1", "userName": "Ann",
        "avatar": {"type": "game", "value": "Face01", "features": {"frame": "Night"}}})");
    auto& answer = game.backend.answers[backend::UpdateProfile.path];
    answer = [&, usual = answer](const Json& wanted) {
        if (wanted.Has("avatar") && !std::exchange(hasPass, true)) profile.avatarFrames.RequirementsChanged.Raise();
        return usual(wanted);
    };
    Fiber synchronizing(game.Get<accounts::ProfileAccess>().Synchronize());
    game.Seconds(1);
    EXPECT_TRUE(hasPass);
    EXPECT_EQ(service["avatar"]["features"]["frame"].Text(), "Night");
}

TEST_F(ProfileTest, AFrameThatComesWhileANewNameIsSavedLeavesTheName) {
    auto& profile = game.Get<Profile>();
    bool hasPass = false;
    profile.avatarFrames.AddFrameRequirement({"Night", [&] { return hasPass; }});
    service = Json::Parse(R"({"_id": "p1", "userName": "Ann", "avatar": {"type": "game", "value": "Face01"}})");
    auto& answer = game.backend.answers[backend::UpdateProfile.path];
    answer = [&, usual = answer](const Json& wanted) {
        if (wanted["userName"].Text() == "Rose" && !std::exchange(hasPass, true))
            profile.avatarFrames.RequirementsChanged.Raise();
        return usual(wanted);
    };
    bool isSaved = false;
    Fiber editing([](this auto, Profile& profile, bool& isSaved) -> Routine<> {
        isSaved = co_await profile.ShowEditView();
    }(profile, isSaved));
    Write("Rose");
    game.Play("tap save\nwait 2");
    EXPECT_TRUE(isSaved);
    EXPECT_EQ(service["userName"].Text(), "Rose");
    EXPECT_EQ(service["avatar"]["features"]["frame"].Text(), "Night");
}

TEST_F(ProfileTest, WhoHasDeletedHisAccountSeesNothingOfItInTheSettings) {
    service = Json::Parse(R"({"_id": "p1", "userName": "Bob", "avatar": {"type": "game", "value": "Face02"}})");
    game.Get<Profile>();
    game.Get<settings::SettingsSystem>();
    auto& profiles = game.Get<accounts::ProfileAccess>();
    Fiber synchronizing(profiles.Synchronize());
    game.ShowMap();
    game.Play("tap SettingsButton\nuntil EditProfileButton(Clone)");
    const auto shown = [] {
        return engine::Scene::Find("EditProfileButton(Clone)")->Get<EditProfileButton>()->name->text;
    };
    EXPECT_EQ(shown(), "Bob");
    profiles.ClearCache();
    game.Get<accounts::Account>().LoggedOut.Raise();
    EXPECT_EQ(shown(), "Who are you?");
}

// It never had one, or lost it.
TEST_F(ProfileTest, WhoHasNoPictureGetsTheGamesOwnWithHisFrame) {
    service = Json::Parse(R"({"_id": "p1", "userName": "Bob", "avatar": {"type": "google", "value": ""}})");
    game.Get<Profile>();
    Fiber synchronizing(game.Get<accounts::ProfileAccess>().Synchronize());
    game.Seconds(1);
    EXPECT_EQ(service["avatar"]["type"].Text(), "game");
    EXPECT_EQ(service["avatar"]["value"].Text(), "default");
}

}  // namespace features::profile
