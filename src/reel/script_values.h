#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "base/random.h"
#include "frame/hashtable.h"

namespace reel {

std::string hexText(std::uint32_t number);  // as scripts write colours: "ff8800"

// What the attributes of a scene script can say:
//     12          the value itself
//     %x          a variable; whole numbers also know %x+10, %x-10 and %-x
//     ~1_6        a random number from 1 to below 6
//     [red,blue]  one of these
//     %x=~1_6     any of them, stored in a variable as well
// An empty text is the fallback. Each call reads and draws anew.
class ScriptValues {
public:
    ScriptValues(frame::Hashtable& variables, base::Random& random) : variables_(variables), random_(random) {}

    std::string text(std::string_view value, std::string_view fallback = {});
    std::int32_t integer(std::string_view value, std::int32_t fallback = 0);
    double number(std::string_view value, double fallback = 0);
    bool flag(std::string_view value, bool fallback = false);  // "true" and "1" are; of a variable only "true"
    std::uint32_t hex(std::string_view value, std::uint32_t fallback = 0);

private:
    enum class Form { none, literal, variable, range };
    struct Meaning {
        std::string key;  // where it is stored; empty: nowhere
        Form form;
        std::string body;  // the literal, or the name of the variable
        double drawn = 0;  // of a range
    };
    Meaning read(std::string_view value);
    std::string variableText(const std::string& name, std::string_view fallback);
    double variableInteger(std::string name);
    // What the value is by its form, written into the variable that it names.
    template <class T, class Literal, class Variable, class Range, class Text>
    T evaluate(std::string_view value, T fallback, Literal literal, Variable variable, Range range, Text toText);

    frame::Hashtable& variables_;
    base::Random& random_;
    int depth_ = 0;
};

}  // namespace reel
