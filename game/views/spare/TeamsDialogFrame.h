#pragma once

// The frame of a dialog that asks or tells something: with words, two buttons for the answer, and a header of two looks.

#include "game/views/spare/DialogFrame.h"

namespace views {

class COMPONENT() TeamsDialogFrame : public DialogFrame {
public:
    FIELD() Handle<UIButton> confirmButton;
    FIELD() Handle<UIButton> cancelButton;
    FIELD() Handle<Object> headerDefault;
    FIELD() Handle<Object> headerVariant;
    FIELD() Handle<UILabel> confirmButtonLabel;
    FIELD() Handle<UILabel> cancelButtonLabel;
    FIELD() Handle<UILabel> textContent;

    FIELD() bool UsesHeaderVariant() const { return headerVariant && headerVariant->IsActive(); }
    void SetUsesHeaderVariant(bool uses);  // while there is a header
    FIELD() bool HasConfirmButton() const { return confirmButton && confirmButton->IsActiveAndEnabled(); }
    void SetHasConfirmButton(bool has) { Show(confirmButton, has); }
    FIELD() MethodReference ConfirmReceiver() const { return ReceiverOf(confirmButton); }
    void SetConfirmReceiver(const MethodReference& method) { SetReceiver(confirmButton, method); }
    LOCALIZED FIELD() std::string ConfirmButtonLabel() const { return TextOf(confirmButtonLabel); }
    void SetConfirmButtonLabel(const std::string& text) { SetText(confirmButtonLabel, text); }
    FIELD() bool HasCancelButton() const { return cancelButton && cancelButton->IsActiveAndEnabled(); }
    void SetHasCancelButton(bool has) { Show(cancelButton, has); }
    FIELD() MethodReference CancelReceiver() const { return ReceiverOf(cancelButton); }
    void SetCancelReceiver(const MethodReference& method) { SetReceiver(cancelButton, method); }
    LOCALIZED FIELD() std::string CancelButtonLabel() const { return TextOf(cancelButtonLabel); }
    void SetCancelButtonLabel(const std::string& text) { SetText(cancelButtonLabel, text); }
    FIELD() bool HasTextContent() const { return textContent && textContent->GetObject().IsActive(); }
    void SetHasTextContent(bool has) { Show(textContent, has); }
    LOCALIZED FIELD() std::string TextContent() const { return TextOf(textContent); }
    void SetTextContent(const std::string& text) { SetText(textContent, text); }
    FIELD() float BottomSizeMultiplier() const;  // the bar's height, in heights of its reference
    void SetBottomSizeMultiplier(float part);    // a small one hides it
};

}  // namespace views
