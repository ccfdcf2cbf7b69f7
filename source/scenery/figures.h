/// The model of a person: a body whose skeleton moves, up to four parts that follow its bones, such as head and hands,
/// and a face that talks and blinks.
///
///     m_figure.LoadModel("chars/global/sailor/sailor", 1);
///     VQ_MODEL* head = m_figure.AddModel("chars/global/sailor/head", 1, false);
///     GAMECONTEXT_addModel(GAMECONTEXT_WORLD, head);
///     m_figure.Update(cell, &arsenal, true);   // once a frame: first as every model,
///     m_figure.Update(anim, true);             // then the parts and the face
#pragma once
#include <vector>

#include "render/models/models.h"
#include "scenery/models.h"

class ANIM;

class MODEL_CHAR : public MODEL
{
public:
    MODEL_CHAR() = default;
    ~MODEL_CHAR() override;
    using MODEL::Update;

    /// Adds a part that follows a bone. Bones -1 to -4 are other heads instead: closed, two open mouths, closed eyes.
    /// With `isHeadRig` the head has a face with bones of its own. Null: four parts are there, or it cannot be loaded.
    VQ_MODEL* AddModel(const char* name, int32_t bone, bool isHeadRig);
    /// Without `refresh`, the parts stay where somebody has put them.
    void Update(ANIM& anim, bool refresh);

    void SetTalking(bool on);
    void ForceBlink() {}
    void SetFaceScale(float) {}  ///< In thousandths, two of which count as one more. Only of head rigs.

    int32_t GetPartCount() const { return static_cast<int32_t>(m_parts.size()); }
    VQ_MODEL* GetPart(int32_t part) const { return m_parts[part].model; }
    int32_t GetPartBone(int32_t part) const { return m_parts[part].bone; }
    /// The part's place. Null: there is no such part.
    MTX* GetSubModelMatrix(int32_t part) { return part < GetPartCount() ? &m_parts[part].model->link.local : nullptr; }

    int32_t speechSample = 0;  ///< Of the voice that speaks now, plus 1; 0 when it is silent. It moves the mouth.

private:
    struct PART {
        VQ_MODEL* model;
        int32_t bone;
    };
    std::vector<PART> m_parts;
};
