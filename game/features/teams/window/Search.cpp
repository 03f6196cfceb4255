/*
 * Lets the player type a name, asks the backend for matching teams and lists them, until he closes
 * the view, his team changes or the connection is lost. SearchTeams ties the events to local
 * lambdas and then waits for the view, so its locals stay alive as long as the handlers need them.
 * FillList runs beside it in a fiber of its own.
 */
#include "game/features/teams/window/Search.h"

#include "engine/base/Text.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"

namespace features::teams {

static constexpr size_t fewestLetters = 3;

static Routine<> FillList(TeamWindow& window, Handle<SearchView> view, std::string words) {
    constexpr int most = 100;
    view->info->SetText("");
    view->list->ShowLoadingGraphics();
    const auto reply = co_await window.needs.calls.Ask(
        backend::SearchTeam,
        {.Filters = {.Name = std::move(words)}, .SortField = "_id", .Descending = true, .MaxResults = most}, {},
        TeamCalls::Wait::Silently);
    // The answer can come after the view has gone or begun to close, and then nothing of it may be
    // touched.
    if (!view || view->IsClosing()) co_return;
    view->list->HideLoadingGraphics();
    if (!reply.WasSuccessful())
        view->info->SetText(L::Get("Something went wrong! Please try again later."));
    else if (reply.result.Teams.empty())
        view->info->SetText(L::Get("There is no such team."));
    window.ShowTeams(*view->list, reply.result.Teams, "TeamMainAssets/ListEntries/SearchTeamEntry",
                     [&window](const TeamDTO& team) { window.Do(window.Join(team)); });
}

static Routine<> OpenKeyboard(const views::IViewPresentation& views, Handle<SearchView> view) {
    // Waits one frame at least, and then until no view is being animated, before the field is
    // selected.
    do co_await Frame{};
    while (views.IsAnimatingViews());
    if (view && !view->IsClosing()) view->form->fields.at(0)->OnSelected({});
}

// What is pressed here runs in the window: joining another team closes this view half-way.
Routine<> SearchTeams(TeamWindow& window) {
    auto& view = window.needs.assets.Create<SearchView>("TeamMainAssets/Views/SearchView");
    Fiber searching;
    auto words = [&] { return view.form->fields.at(0)->Typed(); };
    // Counted in UTF-16 units, so a character outside the basic plane, such as an emoji, counts as
    // two: one emoji and one letter are enough.
    auto isEnough = [&] { return engine::ToUtf16(words()).size() >= fewestLetters; };
    bool hasSearched = false;  // until then "info" asks for more letters, and afterwards it says what has come of it
    auto check = [&] {
        view.search->SetDisabled(!isEnough());
        view.info->GetObject().SetActive(hasSearched || !isEnough());
    };
    auto search = [&] {
        // A press during a running search is dropped, so two answers can't fill the list in turn.
        if (!isEnough() || !searching.IsTerminated()) return;
        hasSearched = true;
        check();
        searching.Start(FillList(window, view, words()));
    };
    auto close = [&] {
        if (!view.IsClosing()) view.Close();
    };
    check();
    const On typed{view.form->InputChanged, [&](const std::string&) { check(); }};
    // A refused join means that the list is out of date, so it is searched anew with the words
    // that are now in the field.
    const On outdated{window.joining.Refused, [&] {
                          if (hasSearched) search();
                      }};
    const On searched{view.SearchPressed, search}, written{view.form->Submit, [&](const std::string&) { search(); }};
    const On pressed{view.list->EntryPressed,
                     [&](const std::string& team, Object&) { window.Do(window.ShowTeam(team)); }};
    const On closed{view.ClosePressed, close}, moved{window.needs.mine.Moved, close},
        lost{window.needs.calls.ConnectionLost, close};
    const Fiber writing(OpenKeyboard(window.needs.views, &view));
    co_await window.needs.views.ShowViewAndWait(view);
}

}  // namespace features::teams
