# Keys that the build draws once and keeps in its own folder, readable by their owner only:
# the pair that signs programs, and what stands in the installation settings.
set(KEYS "${CMAKE_BINARY_DIR}/keys")
set(SIGNING_KEY "${KEYS}/signing.pem")
set(SIGNING_PUBLIC_KEY "${KEYS}/signing.pub.pem")

execute_process(
  COMMAND bash "${CMAKE_SOURCE_DIR}/cmake/draw-keys.sh" "${KEYS}"
  COMMAND_ERROR_IS_FATAL ANY)
file(READ "${SIGNING_PUBLIC_KEY}" SIGNING_PUBLIC_KEY_TEXT)
