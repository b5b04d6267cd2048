/*
 * Keeps what each social network tells of a person and answers questions about it. fromJSON stores
 * one record per network, the getters look up a field by the words of network and field, and the
 * free functions choose a name or a network from those answers. Photos are held apart, by the
 * network's number; readPhoto makes one from bytes, and toJSON does not write them.
 */
#include "social/soma/soma_user.h"

#include <algorithm>

#include "base/text.h"
#include "stage/library.h"

namespace social {
namespace {

std::string firstWordOfName(const SOMAUser& user) {
    const std::string name = getPreferredName(user);
    return name.substr(0, name.find(' '));
}

}  // namespace

std::shared_ptr<SOMAUser> SOMAUser::fromJSON(const base::Value& json) {
    const auto user = std::make_shared<SOMAUser>();
    user->gameAccountID = json["gameAccountID"].text();
    user->somaID = json["somaID"].text();
    // Whole records are kept, so fields the game has no name for go out again in toJSON.
    for (const char* const network : SOMASocialNetwork::names)
        if (json[network].isRecord()) user->fields_.set(network, json[network].copy());
    return user;
}

base::Value SOMAUser::toJSON() const {
    base::Value json = fields_.copy();
    std::int32_t networks = 0;
    // "sn" is worked out anew from the records there are: Facebook and the community give 1 | 8 =
    // 9.
    for (std::size_t bit = 0; bit < SOMASocialNetwork::names.size(); ++bit)
        if (fields_.has(SOMASocialNetwork::names[bit])) networks |= 1 << bit;
    return json.set("type", "SOMAUser").set("gameAccountID", gameAccountID).set("somaID", somaID).set("sn", networks);
}

std::string SOMAUser::getUserField(SOMASocialNetwork network, SOMAUserField field) const {
    const base::Value& value = fields_[network.toNativeString()][field.toNativeString()];
    // "installed" may be a true instead of a text; this turns it into the "true" that isPlaying
    // looks for.
    return value == true ? "true" : std::string(value.textView());
}

void SOMAUser::setUserField(SOMASocialNetwork network, SOMAUserField field, std::string_view text) {
    // Give one network only: for two the key would be both words joined, and fromJSON would not
    // pick that up.
    fields_.mutableEntries()[network.toNativeString()].set(field.toNativeString(), text);
}

std::string SOMAUser::getUserPictureURL(SOMASocialNetwork network) const {
    return std::string(fields_[network.toNativeString()]["picture"]["data"]["url"].textView());
}

bool SOMAUser::isPlaying() const { return base::lowerCase(getUserField(SOMASocialNetwork::FACEBOOK, SOMAUserField::INSTALLED)) == "true"; }

const stage::Picture& SOMAUser::getPhotoThumbnailBitmapData(SOMASocialNetwork network) const {
    static const stage::Picture none;
    const auto found = photos_.find(network.value);
    return found == photos_.end() ? none : found->second;
}

std::string getPreferredName(const SOMAUser& user) {
    const std::string first = user.getFirstName(SOMASocialNetwork::FACEBOOK), last = user.getLastName(SOMASocialNetwork::FACEBOOK);
    if (!first.empty() || !last.empty()) return first + (first.empty() || last.empty() ? "" : " ") + last;
    const std::string handle = user.getUserName(SOMASocialNetwork::COMMUNITY);
    return handle.empty() ? user.getUserName(SOMASocialNetwork::FACEBOOK) : handle;
}

SOMASocialNetwork getPreferredNetwork(const SOMAUser& user) {
    for (const SOMASocialNetwork network : {SOMASocialNetwork::FACEBOOK, SOMASocialNetwork::GOOGLEPLUS})
        if (!user.getID(network).empty()) return network;
    // Also the answer when no network has an id, so the id there may be empty.
    return SOMASocialNetwork::COMMUNITY;
}

void sortByName(SOMAUsers& users) {
    // Equal first words keep their order. Bytes are compared, so "Zoe" comes before "anna", and
    // people without a name come first.
    std::ranges::stable_sort(users, {}, [](const auto& user) { return firstWordOfName(*user); });
}

stage::Picture squareOf(stage::Picture photo) {
    const int size = std::min(photo.columns, photo.rows);
    // A photo of 100 by 60 becomes 60 by 60, starting 20 further right.
    photo.x += (photo.columns - size) / 2;
    photo.y += (photo.rows - size) / 2;
    photo.columns = photo.rows = size;
    return photo;
}

stage::Picture readPhoto(std::string_view bytes) {
    const auto photo = stage::readImage(bytes, "a friend's photo");
    const auto paper = std::make_shared<stage::Pixels>(photo->width(), photo->height(), 0xffffffff);
    std::uint32_t* const on = paper->data();
    for (int i = 0; i < photo->width() * photo->height(); ++i) {
        const std::uint32_t pixel = photo->data()[i], light = 255 - (pixel >> 24);
        // The pixel 0x80400000 has a light of 0x7f and becomes 0xffbf7f7f.
        on[i] = pixel + light * 0x01010101;  // its colours are as dim as it is transparent, so no byte overflows
    }
    paper->changed();
    return squareOf(stage::Picture::whole(paper));
}

}  // namespace social
