# Sourced by ./play and ./test: installs what packages.txt names and this machine lacks.
set -euo pipefail
cd "$(dirname "${BASH_SOURCE[0]}")/.."

missing=$(comm -23 <(sort -u packages.txt) \
    <(dpkg-query -Wf '${db:Status-Abbrev}${Package}\n' | sed -n 's/^ii *//p' | sort -u))
if [ -n "$missing" ]; then
    echo "Installing: $(echo $missing)"
    root=$([ "$(id -u)" = 0 ] || echo sudo)
    install() {
        $root env DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends \
            -o DPkg::Lock::Timeout=600 $missing >/tmp/garden-install.log 2>&1
    }
    install || { $root apt-get update >/dev/null && install; } || { tail -20 /tmp/garden-install.log; exit 1; }
fi

# build PRESET [target…]: configures when needed, builds, and shows the compiler's words only when something failed.
build() {
    local preset=$1 log="build/$1.log"
    shift
    mkdir -p build
    [ -f "build/$preset/build.ninja" ] || cmake --preset "$preset" >"$log" 2>&1 || { cat "$log"; return 1; }
    cmake --build "build/$preset" ${JOBS:+-j "$JOBS"} ${@:+--target "$@"} >"$log" 2>&1 || {
        grep -E -A12 'error:|FAILED|CMake Error|ld.lld:' "$log" | head -80
        return 1
    }
}
