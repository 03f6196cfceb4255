#include "game/views/spare/DialogFrame.h"

namespace views {

void DialogFrame::Show(const Handle<Component>& part, bool shown) {
    if (part) part->GetObject().SetActive(shown);
}
void DialogFrame::SetText(const Handle<UILabel>& label, const std::string& text) {
    if (label) label->SetText(text);
}

void DialogFrame::SetTitleWordWrap(bool wraps) {
    if (!title) return;
    title->multiLine = wraps;
    title->MarkAsChanged();
}
void DialogFrame::SetHasHeader(bool has) {
    if (header) header->SetActive(has);
}
void DialogFrame::SetHasCornerLeft(bool has) {
    if (cornerLeft) cornerLeft->SetActive(has);
}

MethodReference DialogFrame::ReceiverOf(const Handle<UIButton>& button) {
    return button ? MethodReference{button->receiver, button->methodName} : MethodReference();
}
void DialogFrame::SetReceiver(const Handle<UIButton>& button, const MethodReference& method) {
    if (!button) return;
    button->receiver = method.receiver;
    button->methodName = method.message;
}

float DialogFrame::SizeOf(const Handle<UIElement>& bar, const Handle<UIElement>& reference) {
    return bar && reference && bar->GetObject().IsActive() ? bar->Size().y - reference->Size().y : 0;
}
void DialogFrame::SetSize(const Handle<UIElement>& bar, const Handle<UIElement>& reference, float size,
                          float direction) {
    if (!bar || !reference) return;
    bar->GetObject().SetActive(size >= 0.001f);
    if (size < 0.001f) return;
    bar->SetLocalPosition(reference->LocalPosition() + Vec2(0, direction * size / 2));
    bar->SetSize({bar->Size().x, reference->Size().y + size});
}

}  // namespace views
