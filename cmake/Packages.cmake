# add_npm_packages(NAME [FILES file...]): the packages that the package.json of this folder names. They
# are fetched when the first target that depends on NAME is built: whoever builds none needs no npm.
# They lie in NAME_FOLDER; FILES are those in it that targets compile.
function(add_npm_packages name)
  cmake_parse_arguments(P "" "" "FILES" ${ARGN})
  set(folder "${CMAKE_CURRENT_BINARY_DIR}/${name}")
  set(packages package.json package-lock.json)
  list(TRANSFORM packages PREPEND "${CMAKE_CURRENT_SOURCE_DIR}/")
  list(TRANSFORM P_FILES PREPEND "${folder}/node_modules/")
  add_custom_command(OUTPUT "${folder}/installed" BYPRODUCTS ${P_FILES}
    COMMAND ${CMAKE_COMMAND} -E make_directory "${folder}"
    COMMAND ${CMAKE_COMMAND} -E copy ${packages} "${folder}"
    COMMAND npm ci --prefix "${folder}" --ignore-scripts --no-audit --no-fund --loglevel=error
    COMMAND ${CMAKE_COMMAND} -E touch "${folder}/installed"
    DEPENDS ${packages} COMMENT "Fetching ${name}" VERBATIM)
  add_custom_target(${name} DEPENDS "${folder}/installed")
  set(${name}_FOLDER "${folder}/node_modules" PARENT_SCOPE)
endfunction()
