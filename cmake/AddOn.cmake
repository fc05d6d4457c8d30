# add_addon(NAME [IN folder] [SOURCES...] [USES target...]): a module for the JavaScript runtime of the
# desktop application, NAME.node. It lies among the application's resources, or where IN says, below the
# folder of the libraries.
function(add_addon name)
  cmake_parse_arguments(A "" "IN" "SOURCES;USES" ${ARGN})
  if(NOT A_SOURCES)
    file(GLOB A_SOURCES CONFIGURE_DEPENDS *.cpp)
  endif()
  if(NOT A_IN)
    set(A_IN ../Resources)
  endif()
  cmake_path(SET folder NORMALIZE "${PRODUCT_LIBRARIES}/${A_IN}")
  file(RELATIVE_PATH up "${folder}" "${PRODUCT_LIBRARIES}")

  add_library(${name} MODULE ${A_SOURCES})
  set_target_properties(${name} PROPERTIES PREFIX "" SUFFIX .node LIBRARY_OUTPUT_DIRECTORY "${folder}"
    BUILD_WITH_INSTALL_RPATH ON INSTALL_RPATH "$ORIGIN/${up}")
  target_sources(${name} PRIVATE ${CMAKE_SOURCE_DIR}/cmake/stamp.cpp)
  target_compile_definitions(${name} PRIVATE CODE_VERSION="${PROJECT_VERSION}")
  target_compile_options(${name} PRIVATE ${HIDDEN_NAMES})
  target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR})
  set(exports "${CMAKE_SOURCE_DIR}/cmake/exports.map")
  set_target_properties(${name} PROPERTIES LINK_DEPENDS "${exports}")
  target_link_options(${name} PRIVATE -Wl,-Bsymbolic "-Wl,--version-script=${exports}")
  target_link_libraries(${name} PRIVATE mac node-api ${A_USES})
  add_dependencies(${name} node-headers mac-program)
  sign_target(${name} com.orvenda.${name})
endfunction()

# add_node_tests(NAME [LOADS target...]): each file *.test.js of the folder becomes a test.
function(add_node_tests name)
  cmake_parse_arguments(T "" "" "LOADS" ${ARGN})
  add_custom_target(test-${name} ALL)
  add_dependencies(test-${name} uibridge testmac ${T_LOADS})

  set(environment "TALVERON_BUILD=${CMAKE_BINARY_DIR}")
  if(CMAKE_CXX_FLAGS MATCHES "-fsanitize=thread")
    return()  # it finds races in the runtime itself, and the shell crashes under it
  elseif(CMAKE_CXX_FLAGS MATCHES "-fsanitize=address")
    # The runtime has no sanitizer, and loads libraries with one only if that is there before them.
    execute_process(COMMAND ${CMAKE_CXX_COMPILER} -print-file-name=libasan.so
      OUTPUT_VARIABLE sanitizer OUTPUT_STRIP_TRAILING_WHITESPACE)
    list(APPEND environment "LD_PRELOAD=${sanitizer}" "ASAN_OPTIONS=detect_leaks=0"
      "LD_LIBRARY_PATH=${PRODUCT_LIBRARIES}")
  endif()

  file(GLOB files CONFIGURE_DEPENDS *.test.js)
  foreach(file IN LISTS files)
    get_filename_component(case ${file} NAME_WE)
    add_test(NAME ${name}.${case} COMMAND node --expose-gc "${file}")
    set_tests_properties(${name}.${case} PROPERTIES TIMEOUT ${TEST_PATIENCE} ENVIRONMENT "${environment}")
  endforeach()
endfunction()
