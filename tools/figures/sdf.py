"""Rounded shapes that flow into each other, made into meshes and textures. See people.py."""
import heapq
import numpy as np
from PIL import Image

def smooth_min(a, b, k):
    h = np.clip(0.5 + 0.5 * (b - a) / k, 0, 1)
    return b + (a - b) * h - k * h * (1 - h)

class Shape:
    """material: index; soft: how far it flows into what was there before; cut: takes away."""
    def __init__(self, distance, colour, soft=0.02, cut=False, skin=False, reach=None):
        self.distance, self.colour, self.soft, self.cut, self.skin = distance, np.array(colour, float), soft, cut, skin

def cone(a, b, ra, rb):
    a, b = np.array(a, float), np.array(b, float)
    ba = b - a
    l2 = ba @ ba
    def f(p):
        h = np.clip(((p - a) @ ba) / l2, 0, 1)
        return np.linalg.norm(p - a - h[..., None] * ba, axis=-1) - (ra + (rb - ra) * h)
    return f

def ellipsoid(c, r, turn=None):
    c, r = np.array(c, float), np.array(r, float)
    def f(p):
        q = p - c
        if turn is not None:
            q = q @ turn
        k0 = np.linalg.norm(q / r, axis=-1)
        k1 = np.linalg.norm(q / (r * r), axis=-1)
        return k0 * (k0 - 1) / np.maximum(k1, 1e-9)
    return f

def box(c, half, r, turn=None):
    c, half = np.array(c, float), np.array(half, float)
    def f(p):
        q = p - c
        if turn is not None:
            q = q @ turn
        d = np.abs(q) - half
        return np.linalg.norm(np.maximum(d, 0), axis=-1) + np.minimum(d.max(axis=-1), 0) - r
    return f

def ring(c, radius, thick, squash=(1, 1), tilt=0):
    """lies flat around the z axis"""
    c = np.array(c, float)
    def f(p):
        q = p - c
        z = q[..., 2] + tilt * q[..., 1]
        flat = np.hypot(q[..., 0] / squash[0], q[..., 1] / squash[1])
        return np.hypot(flat - radius, z) - thick
    return f

def loft(rows, power=2.4, ends=.012):
    """rows: z, middle x, middle y, half width, half depth; upwards. Between them it runs smoothly."""
    from scipy.interpolate import PchipInterpolator
    rows = np.array(rows, float)
    z0, z1 = rows[0, 0], rows[-1, 0]
    run = PchipInterpolator(rows[:, 0], rows[:, 1:])
    def f(p):
        z = p[..., 2]
        r = run(np.clip(z, z0, z1))
        a, b = r[..., 2], r[..., 3]
        k = (np.abs((p[..., 0] - r[..., 0]) / a) ** power + np.abs((p[..., 1] - r[..., 1]) / b) ** power) ** (1 / power)
        d = (k - 1) * np.minimum(a, b)
        e = np.maximum(z0 - z, z - z1)
        h = np.clip(.5 + .5 * (d - e) / ends, 0, 1)
        return e + (d - e) * h + ends * h * (1 - h)
    return f

def flattened(f, axis, factor, centre=0):
    """presses a shape along an axis"""
    def g(p):
        q = p.copy()
        q[..., axis] = (q[..., axis] - centre) / factor + centre
        return f(q) * min(factor, 1)
    return g

def turn(x=0, y=0, z=0):
    x, y, z = np.radians([x, y, z])
    cx, sx, cy, sy, cz, sz = np.cos(x), np.sin(x), np.cos(y), np.sin(y), np.cos(z), np.sin(z)
    return (np.array([[1,0,0],[0,cx,sx],[0,-sx,cx]]) @ np.array([[cy,0,-sy],[0,1,0],[sy,0,cy]])
            @ np.array([[cz,sz,0],[-sz,cz,0],[0,0,1]])).T

class Body:
    def __init__(self):
        self.shapes = []

    def add(self, distance, colour, **how):
        self.shapes.append(Shape(distance, colour, **how))
        return self
    def mirror(self, make):
        """make(side) adds shapes for side 1 (left, +x) and -1."""
        for side in (1, -1):
            make(side)
    def value(self, p):
        d = np.full(p.shape[:-1], 1e3)
        for s in self.shapes:
            v = s.distance(p)
            d = -smooth_min(-d, v, s.soft) if s.cut else smooth_min(d, v, s.soft)
        return d
    def look(self, p):
        """colour and whether it is skin, of the shape that is nearest"""
        best = np.full(p.shape[:-1], 1e3)
        colour = np.zeros(p.shape[:-1] + (3,))
        skin = np.zeros(p.shape[:-1], bool)
        for s in self.shapes:
            if s.cut:
                continue
            v = s.distance(p)
            m = v < best
            best = np.where(m, v, best)
            colour[m] = s.colour
            skin[m] = s.skin
        return colour, skin
    def normal(self, p, e=0.002):
        n = np.stack([self.value(p + np.eye(3)[i] * e) - self.value(p - np.eye(3)[i] * e) for i in range(3)], -1)
        return n / np.maximum(np.linalg.norm(n, axis=-1, keepdims=True), 1e-9)

def surface(body, low, high, step):
    """Surface nets: a vertex in each cell that the surface crosses, and quads between them."""
    axes = [np.arange(l, h + step, step) for l, h in zip(low, high)]
    grid = np.stack(np.meshgrid(*axes, indexing='ij'), -1)
    d = np.concatenate([body.value(part) for part in np.array_split(grid, 16)])
    n = np.array(d.shape) - 1
    index = -np.ones(n, int)
    points = []
    corners = [(i, j, k) for i in (0,1) for j in (0,1) for k in (0,1)]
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
            for du, dw in ((0,0),(1,0),(1,1),(0,1)):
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
    a, b, c = points[faces[:,0]], points[faces[:,1]], points[faces[:,2]]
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
            p = np.linalg.solve(m[:3,:3], -m[:3,3])
            h = np.append(p, 1)
            if np.linalg.norm(p
                              - (points[u]+points[v])/2) < np.linalg.norm(points[u]-points[v]) * 1.5 and h @ m @ h < best[0]:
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
        for u, v in ((f[0],f[1]),(f[1],f[2]),(f[2],f[0])):
            e = (min(u,v), max(u,v))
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
            version_w = version[w]
            push(u, w)
    used = sorted({w for i, f in enumerate(tri) if alive[i] for w in f})
    where = {w: i for i, w in enumerate(used)}
    return points[used], np.array([[where[w] for w in f] for i, f in enumerate(tri) if alive[i]])

def march(body, start, way, far, steps=48):
    """From each start along the way to the surface. Gives the points and whether there is one."""
    way = np.array(way, float)
    shape = start.shape
    start = start.reshape(-1, 3)
    t = np.zeros(len(start))
    left = np.arange(len(start))
    for _ in range(steps):     # only those that are still on their way
        d = body.value(start[left] + t[left, None] * way)
        t[left] += d * .9
        left = left[(np.abs(d) > 5e-5) & (t[left] < far)]
    p = start + t[:, None] * way
    return p.reshape(shape), ((t < far) & (np.abs(body.value(p)) < .004)).reshape(shape[:-1])

def preview(body, name, low, high, size=900, views=(0, 50, 90, 180)):
    """Pictures from around, in the light of a window."""
    h = int(size)
    tall = high[2] - low[2]
    w = int(h * (high[0] - low[0]) / tall)
    out = []
    for degrees in views:
        a = np.radians(degrees)
        right = np.array([np.cos(a), np.sin(a), 0])
        way = np.array([-np.sin(a), np.cos(a), 0])
        u, v = np.meshgrid(np.linspace(low[0], high[0], w), np.linspace(high[2], low[2], h))
        start = u[..., None] * right - way * 1.0 + np.stack([np.zeros_like(v), np.zeros_like(v), v], -1)
        image = np.full((h, w, 3), 120.0)
        p, hit = march(body, start, way, 2.0)
        q = p[hit]
        n = body.normal(q)
        colour, skin = body.look(q)
        sun = np.array([.5, -.6, .6])
        sun = sun / np.linalg.norm(sun)
        sun = right * -.5 - way * .7 + np.array([0, 0, .5])
        sun /= np.linalg.norm(sun)
        light = .35 + .2 * n[:, 2] + .75 * np.maximum(n @ sun, 0)
        image[hit] = colour * light[:, None]
        out.append(image)
    Image.fromarray(np.clip(np.concatenate(out, 1), 0, 255).astype('uint8')).save(name)

# ---- What the game reads ----
from scipy import ndimage

class Chart:
    """A picture of one side of a body, in a part of a texture: the front is seen from -y."""
    def __init__(self, low, high, place, back=False, both=False):
        # x, z; left, top, right, bottom from 0 to 1
        self.low, self.high, self.place, self.back, self.both = low, high, place, back, both
    def uv(self, p):
        u = ((np.abs(p[..., 0]) if self.both else p[..., 0]) - self.low[0]) / (self.high[0] - self.low[0])
        if self.back:
            u = 1 - u
        v = (self.high[1] - p[..., 2]) / (self.high[1] - self.low[1])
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
        p, hit = march(body, start, way, 2 * depth)
        q = p[hit]
        n = body.normal(q)
        colour, skin = body.look(q)
        shade = np.ones(len(q))
        for d, w in ((.012, .5), (.03, .35), (.07, .2)):     # corners are darker
            shade -= w * np.clip(1 - body.value(q + n * d) / d, 0, 1)
        colour = colour * np.where(skin, np.clip(shade, .35, 1) * .6 + .4, np.clip(shade, .35, 1))[:, None]
        if paint:
            colour = paint(q, n, colour, skin)
        picture = np.zeros(p.shape)
        picture[hit] = colour
        near = ndimage.distance_transform_edt(~hit, return_distances=False, return_indices=True)
        texture[y0:y1, x0:x1] = picture[tuple(near)]

def export(name, body, points, faces, choose, materials=("BODY", "SKIN"), title="a person", scale=1, more=()):
    """choose(triangle's points, its normal, is it skin) gives the picture that it lies in. more: parts with the second material, each with its
    points, their normals and places in the texture, and triangles"""
    normals = body.normal(points)
    centre = points[faces].mean(1)
    _, skin = body.look(centre)
    flat = np.cross(points[faces[:,1]] - points[faces[:,0]], points[faces[:,2]] - points[faces[:,0]])
    lines = ['# ' + title]
    vt = []
    out = {m: [] for m in materials}
    lines += ['v %.4g %.4g %.4g' % tuple(np.round(p, 4))
              for p in points * scale] + ['vn %.3g %.3g %.3g' % tuple(np.round(n, 2)) for n in normals]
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
        lines += ['v %.4g %.4g %.4g' % tuple(p) for p in its_points] + ['vn %.3g %.3g %.3g' % tuple(n)
                                                                        for n in its_normals]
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
    Image.fromarray(np.clip(texture, 0, 255).astype('uint8')).quantize(256, dither=Image.Dither.NONE).save(name,
                                                                                                           optimize=True)
