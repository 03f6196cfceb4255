#pragma once

#include <string>

// Japanese has no blanks. The translations of a file get a mark that nobody sees (U+200B) wherever a phrase ends, so that
// lines of them end there, and not within a word.
std::string MarkPhrases(std::string translations);
