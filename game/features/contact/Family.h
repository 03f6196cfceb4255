#pragma once

// How the player and those who make the game reach each other. Read this first.
//
//   support/             letters to the team, and its answers with gifts
//   notifications/       messages on the phone: whether he wants them, and what a tap on one opens
//   email-subscription/  letters by e-mail, with a gift for who takes them
//   review/              whether he likes the game
//   chapter-rating/      how he liked a day of the story
//   external-survey/     questions on a page of the web
//   live-version/        that there is a newer game
//
// All of them interrupt somebody who wants to play. So each is a pop-up that says itself when its turn is
// (game/liveops/Placements.h), asks once and keeps the answer, and none opens anything when it is closed.
