# What ./run, ./test and .ci/run share: packages and building.  It speaks on the standard
# error only, since the standard output of ./run belongs to the scene.

packages="g++ cmake ninja-build ccache lld zlib1g-dev libpng-dev libjpeg62-turbo-dev
  libocct-foundation-dev libocct-modeling-data-dev libgtest-dev
  libfreetype-dev libfontconfig-dev fonts-dejavu-core fonts-symbola"

# What only the tests need: an independent check for shapes and meshes, and exact numbers.
test_packages="libocct-modeling-algorithms-dev libgmp-dev"

# What only the benchmarks need beside that.
bench_packages="libbenchmark-dev libcgal-dev"

say() { printf '%s\n' "$*" >&2; }

# install PACKAGE...  Installs what is missing of the named Debian packages.
install() {
  local states missing=() name as_root=() log
  states=$(dpkg-query -W -f '${Package}:${db:Status-Status} ' "$@" 2>/dev/null)
  for name in "$@"; do
    [[ " $states" == *" $name:installed "* ]] || missing+=("$name")
  done
  [[ ${#missing[@]} == 0 ]] && return

  if ! command -v apt-get >/dev/null; then
    say "These packages are missing, and there is no apt-get to install them: ${missing[*]}"
    return 1
  fi
  if [[ $(id -u) != 0 ]]; then
    if ! command -v sudo >/dev/null || ! sudo true; then
      say "Some packages are missing, and only root can install them.  Type this, then call this"
      say "command again as yourself:"
      say "  su - -c 'apt-get update; apt-get install --no-install-recommends ${missing[*]}'"
      return 1
    fi
    as_root=(sudo)
  fi

  say "Installing ${missing[*]}"
  log=$(mktemp)
  if (
    # Another ./run may be installing, and apt-get itself waits only for other installations.
    flock --wait 60 8
    # A package list that could not be renewed may still do, so only the installation counts.
    "${as_root[@]}" apt-get update
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
      apt-get install -y --no-install-recommends -o DPkg::Lock::Timeout=60 "${missing[@]}"
  ) >"$log" 2>&1 </dev/null 8</var/lib/apt; then
    rm -f "$log"
  else
    tail -n 30 "$log" >&2
    say "The packages could not be installed (all messages: $log)."
    return 1
  fi
}

# own_build  Whether what was built before may be built again.  `sudo ./run` leaves files of root.
own_build() {
  local foreign
  foreign=$(find build -path 'build/*/found' -prune -o ! -type l ! -writable -print -quit \
    2>/dev/null)
  [[ -z $foreign ]] && return
  if [[ -O . ]]; then
    say "Another user built here, and $foreign can't be changed.  Type this as root, then try again:"
    say "  chown -R $(id -un) $(printf %q "$PWD/build")"
  else
    say "This checkout belongs to $(stat -c %U .), who alone can build here: make one of your own."
  fi
  return 1
}

# build PRESET TARGET...  Brings the targets up to date in build/PRESET.  Says nothing but
# warnings and errors; a terminal also sees how far it is.
build() {
  local preset=$1 folder=build/$1 line
  shift
  own_build && mkdir -p "$folder" || return 1
  (
    flock 9  # a second command in the same folder waits for its turn
    # A folder that was copied or moved still names the old place.
    if [[ ! -f $folder/build.ninja ]] ||
       ! grep -qxF "CMAKE_HOME_DIRECTORY:INTERNAL=$PWD" "$folder/CMakeCache.txt"; then
      say "Building for the first time: this takes some minutes."
      cmake --fresh --preset "$preset" >"$folder/configure.log" 2>&1 ||
        { cat "$folder/configure.log" >&2; exit 1; }
    fi
    cmake --build "$folder" --target "$@" 2>&1 </dev/null | while IFS= read -r line; do
      case $line in
        \[[0-9]*/[0-9]*\]*) [[ ! -t 2 ]] || printf '\rBuilding %s\e[K' "${line%%]*}]" >&2 ;;
        "ninja: no work to do."|"-- "*) ;;
        *) printf '%s\n' "$line" >&2 ;;
      esac
    done
    result=${PIPESTATUS[0]}
    [[ ! -t 2 ]] || printf '\r\e[K' >&2
    exit "$result"
  ) 9>"$folder/lock"
}
