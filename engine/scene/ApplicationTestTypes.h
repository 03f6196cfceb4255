#pragma once

namespace engine {

void TakeBackQuit();  // the game has closed itself, and the test opens it again

}  // namespace engine
