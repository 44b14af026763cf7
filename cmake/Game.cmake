# Data folders, and the games that are made of a folder with scripts and content.

vexil_dated_sources(VEXIL_DATED_RESOURCES resources ${PROJECT_SOURCE_DIR}/resources/*)

# vexil_data_folder(<target> OUTPUT <folder> [CONTENT <folder>] [ASSEMBLIES <name>...] [GAME <name>])
# Adds a target that builds a data folder from the sources in CONTENT, by default the current folder. It brings the
# assemblies, unless it is that of a GAME, whose program brings those that it was linked with.
function(vexil_data_folder target)
    cmake_parse_arguments(ARG "" "OUTPUT;CONTENT;GAME" "ASSEMBLIES" ${ARGN})
    if(NOT ARG_CONTENT)
        set(ARG_CONTENT .)
    endif()
    cmake_path(ABSOLUTE_PATH ARG_CONTENT NORMALIZE)
    vexil_dated_sources(datedContent ${target} FOLLOW_SYMLINKS ${ARG_CONTENT}/*)
    set(inputs ${datedContent} ${VEXIL_DATED_RESOURCES})
    foreach(assembly IN LISTS ARG_ASSEMBLIES ITEMS VexilEngine mscorlib)
        list(APPEND inputs ${assembly}_dll ${VEXIL_MANAGED_DIR}/${assembly}.dll)
    endforeach()

    add_custom_command(
        OUTPUT ${ARG_OUTPUT}/mainData
        # The script runtime never frees its own memory.
        COMMAND ${CMAKE_COMMAND} -E env ASAN_OPTIONS=detect_leaks=0
                $<TARGET_FILE:build_data> ${ARG_CONTENT} ${PROJECT_SOURCE_DIR}/resources ${VEXIL_MANAGED_DIR} ${ARG_OUTPUT}
                "$<$<BOOL:${ARG_GAME}>:--game=${ARG_GAME}>" ${ARG_ASSEMBLIES}
        DEPENDS build_data ${inputs}
        COMMENT "Building the data folder of ${target}"
        COMMAND_EXPAND_LISTS
        VERBATIM)
    add_custom_target(${target} ALL DEPENDS ${ARG_OUTPUT}/mainData)
endfunction()

# vexil_game(<target> <folder> PROGRAM <name> BUNDLE <folder>)
# Adds a game: the assembly <target> of the scripts in and below its folder, the data folder <target>_data of its
# `content`, and the program, which brings both into the bundle. If it has C++ sources, they are the library
# <target>_code, and a `CMakeLists.txt` beside them may link further libraries to `${game}`.
function(vexil_game target folder)
    cmake_parse_arguments(ARG "" "PROGRAM;BUNDLE" "" ${ARGN})
    set(content ${folder}/content)
    set(data ${ARG_BUNDLE}/Data)

    set(assemblies Assembly-CSharp-firstpass ${target})
    vexil_assembly(${target} SOURCES ${folder} REFERENCES VexilEngine Assembly-CSharp-firstpass)
    vexil_data_folder(${target}_data OUTPUT ${data} CONTENT ${content} ASSEMBLIES ${assemblies} GAME ${ARG_PROGRAM})

    add_executable(${target} ${PROJECT_SOURCE_DIR}/app/main.cpp)
    set_target_properties(${target} PROPERTIES OUTPUT_NAME ${ARG_PROGRAM} RUNTIME_OUTPUT_DIRECTORY ${ARG_BUNDLE})
    target_link_libraries(${target} PRIVATE app)
    vexil_link_assemblies(${target} ${assemblies})
    vexil_find_files(sources CONFIGURE_DEPENDS ${folder}/*.cpp)
    if(sources)
        # From a static library, the linker would drop what only registers itself.
        set(game ${target}_code)
        vexil_dated_sources(datedSources ${game} ${folder}/*.cpp ${folder}/*.h)
        set_source_files_properties(${sources} PROPERTIES OBJECT_DEPENDS ${datedSources})
        add_library(${game} OBJECT ${sources})
        target_precompile_headers(${game} REUSE_FROM standard_headers)
        target_link_libraries(${game} PUBLIC app)
        include(${folder}/CMakeLists.txt OPTIONAL)
        target_link_libraries(${target} PRIVATE ${game})
        get_target_property(libraries ${game} LINK_LIBRARIES)
        if(app_webview IN_LIST libraries)
            add_custom_command(TARGET ${target} POST_BUILD VERBATIM
                               COMMAND ${CMAKE_COMMAND} -E copy_if_different $<TARGET_FILE:webpage> ${ARG_BUNDLE})
        endif()
    endif()

    # What else lies beside the project, such as the key map, comes along as it is.
    add_custom_target(${target}_files)
    file(GLOB files CONFIGURE_DEPENDS LIST_DIRECTORIES false ${content}/*)
    list(FILTER files EXCLUDE REGEX "/[.][^/]*$|[.]yaml$")
    set(names)
    foreach(file IN LISTS files)
        cmake_path(GET file FILENAME name)
        add_custom_command(
            OUTPUT ${data}/${name}
            # A game that is running has the old file mapped, and would crash if that were overwritten.
            COMMAND ${CMAKE_COMMAND} -E rm -f ${data}/${name}
            COMMAND ${CMAKE_COMMAND} -E copy ${file} ${data}/${name}
            DEPENDS ${data}/mainData  # It is built anew whenever the content has changed.
            VERBATIM)
        target_sources(${target}_files PRIVATE ${data}/${name})
        list(APPEND names ${name})
    endforeach()
    foreach(name IN LISTS ${target}_FILES)
        if(NOT name IN_LIST names)
            file(REMOVE ${data}/${name})
        endif()
    endforeach()
    set(${target}_FILES "${names}" CACHE INTERNAL "What the last build copied")
    configure_file(${VEXIL_SYSTEM_FONT} ${data}/SystemFont.ttf COPYONLY)
    # To run the game, editors build nothing but its program.
    add_dependencies(${target} ${target}_files ${target}_data)

    # The executable runs only with the very assemblies that it was linked with. So they change together, and after a
    # build that fails the game is still the old one.
    set(assemblyFiles mscorlib.dll)
    foreach(assembly IN LISTS assemblies ITEMS VexilEngine)
        list(APPEND assemblyFiles ${assembly}.dll ${assembly}.dll.mdb)
    endforeach()
    list(TRANSFORM assemblyFiles PREPEND ${data}/Managed/ OUTPUT_VARIABLE bundledAssemblies)
    list(TRANSFORM assemblyFiles PREPEND ${VEXIL_MANAGED_DIR}/)
    add_custom_command(
        TARGET ${target} POST_BUILD
        BYPRODUCTS ${bundledAssemblies}
        COMMAND ${CMAKE_COMMAND} -E rm -rf ${data}/Managed  # A game that is running keeps its files.
        COMMAND ${CMAKE_COMMAND} -E make_directory ${data}/Managed
        COMMAND ${CMAKE_COMMAND} -E copy ${assemblyFiles} ${data}/Managed
        VERBATIM)
endfunction()
