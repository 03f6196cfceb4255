#pragma once

// Who the player is, and what he has agreed to. Read this first.
//
//   sign-in/         logging in and out, by whichever outside account, and what is told about it
//   profile/         his name, picture and frame; also how others see him
//   saved-progress/  which of two devices' progress he keeps, and what happens to one that a newer game has written
//   consent/         terms, age, and whether advertisements may be chosen for him
//
// What stands below them all is game/accounts: the account itself, profiles by their ids, portraits. A member here only asks
// and shows. Texts that others have written go through accounts::ShowName, never into a label as they are.
