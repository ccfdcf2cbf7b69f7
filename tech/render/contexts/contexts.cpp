/*
 * Keeps the chain of render contexts and the pointer to the current one, on which the setters, the
 * clear, the hint and the deletion act. The chain is opened first; contexts are then created,
 * selected and given their callbacks, and VQ_CONTEXT_initAll runs the Init callbacks. Creating
 * selects nothing, so a setter called straight afterwards still acts on whichever context was
 * current before. No lock is taken here.
 */
#include "render/contexts/contexts.h"

#include "base/debug/debug.h"
#include "base/maths/bits.h"
#include "base/memory/memory.h"
#include "base/strings/strings.h"
#include "render/contexts/contexts_local.h"
#include "render/drawing/drawing.h"
#include "render/memory/memory.h"

constinit VQ_CONTEXT_CHAIN g_contexts{};

namespace {

// Creating and deleting a context both walk this table, so a new set in VQ_CONTEXT must be entered
// here, or it is neither initialised nor destroyed.
constexpr SET VQ_CONTEXT::*SETS[] = {
    &VQ_CONTEXT::cameras,       &VQ_CONTEXT::lights,        &VQ_CONTEXT::update_sceneManagers,
    &VQ_CONTEXT::objects,       &VQ_CONTEXT::pendingLights, &VQ_CONTEXT::pendingSceneManagers,
    &VQ_CONTEXT::pendingObjects};

bool isSelected()
{
    return DEBUG_require(g_contexts.current, "gpCurrentContext", "Context not selected yet");
}

// Stores a function in the member that the pointer names. Null is refused, so a callback can be
// replaced but not taken away again.
template<class Function>
void setCallback(Function VQ_CONTEXT::*callback, Function function, const char* name)
{
    if (isSelected() && DEBUG_require(function, name, "Passing null function"))
        g_contexts.current->*callback = function;
}

// The caller must have checked that a context is current.
void setFlag(uint32_t flag, bool on)
{
    uint32_t& flags = g_contexts.current->flags;
    setBits(flags, flag, on);
}

// Only the lowest bit of the argument counts: 1 and 3 switch the flag on, 0 and 2 switch it off.
void setClearFlag(uint32_t flag, uint32_t on)
{
    if (DEBUG_require(g_contexts.current, "gpCurrentContext", "[VQ] Context not selected yet!"))
        setFlag(flag, on & 1);
}

}  // namespace

void VQ_CONTEXT_openChain()
{
    if (!DEBUG_require(!g_contexts.first, "gpFirstContext==FALSE",
                       "Trying to initialize existing context chain. You need to shut it down first"))
        return;
    VQ_CONTEXT_openLinks();
    g_contexts = {};
}

void VQ_CONTEXT_closeAll()
{
    while (g_contexts.first) {
        // VQ_CONTEXT_delete takes the current context out of the chain, so the next one moves up
        // to the head until none is left.
        g_contexts.current = g_contexts.first;
        VQ_CONTEXT_delete();
    }
    VQ_CONTEXT_closeLinks();
    g_contexts = {};
}

// Ids count up from 0 and are not used again while the chain is open. The value 0xFFFFFFFF is
// never given out, because it stands for failure. The name is kept as a pointer, so the text must
// outlive the context.
uint32_t VQ_CONTEXT_create(const char* name)
{
    if (!DEBUG_require(name, "contextName", "Null context names are illegal") ||
        !DEBUG_require(g_contexts.nextId != VQ_CONTEXT_NO_ID, "gNumContexts != 0xFFFFFFFF",
                       "Context ID limit reached!"))
        return VQ_CONTEXT_NO_ID;
    auto* context = VQ_MEM_new<VQ_CONTEXT>();
    if (!context)
        return VQ_CONTEXT_NO_ID;
    context->id = g_contexts.nextId++;
    context->name = name;
    context->flags = VQ_CONTEXT_ENABLED;
    for (const auto set : SETS)
        SET_init(&(context->*set));
    LIST_append(reinterpret_cast<void**>(&g_contexts.first), context);
    return context->id;
}

VQ_CONTEXT* VQ_CONTEXT_find(uint32_t id)
{
    VQ_CONTEXT* context = g_contexts.first;
    while (context && context->id != id)
        context = context->next;
    return context;
}

VQ_CONTEXT* VQ_CONTEXT_findByName(const char* name)
{
    if (!DEBUG_require(name, "contextName", "Null context names are illegal"))
        return nullptr;
    VQ_CONTEXT* context = g_contexts.first;
    while (context && STRING_compareNoCase(context->name, name) != 0)
        context = context->next;
    return context;
}

// An unknown id leaves no context current; the former one is not kept.
VQ_CONTEXT* VQ_CONTEXT_select(uint32_t id)
{
    return g_contexts.current = VQ_CONTEXT_find(id);
}

VQ_CONTEXT* VQ_CONTEXT_selectByName(const char* name)
{
    return g_contexts.current = VQ_CONTEXT_findByName(name);
}

VQ_CONTEXT* VQ_CONTEXT_getCurrent()
{
    return g_contexts.current;
}

void VQ_CONTEXT_setCurrent(VQ_CONTEXT* context)
{
    g_contexts.current = context;
}

uint32_t VQ_CONTEXT_getCurrentId()
{
    return g_contexts.current ? g_contexts.current->id : VQ_CONTEXT_NO_ID;
}

void VQ_CONTEXT_setInitFunc(VQ_CONTEXT_CALLBACK function)
{
    setCallback(&VQ_CONTEXT::Init, function, "Init");
}

void VQ_CONTEXT_setPreprocessFunc(VQ_CONTEXT_CALLBACK function)
{
    setCallback(&VQ_CONTEXT::Preprocess, function, "Preprocess");
}

void VQ_CONTEXT_setRenderFunc(VQ_CONTEXT_CALLBACK function)
{
    setCallback(&VQ_CONTEXT::Render, function, "Render");
}

void VQ_CONTEXT_setPostprocessFunc(VQ_CONTEXT_CALLBACK function)
{
    setCallback(&VQ_CONTEXT::Postprocess, function, "Postprocess");
}

void VQ_CONTEXT_setShutdownFunc(VQ_CONTEXT_CALLBACK function)
{
    setCallback(&VQ_CONTEXT::Shutdown, function, "Shutdown");
}

void VQ_CONTEXT_setHintFunc(VQ_CONTEXT_HINT function)
{
    setCallback(&VQ_CONTEXT::Hint, function, "Hint");
}

void VQ_CONTEXT_enableCurrent()
{
    if (isSelected())
        setFlag(VQ_CONTEXT_ENABLED, true);
}

void VQ_CONTEXT_disableCurrent()
{
    if (isSelected())
        setFlag(VQ_CONTEXT_ENABLED, false);
}

bool VQ_CONTEXT_isEnabled()
{
    return isSelected() && g_contexts.current->flags & VQ_CONTEXT_ENABLED;
}

void VQ_CONTEXT_setClearTarget(uint32_t on)
{
    setClearFlag(VQ_CONTEXT_CLEAR_TARGET, on);
}

void VQ_CONTEXT_setClearDepth(uint32_t on)
{
    setClearFlag(VQ_CONTEXT_CLEAR_DEPTH, on);
}

// Each element is checked and stored on its own. With (0.5, 1.5, 0, 1) red, blue and alpha are
// stored, while green is reported and keeps its former value.
void VQ_CONTEXT_setClearColour(float r, float g, float b, float a)
{
    if (!DEBUG_require(g_contexts.current, "gpCurrentContext", "[VQ] Context not selected yet!"))
        return;
    const struct {
        char letter;
        float value;
        const char* expression;
    } elements[] = {
        {'R', r, "(r >= 0.0f) && (r <= 1.0f)"},
        {'G', g, "(g >= 0.0f) && (g <= 1.0f)"},
        {'B', b, "(b >= 0.0f) && (b <= 1.0f)"},
        {'A', a, "(a >= 0.0f) && (a <= 1.0f)"},
    };
    float* out = g_contexts.current->clearColour;
    for (const auto& [letter, value, expression] : elements) {
        if (DEBUG_expect(value >= 0 && value <= 1, expression, "[VQ] Colour element %c out of range!", letter))
            *out = value;
        // Moves on even after a refused element, so that the next one still lands in its own
        // place.
        ++out;
    }
}

void VQ_CONTEXT_clear()
{
    if (!isSelected())
        return;
    const auto& [r, g, b, a] = g_contexts.current->clearColour;
    const uint32_t flags = g_contexts.current->flags;
    VQ_RENDER_clear(r, g, b, a, (flags & VQ_CONTEXT_CLEAR_TARGET) != 0, (flags & VQ_CONTEXT_CLEAR_DEPTH) != 0);
}

uintptr_t VQ_CONTEXT_hint(uintptr_t a, uintptr_t b)
{
    VQ_CONTEXT* context = g_contexts.current;
    if (!isSelected() || !DEBUG_require(context->Hint, "gpCurrentContext->Hint", "Context has no hint handler"))
        return 0;
    return context->Hint(context, a, b);
}

void VQ_CONTEXT_initAll()
{
    VQ_CONTEXT* const previous = g_contexts.current;
    for (VQ_CONTEXT* context = g_contexts.first; context; context = context->next) {
        // A context without Init is not marked as initialised, so if it gets one later, the next
        // call runs it.
        if (!context->Init || context->flags & VQ_CONTEXT_INITIALISED)
            continue;
        g_contexts.current = context;
        // The context must survive its own Init, since its flags and its next pointer are used
        // afterwards.
        context->Init(context);
        context->flags |= VQ_CONTEXT_INITIALISED;
    }
    g_contexts.current = previous;
}

// Deletes the current context and leaves none current; the caller has to select another one before
// using the setters again.
void VQ_CONTEXT_delete()
{
    if (!isSelected())
        return;
    VQ_CONTEXT* context = g_contexts.current;
    // Out of the chain first: during Shutdown the context is still current, but can no longer be
    // found by id or name.
    LIST_remove(reinterpret_cast<void**>(&g_contexts.first), context);
    // Brings the pending elements into the main sets, so that Shutdown and the loop below meet
    // them too.
    VQ_CONTEXT_mergePending(context);
    if (context->Shutdown)
        context->Shutdown(context);
    // One by one, so that the scene managers hear of it.
    while (const SET_NODE* node = context->objects.head)
        VQ_CONTEXT_removeObject(context, static_cast<VQ_OBJECT*>(SET_getPointer(node)));
    // Only now, because removing the objects still walks the set of scene managers.
    for (const auto set : SETS)
        SET_destroy(&(context->*set));
    MEM_free(context);
    g_contexts.current = nullptr;
}
