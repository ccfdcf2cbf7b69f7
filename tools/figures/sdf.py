"""Rounded shapes that flow into each other, made into meshes and textures. See people.py."""
import heapq

import numpy as np
from PIL import Image
from scipy import ndimage
from scipy.interpolate import PchipInterpolator

def smooth_min(a, b, k):
    h = np.clip(0.5 + 0.5 * (b - a) / k, 0, 1)
    return b + (a - b) * h - k * h * (1 - h)

class Shape:
    """soft: how far it flows into what was there before; cut: takes away."""
    def __init__(self, distance, colour, soft=0.02, cut=False, skin=False):
        self.distance, self.colour, self.soft, self.cut, self.skin = distance, np.array(colour, float), soft, cut, skin

def cone(a, b, ra, rb):
    a, b = np.array(a, float), np.array(b, float)
    ba = b - a
    l2 = ba @ ba

    def distance(points):
        h = np.clip(((points - a) @ ba) / l2, 0, 1)
        return np.linalg.norm(points - a - h[..., None] * ba, axis=-1) - (ra + (rb - ra) * h)
    return distance

def ellipsoid(centre, radius, turn=None):
    centre, radius = np.array(centre, float), np.array(radius, float)

    def distance(points):
        moved = points - centre
        if turn is not None:
            moved = moved @ turn
        k0 = np.linalg.norm(moved / radius, axis=-1)
        k1 = np.linalg.norm(moved / (radius * radius), axis=-1)
        return k0 * (k0 - 1) / np.maximum(k1, 1e-9)
    return distance

def box(centre, half, radius, turn=None):
    centre, half = np.array(centre, float), np.array(half, float)

    def distance(points):
        moved = points - centre
        if turn is not None:
            moved = moved @ turn
        d = np.abs(moved) - half
        return np.linalg.norm(np.maximum(d, 0), axis=-1) + np.minimum(d.max(axis=-1), 0) - radius
    return distance

def ring(centre, radius, thick, squash=(1, 1), tilt=0):
    """lies flat around the z axis"""
    centre = np.array(centre, float)

    def distance(points):
        moved = points - centre
        z = moved[..., 2] + tilt * moved[..., 1]
        flat = np.hypot(moved[..., 0] / squash[0], moved[..., 1] / squash[1])
        return np.hypot(flat - radius, z) - thick
    return distance

def loft(rows, power=2.4, ends=.012):
    """rows: z, middle x, middle y, half width, half depth; upwards. Between them it runs smoothly."""
    rows = np.array(rows, float)
    z0, z1 = rows[0, 0], rows[-1, 0]
    run = PchipInterpolator(rows[:, 0], rows[:, 1:])

    def distance(points):
        z = points[..., 2]
        radius = run(np.clip(z, z0, z1))
        a, b = radius[..., 2], radius[..., 3]
        k = (np.abs((points[..., 0] - radius[..., 0]) / a) ** power
             + np.abs((points[..., 1] - radius[..., 1]) / b) ** power) ** (1 / power)
        d = (k - 1) * np.minimum(a, b)
        e = np.maximum(z0 - z, z - z1)
        h = np.clip(.5 + .5 * (d - e) / ends, 0, 1)
        return e + (d - e) * h + ends * h * (1 - h)
    return distance

def turn(x=0, y=0, z=0):
    x, y, z = np.radians([x, y, z])
    cx, sx, cy, sy, cz, sz = np.cos(x), np.sin(x), np.cos(y), np.sin(y), np.cos(z), np.sin(z)
    return (np.array([[1, 0, 0], [0, cx, sx], [0, -sx, cx]]) @ np.array([[cy, 0, -sy], [0, 1, 0], [sy, 0, cy]])
            @ np.array([[cz, sz, 0], [-sz, cz, 0], [0, 0, 1]])).T

class Body:
    def __init__(self):
        self.shapes = []

    def add(self, distance, colour, **how):
        self.shapes.append(Shape(distance, colour, **how))
        return self

    def value(self, points):
        distance = np.full(points.shape[:-1], 1e3)
        for shape in self.shapes:
            its = shape.distance(points)
            distance = -smooth_min(-distance, its, shape.soft) if shape.cut else smooth_min(distance, its, shape.soft)
        return distance

    def look(self, points):
        """colour and whether it is skin, of the shape that is nearest"""
        best = np.full(points.shape[:-1], 1e3)
        colour = np.zeros(points.shape[:-1] + (3,))
        skin = np.zeros(points.shape[:-1], bool)
        for shape in self.shapes:
            if shape.cut:
                continue
            its = shape.distance(points)
            nearer = its < best
            best = np.where(nearer, its, best)
            colour[nearer] = shape.colour
            skin[nearer] = shape.skin
        return colour, skin

    def normal(self, points, e=0.002):
        n = np.stack([self.value(points + np.eye(3)[i] * e) - self.value(points - np.eye(3)[i] * e) for i in range(3)],
                     -1)
        return n / np.maximum(np.linalg.norm(n, axis=-1, keepdims=True), 1e-9)

def surface(body, low, high, step):
    """Surface nets: a vertex in each cell that the surface crosses, and quads between them."""
    axes = [np.arange(l, h + step, step) for l, h in zip(low, high)]
    grid = np.stack(np.meshgrid(*axes, indexing='ij'), -1)
    d = np.concatenate([body.value(part) for part in np.array_split(grid, 16)])
    n = np.array(d.shape) - 1
    index = -np.ones(n, int)
    points = []
    corners = [(i, j, k) for i in (0, 1) for j in (0, 1) for k in (0, 1)]
    values = np.stack([d[i:i+n[0], j:j+n[1], k:k+n[2]] for i, j, k in corners], -1)
    active = (values.min(-1) < 0) & (values.max(-1) >= 0)
    cells = np.argwhere(active)
    index[active] = np.arange(len(cells))
    edges = [(a, b) for a in range(8) for b in range(a+1, 8)
             if sum(x != y for x, y in zip(corners[a], corners[b])) == 1]
    v = values[active]
    total = np.zeros((len(cells), 3))
    count = np.zeros(len(cells))
    cs = np.array(corners, float)
    for a, b in edges:
        m = (v[:, a] < 0) != (v[:, b] < 0)
        t = np.where(m, v[:, a] / np.where(m, v[:, a] - v[:, b], 1), 0)
        total += np.where(m[:, None], cs[a] + t[:, None] * (cs[b] - cs[a]), 0)
        count += m
    points = np.array(low) + (cells + total / count[:, None]) * step
    faces = []
    for axis in range(3):
        u, w = (axis + 1) % 3, (axis + 2) % 3
        a = np.take(d, range(0, n[axis]), axis)
        b = np.take(d, range(1, n[axis] + 1), axis)
        for e in np.argwhere((a < 0) != (b < 0)):
            if e[u] == 0 or e[w] == 0 or e[u] >= n[u] or e[w] >= n[w]:
                continue
            q = []
            for du, dw in ((0, 0), (1, 0), (1, 1), (0, 1)):
                c = e.copy()
                c[u] -= du
                c[w] -= dw
                q.append(index[tuple(c)])
            if a[tuple(e)] >= 0:
                q.reverse()
            faces += [(q[0], q[1], q[2]), (q[0], q[2], q[3])]
    return points, np.array(faces)

def decimate(points, faces, target, weight=None):
    """Quadric collapses, the cheapest first. weight: per vertex, how much its shape matters."""
    points = points.copy()
    n = len(points)
    if weight is None:
        weight = np.ones(n)
    q = np.zeros((n, 4, 4))
    a, b, c = points[faces[:, 0]], points[faces[:, 1]], points[faces[:, 2]]
    normal = np.cross(b - a, c - a)
    area = np.linalg.norm(normal, axis=1)
    normal /= np.maximum(area, 1e-12)[:, None]
    plane = np.concatenate([normal, -(normal * a).sum(1, keepdims=True)], 1)
    k = plane[:, :, None] * plane[:, None, :] * area[:, None, None]
    for i in range(3):
        np.add.at(q, faces[:, i], k)
    q *= weight[:, None, None]
    fs = [set() for _ in range(n)]
    tri = [tuple(f) for f in faces]
    alive = [True] * len(tri)
    for i, f in enumerate(tri):
        for v in f:
            fs[v].add(i)
    count = len(tri)
    version = [0] * n

    def cost(u, v):
        m = q[u] + q[v]
        best = None
        for p in (points[u], points[v], (points[u] + points[v]) / 2):
            h = np.append(p, 1)
            e = h @ m @ h
            if best is None or e < best[0]:
                best = (e, p)
        try:
            p = np.linalg.solve(m[:3, :3], -m[:3, 3])
            h = np.append(p, 1)
            if (np.linalg.norm(p - (points[u]+points[v])/2) < np.linalg.norm(points[u]-points[v]) * 1.5
                and h @ m @ h < best[0]):
                best = (h @ m @ h, p)
        except np.linalg.LinAlgError:
            pass
        d = points[u] - points[v]
        return best[0] + 1e-7 * (d @ d), best[1]
    heap = []

    def push(u, v):
        c, p = cost(u, v)
        heapq.heappush(heap, (c, u, v, version[u], version[v], tuple(p)))
    seen = set()
    for f in tri:
        for u, v in ((f[0], f[1]), (f[1], f[2]), (f[2], f[0])):
            e = (min(u, v), max(u, v))
            if e not in seen:
                seen.add(e)
                push(*e)
    while count > target and heap:
        c, u, v, a, b, p = heapq.heappop(heap)
        if version[u] != a or version[v] != b:
            continue
        p = np.array(p)
        shared = fs[u] & fs[v]
        if len(shared) != 2:
            continue
        ring_u = {w for f in fs[u] for w in tri[f]}
        ring_v = {w for f in fs[v] for w in tri[f]}
        if len(ring_u & ring_v) != 4:
            continue
        ok = True
        for f in (fs[u] | fs[v]) - shared:
            t = tri[f]
            old = [points[w] for w in t]
            new = [p if w in (u, v) else points[w] for w in t]
            n0 = np.cross(old[1]-old[0], old[2]-old[0])
            n1 = np.cross(new[1]-new[0], new[2]-new[0])
            if n0 @ n1 < 0.3 * np.linalg.norm(n0) * np.linalg.norm(n1):
                ok = False
                break
        if not ok:
            continue
        for f in shared:
            alive[f] = False
            count -= 1
            for w in tri[f]:
                fs[w].discard(f)
        for f in list(fs[v]):
            tri[f] = tuple(u if w == v else w for w in tri[f])
            fs[u].add(f)
        fs[v] = set()
        points[u] = p
        q[u] = q[u] + q[v]
        version[u] += 1
        version[v] = -1
        for w in {w for f in fs[u] for w in tri[f]} - {u}:
            push(u, w)
    used = sorted({w for i, f in enumerate(tri) if alive[i] for w in f})
    where = {w: i for i, w in enumerate(used)}
    return points[used], np.array([[where[w] for w in f] for i, f in enumerate(tri) if alive[i]])

def march(body, start, way, far, steps=48):
    """From each start along the way to the surface. Gives the points and whether there is one."""
    way = np.array(way, float)
    shape = start.shape
    start = start.reshape(-1, 3)
    distance = np.zeros(len(start))
    left = np.arange(len(start))
    for _ in range(steps):     # only those that are still on their way
        step = body.value(start[left] + distance[left, None] * way)
        distance[left] += step * .9
        left = left[(np.abs(step) > 5e-5) & (distance[left] < far)]
    points = start + distance[:, None] * way
    return points.reshape(shape), ((distance < far) & (np.abs(body.value(points)) < .004)).reshape(shape[:-1])

# ---- What the game reads ---------------------------------------------------------------------------------------------

class Chart:
    """A picture of one side of a body, in a part of a texture: the front is seen from -y."""
    def __init__(self, low, high, place, back=False, both=False):
        # x, z; left, top, right, bottom from 0 to 1
        self.low, self.high, self.place, self.back, self.both = low, high, place, back, both

    def uv(self, points):
        u = ((np.abs(points[..., 0]) if self.both else points[..., 0]) - self.low[0]) / (self.high[0] - self.low[0])
        if self.back:
            u = 1 - u
        v = (self.high[1] - points[..., 2]) / (self.high[1] - self.low[1])
        l, t, r, b = self.place
        return np.stack([l + np.clip(u, .002, .998) * (r - l), t + np.clip(v, .002, .998) * (b - t)], -1)

    def bake(self, body, texture, paint=None, depth=.6):
        size = np.array(texture.shape[1::-1])
        l, t, r, b = self.place
        x0, x1, y0, y1 = int(l * size[0]), int(r * size[0]), int(t * size[1]), int(b * size[1])
        u, v = np.meshgrid((np.arange(x1 - x0) + .5) / (x1 - x0), (np.arange(y1 - y0) + .5) / (y1 - y0))
        if self.back:
            u = 1 - u
        x = self.low[0] + u * (self.high[0] - self.low[0])
        z = self.high[1] - v * (self.high[1] - self.low[1])
        way = np.array([0, -1.0 if self.back else 1.0, 0])
        start = np.stack([x, np.zeros_like(x), z], -1) - way * depth
        points, hit = march(body, start, way, 2 * depth)
        found = points[hit]
        normals = body.normal(found)
        colour, skin = body.look(found)
        shade = np.ones(len(found))
        for d, w in ((.012, .5), (.03, .35), (.07, .2)):     # corners are darker
            shade -= w * np.clip(1 - body.value(found + normals * d) / d, 0, 1)
        colour = colour * np.where(skin, np.clip(shade, .35, 1) * .6 + .4, np.clip(shade, .35, 1))[:, None]
        if paint:
            colour = paint(found, normals, colour, skin)
        picture = np.zeros(points.shape)
        picture[hit] = colour
        near = ndimage.distance_transform_edt(~hit, return_distances=False, return_indices=True)
        texture[y0:y1, x0:x1] = picture[tuple(near)]

def export(name, body, points, faces, choose, materials=("BODY", "SKIN"), title="a person", scale=1, more=()):
    """choose(triangle's points, its normal, is it skin) gives the picture that it lies in. more: parts with the
    second material, each with its points, their normals and places in the texture, and triangles"""
    normals = body.normal(points)
    centre = points[faces].mean(1)
    _, skin = body.look(centre)
    flat = np.cross(points[faces[:, 1]] - points[faces[:, 0]], points[faces[:, 2]] - points[faces[:, 0]])
    lines = ['# ' + title]
    vt = []
    out = {m: [] for m in materials}
    lines += (['v %.4g %.4g %.4g' % tuple(np.round(p, 4)) for p in points * scale]
              + ['vn %.3g %.3g %.3g' % tuple(np.round(n, 2)) for n in normals])
    index = {}
    for f, s, n in zip(faces, skin, flat):
        chart = choose(points[f], n, s)
        corners = []
        for i in f:
            key = (int(i), id(chart))
            if key not in index:
                index[key] = len(vt) + 1
                u, v = chart.uv(points[i])
                vt.append('vt %.4f %.4f' % (u, 1 - v))
            corners.append('%d/%d/%d' % (i + 1, index[key], i + 1))
        out[materials[1] if s else materials[0]].append('f ' + ' '.join(corners))
    first = len(points)
    for its_points, its_normals, places, its_faces in more:
        lines += (['v %.4g %.4g %.4g' % tuple(p) for p in its_points]
                  + ['vn %.3g %.3g %.3g' % tuple(n) for n in its_normals])
        out[materials[1]] += ['f ' + ' '.join('%d/%d/%d' % (i + 1 + first, i + 1 + len(vt), i + 1 + first) for i in f)
                              for f in its_faces]
        vt += ['vt %.4f %.4f' % (u, 1 - v) for u, v in places]
        first += len(its_points)
    lines += vt
    for m in dict.fromkeys(materials):
        if out[m]:
            lines += ['usemtl ' + m] + out[m]
    open(name, 'w').write('\n'.join(lines) + '\n')

def save(texture, name):
    picture = Image.fromarray(np.clip(texture, 0, 255).astype('uint8'))
    picture.quantize(256, dither=Image.Dither.NONE).save(name, optimize=True)
