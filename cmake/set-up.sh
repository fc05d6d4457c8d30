# What `start` and `test` do first: install what is missing, make /Volumes, configure and build.
# Sourced from the project's own folder.
set -eu

packages="g++ cmake ninja-build ccache pkg-config openssl libssl-dev libjsoncpp-dev libsqlite3-dev libgtest-dev libgmock-dev zip unzip fio"

as_root() {
  if [ "$(id -u)" = 0 ]; then "$@"; else sudo "$@"; fi
}

install_packages() {
  [ $# = 0 ] && return
  echo "Installing $*"
  as_root apt-get update -qq
  as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "$@" >/dev/null
}

install_missing() {
  local missing=""
  for package in $packages; do
    dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q "ok installed" || missing="$missing $package"
  done
  # A Node from elsewhere brings its own npm and excludes Debian's package, so the commands count.
  command -v node >/dev/null || missing="$missing nodejs"
  command -v npm >/dev/null || missing="$missing npm"
  install_packages $missing
}

make_volumes() {
  [ -d /Volumes ] || as_root mkdir -m 1777 /Volumes
  [ -w /Volumes ] || as_root chmod 1777 /Volumes
}

# build [PRESET] [TARGET...]
build() {
  local preset="${1:-normal}" folder=build
  shift || true
  [ "$preset" = normal ] || folder="build-$preset"
  if [ ! -f "$folder/build.ninja" ]; then
    echo "Building; the first time this takes some minutes"
    cmake --preset "$preset" >"/tmp/configure.$$" || { cat "/tmp/configure.$$"; return 1; }
    rm "/tmp/configure.$$"
  fi
  ninja -C "$folder" --quiet "$@"
}

install_missing
make_volumes
