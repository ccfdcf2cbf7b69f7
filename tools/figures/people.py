"""Makes the meshes and textures of the people: python3 people.py OUTPUT_FOLDER [NAME...]
Needs the packages python3-numpy, python3-scipy and python3-pil."""
import os, sys
sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))
import numpy as np

from hands import export_hands, paint_hand
from heads import mix, paint_face, skull, smooth
from sdf import Body, Chart, box, cone, decimate, ellipsoid, export, loft, ring, save, smooth_min, surface, turn

# ---- Clothes. Joints are those of person.bones -----------------------------------------------------------------------
SKIN = (208, 156, 124)

def trousers(shapes, colour, boots=(58, 44, 36), loose=1.0):
    for side in (1, -1):
        shapes.add(loft([(.10, side*.092, .018, .060*loose, .068*loose), (.20, side*.091, .014, .060*loose, .066*loose),
                         (.34, side*.090, .012, .062*loose, .068*loose),
                         (.49, side*.090, -.002, .064*loose, .070*loose), (.68, side*.090, .000, .078*loose, .088),
                         (.84, side*.089, .004, .090, .108), (.94, side*.080, .006, .092, .112)], 2.2), colour,
                   soft=.012)
        shapes.add(cone((side*.091, .016, .14), (side*.091, .018, .06), .050, .050), boots, soft=.004)
        shapes.add(box((side*.094, -.055, .026), (.030, .100, .006), .022), boots, soft=.010)
        shapes.add(ellipsoid((side*.095, -.120, .050), (.050, .075, .034)), boots, soft=.02)
        shapes.add(box((side*.094, -.065, .010), (.040, .122, .001), .011), tuple(c * .55 for c in boots), soft=.002)
    shapes.add(loft([(.84, 0, .010, .110, .105), (.92, 0, .008, .158, .118), (1.00, 0, .004, .150, .112)], 2.4), colour,
               soft=.03)

def trunk(shapes, colour, rows, wide=1.0):
    shapes.add(loft([(z, 0, y, w * wide, d) for z, y, w, d in rows], 2.5), colour, soft=.004)

def sleeves(shapes, colour, thick=1.0, cuff=None, square=0., soft=.04, rolled=None):
    """square: shoulders of a man who carries things; rolled: up to the elbow, the colour of his bare arm"""
    for side in (1, -1):
        shapes.add(cone((side*.030, .012, 1.425), (side*.160, .004, 1.379 + square*.020), .052, .054 + square*.008),
                   colour, soft=soft)
        shapes.add(cone((side*.170, 0, 1.383 + square*.010), (side*.373, 0, 1.207), (.060 + square*.005)*thick,
                        .053*thick), colour, soft=soft)
        if rolled:
            shapes.add(cone((side*.373, 0, 1.207), (side*.400, 0, 1.180), .053*thick, .054*thick), colour, soft=.02)
            shapes.add(cone((side*.395, 0, 1.185), (side*.418, 0, 1.162), .057*thick, .056*thick),
                       tuple(c * .92 for c in colour), soft=.003)
            shapes.add(cone((side*.38, 0, 1.20), (side*.450, 0, 1.130), .042, .043), rolled, soft=.004)
            shapes.add(cone((side*.450, 0, 1.130), (side*.55, 0, 1.03), .043, .028), rolled, soft=.02)
            continue
        shapes.add(cone((side*.373, 0, 1.207), (side*.530, 0, 1.050), .053*thick, .046*thick), colour, soft=.02)
        if cuff:
            shapes.add(cone((side*.500, 0, 1.080), (side*.533, 0, 1.047), .050*thick, .049*thick), cuff, soft=.003)

def lathe(rings, sides=12):
    """Triangles between rings of points"""
    at = lambda row, i: row * sides + i % sides
    return np.array([f for r in range(rings - 1) for i in range(sides)
                     for f in ((at(r, i), at(r, i + 1), at(r + 1, i + 1)), (at(r, i), at(r + 1, i + 1), at(r + 1, i)))])

AROUND = np.stack([np.sin(np.arange(12) * np.pi / 6), -np.cos(np.arange(12) * np.pi / 6)], -1)

def make_neck(thick):
    """A tube that comes out of the collar"""
    rows = [(1.41, .024, 1.30), (1.455, .020, 1.12), (1.495, .015, 1.0), (1.600, .012, .88)]
    points = np.array([(x * thick * w, y + d * thick * w * 1.04, z) for z, y, w in rows for x, d in AROUND])
    normals = np.array([(x, d, .25 if z < 1.49 else 0) for z, _, _ in rows for x, d in AROUND])
    return points, normals, NECK.uv(points), lathe(len(rows))

def collar(shapes, colour, radius=.076, thick=.021, z=1.452):
    shapes.add(ring((0, .014, z), radius, thick, (1.0, .96), -.20), colour, soft=.012)

COAT = [(.845, .010, .196, .150), (.93, .008, .184, .142), (1.04, .004, .170, .130), (1.17, .002, .178, .132),
        (1.30, .002, .188, .134), (1.38, .006, .176, .116), (1.435, .012, .128, .086), (1.475, .014, .076, .070)]
SHIRT = [(.958, .008, .162, .122), (1.04, .004, .152, .116), (1.17, .002, .162, .120), (1.30, .002, .174, .122),
         (1.38, .006, .164, .106), (1.435, .012, .118, .080), (1.470, .014, .070, .066)]

LONG = [(.745, .014, .208, .172), (.84, .012, .200, .160)] + COAT[1:]

def stout(rows, belly, wide=1.0):
    """How far it stands out, in metres"""
    return [(z, y - belly * .62 * np.exp(-((z - 1.06) / .13) ** 2),
             w * wide + belly * .55 * np.exp(-((z - 1.05) / .16) ** 2),
             d + belly * .45 * np.exp(-((z - 1.06) / .14) ** 2)) for z, y, w, d in rows]

JERSEY = [(.900, .008, .176, .132), (.935, .008, .182, .136)] + SHIRT[1:]

def scarf(shapes, colour):
    shapes.add(ring((0, .010, 1.480), .066, .030, (1.0, 1.0), -.12), colour, soft=.010)
    shapes.add(ellipsoid((.030, -.085, 1.452), (.026, .024, .026)), colour, soft=.008)
    for x, z, lean in ((.028, 1.385, 6), (.058, 1.395, -14)):
        shapes.add(box((x, -.118, z), (.014, .002, .050), .009, turn(x=-12, y=lean)), colour, soft=.006)

def belt(shapes, colour, w, d, y=.006):
    shapes.add(loft([(.952, 0, y, w+.005, d+.005), (.990, 0, y, w+.005, d+.005)], 2.5, .004), colour, soft=.001)

# ---- Paint -----------------------------------------------------------------------------------------------------------
def wave(x, seed=0):
    return sum(np.sin(x * f + seed * 1.7 + i) / (i + 1) for i, f in enumerate((1, 2.3, 4.1))) / 2

def cloth(points, colour, skin, amount=.07):
    """folds and dirt"""
    x, y, z = points.T
    fold = wave(z * 38 + np.abs(x) * 26 + y * 14, 1) * .6 + wave(z * 71 - x * 33, 2) * .4
    grain = np.sin(x * 2900) * np.sin(z * 2700) * .25
    return colour * (1 + amount * (fold + grain) * ~skin)[:, None]

def line(colour, d, width, dark, share=.8, skin=None):
    m = share * np.exp(-(d / width) ** 2)
    return mix(colour, dark, m if skin is None else m * ~skin)

def button(colour, x, z, at, size, metal):
    r = np.hypot(x - at[0], z - at[1])
    colour = mix(colour, tuple(c * .35 for c in metal), smooth(size * 1.45, size * 1.1, r))
    colour = mix(colour, metal, smooth(size, size * .8, r))
    return mix(colour, (255, 244, 214),
               smooth(size * .45, 0, np.hypot(x - at[0] + size * .3, z - at[1] - size * .3)) * .8)

def boots_dirt(points, colour, skin):
    return mix(colour, (96, 84, 70), .35 * smooth(.06, .0, points[:, 2]) * ~skin)

def sailor_coat(metal, dark, jersey):
    def paint(points, normals, colour, skin):
        x, y, z = points.T
        colour = boots_dirt(points, cloth(points, colour, skin), skin)
        front = (normals[:, 1] < .1) & ~skin
        trunk = front & (z > .845) & (z < 1.47) & (np.abs(x) < .20 - np.clip(z - 1.33, 0, 1) * .3)
        part = colour[trunk]
        tx, tz = x[trunk], z[trunk]
        # the jersey, lapels beside it, the edge where the coat closes, two rows of buttons, pockets
        rise = np.clip((tz - 1.215) / .22, 0, 1)
        vee = .058 * rise
        lap = vee + .052 * smooth(0, .45, rise) * smooth(1.06, .75, rise)
        part = mix(part, jersey, smooth(.003, -.001, np.abs(tx) - vee) * (tz > 1.215))
        part = mix(part, dark,
                   .55 * smooth(.002, -.002, np.abs(tx) - lap) * smooth(-.002, .002, np.abs(tx) - vee) * (tz > 1.215))
        for edge in (vee, lap):
            part = line(part, np.abs(tx) - edge, .0030, tuple(v * .6 for v in dark), .9 * (tz > 1.22))
        part = line(part, tx + .050 * smooth(1.215, 1.19, tz), .0028, dark, .85 * (tz < 1.215))
        for row in range(4):
            for side in (1, -1):
                part = button(part, tx, tz, (side * .052 if side > 0 else -.030, 1.165 - row * .075), .0115, metal)
        for side in (1, -1):
            part = line(part, np.maximum(np.abs(tx - side * .115) - .040, np.abs(tz - .985 + side * tx * .12) - .002),
                        .004, dark, .9)
        colour[trunk] = part
        back = ~skin & (normals[:, 1] > .1) & (z > .845) & (z < 1.40) & (np.abs(x) < .19)
        part = colour[back]
        part = line(part, x[back], .0022, dark, .7)
        part = line(part, np.abs(z[back] - 1.055) - .018, .0026, dark, .8)
        for side in (1, -1):
            part = button(part, x[back], z[back], (side * .05, 1.055), .010, metal)
        colour[back] = part
        colour = line(colour, z - .862, .0025, dark, .6 * (np.abs(x) < .22), skin)
        return colour
    return paint

def stripes(a, b):
    def paint(points, normals, colour, skin):
        x, y, z = points.T
        arm = np.abs(x) > .205 - np.clip(1.36 - z, 0, 1) * .05
        along = np.where(arm, (np.abs(x) * .72 - z * .70), z)
        m = smooth(-.15, .15, np.sin(along * 2 * np.pi / .052)) * ~skin * ((z > .95) | arm)
        colour = np.where((m > 0)[:, None], mix(colour, b, m), colour)
        return boots_dirt(points, cloth(points, colour, skin), skin)
    return paint

def waistcoat(cloth_colour, shirt, metal, dark):
    def paint(points, normals, colour, skin):
        x, y, z = points.T
        ax = np.abs(x)
        colour = boots_dirt(points, cloth(points, colour, skin), skin)
        front = ~skin & (normals[:, 1] < .1) & (ax < .19) & (z > .93)
        part = colour[front]
        tx, tz = x[front], z[front]
        vee = np.abs(tx) < .075 * np.clip((tz - 1.22) / .20, 0, 1)
        part = mix(part, shirt, vee * 1.)
        part = line(part, np.abs(np.abs(tx) - .075 * np.clip((tz - 1.22) / .20, 0, 1)), .003, dark, .8 * (tz > 1.215))
        part = line(part, tx + .012, .002, dark, .8 * (tz < 1.22))
        for i in range(5):
            part = button(part, tx, tz, (.002, 1.195 - i * .050), .0075, metal)
        for side in (1, -1):
            part = line(part, np.maximum(np.abs(tx - side * .095) - .030, np.abs(tz - 1.07) - .0015), .003, dark, .8)
        colour[front] = part
        return colour
    return paint

def oilskin(dark, metal):
    """closed by clasps, creased and shiny"""
    def paint(points, normals, colour, skin):
        x, y, z = points.T
        colour = boots_dirt(points, cloth(points, colour, skin, .05), skin)
        on = ~skin & (z > .76)
        drops = wave(x * 52 + wave(z * 9) * 1.6) * smooth(1.35, .85, z)      # long folds, which grow towards the hem
        colour = colour * (1 + .10 * drops * on)[:, None]
        front = on & (normals[:, 1] < .1) & (np.abs(x) < .19) & (z < 1.44)
        part = colour[front]
        tx, tz = x[front], z[front]
        part = line(part, tx + .024, .0026, dark, .9)
        part = line(part, np.abs(tx - .012) - .036, .0016, dark, .35)
        for i in range(5):
            part = mix(part, metal,
                       smooth(.002, -.001, np.maximum(np.abs(tx - .004) - .024, np.abs(tz - 1.37 + i * .105) - .006)))
        for side in (1, -1):
            part = line(part, np.maximum(np.abs(tx - side * .108) - .045, np.abs(tz - 1.01) - .0015), .004, dark, .8)
        colour[front] = part
        return line(colour, z - 1.30, .0022, dark, .5 * (normals[:, 1] > .1) * (np.abs(x) < .18), skin)
    return paint

def ribbed(dark, shirt):
    """a thick jersey: ribs, and a band at the hem"""
    def paint(points, normals, colour, skin):
        x, y, z = points.T
        arm = np.abs(x) > .20
        on = ~skin & (z > .895) & (np.abs(x) < .42)
        around = np.where(arm, z * .72 + np.abs(x) * .70, np.arctan2(x, -y) * .16)
        colour = mix(colour, dark, .42 * smooth(-.2, .9, np.sin(around * 2 * np.pi / .0125)) * on)
        colour = mix(colour, dark, .30 * on * ~arm * smooth(.002, -.002, np.abs(z - 1.285) - .018))
        colour = line(colour, np.abs(z - .945), .0035, dark, .8 * on * ~arm, skin)
        return boots_dirt(points, cloth(points, colour, skin, .05), skin)
    return paint

def beside(wrap, paint):
    """leaves what has the colour of his scarf"""
    share = lambda c: c / np.maximum(c.sum(-1, keepdims=True), 1)

    def painted(points, normals, colour, skin):
        on = np.abs(share(colour) - share(np.array(wrap, float))).max(-1) < .02
        return np.where(on[:, None], cloth(points, colour, skin, .12), paint(points, normals, colour, skin))
    return painted

def both(*paints):
    def paint(points, normals, colour, skin):
        for p in paints:
            colour = p(points, normals, colour, skin)
        return colour
    return paint

# ---- Hats and hair ---------------------------------------------------------------------------------------------------
def wool_cap(shapes, colour, dark):
    crown, tip = ellipsoid((0, .020, .150), (.0835, .1010, .0920)), ellipsoid((0, .042, .222), (.0500, .0560, .0320))

    def cap(p):
        return np.maximum(smooth_min(crown(p), tip(p), .04), (.150 + (p[..., 1] - .02) * -.16 - p[..., 2]))
    shapes.add(cap, colour, soft=.001)
    shapes.add(ring((0, .016, .1535), .0815, .0125, (1.0, 1.19), .16), dark, soft=.002)

def rain_hat(shapes, colour, dark):
    shapes.add(ellipsoid((0, .012, .176), (.0860, .1020, .0740)), colour, soft=.001)

    def brim(p):     # a flat cone, longer behind
        q = p - np.array([0, .022, .182])
        r = np.hypot(q[..., 0], q[..., 1] / 1.10)
        sheet = np.abs(q[..., 2] + (r - .08) * .30 + (r - .08) ** 2 * .9) * .9 - .0065
        return np.maximum(sheet, np.maximum(r - .180, .070 - r) * .9)
    shapes.add(brim, colour, soft=.012)
    shapes.add(ring((0, .014, .193), .0840, .0055, (1.0, 1.17)), dark, soft=.002)

def peaked_cap(shapes, colour, dark):
    shapes.add(ellipsoid((0, .024, .196), (.1000, .1180, .0330)), colour, soft=.001)
    shapes.add(ring((0, .014, .166), .0815, .0165, (1.0, 1.19), .04), dark, soft=.004)
    visor(shapes, dark, .152)

def knit_cap(shapes, colour, dark):
    """close to his head, and turned up"""
    crown = ellipsoid((0, .018, .156), (.0840, .1010, .0800))
    shapes.add(lambda p: np.maximum(crown(p), .150 + (p[..., 1] - .02) * -.16 - p[..., 2]), colour, soft=.001)
    shapes.add(ring((0, .016, .1600), .0800, .0165, (1.0, 1.19), .16), dark, soft=.002)

def hair(colour, line_=.165, back=.035, sides=.075, grey=0):
    def paint(points, normals, colours, skin):
        x, y, z = points.T
        edge = np.where(y < -.02, line_, np.where(y < .012, sides + .015, back)) + wave(x * 160 + y * 90) * .004
        m = smooth(-.004, .004, z - edge - np.clip(-.02 - y, 0, .02) * 1.2) * skin
        ear = np.exp(-(((y - .014) / .018) ** 4 + ((z - .096) / .028) ** 4)) * (np.abs(x) > .073)
        strands = .82 + .25 * np.sin(np.arctan2(x, y - .02) * 70 + wave(z * 60) * 2)
        return (mix(colours, np.array(colour, float), m * (1 - ear))
                * np.where(m > .5, strands * (1 - ear) + ear, 1)[:, None])
    return paint

def mop(shapes, colour, high=.008):
    """thick hair"""
    full = ellipsoid((0, .024, .142), (.0805, .0990, .0865 + high))
    shapes.add(lambda p: np.maximum(full(p), .152 + np.where(p[..., 1] < 0, -.05, -.62) * p[..., 1] - p[..., 2]),
               colour, soft=.006, skin=True)

def beard(shapes, colour, long=0):
    for side in (1, -1):
        shapes.add(ellipsoid((side*.047, -.020, .042), (.018, .044, .036)), colour, soft=.012, skin=True)
    shapes.add(ellipsoid((0, -.060, .016 - long / 2), (.044, .037, .032 + long / 2)), colour, soft=.014, skin=True)

def whiskers(colour, top=.062):
    """grown over cheeks and chin"""
    def paint(points, normals, colours, skin):
        x, y, z = points.T
        ax = np.abs(x)
        edge = top - .016 + .034 * smooth(.020, .062, ax) + wave(x * 210 + z * 60) * .0022
        on = smooth(.003, -.003, z - edge) * smooth(.012, -.004, y) * smooth(-.05, -.03, z) * skin
        on = np.maximum(on, smooth(.003, -.002, np.abs(z - .0585 + ax * .22) - .0065) * (ax < .034) * (y < -.05) * skin)
        strands = np.sin(np.arctan2(x, .01 - y) * 64 + wave(z * 130 + ax * 90) * 2.2)
        return mix(colours, np.array(colour, float), on) * (1 + .13 * on * strands)[:, None]
    return paint

def knitted(colour):
    def paint(points, normals, colours, skin):
        a = np.arctan2(points[:, 0], points[:, 1] - .02)
        return np.where(skin[:, None], colours, colours * (.88 + .14 * np.sin(a * 46))[:, None])
    return paint

def visor(shapes, colour, z):
    def shape(p):
        q = p - np.array([0, -.010, z])
        r = np.hypot(q[..., 0], q[..., 1])
        return np.maximum(np.abs(q[..., 2] + (r - .09) * .30) - .0050,
                          np.maximum(np.maximum(np.abs(q[..., 0]) - .074, r - .150), q[..., 1] + .030))
    shapes.add(shape, colour, soft=.003)

def eyeshade(shapes, colour):
    visor(shapes, colour, .146)
    shapes.add(ring((0, .012, .150), .0800, .0070, (1.0, 1.19), .0), tuple(v * .7 for v in colour), soft=.002)

# ---- People ----------------------------------------------------------------------------------------------------------
class Person:
    def __init__(self, body, body_paint, head, head_paint, skin=SKIN, neck=.054):
        self.body, self.body_paint = body, body_paint
        self.head, self.head_paint = head, head_paint
        self.skin, self.neck = skin, neck

NAVY, NAVY_DARK, CAP, GREEN = (70, 82, 108), (32, 39, 55), (184, 50, 44), (63, 107, 82)

def dace():
    def body(shapes):
        trousers(shapes, (98, 86, 72))
        trunk(shapes, NAVY, COAT, 1.02)
        sleeves(shapes, NAVY, 1.04, NAVY_DARK, .25)
        collar(shapes, NAVY_DARK, .080, .023)

    def head(shapes):
        skull(shapes, SKIN)
        wool_cap(shapes, CAP, (150, 36, 32))
    return Person(body, sailor_coat((214, 170, 84), NAVY_DARK, (206, 190, 156)), head,
                  lambda f: both(hair((92, 58, 36), .155, .045, .070), paint_face(f, stubble=.38, brows=(74, 46, 28)),
                                 knitted(CAP)))

# ---- Smugglers: dark jackets, pale trousers, mostly green on their heads. Each has his build, face, hat and clothes
def crew(cut, colour, seams, legs, face, skin=SKIN, hair_=(60, 46, 36), hat=rain_hat, hat_colour=GREEN, wide=1.0,
         belly=0, arms=1.0, rolled=False, wrap=None, bones={}, whisker=None, long=0, shirt=(104, 74, 58)):
    """hat: None: his hair is all he has"""
    cuts = dict(coat=(COAT, sailor_coat((176, 170, 150), seams, shirt)), oilskin=(LONG, oilskin(seams, (70, 66, 58))),
                jersey=(JERSEY, ribbed(seams, shirt)),
                waistcoat=(SHIRT, waistcoat(colour, shirt, (170, 150, 96), seams)))
    rows, paint = cuts[cut]
    sleeve = shirt if cut == 'waistcoat' else colour

    def body(shapes):
        trousers(shapes, legs, (50, 46, 42), 1 + (wide - 1) * .6)
        trunk(shapes, colour, stout(rows, belly, wide))
        sleeves(shapes, sleeve, arms, rolled=skin if rolled else None)
        if cut == 'waistcoat':
            belt(shapes, (58, 44, 34), .163 * wide, .122)
        scarf(shapes, wrap) if wrap else collar(shapes, tuple(c * .78 for c in sleeve), .078
                                                if cut != 'waistcoat' else .070, .020 if cut != 'waistcoat' else .012)

    def head(shapes):
        skull(shapes, skin, **bones)
        if whisker:
            beard(shapes, whisker, long)
        hat(shapes, hat_colour, tuple(c * .65 for c in hat_colour)) if hat else mop(shapes, hair_)
    beards = [whiskers(whisker)] if whisker else []
    if wrap:
        paint = beside(wrap, paint)
    return Person(body, paint, head, lambda f: both(hair(hair_, .155, .030, .055), *beards, paint_face(f, **face)),
                  skin, .054 * (1 + (wide - 1) * .6))

def smuggler():
    return crew('coat', (134, 142, 120), (66, 70, 58), (176, 162, 134),
                dict(eyes=(92, 78, 58), brows=(48, 34, 26), stubble=.75, moustache=(70, 50, 36), thick=1.3),
                (198, 146, 114), bones=dict(jaw=1.06, nose=1.03))
def smuggler_tall():
    return crew('oilskin', (146, 132, 86), (74, 66, 42), (186, 176, 152),
                dict(eyes=(96, 110, 104), brows=(44, 36, 30), thick=1.2, pale=.4), (206, 158, 130), (46, 38, 32),
                hat=peaked_cap, hat_colour=(52, 70, 74), wide=.93, arms=.95, bones=dict(jaw=.94, nose=1.05),
                whisker=(56, 44, 36), long=.012)
def smuggler_stout():
    return crew('jersey', (112, 122, 124), (62, 70, 72), (178, 158, 122),
                dict(eyes=(80, 104, 120), brows=(132, 124, 112), stubble=.5, moustache=(158, 150, 138), age=.8,
                     thick=1.2), (216, 154, 126), (142, 134, 122), hat=knit_cap, wide=1.10, belly=.085, arms=1.10,
                rolled=True, bones=dict(jaw=1.20, nose=1.0, brow=1.2))
def smuggler_young():
    return crew('waistcoat', (112, 92, 74), (58, 46, 38), (190, 176, 146),
                dict(eyes=(84, 120, 96), brows=(138, 84, 44), stubble=.25, thick=.9), (222, 170, 142), (158, 92, 46),
                hat=None, wide=.95, arms=.92, rolled=True, bones=dict(jaw=.93, nose=.98), shirt=(176, 172, 160))
def smuggler_scarf():
    return crew('coat', (96, 102, 106), (50, 54, 58), (170, 162, 146),
                dict(eyes=(58, 40, 28), brows=(26, 20, 18), lips=(120, 70, 60), pale=.9, stubble=.2, thick=1.3),
                (134, 92, 66), (30, 26, 24), wide=.98, wrap=(196, 152, 70), bones=dict(jaw=1.02, nose=.97, brow=1.15))
def smuggler_old():
    return crew('coat', (124, 104, 82), (64, 52, 42), (182, 168, 140),
                dict(eyes=(104, 120, 128), brows=(196, 190, 178), age=1, thick=1.4), (206, 148, 120), (190, 184, 172),
                hat_colour=(186, 150, 74), wide=1.04, belly=.03, bones=dict(jaw=1.05, nose=1.04, brow=1.2),
                whisker=(206, 200, 188), long=.02, shirt=(146, 140, 126))

def tench():
    pale, shirt = (206, 194, 164), (120, 112, 118)

    def body(shapes):
        trousers(shapes, (62, 58, 66), (40, 34, 32), 1.08)
        trunk(shapes, pale, [(z, y - (.014 if z < 1.25 else 0), w * 1.06, d * 1.14) for z, y, w, d in SHIRT], 1.03)
        sleeves(shapes, shirt, 1.12, (90, 84, 92), .5, soft=.006)
        belt(shapes, (44, 32, 26), .178, .148, -.004)
        collar(shapes, shirt, .076, .014, 1.462)

    def head(shapes):
        skull(shapes, (214, 160, 130), jaw=1.16, nose=.99, brow=1.25)
    return Person(body, waistcoat(pale, shirt, (200, 160, 80), (110, 98, 74)), head,
                  lambda f: paint_face(f, eyes=(120, 130, 130), brows=(96, 80, 66), age=1, moustache=(120, 104, 88),
                                       thick=1.2), (214, 160, 130), .062)

def rudd():
    def body(shapes):
        trousers(shapes, (90, 92, 104), (60, 46, 36))
        trunk(shapes, (222, 214, 196), SHIRT, 1.0)
        belt(shapes, (74, 52, 36), .162, .122)
        sleeves(shapes, (222, 214, 196), .90)
        collar(shapes, (58, 66, 92), .070, .010, 1.462)

    def head(shapes):
        skull(shapes, SKIN, jaw=.95, nose=1.02)
    return Person(body, stripes((222, 214, 196), (58, 66, 92)), head,
                  lambda f: both(hair((150, 98, 54), .168, .025, .060),
                                 paint_face(f, eyes=(86, 120, 110), brows=(120, 78, 44), stubble=.45)))

def brill():
    white = (226, 222, 210)

    def body(shapes):
        trousers(shapes, (88, 80, 76), (38, 32, 30), .92)
        trunk(shapes, white, [(z, y, w * .90, d * .92) for z, y, w, d in SHIRT])
        sleeves(shapes, white, .84, (60, 56, 60))
        belt(shapes, (50, 38, 32), .152, .116)
        collar(shapes, white, .066, .011, 1.462)

    def tie(points, normals, colours, skin):
        x, y, z = points.T
        f = ~skin & (normals[:, 1] < 0)
        colours = mix(colours, (46, 50, 58),
                      f * smooth(.003, -.001, np.abs(x) - (.010 + .012 * smooth(1.42, 1.12, z))) * (z > 1.08)
                      * (z < 1.45))
        for side in (1, -1):
            colours = mix(colours, (70, 52, 40),
                          f * smooth(.003, -.001, np.abs(np.abs(x) - .085) - .011) * (z > .95) * (z < 1.42) * .9)
        return boots_dirt(points, cloth(points, colours, skin, .05), skin)

    def head(shapes):
        skull(shapes, (218, 174, 146), jaw=.88, nose=1.05)
        eyeshade(shapes, (54, 140, 84))
    return Person(body, tie, head,
                  lambda f: both(hair((54, 44, 40), .172, .035, .070),
                                 paint_face(f, eyes=(96, 84, 66), brows=(60, 48, 42), moustache=(58, 46, 42), pale=.5,
                                            thick=.7)), (218, 174, 146), .048)

PEOPLE = {f.__name__: f
          for f in (dace, tench, rudd, brill, smuggler, smuggler_tall, smuggler_stout, smuggler_young, smuggler_scarf,
                    smuggler_old)}

# ---- Output ----------------------------------------------------------------------------------------------------------
SIZE = 1024

def clothes_chart(low, high, left, top, back, both=False, scale=640):
    return Chart(low, high,
                 (left / SIZE, top / SIZE, (left + (high[0] - low[0]) * scale) / SIZE,
                  (top + (high[1] - low[1]) * scale) / SIZE), back, both)

TRUNK = [clothes_chart((-.30, .80), (.30, 1.50), 2 + 386 * i, 2, i == 1) for i in (0, 1)]
LEGS = [clothes_chart((-.20, -.02), (.20, .90), 2 + 258 * i, 452, i == 1, scale=620) for i in (0, 1)]
ARMS = [clothes_chart((.17, .99), (.58, 1.45), 524 + 248 * i, 452, i == 1, True, 600) for i in (0, 1)]

def choose_clothes(points, normal, skin):
    back = int(normal[1] > 0)
    x = np.abs(points[:, 0])
    if x.min() > .225:
        return ARMS[back]
    return LEGS[back] if points[:, 2].max() < .875 and x.max() < .199 else TRUNK[back]

# The skin's texture: four faces above; below, in each quarter, the back of the head and both sides of the hat.
FACE, HEAD_BACK = (Chart((-.105, -.035), (.105, .235), (0, 0, .25, .5)),
                   Chart((-.105, -.035), (.105, .235), (0, .5, .11, .80), True))
HAT = (Chart((-.20, .08), (.20, .265), (.11, .5, .25, .65)),
       Chart((-.20, .08), (.20, .265), (.11, .65, .25, .80), True))
HANDS = ((0, .81, .24, 1), (.25, .81, .49, 1))                  # from above, from below
NECK = Chart((-.08, 1.38), (.08, 1.6), (.5, .81, .62, 1))

def choose_head(points, normal, skin):
    back = int(normal[1] > 0 and not (skin and points[:, 1].mean() < -.03))  # in his face some triangles look backwards
    return (FACE, HEAD_BACK)[back] if skin else HAT[back]

def moved(chart, quarter):
    l, t, r, b = chart.place
    return Chart(chart.low, chart.high, (l + quarter / 4, t, r + quarter / 4, b), chart.back, chart.both)

def build(folder, person, triangles=1740):
    os.makedirs(folder, exist_ok=True)
    clothed = Body()
    person.body(clothed)
    points, faces = surface(clothed, (-.60, -.24, -.03), (.60, .20, 1.6), .0125)
    more = [make_neck(person.neck)]
    points, faces = decimate(points, faces, triangles - sum(len(part[3]) for part in more))
    export(folder + 'body.obj', clothed, points, faces, choose_clothes, more=more,
           title='The body, arms half lowered. It faces -y; its left is +x.')
    clothes = np.zeros((SIZE, SIZE, 3))
    skin = np.zeros((512, 1024, 3))
    for chart in TRUNK + LEGS + ARMS:
        chart.bake(clothed, clothes, person.body_paint)
    # the neck, darker below the chin
    skin[414:, 512:640] = np.array(person.skin) * np.linspace((.90, .86, .84), (1, .97, .95), 98)[:, None]
    head = Body()
    person.head(head)
    bald = Body()
    bald.shapes = [s for s in head.shapes if s.skin or s.cut]
    points, faces = surface(head, (-.22, -.22, -.04), (.22, .24, .28), .0065)
    points, faces = decimate(points, faces, 820, np.where((points[:, 1] < -.04) & (points[:, 2] < .145), 3., 1.))
    export(folder + 'head.obj', head, points, faces, choose_head, materials=('SKIN', 'SKIN'),
           title='The head, around its joint.', scale=1.07)
    for i in range(4):
        moved(FACE, i).bake(bald, skin, person.head_paint(i), .3)
        moved(HEAD_BACK, i).bake(bald, skin, person.head_paint(0), .3)
        for chart in HAT:
            moved(chart, i).bake(head, skin, person.head_paint(0), .3)
    for (l, t, r, bottom), palm in zip(HANDS, (False, True)):
        x0, x1, y0, y1 = int(l * 1024), int(r * 1024), int(t * 512), int(bottom * 512)
        skin[y0:y1, x0:x1] = paint_hand(x1 - x0, y1 - y0, person.skin, palm)
    if person.name == 'dace':
        export_hands(folder, *HANDS)  # all share his
    save(clothes, folder + 'clothes.png')
    save(skin, folder + 'skin.png')
    for i, name in enumerate(('head', 'head_open1', 'head_open2', 'head_blink')):
        picture = 'picture %s 0\n' % (i / 4) if i else ''
        with open(folder + name + '.model', 'w') as model:
            model.write('slot    SKIN\nreceives SKIN\n' + picture + 'mesh    head.obj\n')
    with open(folder + 'body.model', 'w') as model:
        model.write('person ../person.bones\nslot   BODY\nreceives BODY\nslot   SKIN\nreceives SKIN\nmesh   body.obj\n')

if __name__ == '__main__':
    from multiprocessing import Pool

    def one(name):
        person = PEOPLE[name]()
        person.name = name
        build(sys.argv[1] + '/' + name + '/', person)
    with Pool(8) as pool:
        pool.map(one, sys.argv[2:] or PEOPLE, 1)
