#include "game/story/TaskText.h"

#include "engine/assets/AssetSource.h"
#include "engine/scene/Outline.h"
#include "engine/scene/Template.h"

namespace story {

using engine::JsonError;
using engine::Template;

namespace {

// "Pemmet happy to Odrin: Let's begin!": who, in which mood, to whom, and what.
struct Line {
    std::string speaker, pose, text, listener, listenerPose;
};
std::optional<Line> ReadLine(std::string_view line) {
    const size_t colon = line.find(':');
    if (colon == line.npos || !isupper(static_cast<unsigned char>(line[0]))) return std::nullopt;
    std::istringstream who{std::string(line.substr(0, colon))};
    Line read;
    std::string more;
    who >> read.speaker >> more;
    if (more != "to") {
        read.pose = std::exchange(more, "");
        who >> more;
    }
    if (more == "to") {
        who >> read.listener >> read.listenerPose;
        more = read.listener.empty() ? "nobody" : "";
    }
    if (!more.empty() || who >> more || line.substr(0, colon).contains('=')) return std::nullopt;
    read.text = line.substr(std::min(line.find_first_not_of(" \t", colon + 1), line.size()));
    read.text.erase(read.text.find_last_not_of(" \t\r") + 1);
    return read;
}

std::string AsFields(const Line& line) {
    Json::Object fields{{"speaker", line.speaker}, {"pose", line.pose}, {"text", line.text}};
    if (!line.listener.empty()) fields.emplace_back("listener", line.listener);
    if (!line.listenerPose.empty()) fields.emplace_back("listenerPose", line.listenerPose);
    const std::string json = Json(std::move(fields)).Write();
    return json.substr(1, json.rfind('}') - 1);
}

std::string ActionClass(const std::string& word) {
    const Type* type = Type::FindByName("MapAction" + word, "Component");
    if (type && type->Is(TypeOf<MapAction>)) return std::string(type->Name());
    std::string known;
    for (auto* one : Type::Implementing(TypeOf<MapAction>))
        if (one->Find("Component") && one->Name().starts_with("MapAction"))
            known += fmt::format(" {}", one->Name().substr(9));
    const std::string fault =
        fmt::format("there is no action '{}', nor a colon after a name; there are:{}", word, known);
    if (!engine::AssetSource::PassesOver(fault)) throw std::invalid_argument(fault);
    return "MapAction" + word;  // the task leaves it out
}

// As JSON, without the brace that ends it.
std::string WithFields(std::string_view className, const std::vector<std::string>& words) {
    std::string json = className.empty() ? "{" : fmt::format(R"({{"class": "{}")", className);
    for (size_t i = 1; i < words.size(); ++i) {
        const size_t equals = words[i].find('=');
        const std::string name = words[i].substr(0, equals);
        json += fmt::format(R"({}"{}": {})", json == "{" ? "" : ", ", name,
                            equals == std::string::npos ? "true" : engine::OutlineValue(words[i].substr(equals + 1)));
    }
    return json;
}

std::string ReadHead(std::vector<std::string> words) {
    if (words[0] != "task") throw std::invalid_argument("a task begins with: task \"Its title\"");
    for (auto& word : words) {
        if (word[0] == '"') word = "title=" + word;
        if (word == "intro") word = "actionType=Intro";
    }
    return WithFields("MapTask", words);
}

std::string ReadAction(const std::string& raw, int number) {
    const size_t begin = raw.find_first_not_of(" \t");
    if (begin == raw.npos || raw[begin] == '#') return {};
    if (auto line = ReadLine(std::string_view(raw).substr(begin, raw.find(" # ", begin) - begin)))
        return fmt::format(R"({{"class": "MapActionDialog", "line": {}, {})", number, AsFields(*line));
    auto words = engine::OutlineWords(raw);
    words.push_back(fmt::format("line={}", number));
    return WithFields(ActionClass(words[0]), words);
}

bool IsTap(std::string_view raw) {
    return raw.substr(std::min(raw.find_first_not_of(" \t"), raw.size())).starts_with("Tap ");
}

// One of the places of a MultiTap, in a line of its own below it.
std::string ReadTap(std::vector<std::string> words) {
    std::string said;
    if (words.size() > 1 && words.back()[0] == '"') {
        auto line = ReadLine(Json::Parse(words.back(), "").Text());
        if (!line) throw std::invalid_argument("what is said begins with a name: \"Juno: Only a boot.\"");
        said = AsFields(*line);
        words.pop_back();
    }
    const std::string fields = WithFields("", words);
    return fields + (fields == "{" || said.empty() ? "" : ", ") + said + "}";
}

const bool taskReader = engine::AssetSource::AddReader(TypeOf<Template>, {".task"},
                                                       [](auto& bytes, auto& path) -> std::unique_ptr<engine::Asset> {
                                                           return Template::Read(ReadTask(bytes, path), path);
                                                       });

}  // namespace

Json ReadTask(std::string_view text, const std::string& file) {
    std::istringstream lines{std::string(text)};
    std::string json = R"({"name": "Task", "components": [)", open;
    int number = 0;
    std::vector<std::string> faults;
    for (std::string raw; std::getline(lines, raw); json += "\n") try {
            ++number;
            const bool hasHead = !open.empty();
            if (hasHead && IsTap(raw)) {
                json +=
                    (std::exchange(open, "]}") == "}" ? R"(, "taps": [)" : ", ") + ReadTap(engine::OutlineWords(raw));
                continue;
            }
            const auto words = hasHead ? std::vector<std::string>() : engine::OutlineWords(raw);
            if (!hasHead && words.empty()) continue;
            const std::string component = hasHead ? ReadAction(raw, number) : ReadHead(words);
            if (component.empty()) continue;
            json += (hasHead ? open + ", " : "") + component;
            open = "}";
        } catch (const std::invalid_argument& error) {
            faults.push_back(fmt::format("{}:{}: {}", file, number, error.what()));
            if (open.empty()) open = "}";  // the lines below it are still looked at
        }
    if (open.empty()) faults.push_back(fmt::format("{}:1: the task is empty", file));
    if (!faults.empty()) throw JsonError(fmt::format("{}", fmt::join(faults, "\n")));
    return Json::Parse(json + open + "]}", file);
}

}  // namespace story
