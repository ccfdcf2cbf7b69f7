#include "render/projectors/projectors.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "base/debug/debug.h"
#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/lights/lights.h"
#include "render/modifiers/modifiers.h"
#include "render/scenes/scenes.h"
#include "render/state/state_local.h"

namespace {

/// Sees what the light's map covers. Lights look against their third axis.
VQ_Camera makeView(const VQ_LIGHT& light)
{
    VQ_Camera view = {};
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

bool isInView(const VQ_CONTEXT* context, const VQ_Camera& view)
{
    bool found = false;
    forEachCamera(context, [&](VQ_Camera* camera) {
        VQ_CAMERA_computeCorners(camera);
        found |= VQ_CAMERA_testCamera(camera, &view);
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
    float left = 1, bottom = 1, right = -1, top = -1;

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

/// The part of an edge that lies before the eye.
void addEdge(VEC4 a, VEC4 b, REACH& reach)
{
    constexpr float NEAREST = 0.01f;
    if (a.w < NEAREST && b.w < NEAREST)
        return;
    const auto cut = [](VEC4& behind, const VEC4& before) {
        const float share = (NEAREST - behind.w) / (before.w - behind.w);
        behind = {behind.x + share * (before.x - behind.x), behind.y + share * (before.y - behind.y), 0, NEAREST};
    };
    if (a.w < NEAREST)
        cut(a, b);
    else if (b.w < NEAREST)
        cut(b, a);
    reach.Add(a);
    reach.Add(b);
}

void addLight(const VQ_LIGHT& light, const MTX& toScreen, REACH& reach)
{
    VQ_Camera view = makeView(light);
    VQ_CAMERA_computeCorners(&view);
    VEC4 corners[std::size(view.corners)];
    std::ranges::transform(view.corners, corners, [&](const VEC3& corner) { return transform(corner, toScreen); });
    for (int corner = 0; corner < 8; ++corner)
        for (const int axis : {1, 2, 4})
            if (!(corner & axis))
                addEdge(corners[corner], corners[corner | axis], reach);
}

}  // namespace

RECT VQ_PROJECTOR_findReach(std::span<const VQ_LIGHT* const> lights)
{
    const MTX view = VQ_RS_getTransform(D3DTS_VIEW), projection = VQ_RS_getTransform(D3DTS_PROJECTION);
    MTX toScreen;
    MTX_mul(&view, &projection, &toScreen);
    REACH reach;
    for (const VQ_LIGHT* light : lights)
        addLight(*light, toScreen, reach);
    if (reach.left >= reach.right || reach.bottom >= reach.top)
        return {};
    D3DVIEWPORT9 viewport;
    g_device.d3d->GetViewport(&viewport);
    const float width = static_cast<float>(viewport.Width) / 2, height = static_cast<float>(viewport.Height) / 2;
    const auto toPixel = [](DWORD start, float distance) {
        return static_cast<LONG>(start) + static_cast<LONG>(distance);
    };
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
        if (light->projectorFlags & VQ_LIGHT_PROJECTS && (light->flags & WANTED) == WANTED &&
            (light->mapMaterial || VQ_PROJECTOR_isInView(context, light)))
            VQ_PROJECTOR_link(context, light);
    }
}
