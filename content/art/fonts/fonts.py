"""
Creates the two fonts of the interface. This needs the Debian packages fonts-averia-gwf, fonts-averia-serif-gwf,
fonts-lxgw-wenkai and python3-fonttools.

The font for titles is an unchanged copy of Averia Serif Bold. The font for other texts combines the Latin letters of Averia
with the other letters of LXGW WenKai, because players have names in many languages. Its Chinese characters are limited to
those of GB 2312. Changed fonts must not have the names of their sources, so this one has a name of its own.
"""

import os
import shutil

from fontTools.pens.cu2quPen import Cu2QuPen
from fontTools.pens.transformPen import TransformPen
from fontTools.pens.ttGlyphPen import TTGlyphPen
from fontTools.subset import Options, Subsetter
from fontTools.ttLib import TTFont

HERE = os.path.dirname(os.path.abspath(__file__))
RESULTS = os.path.join(HERE, "../../resources/Fonts")
SOURCES = "/usr/share/fonts/truetype"
LATIN = f"{SOURCES}/averia-gwf/AveriaGWF-Regular.ttf"
CHINESE = f"{SOURCES}/lxgw-wenkai/LXGWWenKai-Bold.ttf"
DISPLAY = f"{SOURCES}/averia-gwf/AveriaSerifGWF-Bold.ttf"

# Latin letters and digits, punctuation, arrows, Chinese punctuation, and Latin letters with the width of Chinese ones.
SIGN_RANGES = (0x20, 0x7F), (0xA0, 0x250), (0x2010, 0x2040), (0x2190, 0x21A0), (0x3000, 0x3020), (0xFF01, 0xFF5F)
SIGNS = "".join(chr(code) for start, end in SIGN_RANGES for code in range(start, end)) + "€™−×÷≤≥≈∞■□▲△▶▼◀◆◇○●★☆♥✓"
# Greek and Cyrillic, Vietnamese, and Japanese kana.
LETTER_RANGES = (0x370, 0x530), (0x1E00, 0x2000), (0x3040, 0x3100)
LETTERS = "".join(chr(code) for start, end in LETTER_RANGES for code in range(start, end))


def chinese_characters():
    """Returns all characters of GB 2312. Its more common half isn't enough, because it has no character for a kite."""
    cells = (bytes((row, cell)) for row in range(0xB0, 0xF8) for cell in range(0xA1, 0xFF))
    return "".join(cell.decode("gb2312", "ignore") for cell in cells)


def take_glyphs(target, source, characters):
    """Replaces glyphs with those of another font, scaled to the units of the target font."""
    scale = target["head"].unitsPerEm / source["head"].unitsPerEm
    outlines, names, own_names = source.getGlyphSet(), source.getBestCmap(), target.getBestCmap()
    for code in map(ord, characters):
        if code not in names or code not in own_names:
            continue
        pen = TTGlyphPen(None)
        outlines[names[code]].draw(TransformPen(_Flat(pen, outlines), (scale, 0, 0, scale, 0, 0)))
        glyph = pen.glyph()
        target["glyf"][own_names[code]] = glyph
        glyph.recalcBounds(target["glyf"])
        target["hmtx"][own_names[code]] = (round(outlines[names[code]].width * scale), getattr(glyph, "xMin", 0))


class _Flat(Cu2QuPen):
    """Draws composite glyphs as plain outlines."""

    def __init__(self, pen, outlines):
        super().__init__(pen, 1.0)
        self.outlines = outlines

    def addComponent(self, name, transformation):
        self.outlines[name].draw(TransformPen(self, transformation))


def rename(font, family):
    """Replaces all names and descriptions in a font, except for the copyright and the licence."""
    table = font["name"]
    copyright, licence, licence_url = (table.getDebugName(key) for key in (0, 13, 14))
    table.names = []
    for key, text in {
        0: "Copyright 2011 Dan Sayers; " + " ".join(copyright.split()),
        13: licence,
        14: licence_url,
        1: family,
        2: "Regular",
        3: f"{family} 1",
        4: family,
        5: "Version 1.000",
        6: family.replace(" ", ""),
    }.items():
        table.setName(text, key, 3, 1, 0x409)  # for Windows, in Unicode and English


def create_text_font():
    """Creates the font for all texts except titles."""
    font = TTFont(CHINESE, recalcTimestamp=False)
    options = Options()
    options.layout_features, options.hinting, options.notdef_outline, options.name_IDs = [], False, True, ["*"]
    options.drop_tables += ["GSUB", "GPOS", "GDEF", "vhea", "vmtx", "VORG", "BASE"]
    subsetter = Subsetter(options)
    subsetter.populate(text=SIGNS + LETTERS + chinese_characters())
    subsetter.subset(font)
    take_glyphs(font, TTFont(LATIN), SIGNS)
    rename(font, "Kestrun Text")
    font.save(os.path.join(RESULTS, "WRYH.ttf"))


if __name__ == "__main__":
    os.makedirs(RESULTS, exist_ok=True)
    shutil.copyfile(DISPLAY, os.path.join(RESULTS, "AveriaSerif-Bold.ttf"))
    create_text_font()
