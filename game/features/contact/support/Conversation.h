#pragma once

// The conversation on screen: a greeting, what both have written, and a line to write in.

#include "game/features/contact/support/Support.h"
#include "game/ui/InputFields.h"
#include "game/views/ListWidget.h"

namespace features::support {

// Somebody's words, in a bubble as high as they are.
class COMPONENT() REQUIRES(ui::UIElement) MessageRenderer : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> messageLabel, dateLabel;
    void Render(const std::string& words, const std::string& date);

protected:
    void Created() override;

private:
    float plainHeight = 0;  // with one line
};

class COMPONENT() ConversationView : public views::UIView {
public:
    FIELD() Handle<views::ListWidget> itemList;
    FIELD() Handle<ui::InputFieldsForm> form;  // with one field
    BUTTON(OnReply) Event<> ReplyClicked;
    BUTTON(DismissClicked) Event<> CloseClicked;
    ui::InputField& Field() const { return *form->fields.at(0); }
};

// One showing of it.
class Conversation {
public:
    Conversation(UserSupport& support, views::IViewPresentation& views) : support(support), views(views) {}
    Routine<> Run();

private:
    void Render();
    void Reply();
    Routine<> Refresh();

    UserSupport& support;
    views::IViewPresentation& views;
    Handle<ConversationView> view;
    Fiber refreshing;
};

}  // namespace features::support
