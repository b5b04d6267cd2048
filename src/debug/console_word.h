#pragma once
#include <strings.h>

#include <algorithm>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace debug {

// What has come of a text that was typed: nobody knows such a word, or it has acted, and then the console stays open or closes.
enum class Outcome { unknown, stays, closes };

// The help of words that the list tells of already with which all help begins. Its lines and their order stay as they are.
constexpr std::string_view listed;

// One word of the console: how it is told from others, and what it does. The words of a table are tried from the top, and the first one
// that fits acts. `run` gets all that was typed; it may change the `outcome` of its owner, which the table has set before.
template <class Owner>
struct ConsoleWord {
    enum Match { exact, prefix, contained };
    std::string_view word;
    Match match;
    Outcome outcome;
    std::string_view help;  // goes on where the word ends: "play " "<number> - goes to this level"; or `listed`
    void (*run)(Owner& owner, const std::string& text);

    bool fits(std::string_view text) const {
        if (match == exact) return text == word;
        return match == prefix ? text.starts_with(word) : text.find(word) != text.npos;
    }
};

template <class Owner>
Outcome runWord(std::span<const ConsoleWord<Owner>> words, Owner& owner, const std::string& text) {
    const auto found = std::ranges::find_if(words, [&](const auto& word) { return word.fits(text); });
    if (found == words.end()) return Outcome::unknown;
    owner.outcome = found->outcome;
    found->run(owner, text);
    return owner.outcome;
}

constexpr bool hasLine(std::string_view list, std::string_view beginning) {
    for (std::size_t line = 0; line < list.size(); line = list.find('\n', line) + 1)
        if (list.substr(line).starts_with(beginning)) return true;
    return false;
}

template <class Owner>
constexpr bool explainsAll(std::string_view list, std::span<const ConsoleWord<Owner>> words) {
    for (const ConsoleWord<Owner>& word : words)
        if (word.help == listed && !hasLine(list, word.word)) return false;
    return true;
}

// A line for each word that the list doesn't have, by the alphabet.
template <class Owner>
std::string helpOf(std::span<const ConsoleWord<Owner>> words) {
    std::vector<std::string> lines;
    for (const ConsoleWord<Owner>& word : words)
        if (word.help != listed) lines.push_back(std::string(word.word).append(word.help) + "\n");
    std::sort(lines.begin(), lines.end(), [](const auto& a, const auto& b) { return strcasecmp(a.c_str(), b.c_str()) < 0; });
    std::string text;
    for (const std::string& line : lines) text += line;
    return text;
}

// What stands behind so many letters; nothing beyond the end.
inline std::string after(const std::string& text, std::size_t letters) { return letters < text.size() ? text.substr(letters) : ""; }

}  // namespace debug
