#include "game/features/contact/support/Rows.h"

#include <regex>

#include "engine/base/Files.h"
#include "game/foundation/Texts.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"
#include "game/views/ListWidget.h"

namespace features::support {

using engine::Texture;

void MessageRenderer::Created() { plainHeight = ui::GetElementSize(GetObject()).y; }

void MessageRenderer::Render(const std::string& words, const std::string& date, bool isTranslated) {
    dateLabel->SetText(date);
    if (translation) translation->SetActive(isTranslated);
    if (messageLabel->text == words) return;
    messageLabel->SetText(words);
    views::FitRowToWords(GetObject(), *messageLabel, plainHeight);
    const bool isAlone = date.empty() && !isTranslated;  // then it stands in the middle
    if (isAlone) messageLabel->GetTransform().SetLocalPosition({0, 2, messageLabel->GetTransform().LocalPosition().z});
}

// Of many gifts in the row the numbers become smaller, too.
static void KeepNumbersApart(const economy::RewardGrid& gifts) {
    const auto& slots = gifts.GetSlotItems();
    if (slots.size() < 2) return;
    const auto placeOf = [&](size_t slot) { return slots[slot].RewardItem->GetTransform().LocalPosition().x; };
    const float part = std::min(1.f, (placeOf(1) - placeOf(0)) / gifts.itemArea->Element().Size().y);
    for (auto& slot : slots) {
        auto& number = *slot.RewardItem->label->Element();
        number.SetSizeAndDoLayout(number.Size() * part);
    }
}

void MessageAttachmentRenderer::Render(const InventoryService& inventory,
                                       const std::vector<backend::Attachment>& attachments) {
    std::vector<ItemAmount> items;  // others are nothing that one can see, such as some levels
    for (auto& one : attachments)
        if (inventory.CanGive({one.Name, one.Amount})) items.push_back({one.Name, one.Amount});
    const bool isClaimed = !Contains(attachments, false, &backend::Attachment::Claimed);
    if (gifts->GetSlotItems().empty()) {
        gifts->Initialize(inventory, items, true);
        KeepNumbersApart(*gifts);
    }
    checkmark->SetActive(isClaimed);
    gift->SetActive(!isClaimed);
    if (items.empty())  // it has the row for itself
        for (auto& mark : {checkmark, gift})
            mark->transform.SetLocalPosition({0, mark->transform.LocalPosition().y, 0});
}

void ImageMessageRenderer::Render(backend::UrlCacher cacher, const std::string& wanted, const std::string& date) {
    dateLabel->SetText(date);
    const bool isNew = std::exchange(url, wanted) != wanted;
    if (!isNew && (image || !loading.IsTerminated())) return;  // else it is tried again
    imageQuad->GetObject().SetActive(false);
    loadingIndicator->SetActive(true);
    loading.Start(Load(std::move(cacher)));
}

Routine<> ImageMessageRenderer::Load(backend::UrlCacher cacher) {
    constexpr int largestSide = 4096;
    image.reset();  // of another letter
    if (const auto own = engine::Files::Read(url))
        image = Texture::Decode(*own);
    else if (co_await cacher.Cache(url))
        image = cacher.LoadTextureFromCache(url, largestSide);
    if (!image) co_return;  // it turns for as long as the row is there
    loadingIndicator->SetActive(false);
    imageQuad->GetObject().SetActive(true);
    imageQuad->SetTexture(*image);
}

void BackupMessageRenderer::Render(const std::string& state) const {
    using backend::Backup;
    pendingPivot->SetActive(state == Backup::PENDING);
    appliedPivot->SetActive(state == Backup::APPLIED);
    dismissedPivot->SetActive(state == Backup::DISMISSED);
}

// ---- Links ----

std::vector<std::string> LinksIn(const std::string& text) {
    // An address with its beginning, or what looks like one.
    static const std::regex form(R"(https?://[-\w@:%.+~#?&/=]+|([-\w]+\.)+[a-z]{2,6}\b[-\w@:%.+~#?&/=]*)",
                                 std::regex::optimize);
    constexpr size_t longest = 2000;  // the search takes a step of the stack for each letter
    std::string plain = text;         // other languages have no blanks around an address
    std::ranges::replace_if(plain, [](unsigned char c) { return c >= 128; }, ' ');
    std::vector<std::string> links;
    std::istringstream words(plain);
    for (std::string word; words >> word;) {
        if (word.size() > longest) continue;
        for (std::sregex_iterator found(word.begin(), word.end(), form), end; found != end; ++found) {
            std::string link = found->str();
            while (link.ends_with('.') || link.ends_with('?')) link.pop_back();  // of the sentence
            if (link.starts_with("http://")) link = std::regex_replace(link, std::regex("http://"), "https://");
            links.push_back(link.starts_with("https://") ? link : "https://" + link);
        }
    }
    return links;
}

// What it begins with goes everywhere, also from an address within it.
std::string ShortName(std::string url, int mostCharacters) {
    for (std::string_view part : {"http://", "https://", "www."})
        if (url.starts_with(part))
            for (size_t at; (at = url.find(part)) != url.npos;) url.erase(at, part.size());
    return foundation::Shortened(url, mostCharacters);
}

}  // namespace features::support
