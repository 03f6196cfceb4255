#pragma once

// What makes a won level count for more than the level. Read this first.
//
//   win-streak/      wins in a row bring boosters to the start, until one is lost
//   beginners-luck/  medals for levels that are won at the first try
//   double-stars/    an hour in which each level brings two
//   level-calendar/  a window each day before a feast, and a present behind it
//
// All of them count from LevelResult, in the frame in which a level is decided, and show themselves in the places around a level
// (game/levelplay/LevelResult.h, AroundLevel.h). None hooks the end of an attempt itself. Closing the game before the first move
// is no loss.
