#pragma once

// Which of many things lie in a window that moves over them, at the cost of those that cross its edges only.
//
//     Overlap2DChecker<Handle<UIElement>> cells(all, [](auto& cell) { return cell->GetRectInLocalPos(); });
//     cells.Check(visibleArea, [](auto& cell, bool isInside) { … });
//
// For each edge of the window the things are sorted once, by their own edge that meets it; a boundary in that order
// separates those inside from the others, and steps on as the window moves. So they must not change their order while
// a checker lives. What only touches the window is outside. At first all are outside, without being told of.

#include "engine/base/Math.h"
#include "game/foundation/Names.h"

namespace ui {

// One edge: the things whose value is below the threshold, or above it if `reverse`, are inside.
template <class T> class ThresholdChecker {
public:
    ThresholdChecker(std::vector<T> source, bool reverse, std::function<float(const T&)> valueOf)
        : reverse(reverse ? -1.f : 1.f), valueOf(std::move(valueOf)) {
        std::vector<std::pair<float, T>> keyed;
        for (auto& item : source) keyed.emplace_back(this->reverse * this->valueOf(item), std::move(item));
        std::ranges::stable_sort(keyed, {}, [](auto& entry) { return entry.first; });
        for (auto& [_, item] : keyed) sorted.push_back(std::move(item));
    }

    // Moves the boundary by one thing at most, and tells of it; true if it has moved. Equal values stay where they are.
    template <class F> bool Check(float threshold, F didChange) {
        if (inside > 0 && reverse * valueOf(sorted[inside - 1]) > reverse * threshold) {
            didChange(sorted[--inside], false);
            return true;
        }
        if (inside < sorted.size() && reverse * valueOf(sorted[inside]) < reverse * threshold) {
            didChange(sorted[inside++], true);
            return true;
        }
        return false;
    }
    void Clear() { inside = 0; }  // tells nobody

private:
    std::vector<T> sorted;
    size_t inside = 0;  // how many of them
    float reverse;
    std::function<float(const T&)> valueOf;
};

template <class T> class Overlap2DChecker {
public:
    using Callback = std::function<void(const T&, bool isInside)>;

    Overlap2DChecker(const std::vector<T>& source, std::function<Rect(const T&)> rectOf)
        : elements(Wrapped(source)),
          bottomEdges(Pointers(), false, [=](Info* const& info) { return rectOf(info->element).y; }),
          topEdges(Pointers(), true, [=](Info* const& info) { return rectOf(info->element).Top(); }),
          leftEdges(Pointers(), false, [=](Info* const& info) { return rectOf(info->element).x; }),
          rightEdges(Pointers(), true, [=](Info* const& info) { return rectOf(info->element).Right(); }) {}
    Overlap2DChecker(const Overlap2DChecker&) = delete;

    void Check(const Rect& window, const Callback& changed) {
        auto setter = [&](bool Info::* side) {
            return [&, side](Info* info, bool isInside) {
                info->*side = isInside;
                if (!isJumping) changed(info->element, info->IsInside());
            };
        };
        for (bool moved = true; moved;) {
            moved = bottomEdges.Check(window.Top(), setter(&Info::bottomInside));
            moved |= topEdges.Check(window.y, setter(&Info::topInside));
            moved |= leftEdges.Check(window.Right(), setter(&Info::leftInside));
            moved |= rightEdges.Check(window.x, setter(&Info::rightInside));
        }
    }

    // Between the two nothing is told; then only what has come or gone altogether, in the order of the source.
    void StartJump() {
        isJumping = true;
        for (auto& info : elements) info.wasInside = info.IsInside();
    }
    void EndJump(const Callback& changed) {
        for (auto& info : elements)
            if (info.IsInside() != info.wasInside) changed(info.element, info.IsInside());
        isJumping = false;
    }

private:
    struct Info {
        T element;
        bool topInside = false, bottomInside = false, leftInside = false, rightInside = false, wasInside = false;
        bool IsInside() const { return topInside && bottomInside && leftInside && rightInside; }
    };
    static std::vector<Info> Wrapped(const std::vector<T>& source) {
        std::vector<Info> infos;
        for (auto& element : source) infos.push_back({element});
        return infos;
    }
    std::vector<Info*> Pointers() {
        std::vector<Info*> pointers;
        for (auto& info : elements) pointers.push_back(&info);
        return pointers;
    }

    std::vector<Info> elements;
    ThresholdChecker<Info*> bottomEdges, topEdges, leftEdges, rightEdges;
    bool isJumping = false;
};

// The same on one axis, for spans from x to y. The caller repeats Check while it answers true.
template <class T> class Overlap1DChecker {
public:
    using Callback = std::function<void(const T&, bool isInside)>;

    Overlap1DChecker(const std::vector<T>& source, std::function<Vec2(const T&)> spanOf)
        : elements(source.begin(), source.end()),
          leftEdges(Pointers(), false, [=](Info* const& info) { return spanOf(info->element).x; }),
          rightEdges(Pointers(), true, [=](Info* const& info) { return spanOf(info->element).y; }) {}
    Overlap1DChecker(const Overlap1DChecker&) = delete;

    bool Check(Vec2 span, const Callback& changed) {
        auto setter = [&](bool Info::* side) {
            return [&, side](Info* info, bool isInside) {
                info->*side = isInside;
                changed(info->element, info->leftInside && info->rightInside);
            };
        };
        const bool left = leftEdges.Check(span.y, setter(&Info::leftInside));
        return rightEdges.Check(span.x, setter(&Info::rightInside)) || left;
    }
    void Clear() {
        leftEdges.Clear();
        rightEdges.Clear();
    }

private:
    struct Info {
        T element;
        bool leftInside = false, rightInside = false;
        Info(const T& element) : element(element) {}
    };
    std::vector<Info*> Pointers() {
        std::vector<Info*> pointers;
        for (auto& info : elements) pointers.push_back(&info);
        return pointers;
    }

    std::vector<Info> elements;
    ThresholdChecker<Info*> leftEdges, rightEdges;
};

}  // namespace ui
