"""Makes the shots of pistol, shotgun and rifle: python3 shots.py OUTPUT_FOLDER

With closed eyes one shall tell them apart: a dry crack, a boom from the belly, a whip with its echoes."""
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

def mix(*parts):
    """Each is its volume, its delay and itself."""
    out = [0.0] * max(int(delay * RATE) + len(signal) for _, delay, signal in parts)
    for volume, delay, signal in parts:
        for i, x in enumerate(signal, int(delay * RATE)): out[i] += volume * x
    return out

def save(folder, name, signal):
    largest, end = max(map(abs, signal)), int(0.03 * RATE)
    for i in range(end): signal[-1 - i] *= i / end
    with wave.open(os.path.join(folder, name), "w") as file:
        file.setparams((1, 2, RATE, 0, "NONE", ""))
        file.writeframes(struct.pack("<%dh" % len(signal), *(int(31000 * x / largest) for x in signal)))

def main(folder):
    save(folder, "shotpistol.wav", mix((1, 0, high(burst(1, 0.3, 0.018), 400)), (0.5, 0, low(burst(2, 0.3, 0.05), 2500)),
                                       (0.25, 0, thump(0.15, 320, 140, 0.03))))
    save(folder, "shotshotgun.wav", mix((1.3, 0, low(burst(3, 0.7, 0.07), 1800)), (0.5, 0, burst(4, 0.1, 0.008)),
                                        (0.6, 0, thump(0.7, 130, 52, 0.16))))
    crack, body = burst(5, 0.05, 0.005), high(burst(6, 0.6, 0.06), 300)
    far = low(low(body, 1100), 1100)
    save(folder, "shotrifle.wav", mix((1, 0, crack), (0.7, 0, body), (0.3, 0, thump(0.3, 220, 80, 0.06)),
                                      (1.2, 0.17, far), (0.8, 0.33, far), (0.45, 0.52, far)))

main(sys.argv[1])
