#pragma once

// Who says what in a task. The two who talk stand side by side before the map; a line types itself, a tap shows the rest
// of it, and the next tap goes on. The dialog stays open between the lines of a task, until an action closes it.
//
// On days that DialogVariationConfig names, a line may have words in other styles: "This is <big>mine</big>!"

#include "engine/scene/Curve.h"
#include "game/foundation/Configuration.h"
#include "game/story/ActionLogic.h"
#include "game/views/View.h"

namespace engine {
class SkeletalAnimation;
class SkeletonData;
class Template;
}  // namespace engine
namespace views {
class IViewPresentation;
class UIMultiLabel;
}  // namespace views

namespace content {
class IVistelAssetLoader;
}

namespace story {

class DayContent;

class COMPONENT() MapActionDialog : public MapAction {
public:
    FIELD() std::string speaker;          // one of DialogCharacterDatabase
    FIELD() std::string pose;             // the mood of the face, such as happy; empty: he just talks
    FIELD() std::string text;             // in English
    FIELD() std::string listener;         // on the other side, also before his first word; empty: who has spoken there
    FIELD() std::string listenerPose;     // empty: as suits the speaker's
    FIELD() bool noSpeakerArrow = false;  // nobody is named: a voice from behind a door
    FIELD("view") Handle<engine::Template> dialogOverlayViewTemplate;  // in place of the usual one
    std::vector<std::string> Texts() const override { return {text}; }
};
class COMPONENT() MapActionCloseDialog : public MapAction {};

struct DialogCharacter {
    enum class Side { Left, Right };
    FIELD() std::string Name;                          // in English; what writers call him by
    FIELD() std::string Tag;                           // before his name where tools list people
    FIELD() DialogCharacter::Side side = Side::Right;  // his own; on the other one he is seen turned round
    FIELD("skeleton") std::string figure;              // DayContent finds it
    FIELD() float scale = 1.75f;
    FIELD() Vec2 translationOffset{0, 0};    // from where the others stand
    FIELD() bool ignoreSafeArea = false;     // he stands so much farther out as a notch takes of the screen at his side
    FIELD() bool enableXFade = true;         // one mood leads into the next; else it is there at once
    FIELD() bool useCustomDialogUI = false;  // only heads are seen while he speaks
    Handle<engine::SkeletonData> skeleton;   // once he has spoken
    std::string LocalizedName() const;
};
// In the content's manifest, so that newer days bring their people.
class ASSET() DialogCharacterDatabase : public engine::DataAsset {
public:
    FIELD() std::vector<DialogCharacter> characters;
    DialogCharacter* Find(std::string_view name);
};

struct CONFIG("DialogVariationConfig") DialogVariationConfig {
    DESCRIPTION("Lines may have words in several styles from a given story day on")
    KEY("UseMultiLabelSinceGivenStoryDay") bool UseMultiLabelSinceGivenStoryDay = false;
    KEY("StoryDayToStartUsingMultiLabel") int StoryDayToStartUsingMultiLabel = 0;  // that first story day
    DESCRIPTION("Further story days on which they may")
    KEY("ExtraStoryDaysWithMultiLabel") std::vector<int> ExtraStoryDaysWithMultiLabel;
    bool ShouldUseMultiLabel(int day) const;
};

// How a line was read.
struct DialogOverlayResult {
    bool WasSkipped = false;         // the player went on before all of it was there
    std::optional<double> AllShown;  // when it was, by the game's clock
    double SecondsWaited = 0;        // from then on
    double TotalDuration = 0;
};

class COMPONENT() DialogOverlayView : public views::UIView {
public:
    struct Listener {
        const DialogCharacter* character = nullptr;
        std::string pose;
    };
    FIELD() Handle<engine::SkeletalAnimation> left;
    FIELD() Handle<engine::SkeletalAnimation> right;
    FIELD() Handle<ui::UILabel> nameLabel;
    FIELD() Handle<Object> namePlate;
    FIELD() Handle<ui::UILabel> message;
    FIELD() Handle<views::UIMultiLabel> richMessage;  // in place of it
    FIELD() Handle<Object> bubble;                    // all that he says, with his name
    FIELD() Handle<Object> silence;                   // there once the bubble goes, and heard
    FIELD() Handle<Object> more;                      // all has been said: a tap goes on
    // By seconds, and backwards for who leaves or falls silent: how much of his way he has come, the bubble's size, and his own.
    FIELD() engine::Curve characterRevealCurve = engine::Curve::Linear(0, 0, 0.25f, 1);
    FIELD() engine::Curve speechBoxScaleCurve = engine::Curve::Linear(0, 0, 0.1f, 1);
    FIELD() engine::Curve characterFocusScaleCurve = engine::Curve::Linear(0, 0.92f, 0.2f, 1);
    FIELD() Color CharacterUnfocusedColor{0.87f, 0.82f, 0.92f, 1};  // while he listens
    BUTTON(Dismiss) Event<> Dismissed;

    Routine<> PlayLine(const DialogCharacter* speaker, std::string pose, std::string text, bool isNamed,
                       Listener listener, DialogOverlayResult* result);
    Routine<> Leave();
    using Cast = std::array<const DialogCharacter*, 2>;  // who stands left and right
    Cast CastWith(const DialogCharacter* speaker, const DialogCharacter* listener) const;

private:
    struct Actor {
        const DialogCharacter* character = nullptr;
        std::string pose;                    // it stays while the other one speaks
        float focus = 0;                     // 1: he speaks
        Vec3 home{0, 0, 0}, place{0, 0, 0};  // where everybody would stand, and where he does
    };
    void Write(std::string text);
    bool IsWritten() const;
    void WriteAll();
    Routine<> Slide(int side, bool in);
    Routine<> ShowBubble(bool shown);
    Routine<> Turn(int side, const DialogCharacter* character, std::string pose, bool speaks);
    float Size() const;
    float NotchAt(int side) const;
    bool IsTurnedRound(int side) const { return static_cast<int>(actors[side].character->side) != side; }
    void SetFocus(int side, float focus);
    Routine<> Focus(int side, bool speaks);
    static std::string PoseOfListener(const Actor& actor, const std::string& speakersPose);
    engine::SkeletalAnimation& Figure(int side) { return side ? *right : *left; }
    Actor actors[2];
};

// One line at a time, whoever asks.
class DialogPlayer {
public:
    DialogPlayer(views::IViewPresentation& views, TaskRunEvents& runs, content::IVistelAssetLoader& assets,
                 DayContent& days, ConfigurationService& configuration)
        : views(views),
          assets(assets),
          days(days),
          variation(configuration.GetConfiguration<DialogVariationConfig>()),
          skipped(runs.TaskSkipped, [this](auto&) { isCut = true; }) {}
    bool IsDialogRunning() const { return isRunning; }
    bool IsDialogOpen() const { return static_cast<bool>(view); }
    Event<const ITaskInfo&, const std::string&, const DialogOverlayResult&> LineEnded;  // the text as it was written
    struct Listener {
        std::string name, pose;
    };
    Routine<> Say(const TaskRunContext* run, std::string speaker, std::string pose, std::string text,
                  bool isNamed = true, Listener listener = {}, Handle<engine::Template> ownLook = {});
    Routine<> CloseDialog();
    void Destroy();  // at once

private:
    Routine<> WhileOpen(Routine<> show);
    std::string LookFor(const DialogCharacter* speaker, const DialogCharacter* listener) const;
    const DialogCharacter* FindSpeaker(const std::string& name, const ITaskInfo& task) const;
    views::IViewPresentation& views;
    content::IVistelAssetLoader& assets;
    DayContent& days;
    const ConfigGetter<DialogVariationConfig> variation;
    Handle<DialogOverlayView> view;
    Handle<engine::Template> look;  // of which it is made,
    std::string usualLook;          // and would be for a line that asks for nothing else
    On skipped;
    bool isRunning = false, isCut = false;
    Fiber leaving;  // after a skip
};

}  // namespace story
