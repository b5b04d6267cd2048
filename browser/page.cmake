# The program of the page.
add_executable(page src/browser_main.cpp browser/compiler.cpp)
set_target_properties(page PROPERTIES OUTPUT_NAME game
                      RULE_LAUNCH_LINK "${CMAKE_COMMAND} -E env NODE_PATH=/usr/share/nodejs")  # where Debian keeps what its linker needs
target_link_libraries(page PRIVATE rooms)
target_link_options(page PRIVATE @${CMAKE_SOURCE_DIR}/browser/link.txt)
set_property(TARGET page APPEND PROPERTY LINK_DEPENDS ${CMAKE_SOURCE_DIR}/browser/link.txt)

# What any web host can serve.
set(SITE ${CMAKE_BINARY_DIR}/site)
set(IMAGES build/package/deploy_ipad1/images)
add_custom_target(site ALL DEPENDS page
                  COMMAND ${CMAKE_COMMAND} -E make_directory ${SITE}
                  COMMAND ${CMAKE_COMMAND} -E copy ${CMAKE_BINARY_DIR}/game.js ${CMAKE_BINARY_DIR}/game.wasm browser/index.html
                          browser/words.js browser/manifest.json ${SITE}
                  COMMAND ${CMAKE_COMMAND} -E cat browser/keep.js browser/start.js browser/hands.js >${SITE}/page.js
                  COMMAND cwebp -quiet -q 85 ${IMAGES}/img_load_screen.png -o ${SITE}/splash.webp
                  COMMAND cwebp -quiet -q 85 ${IMAGES}/img_frame.png -o ${SITE}/boards.webp
                  COMMAND cwebp -quiet -q 85 ${IMAGES}/img_frame_carving.png -o ${SITE}/carving.webp
                  COMMAND build/play/art --show browser/icon.svg icon ${SITE}/icon.png
                  COMMAND browser/package.py build/package ${SITE} browser/record.txt
                  WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
