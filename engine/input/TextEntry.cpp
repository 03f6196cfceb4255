/*
 * Holds the one text entry that has the focus and feeds it the typed keys. Open replaces it, and
 * Input calls TakeKeys in each frame, which edits the text or ends the entry.
 */
#include "engine/input/TextEntry.h"

#include "engine/base/Emoji.h"
#include "engine/base/Text.h"

namespace engine {

namespace {
// Doesn't keep the entry alive: once its owner lets go of it, the keys go to the game again.
std::weak_ptr<TextEntry> current;
}

std::shared_ptr<TextEntry> TextEntry::Open(std::string text, Options options) {
    if (auto before = current.lock()) before->Close();
    auto entry = std::make_shared<TextEntry>();
    entry->options = options;
    entry->text = options.characterLimit > 0 ? FirstCharacters(text, options.characterLimit) : std::move(text);
    current = entry;
    return entry;
}

bool TextEntry::LeavesArrows() {
    auto entry = current.lock();
    return entry && entry->options.leavesArrows;
}

bool TextEntry::TakeKeys(std::string_view typed, bool escape) {
    auto entry = current.lock();
    if (!entry || !entry->IsActive()) return false;
    if (escape) {
        entry->status = Status::Cancelled;
        return true;
    }
    for (char unit : typed) {
        if (unit == '\b') {
            // One visible sign may consist of several characters, and they go together.
            for (auto signs = CountLastSigns(ToUtf16(entry->text)); signs > 0; --signs)
                RemoveLastCharacter(entry->text);
        } else if ((unit == '\n' || unit == '\r') && !entry->options.multiLine) {
            entry->status = Status::Done;
            break;
        } else {
            entry->text += unit == '\r' ? '\n' : unit;
        }
    }
    // After the loop, since the text arrives byte by byte and may end within a character before
    // that.
    if (entry->options.characterLimit > 0) entry->text = FirstCharacters(entry->text, entry->options.characterLimit);
    return true;
}

}  // namespace engine
