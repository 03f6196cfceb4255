# The examples of docs/feature.md compile as they are printed: they are cut out of it, and docs/examples.cpp has what stands
# around them.
set(guide ${CMAKE_BINARY_DIR}/guide)
set(page ${CMAKE_SOURCE_DIR}/docs/feature.md)
string(CONCAT cut "/^ *```cpp/ { file = \"${guide}/\" ++n \".h\"; "
    "print \"#line \" NR + 1 \" \\\"docs/feature.md\\\"\" > file; next } "
    "/^ *```/ { file = \"\" } file { print > file }")
add_custom_command(OUTPUT ${guide}/cut DEPENDS ${page} VERBATIM COMMENT "Cutting out the guide's examples"
    COMMAND ${CMAKE_COMMAND} -E make_directory ${guide}
    COMMAND awk "${cut}" ${page}
    COMMAND ${CMAKE_COMMAND} -E touch ${guide}/cut)
add_library(guide OBJECT ${CMAKE_SOURCE_DIR}/docs/examples.cpp ${guide}/cut)
set_source_files_properties(${CMAKE_SOURCE_DIR}/docs/examples.cpp PROPERTIES OBJECT_DEPENDS ${guide}/cut)
use_compiler_settings(guide)
target_include_directories(guide PRIVATE ${guide} $<TARGET_PROPERTY:game_feature_testing,INTERFACE_INCLUDE_DIRECTORIES>)
