# The libraries of the page, which tools/browser_libraries has compiled, and how its compiler is told to work with them.
execute_process(COMMAND ${CMAKE_SOURCE_DIR}/tools/browser_libraries OUTPUT_VARIABLE BROWSER_LIBRARIES OUTPUT_STRIP_TRAILING_WHITESPACE
                COMMAND_ERROR_IS_FATAL ANY)
file(CREATE_LINK ${BROWSER_LIBRARIES} ${CMAKE_BINARY_DIR}/libraries SYMBOLIC)  # the same place in each clone, for the compiler's cache
set(BROWSER_LIBRARIES ${CMAKE_BINARY_DIR}/libraries)
add_compile_options(-fwasm-exceptions -Wno-unknown-warning-option -Wno-mismatched-tags -include ${CMAKE_SOURCE_DIR}/browser/compiler.h)

add_library(libraries INTERFACE)
foreach(folder SDL2 freetype2 .)
  target_include_directories(libraries SYSTEM INTERFACE ${BROWSER_LIBRARIES}/include/${folder})
endforeach()
foreach(name SDL2_ttf SDL2_image harfbuzz freetype SDL2 png webp z icuuc digests fmt pugixml simdjson sqlite3 sndfile vorbis ogg)
  target_link_libraries(libraries INTERFACE ${BROWSER_LIBRARIES}/lib/lib${name}.a)
endforeach()
