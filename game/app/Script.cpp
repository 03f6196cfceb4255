#include "game/app/Script.h"

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/Console.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Graphics.h"
#include "engine/input/Input.h"
#include "engine/scene/Scene.h"
#include "game/app/Gallery.h"
#include "game/app/OnScreen.h"
#include "game/ui/Button.h"
#include "game/ui/UICamera.h"
#include "game/views/View.h"

namespace app {

namespace {

constexpr double patience = 10;  // seconds of game time until something must have come
constexpr int64_t finger = Input::Mouse;
constexpr Vec2 nowhere{-1, -1};
constexpr auto throughALevel = R"(calm
tap MainMapButtonsView(Clone)/Play
until LevelStartView
wait 4
leave StepView
tap LevelStartView(Clone)/panel/play
until GameView
wait 3
win
until LevelCompletedView
wait 2
tap LevelCompletedView(Clone)/touch
gone GameView
wait 1
)";

// Empty if the tap reaches what it is meant for. What lies on the map has no collider: the map finds it.
std::string WhatTakes(const Object& wanted, Vec2 tap) {
    const auto* taker = ui::UICamera::Raycast(tap).object.Get();
    const bool reachesIt = taker && (taker->IsBelow(wanted) || wanted.IsBelow(*taker));
    if (reachesIt || !wanted.FindBelow<engine::BoxCollider>()) return {};
    return fmt::format(" The last tap, on '{}', was taken by {} over it.", wanted.name,
                       taker ? fmt::format("'{}'", taker->Path()) : "a view");
}

}  // namespace

Script Script::Load(const std::string& file) {
    auto text = Files::Read(file);
    if (!text) throw std::runtime_error(fmt::format("There is no script '{}'", file));
    Script script = Read(*text);
    script.file = file;
    return script;
}

Script Script::Read(const std::string& text) {
    Script script;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);) script.lines.push_back(line);
    script.measures = std::ranges::find(script.lines, "pace") != script.lines.end();
    return script;
}

void Script::Complain(const std::string& what) {
    const std::string text = fmt::format("{}:{}: {}{}", file, next + 1, what, takenTap);
    LogError("{}", text);
    if (complaint.empty()) complaint = text;
}

bool Script::BeforeFrame() {
    pace.Measure(next + 1);
    while (next < lines.size()) {
        if (frames == 0) started = Clock::Time();
        const bool done = Run(lines[next]);
        ++frames;
        if (!done) return true;
        ++next;
        frames = 0;
    }
    return !picture.empty();
}

void Script::AfterFrame() {
    if (picture.empty()) return;
    if (auto screen = Device::Current()->ReadScreen()) Files::Write(pictures + picture, screen->EncodePng());
    for (auto* view : Scene::FindAll<views::UIView>())
        for (auto& text : SmallTexts(*view)) LogInfo("Too small on {}: {}", picture, text);
    picture.clear();
}

bool Script::GiveUp() {
    if (Clock::Time() - started < patience) return false;
    Complain(fmt::format("'{}' did not come true. On screen: {}", lines[next], WhatIsOnScreen()));
    return true;
}

Vec2 Script::RestingPlaceOf(Object* object) {
    if (!object || ui::UICamera::InputDisabled()) return nowhere;
    const Vec2 screen = Device::ScreenSize(), now = PlaceOf(*object).value_or(nowhere);
    const auto* button = object->Get<ui::UIButton>();
    if (button && !button->CountsPresses()) return nowhere;
    const bool hasSize = object->transform.Scale().x > 0;  // a view that made room for another one has none
    const bool isSeen = hasSize && now.x >= 0 && now.y >= 0 && now.x < screen.x && now.y < screen.y;
    return isSeen && glm::distance(now, std::exchange(seenAt, now)) < 1 ? now : nowhere;
}

bool Script::Tap(const std::string& name, Vec2 at, int heldFrames) {
    if (frames == 0 || place == nowhere) {
        auto* wanted = at == nowhere && frames > 0 ? FindActive(name) : nullptr;
        place = wanted ? RestingPlaceOf(wanted) : at;
        if (place == nowhere) return GiveUp();
        takenTap = wanted ? WhatTakes(*wanted, place) : "";
        frames = 0;
        Input::PointerDown(finger, place);
        return false;
    }
    if (frames == heldFrames) Input::PointerUp(finger, place);
    return frames >= heldFrames + 2;
}

bool Script::Dismiss(const std::string& name) {
    auto* object = FindActive(name);
    const int beat = frames % 20;
    if (object && beat == 0) Input::PointerDown(finger, place = PlaceOf(*object).value_or(place));
    if (!object || beat == 2) Input::PointerUp(finger, place);
    return !object || (frames >= 3600 && GiveUp());
}

bool Script::Leave(const std::string& name) {
    const bool isThere = FindActive(name);
    const int beat = frames % 20;
    if (isThere ? beat == 0 || beat == 2 : frames > 0) Input::KeyChanged(Key::Escape, isThere && beat == 0);
    return !isThere || (frames >= 3600 && GiveUp());
}

bool Script::Calm() {
    constexpr double longEnough = 2;
    const bool isOpen = std::ranges::any_of(Scene::FindAll<views::UIView>(), [](auto* view) {
        return !view->GetObject().name.starts_with("MainMapButtonsView");
    });
    if (isOpen || frames == 0 || !FindActive("MainMapButtonsView")) calmSince = Clock::Time();
    const int second = std::max(3, static_cast<int>(std::lround(1 / Clock::FrameTime())));
    const int beat = frames % second;  // what is on its way out needs no second word
    if (beat == 2 || (beat == 0 && isOpen)) Input::KeyChanged(Key::Escape, beat == 0);
    // The back key doesn't answer for him whether his points are saved.
    auto* climbsOn = beat == 0 ? FindActive("LeagueClimbView(Clone)/safe/board/continueButton") : nullptr;
    if (climbsOn) climbsOn->Get<ui::UIButton>()->FireEvent();
    return Clock::Time() - calmSince >= longEnough || (Clock::Time() - started > 6 * patience && GiveUp());
}

// Takes or closes what comes before a level or in it.
void Script::MakeWay() {
    if (clearing || !(FindActive("LevelStartView") || FindActive("GameView"))) return;
    for (std::string name : {"BasicRewardView(Clone)/touch", "BoosterUnlockedView(Clone)/panel/take",
                             "ChooseCharacterPowerView(Clone)/panel/close", "EndOfContentLevelsView(Clone)/panel/ok",
                             "LeagueClimbView(Clone)/safe/board/continueButton", "FilmView(Clone)/safe/close"})
        if (FindActive(name)) clearing = std::make_unique<Script>(Read("dismiss " + name));
}

bool Script::Advance(int levels) {
    if (frames == 0) {
        std::string way;
        while (levels-- > 0) way += throughALevel;
        level = std::make_unique<Script>(Read(way));
        clearing.reset();
    }
    MakeWay();
    auto& now = clearing ? *clearing : *level;
    if (now.BeforeFrame() && !now.HasFailed()) return false;
    if (now.HasFailed()) return Complain(fmt::format("'{}' got stuck", lines[next])), true;
    return !std::exchange(clearing, nullptr);
}

// Takes a picture of each thing that is said or asked, and some of what happens between them.
bool Script::Follow(const std::string& folder) {
    constexpr double reading = 0.6, between = 1.5, longestFilm = 90;  // seconds
    const double now = Clock::Time();
    auto draw = [&] {
        story.drawnAt = now;
        if (!folder.empty()) picture = fmt::format("{}/{:04}.png", folder, ++story.pictures);
    };
    auto tap = [&](Object* what) {
        const Vec2 at = RestingPlaceOf(what);
        if (at == nowhere) return now - story.busyUntil > patience && GiveUp();
        story.tapped = at;
        frames = -1;  // it begins with the next one
        return false;
    };
    story.isOver |= FindActive("TaskPanelView(Clone)/dialog/none") || FindActive("NotEnoughStarsView") ||
                    FindActive("EndOfStoryContentView");
    auto* awaited = story.isOver ? nullptr : WhatTheStoryAwaits();
    if (!awaited || story.tapped) story.busyUntil = now;
    if (story.tapped) {
        if (Tap({}, *story.tapped, 2)) story.tapped.reset();
        return false;
    }
    if (awaited) {
        if (now - story.busyUntil < reading) return false;
        if (story.drawnAt < story.busyUntil) return draw(), false;
        return tap(awaited);
    }
    if (story.isOver || FindActive("MainMapButtonsView")) {
        return Calm() && (std::exchange(story.isOver, false) || tap(FindActive("TasksButton")));
    } else if (now - started > longestFilm) {
        return GiveUp();
    } else if (now - story.drawnAt > between && !FindActive("TaskPanelView")) {
        draw();
    }
    return false;
}

bool Script::Drag(Vec2 from, Vec2 to) const {
    constexpr int steps = 12;
    if (frames == 0)
        Input::PointerDown(finger, from);
    else if (frames <= steps)
        Input::PointerMoved(finger, glm::mix(from, to, frames / float(steps)));
    else
        Input::PointerUp(finger, to);
    return frames > steps + 1;
}

bool Script::Touch(int64_t number, const std::string& where) {
    std::istringstream numbers(where);
    Vec2 at;
    if (numbers >> at.x >> at.y) {
        at *= Device::ScreenSize();
    } else {
        auto* object = FindActive(where);
        const auto found = object ? PlaceOf(*object) : std::nullopt;
        if (!found) return GiveUp();
        at = *found;
    }
    Input::PointerDown(number, at);
    Input::PointerMoved(number, touches[number] = at);
    return true;
}

void Script::Ask(const std::string& line) {
    try {
        const size_t arrow = line.find(" => ");
        const std::string answer = engine::Console::Run(line.substr(0, arrow));
        if (arrow == line.npos) {
            if (!answer.empty()) LogInfo("{}", answer);
        } else if (!answer.contains(line.substr(arrow + 4))) {
            Complain(fmt::format("'{}': the answer was '{}'", line, answer));
        }
    } catch (const std::exception& error) {
        Complain(fmt::format("'{}': {}", line, error.what()));
    }
}

bool Script::Run(const std::string& line) {
    std::istringstream words(line);
    std::string command, name;
    if (!(words >> command) || command[0] == '#') return true;
    std::getline(words >> std::ws, name);
    std::istringstream numbers(name);
    float a = 0, b = 0, c = 0, d = 0;
    const bool hasPlace = static_cast<bool>(numbers >> a >> b);
    numbers >> c >> d;
    const Vec2 screen = Device::ScreenSize(), from = Vec2(a, b) * screen, to = Vec2(c, d) * screen;

    if (command == "tap") return Tap(name, hasPlace ? from : nowhere, 2);
    if (command == "hold") return Tap(name, hasPlace ? from : nowhere, 90);
    if (command == "dismiss") return Dismiss(name);
    if (command == "leave") return Leave(name);
    if (command == "calm") return Calm();
    if (command == "advance") return Advance(std::atoi(name.c_str()));
    if (command == "follow") return Follow(name);
    if (command == "drag") return Drag(from, to);
    if (command == "touch") {
        const size_t space = name.find(' ');
        return Touch(std::atoi(name.c_str()), space == name.npos ? "" : name.substr(space + 1));
    }
    if (command == "lift") {
        const int64_t number = std::atoi(name.c_str());
        Input::PointerUp(number, touches[number]);
        return true;
    }
    if (command == "type") {
        if (frames == 0) Input::Typed(name);
        return frames > 0;
    }
    if (command == "key") {
        static const std::map<std::string, Key> keys{
            {"escape", Key::Escape}, {"return", Key::Return}, {"tab", Key::Tab}, {"up", Key::Up}, {"down", Key::Down}};
        const Key key = keys.contains(name) ? keys.at(name) : Key::Space;
        Input::KeyChanged(key, frames == 0);
        if (key == Key::Return && frames == 0) Input::Typed("\n");
        return frames > 0;
    }
    if (command == "step") return frames >= static_cast<int>(std::atoi(name.c_str()));
    if (command == "wait") return Clock::Time() - started >= std::atof(name.c_str());
    if (command == "until") return FindActive(name) || GiveUp();
    if (command == "gone") return !FindActive(name) || GiveUp();
    if (command == "shot") {
        if (frames == 0) picture = name;
        return frames > 0;
    }
    if (command == "pace") {
        LogInfo("{}", pace.Tell());
        return true;
    }
    if (command == "quit") {
        next = lines.size() - 1;
        return true;
    }
    Ask(line);
    return true;
}

}  // namespace app
