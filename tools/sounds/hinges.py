#!/usr/bin/env python3
"""hinges.py
Makes what opens beside doors, into data/audio: gate.wav (iron bars that have rusted) and lid.wav (of a chest)."""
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

lid = [0.0] * int(1.5 * RATE)
ring(lid, 0, (720, 1910), .8, 70)                               # the latch
slip(lid, .15, .75, 46, (880, 1730), .5, 120)
ring(lid, 1.12, (140, 330, 610), 1.1, 26)                       # it strikes the wall of the chest
write("lid.wav", lid, .7)
