include(GoogleTest)

# `programs` builds what users and developers start; tests and benchmarks are left out.
add_custom_target(programs)
add_custom_target(benchmarks)

# In seconds. Sanitizers make everything several times as slow.
set(test_patience 120)
if(KELVO_SANITIZE)
  set(test_patience 600)
endif()

# kelvo_module(<folder> [USES <module>...] [LIBS <library>...] [PRIVATE_LIBS <library>...])
#
# Makes one static library of src/<folder>, one test program of tests/<folder>, and one program of
# each src/<folder>/<name>_main.cpp: pdf_probe_main.cpp becomes bin/pdf-probe.
#
# The module's headers are included as "<folder>/name.h" through an include root of its own, which
# only the modules that name it in USES get to see: a wrong include does not compile. Headers of
# PRIVATE_LIBS are seen by the module alone.
function(kelvo_module folder)
  cmake_parse_arguments(ARG "" "" "USES;LIBS;PRIVATE_LIBS" ${ARGN})
  string(REPLACE "/" "_" name ${folder})
  string(REPLACE "/" "_" uses "${ARG_USES}")
  foreach(used ${uses})
    if(NOT TARGET ${used})
      message(FATAL_ERROR "${folder} uses ${used}, which does not exist or stands above it. "
                          "The order of the house is in src/CMakeLists.txt.")
    endif()
  endforeach()

  file(GLOB_RECURSE inside ${CMAKE_SOURCE_DIR}/src/${folder}/*/CMakeLists.txt)
  if(inside)
    message(FATAL_ERROR "${folder} is a module, so it cannot hold another: ${inside}")
  endif()

  set(root ${CMAKE_BINARY_DIR}/include/${name})
  get_filename_component(parent ${root}/${folder} DIRECTORY)
  file(MAKE_DIRECTORY ${parent})
  file(CREATE_LINK ${CMAKE_SOURCE_DIR}/src/${folder} ${root}/${folder} SYMBOLIC)

  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/${folder}/*.cpp)
  set(mains ${sources})
  list(FILTER mains INCLUDE REGEX "_main\\.cpp$")
  list(FILTER sources EXCLUDE REGEX "_main\\.cpp$")
  if(sources)
    add_library(${name} STATIC ${sources})
    kelvo_precompile(${name})
    set(scope PUBLIC)
    target_link_libraries(${name} PRIVATE ${ARG_PRIVATE_LIBS})
  else()
    add_library(${name} INTERFACE)
    set(scope INTERFACE)
  endif()
  target_include_directories(${name} ${scope} ${root})
  target_link_libraries(${name} ${scope} ${uses} ${ARG_LIBS})

  foreach(main ${mains})
    get_filename_component(program ${main} NAME)
    string(REGEX REPLACE "_main\\.cpp$" "" program ${program})
    string(REPLACE "_" "-" program ${program})
    add_executable(${program} ${main})
    target_link_libraries(${program} PRIVATE ${name} ${ARG_PRIVATE_LIBS})
    add_dependencies(programs ${program})
  endforeach()

  file(GLOB_RECURSE tests CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${folder}/*.cpp)
  if(tests)
    add_executable(test-${name} ${tests})
    target_link_libraries(test-${name} PRIVATE ${name} ${ARG_PRIVATE_LIBS}
                          test-support GTest::gmock GTest::gtest_main)
    # What is tested is optimised as users get it; the tests themselves build in half the time.
    target_compile_options(test-${name} PRIVATE -O0 -fPIC)
    kelvo_precompile(test-${name} TEST)
    gtest_discover_tests(test-${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT ${test_patience}
                         TEST_PREFIX "${name}: " PROPERTIES TIMEOUT ${test_patience})
  endif()
endfunction()

# kelvo_folders(<folder>...)
# Adds those that exist of the current folder's subfolders. Their order is the order of the house.
function(kelvo_folders)
  foreach(folder ${ARGN})
    if(EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/${folder}/CMakeLists.txt)
      add_subdirectory(${folder})
    endif()
  endforeach()
endfunction()

# kelvo_benchmark(<name> USES <module>... [LIBS <library>...])
# Makes benchmarks/<name>.cpp the program bench-<name>, which `./bench <name>` runs.
function(kelvo_benchmark name)
  cmake_parse_arguments(ARG "" "" "USES;LIBS" ${ARGN})
  string(REPLACE "/" "_" uses "${ARG_USES}")
  add_executable(bench-${name} ${CMAKE_SOURCE_DIR}/benchmarks/${name}.cpp)
  target_link_libraries(bench-${name} PRIVATE figures test-support ${uses} ${ARG_LIBS})
  add_dependencies(benchmarks bench-${name})
endfunction()
