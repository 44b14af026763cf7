# A thin front for the CMake presets. Every command first installs the Debian packages that it needs and misses.

JOBS ?= $(shell nproc)
# The folder of the game to play; without one, it is Halvane.
GAME =
# Two builds at once would spoil each other's files, even those in the compiler's cache. So they take turns, wherever
# files can be locked.
LOCK := $(shell flock -nF Makefile true 2>/dev/null; test $$? -le 1 && echo flock -F Makefile)

# All commands work in the one build folder. Ninja does the work side by side.
.NOTPARALLEL:
.PHONY: run build test tests bench sanitize sanitize-threads format check-format clean help packages configure \
	forget-moved

run: build ## Build the game and start it in a window; GAME=samples/first takes the one in that folder.
	@program=$$(cat build/program); echo "Starting $$program."; "$$program"

build: forget-moved ## Leave the game in build/bundle, or that of GAME in build/games.
	@$(LOCK) bash tools/build-game.sh $(JOBS) "$(GAME)"

test: packages ## Run every test; needs no display, sound card or network.
	$(LOCK) sh -c "cmake --preset release && cmake --build --preset release -j $(JOBS)"
	ctest --preset release -j $(JOBS)

bench: configure ## Build the benchmarks into build/bench and run them.
	$(LOCK) cmake --build --preset release -j $(JOBS) --target benchmarks
	@set -e; for program in $$(find build/bench -maxdepth 1 -type f -executable | sort); do $$program; done

# Otherwise `make tests` finds the folder and has nothing to do.
tests: test

sanitize: packages ## Run the tests under the address and undefined-behaviour sanitizers.
	$(LOCK) cmake --preset sanitize
	$(LOCK) cmake --build --preset sanitize -j $(JOBS)
	ctest --preset sanitize -j $(JOBS)

sanitize-threads: packages ## Run the tests of all that has threads under the thread sanitizer.
	$(LOCK) cmake --preset thread
	$(LOCK) cmake --build --preset thread -j $(JOBS)
	ctest --preset thread -j $(JOBS)

format: packages ## Format all C++ sources.
	@bash tools/format.sh --all

check-format: packages ## Fail if a C++ source is not formatted.
	@bash tools/format.sh --check

clean: ## Remove all that was built.
	rm -rf build

help: ## List these commands.
	@awk -F ':.*## ' '/^[a-z-]+:.*## / { printf "make %-18s %s\n", $$1, $$2 }' $(MAKEFILE_LIST)

packages: forget-moved
	@bash tools/install-packages.sh

# CMake refuses a folder that has been moved since, or that another generator has set up. Where folders belong to root,
# as after `sudo make run`, it fails in a thousand lines.
forget-moved:
	@test -z "$(LOCK)" || flock -n Makefile true || { \
		echo "Another build runs in this folder. This one waits until that has ended."; flock Makefile true; }
	@test -z "$$(find build/ -type d ! -writable -print -quit 2>/dev/null)" || { \
		echo "Somebody else, perhaps root, has built here. Type: sudo chown -R $$(id -un) build/" >&2; exit 1; }
	@for cache in $(wildcard build/CMakeCache.txt build/*/CMakeCache.txt build/tests/*/CMakeCache.txt); do \
		place=$$(sed -n 's/^CMAKE_CACHEFILE_DIR:INTERNAL=//p' $$cache); \
		[ "$$place" -ef $${cache%/*} ] && grep -qx CMAKE_GENERATOR:INTERNAL=Ninja $$cache || \
			rm -rf $$cache $${cache%Cache.txt}Files; \
	done

configure: packages ## Add the tests and the benchmarks to the build.
	$(LOCK) cmake --preset release
