"""Writes src/register/cart/lines/lineIcons.woff2: the icons of a cart line as letters of a typeface.

    pip install fonttools brotli shapely && python3 scripts/lineIcons.py

Each icon is one path on a field of 24 by 24 (the shapes are those of lucide), drawn with a round pen 2 wide.
"""
import math
import re
from pathlib import Path

from fontTools.fontBuilder import FontBuilder
from fontTools.pens.ttGlyphPen import TTGlyphPen
from shapely import LineString, MultiPolygon, unary_union

ICONS = {
    "×": "M10 11v6M14 11v6M19 6v14a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2V6M3 6h18M8 6V4a2 2 0 0 1 2-2h4a2 2 0 0 1 2 2v2",
    "−": "M5 12h14",
    "+": "M5 12h14M12 5v14",
    "≡": "M21 9a2.4 2.4 0 0 0-.706-1.706l-3.588-3.588A2.4 2.4 0 0 0 15 3H5a2 2 0 0 0-2 2v14a2 2 0 0 0 2 2h14a2 2 0 0 0 2-2zM15 3v5a1 1 0 0 0 1 1h5",
    "○": "M2 12a10 10 0 1 0 20 0a10 10 0 1 0-20 0M12 6v6l4 2",
    "%": "M19 5L5 19M4 6.5a2.5 2.5 0 1 0 5 0a2.5 2.5 0 1 0-5 0M15 17.5a2.5 2.5 0 1 0 5 0a2.5 2.5 0 1 0-5 0",
    "i": "M2 12a10 10 0 1 0 20 0a10 10 0 1 0-20 0M12 16v-4M12 8h.01",
}
SCALE = 100
ARGUMENTS = {"m": 2, "l": 2, "h": 1, "v": 1, "a": 7, "z": 0}


def arc(start, radius, is_large, sweep, end):
    """The points of a circle's arc, the first left out."""
    chord = math.dist(start, end)
    radius = max(radius, chord / 2)
    middle = ((start[0] + end[0]) / 2, (start[1] + end[1]) / 2)
    height = math.sqrt(max(0, radius**2 - (chord / 2) ** 2)) * (-1 if is_large == sweep else 1)
    centre = (middle[0] - height * (end[1] - start[1]) / chord, middle[1] + height * (end[0] - start[0]) / chord)
    first = math.atan2(start[1] - centre[1], start[0] - centre[0])
    turn = (math.atan2(end[1] - centre[1], end[0] - centre[0]) - first) % math.tau
    turn = turn if sweep else turn - math.tau
    return [(centre[0] + radius * math.cos(first + turn * step / 24), centre[1] + radius * math.sin(first + turn * step / 24)) for step in range(1, 25)]


def lines(path):
    drawn = []
    x = y = 0.0
    for command, text in re.findall(r"([a-zA-Z])([^a-zA-Z]*)", path):
        kind = command.lower()
        numbers = [float(number) for number in re.findall(r"-?(?:\d+\.?\d*|\.\d+)", text)]
        if kind == "z":
            drawn[-1].append(drawn[-1][0])
        for at in range(0, len(numbers), ARGUMENTS[kind] or 1):
            values = numbers[at : at + ARGUMENTS[kind]]
            from_x, from_y = (x, y) if command.islower() else (0, 0)
            start = (x, y)
            if kind == "h":
                x = from_x + values[0]
            elif kind == "v":
                y = from_y + values[0]
            else:
                x, y = from_x + values[-2], from_y + values[-1]
            if kind == "m":
                drawn.append([(x, y)])
            elif kind == "a":
                drawn[-1] += arc(start, values[0], bool(values[3]), bool(values[4]), (x, y))
            else:
                drawn[-1].append((x, y))
    return drawn


def glyph(path):
    shape = unary_union([LineString(line).buffer(1, quad_segs=12) for line in lines(path)]).simplify(0.008)
    pen = TTGlyphPen(None)
    for polygon in shape.geoms if isinstance(shape, MultiPolygon) else [shape]:
        polygon = polygon.normalize()
        for ring in [polygon.exterior, *polygon.interiors]:
            points = [(round(x * SCALE), round((24 - y) * SCALE)) for x, y in ring.coords[:-1]]
            pen.moveTo(points[0])
            for point in points[1:]:
                pen.lineTo(point)
            pen.closePath()
    return pen.glyph()


def main():
    names = {f"icon{position}": character for position, character in enumerate(ICONS)}
    glyphs = {".notdef": TTGlyphPen(None).glyph(), **{name: glyph(ICONS[character]) for name, character in names.items()}}
    font = FontBuilder(24 * SCALE, isTTF=True)
    font.setupGlyphOrder(list(glyphs))
    font.setupCharacterMap({ord(character): name for name, character in names.items()})
    font.setupGlyf(glyphs)
    font.setupHorizontalMetrics({name: (24 * SCALE, getattr(drawn, "xMin", 0)) for name, drawn in glyphs.items()})
    font.setupHorizontalHeader(ascent=24 * SCALE, descent=0)
    font.setupNameTable({"familyName": "Line icons", "styleName": "Regular"})
    font.setupOS2(sTypoAscender=24 * SCALE, sTypoDescender=0, sTypoLineGap=0, usWinAscent=24 * SCALE, usWinDescent=0)
    font.setupPost()
    font.font.flavor = "woff2"
    font.save(Path(__file__).parent.parent / "src/register/cart/lines/lineIcons.woff2")


main()
