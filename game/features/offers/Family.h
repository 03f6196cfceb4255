#pragma once

// What is sold for a while, and clearly cheaper than in the shop. Read this first.
//
//   special-offers/      one offer from the schedule; Offers.h has what all kinds of them share
//   consecutive-offers/  a chain: one opens the next, and whoever has them all gets a great prize
//   endless-offer/       a path of small gifts, some of them free
//   coins-multiplier/    more coins for the same money
//   piggy-bank/          coins that levels have saved, for sale
//
// An offer never stands between a player and his next level. A purchase carries its contents, so that it pays although the
// offer may be gone when the store confirms it. docs/prices.md shows what a coin costs in each of them, and a test refuses an
// offer that isn't one.
