#pragma once

// Views that show one piece of data: made, filled once, shown, and waited for.
//
//     class IntroView : public SimpleView<IntroData> { void Refresh(const IntroData& data) override { … } };
//
//     ViewDisplayer<IntroData> intro{presentation, [this]() -> auto& { return assets.CreateIntroView(); },
//                                    [this] { return IntroData{…}; }};
//     co_await intro.Display();                   // until it is closed, by whomever
//     co_await intro.Display(mediator);           // as a placement's pop-up; never stops the ones after it

#include "game/views/Presentation.h"

namespace views {

template <class Data> class SimpleView : public UIView {
public:
    Event<> CloseViewTriggered;  // it asks to be closed
    Event<> InfoPressed;         // and for the view that explains it
    virtual void Refresh(const Data& data) = 0;
};

template <class Data> struct ViewDisplayer {
    IViewPresentation& presentation;
    std::function<SimpleView<Data>&()> InstantiateView;
    std::function<Data()> Get;
    std::function<Routine<>()> DisplayInfo;  // ends with the view; a second press starts it anew

    Routine<> Display() { return Display(presentation); }
    Routine<> Display(IViewPresentation& through) {
        SimpleView<Data>& view = InstantiateView();
        Handle<UIView> shown = &view;
        view.Refresh(Get());
        Fiber info;
        On pressed{view.InfoPressed, [&] {
                       if (DisplayInfo) info.Start(DisplayInfo());
                   }};
        On asked{view.CloseViewTriggered, [shown] {
                     if (shown && !shown->IsClosing()) shown->Close();
                 }};
        through.ShowView(view);
        ScopedView closes{shown};  // cut short, nobody would hear it ask any more
        while (shown && !shown->IsClosing()) co_await Frame{};
    }
};

}  // namespace views
