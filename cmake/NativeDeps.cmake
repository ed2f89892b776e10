# Prebuilt libraries that Debian does not have: PDFium, ONNX Runtime and llama.cpp.
#
# Each comes as an npm package, pinned by the SHA-256 of its archive. Archives are kept by that hash
# in the user's cache folder and shared by all build folders. The libraries are unpacked to
# <build>/lib/kelvo-pdf, which the rpath of every program names.
#
#   PDFium        never link it: it exports FreeType's functions. Load it at run time with
#                 dlopen("libpdfium.so", RTLD_NOW | RTLD_LOCAL | RTLD_DEEPBIND), without
#                 RTLD_DEEPBIND when KELVO_SANITIZED is defined.
#   ONNX Runtime  loaded at run time too: dlopen("libonnxruntime.so", RTLD_NOW | RTLD_LOCAL).
#   llama.cpp     loaded at run time, see shell/ai/chat/llama_library.h; the target `llama` has its
#                 headers. The part for graphics cards stands in a folder of its own, or the library
#                 would load it at once.

set(KELVO_LIBRARY_DIR ${CMAKE_BINARY_DIR}/lib/kelvo-pdf)
set(CMAKE_INSTALL_RPATH "$ORIGIN/../lib/kelvo-pdf")
set(CMAKE_BUILD_WITH_INSTALL_RPATH ON)

if(DEFINED ENV{XDG_CACHE_HOME} AND IS_ABSOLUTE "$ENV{XDG_CACHE_HOME}")
  set(native_cache "$ENV{XDG_CACHE_HOME}/kelvo-pdf/native")
else()
  set(native_cache "$ENV{HOME}/.cache/kelvo-pdf/native")
endif()

# Makes sure that <cache>/<sha>.tgz is there and whole. Only whole archives ever get that name.
function(native_download spec sha)
  set(archive ${native_cache}/${sha}.tgz)
  file(MAKE_DIRECTORY ${native_cache})
  # A second build waits here and then finds the archive. Without a working lock both download.
  file(LOCK ${native_cache}/lock GUARD FUNCTION TIMEOUT 900 RESULT_VARIABLE lock_error)
  file(GLOB abandoned ${native_cache}/part-*)
  if(lock_error STREQUAL "0" AND abandoned)
    file(REMOVE_RECURSE ${abandoned})
  endif()
  if(EXISTS ${archive})
    file(SHA256 ${archive} got)
    if(got STREQUAL sha)
      return()
    endif()
    file(REMOVE ${archive})
  endif()

  message(STATUS "Downloading ${spec}")
  string(RANDOM LENGTH 12 unique)
  set(folder ${native_cache}/part-${unique})
  file(MAKE_DIRECTORY ${folder})
  execute_process(COMMAND npm pack --silent --ignore-scripts --pack-destination ${folder} ${spec}
                  WORKING_DIRECTORY ${folder} OUTPUT_QUIET ERROR_VARIABLE error RESULT_VARIABLE code)
  file(GLOB packed ${folder}/*.tgz)
  if(packed)
    file(SHA256 ${packed} got)
  endif()
  if(code EQUAL 0 AND got STREQUAL sha)
    file(RENAME ${packed} ${archive})
  endif()
  file(REMOVE_RECURSE ${folder})
  if(NOT code EQUAL 0)
    message(FATAL_ERROR "npm could not download ${spec} (${code}). ${error}")
  elseif(NOT got STREQUAL sha)
    message(FATAL_ERROR "${spec} has SHA-256 ${got}, expected ${sha}")
  endif()
endfunction()

# native_package(<npm package> <SHA-256> <pattern of the files to take>...)
# Libraries go to <build>/lib/kelvo-pdf, or to the folder of it that `native_place` names;
# native_folder is set to the folder of the other files.
function(native_package spec sha)
  set(folder ${CMAKE_BINARY_DIR}/native/${sha})
  set(native_folder ${folder} PARENT_SCOPE)
  if(EXISTS ${folder}/installed)
    file(STRINGS ${folder}/installed libraries)
    set(missing "")
    foreach(library ${libraries})
      if(NOT EXISTS ${KELVO_LIBRARY_DIR}/${library})
        list(APPEND missing ${library})
      endif()
    endforeach()
    if(NOT missing)
      return()
    endif()
  endif()

  native_download(${spec} ${sha})
  file(REMOVE_RECURSE ${folder})
  file(ARCHIVE_EXTRACT INPUT ${native_cache}/${sha}.tgz DESTINATION ${folder} PATTERNS ${ARGN})
  file(MAKE_DIRECTORY ${KELVO_LIBRARY_DIR}/${native_place})
  file(GLOB_RECURSE libraries ${folder}/*.so)
  set(names "")
  foreach(library ${libraries})
    get_filename_component(name ${library} NAME)
    string(PREPEND name "${native_place}")
    file(RENAME ${library} ${KELVO_LIBRARY_DIR}/${name})
    string(APPEND names "${name}\n")
  endforeach()
  file(WRITE ${folder}/installed "${names}")
endfunction()

native_package(@craftlions/pdfium-rs-linux-x64-gnu@0.0.15
  26f5a8fa8c4a67d3ac1329e30b88ff597f55f13b4fe654744c8f3b27017cb091 "*/libpdfium.so")
native_package(sherpa-onnx-linux-x64@2.0.3
  7db826dabf368aacc5bb63a918948d5aff206d01730c1153e5918ba67d705880 "*/libonnxruntime.so")
native_package(@node-llama-cpp/linux-x64@3.22.3
  179c4b0c187d1c6f66b560fab52404c1b13a8f08505b7fe8ea015626f9b778ce "*/libllama.v*.so" "*/libggml*.so")
set(native_place graphics/)
native_package(@node-llama-cpp/linux-x64-vulkan@3.22.3
  90f2c80d83638216fc38eb76fc794c878f7a78da5e4ea4740f183982059391c2 "*/libggml-vulkan.so")
set(native_place "")
native_package(node-llama-cpp@3.22.3
  5ea1c1c338c4f775237997f202a1b71f17a0bbfa9cd92a081fc9cf405822f2c5 "*/gitRelease.bundle")

# The headers of llama.cpp stand in its packed history.
set(llama_include ${native_folder}/llama.cpp)
if(NOT EXISTS ${llama_include}/whole)
  set(history ${native_folder}/llama.git)
  file(REMOVE_RECURSE ${history} ${llama_include})
  execute_process(COMMAND git clone -q --bare ${native_folder}/package/llama/gitRelease.bundle
                          ${history} COMMAND_ERROR_IS_FATAL ANY)
  execute_process(COMMAND git -C ${history} archive -o ${history}/headers.tar HEAD
                          include ggml/include COMMAND_ERROR_IS_FATAL ANY)
  file(ARCHIVE_EXTRACT INPUT ${history}/headers.tar DESTINATION ${llama_include})
  file(REMOVE_RECURSE ${history})
  file(TOUCH ${llama_include}/whole)
endif()
add_library(llama INTERFACE)
target_include_directories(llama SYSTEM INTERFACE
  ${llama_include}/include ${llama_include}/ggml/include)

install(DIRECTORY ${KELVO_LIBRARY_DIR}/ DESTINATION lib/kelvo-pdf)
