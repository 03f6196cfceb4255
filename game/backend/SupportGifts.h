#pragma once

// What the team can send with a letter. The desk reads it to those who write there; the game knows what each does
// (features/contact/support/Gifts.h).
//
//     for (auto& kind : backend::SupportedAttachments()) …        // Coin, level_progression, …
//
// Animals and pieces of the garden fair are sent by their own names.

#include "game/foundation/JsonSerializer.h"

namespace backend {

struct AttachmentData {
    struct DisplayType {
        static constexpr auto number = "number", boolean = "boolean", time = "time";  // a time is in seconds
    };
    KEY("gameEnum") std::string GameEnum;  // by which an attachment is known
    KEY("name") std::string Name;
    KEY("description") std::string Description;
    KEY("displayGroup") int DisplayGroup = 0;
    KEY("displayGroupName") std::string DisplayGroupName;
    KEY("maxAmount") int MaxAmount = 500;
    KEY("type") std::string Type = DisplayType::number;
};

const std::vector<AttachmentData>& SupportedAttachments();
bool IsTime(const std::string& gift);  // it runs by the phone's clock, whichever progress the player has there

constexpr auto supportGift = "UserSupport Gift";  // as the inventory calls where it comes from

}  // namespace backend
