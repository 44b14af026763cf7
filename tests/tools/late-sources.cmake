# Sources with older dates than what was built of them, as `make build` finds them.
include(${CMAKE_CURRENT_LIST_DIR}/../../cmake/LateSources.cmake)

function(expect isLate what)
    vexil_has_late_source(late ${folder}/built ${folder}/game/levels/First.yaml)
    if((late AND NOT isLate) OR (isLate AND NOT late))
        message(SEND_ERROR "${what}: ${late}")
    endif()
    file(TOUCH ${folder}/built)
    execute_process(COMMAND sleep 0.02)     # Or what comes next may get the same time.
endfunction()

execute_process(COMMAND mktemp -d OUTPUT_VARIABLE folder OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
file(WRITE ${folder}/game/levels/First.yaml "")
execute_process(COMMAND cp -r ${folder}/game ${folder}/backup)
file(TOUCH ${folder}/built)
expect(FALSE "Nothing has changed")
execute_process(COMMAND touch -d yesterday ${folder}/game/levels/First.yaml)
expect(TRUE "An older file has come")
file(REMOVE_RECURSE ${folder}/game)
file(RENAME ${folder}/backup ${folder}/game)
expect(TRUE "A backup has taken the folder's place")
expect(FALSE "Nothing has changed since")
file(REMOVE_RECURSE ${folder})
