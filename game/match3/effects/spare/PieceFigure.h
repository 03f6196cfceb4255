#pragma once

// A piece that is a figure with bones: all that happens to it goes to the figure's table (FigureTable.h).
//
//     object Snail +PieceFigure figure=/body
//         figure body data=Skeletons/Snail +FigureTable reactions=[{"to":"Hit","animation":"Duck"}]
//
// | to | amount |
// | --- | --- |
// | Created | |
// | Hit | |
// | Health | hit points left |
// | Direction | 0 left, 1 up, 2 right, 3 down |
// | Counter | what it counts down to |
// | Colored | its colour, from 0 for red; a hit has given it that |
// | Focus | 1 or 0 |
// | Gathered | |
// | Landed | |
// | NeighborHit | |
// | Idle | hit points left; it comes by itself, now and then |

#include "game/match3/effects/spare/FigureTable.h"
#include "game/match3/visual/VisualWorld.h"
#include "game/ui/Widget.h"

namespace match3 {

class COMPONENT() PieceFigure : public VisualComponentBase {
public:
    FIELD() Handle<FigureTable> figure;
    FIELD() std::vector<Handle<ui::UIWidget>> tinted;  // labels and pictures that take the piece's colour
    FIELD() Handle<Object> colorless;                  // in the figure's place until a hit has coloured the piece
    FIELD() Vec2 idleTimes{0, 0};                      // seconds from one "Idle" to the next: any between; 0: none
    // Above 0 the figures rest in step, as a wave over the board: each by so many seconds behind its left neighbour.
    FIELD() float restsBehindNeighbour = 0;

protected:
    void Create(Entity& piece) override;

private:
    void Tell(const std::string& what, int amount) {
        Run([this, what, amount] { figure->React(what, amount); });
    }
    void ShowColor(int color);
    void ShowFigure(bool isColored) const;
    void KeepInStep();
    Routine<> Idle();
    int hitpoints = -1;
    Fiber idling;
    On rests;
};

}  // namespace match3
