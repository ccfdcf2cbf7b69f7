#!/usr/bin/env python3
"""sea.py
Makes what one hears by the sea, into data/audio. On the breakwater: waves.wav (wind, and water on both sides), halyards.wav
(ropes that strike their masts) and rigging.wav (a ship that passes). In the docks: lapping.wav (water below a quay),
ropes.wav (a boat that pulls at them, and its fenders), drops.wav (from a vault), shutter.wav (a loose one), chains.wav
(below a high roof) and gulls.wav. Everywhere: harbour.wav, fire.wav and burning.wav (a fire bottle). All but the last and
the ship go round without a seam."""
import array, math, os, random, wave

RATE = 11025
AUDIO = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../data/audio")

def noise(count, low, high, source=random):
    """Between two pitches, and the same at its end as at its beginning."""
    a, b, slow, fast, out = low / RATE * 6.28, high / RATE * 6.28, 0.0, 0.0, []
    lead = RATE // 2
    values = [source.uniform(-1, 1) for _ in range(count)]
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

def add(out, at, sound):
    start = int(at * RATE)
    for i, value in enumerate(sound):
        out[(start + i) % len(out)] += value

def strike(out, at, pitch, loudness, seconds):
    for i in range(int(seconds * RATE)):
        t = i / RATE
        value = sum(share * math.sin(6.283 * pitch * n * t) * math.exp(-t * fall)
                    for n, share, fall in ((1, 1, 9), (2.76, .5, 16), (5.4, .25, 30)))
        out[(int(at * RATE) + i) % len(out)] += value * loudness

def write(name, out, peak):
    scale = peak * 32767 / max(map(abs, out))
    with wave.open(os.path.join(AUDIO, name), "wb") as to:
        to.setparams((1, 2, RATE, 0, "NONE", ""))
        to.writeframes(array.array("h", (round(value * scale) for value in out)).tobytes())

def breaker(source, force):
    """It rises, tumbles over, runs up hissing, and draws pebbles back with it."""
    RISE, WASH, BACK = 1.3, 3.2, 2.0
    count = int((RISE + WASH + BACK) * RATE)
    deep, body, foam = noise(count, 50, 220, source), noise(count, 180, 1400, source), noise(count, 1200, 5200, source)
    tumble, out = 0.0, []
    for i in range(count):
        t = i / RATE - RISE                      # 0: it breaks
        if i % 300 == 0:
            goal = source.uniform(.45, 1)
        tumble += (goal - tumble) * .006
        rise = math.exp(t * 2.6) if t < 0 else math.exp(-t * 1.5)
        crash = math.exp(t * 14) if t < 0 else math.exp(-t * 1.9)
        wash = math.exp(t * 9) * .8 if t < 0 else math.exp(-t * .95) * (1 - .3 * math.exp(-t * 5))
        out.append(force * tumble * (2.4 * rise * deep[i] + 2.2 * crash * body[i] + .95 * wash * foam[i]))
    for _ in range(int(220 * force)):            # pebbles
        late = source.triangular(RISE + .9, RISE + WASH + BACK - .1, RISE + 2.4)
        pitch, loudness = source.uniform(1500, 4200), force * source.uniform(.004, .03)
        for i in range(int(.012 * RATE)):
            out[int(late * RATE) + i] += loudness * math.exp(-i / RATE * 420) * math.sin(6.283 * pitch * i / RATE)
    return [value * min((count - i) / RATE, 1) for i, value in enumerate(out)]

def shore(water, share, waves):
    """With waves that break there, at these seconds and with this force."""
    source, out = random.Random(5), [value * share for value in water]
    for at, force in waves:
        add(out, at, breaker(source, force))
    return out

random.seed(19)
count = 16 * RATE
wind = mix(count, [(1.2, noise(count, 60, 420), swell(count, 3, 0, .25)), (1.0, noise(count, 120, 900), swell(count, 2, 2.2, .15)),
                   (.4, noise(count, 900, 3500), swell(count, 3, .5, .02)), (.5, noise(count, 350, 600), swell(count, 1, 4, .4))])
write("waves.wav", shore(wind + wind, .4, ((1.1, 1), (6.3, .7), (10.2, .9), (16.9, .6), (20.4, 1), (26.4, .75))), .6)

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

# ---- The docks ----

def soften(sound, high):
    last, out = 0.0, []
    for value in sound + sound:                  # the second turn begins as the first one ended
        last += (value - last) * min(high / RATE * 6.28, 1)
        out.append(last)
    return out[len(sound):]

def knock(pitch, loudness, seconds=.35):
    """Wood on wood."""
    dull = noise(int(seconds * RATE), pitch, pitch * 7)
    return [loudness * math.exp(-i / RATE * 22) * (1.6 * dull[i] + .7 * math.sin(6.283 * pitch * i / RATE) +
                                                   .35 * math.sin(6.283 * pitch * 2.7 * i / RATE)) for i in range(len(dull))]

def creak(pitch, seconds, loudness, body=620):
    """It sticks and slips, so many times a second, and something of wood or rope sounds with it."""
    out, last, phase = [0.0] * int(seconds * RATE), 0, 0.0
    for i in range(len(out)):
        share = i / len(out)
        phase += pitch * (.7 + .6 * math.sin(math.pi * share)) / RATE
        if int(phase) > last:
            last = int(phase)
            force = loudness * math.sin(math.pi * share) * random.uniform(.6, 1)
            for j in range(min(len(out) - i, int(.03 * RATE))):
                t = j / RATE
                out[i + j] += force * math.exp(-t * 130) * (math.sin(6.283 * body * t) + .5 * math.sin(6.283 * body * 2.3 * t))
    return out

def drop(pitch, loudness):
    out = [0.0] * int(1.1 * RATE)
    for late, share in ((0, 1), (.13, .45), (.27, .28), (.43, .16), (.62, .09)):     # the vault answers
        for i in range(int(.09 * RATE)):
            t = i / RATE
            out[int(late * RATE) + i] += loudness * share * math.exp(-t * 55) * math.sin(6.283 * (pitch + 5200 * t) * t)
    return out

def gull(pitch, cries, loudness):
    out = []
    for cry in range(cries):
        length = int(random.uniform(.24, .4) * RATE)
        phase = 0.0
        for i in range(length):
            share = i / length
            phase += pitch * (1 + .45 * math.sin(math.pi * min(share * 1.5, 1)) - .25 * share) / RATE
            voice = math.sin(6.283 * phase) + .6 * math.sin(12.566 * phase) + .3 * math.sin(18.85 * phase)
            out.append(loudness * math.sin(math.pi * share) ** .6 * voice * (1 + .3 * math.sin(i / RATE * 380)) * .93 ** cry)
        out += [0.0] * int(random.uniform(.08, .2) * RATE)
    return out

random.seed(7)
count = 14 * RATE
lapping = [.3 * value for value in soften(noise(count, 120, 500), 500)]
for _ in range(60):                          # small waves slap and run off the stones
    at, length, low = random.uniform(0, 14), random.uniform(.2, .7), random.uniform(160, 420)
    slap = soften(noise(int(length * RATE), low, low * 2.2), low * 2.2)
    add(lapping, at, [random.uniform(.5, 1) * value * math.sin(math.pi * (i / len(slap)) ** .5) ** 2 for i, value in enumerate(slap)])
write("lapping.wav", lapping, .5)

ropes = [0.0] * (15 * RATE)
for at, pitch, length in ((.4, 26, 1.3), (3.9, 34, .8), (5.0, 22, 1.5), (8.6, 30, 1.1), (11.9, 24, 1.4)):
    add(ropes, at, creak(pitch, length, .8))
for at in (1.9, 2.35, 6.8, 10.1, 10.4, 13.6):
    add(ropes, at, knock(random.uniform(75, 105), random.uniform(.5, 1)))
write("ropes.wav", ropes, .5)

drops = [0.0] * (13 * RATE)
for at in (.5, 2.1, 2.9, 5.2, 6.9, 7.3, 9.8, 11.4):
    add(drops, at, drop(random.choice((780, 940, 1120, 1340)), random.uniform(.45, 1)))
write("drops.wav", drops, .45)

shutter = [0.0] * (17 * RATE)
for at, length in ((1, 1), (6.2, .7), (11.3, 1.2)):
    add(shutter, at, creak(48, length, .5, 900))
    for late, loudness in ((0, 1), (.31, .45), (.52, .25)):
        add(shutter, at + length + late, knock(170, loudness))
write("shutter.wav", shutter, .5)

chains = [value * (.35 + .3 * math.sin(6.283 * i / len(drops) / 1.2307692)) for i, value in enumerate(noise(16 * RATE, 180, 480))]
for start in (1.2, 4.6, 5.1, 9.4, 13.1):     # the wind moves them
    for _ in range(random.randint(3, 6)):
        strike(chains, start + random.uniform(0, .6), random.uniform(1700, 2300), random.uniform(.08, .3), .4)
write("chains.wav", chains, .45)

gulls = [0.0] * (23 * RATE)
for at, pitch, cries, loudness in ((2, 980, 4, 1), (5.1, 1150, 2, .5), (12.4, 900, 5, .7), (19, 1080, 3, .45)):
    add(gulls, at, gull(pitch, cries, loudness))
write("gulls.wav", gulls, .4)

# ---- Everywhere. The lengths have no common measure, so that what is heard together never repeats together ----

random.seed(3)
count = 37 * RATE
water = mix(count, [(1.2, noise(count, 70, 450), swell(count, 5, 0, .35)), (.9, noise(count, 150, 1100), swell(count, 7, 2.2, .25)),
                    (.55, noise(count, 500, 4200), swell(count, 5, .4, .12)), (.4, noise(count, 900, 5000), swell(count, 4, 3, .1))])
write("harbour.wav", shore(water, .35, ((2, .6), (8.1, .85), (13.2, .5), (19.5, .7), (24.6, .9), (31.8, .55))), .5)

count = 29 * RATE
fire = [.5 * low * shape for low, shape in zip(noise(count, 60, 400), swell(count, 17, 1, .6))]
at = 0.0
while at < 29:                               # sap boils, and bursts the wood; now and then a log cracks
    at += random.expovariate(9)
    force = min(random.paretovariate(1.6) * .12, 1)
    last, pitch = 0.0, random.uniform(.25, .9)
    for i in range(int(.03 * RATE)):
        value = random.uniform(-1, 1)
        last += pitch * (value - last)
        fire[(int(at * RATE) + i) % count] += force * last * math.exp(-i / RATE * (260 - 150 * force))
write("fire.wav", fire, .7)

# ---- A fire bottle: spirit on the ground, after the burst ----

with wave.open(os.path.join(AUDIO, "bottle.wav")) as bottle:              # at twice the rate
    samples = array.array("h", bottle.readframes(bottle.getnframes()))
    burst = [(a + b) / 65536 for a, b in zip(samples[::2], samples[1::2])]
count = 8 * RATE
low, high, flutter = noise(count, 60, 380), noise(count, 500, 2600), noise(count, 3, 14)
loudest = max(map(abs, flutter))
burning = burst + [0.0] * (count - len(burst))
for i in range(count):
    t = i / RATE
    size = min(t / .5, 1) * min((8 - t) / 3.5, 1) * (.6 + .5 * flutter[i] / loudest)
    burning[i] += size * (.5 * low[i] + .14 * high[i])
write("burning.wav", burning, .9)
