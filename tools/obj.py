#!/usr/bin/env python3
"""Makes an OBJ file a model of a game: obj.py Fox.obj ~/moon writes ~/moon/content/assets/Fox.yaml.

It says for what the model needs materials. A level lists them in that order.
"""
import json
import math
import pathlib
import sys

COLOURS = "its colours (Lit)"


def read(path, take):
    """Hands over the first word of each line, and the rest."""
    for number, line in enumerate(path.read_text(errors="replace").splitlines(), 1):
        try:
            take(*(line.strip().split(None, 1) + ["", ""])[:2])
        except (ValueError, IndexError, TypeError):
            sys.exit(f"{path}:{number}: cannot take '{line.strip()}'")


def hex_colour(parts, power=1):
    return "#" + "".join(f"{int(255 * min(float(part), 1) ** power):02x}" for part in parts)


class Materials:
    def __init__(self):
        self.colours, self.pictures = {}, {}

    def load(self, path):
        power, name = 1, ""

        def take(key, value):
            nonlocal power, name
            if key == "#" and "Blender" in value:
                power = 0.45  # It writes colours darker than it shows them.
            elif key == "newmtl":
                name = value
            elif key == "Kd":
                self.colours[name] = hex_colour(value.split(), power)
            elif key == "d" and 0 < float(value) < 1:
                self.pictures.setdefault(name, "glass")
            elif key == "map_Kd":
                self.pictures[name] = value

        read(path, take)


def find_normal(places):
    """That of a face whose file has none."""
    edges = list(zip(places, places[1:] + places[:1]))
    flat = [sum(b[i - 2] * a[i - 1] - b[i - 1] * a[i - 2] for a, b in edges) for i in range(3)]
    length = math.hypot(*flat) or 1
    return tuple(x / length for x in flat)


def convert(path):
    """The corners, and the triangles for each material."""
    points = {"v": [0], "vt": [(0, 0)], "vn": [None]}  # Places, places in the picture, and normals. They count from 1.
    materials, material = Materials(), ""
    corners, parts = {}, {}

    def take(word, rest):
        nonlocal material
        if word in points:
            x, y, *z = [float(number) for number in rest.split()]
            at = (-x, y, *z[:1])  # In the game, x is to the right.
            paint = hex_colour(z[1:4]) if len(z) > 3 else None
            points[word].append({"v": (at, paint), "vt": (x, y), "vn": at}[word])
        elif word == "mtllib" and (path.parent / rest).is_file():
            materials.load(path.parent / rest)
        elif word == "usemtl":
            material = rest
        elif word == "f":
            face = [[points[key][int(i or 0)] for key, i in zip(points, (corner + "//").split("/"))]
                    for corner in rest.split()]
            flat = find_normal([at for (at, _), _, _ in face])
            colour = materials.colours.get(material, "#ffffff")
            face = [corners.setdefault((at, uv, normal or flat, paint or colour), len(corners))
                    for (at, paint), uv, normal in face]
            part = parts.setdefault(materials.pictures.get(material, COLOURS), [])
            for i in range(2, len(face)):
                part.extend([face[0], face[i], face[i - 1]])

    read(path, take)
    return corners, parts


def describe(corners, parts):
    at, uv, normals, paint = zip(*corners)
    triangles = sum(parts.values(), [])
    mesh = {"m_Vertices": at, "m_UV": uv, "m_Normals": normals, "m_Colors": paint, "m_SubMeshes": [],
            "m_IndexBuffer": [byte for i in triangles for byte in (i % 256, i // 256)],
            "m_CollisionTriangles": triangles, "m_CollisionVertexCount": len(at),
            "m_LocalAABB": [[(max(a) + min(a)) / 2 for a in zip(*at)], [(max(a) - min(a)) / 2 for a in zip(*at)]]}
    start = 0
    for part in parts.values():
        mesh["m_SubMeshes"].append({"firstByte": start, "indexCount": len(part), "vertexCount": len(at)})
        start += 2 * len(part)
    return {"class": "Mesh", "fields": mesh}


def main():
    if len(sys.argv) != 3:
        sys.exit(__doc__)
    path, content = pathlib.Path(sys.argv[1]), pathlib.Path(sys.argv[2]) / "content"
    if not path.is_file():
        sys.exit(f"there is no file {path}")
    if not content.is_dir():
        sys.exit(f"{sys.argv[2]} is no game: it has no folder content")
    corners, parts = convert(path)
    if not parts:
        sys.exit(f"{path} has no faces")
    if len(corners) > 65535:
        sys.exit(f"{path} has {len(corners)} corners, and a model 65535 at most. Simplify or divide it")
    (content / "assets").mkdir(exist_ok=True)
    (content / "assets" / (path.stem + ".yaml")).write_text(json.dumps({path.stem: describe(corners, parts)}))
    print(f"{path.stem} needs materials for:", ", ".join(parts))


main()
