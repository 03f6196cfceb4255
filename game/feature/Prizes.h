#pragma once

// Great prizes, which are more than a number on a counter: an animal that will live in the garden. They are shown as they live
// and move, in any view. Whoever promises one asks by its id, which is also the name of its item:
//
//     if (const auto prize = needs.prizes.Find("Fox"); prize && !prize->isOwned)
//         ShowPrize(*prize, view.prizePivot->GetObject());             // as large as the pivot's element
//     …
//     auto fox = needs.rewards.Grant({{"Fox", 1}}, "Season");
//     co_await needs.prizes.Celebrate("Fox");                          // has a view of its own
//
// and whoever has such prizes says what they are:
//
//     needs.prizes.Register([this](const std::string& id) { return PrizeOf(id); });

#include "engine/scene/Template.h"
#include "game/composition/SystemComposer.h"
#include "game/views/Presentation.h"

namespace features {

struct Prize {
    std::string id, name;            // the name as the player reads it, as all texts here
    std::string promise, welcome;    // a sentence: before he has it, and once it is his
    Handle<engine::Template> model;  // with clips: a figure of the map, or a picture that moves
    std::string idle, reaction;      // the clips; without a reaction it is just there
    bool isOwned = false;
};

enum class PrizeMoves {
    Idle,
    Still,      // such as one behind a lock
    Celebrates  // and is idle afterwards
};
// transition: seconds from its reaction into being idle.
engine::Object& ShowPrize(const Prize& prize, engine::Object& pivot, PrizeMoves moves = PrizeMoves::Idle,
                          float transition = 0);

// Keeps it moving, also when its view has been hidden for a while.
class COMPONENT() PrizePresenter : public engine::Component {
public:
    void Present(std::string idle, std::string reaction, bool isStill, float transition);

protected:
    void Enabled() override { Play(); }
    void Update() override;

private:
    void Play();
    std::string idle, reaction;  // none once it has been seen
    bool isStill = false;
    float transition = 0;
};

class Prizes {
public:
    // None for what it doesn't know, and while that can't be shown yet.
    using Source = std::function<std::optional<Prize>(const std::string& id)>;
    explicit Prizes(views::IViewPresentation& views) : views(views) {}

    mutable Event<> Came;                  // one that could not be shown yet
    Event<const std::string&> Celebrated;  // he has read that it is his

    void Register(Source source) { sources.push_back(std::move(source)); }
    std::optional<Prize> Find(const std::string& id) const;
    Routine<> Celebrate(std::string id);

private:
    views::IViewPresentation& views;
    std::vector<Source> sources;
};

class COMPONENT() FinalPrizeView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<ui::UILabel> description;
    FIELD() Handle<engine::Object> prizePresenterPivot;
    FIELD() float transitionLength = 0.3f;
    FIELD() float finalPrizeScaleFactor = 1;  // so much larger than its place
    BUTTON(CloseClicked) Event<> Closed;
};

}  // namespace features
