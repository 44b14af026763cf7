#!/usr/bin/env bash
# PrintTable.sh <game_curve>
# For how many seconds players last, as the median of ROUNDS rounds, and how many lose the beacon and not their lives.
set -euo pipefail
export SDL_VIDEODRIVER=offscreen SDL_AUDIODRIVER=dummy

games=$(seq "${ROUNDS:-16}" | xargs -P "$(nproc)" -I{} env HALVANE_SEED={} "$1" 2>&1 >/dev/null) ||
    { echo "A game failed. To see why, run $1."; exit 1; }
sort -k 1,2 -k 3n <<< "$games" | awk '
    { game = $1 " " $2; seconds[game, ++count[game]] = $3; beacons[game] += $4 == "beacon" }
    END {
        players = split("newcomer casual practised expert", player)
        arenas = split("Dusk Midnight Eclipse", arena)
        split("Easy Normal Hard", mode)
        printf "%-8s", ""
        for (p = 1; p <= players; p++) printf "%16s", player[p]
        for (a = 1; a <= arenas; a++) {
            printf "\n%-8s", arena[a]
            for (p = 1; p <= players; p++) {
                game = mode[a] " " player[p]
                printf "%8d (%3d %%)", seconds[game, int((count[game] + 1) / 2)], 100 * beacons[game] / count[game]
            }
        }
        print ""
    }'
