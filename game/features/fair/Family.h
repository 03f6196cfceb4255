#pragma once

// The garden fair: a second board, on which things are merged, for two weeks at a time. Read this first.
//
//   merge-board/     when it is on, its button and lessons, energy, orders, the stall, and what remains at its end
//   album/           what all orders lead to: a bar with gifts and photos, and the album that keeps them
//
// The board's rules are game/mergeboard, its pictures game/mergeboard/visual; docs/fair.md has the whole way of a thing from
// the shed to an order. What the player has on the board is one record: an order's thing, its pay and its points change in the
// same frame.
