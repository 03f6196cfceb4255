#pragma once

// For who asks the service again and again by himself. While the phone has no network his questions could only fail, and
// each failure is told:
//
//     auto reply = co_await backend.Call(GetTeamChat, …);
//     line.Note(reply);
//     …
//     if (!line.IsStillBroken()) Ask();

namespace backend {

struct ReplyStatus;

class BrokenLine {
public:
    void Note(const ReplyStatus& latest);
    bool IsStillBroken() const;

private:
    bool wasBroken = false;
};

}  // namespace backend
