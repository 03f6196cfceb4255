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
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/UICamera.h"
#include "game/views/View.h"

namespace app {

using namespace engine;

namespace {

constexpr double patience = 10;  // seconds of game time until something must have come
constexpr int64_t finger = Input::Mouse;
constexpr Vec2 nowhere{-1, -1};
constexpr auto throughALevel = R"(calm
tap MainMapButtonsView(Clone)/Play
until LevelStartView
wait 2
dismiss BoosterUnlockedView(Clone)/panel/take
wait 2
dismiss BoosterUnlockedView(Clone)/panel/take
wait 1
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

Object* FindActive(const std::string& name) {
    const std::string clone = name + "(Clone)", last = name.substr(name.rfind('/') + 1);
    auto search = [&](this auto& self, Object& object) -> Object* {
        if (!object.IsActiveInHierarchy()) return nullptr;
        const bool isNamed = object.name == name || object.name == clone;
        if (isNamed || (object.name.ends_with(last) && name.contains('/') && object.Path().ends_with(name)))
            return &object;
        for (auto& child : object.Children())
            if (auto* found = self(*child)) return found;
        return nullptr;
    };
    for (auto& root : Scene::Roots())
        if (auto* found = search(*root)) return found;
    return nullptr;
}

// The open views, each with its texts.
std::string WhatIsOnScreen() {
    std::string all;
    for (auto* view : Scene::FindAll<views::UIView>()) {
        all += fmt::format("{}{} (", all.empty() ? "" : ", ", view->GetObject().name);
        std::string texts;
        for (auto* label : view->GetObject().FindAllBelow<ui::UILabel>())
            if (!label->text.empty()) texts += fmt::format("{}\"{}\"", texts.empty() ? "" : " ", label->text);
        all += texts + ")";
    }
    return all.empty() ? "no view" : all;
}

std::optional<Vec2> PlaceOf(Object& object) {
    auto* camera = ui::UICamera::FindCameraForLayer(object.layer);
    if (!camera) return std::nullopt;
    return Vec2(camera->GetCamera().WorldToScreen(object.transform.Position()));
}

// What a story waits for until it is tapped, the most pressing first. None: it goes on by itself.
Object* WhatTheStoryAwaits() {
    struct Offer {
        const char *sign, *button;
    };
    static constexpr std::array offers{
        Offer{"BasicRewardView(Clone)/tap", "BasicRewardView(Clone)/touch"},
        Offer{"DialogView(Clone)/safe/bubble/more", "DialogView(Clone)/dismiss"},
        Offer{"ChoosePropView", "ChoosePropView(Clone)/build"},
        Offer{"ChoosePropView", "ChoosePropView(Clone)/cards/2"},
        Offer{"SetNameView", "SetNameView(Clone)/dialog/confirm"},
        Offer{"StoryChoiceSelectionView", "box"},
        Offer{"ImageRevealView(Clone)/safe/prompt", "ImageRevealView(Clone)/tap"},
        Offer{"TreasureMapView(Clone)/safe/tap", "TreasureMapView(Clone)/screen"},
        Offer{"TaskPanelView", "buy"},
        Offer{"TaskPanelView", "take"},
        Offer{"ChapterRatingView", "ChapterRatingView(Clone)/dialog/close"},
    };
    for (auto& [sign, button] : offers)
        if (auto* found = FindActive(sign) ? FindActive(button) : nullptr) return found;
    auto* search = FindActive("MultiTapView");
    auto* spot = search ? search->FindBelow<ui::UIButton>() : nullptr;
    return spot ? &spot->GetObject() : nullptr;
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

void Script::Measure() {
    timespec work{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &work);
    const auto clock = std::chrono::steady_clock::now().time_since_epoch();
    const Moment now{std::chrono::duration<double>(clock).count(), work.tv_sec + work.tv_nsec * 1e-9};
    if (last.clock > 0) durations.push_back({now.clock - last.clock, now.work - last.work, next + 1});
    last = now;
}

std::string Script::Pace() {
    auto describe = [&](double Moment::* part) {
        std::ranges::sort(durations, {}, part);
        return fmt::format("{:.1f} ms, slowest {:.1f}", durations[durations.size() / 2].*part * 1000,
                           durations.back().*part * 1000);
    };
    if (durations.empty()) return {};
    const size_t line = std::ranges::max_element(durations, {}, &Moment::work)->line;
    std::string text = fmt::format("{} frames: {}; main thread {} in line {}", durations.size(),
                                   describe(&Moment::clock), describe(&Moment::work), line);
    durations.clear();
    return text;
}

void Script::Complain(const std::string& what) {
    const std::string text = fmt::format("{}:{}: {}", file, next + 1, what);
    LogError("{}", text);
    if (complaint.empty()) complaint = text;
}

bool Script::BeforeFrame() {
    Measure();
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
    const bool isSeen = now.x >= 0 && now.y >= 0 && now.x < screen.x && now.y < screen.y;
    return isSeen && glm::distance(now, std::exchange(seenAt, now)) < 1 ? now : nowhere;
}

bool Script::Tap(const std::string& name, Vec2 at, int heldFrames) {
    if (frames == 0 || place == nowhere) {
        place = at == nowhere && frames > 0 ? RestingPlaceOf(FindActive(name)) : at;
        if (place == nowhere) return GiveUp();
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

bool Script::Calm() {
    constexpr double longEnough = 2;
    const bool isOpen = std::ranges::any_of(Scene::FindAll<views::UIView>(), [](auto* view) {
        return !view->GetObject().name.starts_with("MainMapButtonsView");
    });
    if (isOpen || frames == 0 || !FindActive("MainMapButtonsView")) calmSince = Clock::Time();
    const int second = std::max(3, static_cast<int>(std::lround(1 / Clock::FrameTime())));
    const int beat = frames % second;  // what is on its way out needs no second word
    if (beat == 2 || (beat == 0 && isOpen)) Input::KeyChanged(Key::Escape, beat == 0);
    return Clock::Time() - calmSince >= longEnough || (Clock::Time() - started > 3 * patience && GiveUp());
}

bool Script::Advance(int levels) {
    if (frames == 0) {
        std::string way;
        while (levels-- > 0) way += throughALevel;
        level = std::make_unique<Script>(Read(way));
    }
    if (level->BeforeFrame() && !level->HasFailed()) return false;
    if (level->HasFailed()) Complain(fmt::format("'{}' got stuck", lines[next]));
    return true;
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
    if (command == "calm") return Calm();
    if (command == "advance") return Advance(std::atoi(name.c_str()));
    if (command == "follow") return Follow(name);
    if (command == "drag") return Drag(from, to);
    if (command == "type") {
        if (frames == 0) Input::Typed(name);
        return frames > 0;
    }
    if (command == "key") {
        const Key key = name == "escape" ? Key::Escape : name == "return" ? Key::Return : Key::Space;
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
        LogInfo("{}", Pace());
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
