# Fails if a source file includes a header of a later layer, or of none. Run it with `cmake -P`.

cmake_minimum_required(VERSION 3.25)
include(${CMAKE_CURRENT_LIST_DIR}/Layers.cmake)
cmake_path(GET CMAKE_CURRENT_LIST_DIR PARENT_PATH root)

foreach(layer IN LISTS VEXIL_LAYERS)
    list(APPEND usable ${layer})
    list(JOIN usable "|" usablePattern)

    file(GLOB_RECURSE sources RELATIVE ${root} ${root}/${layer}/*.h ${root}/${layer}/*.cpp)
    foreach(source IN LISTS sources)
        file(STRINGS ${root}/${source} includes REGEX "^#include \"")
        list(FILTER includes EXCLUDE REGEX "^#include \"(${usablePattern})/")
        foreach(include IN LISTS includes)
            message(SEND_ERROR "${source} reaches above its layer: ${include}")
        endforeach()
    endforeach()
endforeach()
