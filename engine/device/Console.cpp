#include "engine/device/Console.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>

#include "engine/base/Collections.h"
#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/scene/Application.h"
#include "engine/scene/Fields.h"
#include "engine/types/Modules.h"
#include "engine/types/Tables.h"

namespace engine {

namespace {

// A function may have several names.
const Mark* MarkOf(const Function& function, std::string_view name) {
    for (auto& mark : function.marks)
        if (mark.name == "Command" && mark.Text(0) == name) return &mark;
    return nullptr;
}
const Function* FindCommand(std::string_view name) {
    for (auto* function : Type::FunctionsMarked("Command"))
        if (MarkOf(*function, name)) return function;
    return nullptr;
}

// The length of the JSON object that a line begins with; 0: it does not.
size_t LengthOfObject(std::string_view line) {
    int depth = 0;
    bool isQuoted = false;
    for (size_t at = 0; at < line.size(); ++at) {
        if (isQuoted && line[at] == '\\')
            ++at;
        else if (line[at] == '"')
            isQuoted = !isQuoted;
        else if (!isQuoted)
            depth += (line[at] == '{') - (line[at] == '}');
        if (depth == 0) return line[at] == '}' ? at + 1 : 0;
    }
    return 0;
}

std::vector<std::string> Words(std::string_view line) {
    constexpr std::string_view blanks = " \t\r";
    std::vector<std::string> words;
    for (size_t at = 0; (at = line.find_first_not_of(blanks, at)) != line.npos;) {
        if (const size_t length = LengthOfObject(line.substr(at))) {  // stands as it is
            words.emplace_back(line.substr(at, length));
            at += length;
            continue;
        }
        std::string word;
        bool isQuoted = false;
        for (; at < line.size() && (isQuoted || !blanks.contains(line[at])); ++at) {
            const bool isEscape =
                line[at] == '\\' && at + 1 < line.size() && (line[at + 1] == '"' || line[at + 1] == '\\');
            if (isEscape)
                word += line[++at];
            else if (line[at] == '"')
                isQuoted = !isQuoted;
            else
                word += line[at];
        }
        if (isQuoted) throw std::invalid_argument("A quote is not closed");
        words.push_back(std::move(word));
    }
    return words;
}

// What a line can't say.
bool IsService(const Parameter& parameter) {
    return parameter.form == Parameter::Form::Reference &&
           (parameter.type->GetKind() == Type::Kind::Class || !parameter.type->CanCreate());
}

void* ServiceFor(const Parameter& parameter) {
    void* found = Console::FindService ? Console::FindService(*parameter.type) : nullptr;
    if (!found) throw std::logic_error("The game has not started yet");
    return found;
}

std::vector<std::string> ValuesOf(const Function& command, std::string_view parameter) {
    std::vector<std::string> values;
    for (auto& mark : command.marks)
        if (mark.name == "SchemaEnum" && mark.Text(0) == parameter)
            for (auto* list : Type::FunctionsMarked("EnumValues"))
                if (list->Find("EnumValues")->Text() == mark.Text(1)) list->call(nullptr, nullptr, &values);
    return values;
}

// The values of the word with this number; the command itself is the first one.
std::vector<std::string> ValuesOfWord(const Function& command, size_t number) {
    size_t i = 0;
    for (auto& parameter : command.parameters) {
        if (IsService(parameter) || ++i != number) continue;
        std::vector<std::string> values = ValuesOf(command, parameter.name);
        if (parameter.type->GetKind() == Type::Kind::Bool) values = {"false", "true"};
        for (auto& one : parameter.type->Enumerators()) values.emplace_back(one.name);
        return values;
    }
    return {};
}

// Why it has failed, maybe: the first word that is none of those that there are.
std::string HintFor(const Function& command, const std::vector<std::string>& words) {
    for (size_t i = 1; i < words.size(); ++i)
        if (const auto values = ValuesOfWord(command, i); !values.empty() && !Contains(values, words[i]))
            return fmt::format("\nThere are: {}", fmt::join(values, ", "));
    return "";
}

std::string Usage(const Function& command, std::string text) {
    for (auto& parameter : command.parameters)
        if (!IsService(parameter))
            text += parameter.isOptional ? fmt::format(" [{}]", parameter.name) : fmt::format(" {}", parameter.name);
    return text;
}

// In groups, by the folder that they come from. Its name finds all of them.
std::string Help(const std::string& word) {
    std::map<std::string_view, std::string> groups;
    for (auto& name : Console::Names())
        if (auto* command = FindCommand(name)) {
            const std::string line = fmt::format("{:<24} {}\n", name, MarkOf(*command, name)->Text(1));
            const std::string_view folder = types::ModuleOf(*command);
            if (line.contains(word) || folder.contains(word)) groups[folder] += line;
        }
    std::string text;
    for (auto& [folder, lines] : groups) text += fmt::format("{}{}:\n{}", text.empty() ? "" : "\n", folder, lines);
    return text.empty() ? fmt::format("Nothing about '{}'\n", word) : text;
}

// ---- The socket ----

// An address has room for about a hundred bytes. So it names the folder by a number, which lasts as long as this.
class Address {
public:
    explicit Address(const std::string& path) {
        const std::filesystem::path file = path;
        folder = open(file.parent_path().c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
        fmt::format_to_n(address.sun_path, sizeof address.sun_path - 1, "/proc/self/fd/{}/{}", folder,
                         file.filename().string());
    }
    ~Address() { close(folder); }
    Address(const Address&) = delete;

    bool Connect(int socket) const { return connect(socket, Bytes(), sizeof address) == 0; }
    bool Bind(int socket) const { return bind(socket, Bytes(), sizeof address) == 0; }

private:
    const sockaddr* Bytes() const { return reinterpret_cast<const sockaddr*>(&address); }
    sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
    int folder;
};

// Nothing that is done with it takes longer than so many seconds, nor does this where many wait already: EAGAIN.
int Connect(const std::string& path, int patience) {
    const int client = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const timeval limit{.tv_sec = patience};
    for (const int wait : {SO_SNDTIMEO, SO_RCVTIMEO}) setsockopt(client, SOL_SOCKET, wait, &limit, sizeof limit);
    if (Address(path).Connect(client)) return client;
    close(client);
    return -1;
}

// Lines come in, each answer ends with a zero byte. Nothing here waits.
class Listener {
public:
    Listener(int server, int lock, std::string path) : server(server), lock(lock), path(std::move(path)) {}
    ~Listener() {
        for (auto& guest : guests) close(guest.socket);
        if (server >= 0) unlink(path.c_str());
        close(server);
        close(lock);
    }

private:
    struct Guest {
        int socket;
        std::string heard, answers;
        bool isGone = false;
    };

    void Serve() {
        for (int guest; (guest = accept4(server, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC)) >= 0;)
            guests.push_back({guest, {}, {}});
        for (auto& guest : guests) {
            char bytes[4096];
            ssize_t count;
            while ((count = recv(guest.socket, bytes, sizeof bytes, 0)) > 0) guest.heard.append(bytes, count);
            if (count == 0 || guest.heard.size() > longestLine) guest.isGone = true;
            for (size_t end; (end = guest.heard.find('\n')) != guest.heard.npos; guest.heard.erase(0, end + 1))
                guest.answers += Answer(guest.heard.substr(0, end)) + '\0';
            if (guest.answers.empty()) continue;
            const ssize_t sent = send(guest.socket, guest.answers.data(), guest.answers.size(), MSG_NOSIGNAL);
            if (sent > 0)
                guest.answers.erase(0, static_cast<size_t>(sent));
            else if (errno != EAGAIN)
                guest.isGone = true;
        }
        std::erase_if(guests, [](Guest& guest) { return guest.isGone && close(guest.socket) == 0; });
    }
    static std::string Answer(const std::string& line) {
        try {
            return Console::Run(line);
        } catch (...) {
            return "error: " + CurrentExceptionText() + "\n";
        }
    }

    static constexpr size_t longestLine = 1 << 20;
    const int server, lock;
    const std::string path;
    std::vector<Guest> guests;
    On frames{Application::FrameBegan, [this] { Serve(); }};
    On hidden{Application::WhilePaused, [this] { Serve(); }};
};

std::unique_ptr<Listener> listener;

std::string Call(const Function& command, const std::vector<std::string>& words) {
    std::vector<std::shared_ptr<void>> values;
    std::vector<void*> addresses;
    FieldReader reader("console");
    for (auto& parameter : command.parameters) {
        if (IsService(parameter)) {
            addresses.push_back(ServiceFor(parameter));
            continue;
        }
        const size_t word = values.size() + 1;
        if (word >= words.size() && !parameter.isOptional)
            throw std::invalid_argument("Usage: " + Usage(command, words[0]));
        auto value = parameter.type->Create();
        if (word < words.size()) {
            const auto kind = parameter.type->GetKind();
            const bool isText = kind == Type::Kind::Text || kind == Type::Kind::Enumeration;
            reader.ReadValue(*parameter.type, value.get(), isText ? Json(words[word]) : Json::Parse(words[word]));
        }
        addresses.push_back(value.get());
        values.push_back(std::move(value));
    }
    if (words.size() > values.size() + 1) throw std::invalid_argument("Usage: " + Usage(command, words[0]));

    auto result = command.result->CanCreate() ? command.result->Create() : nullptr;
    command.call(nullptr, addresses.data(), result.get());
    return result ? ValueText(*command.result, result.get()) : std::string();
}

bool BeginsWith(std::string_view text, std::string_view beginning) {  // in large or small letters
    return ToLower(text).starts_with(ToLower(beginning));
}

}  // namespace

std::string Console::Run(std::string_view line) {
    const auto words = Words(line);
    if (words.empty()) return {};
    if (words[0] == "help") return Help(words.size() > 1 ? words[1] : "");
    const Function* command = FindCommand(words[0]);
    if (!command) throw std::invalid_argument(fmt::format("There is no command '{}'; see help", words[0]));
    try {
        return Call(*command, words);
    } catch (const std::exception& error) {
        const std::string hint = HintFor(*command, words);
        if (hint.empty()) throw;
        throw std::invalid_argument(error.what() + hint);
    }
}

Console::Completion Console::Complete(const std::string& line) {
    const size_t start = line.find_last_of(' ') + 1;  // of the last word; 0 if it is the first one
    const std::string begun = line.substr(start);
    const auto before = Words(line.substr(0, start));
    auto* command = before.empty() ? nullptr : FindCommand(before[0]);
    Completion completion{line, before.empty() ? Names()
                                : command      ? ValuesOfWord(*command, before.size())
                                               : std::vector<std::string>()};
    auto& choices = completion.choices;
    std::erase_if(choices, [&](auto& one) { return !BeginsWith(one, begun); });
    if (choices.empty()) return completion;
    std::string common = choices.front();
    for (auto& one : choices) common.resize(std::ranges::mismatch(common, one).in1 - common.begin());
    if (common.size() >= begun.size()) completion.line = line.substr(0, start) + common;
    if (choices.size() == 1) {
        completion.line += ' ';
        choices.clear();
    }
    return completion;
}

const Mark* Console::Find(std::string_view name) {
    const Function* command = FindCommand(name);
    return command ? MarkOf(*command, name) : nullptr;
}

std::vector<std::string> Console::Names() {
    std::vector<std::string> names;
    for (auto* function : Type::FunctionsMarked("Command"))
        for (auto& mark : function->marks)
            if (mark.name == "Command") names.emplace_back(mark.Text(0));
    std::ranges::sort(names);
    return names;
}

std::string Console::Quote(std::string_view word) {
    std::string quoted = "\"";
    for (const char c : word) {
        if (c == '"' || c == '\\') quoted += '\\';
        if (c != '\n' && c != '\r') quoted += c;
    }
    return quoted + '"';
}

bool Console::Listen(const std::string& path) {
    listener.reset();
    std::error_code ignored;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);
    // The lock says who is alone here, also while the socket is not there yet; it ends with its process.
    const int lock = open((path + ".lock").c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);
    if (lock >= 0 && flock(lock, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
        close(lock);
        return false;
    }
    unlink(path.c_str());  // of a game that was killed
    int server = socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    fchmod(server, 0600);  // before anybody can find it
    if (!Address(path).Bind(server) || chmod(path.c_str(), 0600) != 0 || listen(server, 8) != 0) {
        LogWarning("Nobody can ask this game: {} can't be made, {}", path, strerror(errno));
        close(std::exchange(server, -1));
    }
    listener = std::make_unique<Listener>(server, lock, path);
    return true;
}

std::optional<std::string> Console::Ask(const std::string& path, const std::string& line, int patience) {
    const auto silence = fmt::format("error: the game is there, but has said nothing for {} s", patience);
    const int server = Connect(path, patience);
    if (server < 0) return errno == EAGAIN ? std::optional(silence) : std::nullopt;
    const std::string sent = line + "\n";
    std::string answer;
    if (send(server, sent.data(), sent.size(), MSG_NOSIGNAL) == static_cast<ssize_t>(sent.size())) {
        char byte = 0;
        ssize_t got;
        while ((got = recv(server, &byte, 1, 0)) == 1 && byte) answer += byte;
        if (got < 0 && errno == EAGAIN) answer = silence;
    }
    close(server);
    return answer;
}

std::string ValueText(const Type& type, const void* value) {
    if (!type.HasOperations()) return {};
    const types::Shape& shape = type.Operations();
    int64_t number = 0;
    if (shape.size <= 8 && (shape.kind == Type::Kind::Integer || shape.kind == Type::Kind::Enumeration)) {
        memcpy(&number, value, shape.size);
        const int unused = 64 - static_cast<int>(shape.size) * 8;
        if (shape.isSigned) number = number << unused >> unused;
    }
    switch (shape.kind) {
        case Type::Kind::Bool:
            return *static_cast<const bool*>(value) ? "true" : "false";
        case Type::Kind::Integer:
            return std::to_string(number);
        case Type::Kind::Real:
            return shape.size == 4 ? fmt::to_string(*static_cast<const float*>(value))
                                   : fmt::to_string(*static_cast<const double*>(value));
        case Type::Kind::Text:
            return *static_cast<const std::string*>(value);
        case Type::Kind::Enumeration:
            return std::string(type.NameOf(number));
        case Type::Kind::Optional: {
            const void* held = shape.held(value);
            return held ? ValueText(*shape.element, held) : "not set";
        }
        case Type::Kind::List: {
            std::string text;
            for (size_t i = 0; i < shape.count(value); ++i)
                text += (i ? " " : "") + ValueText(*shape.element, shape.at(const_cast<void*>(value), i));
            return text;
        }
        default:
            return {};
    }
}

}  // namespace engine
