"""The colours of Kestrun's world. All art only uses these colours and mixtures of them."""

import numpy

INK = "1B2030"
PARCHMENT = "F3E6C8"
GOLD = "E0B15A"
LEAF = "6FA04E"
TERRACOTTA = "C4623F"
SKY = "8CC6E7"
NIGHT = "2A3557"
DANGER = "D64545"
MANA = "4C8DD8"

# The factor for the colour of a point on a character that gets no light from the sky.
OCCLUDED = (0.48, 0.46, 0.64)


def rgb(colour):
    """
    Returns a colour as three display values from 0 to 1. The parameter is a hexadecimal text or a tuple of such values.
    """
    if isinstance(colour, str):
        return tuple(int(colour[i:i + 2], 16) / 255 for i in (0, 2, 4))
    return tuple(colour[:3])


def mix(a, b, t):
    """Returns a mixture of two colours: `a` if t is 0, `b` if t is 1."""
    return tuple(x + (y - x) * t for x, y in zip(rgb(a), rgb(b)))


def linear(colour):
    """
    Returns the linear values of a colour with alpha (the fourth value of the tuple, or 1). Blender's colour attributes
    and glTF's COLOR_0 contain such values.
    """
    alpha = colour[3] if len(colour) == 4 else 1.0
    return *(c / 12.92 if c <= 0.04045 else ((c + 0.055) / 1.055) ** 2.4 for c in rgb(colour)), alpha


def occlude(colours, light):
    """
    Darkens rows of linear colours. `light` says for each row how much light it gets from the sky, from 0 to 1.
    """
    darkest = numpy.array(OCCLUDED)
    # The factor is meant for colours as a screen shows them, so convert it for linear values.
    colours[:, :3] *= (darkest + (1 - darkest) * light[:, None]) ** 2.2
