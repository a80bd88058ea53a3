"""The colours of Kestrun's world. Art uses these and mixtures of them, nothing else."""

INK = "1B2030"
PARCHMENT = "F3E6C8"
GOLD = "E0B15A"
LEAF = "6FA04E"
TERRACOTTA = "C4623F"
SKY = "8CC6E7"
NIGHT = "2A3557"
DANGER = "D64545"
MANA = "4C8DD8"


def rgb(colour):
    """A colour as three display values from 0 to 1; takes a hex text or such a triple."""
    if isinstance(colour, str):
        return tuple(int(colour[i:i + 2], 16) / 255 for i in (0, 2, 4))
    return tuple(colour[:3])


def mix(a, b, t):
    """The colour a share t of the way from a to b."""
    return tuple(x + (y - x) * t for x, y in zip(rgb(a), rgb(b)))


def linear(colour):
    """Linear values with alpha (a fourth value, or 1), which Blender's colour attributes and glTF's COLOR_0 hold."""
    return tuple(c / 12.92 if c <= 0.04045 else ((c + 0.055) / 1.055) ** 2.4 for c in rgb(colour)) + (colour[3] if len(colour) == 4 else 1.0,)
