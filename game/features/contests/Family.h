#pragma once

// Contests make an old level new: the same win now also moves a name up a list, or a step ahead. Read this first.
//
// Against others, each with some fifty players in one list (service/Contests.h):
//   league/               what those below share: joining, points, the list, its end, and going up or down
//   collection-league/    a week long, each piece of one kind counts
//   one-life-league/      points grow from win to win, and are lost with a level; whoever saves them in time has them
//   attempts-tournament/  the fewer tries a level takes, the more it counts; also for who has won all levels
//   battle-royale/        a hundred start, and whoever wins so many levels in a row shares a chest
//
// Against oneself:
//   level-rush/           so many levels before the time is up
//   hard-levels/          the same, with fewer moves
//
// A contest has dates, the same for everybody, and its time is the service's. What has been earned is noted in the frame in
// which the level is won; what is sent is always the whole score, so that no lost answer counts twice. At its end a reward
// waits for whoever was away, and comes once.
