"""Makes the harbour's front, as one sees it from the mole and the lighthouse: python3 harbour.py data/global/quay

harbour.obj    houses on both sides of the town's gate, which is at the origin; the sea lies in the north"""
import os, sys

# a texture's length in metres
SIZES = {"brick": 1.4, "plaster": 2, "planks": 1.4, "beam": 1, "cobbles": 1.8, "flame": 1}

# From west to east, how far north its front stands, the height of its eaves and of its ridge, whether that runs
# north, the walls, and its lit windows, counted from the west: lower row, upper row.
HOUSES = [
    (-78.0, -70.0, 4.6, 4.6, 7.6, False, "brick",   ([], [])),
    (-70.0, -64.0, 4.0, 6.2, 9.3, True,  "plaster", ([], [0])),
    (-64.0, -54.6, 5.2, 4.2, 7.0, False, "plaster", ([1, 4], [])),
    (-54.6, -48.4, 3.8, 5.6, 8.8, True,  "brick",   ([1], [])),
    (-48.4, -39.5, 4.8, 4.8, 7.8, False, "planks",  ([], [])),
    (-39.5, -33.0, 4.6, 4.4, 7.0, False, "plaster", ([1], [])),
    (-33.0, -26.8, 4.0, 6.4, 9.7, True,  "brick",   ([], [0])),
    (-26.8, -19.0, 5.4, 4.4, 7.4, False, "brick",   ([2, 3], [])),
    (-19.0, -12.8, 3.8, 6.0, 9.2, True,  "plaster", ([], [1, 2])),
    (-12.8,  -6.4, 4.6, 5.0, 8.2, True,  "brick",   ([0], [])),
    (  6.4,  12.6, 4.4, 6.2, 9.4, True,  "plaster", ([], [1])),
    ( 12.6,  21.6, 3.8, 4.0, 6.6, False, "planks",  ([4], [])),
]
# Roofs behind them: from, to, how far south, and how high the next ridge is.
STREETS = [(-86, -12, -7, [8.6, 7.9, 9.0, 8.2, 8.8, 7.7]), (-92, -12, -16, [9.2, 8.9, 9.3, 9.0])]
GATE = (-12, 12, 6, 8.9)    # the roof that begins on its wall. From the yard below nobody sees it
QUAYS = [(-80, -5.6), (5.6, 23)]
QUAY_FRONT, QUAY_TOP, SEA = 6.6, .2, -1.5
LOW = 4.9    # what is lower in the streets behind is hidden

vertices, faces = [], []

def face(material, across, up, *corners):
    """Its corners run counter-clockwise, seen from its front. The texture lies along two of the three axes."""
    size = SIZES[material]
    first = len(vertices) + 1
    vertices.extend((corner, (corner[across] / size, corner[up] / size)) for corner in corners)
    faces.append((material, range(first, first + len(corners))))

def north(material, west, east, y, low, high):
    face(material, 0, 2, (east, y, low), (west, y, low), (west, y, high), (east, y, high))

def south(material, west, east, y, low, high):
    face(material, 0, 2, (west, y, low), (east, y, low), (east, y, high), (west, y, high))

def windows(house):
    west, east, front, eaves, _, _, _, lit = house
    count = round((east - west) / 1.8)
    for row, low in enumerate([1.5, 3.9] if eaves > 4.8 else [1.5]):
        for window in range(count):
            middle = west + (window + .5) * (east - west) / count
            north("beam", middle - .5, middle + .5, front + .03, low - .1, low + 1.3)
            if window in lit[row]:
                north("flame", middle - .4, middle + .4, front + .06, low, low + 1.2)

def house(west, east, front, eaves, ridge, runs_north, walls, _):
    north(walls, west, east, front, 0, eaves)
    south(walls, west, east, 0, SEA, eaves)
    face(walls, 1, 2, (west, front, 0), (west, 0, 0), (west, 0, eaves), (west, front, eaves))
    face(walls, 1, 2, (east, 0, 0), (east, front, 0), (east, front, eaves), (east, 0, eaves))
    out, low = .3, eaves - .15    # the roof's edge
    if runs_north:
        middle = (west + east) / 2
        face(walls, 0, 2, (east, front, eaves), (west, front, eaves), (middle, front, ridge))
        face(walls, 0, 2, (west, 0, eaves), (east, 0, eaves), (middle, 0, ridge))
        face("beam", 1, 2, (west - out, front + out, low), (west - out, 0, low), (middle, 0, ridge),
             (middle, front + out, ridge))
        face("beam", 1, 2, (east + out, 0, low), (east + out, front + out, low), (middle, front + out, ridge),
             (middle, 0, ridge))
    else:
        middle = front / 2
        for x, inner in ((west, 1), (east, -1)):
            gable = [(x, front, eaves), (x, 0, eaves), (x, middle, ridge)]
            face(walls, 1, 2, *(gable if inner == 1 else gable[::-1]))
        face("beam", 0, 2, (east + out, front + out, low), (west - out, front + out, low), (west - out, middle, ridge),
             (east + out, middle, ridge))
        face("beam", 0, 2, (west - out, 0, eaves), (east + out, 0, eaves), (east + out, middle, ridge),
             (west - out, middle, ridge))

def street(west, end, y, ridges):
    number = 0
    while west < end:
        east, ridge = min(west + 6 + number * 5 % 4, end), ridges[number % len(ridges)]
        north("brick" if number % 3 else "plaster", west, east, y, LOW, ridge - 2.4)
        south("brick", west, east, y - 6, LOW, ridge - 2.4)
        face("beam", 0, 2, (east, y, ridge - 2.4), (west, y, ridge - 2.4), (west, y - 3, ridge), (east, y - 3, ridge))
        face("beam", 0, 2, (west, y - 6, ridge - 2.4), (east, y - 6, ridge - 2.4), (east, y - 3, ridge),
             (west, y - 3, ridge))
        face("brick", 1, 2, (east, y - 6, LOW), (east, y, LOW), (east, y, ridge - 2.4), (east, y - 3, ridge),
             (east, y - 6, ridge - 2.4))
        west, number = east, number + 1

def quay(west, east):
    north("plaster", west, east, QUAY_FRONT, SEA, QUAY_TOP)
    # before the houses' backs: from the yard one sees what they stand on
    south("plaster", west, east, -.05, SEA, QUAY_TOP)
    face("cobbles", 0, 1, (west, 0, QUAY_TOP), (east, 0, QUAY_TOP), (east, QUAY_FRONT, QUAY_TOP),
         (west, QUAY_FRONT, QUAY_TOP))
    face("plaster", 1, 2, (west, QUAY_FRONT, SEA), (west, 0, SEA), (west, 0, QUAY_TOP), (west, QUAY_FRONT, QUAY_TOP))
    face("plaster", 1, 2, (east, 0, SEA), (east, QUAY_FRONT, SEA), (east, QUAY_FRONT, QUAY_TOP), (east, 0, QUAY_TOP))

for ends in QUAYS:
    quay(*ends)
west, east, eaves, ridge = GATE
face("beam", 0, 2, (east, .3, eaves - .2), (west, .3, eaves - .2), (west, -4, ridge), (east, -4, ridge))
for record in STREETS:
    street(*record)
for record in HOUSES:
    house(*record)
    windows(record)

with open(os.path.join(sys.argv[1], "harbour.obj"), "w") as out:
    print("# The harbour's front, from tools/figures/harbour.py.", file=out)
    for (x, y, z), _ in vertices:
        print(f"v {x:.3f} {y:.3f} {z:.3f}", file=out)
    for _, (u, v) in vertices:
        print(f"vt {u:.3f} {v:.3f}", file=out)
    for material in SIZES:
        print("usemtl", material, file=out)
        for used, corners in faces:
            if used == material:
                print("f", *(f"{corner}/{corner}" for corner in corners), file=out)
