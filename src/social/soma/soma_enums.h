/*
 * Turns the SDK's numbers into its words, and for social networks its words into numbers. Two
 * templates hold the number, one for a single choice and one for a set of bits. Each kind derives
 * from one of them with itself as Kind and supplies names, where a word's place is its number or,
 * in a mask, its bit. An enumerator and its word must therefore keep the same place. The words
 * also serve as keys into JSON records, so changing one changes what is found there.
 */
#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

// What the social SDK lets one choose from. On the way there and back each is a number; its native strings are the SDK's own words,
// which also serve as keys.
namespace social {

// Counts from 0.
template <class Kind>
struct SOMAEnum {
    std::int32_t value = 0;

    // Being implicit, it lets a bare number or an enumerator stand for the kind. The range is not
    // checked, and the default is the first word: a status made without a value is SUCCESS.
    constexpr SOMAEnum(std::int32_t value = 0) : value(value) {}
    std::string toNativeString() const {  // "" for what the SDK has no word for
        // A negative number gives "" just as one past the last word does. A closing "MAX" counts
        // as a word: for SOMAReplyType 1 gives "DECLINE", 2 gives "MAX" and 3 gives "".
        return value >= 0 && static_cast<std::size_t>(value) < Kind::names.size() ? std::string(Kind::names[value]) : std::string();
    }
    friend constexpr bool operator==(const SOMAEnum&, const SOMAEnum&) = default;
};

// Each word is a bit, the first one 1.
template <class Kind>
struct SOMAMask {
    std::int32_t value = 0;

    constexpr SOMAMask(std::int32_t value = 0) : value(value) {}
    // True when at least one bit is shared, not only when all are: 1 contains 9 because of the 1.
    // A mask of 0 is contained in nothing, not even in itself.
    constexpr bool contains(SOMAMask other) const { return (value & other.value) != 0; }
    std::string toNativeString() const {  // "SN_FACEBOOK | SN_COMMUNITY"
        std::string text;
        // The shift binds before the &, so each place in names tests its own bit: 9 is 1 + 8,
        // places 0 and 3. Bits beyond the last word are left out, and 0 gives "". Only a single
        // bit gives a text that serves as a key.
        for (std::size_t bit = 0; bit < Kind::names.size(); ++bit)
            if (value & 1 << bit) text.append(text.empty() ? "" : " | ").append(Kind::names[bit]);
        return text;
    }
    friend constexpr bool operator==(const SOMAMask&, const SOMAMask&) = default;
};

// Where a network picks a record, as in SOMAUser::getUserField, it must be one bit and not a sum.
struct SOMASocialNetwork : SOMAMask<SOMASocialNetwork> {
    using SOMAMask::SOMAMask;
    enum : std::int32_t { FACEBOOK = 1, ADDRESSBOOK = 2, GAMECENTER = 4, COMMUNITY = 8, GOOGLEPLUS = 16, MAX = 32, ALL = 31 };
    static constexpr std::array names{"SN_FACEBOOK", "SN_ADDRESSBOOK", "SN_GAMECENTER", "SN_COMMUNITY", "SN_GOOGLEPLUS", "SN_MAX"};

    static constexpr std::int32_t mapNativeStringtoValue(std::string_view name) {  // with or without "SN_"; -1 when there is none
        // Both sides are compared without the prefix: "SN_GOOGLEPLUS" becomes "GOOGLEPLUS", is
        // found at place 4 and gives 1 << 4, which is 16.
        if (name.starts_with("SN_")) name.remove_prefix(3);
        for (std::size_t bit = 0; bit < names.size(); ++bit)
            if (name == std::string_view(names[bit]).substr(3)) return 1 << bit;
        // ALL has no place in names because it is several bits, so it is matched by hand. Check
        // for -1 before making a mask of the result: -1 has all its bits set and would contain
        // every network.
        return name == "ALL" ? ALL : -1;
    }
};

// These flags can be combined: 4 + 32 is written "LOGGED_IN_LOCAL_CACHED | APP_AUTHORIZED".
struct SOMASessionState : SOMAMask<SOMASessionState> {
    using SOMAMask::SOMAMask;
    enum : std::int32_t {
        SESSION_INCAPABLE = 1,
        NOT_LOGGED_IN = 2,
        LOGGED_IN_LOCAL_CACHED = 4,
        LOGGED_IN_SYSTEM_CACHED = 8,
        APP_NOT_AUTHORIZED = 16,
        APP_AUTHORIZED = 32
    };
    static constexpr std::array names{"SESSION_INCAPABLE",
                                      "NOT_LOGGED_IN",
                                      "LOGGED_IN_LOCAL_CACHED",
                                      "LOGGED_IN_SYSTEM_CACHED",
                                      "APP_NOT_AUTHORIZED",
                                      "APP_AUTHORIZED",
                                      "MAX"};
};

struct SOMAFriendFilter : SOMAMask<SOMAFriendFilter> {
    using SOMAMask::SOMAMask;
    enum : std::int32_t {
        // With no bit set, toNativeString gives "" and contains(NONE) is false for whatever
        // filter, so test for this one with ==.
        NONE = 0,  // everybody
        BY_PLATFORM = 1,
        BY_HAS_PLAYED_EVER = 2,
        BY_HAS_PLAYED_RECENTLY = 4,
        BY_IS_NEIGHBOR = 8,
        BY_PENDING_INVITED = 16,
        BY_NAME = 32,
        BY_PLAYER_HANDLE = 64,
        FOF_ID = 128,
        BY_MATCHED_PLAYERS = 256,
        BY_IS_RECOMMENDED = 512
    };
    static constexpr std::array names{"BY_PLATFORM",
                                      "BY_HAS_PLAYED_EVER",
                                      "BY_HAS_PLAYED_RECENTLY",
                                      "BY_IS_NEIGHBOR",
                                      "BY_PENDING_INVITED",
                                      "BY_NAME",
                                      "BY_PLAYER_HANDLE",
                                      "FOF_ID",
                                      "BY_MATCHED_PLAYERS",
                                      "BY_IS_RECOMMENDED",
                                      "MAX"};
};

struct SOMAUserField : SOMAEnum<SOMAUserField> {
    using SOMAEnum::SOMAEnum;
    enum : std::int32_t { USER_ID, FIRST_NAME, LAST_NAME, USER_NAME, INSTALLED, GENDER, PICTURE };
    // Keys inside a network's record of a user. USER_NAME is "name" there, not "user_name". There
    // is no closing "MAX", so 7 gives "".
    static constexpr std::array names{"user_id", "first_name", "last_name", "name", "installed", "gender", "picture"};
};

struct SOMAUserPhotoThumbnailSize : SOMAEnum<SOMAUserPhotoThumbnailSize> {
    using SOMAEnum::SOMAEnum;
    enum : std::int32_t { SMALL, NORMAL, LARGE, SQUARE };
    static constexpr std::array names{"SMALL", "NORMAL", "LARGE", "SQUARE", "MAX"};
};

// How it went. The SDK may say numbers that have no word here.
struct SOMAStatus : SOMAEnum<SOMAStatus> {
    using SOMAEnum::SOMAEnum;
    // readStatus takes these numbers from the SDK as they are, so the order is fixed: a status put
    // in the middle would rename all behind it.
    enum : std::int32_t {
        SUCCESS,
        GENERIC_ERROR,
        INVALID_ARGUMENT,
        INTERNAL_ERROR,
        OUT_OF_MEMORY,
        NO_DATA_AVAILABLE,
        NOT_FOUND,
        NOT_AUTHORIZED,
        OPERATION_NOT_SUPPORTED,
        NOT_IMPLEMENTED,
        USER_CANCELED,
        INVALID_STATE,
        READY_TO_DISPATCH,
        OPERATION_IN_PROGRESS,
        ID_MAPPING_CONFLICT_CASE_1,
        ID_MAPPING_CONFLICT_CASE_2,
        WAITING_FOR_ID_MAPPING_CONFLICT_RESOLUTION,
        PARTIAL_SUCCESS,
        NETWORK_ERROR,
        FAILED_PROFANITY_FILTER,
        RESULT_TRUNCATED,
        CACHE_NOT_FOUND,
        CACHE_STILL_VALID,
        USER_UNDERAGE,
        CONFIGURATION_ERROR,
        MAX_GIFTS_FOR_RECIPIENTS,
    };
    static constexpr std::array names{"SUCCESS",
                                      "GENERIC_ERROR",
                                      "INVALID_ARGUMENT",
                                      "INTERNAL_ERROR",
                                      "OUT_OF_MEMORY",
                                      "NO_DATA_AVAILABLE",
                                      "NOT_FOUND",
                                      "NOT_AUTHORIZED",
                                      "OPERATION_NOT_SUPPORTED",
                                      "NOT_IMPLEMENTED",
                                      "USER_CANCELED",
                                      "INVALID_STATE",
                                      "READY_TO_DISPATCH",
                                      "OPERATION_IN_PROGRESS",
                                      "ID_MAPPING_CONFLICT_CASE_1",
                                      "ID_MAPPING_CONFLICT_CASE_2",
                                      "WAITING_FOR_ID_MAPPING_CONFLICT_RESOLUTION",
                                      "PARTIAL_SUCCESS",
                                      "NETWORK_ERROR",
                                      "FAILED_PROFANITY_FILTER",
                                      "RESULT_TRUNCATED",
                                      "CACHE_NOT_FOUND",
                                      "CACHE_STILL_VALID",
                                      "USER_UNDERAGE",
                                      "CONFIGURATION_ERROR",
                                      "MAX_GIFTS_FOR_RECIPIENTS",
                                      "MAX"};

    // Strict: PARTIAL_SUCCESS, RESULT_TRUNCATED and CACHE_STILL_VALID are all false here.
    constexpr bool succeeded() const { return value == SUCCESS; }
    constexpr bool reachedSomebody() const { return value == SUCCESS || value == PARTIAL_SUCCESS; }  // the others have had enough
    // NOT_FOUND counts as well, so callers need not tell the two apart.
    constexpr bool isNoDataAvailable() const { return value == NO_DATA_AVAILABLE || value == NOT_FOUND; }
    constexpr bool isMappingConflict() const { return value == ID_MAPPING_CONFLICT_CASE_1 || value == ID_MAPPING_CONFLICT_CASE_2; }
    // As the first answer to a call: the real one is still to come.
    constexpr bool goesOn() const { return value == SUCCESS || value == READY_TO_DISPATCH || value == OPERATION_IN_PROGRESS; }
};

struct SOMARequestType : SOMAEnum<SOMARequestType> {
    using SOMAEnum::SOMAEnum;
    // SOMARequest::fromJSON takes these numbers straight from "requestType", so their order must
    // stay.
    enum : std::int32_t { INVITE, GIFT, STAFFING, MATERIALS, GENERIC };  // MATERIALS: please send me a gift
    static constexpr std::array names{"REQUEST_TYPE_INVITE",    "REQUEST_TYPE_GIFT",    "REQUEST_TYPE_STAFFING",
                                      "REQUEST_TYPE_MATERIALS", "REQUEST_TYPE_GENERIC", "REQUEST_TYPE_MAX"};
};

struct SOMAReplyType : SOMAEnum<SOMAReplyType> {
    using SOMAEnum::SOMAEnum;
    // ACCEPT is 0, so a reply made without a value accepts.
    enum : std::int32_t { ACCEPT, DECLINE };
    static constexpr std::array names{"ACCEPT", "DECLINE", "MAX"};
};

struct SOMAIDMappingConflictResolution : SOMAEnum<SOMAIDMappingConflictResolution> {
    using SOMAEnum::SOMAEnum;
    // CANCEL is 0 and thus what a resolution made without a value means.
    enum : std::int32_t { CANCEL, OVERWRITE };  // the game never overwrites anybody
    static constexpr std::array names{"CANCEL", "OVERWRITE"};
};

// What the community network counts of a player. With "_" and somebody's id behind it, the counts PER_USER.
struct SOMAUserAccountInfoType : SOMAEnum<SOMAUserAccountInfoType> {
    using SOMAEnum::SOMAEnum;
    enum : std::int32_t {
        SEND_GIFT_LIMIT,
        SENT_GIFT_COUNT_PER_USER,
        SENT_GIFT_EXPIRATION_PER_USER,
        ACCEPT_GIFT_LIMIT,
        ACCEPTED_GIFT_COUNT,
        ACCEPTED_GIFT_COUNT_EXPIRATION,
        // The whole account as JSON text. It must stay last: setUserAccountInfo refuses this
        // number and those above it.
        FULL_DATA
    };
    static constexpr std::array names{"sendGiftLimit",
                                      "sentGiftCountPerUser",
                                      "sentGiftExpirationPerUser",
                                      "acceptGiftLimit",
                                      "acceptedGiftCount",
                                      "acceptedGiftCountExpiration",
                                      "fullData",
                                      "max"};
};

// The parts of a story in the player's feed.
struct SOMAActivityKey : SOMAEnum<SOMAActivityKey> {
    using SOMAEnum::SOMAEnum;
    enum : std::int32_t {
        SUBJECT,
        BODY,
        LINK_URL,
        LINK_TITLE,
        LINK_BODY,
        IMAGE_URL,
        AUTHOR,
        NAME,
        ACTIONS,
        PROPERTIES,
        REF,
        POST_TYPE,
        OG_TYPE,
        OG_OBJECT_TYPE,
        OG_ACTION_TYPE
    };
    static constexpr std::array names{"SUBJECT", "BODY",           "LINK_URL",       "LINK_TITLE", "LINK_BODY", "IMAGE_URL",
                                      "AUTHOR",  "NAME",           "ACTIONS",        "PROPERTIES", "REF",       "POST_TYPE",
                                      "OG_TYPE", "OG_OBJECT_TYPE", "OG_ACTION_TYPE", "MAX"};
    // Hides the one in SOMAEnum, which is not virtual: through a reference to the base the prefix
    // is missing. 6 gives "ACTIVITY_KEY_AUTHOR"; a number without a word gives the prefix alone,
    // not "".
    std::string toNativeString() const { return "ACTIVITY_KEY_" + SOMAEnum::toNativeString(); }
};

}  // namespace social
