/*
 * Carries out web requests, over libcurl or by calling a handler registered in this program, and
 * lays simulated line troubles over the result. Send picks the way: a trouble that stops the
 * request finishes it at once, a served address is answered through Background, and the rest goes
 * to SendOut. On a real clock one thread drives the libcurl transfers; on a virtual clock the
 * caller's thread does so inside Send. A transfer that runs to its end passes through Finish,
 * which sets isDone last, and Status, Error, Body and Header stay empty until IsDone holds.
 * Request and worker share the Transfer, so the request can go away first.
 */
#include "engine/device/WebRequest.h"

#include <curl/curl.h>

#include <filesystem>
#include <shared_mutex>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/base/Threads.h"
#include "engine/device/WebTrouble.h"

namespace engine {

// Belongs to the request and, while it runs, to the thread. The thread writes the answer before isDone, the main thread
// reads it after.
struct WebRequest::Transfer {
    // Atomic because both threads touch these while the transfer runs. The plain fields below rely
    // on isDone alone to hand them over.
    std::atomic<bool> isDone = false, isCancelled = false;
    std::atomic<int64_t> received = 0, expected = 0;
    int64_t mostBytes = -1;
    int status = 0;
    std::string sent, body, error, answerHeaders;
    // Answers of status 300 and above still go to the body, so that an error page never lands in
    // the file.
    std::string file;       // in place of the body
    int64_t fromStart = 0;  // bytes that lay in the file already
    std::unique_ptr<FILE, int (*)(FILE*)> output{nullptr, fclose};
    std::vector<WebTrouble> troubles;
    // The wait imposed by troubles counts from here, that is from Send, and not from the arrival
    // of the answer.
    const double began = Clock::RealTime();
    double lasts = 0;  // seconds for which a bad line holds the answer back
    CURL* handle = nullptr;
    curl_slist* headers = nullptr;
    curl_mime* form = nullptr;
    char problem[CURL_ERROR_SIZE] = "";

    // The handle goes first, since it still points to the header list and the form. All three
    // calls accept null, which is what a request that never reached libcurl has.
    ~Transfer() {
        curl_easy_cleanup(handle);
        curl_slist_free_all(headers);
        curl_mime_free(form);
    }
    // False: it can't be taken.
    bool Take(std::string_view bytes) {
        // Counts the bytes of this answer only, not those that lay in the file before. With a
        // limit of 1000, an answer of exactly 1000 bytes passes and the next byte fails.
        if (mostBytes >= 0 && received + static_cast<int64_t>(bytes.size()) > mostBytes) {
            error = fmt::format("The answer is longer than {} bytes", mostBytes);
            return false;
        }
        received += static_cast<int64_t>(bytes.size());
        if (file.empty() || status >= 300) {
            body += bytes;
            return true;
        }
        // Opened with the first bytes of a good answer, so a refused request leaves the file as it
        // was. With 5 bytes there already, status 206 appends from byte 5, while 200 sets
        // fromStart to 0 and writes the file from its beginning.
        if (!output) {
            if (status != 206) fromStart = 0;  // the server begins anew
            // What a cancelled request has still written since would come twice.
            std::error_code unable;
            if (Files::Length(file) > fromStart) std::filesystem::resize_file(file, fromStart, unable);
            output.reset(fopen(file.c_str(), fromStart > 0 ? "ab" : "wb"));
        }
        if (output && fwrite(bytes.data(), 1, bytes.size(), output.get()) == bytes.size()) return true;
        error = fmt::format("'{}' can't be written", file);
        return false;
    }
    void ReadStatus() {
        long code = 0;
        curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &code);
        status = static_cast<int>(code);
    }
    // An error that Take has set is kept: libcurl would report no more than a failed write, which
    // is merely the consequence.
    void Finish(CURLcode result) {
        ReadStatus();
        if (result != CURLE_OK && error.empty()) error = *problem ? problem : curl_easy_strerror(result);
        Finish();
    }
    // Goes through Take like bytes from the network, so the length limit and the file hold for
    // served answers too. A handler that ignores the Range header and answers 200 makes the file
    // begin anew.
    void Finish(WebAnswer answer) {
        status = answer.status;
        for (auto& [name, value] : answer.headers) answerHeaders += name + ": " + value + "\r\n";
        expected = static_cast<int64_t>(answer.body.size());
        Take(answer.body);
        Finish();
    }
    // The order matters. The file is flushed and closed before troubles shorten it, the status is
    // judged after a trouble may have replaced it, and isDone comes last because from then on the
    // main thread reads the plain fields.
    void Finish() {
        if (output && fflush(output.get()) != 0) error = fmt::format("'{}' can't be written", file);
        output.reset();
        if (status == 416 && fromStart > 0) status = 206;  // there was nothing left to ask for
        for (auto& trouble : troubles) Meet(trouble);
        if (error.empty() && status >= 400) error = fmt::format("The server answers {}", status);
        isDone = true;
    }
    // Some troubles keep the request from ever being sent.
    bool IsStopped() {
        auto stops = [](auto& trouble) {
            return trouble.kind == WebTrouble::Offline || trouble.kind == WebTrouble::Fail;
        };
        return std::ranges::any_of(troubles, stops);
    }
    // Slow and Narrow only add waiting time and leave the answer whole. With Slow 2 and Narrow 5,
    // ten bytes are held back for 2 + 10 / 5 = 4 seconds. Cut loses half of the answer without an
    // error, whereas Break and Lose report one.
    void Meet(const WebTrouble& trouble) {
        switch (trouble.kind) {
            case WebTrouble::Slow:
                lasts += trouble.value;
                break;
            case WebTrouble::Narrow:
                lasts += static_cast<double>(received) / trouble.value;
                break;
            case WebTrouble::Fail:
                status = static_cast<int>(trouble.value);
                break;
            case WebTrouble::Cut:
                Keep(0.5);
                break;
            case WebTrouble::Break:
                Keep(trouble.value);
                error = "The connection broke";
                break;
            case WebTrouble::Offline:
            case WebTrouble::Lose:
                Keep(0);
                status = 0;
                answerHeaders = "";
                error = "The connection broke";
        }
    }
    // Only this part of what has come.
    void Keep(double part) {
        const auto bytes = static_cast<int64_t>(static_cast<double>(received) * part);
        std::error_code error;
        if (!file.empty() && received > 0) std::filesystem::resize_file(file, fromStart + bytes, error);
        body.resize(std::min(body.size(), static_cast<size_t>(bytes)));
        received = bytes;
    }
    // Capped at exactly 1, which lets IsDone compare with ==. Without troubles lasts is 0 and the
    // wait is over at once.
    float PartOfWait() const {
        return lasts > 0 ? static_cast<float>(std::min((Clock::RealTime() - began) / lasts, 1.0)) : 1;
    }
};

namespace {

using Transfer = WebRequest::Transfer;

// Take needs the status to choose between file and body, and libcurl already knows it when the
// first bytes come. Returning 0 for bytes that came makes libcurl abort the transfer.
size_t TakeBody(char* bytes, size_t, size_t count, void* to) {
    auto& transfer = *static_cast<Transfer*>(to);
    if (transfer.status == 0) transfer.ReadStatus();
    return transfer.Take({bytes, count}) ? count : 0;
}

size_t TakeHeader(char* bytes, size_t, size_t count, void* to) {
    auto& transfer = *static_cast<Transfer*>(to);
    const std::string_view line(bytes, count);
    if (line.starts_with("HTTP/")) transfer.answerHeaders.clear();  // of the last answer, after redirects
    transfer.answerHeaders += line;
    return count;
}

// Called by libcurl again and again during a transfer, also while nothing comes. A result other
// than 0 aborts it, which is how a cancelled request ends in the midst of its work. The expected
// length is 0 while unknown.
int TakeProgress(void* to, curl_off_t expected, curl_off_t, curl_off_t, curl_off_t) {
    auto& transfer = *static_cast<Transfer*>(to);
    transfer.expected = expected;
    return transfer.isCancelled ? 1 : 0;
}

class Web {
public:
    // The thread may start on Work before the constructor returns. It is therefore the last
    // member, after everything that Work uses.
    Web() : multi(curl_multi_init()), thread([this](std::stop_token stop) { Work(stop); }) {}
    // The thread must have ended before the handles are taken out here, since a multi handle
    // allows one user at a time. They leave it before their transfers, and with them the easy
    // handles, are destroyed.
    ~Web() {
        thread.request_stop();
        curl_multi_wakeup(multi);
        thread.join();
        for (auto& [handle, transfer] : running) curl_multi_remove_handle(multi, handle);
        running.clear();
        curl_multi_cleanup(multi);
    }
    static Web& Get() {
        static Web web;
        return web;
    }
    // Adding to the multi handle is left to the thread. The wake-up ends its poll, so that a new
    // request need not wait for up to a second.
    void Add(std::shared_ptr<Transfer> transfer) {
        {
            std::lock_guard lock(guard);
            added.push_back(std::move(transfer));
        }
        curl_multi_wakeup(multi);
    }
    void Wake() { curl_multi_wakeup(multi); }

private:
    void Work(std::stop_token stop) {
        while (!stop.stop_requested()) {
            {
                std::lock_guard lock(guard);
                for (auto& transfer : added) {
                    // From here on the map keeps the transfer alive, even if the request is gone.
                    // libcurl holds bare pointers into it.
                    curl_multi_add_handle(multi, transfer->handle);
                    running[transfer->handle] = std::move(transfer);
                }
                added.clear();
            }
            int active = 0, left = 0;
            curl_multi_perform(multi, &active);
            // Handle and result are passed by value, because the message is no longer valid once
            // End has removed the handle.
            while (CURLMsg* message = curl_multi_info_read(multi, &left))
                if (message->msg == CURLMSG_DONE) End(message->easy_handle, message->data.result);
            // Collected first, since End takes entries out of the map that is being walked
            // through.
            std::vector<CURL*> cancelled;
            for (auto& [handle, transfer] : running)
                if (transfer->isCancelled) cancelled.push_back(handle);
            for (CURL* handle : cancelled) End(handle, CURLE_ABORTED_BY_CALLBACK);
            // Returns early on traffic or a wake-up. A wake-up that came before the poll is not
            // lost: it ends the next one.
            curl_multi_poll(multi, nullptr, 0, 1000, nullptr);
        }
    }
    // Must be called with a handle that is in the map. The local pointer may be the last owner, so
    // the handle leaves the multi handle before the transfer can be destroyed at the end of this
    // method.
    void End(CURL* handle, CURLcode result) {
        auto transfer = std::move(running.extract(handle).mapped());
        curl_multi_remove_handle(multi, handle);
        transfer->Finish(result);
    }

    CURLM* const multi;
    // Guards only the list of new transfers. The map belongs to the thread until that has been
    // joined.
    std::mutex guard;
    std::vector<std::shared_ptr<Transfer>> added;
    std::unordered_map<CURL*, std::shared_ptr<Transfer>> running;
    std::jthread thread;
};

// ---- Addresses served here ----

struct Site {
    std::string address;
    WebRequest::Handler handler;
    std::shared_mutex answering;  // held by each answer, so that nobody answers any more once the site has gone
};
// Guards the list of sites and the certificates further down. It is not held while a handler runs,
// so a handler may itself send requests.
std::mutex sitesGuard;
std::vector<std::shared_ptr<Site>> sites;

// The first site whose address begins the URL wins, in the order of registration. The result
// shares ownership, so the site outlives its removal from the list for as long as somebody is
// asking it.
std::shared_ptr<Site> FindSite(std::string_view url) {
    std::lock_guard lock(sitesGuard);
    auto found = std::ranges::find_if(sites, [&](auto& site) { return url.starts_with(site->address); });
    return found != sites.end() ? *found : nullptr;
}

// The shared lock lets several answers run at once and makes the end of the site wait for them. A
// request that found the site just before it went gets 503; a handler that throws a std::exception
// gives 500.
WebAnswer Ask(Site& site, const WebQuestion& question) {
    std::shared_lock lock(site.answering);
    if (!site.handler) return {503, {}, ""};
    try {
        return site.handler(question);
    } catch (const std::exception& error) {
        LogError("{} {}: {}", question.method, question.path, error.what());
        return {500, {}, ""};
    }
}

std::vector<std::pair<std::string, std::string>> trusted;  // addresses and their certificates

// Compares whole names without regard to letter case and returns the first match with its value
// untrimmed.
std::string FindHeader(const WebHeaders& headers, std::string_view name) {
    auto found = std::ranges::find_if(headers, [&](auto& one) { return ToLower(one.first) == ToLower(name); });
    return found != headers.end() ? found->second : "";
}

}  // namespace

std::string WebQuestion::Header(std::string_view name) const { return FindHeader(headers, name); }

// The result is a token whose deleter ends the service. It first removes the site, so that no new
// request finds it, then waits for running answers and drops the handler with all it has captured.
// Don't let go of it inside the handler: it would wait for itself.
std::shared_ptr<void> WebRequest::Serve(std::string address, Handler handler) {
    auto site = std::make_shared<Site>(std::move(address), std::move(handler));
    std::lock_guard lock(sitesGuard);
    sites.push_back(site);
    return {site.get(), [site](void*) {
                {
                    std::lock_guard lock(sitesGuard);
                    std::erase(sites, site);
                }
                std::unique_lock lock(site->answering);
                site->handler = nullptr;
            }};
}

// Holds for requests sent afterwards. If several addresses match a URL, the one added last wins,
// since each match in SendOut overwrites the one before.
void WebRequest::Trust(std::string address, std::string certificateFile) {
    std::lock_guard lock(sitesGuard);
    trusted.emplace_back(std::move(address), std::move(certificateFile));
}

// With ten bytes on a line of five a second, a request dropped after one second keeps Keep(0.5),
// that is 5 bytes of the file, although all ten were written long before.
WebRequest::~WebRequest() {
    if (!transfer) return;
    if (transfer->isDone) {  // on a narrow line only a part would have come by now
        if (const float part = transfer->PartOfWait(); part < 1) transfer->Keep(part);
        return;
    }
    transfer->isCancelled = true;
    // Without this the thread might notice the cancellation only when its poll ends.
    Web::Get().Wake();
}

std::shared_ptr<WebRequest> WebRequest::Post(std::string url, std::string body) {
    auto request = std::make_shared<WebRequest>(std::move(url), "POST");
    request->body = std::move(body);
    return request;
}

std::shared_ptr<WebRequest> WebRequest::StartGet(std::string url) {
    auto request = std::make_shared<WebRequest>(std::move(url));
    request->Send();
    return request;
}

// Throws before the transfer exists if a header is refused, so the request counts as unsent and
// can be corrected. A line break in a header would start another header.
void WebRequest::Send() {
    if (transfer) throw std::logic_error("This request was sent already");
    for (auto& [name, value] : headers)
        if ((name + value).find_first_of("\r\n") != std::string::npos)
            throw std::invalid_argument("A header of a web request must be one line: " + name);
    transfer = std::make_shared<Transfer>();
    transfer->mostBytes = mostBytes;
    transfer->troubles = WebTrouble::Next(url);
    if (!file.empty()) {
        transfer->file = file;
        // A negative length counts as nothing stored. With 5 bytes stored the server is asked for
        // "bytes=5-".
        transfer->fromStart = std::max<int64_t>(Files::Length(file), 0);
        if (transfer->fromStart > 0) headers.emplace_back("Range", fmt::format("bytes={}-", transfer->fromStart));
    }
    if (transfer->IsStopped()) {
        transfer->Finish();
    } else if (auto site = FindSite(url)) {
        WebQuestion question{method, url.substr(site->address.size()), headers, body, form};
        // The task holds copies and its own share of the transfer, not the request, which may be
        // gone before it runs. If that was cancelled meanwhile, the handler is not asked at all.
        Background::Run([transfer = transfer, site, question = std::move(question)] {
            if (!transfer->isCancelled) transfer->Finish(Ask(*site, question));
        });
    } else {
        SendOut();
    }
}

void WebRequest::SendOut() {
    // Set up once for the whole program, by the first request that goes out.
    static const bool isReady = curl_global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
    transfer->handle = isReady ? curl_easy_init() : nullptr;
    if (!transfer->handle) throw std::runtime_error("No web requests can be made");
    // libcurl does not copy the data given as CURLOPT_POSTFIELDS, so it points to this copy, which
    // lives as long as the transfer.
    transfer->sent = body;

    CURL* to = transfer->handle;
    curl_easy_setopt(to, CURLOPT_URL, url.c_str());
    curl_easy_setopt(to, CURLOPT_PROTOCOLS_STR, "http,https,file");
    // A first address may name a file, but no redirect may lead to one, and from https none may
    // lead back to http.
    curl_easy_setopt(to, CURLOPT_REDIR_PROTOCOLS_STR, url.starts_with("https") ? "https" : "http,https");
    {
        std::lock_guard lock(sitesGuard);
        for (auto& [address, certificate] : trusted)
            if (url.starts_with(address)) curl_easy_setopt(to, CURLOPT_CAINFO, certificate.c_str());
    }
    // With no redirects allowed, following is switched off altogether: the caller then gets the
    // 302 itself rather than an error about too many redirects.
    curl_easy_setopt(to, CURLOPT_FOLLOWLOCATION, mostRedirects > 0 ? 1L : 0L);
    curl_easy_setopt(to, CURLOPT_MAXREDIRS, static_cast<long>(mostRedirects));
    curl_easy_setopt(to, CURLOPT_CONNECTTIMEOUT, static_cast<long>(mostSilence));
    curl_easy_setopt(to, CURLOPT_LOW_SPEED_TIME, static_cast<long>(mostSilence));
    curl_easy_setopt(to, CURLOPT_LOW_SPEED_LIMIT, 1L);  // a byte in a second
    // Keeps libcurl from using signals for timeouts, which does not go together with several
    // threads.
    curl_easy_setopt(to, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(to, CURLOPT_ERRORBUFFER, transfer->problem);
    curl_easy_setopt(to, CURLOPT_WRITEFUNCTION, TakeBody);
    curl_easy_setopt(to, CURLOPT_WRITEDATA, transfer.get());
    curl_easy_setopt(to, CURLOPT_HEADERFUNCTION, TakeHeader);
    curl_easy_setopt(to, CURLOPT_HEADERDATA, transfer.get());
    // libcurl calls the progress function, and so notices a cancellation, only with this set to 0.
    curl_easy_setopt(to, CURLOPT_NOPROGRESS, 0L);
    curl_easy_setopt(to, CURLOPT_XFERINFOFUNCTION, TakeProgress);
    curl_easy_setopt(to, CURLOPT_XFERINFODATA, transfer.get());

    if (!form.empty()) {
        transfer->form = curl_mime_init(to);
        for (auto& part : form) {
            curl_mimepart* one = curl_mime_addpart(transfer->form);
            curl_mime_name(one, part.name.c_str());
            curl_mime_data(one, part.content.data(), part.content.size());
            if (!part.fileName.empty()) curl_mime_filename(one, part.fileName.c_str());
            if (!part.type.empty()) curl_mime_type(one, part.type.c_str());
        }
        curl_easy_setopt(to, CURLOPT_MIMEPOST, transfer->form);
    } else if (!body.empty() || method == "POST") {
        curl_easy_setopt(to, CURLOPT_POSTFIELDS, transfer->sent.data());
        curl_easy_setopt(to, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(transfer->sent.size()));
    }
    // libcurl would choose GET without data and POST with it. The method is named only where it
    // differs: PUT with a body, for example, or GET with one.
    if (method == "HEAD")
        curl_easy_setopt(to, CURLOPT_NOBODY, 1L);
    else if (method != (form.empty() && body.empty() ? "GET" : "POST"))
        curl_easy_setopt(to, CURLOPT_CUSTOMREQUEST, method.c_str());

    // An empty value leaves out what would be added otherwise.
    auto add = [&](const std::string& line) { transfer->headers = curl_slist_append(transfer->headers, line.c_str()); };
    // A name with nothing after the colon tells libcurl to leave out its own header. For a form
    // its Content-Type must stay, because it carries the boundary between the parts.
    for (const char* name : {"Accept", "Expect", "Content-Type"}) {
        const bool isGiven =
            std::ranges::any_of(headers, [&](auto& header) { return ToLower(header.first) == ToLower(name); });
        if (!isGiven && (form.empty() || name != std::string_view("Content-Type"))) add(std::string(name) + ":");
    }
    // A semicolon in place of the colon is how libcurl is told to send a header with an empty
    // value.
    for (auto& [name, value] : headers) add(name + (value.empty() ? ";" : ": " + value));
    curl_easy_setopt(to, CURLOPT_HTTPHEADER, transfer->headers);

    if (Clock::IsVirtual()) {  // so that every run goes the same way; the clock of callers stands still meanwhile
        // The caller is blocked during the transfer and can't apply a time limit of its own, so
        // there is one here.
        curl_easy_setopt(to, CURLOPT_TIMEOUT, 20L);
        transfer->Finish(curl_easy_perform(to));
    } else {
        Web::Get().Add(transfer);
    }
}

// The order counts: the length of the wait may be read only after isDone. An answer that has come
// in full still counts as under way while a bad line holds it back.
bool WebRequest::IsDone() const { return transfer && transfer->isDone && transfer->PartOfWait() == 1; }
int64_t WebRequest::ReceivedBytes() const {
    if (!transfer) return 0;
    const int64_t received = transfer->received;
    return transfer->isDone ? static_cast<int64_t>(static_cast<float>(received) * transfer->PartOfWait()) : received;
}
float WebRequest::Progress() const {
    if (!transfer) return 0;
    if (transfer->isDone) return transfer->PartOfWait();
    const int64_t expected = transfer->expected;
    return expected > 0 ? static_cast<float>(transfer->received) / static_cast<float>(expected) : 0;
}

int WebRequest::Status() const { return IsDone() ? transfer->status : 0; }
const std::string& WebRequest::Error() const {
    static const std::string none;
    return IsDone() ? transfer->error : none;
}
const std::string& WebRequest::Body() const {
    static const std::string none;
    return IsDone() ? transfer->body : none;
}

// Takes the first line that begins with the name and a colon, and trims blanks and the carriage
// return: "X-Install-Id:  7 \r" gives "7". A blank value gives an empty string, just like a
// missing header.
std::string WebRequest::Header(std::string_view name) const {
    if (!IsDone()) return {};
    const std::string wanted = ToLower(name) + ":";
    for (auto part : transfer->answerHeaders | std::views::split('\n')) {
        std::string_view line(part);
        if (ToLower(line.substr(0, wanted.size())) != wanted) continue;
        line.remove_prefix(wanted.size());
        line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
        return std::string(line.substr(0, line.find_last_not_of(" \t\r") + 1));
    }
    return {};
}

}  // namespace engine
