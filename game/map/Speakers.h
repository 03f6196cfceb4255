#pragma once

// Whoever stands on the map says a line, in a bubble that stays above his head wherever he goes.
//
//     co_await juno.Speak(L::Get("Over here!"), camera);  // until it has been typed
//     co_await juno.HideSpeechBubble();
//
// The bubble lies before the map, on the layer that the camera shows, so that it is as large from near as from afar.

#include "engine/render/Camera.h"
#include "game/map/Figures.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"

namespace map {

// It grows out of the mouth, to the right, as far as the screen allows.
class COMPONENT() SpeechBubble : public Component {
public:
    FIELD() engine::Curve scaleInCurve;
    FIELD() engine::Curve scaleOutCurve;
    FIELD() Handle<Object> scalePivot;
    FIELD() Handle<Object> box;  // the paper and the text; what points at the speaker stays where it is
    FIELD() Handle<ui::UILabel> label;
    FIELD() Handle<ui::UIElement> background;
    FIELD() bool autoResizeBackground = true;
    FIELD() Vec2 minBackgroundSize{50, 35};
    FIELD() float backgroundPadding = 30;
    FIELD() float widestText = 340;  // then it has several lines

    Routine<> Say(std::string text);  // types it; a bubble that is there already stays
    Routine<> FadeOut();
    void Hide();
    bool IsVisible() const { return scalePivot->IsActive(); }
    void PlaceAt(const Vec3& mouth, const engine::Camera& camera);

private:
    Routine<> Scale(const engine::Curve& curve);
    void RefreshText(const std::string& text);
    bool isLeaving = false;  // until he says something more
};

class COMPONENT() ORDER(0, engine::Late::Followers) MapSpeaker : public MapComponent {
public:
    FIELD() Vec3 speechBubbleLocation{0, 110, 0};  // on whoever has no head

    Event<bool> OnSpeakChange, OnListenChange;
    bool IsSpeaking() const { return isSpeaking; }
    int LinesSaid() const { return linesSaid; }       // who ends one sees whether another has followed
    bool IsListening() const { return isListening; }  // to somebody else, until a choice of the story ends that
    void SetIsListening(bool listens) { OnListenChange.Raise(isListening = listens); }
    SpeechBubble* Bubble() const { return speechBubble.Get(); }  // none before his first line

    Routine<> Speak(std::string text, Handle<engine::Camera> camera);
    Routine<> HideSpeechBubble();
    void HideSpeechBubbleInstantly();

protected:
    void LateUpdate() override;
    void Disabled() override { HideSpeechBubbleInstantly(); }
    void Destroyed() override;

private:
    void SetIsSpeaking(bool speaks);
    Vec3 Mouth();
    Handle<SpeechBubble> speechBubble;
    Handle<IMapSpeakerPositionable> head;
    Handle<engine::Camera> camera;
    int linesSaid = 0;
    bool isSpeaking = false, isListening = false;
};

}  // namespace map
