#pragma once

// The game's service for other programs of this machine: the same answers as within the game (service/Service.h), so
// that two games can share a world, and the real way is tried as well.

#include "service/Service.h"

namespace httplib {
class SSLServer;
}

namespace service {

// Here a server that stands before this one says for whom it asks. Nginx takes no header with a "_" from phones, so none of them can
// say it, also where nginx hasn't been told to.
inline constexpr const char* askerHeader = "real_ip";

class HttpsServer {
public:
    // Certificate and key lie in the folder; they are made if there are none. Port 0: any that is free.
    HttpsServer(Service& service, const std::string& folder, int port);
    ~HttpsServer();

    void Listen();  // until Stop
    void Stop();    // from any thread; also before it listens

    int Port() const { return port; }
    // What the game's build settings must say to ask this service. If it was given another address, whoever answers there has a
    // certificate that phones trust anyway.
    std::string GameSettings() const;
    const std::string certificate;  // its file

private:
    std::string OwnAddress() const;
    Service& service;
    std::unique_ptr<httplib::SSLServer> server;
    std::atomic<bool> isStopped = false;
    int port;
    int door = -1;  // the socket at which games knock
};

}  // namespace service
