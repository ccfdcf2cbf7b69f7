"""Makes the shots of pistol, shotgun and rifle, what bullets do to wood, stone and water, and steps: python3 shots.py OUTPUT_FOLDER

With closed eyes one shall tell them apart: a dry crack, a boom from the belly, a whip with its echoes; hollow boards, a
sole on stone, iron that rings."""
import math, os, random, struct, sys, wave

RATE = 22050

def burst(seed, seconds, fade):
    """Noise that begins at once and dies away; `fade` is the time to a third of it."""
    source = random.Random(seed)
    return [source.uniform(-1, 1) * math.exp(-i / RATE / fade) for i in range(int(seconds * RATE))]

def low(signal, frequency):
    share, y, out = 1 - math.exp(-2 * math.pi * frequency / RATE), 0.0, []
    for x in signal:
        y += share * (x - y)
        out.append(y)
    return out

def high(signal, frequency): return [x - y for x, y in zip(signal, low(signal, frequency))]

def thump(seconds, first, last, fade):
    """A tone that falls from one frequency to the other."""
    phase, out = 0.0, []
    for i in range(int(seconds * RATE)):
        phase += 2 * math.pi * (last + (first - last) * math.exp(-i / RATE / 0.04)) / RATE
        out.append(math.sin(phase) * math.exp(-i / RATE / fade))
    return out

def ring(*tones):
    """Each is its frequency and its fade."""
    return mix(*((1 / len(tones), 0, thump(6 * fade, tone, tone, fade)) for tone, fade in tones))

def mix(*parts):
    """Each is its volume, its delay and itself."""
    out = [0.0] * max(int(delay * RATE) + len(signal) for _, delay, signal in parts)
    for volume, delay, signal in parts:
        for i, x in enumerate(signal, int(delay * RATE)): out[i] += volume * x
    return out

def save(folder, name, signal, peak=31000):
    largest, end = max(map(abs, signal)), int(0.03 * RATE)
    for i in range(end): signal[-1 - i] *= i / end
    with wave.open(os.path.join(folder, name), "w") as file:
        file.setparams((1, 2, RATE, 0, "NONE", ""))
        file.writeframes(struct.pack("<%dh" % len(signal), *(int(peak * x / largest) for x in signal)))

def main(folder):
    roll = high(low(low(burst(7, 0.7, 0.13), 1500), 1500), 150)     # the walls answer, all at once
    save(folder, "shotpistol.wav", mix((1, 0, high(burst(1, 0.3, 0.018), 400)), (0.5, 0, low(burst(2, 0.3, 0.05), 2500)),
                                       (0.25, 0, thump(0.15, 320, 140, 0.03)), (0.5, 0.07, roll), (0.3, 0.12, roll)))
    save(folder, "shotshotgun.wav", mix((1.3, 0, low(burst(3, 0.7, 0.07), 1800)), (0.5, 0, burst(4, 0.1, 0.008)),
                                        (0.6, 0, thump(0.7, 130, 52, 0.16))))
    crack, body = burst(5, 0.05, 0.005), high(burst(6, 0.6, 0.06), 300)
    far = low(low(body, 1100), 1100)
    save(folder, "shotrifle.wav", mix((1, 0, crack), (0.7, 0, body), (0.3, 0, thump(0.3, 220, 80, 0.06)),
                                      (1.2, 0.17, far), (0.8, 0.33, far), (0.45, 0.52, far)))
    for i, pitch in enumerate((1, 1.13)):
        noise, number = lambda seconds, fade: burst(10 + i, seconds, fade), i + 1
        splinters = high(low(noise(0.2, 0.02), 3500), 700)
        save(folder, f"knock{number}.wav", mix((0.9, 0, splinters), (0.8, 0.07, splinters), (0.5, 0.13, splinters),
             (1.6, 0.02, ring((185 * pitch, 0.11), (310 * pitch, 0.08), (620 * pitch, 0.04)))), 29000)
        sole = mix((1, 0, noise(0.06, 0.006)), (0.35, 0.05 + 0.01 * i, noise(0.1, 0.018)))
        save(folder, f"stepwood{number}.wav", mix((0.5, 0, low(sole, 1200)), (0.7, 0, thump(0.2, 190 * pitch, 105, 0.035)),
                                                  (0.5, 0, ring((330 * pitch, 0.03), (560, 0.015)))), 17000)
        save(folder, f"stepiron{number}.wav", mix((0.5, 0, low(sole, 3000)), (0.4, 0, thump(0.15, 140, 80, 0.03)), (1.2, 0, ring(
            (390 * pitch, 0.05), (685 * pitch, 0.045), (1130 * pitch, 0.03), (1790 * pitch, 0.02)))), 14000)

    # A heel has weight, the sole follows and rubs a little: no two steps are the same.
    for i, (pitch, loudness, late, rub) in enumerate(((1, 1, .07, .4), (.9, .8, .085, .25), (1.08, .9, .06, .55), (.96, .68, .095, .35))):
        heel = mix((1, 0, high(low(burst(30 + i, 0.05, 0.005), 2600 * pitch), 250)), (0.45, 0, thump(0.12, 170 * pitch, 85, 0.025)))
        sole = high(low(burst(40 + i, 0.12, 0.022), 3600), 900)
        save(folder, f"stepstone{i + 1}.wav", mix((1, 0, heel), (rub, late, sole)), 15000 * loudness)

    # A bottle breaks: a crack, and pieces of every size that jump and lie still.
    source, pieces = random.Random(50), []
    for i in range(70):
        at = 0.012 + min(source.expovariate(5), 0.9)
        size = source.uniform(0, 1)
        tones = [(source.uniform(2200, 5200) * (1.6 - 0.6 * size) * share, (0.006 + 0.03 * size) / share) for share in (1, 1.47)]
        pieces.append((source.uniform(0.1, 0.75) * math.exp(-at * 2.2), at, ring(*tones)))
    save(folder, "glass.wav", mix((0.9, 0, high(burst(51, 0.15, 0.014), 1200)), (0.45, 0.02, high(burst(52, 0.3, 0.05), 3000)),
                                  *pieces), 30000)

    # The shot itself covers the first tenth of a second: crumbs fall after it, and drops.
    crumb = high(burst(20, 0.05, 0.004), 2500)
    save(folder, "chip.wav", mix((1, 0, high(burst(21, 0.1, 0.012), 1500)), *((share, at, mix((1, 0, crumb), (0.7, 0, ring(
        (pitch, 0.012))))) for at, share, pitch in ((0.09, 0.9, 3900), (0.13, 0.6, 5200), (0.19, 0.8, 4400), (0.24, 0.5, 3500),
                                                    (0.31, 0.45, 4900), (0.39, 0.3, 4100), (0.5, 0.2, 5600)))), 29000)
    save(folder, "splash.wav", mix((0.5, 0, high(low(burst(22, 0.6, 0.1), 2600), 500)), *((share, at, thump(0.12, first, last, 0.035))
         for at, share, first, last in ((0.05, 0.9, 380, 900), (0.14, 0.7, 560, 1300), (0.22, 0.5, 700, 1700),
                                        (0.33, 0.4, 620, 1500), (0.45, 0.25, 900, 2000)))), 29000)

main(sys.argv[1])
