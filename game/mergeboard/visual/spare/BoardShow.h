#pragma once

// For boards that are larger than the screen, and for more than pieces that opens with them.
//
//     CentreViewOnPoint(board, {3, 8});                       // at once; the board moves, not the camera
//     co_await PanViewToPoint(&board, {3, 0}, 0.8f);
//     co_await FlashBoard(glow, 2, 0.3f, {{0, 0}, {0.5f, 1}, {1, 0}});

#include "game/mergeboard/visual/VisualMergeBoard.h"

namespace mergeboard {

Vec3 GetRequiredOffsetToCentre(const VisualMergeBoard& board, Coord at);  // until its place is in the middle
void CentreViewOnPoint(VisualMergeBoard& board, Coord at);
Routine<> PanViewToPoint(Handle<VisualMergeBoard> board, Coord at, float duration);

// Over the whole board, and gone afterwards.
Routine<> FlashBoard(Handle<ui::UISprite> over, int iterations, float durationPerIteration, engine::Curve alpha);

// Hide that share of the screen at both sides.
void PlaceMasks(Object& left, Object& right, Vec2 screen, float share);

// Whatever opens together with the board.
class BoardReveal {
public:
    struct Participant {
        std::function<void(float speed)> Hide = [](float) {};
        std::function<void()> PreReveal = [] {}, PostReveal = [] {};
        std::function<Routine<>(float speed)> AnimateReveal;
        bool RevealsAfterPieces = false;
    };
    Event<> OnRevealStart, OnRevealComplete;
    bool HasRevealedOnce = false;
    std::function<bool(VisualMergePiece&)> PopsUp;  // false: it stays out of it, or has a way of its own; none: all do
    void Add(Participant one) { participants.push_back(std::move(one)); }
    void HidePieces(VisualMergeBoard& board);  // those that will pop up; raises OnRevealStart, as Play does
    void HideSystems(float speed) {            // all others
        for (auto& one : participants) one.Hide(speed);
    }
    Routine<> Play(Handle<VisualMergeBoard> board, float speed);

private:
    Routine<> Animate(bool afterPieces, float speed);
    std::vector<Participant> participants;
};

}  // namespace mergeboard
