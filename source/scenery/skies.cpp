/// Stands in until the real thing is there.
#include "scenery/skies.h"

#include "base/containers/hashname.h"
#include "base/strings/strings.h"
#include "levels/level.h"
#include "levels/levelini.h"
#include "render/database/database.h"
#include "render/standard/standard.h"
#include "scenery/gamecontext.h"
#include "world/cell_section.h"

namespace {

struct SKIES {
    SKYBOX list[8];
    SKYBOX* enabled;
    uint32_t own;  ///< What the level's ini file names.
};
constinit SKIES s_skies{};

void enable(SKYBOX* sky)
{
    s_skies.enabled = sky;
    VQ_CONTEXT_STD_setSkyModel(GAMECONTEXT_get(GAMECONTEXT_WORLD), sky ? sky->model : nullptr, {1, 1, 1}, {},
                               {1, 1, 1});
}

class READER : public INIFILE_READER
{
public:
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        if (!STRING_isSame(line->GetKeyword(), "model") || !line->HasValues(1))
            return;
        s_skies.own = SKYBOX_register(line->GetString(0));
        SKYBOX* const sky = CELL_SECTION::GetCount() ? nullptr : SKYBOX_find(s_skies.own);
        if (sky)
            sky->Load();
    }
};

}  // namespace

void SKYBOX::LevelOpen()
{
    s_skies = {};
    LEVEL::GetIni()->AddSectionHandler("skybox", std::make_unique<READER>(), true);
}

void SKYBOX::LevelClose()
{
    for (SKYBOX& sky : s_skies.list)
        sky.Unload();
}

void SKYBOX::Load()
{
    if (!model && VQ_DB::loadVQD(path, VQ_LOAD_MODEL))
        model = VQ_DB_createModelInstance(path);
    if (model && !s_skies.enabled)
        enable(this);
}

void SKYBOX::Unload()
{
    if (!model)
        return;
    if (s_skies.enabled == this)
        enable(nullptr);
    VQ_DB_deleteModel(model);
    VQ_DB_cleanup(false);
    model = nullptr;
}

uint32_t SKYBOX_register(const char* path)
{
    if (!path || !*path)
        return s_skies.own;
    const uint32_t id = HASHNAME(path);
    SKYBOX* empty = nullptr;
    for (SKYBOX& sky : s_skies.list) {
        if (sky.id == id)
            return id;
        if (!sky.id)
            empty = &sky;
    }
    if (!DEBUG_require(empty, "empty!=-1", "ERROR: Too many SKYBOXes configured (MAX needs increasing)"))
        return 0;
    empty->id = id;
    STRING_copyBounded(empty->path, path, sizeof empty->path);
    return id;
}

SKYBOX* SKYBOX_find(uint32_t id)
{
    for (SKYBOX& sky : s_skies.list)
        if (id && sky.id == id && s_skies.enabled != &sky)
            return &sky;
    return nullptr;
}

SKYBOX* SKYBOX_getEnabledOther(uint32_t id)
{
    return s_skies.enabled && s_skies.enabled->id != id ? s_skies.enabled : nullptr;
}
