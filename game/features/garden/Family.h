#pragma once

// What players meet in the garden beside its story. Read this first.
//
//   locations/     the ways to other places, and to the studio's pages
//   pets/          animals that live on the map, for whoever has won them
//   nameables/     things that bear a name of the player's own
//   end-of-story/  what he sees when he has played all of it, until the next day comes
//
// They stand on game/map, which knows none of them: an animal or a sign is found by the components of its place.
