/*
 * Turns the outcomes of several kinds of players into text: a page of Markdown tables, and an SVG
 * of stacked columns for coins. Both take one entry for each kind and keep that order in columns
 * and groups. They need at least one outcome for the page, whose first kind decides which rows of
 * the story appear and how sources are sorted.
 */
#include "engine/base/Collections.h"
#include "service/balance/Balance.h"

namespace service {

namespace {

// Turns the flows around: from sources within each kind to one row a source with a cell for each
// kind. The amounts are summed over the weeks.
void AddTable(std::string& page, const std::vector<std::pair<Kind, Outcome>>& outcomes, size_t good, bool isIncome) {
    std::map<std::string, std::vector<double>> rows;
    for (size_t i = 0; i < outcomes.size(); ++i)
        for (auto& [name, byWeek] : (isIncome ? outcomes[i].second.in : outcomes[i].second.out)[good]) {
            // A kind that lacks this source keeps the 0 that resize puts there. For a row that
            // exists already this changes nothing.
            rows[name].resize(outcomes.size());
            rows[name][i] = Sum(byWeek);
        }
    // Without rows there is no heading either, and front() below is not reached.
    if (rows.empty()) return;
    page += fmt::format("\n| {} {} |", goodNames[good], isIncome ? "in" : "out");
    for (auto& [kind, outcome] : outcomes) page += fmt::format(" {} |", kind.name);
    page += "\n| --- |";
    for (size_t i = 0; i < outcomes.size(); ++i) page += " --: |";
    std::vector<std::pair<std::string, std::vector<double>>> sorted(rows.begin(), rows.end());
    // Largest first, by the amount of the first kind. Equal rows stay in the order of their names,
    // which the map gave them.
    std::ranges::stable_sort(sorted, std::greater(), [](auto& row) { return row.second.front(); });
    for (auto& [name, amounts] : sorted) {
        page += fmt::format("\n| {} |", name);
        // Less than half a piece leaves the cell blank, so that small amounts don't fill the table
        // with zeros.
        for (const double amount : amounts) page += amount < 0.5 ? " |" : fmt::format(" {:.0f} |", amount);
    }
    page += "\n";
}

}  // namespace

std::string BalancePage(const std::vector<std::pair<Kind, Outcome>>& outcomes) {
    std::string page = "| |";
    for (auto& [kind, outcome] : outcomes) page += fmt::format(" {} |", kind.name);
    page += "\n| --- |";
    for (size_t i = 0; i < outcomes.size(); ++i) page += " --: |";
    // The outcomes must hold these days, or at() throws: a game of fewer than sixty days can't be
    // shown here.
    for (const int day : {7, 14, 30, 60}) {
        page += fmt::format("\n| Coins after day {} |", day);
        for (auto& [kind, outcome] : outcomes) page += fmt::format(" {:.0f} |", outcome.coinsAfterDay.at(day));
        page += fmt::format("\n| Levels won by then |");
        for (auto& [kind, outcome] : outcomes) page += fmt::format(" {:.0f} |", outcome.levelsAfterDay.at(day));
    }
    // The rows come from the first kind, and at() needs the same days of the story in the others.
    for (auto& [day, finished] : outcomes.front().second.storyFinished) {
        page += fmt::format("\n| Finishes day {} of the story on day |", day);
        for (auto& [kind, outcome] : outcomes) page += fmt::format(" {:.0f} |", outcome.storyFinished.at(day));
    }
    page += "\n";
    for (size_t good = 0; good < goodNames.size(); ++good)
        for (const bool isIncome : {true, false}) AddTable(page, outcomes, good, isIncome);
    return page;
}

// Goes over the flows twice: first for the names and the highest column, which set colors, scale
// and size, then to draw. Index 0 is Good::Coins.
std::string Diagram(const std::vector<std::pair<Kind, Outcome>>& outcomes, bool isIncome) {
    constexpr std::array colors{"#6FAE3D", "#E8A33D", "#8E5CC0", "#C8476B", "#4E9BC8", "#D9C04B", "#7A5A3A", "#58B5A0",
                                "#B0B0B0", "#E27FA8", "#3F6FB0", "#A0C75A", "#F0C48A", "#5A3A22", "#C0A0E0"};
    constexpr int column = 26, group = weeks * column + 30, height = 260, top = 30, left = 56;
    std::vector<std::string> names;
    // Starts at 1, as the heights are divided by it even when no coins flow.
    double most = 1;
    for (auto& [kind, outcome] : outcomes)
        for (int week = 0; week < weeks; ++week) {
            double sum = 0;
            for (auto& [name, byWeek] : (isIncome ? outcome.in : outcome.out)[0]) {
                sum += byWeek[static_cast<size_t>(week)];
                // The order in which names are first met sets their color and their place in the
                // stack, alike for all kinds.
                if (!Contains(names, name)) names.push_back(name);
            }
            most = std::max(most, sum);
        }
    const int width = left + static_cast<int>(outcomes.size()) * group, legend = top + height + 44;
    // The height leaves 20 for each row of five names that has begun: six names give 20 * 10 / 5 =
    // 40, two rows.
    std::string svg = fmt::format(
        R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 {} {}" font-family="sans-serif" font-size="12" fill="#5A3A22">)"
        R"(<rect width="100%" height="100%" fill="#FFF6E3"/>)",
        width, legend + 20 * (static_cast<int>(names.size()) + 4) / 5 + 6);
    for (int line = 0; line <= 4; ++line)
        svg +=
            fmt::format(R"(<path d="M{} {}H{}" stroke="#E2CFAE"/><text x="{}" y="{}" text-anchor="end">{:.0f}</text>)",
                        left, top + height - height * line / 4, width - 8, left - 6,
                        top + height - height * line / 4 + 4, most * line / 4);
    int x = left;
    for (auto& [kind, outcome] : outcomes) {
        svg += fmt::format(R"(<text x="{}" y="18" font-weight="bold">{}</text>)", x, kind.name);
        for (int week = 0; week < weeks; ++week) {
            // What is stacked already in this column. SVG counts y downwards, so with most = 200,
            // 50 below and an amount of 100, the piece begins at 290 - 195 = 95 and is 130 high,
            // down to 225, where the one below it ends.
            double below = 0;
            for (size_t i = 0; i < names.size(); ++i) {
                auto& flows = (isIncome ? outcome.in : outcome.out)[0];
                const auto found = flows.find(names[i]);
                // A source that this kind lacks is drawn with no height, and the others keep their
                // colors.
                const double amount = found == flows.end() ? 0 : found->second[static_cast<size_t>(week)];
                svg += fmt::format(R"(<rect x="{}" y="{:.1f}" width="{}" height="{:.1f}" fill="{}"/>)",
                                   x + week * column, top + height - height * (below + amount) / most, column - 4,
                                   height * amount / most, colors[i % colors.size()]);
                below += amount;
            }
            svg += fmt::format(R"(<text x="{}" y="{}" text-anchor="middle">{}</text>)",
                               x + week * column + column / 2 - 2, top + height + 16, week + 1);
        }
        x += group;
    }
    // Five names a row. The colors start again after fifteen, by the same index as in the columns.
    for (size_t i = 0; i < names.size(); ++i) {
        const int at = left + static_cast<int>(i % 5) * (width - left) / 5, y = legend + static_cast<int>(i / 5) * 20;
        svg += fmt::format(R"(<rect x="{}" y="{}" width="12" height="12" fill="{}"/><text x="{}" y="{}">{}</text>)", at,
                           y - 10, colors[i % colors.size()], at + 18, y, names[i]);
    }
    return svg + "</svg>\n";
}

}  // namespace service
