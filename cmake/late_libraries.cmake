# Libraries that most programs never need cost each of them a part of its start, and memory. In their place, the engine is
# linked with a small stub for each function, which loads the library when it is called for the first time
# (foundation/late_libraries.cpp).

# late_libraries(NAME…): makes the target "late_libraries". Only what the program calls stays of it.
function(late_libraries)
  set(files "")
  # Sanitizers ask for more than functions, and the stubs are written for one kind of processor.
  if(FENLOW_SANITIZE OR NOT CMAKE_SYSTEM_PROCESSOR STREQUAL x86_64)
    add_library(late_libraries INTERFACE)
    target_link_libraries(late_libraries INTERFACE ${ARGN})
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/late_libraries/late_libraries.inc CONTENT "")
    return()
  endif()
  foreach(name ${ARGN})
    find_library(LATE_${name} ${name} REQUIRED)
    execute_process(COMMAND ${CMAKE_READELF} -dW ${LATE_${name}} OUTPUT_VARIABLE dynamic COMMAND_ERROR_IS_FATAL ANY)
    execute_process(COMMAND ${CMAKE_NM} -D --defined-only ${LATE_${name}} OUTPUT_VARIABLE symbols COMMAND_ERROR_IS_FATAL ANY)
    string(REGEX MATCH "soname: \\[([^]]+)" file "${dynamic}")
    set(file ${CMAKE_MATCH_1})
    string(REGEX MATCHALL " T [^_\n@][^\n@]*| T _Z[^\n@]*" functions "${symbols}")
    string(REPLACE " T " "late_function " functions "${functions}")
    string(REPLACE ";" "\n" functions "${functions}")
    set(stubs ${CMAKE_BINARY_DIR}/late_libraries/${name}.S)
    file(CONFIGURE OUTPUT ${stubs} CONTENT "#define LIBRARY \"${file}\"\n#include \"foundation/late_functions.inc\"\n${functions}\n")
    list(APPEND all_stubs ${stubs})
    string(APPEND files "{\"${name}\", \"${file}\"},\n")
  endforeach()
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/late_libraries/late_libraries.inc CONTENT "${files}")
  add_library(late_libraries STATIC ${all_stubs})
  target_include_directories(late_libraries PRIVATE ${PROJECT_SOURCE_DIR}/engine)
  target_link_options(late_libraries INTERFACE -Wl,--gc-sections)
endfunction()
