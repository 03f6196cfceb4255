/*
 * Polls the storage every ten seconds and shows a dialog when its trouble has changed to one worth
 * telling. A save that fails must still fail ten seconds later before the player is disturbed.
 */
#include "game/app/StorageNotice.h"

#include "game/foundation/Localization.h"

namespace app {

Routine<> StorageNotice::Watch() {
    constexpr float patience = 10;  // a disk may be busy for a moment
    for (auto told = StorageTrouble::None;; co_await Wait{patience}) {
        const StorageTrouble trouble = needs.storage.Trouble();
        // One lasting trouble gives one dialog. A poll that sees None resets this, so the same
        // trouble can be told again.
        if (trouble == told) continue;
        told = trouble;
        if (trouble == StorageTrouble::None) continue;
        if (trouble == StorageTrouble::Unsaved) {
            co_await Wait{patience};
            if (needs.storage.Trouble() != trouble) continue;
        }
        auto answer = views::BasicDialogResult::Undefined;
        while (answer == views::BasicDialogResult::Undefined) {  // a change of the screen closes it
            if (trouble == StorageTrouble::Unread) {
                dialog.ShowView(L::Get("Your progress can't be read"),
                                L::Get("It is not lost. Please close the game and open it again; until then, nothing "
                                       "new is saved."));
            } else {
                dialog.ShowView(L::Get("Your progress can't be saved"),
                                L::Get("Please make some room on your phone. The game will keep trying."));
            }
            answer = co_await dialog.WaitForResultAndClose();
            // A frame goes by before the loop shows the dialog again, so it isn't reopened within
            // the frame that closed it.
            co_await Frame{};
        }
    }
}

}  // namespace app
