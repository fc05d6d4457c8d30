# add_extension(NAME PLIST file SOURCES...): a kernel extension, as the folder NAME.kext with its
# property list and its driver. Drivers are compiled against the kernel classes and the product data;
# their classes are found by name, so nothing is exported.
function(add_extension name)
  cmake_parse_arguments(E "" "PLIST" "SOURCES" ${ARGN})
  set(contents "${MAC_EXTENSIONS}/${name}.kext/Contents")

  add_library(${name} MODULE ${E_SOURCES} ${E_PLIST})
  set_target_properties(${name} PROPERTIES PREFIX "" SUFFIX "" SKIP_BUILD_RPATH ON
    LIBRARY_OUTPUT_DIRECTORY "${contents}/MacOS")
  target_compile_options(${name} PRIVATE ${HIDDEN_NAMES})
  target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR})
  target_link_options(${name} PRIVATE -Wl,-Bsymbolic)
  target_link_libraries(${name} PRIVATE mac)
  add_custom_command(TARGET ${name} POST_BUILD
    COMMAND ${CMAKE_COMMAND} -E copy "${E_PLIST}" "${contents}/Info.plist" VERBATIM)
endfunction()
