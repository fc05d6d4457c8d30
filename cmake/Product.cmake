# The product as it is installed: one folder tree in the build folder, in which every library
# finds its neighbours, and every program lies three levels below them.
set(PRODUCT "${CMAKE_BINARY_DIR}/Library/Application Support/Orvenda/Orvenda Talveron")
set(PRODUCT_APPLICATION "${PRODUCT}/OrvendaTalveron.app")
set(PRODUCT_LIBRARIES "${PRODUCT_APPLICATION}/Contents/Service")
set(MAC_EXTENSIONS "${CMAKE_BINARY_DIR}/Extensions")
set(MAC_PROGRAMS "${CMAKE_BINARY_DIR}/mac-programs")
file(MAKE_DIRECTORY "${PRODUCT_LIBRARIES}" "${MAC_EXTENSIONS}" "${MAC_PROGRAMS}")
