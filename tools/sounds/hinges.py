#!/usr/bin/env python3
"""hinges.py
Makes what opens beside doors, into data/audio: gate.wav (iron bars that have rusted) and creak.wav (a
wooden door)."""
import array, math, os, random, wave

RATE = 22050

def ring(out, at, partials, loudness, fall):
    """Something is struck. Higher partials end sooner."""
    for i in range(min(len(out) - int(at * RATE), int(1.4 * RATE))):
        t = i / RATE
        out[int(at * RATE) + i] += loudness * sum(math.exp(-t * fall * (1 + n)) * math.sin(6.283 * pitch * t) / (1 + n)
                                                  for n, pitch in enumerate(partials))

def slip(out, at, seconds, slips, partials, loudness, fall):
    """It sticks and slips, so many times a second, quicker in the middle; each time it rings a little."""
    phase = last = 0
    for i in range(int(seconds * RATE)):
        share = i / (seconds * RATE)
        phase += slips * (.6 + .8 * math.sin(math.pi * share)) * random.uniform(.8, 1.2) / RATE
        if int(phase) > last:
            last = int(phase)
            ring(out, at + i / RATE, partials, loudness * math.sin(math.pi * share) * random.uniform(.5, 1), fall)

def write(name, out, peak):
    scale = peak * 32767 / max(map(abs, out))
    with wave.open(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../data/audio", name), "wb") as to:
        to.setparams((1, 2, RATE, 0, "NONE", ""))
        to.writeframes(array.array("h", (round(value * scale) for value in out)).tobytes())

random.seed(7)
gate = [0.0] * int(2.3 * RATE)
ring(gate, 0, (1430, 2210, 3570), .9, 24)                       # the bolt
slip(gate, .12, .8, 150, (1130, 2290, 3480), .22, 60)
slip(gate, .8, .45, 190, (1390, 2760, 4100), .18, 60)
ring(gate, 1.28, (212, 583, 1147, 1893, 2790), 1.2, 3.4)        # the bars tremble
write("gate.wav", gate, .8)

def wood(out, at, pitch, loudness):
    """Two pieces of it meet."""
    ring(out, at, (pitch, pitch * 2.3, pitch * 4.1), loudness, 22)
    last = 0
    for i in range(int(.05 * RATE)):
        last += .35 * (random.uniform(-1, 1) - last)
        out[int(at * RATE) + i] += 1.6 * loudness * last * math.exp(-i / RATE * 90)

door = [0.0] * int(1.7 * RATE)
ring(door, 0, (1650, 2800, 4300), .8, 50)                       # the latch: up, and free
ring(door, .09, (1180, 2150, 3300), .9, 40)
wood(door, .11, 210, .9)
slip(door, .25, 1.05, 38, (540, 1180, 2450), .7, 55)
wood(door, 1.33, 95, .9)
write("creak.wav", door, .95)
