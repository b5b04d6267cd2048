#pragma once
#include <string>
#include <string_view>

#include "outside/world.h"

// What a phone's networks and a page have in common: the people of "world.json", and the game server, which plays the networks' own.
namespace outside {

// Whose accounts are on this phone: the player's own, until somebody else has signed in to it.
base::Value owner(const World& world);

base::Value person(const World& world, const std::string& id);  // a friend, a stranger or the player; none for others

// The game server has their portraits. `server`: the address that takes its commands.
std::string portraitAddress(const std::string& server, const base::Value& person);

// The game server's answer to one of its "network." commands; a number is a status of the networks: there was none.
void askServer(World& world, const std::string& server, std::string_view command, base::Value arguments,
               base::Callback<void(const base::Value& answer)> answered);

}  // namespace outside
