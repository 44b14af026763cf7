# C# assemblies, their ahead-of-time code, and tests that are written in C#.

# CMake itself fails over the first three. The next four end, divide or expand the options of mcs and mono. Ninja cannot
# read the others in the compiler's lists of headers, and would build everything anew each time.
if(PROJECT_SOURCE_DIR MATCHES "[][#,:=$&'*?<>^`|]")
    message(FATAL_ERROR "Move the project: its path may not contain any of these:\n"
                        "  # [ ] , : = $ & ' * ? < > ^ ` |\n${PROJECT_SOURCE_DIR}")
endif()

find_program(MCS mcs REQUIRED)
find_program(MONO mono REQUIRED)
find_file(MSCORLIB mscorlib.dll PATHS /usr/lib/mono/4.5 REQUIRED)

# Every assembly is built into this folder. Ahead-of-time code runs only with the very files it was compiled from.
set(VEXIL_MANAGED_DIR ${PROJECT_BINARY_DIR}/managed/assemblies)
set(VEXIL_AOT_DIR ${PROJECT_BINARY_DIR}/managed/aot)
file(MAKE_DIRECTORY ${VEXIL_MANAGED_DIR} ${VEXIL_AOT_DIR})

# Scripts evaluate float expressions in double precision and round once, when the result is stored.
set(VEXIL_MONO_OPTIONS -O=-float32)

# Generic code that several types share takes a structure such as a pair of numbers out of another one at the wrong place
# if it crosses a boundary of eight bytes. So small ones start at a multiple of their size, here and in the player.
set(VEXIL_MONO_ENVIRONMENT MONO_THREADS_SUSPEND=preemptive MONO_DEBUG=align-small-structs)

# The runtime cannot make trampolines as it goes, and aborts when the stock compiled into mscorlib is used up. Every
# kind of coroutine that has run keeps a few, and every kind of structure in a collection, so the default of 512 for
# interface calls and for generic ones is too tight for a long sitting.
set(VEXIL_AOT_TRAMPOLINES
    ntrampolines=16384,nrgctx-trampolines=8192,nimt-trampolines=4096,ngsharedvt-trampolines=32768)

# Adds the library <name>_aot: the machine code of <name>.dll, which the target <name>_dll builds.
function(vexil_compile_ahead_of_time name)
    set(object ${VEXIL_AOT_DIR}/${name}.o)
    # Mono leaves the assembler's files behind. It names them and the object to a shell, which would stumble over a folder
    # such as "vexil(1)", so both names are relative.
    add_custom_command(
        OUTPUT ${object}
        COMMAND ${CMAKE_COMMAND} -E make_directory ${name}
        COMMAND ${CMAKE_COMMAND} -E env MONO_PATH=${VEXIL_MANAGED_DIR} ${VEXIL_MONO_ENVIRONMENT}
                ${MONO} ${VEXIL_MONO_OPTIONS} ${ARGN}
                --aot=full,static,${VEXIL_AOT_TRAMPOLINES},temp-path=${name},outfile=${name}.o
                ${VEXIL_MANAGED_DIR}/${name}.dll > ${VEXIL_AOT_DIR}/${name}.log
        # Beside other code, debuggers misread what Mono tells them of its types, and gdb then finds no line of any file.
        COMMAND ${CMAKE_OBJCOPY} --remove-section=.debug_info ${object}
        COMMAND ${CMAKE_COMMAND} -E rm -r ${name}
        DEPENDS ${name}_dll ${VEXIL_MANAGED_DIR}/${name}.dll mscorlib_dll ${VEXIL_MANAGED_DIR}/mscorlib.dll
        WORKING_DIRECTORY ${VEXIL_AOT_DIR}
        COMMENT "Compiling ${name}.dll ahead of time"
        VERBATIM)
    add_library(${name}_aot STATIC EXCLUDE_FROM_ALL ${object})
    set_target_properties(${name}_aot PROPERTIES LINKER_LANGUAGE C)
    target_link_options(${name}_aot INTERFACE -Wl,-z,noexecstack)
endfunction()

# vexil_assembly(<name> [SOURCES <file or folder>...] [REFERENCES <assembly>...] [OPTIONS <mcs option>...])
# Adds the target <name>_dll, which compiles <name>.dll, and the library <name>_aot.
# Without SOURCES it takes every .cs file in and below the current folder.
function(vexil_assembly name)
    cmake_parse_arguments(ARG "" "" "SOURCES;REFERENCES;OPTIONS" ${ARGN})
    if(NOT ARG_SOURCES)
        set(ARG_SOURCES ${CMAKE_CURRENT_SOURCE_DIR})
    endif()
    set(sources)
    set(patterns)
    foreach(source IN LISTS ARG_SOURCES)
        cmake_path(ABSOLUTE_PATH source NORMALIZE)
        if(IS_DIRECTORY ${source})
            list(APPEND patterns ${source}/*.cs)
            vexil_find_files(source CONFIGURE_DEPENDS ${source}/*.cs)
        else()
            list(APPEND patterns ${source})
        endif()
        list(APPEND sources ${source})
    endforeach()
    vexil_dated_sources(datedSources ${name} ${patterns})

    # The scripting API is large enough without, and lends its internals to some tests.
    if(ARG_REFERENCES)
        list(APPEND sources ${PROJECT_SOURCE_DIR}/cmake/MethodTableFiller.cs)
    endif()

    list(TRANSFORM ARG_REFERENCES REPLACE "(.+)" "${VEXIL_MANAGED_DIR}/\\1.dll" OUTPUT_VARIABLE referenceFiles)
    list(TRANSFORM ARG_REFERENCES APPEND _dll OUTPUT_VARIABLE referenceTargets)
    list(TRANSFORM referenceFiles PREPEND -r: OUTPUT_VARIABLE options)
    # The engine fills in fields that no C# code assigns or reads (warnings 169, 414 and 649).
    list(APPEND options -noconfig -target:library -optimize+ -debug -nowarn:169,414,649 ${ARG_OPTIONS})
    if(VEXIL_WERROR)
        list(APPEND options -warnaserror+)
    endif()

    # Of a command that names hundreds of files, a compiler's error would be the last of many lines.
    set(sourceList ${CMAKE_CURRENT_BINARY_DIR}/${name}.sources)
    list(JOIN sources "\"\n\"" quotedSources)
    file(GENERATE OUTPUT ${sourceList} CONTENT "\"${quotedSources}\"\n")

    set(dll ${VEXIL_MANAGED_DIR}/${name}.dll)
    add_custom_command(
        OUTPUT ${dll} ${dll}.mdb
        COMMAND ${MCS} ${options} -pathmap:${PROJECT_SOURCE_DIR}=. -out:${dll} @${sourceList}
        DEPENDS ${sourceList} ${datedSources} ${referenceTargets} ${referenceFiles}
        COMMENT "Compiling ${name}.dll"
        VERBATIM)
    add_custom_target(${name}_dll ALL DEPENDS ${dll})
    vexil_compile_ahead_of_time(${name} --debug)
endfunction()

# vexil_link_assemblies(<executable> <assembly>...)
# Links the code of the given assemblies, the scripting API and the class library into the executable, and defines
# vexil::RegisterAOTModules() for them.
function(vexil_link_assemblies executable)
    foreach(name IN LISTS ARGN ITEMS VexilEngine mscorlib)
        target_link_libraries(${executable} PRIVATE ${name}_aot)
        string(MAKE_C_IDENTIFIER mono_aot_module_${name}_info symbol)
        string(APPEND MODULE_DECLARATIONS "extern \"C\" void** ${symbol};\n")
        list(APPEND MODULES ${symbol})
    endforeach()
    list(JOIN MODULES ", " MODULES)
    set(source ${CMAKE_CURRENT_BINARY_DIR}/${executable}_AotModules.cpp)
    configure_file(${PROJECT_SOURCE_DIR}/cmake/AotModules.cpp.in ${source} @ONLY)
    target_sources(${executable} PRIVATE ${source})
endfunction()

# vexil_script_test(<name> [SOURCES <file>...] [DEPENDS <target>...] [REFERENCES <assembly>...]
#                   [ENVIRONMENT <name>=<value>...])
# A test program that runs scripts on the embedded runtime. The .cs files become the assembly <name>_scripts; each public
# method of a ScriptTest class in it is a test case. The .cpp files may add ordinary cases. Without SOURCES, it takes
# those of the folder.
function(vexil_script_test name)
    cmake_parse_arguments(ARG "" "" "SOURCES;DEPENDS;REFERENCES;ENVIRONMENT" ${ARGN})
    set(assemblies VexilEngine.Testing ${ARG_REFERENCES} ${name}_scripts)
    set(scripts ${ARG_SOURCES})
    list(FILTER scripts INCLUDE REGEX "[.]cs$")
    vexil_assembly(${name}_scripts SOURCES ${scripts} REFERENCES VexilEngine VexilEngine.Testing ${ARG_REFERENCES})

    set(main ${PROJECT_SOURCE_DIR}/tests/support/ScriptTestMain.cpp)
    list(FILTER ARG_SOURCES INCLUDE REGEX "[.]cpp$")
    vexil_sources(sources ${ARG_SOURCES})
    # The runtime never frees all of its memory, so leak reports would be noise.
    vexil_test(${name} SOURCES ${main} ${sources} DEPENDS ${ARG_DEPENDS} test_support_scripts
               ENVIRONMENT ASAN_OPTIONS=detect_leaks=0 ${ARG_ENVIRONMENT})
    vexil_link_assemblies(${name} ${assemblies})
    list(JOIN assemblies " " assemblies)
    target_compile_definitions(${name} PRIVATE VEXIL_TEST_ASSEMBLIES="${assemblies}")
endfunction()

# A newer Mono may bring one that is older than the last copy. Code compiled for the old one ends the game as it starts.
vexil_dated_sources(datedSource mscorlib ${MSCORLIB})
add_custom_command(
    OUTPUT ${VEXIL_MANAGED_DIR}/mscorlib.dll
    COMMAND ${CMAKE_COMMAND} -E copy ${MSCORLIB} ${VEXIL_MANAGED_DIR}/mscorlib.dll
    DEPENDS ${datedSource}
    VERBATIM)
add_custom_target(mscorlib_dll DEPENDS ${VEXIL_MANAGED_DIR}/mscorlib.dll)
vexil_compile_ahead_of_time(mscorlib)
