# kelvo_module(<folder> [USES <module>...] [LIBS <library>...] [PRIVATE_LIBS <library>...])
#
# Makes one static library of src/<folder> and one test program of tests/<folder>.
# The module's headers are included as "<folder>/name.h" through an include root of its own, which
# only the modules that name it in USES get to see: a wrong include does not compile.
function(kelvo_module folder)
  cmake_parse_arguments(ARG "" "" "USES;LIBS;PRIVATE_LIBS" ${ARGN})
  string(REPLACE "/" "_" name ${folder})

  set(root ${CMAKE_BINARY_DIR}/include/${name})
  get_filename_component(parent ${root}/${folder} DIRECTORY)
  file(MAKE_DIRECTORY ${parent})
  file(CREATE_LINK ${CMAKE_SOURCE_DIR}/src/${folder} ${root}/${folder} SYMBOLIC)

  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/${folder}/*.cpp)
  list(FILTER sources EXCLUDE REGEX "_main\\.cpp$")
  if(sources)
    add_library(${name} STATIC ${sources})
    set(scope PUBLIC)
    target_link_libraries(${name} PRIVATE ${ARG_PRIVATE_LIBS})
  else()
    add_library(${name} INTERFACE)
    set(scope INTERFACE)
  endif()
  target_include_directories(${name} ${scope} ${root})
  string(REPLACE "/" "_" uses "${ARG_USES}")
  target_link_libraries(${name} ${scope} ${uses} ${ARG_LIBS})

  file(GLOB_RECURSE tests CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${folder}/*.cpp)
  if(tests)
    add_executable(test-${name} ${tests})
    target_link_libraries(test-${name} PRIVATE ${name} GTest::gmock GTest::gtest_main)
    target_compile_definitions(test-${name} PRIVATE TEST_FILES="${CMAKE_SOURCE_DIR}/tests/files")
    include(GoogleTest)
    gtest_discover_tests(test-${name} DISCOVERY_MODE PRE_TEST TEST_PREFIX "${name}: "
                         PROPERTIES TIMEOUT 120)
  endif()
endfunction()
