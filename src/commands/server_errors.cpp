#include "commands/server_errors.h"

#include "base/text.h"
#include "commands/server_reply.h"
#include "content/meta_data.h"

namespace commands {

bool ServerErrors::isVerdict(int status) { return status != notNow && status != loginMismatch; }

std::string ServerErrors::getErrorNameFromCode(int code) {
    constexpr int first = 6000;
    constexpr const char* names[] = {"REDEEM_CODE_DOES_NOT_EXIST",
                                     "REDEEM_CODE_GENERIC_FAILURE",
                                     "REDEEM_CODE_CREATE_CONDITION_NOT_MET",
                                     "REDEEM_CODE_CREATE_LIMIT_REACHED",
                                     "REDEEM_CODE_CLAIM_CONDITION_NOT_MET",
                                     "REDEEM_CODE_CLAIM_LIMIT_REACHED",
                                     "REDEEM_CODE_CLAIM_ALREADY",
                                     "REDEEM_CODE_CLAIM_OWN",
                                     "REDEEM_CODE_CLAIM_EXPIRED"};
    const bool known = code >= first && code < first + static_cast<int>(std::size(names));
    return known ? names[code - first] : "Undefined Error";
}

std::string ServerErrors::getErrorStringFromCode(const content::MetaData& metaData, int code) {
    return metaData.getStringValue("s_" + base::lowerCase(getErrorNameFromCode(code)));
}

}  // namespace commands
