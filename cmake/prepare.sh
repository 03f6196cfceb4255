# Sourced by ./play and ./test: installs what packages.txt names and this machine lacks.
set -euo pipefail
cd "$(dirname "${BASH_SOURCE[0]}")/.."

missing=$(comm -23 <(sed "s/ *#.*//; /^$/d" packages.txt | sort -u) \
    <(dpkg-query -Wf '${db:Status-Abbrev}${Package}\n' | sed -n 's/^ii *//p' | sort -u))
if [ -n "$missing" ]; then
    echo "Installing: $(echo $missing)"
    mkdir -p build
    root=$([ "$(id -u)" = 0 ] || echo sudo)
    install() {
        $root env DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends \
            -o DPkg::Lock::Timeout=600 $missing >build/install.log 2>&1
    }
    install || { $root apt-get update >/dev/null && install; } || { tail -20 build/install.log; exit 1; }
fi

# build PRESET [target…]: configures when needed, builds, and shows the compiler's words only when something failed. A second
# one waits for the first: side by side, or after one that broke off, CMake would note half of what the compiler can do.
build() {
    local preset=$1 log="build/$1.log"
    shift
    mkdir -p build
    local lock
    exec {lock}>"build/$preset.lock"
    flock "$lock"
    # A tree that was copied or moved with its build folder would go on compiling the sources of the place it came from.
    local home
    home=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "build/$preset/CMakeCache.txt" 2>/dev/null) || true
    [ -f "build/$preset/build.ninja" ] && [ "$home" -ef . ] ||
        cmake --fresh --preset "$preset" >"$log" 2>&1 || { cat "$log"; return 1; }
    local failed=0 shown=
    if [ -t 1 ]; then  # the last line, again and again
        (while sleep 0.3; do printf '\r%.*s\e[K' "$(($(tput cols) - 1))" "$(tail -n 1 "$log")"; done) & shown=$!
    else
        echo "Building; build/$preset.log grows."
    fi
    cmake --build "build/$preset" ${JOBS:+-j "$JOBS"} ${@:+--target "$@"} >"$log" 2>&1 || failed=$?
    [ -z "$shown" ] || { kill "$shown"; wait "$shown" 2>/dev/null || true; printf '\r\e[K'; }
    [ "$failed" = 0 ] || {
        # What failed programs have said, without their command lines; and each error once, however many sources have met it.
        awk '/^FAILED: / { print $1, $2; getline; on = 1; next }
             /^(\[[0-9]+\/|ninja: build stopped)/ { on = 0 }
             /^(CMake Error|ninja: error)/ { on = 1 }
             / error: / { on = !seen[$0]++ }
             on' "$log" | cut -c1-400 | head -80
        return 1
    }
    exec {lock}>&-
}
