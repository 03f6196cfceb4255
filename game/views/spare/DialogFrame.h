#pragma once

// The frame of a dialog that has a template of its own, here Letters/Frame: others that show it set its title, its buttons
// and how far its bars reach.
//
//     {"class": "UIInstantiator", "Template": "Letters/Frame",
//      "parameters": {"Title": "Teams", "TopSize": 120, "CloseReceiver": "CloseClicked"},
//      "references": [{"name": "CloseReceiver", "object": "/"}]}
//
// Templates that need no more than title and closing button take the kind `dialog`.

#include "game/ui/Button.h"
#include "game/ui/Instantiator.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/View.h"

namespace views {

class COMPONENT() DialogFrame : public Component {
public:
    FIELD() Handle<UIButton> closeButton;
    FIELD() Handle<UIButton> infoButton;
    FIELD() Handle<UIElement> topBarReference;  // the bar's place and height while its size is 0
    FIELD() Handle<UIElement> topBar;
    FIELD() Handle<UIElement> bottomBarReference;
    FIELD() Handle<UIElement> bottomBar;
    FIELD() Handle<Object> header;
    FIELD() Handle<UILabel> title;
    FIELD() Handle<Object> cornerLeft;

    LOCALIZED FIELD() std::string Title() const { return TextOf(title); }
    void SetTitle(const std::string& text) { SetText(title, text); }
    FIELD() bool TitleWordWrap() const { return title && title->multiLine; }
    void SetTitleWordWrap(bool wraps);
    FIELD() bool HasCloseButton() const { return closeButton && closeButton->GetObject().IsActive(); }
    void SetHasCloseButton(bool has) { Show(closeButton, has); }
    FIELD() bool HasHeader() const { return header && header->IsActive(); }
    void SetHasHeader(bool has);
    FIELD() bool HasCornerLeft() const { return cornerLeft && cornerLeft->IsActive(); }
    void SetHasCornerLeft(bool has);
    FIELD() MethodReference CloseReceiver() const { return ReceiverOf(closeButton); }
    void SetCloseReceiver(const MethodReference& method) { SetReceiver(closeButton, method); }
    FIELD() MethodReference InfoReceiver() const { return ReceiverOf(infoButton); }
    void SetInfoReceiver(const MethodReference& method) { SetReceiver(infoButton, method); }
    FIELD() float TopSize() const { return SizeOf(topBar, topBarReference); }
    void SetTopSize(float size) { SetSize(topBar, topBarReference, size, -1); }
    FIELD() float BottomSize() const { return SizeOf(bottomBar, bottomBarReference); }
    void SetBottomSize(float size) { SetSize(bottomBar, bottomBarReference, size, 1); }

protected:
    static void Show(const Handle<Component>& part, bool shown);
    static std::string TextOf(const Handle<UILabel>& label) { return label ? label->text : ""; }
    static void SetText(const Handle<UILabel>& label, const std::string& text);
    static MethodReference ReceiverOf(const Handle<UIButton>& button);
    static void SetReceiver(const Handle<UIButton>& button, const MethodReference& method);

private:
    static float SizeOf(const Handle<UIElement>& bar, const Handle<UIElement>& reference);
    static void SetSize(const Handle<UIElement>& bar, const Handle<UIElement>& reference, float size, float direction);
};

}  // namespace views
