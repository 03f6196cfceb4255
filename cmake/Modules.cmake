# add_module(USES engine/base … LIBRARIES SDL2 …)   in a folder's CMakeLists.txt
#   The folder's sources become a library, its *Test.cpp one test program, its *Benchmark.cpp one benchmark program.
#   USES names the folders whose headers it may include; LIBRARIES the system's, by pkg-config name or plain name.
#   TEST_USES names further folders for its tests. Headers named *TestTypes.h hold records that exist for a test.
#   TEST_PROCESSES 4   its tests take long, and run in so many processes side by side.
# add_feature()   the same for a folder in game/features, which may use all that lies below.
# add_spare()   the same for a folder spare/ in a module: parts of it that work, and that nothing uses yet. It may use what the
#   module above uses, whose tests also try it. No module includes it; the game links it, since templates name its classes.
#   USES names spare parts of other modules that it stands on.
# add_program(name USES …)   the folder's sources become a program that links those modules; in a folder that is a
#   module too, its Main.cpp alone.

find_package(PkgConfig REQUIRED)

function(target_of folder result)
    string(REPLACE "/" "_" target ${folder})
    set(${result} ${target} PARENT_SCOPE)
endfunction()

# Adds each folder below the given ones that has a CMakeLists.txt. Order does not matter.
function(add_folders)
    foreach(top ${ARGV})
        file(GLOB_RECURSE lists CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} ${top}/CMakeLists.txt)
        foreach(list ${lists})
            get_filename_component(folder ${list} DIRECTORY)
            add_subdirectory(${folder})
        endforeach()
    endforeach()
endfunction()

function(link_system_libraries target visibility)
    foreach(library ${ARGN})
        string(MAKE_C_IDENTIFIER "PC_${library}" found)
        pkg_check_modules(${found} QUIET IMPORTED_TARGET GLOBAL ${library})
        if(${found}_FOUND)
            target_link_libraries(${target} ${visibility} PkgConfig::${found})
        else()
            target_link_libraries(${target} ${visibility} ${library})
        endif()
    endforeach()
endfunction()

# The type tables of some headers: generated sources in a library NAME_types, and NAME_typed to link them with all that
# they need. Apart from the module's own library, whose sources do not wait for the generator.
function(add_type_tables name folder module headers uses)
    set(out ${CMAKE_CURRENT_BINARY_DIR}/${name}_types)
    list(LENGTH headers count)
    math(EXPR parts "1 + ${count} / 12")
    math(EXPR last "${parts} - 1")
    set(sources ${out}/index.cpp)
    foreach(i RANGE ${last})
        list(APPEND sources ${out}/${i}.cpp)
    endforeach()
    list(TRANSFORM headers REPLACE "^${CMAKE_SOURCE_DIR}/" "")
    list(JOIN uses "," joined)
    set(includes $<TARGET_PROPERTY:${module},INTERFACE_INCLUDE_DIRECTORIES>)
    add_custom_command(OUTPUT ${sources} DEPFILE ${out}.d COMMAND_EXPAND_LISTS VERBATIM
        DEPENDS types pch ${CMAKE_BINARY_DIR}/system.pch ${CMAKE_SOURCE_DIR}/engine/types/Marks.h
        COMMAND types --module ${folder} --root ${CMAKE_SOURCE_DIR} --out ${out} --parts ${parts} --depfile ${out}.d
                uses=${joined} ${headers}
                -- ${CMAKE_CXX_COMPILER} ${FLAGS} -include-pch ${CMAKE_BINARY_DIR}/system.pch
                "-I$<JOIN:${includes},;-I>")
    add_library(${name}_types STATIC EXCLUDE_FROM_ALL ${sources})
    use_compiler_settings(${name}_types)
    target_compile_options(${name}_types PRIVATE -fno-access-control)
    target_include_directories(${name}_types PRIVATE ${includes})

    add_library(${name}_typed INTERFACE)
    target_link_libraries(${name}_typed INTERFACE ${name}_types ${module} engine_types)
    foreach(use ${uses})
        target_of(${use} target)
        target_link_libraries(${name}_typed INTERFACE ${target}_typed)
    endforeach()
endfunction()

# Links a program with these modules and their type tables, which it reads before main.
function(link_modules program)
    set(declared "")
    set(loaded "")
    set(folders ${ARGN})
    list(REMOVE_DUPLICATES folders)
    foreach(folder ${folders})
        string(MAKE_C_IDENTIFIER ${folder} id)
        target_of(${folder} target)
        target_link_libraries(${program} PRIVATE ${target}_typed)
        string(APPEND declared "extern const Module module_${id};\n")
        string(APPEND loaded "static const bool ${id} = LoadTypes(types::module_${id});\n")
    endforeach()
    set(source ${CMAKE_CURRENT_BINARY_DIR}/${program}_loads.cpp)
    file(CONFIGURE OUTPUT ${source} @ONLY CONTENT
"#include \"engine/types/Type.h\"
namespace engine::types {
${declared}}
namespace engine {
${loaded}}
")
    target_sources(${program} PRIVATE ${source})
endfunction()

# A source includes its own header first, which shows that the header needs no other before it. A header without a source
# gets one here that does nothing else.
function(compile_alone module folder headers)
    set(sources "")
    foreach(header ${headers})
        get_filename_component(name ${header} NAME_WE)
        if(EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/${name}.cpp)
            continue()
        endif()
        set(source ${CMAKE_CURRENT_BINARY_DIR}/alone/${name}.cpp)
        file(CONFIGURE OUTPUT ${source} CONTENT "#include \"${folder}/${name}.h\"\n")
        list(APPEND sources ${source})
    endforeach()
    if(sources)
        add_library(${module}_headers OBJECT ${sources})
        use_compiler_settings(${module}_headers)
        target_include_directories(${module}_headers PRIVATE $<TARGET_PROPERTY:${module},INTERFACE_INCLUDE_DIRECTORIES>)
    endif()
endfunction()

# Tests named like their folder, and folder#1, folder#2 … where they are shared among several processes.
function(add_tests folder processes)
    if(NOT processes)
        set(processes 1)
    endif()
    math(EXPR last "${processes} - 1")
    foreach(i RANGE ${last})
        set(name ${folder})
        if(i GREATER 0)
            set(name "${folder}#${i}")
        endif()
        add_test(NAME "${name}" COMMAND ${ARGN} --gtest_brief=1 WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
        set_tests_properties("${name}" PROPERTIES TIMEOUT 1200 COST ${processes}  # the longest begin first
            ENVIRONMENT "GTEST_TOTAL_SHARDS=${processes};GTEST_SHARD_INDEX=${i}")
    endforeach()
endfunction()

function(add_module)
    cmake_parse_arguments(M "" "TEST_PROCESSES" "USES;LIBRARIES;TEST_USES" ${ARGN})
    file(RELATIVE_PATH folder ${CMAKE_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
    target_of(${folder} module)
    file(GLOB sources CONFIGURE_DEPENDS *.cpp)
    file(GLOB headers CONFIGURE_DEPENDS *.h)
    set(tests ${sources})
    set(benchmarks ${sources})
    list(FILTER tests INCLUDE REGEX "Test\\.cpp$")
    list(FILTER benchmarks INCLUDE REGEX "Benchmark\\.cpp$")
    list(FILTER sources EXCLUDE REGEX "(Test|Benchmark|Main)\\.cpp$")
    set(test_headers ${headers})
    list(FILTER test_headers INCLUDE REGEX "TestTypes\\.h$")  # records that exist for a test
    list(FILTER headers EXCLUDE REGEX "TestTypes\\.h$")

    set(used "")
    foreach(use ${M_USES})
        target_of(${use} target)
        list(APPEND used ${target})
    endforeach()

    if(sources)
        add_library(${module} STATIC ${sources} ${headers})
        use_compiler_settings(${module})
        set(visibility PUBLIC)
    else()
        add_library(${module} INTERFACE)
        set(visibility INTERFACE)
    endif()
    target_include_directories(${module} ${visibility} ${CMAKE_SOURCE_DIR})
    target_link_libraries(${module} ${visibility} ${used} fmt)
    link_system_libraries(${module} ${visibility} ${M_LIBRARIES})

    add_type_tables(${module} ${folder} ${module} "${headers}" "${M_USES}")
    compile_alone(${module} ${folder} "${headers}")

    if(EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/spare/CMakeLists.txt)
        list(APPEND M_TEST_USES ${folder}/spare)
    endif()
    if("game/feature/testing" IN_LIST M_TEST_USES)
        set(plays_whole_game ON)
    endif()
    if(tests AND plays_whole_game AND NOT test_headers)  # part of one program, see tools/tests
        add_library(${module}_test_sources OBJECT ${tests})
        use_compiler_settings(${module}_test_sources)
        target_include_directories(${module}_test_sources PRIVATE $<TARGET_PROPERTY:${module},INTERFACE_INCLUDE_DIRECTORIES>)
        set_property(GLOBAL APPEND PROPERTY GAME_TEST_FOLDERS ${folder})
        set_property(GLOBAL APPEND PROPERTY GAME_TEST_USES ${M_TEST_USES})
        add_custom_target(${module}_tests DEPENDS game_tests)
        add_tests(${folder} 1 game_tests --folder=${folder})
    elseif(tests)
        add_executable(${module}_tests ${tests})
        use_compiler_settings(${module}_tests)
        target_include_directories(${module}_tests PRIVATE ${CMAKE_SOURCE_DIR})
        if(test_headers)
            add_type_tables(${module}_test ${folder}_test ${module} "${test_headers}" "${folder}")
            link_modules(${module}_tests ${folder}_test ${M_TEST_USES})
        else()
            link_modules(${module}_tests ${folder} ${M_TEST_USES})
        endif()
        target_link_libraries(${module}_tests PRIVATE test_main)
        add_tests(${folder} "${M_TEST_PROCESSES}" ${module}_tests)
        set_target_properties(${module}_tests PROPERTIES PLAYS_WHOLE_GAME "${plays_whole_game}")  # needs all content
    endif()
    if(benchmarks)
        add_executable(${module}_benchmarks EXCLUDE_FROM_ALL ${benchmarks})
        use_compiler_settings(${module}_benchmarks)
        if(tests AND test_headers)
            link_modules(${module}_benchmarks ${folder}_test ${M_TEST_USES})
        else()
            link_modules(${module}_benchmarks ${folder} ${M_TEST_USES})
        endif()
        target_link_libraries(${module}_benchmarks PRIVATE benchmark benchmark_main gtest)
    endif()

    string(REPLACE ";" "," uses "${M_USES}")
    set_property(GLOBAL APPEND PROPERTY MODULES "${folder}:${uses}")
endfunction()

function(add_spare)
    file(RELATIVE_PATH above ${CMAKE_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR}/..)
    get_property(modules GLOBAL PROPERTY MODULES)
    list(FILTER modules INCLUDE REGEX "^${above}:")
    string(REGEX REPLACE "^[^:]*:" "" uses "${modules}")
    string(REPLACE "," ";" uses "${uses}")
    cmake_parse_arguments(S "" "" "USES" ${ARGN})
    add_module(USES ${above} ${uses} ${S_USES})
endfunction()

# A feature of the game, a folder in game/features. It may use all that lies below the features, and its tests have the
# whole game (game/feature/testing/TestGame.h). Another feature that it needs is named: add_feature(USES game/features/shop/screen).
function(add_feature)
    cmake_parse_arguments(F "" "" "USES;LIBRARIES" ${ARGN})
    file(GLOB_RECURSE lists CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/engine/*/CMakeLists.txt
         ${CMAKE_SOURCE_DIR}/game/*/CMakeLists.txt)
    list(TRANSFORM lists REPLACE "/CMakeLists.txt$" "")
    list(FILTER lists EXCLUDE REGEX "^game/(app|devtools|features/.*|feature/testing)$|/spare$")
    add_module(USES ${lists} ${F_USES} LIBRARIES ${F_LIBRARIES} TEST_USES game/feature/testing)
endfunction()

function(add_program name)
    cmake_parse_arguments(P "" "" "USES;LIBRARIES" ${ARGN})
    file(GLOB sources CONFIGURE_DEPENDS *.cpp)
    list(FILTER sources EXCLUDE REGEX "(Test|Benchmark)\\.cpp$")
    file(RELATIVE_PATH folder ${CMAKE_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
    target_of(${folder} module)
    if(TARGET ${module})
        set(sources Main.cpp)
    endif()
    add_executable(${name} ${sources})
    use_compiler_settings(${name})
    target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR})
    link_modules(${name} ${P_USES})
    target_link_libraries(${name} PRIVATE fmt)
    link_system_libraries(${name} PRIVATE ${P_LIBRARIES})
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR})
endfunction()
