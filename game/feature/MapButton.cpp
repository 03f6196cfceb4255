#include "game/feature/MapButton.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Application.h"
#include "game/foundation/FeatureGuard.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FlowStack.h"
#include "game/foundation/Localization.h"
#include "game/liveops/LiveFeature.h"
#include "game/views/TimerLabel.h"

namespace features {

struct MapButton::Controller : IButtonAreaButtonController {
    Controller(MapButton& button, ButtonAreaButton& live) : button(button), live(&live) {}
    void Setup() override {
        if (live) button.Created(*live);
    }
    void HandleButtonClicked() override { button.Clicked(); }
    MapButton& button;
    const Handle<ButtonAreaButton> live;
};

static void AskDuring(const LiveFeatureBase& event, MapButton::Options& options) {
    const auto limit = [&event]<class R>(std::function<R()>& ask) {
        if (ask) ask = [&event, ask = std::move(ask)] { return event.IsOn() ? ask() : R{}; };
    };
    auto& badge = options.badge;
    for (auto* number : {&badge.redNumber, &badge.greenNumber}) limit(*number);
    for (auto* question : {&options.isThere, &options.hasNews, &badge.redSign, &badge.greenSign}) limit(*question);
    if (!options.secondsLeft) options.secondsLeft = [&event] { return event.SecondsLeft(); };
}

MapButton::MapButton(ButtonAreaRegistration& registration, Options given)
    : registration(registration),
      options(Guarded(std::move(given))),
      newsRequested(registration.NewsRequested,
                    [this](std::vector<ButtonAreaRegistration::News>& news) {
                        if (live && options.hasNews && options.hasNews())
                            news.push_back({live, [this] { return Jump(); }});
                    }),
      returned(engine::Application::FocusChanged,
               [this](bool isBack) {  // the timer counts the game's time, which stood still
                   if (isBack) ShowTimeLeft();
               }),
      asked(registration.EvaluationRequested, [this] { badge.Refresh(); }),
      registrar(
          registration.Register({options.area, [this] { return Look(); },
                                 [this](ButtonAreaButton& made) { return std::make_unique<Controller>(*this, made); }},
                                {&condition})) {
    if (options.assets) {
        options.assets->Require(options.look);
    } else if (!Template::At(options.look).Root().Get<ButtonAreaButton>()) {
        throw std::logic_error(fmt::format("'{}' has no ButtonAreaButton on its root", options.look));
    }
}

MapButton::Options MapButton::Guarded(Options given) {
    if (given.event) AskDuring(*given.event, given);
    given.isThere = foundation::Guarded(std::move(given.isThere));
    given.clicked = foundation::Guarded(std::move(given.clicked));
    given.created.fill = foundation::Guarded(std::move(given.created.fill));
    given.secondsLeft = foundation::Guarded(std::move(given.secondsLeft));
    given.hasNews = foundation::Guarded(std::move(given.hasNews));
    return given;
}

Handle<Template> MapButton::Look() const {
    if (options.assets) return options.assets->GetTemplate(options.look);
    return engine::Resources::Load<Template>(options.look);
}

void MapButton::Created(ButtonAreaButton& button) {
    live = &button;
    badge.ShowOn(button.GetObject());
    auto* timer = button.GetObject().FindBelow<views::TimerWithLabel>(engine::Inactive::Include);
    if (timer && options.secondsLeft) timer->GetObject().SetActive(true);
    ShowTimeLeft();
    if (options.created.fill) options.created.fill(button);
}

void MapButton::ShowTimeLeft() {
    auto* timer = live ? live->GetObject().FindBelow<views::TimerWithLabel>(engine::Inactive::Include) : nullptr;
    if (!timer || !options.secondsLeft) return;
    views::TimerOptions shown{.TimeFormatOptions = DetailedDaysFormatting, .SecondsLeft = options.secondsLeft};
    if (!options.timeUp.empty()) shown.TimesUpLocalizedString = L::Get(options.timeUp);
    timer->Setup(static_cast<float>(options.secondsLeft()), std::move(shown));
}

// From wherever its column has it: that may give it another place meanwhile. An area that keeps distances only rounds it.
Routine<> MapButton::Jump() {
    const Handle<Object> jumping = &live->GetObject();
    Vec3 place = jumping->transform.LocalPosition(), shown = place;
    const auto rise = [&](float height) {
        if (!jumping) return;
        if (glm::distance(jumping->transform.LocalPosition(), shown) > 0.01f)
            place = jumping->transform.LocalPosition();
        jumping->transform.SetLocalPosition(shown = place + Vec3(0, height, 0));
    };
    OnExit rests{[&] { rise(0); }};
    co_await FiberAnimation::Animate(0.5f, [&](float part) {
        rise(std::abs(std::sin(part * 6.28318f)) * (part < 0.5f ? 26 : 10));  // and once more, lower
    });
}

// "LocationHub/LocationHubButton" opens the "LocationHubFlow".
static std::string FlowOfButton(std::string_view look) {
    look.remove_prefix(look.rfind('/') + 1);
    constexpr std::string_view button = "Button";
    if (look.ends_with(button)) look.remove_suffix(button.size());
    return std::string(look) + "Flow";
}

// Its event may have ended within this second: then it is about to go.
void MapButton::Clicked() {
    if (!options.clicked || !flow.expired() || !IsThere()) return;
    auto clicked = FlowOf(FlowOfButton(options.look), options.clicked);
    flow = clicked;
    registration.Flows().Push(std::move(clicked));
}

}  // namespace features
