#!/usr/bin/env python3
"""sea.py
Makes what one hears out on the breakwater, into data/audio: waves.wav (wind, and water on both sides), halyards.wav
(ropes that strike their masts) and rigging.wav (a ship that passes). All but the last go round without a seam."""
import array, math, os, random, wave

RATE = 11025

def noise(count, low, high):
    """Between two pitches, and the same at its end as at its beginning."""
    a, b, slow, fast, out = low / RATE * 6.28, high / RATE * 6.28, 0.0, 0.0, []
    lead = RATE // 2
    values = [random.uniform(-1, 1) for _ in range(count)]
    for i in range(-lead, count):
        value = values[i % count]
        fast += (value - fast) * min(b, 1)
        slow += (fast - slow) * min(a, 1)
        if i >= 0:
            out.append(fast - slow)
    return out

def swell(count, turns, phase, least):
    """A wave that comes in quickly and runs out slowly, so many times."""
    return [least + (1 - least) * (.5 + .5 * math.sin(6.283 * turns * i / count + phase + .6 * math.sin(6.283 * turns * i / count)))
            ** 2 for i in range(count)]

def mix(count, parts):
    out = [0.0] * count
    for loudness, sound, shape in parts:
        for i in range(count):
            out[i] += loudness * sound[i] * shape[i]
    return out

def strike(out, at, pitch, loudness, seconds):
    for i in range(int(seconds * RATE)):
        t = i / RATE
        value = sum(share * math.sin(6.283 * pitch * n * t) * math.exp(-t * fall)
                    for n, share, fall in ((1, 1, 9), (2.76, .5, 16), (5.4, .25, 30)))
        out[(int(at * RATE) + i) % len(out)] += value * loudness

def write(name, out, peak):
    scale = peak * 32767 / max(map(abs, out))
    with wave.open(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../data/audio", name), "wb") as to:
        to.setparams((1, 2, RATE, 0, "NONE", ""))
        to.writeframes(array.array("h", (round(value * scale) for value in out)).tobytes())

random.seed(19)
count = 16 * RATE
write("waves.wav", mix(count, [(1.2, noise(count, 60, 420), swell(count, 3, 0, .25)),
                               (1.0, noise(count, 120, 900), swell(count, 2, 2.2, .15)),
                               (.4, noise(count, 900, 3500), swell(count, 3, .5, .02)),
                               (.5, noise(count, 350, 600), swell(count, 1, 4, .4))]), .5)

out = [0.0] * (9 * RATE)
for at in (.3, .62, 1.5, 3.1, 3.36, 3.9, 5.7, 7.2, 7.5):
    strike(out, at, random.choice((1180, 1320, 1490)), random.uniform(.4, 1), .5)
write("halyards.wav", out, .5)

count = 14 * RATE
fade = [math.sin(math.pi * i / count) ** 1.5 for i in range(count)]
bow = mix(count, [(1, noise(count, 200, 1800), fade), (.8, noise(count, 60, 300), fade)])
for at in (2.5, 4.1, 6.4, 8.2, 10.3):        # a yard creaks
    pitch, length = random.uniform(150, 210), int(.7 * RATE)
    for i in range(length):
        t = i / RATE
        saw = (t * pitch * (1 + .25 * t)) % 1 - .5
        bow[int(at * RATE) + i] += .16 * saw * math.sin(math.pi * i / length) * fade[int(at * RATE)] * (1 + math.sin(t * 190))
for at in (5.2, 7.1, 7.4):
    strike(bow, at, 900, .07, .5)
write("rigging.wav", bow, .7)
