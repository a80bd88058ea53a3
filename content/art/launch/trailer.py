"""
Creates a short video of the valley from the launch pictures. The camera moves over each picture, and then the next one
fades in.
"""

import io
import os
import struct
import subprocess

import numpy as np
from PIL import Image

CONTENT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../..")
WIDTH, HEIGHT, RATE, SECONDS, FADE = 416, 234, 15, 10, 1.5
SOUND_RATE = 22050
# For each picture: the visible part at the start and at the end, as the x and y of its centre from 0 to 1, and its
# width as a share of the picture.
SHOTS = (
    ("package/loadingBg.jpg", (0.36, 0.62, 0.62), (0.62, 0.40, 0.55)),
    ("package/loginBg.jpg", (0.55, 0.50, 1.0), (0.60, 0.46, 0.55)),
)


def crop_frame(image, start, end, share):
    """Returns the visible part of a picture. `share` is the progress from `start` to `end`, from 0 to 1."""
    share = share * share * (3 - 2 * share)
    x, y, wide = (a + (b - a) * share for a, b in zip(start, end))
    width, height = image.size
    half = wide / 2
    x, y = min(max(x, half), 1 - half), min(max(y, half), 1 - half)
    box = ((x - half) * width, (y - half) * height, (x + half) * width, (y + half) * height)
    return np.asarray(image.resize((WIDTH, HEIGHT), Image.LANCZOS, box), np.float32)


def pictures():
    """
    Generates the frames as JPEG data. Each picture fades in while the previous one is still visible, and the last one
    fades to the first.
    """
    shots = [(Image.open(os.path.join(CONTENT, path)).convert("RGB"), start, end) for path, start, end in SHOTS]
    each = SECONDS / len(shots)
    for frame in range(SECONDS * RATE):
        number, time = divmod(frame / RATE, each)
        number = int(number)
        image = crop_frame(*shots[number], time / (each + FADE))
        if time < FADE:
            previous = crop_frame(*shots[number - 1], (time + each) / (each + FADE))
            image = previous + (image - previous) * (time / FADE)
        packed = io.BytesIO()
        Image.fromarray(image.round().astype(np.uint8)).save(packed, "JPEG", quality=72, optimize=True)
        yield packed.getvalue()


def sound():
    """Returns the beginning of the valley's music, with a fade at both ends."""
    music = os.path.join(CONTENT, "resources/Sound/theme.ogg")
    raw = subprocess.run(["oggdec", "--quiet", "--raw", "--output", "-", music], check=True, capture_output=True).stdout
    both = np.frombuffer(raw, "<i2").reshape(-1, 2).mean(1)
    times = np.arange(SECONDS * SOUND_RATE) / SOUND_RATE
    tone = np.interp(times * 44100, np.arange(len(both)), both)
    return (tone * np.clip(np.minimum(times, SECONDS - times) / 0.8, 0, 1)).astype("<i2").tobytes()


def block(name, data):
    """Returns a block of an .avi file: its name, its size and its data. The next block must begin at an even position."""
    return name + struct.pack("<I", len(data)) + data + b"\0" * (len(data) & 1)


def group(name, *blocks):
    """Returns a block that contains others."""
    return block(b"LIST", name + b"".join(blocks))


def create_avi(frames, samples):
    """Returns the data of an .avi file with JPEG frames and uncompressed sound."""
    largest = max(map(len, frames))
    sample_size = 2
    sound_size = SOUND_RATE // RATE * sample_size  # the bytes of sound that belong to a frame

    def stream(kind, coder, rate, length, buffer_size, sample_size, form):
        """Returns the description of a stream. `length` is the number of frames or samples, and `rate` their number per second."""
        head = struct.pack("<4s4sIHHIIIIIIiI4H", kind, coder, 0, 0, 0, 0, 1, rate, 0, length, buffer_size, -1, sample_size, 0, 0, WIDTH,
                           HEIGHT)
        return group(b"strl", block(b"strh", head), block(b"strf", form))

    microseconds, is_interleaved, streams = 1_000_000 // RATE, 0x100, 2
    main = struct.pack("<14I", microseconds, largest * RATE, 0, is_interleaved, len(frames), 0, streams, largest, WIDTH, HEIGHT, 0, 0, 0, 0)
    # The formats begin with the size of the description, or with the numbers for uncompressed sound and one channel.
    image = struct.pack("<IiiHH4sIiiII", 40, WIDTH, HEIGHT, 1, 24, b"MJPG", WIDTH * HEIGHT * 3, 0, 0, 0, 0)
    wave = struct.pack("<HHIIHH", 1, 1, SOUND_RATE, SOUND_RATE * sample_size, sample_size, 8 * sample_size)
    header = group(
        b"hdrl", block(b"avih", main),
        stream(b"vids", b"MJPG", RATE, len(frames), largest, 0, image),
        stream(b"auds", b"\0\0\0\0", SOUND_RATE, len(samples) // sample_size, sound_size, sample_size, wave))
    sounds = [samples[i * sound_size:(i + 1) * sound_size] for i in range(len(frames))]
    body = group(b"movi", *(block(b"00dc", frame) + block(b"01wb", sound) for frame, sound in zip(frames, sounds)))
    return block(b"RIFF", b"AVI " + header + body)


if __name__ == "__main__":
    target = os.path.join(CONTENT, "resources/Scene/Tryout/valley.avi")
    os.makedirs(os.path.dirname(target), exist_ok=True)
    with open(target, "wb") as file:
        file.write(create_avi(list(pictures()), sound()))
    print(f"{os.path.getsize(target) // 1024} KB")
