#!/usr/bin/env bash
# An OBJ file becomes a model that the data builder takes.
set -euo pipefail
root=$1 builder=$2 assemblies=$3

folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
mkdir -p "$folder/content/levels"
cat >"$folder/Flag.obj" <<'OBJ'
mtllib Flag.mtl
v 0 0 0
v 1 0 0
v 1 2 0
v 0 2 0
vt 0 0
vt 1 0
vt 1 1
usemtl Pole
f 1 2 3 4
usemtl Cloth
f 1/1 2/2 3/3
OBJ
printf '%s\n' 'newmtl Pole' 'Kd 0.5 0.3 0.1' 'newmtl Cloth' 'map_Kd cloth.png' >"$folder/Flag.mtl"

python3 "$root/tools/obj.py" "$folder/Flag.obj" "$folder" | grep -xF 'Flag needs materials for: its colours (Lit), cloth.png'
echo 'levels: [levels/First.yaml]' >"$folder/content/project.yaml"
echo 'objects: {Flag: {model: Flag, material: [Lit, Lit], MeshCollider: ~}}' >"$folder/content/levels/First.yaml"
"$builder" "$folder/content" "$root/resources" "$assemblies" "$folder/data"

echo 'f 1 2 9' >>"$folder/Flag.obj"
! python3 "$root/tools/obj.py" "$folder/Flag.obj" "$folder" 2>"$folder/fault"
grep -xF "$folder/Flag.obj:13: cannot take 'f 1 2 9'" "$folder/fault"
