#pragma once

// Films that a player chooses to watch, and the few advertisements that he doesn't. Read this first.
//
//   rules/           who may see what, where and how often: the module "AdConfig"
//   network/         the ad units, best paid first, and the films that they hand out
//   films/           a film from the offer to its gift
//   places/          where films are offered: before, in and after a level, out of moves or lives
//   interstitials/   the ones that nobody has asked for, after some won levels; a thank-you, and the offer to be rid of them
//   reports/         what is told of all of them
//   cross-promotion/ the team's other games
//
// Whoever wants to offer a film needs none of these headers: game/feature/FilmButton.h is all that other features see, and
// Films.h, of which it is made. What a film gives belongs to the player in the frame in which it ends, while it still covers
// the game; shows come later.
