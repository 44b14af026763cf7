# Sources are compiled in batches, which takes a third of the time that they take alone. For that, a file's private names
# must be unique within its target.

set(VEXIL_BATCH_SIZE 8)

# Compiles each source alone and without optimising, which shows a missing include. Editors learn from it how to read
# each file.
add_custom_target(each_file_alone)

# vexil_batch(<target> <source>...)
# Adds the sources to a target.
function(vexil_batch target)
    add_library(${target}_alone OBJECT EXCLUDE_FROM_ALL ${ARGN})
    target_include_directories(${target}_alone PRIVATE ${PROJECT_SOURCE_DIR})
    target_compile_definitions(${target}_alone PRIVATE $<TARGET_PROPERTY:${target},COMPILE_DEFINITIONS>)
    target_compile_options(${target}_alone PRIVATE -O0 -g0)
    target_link_libraries(${target}_alone PRIVATE $<TARGET_PROPERTY:${target},LINK_LIBRARIES>)
    add_dependencies(each_file_alone ${target}_alone)

    # Named from the repository's root, so that all checkouts have the same batches and share what ccache holds.
    list(LENGTH ARGN count)
    math(EXPR last "${count} - 1")
    foreach(first RANGE 0 ${last} ${VEXIL_BATCH_SIZE})
        list(SUBLIST ARGN ${first} ${VEXIL_BATCH_SIZE} sources)
        set(includes)
        foreach(source IN LISTS sources)
            cmake_path(ABSOLUTE_PATH source)
            cmake_path(RELATIVE_PATH source BASE_DIRECTORY ${PROJECT_SOURCE_DIR})
            string(APPEND includes "#include \"${source}\"\n")
        endforeach()
        set(batch ${CMAKE_CURRENT_BINARY_DIR}/${target}_${first}.cpp)
        file(CONFIGURE OUTPUT ${batch} CONTENT "${includes}")
        target_sources(${target} PRIVATE ${batch})
    endforeach()
endfunction()
