// Writes what Balance.h tells of a thousand players of each kind: docs/balance.md, with a diagram of all coins that come in and
// one of those that go out, week by week.

#include "engine/base/Files.h"
#include "service/balance/Balance.h"

using namespace service;

int main() {
    const Balance balance(60);
    std::vector<std::pair<Kind, Outcome>> outcomes;
    for (auto& kind : AllKinds()) outcomes.emplace_back(kind, balance.Play(kind, 1000));
    const std::string pictures = "docs/pictures/";
    engine::Files::Write(pictures + "coins-in.svg", Diagram(outcomes, true));
    engine::Files::Write(pictures + "coins-out.svg", Diagram(outcomes, false));
    engine::Files::Write(
        "docs/balance.md",
        "# What comes in and goes out\n\n"
        "Sixty days of a thousand players of each kind, from their first start on 20 December. Made by "
        "`build/release/balance`\nfrom the packaged configuration and schedule; `service/balance/Balance.h` "
        "says how they play.\n\n"
        "Coins in, week by week:\n\n![](pictures/coins-in.svg)\n\nCoins out:\n\n![](pictures/coins-out.svg)\n\n" +
            BalancePage(outcomes));
}
