#pragma once

// What people write to each other, on one line and without signs that would move or turn what stands around it. Names have a
// function of their own (Portraits.h).

namespace accounts {

std::string LineToShow(std::string_view words, int mostCharacters);

}  // namespace accounts
