"""Makes the sailing ship that comes home: python3 ship.py data/global/quay/ship.obj

Her bow points along y, her waterline is at height 0. Metres."""
import math, sys

points, corners, faces = [], [], []

def face(material, *where, length=4.0, both=False):
    """A flat piece, its corners counter-clockwise from its front. The texture runs along its first side."""
    ids = range(len(points) + 1, len(points) + len(where) + 1)
    points.extend(where)
    a, b, d = where[0], where[1], where[-1]
    size = lambda p, q: math.dist(p, q) / length
    spans = [(0, 0), (size(a, b), 0), (size(a, b), size(b, where[2])), (0, size(a, d))]
    uv = []
    for span in spans[:len(ids)]:
        corners.append(span)
        uv.append(len(corners))
    faces.append((material, list(zip(ids, uv))))
    if both:
        faces.append((material, list(zip(ids, uv))[::-1]))

# ---- The hull: width of deck and waterline, height of the rail, from stern to bow ------------------------------------
STATIONS = [(-12.5, 1.9, 0.7, 3.6), (-11, 2.5, 1.6, 3.3), (-7, 3.1, 2.8, 2.6), (0, 3.3, 3.1, 2.2), (6, 3.0, 2.6, 2.5),
            (9.5, 2.1, 1.3, 3.0), (12, 0.8, 0.25, 3.6), (13, 0.06, 0.04, 3.9)]
DECK = 0.8     # below the rail
for (y0, w0, l0, h0), (y1, w1, l1, h1) in zip(STATIONS, STATIONS[1:]):
    for side in (1, -1):
        turn = (lambda *p: p) if side > 0 else (lambda *p: p[::-1])
        at = lambda x, y, z: (side * x, y, z)
        middle0, middle1 = (w0 + l0) / 2 + 0.2, (w1 + l1) / 2 + 0.2 * (w1 > 0.1)
        face("leather", *turn(at(l0, y0, 0), at(l1, y1, 0), at(middle1, y1, h1 * .5), at(middle0, y0, h0 * .5)))
        face("blackmetal", *turn(at(middle0, y0, h0 * .5), at(middle1, y1, h1 * .5), at(w1, y1, h1), at(w0, y0, h0)))
        face("plaster",
             *turn(at(w0 + .03, y0, h0 - .42), at(w1 + .03, y1, h1 - .42), at(w1 + .03, y1, h1 - .22),
                   at(w0 + .03, y0, h0 - .22)))
        face("blackmetal", *turn(at(w0, y0, h0), at(w1, y1, h1), at(w1, y1, h1 - DECK), at(w0, y0, h0 - DECK)))
    face("planks", (-w0, y0, h0 - DECK), (w0, y0, h0 - DECK), (w1, y1, h1 - DECK), (-w1, y1, h1 - DECK), length=2)
FOAM = .3    # along the waterline, where the sea is only painted
for (y0, _, l0, _), (y1, _, l1, _) in zip(STATIONS, STATIONS[1:]):
    for side in (1, -1):
        corners_out = [(side * x, y, .03) for x, y in ((l0, y0), (l0 + FOAM, y0), (l1 + FOAM, y1), (l1, y1))]
        face("plaster", *corners_out[::side])
y, w, l, h = STATIONS[0]
face("blackmetal", (-l, y, 0), (l, y, 0), (w, y, h), (-w, y, h))
for x in (-1.1, 0, 1.1):    # the cabin's windows
    face("flame", (x - .3, y - .03, 2.1), (x + .3, y - .03, 2.1), (x + .3, y - .03, 2.7), (x - .3, y - .03, 2.7))

def box(material, x0, y0, z0, x1, y1, z1):
    a, b, c, d = (x0, y0), (x1, y0), (x1, y1), (x0, y1)
    for p, q in ((a, b), (b, c), (c, d), (d, a)):
        face(material, (*p, z0), (*q, z0), (*q, z1), (*p, z1))
    face(material, (x0, y0, z1), (x1, y0, z1), (x1, y1, z1), (x0, y1, z1))

box("planks", -1.5, -10.5, 2.4, 1.5, -7.5, 4.2)      # the deckhouse,
face("flame", (-1.53, -8.6, 3.1), (-1.53, -9.3, 3.1), (-1.53, -9.3, 3.7), (-1.53, -8.6, 3.7))
box("planks", -1.2, 2.2, 1.5, 1.2, 4.8, 2.9)         # the galley

# ---- Masts and yards: three thin sides are enough --------------------------------------------------------------------
def spar(a, b, thick, thin):
    along = [q - p for p, q in zip(a, b)]
    size = math.hypot(*along)
    along = [v / size for v in along]
    up = (0, 0, 1) if abs(along[2]) < .9 else (0, 1, 0)
    u = (along[1] * up[2] - along[2] * up[1], along[2] * up[0] - along[0] * up[2], along[0] * up[1] - along[1] * up[0])
    size = math.hypot(*u)
    u = [v / size for v in u]
    v = (along[1] * u[2] - along[2] * u[1], along[2] * u[0] - along[0] * u[2], along[0] * u[1] - along[1] * u[0])
    ring = lambda centre, r: [tuple(centre[i] + r * (math.cos(t) * u[i] + math.sin(t) * v[i]) for i in range(3))
                              for t in (0, 2 * math.pi / 3, 4 * math.pi / 3)]
    low, high = ring(a, thick), ring(b, thin)
    for i in range(3):
        j = (i + 1) % 3
        face("beam", low[i], low[j], high[j], high[i])

def sail(y, x, low, high, belly):
    """Square, full of wind from behind: two strips, which bulge forward."""
    middle = (low + high) / 2 - .3
    for a, b, depth0, depth1 in ((low, middle, .3, belly), (middle, high, belly, .1)):
        wide0, wide1 = (x * (1 - .12 * (z - low) / (high - low)) for z in (a, b))
        face("plaster", (-wide0, y + depth0, a), (wide0, y + depth0, a), (wide1, y + depth1, b),
             (-wide1, y + depth1, b), both=True, length=5)

def rope(a, b, thick=.03):
    face("beam", (a[0], a[1] - thick, a[2]), (a[0], a[1] + thick, a[2]), (b[0], b[1] + thick, b[2]),
         (b[0], b[1] - thick, b[2]), both=True)

MASTS = [(-7.2, 14.5, .85), (-.4, 18, 1.0), (6.4, 16.2, .95)]
for y, top, size in MASTS:
    spar((0, y, 1.2), (0, y, top), .22, .07)
    for part, wide in ((.40, 4.6), (.62, 3.8), (.82, 2.9)):
        z = top * part
        spar((-wide * size, y + .25, z), (wide * size, y + .25, z), .09, .09)
    # The low sails are furled on their yards: she has taken them in.
    spar((-4.2 * size, y + .3, top * .40 + .2), (4.2 * size, y + .3, top * .40 + .2), .2, .2)
    sail(y + .3, 3.9 * size, top * .41 + .25, top * .61, 1.0)
    sail(y + .3, 3.0 * size, top * .63, top * .81, .7)
    for side in (-1, 1):
        rope((side * 3.1, y - 1.2, 2.2), (0, y, top * .8))
        rope((side * 3.1, y - .2, 2.2), (0, y, top * .62))
spar((0, 12, 3.6), (0, 17.5, 5.6), .16, .06)               # the bowsprit,
rope((0, 17.2, 5.5), (0, MASTS[2][0], MASTS[2][1] * .95))  # its stays,
rope((0, 14.8, 4.6), (0, MASTS[2][0], MASTS[2][1] * .6))
for foot, head, tip in (((0, 16.8, 5.5), (0, 8.2, 13.2), (.7, 9.4, 5.2)),
                        ((0, 14.4, 4.7), (0, 8.0, 9.2), (.5, 8.6, 4.4))):
    face("plaster", foot, head, tip, both=True)             # and two jibs
rope((0, MASTS[0][0], MASTS[0][1] * .9), (0, MASTS[1][0], MASTS[1][1] * .62))
rope((0, MASTS[1][0], MASTS[1][1] * .95), (0, MASTS[2][0], MASTS[2][1] * .5))

# ---- The file --------------------------------------------------------------------------------------------------------
with open(sys.argv[1], "w") as out:
    print("# The ship, from tools/figures/ship.py.", file=out)
    for x, y, z in points:
        print(f"v {x:.3f} {y:.3f} {z:.3f}", file=out)
    for u, v in corners:
        print(f"vt {u:.3f} {v:.3f}", file=out)
    for material in sorted({material for material, _ in faces}):
        print(f"usemtl {material}", file=out)
        for name, ids in faces:
            if name == material:
                print("f " + " ".join(f"{p}/{t}" for p, t in ids), file=out)
print(sum(len(ids) - 2 for _, ids in faces), "triangles")
