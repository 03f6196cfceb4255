#include "game/features/teams/window/Lessons.h"

namespace features::teams {

Routine<> TeamLessons::Teach(std::string tab) {
    static const std::map<std::string, std::string> looks{
        {"CREATE", "CreateTutorialView"}, {"JOIN", "JoinTutorialView"}, {"RANKING", "RankingTutorialView"}};
    Completed done = completed.Load();
    const auto look = looks.find(tab);
    if (look == looks.end() || std::ranges::count(done.Tabs, tab) > 0) co_return;
    co_await Frame{};  // the window, whose first tab this may be, comes before it
    auto& view = needs.assets.Create<TutorialView>("TeamTutorialsAssets/" + look->second);
    if (!co_await views::Ask<bool>(needs.views, view, {{view.ContinuePressed, true}}))
        co_return;  // it was closed otherwise: next time again
    done.Tabs.push_back(tab);
    completed.Save(done);
}

}  // namespace features::teams
