#include "assets/font_container.h"

namespace assets {

void FontContainerBase::registFont(const std::string& family, std::initializer_list<const char*> authoredNames) {
    for (const char* const name : authoredNames) fontsMap_.insert_or_assign(name, family);
}

FontContainerEn::FontContainerEn() {
    registFont("Game Arial", {"Arial", "Arial Regular"});
    registFont("Game Hudson", {"Hudson", "Hudson Regular"});
    registFont("Game MyriadPro Black", {"Myriad Pro Black", "MyriadPro Black", "MyriadProBlack"});
    registFont("Game MyriadPro Black Cond", {"Myriad Pro Black Cond", "MyriadPro BlackCond", "MyriadPro Black Cond", "MyriadProBlackCond"});
    registFont("Game MyriadPro Bold", {"Myriad Pro", "MyriadPro", "Myriad Pro Bold", "MyriadPro Bold", "MyriadProBold",
                                       "MyriadProBold Bold", "Myraid Pro Bold", "MyraidPro Bold", "Myraid Pro", "MyraidPro"});
    registFont("Game MyriadPro BoldCond",
               {"Myriad Pro Cond", "MyriadPro Cond", "MyriadProCond", "Myriad Bold Condensed", "Myriad Pro Bold Condensed"});
    registFont("Game MyriadPro Regular", {"MyriadPro Regular", "Myriad Pro Regular", "MyriadProRegular"});
    registFont("Game MyriadPro Semibold", {"Myriad Pro Semibold", "MyriadPro Semibold", "MyriadProSemibold", "MyriadPro Semi Bold",
                                           "Myriad Pro Semi Bold", "Myriad Pro Light"});
    registFont("Game Flash Regular", {"Flash FS", "Flash FS Regular"});
}

}  // namespace assets
