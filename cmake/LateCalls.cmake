# Libraries that only rare tasks need are not loaded with the program: each would make every start
# slower. Code uses them as ever; its first call loads them. tests/desktop/start_libraries_test.py tells when
# a program loads others than it must. This serves functions alone: whoever derives from a class of
# such a library, or reads its variables, needs it from the start.
enable_language(ASM)
set(late_libraries lept xlsxwriter zip pugixml tiff gif webp webpdemux jpeg deflate harfbuzz-subset
    sodium crypto Qt6PrintSupport Qt6Xml)

set(late_files)
foreach(library ${late_libraries})
  find_library(LATE_${library} ${library} REQUIRED)
  list(APPEND late_files ${LATE_${library}})
endforeach()
add_custom_command(OUTPUT ${CMAKE_BINARY_DIR}/late_calls.s
  COMMAND ${CMAKE_SOURCE_DIR}/cmake/late_calls.py ${CMAKE_BINARY_DIR}/late_calls.s ${late_files}
  DEPENDS ${CMAKE_SOURCE_DIR}/cmake/late_calls.py ${late_files} VERBATIM)
add_library(late-calls OBJECT ${CMAKE_BINARY_DIR}/late_calls.s)

# kelvo_load_late(<program>): its rare libraries, those of all its modules, are loaded when needed.
# Most names that are looked up at the start stand in these libraries: they are found sooner when
# those come first. A program has only those that it needs.
function(kelvo_load_late program)
  target_sources(${program} PRIVATE $<TARGET_OBJECTS:late-calls>)
  target_link_options(${program} BEFORE PRIVATE
    "SHELL:-Wl,--as-needed -lQt6Core -lQt6Gui -lstdc++ -l:libc.so.6 -licuuc")
endfunction()
