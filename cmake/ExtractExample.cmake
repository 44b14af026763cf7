# Copies the first code block in LANGUAGE from the Markdown file PAGE to OUTPUT. Run it with `cmake -P`.

cmake_minimum_required(VERSION 3.25)
file(READ ${PAGE} text)
if(NOT text MATCHES "```${LANGUAGE}\n([^`]*)```")
    message(FATAL_ERROR "${PAGE} has no ${LANGUAGE} block, or the block holds a backtick")
endif()
file(WRITE ${OUTPUT} "${CMAKE_MATCH_1}")
