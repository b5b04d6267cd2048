# The program of the page.
add_executable(page src/browser_main.cpp browser/compiler.cpp)
set_target_properties(page PROPERTIES OUTPUT_NAME game
                      RULE_LAUNCH_LINK "${CMAKE_COMMAND} -E env NODE_PATH=/usr/share/nodejs")  # where Debian keeps what its linker needs
target_link_libraries(page PRIVATE rooms)
target_link_options(page PRIVATE @${CMAKE_SOURCE_DIR}/browser/link.txt)
set_property(TARGET page APPEND PROPERTY LINK_DEPENDS ${CMAKE_SOURCE_DIR}/browser/link.txt)

set(PROGRAM ${CMAKE_BINARY_DIR}/game.wasm)
add_custom_command(OUTPUT ${PROGRAM}.br DEPENDS page COMMAND brotli -q 9 -f ${PROGRAM} COMMENT "Packing the program")

# Files and tools that the desktop's build makes. Its own ninja knows what has changed.
set(DESKTOP ${CMAKE_SOURCE_DIR}/build/play)
add_custom_target(desktop COMMAND tools/build play page_package site_maker WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}
                  BYPRODUCTS ${DESKTOP}/page_package.stamp ${DESKTOP}/page_sounds.stamp ${DESKTOP}/site_maker)

# What any web host can serve. First the page's own files, by their plain names.
set(SITE ${CMAKE_BINARY_DIR}/site)
set(PAGE ${CMAKE_BINARY_DIR}/page_files)
set(PACKAGE ${CMAKE_BINARY_DIR}/package)
set(PAGE_FILES browser/index.html browser/keep.js browser/manifest.json browser/worker.js)
set(PACKAGE_SCRIPT browser/deliveries.js browser/package.js)
add_custom_command(OUTPUT ${SITE}/index.html
                   DEPENDS ${PAGE_FILES} ${PACKAGE_SCRIPT} browser/first_visit.txt ${PROGRAM}.br ${DESKTOP}/page_package.stamp ${DESKTOP}/page_sounds.stamp
                           ${DESKTOP}/site_maker
                   COMMAND ${CMAKE_COMMAND} -E rm -rf ${PAGE}
                   COMMAND ${CMAKE_COMMAND} -E make_directory ${PAGE}
                   COMMAND ${CMAKE_COMMAND} -E copy ${PAGE_FILES} ${PROGRAM} ${PROGRAM}.br ${CMAKE_BINARY_DIR}/game.js ${PAGE}
                   COMMAND ${CMAKE_COMMAND} -E cat ${PACKAGE_SCRIPT} >${PAGE}/package.js
                   COMMAND cwebp -quiet -q 80 -resize 1280 0 build/package/deploy_ipad1/images/img_load_screen.png -o ${PAGE}/splash.webp
                   COMMAND ${CMAKE_COMMAND} -E copy build/package/deploy_ipad1/images/img_window_icon.png ${PAGE}/icon.png
                   COMMAND ${DESKTOP}/site_maker ${PACKAGE} ${PAGE} browser/first_visit.txt ${SITE}
                   COMMAND ${CMAKE_COMMAND} -E touch ${SITE}/index.html
                   WORKING_DIRECTORY ${CMAKE_SOURCE_DIR} COMMENT "Making the site")
add_custom_target(site ALL DEPENDS ${SITE}/index.html)
add_dependencies(site desktop)
