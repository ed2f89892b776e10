# The standard headers that nearly every file needs, read once for a build folder: a file compiles in
# two thirds of the time. Nothing of our own is in there, so nothing has to be built anew when our
# headers change, and ccache serves all clones.
#
# kelvo_precompile(<target> [TEST])
set(precompiled_folder ${CMAKE_BINARY_DIR}/precompiled)
set(precompiled_flags ${CMAKE_CXX_FLAGS} -O2 -std=c++2b -D__cpp_concepts=202002L -DFMT_SHARED -pthread
    -Wno-builtin-macro-redefined -Wno-macro-redefined -w -Xclang -fno-pch-timestamp)
separate_arguments(precompiled_flags)

function(precompile name)
  set(header ${CMAKE_SOURCE_DIR}/cmake/${name}.h)
  set(result ${precompiled_folder}/${name}.pch)
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${header})
  file(SHA256 ${header} text)
  # ccache takes this for the content, which holds the folder's name.
  string(SHA256 sum "${text} ${precompiled_flags} ${ARGN} ${CMAKE_CXX_COMPILER_VERSION}")
  # Headers that a package update has changed make it useless.
  file(GLOB libraries /usr/include/c++/*/string /usr/include/fmt/core.h /usr/include/gtest/gtest.h)
  foreach(library ${libraries})
    file(TIMESTAMP ${library} time "%s")
    string(APPEND state "${library} ${time} ")
  endforeach()
  if(EXISTS ${result}.state)
    file(READ ${result}.state known)
  endif()
  if(NOT "${known}" STREQUAL "${sum} ${state}")
    file(MAKE_DIRECTORY ${precompiled_folder})
    execute_process(COMMAND ${CMAKE_CXX_COMPILER} ${precompiled_flags} ${ARGN} -x c++-header
                            ${header} -o ${result} COMMAND_ERROR_IS_FATAL ANY)
    file(WRITE ${result}.sum ${sum})
    file(WRITE ${result}.state "${sum} ${state}")
  endif()
endfunction()

# Other kinds of builds have other flags, which a precompiled header must share: they read the text.
if(CMAKE_BUILD_TYPE STREQUAL "Release" AND NOT KELVO_SANITIZE AND NOT KELVO_FUZZ)
  precompile(standard -fPIC)
  precompile(testing -fPIC -O0 -DGTEST_HAS_PTHREAD=1)
  set(precompiled_use -include-pch ${precompiled_folder}/NAME.pch)
else()
  set(precompiled_use -include ${CMAKE_SOURCE_DIR}/cmake/NAME.h)
endif()

function(kelvo_precompile target)
  set(name standard)
  if("TEST" IN_LIST ARGN)
    set(name testing)
  endif()
  string(REPLACE NAME ${name} use "${precompiled_use}")
  string(REPLACE ";" " " use "${use}")
  target_compile_options(${target} PRIVATE "$<$<COMPILE_LANGUAGE:CXX>:SHELL:${use}>")
endfunction()
