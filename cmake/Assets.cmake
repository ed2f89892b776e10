# Compiles icons, font settings and themes of assets/ into framework, see docs/assets.md.
find_package(Python3 3.11 REQUIRED COMPONENTS Interpreter)

set(asset_folders icons fonts guides logo models samples themes)
set(embed ${CMAKE_SOURCE_DIR}/assets/embed.py)
set(asset_files)
foreach(folder ${asset_folders})
  file(GLOB_RECURSE found CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/assets/${folder}/*)
  list(APPEND asset_files ${found})
endforeach()
set(embedded ${CMAKE_CURRENT_BINARY_DIR}/embedded_assets.cpp)
add_custom_command(OUTPUT ${embedded}
  COMMAND ${Python3_EXECUTABLE} ${embed} ${embedded} ${asset_folders}
  DEPENDS ${asset_files} ${embed} COMMENT "Assets" VERBATIM)
target_sources(framework PRIVATE ${embedded})
