# Puts the texts of assets/texts into foundation, and checks the texts that the code names.
find_package(Python3 3.11 REQUIRED COMPONENTS Interpreter)

set(texts_script ${CMAKE_SOURCE_DIR}/assets/texts/texts.py)
file(GLOB texts CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/assets/texts/*.toml)
set(tables ${CMAKE_CURRENT_BINARY_DIR}/text_tables.cpp)
add_custom_command(OUTPUT ${tables}
  COMMAND ${Python3_EXECUTABLE} ${texts_script} table ${tables}
  DEPENDS ${texts} ${texts_script} COMMENT "Texts in seven languages" VERBATIM)
target_sources(foundation PRIVATE ${tables})

file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/*.cpp ${CMAKE_SOURCE_DIR}/src/*.h)
add_custom_command(OUTPUT ${CMAKE_BINARY_DIR}/texts-checked
  COMMAND ${Python3_EXECUTABLE} ${texts_script} check src
  COMMAND ${CMAKE_COMMAND} -E touch ${CMAKE_BINARY_DIR}/texts-checked
  WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}
  DEPENDS ${texts} ${texts_script} ${sources} COMMENT "Texts that the code names" VERBATIM)
add_custom_target(check-texts ALL DEPENDS ${CMAKE_BINARY_DIR}/texts-checked)
add_dependencies(programs check-texts)
