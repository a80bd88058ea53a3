"""Instruments, effects and file output for music and sounds. Signals are arrays of samples from -1 to 1."""

import os
import subprocess
import wave

import numpy as np
from scipy.signal import butter, lfilter, sosfilt

RATE = 44100
OUT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../resources/Sound")
NOTES = {name: i for i, name in enumerate(("C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"))}


def pitch(name):
    """Returns the frequency of a note such as "F#4"."""
    return 440 * 2 ** ((NOTES[name[:-1]] + 12 * int(name[-1]) - 57) / 12)


def times(seconds):
    return np.arange(round(seconds * RATE)) / RATE


def noise(seconds, seed):
    return np.random.default_rng(seed).uniform(-1, 1, round(seconds * RATE))


def band(signal, low, high, order=2):
    return sosfilt(butter(order, [low, high], "bandpass", fs=RATE, output="sos"), signal)


def below(signal, limit, order=2):
    return sosfilt(butter(order, limit, "lowpass", fs=RATE, output="sos"), signal)


def pluck(frequency, seconds=3.5, bright=0.5, ring=0.996, seed=1):
    """
    Returns the sound of a plucked string. A burst of noise repeats in a loop that removes its high frequencies
    gradually.
    """
    period = RATE / frequency
    dull = 0.5 - 0.38 * bright
    whole = int(period - dull)
    rest = period - dull - whole
    loop = np.convolve([1 - dull, dull], [1 - rest, rest]) * ring ** (220 / frequency)
    start = np.zeros(round(seconds * RATE))
    burst = below(np.random.default_rng(seed).uniform(-1, 1, whole * 3), 900 + 6500 * bright)[whole : 2 * whole]
    start[:whole] = burst - burst.mean()
    picked = round(whole * 0.21)  # the position at which the finger plucks the string; overtones with a node there stay silent
    start[picked : picked + whole] -= 0.8 * start[:whole]
    string = lfilter([1], np.concatenate(([1], np.zeros(whole - 1), -loop)), start)
    return fade(string / np.abs(string).max(), 0.001, 0.25)


def flute(frequency, seconds, seed=1):
    """Returns the sound of a wooden flute with some breath. In a long note, the vibrato starts late."""
    t = times(seconds + 0.16)
    wake = np.clip((t - 0.25) / 0.5, 0, 1)
    phase = (
        2
        * np.pi
        * np.cumsum(frequency * (1 + 0.0045 * wake * np.sin(2 * np.pi * 5.1 * t) - 0.012 * np.exp(-t / 0.035)))
        / RATE
    )
    tone = np.sin(phase) + 0.26 * np.sin(2 * phase + 0.4) + 0.10 * np.sin(3 * phase) + 0.03 * np.sin(4 * phase)
    breath = band(noise(len(t) / RATE, seed)[: len(t)], frequency * 0.9, min(frequency * 3, 9000))
    return fade((tone * (1 + 0.10 * wake * np.sin(2 * np.pi * 5.1 * t)) + 0.22 * breath) * 0.6, 0.07, 0.16)


def fade(signal, attack, release):
    signal = signal.copy()
    rise, fall = max(1, round(attack * RATE)), max(1, round(release * RATE))
    signal[:rise] *= np.sin(np.linspace(0, np.pi / 2, rise)) ** 2
    signal[-fall:] *= np.cos(np.linspace(0, np.pi / 2, fall)) ** 2
    return signal


class Loop:
    """Stereo music that repeats without a gap. Sounds that continue after the end are mixed into the beginning."""

    def __init__(self, seconds):
        self.left = np.zeros(round(seconds * RATE))
        self.right = self.left.copy()

    def add(self, signal, at, loud=1.0, side=0.0):
        """Adds a signal at a time in seconds. `side` is -1 for the left and 1 for the right."""
        places = (round(at * RATE) + np.arange(len(signal))) % len(self.left)
        angle = (side + 1) * np.pi / 4
        np.add.at(self.left, places, signal * loud * np.cos(angle))
        np.add.at(self.right, places, signal * loud * np.sin(angle))

    def room(self, share, seconds=2.4, seed=5):
        """Adds the echo of a large, soft room."""
        t = times(seconds)
        for i, name in enumerate(("left", "right")):
            echo = below(noise(seconds, seed + i), 3800, 1) * np.exp(-t * 6.9 / seconds) * np.clip((t - 0.012) / 0.03, 0, 1)
            echo /= np.sqrt((echo**2).sum())
            dry = getattr(self, name)
            wet = np.fft.irfft(np.fft.rfft(dry) * np.fft.rfft(echo, len(dry)), len(dry))
            setattr(self, name, dry + share * wet)

    def stereo(self, peak=0.7):
        both = np.column_stack((self.left, self.right))
        return both / np.abs(both).max() * peak


def save(name, signal, peak=0.7):
    """Writes a .wav file, or an .ogg file with the program oggenc."""
    signal = signal / np.abs(signal).max() * peak
    target = os.path.join(OUT, name)
    os.makedirs(os.path.dirname(target), exist_ok=True)
    plain = os.path.splitext(target)[0] + ".wav"
    with wave.open(plain, "wb") as file:
        file.setnchannels(signal.ndim)
        file.setsampwidth(2)
        file.setframerate(RATE)
        file.writeframes((signal * 32767).astype("<i2").tobytes())
    if target != plain:
        subprocess.run(["oggenc", "--quiet", "--serial", "1", "--quality", "5", "--output", target, plain], check=True)
        os.remove(plain)
