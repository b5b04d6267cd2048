#include "base/masked.h"

#include <algorithm>

#include "base/encoding.h"

namespace base {
namespace {

constexpr std::string_view secrets[] = {"receipt",
                                        "deviceToken",
                                        "redeemCode",
                                        "secret",
                                        "requestToken",
                                        "authKey",
                                        "somaAuthToken",
                                        "odin",
                                        "Open_UDID",
                                        "ios_vendor_id",
                                        "ios_advertising_id",
                                        "m_token",
                                        "device_id",
                                        "imei",
                                        "email",
                                        "mac",
                                        "rawMac",
                                        "IMEI",
                                        "openUdid",
                                        "IOSVendorId",
                                        "IOSAdId",
                                        "androidID",
                                        "deviceID",
                                        "encryptedIOSAdId",
                                        "encryptedIOSVendorId",
                                        "sdkKey",
                                        "appToken"};

base::Value hide(const base::Value& value) {
    if (value.isList()) {
        base::Value::List items;
        for (const base::Value& item : value.items()) items.push_back(hide(item));
        return items;
    }
    if (!value.isRecord()) return value;
    base::Value::Record entries;
    for (const auto& [key, entry] : value.entries())
        entries[key] = std::find(std::begin(secrets), std::end(secrets), key) == std::end(secrets) ? hide(entry) : base::Value("…");
    return entries;
}

}  // namespace

std::string masked(const base::Value& record) { return base::writeJson(hide(record)); }

}  // namespace base
