#include "game/story/TaskChecks.h"

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Files.h"
#include "engine/skeleton/Skeleton.h"
#include "game/audio/Sounds.h"
#include "game/content/ContentManifest.h"
#include "game/foundation/Logging.h"
#include "game/map/Baking.h"
#include "game/map/Definitions.h"
#include "game/map/Lighting.h"
#include "game/story/Choices.h"
#include "game/story/DayContent.h"
#include "game/story/DayNeeds.h"
#include "game/story/Dialogs.h"
#include "game/story/StoryScreens.h"
#include "game/video/Video.h"

namespace story {

using engine::Bundle;
using engine::Resources;

std::shared_ptr<Bundle> OpenPacked(const std::string& id) {
    const std::string file = Bundle::Packaged(content::GetFilenameFriendlyName(id) + ".assetbundle");
    return engine::Files::Exists(file) ? Bundle::Open(file) : nullptr;
}

namespace {

// A moment of an animation will do, if an event marks it.
bool HasMood(const engine::SkeletonData& figure, const std::string& mood) {
    const auto marks = [&](auto* key) { return key->event.name == mood; };
    return figure.FindAnimation(mood) || std::ranges::any_of(figure.animations, [&](auto& animation) {
               return std::ranges::any_of(animation.Events(), marks);
           });
}

// Things that the player gives a name.
std::set<std::string> Nameables() {
    std::set<std::string> ids;
    if (const auto text = Resources::ReadFile("Nameables/NameablesDatabase", ".json"))
        for (auto& one : Json::Parse(*text)["nameables"].Items()) ids.insert(one["id"].Text());
    return ids;
}

struct TaskCheck {
    const MapTask& task;
    const Json& written;
    const std::string& file;
    const StoryWorld& world;
    Bundle& day;

    void Run() const {
        CheckLines();
        CheckNames();
        CheckZooms();
        CheckPlaces();
        CheckEnds();
        CheckSearches();
        CheckBundles();
        CheckAssets();
        CheckPictures();
        CheckSounds();
        CheckLight();
        CheckDark();
        CheckNameables();
        CheckClips();
        CheckLooks();
    }

    template <class... Parts> void Tell(int line, fmt::format_string<Parts...> what, Parts&&... parts) const {
        Log::Error("Story", "{}:{}: {}", file, line, fmt::format(what, std::forward<Parts>(parts)...));
    }
    template <class... Parts>
    void Tell(const MapAction& action, fmt::format_string<Parts...> what, Parts&&... parts) const {
        Tell(action.line, what, std::forward<Parts>(parts)...);
    }

    // ---- What is said ----

    // Who speaks, and with which face.
    void CheckSpeaker(const MapAction& action, const std::string& name, std::string mood) const {
        auto* speaker = world.people.Find(name);
        if (!speaker) return Tell(action, "nobody is called '{}'", name);
        const auto found = FindContent(TypeOf<engine::SkeletonData>, speaker->figure, &day, OpenPacked);
        auto* figure = dynamic_cast<engine::SkeletonData*>(found.Get());
        if (!figure) return Tell(action, "there is no figure '{}' for {}", speaker->figure, name);
        if (mood.empty()) mood = "Talk";
        mood[0] = static_cast<char>(toupper(static_cast<unsigned char>(mood[0])));
        if (!HasMood(*figure, mood)) Tell(action, "{} has no mood '{}'", name, mood);
    }

    void CheckLine(const MapAction& action, const auto& said) const {
        CheckSpeaker(action, said.speaker, said.pose);
        if (said.listener.empty()) return;
        CheckSpeaker(action, said.listener, said.listenerPose);
        if (said.speaker == said.listener) Tell(action, "{} talks to himself", said.speaker);
    }

    void CheckLines() const {
        for (auto* said : task.GetActionsOfType<MapActionDialog>()) CheckLine(*said, *said);
        for (auto* search : task.GetActionsOfType<MapActionMultiTap>())
            for (auto& tap : search->taps)
                if (!tap.text.empty()) CheckLine(*search, tap);
    }

    // Also "{Boat}" in what is said.
    void CheckNameables() const {
        const auto known = Nameables();
        const auto check = [&](int line, const std::string& name) {
            if (!known.contains(name))
                Tell(line, "NameablesDatabase has no '{}', but: {}", name, fmt::join(known, " "));
        };
        const auto checkText = [&](int line, std::string_view text) {
            for (size_t open; (open = text.find('{')) != text.npos; text.remove_prefix(open + 1)) {
                const size_t close = text.find('}', open);
                check(line, std::string(text.substr(open + 1, std::min(close, text.size()) - open - 1)));
            }
        };
        checkText(1, task.title);
        for (auto* action : task.GetActions())
            for (auto& text : action->Texts()) checkText(action->line, text);
        for (auto& action : written["components"].Items())
            if (action.Has("nameable")) check(static_cast<int>(action["line"].Int()), action["nameable"].Text());
    }

    // ---- What is on the map ----

    // An empty one: whichever plays.
    std::set<std::string> MapsWith(const std::string& name) const {
        std::set<std::string> all;
        if (const auto found = world.maps.maps.find(name); found != world.maps.maps.end()) all = found->second;
        for (auto& [mapId, id] : world.residents)
            if (id == name) all.insert(mapId);
        return all;
    }

    // It is done to the player's record, and shows whenever he comes there.
    static bool WorksFromAfar(const MapAction& action) {
        return dynamic_cast<const MapActionChangeProp*>(&action) ||
               dynamic_cast<const MapActionSyncPropVariations*>(&action);
    }

    void CheckNames() const {
        for (auto* action : task.GetActions()) {
            const auto names = action->Names();
            if (!names.empty() && names[0].empty()) Tell(*action, "it does not say who or what");
            for (auto& name : names) {
                if (name.empty()) continue;
                const auto maps = MapsWith(name);
                if (maps.empty())
                    Tell(*action, "nothing on the map is called '{}'", name);
                else if (!maps.contains("") && !maps.contains(task.mapID) && !WorksFromAfar(*action))
                    Tell(*action, "'{}' is on the map {}, but the task plays on {}", name, fmt::join(maps, " "),
                         task.mapID);
            }
        }
    }

    void CheckZooms() const {
        for (auto* zoom : task.GetActionsOfType<MapActionZoom>())
            if (zoom->Direction == MapActionZoom::ZoomDirection::Custom && zoom->objectId.empty() &&
                zoom->zoomTarget.width <= 0)
                Tell(*zoom, "it does not say where: by at=, rect=, or Direction=ZoomOut");
    }

    void CheckPlaces() const {
        for (auto* sent : task.GetActionsOfType<MapActionWithPlace>())
            if (sent->thing.empty() && sent->target == Vec2(0)) Tell(*sent, "it does not say where: by at= or by=");
    }

    // Else the task would stand still.
    void CheckEnds() const {
        constexpr float longestWait = 20;
        if (task.GetActions().empty()) Tell(1, "nothing happens in it");
        for (auto* sent : task.GetActionsOfType<MapActionMove>())
            if (sent->speedMultiplier <= 0) Tell(*sent, "speed={}: he never gets there", sent->speedMultiplier);
        for (auto* wait : task.GetActionsOfType<MapActionWait>())
            if (wait->Delay > longestWait) Tell(*wait, "nobody waits for {} seconds", wait->Delay);
        bool isBlack = false;
        for (auto* action : task.GetActions()) {
            auto* fade = dynamic_cast<const MapActionFade*>(action);
            if (fade && IsDark(fade->fadeBehaviour))
                isBlack = true;
            else if (EndsBlack(*action) || dynamic_cast<const MapActionMessage*>(action))
                isBlack = false;
            const bool waitsForBlack =
                dynamic_cast<const MapActionStay*>(action) || dynamic_cast<const MapActionStayAll*>(action);
            if (waitsForBlack && !isBlack && !action->dontWait)
                Tell(*action, "it waits until the screen is black: add dontWait");
        }
    }

    // Else the player would look for what he can't tap.
    void CheckSearches() const {
        const auto map = world.maps.files.find("MapAreaSceneDatabase_" + task.mapID + ".json");
        const Json::Array bounds = map == world.maps.files.end() ? Json::Array() : map->second["bounds"].Items();
        const auto isOnMap = [&](Vec2 ground) {
            const Vec3 place = map::ClientGameSetup::Get().FromWorld({ground.x, 0, ground.y});
            const auto number = [&](size_t i) { return static_cast<float>(bounds[i].Number()); };
            return Rect{number(0), number(1), number(2), number(3)}.Contains(Vec2(place));
        };
        for (auto* search : task.GetActionsOfType<MapActionMultiTap>()) {
            if (search->taps.empty()) Tell(*search, "it has no place: add lines such as 'Tap by=Bench isCorrect'");
            const bool needsRightOne = search->condition == MultiTapCondition::OneCorrectMustBeTapped;
            if (needsRightOne && std::ranges::none_of(search->taps, &SingleTapInfo::isCorrect))
                Tell(*search, "none of its places is the right one: add isCorrect");
            for (auto& tap : search->taps) {
                if (!tap.thing.empty()) continue;
                if (tap.tapLocation == Vec2(0))
                    Tell(*search, "a Tap does not say where: by at= or by=");
                else if (bounds.size() == 4 && !isOnMap(tap.tapLocation))
                    Tell(*search, "at=[{},{}] is no place on the map", tap.tapLocation.x, tap.tapLocation.y);
            }
        }
    }

    // What people and things are told to do.
    void CheckClips() const {
        for (auto* told : task.GetActionsOfType<MapActionPlayAnimation>()) {
            const auto known = world.clips.find(told->map3dModelId);
            if (known == world.clips.end()) continue;
            for (auto* name : {&told->animation, &told->transitionAnimation})
                if (!name->empty() && !known->second.contains(*name))
                    Tell(*told, "'{}' can't play '{}', but: {}", told->map3dModelId, *name,
                         fmt::join(std::views::keys(known->second), " "));
            const auto played = known->second.find(told->animation);
            if (played != known->second.end() && played->second && !told->dontWait)
                Tell(*told, "'{}' never ends: add dontWait", told->animation);
        }
    }

    // One of its looks has to fit; it may stand in several places.
    void CheckLook(const MapAction& action, const std::string& thing, const std::string& missing,
                   const std::function<bool(const Json& look)>& fits) const {
        if (MapsWith(thing).empty()) return;  // that has been told
        std::vector<std::string> looks;
        for (auto& prop : world.maps.files.at("PropsDatabase.json")["props"].Items()) {
            if (prop["id"].Text() != thing) continue;
            for (auto& look : prop["variations"].Items()) {
                if (fits(look)) return;
                looks.push_back(fmt::format("{} {}", look["id"].Int(), look["name"].Text()));
            }
        }
        if (looks.empty())
            Tell(action, "'{}' is no thing with looks", thing);
        else
            Tell(action, "'{}' has no look {}, but: {}", thing, missing, fmt::join(looks, ", "));
    }
    void CheckChange(const MapAction& action, const std::string& thing, int look) const {
        CheckLook(action, thing, std::to_string(look), [=](auto& one) { return one["id"].Int() == look; });
    }
    // Else the player would be asked, and could not answer.
    void CheckChoice(const MapAction& action, const std::string& thing, const std::string& theme) const {
        CheckLook(action, thing, theme.empty() ? "with an icon" : fmt::format("with an icon and theme={}", theme),
                  [&](auto& one) { return one["isPickable"].Bool() && one["theme"].Text() == theme; });
    }

    void CheckLooks() const {
        for (auto* change : task.GetActionsOfType<MapActionChangeProp>())
            CheckChange(*change, change->decorationObjectId, change->decorationID);
        for (auto* search : task.GetActionsOfType<MapActionMultiTap>())
            for (auto& tap : search->taps)
                for (auto& change : tap.changePropInfos)
                    CheckChange(*search, change.decorationObjectId, change.decorationID);
        for (auto* choice : task.GetActionsOfType<MapActionChoose>()) CheckChoice(*choice, choice->mapDecorationId, {});
        for (auto* choice : task.GetActionsOfType<MapActionUpgradeProp>())
            CheckChoice(*choice, choice->mapDecorationId, choice->themeToUnlock);
        for (auto* sync : task.GetActionsOfType<MapActionSyncPropVariations>())
            for (auto* thing : {&sync->destinationMapPropId, &sync->sourceMapPropId})
                CheckLook(*sync, *thing, {}, [](auto&) { return true; });
    }

    // ---- What is seen and heard besides ----

    // The stories that it asks about, and its films.
    void CheckBundles() const {
        const auto check = [&](const MapAction& action, const std::string& id) {
            if (!OpenPacked(id)) Tell(action, "there is no bundle '{}'", id);
        };
        for (auto* choice : task.GetActionsOfType<MapActionStoryChoices>())
            check(*choice, fmt::format("Story_{}_{:02}", choice->choiceStoryLineId, choice->choiceChapter));
        for (auto* film : task.GetActionsOfType<MapActionPlayVideo>()) check(*film, video::BundleOf(film->video));
    }

    // Pictures and views. A day that lacks one would open for nobody.
    void CheckAssets() const {
        for (auto& action : written["components"].Items()) {
            std::set<std::string> words, assets;
            AddNeeds(Json::Object{{"components", Json::Array{action}}}, words, assets);
            for (auto& asset : assets)
                if (!asset.empty() && !day.Contains(asset) && !OpenPacked(asset) && !IsInGame(asset))
                    Tell(static_cast<int>(action["line"].Int()),
                         "there is no '{}' beside the task, nor in assets/resources", asset);
        }
    }

    // Also for whoever skips, or begins further down: he sees no Message, and no template.
    static bool EndsBlack(const MapAction& action) {
        if (auto* fade = dynamic_cast<const MapActionFade*>(&action)) return !IsDark(fade->fadeBehaviour);
        if (auto* shown = dynamic_cast<const MapActionShowImage*>(&action)) return shown->doInitialFade;
        if (auto* hidden = dynamic_cast<const MapActionHideImage*>(&action)) return hidden->doFade;
        if (auto* shown = dynamic_cast<const MapActionImageReveal*>(&action)) return shown->doInitialFade;
        if (auto* hidden = dynamic_cast<const MapActionHideImageReveal*>(&action)) return hidden->doFade;
        return dynamic_cast<const MapActionPlayVideo*>(&action) || dynamic_cast<const MapActionHideTemplate*>(&action);
    }

    // The black lies over all that is said and asked. The end of the task takes it away.
    void CheckDark() const {
        const MapAction* dark = nullptr;
        for (auto* action : task.GetActions()) {
            if (auto* fade = dynamic_cast<const MapActionFade*>(action); fade && IsDark(fade->fadeBehaviour))
                dark = fade;
            if (EndsBlack(*action)) dark = nullptr;
            const auto change = action->PropChange();
            const bool isForPlayer =
                !action->Texts().empty() || (change && change->wasChoice && change->sourcePropID.empty());
            if (!dark || !isForPlayer || dynamic_cast<const MapActionMessage*>(action)) continue;
            Tell(*std::exchange(dark, nullptr),
                 "the screen may stay black: line {} needs a 'Fade to=RemoveBlack' before it", action->line);
        }
    }

    // The screen would be black.
    void CheckPictures() const {
        const auto check = [&](const MapAction& action, const content::StreamingAsset& shown, const char* field) {
            if (!shown.source.IsValid()) Tell(action, "it does not say what it shows: by {}=", field);
        };
        for (auto* action : task.GetActionsOfType<MapActionShowImage>()) check(*action, action->image, "image");
        for (auto* action : task.GetActionsOfType<MapActionShowTemplate>()) check(*action, action->shown, "template");
        for (auto* action : task.GetActionsOfType<MapActionImageReveal>()) {
            check(*action, action->imageBefore, "imageBefore");
            check(*action, action->imageAfter, "imageAfter");
        }
    }

    void CheckSounds() const {
        for (auto* action : task.GetActionsOfType<MapActionSound>()) {
            const std::string sound = "Audio/" + action->soundEffectAsset;
            const auto isThere = [&](const Type& type) {
                return FindContent(type, sound, &day, OpenPacked) != nullptr;
            };
            if (!isThere(TypeOf<audio::SoundEffectAsset>) && !isThere(TypeOf<engine::Sound>))
                Tell(*action, "there is no sound '{}.ogg' beside the task, nor in assets/resources", sound);
        }
    }

    void CheckLight() const {
        for (auto* action : task.GetActionsOfType<MapActionLightingTheme>()) {
            const auto setup = Resources::Load<map::MapLightingSetup>("MapLightingSetup");
            if (!action->themeID.empty() && !(setup && setup->GetTheme(action->themeID)))
                Tell(*action, "MapLightingSetup has no theme '{}'", action->themeID);
        }
        for (auto* action : task.GetActionsOfType<MapActionPostProcessingProfile>())
            if (const std::string profile = "VistelMap/Profiles/" + action->postProcessingProfileName;
                !action->removePreviousProfile && !IsInGame(profile))
                Tell(*action, "there is no '{}' in assets/resources", profile);
    }
};

}  // namespace

void CheckTask(const MapTask& task, const Json& written, const std::string& file, const StoryWorld& world,
               Bundle& day) {
    TaskCheck{task, written, file, world, day}.Run();
}

}  // namespace story
