# A thin front for the CMake presets. Every command first installs the Debian packages that are missing.

JOBS ?= $(shell nproc)

.PHONY: run build test bench sanitize format check-format packages configure clean

run: build ## Build the game and start it in a window.
	build/bundle/halvane

build: configure ## Leave the game in build/bundle.
	cmake --build --preset release -j $(JOBS) --target halvane_bundle

test: configure ## Run every test; needs no display, sound card or network.
	cmake --build --preset release -j $(JOBS)
	ctest --preset release -j $(JOBS)

bench: configure ## Build the benchmarks into build/bench and run them.
	cmake --build --preset release -j $(JOBS) --target benchmarks
	@set -e; for program in $$(find build/bench -maxdepth 1 -type f -executable | sort); do $$program; done

sanitize: packages ## Run the tests under the address and undefined-behaviour sanitizers.
	cmake --preset sanitize
	cmake --build --preset sanitize -j $(JOBS)
	ctest --preset sanitize -j $(JOBS)

format: packages ## Format all C++ sources.
	@tools/format.sh --all

check-format: packages
	@tools/format.sh --check

packages:
	@tools/install-packages.sh

configure: packages
	cmake --preset release

clean:
	rm -rf build
