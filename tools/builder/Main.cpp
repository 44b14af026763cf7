#include <malloc.h>

#include <cstdio>
#include <exception>
#include <string_view>

#include "base/FileSystem.h"
#include "base/Log.h"
#include "tools/builder/DataBuilder.h"

int main(int argc, char** argv) {
    if (argc < 5) {
        std::fprintf(stderr,
                     "usage: %s <content> <built-in resources> <folder of assemblies> <data folder> [--game=<name>] "
                     "[<assembly>...]\n",
                     argv[0]);
        return 2;
    }
    std::vector<std::string> assemblies(argv + 5, argv + argc);
    std::string game;
    constexpr std::string_view kGameOption = "--game=";
    if (!assemblies.empty() && assemblies.front().starts_with(kGameOption)) {
        game = assemblies.front().substr(kGameOption.size());
        assemblies.erase(assemblies.begin());
    }
    // Each layer of a drawing takes some megabytes for a moment, which the system would clear anew every time. Songs
    // take more, and give that back.
    mallopt(M_MMAP_THRESHOLD, 8 << 20);
    mallopt(M_TRIM_THRESHOLD, 64 << 20);
    // The engine's start-up chatter is no part of a build's output. Its complaints come back as an exception.
    vexil::SetConsoleWriter([](std::string_view) {});
    try {
        vexil::SetCurrentDirectory(".");
        const auto folder = [&](int index) { return vexil::PathToAbsolutePath(argv[index]); };
        const vexil::BuildFolders folders{
            .content = folder(1), .resources = folder(2), .managed = folder(3), .output = folder(4)};
        for (const std::string& warning : vexil::BuildData(folders, assemblies, game))
            std::fprintf(stderr, "warning: %s\n", warning.c_str());
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    return 0;
}
