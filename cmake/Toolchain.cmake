# Compiler settings that hold for every target.

option(VEXIL_GAME_ONLY "Leave out tests, benchmarks and the services that the game does not use" OFF)
option(VEXIL_WERROR "Treat warnings as errors" OFF)
set(VEXIL_SANITIZE "" CACHE STRING "Sanitizers to build with, as -fsanitize takes them")

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

# All code may run beside threads. A precompiled header needs it to be the same everywhere.
add_compile_options(-pthread)
# Results must repeat bit for bit, so the compiler may not fuse or reorder float arithmetic.
add_compile_options(-ffp-contract=off -fno-math-errno)
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU AND CMAKE_CXX_COMPILER_VERSION VERSION_LESS 12)
    message(FATAL_ERROR "This is GCC ${CMAKE_CXX_COMPILER_VERSION}, and 12 is the oldest that will do. "
                        "If there is a newer one beside it, type: rm -r build; export CXX=g++-12 CC=gcc-12")
endif()
# GCC 12's analysis of what a function reads is unsound: it has dropped the stores to a temporary that the callee used.
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
    add_compile_options(-fno-ipa-modref)
    # Where a batch lets it inline much, it takes a container's own release of its memory for a use after it.
    add_compile_options(-Wno-use-after-free -Wno-dangling-pointer -Wno-subobject-linkage)
    # It finds false alarms in the standard library's headers once they are precompiled.
    add_compile_options(-Wno-array-bounds -Wno-stringop-overflow)
    if(CMAKE_CXX_COMPILER_VERSION VERSION_GREATER_EQUAL 13)
        # It takes any reference that a function returns for one to the temporaries that it was given.
        add_compile_options(-Wno-dangling-reference)
    endif()
endif()
# Designated initialisers leave fields at their defaults on purpose.
add_compile_options(-Wall -Wextra -Wno-missing-field-initializers)
if(VEXIL_WERROR)
    add_compile_options(-Werror)
endif()

# Log lines name their source file from the repository's root. Some releases of ccache hand the compiler relative paths.
file(RELATIVE_PATH rootFromBuild ${CMAKE_BINARY_DIR} ${PROJECT_SOURCE_DIR}/)
add_compile_options(-fmacro-prefix-map=${rootFromBuild}= -fmacro-prefix-map=${PROJECT_SOURCE_DIR}/=)
# Checkouts share what ccache holds, so debug information must not name one of them. A debugger that is started in the
# repository's root finds the sources. Editors start theirs elsewhere, so what is built for a debugger isn't shared.
if(CMAKE_BUILD_TYPE MATCHES Deb AND NOT VEXIL_SANITIZE)
    set(hashDirectory CCACHE_HASHDIR=1)
else()
    set(hashDirectory CCACHE_NOHASHDIR=1)
    add_compile_options(-fdebug-prefix-map=${PROJECT_SOURCE_DIR}=.)
endif()
find_program(CCACHE ccache)
if(CCACHE)
    # Where it may not write, as without a home or where only root has used it, it would fail every file.
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/CMakeFiles/empty.cpp CONTENT "")
    execute_process(COMMAND ${CMAKE_COMMAND} -E env CCACHE_RECACHE=1 ${CCACHE} ${CMAKE_CXX_COMPILER} -c empty.cpp
                    WORKING_DIRECTORY ${CMAKE_BINARY_DIR}/CMakeFiles RESULT_VARIABLE ccacheFailure ERROR_QUIET)
endif()
if(CCACHE AND NOT ccacheFailure)
    set(CMAKE_CXX_COMPILER_LAUNCHER env ${hashDirectory} CCACHE_DEPEND=1
        CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
    # With paths made relative, several checkouts share one cache. One in a folder with a blank may not: its lists of
    # headers keep absolute paths, and the others would watch its headers in place of their own.
    if(NOT PROJECT_SOURCE_DIR MATCHES " ")
        list(INSERT CMAKE_CXX_COMPILER_LAUNCHER 1 CCACHE_BASEDIR=${PROJECT_SOURCE_DIR})
    endif()
endif()

if(VEXIL_SANITIZE)
    add_compile_options(-fsanitize=${VEXIL_SANITIZE} -fno-sanitize-recover=all -fno-omit-frame-pointer)
    add_link_options(-fsanitize=${VEXIL_SANITIZE})
endif()

find_package(Threads REQUIRED)
# The libraries are the system's. An active Python environment may bring a pkg-config that knows only its own.
if(NOT DEFINED ENV{PKG_CONFIG})
    find_program(PKG_CONFIG_EXECUTABLE pkg-config PATHS /usr/bin NO_DEFAULT_PATH)
endif()
find_package(PkgConfig REQUIRED)
