#pragma once

// Where a player writes a text: the phone's keyboard, and here the machine's. While one is open it takes all keys; taps
// still reach the game.
//
//     auto entry = TextEntry::Open(name, {.characterLimit = 20});
//     while (entry->IsActive()) { label.SetText(entry->Text()); co_await Frame{}; }
//     if (entry->GetStatus() == TextEntry::Status::Done) Rename(entry->Text());
//
// Return finishes it, unless it has several lines; Escape cancels it. Opening another one, or Close, takes the focus
// away.

namespace engine {

class TextEntry {
public:
    enum class Status { Visible = 0, Done = 1, Cancelled = 2, LostFocus = 3 };
    struct Options {
        bool multiLine = false;
        int characterLimit = 0;     // 0: none
        bool leavesArrows = false;  // and Tab: they write nothing, and whoever has opened it may use them
    };

    static std::shared_ptr<TextEntry> Open(std::string text, Options options);
    void Close() {
        if (IsActive()) status = Status::LostFocus;
    }

    const std::string& Text() const { return text; }
    Status GetStatus() const { return status; }
    bool IsActive() const { return status == Status::Visible; }

    // For Input: true while one is open and has taken what was typed.
    static bool TakeKeys(std::string_view typed, bool escape);
    static bool LeavesArrows();

private:
    std::string text;
    Options options;
    Status status = Status::Visible;
};

}  // namespace engine
