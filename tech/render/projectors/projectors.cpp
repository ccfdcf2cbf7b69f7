/*
 * Links projector lights to the batches they fall on, and works out which part of the viewport
 * such lights can change. VQ_PROJMAP_process turns each usable light into a temporary camera, lets
 * the scene managers cull against it, and keeps the batches that a camera of the context has seen
 * too. So the cameras must have been culled first, as their visibility bits decide here.
 * VQ_PROJECTOR_findReach belongs to drawing: it intersects boxes in world space and projects what
 * is left, with the transforms and the viewport set at that moment.
 */
#include "render/projectors/projectors.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>

#include "base/debug/debug.h"
#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/drawing/drawing.h"
#include "render/lights/lights.h"
#include "render/modifiers/modifiers.h"
#include "render/scenes/scenes.h"
#include "render/state/state_local.h"

namespace {

/// Sees what the light's map covers. Lights look against their third axis.
VQ_Camera makeView(const VQ_LIGHT& light)
{
    VQ_Camera view = {};
    // The void id keeps this camera apart from the context's own: forEachCamera passes over
    // cameras that have it.
    view.visibilityId = VQ_VISIBILITY_ID_VOID;
    view.nearClip = light.nearDistance;
    view.farClip = light.farDistance;
    view.mode = VQ_CAMERA_HALF_WINDOW;
    if (light.kind == VQ_LIGHT_ORTHO_PROJECTOR)
        view.mode |= VQ_CAMERA_ORTHO;
    view.projection = light.projection;
    view.matrix = light.link.world;
    for (float& value : view.matrix.m[2])
        value = -value;
    // The frustum is built from the matrix as it stands, so the third row has to be turned round
    // before.
    VQ_FRUSTUM_build(&view.matrix, &view, &view.projection, &view.frustum);
    return view;
}

template<class ACTION>
void forEachCamera(const VQ_CONTEXT* context, ACTION action)
{
    for (const auto* link = context->cameraList; link; link = link->next) {
        auto* camera = static_cast<VQ_Camera*>(link->item);
        if (camera->visibilityId != VQ_VISIBILITY_ID_VOID)
            action(camera);
    }
}

/// The bits of all cameras in the visibility of objects and batches.
uint64_t getSeenBits(const VQ_CONTEXT* context)
{
    uint64_t bits = 0;
    forEachCamera(context, [&](const VQ_Camera* camera) { bits |= camera->visibleMask | camera->crossingMask; });
    return bits;
}

bool isInView(const VQ_CONTEXT* context, VQ_Camera view)
{
    bool found = false;
    VQ_CAMERA_computeCorners(&view);
    // Corners are computed for each camera in turn, even after one has matched. A view that meets
    // a camera still does not count for it if one of its hidden spaces holds all eight corners.
    forEachCamera(context, [&](VQ_Camera* camera) {
        VQ_CAMERA_computeCorners(camera);
        found |= VQ_CAMERA_testCamera(camera, &view) && !camera->hidden.Hide(view.corners);
    });
    return found;
}

void linkSeen(const VQ_CONTEXT_ELEMENT_LINK* objects, const VQ_LIGHT* light, uint64_t seenBits)
{
    for (; objects; objects = objects->next) {
        if (!(static_cast<const VQ_OBJECT*>(objects->item)->visibility & seenBits))
            continue;
        for (const auto* link = objects->list; link; link = link->next) {
            auto* batch = static_cast<VQ_PBATCH*>(link->item);
            if (batch->visibility & seenBits)
                VQ_MOD_PROJRCVR_addProjector(batch, light);
        }
    }
}

bool isWanted(const VQ_SM& manager, const VQ_LIGHT& light)
{
    const uint32_t kind = manager.kind == VQ_SM_KIND_OCTREE ? VQ_LIGHT_ON_SCENES : VQ_LIGHT_ON_OBJECTS;
    return manager.flags & VQ_SM_ENABLED && manager.flags & VQ_SM_ACTIVE && light.projectorFlags & kind;
}

}  // namespace

bool VQ_PROJECTOR_isInView(const VQ_CONTEXT* context, const VQ_LIGHT* light)
{
    return isInView(context, makeView(*light));
}

// ---- Reach ----------------------------------------------------------------------------------------------------------

namespace {

/// On the screen: from -1 to 1, y up.
struct REACH {
    // It starts inside out, so the first point added sets all four sides. With no point left stays
    // 1 and right -1, which VQ_PROJECTOR_findReach takes as empty.
    float left = 1, bottom = 1, right = -1, top = -1;

    // The point must have a positive w, which addFaces ensures by cutting at the eye first. What
    // lies off the screen counts at its edge: x 6 with w 2 gives 3 and becomes 1.
    void Add(const VEC4& point)
    {
        const float x = std::clamp(point.x / point.w, -1.0f, 1.0f), y = std::clamp(point.y / point.w, -1.0f, 1.0f);
        left = std::min(left, x);
        right = std::max(right, x);
        bottom = std::min(bottom, y);
        top = std::max(top, y);
    }
};

VEC4 transform(const VEC3& p, const MTX& matrix)
{
    const auto& m = matrix.m;
    const auto getColumn = [&](int i) { return p.x * m[0][i] + p.y * m[1][i] + p.z * m[2][i] + m[3][i]; };
    return {getColumn(0), getColumn(1), getColumn(2), getColumn(3)};
}

/// Of a box its corners, whose bits say on which side along each axis they lie. It may be skewed, as views are.
using BOX = std::array<VEC3, 8>;
/// A face, and what is left of it: each cut adds one corner at most.
struct POLYGON {
    // Four corners of the face, one for each of the six planes of the other box, and one for the
    // plane before the eye.
    VEC3 corners[4 + 6 + 1];
    size_t count = 4;
};
struct FACES {
    POLYGON polygons[6];
    VEC4 planes[6];  ///< They have the box in front.
};

FACES getFaces(const BOX& box)
{
    FACES faces;
    size_t number = 0;
    for (const int axis : {1, 2, 4}) {
        // The two bits that are not the axis: for axis 2 other is 1 and third is 7 - 2 - 1 = 4.
        const int other = axis == 1 ? 2 : 1, third = 7 - axis - other;
        for (const int side : {0, axis}) {
            const VEC3 &corner = box[side], &opposite = box[side ^ axis];
            // The sign of the cross product depends on the side and on how the box is skewed, so
            // the opposite corner decides which way is in. The normal keeps its length, since cut
            // needs only signs and ratios.
            VEC3 normal = cross(box[side | other] - corner, box[side | third] - corner);
            if (dot(normal, opposite - corner) < 0)
                normal = -normal;
            faces.polygons[number] = {{corner, box[side | other], box[side | other | third], box[side | third]}};
            faces.planes[number++] = {normal.x, normal.y, normal.z, -dot(normal, corner)};
        }
    }
    return faces;
}

/// Leaves what lies in front of the plane: mostly all of it, or nothing.
void cut(POLYGON& polygon, const VEC4& plane)
{
    float distances[std::size(polygon.corners)];
    size_t inFront = 0;
    for (size_t i = 0; i < polygon.count; ++i) {
        distances[i] = dot({plane.x, plane.y, plane.z}, polygon.corners[i]) + plane.w;
        inFront += distances[i] >= 0;
    }
    if (inFront == polygon.count)
        return;
    POLYGON front = {.corners = {}, .count = 0};
    // With nothing in front the loop does not run and the polygon ends up empty. Otherwise a point
    // is added wherever an edge changes sides: distances of 3 and -1 put it at 3 / (3 + 1), three
    // quarters of the way.
    for (size_t i = 0; i < polygon.count && inFront; ++i) {
        const size_t next = (i + 1) % polygon.count;
        const VEC3 &a = polygon.corners[i], &b = polygon.corners[next];
        const float before = distances[i], after = distances[next];
        if (before >= 0 && front.count < std::size(front.corners))
            front.corners[front.count++] = a;
        if ((before < 0) != (after < 0) && front.count < std::size(front.corners))
            front.corners[front.count++] = a + (b - a) * (before / (before - after));
    }
    polygon = front;
}

/// The faces of one box, as far as they lie in the other one and before the eye.
void addFaces(const FACES& box, const FACES& other, const MTX& toScreen, REACH& reach)
{
    constexpr float NEAREST = 0.01f;
    const auto& m = toScreen.m;
    // The fourth column of the matrix gives w, so this plane keeps points whose w is at least
    // NEAREST. Without it the division in REACH::Add would throw points behind the eye to the
    // wrong side of the screen.
    const VEC4 eye = {m[0][3], m[1][3], m[2][3], m[3][3] - NEAREST};
    for (POLYGON seen : box.polygons) {
        cut(seen, eye);
        for (const VEC4& plane : other.planes)
            cut(seen, plane);
        for (size_t i = 0; i < seen.count; ++i)
            reach.Add(transform(seen.corners[i], toScreen));
    }
}

BOX getBox(const VQ_LIGHT& light)
{
    VQ_Camera view = makeView(light);
    VQ_CAMERA_computeCorners(&view);
    return std::to_array(view.corners);
}

/// A little larger than it is, or a floor would have no inside.
BOX getBox(const VQ_PBATCH& batch)
{
    constexpr float MORE = 0.01f;
    VEC3 low = batch.corners[0], high = low;
    for (const VEC3& corner : batch.corners) {
        low = {std::min(low.x, corner.x), std::min(low.y, corner.y), std::min(low.z, corner.z)};
        high = {std::max(high.x, corner.x), std::max(high.y, corner.y), std::max(high.z, corner.z)};
    }
    low -= {MORE, MORE, MORE};
    high += {MORE, MORE, MORE};
    // The corners are in the batch's own space, so its world transform must be set before
    // VQ_PROJECTOR_findReach is called.
    const MTX world = VQ_RS_getTransform(D3DTS_WORLD);
    BOX box;
    for (size_t i = 0; i < box.size(); ++i) {
        box[i] = {i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z};
        VQ_transformPoint(&world, &box[i], &box[i]);
    }
    return box;
}

/// Around all there is: for what bones move anywhere, and for maps without an end.
BOX getEverywhere()
{
    constexpr float FAR = 10000;
    BOX box;
    for (size_t i = 0; i < box.size(); ++i)
        box[i] = {i & 1 ? FAR : -FAR, i & 2 ? FAR : -FAR, i & 4 ? FAR : -FAR};
    return box;
}

}  // namespace

bool VQ_PROJECTOR_repeats(const VQ_LIGHT& light, const VQ_PBATCH& batch)
{
    const bool isDynamic = batch.m_parentObject->flags & VQ_OBJECT_FLAG_IS_DYNAMIC;
    // The kind of object picks the scale, so one light may repeat on moving objects and not on the
    // others.
    return (isDynamic ? light.dynamicScale : light.staticScale) > 1;
}

RECT VQ_PROJECTOR_findReach(std::span<const VQ_LIGHT* const> lights, const VQ_PBATCH& batch)
{
    const MTX view = VQ_RS_getTransform(D3DTS_VIEW), projection = VQ_RS_getTransform(D3DTS_PROJECTION);
    MTX toScreen;
    MTX_mul(&view, &projection, &toScreen);
    REACH reach;
    const FACES surface = getFaces(batch.hasExtraStream ? getEverywhere() : getBox(batch));
    for (const VQ_LIGHT* light : lights) {
        // The light's view bounds the map only if it has a border and does not repeat on this
        // batch. Otherwise the volume is everything, and the batch's own box sets the limit.
        const bool hasEnd = light->projectorFlags & VQ_LIGHT_BORDER && !VQ_PROJECTOR_repeats(*light, batch);
        const FACES volume = getFaces(hasEnd ? getBox(*light) : getEverywhere());
        // Both directions are needed: the overlap of two boxes is bounded by parts of the faces of
        // each, and when one lies wholly inside the other, only the inner one's faces are left.
        addFaces(volume, surface, toScreen, reach);
        addFaces(surface, volume, toScreen, reach);
    }
    if (reach.left >= reach.right || reach.bottom >= reach.top)
        return {};
    D3DVIEWPORT9 viewport;
    g_device.d3d->GetViewport(&viewport);
    const float width = static_cast<float>(viewport.Width) / 2, height = static_cast<float>(viewport.Height) / 2;
    const auto toPixel = [](DWORD start, float distance) {
        return static_cast<LONG>(start) + static_cast<LONG>(distance);
    };
    // Rounding goes outwards to keep partly covered pixels, and y is turned round because rows
    // count down. In a viewport at 0 that is 1280 wide, left -0.5 becomes 0.5 * 640 = 320 and
    // right 0.25 becomes 800.
    return {.left = toPixel(viewport.X, std::floor((1 + reach.left) * width)),
            .top = toPixel(viewport.Y, std::floor((1 - reach.top) * height)),
            .right = toPixel(viewport.X, std::ceil((1 + reach.right) * width)),
            .bottom = toPixel(viewport.Y, std::ceil((1 - reach.bottom) * height))};
}

// ---- Links ----------------------------------------------------------------------------------------------------------

void VQ_PROJECTOR_link(VQ_CONTEXT* context, const VQ_LIGHT* light)
{
    VQ_Camera view = makeView(*light);
    const uint64_t seenBits = getSeenBits(context);
    const SET& managers = context->update_sceneManagers;
    for (const SET_NODE* node = managers.head; node; node = LIST_getNext(&managers, node)) {
        auto* manager = static_cast<VQ_SM*>(SET_getPointer(node));
        if (!DEBUG_require(manager, "sm", "NULL scene manager attached to context!") || !isWanted(*manager, *light))
            continue;
        // The link points at the local view, so it must not outlive this call; each round gives
        // its links back before the next manager starts.
        VQ_CONTEXT_ELEMENT_LINK* viewLink = nullptr;
        if (!VQ_CONTEXT_pushLink(&viewLink, &view))
            return;
        manager->flags &= ~VQ_SM_UPDATE_VISIBILITY;  // what the cameras see stays noted
        manager->process(manager, context, viewLink);
        linkSeen(viewLink->list, light, seenBits);
        VQ_CONTEXT_takeBackLinks(viewLink);
    }
}

void VQ_PROJMAP_process(VQ_CONTEXT* context)
{
    constexpr uint32_t WANTED = VQ_LIGHT_ENABLED | VQ_LIGHT_IN_USE;
    VQ_MOD_PROJRCVR_forgetProjectors();
    for (const SET_NODE* node = context->lights.head; node; node = LIST_getNext(&context->lights, node)) {
        const auto* light = static_cast<const VQ_LIGHT*>(SET_getPointer(node));
        // Both bits of WANTED must be set. A light with a map material is linked even when no
        // camera meets its view; for the others the view test comes last, as it costs the most.
        if (light->projectorFlags & VQ_LIGHT_PROJECTS && (light->flags & WANTED) == WANTED &&
            (light->mapMaterial || VQ_PROJECTOR_isInView(context, light)))
            VQ_PROJECTOR_link(context, light);
    }
}
