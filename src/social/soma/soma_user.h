#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "base/value.h"
#include "social/soma/soma_enums.h"
#include "stage/picture.h"

namespace social {

// Somebody in the social networks: a friend, the player, who sent a gift. A network tells of people what it likes; what it doesn't tell
// is "". The photo is there once the game has loaded it.
class SOMAUser : public base::Object {
public:
    static std::shared_ptr<SOMAUser> fromJSON(const base::Value& json);
    base::Value toJSON() const;

    std::string somaID, gameAccountID;  // in the SDK and on the game server; strangers have neither

    std::string getID(SOMASocialNetwork network) const { return getUserField(network, SOMAUserField::USER_ID); }
    std::string getFirstName(SOMASocialNetwork network) const { return getUserField(network, SOMAUserField::FIRST_NAME); }
    std::string getLastName(SOMASocialNetwork network) const { return getUserField(network, SOMAUserField::LAST_NAME); }
    std::string getUserName(SOMASocialNetwork network) const { return getUserField(network, SOMAUserField::USER_NAME); }
    std::string getUserField(SOMASocialNetwork network, SOMAUserField field) const;
    void setUserField(SOMASocialNetwork network, SOMAUserField field, std::string_view text);
    std::string getUserPictureURL(SOMASocialNetwork network) const;
    bool isPlaying() const;  // has the game, as Facebook knows

    const stage::Picture& getPhotoThumbnailBitmapData(SOMASocialNetwork network) const;
    void setPhotoThumbnailBitmapData(SOMASocialNetwork network, stage::Picture photo) { photos_[network.value] = std::move(photo); }

private:
    base::Value fields_ = base::Value::record();  // of each network, as it came
    std::map<std::int32_t, stage::Picture> photos_;
};

using SOMAUsers = std::vector<std::shared_ptr<SOMAUser>>;

// What people are called: first and last name on Facebook, else their handle in the game's own community, else whatever Facebook shows.
// "" when nobody knows.
std::string getPreferredName(const SOMAUser& user);
SOMASocialNetwork getPreferredNetwork(const SOMAUser& user);  // where somebody is best reached: the first that knows an id
// The friends' order: by the first word of these names.
void sortByName(SOMAUsers& users);

// The middle of a photo, so that one of any shape fills its frame without being bent.
stage::Picture squareOf(stage::Picture photo);
// Such a square, on white where the photo is transparent. Throws when the bytes are no picture.
stage::Picture readPhoto(std::string_view bytes);

}  // namespace social
