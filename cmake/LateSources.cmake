# Sets `out` if a source has come since `output` was built, but with an older date, as from an archive or a file
# manager. Ninja compares the dates alone, and would not notice.
function(vexil_has_late_source out output)
    set(late "")
    if(EXISTS ${output})
        # Where a backup of a folder gets the old name back, its files don't show that, but the folder does.
        set(places ${ARGN})
        set(folders ${ARGN})
        while(folders)
            list(TRANSFORM folders REPLACE "/[^/]*$" "")
            list(REMOVE_DUPLICATES folders)
            list(FILTER folders INCLUDE REGEX "^/")     # A name with a semicolon comes in pieces.
            list(REMOVE_ITEM folders ${CMAKE_SOURCE_DIR})
            list(APPEND places ${folders})
        endwhile()
        execute_process(COMMAND find -L ${places} -maxdepth 0 -cnewer ${output} ! -newer ${output} -print -quit
                        OUTPUT_VARIABLE late ERROR_QUIET)
    endif()
    set(${out} ${late} PARENT_SCOPE)
endfunction()
