#pragma once

// What makes no sense without the service, such as opening a team's page: the player sees that it takes a moment, may
// give up, and is told if nothing came of it.
//
//     const auto team = co_await internetRequired.Run(LoadTeam());        // none: it did not come to an end
//     if (team) ShowTeam(*team);

#include "game/composition/SystemComposer.h"
#include "game/views/SharedViews.h"
#include "game/views/SimpleViews.h"

namespace views {

struct CancelableSpinnerViewData {};  // it says the same each time

class COMPONENT() CancelableSpinnerView : public SimpleView<CancelableSpinnerViewData> {
public:
    FIELD() Handle<engine::Object> closeButtonPivot;
    FIELD() float closeButtonDisplayDelay = 2;  // real seconds, so that nobody gives up by accident

    void Refresh(const CancelableSpinnerViewData&) override {}
    void ViewWillAppear() override;

private:
    Fiber closeButton;
};

class InternetRequiredCommandFlow {
public:
    static constexpr float CommandTimeout = 100;  // real seconds

    InternetRequiredCommandFlow(const platform::InternetConnectionStatus& status, BasicDialogViewController& dialog,
                                IViewPresentation& presentation)
        : status(status), dialog(dialog), presentation(presentation) {}

    template <class T> Routine<std::optional<T>> Run(Routine<T> command) {
        std::optional<T> result;
        co_await RunToItsEnd(Keep(std::move(command), result));
        co_return result;
    }
    Routine<> Tell(std::string header, std::string message);

private:
    template <class T> static Routine<> Keep(Routine<T> command, std::optional<T>& result) {
        result.emplace(co_await std::move(command));
    }
    Routine<> RunToItsEnd(Routine<> command);

    const platform::InternetConnectionStatus& status;
    BasicDialogViewController& dialog;
    IViewPresentation& presentation;
};

struct InternetRequiredSystem : composition::SystemComposer {
    struct Needs {
        platform::InternetConnectionStatus& connection;
        BasicDialogViewController& dialog;
        IViewPresentation& presentation;
    } needs;
    PROVIDES InternetRequiredCommandFlow internetRequiredCommandFlow{needs.connection, needs.dialog,
                                                                     needs.presentation};
};

}  // namespace views
