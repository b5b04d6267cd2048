#include "outside/world.h"

#include <stdexcept>

#include "base/encoding.h"
#include "base/number_formatter.h"
#include "base/numbers.h"

namespace outside {
namespace {

// 14, true and {"SN_FACEBOOK": 0} are what they look like; all else is a text.
base::Value valueOf(const std::string& word) {
    try {
        return base::parseJson(word);
    } catch (const std::exception&) {
        return word;
    }
}

base::Value packaged(const platform::Platform& platform, const char* file) {
    return base::parseJson(platform.files->read(platform::Folder::package, file).value_or("{}"));
}

}  // namespace

World::World(platform::Platform& platform)
    : platform(platform), people(packaged(platform, "world.json")), locales_(packaged(platform, "locale.json")) {
    platform.happenings["answer"] = [this](const std::vector<std::string>& words) { answerFromWords(words); };
}

std::string World::say(const base::Value& text) const {
    const std::string& language = platform.device.language;
    if (text.isRecord()) return text[language].textOr(say(text["en"]));
    return people["words"][language][text.text()].textOr(text.text());
}

std::string World::price(const base::Value& amount) const {
    const base::Value locale = platform.device.localeIn(locales_);
    return base::NumberFormatter(locale["realID"].textOr(platform.device.localeId), locale["currency"].textOr("USD"))
        .price(amount.number());
}

void World::answer(std::string_view call, std::optional<AtOnce> atOnce, std::optional<Later> later) {
    chosen_.insert_or_assign(std::string(call), Chosen{std::move(atOnce), std::move(later)});
}

const World::Chosen* World::chosen(std::string_view call) const {
    const auto found = chosen_.find(call);
    return found == chosen_.end() ? nullptr : &found->second;
}

base::Value World::now(std::string_view call, base::Value usual) const {
    const Chosen* const other = chosen(call);
    return other && other->atOnce ? other->atOnce->value : std::move(usual);
}

void World::tell(platform::Timers& timers, std::string_view call, const base::Value& usual, const Tell& tell, std::int64_t usuallyAfter) {
    std::erase_if(underWay_, [](const auto& timer) { return !timer.running(); });
    const Chosen* const other = chosen(call);
    const Later answer = other && other->later ? *other->later : Later{usual};
    if (answer.times == 0) return;
    underWay_.push_back(timers.every(
        answer.after.value_or(usuallyAfter), [tell, value = answer.value] { tell(value); }, answer.times));
}

void World::answerFromWords(const std::vector<std::string>& words) {
    if (words.empty()) throw std::runtime_error("answer which call?");
    std::size_t at = 1;
    const auto next = [&] { return at < words.size() ? words[at++] : std::string(); };
    const auto isRoad = [](const std::string& word) { return word == "later" || word == "never" || word == "twice" || word == "after"; };
    std::optional<AtOnce> first;
    std::optional<Later> second;
    if (at < words.size() && !isRoad(words[at])) first = atOnce(valueOf(next()));
    const std::string road = next();
    if (road == "never") second = never();
    if (road == "later") second = later(valueOf(next()));
    if (road == "twice") second = twice(valueOf(next()));
    if (road == "after") {
        const std::int64_t milliseconds = base::parseInt(next());
        second = after(milliseconds, valueOf(next()));
    }
    answer(words[0], std::move(first), std::move(second));
}

}  // namespace outside
