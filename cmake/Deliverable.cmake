# How a library or program of the product is made.
#
# macOS keeps the names of two libraries apart, ELF merges them. So everything is compiled with
# hidden names, each library binds to its own copies, and only its C factories are exported
# (EXPORTED in Dev/Foun/export.h).

# Everything that stands in Dev. What it loads from elsewhere comes with it.
add_custom_target(product)

set(HIDDEN_NAMES -fvisibility=hidden -fvisibility-inlines-hidden)

# USES names what a target links, LOADS what it loads by name or starts at run time. Whoever uses a
# part gets both; whoever uses a deliverable gets what that loads.

# add_part(NAME SOURCES... [USES target...] [LOADS target...]): shared code, compiled once and linked
# into each deliverable that uses it. Without SOURCES all .cpp files of the folder.
function(add_part name)
  cmake_parse_arguments(PART "" "" "SOURCES;USES;LOADS" ${ARGN})
  if(NOT PART_SOURCES)
    file(GLOB PART_SOURCES CONFIGURE_DEPENDS *.cpp)
  endif()
  add_library(${name} STATIC ${PART_SOURCES})
  target_compile_options(${name} PRIVATE ${HIDDEN_NAMES})
  target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR})
  target_link_libraries(${name} PUBLIC mac ${PART_USES})
  if(PART_LOADS)
    add_dependencies(${name} ${PART_LOADS})
  endif()
endfunction()

# add_deliverable(NAME [PROGRAM] [LOAD_NAME name] [IN folder] [IDENTIFIER id]
#                 [SOURCES...] [USES...] [LOADS...])
#
# A library becomes lib<NAME>.dylib beside the others, with a link lib<LOAD_NAME>.dylib for those who
# load it by that name: a link, since two copies would be two libraries with two states. A program
# lies where IN says, below the folder of the libraries. Both carry the version stamp and a signature.
function(add_deliverable name)
  cmake_parse_arguments(D "PROGRAM" "LOAD_NAME;IN;IDENTIFIER" "SOURCES;USES;LOADS" ${ARGN})
  if(NOT D_SOURCES)
    file(GLOB D_SOURCES CONFIGURE_DEPENDS *.cpp)
  endif()
  if(NOT D_IDENTIFIER)
    set(D_IDENTIFIER com.orvenda.${name})
  endif()
  set(folder "${PRODUCT_LIBRARIES}")
  if(D_IN)
    set(folder "${PRODUCT_LIBRARIES}/${D_IN}")
  endif()

  if(D_PROGRAM)
    add_executable(${name} ${D_SOURCES})
    # What it may start, and the drivers that it may open.
    add_dependencies(${name} mac-program extensions)
    file(RELATIVE_PATH up "${folder}" "${PRODUCT_LIBRARIES}")
    set(runpath "$ORIGIN/${up}")
  else()
    add_library(${name} SHARED ${D_SOURCES})
    set(exports "${CMAKE_SOURCE_DIR}/cmake/exports.map")
    set_target_properties(${name} PROPERTIES PREFIX lib SUFFIX .dylib LINK_DEPENDS "${exports}")
    target_link_options(${name} PRIVATE -Wl,-Bsymbolic -Wl,--no-undefined "-Wl,--version-script=${exports}")
    set(runpath "$ORIGIN")
  endif()
  set_target_properties(${name} PROPERTIES
    LIBRARY_OUTPUT_DIRECTORY "${folder}" RUNTIME_OUTPUT_DIRECTORY "${folder}"
    BUILD_WITH_INSTALL_RPATH ON INSTALL_RPATH "${runpath}")
  target_sources(${name} PRIVATE ${CMAKE_SOURCE_DIR}/cmake/stamp.cpp)
  target_compile_definitions(${name} PRIVATE CODE_VERSION="${PROJECT_VERSION}")
  target_compile_options(${name} PRIVATE ${HIDDEN_NAMES})
  target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR})
  target_link_libraries(${name} PRIVATE mac ${D_USES})
  if(D_LOADS)
    add_dependencies(${name} ${D_LOADS})
  endif()

  string(FIND "${CMAKE_CURRENT_SOURCE_DIR}" "${CMAKE_SOURCE_DIR}/Dev/" place)
  if(place EQUAL 0)
    add_dependencies(product ${name})
  endif()

  if(D_LOAD_NAME)
    add_custom_command(TARGET ${name} POST_BUILD
      COMMAND ${CMAKE_COMMAND} -E create_symlink lib${name}.dylib lib${D_LOAD_NAME}.dylib
      WORKING_DIRECTORY "${folder}")
  endif()
  sign_target(${name} ${D_IDENTIFIER})
endfunction()

# Signs what a target has built, each time that it is linked, for the maker's team.
function(sign_target name identifier)
  add_dependencies(${name} mac-sign)
  add_custom_command(TARGET ${name} POST_BUILD
    COMMAND mac-sign "${SIGNING_KEY}" "$<TARGET_FILE:${name}>" ${identifier} VERBATIM)
endfunction()
