#pragma once

// The talk with the team from the console, as the player has it on his screen. What the service answers comes in the log.

#include "engine/types/Marks.h"

namespace features::support {

struct UserSupport;

COMMAND("SetDisplayName", "By which name the player writes to the team") std::string SetDisplayName(
    UserSupport& support, const std::string& name);
COMMAND("LogDisplayName", "The same, as it is now") std::string LogDisplayName(UserSupport& support);
COMMAND("FetchMessages", "The talk with the team, and its last three letters") void FetchMessages(UserSupport& support);
COMMAND("GetUndreadMessages", "What the player has not read yet") void GetUndreadMessages(UserSupport& support);
COMMAND("MarkAsReadAllMessages", "As if he had read everything") void MarkAsReadAllMessages(UserSupport& support);
COMMAND("SubmitMessage", "Writes to the team") std::string SubmitMessage(UserSupport& support,
                                                                         const std::string& message);
COMMAND("SubmitImage", "Sends a picture of squares") void SubmitImage(UserSupport& support);
COMMAND("ClaimAllAttachmentsInMessages", "Takes the gifts of all letters") void ClaimAllAttachmentsInMessages(
    UserSupport& support);
COMMAND("ClaimAllAttachmentsInMessage", "Takes the gifts of one") void ClaimAllAttachmentsInMessage(
    UserSupport& support, const std::string& messageId);
COMMAND("ApplyBackup", "Says that the progress of this letter was taken") void ApplyBackup(
    UserSupport& support, const std::string& messageId);
COMMAND("DismissBackup", "Says that it was not") void DismissBackup(UserSupport& support, const std::string& messageId);

}  // namespace features::support
