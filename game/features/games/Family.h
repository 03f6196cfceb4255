#pragma once

// Small games beside the levels, a minute each. Read this first.
//
//   wheel/                the lucky wheel, each morning
//   find-the-difference/  two pictures that are almost the same, at weekends
//   survey/               questions to those who know the game best
//
// Each has its rules in a header that knows no screen, and a system that joins them to the map. What was won or paid for is
// noted before anything turns or flies, so a game that is closed on the way loses and doubles nothing. Days are those of
// game/feature/Day.h.
