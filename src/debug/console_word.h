#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace debug {

// One word of the console: how it is told from others, and what it does. The words of a table are tried from the top, and the first one
// that fits acts. `run` gets all that was typed; it may change `closes` of its owner, which the table has set before.
template <class Owner>
struct ConsoleWord {
    enum Match { exact, prefix, contained };
    std::string_view word;
    Match match;
    bool closes;  // the console, when the word has acted
    void (*run)(Owner& owner, const std::string& text);

    bool fits(std::string_view text) const {
        if (match == exact) return text == word;
        return match == prefix ? text.starts_with(word) : text.find(word) != text.npos;
    }
};

// None when no word fits, else whether the console closes.
template <class Owner>
std::optional<bool> runWord(std::span<const ConsoleWord<Owner>> words, Owner& owner, const std::string& text) {
    for (const ConsoleWord<Owner>& word : words) {
        if (!word.fits(text)) continue;
        owner.closes = word.closes;
        word.run(owner, text);
        return owner.closes;
    }
    return {};
}

// What stands behind so many letters; nothing beyond the end.
inline std::string after(const std::string& text, std::size_t letters) { return letters < text.size() ? text.substr(letters) : ""; }

}  // namespace debug
