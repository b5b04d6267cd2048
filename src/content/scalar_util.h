#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "content/meta_data.h"

namespace commands {
class IPlayerDataPersistence;
}
namespace stage {
class DisplayObject;
}

namespace content {

// An amount of one of the player's values: "10*ps_softCash" in content.
struct Scalar {
    double amount = 0;
    std::string uid;
};

// Costs, rewards and requirements, and the player's values that they are about. Nearly everything that people can get, buy or
// reach in this game is written as one of three texts:
//
//   "10*ps_softCash"    a cost or a reward: ten coins
//   "3*highest_level"   a requirement: at least three
//   "5<ps_supplies"     a requirement whose amount is written first: the player has less than 5. Also = <= > >= !=
//
// A text without an amount stands for 0 of it. `persist` tells the server of a change at once; else it hears of it with the next
// command.
class ScalarUtil {
public:
    static constexpr const char *SCALAR_DELIMETER = "*", *SCALAR_DELIMETER_EQUAL = "=", *SCALAR_DELIMETER_LESSTHAN = "<",
                                *SCALAR_DELIMETER_LESSTHANEQUAL = "<=", *SCALAR_DELIMETER_GREATERTHAN = ">",
                                *SCALAR_DELIMETER_GREATERTHANEQUAL = ">=", *SCALAR_DELIMETER_NOTEQUAL = "!=";

    ScalarUtil(const MetaData& metaData, commands::IPlayerDataPersistence& values);

    // The player's values; 0 or "" when never set
    double getScalar(std::string_view uid) const;
    std::string getString(std::string_view uid) const;
    void setScalar(std::string_view uid, double value, bool persist = false);
    void setString(std::string_view uid, std::string_view text, bool persist = false);
    void setScalars(const std::vector<std::string>& uids, double value, bool persist = false);
    void addScalar(std::string_view uid, double amount, bool persist = false);
    void subtractScalar(std::string_view uid, double amount, bool persist = false) { addScalar(uid, -amount, persist); }
    void setTutScalar(std::string_view uid, double value) { setScalar(uid, value); }  // tutorials start and go on by these

    // Requirements and costs. All of a list must hold; an empty one does.
    bool hasScalar(std::string_view requirement) const;
    bool hasScalars(const std::vector<std::string>& requirements) const;
    // Takes all costs, or none of them and answers false.
    bool spendScalar(std::string_view cost, bool persist = false) { return spendScalars({std::string(cost)}, persist); }
    bool spendScalars(const std::vector<std::string>& costs, bool persist = false);
    // What the player lacks: "6*ps_softCash", or "" and nothing.
    std::string getScalarCostDifference(std::string_view cost) const;
    std::vector<std::string> getScalarsCostDifference(const std::vector<std::string>& costs) const;

    void rewardScalar(std::string_view reward, bool persist = false);
    void rewardScalars(const std::vector<std::string>& rewards, bool persist = false);
    // The amount of one value in a list, also in the reward groups that it names.
    double getScalarTotals(const std::vector<std::string>& list, std::string_view uid) const;

    // The row behind a value, "pu_magic_wand" or "1*pu_magic_wand"; null when it is no row of this type.
    template <class Row>
    const Row* checkScalarUIDType(std::string_view uid) const {
        return metaData_.find<Row>(uid);
    }
    template <class Row>
    const Row* checkScalarType(std::string_view text) const {
        return checkScalarUIDType<Row>(splitScalarString(text).uid);
    }
    // What a value looks like, and its name. "" where the content has none.
    std::string getImageForScalar(std::string_view uid) const;
    std::string getTitleForScalar(std::string_view uid, double amount = 0) const;
    std::string getUnitForScalar(std::string_view uid) const;  // in a sentence: a text or its key, for LocalizationUtils::amountOf

    // Buys an amount of one value with another. Ask hasScalar(cost) first: this takes what there is. The price flies up from
    // `source`.
    void purchaseScalar(std::string_view item, std::string_view cost, const stage::DisplayObject* source = nullptr, bool doLogging = true);

    // Both throw when there is more than one sign. An amount that can't be read is NaN: nobody has it, and nothing is free.
    static Scalar splitScalarString(std::string_view text, std::string_view sign = SCALAR_DELIMETER);
    static std::string buildScalarString(double amount, std::string_view uid);
    static bool isScalarOfUID(std::string_view text, std::string_view uid);  // also uids that contain this one
    static bool isScalarSoftCurrency(std::string_view text) { return isScalarOfUID(text, "ps_softCash"); }
    static bool isScalarHardCurrency(std::string_view text) { return isScalarOfUID(text, "ps_hardCash"); }

    // What a purchase asks of rooms that this one doesn't know; connected when the game is built. Without a display the price is
    // only taken.
    std::function<void(const std::string& uid, std::int32_t change, const stage::DisplayObject* source)> showChange;
    std::function<void(const Scalar& item, const Scalar& cost, bool doLogging)> tellPurchase;

private:
    double totals(const std::vector<std::string>& list, std::string_view uid, int depth) const;

    const MetaData& metaData_;
    commands::IPlayerDataPersistence& values_;
};

}  // namespace content
