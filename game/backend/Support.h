#pragma once

// Letters between a player and those who make the game. Each player has one conversation; what the team writes may bring
// gifts, files, and an older copy of his progress.
//
//     co_await backend.Call(backend::UserSupportConversationsSubmit, {{.Id = engine::NewUuid(), .Body = "My boat is gone!"}});
//     const auto reply = co_await backend.Call(backend::UserSupportConversationsGetAll);
//     for (auto& message : reply.result.Messages) …

#include "engine/base/Collections.h"
#include "game/backend/Endpoint.h"

namespace backend {

// A gift; SupportGifts.h says which there are.
struct Attachment {
    KEY("name") std::string Name;
    KEY("amount") int Amount = 0;
    KEY("claimed") bool Claimed = false;
};

struct FileAttachment {
    KEY("url") std::string Url;
    KEY("fileType") std::string Type;  // such as image/png
    KEY("fileName") std::string Name;
    bool IsImage() const { return Type == "image/png" || Type == "image/jpeg" || Type == "image/jpg"; }
    bool IsFile() const { return Type == "application/pdf" || Type == "video/mp4"; }
};

// Of all that the player has.
struct Backup {
    static constexpr auto PENDING = "pending", APPLIED = "applied", DISMISSED = "dismissed";
    KEY("state") std::string State;
    KEY("data") std::string Data;  // as UserSettings::Restore reads it
    KEY("lastModified") std::string LastModified;
    // Orders since then: what of them can be a gift comes with the letter, the game gives the rest. Letters of earlier versions
    // lack the list; all such gifts come with them.
    KEY("bought") std::optional<std::vector<std::string>> Bought;
    static bool IsGift(std::string_view itemType) { return itemType == "Inventory" || itemType == "season-pass"; }
};

struct Message {
    static constexpr auto USER = "user", SUPPORT = "support";
    KEY("_id") std::string Id;
    KEY("ticketId") std::optional<std::string> TicketId;  // if the team keeps letters elsewhere, too
    KEY("subject") std::optional<std::string> Subject;    // the same
    KEY("createdAt") std::string CreatedAt;               // yyyy-MM-ddTHH:mm:ssZ
    KEY("updatedAt") std::string UpdatedAt;
    KEY("sender") std::string Sender;
    KEY("senderName") std::string SenderName;
    KEY("senderEmail") std::string SenderEmail;
    KEY("context") std::string Context;  // where he has written it, such as "Review"
    KEY("body") std::string Body;
    KEY("bodyTranslated") std::string BodyTranslated;
    KEY("read") bool IsRead = true;
    KEY("deliverSilently") std::optional<bool> DeliverSilently;  // it brings gifts, and is not shown
    KEY("attachments") std::vector<Attachment> Attachments;
    KEY("fileAttachments") std::vector<FileAttachment> FileAttachments;
    KEY("backup") std::optional<Backup> Backup;

    bool IsFromSupport() const { return Sender == SUPPORT; }
    bool IsSilent() const { return DeliverSilently.value_or(false); }
    bool IsNew() const { return IsFromSupport() && !IsRead && !IsSilent(); }  // and he shall hear of it
    bool HasPendingBackup() const { return Backup && Backup->State == backend::Backup::PENDING; }
    bool HasUnclaimedAttachment() const { return Contains(Attachments, false, &Attachment::Claimed); }
};

// ---- What the game asks ----

struct SubmitMessageData {
    KEY("id") std::string Id;  // the game's own: a letter that comes twice is one
    KEY("body") std::string Body;
    KEY("senderEmail") std::string SenderEmail;
    KEY("senderName") std::string SenderName;
    KEY("context", ::foundation::NullOmissionOption::NeverOmitNull) std::optional<std::string> Context;
    KEY("fileAttachments") std::vector<FileAttachment> FileAttachments;
    KEY("meta", ::foundation::NullOmissionOption::NeverOmitNull) Json Meta;  // about his game and his phone
};
struct UserSupportConversationsSubmitParameters {
    KEY("message") SubmitMessageData Message;
};
inline constexpr Endpoint<UserSupportConversationsSubmitParameters> UserSupportConversationsSubmit{
    "/game/v1/user-support-conversations/submit"};

struct UserSupportConversationsResult {
    KEY("messages") std::vector<Message> Messages;
};
inline constexpr Endpoint<NullParameters, UserSupportConversationsResult> UserSupportConversationsGetAll{
    "/game/v2/user-support-conversations/get-all"};
inline constexpr Endpoint<NullParameters, UserSupportConversationsResult> UserSupportConversationsCheckUnread{
    "/game/v2/user-support-conversations/check-unread"};

struct SetConversationReadParameters {
    KEY("read") bool IsRead = true;
};
inline constexpr Endpoint<SetConversationReadParameters> UserSupportConversationsSetRead{
    "/game/v1/user-support-conversations/set-conversation-read"};

// Answers with what is his from now on: what he has claimed before is not among it.
struct ClaimAttachmentsParameters {
    KEY("messageId") std::string MessageId;
    KEY("attachmentNames") std::vector<std::string> AttachmentNames;
};
struct ClaimAttachmentsResult {
    KEY("claimedAttachments") std::vector<Attachment> ClaimedAttachments;
};
inline constexpr Endpoint<ClaimAttachmentsParameters, ClaimAttachmentsResult> UserSupportConversationsClaimAttachments{
    "/game/v1/user-support-conversations/claim-attachments"};

// He has taken the copy that came with a letter, or goes on with what he has.
struct SupportBackupParameters {
    KEY("messageId") std::string MessageId;
};
inline constexpr Endpoint<SupportBackupParameters> UserSupportConversationsApplyBackup{
    "/game/v1/user-support-conversations/apply-backup"};
inline constexpr Endpoint<SupportBackupParameters> UserSupportConversationsDismissBackup{
    "/game/v1/user-support-conversations/dismiss-backup"};

// A copy of all that the player has, for the case that it gets lost.
struct SaveProgressCopyParameters {
    KEY("userSettings") std::string UserSettings;  // as UserSettings::Restore reads it; packed, as base64
};
inline constexpr Endpoint<SaveProgressCopyParameters> SaveProgressCopy{"/game/v1/user-settings/save-copy"};

// Where a picture may be put, and what proves that it may: fields of the form that brings it there.
struct PartialRequest {
    KEY("AWSAccessKeyId") std::string AWSAccessKeyId;
    KEY("policy") std::string Policy;
    KEY("signature") std::string Signature;
    KEY("acl") std::string Acl;
    KEY("Cache-Control") std::string CacheControl;
    KEY("key") std::string Key;  // its name begins with it
};
struct ImageUploadParameters {
    KEY("partialRequest") backend::PartialRequest PartialRequest;
    KEY("postUrl") std::string PostUrl;
};
struct GeneratePartialUploadRequestResult {
    KEY("result") ImageUploadParameters Result;
};
inline constexpr Endpoint<NullParameters, GeneratePartialUploadRequestResult>
    UserSupportConversationsGeneratePartialUploadRequest{
        "/game/v1/user-support-conversations/generate-partial-upload-request"};

}  // namespace backend
