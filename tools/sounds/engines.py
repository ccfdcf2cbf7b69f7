"""Makes the endless sounds of the van and the helicopter: python3 engines.py OUTPUT_FOLDER"""
import math, os, random, sys, wave

RATE, SECONDS = 16000, 2
COUNT = RATE * SECONDS

def noise(seed):
    source = random.Random(seed)
    return [source.uniform(-1, 1) for _ in range(COUNT)]

def resonate(signal, frequency, width):
    """A band of it. The second time round it begins as it ended, so that the loop has no seam."""
    r = math.exp(-math.pi * width / RATE); a = 2 * r * math.cos(2 * math.pi * frequency / RATE); b = -r * r
    y1 = y2 = 0.0
    for _ in range(2):
        out = []
        for x in signal: y1, y2 = (1 - r) * x + a * y1 + b * y2, y1; out.append(y1)
    return out

def mix(*parts): return [sum(volume * signal[i] for volume, signal in parts) for i in range(COUNT)]

def beats(a_second, shape, strengths=(1,)):
    """So many beats a second; `shape` says how loud it is at each part of one."""
    return [shape(i * a_second / RATE % 1) * strengths[int(i * a_second / RATE) % len(strengths)] for i in range(COUNT)]

def shaped(signal, loudness): return [a * b for a, b in zip(signal, loudness)]

def van():
    """Four cylinders, one of which knocks, and a loose exhaust."""
    firing = beats(44, lambda t: math.exp(-9 * t), (1, .82, .94, .7))
    return mix((1.0, resonate(firing, 88, 40)), (.8, resonate(firing, 210, 90)), (.5, resonate(shaped(noise(1), firing), 520, 400)),
               (.16, resonate(shaped(noise(2), beats(11, lambda t: math.exp(-20 * t))), 2100, 700)), (.12, resonate(noise(3), 160, 200)))

def helicopter():
    """The blades beat the air, and a turbine whines behind them."""
    blades = beats(10, lambda t: math.exp(-7 * t) * min(t * 40, 1), (1, .88))
    whine = [math.sin(2 * math.pi * 1180 * i / RATE) + .5 * math.sin(2 * math.pi * 1770 * i / RATE) for i in range(COUNT)]
    return mix((1.6, resonate(shaped(noise(4), blades), 75, 70)), (1.0, resonate(shaped(noise(5), blades), 260, 260)),
               (.5, resonate(shaped(noise(6), blades), 900, 900)), (.25, resonate(noise(7), 600, 900)), (.006, whine))

def write(path, signal):
    """Peaks are rounded off, so that it is as loud as other sounds."""
    usual = math.sqrt(sum(s * s for s in signal) / COUNT)
    with wave.open(path, 'wb') as out:
        out.setparams((1, 2, RATE, 0, 'NONE', ''))
        out.writeframes(b''.join(int(28000 * math.tanh(.28 * s / usual)).to_bytes(2, 'little', signed=True) for s in signal))

if __name__ == '__main__':
    for make in (van, helicopter): write(os.path.join(sys.argv[1], make.__name__ + '.wav'), make())
