/*
 * Turns the attribute text of a scene script into a string, number, flag or colour. Each public
 * getter hands evaluate() one function for each form; read() splits the text into key, form and
 * body, and evaluate() runs the function that fits and stores the result under the key. text() and
 * integer() follow a variable whose own text is again a form, while number(), flag() and hex()
 * convert the stored text as it stands.
 */
#include "reel/script_values.h"

#include <cmath>
#include <cstdio>
#include <stdexcept>

#include "base/numbers.h"
#include "base/text.h"

namespace reel {

std::string hexText(std::uint32_t number) {
    // Eight digits for 32 bits and the closing zero. Leading zeros are not written: 0x00ff00 gives
    // "ff00".
    char digits[9];
    std::snprintf(digits, sizeof digits, "%x", number);
    return digits;
}

ScriptValues::Meaning ScriptValues::read(std::string_view value) {
    Meaning meaning{{}, Form::literal, {}};
    // Strips each leading "%name=" and keeps the last name: "%a=%b=5" stores 5 in b only. "%x" has
    // no equals sign and remains for the variable branch.
    for (std::size_t equals; value.starts_with('%') && (equals = value.find('=')) != value.npos; value.remove_prefix(equals + 1))
        meaning.key = value.substr(1, equals - 1);
    if (value.empty()) {
        meaning.form = Form::none;
    } else if (value.front() == '%') {
        meaning.form = Form::variable;
        meaning.body = value.substr(1);
    } else if (value.front() == '~') {
        meaning.form = Form::range;
        meaning.body = value;
        // For "~1_6" the bar is at 2, which leaves "1" and "6". Without a bar the upper part is an
        // empty text; the min keeps substr within the value.
        const std::size_t bar = std::min(value.find('_'), value.size());
        const double least = base::leadingReal(value.substr(1, bar - 1));
        const double most = base::leadingReal(value.substr(std::min(bar + 1, value.size())));
        meaning.drawn = random_.randomNumber(least, most);
    } else if (value.front() == '[') {
        // The form stays literal, so the chosen entry is not read again, even if it begins with a
        // percent sign.
        meaning.body = random_.randomSet(value);
    } else {
        meaning.body = value;
    }
    return meaning;
}

// A variable may hold any of the forms again.
std::string ScriptValues::variableText(const std::string& name, std::string_view fallback) {
    // Counts down in its destructor, so that depth_ is right again after an exception too.
    struct Depth {
        explicit Depth(int& depth) : depth(depth) { ++depth; }
        ~Depth() { --depth; }
        int& depth;
    };
    const Depth depth(depth_);
    // A variable x that holds "%x" would call text() and this method in turn without end; the 33rd
    // level throws.
    if (depth_ > 32) throw std::runtime_error("the variable " + name + " leads back to itself");
    return text(variables_.getString(name), fallback);
}

// Splits the name from its arithmetic. With x at 5, "x+10" gives 15, "x-10" gives -5, "-x" gives
// -5 and "-x+10" gives 5. Each number is parsed before resize() cuts it off the name.
double ScriptValues::variableInteger(std::string name) {
    double offset = 0;
    if (const std::size_t plus = name.find('+'); plus != name.npos) {
        offset = base::parseInt(std::string_view(name).substr(plus + 1));
        name.resize(plus);
    }
    const bool negative = name.starts_with('-');
    if (negative) name.erase(0, 1);
    if (const std::size_t minus = name.find('-'); !negative && minus != name.npos) {
        offset = -base::parseInt(std::string_view(name).substr(minus + 1));
        name.resize(minus);
    }
    const double value = base::parseInt(variableText(name, "0"));
    return offset + (negative ? -value : value);
}

template <class T, class Literal, class Variable, class Range, class Text>
T ScriptValues::evaluate(std::string_view value, T fallback, Literal literal, Variable variable, Range range, Text toText) {
    const Meaning meaning = read(value);
    const T result = meaning.form == Form::none       ? fallback
                     : meaning.form == Form::variable ? variable(meaning.body)
                     : meaning.form == Form::range    ? range(meaning)
                                                      : literal(meaning.body);
    // Stores the outcome, not the wording: if y holds "~1_6", the text "%x=%y" puts the drawn
    // whole number into x and leaves y as it is. A fallback is stored as well.
    if (!meaning.key.empty()) variables_.setString(meaning.key, toText(result));
    return result;
}

std::string ScriptValues::text(std::string_view value, std::string_view fallback) {
    const auto same = [](const std::string& text) { return text; };
    return evaluate(
        value, std::string(fallback), same, [&](const std::string& name) { return variableText(name, fallback); },
        [](const Meaning& range) { return base::numberToText(std::floor(range.drawn)); }, same);
}

// A drawn number is rounded down, not towards zero: 5.7 gives 5 and -0.5 gives -1.
std::int32_t ScriptValues::integer(std::string_view value, std::int32_t fallback) {
    return evaluate(
        value, fallback, base::parseInt, [this](const std::string& name) { return base::toInt32(variableInteger(name)); },
        [](const Meaning& range) { return base::toInt32(std::floor(range.drawn)); },
        [](std::int64_t number) { return base::numberToText(number); });
}

double ScriptValues::number(std::string_view value, double fallback) {
    return evaluate(
        value, fallback, base::leadingReal, [this](const std::string& name) { return base::leadingReal(variables_.getString(name, "0")); },
        [](const Meaning& range) { return range.drawn; }, [](double number) { return base::numberToText(number); });
}

// A range is an even toss here, whatever its bounds. The result is stored as "true" or "false", so
// "%x=1" can be read back as true by a later "%x".
bool ScriptValues::flag(std::string_view value, bool fallback) {
    return evaluate(
        value, fallback, [](const std::string& text) { return text == "true" || text == "1"; },
        [this](const std::string& name) { return variables_.getString(name) == "true"; },
        [this](const Meaning&) { return random_.next() < 0.5; }, [](bool flag) { return std::string(flag ? "true" : "false"); });
}

// Ranges have no meaning for colours and give 0. The result is stored in hexadecimal, the notation
// in which a variable is read here.
std::uint32_t ScriptValues::hex(std::string_view value, std::uint32_t fallback) {
    return evaluate(
        value, fallback, base::hexadecimal, [this](const std::string& name) { return base::hexadecimal(variables_.getString(name)); },
        [](const Meaning&) { return 0u; }, hexText);
}

}  // namespace reel
