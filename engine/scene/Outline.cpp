/*
 * Turns an indented outline, with one object per line, into the JSON of a template. OutlineWords
 * splits a line; its first word names a kind, and WriteObject gathers what the other words set in
 * a Node, where Set finds the component or child that has such a field. The JSON grows as one
 * string whose brackets stay open, so that deeper lines can add children, and Read closes them
 * when the indent goes back. Faults are collected over the lines and thrown together; without any,
 * the string is parsed.
 */
#include "engine/scene/Outline.h"

#include "engine/assets/AssetSource.h"
#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"

namespace engine {

namespace {

using Fields = std::vector<std::pair<std::string, std::string>>;  // names and JSON values

// What a line sets on an object and on those below it that its kind has made.
struct Node {
    std::string name;
    Fields own;
    std::vector<std::pair<std::string, Fields>> components;
    std::vector<Node> children;

    // Finds the entry or adds an empty one. The reference holds only until the next component is
    // added, as the vector may then move its contents.
    Fields& Component(const std::string& wanted) {
        for (auto& [known, fields] : components)
            if (known == wanted) return fields;
        return components.emplace_back(wanted, Fields()).second;
    }
    Node& Child(const std::string& wanted) {
        for (auto& child : children)
            if (child.name == wanted) return child;
        return children.emplace_back(Node{.name = wanted});
    }
};

std::string Quoted(std::string_view text) {
    std::string quoted;
    AppendQuoted(quoted, text);
    return quoted;
}

// Each field brings its own comma in front, so the caller must have written a first entry, the
// name or the class, before.
void Write(std::string& to, const Fields& fields) {
    for (auto& [key, value] : fields) to += ", " + Quoted(key) + ": " + value;
}

// Without the closing brackets: further children may follow.
void Open(std::string& to, const Node& node) {
    // A node "Lamp" without anything else gives {"name": "Lamp", "components": [], "children": [
    // and stops there.
    to += "{\"name\": " + Quoted(node.name);
    Write(to, node.own);
    to += ", \"components\": [";
    for (size_t i = 0; i < node.components.size(); ++i) {
        to += (i ? ", " : "") + ("{\"class\": " + Quoted(node.components[i].first));
        Write(to, node.components[i].second);
        to += "}";
    }
    to += "], \"children\": [";
    for (size_t i = 0; i < node.children.size(); ++i) {
        if (i) to += ", ";
        Open(to, node.children[i]);
        // Children that come from the node itself are complete and closed here; only the outermost
        // object is left open.
        to += "]}";
    }
}

// Former names count as well, just as they do when FieldReader reads the result. A class without a
// type table has no fields here; Set deals with that case at its end.
bool HasField(std::string_view className, std::string_view field) {
    const Type* type = Type::FindByName(className, "Component");
    if (!type) return false;
    for (auto* member : type->Members())
        if (auto* mark = member->Find("Field")) {
            if (member->name == field) return true;
            for (auto& former : mark->arguments)
                if (former.text == field) return true;
        }
    return false;
}

// The whole word must fit: "120x60" with 'x' gives 120 and 60, while "12," with ',' gives nothing,
// because no number follows the separator. With '\0' as separator only a single number passes.
std::optional<std::vector<float>> Numbers(std::string_view word, char separator) {
    std::vector<float> numbers;
    for (const char *at = word.data(), *end = at + word.size();;) {
        float number = 0;
        const auto read = std::from_chars(at, end, number);
        if (read.ec != std::errc()) return std::nullopt;
        numbers.push_back(number);
        if (read.ptr == end) break;
        if (*read.ptr != separator) return std::nullopt;
        at = read.ptr + 1;
    }
    return numbers;
}

}  // namespace

// Spaces part words only outside of quotes and brackets, so text="Hello there" and size=[120, 60]
// are one word each. Quotes and backslashes stay in the word, which leaves quoted texts in the
// form that JSON wants.
std::vector<std::string> OutlineWords(std::string_view raw) {
    std::vector<std::string> words;
    std::string word;
    int depth = 0;
    bool quoted = false;
    for (size_t i = 0; i < raw.size(); ++i) {
        const char c = raw[i];
        if (c == '"') quoted = !quoted;
        // Takes the backslash here and the character after it below, so that an escaped quote does
        // not end the text.
        if (quoted && c == '\\' && i + 1 < raw.size()) word += raw[i++];
        if (!quoted) {
            // Begins a remark only at the start of a word; in color=#FFCB2B the sign belongs to
            // the value.
            if (c == '#' && word.empty()) break;
            depth += (c == '[' || c == '{' || c == '(') - (c == ']' || c == '}' || c == ')');
            if (isspace(static_cast<unsigned char>(c)) && depth <= 0) {
                if (!word.empty()) words.push_back(std::exchange(word, {}));
                continue;
            }
        }
        word += raw[i];
    }
    if (quoted) throw std::invalid_argument("a text without its end");
    if (!word.empty()) words.push_back(word);
    return words;
}

std::string OutlineValue(const std::string& word) {
    if (word.empty()) throw std::invalid_argument("a value is missing");
    // A flat list may leave out the quotes: [Icons/Life, 3] becomes ["Icons/Life", 3]. One that
    // contains quotes or further brackets is taken as JSON already and passed on unchanged. An
    // empty item, as in [a,,b], ends in the error above.
    if (word[0] == '[' && word.find_first_of("\"[{", 1) == word.npos) {
        std::string list;
        std::istringstream items(word.substr(1, word.rfind(']') - 1));
        for (std::string item; std::getline(items >> std::ws, item, ',');)
            list += (list.empty() ? "" : ", ") + OutlineValue(item.substr(0, item.find_last_not_of(' ') + 1));
        return "[" + list + "]";
    }
    // Numbers, true, false, null and whatever starts like JSON stay as they are; any other word
    // becomes a text, so icon=Icons/Life needs no quotes.
    const bool isJson = std::string_view("\"[{").contains(word[0]) || word == "true" || word == "false" ||
                        word == "null" || Numbers(word, '\0');
    return isJson ? word : Quoted(word);
}

namespace {

class OutlineReader {
public:
    // Keeps only a view and a reference, so both arguments must outlive the reader. It serves for
    // one Read, as the line count and isComplete are not reset.
    OutlineReader(std::string_view text, const std::string& file) : text(text), file(file) {}

    Json Read() {
        struct Level {
            size_t indent;
            bool hasChildren;
        };
        std::vector<Level> open;
        std::vector<std::string> faults;
        std::string json;
        std::istringstream stream{std::string(text)};
        // Every line adds exactly one line break to the JSON, even if it is blank or faulty. The
        // line numbers of the parsed JSON are therefore those of the outline, and later errors
        // point to the authored line.
        for (std::string raw; std::getline(stream, raw); json += "\n") try {
                ++line;
                const auto words = OutlineWords(raw);
                if (words.empty()) continue;
                const size_t indent = raw.find_first_not_of(" \t");
                // Closes everything that is not above this line. With indents of 0, 2, 4 and 2,
                // the last line closes the 4 and the first 2 and becomes the second child of the
                // root. A tab counts as one character.
                while (!open.empty() && open.back().indent >= indent) {
                    json += "]}";
                    open.pop_back();
                }
                if (open.empty() && isComplete) Fail("a template has one root; indent what lies below it");
                isComplete = true;
                // The comma is needed after an earlier line at this level, and also if WriteObject
                // has already written children that the kind brings along.
                if (!open.empty() && std::exchange(open.back().hasChildren, true)) json += ", ";
                open.push_back({indent, WriteObject(json, words)});
            } catch (const std::invalid_argument& error) {
                faults.push_back(fmt::format("{}:{}: {}", file, line, error.what()));
                if (open.empty()) open.push_back({0, false});  // what lies below it is still looked at
            }
        if (open.empty()) faults.push_back(fmt::format("{}:{}: the template is empty", file, line));
        // Has to come before the parse: after a fault the string may lack objects or hold a comma
        // too many.
        if (!faults.empty()) throw JsonError(fmt::format("{}", fmt::join(faults, "\n")));
        for (size_t i = 0; i < open.size(); ++i) json += "]}";
        return Json::Parse(json, file);
    }

private:
    [[noreturn]] static void Fail(const std::string& message) { throw std::invalid_argument(message); }

    static std::string List(const std::vector<float>& numbers) { return fmt::format("[{}]", fmt::join(numbers, ", ")); }

    // Looks through the kind's own components and then those of its children, at any depth.
    static bool Knows(const Json& kind, const std::string& field) {
        return std::ranges::any_of(kind["components"].Items(),
                                   [&](auto& one) { return HasField(one["class"].Text(), field); }) ||
               std::ranges::any_of(kind["children"].Items(), [&](auto& child) { return Knows(child, field); });
    }

    // Where a field of this name is set; none if there is no such field.
    static Fields* PlaceOf(Node& node, const Json& kind, const std::string& field) {
        // What the line itself has added or set comes first, then the kind's own components, then
        // the first child that knows the field, down to where it is. Child and Component make
        // entries that hold just the name and the changed fields.
        for (auto& [name, fields] : node.components)
            if (HasField(name, field)) return &fields;
        for (auto& component : kind["components"].Items())
            if (HasField(component["class"].Text(), field)) return &node.Component(component["class"].Text());
        for (auto& child : kind["children"].Items())
            if (Knows(child, field)) return PlaceOf(node.Child(child["name"].Text()), child, field);
        return nullptr;
    }

    void Set(Node& node, const Json& kind, const std::string& key, const std::string& value) const {
        // Splits at the last dot: "label.text" gives "label" and "text". Without a dot, npos + 1
        // wraps to 0 and the field is the whole key.
        const size_t dot = key.rfind('.');
        const std::string where = dot == key.npos ? "" : key.substr(0, dot), field = key.substr(dot + 1);
        const auto isChild = [&](const Json& child) { return child["name"].Text() == where; };
        // These belong to the object and not to a component, so they are settled before any
        // component is asked.
        for (auto* own : {"layer", "angles", "scale", "active", "hideFlags", "position"}) {
            if (key == own) return void(node.own.emplace_back(key, value));
            if (field == own && std::ranges::any_of(kind["children"].Items(), isChild))
                return void(node.Child(where).own.emplace_back(field, value));
        }
        Fields* place = nullptr;
        if (where.empty()) {
            // The part before the dot may be a component's class or the name of a direct child;
            // the class is tried first.
            place = PlaceOf(node, kind, field);
        } else if (HasField(where, field)) {
            place = &node.Component(where);
        } else {
            for (auto& child : kind["children"].Items())
                if (!place && child["name"].Text() == where && Knows(child, field))
                    place = PlaceOf(node.Child(where), child, field);
        }
        for (auto& [name, fields] : node.components)
            if (!place && !Type::FindByName(name, "Component")) place = &fields;  // of a class that is not built yet
        if (place) return void(place->emplace_back(field, value));
        const std::string fault = fmt::format("nothing in '{}' has a field '{}'", node.name, key);
        const bool isButton = key == "receiver";  // that does nothing would hold the player up
        if (isButton || !AssetSource::PassesOver(fault)) Fail(fault);
    }

    // True if the object has got children already.
    bool WriteObject(std::string& json, const std::vector<std::string>& words) {
        const std::string& made = words[0];
        std::string path = "Kinds/" + made;
        // A kind in the folder of the outline's own file goes before the general one: for
        // "Shop/Main", the word "button" means Kinds/Shop/button if that exists, else
        // Kinds/button.
        const std::string own = fmt::format("Kinds/{}/{}", file.substr(0, file.rfind('/')), made);
        if (file.contains('/') && Resources::Load<TemplateSource>(own)) path = own;
        // "object" is the bare kind, with no components or children to set, and needs no source.
        const Json kind = made == "object" ? Json(Json::Object()) : Template::Source(path).value_or(Json());
        if (kind.IsNull()) {
            std::string known = "object";
            for (auto& one : Resources::List("Kinds")) known += ", " + one.substr(one.rfind('/') + 1);
            Fail(fmt::format("there is no kind '{}'; there are: {}", made, known));
        }
        Node node{.name = made};
        bool isNamed = false;
        // Added components are entered ahead of all other words, so a field may stand before the
        // +Class that has it.
        for (auto& word : words)
            if (word.size() > 1 && word[0] == '+') node.Component(word.substr(1));
        for (size_t i = 1; i < words.size(); ++i) {
            const std::string& word = words[i];
            const size_t equals = word.find('=');
            if (word[0] == '+') {
                continue;
            } else if (word == "->") {
                if (++i == words.size()) Fail("expected the name of a handler after '->'");
                const size_t bracket = words[i].find('(');
                // The receiver "/" is the root of the template. "-> Buy(12)" sets methodName to
                // "Buy" and ID to 12, while "-> Open(shop)" sets payload to "shop". A number with
                // a point, such as 1.5, is a payload too, and without brackets neither is set.
                Set(node, kind, "receiver", "\"/\"");
                Set(node, kind, "methodName", Quoted(words[i].substr(0, bracket)));
                if (bracket == words[i].npos) continue;
                if (words[i].back() != ')') Fail("expected ')'");
                const std::string payload = words[i].substr(bracket + 1, words[i].size() - bracket - 2);
                const bool isId = Numbers(payload, '\0') && !payload.contains('.');
                Set(node, kind, isId ? "ID" : "payload", isId ? payload : Quoted(payload));
            } else if (word[0] == '"') {
                Set(node, kind, "text", word);
            } else if (equals != word.npos) {
                Set(node, kind, word.substr(0, equals), OutlineValue(word.substr(equals + 1)));
            } else if (auto place = Numbers(word, ','); place && place->size() >= 2 && place->size() <= 3) {
                node.own.emplace_back("position", List(*place));
            } else if (auto size = Numbers(word, 'x'); size && size->size() == 2) {
                Set(node, kind, "size", List(*size));
            } else if (std::exchange(isNamed, true)) {
                Fail(fmt::format("'{}' is no name, place or size, and '{}' has a name", word, node.name));
            } else {
                node.name = word;
            }
        }
        if (made != "object") node.own.emplace_back("extends", Quoted(path));
        // Written only now, when all words have been accepted, so a faulty line leaves no half
        // object in the string.
        Open(json, node);
        return !node.children.empty();
    }

    std::string_view text;
    const std::string& file;
    int line = 0;
    bool isComplete = false;
};

}  // namespace

// Throws JsonError with one fault for each faulty line, each with file and line.
Json ReadOutline(std::string_view text, const std::string& file) { return OutlineReader(text, file).Read(); }

}  // namespace engine
