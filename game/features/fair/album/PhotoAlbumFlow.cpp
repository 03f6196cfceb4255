#include "game/features/fair/album/PhotoAlbumFlow.h"

#include "engine/graphics/PictureFile.h"
#include "engine/particles/ParticleSystem.h"
#include "game/audio/Sounds.h"
#include "game/economy/Inventory.h"
#include "game/economy/RewardGrid.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"

namespace features::album {

using FiberAnimation::EvaluateNormalized;

Routine<> ClientPhotoAlbumFlow::Run() {
    needs.album.CollectPhotos();
    album = needs.album.Definition();
    if (!album || !needs.album.IsOn()) co_return;
    view = &look.Create();
    needs.views.ShowView(*view);
    views::ScopedView closes{view};
    OnExit end{[this] {
        taps.clear();
        magnified.Terminate();
        claims.Terminate();
    }};
    Fiber pages(ShowPages());  // whatever they show just then: who wants to leave may
    const auto pictures = PicturesOfAllPages();
    while (IsOpen() && !pages.IsTerminated() && view->Wanted != Page::None) {
        engine::ExpectPictures(pictures);
        co_await Frame{};
    }
}

// They stay in memory while it is open: else a page that comes would be of white paper for a moment.
std::vector<Handle<Texture>> ClientPhotoAlbumFlow::PicturesOfAllPages() const {
    std::vector<Handle<Texture>> pictures;
    const auto add = [&](const GroupPhotoDefinition& one, const std::string& photo) {
        if (!needs.album.Has(PhotoOf(one, photo))) return;
        if (auto picture = TextureOf(photo.empty() ? one.Id : photo)) pictures.push_back(picture);
    };
    for (auto& one : album->Groups) {
        add(one, {});
        for (auto& photo : one.Photos) add(one, photo.Id);
    }
    return pictures;
}

Routine<> ClientPhotoAlbumFlow::ShowPages() {
    for (Page page = Page::Rewards; IsOpen() && page != Page::None;)
        page = page == Page::Rewards ? co_await ShowRewards() : co_await ShowCollection();
}

AlbumPhoto ClientPhotoAlbumFlow::PhotoOf(const GroupPhotoDefinition& of, const std::string& id) const {
    return {album->Id, of.Id, id};
}

void ClientPhotoAlbumFlow::MagnifyWhenTapped(PhotoAlbumPhotoDisplay& display, const AlbumPhoto& photo) {
    taps.emplace_back(display.GetObject().Get<ui::UIButton>()->Clicked, [this, photo] {
        if (canTap && magnified.IsTerminated() && needs.album.Has(photo))
            magnified.Start(view->Magnify(TextureOf(photo.Id), ""));
    });
}

// ---- The photos that are being won ----

Routine<> ClientPhotoAlbumFlow::UntilHeHasRead() {
    while (IsOpen() && view->infoOverlay->IsActive()) co_await Frame{};
}

Routine<PhotoAlbumView::Page> ClientPhotoAlbumFlow::ShowRewards() {
    taps.clear();
    canTap = false;
    view->collection->SetActive(false);
    view->rewards->SetActive(true);
    view->shine->SetActive(false);
    group = &GroupToShow();
    view->title->SetText(L::Get(group->Name));
    ShowPhotos();
    ShowStages();
    view->stages->DisableDragging();  // film drops onto the bar's end
    co_await Wait{0.3f};
    co_await FillBar();
    co_await RevealPhotos();
    co_await UntilHeHasRead();
    if (!IsOpen()) co_return Page::None;
    // Also a group photo of the last time, if he had left before he saw it.
    if (std::ranges::any_of(album->Groups, [this](auto& one) { return HasBecomeOne(one); })) {
        co_await Wait{0.2f};
        co_return Page::Collection;
    }
    if (needs.album.NeedsExplaining()) {  // else that waits until it may be
        if (!view->WasExplained) co_await view->Explain();
        if (!IsOpen()) co_return Page::None;
        needs.album.MarkAsExplained();
    }
    view->stages->EnableDragging();
    canTap = true;
    GoToNextGift();
    while (IsOpen() && !view->Wanted) co_await Frame{};
    co_return IsOpen() ? *std::exchange(view->Wanted, std::nullopt) : Page::None;
}

// The first with something new, or else the one that is being won; when all are complete, the last.
const GroupPhotoDefinition& ClientPhotoAlbumFlow::GroupToShow() const {
    const auto& groups = album->Groups;
    for (auto& one : groups)
        if (std::ranges::any_of(one.Photos, [&](auto& photo) { return needs.album.IsNew(PhotoOf(one, photo.Id)); }))
            return one;
    for (auto& one : groups)
        if (!needs.album.Has(PhotoOf(one))) return one;
    return groups.back();
}

void ClientPhotoAlbumFlow::ShowPhotos() {
    bool isNext = true;
    for (size_t i = 0; i < view->photos.size(); ++i) {
        auto& display = *view->photos[i];
        const bool isThere = i < group->Photos.size();  // the group before it may have had more
        display.GetObject().SetActive(isThere);
        if (!isThere) continue;
        const auto& definition = group->Photos[i];
        const AlbumPhoto photo = PhotoOf(*group, definition.Id);
        if (!needs.album.Has(photo)) {
            display.ShowHint(definition.Id, std::exchange(isNext, false) ? L::Get("Next photo") : "");
        } else if (needs.album.IsNew(photo)) {
            display.ShowHint(definition.Id, "");
        } else {
            display.Show(TextureOf(definition.Id), L::Get(definition.Caption));
        }
        MagnifyWhenTapped(display, photo);
    }
}

Routine<> ClientPhotoAlbumFlow::RevealPhotos() {
    const Handle<PhotoAlbumView> shown = view;
    for (size_t i = 0; shown && i < std::min(view->photos.size(), group->Photos.size()); ++i) {
        const auto& definition = group->Photos[i];
        const AlbumPhoto photo = PhotoOf(*group, definition.Id);
        if (!needs.album.IsNew(photo)) continue;
        co_await UntilHeHasRead();
        if (!shown) co_return;
        auto& display = *view->photos[i];
        Fiber dusk(view->FadeDusk(true, view->fadeDuration));
        co_await display.Reveal(TextureOf(definition.Id), L::Get(definition.Caption));
        if (!shown) co_return;
        co_await view->FadeDusk(false, view->fadeOutDuration);
        if (!shown) co_return;
        needs.album.MarkAsSeen(photo);
        const Vec3 place = display.GetTransform().LocalPosition();
        view->shine->transform.SetLocalPosition({place.x, place.y, view->shine->transform.LocalPosition().z});
        view->shine->SetActive(true);
    }
}

// ---- Steps and their bar ----

void ClientPhotoAlbumFlow::ShowStages() {
    stages = needs.album.Stages();
    stageDisplays.clear();
    const int seen = needs.album.SeenFilm();
    view->stages->BeginAdding();
    for (size_t i = 0; i < stages.size(); ++i) {
        const auto& stage = stages[i];
        auto& display = stageLook.Create();
        if (stage.GivesPhoto()) {
            display.icon->SetSprite("PhotoItem");
            display.amountLabel->SetText(L::Format("x{0}", 1));
        } else {
            economy::SetSpriteForItem(needs.inventory, *display.icon, stage.Gift.ItemId);
            display.amountLabel->SetText(economy::GetFormattedQuantity(needs.inventory, stage.Gift));
        }
        display.totalCurrencyRequiredLabel->SetText(std::to_string(stage.Film));
        const bool isSeen = stage.Film <= seen;
        display.Show(isSeen, isSeen && stage.IsClaimed);
        taps.emplace_back(display.claimButton->Clicked, [this, i] {
            if (canTap) claims.Run(Claim(static_cast<int>(i)), true);
        });
        if (i == 0) LayBarBelow(display.GetObject());
        view->stages->AddToContent(*ui::GetElement(display.GetObject()));
        stageDisplays.emplace_back(&display);
    }
    const float room = stageWidth / 4;  // for half of the film, at both ends of the bar
    view->stages->AutoContentSizePadding = {room, 0, room, 0};
    view->stages->EndAdding();
    SetBar(static_cast<float>(seen), FillFor(static_cast<float>(seen)));
}

// From the first step's edge to the last one's.
void ClientPhotoAlbumFlow::LayBarBelow(Object& firstStep) {
    stageWidth = ui::GetElementSize(firstStep).x;
    bar = &barLook.Create();
    const float width = stageWidth * static_cast<float>(stages.size());
    bar->GetObject().SetParent(&firstStep, engine::Keep::Local);
    bar->GetTransform().SetLocalPosition({(width - stageWidth) / 2, -58, -0.5f});
    auto& element = *ui::GetElement(bar->GetObject());
    element.SetSize({width, element.Size().y});
}

// From the middle of a step to the middle of the next one.
float ClientPhotoAlbumFlow::FillFor(float film) const {
    float from = 0, start = -0.5f;
    for (size_t i = 0; i < stages.size(); ++i) {
        const float to = static_cast<float>(stages[i].Film), middle = static_cast<float>(i);
        if (film < to) {
            const float place = start + (film - from) / (to - from) * (middle - start);
            return (place + 0.5f) / static_cast<float>(stages.size());
        }
        from = to;
        start = middle;
    }
    return 1;
}

void ClientPhotoAlbumFlow::SetBar(float film, float fill) {
    bar->SetFillAmount(fill);
    auto& handle = *bar->GetObject().FindChild("handle");
    bar->PlaceTransformAtFillPosition(handle, fill, handle.transform.LocalPosition().z);
    handle.FindChild("amount")->Get<ui::UILabel>()->SetText(fmt::format("{:.0f}", film));
    const float x = stageDisplays.front()->GetTransform().LocalPosition().x;
    view->stages->SetScroll({-(x + stageWidth * (fill * static_cast<float>(stages.size()) - 0.5f)), 0});
}

// What is new drops onto the bar's end before that moves.
Routine<> ClientPhotoAlbumFlow::FeedBar(int film) {
    std::vector<Routine<>> drops;
    for (int i = 0; i < std::min(film, view->numberOfTokens); ++i)
        drops.push_back(DropFilm(view->delayBetweenTokens * static_cast<float>(i)));
    co_await FiberHelper::RunParallel(std::move(drops));
}

Routine<> ClientPhotoAlbumFlow::DropFilm(float delay) {
    const Handle<Object> end = bar->GetObject().FindChild("handle");
    co_await Wait{delay};
    if (!end) co_return;
    const Handle<Object> film = &filmLook.Create().GetObject();
    OnExit landed{[film] {
        if (film) film->Destroy();
    }};
    film->SetParent(&view->GetObject(), engine::Keep::Local);
    film->SetLayerBelow(view->GetObject().layer);
    const Vec3 to = end->transform.Position() - Vec3(0, 0, 5);
    const auto drop = [=, way = view->tokenMovementCurve, size = view->tokenScalingCurve](float time) {
        if (!film) return;
        const float part = EvaluateNormalized(way, time, time);
        film->transform.SetPosition(to + Vec3(70 * (1 - part), 330 * (1 - part * part), 0));
        film->transform.SetLocalScale(EvaluateNormalized(size, time));
    };
    co_await FiberAnimation::Animate(view->tokenMovementDuration, drop);
    if (!end) co_return;
    film->SetActive(false);
    audio::Sounds::Play(view->tokenHitSoundId);
    end->FindBelow<engine::ParticleSystem>()->Play();
    co_await FiberAnimation::Hop(end, -0.25f, view->receiverScalingDuration, view->receiverScalingCurve);
}

Routine<> ClientPhotoAlbumFlow::FillBar() {
    const Handle<PhotoAlbumView> shown = view;
    const int seen = needs.album.SeenFilm(), film = needs.album.Film();
    const auto isFullAt = [this](int reached) { return FillFor(static_cast<float>(reached)) >= 1; };
    if (film <= seen || isFullAt(seen)) co_return EndBarAt(film);
    const auto isNew = [&](const PhotoAlbum::Stage& stage) { return stage.IsReached && stage.Film > seen; };
    const float seconds = std::min(0.7f, 3 / static_cast<float>(1 + std::ranges::count_if(stages, isNew)));
    std::vector<Fiber> unlocking;
    int from = seen;
    const auto fill = [&](int to) {
        views::AnimatedProgressBar::AnyFills.Raise(0);
        const auto start = static_cast<float>(std::exchange(from, to)), end = static_cast<float>(to);
        return FiberAnimation::Animate(seconds, [=, this](float part) {
            if (!shown) return;
            SetBar(glm::mix(start, end, part), glm::mix(FillFor(start), FillFor(end), part));
            bar->GetObject().FindBelow<engine::ParticleSystem>()->Emit(1);
            views::AnimatedProgressBar::AnyFills.Raise(part);
        });
    };
    const Handle<Object> end = bar->GetObject().FindChild("handle");
    co_await Resize(end, 0, 1);
    if (!shown) co_return;
    co_await FeedBar(film - seen);
    for (size_t i = 0; shown && i < stages.size(); ++i) {
        if (!isNew(stages[i])) continue;
        if (stages[i].Film > from) co_await fill(stages[i].Film);  // else it opens with the one before it
        if (shown) unlocking.emplace_back(stageDisplays[i]->Unlock(stages[i].IsClaimed));
    }
    if (shown && film > from && !isFullAt(from)) co_await fill(film);
    while (std::ranges::any_of(unlocking, [](auto& one) { return !one.IsTerminated(); })) co_await Frame{};
    if (!shown) co_return;
    EndBarAt(film);
    co_await Resize(end, 1, 0);  // at rest it would cover how much film the next step takes
}

void ClientPhotoAlbumFlow::EndBarAt(int film) {
    SetBar(static_cast<float>(film), FillFor(static_cast<float>(film)));
    needs.album.MarkFilmAsSeen(film);
}

Routine<> ClientPhotoAlbumFlow::Claim(int step) {
    const auto gift = needs.album.Claim(step);
    auto& display = *stageDisplays[static_cast<size_t>(step)];
    // His other phone has taken it meanwhile; but what only later versions know stays untaken.
    if (!gift) co_return display.Show(true, needs.inventory.CanGive(stages[static_cast<size_t>(step)].Gift));
    const auto granted = needs.rewards.Grant({*gift}, "PhotoAlbumInventoryRewards");
    audio::Sounds::Play(display.stageClaimedSoundId);
    Fiber claiming(display.Claim());
    QuickRewardData show;
    show.WorldPos = display.GetTransform().Position();
    co_await needs.rewards.Show(granted, show);
    while (!claiming.IsTerminated()) co_await Frame{};
    if (IsOpen() && canTap && view->rewards->IsActive()) GoToNextGift();
}

// Those that he has left out of sight: the badge on the board counts them.
void ClientPhotoAlbumFlow::GoToNextGift() {
    const auto fromMiddle = [this](size_t step) {
        const Vec3 place = stageDisplays[step]->GetTransform().Position();
        return std::abs(view->stages->GetTransform().PointFromWorld(place).x);
    };
    std::optional<size_t> nearest;
    for (size_t i = 0; i < stages.size(); ++i) {
        const bool waits =
            stageDisplays[i]->claimButton->GetObject().IsActive() && needs.inventory.CanGive(stages[i].Gift);
        if (waits && (!nearest || fromMiddle(i) < fromMiddle(*nearest))) nearest = i;
    }
    if (!nearest || fromMiddle(*nearest) < ui::GetElementSize(view->stages->GetObject()).x / 2) return;
    const float x = stageDisplays[*nearest]->GetTransform().LocalPosition().x;
    view->stages->SetScrollAnimated({-x, 0}, 0.5f, view->scrollAnimationCurve);
}

// ---- The collection ----

// By which it is known as a group's: what has none comes near as a single photo.
static std::string CaptionOf(const GroupPhotoDefinition& one) {
    return one.Caption.empty() ? L::Get("Missing caption!") : L::Get(one.Caption);
}

Routine<PhotoAlbumView::Page> ClientPhotoAlbumFlow::ShowCollection() {
    taps.clear();
    canTap = false;
    const Handle<PhotoAlbumView> shown = view;
    view->rewards->SetActive(false);
    view->collection->SetActive(true);
    view->Wanted.reset();
    ShowCollections();
    co_await ShowNewCollections();
    if (!shown) co_return Page::None;
    canTap = true;
    const Handle<Object> back = view->collection->FindChild("back");
    const Fiber hop(FiberAnimation::Hop(back, 0.12f, 0.4f));  // all has come: he may go
    while (IsOpen() && !view->Wanted) co_await Frame{};
    co_return IsOpen() ? *std::exchange(view->Wanted, std::nullopt) : Page::None;
}

// A group whose photos have not all been turned over yet is for the next time: its photo would tell who is on them.
bool ClientPhotoAlbumFlow::IsWhole(const GroupPhotoDefinition& one) const {
    return needs.album.Has(PhotoOf(one)) &&
           std::ranges::none_of(one.Photos, [&](auto& photo) { return needs.album.IsNew(PhotoOf(one, photo.Id)); });
}

bool ClientPhotoAlbumFlow::HasBecomeOne(const GroupPhotoDefinition& one) const {
    return IsWhole(one) && needs.album.IsNew(PhotoOf(one));
}

Routine<> ClientPhotoAlbumFlow::ShowNewCollections() {
    const Handle<PhotoAlbumView> shown = view;
    for (auto& [at, display, photo] : std::exchange(arriving, {})) {
        if (!display) co_return;
        view->collections->SetScrollToItem(at);
        co_await display->PopIn(TextureOf(photo.Id));
        if (!shown) co_return;
        needs.album.MarkAsSeenInCollection(photo);
    }
    for (auto& one : album->Groups) {
        if (!HasBecomeOne(one)) continue;
        view->collections->SetScrollToItem(static_cast<int>(&one - album->Groups.data()));
        co_await view->Fuse(groupPhotos[one.Id]->photos);
        if (!shown) co_return;
        needs.album.MarkAsSeen(PhotoOf(one));
        co_await view->Magnify(TextureOf(one.Id), CaptionOf(one),
                               groupPhotos[one.Id]->groupPhoto->GetObject().Parent());
        if (!shown) co_return;
    }
}

void ClientPhotoAlbumFlow::ShowCollections() {
    arriving.clear();
    groupPhotos.clear();
    view->collections->BeginAdding();
    for (auto& one : album->Groups) ShowCollection(one);
    view->collections->EndAdding();
}

// What he has not seen there yet leaves its place free, and comes by itself.
void ClientPhotoAlbumFlow::ShowInCollection(PhotoAlbumPhotoDisplay& display, const GroupPhotoDefinition& one,
                                            const AlbumPhoto& photo) {
    if (!needs.album.IsNewInCollection(photo)) return display.Show(TextureOf(photo.Id), "");
    display.ShowHint(photo.Id, "");
    arriving.push_back({static_cast<int>(&one - album->Groups.data()), &display, photo});
}

// While it is new, the photos that become one still lie in its place.
void ClientPhotoAlbumFlow::ShowGroupPhoto(const GroupPhotoDefinition& one) {
    const bool isNew = needs.album.IsNew(PhotoOf(one));
    auto& display = groupPhotoLook.Create();
    display.caption->SetText(CaptionOf(one));
    display.groupPhoto->SetTexture(TextureOf(one.Id));
    Object& frame = *display.groupPhoto->GetObject().Parent();
    frame.SetActive(!isNew);
    for (size_t i = 0; i < display.photos.size(); ++i) {
        const bool isThere = isNew && i < one.Photos.size();
        display.photos[i]->GetObject().SetActive(isThere);
        if (isThere) ShowInCollection(*display.photos[i], one, PhotoOf(one, one.Photos[i].Id));
    }
    groupPhotos[one.Id] = &display;
    taps.emplace_back(frame.Get<ui::UIButton>()->Clicked, [this, &one] {
        if (canTap && magnified.IsTerminated()) magnified.Start(view->Magnify(TextureOf(one.Id), CaptionOf(one)));
    });
    view->collections->AddToContent(*ui::GetElement(display.GetObject()));
}

void ClientPhotoAlbumFlow::ShowCollection(const GroupPhotoDefinition& one) {
    if (IsWhole(one)) return ShowGroupPhoto(one);
    auto& display = collectionLook.Create();
    display.caption->SetText(L::Get(one.Name));
    int won = 0;
    for (size_t i = 0; i < display.photos.size(); ++i) {
        const bool isPlanned = i < one.Photos.size();
        display.photos[i]->GetObject().SetActive(isPlanned);
        if (!isPlanned) continue;
        const AlbumPhoto photo = PhotoOf(one, one.Photos[i].Id);
        const bool isThere = needs.album.Has(photo) && !needs.album.IsNew(photo);
        won += isThere;
        if (isThere) {
            ShowInCollection(*display.photos[i], one, photo);
            MagnifyWhenTapped(*display.photos[i], photo);
        } else {
            display.photos[i]->ShowHint(photo.Id, "");
        }
    }
    if (display.count) display.count->SetText(fmt::format("{}/{}", won, one.Photos.size()));
    view->collections->AddToContent(*ui::GetElement(display.GetObject()));
}

}  // namespace features::album
