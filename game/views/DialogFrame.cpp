#include "game/views/DialogFrame.h"

namespace views {

namespace {
void Show(const Handle<Object>& part, bool shown) {
    if (part) part->SetActive(shown);
}
}  // namespace

void DialogFrame::SetTitle(const std::string& text) {
    if (title) title->SetText(text);
}
void DialogFrame::SetTitleWordWrap(bool wraps) {
    if (!title) return;
    title->multiLine = wraps;
    title->MarkAsChanged();
}
void DialogFrame::SetHasCloseButton(bool has) {
    if (closeButton) closeButton->GetObject().SetActive(has);
}
void DialogFrame::SetHasHeader(bool has) { Show(header, has); }
void DialogFrame::SetHasCornerLeft(bool has) { Show(cornerLeft, has); }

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
