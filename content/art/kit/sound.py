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
    halftones = NOTES[name[:-1]] + 12 * int(name[-1])
    return 440 * 2 ** ((halftones - 57) / 12)  # A4 has 440 Hz, and is the note 57 if C0 is the note 0


def times(seconds):
    """Returns the time of each sample."""
    return np.arange(round(seconds * RATE)) / RATE


def noise(seconds, seed):
    return np.random.default_rng(seed).uniform(-1, 1, round(seconds * RATE))


def band_pass(signal, low, high, order=2):
    """Removes the frequencies below `low` and above `high`, in Hz."""
    return sosfilt(butter(order, [low, high], "bandpass", fs=RATE, output="sos"), signal)


def low_pass(signal, limit, order=2):
    """Removes the frequencies above `limit`, in Hz."""
    return sosfilt(butter(order, limit, "lowpass", fs=RATE, output="sos"), signal)


def pluck(frequency, seconds=3.5, bright=0.5, ring=0.996, seed=1):
    """
    Returns the sound of a plucked string. A burst of noise repeats in a loop that removes its high frequencies
    gradually. `bright` is the share of high frequencies, and `ring` how much of the sound each repetition keeps.
    """
    # The loop consists of a delay by whole samples, and of a filter that mixes neighbouring samples. The latter makes the
    # sound duller, and delays it by the remaining part of the period.
    period = RATE / frequency
    dullness = 0.5 - 0.38 * bright
    delay = int(period - dullness)
    remainder = period - dullness - delay
    loop = np.convolve([1 - dullness, dullness], [1 - remainder, remainder]) * ring ** (220 / frequency)

    start = np.zeros(round(seconds * RATE))
    burst = low_pass(np.random.default_rng(seed).uniform(-1, 1, delay * 3), 900 + 6500 * bright)[delay : 2 * delay]
    start[:delay] = burst - burst.mean()
    picked = round(delay * 0.21)  # the position at which the finger plucks the string; overtones with a node there stay silent
    start[picked : picked + delay] -= 0.8 * start[:delay]
    string = lfilter([1], np.concatenate(([1], np.zeros(delay - 1), -loop)), start)
    return fade(string / np.abs(string).max(), 0.001, 0.25)


def flute(frequency, seconds, seed=1):
    """Returns the sound of a wooden flute with some breath. In a long note, the vibrato starts late."""
    t = times(seconds + 0.16)
    vibrato_strength = np.clip((t - 0.25) / 0.5, 0, 1)
    # The pitch starts a little too low.
    pitches = frequency * (1 + 0.0045 * vibrato_strength * np.sin(2 * np.pi * 5.1 * t) - 0.012 * np.exp(-t / 0.035))
    phase = 2 * np.pi * np.cumsum(pitches) / RATE
    tone = np.sin(phase) + 0.26 * np.sin(2 * phase + 0.4) + 0.10 * np.sin(3 * phase) + 0.03 * np.sin(4 * phase)
    breath = band_pass(noise(len(t) / RATE, seed)[: len(t)], frequency * 0.9, min(frequency * 3, 9000))
    return fade((tone * (1 + 0.10 * vibrato_strength * np.sin(2 * np.pi * 5.1 * t)) + 0.22 * breath) * 0.6, 0.07, 0.16)


def fade(signal, attack, release):
    """Fades a signal in and out. `attack` and `release` are the durations in seconds."""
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

    def add(self, signal, at, volume=1.0, pan=0.0):
        """Adds a signal at a time in seconds. `pan` is -1 for the left and 1 for the right."""
        samples = (round(at * RATE) + np.arange(len(signal))) % len(self.left)
        angle = (pan + 1) * np.pi / 4
        np.add.at(self.left, samples, signal * volume * np.cos(angle))
        np.add.at(self.right, samples, signal * volume * np.sin(angle))

    def add_echo(self, share, seconds=2.4, seed=5):
        """Adds the echo of a large, soft room."""
        t = times(seconds)
        for i, name in enumerate(("left", "right")):
            echo = low_pass(noise(seconds, seed + i), 3800, 1) * np.exp(-t * 6.9 / seconds) * np.clip((t - 0.012) / 0.03, 0, 1)
            echo /= np.sqrt((echo**2).sum())
            dry = getattr(self, name)
            wet = np.fft.irfft(np.fft.rfft(dry) * np.fft.rfft(echo, len(dry)), len(dry))
            setattr(self, name, dry + share * wet)

    def stereo(self, peak=0.7):
        """Returns both channels, with `peak` as the highest value."""
        both = np.column_stack((self.left, self.right))
        return both / np.abs(both).max() * peak


def save(name, signal, peak=0.7):
    """Writes a .wav file, or an .ogg file with the program oggenc. The highest value of the signal becomes `peak`."""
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
