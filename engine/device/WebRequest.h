#pragma once

// Asks a server for something. All requests share one thread of their own; the main thread only looks whether they are
// done, which needs no frames to come true. A request that goes away is cancelled, without waiting for it.
//
//     auto request = WebRequest::Post("https://example.com/save", body);
//     request->headers = {{"Content-Type", "application/json"}, {"X-Signature", signature}};
//     request->Send();
//     co_await request;
//     if (request->Error().empty()) Read(request->Body());
//
// Sent is what the caller names and nothing else that a signature could cover. Certificates are checked, and what began
// encrypted stays so on redirects. There is no time limit, callers have theirs; but a line that has fallen silent is given up.
//
// Part of the web may lie within this program. Whoever serves an address answers all requests to it:
//
//     auto site = WebRequest::Serve("https://garden.service", [&](const WebQuestion& asked) { … return WebAnswer{…}; });
//
// For the rest of the program nothing is different, not even a bad line (WebTrouble.h).

#include "engine/base/Json.h"

namespace engine {

using WebHeaders = std::vector<std::pair<std::string, std::string>>;

struct WebFormPart {
    std::string name, content;
    std::string fileName, type;  // of a file
};

// What a server is asked, and what it answers.
struct WebQuestion {
    std::string method;
    std::string path;  // what follows the served address
    WebHeaders headers;
    std::string body;
    std::vector<WebFormPart> form;
    std::string Header(std::string_view name) const;
};
struct WebAnswer {
    int status = 200;
    WebHeaders headers;
    std::string body;
};

class WebRequest {
public:
    explicit WebRequest(std::string url, std::string method = "GET") : url(std::move(url)), method(std::move(method)) {}
    ~WebRequest();
    WebRequest(const WebRequest&) = delete;

    static std::shared_ptr<WebRequest> Post(std::string url, std::string body);  // not sent yet
    static std::shared_ptr<WebRequest> StartGet(std::string url);                // under way

    // Answers what begins with this address for as long as the result lives. Called on other threads, also several at
    // once; on a virtual clock inside Send.
    using Handler = std::function<WebAnswer(const WebQuestion&)>;
    [[nodiscard]] static std::shared_ptr<void> Serve(std::string address, Handler handler);

    // Whoever answers at this address may show this certificate, which nobody else vouches for.
    static void Trust(std::string address, std::string certificateFile);

    // ---- What is asked; fixed by Send ----
    const std::string url, method;  // http, https or file
    WebHeaders headers;
    std::string body;
    std::vector<WebFormPart> form;  // in place of a body, in this order
    // Takes the answer in place of Body. What an earlier request has left there is kept, and only the rest asked for: the
    // address must always mean the same bytes.
    std::string file;
    int64_t mostBytes = -1;  // a longer answer is an error
    int mostRedirects = 10;
    int mostSilence = 60;  // seconds in which nothing comes or goes

    void Send();

    // ---- What came back ----
    bool IsDone() const;
    float Progress() const;  // 0 to 1; 0 while the length is unknown
    int64_t ReceivedBytes() const;
    int Status() const;  // 0 if no answer came
    // Empty if all went well. Set as well for an answer of status 400 and above, whose body can still be read.
    const std::string& Error() const;
    const std::string& Body() const;
    std::string Header(std::string_view name) const;  // letter case does not count; empty if there is none

    struct Transfer;

private:
    void SendOut();
    std::shared_ptr<Transfer> transfer;
};

}  // namespace engine
