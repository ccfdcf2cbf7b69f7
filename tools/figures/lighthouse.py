"""Makes what is at the top of the lighthouse: python3 lighthouse.py data/global/quay

lens.obj    brass rings and dark glass, 1.5 m high
light.obj   the same glass when it burns, a little larger
beam.obj    sheets through its axis, to be added to what is behind them
ray.png     the beam's colour, from the lamp to where it ends; it fades towards the sheets' edges"""
import math, os, struct, sys, zlib

SHEETS, LENGTH = 7, 90
LAMP, END = .05, .9    # their places in ray.png; the beam's end would take some light from the other edge
STEPS = [(0.5, .25), (1.5, .32), (3, .43), (6, .62), (12, .95), (25, 1.6), (50, 2.8), (LENGTH, 4.6)]  # how far, radius
TINT, STRENGTH = (255, 222, 160), 25    # of 255, in each sheet

# ---- The lens: from below, each ring's height and radius -------------------------------------------------------------
RINGS = [(0, .26), (.06, .30), (.10, .30), (.42, .38), (.46, .40), (.50, .38), (.95, .38), (.99, .40), (1.03, .38),
         (1.34, .28), (1.38, .30), (1.44, .10), (1.5, .03)]
PANES = {2, 5, 8}    # those above these rings

def write_lens(out, material, grown):
    """A material of None takes brass, and dark glass in its panes."""
    print("# The lighthouse's lens, from tools/figures/lighthouse.py.\nvt 0 0\nvt 1 0\nvt 1 1\nvt 0 1", file=out)
    sides = 12
    for height, radius in RINGS:
        for side in range(sides):
            angle = 2 * math.pi * side / sides
            print(f"v {(radius + grown) * math.cos(angle):.3f} {(radius + grown) * math.sin(angle):.3f} {height}",
                  file=out)
    for ring in range(len(RINGS) - 1):
        if material and ring not in PANES:
            continue
        print("usemtl", material or ("glass" if ring in PANES else "brass"), file=out)
        for side in range(sides):
            a, b = ring * sides + side + 1, ring * sides + (side + 1) % sides + 1
            print(f"f {a}/1 {b}/2 {b + sides}/3 {a + sides}/4", file=out)

# ---- The beam --------------------------------------------------------------------------------------------------------
def write_beam(out):
    print("# The lighthouse's beam, from tools/figures/lighthouse.py.", file=out)
    for y, _ in STEPS:
        u = LAMP + (END - LAMP) * y / LENGTH
        print(f"vt {u:.3f} 0\nvt {u:.3f} 1", file=out)
    for sheet in range(SHEETS):
        angle = math.pi * sheet / SHEETS
        for y, radius in STEPS:
            for side in (-1, 1):
                print(f"v {side * radius * math.cos(angle):.3f} {y} {side * radius * math.sin(angle):.3f}", file=out)
    print("usemtl ray", file=out)
    for sheet in range(SHEETS):
        for step in range(len(STEPS) - 1):
            vt = 2 * step + 1
            corners = [f"{2 * sheet * len(STEPS) + vt + i}/{vt + i}" for i in (0, 2, 3, 1)]
            print("f", *corners, "\nf", *reversed(corners), file=out)    # seen from both sides

def write_texture(out):
    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))
    width, height, rows = 128, 64, b""
    for y in range(height):
        across = 2 * y / (height - 1) - 1
        soft = (1 - across * across) ** 2
        rows += (b"\0"
                 + b"".join(bytes((*TINT,
                                   round(STRENGTH * soft
                                         * (1 - min(max((x / (width - 1) - LAMP) / (END - LAMP), 0), 1)) ** 1.7)))
                            for x in range(width)))
    out.write(b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", struct.pack(">IIBBBBB", width, height, 8, 6, 0, 0, 0)) +
              chunk(b"IDAT", zlib.compress(rows, 9)) + chunk(b"IEND", b""))

for name, write in (("lens.obj", lambda out: write_lens(out, None, 0)),
                    ("light.obj", lambda out: write_lens(out, "flame", .01)), ("beam.obj", write_beam)):
    with open(os.path.join(sys.argv[1], name), "w") as mesh:
        write(mesh)
with open(os.path.join(sys.argv[1], "ray.png"), "wb") as texture:
    write_texture(texture)
