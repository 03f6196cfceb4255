#pragma once

// A bad line, for trials: from a test, a script or the console. It holds for all web requests, whoever answers them.
//
//     WebTrouble::Add({.kind = WebTrouble::Lose, .path = "/game/*/patch", .times = 1});

#include "engine/types/Marks.h"

namespace engine {

struct WebTrouble {
    enum Kind {
        Offline,  // nothing gets through
        Slow,     // `value` seconds until the answer
        Narrow,   // `value` bytes of it a second
        Fail,     // answered with the status `value`, by nobody who knows
        Lose,     // the server does what it was asked; its answer never arrives
        Cut,      // half of the answer arrives, and looks like all
        Break,    // the part `value` of it arrives, then the connection breaks
    } kind;
    std::string path;  // what follows the host; * and ? stand for any text and character. Empty: whatever it is
    double value = 0;
    int times = 0;  // so many requests; 0 is for good

    static void Add(WebTrouble trouble);
    static void Clear();
    static std::vector<WebTrouble> Next(std::string_view url);  // what a request to this address meets; it counts
};

COMMAND("web.offline", "Web requests fail: web.offline [PATH]") void WebOffline(const std::string& path = {});
COMMAND("web.slow", "Answers take longer: web.slow SECONDS [PATH]") void WebSlow(float seconds,
                                                                                 const std::string& path = {});
COMMAND("web.narrow", "Answers come slowly: web.narrow BYTES [PATH], so many a second") void WebNarrow(
    float bytes, const std::string& path = {});
COMMAND("web.fail", "Answers with an error: web.fail STATUS [PATH]") void WebFail(int status,
                                                                                  const std::string& path = {});
COMMAND("web.lose", "The next answer gets lost on its way: web.lose [PATH]") void WebLose(const std::string& path = {});
COMMAND("web.cut", "Half of the next answer gets lost: web.cut [PATH]") void WebCut(const std::string& path = {});
COMMAND("web.break", "The connection breaks within the next answer: web.break PART [PATH]") void WebBreak(
    float part, const std::string& path = {});
COMMAND("web.ok", "The line is as it should be again") void WebOk();

}  // namespace engine
