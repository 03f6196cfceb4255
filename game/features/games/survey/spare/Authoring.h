#pragma once

// For who writes surveys: the languages that there are, and an order that nobody can guess.

namespace features::survey {

// From a file with a JSON list of their names. Throws if it has none.
std::vector<std::string> AvailableLanguages(const std::string& file);

std::vector<int> RandomOrder(int count);  // of 0, 1, … count - 1

}  // namespace features::survey
