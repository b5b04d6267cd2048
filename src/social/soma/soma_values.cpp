/*
 * Translates between the SDK's typed JSON and the game's own values, and reads status and data out
 * of the SDK's answers. fromSDK and toSDK walk nested values and leave users and requests to their
 * own fromJSON and toJSON; readResult builds on fromSDK and readStatus.
 */
#include "social/soma/soma_values.h"

#include "social/soma/soma_request.h"
#include "social/soma/soma_user.h"

namespace social {
namespace {

using base::Value;

constexpr const char *mapType = "SOMADictionary", *listType = "SOMAArray", *accountType = "SOMAUserAccountInfo";

}  // namespace

Value fromSDK(const Value& value) {
    const std::string_view type = value["type"].textView();
    if (type == "SOMAUser") return SOMAUser::fromJSON(value);
    if (type == "SOMARequest") return SOMARequest::fromJSON(value);
    if (type == listType) {
        // {"type": "SOMAArray", "data": [1, 2]} becomes [1, 2].
        Value list = Value::list();
        for (const Value& item : value["data"].items()) list.push(fromSDK(item));
        return list;
    }
    // Values without a known type stay as they are, and nothing inside them is translated.
    if (type != mapType && type != accountType) return value;
    Value record = Value::record();
    for (const auto& [key, entry] : value.entries())
        if (key != "type") record.set(key, fromSDK(entry));
    return record;
}

Value toSDK(const Value& value) {
    if (const auto user = value.object<SOMAUser>()) return user->toJSON();
    if (const auto request = value.object<SOMARequest>()) return request->toJSON();
    if (value.isList()) {
        Value data = Value::list();
        for (const Value& item : value.items()) data.push(toSDK(item));
        return Value::record({{"type", listType}, {"data", data}});
    }
    if (!value.isRecord() || value.has("type")) return value;  // the latter is written in its words already
    Value record = Value::record({{"type", mapType}});
    for (const auto& [key, entry] : value.entries()) record.set(key, toSDK(entry));
    return record;
}

SOMAStatus readStatus(const Value& value, SOMASocialNetwork network) {
    const Value& code = value.isRecord() ? value[network.toNativeString()] : value;
    return code.isNumber() ? code.toInt() : SOMAStatus::NO_DATA_AVAILABLE;
}

SOMAStatus worstStatus(const Value& all) {
    // The first failure in the order of the entries wins, not the gravest; an empty answer counts
    // as SUCCESS.
    for (const auto& [network, code] : all.entries())
        if (code.isNumber() && code.toInt() != SOMAStatus::SUCCESS) return code.toInt();
    return SOMAStatus::SUCCESS;
}

SOMAResult readResult(const Value::List& results, SOMASocialNetwork network) {
    if (results.empty()) return {SOMAStatus::NO_DATA_AVAILABLE};
    const Value& first = results.front();
    // Two shapes arrive: a status followed by its data, or one record with status and data for
    // each network. Only in the second is the data picked by network.
    if (first["type"].textView() != "SOMAResult") return {readStatus(first, network), results.size() > 1 ? fromSDK(results[1]) : Value()};
    return {readStatus(first["status"], network), fromSDK(first["dictionary"])[network.toNativeString()]};
}

}  // namespace social
