"""Hands of few triangles that share one texture: the right one holds something, the left one is relaxed. They are made
around the right wrist, fingers along -x, thumb to -y, palm down. See people.py."""
import numpy as np

# Fingers from the index on: where they begin (from the wrist, across the hand), how long and how thick they are.
FINGERS = [(.087, -.0315, .076, .0185), (.091, -.0105, .084, .0190), (.088, .0105, .078, .0180),
           (.081, .0300, .062, .0160)]
EDGES = (-.042, -.021, 0, .0205, .039)                # of the fingers, across the hand
PARTS = (.46, .30, .24)
# Ring by ring from the wrist to the knuckles: its place, width, thickness and height.
PALM = [(-.014, .62, .038, 0), (.012, .68, .036, 0), (.050, 1.0, .032, .001), (None, 1.0, .024, .001)]

# How far each finger bends in its three joints, how far they spread, the way of the thumb, and how far the palm lies
# beside the forearm: what a hand holds goes through the middle of its bone.
SHAPES = dict(relaxed=([(16, 24, 14), (24, 30, 16), (30, 34, 18), (34, 36, 20)], 0,
                       [(.058, -.052, -.015), (.082, -.058, -.027), (.104, -.054, -.036)], (0, 0)),
              open=([(2, 5, 3), (1, 5, 3), (2, 6, 3), (4, 8, 4)], 1,
                    [(.052, -.059, -.009), (.075, -.077, -.013), (.097, -.089, -.015)], (0, 0)),
              grips=([(40, 82, 34), (44, 84, 36), (46, 86, 36), (48, 88, 36)], 0,
                     [(.052, -.042, -.012), (.078, -.036, -.027), (.100, -.030, -.029)], (.008, .024)))

def unit(v):
    return v / np.linalg.norm(v)

class Mesh:
    def __init__(self):
        self.points, self.faces = [], []

    def add(self, point):
        self.points.append(np.array(point, float))
        return len(self.points) - 1

    def quad(self, a, b, c, d):
        self.faces += [(a, b, c), (a, c, d)]

    def join(self, ring, other):
        """Both run the same way round."""
        for i in range(len(ring)):
            self.quad(ring[i - 1], ring[i], other[i], other[i - 1])

    def limb(self, ring, way, sides, sizes):
        """From a ring of four points along a way, closed at its end."""
        for i in range(1, len(way)):
            before = unit(way[i] - way[i - 1])
            after = unit(way[min(i + 1, len(way) - 1)] - way[i]) if i + 1 < len(way) else before
            side = unit(sides[i] - before * (sides[i] @ before))
            up = np.cross(side, unit(before + after))
            wide, thick = sizes[i]
            up = unit(up) * thick / 2 / max(unit(up) @ np.cross(side, before), .8)
            side = side * wide / 2
            new = [self.add(way[i] + p) for p in (up - side, up + side, -up + side, -up - side)]
            self.join(ring, new)
            ring = new
        self.quad(*ring)

def make_hand(shape):
    bends, spread, thumb, beside = SHAPES[shape]
    mesh = Mesh()
    rings = []
    for (place, wide, thick, height), share in zip(PALM, (0, .2, .9, 1)):
        top, low = [], []
        across, height = beside[0] * share, height + beside[1] * share
        for i, edge in enumerate(EDGES):
            near = [FINGERS[j][0] for j in (i - 1, i) if 0 <= j < 4]
            tilt = np.mean([bends[j][0] for j in (i - 1, i) if 0 <= j < 4])
            x = np.mean(near) if place is None else place
            lean = np.tan(np.radians(tilt) / 2) * thick / 2 if place is None else 0
            arch = 1 - .42 * (edge / .042) ** 2 if place != None else 1 - .14 * (edge / .042) ** 2
            top.append(mesh.add((x + lean, edge * wide + across, height + thick / 2 * arch)))
            low.append(mesh.add((x - lean, edge * wide + across, height - thick / 2 * arch)))
        rings.append((top, low))
    for k, ((t0, l0), (t1, l1)) in enumerate(zip(rings, rings[1:])):
        for i in range(4):
            mesh.quad(t0[i], t0[i + 1], t1[i + 1], t1[i])
            mesh.quad(l0[i + 1], l0[i], l1[i], l1[i + 1])
        mesh.quad(t0[4], l0[4], l1[4], t1[4])
        if k != 1:
            mesh.quad(l0[0], t0[0], t1[0], l1[0])
    top, low = rings[-1]
    for i, (x, y, length, thick) in enumerate(FINGERS):
        way, angle = [np.array((x, y + beside[0], .001 + beside[1]))], 0
        across = np.radians((-5, 0, 5, 11)[i] * spread - y * 60 * (1 - spread))
        sizes = [None]
        for part, bend, size in zip(PARTS, bends[i], (1, .94, .70)):
            angle += np.radians(bend)
            way.append(way[-1]
                       + length * part
                       * np.array((np.cos(angle) * np.cos(across), np.cos(angle) * np.sin(across), -np.sin(angle))))
            sizes.append((thick * size, thick * size * .95))
        mesh.limb([top[i], top[i + 1], low[i + 1], low[i]], way, [np.array((0, 1., 0))] * 4, sizes)
    (t0, l0), (t1, l1) = rings[1], rings[2]
    way = [np.array((.03, -.033, 0))] + [np.array(p) for p in thumb]
    mesh.limb([t0[0], t1[0], l1[0], l0[0]], way,
              [np.array((.6, .6, .35)) if shape == 'grips' else np.array((.75, .5, .2))] * 4,
              [None, (.028, .026), (.021, .020), (.015, .013)])
    return np.array(mesh.points) * (-1, 1, 1), np.array(mesh.faces)

def find_normals(points, faces):
    a, b, c = (points[faces[:, i]] for i in range(3))
    flat = np.cross(b - a, c - a)
    normals = np.zeros_like(points)
    for i in range(3):
        np.add.at(normals, faces[:, i], flat)
    return normals / np.linalg.norm(normals, axis=1, keepdims=True), flat

# ---- The texture: seen from above and from below, thumb up -----------------------------------------------------------
LOW, HIGH = (-.02, -.095), (.18, .045)
def where(points):
    x, y = -points[:, 0], points[:, 1]
    return np.stack([(x - LOW[0]) / (HIGH[0] - LOW[0]), (y - LOW[1]) / (HIGH[1] - LOW[1])], -1)

def paint_hand(width, height, skin, palm):
    """One side of an open hand, as a picture."""
    u, v = np.meshgrid((np.arange(width) + .5) / width, (np.arange(height) + .5) / height)
    x, y = LOW[0] + u * (HIGH[0] - LOW[0]), LOW[1] + v * (HIGH[1] - LOW[1])
    colour = np.ones((height, width, 3)) * np.array(skin, float)

    def mix(other, share):
        nonlocal colour
        colour = colour + (np.array(other, float) - colour) * np.clip(share, 0, 1)[..., None]
    dark, red, light = [np.array(skin) * f for f in ((.50, .42, .38), (.98, .80, .74), (1.12, 1.10, 1.08))]
    if palm:
        mix(light, np.full(x.shape, .35))
    for edge, reach in zip(EDGES[1:4], (.080, .080, .076)):            # between the fingers
        mix(dark, .85 * np.exp(-((y - edge * (1 + (x - .09) * 1.2)) / .0022) ** 2) * (x > reach))
    for i, (start, middle, length, thick) in enumerate(FINGERS):
        across = middle + np.tan(np.radians((-5, 0, 5, 11)[i])) * (x - start)
        on = np.exp(-((y - across) / .008) ** 4)
        for j, place in enumerate((0, .46, .76)):                       # knuckles
            at = start + length * place
            mix(red, .75 * on * np.exp(-((x - at) / .007) ** 2))
            mix(dark, (.30 if j or palm else .1) * on * np.exp(-((x - at) / .0012) ** 2))
        if not palm:
            mix(light * (1, .98, .96),
                .8 * np.exp(-((x - start - length * .93) / .0065) ** 4 - ((y - across) / .0052) ** 4))
    if palm:
        for a, b, c in ((.060, .3, 8), (.072, -.2, -6)):
            mix(dark, .35 * np.exp(-((x - a - b * y - c * y * y) / .0014) ** 2) * (abs(y) < .034))
    else:
        for edge in (-.03, -.01, .01, .028):
            mix(dark, .10 * np.exp(-((y - edge * (.6 + x * 5)) / .0022) ** 2) * (x > .02) * (x < .08))
    return colour

def export_hands(folder, place, palm_place):
    """The places are those of the two pictures in the skin's texture: left, top, right, bottom from 0 to 1."""
    flat_points, _ = make_hand('open')
    spots = where(flat_points)
    for side, sign, shape in (('right', 1, 'grips'), ('left', -1, 'relaxed')):
        points, faces = make_hand(shape)
        normals, _ = find_normals(points, faces)
        _, flat = find_normals(flat_points, faces)
        lines = ['# A hand around its wrist, from tools/figures/hands.py.'
                 + (' Its bone is turned round.' if sign < 0 else '')]
        lines += ['v %.4f %.4f %.4f' % tuple(p * (1, 1, sign)) for p in points * 1.06]
        lines += ['vn %.2f %.2f %.2f' % tuple(n * (1, 1, sign)) for n in normals]
        for l, t, r, b in (place, palm_place):
            lines += ['vt %.4f %.4f' % (l + u * (r - l), 1 - t - v * (b - t)) for u, v in spots]
        lines.append('usemtl SKIN')
        for f, n in zip(faces, flat):
            order = f if sign > 0 else f[::-1]
            shift = 0 if n[2] > -1e-9 else len(points)
            lines.append('f ' + ' '.join('%d/%d/%d' % (i + 1, i + 1 + shift, i + 1) for i in order))
        open(folder + side + '_hand.obj', 'w').write('\n'.join(lines) + '\n')
        open(folder + side + '_hand.model', 'w').write('slot SKIN\nreceives SKIN\nmesh %s_hand.obj\n' % side)
    return len(faces)
