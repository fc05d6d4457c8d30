# add_application(NAME BUNDLE IDENTIFIER true|false [SOURCES...] [USES...] [LOADS...]): a program in a
# bundle of its own, whose Info.plist names it and tells whether it works in the background only.
function(add_application NAME bundle IDENTIFIER BACKGROUND)
  configure_file("${CMAKE_SOURCE_DIR}/cmake/Info.plist.in" "${bundle}/Contents/Info.plist" @ONLY)
  file(RELATIVE_PATH folder "${PRODUCT_LIBRARIES}" "${bundle}/Contents/MacOS")
  add_deliverable(${NAME} PROGRAM IN "${folder}" IDENTIFIER ${IDENTIFIER} ${ARGN})
endfunction()
