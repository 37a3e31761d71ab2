# The libraries that the engine stands on. `setup/setup` installs and builds them, and says where they are.

foreach(source QUICKJS MINIAUDIO GAMEPADS WEB_SHEETS WEB_MODULES SKIA)
  if(NOT IS_DIRECTORY "${${source}}")
    message(FATAL_ERROR "${source} isn't set to a folder. Call ./run or ./test, or pass what setup/setup prints.")
  endif()
endforeach()

find_package(PkgConfig REQUIRED)
find_package(ICU REQUIRED COMPONENTS uc i18n)
find_package(ZLIB REQUIRED)
find_package(Threads REQUIRED)
pkg_check_modules(FREETYPE REQUIRED IMPORTED_TARGET freetype2)
pkg_check_modules(LIBUV REQUIRED IMPORTED_TARGET libuv)
pkg_check_modules(MINIZIP REQUIRED IMPORTED_TARGET minizip)
pkg_check_modules(HUNSPELL REQUIRED IMPORTED_TARGET hunspell)
# Only their headers: they are loaded when somebody needs them.
pkg_check_modules(EVDEV REQUIRED libevdev)
pkg_check_modules(GIO REQUIRED gio-2.0)
pkg_check_modules(GSTREAMER REQUIRED gstreamer-app-1.0)
pkg_check_modules(ATK REQUIRED atk-bridge-2.0)
pkg_check_modules(CURL REQUIRED libcurl)
pkg_check_modules(OPENSSL REQUIRED IMPORTED_TARGET openssl)
pkg_check_modules(PNG REQUIRED IMPORTED_TARGET libpng)
pkg_check_modules(JPEG REQUIRED IMPORTED_TARGET libjpeg)
pkg_check_modules(WEBP REQUIRED IMPORTED_TARGET libwebp libwebpdemux libwebpmux)

include(cmake/late_libraries.cmake)
late_libraries(icui18n uv fontconfig expat mbedcrypto mbedtls mbedx509 http_parser minizip hunspell harfbuzz-subset jpeg webp
  webpdemux webpmux)
# Of these, only the folders of their headers are left.
foreach(library LIBUV MINIZIP HUNSPELL JPEG WEBP)
  set_property(TARGET PkgConfig::${library} PROPERTY INTERFACE_LINK_LIBRARIES late_libraries)
endforeach()

# Every file that includes Skia is compiled with these definitions, in debug builds too: without the first some classes
# have another size than in the library, without the second the pixel order differs.
add_library(skia INTERFACE)
target_include_directories(skia SYSTEM INTERFACE ${SKIA})
target_compile_definitions(skia INTERFACE SK_RELEASE SK_R32_SHIFT=16 SK_GANESH SK_GL)
foreach(archive skottie sksg skparagraph skshaper skunicode_icu skunicode_core skresources jsonreader skia skcms)
  target_link_libraries(skia INTERFACE ${SKIA}/out/rel/lib${archive}.a)
endforeach()
target_link_libraries(skia INTERFACE PkgConfig::FREETYPE harfbuzz ICU::uc
  PkgConfig::PNG PkgConfig::JPEG PkgConfig::WEBP ZLIB::ZLIB Threads::Threads ${CMAKE_DL_LIBS} late_libraries)

# Whoever gives the library to others gives them these notices, too.
set(notices ${CMAKE_BINARY_DIR}/third-party-notices.txt)
set(all "libfenlow.so has these in itself, unchanged or edited.\n")
foreach(part "QUICKJS QuickJS, the script engine" "SKIA Skia, which draws" "MINIAUDIO miniaudio, which plays sounds"
    "GAMEPADS The list of game controllers of the Simple DirectMedia Layer")
  string(REGEX MATCH "^([A-Z]+) (.*)" part "${part}")
  file(READ ${${CMAKE_MATCH_1}}/LICENSE notice)
  string(APPEND all "\n\n==== ${CMAKE_MATCH_2}\n\n${notice}")
endforeach()
file(WRITE ${notices} "${all}")
install(FILES ${notices} DESTINATION share/doc/fenlow)

# Flags for the engine's own code; third-party headers come in as system headers.
add_library(own_code INTERFACE)
target_include_directories(own_code INTERFACE ${PROJECT_SOURCE_DIR}/engine)
target_include_directories(own_code SYSTEM INTERFACE ${QUICKJS})
target_compile_options(own_code INTERFACE -Wall -Wextra -Werror -Wno-missing-field-initializers)
if(FENLOW_SANITIZE)
  # Skia's arrays gain a field under this sanitizer; the header keeps their size as in the library.
  target_compile_options(own_code INTERFACE -fsanitize=address,undefined -fno-omit-frame-pointer
    -include ${PROJECT_SOURCE_DIR}/setup/skia_without_asan.h)
  target_link_options(own_code INTERFACE -fsanitize=address,undefined)
endif()
