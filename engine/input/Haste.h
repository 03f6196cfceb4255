#pragma once

// Whoever taps as fast as he can doesn't see what comes up under his finger. What would cost him something asks first:
//
//     On bought{view.BuyClicked, [&] {
//                   if (!engine::IsTapHasty()) Buy();
//               }};
//
// A window that comes up over a board on which he was tapping waits longer: levelplay's OutOfMovesView.

namespace engine {

// The latest touch followed another one so fast that nobody can have read anything between them.
bool IsTapHasty(double tooFastToRead = 0.25);
// Where a price has taken the place of a button that he knows, such as "Play".
inline constexpr double tooFastForAPrice = 0.6;

}  // namespace engine
