"""Heads: shapes around the head's joint, facing -y, and what is painted on them."""
import numpy as np

from sdf import cone, ellipsoid, turn

def skull(shapes, skin, face=0, nose=1.0, jaw=1.0, brow=1.0):
    flesh = dict(skin=True)
    shapes.add(ellipsoid((0, .014, .134), (.0765, .095, .090)), skin, **flesh)                       # brain
    shapes.add(ellipsoid((0, -.028, .083), (.0610*jaw, .066, .074)), skin, soft=.035, **flesh)            # face
    shapes.add(ellipsoid((0, -.058, .030), (.034*jaw, .030, .024)), skin, soft=.03, **flesh)               # chin
    for side in (1, -1):
        shapes.add(ellipsoid((side*.040*jaw, -.022, .040), (.022, .044, .022)), skin, soft=.03, **flesh)      # jaw
        shapes.add(ellipsoid((side*.040, -.066, .088), (.020, .018, .014)), skin, soft=.018, **flesh)  # cheek bone
        shapes.add(ellipsoid((side*.030, -.0905, .1125), (.0175, .014, .0115)), skin, soft=.010, cut=True)  # socket
        shapes.add(ellipsoid((side*.0305, -.0725, .1115), (.0135, .0135, .0125)), skin, soft=.004, **flesh)     # eye
        shapes.add(ellipsoid((side*.027, -.0835, .1290), (.024, .010*brow, .0065)), skin, soft=.012, **flesh)   # brow
        # ear
        shapes.add(ellipsoid((side*.0760, .014, .096), (.0075, .0165, .0270), turn(x=-12, z=side*18)), skin, soft=.006,
                   **flesh)
        shapes.add(ellipsoid((side*.0840, .010, .099), (.0040, .0100, .0160), turn(x=-12, z=side*18)), skin, soft=.003,
                   cut=True)
        # nostril's wing
        shapes.add(ellipsoid((side*.0105, -.1000, .0735), (.0070, .0085, .0060)), skin, soft=.006, **flesh)
    shapes.add(cone((0, -.086, .122), (0, -.1060*nose, .082), .0078, .0098), skin, soft=.012, **flesh)          # nose
    shapes.add(ellipsoid((0, -.106*nose, .0785), (.0095, .0095, .0085)), skin, soft=.008, **flesh)
    shapes.add(ellipsoid((0, -.0850, .0490), (.024, .0105, .0065)), skin, soft=.008, **flesh)                # lips
    shapes.add(ellipsoid((0, -.0835, .0395), (.0195, .0105, .0060)), skin, soft=.008, **flesh)
    shapes.add(cone((0, .016, -.06), (0, .014, .08), .054, .054), skin, soft=.025, **flesh)                    # neck

def smooth(edge0, edge1, x):
    t = np.clip((x - edge0) / (edge1 - edge0), 0, 1)
    return t * t * (3 - 2 * t)

def mix(colour, other, share):
    return colour + (np.array(other, float) - colour) * np.clip(share, 0, 1)[:, None]

def paint_face(face, eyes=(70, 96, 110), brows=(64, 42, 28), lips=(168, 92, 80), stubble=.0, moustache=None, pale=0,
                age=0, thick=1.0):
    """face: 0 mouth closed, 1 and 2 open, 3 eyes closed"""
    def paint(points, normals, colour, skin):
        x, y, z = points[:, 0], points[:, 1], points[:, 2]
        front = smooth(.15, .45, -normals[:, 1]) * (y < -.03) * skin
        ax = np.abs(x)
        # cheeks, nose and ears are redder, sockets darker
        red = (np.exp(-(((ax - .042) / .020) ** 2 + ((z - .075) / .018) ** 2)) * .35
               + np.exp(-((ax / .014) ** 2 + ((z - .080) / .014) ** 2)) * .35)
        colour = mix(colour, (196, 112, 90), red * front * (1 - pale))
        colour = mix(colour, (120, 76, 62),
                     .22 * front * np.exp(-(((ax - .030) / .021) ** 2 + ((z - .1125) / .012) ** 2)))
        if age:
            # from the nose to the corners of the mouth, below the eyes, across the brow
            for (x0, z0), (x1, z1) in (((.0135, .078), (.031, .046)), ((.018, .101), (.040, .097)),
                                       ((.0, .147), (.034, .150))):
                along = np.clip(((ax - x0) * (x1 - x0) + (z - z0) * (z1 - z0)) / ((x1 - x0) ** 2 + (z1 - z0) ** 2), 0,
                                1)
                away = np.hypot(ax - x0 - along * (x1 - x0), z - z0 - along * (z1 - z0))
                colour = mix(colour, colour * (.62, .52, .48), age * .7 * front * np.exp(-(away / .0016) ** 2))
        if stubble:
            area = (smooth(.066, .046, z) * smooth(-.02, .0, z + .012) * smooth(.02, -.01, y)
                    + np.exp(-((ax / .024) ** 2 + ((z - .0595) / .0055) ** 2)))
            colour = mix(colour, (92, 78, 72), stubble * np.clip(area, 0, 1) * skin)
        # eyes: white, iris, pupil, a light, lids
        ex, ez = ax - .0305, z - .1120
        top, low = (.0064 * np.sqrt(np.clip(1 - (ex / .0150) ** 2, 0, 1)),
                    -.0046 * np.sqrt(np.clip(1 - (ex / .0150) ** 2, 0, 1)))
        inside = smooth(.0007, -.0007, np.maximum(ez - top, low - ez)) * (np.abs(ex) < .0150) * front
        if face == 3:
            colour = mix(colour, (84, 50, 40),
                         front * np.exp(-((ez + .0035 - .0030 * (ex / .015) ** 2) / .0011) ** 2) * (np.abs(ex) < .0155))
        else:
            colour = mix(colour, (226, 216, 204), inside)
            # both eyes look ahead: the iris stands in the middle
            r = np.hypot(ax - .0300, ez - .0008)
            colour = mix(colour, eyes, inside * smooth(.0066, .0056, r))
            colour = mix(colour, (16, 14, 14), inside * smooth(.0034, .0026, r))
            colour = mix(colour, (250, 250, 250),
                         inside
                         * smooth(.0016, .0008, np.hypot(x * np.sign(x) - .0300 + .0020 * np.sign(x), ez - .0030)))
            lid = np.exp(-((ez - top) / .0010) ** 2) * (np.abs(ex) < .0158) * front
            colour = mix(colour, (58, 34, 28), lid * .95)
            colour = mix(colour, (110, 66, 54), .5 * np.exp(-((ez - low) / .0009) ** 2) * (np.abs(ex) < .0150) * front)
        # brows
        bz = .1300 + .0035 * np.cos((ax - .030) / .022 * 1.3) - (.0015 if face != 3 else .002)
        w = thick * .0033 * smooth(.052, .040, ax) * smooth(.008, .016, ax)
        colour = mix(colour, brows,
                     .92 * front * smooth(.0014, -.0004, np.abs(z - bz) - w) * (ax > .009) * (ax < .050)
                     * smooth(.2, .5, -normals[:, 1]))
        # mouth
        open_ = (0, .0055, .0120, 0)[face]
        width = (.0235, .0225, .0195, .0235)[face]
        mz = z - .0445 + open_ * .45
        edge = np.sqrt(np.clip(1 - (x / width) ** 2, 0, 1))
        colour = mix(colour, lips,
                     .75 * front * smooth(.0012, -.0006, np.abs(mz) - (.0068 + open_) * edge) * (ax < width))
        if open_:
            hole = smooth(.0008, -.0006, np.abs(mz) - (open_ + .0012) * edge) * front * (ax < width)
            colour = mix(colour, (52, 18, 18), hole)
            colour = mix(colour, (222, 212, 196), hole * (mz > open_ * .30) * .9)
        else:
            colour = mix(colour, (92, 44, 40),
                         front * np.exp(-((mz - .0012 * (ax / width) ** 2) / .0010) ** 2)
                         * smooth(width + .003, width - .002, ax))
        # nostrils
        colour = mix(colour, (110, 62, 52),
                     .7 * np.exp(-(((ax - .0062) / .0030) ** 2 + ((z - .0690) / .0020) ** 2)) * front)
        if moustache is not None:
            mo = np.abs(z - .0570 + .010 * (ax / .03) ** 1.5) - .0055 * smooth(.036, .020, ax)
            colour = mix(colour, moustache, .95 * front * smooth(.0014, -.0008, mo) * (ax < .036))
        return colour
    return paint
