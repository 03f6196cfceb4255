#pragma once

// Up to thirty players who talk, help each other and climb a ranking together. Read this first.
//
//   team/      the team that the player is in, and how the service is asked; all others stand on it
//   window/    the button on the map, the window and its tabs: the list of teams, founding and changing one
//   chat/      what its members say
//   help/      lives and boosters for each other
//   gifts/     what one brings all others
//   inbox/     what has come from others: lives, invitations, requests to join
//   rankings/  the best teams and players
//
// The service decides who may do what (service/Teams.h); a tab only asks. Whatever comes from others is outside input: it
// is shown as plain text, and what can't be read is passed over.
