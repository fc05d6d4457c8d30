# add_tests(NAME [USES target...] [LOADS target...]): all .cpp files of the folder become one test
# program (cmake/Deliverable.cmake tells what USES and LOADS are). CTest runs each of its cases in a
# process of its own, so each may have a Mac of its own.
include(GoogleTest)

# Seconds. Only a standstill takes longer, with a sanitizer and on a busy machine, too.
set(TEST_PATIENCE 1800)

function(add_tests name)
  cmake_parse_arguments(T "" "" "USES;LOADS" ${ARGN})
  file(GLOB sources CONFIGURE_DEPENDS *.cpp)
  add_executable(test-${name} ${sources})
  # As deep below the libraries as the product's own programs.
  set_target_properties(test-${name} PROPERTIES
    RUNTIME_OUTPUT_DIRECTORY "${PRODUCT_LIBRARIES}/Tests/${name}/bin")
  target_include_directories(test-${name} PRIVATE ${CMAKE_SOURCE_DIR})
  target_link_libraries(test-${name} PRIVATE ${T_USES} mac GTest::gmock GTest::gtest_main)
  # What the code under test may start, the drivers that it may open, and where it logs.
  add_dependencies(test-${name} mac-program extensions Logger)
  if(T_LOADS)
    add_dependencies(test-${name} ${T_LOADS})
  endif()
  # Cases without a Mac of their own share one; the user's stays out of it.
  string(MD5 tree "${CMAKE_BINARY_DIR}")
  gtest_discover_tests(test-${name} TEST_PREFIX "${name}." DISCOVERY_MODE PRE_TEST
    DISCOVERY_TIMEOUT 60
    PROPERTIES TIMEOUT ${TEST_PATIENCE} ENVIRONMENT "MAC_MACHINE=/tmp/talveron-tests-${tree}")
endfunction()
