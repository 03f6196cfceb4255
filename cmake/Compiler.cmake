# Flags, the linker and the precompiled header. Everything is compiled with the same flags, the precompiled header
# included, and no path in them depends on where the tree lies: so ccache serves one worktree with another's results.

set(CONFIG_FLAGS "-O1;-g1" CACHE STRING "Optimisation, debugging and sanitizer flags of this preset")
set(CMAKE_CXX_COMPILER_WORKS ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

file(RELATIVE_PATH up ${CMAKE_BINARY_DIR} ${CMAKE_SOURCE_DIR})
set(CMAKE_CXX_STANDARD_LIBRARIES -Wl,--no-whole-archive)  # the end of what use_compiler_settings begins
set(FLAGS ${CONFIG_FLAGS} -std=c++23 -Wall -Wextra -Wno-missing-field-initializers -Wno-missing-designated-field-initializers -Wno-deprecated-declarations
    -ffp-contract=off -fwrapv -pthread
    -Werror=unused-result -Werror=unused-value -Werror=return-type -Werror=dangling -Werror=deprecated-this-capture
    -ffile-prefix-map=${CMAKE_SOURCE_DIR}/= -ffile-prefix-map=${up}=
    -fdebug-compilation-dir=.)  # the debugger finds the sources when it is started in the source folder

set(CMAKE_CXX_ARCHIVE_CREATE "<CMAKE_AR> rcsT <TARGET> <OBJECTS>")  # thin archives: nothing is copied
set(CMAKE_CXX_ARCHIVE_FINISH "")

set(PCH_HEADERS algorithm array bit bitset charconv chrono cmath coroutine cstddef cstdint cstdio cstdlib cstring deque exception
    functional initializer_list iterator limits list map memory mutex new numeric optional random ranges set source_location
    span sstream stdexcept string string_view thread tuple type_traits typeindex typeinfo unordered_map unordered_set utility
    variant vector fmt/format.h glm/glm.hpp glm/gtc/quaternion.hpp gtest/gtest.h)
# Editors read it in place of the precompiled header (.clangd).
list(JOIN PCH_HEADERS ">\n#include <" included)
file(CONFIGURE OUTPUT system.h CONTENT "#include <${included}>\n")
list(TRANSFORM PCH_HEADERS PREPEND "-include;")

# The path is relative and its source a system file, so that it is the same in every worktree.
add_custom_command(OUTPUT system.pch DEPFILE system.pch.d COMMAND_EXPAND_LISTS VERBATIM
    COMMAND ${CMAKE_CXX_COMPILER_LAUNCHER} ${CMAKE_CXX_COMPILER} ${FLAGS} -fpch-instantiate-templates
            ${PCH_HEADERS} -MD -MF system.pch.d -x c++-header -c /usr/include/stdc-predef.h -o system.pch)
add_custom_target(pch DEPENDS system.pch)

function(use_compiler_settings target)
    target_compile_options(${target} PRIVATE ${FLAGS} -include-pch system.pch)
    # Whole archives: much is found by its mark or its registration and named by nobody.
    target_link_options(${target} PRIVATE ${CONFIG_FLAGS} -fuse-ld=lld -pthread -Wl,--whole-archive)
    add_dependencies(${target} pch)
endfunction()
