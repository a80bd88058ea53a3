"""Short sounds of the interface and of fights."""

import os
import sys

import numpy as np

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from kit.sound import RATE, band, below, fade, noise, pitch, pluck, save, times


def mixed(*parts):
    """Parts are pairs of a start in seconds and a signal."""
    length = max(round(at * RATE) + len(signal) for at, signal in parts)
    whole = np.zeros(length)
    for at, signal in parts:
        start = round(at * RATE)
        whole[start : start + len(signal)] += signal
    return whole


def click():
    """A fingertip on wood."""
    t = times(0.07)
    knock = np.sin(2 * np.pi * 1150 * t) * np.exp(-t / 0.008) + 0.6 * np.sin(2 * np.pi * 620 * t) * np.exp(-t / 0.014)
    return fade(knock + 0.25 * band(noise(0.07, 1), 2000, 6000) * np.exp(-t / 0.003), 0.0005, 0.02)


def confirm():
    """Two strings, a fifth up."""
    return fade(
        mixed(
            (0, 0.8 * pluck(pitch("D5"), 0.7, 0.6, 0.99, 3)),
            (0.085, pluck(pitch("A5"), 0.8, 0.6, 0.99, 4)),
            (0.085, 0.3 * pluck(pitch("A6"), 0.6, 0.5, 0.985, 5)),
        ),
        0.001,
        0.3,
    )


def error():
    """Two muted strings that don't agree."""
    return fade(
        mixed((0, pluck(pitch("A3"), 0.3, 0.25, 0.95, 6)), (0.11, pluck(pitch("D#3"), 0.42, 0.22, 0.95, 7))), 0.001, 0.12
    )


def swoosh():
    """A spear through the air: the pitch of the wind rises and falls with its speed."""
    t = times(0.34)
    speed = np.sin(np.pi * np.clip(t / 0.30, 0, 1)) ** 2.2
    air = noise(0.34, 8)
    layers = sum(
        band(air, f * 0.8, f * 1.25, 1) * np.exp(-(((np.log2(f) - 8.6 - 2.9 * speed) / 0.75) ** 2))
        for f in (300, 450, 680, 1000, 1500, 2200, 3200, 4600)
    )
    return fade(layers * speed, 0.01, 0.05)


def hit():
    """A dull body, a crack, and dust."""
    t = times(0.36)
    body = np.sin(2 * np.pi * np.cumsum(62 + 130 * np.exp(-t / 0.022)) / RATE) * np.exp(-t / 0.075)
    crack = band(noise(0.36, 9), 700, 3600) * np.exp(-t / 0.014)
    dust = below(noise(0.36, 10), 900) * np.exp(-t / 0.06)
    return fade(np.tanh(1.5 * (body + 0.9 * crack + 0.35 * dust)), 0.0008, 0.1)


if __name__ == "__main__":
    for make, peak in ((click, 0.35), (confirm, 0.5), (error, 0.5), (swoosh, 0.5), (hit, 0.75)):
        save(make.__name__ + ".wav", make(), peak)
