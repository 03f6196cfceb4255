#include "service/https/Https.h"

#include <httplib.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include <arpa/inet.h>
#include <sys/socket.h>

#include <filesystem>
#include <fstream>

#include "engine/base/Files.h"
#include "game/foundation/Logging.h"
#include "service/Support.h"

namespace service {

using engine::Files;

namespace {

template <class T, void (*free)(T*)> struct Free {
    void operator()(T* object) const { free(object); }
};
using Key = std::unique_ptr<EVP_PKEY, Free<EVP_PKEY, EVP_PKEY_free>>;
using Certificate = std::unique_ptr<X509, Free<X509, X509_free>>;

std::string ToText(const std::function<int(BIO*)>& write) {
    const std::unique_ptr<BIO, Free<BIO, BIO_free_all>> to(BIO_new(BIO_s_mem()));
    if (!to || write(to.get()) != 1) throw std::runtime_error("No certificate can be made");
    char* text = nullptr;
    const long length = BIO_get_mem_data(to.get(), &text);
    return {text, static_cast<size_t>(length)};
}

// For this machine, signed by itself; games are told to trust it. Who does so trusts this very file, whatever a clock says: it may
// be wrong at the first start.
void MakeCertificate(const std::string& certificateFile, const std::string& keyFile) {
    const Key key(EVP_EC_gen("P-256"));
    const Certificate certificate(X509_new());
    X509* one = certificate.get();
    X509_set_version(one, 2);
    ASN1_INTEGER_set(X509_get_serialNumber(one), 1);
    ASN1_TIME_set_string_X509(X509_getm_notBefore(one), "19700101000000Z");
    ASN1_TIME_set_string_X509(X509_getm_notAfter(one), "99991231235959Z");
    X509_set_pubkey(one, key.get());
    auto* name = X509_get_subject_name(one);
    const std::string title = "Rose Garden's service";
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_UTF8, reinterpret_cast<const unsigned char*>(title.c_str()), -1, -1,
                               0);
    X509_set_issuer_name(one, name);
    char host[256] = "localhost";
    gethostname(host, sizeof host - 1);
    const std::string names = fmt::format("DNS:localhost,DNS:{},IP:127.0.0.1", host);
    for (auto [kind, value] : {std::pair{NID_subject_alt_name, names.c_str()}, {NID_basic_constraints, "CA:TRUE"}}) {
        X509_EXTENSION* extension = X509V3_EXT_conf_nid(nullptr, nullptr, kind, value);
        if (extension) X509_add_ext(one, extension, -1);
        X509_EXTENSION_free(extension);
    }
    if (!X509_sign(one, key.get(), EVP_sha256())) throw std::runtime_error("No certificate can be made");
    auto write = [&](BIO* to) {
        return PEM_write_bio_PrivateKey(to, key.get(), nullptr, nullptr, 0, nullptr, nullptr);
    };
    Files::Write(keyFile, ToText(write));
    std::filesystem::permissions(keyFile, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
    Files::Write(certificateFile, ToText([&](BIO* to) { return PEM_write_bio_X509(to, one); }));
}

// Each connection has a thread, since most are silent most of the time: a phone keeps its line open for a moment, as it often
// has another question.
class Connections final : public httplib::TaskQueue {
public:
    explicit Connections(int port) : port(port) {}
    void enqueue(std::function<void()> serve) override {
        std::lock_guard lock(guard);
        waiting.push_back(std::move(serve));
        if (waiting.size() > idle && threads.size() < most) threads.emplace_back([this] { Work(); });
        changed.notify_one();
    }
    void shutdown() override {
        {
            std::lock_guard lock(guard);
            hasEnded = true;
        }
        changed.notify_all();
        HangUp();
        threads.clear();
    }

private:
    static constexpr size_t most = 4000;

    void Work() {
        std::unique_lock lock(guard);
        while (true) {
            ++idle;
            changed.wait(lock, [&] { return !waiting.empty() || hasEnded; });
            --idle;
            if (hasEnded) return;
            const auto serve = std::move(waiting.front());
            waiting.pop_front();
            lock.unlock();
            serve();
            lock.lock();
        }
    }

    // Whoever says nothing is not waited for.
    void HangUp() const {
        for (auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
            const int file = std::atoi(entry.path().filename().c_str());
            sockaddr_in own{}, other{};
            socklen_t size = sizeof own, otherSize = sizeof other;
            if (getsockname(file, reinterpret_cast<sockaddr*>(&own), &size) == 0 && ntohs(own.sin_port) == port &&
                getpeername(file, reinterpret_cast<sockaddr*>(&other), &otherSize) == 0)
                ::shutdown(file, SHUT_RDWR);
        }
    }

    const int port;
    std::mutex guard;
    std::condition_variable changed;
    std::deque<std::function<void()>> waiting;
    size_t idle = 0;
    bool hasEnded = false;
    std::vector<std::jthread> threads;
};

// What no game asks, and what would be read until memory ends: 1 MB may unpack to 1 GB, and pieces come without an end. Of a
// body whose length is in doubt, the rest would be taken for the next question.
int WhyRefused(const httplib::Request& request) {
    constexpr int lengthRequired = 411, unsupportedMediaType = 415;
    if (request.has_header("Content-Encoding")) return unsupportedMediaType;
    const bool mayHaveBody = request.method != "GET" && request.method != "HEAD";
    const size_t lengths = request.get_header_value_count("Content-Length");
    const std::string length = request.get_header_value("Content-Length");
    const bool isNumber =
        !length.empty() && std::ranges::all_of(length, [](unsigned char c) { return std::isdigit(c); });
    const bool isKnown = lengths == 1 ? isNumber && (mayHaveBody || length == "0") : lengths == 0 && !mayHaveBody;
    return isKnown && !request.has_header("Transfer-Encoding") ? 0 : lengthRequired;
}

// Its body stays unread, and must not be taken for the next question: this was the last one on its line.
void Refuse(const httplib::Request& request, httplib::Response& response, int status) {
    response.status = status;
    response.set_header("Connection", "close");
    SSL_set_shutdown(const_cast<SSL*>(request.ssl), SSL_RECEIVED_SHUTDOWN);
}

// The library would split a form by itself, whoever sends it, and take hours over some lines. So it doesn't hear of any.
constexpr const char* typeOfBody = "type-of-body";
void HideForm(const httplib::Request& request) {
    auto& headers = const_cast<httplib::Request&>(request).headers;
    const std::string type = request.get_header_value("Content-Type");
    headers.erase("Content-Type");
    headers.emplace(typeOfBody, type);
}

std::vector<engine::WebFormPart> ReadForm(std::string_view type, std::string_view body) {
    constexpr std::string_view names = "boundary=", afterHead = "\r\n\r\n", name = "; name=\"";
    constexpr size_t longestBoundary = 70, longestHead = 1000, mostParts = 20;
    std::vector<engine::WebFormPart> parts;
    const size_t begin = type.find(names);
    if (begin == type.npos || type.size() - begin - names.size() > longestBoundary) return parts;
    const std::string boundary = "\r\n--" + std::string(type.substr(begin + names.size()));
    size_t from = boundary.size() - 2;  // the first one begins the body
    while (parts.size() < mostParts) {
        const size_t endOfHead = body.find(afterHead, from);
        if (endOfHead == body.npos || endOfHead - from > longestHead) break;
        const size_t content = endOfHead + afterHead.size(), end = body.find(boundary, content);
        if (end == body.npos) break;
        const std::string_view head = body.substr(from, endOfHead - from);
        if (const size_t named = head.find(name); named != head.npos) {
            const std::string_view rest = head.substr(named + name.size());
            parts.push_back({.name = std::string(rest.substr(0, rest.find('"'))),
                             .content = std::string(body.substr(content, end - content))});
        }
        from = end + boundary.size();
    }
    return parts;
}

engine::WebQuestion QuestionOf(const httplib::Request& request) {
    engine::WebQuestion question{.method = request.method, .path = request.target};
    question.headers.assign(request.headers.begin(), request.headers.end());
    question.headers.emplace_back(takesFiles, "1");
    if (request.path == pathOfLetters)
        question.form = ReadForm(request.get_header_value(typeOfBody), request.body);
    else
        question.body = std::move(const_cast<httplib::Request&>(request).body);  // large ones come many at a time
    return question;
}

// In pieces: who asks for many and reads none of them costs no memory.
void SendFile(const std::string& place, httplib::Response& response) {
    const size_t from = std::stoull(place), blank = place.find(' ');
    auto file = std::make_shared<std::ifstream>(place.substr(blank + 1), std::ios::binary | std::ios::ate);
    const size_t length = static_cast<size_t>(std::max<std::streamoff>(file->tellg(), 0));
    if (from >= length) return;
    response.set_content_provider(
        length - from, "application/octet-stream", [file, from](size_t offset, size_t rest, httplib::DataSink& sink) {
            std::array<char, 1 << 16> piece;
            file->seekg(static_cast<std::streamoff>(from + offset));
            file->read(piece.data(), static_cast<std::streamsize>(std::min(rest, piece.size())));
            return file->gcount() > 0 && sink.write(piece.data(), static_cast<size_t>(file->gcount()));
        });
}

}  // namespace

HttpsServer::HttpsServer(Service& service, const std::string& folder, int wantedPort)
    : certificate(std::filesystem::absolute(folder + "/certificate.pem")), service(service), port(wantedPort) {
    const std::string key = folder + "/key.pem";
    if (!Files::Exists(certificate) || !Files::Exists(key)) MakeCertificate(certificate, key);
    server = std::make_unique<httplib::SSLServer>(certificate.c_str(), key.c_str());
    if (!server->is_valid()) throw std::runtime_error("The certificate can't be used: " + certificate);
    const X509* used = SSL_CTX_get0_certificate(server->ssl_context());
    if (X509_cmp_timeframe(nullptr, X509_get0_notBefore(used), X509_get0_notAfter(used)) != 0)  // of an earlier version
        foundation::Log::Error("Service",
                               "{} isn't valid today, and games refuse it. Without it, the next start makes a new one",
                               certificate);
    server->set_payload_max_length(Service::mostBytesOfQuestion);
    server->set_keep_alive_timeout(2);  // seconds; the library looks after each silent line a hundred times in one
    server->set_keep_alive_max_count(std::numeric_limits<int>::max());
    server->set_read_timeout(5);    // for the rest of what has begun
    server->set_write_timeout(60);  // for who reads slowly
    server->set_tcp_nodelay(true);  // else the phone waits 40 ms for the second half of each answer
    server->new_task_queue = [this] {
        if (isStopped) server->stop();  // it was told before it could hear that
        return new Connections(port);
    };
    // One port for one service: by default the library shares it, and games would reach either.
    server->set_socket_options([this](int socket) {
        const int yes = 1;
        setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
        // Who reads slowly is waited for as long as some of it goes on its way: of a large buffer that takes many seconds.
        const int atOnce = 1 << 16;
        setsockopt(socket, SOL_SOCKET, SO_SNDBUF, &atOnce, sizeof atOnce);
        door = socket;
    });
    server->set_pre_routing_handler([](const httplib::Request& request, httplib::Response& response) {
        const int why = WhyRefused(request);
        HideForm(request);
        if (!why) return httplib::Server::HandlerResponse::Unhandled;
        Refuse(request, response, why);
        return httplib::Server::HandlerResponse::Handled;
    });
    auto answer = [this](const httplib::Request& request, httplib::Response& response) {
        FairLock::asker = request.get_header_value(askerHeader);
        engine::WebAnswer answer{500, {}, ""};
        try {
            answer = this->service.Answer(QuestionOf(request));
        } catch (const std::exception& error) {  // such as a full disk
            this->service.LogFailure(error);
        }
        response.status = answer.status;
        response.body = answer.body;
        for (auto& [name, value] : answer.headers)
            name == fileToSend ? SendFile(value, response) : response.set_header(name, value);
        // The service gives the rest of a file by itself. The library would cut that once more, and a broken download never end.
        const_cast<httplib::Request&>(request).ranges.clear();
    };
    server->Get(".*", answer);
    server->Post(".*", answer);
    if (port == 0)
        port = server->bind_to_any_port("127.0.0.1");
    else if (!server->bind_to_port("127.0.0.1", port))
        port = -1;
    if (port < 0) throw std::runtime_error(fmt::format("Nobody can be heard at port {}", wantedPort));
    ::listen(door, SOMAXCONN);  // the library lets five wait there, and all others try again after seconds
    service.address = OwnAddress();
}

HttpsServer::~HttpsServer() { Stop(); }
void HttpsServer::Listen() { server->listen_after_bind(); }
void HttpsServer::Stop() {
    isStopped = true;
    server->stop();
}

std::string HttpsServer::OwnAddress() const { return fmt::format("https://localhost:{}", port); }

std::string HttpsServer::GameSettings() const {
    std::string settings =
        fmt::format("GAME_SERVICE_URL={}\nSHARED_GAME_SECRET={}\n", service.address, service.GameSecret());
    if (service.address == OwnAddress()) settings += fmt::format("GAME_SERVICE_CERTIFICATE={}\n", certificate);
    return settings;
}

}  // namespace service
