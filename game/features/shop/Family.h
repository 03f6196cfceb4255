#pragma once

// Everything that is sold at any time. Read this first.
//
//   screen/      the shop as the player sees it, with its pages and slots
//   store/       the phone's store: products, and each payment delivered once
//   quick-shop/  what is missing just now, in front of a level
//   web-shop/    what was bought outside of the game
//   amazon/      how a build for that store would be paid
//   prices/      what a coin costs everywhere (docs/prices.md)
//
// What can be bought is a Purchase with its contents (game/economy/Shop.h); nobody but store/ speaks with the phone. An order is
// confirmed only once the frame that delivered it is on the disk.
