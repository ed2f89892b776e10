# One compiler for everybody: g++ 12 frees temporaries twice inside `co_await` expressions.
if(NOT CMAKE_CXX_COMPILER_ID STREQUAL "Clang")
  message(FATAL_ERROR "Build with clang 16, as the presets do: cmake --preset release")
endif()

set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS ON)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

# The standard library offers std::expected only to compilers that report finished concepts.
add_compile_options(
  $<$<COMPILE_LANGUAGE:CXX>:-std=c++2b>
  $<$<COMPILE_LANGUAGE:CXX>:-D__cpp_concepts=202002L>
  -Wno-builtin-macro-redefined -Wno-macro-redefined
  -Wall -Wextra -Wno-missing-field-initializers
  -Werror=return-type -Werror=unused-result -Werror=switch -Werror=uninitialized
  -fdiagnostics-color=always -pthread)
add_link_options(-fuse-ld=lld -Wl,--as-needed)

# Assertions stay on in what users run.
string(REPLACE "-DNDEBUG" "" CMAKE_CXX_FLAGS_RELEASE "${CMAKE_CXX_FLAGS_RELEASE}")
string(REPLACE "-O3" "-O2" CMAKE_CXX_FLAGS_RELEASE "${CMAKE_CXX_FLAGS_RELEASE}")

set(KELVO_SANITIZE "" CACHE STRING "Sanitizers, as clang's -fsanitize takes them")
if(KELVO_SANITIZE)
  add_compile_options(-fsanitize=${KELVO_SANITIZE} -fno-omit-frame-pointer -O1)
  add_link_options(-fsanitize=${KELVO_SANITIZE})
  add_compile_definitions(KELVO_SANITIZED)
endif()

option(KELVO_FUZZ "Build the fuzz targets with libFuzzer" OFF)
if(KELVO_FUZZ)
  add_compile_options(-fsanitize=fuzzer-no-link)
endif()

# Paths are taken relative to the source folder, so that clones and work trees serve each other.
find_program(CCACHE ccache)
if(CCACHE)
  set(launcher env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_PCH_EXTSUM=1
      CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
  set(CMAKE_CXX_COMPILER_LAUNCHER ${launcher})
  set(CMAKE_C_COMPILER_LAUNCHER ${launcher})
endif()
