# The program of the page.
add_executable(page src/browser_main.cpp browser/compiler.cpp)
set_target_properties(page PROPERTIES OUTPUT_NAME game
                      RULE_LAUNCH_LINK "${CMAKE_COMMAND} -E env NODE_PATH=/usr/share/nodejs")  # where Debian keeps what its linker needs
target_link_libraries(page PRIVATE rooms)
target_link_options(page PRIVATE @${CMAKE_SOURCE_DIR}/browser/link.txt)
set_property(TARGET page APPEND PROPERTY LINK_DEPENDS ${CMAKE_SOURCE_DIR}/browser/link.txt)

# Unpacks pictures in a worker of the page. It comes with the package.
add_executable(unpack browser/unpack.cpp)
target_compile_options(unpack PRIVATE -O3 -finline-functions)  # the page's -Os has switched that off, and -O3 alone leaves it so
set_target_properties(unpack PROPERTIES SUFFIX .wasm)
target_link_libraries(unpack PRIVATE libraries ${BROWSER_LIBRARIES}/lib/libdav1d.a)
target_link_options(unpack PRIVATE -O2 --no-entry -sSTANDALONE_WASM -sALLOW_MEMORY_GROWTH -sINITIAL_MEMORY=4194304 -sTOTAL_STACK=1048576
                    -sEXPORTED_FUNCTIONS=_malloc,_free,_unpack)

# The package and the tools come from the desktop's build, which knows what has changed.
set(DESKTOP ${CMAKE_SOURCE_DIR}/build/play)
set(FROM_DESKTOP ${CMAKE_BINARY_DIR}/package.stamp ${CMAKE_BINARY_DIR}/sounds.stamp ${DESKTOP}/art ${DESKTOP}/site_maker)
add_custom_target(desktop BYPRODUCTS ${FROM_DESKTOP} COMMAND tools/build play page_package art site_maker
                  WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})

# What any web host can serve. The page's own files come together first, by their plain names.
set(SITE ${CMAKE_BINARY_DIR}/site)
set(PAGE ${CMAKE_BINARY_DIR}/page_files)
set(PAGE_FILES browser/index.html browser/words.js browser/deliveries.js browser/manifest.json browser/unpack.js)
# One script, whose name tells one version from all others.
set(SCRIPT browser/lzma.js browser/package.js browser/unpack.js browser/pictures.js browser/keep.js browser/start.js browser/hands.js)
set(IMAGES build/package/deploy_ipad1/images)
add_custom_command(OUTPUT ${SITE}/index.html
                   DEPENDS ${PAGE_FILES} ${SCRIPT} browser/worker.js browser/icon.svg browser/first_visit.txt page
                           ${CMAKE_BINARY_DIR}/unpack.wasm ${FROM_DESKTOP}
                   COMMAND ${CMAKE_COMMAND} -E rm -rf ${PAGE}
                   COMMAND ${CMAKE_COMMAND} -E make_directory ${PAGE}
                   COMMAND ${CMAKE_COMMAND} -E copy ${PAGE_FILES} ${CMAKE_BINARY_DIR}/game.js ${PAGE}
                   COMMAND ${CMAKE_COMMAND} -E copy_directory ${BROWSER_LIBRARIES}/licences ${PAGE}/licences
                   COMMAND ${CMAKE_COMMAND} -E cat ${SCRIPT} >${PAGE}/package.js
                   COMMAND ${CMAKE_COMMAND} -E cat browser/deliveries.js browser/worker.js >${PAGE}/worker.js
                   COMMAND cwebp -quiet -q 80 -resize 1280 0 ${IMAGES}/img_load_screen.png -o ${PAGE}/splash.webp
                   COMMAND cwebp -quiet -q 80 ${IMAGES}/img_frame.png -o ${PAGE}/boards.webp
                   COMMAND cwebp -quiet -q 80 ${IMAGES}/img_frame_carving.png -o ${PAGE}/carving.webp
                   COMMAND ${DESKTOP}/art --show browser/icon.svg icon ${PAGE}/icon.png
                   COMMAND cwebp -quiet -q 80 ${PAGE}/icon.png -o ${PAGE}/icon.webp
                   COMMAND ${CMAKE_COMMAND} -E copy ${CMAKE_BINARY_DIR}/unpack.wasm ${CMAKE_BINARY_DIR}/package
                   COMMAND ${CMAKE_COMMAND} -E copy ${CMAKE_BINARY_DIR}/game.js ${CMAKE_BINARY_DIR}/package/program.js
                   # The program shows the title, too. With the same bytes it takes the page's own file, whatever kind its name tells.
                   COMMAND ${CMAKE_COMMAND} -E copy ${PAGE}/splash.webp ${CMAKE_BINARY_DIR}/package/deploy_ipad1/images/img_load_screen.png
                   COMMAND ${DESKTOP}/site_maker ${CMAKE_BINARY_DIR}/game.wasm ${CMAKE_BINARY_DIR}/package ${PAGE} browser/first_visit.txt ${SITE}
                   COMMAND ${CMAKE_COMMAND} -E touch ${SITE}/index.html
                   WORKING_DIRECTORY ${CMAKE_SOURCE_DIR} COMMENT "Making the site")
add_custom_target(site ALL DEPENDS ${SITE}/index.html)
add_dependencies(site desktop unpack)
