"""Makes the meshes of the van and the helicopter: python3 vehicles.py OUTPUT_FOLDER
y points forwards, x to the right, and z up, the van's from the height of its axles. Each part is an object of its
own, so that the game can open and turn it; van.model and helicopter.model say about which line."""
import math, os, sys

def add(a, b):
    return tuple(p + q for p, q in zip(a, b))
def sub(a, b):
    return tuple(p - q for p, q in zip(a, b))
def mul(a, s):
    return tuple(p * s for p in a)
def dot(a, b):
    return sum(p * q for p, q in zip(a, b))
def cross(a, b):
    return (a[1]*b[2] - a[2]*b[1], a[2]*b[0] - a[0]*b[2], a[0]*b[1] - a[1]*b[0])
def unit(a):
    length = math.sqrt(dot(a, a))
    return mul(a, 1 / length) if length > 1e-9 else (0, 0, 0)

class Part:
    """Faces of one object. Edges sharper than 40 degrees stay sharp."""
    def __init__(self, name):
        self.name, self.faces = name, []

    def face(self, material, corners, tile=1.0):
        """`tile`: how many metres the texture is long, or its place at each corner."""
        corners = [c for i, c in enumerate(corners) if sub(c, corners[i - 1]) != (0, 0, 0)]
        normal = (unit(cross(sub(corners[1], corners[0]), sub(corners[2], corners[0])))
                  if len(corners) > 2 else (0, 0, 0))
        if normal != (0, 0, 0):
            self.faces.append((material, corners, normal, tile))

    def grid(self, material, rows, tile=1.0, turned=False):
        """A surface through rows of points."""
        for a, b in zip(rows, rows[1:]):
            for i in range(len(a) - 1):
                quad = [a[i], a[i + 1], b[i + 1], b[i]]
                self.face(material, quad[::-1] if turned else quad, tile)

    def shell(self, outside, inside, rows, thick, towards=(0, 0, .6), tile=1.0, turned=False):
        """A sheet of metal, which has an inner side and edges."""
        def inner(p):
            way = sub((towards[0], p[1] if towards[1] is None else towards[1], towards[2]), p)
            return add(p, mul(unit(way), thick))
        back = [[inner(p) for p in row] for row in rows]
        self.grid(outside, rows, tile, turned)
        self.grid(inside, back, tile, not turned)
        for edge, other in ((rows[0], back[0]), (rows[-1][::-1], back[-1][::-1]),
                            ([r[-1] for r in rows], [r[-1] for r in back]),
                            ([r[0] for r in rows][::-1], [r[0] for r in back][::-1])):
            self.grid(inside, [other, edge], tile, turned)

    def box(self, material, low, high, tile=1.0):
        (a, b, c), (d, e, f) = low, high
        for quad in (((a, b, f), (d, b, f), (d, e, f), (a, e, f)), ((a, e, c), (d, e, c), (d, b, c), (a, b, c)),
                     ((a, b, c), (d, b, c), (d, b, f), (a, b, f)), ((d, e, c), (a, e, c), (a, e, f), (d, e, f)),
                     ((a, e, c), (a, b, c), (a, b, f), (a, e, f)), ((d, b, c), (d, e, c), (d, e, f), (d, b, f))):
            self.face(material, list(quad), tile)

    def lathe(self, material, centre, axis, rings, count=16, tile=1.0):
        """Rings of (place along the axis, radius)."""
        side = unit(cross(axis, (0, 0, 1) if abs(axis[2]) < .9 else (0, 1, 0)))
        up = cross(side, axis)

        def ring(along, radius):
            return [add(add(centre, mul(axis, along)),
                        add(mul(side, radius * math.cos(t)), mul(up, radius * math.sin(t))))
                    for t in (2 * math.pi * i / count for i in range(count + 1))]
        self.grid(material, [ring(*r) for r in rings], tile, turned=True)

    def tube(self, material, a, b, radius, count=8, end=None):
        length = math.sqrt(dot(sub(b, a), sub(b, a)))
        end = radius if end is None else end
        self.lathe(material, a, unit(sub(b, a)), [(0, 0), (0, radius), (length, end), (length, 0)], count)

    def shaft(self, lamp, direction, length, start, end, sheets=8, steps=7):
        """Light in the mist: sheets through its axis, which fade towards their edges and are seen from both sides.
        Their texture is the lighthouse's: see its LAMP and END."""
        side = unit(cross(direction, (0, 0, 1)))
        up = cross(side, direction)

        def edge(step, angle, sign):
            radius = start * (end / start) ** (step / steps)
            share = (radius - start) / (end - start)
            way = add(mul(side, math.cos(angle)), mul(up, math.sin(angle)))
            return (add(add(lamp, mul(direction, length * share)), mul(way, sign * radius)),
                    (.05 + .85 * share, (sign + 1) / 2))
        for sheet in range(sheets):
            for step in range(steps):
                corners, places = zip(*(edge(step + i, math.pi * sheet / sheets, j) for i,
                                        j in ((0, -1), (1, -1), (1, 1), (0, 1))))
                for order in (1, -1):
                    self.face('ray', list(corners)[::order], list(places)[::order])

def write(path, comment, parts):
    points, uvs, normals, lines = {}, {}, {}, []

    def number(table, values):
        return table.setdefault(tuple(0.0 if abs(v) < 5e-5 else round(v, 4) for v in values), len(table) + 1)
    for part in parts:
        around = {}
        for face in part.faces:
            for corner in face[1]:
                around.setdefault(tuple(round(v, 3) for v in corner), []).append(face[2])
        lines.append('o ' + part.name)
        material = None
        for name, corners, normal, tile in part.faces:
            if name != material:
                lines.append('usemtl ' + name)
                material = name
            axis = max(range(3), key=lambda i: abs(normal[i]))
            text = []
            for place, corner in enumerate(corners):
                near = [n for n in around[tuple(round(v, 3) for v in corner)] if dot(n, normal) > .76]
                smooth = unit((sum(n[0] for n in near), sum(n[1] for n in near), sum(n[2] for n in near)))
                uv = tile[place] if isinstance(tile, list) else [corner[i] / tile for i in range(3) if i != axis]
                text.append('%d/%d/%d' % (number(points, corner), number(uvs, uv), number(normals, smooth)))
            lines.append('f ' + ' '.join(text))
    show = lambda values: ' '.join('%g' % v for v in values)
    with open(path, 'w') as out:
        print('# ' + comment, file=out)
        for keyword, table in (('v', points), ('vt', uvs), ('vn', normals)):
            for values in table:
                print(keyword, show(values), file=out)
        print('\n'.join(lines), file=out)

# ---- The van ---------------------------------------------------------------------------------------------------------
PAINT, TRIM, INSIDE, GLASS = 'vanpaint', 'blackmetal', 'vanlining', 'pane'
# height, half the width
ROWS = [(-.14, .88), (.0, .93), (.30, .945), (.62, .94), (1.24, .90), (1.42, .85), (1.53, .74), (1.60, .50), (1.62, 0)]
BELT, TOP = 3, 4                                           # between these are the windows
# place, share of the width
LENGTH = [(-2.12, .97), (-1.95, 1), (-1.0, 1), (.30, 1), (1.36, 1), (1.62, .97), (1.80, .90)]
DOOR = 3                                                   # from this place to the next one

def slant(y, z):
    """The wind slides over its nose."""
    return y - max(0, z - .62) * .50 * min(max((y - 1.36) / .44, 0), 1) - max(0, -.02 - z) * .6 * (y > 1.5)

def side(i, j, s):
    (y, share), (z, half) = LENGTH[i], ROWS[j]
    return (s * half * share, slant(y, z), z)

def inset(rows, amount):
    """The four corners of a pane inside a frame."""
    a, b, c, d = rows[0][0], rows[0][-1], rows[-1][-1], rows[-1][0]
    middle = mul(add(add(a, b), add(c, d)), .25)
    return [add(p, mul(sub(middle, p), amount)) for p in (a, b, c, d)]

def framed(frame, pane, rows, amount, turned, thick=.03, paint=PAINT):
    a, b, c, d = rows[0][0], rows[0][-1], rows[-1][-1], rows[-1][0]
    e, f, g, h = inset(rows, amount)
    for strip in ([[a, b], [e, f]], [[b, c], [f, g]], [[c, d], [g, h]], [[d, a], [h, e]]):
        frame.shell(paint, TRIM, strip, thick, (0, None, .9), turned=turned)
    pane.grid(GLASS, [[e, f], [h, g]], 2.0, turned)
    pane.grid(GLASS, [[e, f], [h, g]], 2.0, not turned)

def wheel(name, x, y, radius=.36, width=.17):
    part = Part(name)
    outer, h = radius, width / 2
    part.lathe('rubber', (x, y, 0), (1, 0, 0),
               [(-h*.8, .20), (-h, .24), (-h, outer - .04), (-h * .7, outer), (h * .7, outer), (h, outer - .04),
                (h, .24), (h*.8, .20)], 20, .5)
    for s in (1, -1):  # both sides look alike: the game turns the front wheels round
        part.lathe('cream', (x, y, 0), (s, 0, 0),
                   [(h*.80, .205), (h*.62, .15), (h*.72, .08), (h*1.05, .06), (h*1.05, 0)], 12)
    return part

def van():
    body, parts = Part('body'), []
    for s in (1, -1):
        turned, letter = s < 0, 'right' if s > 0 else 'left'
        door, window = Part('front_%s_door' % letter), Part('front_%s_window' % letter)
        for i in range(len(LENGTH) - 1):
            strip = lambda j, k: [[side(i, r, s), side(i + 1, r, s)] for r in range(j, k + 1)]
            if i == DOOR:
                door.shell(PAINT, INSIDE, strip(0, BELT), .04, turned=turned)
                framed(door, window, strip(BELT, TOP), .16, turned)
                body.shell(PAINT, INSIDE, strip(TOP, 8), .04, turned=turned)
            elif i == DOOR + 1:  # a small pane before the door
                body.shell(PAINT, INSIDE, strip(0, BELT), .04, turned=turned)
                body.shell(PAINT, INSIDE, strip(TOP, 8), .04, turned=turned)
                framed(body, body, strip(BELT, TOP), .22, turned)
            elif i == DOOR + 2:
                body.shell(PAINT, INSIDE, strip(0, 8), .04, turned=turned)
            else:
                body.shell(PAINT, INSIDE, strip(0, 8), .04, turned=turned)
        # a moulding, ribs on the load's sides, the door's handle, wheel arches, a mirror
        for y0, y1, part in ((-2.05, .29, body), (.31, 1.35, door)):
            x = s * .945
            part.box(TRIM, (min(x, x + s*.018), y0, .575), (max(x, x + s*.018), y1, .61))
        for k in range(9):
            y = -1.86 + k * .245
            x = s * .925
            body.box(PAINT, (min(x, x + s*.03), y, .66), (max(x, x + s*.03), y + .045, 1.18))
        x = s * .95
        door.box('steel', (min(x, x + s*.035), .36, .48), (max(x, x + s*.035), .50, .51))
        door.tube(TRIM, (s*.93, 1.28, .72), (s*1.10, 1.34, .80), .012)
        door.box(TRIM, (min(s*1.06, s*1.20), 1.33, .72), (max(s*1.06, s*1.20), 1.36, .96))
        for y in (1.25, -1.25):
            arch = [[(s * x, y + r * math.cos(t), r * math.sin(t)) for t in (math.pi * n / 10 for n in range(11))]
                    for r, x in ((.41, .90), (.43, .985), (.50, .985), (.53, .92))]
            body.grid(TRIM, arch, turned=turned)
            body.lathe(TRIM, (s * .66, y, 0), (s, 0, 0), [(0, 0), (0, .43), (.27, .43)], 16)
        parts += [door, window]
    # the nose: a bulged sheet between both sides, with the windscreen
    last = len(LENGTH) - 1

    def front(j, n):
        x, y, z = side(last, j, 1)
        t = n / 3
        return (x * t, y + .10 * (1 - t * t), z)
    nose = [[front(j, n) for n in range(-3, 4)] for j in range(9)]
    body.shell(PAINT, INSIDE, nose[:BELT + 1], .04, (0, 0, .3), turned=True)
    body.shell(PAINT, INSIDE, nose[TOP:], .04, (0, 0, .6), turned=True)
    screen = Part('windscreen')
    for half in (slice(0, 4), slice(3, 7)):
        framed(body, screen, [row[half] for row in nose[BELT:TOP + 1]], .10, True)
    for n in range(5):  # the grille
        body.box('steel', (-.34, 1.80, .06 + n * .085), (.34, 1.925, .085 + n * .085))
    body.box(TRIM, (-.36, 1.78, .03), (.36, 1.905, .47))
    body.box('steel', (-.92, 1.84, -.16), (.92, 1.98, -.06))
    body.box('steel', (-.92, -2.24, -.16), (.92, -2.14, -.06))
    for s in (1, -1):
        at = (s * .60, 1.74, .28)
        body.lathe('steel', at, (0, 1, 0), [(0, .15), (.12, .155), (.17, .135)], 16)
        body.lathe('headlight', at, (0, 1, 0), [(.165, .135), (.185, .08), (.19, 0)], 16)
        body.shaft(add(at, (0, .19, 0)), unit((0, 1, -.05)), 7, .12, 1.5)
        body.box('ember', (min(s*.74, s*.84), -2.145, .12), (max(s*.74, s*.84), -2.12, .24))
    # the back: a frame, and a lid that lifts
    back = [[(x * ROWS[j][1] * .97, -2.12, ROWS[j][0]) for x in (-1, -.5, 0, .5, 1)] for j in range(9)]
    body.shell(PAINT, INSIDE, back[5:], .04, (0, 0, .6))
    boot = Part('boot')
    boot.shell(PAINT, INSIDE, back[:6], .04, (0, 0, .6))
    for x in (-.62, .14):
        boot.box('vanlining', (x, -2.135, .76), (x + .48, -2.11, 1.16))
    boot.box('steel', (-.10, -2.16, .30), (.10, -2.12, .335))
    boot.box('cream', (-.24, -2.132, .06), (.24, -2.118, .17))
    # floor, load's wall, seats, wheel, board
    body.box(INSIDE, (-.87, -2.08, -.14), (.87, 1.70, -.08))
    body.box(TRIM, (-.60, -1.9, -.24), (.60, 1.6, -.14))
    for half, low, high in ((.86, -.08, 1.24), (.79, 1.24, 1.42)):
        body.box(INSIDE, (-half, .20, low), (half, .24, high))
    for x in (-.42, .42):
        body.box('leather', (x - .25, .62, -.08), (x + .25, 1.08, .34), .4)
        body.box('leather', (x - .25, .46, .30), (x + .25, .62, .98), .4)
    body.box(TRIM, (-.84, 1.46, .38), (.84, 1.70, .62))
    body.lathe(TRIM, (-.42, 1.34, .64), unit((0, -.5, .85)),
               [(0, .17), (.02, .185), (.03, .17), (.015, .155), (0, .17)], 16)
    body.tube(TRIM, (-.42, 1.34, .64), (-.42, 1.50, .40), .025)
    wheels = [wheel('%s_%s_wheel' % (e, l), s * .80, y) for e, y in (("front", 1.25), ("back", -1.25)) for l,
              s in (('right', 1), ('left', -1))]
    return [body, screen, boot] + parts + wheels

# ---- The helicopter --------------------------------------------------------------------------------------------------
HULL = 'gunmetal'
RING = [(-.14, .0), (-.12, .42), (-.04, .76), (.10, .86), (.78, .90), (1.42, .80), (1.68, .52), (1.76, 0)]
FUSELAGE = [(-1.75, .45, .5), (-1.25, .86, .9), (-1.0, .98, 1), (.25, 1, 1), (1.15, .97, 1), (1.75, .80, .88),
            (2.12, .50, .60), (2.26, .12, .15)]
DOORWAY, FLOOR, SILL, LINTEL = 2, 3, 4, 5

def hull(i, j, s):
    (y, share, high), (z, half) = FUSELAGE[i], RING[j]
    return (s * half * share, y, .62 + (z - .62) * high)

def helicopter():
    body, parts = Part('body'), []
    for s in (1, -1):
        turned, letter = s < 0, 'right' if s > 0 else 'left'
        door, window = Part('back_%s_door' % letter), Part('back_%s_window' % letter)
        for i in range(len(FUSELAGE) - 1):
            strip = lambda j, k: [[hull(i, r, s), hull(i + 1, r, s)] for r in range(j, k + 1)]
            shell = lambda j, k: body.shell(HULL, INSIDE, strip(j, k), .03, (0, None, .7), turned=turned)
            if i == DOORWAY:
                shell(0, FLOOR)
                shell(LINTEL, 7)
                out = lambda rows: [[add(p, (s * .05, 0, 0)) for p in row] for row in rows]  # it slides over the hull
                door.shell(HULL, INSIDE, out(strip(FLOOR, SILL)), .03, (0, None, .7), turned=turned)
                framed(door, window, out(strip(SILL, LINTEL)), .18, turned, paint=HULL)
            elif i == DOORWAY + 1:
                shell(0, FLOOR)
                shell(LINTEL, 7)
                framed(body, body, strip(FLOOR, LINTEL), .10, turned, paint=HULL)
            elif i > DOORWAY + 1:
                shell(0, 2)
                shell(6, 7)
                framed(body, body, strip(2, 4), .08, turned, paint=HULL)
                framed(body, body, strip(4, 6), .08, turned, paint=HULL)
            else:
                shell(0, 7)
        # skids and their struts
        body.tube('steel', (s * 1.05, -1.3, -.66), (s * 1.05, 1.5, -.66), .04)
        body.tube('steel', (s * 1.05, 1.5, -.66), (s * 1.05, 1.85, -.50), .04)
        for y in (-.8, .9):
            body.tube('steel', (s * .5, y, -.08), (s * 1.05, y, -.66), .03)
        parts += [door, window]
    body.box(INSIDE, (-.80, -1.2, .02), (.80, 1.2, .06))
    body.box(INSIDE, (-.74, -1.28, .0), (.74, -1.22, 1.5))
    for x in (-.4, .4):
        body.box('leather', (x - .22, .55, .06), (x + .22, 1.0, .42), .4)
        body.box('leather', (x - .22, .45, .40), (x + .22, .56, 1.15), .4)
    body.box(TRIM, (-.5, 1.45, .45), (.5, 1.65, .85))
    body.lathe(HULL, (0, -1.5, 1.86), (0, 1, 0), [(0, 0), (.1, .22), (.5, .30), (1.7, .26), (2.0, .10), (2.0, 0)], 14)
    body.tube(TRIM, (0, -1.55, 1.86), (0, -1.85, 1.92), .11)
    body.tube('steel', (0, 0, 1.7), (0, 0, 2.34), .05)
    body.lathe(HULL, (0, -1.3, 1.02), unit((0, -1, .05)), [(0, .46), (1.2, .30), (5.2, .10), (5.3, 0)], 12)
    for corners in ([(-5.9, 1.2), (-6.6, 2.25), (-6.9, 2.25), (-6.6, 1.2)],
                    [(-6.0, 1.25), (-6.45, .62), (-6.65, .62), (-6.5, 1.25)]):
        for x, order in ((.025, 1), (-.025, -1)):
            body.face(HULL, [(x, y, z) for y, z in corners][::order])
        for a, b in zip(corners, corners[1:] + corners[:1]):
            body.face(HULL, [(-.025, *a), (-.025, *b), (.025, *b), (.025, *a)])
    body.box(HULL, (-.95, -5.3, 1.19), (.95, -4.95, 1.22))
    body.box('ember', (-.04, -6.92, 2.2), (.04, -6.84, 2.28))
    # the searchlight hangs below the left door
    body.tube(TRIM, (-.6, -.2, -.10), (-.78, -.2, -.26), .03)
    body.lathe('steel', (-.70, -.2, -.34), unit((-1, 0, -.12)), [(0, 0), (0, .12), (.26, .20)], 14)
    body.lathe('headlight', (-.70, -.2, -.34), unit((-1, 0, -.12)), [(.24, .19), (.27, .10), (.28, 0)], 14)
    body.shaft((-.98, -.2, -.374), unit((-1, 0, -.22)), 24, .18, 2.6)
    rotor, tail = Part('extra_propel1'), Part('extra_propel2')
    for s in (1, -1):
        rotor.box(TRIM, (min(0, s * 4.9), -.11 - s * .02, 2.33), (max(0, s * 4.9), .11 - s * .02, 2.355))
        tail.box(TRIM, (-.16, -6.55 - .05, min(1.5, 1.5 + s * .8)), (-.14, -6.55 + .05, max(1.5, 1.5 + s * .8)))
    rotor.lathe('steel', (0, 0, 2.28), (0, 0, 1), [(0, 0), (0, .14), (.13, .10), (.13, 0)], 10)
    tail.tube('steel', (0, -6.55, 1.5), (-.18, -6.55, 1.5), .05)
    return [body] + parts + [rotor, tail]

if __name__ == '__main__':
    if len(sys.argv) != 2:
        sys.exit(__doc__)
    folder = sys.argv[1]
    write(os.path.join(folder, 'van.obj'), "The smugglers' van.", van())
    write(os.path.join(folder, 'helicopter.obj'), 'The helicopter of those who pay.', helicopter())
