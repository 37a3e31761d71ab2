# CMake's own way names what was read by its whole path, which the compiler's cache can't leave out: two checkouts would share
# nothing.
set(CMAKE_CXX_COMPILE_OPTIONS_USE_PCH -include-pch <PCH_FILE>)

# read_standard_headers_once(TARGET [HEADER…]): once for all files of the target, and not for each anew. That halves the
# time of a build. Files include what they use all the same.
function(read_standard_headers_once target)
  target_precompile_headers(${target} PRIVATE <algorithm> <array> <atomic> <bit> <charconv> <chrono> <cmath> <cstring> <deque>
    <filesystem> <fstream> <functional> <map> <memory> <mutex> <numbers> <optional> <ranges> <set> <span> <string>
    <string_view> <thread> <unordered_map> <unordered_set> <vector> ${ARGN})
  # The compiler's cache knows the contents of headers from each file's own list. What was read names the build folder: the
  # cache asks the file beside it whether two are the same, and gives none to another folder.
  set(read ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx)
  file(WRITE ${read}.pch.sum "${ARGN}")
  set_source_files_properties(${read}.cxx PROPERTIES COMPILE_DEFINITIONS BUILD_FOLDER="${CMAKE_BINARY_DIR}")
endfunction()
