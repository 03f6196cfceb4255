#include "game/features/teams/window/Founding.h"

#include "engine/base/Text.h"
#include "game/analytics/Analytics.h"
#include "game/economy/Inventory.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Texts.h"
#include "game/ui/Label.h"

namespace features::teams {

using backend::ReturnCode;

static constexpr const char* closedType = "closed";
static constexpr const char* noBanner = "You need to choose a banner for your team.";
static constexpr const char* badName =
    "The chosen team name is invalid. Emojis and other special characters are not allowed.";

int LevelSteps::Closest(int level) const {
    const double steps = std::floor(static_cast<double>(level + 1) / step);
    int found = static_cast<int>(steps) * step - 1;  // the last level of a step: 49, 99 …
    if (found > won) found -= step;                  // who leads a team of better players goes down step by step
    return std::max(found, least);
}

LevelSteps Founding::Levels() const {
    const auto& config = needs.access.config;
    return {config->UnlockedLevel, std::max(config->RequiredLevelStepSize, 1), needs.access.levels.CurrentLevel()};
}

// ---- The form ----

TeamEditor::TeamEditor(TeamForm& form, TeamSettingsDTO now, Founding& founding)
    : form(form),
      settings(std::move(now)),
      current(settings.Banner),
      founding(founding),
      banner(form.BannerPressed,
             [this] {
                 choosing.Start([](this auto, TeamEditor& editor) -> Routine<> {
                     const std::string chosen =
                         co_await editor.founding.ChooseBanner(editor.settings.Banner, editor.current);
                     if (!chosen.empty()) editor.settings.Banner = chosen;
                     editor.Show();
                 }(*this));
             }),
      type(form.TypePressed,
           [this] {
               settings.Type = settings.Type == closedType ? "open" : closedType;
               Show();
           }),
      raise(form.RaisePressed, [this] { SetLevel(this->founding.Levels().Next(settings.RequiredLevel)); }),
      lower(form.LowerPressed, [this] { SetLevel(this->founding.Levels().Previous(settings.RequiredLevel)); }),
      typed(form.GetObject().Get<ui::InputFieldsForm>()->InputChanged,
            [this](const std::string&) { Changed.Raise(); }) {
    Show();
}

void TeamEditor::SetLevel(int level) {
    settings.RequiredLevel = level;
    Show();
}

void TeamEditor::Show() {
    ShowEmblem(founding.needs.assets, *form.emblem, settings.Banner);
    form.typeLabel->SetText(L::Get(settings.Type == closedType ? "Closed" : "Open"));
    form.levelLabel->SetText(std::to_string(settings.RequiredLevel + 1));
    Changed.Raise();
}

TeamSettingsDTO TeamEditor::Settings() const {
    TeamSettingsDTO written = settings;
    auto& inputs = *form.GetObject().Get<ui::InputFieldsForm>();
    for (auto& field : inputs.fields)
        (field->Id == "Name" ? written.Name : written.Description) =
            inputs.IsInputValid(field->Id) ? field->Typed() : "";
    return written;
}

// ---- Emblems ----

Routine<std::string> Founding::ChooseBanner(std::string chosen, std::string current) {
    auto& view = needs.assets.Create<BannerSelectView>("TeamBannerAssets/BannerSelectView");
    const auto look = needs.assets.GetTemplate("TeamBannerAssets/BannerSelectorWidget");
    std::vector<std::string> all;
    for (auto& banner : BannersOf(needs.assets).banners) all.push_back(banner.id);
    if (chosen.empty() && !all.empty()) chosen = all.front();
    std::vector<On> presses;
    std::vector<BannerCell*> cells;
    auto select = [&](const std::string& banner) {
        chosen = banner;
        for (size_t i = 0; i < all.size(); ++i) cells[i]->chosen->SetActive(all[i] == banner);
    };
    view.grid->BeginAdding();
    for (auto& banner : all) {
        auto& cell = look->Create<BannerCell>();
        ShowEmblem(needs.assets, *cell.emblem, banner);
        cell.current->SetActive(banner == current);
        cells.push_back(&cell);
        presses.emplace_back(cell.GetObject().Get<ui::UIButton>()->Clicked, [&, banner](auto&) { select(banner); });
        view.grid->AddToContent(*ui::GetElement(cell.GetObject()));
    }
    view.grid->EndAdding();
    select(chosen);
    const bool isSure =
        co_await views::Ask<bool>(needs.views, view, {{view.ConfirmPressed, true}, {view.ClosePressed, false}});
    co_return isSure ? chosen : "";
}

// ---- Founding ----

static TeamDTO With(const TeamSettingsDTO& settings, TeamDTO team) {
    team.Type = settings.Type == closedType ? backend::TeamType::closed : backend::TeamType::open;
    team.Name = settings.Name;
    team.Description = settings.Description;
    team.Banner = settings.Banner;
    team.RequiredLevel = settings.RequiredLevel;
    return team;
}

std::string Founding::WhyNot(const TeamSettingsDTO& team) const {
    const auto& config = needs.access.config;
    const std::string_view name = foundation::Trim(team.Name);
    if (name.empty()) return L::Get("You need to choose a name for your team.");
    if (static_cast<int>(engine::ToUtf16(name).size()) < config->MinTeamNameLength)
        return L::Format("Your team's name needs to be at least {0} characters long.", config->MinTeamNameLength);
    if (team.Banner.empty()) return L::Get(noBanner);
    if (needs.inventory.Coins() < config->CostToCreate)
        return L::Format("You need {0} coins to create a team.", config->CostToCreate);
    return "";
}

void Founding::Pay(const Order& founded, const std::string& id) {
    if (id.empty()) return;  // the service says it later
    order.Delete();
    if (std::exchange(record->Paid, id) == id) return;
    record.Save();
    needs.inventory.Consume(economy::InventoryItem::Coin, founded.Price, "Team");  // nothing if he has less by now
    needs.analytics.LogEvent(TeamCreatedEvent(id, founded.Team));
}

void Founding::PayForUnheard() {
    const Order unheard = order.Load();
    if (needs.mine.IsOwner() && unheard.Team.Name == needs.mine.Get().Name) Pay(unheard, needs.mine.Get().Id);
}

Routine<> Founding::Found(TeamSettingsDTO team) {
    if (const std::string why = WhyNot(team); !why.empty()) {
        co_await needs.calls.Tell(L::Get("Error"), why);
        co_return;
    }
    const std::string question = L::Format("Do you want to create a team with the name {0}?", team.Name);
    if (!co_await needs.calls.Confirm(L::Get("Create team?"), question, L::Get("Yes"), L::Get("No"))) co_return;
    const Failure failure{"Failed to create team. Please try again later.",
                          {{ReturnCode::InvalidOrMissingDataInBody, badName},
                           {ReturnCode::NotAllowedOperation, "You're already part of a team."},
                           {ReturnCode::ValidationError, "Team name is forbidden. Please try another name."}}};
    team.Name = foundation::Trim(team.Name);
    const Order founded{team, std::max(needs.access.config->CostToCreate, 0)};
    if (!order.Keep(founded)) co_return;
    const auto reply = co_await needs.calls.Ask(backend::CreateTeam, {team}, failure);
    if (reply.code == ReturnCode::NotAllowedOperation)
        needs.mine.Refresh();  // he is in a team without having heard of it; if it is this one, he has yet to pay
    else if (reply.WasAnswered() && !reply.WasSuccessful())
        order.Delete();
    if (!reply.WasSuccessful()) co_return;
    const std::string id = reply.result.Team.value_or(backend::CreatedDTO()).Id;
    Pay(founded, id);
    needs.mine.Set(With(team, {.Id = id, .Owner = needs.mine.ProfileId(), .MembersCount = 1}));
    needs.mine.Refresh();
}

// ---- Changing it ----

Routine<bool> Founding::Change(TeamSettingsDTO team) {
    if (team.Banner.empty()) {
        co_await needs.calls.Tell(L::Get("Error"), L::Get(noBanner));
        co_return false;
    }
    const Failure failure{"Failed to update team. Please try again later.",
                          {{ReturnCode::InvalidOrMissingDataInBody, badName}}};
    if (!(co_await needs.calls.Ask(backend::UpdateTeam, {team}, failure)).WasSuccessful()) co_return false;
    needs.analytics.LogEvent(TeamUpdatedEvent(needs.mine.Get().Id, team));
    if (needs.mine.IsOwner()) needs.mine.Set(With(team, needs.mine.Get()));  // also if the line breaks now
    needs.mine.Refresh();
    co_return true;
}

Routine<bool> Founding::Edit() {
    const TeamDTO& team = needs.mine.Get();
    const TeamSettingsDTO before{.Name = team.Name,
                                 .Description = team.Description,
                                 .Type = team.Type == backend::TeamType::closed ? closedType : "open",
                                 .Banner = team.Banner,
                                 .RequiredLevel = team.RequiredLevel};
    auto& view = needs.assets.Create<EditView>("TeamMainAssets/Views/EditView");
    accounts::ShowName(*view.title, team.Name);
    if (!team.Description.empty())
        view.form->GetObject().Get<ui::InputFieldsForm>()->SetFieldValues({{"Description", team.Description}});
    TeamEditor editor(*view.form, before, *this);
    Fiber saving;
    const auto leave = [shown = Handle(view)] {
        if (shown && !shown->IsClosing()) shown->Close();
    };
    const On close{view.ClosePressed, leave}, lost{needs.calls.ConnectionLost, leave}, moved{needs.mine.Moved, leave};
    On done{
        view.form->DonePressed, [&] {
            TeamSettingsDTO now = editor.Settings();
            now.Name = before.Name;
            if (!saving.IsTerminated()) return;
            if (now == before) return view.Close();
            saving.Start([](this auto, Founding& founding, TeamSettingsDTO now, Handle<EditView> view) -> Routine<> {
                if (co_await founding.Change(std::move(now)) && view && !view->IsClosing()) view->Close();
            }(*this, std::move(now), view));
        }};
    co_await needs.views.ShowViewAndWait(view);
    co_return !needs.mine.IsMember();
}

}  // namespace features::teams
