"""
Creates the valley's music: a harp, a flute, a soft background chord and wind, in sixteen bars that repeat without a
gap.
"""

import os
import sys

import numpy as np

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from kit.sound import RATE, Loop, fade, flute, pitch, pluck, save, times

BEAT = 60 / 78
BAR = 4 * BEAT

# One row for each bar: the bass note, the chord for the harp and the background, and the flute's notes with their
# lengths in beats. A "-" is a rest.
SONG = [
    ("D2", "D3 A3 D4 F#4 A4", "F#5 1.5 E5 .5 D5 1 A4 1"),
    ("B1", "B2 F#3 B3 D4 F#4", "B4 2 D5 1 E5 1"),
    ("G1", "G2 D3 B3 D4 G4", "D5 1.5 B4 .5 A4 1 B4 1"),
    ("A1", "A2 E3 A3 D4 E4", "A4 3 - 1"),
    ("D2", "D3 A3 D4 F#4 A4", "F#5 1.5 G5 .5 A5 1 F#5 1"),
    ("F#1", "F#2 C#3 A3 C#4 F#4", "E5 2 C#5 1 E5 1"),
    ("G1", "G2 D3 B3 D4 G4", "D5 1 E5 1 B4 1 D5 1"),
    ("A1", "A2 E3 A3 C#4 E4", "E5 3 - 1"),
    ("B1", "B2 F#3 B3 D4 F#4", "- 2 F#5 1 A5 1"),
    ("G1", "G2 D3 B3 D4 G4", "B5 1.5 A5 .5 G5 1 D5 1"),
    ("F#1", "F#2 D3 A3 D4 F#4", "A5 2 F#5 1 D5 1"),
    ("A1", "A2 E3 A3 C#4 E4", "E5 3 - 1"),
    ("G1", "G2 D3 B3 D4 G4", "G5 1.5 F#5 .5 D5 1 B4 1"),
    ("F#1", "F#2 D3 A3 D4 F#4", "A4 1 D5 1 F#5 2"),
    ("E2", "E2 B2 G3 D4 E4", "E5 1.5 D5 .5 B4 1 D5 1"),
    ("A1", "A2 E3 A3 D4 E4", "D5 2 C#5 1.5 - .5"),
]
ARPEGGIO = (0, 1, 2, 3, 4, 3, 2, 1)
QUIET_BARS = (0, 8)  # the harp plays fewer notes at the start of each half


def harp(music, rng):
    for bar, (bass, chord, _) in enumerate(SONG):
        notes = chord.split()
        music.add(pluck(pitch(bass) * 2, 4.5, 0.28, 0.998, bar), bar * BAR, 0.50, -0.1)
        for i, step in enumerate(ARPEGGIO):
            if bar in QUIET_BARS and i % 2:
                continue
            accent = 1.0 if i == 0 else 0.72 if i == 4 else 0.56
            at = bar * BAR + i * BEAT / 2 + rng.normal(0, 0.006)
            music.add(
                pluck(pitch(notes[step]), 3.2, 0.42 + 0.16 * accent, 0.9965, bar * 8 + i),
                at,
                0.42 * accent * rng.uniform(0.88, 1.1),
                -0.35 + 0.14 * step,
            )


def melody(music, rng):
    for bar, (_, _, line) in enumerate(SONG):
        at = bar * BAR
        words = line.split()
        for note, beats in zip(words[::2], map(float, words[1::2])):
            if note != "-":
                music.add(flute(pitch(note), beats * BEAT * 0.96, bar), at + 0.012 + rng.normal(0, 0.007), 0.17, 0.22)
                # A string plays the long notes too, an octave higher and very quietly.
                if beats >= 1.5:
                    music.add(pluck(pitch(note) * 2, 2.4, 0.35, 0.995, bar + 90), at, 0.07, 0.55)
            at += beats * BEAT


def pad(music):
    for bar, (_, chord, _) in enumerate(SONG):
        t = times(BAR + 1.6)
        for i, note in enumerate(chord.split()[1:]):
            for side in (-1, 1):
                f = pitch(note) * (1 + side * 0.0016)
                tone = sum(np.sin(2 * np.pi * f * n * t + i + n * side) / n**2.1 for n in range(1, 6))
                swell = 1 + 0.15 * np.sin(2 * np.pi * 0.31 * t + i * 2)
                music.add(fade(tone * swell, 1.5, 1.6), bar * BAR - 0.5, 0.027, side * 0.8)


def wind(music, rng):
    """
    Adds the wind. Its noise only contains waves that fit into the loop a whole number of times, so that there is no gap
    at the end.
    """
    length = len(music.left)
    frequencies = np.fft.rfftfreq(length, 1 / RATE)
    shape = np.exp(-((np.log(np.maximum(frequencies, 1) / 480) / 0.55) ** 2))
    t = np.arange(length) / length
    for name, phase in (("left", 0.0), ("right", 1.3)):
        air = np.fft.irfft(shape * np.exp(2j * np.pi * rng.random(len(shape))), length)
        gusts = 0.45 + 0.35 * np.sin(2 * np.pi * 3 * t + phase) + 0.20 * np.sin(2 * np.pi * 7 * t + 2 * phase)
        setattr(music, name, getattr(music, name) + 0.024 * air / air.std() * gusts)


if __name__ == "__main__":
    dice = np.random.default_rng(7)
    music = Loop(len(SONG) * BAR)
    harp(music, dice)
    melody(music, dice)
    pad(music)
    music.add_echo(0.42)
    wind(music, dice)
    save("theme.ogg", music.stereo())
