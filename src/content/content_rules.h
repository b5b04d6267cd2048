#pragma once
#include <span>
#include <string_view>
#include <vector>

namespace content {

// What the entries of a column look like, a plain text being a list of one.
enum class Entry {
    word,         // "timer_seat", "time=0.5"
    names,        // uids with weights and recipes around them: "p_burger|10", "combine(p_waffle:p_scoop)"
    amount,       // "5*ps_hardCash": without its amount a price would be free
    change,       // "-5*bonus_coin": may be less than nothing
    effect,       // "2*patience", or "patience" alone
    requirement,  // an amount with any comparison: "3*highest_level", "5<ps_supplies"
    numbers,      // "0.35", "0|1|2|1": the choices are the least and the most that each may be
    range,        // "7|9", "10-20", "10": the lower one first; the choice is the sign between them
    time,         // "2026/01/05 12:00-2026/01/08 12:00 every 28 days"; a choice is the column that has the end of it
};

// The words that may stand in a column. A choice is
//   "Levels"          the uids of a sheet
//   "Machine.type"    what stands in a column of a sheet
//   "clips"           the clips of the art libraries
//   "the content's files"
//   "time=+"          whatever begins so; "machine=+Machine.type": and goes on with one of these
//   "boost"           else the word itself
struct Rule {
    std::string_view sheet, column;  // Constants have one value each: there the column is the uid
    Entry entry;
    std::vector<std::string_view> choices;
};

// What a row can't do without. One column can stand in for another, "click_object|next_btn", or need another one, "cost>currency".
struct Need {
    std::string_view sheet;
    std::vector<std::string_view> columns;
};

std::span<const Rule> contentRules();
std::span<const Need> contentNeeds();

}  // namespace content
