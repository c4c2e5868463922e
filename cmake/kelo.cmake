find_package(Threads REQUIRED)

if(KELO_PHONE)
  # Nothing is tested there.
elseif(CMAKE_CXX_COMPILER_ID STREQUAL "Clang")
  # Debian builds GoogleTest for GCC's library of C++, and brings its sources for others.
  add_subdirectory(/usr/src/googletest ${CMAKE_BINARY_DIR}/googletest EXCLUDE_FROM_ALL SYSTEM)
  foreach(library gtest gtest_main gmock gmock_main)
    target_compile_options(${library} PRIVATE -w)
  endforeach()
else()
  find_package(GTest REQUIRED)
endif()
include(GoogleTest)

# One room of the library: its objects go into libkelo_fenx.so, and a static library of the same name serves
# its tests and the rooms above.
#   BELOW      the rooms it calls
#   LIBRARIES  outside libraries it calls
function(kelo_room name)
  cmake_parse_arguments(room "" "" "SOURCES;BELOW;LIBRARIES" ${ARGN})
  add_library(${name}_objects OBJECT ${room_SOURCES})
  target_include_directories(${name}_objects PUBLIC ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/include)
  target_link_libraries(${name}_objects PUBLIC ${room_LIBRARIES})
  add_library(${name} STATIC EXCLUDE_FROM_ALL $<TARGET_OBJECTS:${name}_objects>)
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/include)
  target_link_libraries(${name} PUBLIC ${room_BELOW} ${room_LIBRARIES})
  set_property(GLOBAL APPEND PROPERTY KELO_ROOM_OBJECTS $<TARGET_OBJECTS:${name}_objects>)
  set_property(GLOBAL APPEND PROPERTY KELO_ROOM_LIBRARIES ${room_LIBRARIES})
endfunction()

# For rooms that turn points: GCC 12 fuses their multiplications with additions, though it is told not to, and so would
# give the desktop other places than the phone.
function(kelo_without_fused_products room)
  if(CMAKE_SYSTEM_PROCESSOR STREQUAL "x86_64")
    target_compile_options(${room}_objects PRIVATE -mno-fma)
  endif()
endfunction()

# Text files that a room or a stand-in carries with it: FILE becomes the string literal of FILE.inc.
function(kelo_embed owner)
  foreach(file ${ARGN})
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${file})
    file(READ ${file} text)
    file(CONFIGURE OUTPUT ${file}.inc CONTENT "R\"embedded(@text@)embedded\"" @ONLY)
  endforeach()
  set(objects ${owner}_objects)
  if(NOT TARGET ${objects})
    set(objects ${owner})
  endif()
  target_include_directories(${objects} PRIVATE ${CMAKE_CURRENT_BINARY_DIR})
endfunction()

# What tests and benchmarks have beside their sources: OPENS names what they open at run time, WRAP functions whose calls
# come to them.
function(kelo_equip name opened defined wrapped)
  if(opened)
    add_dependencies(${name} ${opened})
  endif()
  target_compile_definitions(${name} PRIVATE ${defined})
  list(TRANSFORM wrapped PREPEND -Wl,--wrap=)
  target_link_options(${name} PRIVATE ${wrapped})
endfunction()

# A test program.
#   THREADS  run it under the thread sanitizer too
#   DESKTOP  leave it out of the arm64 run: it needs what only the host has
function(kelo_test name)
  cmake_parse_arguments(test "THREADS;DESKTOP" "" "SOURCES;LINK;OPENS;DEFINE;WRAP" ${ARGN})
  if(KELO_PHONE OR NOT BUILD_TESTING OR (test_DESKTOP AND CMAKE_CROSSCOMPILING))
    return()
  endif()
  set(label plain)
  if(test_THREADS)
    set(label threads)
    set_property(GLOBAL APPEND PROPERTY KELO_THREADED_TESTS ${name})
  endif()
  add_executable(${name} ${test_SOURCES})
  target_link_libraries(${name} PRIVATE ${test_LINK} testing GTest::gmock GTest::gtest_main)
  kelo_equip(${name} "${test_OPENS}" "${test_DEFINE}" "${test_WRAP}")
  # The sanitizers make dlopen ignore the run path, so the stand-ins are named here too.
  gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 PROPERTIES
    TIMEOUT 300 ENVIRONMENT "LD_LIBRARY_PATH=${CMAKE_LIBRARY_OUTPUT_DIRECTORY}" LABELS ${label})
endfunction()

# A benchmark program beside OpenCV and libyuv.
function(kelo_bench name)
  cmake_parse_arguments(bench "" "" "SOURCES;LINK;OPENS;DEFINE;WRAP" ${ARGN})
  if(NOT KELO_BENCHMARKS)
    return()
  endif()
  find_package(benchmark REQUIRED)
  find_package(OpenCV REQUIRED)
  add_executable(${name} ${bench_SOURCES})
  target_include_directories(${name} SYSTEM PRIVATE ${OpenCV_INCLUDE_DIRS})
  target_link_libraries(${name} PRIVATE ${bench_LINK} testing bench_main ${OpenCV_LIBS} yuv)
  kelo_equip(${name} "${bench_OPENS}" "${bench_DEFINE}" "${bench_WRAP}")
endfunction()

# A library that a phone brings along and this machine lacks, built under its real file name. For a phone, its own one is
# taken where it is there, and else this one is for linking only and lies apart.
function(kelo_standin name)
  cmake_parse_arguments(standin "" "" "SOURCES;LIBRARIES" ${ARGN})
  if(KELO_PHONE)
    set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/stubs)
    set(file ${KELO_PHONE_LIBRARIES}/lib${name}.so)
    if(KELO_PHONE_LIBRARIES AND EXISTS ${file})
      add_library(${name} SHARED IMPORTED GLOBAL)
      set_target_properties(${name} PROPERTIES IMPORTED_LOCATION ${file})
      return()
    endif()
  endif()
  add_library(${name} SHARED ${standin_SOURCES})
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/include)
  target_link_libraries(${name} PRIVATE ${standin_LIBRARIES})
  # Only its own names come out of it, not those of rooms that it links.
  target_link_options(${name} PRIVATE
    -Wl,--exclude-libs,ALL -Wl,--version-script=${PROJECT_SOURCE_DIR}/cmake/exports.map)
endfunction()
