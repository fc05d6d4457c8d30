# The maker's keys: the pair that signs programs, and what stands in the installation settings. What
# is installed takes only what comes with the same, so those of a release lie in a folder that
# outlives its build. Without one, the build draws its own, readable by their owner only.
set(KEYS "${CMAKE_BINARY_DIR}/keys" CACHE PATH "The folder of the maker's keys")
set(SIGNING_KEY "${KEYS}/signing.pem")
set(SIGNING_PUBLIC_KEY "${KEYS}/signing.pub.pem")

if(KEYS STREQUAL "${CMAKE_BINARY_DIR}/keys")
  execute_process(
    COMMAND bash "${CMAKE_SOURCE_DIR}/cmake/draw-keys.sh" "${KEYS}"
    COMMAND_ERROR_IS_FATAL ANY)
endif()
foreach(key signing.pem signing.pub.pem drives.key installation.secret)
  if(NOT EXISTS "${KEYS}/${key}")
    message(FATAL_ERROR "KEYS names a folder without ${key}: ${KEYS}")
  endif()
endforeach()
file(READ "${SIGNING_PUBLIC_KEY}" SIGNING_PUBLIC_KEY_TEXT)
