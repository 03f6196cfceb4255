#pragma once

// What a clip can not reach by itself: the colour of a widget, its mesh, the order of drawing.

#include "game/ui/Widget.h"
#include "game/views/View.h"

namespace views {

// A clip animates the colour of a widget through this field.
class COMPONENT() ExposeUIWidgetColorForAnimator : public Component {
public:
    FIELD() Handle<UIWidget> widget;
    FIELD() Color widgetColor;

protected:
    void LateUpdate() override {
        if (widget && !(widget->color == widgetColor)) widget->SetColor(widgetColor);
    }
};

class COMPONENT() ForceUpdateWidget : public Component {
public:
    FIELD() Handle<UIWidget> widget;

protected:
    void LateUpdate() override {
        if (widget) widget->MarkAsChanged();
    }
};

class COMPONENT() SetSortingOrder : public Component {
public:
    FIELD() Handle<engine::Renderer> renderer;
    FIELD() int sortingOrder = 0;

protected:
    void Enabled() override {
        if (renderer) renderer->sortingOrder = sortingOrder;
    }
};

}  // namespace views
