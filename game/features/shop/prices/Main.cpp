// Prints what a coin costs everywhere, as a page: see Prices.h.

#include <iostream>

#include "game/features/shop/prices/Prices.h"

int main() {
    std::cout
        << "# What a coin costs\n\n"
           "All that is sold for money. Other goods are weighed in coins by `ItemValues.json`; what is saved counts "
           "against the best pack\nof coins up to the same price. Made by `build/dev/prices >docs/prices.md`.\n\n"
        << features::prices::PricePage(features::prices::AllThatIsSold());
}
