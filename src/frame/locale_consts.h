#pragma once
#include <string_view>

namespace frame {

// A language that the game knows. What players see prices in stands in "locale.json".
struct LocaleConsts {
    std::string_view code, name, currency = "USD";

    constexpr std::string_view shortCode() const { return code.substr(0, 2); }  // names the art that has words in it
    friend constexpr bool operator==(const LocaleConsts& a, const LocaleConsts& b) { return a.code == b.code; }
};

// Of several with the same language the first one stands for it.
inline constexpr LocaleConsts locales[] = {
    {"en_US", "English"},
    {"zh_TW", "中文(台灣)"},
    {"da_DK", "Dansk", "EUR"},
    {"nl_NL", "Nederlands", "EUR"},
    {"fr_FR", "Français", "EUR"},
    {"de_DE", "Deutsch", "EUR"},
    {"el_GR", "Ελληνικά", "EUR"},
    {"id_ID", "Bahasa Indonesia"},
    {"it_IT", "Italiano", "EUR"},
    {"ja_JP", "日本語"},
    {"ko_KR", "한국어"},
    {"ms_MY", "Bahasa Melayu"},
    {"nb_NO", "Norsk", "EUR"},
    {"pl_PL", "Polski", "EUR"},
    {"pt_BR", "Português (Brasil)"},
    {"pt_PT", "Português (Portugal)"},
    {"ru_RU", "Русский"},
    {"es_ES", "Español (España)", "EUR"},
    {"es_LA", "Español"},
    {"sv_SE", "Svenska", "EUR"},
    {"tr_TR", "Türkçe"},
    {"gi_GI", "gibberish"},  // for tests
};

}  // namespace frame
