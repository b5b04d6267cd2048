#include "content/content_checker.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <iterator>
#include <map>
#include <regex>
#include <set>

#include "base/has.h"
#include "base/numbers.h"
#include "base/text.h"
#include "base/time_window.h"
#include "clips/find_child.h"
#include "content/content_rules.h"
#include "content/meta_data.h"
#include "content/row_types.h"
#include "content/rows/art_rows.h"
#include "content/rows/customer_rows.h"
#include "content/rows/kitchen_rows.h"
#include "content/rows/level_rows.h"
#include "content/rows/platform_rows.h"
#include "content/rows/reward_rows.h"
#include "content/rows/rule_rows.h"
#include "content/rows/store_rows.h"
#include "content/rows/text_rows.h"
#include "content/rows/tutorial_rows.h"
#include "content/rows/upgrade_rows.h"
#include "content/scalar_util.h"
#include "frame/ilog.h"
#include "stage/library.h"

namespace content {
namespace {

// The uids of an entry: "combine(p_waffle:p_scoop)", "5*ps_softCash" and "p_burger+p_soda|3" all give theirs.
std::vector<std::string> uidsIn(std::string_view entry) {
    std::vector<std::string> uids;
    std::string word;
    for (const char letter : std::string(entry) + "|") {
        if (std::string_view("|*+:(), ").find(letter) == std::string_view::npos) {
            word += letter;
        } else {
            if (!word.empty() && std::isnan(base::Value(word).number()) && word != "combine" && word != "layer") uids.push_back(word);
            word.clear();
        }
    }
    return uids;
}

std::string readFile(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(file), {});
}

struct Quiet : frame::ILog {
    void info(std::string_view, const frame::Caller&, std::string_view) override {}
    void warning(std::string_view, const frame::Caller&, std::string_view) override {}
    void error(std::string_view, const frame::Caller&, std::string_view) override {}
};

// One level's kitchen, to find out whether a dish can be cooked in it.
struct Kitchen {
    const MetaData& metaData;
    const LandVO& land;
    const std::set<std::string>& given;      // machines that players get
    std::map<std::string, int> ingredients;  // by component

    Kitchen(const MetaData& metaData, const LandVO& land, const LevelsVO& level, const std::set<std::string>& given)
        : metaData(metaData), land(land), given(given) {
        for (const WeightedUid& each : level.ingredients) ++ingredients[metaData.get<IngredientVO>(each.uid).component];
    }

    std::vector<const MachineVO*> machines(std::string_view type) const {
        std::vector<const MachineVO*> found;
        if (base::has(land.equipTypes, type))
            for (const MachineVO* machine : metaData.all<MachineVO>())
                if (machine->type == type) found.push_back(machine);
        return found;
    }

    // "" when it can be cooked, else what is missing.
    std::string obstacle(const std::string& uid, int depth = 0) const {
        if (depth > 12) return uid + " needs itself";
        std::string missing;
        const auto anyOf = [&](const std::vector<std::string>& choices, const auto& obstacleOf) {
            return choices.empty() || std::any_of(choices.begin(), choices.end(), [&](const std::string& choice) {
                       missing = obstacleOf(choice);
                       return missing.empty();
                   });
        };
        if (const auto* alias = metaData.find<ProductAliasVO>(uid)) {
            anyOf(alias->productList, [&](const std::string& product) { return obstacle(product, depth + 1); });
            return missing;
        }
        const auto& product = metaData.get<ProductVO>(uid);
        if (!product.component.empty()) {
            if (!ingredients.contains(product.component)) return "no ingredient fills " + product.component;
            const std::string& type = metaData.get<ComponentVO>(product.component).machine;
            const std::vector<const MachineVO*> choice = machines(type);
            if (choice.empty()) return "the land has no machine of the type " + type;
            if (std::ranges::none_of(choice, [this](const auto* machine) { return given.contains(machine->uid); }))
                return "no land or level gives players a machine of the type " + type;
        }
        anyOf(product.baseProduct, [&](const std::string& recipe) { return obstacleOfRecipe(recipe, depth); });
        return missing;
    }

    std::string obstacleOfRecipe(const std::string& recipe, int depth) const {
        const std::vector<std::string> parts = uidsIn(recipe);
        for (const std::string& part : parts)
            if (std::string missing = obstacle(part, depth + 1); !missing.empty()) return missing;
        if (!base::startsWith(recipe, "layer(")) return "";
        for (const std::string& type : land.equipTypes)
            for (const MachineVO* machine : machines(type))
                if (given.contains(machine->uid) && machine->machineClass == "class_layer" && machine->buttons.size() >= parts.size())
                    return "";
        return "no machine that players get stacks so many parts as " + recipe;
    }
};

class Checker {
public:
    Checker(const std::vector<Patch>& patches, const Art& art) {
        names_["clips"].insert(art.clips.begin(), art.clips.end());
        for (const Patch& patch : patches) names_["the content's files"].insert(std::filesystem::path(patch.file).stem().string());
        for (const RowType& type : rowTypes()) names_[std::string(type.sheet)];
        std::vector<Patch> game;
        for (const Patch& patch : patches) {
            const bool translation = base::contains(patch.file, "strings_") && !base::contains(patch.file, "en_US");
            (translation ? translations_ : game).push_back(patch);
        }
        metaData_.read(game);
        for (const Patch& patch : game) readRows(patch);
        for (const Row& row : rows_) {
            for (const Rule& rule : contentRules()) checkWords(row, rule);
            for (const Need& need : contentNeeds()) checkNeed(row, need);
        }
        for (const Patch& patch : translations_) checkTranslation(patch);
        for (const Patch& patch : game) checkIsListed(patch);
        checkPictures();
        if (std::filesystem::exists(art.folder)) {
            checkFiles<AssetsVO>("Assets", art.folder / "images");
            checkFiles<SoundsVO>("Sounds", art.folder / "sounds");
            checkFiles<ViralsVO>("Virals", art.folder / "../unbundled_images/open_graph");
            for (const LandVO* land : metaData_.all<LandVO>()) checkRoom(*land, art);
        }
        checkMachines();
        checkLevels();
        checkJourney();
        if (art.mapPlaces) {
            for (const auto* land : metaData_.all<LandVO>()) checkDots(*land, *art.mapPlaces);
            for (const auto* gate : metaData_.all<StarGatesVO>()) checkGate("StarGates", *gate, *art.mapPlaces);
            for (const auto* gate : metaData_.all<StaffGatesVO>()) checkGate("StaffGates", *gate, *art.mapPlaces);
        }
        checkLists();
        if (!art.parts.empty()) checkPointers(art.parts);
    }

    std::vector<std::string> faults;

private:
    struct Row {
        std::string file, sheet;
        RowData data;
    };

    void report(const std::string& file, const std::string& sheet, const std::string& uid, std::string_view column,
                const std::string& what) {
        std::string fault = file + ": " + sheet + " " + uid + (column.empty() ? "" : ", " + std::string(column)) + ": " + what;
        if (!base::has(faults, fault)) faults.push_back(std::move(fault));
    }
    // For faults that show only when everything is read: names the file that spoke last of this row.
    void report(const std::string& sheet, const std::string& uid, std::string_view column, const std::string& what) {
        report(files_[sheet][uid], sheet, uid, column, what);
    }

    void readRows(const Patch& patch) {
        for (const auto& [sheet, rows] : patch.json["content"]["objects"].entries()) {
            const RowType* type = findRowType(sheet);
            if (!type) faults.push_back(patch.file + ": there is no sheet \"" + sheet + "\"");
            for (const base::Value& cells : type ? rows.items() : base::Value::List()) {
                const std::string uid = cells["uid"].text();
                if (uid.empty()) {
                    faults.push_back(patch.file + ": " + sheet + ": a row has no uid, and all that follow it are left out");
                    break;
                }
                rows_.push_back({patch.file, sheet, inspect(patch.file, *type, uid, cells)});
                if (const std::string other = sheetWith(uid, sheet, patch.file); !other.empty())
                    report(patch.file, sheet, uid, "", "the sheet " + other + " has a row of this name already");
                files_[sheet][uid] = patch.file;
                names_[sheet].insert(uid);
                noteColumns(sheet + " " + uid, cells);
                for (const auto& [column, cell] : rows_.back().data.values.entries())
                    for (const std::string& entry : entriesOf(cell)) names_[sheet + "." + column].insert(entry);
            }
        }
    }

    void noteColumns(const std::string& row, const base::Value& cells) {
        std::set<std::string>& columns = columns_[row];
        if (const std::string model = cells["like"].text(); !model.empty())
            columns.merge(std::set(columns_[rows_.back().sheet + " " + model]));
        for (const auto& [header, cell] : cells.entries())
            if (cell == base::Value("EMPTY")) columns.erase(header);
        for (const auto& [column, cell] : rows_.back().data.values.entries())
            if (cell.isList() && cell.size() == 0)
                columns.erase(column);
            else
                columns.insert(column);
    }

    // Later files may add to a row. In one file it stands once, and each name belongs to one sheet.
    std::string sheetWith(const std::string& uid, const std::string& sheet, const std::string& file) const {
        for (const auto& [other, uids] : files_)
            if (const auto found = uids.find(uid); found != uids.end() && (other != sheet || found->second == file)) return other;
        return "";
    }

    RowData inspect(const std::string& file, const RowType& type, const std::string& uid, const base::Value& cells) {
        RowData::Inspection inspection;
        inspection.complain = [&](std::string_view column, const std::string& what) {
            report(file, std::string(type.sheet), uid, column, what);
        };
        RowData data;
        data.uid = uid;
        data.inspection = &inspection;
        for (const auto& [header, cell] : cells.entries()) {
            if (cell == base::Value("EMPTY")) continue;
            data.store(header, cell, [&, &header = header](std::string_view text) {
                if (!metaData_.find<StringsVO>(text)) inspection.complain(header, "there is no text " + std::string(text));
                return metaData_.getStringValue(text);
            });
        }
        type.row(data);
        for (const auto& [column, cell] : data.values.entries())
            if (column == "like") {
                if (!files_[std::string(type.sheet)].contains(cell.text()))
                    inspection.complain(column, "there is no " + cell.text() + " before it");
            } else if (column != "uid" && !inspection.columns.contains(column)) {
                inspection.complain(column, "the sheet has no such column");
            }
        data.inspection = nullptr;
        return data;
    }

    static std::vector<std::string> entriesOf(const base::Value& cell) {
        if (!cell.isList()) return {cell.text()};
        std::vector<std::string> entries;
        for (const base::Value& item : cell.items()) entries.push_back(item.text());
        return entries;
    }

    void checkWords(const Row& row, const Rule& rule) {
        const bool isConstant = row.sheet == "Constants";
        if (rule.sheet != row.sheet || (isConstant && rule.column != row.data.uid)) return;
        const base::Value* cell = row.data.values.entries().find(isConstant ? "value" : rule.column);
        if (!cell) return;
        const auto wrong = [&](const std::string& what) { report(row.file, row.sheet, row.data.uid, rule.column, what); };
        for (std::string entry : entriesOf(*cell)) {
            if (rule.entry >= Entry::numbers) {
                if (const std::string flaw = flawOf(entry, row.data, rule); !flaw.empty()) wrong("\"" + entry + "\" " + flaw);
                continue;
            }
            if (rule.entry == Entry::requirement)
                for (const char* comparison : {"<=", ">=", "!=", "=", "<", ">"}) entry = base::replaceFirst(entry, comparison, "*");
            const std::vector<std::string> words = rule.entry == Entry::word ? std::vector{entry} : uidsIn(entry);
            if (words.empty() || (rule.entry != Entry::word && !isTidy(entry, isConstant)) || !haveAmounts(entry, rule.entry)) {
                wrong("\"" + entry + "\" can't be read" + (rule.entry == Entry::amount ? ": write \"5*name\"" : ""));
                continue;
            }
            for (const std::string& word : words)
                if (std::none_of(rule.choices.begin(), rule.choices.end(),
                                 [&](std::string_view choice) { return isMeantBy(choice, word); }))
                    wrong(findRowType(rule.choices.front())
                              ? "there is no " + word + " in the sheet " + std::string(rule.choices.front())
                              : "\"" + word + "\" is none of " + base::join({rule.choices.begin(), rule.choices.end()}, ", "));
        }
    }

    // One name, or some with their signs between them. Only Constants have lists with commas: all others write an entry for each name.
    static bool isTidy(std::string_view entry, bool isConstant) {
        const std::string_view signs = isConstant ? "|+:," : "|+:";
        const std::size_t comma = entry.find(',');
        return !base::contains(entry, " ") && !entry.empty() && signs.find(entry.back()) == std::string_view::npos &&
               (isConstant || comma == std::string_view::npos || entry.find('(') < comma);
    }

    // "" when an entry with numbers or times can be read as its rule says.
    static std::string flawOf(const std::string& entry, const RowData& row, const Rule& rule) {
        if (rule.entry == Entry::time) {
            const std::string text = rule.choices.empty() ? entry : entry + "-" + row.getString(rule.choices.front());
            const auto window = base::TimeWindow::parse(base::presentWindow(text, 0));
            if (!window) return "is no time" + std::string(rule.choices.empty() ? "" : " with this end") + ": write \"2030/01/31 12:00\"";
            return window->start < window->end ? "" : "is over before it begins";
        }
        std::vector<double> numbers;
        for (const std::string& part : base::split(entry, rule.entry == Entry::range ? rule.choices.front() : "|"))
            numbers.push_back(part.empty() ? std::nan("") : base::wholeNumber(part));
        if (std::ranges::any_of(numbers, [](double number) { return std::isnan(number); })) return "is no number";
        if (rule.entry == Entry::range)
            return numbers.size() <= 2 && numbers.front() >= 0 && std::ranges::is_sorted(numbers)
                       ? ""
                       : "must be two numbers, the lower one first";
        const double least = base::wholeNumber(rule.choices.front());
        const double most = rule.choices.size() > 1 ? base::wholeNumber(rule.choices.back()) : INFINITY;
        if (std::ranges::all_of(numbers, [&](double number) { return least <= number && number <= most; })) return "";
        return "must be at least " + std::string(rule.choices.front()) +
               (rule.choices.size() > 1 ? " and at most " + std::string(rule.choices.back()) : "");
    }

    // All files together make the row.
    void checkNeed(const Row& row, const Need& need) {
        if (need.sheet != row.sheet || files_[row.sheet][row.data.uid] != row.file) return;
        const std::set<std::string>& columns = columns_[row.sheet + " " + row.data.uid];
        for (const std::string_view needed : need.columns) {
            const std::vector<std::string> sides = base::split(needed, ">");
            if (sides.size() > 1 && !columns.contains(sides.front())) continue;
            if (std::ranges::none_of(base::split(sides.back(), "|"), [&](const std::string& each) { return columns.contains(each); }))
                report(row.file, row.sheet, row.data.uid, sides.back(), "is missing");
        }
    }

    // Whether each name of an entry has the amount that it needs. Weights stand before a bar, "3|5*ps_supplies".
    static bool haveAmounts(const std::string& entry, Entry kind) {
        if (kind == Entry::names || kind == Entry::word) return true;
        for (const std::string& part : base::split(entry, "|")) {
            const std::vector<std::string> words = base::split(part, "*");
            const double amount = base::wholeNumber(words.front());
            const bool readable =
                words.size() == 1 ? kind == Entry::effect || !std::isnan(amount) : words.size() == 2 && !std::isnan(amount);
            if (!readable || (words.size() == 2 && kind == Entry::amount && amount <= 0)) return false;
        }
        return true;
    }

    bool isMeantBy(std::string_view choice, std::string_view word) const {
        if (const std::size_t end = choice.find('+', 1); end != std::string_view::npos) {
            const std::string_view rest = choice.substr(end + 1);
            return base::startsWith(word, choice.substr(0, end)) && (rest.empty() || isMeantBy(rest, word.substr(end)));
        }
        const auto known = names_.find(choice);
        if (known == names_.end()) return word == choice;
        return known->second.contains(word) || (choice == "clips" && known->second.empty());
    }

    void checkPictures() {
        for (const ComponentVO* component : metaData_.all<ComponentVO>()) checkLayer("Component", component->uid, component->imagePath);
        for (const ProductVO* product : metaData_.all<ProductVO>())
            for (const std::string& layer : product->images) checkLayer("Product", product->uid, layer);
        for (const MachineButtonVO* button : metaData_.all<MachineButtonVO>()) checkLayer("MachineButton", button->uid, button->imagePath);
        for (const IngredientVO* each : metaData_.all<IngredientVO>())
            checkLayer("Ingredient", each->uid, base::replaceFirst(each->imagePath, "(" + each->component + ")", each->imagePostFix));
        for (const CustomerVO* customer : metaData_.all<CustomerVO>())
            checkAnims("Customer", customer->uid, customer->anim, {"_idle", "_hopeful", "_impatient", "_angry", "_happy"});
        for (const MachineVO* machine : metaData_.all<MachineVO>())
            if (!machine->anim.empty()) checkAnims("Machine", machine->uid, machine->anim, {"", "_in", "_out"});
    }

    template <class Row>
    void checkFiles(const char* sheet, const std::filesystem::path& folder) {
        for (const Row* row : metaData_.all<Row>())
            if (!std::filesystem::exists(folder / row->value)) report(sheet, row->uid, "value", row->value + " isn't made yet");
    }

    void checkAnims(const std::string& sheet, const std::string& uid, const std::string& anim, std::initializer_list<const char*> phases) {
        for (const char* phase : phases)
            if (!metaData_.find<AnimsVO>(anim + phase)) report(sheet, uid, "anim", "there is no " + anim + phase + " in the sheet Anims");
    }

    // "img_burger_(c_salad)" is drawn with each ingredient that fills the component.
    void checkLayer(const std::string& sheet, const std::string& uid, const std::string& picture) {
        const std::size_t from = picture.find('('), to = picture.find(')');
        if (from == std::string::npos || to == std::string::npos) {
            if (!picture.empty() && !metaData_.find<AssetsVO>(picture)) report(sheet, uid, "", "there is no picture " + picture);
            return;
        }
        const std::string component = picture.substr(from + 1, to - from - 1);
        if (!metaData_.find<ComponentVO>(component)) report(sheet, uid, "", picture + " names no component");
        for (const IngredientVO* ingredient : metaData_.all<IngredientVO>())
            if (ingredient->component == component)
                checkLayer(sheet, uid, base::replaceFirst(picture, "(" + component + ")", ingredient->imagePostFix));
    }

    static std::set<std::string> placesIn(const std::string& text) {
        std::set<std::string> places;
        const std::vector<std::string> pieces = splitAtPlaces(text);
        for (std::size_t i = 1; i < pieces.size(); i += 2) places.insert(pieces[i]);
        return places;
    }

    // What one that is marked as "partly" doesn't have yet shows in English.
    void checkTranslation(const Patch& patch) {
        const base::Value& content = patch.json["content"];
        std::map<std::string, std::string> texts;
        for (const base::Value& row : content["objects"]["Strings"].items()) texts[row["uid"].text()] = row["value"].text();
        for (const auto& [uid, text] : texts)
            if (!metaData_.find<StringsVO>(uid)) report(patch.file, "Strings", uid, "", "there is no such text in English");
        for (const StringsVO* text : metaData_.all<StringsVO>()) {
            const std::string& translated = texts[text->uid];
            if (translated.empty() && content["partly"].truthy()) continue;
            if (translated.empty())
                report(patch.file, "Strings", text->uid, "", "not translated");
            else if (placesIn(translated) != placesIn(text->value))
                report(patch.file, "Strings", text->uid, "", "has other {*placeholders*} or |placeholders| than the English text");
        }
    }

    void checkMachines() {
        const auto gives = [this](const std::vector<std::string>& rewards) {
            for (const std::string& reward : rewards) given_.insert(ScalarUtil::splitScalarString(reward).uid);
        };
        for (const LandVO* land : metaData_.all<LandVO>()) gives(land->locationUnlockReward);
        for (const LevelsVO* level : metaData_.all<LevelsVO>()) gives(level->firstTimeReward);

        std::set<std::string> cooking;  // types
        for (const ProductVO* product : metaData_.all<ProductVO>())
            if (product->cookTime > 0) cooking.insert(metaData_.get<ComponentVO>(product->component).machine);
        for (const MachineVO* machine : metaData_.all<MachineVO>())
            if (machine->finishProductLocation.empty() && cooking.contains(machine->type))
                report("Machine", machine->uid, "finish_product_location", "is missing: nobody could take what it has cooked");
    }

    // What shows bears the name of its row or of a part of a drawing. An empty name points at nothing, and means it.
    void checkPointers(const std::set<std::string>& parts) {
        const auto isThere = [&](const std::string& name) {
            return name.empty() || parts.contains(name) || base::startsWith(name, "order_bubble_seat") ||
                   metaData_.find(base::replaceFirst(name, "_final_product_bubble", ""));
        };
        for (const TutorialStepVO* step : metaData_.all<TutorialStepVO>())
            for (const auto& [column, name] : {std::pair("highlight_object", step->highlightObject), {"click_object", step->clickObject}})
                if (!isThere(name)) report("TutorialStep", step->uid, column, "nothing that shows is called " + name);
    }

    void checkLevels() {
        std::set<std::string> ordered, cooked;
        for (const LandVO* land : metaData_.all<LandVO>()) {
            if (land->world.empty() && land->panels.size() != metaData_.all<LandVO>().front()->panels.size())
                report("Land", land->uid, "panels", "all lands need the same number of them");
            for (const std::string& uid : land->levels)
                if (const auto* level = metaData_.find<LevelsVO>(uid)) checkLevel(*land, *level, ordered, cooked);
        }
        const std::string burned = metaData_.getConstantsString("c_burned_product");
        for (const ProductVO* product : metaData_.all<ProductVO>()) {
            if (base::startsWith(burned, product->uid + "|")) continue;
            if (!cooked.contains(product->uid)) report("Product", product->uid, "", "can't be reached: it can be cooked in no level");
            if (product->defaultWait > 0 && !ordered.contains(product->uid))
                report("Product", product->uid, "", "can't be reached: no level orders it");
            if (ordered.contains(product->uid) && (product->defaultWait <= 0 || product->reward.empty()))
                report("Product", product->uid, product->reward.empty() ? "reward" : "default_wait", "is missing: levels order it");
        }
    }

    void checkLevel(const LandVO& land, const LevelsVO& level, std::set<std::string>& ordered, std::set<std::string>& cooked) {
        const auto wrong = [&](std::string_view column, const std::string& what) { report("Levels", level.uid, column, what); };
        const bool byGuests = level.limitType != "timer", byTime = base::contains(level.limitType, "timer");
        if (byGuests && level.limit <= 0) wrong("limit", "is missing: the level wouldn't end");
        if (byTime && level.time <= 0) wrong("time", "is missing: the level wouldn't end");
        if (level.limitType == "lose_limit" && level.limitMax <= 0) wrong("limit_max", "is missing: the level wouldn't end");
        if (!std::is_sorted(level.goal.begin(), level.goal.end()) || (level.world.empty() && level.goal.size() != 3))
            wrong("goal", "must be three rising numbers");
        if (level.customers.size() < static_cast<std::size_t>(level.openSeats))
            wrong("customers", "must be as many as there are seats, or one of them sits there twice");

        const Kitchen kitchen(metaData_, land, level, given_);
        for (const WeightedUid& order : level.orders) {
            for (const std::string& uid : uidsIn(order.uid)) {
                if (const std::string obstacle = kitchen.obstacle(uid); !obstacle.empty())
                    wrong("orders", uid + " can't be cooked there: " + obstacle);
                ordered.insert(uid);
                for (const std::string& product : metaData_.get<ProductAliasVO>(uid).productList) ordered.insert(product);
            }
        }
        for (const ProductVO* product : metaData_.all<ProductVO>())
            if (kitchen.obstacle(product->uid).empty()) cooked.insert(product->uid);
        const auto isCooked = [&](const WeightedUid& dish) { return kitchen.obstacle(dish.uid).empty(); };
        if (std::ranges::count(level.orders, "p_MYSTERY_DISH", &WeightedUid::uid) > 0)
            for (const WeightedUid& guest : level.customers)
                if (std::ranges::none_of(metaData_.get<CustomerVO>(guest.uid).secretPref, isCooked))
                    wrong("customers", guest.uid + " has no favourite that can be cooked there: no surprise would pay more");
        checkButtons(kitchen, level);
    }

    void checkButtons(const Kitchen& kitchen, const LevelsVO& level) {
        std::map<std::string, std::size_t> needed;  // by machine type
        for (const auto& [component, count] : kitchen.ingredients)
            needed[metaData_.get<ComponentVO>(component).machine] += static_cast<std::size_t>(count);
        for (const auto& [type, count] : needed)
            for (const MachineVO* machine : kitchen.machines(type))
                if (count > (machine->machineClass == "class_auto" ? 1 : machine->buttons.size()))
                    report("Levels", level.uid, "ingredients", "more of them go into " + machine->uid + " than it has buttons");
    }

    // The levels of each world follow each other without a gap, each in one land.
    void checkJourney() {
        std::map<std::string, std::map<int, std::string>> journeys;  // by world
        for (const LevelsVO* level : metaData_.all<LevelsVO>()) {
            const auto lands = std::ranges::count_if(metaData_.all<LandVO>(), [&](const auto* land) {
                return base::has(land->levels, level->uid) && land->world == level->world;
            });
            if (lands != 1) report("Levels", level->uid, "", lands == 0 ? "lies in no land of its world" : "lies in several lands");
            std::string& before = journeys[level->world][level->levelSeq];
            if (!before.empty()) report("Levels", level->uid, "level_seq", "is that of " + before);
            before = level->uid;
        }
        const LandVO* last = nullptr;
        for (const LandVO* land : metaData_.all<LandVO>())
            if (land->world.empty() && land->goal.empty())
                if (const LandVO* other = std::exchange(last, land))
                    report("Land", other->uid, "goal", "is missing: the journey would end here, and not in " + land->uid);
        for (const auto& [world, levels] : journeys)
            for (auto level = std::next(levels.begin()); level != levels.end(); ++level)
                if (level->first != std::prev(level)->first + 1)
                    report("Levels", level->second, "level_seq", "leaves a gap: nobody could come here");
    }

    // Machines stand a little before each other, and cover less than a fourth. Where one isn't needed stands its dressing.
    void checkRoom(const LandVO& land, const Art& art) {
        struct Place {
            const MachineVO& machine;
            stage::Rect area;
        };
        std::vector<Place> places;
        for (const std::string& type : land.equipTypes) {
            const auto machines = metaData_.all<MachineVO>();
            const auto first = std::ranges::find(machines, type, &MachineVO::type);  // better ones take its place
            if (first == machines.end()) continue;
            const MachineVO& machine = **first;
            stage::Rect area = art.areaOf(metaData_.get<AssetsVO>(machine.imagePath).value);
            area.x = machine.location.x, area.y = machine.location.y;
            places.push_back({machine, area});
        }
        const auto size = [](const stage::Rect& area) { return area.width * area.height; };
        for (auto one = places.begin(); one != places.end(); ++one)
            for (auto other = places.begin(); other != one; ++other)
                if (4 * size(one->area.common(other->area)) > std::min(size(one->area), size(other->area)))
                    report("Machine", one->machine.uid, "location", other->machine.uid + " stands there in " + land.uid);
    }

    void checkDots(const LandVO& land, stage::Clip& places) {
        if (land.levels.empty()) return;
        if (!places.gotoAndStop(land.dotLocationFramelabel))
            return report("Land", land.uid, "dot_location_framelabel", "map_dots.svg has no such frame");
        for (std::size_t dot = 1; dot <= land.levels.size(); ++dot)  // they count from 1
            if (!clips::FindChild::byName("dot_lvl" + std::to_string(dot), &places))
                report("Levels", land.levels[dot - 1], "", "has no place on the map: map_dots.svg lacks dot_lvl" + std::to_string(dot));
    }

    // A panel of the map shows the gate before its first dot.
    void checkGate(const char* sheet, const GateVO& gate, stage::Clip& places) {
        for (const LandVO* land : metaData_.all<LandVO>()) {
            const auto level = std::ranges::find(land->levels, gate.levelBlocked);
            if (level == land->levels.end() || !places.gotoAndStop(land->dotLocationFramelabel)) continue;
            const auto panelOf = [&places](std::ptrdiff_t dot) {
                const auto* const spot = clips::FindChild::byName("dot_lvl" + std::to_string(dot), &places);
                return spot ? spot->parent() : nullptr;
            };
            const std::ptrdiff_t before = level - land->levels.begin();  // dots count from 1
            if (before > 0 && panelOf(before) == panelOf(before + 1))
                report(sheet, gate.uid, "level_blocked",
                       gate.levelBlocked + " isn't the first one of its panel: nobody would see the gate");
        }
    }

    // The game asks for some files by itself: texts, those of phones and those of tests with some of the players.
    void checkIsListed(const Patch& patch) {
        const std::string name = std::filesystem::path(patch.file).stem().string();
        const auto& listed = names_["Patches.list"];
        const bool asked = name.starts_with("strings_") || name.starts_with("patch_") || name == "base_mobile";
        if (!listed.empty() && !asked && !listed.contains(name))
            faults.push_back(patch.file + ": the game doesn't read this file until \"list\" in the sheet Patches names it");
    }

    // Those that belong together, place by place.
    void checkLists() {
        const auto twists = [this](const char* sheet, const auto& rows) {
            for (const auto* row : rows)
                if (row->twistTrigger.size() != row->twistEffect.size())
                    report(sheet, row->uid, "twist_effect", "each trigger needs one effect");
        };
        twists("Levels", metaData_.all<LevelsVO>());
        twists("Machine", metaData_.all<MachineVO>());
        twists("Customer", metaData_.all<CustomerVO>());
        for (const LandVO* land : metaData_.all<LandVO>())
            if (!land->panelAnims.empty() && land->panelAnims.size() != land->panels.size())
                report("Land", land->uid, "panel_anims", "must be as many as there are panels");
        for (const IngredientVO* ingredient : metaData_.all<IngredientVO>()) checkPromise(*ingredient);
        for (const UpgradeSetVO* set : metaData_.all<UpgradeSetVO>()) {
            checkSteps(*set);
            checkUse(*set);
        }
        for (const InAppPurchaseVO* pack : metaData_.all<InAppPurchaseVO>()) checkNormalPrice(*pack);
        for (const MobileBundlesVO* bundle : metaData_.all<MobileBundlesVO>())
            if (bundle->reward.size() != bundle->rewardStrings.size() || bundle->reward.size() != bundle->images.size())
                report("MobileBundles", bundle->uid, "reward", "each needs one of \"reward_strings\" and one of \"images\"");
        for (const AnimsVO* anim : metaData_.all<AnimsVO>()) checkFrames(*anim);
        constexpr std::size_t finds = 5;
        for (const CollectionsVO* collection : metaData_.all<CollectionsVO>())
            if (std::set(collection->items.begin(), collection->items.end()).size() != finds || collection->items.size() != finds)
                report("Collections", collection->uid, "items", "must be five different finds");
        for (const GrindableGoalVO* goal : metaData_.all<GrindableGoalVO>())
            if (goal->goalType != "have_scalar" &&
                std::ranges::none_of(goal->goalParam, [](const std::string& each) { return each.starts_with("amount="); }))
                report("GrindableGoal", goal->uid, "goal_param", "has no amount: the goal would be reached at once");
        for (const StoryVO* step : metaData_.all<StoryVO>())
            if (step->event.empty() && !names_["Story.next_story"].contains(step->uid))
                report("Story", step->uid, "event", "is missing: nothing leads to this step");
    }

    // What the store says of a better ingredient is what it pays.
    void checkPromise(const IngredientVO& ingredient) {
        for (std::size_t step = 0;
             step < std::max(ingredient.bonusStats.size(), ingredient.rewardGroup.size() - !ingredient.rewardGroup.empty()); ++step) {
            const auto entry = [](const std::vector<std::string>& list, std::size_t at) {
                return ScalarUtil::splitScalarString(at < list.size() ? list[at] : "");
            };
            const Scalar promised = entry(ingredient.bonusStats, step), paid = entry(ingredient.rewardGroup, step + 1);
            const std::string value = promised.uid == "bonus_heart" ? "customer_heart" : "ps_softCash";
            if (promised.amount != paid.amount || value != paid.uid)
                report("Ingredient", ingredient.uid, "bonus_stat",
                       "step " + std::to_string(step + 1) + " isn't what \"reward_group\" pays");
        }
    }

    // Each step takes what the one before it gave, or nobody could buy it.
    void checkSteps(const UpgradeSetVO& set) {
        const UpgradeVO* before = nullptr;
        for (const std::string& uid : set.sets) {
            const auto* upgrade = metaData_.find<UpgradeVO>(uid);
            if (!upgrade || upgrade->baseItem.empty()) return;
            if (before && upgrade->baseItem != before->nextItem)
                report("Upgrade", uid, "base_item", "isn't the \"next_item\" of " + before->uid + ", which is bought before it");
            const double owned = set.type == "INGREDIENT" ? 0 : 1;
            if (!before && ScalarUtil::splitScalarString(upgrade->baseItem.front()).amount != owned)
                report("Upgrade", uid, "base_item", "must be " + base::numberToText(owned) + " of what the player has at first");
            before = upgrade;
        }
    }

    // Whoever pays for something better wants to cook with it, and not in a single level.
    void checkUse(const UpgradeSetVO& set) {
        const auto* const first = set.sets.empty() ? nullptr : metaData_.find<UpgradeVO>(set.sets.front());
        if (!first || first->nextItem.empty()) return;
        const std::string item = ScalarUtil::splitScalarString(first->nextItem.front()).uid;
        const std::string& machine = metaData_.get<MachineVO>(item).type;
        const auto isWorkedWith = [&](const std::string& ingredient) {
            return ingredient == item || (!machine.empty() && typeOf(ingredient) == machine);
        };
        const auto ingredients = metaData_.all<IngredientVO>();
        if (std::ranges::none_of(ingredients, [&](const auto* each) { return isWorkedWith(each->uid); })) return;  // a plate, for instance

        double from = 0;
        for (const std::string& cost : set.unlockCost)
            if (const Scalar needed = ScalarUtil::splitScalarString(cost); needed.uid == "highest_level") from = needed.amount;
        const auto count = std::ranges::count_if(metaData_.all<LevelsVO>(), [&](const LevelsVO* level) {
            return level->levelSeq >= from && std::ranges::any_of(level->ingredients, isWorkedWith, &WeightedUid::uid);
        });
        if (count < 2) report("UpgradeSet", set.uid, "unlock_cost", "fewer than two levels from then on need " + item);
    }
    const std::string& typeOf(const std::string& ingredient) const {
        return metaData_.get<ComponentVO>(metaData_.get<IngredientVO>(ingredient).component).machine;
    }

    // What is crossed out beside a bundle's price is no more than what the bank asks for its parts.
    void checkNormalPrice(const InAppPurchaseVO& bundle) {
        std::map<std::string, double> money;
        for (const std::string& text : metaData_.get<MobileBundlesVO>(bundle.currencyType).reward) {
            const Scalar part = ScalarUtil::splitScalarString(text);
            const auto& value = metaData_.get<PlayerScalarVO>(part.uid);
            const Scalar cost = ScalarUtil::splitScalarString(metaData_.get<PowerUpsVO>(part.uid).purchaseCost);
            if (packFor(part))
                money[part.uid] += part.amount;
            else if (!cost.uid.empty())
                money[cost.uid] += part.amount * cost.amount;
            else
                money[value.currency] += part.amount * value.cost;
        }
        double price = 0;
        for (const auto& [currency, amount] : money)
            if (const auto* const pack = packFor({amount, currency}))
                price += base::wholeNumber(pack->premiumPrice) * amount / pack->currencyAmount;
        if (!money.empty() && base::wholeNumber(bundle.normalPrice) > price)
            report("InAppPurchase", bundle.uid, "normal_price",
                   "the bank asks only " + base::numberToText(std::floor(price * 100) / 100) + " for what it holds");
    }
    // The smallest one that brings so much, else the largest.
    const InAppPurchaseVO* packFor(const Scalar& need) const {
        std::map<double, const InAppPurchaseVO*> packs;  // by what they bring
        for (const InAppPurchaseVO* pack : metaData_.all<InAppPurchaseVO>())
            if (pack->currencyType == need.uid) packs[pack->currencyAmount] = pack;
        if (packs.empty()) return nullptr;
        const auto enough = packs.lower_bound(need.amount);
        return enough == packs.end() ? packs.rbegin()->second : enough->second;
    }

    void checkFrames(const AnimsVO& anim) {
        const auto* sheet = metaData_.find<SheetsVO>(anim.sheet);
        for (const std::string& frames : anim.anims)
            for (const std::string& frame : base::split(frames, "|"))
                if (sheet && base::wholeNumber(frame) >= sheet->cols * sheet->rows)
                    report("Anims", anim.uid, "anims", "there is no frame " + frame + " in " + anim.sheet);
    }

    Quiet quiet_;
    MetaData metaData_{quiet_};
    std::vector<Patch> translations_;
    std::vector<Row> rows_;
    std::set<std::string> given_;                                                   // what lands and levels give
    std::map<std::string, std::map<std::string, std::string>> files_;               // by sheet and uid
    std::map<std::string, std::set<std::string>> columns_;                          // by sheet and uid, of all files together
    std::map<std::string, std::set<std::string, std::less<>>, std::less<>> names_;  // by what the choices of a rule call them
};

void addParts(const stage::Symbol& symbol, std::set<std::string>& parts) {
    for (const stage::Placement& part : symbol.placements) {
        parts.insert(part.name);
        if (const auto* const inner = std::get_if<stage::SymbolPart>(&part.content)) addParts(**inner, parts);
    }
}

}  // namespace

std::vector<std::string> checkContent(const std::vector<Patch>& patches, const Art& art) { return Checker(patches, art).faults; }

std::vector<std::string> splitAtPlaces(const std::string& text) {
    static const std::regex place(R"(\{\*\w+\*\}|\|[a-z_]+\|)");
    if (text.find_first_of("{|") == std::string::npos) return {text};  // most have none, and the search is slow
    return {std::sregex_token_iterator(text.begin(), text.end(), place, {-1, 0}), {}};
}

std::vector<Patch> readPatchFolder(const std::filesystem::path& folder) {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        if (entry.path().extension() == ".json") names.push_back(entry.path().filename().string());
    std::sort(names.begin(), names.end(), [](const std::string& a, const std::string& b) {
        const auto rank = [](const std::string& name) { return base::startsWith(name, "strings_") ? 0 : name == "base.json" ? 1 : 2; };
        return std::pair(rank(a), a) < std::pair(rank(b), b);
    });
    std::vector<Patch> patches;
    for (const std::string& name : names) patches.push_back(Patch::read((folder / name).string(), readFile(folder / name)));
    return patches;
}

Art readArt(const std::filesystem::path& folder) {
    Art art{.folder = folder};
    art.areaOf = [images = folder / "images", known = std::map<std::string, stage::Rect>()](const std::string& file) mutable {
        const auto [area, isNew] = known.try_emplace(file);
        if (isNew && std::filesystem::is_regular_file(images / file)) {
            const auto picture = stage::readImage(readFile(images / file), file);
            area->second = {0, 0, 1.0 * picture->width(), 1.0 * picture->height()};
        }
        return area->second;
    };
    if (!std::filesystem::exists(folder / "art")) return art;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder / "art")) {
        if (entry.path().extension() != ".art") continue;
        const auto library = stage::Library::read(readFile(entry.path()), entry.path().string());
        const std::vector<std::string> names = library->names();
        art.clips.insert(art.clips.end(), names.begin(), names.end());
        for (const std::string& name : names) addParts(*library->find(name), art.parts);
        if (auto places = library->instance("map_dot_templates")) art.mapPlaces = std::move(places);
    }
    return art;
}

}  // namespace content
