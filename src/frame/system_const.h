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

// Reserved: scripts and settings give these names no other meaning.
inline constexpr const char* KEY_ASSET_SIZE = "sys.total.asset.size";
inline constexpr const char* KEY_XML_LIST = "sys.xml.list";
inline constexpr const char* KEY_LOADED_XMLS = "sys.loaded.xmls";
inline constexpr const char* KEY_XML_ARRAY = "sys.xml.array";
inline constexpr const char* KEY_LOAD_LIST_RAW = "sys.load.list";
inline constexpr const char* KEY_LOAD_LIST = "sys.load.arr";
inline constexpr const char* KEY_SHOW_RESOURCE_LOADING = "sys.show.resource.loading";
inline constexpr const char* KEY_SHOW_LOAD_ATTEMPTS = "sys.show.load.attempts";
inline constexpr const char* KEY_SHOW_URL_REQUESTS = "sys.show.requests";
inline constexpr const char* KEY_NEXT_XML = "sys.next.xml";
inline constexpr const char* KEY_PARMS = "sys.parms";
inline constexpr const char* KEY_PRELOAD = "sys.preload";
inline constexpr const char* KEY_PRELOAD_COUNT = "sys.preload.count";
inline constexpr const char* KEY_SYSTEM_READY = "sys.ready";
inline constexpr const char* KEY_VERSION = "sys.version";
inline constexpr const char* KEY_SLICING = "sys.slicing";
inline constexpr const char* KEY_CONN_DIALOG_SHOWING = "sys.connecting.dialog.showing";
inline constexpr const char* KEY_END_OF_CONFIG = "sys.end.of.config";
inline constexpr const char* KEY_ASSETS_READY = "sys.assets.ready";
inline constexpr const char* KEY_CONFIG_READY = "sys.config.ready";
inline constexpr const char* KEY_XML_READY = "sys.xml.ready";
inline constexpr const char* KEY_ANIM_SCRIPT_FORMAT = "anim.script.format";
inline constexpr const char* KEY_ENABLE_LOG_POPUP = "sys.enable.log.popup";
inline constexpr const char* KEY_XML_FILE_COUNT = "sys.xml.file.count";
inline constexpr const char* KEY_SHELL_APP = "sys.shell.app";
inline constexpr const char* KEY_EXT_LIB = "ext.lib";
inline constexpr const char* KEY_CONNECTION_LOST = "connection.lost";
inline constexpr const char* KEY_LANGUAGE = "game.language";
inline constexpr const char* LOG_TAG_FATAL = "fatal";

}  // namespace frame::SystemConst
