#pragma once
#include "localserver/commands.h"

// The social network of the world that the game is played in, and the store that its phones buy in. What plays them asks here, with
// commands like the game's own but without a key, so that a second phone sees the same accounts and requests:
//
//   network.login     account                              {user_id, proof, account: what a session's "uaiJsonString" holds}
//   network.join      account network player               0, or 14: the account belongs to another player of the game, or 15: this
//                                                          player has another account in that network
//   network.friends   account                              [{id, first_name, last_name, portrait, plays, level}, …]
//   network.requests  account                              [{requestID, sender, requestType, requestTypeSpecificID, …}, …]
//   network.reply     account requests accept              {complete: [ids of requests]}
//   network.guests    account                              [{id, first_name}, …]: who plays in a page, which knows no accounts,
//                                                          the player among them
//   store.sell        productId packageName                {orderId, productId, signedData, signature, packageName}
//
// A site does the rest for its players, with its key:
//
//   page.login        account                              {proof, energy}: with the proof the account plays, for a day; so much energy
//                                                          does a friend's gift bring
//   page.sell         player productId order seen          {payment_id}: the player has it, and his game hears of it
//   network.send      account recipients requestType item  {complete: [ids of recipients]}; `item`: a value, or a gate. A trial sends
//                     order isTrial                        nothing, and tells whom it would reach
//
// What comes again under the same order was done before. Where the world is played, all of them let everybody in as anybody, and nothing
// costs money: a server that is open to others does so only when it is told to.
namespace localserver {

// Devices give names like "0d1e2f3a-4b9c-4d2e-9f31-a2b3c4d6e8f0" to players of their own. All others are accounts of a network or a site.
bool isDevicesOwn(const std::string& player);
// The account of somebody whom his site names in another way, such as by an e-mail address.
std::string accountNamed(const std::string& name);

// Proofs: what a network says about whoever has logged in there, for the game server alone. Nobody else has the key. They hold for a day.
std::string signAccount(Records& records, const std::string& account, std::int64_t now);
bool isSigned(Records& records, const std::string& account, const std::string& proof, std::int64_t now);

std::string signOrder(Records& records, const std::string& order);  // of the store, which signs the text that tells what was bought

base::Value networkLogin(Asked& asked);
base::Value networkJoin(Asked& asked);
base::Value networkFriends(Asked& asked);
base::Value networkRequests(Asked& asked);
base::Value networkSend(Asked& asked);
base::Value networkReply(Asked& asked);
base::Value pageLogin(Asked& asked);
base::Value networkGuests(Asked& asked);
base::Value storeSell(Asked& asked);
base::Value pageSell(Asked& asked);

// By commands of the game
base::Value sendStaffingRequests(Asked& asked);
base::Value acceptStaffingRequest(Asked& asked);
base::Value ignoreStaffingRequest(Asked& asked);

}  // namespace localserver
