#pragma once

// Keys that the rooms of the frame share.
namespace frame::SystemConst {

// Settings of `config`
inline constexpr const char* KEY_SHOW_LOG_TIME = "sys.show.log.time";
inline constexpr const char* KEY_SHOW_LOG_LINE_NUMBERS = "sys.show.log.line.numbers";
inline constexpr const char* KEY_SHOW_LOG_IN_CONSOLE = "sys.show.log.in.console";
// In `gameState`: false while the game is in the background
inline constexpr const char* KEY_GAME_ACTIVE = "game.active";
// On the bus
inline constexpr const char* EVENT_REFRESH_NEEDED = "refresh.needed";  // this session can't go on
inline constexpr const char* EVENT_LOG_INFO = "log.info";              // its value becomes a line of the log
inline constexpr const char* EVENT_KEY_FULL_SCREEN = "full.screen";
inline constexpr const char* EVENT_GAME_DATA_CHANGE = "game.data.change";  // with a count: ask the server for news

}  // namespace frame::SystemConst
