"""Creates the short sounds of the interface, of steps and of fights."""

import os
import sys

import numpy as np

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), ".."))

from kit.sound import RATE, band_pass, fade, low_pass, noise, pitch, pluck, save, times


def mix(*parts):
    """Mixes signals. `parts` are pairs of a start in seconds and a signal."""
    length = max(round(at * RATE) + len(signal) for at, signal in parts)
    whole = np.zeros(length)
    for at, signal in parts:
        start = round(at * RATE)
        whole[start : start + len(signal)] += signal
    return whole


def click():
    """Returns the sound of a click on a button, like a fingertip on wood."""
    t = times(0.07)
    knock = np.sin(2 * np.pi * 1150 * t) * np.exp(-t / 0.008) + 0.6 * np.sin(2 * np.pi * 620 * t) * np.exp(-t / 0.014)
    return fade(knock + 0.25 * band_pass(noise(0.07, 1), 2000, 6000) * np.exp(-t / 0.003), 0.0005, 0.02)


def confirm():
    """Returns the sound of a confirmation: two strings, of which the second one is a fifth higher."""
    return fade(
        mix(
            (0, 0.8 * pluck(pitch("D5"), 0.7, 0.6, 0.99, 3)),
            (0.085, pluck(pitch("A5"), 0.8, 0.6, 0.99, 4)),
            (0.085, 0.3 * pluck(pitch("A6"), 0.6, 0.5, 0.985, 5)),
        ),
        0.001,
        0.3,
    )


def error():
    """Returns the sound of an error: two muted strings with a dissonance."""
    return fade(
        mix((0, pluck(pitch("A3"), 0.3, 0.25, 0.95, 6)), (0.11, pluck(pitch("D#3"), 0.42, 0.22, 0.95, 7))), 0.001, 0.12
    )


def swoosh():
    """Returns the sound of a spear that moves through the air. The pitch of the noise depends on its speed."""
    t = times(0.34)
    speed = np.sin(np.pi * np.clip(t / 0.30, 0, 1)) ** 2.2
    air = noise(0.34, 8)
    layers = sum(
        band_pass(air, f * 0.8, f * 1.25, 1) * np.exp(-(((np.log2(f) - 8.6 - 2.9 * speed) / 0.75) ** 2))
        for f in (300, 450, 680, 1000, 1500, 2200, 3200, 4600)
    )
    return fade(layers * speed, 0.01, 0.05)


def hit():
    """Returns the sound of a hit: a dull impact, a crack, and dust."""
    t = times(0.36)
    body = np.sin(2 * np.pi * np.cumsum(62 + 130 * np.exp(-t / 0.022)) / RATE) * np.exp(-t / 0.075)
    crack = band_pass(noise(0.36, 9), 700, 3600) * np.exp(-t / 0.014)
    dust = low_pass(noise(0.36, 10), 900) * np.exp(-t / 0.06)
    return fade(np.tanh(1.5 * (body + 0.9 * crack + 0.35 * dust)), 0.0008, 0.1)


def step(ground, seed):
    """Returns the sound of a step: a soft heel, then the sole, with the noise of the ground."""
    t = times(0.2)
    heel = np.sin(2 * np.pi * np.cumsum(70 + 60 * np.exp(-t / 0.015)) / RATE) * np.exp(-t / 0.03)
    sole = np.exp(-(((t - 0.045) / 0.022) ** 2))
    if ground == "grass":
        rustle = band_pass(noise(0.2, seed), 900, 4200, 1) * (0.5 * sole + 0.5 * np.exp(-t / 0.03))
        return fade(0.5 * heel + 0.55 * rustle, 0.003, 0.06)
    grit = band_pass(noise(0.2, seed), 1500, 5200, 1) * sole * (noise(0.2, seed + 1) > 0.55)
    knock = band_pass(noise(0.2, seed + 2), 260, 900) * np.exp(-t / 0.012)
    return fade(0.5 * heel + 0.9 * knock + 0.35 * grit, 0.001, 0.05)


def splash():
    """Returns the sound of a step in shallow water, with a few drops."""
    t = times(0.4)
    parts = [(0, 0.9 * band_pass(noise(0.4, 71), 350, 2600, 1) * np.exp(-(((t - 0.04) / 0.035) ** 2))),
             (0.05, 0.35 * band_pass(noise(0.3, 72), 1800, 6000, 1) * np.exp(-times(0.3) / 0.07))]
    for i, (at, high) in enumerate(((0.09, 900), (0.15, 1250), (0.2, 1050))):
        s = times(0.07)
        parts.append((at, (0.2 - 0.04 * i) * np.sin(2 * np.pi * np.cumsum(high * (1 + 6 * s)) / RATE) * np.exp(-s / 0.014)))
    return fade(mix(*parts), 0.004, 0.12)


def hooves():
    """Returns the loop of a canter: four hooves on grass, at the same times as in the pony's clip."""
    length, beats = 0.6, ((0.0, 0.8, 81), (0.14, 0.7, 82), (0.4, 1.0, 83), (0.56, 0.75, 84))
    loop = np.zeros(round(length * RATE))
    for phase, loud, seed in beats:
        t = times(0.16)
        thud = np.sin(2 * np.pi * np.cumsum(64 + 70 * np.exp(-t / 0.012)) / RATE) * np.exp(-t / 0.03)
        beat = loud * fade(thud + 0.35 * band_pass(noise(0.16, seed), 350, 1500) * np.exp(-t / 0.02), 0.002, 0.04)
        # Sounds that continue after the end are mixed into the beginning.
        np.add.at(loop, (round(phase * length * RATE) + np.arange(len(beat))) % len(loop), beat)
    return loop


def throat(seconds, low, rough, mouth, seed):
    """
    Returns the voice of a monster: a trembling tone, filtered as if by a mouth that opens and closes. `low` is the pitch,
    and `mouth` the frequency that the mouth amplifies, both in Hz.
    """
    t = times(seconds)
    openness = np.sin(np.pi * np.clip(t / seconds, 0, 1)) ** 0.6
    frequencies = low * (1 + 0.12 * openness + 0.05 * np.sin(2 * np.pi * 9 * t)) * (1 + rough * low_pass(noise(seconds, seed), 40) * 3)
    phase = 2 * np.pi * np.cumsum(frequencies) / RATE
    tone = sum(np.sin(n * phase) / n for n in range(1, 14))
    voice = band_pass(tone, mouth * 0.7, mouth * 1.4, 1) + 0.5 * band_pass(tone, mouth * 2, mouth * 3, 1)
    return fade(voice * openness, 0.03, 0.1)


def bleat():
    """Returns the sound of a mossram that was hit."""
    t = times(0.5)
    return throat(0.5, 165, 0.1, 620, 21) * (0.75 + 0.25 * np.sin(2 * np.pi * 11 * t))


def snort():
    """Returns the sound of a mossram that breathes out twice through its nose, before it charges."""
    def puff(seed):
        t = times(0.17)
        return fade(band_pass(noise(0.17, seed), 350, 2200, 1) * np.exp(-t / 0.05), 0.008, 0.05)

    return mix((0, puff(22)), (0.14, 0.8 * puff(23)))


def gust():
    """Returns the sound of a windling: a long breath that whistles a little."""
    t = times(0.7)
    rise = np.sin(np.pi * t / 0.7) ** 1.5
    air = noise(0.7, 24)
    whistle = np.sin(2 * np.pi * np.cumsum(720 + 260 * rise) / RATE) * rise**2
    return fade(sum(band_pass(air, f * 0.8, f * 1.3, 1) * rise ** (1 + f / 1500) for f in (350, 700, 1300)) + 0.07 * whistle, 0.02, 0.12)


def cry():
    """Returns the call of a distant kestrel: three short notes with a falling pitch."""
    def note(high):
        t = times(0.12)
        tone = np.sin(2 * np.pi * np.cumsum(high * (1 - 1.3 * t)) / RATE)
        return fade(tone + 0.25 * np.sin(4 * np.pi * np.cumsum(high * (1 - 1.3 * t)) / RATE), 0.015, 0.05)

    return mix((0, 0.7 * note(2500)), (0.14, note(2600)), (0.28, 0.8 * note(2450)))


def rocks():
    """Returns the sound of the Old Cairn's fists: a deep impact, and rolling stones."""
    t = times(1.3)
    impact = np.sin(2 * np.pi * np.cumsum(38 + 50 * np.exp(-t / 0.05)) / RATE) * np.exp(-t / 0.22)
    parts = [(0, 1.2 * impact), (0, 0.8 * low_pass(noise(1.3, 25), 500) * np.exp(-t / 0.16))]
    rng = np.random.default_rng(26)
    for at in np.sort(rng.uniform(0.08, 1.0, 14)):
        s = times(0.08)
        parts.append((at, 0.4 * (1.1 - at) * band_pass(noise(0.08, int(at * 1000)), 300, rng.uniform(900, 2200)) * np.exp(-s / 0.014)))
    return fade(np.tanh(mix(*parts)), 0.001, 0.25)


def tread():
    """Returns the sound of the Old Cairn's steps: a softer deep impact, and gravel."""
    t = times(0.45)
    impact = np.sin(2 * np.pi * np.cumsum(58 + 70 * np.exp(-t / 0.04)) / RATE) * np.exp(-t / 0.1)
    thud = 1.2 * low_pass(noise(0.45, 27), 420) * np.exp(-t / 0.06)
    gravel = 0.2 * band_pass(noise(0.45, 28), 600, 1800) * np.exp(-t / 0.09)
    return fade(0.7 * impact + thud + gravel, 0.004, 0.15)


def frost():
    """Returns the sound of growing ice: small bells with a rising pitch."""
    notes = ("D6", "F#6", "A6", "B6", "D7", "F#7")
    parts = [(0.035 * i, (0.9 - 0.05 * i) * pluck(pitch(note), 0.6, 0.9, 0.985, 30 + i)) for i, note in enumerate(notes)]
    t = times(0.5)
    return fade(mix(*parts, (0, 0.15 * band_pass(noise(0.5, 37), 4000, 9000) * np.exp(-t / 0.12))), 0.001, 0.3)


def blessing():
    """Returns the sound of a blessing: a chord with rising notes."""
    notes = ("D4", "A4", "D5", "F#5", "A5")
    parts = [(0.07 * i, (0.9 - 0.1 * i) * pluck(pitch(note), 1.5, 0.5, 0.994, 40 + i)) for i, note in enumerate(notes)]
    return fade(mix(*parts), 0.001, 0.5)


def picked():
    """Returns the sound of picking up a thing."""
    return fade(mix((0, 0.7 * pluck(pitch("A5"), 0.4, 0.6, 0.985, 50)), (0.06, pluck(pitch("D6"), 0.5, 0.6, 0.985, 51))), 0.001, 0.2)


def page():
    """Returns the sound of a window that opens, like parchment."""
    t = times(0.2)
    two_rustles = np.exp(-(((t - 0.05) / 0.03) ** 2)) + 0.6 * np.exp(-(((t - 0.12) / 0.03) ** 2))
    return fade(band_pass(noise(0.2, 52), 1200, 5000, 1) * two_rustles, 0.004, 0.05)


def arrival():
    """Returns the sound for the name of a place: two deep strings, then three higher ones."""
    notes = ((0, "D3", 1.0), (0.02, "A3", 0.8), (0.45, "F#4", 0.7), (0.62, "A4", 0.7), (0.95, "D5", 0.6))
    return fade(mix(*((at, loud * pluck(pitch(n), 2.6, 0.4, 0.997, 60 + i)) for i, (at, n, loud) in enumerate(notes))), 0.001, 0.9)


if __name__ == "__main__":
    # Each sound with its highest value.
    for make, peak in (
        (click, 0.35), (confirm, 0.5), (error, 0.5), (swoosh, 0.5), (hit, 0.75), (bleat, 0.45), (snort, 0.4), (gust, 0.45), (cry, 0.35),
        (rocks, 0.75), (frost, 0.45), (blessing, 0.5), (picked, 0.45), (page, 0.35), (arrival, 0.5), (hooves, 0.4),
        (tread, 0.45), (splash, 0.35),
    ):
        save(make.__name__ + (".ogg" if make is arrival else ".wav"), make(), peak)
    for ground in ("grass", "stone"):
        for number, seed in ((1, 11), (2, 16)):
            save(f"step_{ground}{number}.wav", step(ground, seed), 0.35)
