#include "game/features/garden/nameables/Nameables.h"

#include "engine/assets/Resources.h"
#include "engine/base/Text.h"
#include "game/foundation/Assets.h"
#include "game/foundation/LineEnds.h"
#include "game/foundation/RightToLeft.h"
#include "game/foundation/Texts.h"
#include "game/map/Definitions.h"
#include "game/map/Pictures.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"
#include "game/views/StackAnimation.h"

namespace features::nameables {

static void ReplaceAll(std::string& text, const std::string& what, const std::string& by) {
    if (what.empty()) return;
    for (size_t at = 0; (at = text.find(what, at)) != std::string::npos; at += by.size())
        text.replace(at, what.size(), by);
}

std::string Nameable::DefaultName() const { return WithoutLineEnds(L::Get(defaultName)); }

std::string Nameable::OnBoard(std::string name) const {
    for (auto& pattern : replacementPatterns) ReplaceAll(name, pattern.input, pattern.replacement);
    return name;
}

const Nameable* NameablesDatabase::Find(std::string_view id) const {
    auto found = std::ranges::find(nameables, id, &Nameable::id);
    return found == nameables.end() ? nullptr : &*found;
}

void NameablesPersistableState::MergeFromOther(const NameablesPersistableState& newest,
                                               const NameablesPersistableState* /*last*/) {
    for (auto& [id, theirs] : newest.Entries) {
        auto [own, isNew] = Entries.try_emplace(id, theirs);
        const auto age = [](auto& entry) { return std::tie(entry.Timestamp, entry.Name); };  // both phones decide alike
        if (!isNew && age(theirs) > age(own->second)) own->second = theirs;
    }
}

// ---- Names ----

void NameablesModel::SetName(const Nameable& nameable, const std::string& name) {
    auto& entry = state->Entries[nameable.id];
    entry = {name, std::max(DateTime::UtcNow(), entry.Timestamp.AddSeconds(1))};  // later, whatever the clock says
    state.Save();
    NameableNamed.Raise(nameable);
    NameableNamedEvent event;
    event.NameableId = nameable.id;
    event.NewName = GetName(nameable);
    event.IsDefault = event.NewName == nameable.DefaultName();
    analytics.LogEvent(event);
}

std::string NameablesModel::GetName(const Nameable& nameable) const {
    auto entry = state->Entries.find(nameable.id);
    return entry == state->Entries.end() ? nameable.DefaultName() : entry->second.Name;
}

std::string NameablesModel::Replace(const std::string& text) const {
    if (!text.contains('{')) return text;
    std::string replaced = text;
    for (auto& nameable : SingletonAsset<NameablesDatabase>::Instance().nameables) {
        const std::string id = "{" + nameable.id + "}";
        if (!replaced.contains(id)) continue;
        std::string name = GetName(nameable);
        // A text may yet be filled in: what he has typed takes no part in that.
        std::erase_if(name, [](char letter) { return letter == '{' || letter == '}'; });
        ReplaceAll(replaced, id, name);
    }
    // A Hebrew name doesn't turn the sentence that begins with it.
    if (ReadsFromTheRight(engine::ToUtf16(replaced)) && !ReadsFromTheRight(engine::ToUtf16(text)))
        replaced = engine::ToUtf8(std::u16string(1, fromTheLeft)) + replaced;
    return replaced;
}

namespace {

// The texts of the game live longer than any system.
class LocalizationNameReplacer : public ILanguageFormatter {
public:
    explicit LocalizationNameReplacer(std::weak_ptr<const NameablesModel*> model) : model(std::move(model)) {}
    bool DoesApplyToLanguage(LanguageCode) const override { return true; }
    std::string ApplyFormatting(const std::string& text) const override {
        auto names = model.lock();
        return names ? (*names)->Replace(text) : text;
    }

private:
    const std::weak_ptr<const NameablesModel*> model;
};

}  // namespace

// ---- What the player sees ----

std::string NameForm::TypedName() const { return std::string(Trim(form->fields.at(0)->Typed())); }

void Nameables::Begin() {
    if (SingletonAsset<NameablesDatabase>::Instance().nameables.empty()) return;
    texts = std::make_shared<const NameablesModel*>(&model);
    needs.localization.AddFormatter(std::make_unique<LocalizationNameReplacer>(texts));
    needs.logics.Register(engine::TypeOf<MapActionSetName>, [this](auto& action, auto& run) {
        return SetName(&static_cast<MapActionSetName&>(action), &run);
    });
    synced = On(needs.settings.SettingsSynced, [this] {
        for (auto* prop : needs.areas.IterateComponents<map::MapProp>()) WriteNameOn(*prop);
    });
}

Routine<> Nameables::SetName(const MapActionSetName* action, const story::TaskRunContext* run) {
    auto* nameable = SingletonAsset<NameablesDatabase>::Instance().Find(action->nameable);
    if (!nameable) co_return;
    co_await needs.dialogs.CloseDialog();
    co_await Ask(nameable, L::Get(action->title, run->Task.TextContext()), nameable->DefaultName());
}

void Nameables::ShowPicture(ui::UITextureQuad& picture, const Nameable& nameable) const {
    auto* prop = needs.areas.GetMapComponent<map::MapProp>(nameable.prop);  // as he has chosen it
    auto* look = prop && prop->IsBuilt() ? prop->CurrentVariation() : nullptr;
    auto texture = look ? look->LoadIcon() : nullptr;
    if (!texture && !nameable.icon.empty()) texture = engine::Resources::Load<engine::Texture>(nameable.icon);
    picture.GetObject().SetActive(static_cast<bool>(texture));
    if (texture) picture.SetTexture(texture);
}

// Before the player has been asked, it has no board.
void Nameables::WriteNameOn(map::MapProp& prop) const {
    const auto& all = SingletonAsset<NameablesDatabase>::Instance().nameables;
    const auto its = std::ranges::find(all, map::IdOf(prop), &Nameable::prop);
    if (its == all.end() || !its->board || !model.HasBeenNamed(*its)) return;
    Object* board = prop.GetObject().FindChild("NameBoard(Clone)");
    if (!board) {
        board = &engine::Resources::Load<Template>("Nameables/NameBoard")->Create(&prop.GetObject());
        board->SetLayerBelow(prop.GetObject().layer);
        const Vec2 foot(map::ClientGameSetup::Get().FromWorld(prop.GetTransform().Position()));
        map::PlaceInFront(*board, foot + *its->board, 640);
    }
    board->FindBelow<ui::UILabel>(engine::Inactive::Include)->SetText(its->OnBoard(model.GetName(*its)));
}

// There is no way around the first name, but the offered one is there already.
Routine<> Nameables::Ask(const Nameable* nameable, std::string title, std::string present, bool isAnother) {
    Handle<NameForm> view = &Create<NameForm>("Nameables/SetNameView");
    view->title->SetText(title);
    ShowPicture(*view->picture, *nameable);
    view->form->SetFieldValues({{"Name", present}});
    if (isAnother) {  // from the list of names
        view->close->SetActive(true);
        view->GetObject().Add<views::ViewStackAnimationTrigger>().disableOtherBackfillQuads = true;
    }
    bool isNamed = false;  // at once, and not when the form has gone
    On confirmed{view->ConfirmClicked, [&] {
                     if (std::exchange(isNamed, true)) return;
                     const std::string name = view->TypedName();
                     model.SetName(*nameable, name.empty() ? present : name);
                 }};
    co_await views::Ask<bool>(needs.views, *view, views::Closes::NextFrame,
                              {{view->ConfirmClicked, true}, {view->CloseClicked, false}});
}

std::vector<const Nameable*> Nameables::GetThoseToName() const {
    std::vector<const Nameable*> found;
    const auto database = needs.assets.LoadAsset<map::PropsDatabase>();
    for (auto& nameable : SingletonAsset<NameablesDatabase>::Instance().nameables) {
        auto* prop = database ? database->GetProp(nameable.prop) : nullptr;
        auto* look = prop ? prop->GetVariation(needs.props.GetPropSkin(nameable.prop)) : nullptr;
        if (model.HasBeenNamed(nameable) || (look && look->isPickable)) found.push_back(&nameable);
    }
    return found;
}

Routine<> Nameables::Edit() {
    Handle<EditNameablesView> view = &Create<EditNameablesView>("Nameables/EditNameablesView");
    const auto look = engine::Resources::Load<Template>("Nameables/NameableListItem");
    const Nameable* pressed = nullptr;
    struct Line {
        const Nameable* nameable;
        Handle<NameableListItem> item;
        On pressed;
    };
    std::vector<Line> lines;
    view->list->BeginAdding();
    for (auto* nameable : GetThoseToName()) {
        auto& item = look->Create<NameableListItem>();
        item.name->SetText(model.GetName(*nameable));
        ShowPicture(*item.picture, *nameable);
        view->list->AddToContent(*ui::GetElement(item.GetObject()));
        lines.push_back({nameable, &item, On(item.Pressed, [&pressed, nameable] { pressed = nameable; })});
    }
    view->list->EndAdding();
    On renamed{model.NameableNamed, [&](const Nameable& nameable) {
                   for (auto& line : lines)
                       if (line.nameable == &nameable && line.item) line.item->name->SetText(model.GetName(nameable));
               }};
    bool isDone = false;
    On close{view->CloseClicked, [&] { isDone = true; }};
    views::ScopedView open{view};
    auto state = needs.views.ShowView(*view);
    for (; !isDone && !state->ClosingResult.has_value(); co_await Frame{}) {
        if (auto* nameable = std::exchange(pressed, nullptr))
            co_await Ask(nameable, L::Get("Another name"), model.GetName(*nameable), true);
    }
    co_await state->Close();
}

}  // namespace features::nameables
