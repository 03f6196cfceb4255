#pragma once

// What the player gets without having won it. Read this first.
//
//   daily-reward/         something each day, better in the course of a week
//   reengagement-reward/  for who comes back after some days
//   engagement-rewards/   behind a link
//   like-us/              for a visit to the game's pages
//
// A gift and the note that it was taken are written in one frame; the show follows (game/feature/RewardGiver.h). Which day it
// is, game/feature/Day.h says. What each thing is worth stands in game/economy/ItemValues.h: no gift invents a price.
