#include "engine/base/Digest.h"
#include "engine/base/Durations.h"
#include "engine/base/Files.h"
#include "service/Players.h"
#include "service/Support.h"

// Pictures that players send to the team, and the team to them. A game asks for a form, and brings the picture with it: to
// another server, if the service says so. Here they lie in the folder "letters" of the world.

namespace service {

using namespace backend;
using engine::Files;
using engine::WebAnswer;
using engine::WebQuestion;

std::string FolderOfLetters(const std::string& folderOfWorld) { return folderOfWorld + "/letters"; }
std::string KeyOfPictures(const Service& service, const std::string& player) {
    return engine::ToHex(engine::Sha256(service.GameSecret() + player)).substr(0, 24);
}
std::string UrlOfEnclosure(const Service& service, const std::string& url) {
    return url.starts_with(pathOfLetters) ? service.address + url : url;
}

bool IsNameOfPicture(std::string_view name) {
    return name.size() > 4 && name.size() <= 100 && name.ends_with(".png") && !name.starts_with('.') &&
           std::ranges::all_of(name,
                               [](unsigned char c) { return std::isalnum(c) || c == '-' || c == '_' || c == '.'; });
}

// Only who has asked the service may bring something, only for a day, and only below a name of his own.
static std::string Sign(Service& service, const std::string& policy) {
    service.file.Do("INSERT OR IGNORE INTO fact VALUES ('uploads', ?)", engine::NewUuid());
    return engine::ToHex(
        engine::HmacSha256(*service.file.Find("SELECT value FROM fact WHERE name = 'uploads'"), policy));
}

static WebAnswer Refused(const char* code) {
    return {200, {{"Content-Type", "application/xml"}}, fmt::format("<Error><Code>{}</Code></Error>", code)};
}

static WebAnswer Take(Service& service, const WebQuestion& question) {
    std::map<std::string, std::string> form;
    for (auto& part : question.form) form[part.name] = part.content;
    constexpr size_t longestPolicy = 1000;  // nobody has looked yet who has signed it
    if (form["policy"].size() > longestPolicy) return Refused("AccessDenied");
    const auto policy = JsonSerializer::ParseText(engine::FromBase64(form["policy"]).value_or(""));
    {
        const auto lock = service.Lock();
        if (!policy || !engine::SameDigest(Sign(service, form["policy"]), form["signature"]) ||
            (*policy)["until"].Number() < service.clock.Now())
            return Refused("AccessDenied");
    }
    const std::string& name = form["key"];
    if (!IsNameOfPicture(name) || !name.starts_with((*policy)["key"].Text() + "_")) return Refused("InvalidArgument");
    const std::string& picture = form["file"];
    constexpr size_t most = 5 << 20, mostPictures = 50, mostADay = 20;
    if (!picture.starts_with("\x89PNG") || picture.size() > most) return Refused("EntityTooLarge");
    const bool hasRoom = (*policy)["isNew"].Bool() ? service.HasRoomForEvents() : service.HasRoom();
    if (!hasRoom) return {503, {}, ""};  // the phone keeps it, and sends it later
    const std::string folder = FolderOfLetters(service.Folder());
    if (!Files::Exists(folder + "/" + name)) {
        const auto brought = Files::List(folder, (*policy)["key"].Text() + "_*");
        const auto today = std::ranges::count_if(brought, [&, yesterday = std::time(nullptr) - oneDay](auto& one) {
            return Files::WrittenAt(folder + "/" + one) > yesterday;
        });
        if (brought.size() >= mostPictures || today >= static_cast<ptrdiff_t>(mostADay))
            return Refused("TooManyPictures");
    }
    Files::Write(folder + "/" + name, picture);
    return {};
}

void AddSupportPictures(Service& service) {
    service.On(UserSupportConversationsGeneratePartialUploadRequest, [&](Asked& asked, const NullParameters&) {
        // The same for all pictures of a player: one that comes again takes its own place.
        const std::string key = KeyOfPictures(service, OwnerOf(asked));
        const bool isNew = !HadPlayedForADay(service.records, OwnerOf(asked), asked.now);
        const std::string policy =
            engine::ToBase64(Json(Json::Object{{"key", key}, {"until", asked.now + oneDay}, {"isNew", isNew}}).Write());
        return GeneratePartialUploadRequestResult{{.PartialRequest = {.AWSAccessKeyId = "garden",
                                                                      .Policy = policy,
                                                                      .Signature = Sign(service, policy),
                                                                      .Acl = "private",
                                                                      .CacheControl = "max-age=31536000",
                                                                      .Key = key},
                                                   .PostUrl = service.address + pathOfLetters}};
    });
    service.OnPath(pathOfLetters, [&](const WebQuestion& question) {
        return question.method == "POST" ? Take(service, question)
                                         : HandOut(question, {FolderOfLetters(service.Folder())});
    });
}

}  // namespace service
