# Ninja builds anew what is older than its sources. It would miss one that comes with an old date, as from an archive or
# a backup, and one that has gone. So each build lists sources with their dates, and what is made of them depends on that
# list, which is written only if it differs.

# vexil_dated_sources(<out> <name> [FOLLOW_SYMLINKS] <pattern>...)
# Sets `out` to the list of the files that match a pattern, in its folder and below.
function(vexil_dated_sources out name)
    set(list ${CMAKE_CURRENT_BINARY_DIR}/${name}_sources.txt)
    set_property(GLOBAL APPEND PROPERTY VEXIL_DATED_SOURCES ${list})
    set_property(GLOBAL APPEND_STRING PROPERTY VEXIL_DATED_SOURCES_SCRIPT "list_sources(\"${list}\" \"${ARGN}\")\n")
    set(${out} ${list} PARENT_SCOPE)
endfunction()

# Adds the target that writes the lists. It comes after all that use them.
function(vexil_list_dated_sources)
    get_property(lists GLOBAL PROPERTY VEXIL_DATED_SOURCES)
    get_property(script GLOBAL PROPERTY VEXIL_DATED_SOURCES_SCRIPT)
    set(file ${PROJECT_BINARY_DIR}/ListSources.cmake)
    configure_file(${CMAKE_CURRENT_FUNCTION_LIST_DIR}/ListSources.cmake.in ${file} @ONLY)
    add_custom_target(list_sources BYPRODUCTS ${lists} COMMAND ${CMAKE_COMMAND} -P ${file}
                      COMMENT "Looking for changed sources" VERBATIM)
endfunction()
