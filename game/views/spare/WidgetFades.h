#pragma once

// A widget's colour over time, and what is done again and again while somebody is there:
//
//     co_await FadeAlpha(&label, 0, 1, 0.3f);
//     Repeat(&view.GetObject(), [this] { ShowTimeLeft(); }, 0.5f);

#include "engine/scene/Curve.h"
#include "game/views/View.h"

namespace views {

// By a curve they go no further than to the given ends.
Routine<> FadeAlpha(Handle<UIWidget> widget, float from, float to, float duration, engine::Curve curve = {});
Routine<> AnimateColor(Handle<UIWidget> widget, Color from, Color to, float duration, engine::Curve curve = {});

// From the next frame on, every so many seconds, until the owner has gone; 0: in every frame.
void Repeat(Handle<Object> owner, std::function<void()> method, float interval);

}  // namespace views
