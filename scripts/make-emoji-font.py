"""Makes assets/fonts/WendralEmoji.ttf from the drawings in assets/emoji.

Each drawing is named for its character. Needs fonttools (Debian:
python3-fonttools), and only when a drawing changes: the font is kept.
"""

import re
from pathlib import Path
from xml.etree import ElementTree

from fontTools.fontBuilder import FontBuilder
from fontTools.misc.transform import Identity, Transform
from fontTools.pens.cu2quPen import Cu2QuPen
from fontTools.pens.transformPen import TransformPen
from fontTools.pens.ttGlyphPen import TTGlyphPen
from fontTools.svgLib.path import parse_path
from fontTools.svgLib.path.shapes import PathBuilder

ASSETS = Path(__file__).parent.parent / "assets"
FAMILY = "WendralEmoji"

# The box of the system's emoji, so that ours stand in line with them.
UNITS = 1024
ADVANCE = 1275
ASCENT = 950
DESCENT = -250
DRAWING = 128
SCALE = (ASCENT - DESCENT) / DRAWING
TO_FONT = Transform(
    SCALE, 0, 0, -SCALE, (ADVANCE - SCALE * DRAWING) / 2, ASCENT
)


def transform_of(element):
    result = Identity
    for kind, numbers in re.findall(r"(\w+)\(([^)]*)\)", element.get("transform", "")):
        values = [float(number) for number in re.split(r"[\s,]+", numbers)]
        if kind == "matrix":
            result = result.transform(values)
        else:
            degrees, x, y = values
            turn = Identity.translate(x, y).rotate(degrees * 3.141592653589793 / 180)
            result = result.transform(turn.translate(-x, -y))
    return result


def draw(elements):
    pen = TTGlyphPen(None)
    for element in elements:
        shape = ElementTree.Element(element.tag, {**element.attrib})
        shape.attrib.pop("transform", None)
        builder = PathBuilder()
        builder.add_path_from_element(shape)
        place = TO_FONT.transform(transform_of(element))
        # Shapes that lie on each other must turn the same way to stay filled.
        mirrored = place[0] * place[3] - place[1] * place[2] > 0
        quadratic = Cu2QuPen(pen, max_err=1, reverse_direction=mirrored)
        for path in builder.paths:
            parse_path(path, TransformPen(quadratic, place))
    return pen.glyph()


def main():
    glyphs = {".notdef": TTGlyphPen(None).glyph()}
    characters = {}
    layers = {}
    colours = []

    for drawing in sorted((ASSETS / "emoji").glob("*.svg")):
        name = f"u{drawing.stem}"
        characters[int(drawing.stem, 16)] = name
        elements = [e for e in ElementTree.parse(drawing).getroot() if e.get("fill")]
        # What is drawn where coloured fonts are unknown.
        glyphs[name] = draw([e for e in elements if e.get("class") == "plain"])
        layers[name] = []
        for place, element in enumerate(elements):
            colour = element.get("fill")
            if colour not in colours:
                colours.append(colour)
            glyphs[f"{name}.{place}"] = draw([element])
            layers[name].append((f"{name}.{place}", colours.index(colour)))

    font = FontBuilder(UNITS, isTTF=True)
    font.setupGlyphOrder(list(glyphs))
    font.setupCharacterMap(characters)
    font.setupGlyf(glyphs)
    font.setupHorizontalMetrics(
        {name: (ADVANCE, getattr(glyph, "xMin", 0)) for name, glyph in glyphs.items()}
    )
    font.setupHorizontalHeader(ascent=ASCENT, descent=DESCENT)
    font.setupNameTable({"familyName": FAMILY, "styleName": "Regular"})
    font.setupOS2(sTypoAscender=ASCENT, sTypoDescender=DESCENT, usWinAscent=ASCENT, usWinDescent=-DESCENT)
    font.setupPost()
    font.setupCOLR(layers)
    font.setupCPAL(
        [[tuple(int(c[i : i + 2], 16) / 255 for i in (1, 3, 5)) + (1,) for c in colours]]
    )
    font.save(ASSETS / "fonts" / f"{FAMILY}.ttf")


main()
