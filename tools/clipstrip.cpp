// clipstrip CHARS_FOLDER SHEET.png CLIP...
// Draws clips of people as strips of ten pictures, from the front and from the left, with a line on the floor wherever
// a foot stands and a stick in each hand that points somewhere. Left limbs are red, right ones blue.
// "CLIP@FRAME" draws one frame larger, and from behind, too; "tench:CLIP@FRAME" shows him in his clothes.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "tools/builder/clips.h"
#include "tools/builder/drawing.h"
#include "tools/builder/mesh.h"
#include "tools/builder/report.h"

namespace fs = std::filesystem;
using namespace std::string_literals;

namespace {

constexpr int PICTURES = 10;
/// Of one picture. The scale is that of a metre.
struct SIZE {
    int width, height;
    float scale;
};
// A small picture shows 1.5 by 2.1 metres, a large one about 1.4 by 2.
constexpr SIZE SMALL = {150, 210, 100}, LARGE = {300, 430, 215};

// The point is a row times the matrix, and row 3 is the shift. For a direction the callers
// subtract row 3 again, as it must turn but not move.
VEC3 transform(const VEC3& p, const MTX& m)
{
    return MTX_getRow(m, 0) * p.x + MTX_getRow(m, 1) * p.y + MTX_getRow(m, 2) * p.z + MTX_getRow(m, 3);
}

/// Triangles that follow the bones.
class FIGURE
{
public:
    // The body is skinned to several bones, while head and hands hang on one bone each. All end in
    // one list of batches, so that Draw treats them alike. The hands come from one folder, whoever
    // the figure is.
    bool Load(const PERSON_BONES& bones, const fs::path& chars, const std::string& name)
    {
        const fs::path own = chars / "global" / name, hands = chars / "global/dace";
        BUILD_MODEL model;
        if (!BUILD_readObj(own / "body.obj", model.objects))
            return false;
        BUILD_skin(model, bones.meshBones);
        // AddPart computes with these, so they must be there before the first part is added.
        m_inverse = bones.GetInverseMatrices();
        for (MODEL_OBJECT& object : model.objects)
            std::ranges::move(object.batches, std::back_inserter(m_body));
        return AddPart(own / "head.obj", ANIM_BONE_SKEL_HEAD, m_body) &&
               AddPart(hands / "left_hand.obj", ANIM_BONE_SKEL_LEFT_HAND, m_body) &&
               AddPart(hands / "right_hand.obj", ANIM_BONE_SKEL_RIGHT_HAND, m_body) && m_clothes.Read(own / "clothes.png") &&
               m_skin.Read(own / "skin.png");
    }
    void Draw(const DRAWING_VIEW& view, const CLIP_MOMENT& moment, bool isDressed) const
    {
        std::vector<MTX> matrices;
        // Bone 0 has no matrix here: the one for a bone lies at its number less one, in m_inverse,
        // in this list and in the bones of a batch.
        for (int32_t bone = 1; bone < ANIM_BONE_SKEL_TOTAL; ++bone) {
            MTX matrix = PERSON_getMatrix(moment.stance, bone);
            // The inverse takes a vertex from the resting body into the space of its bone, the
            // other matrix from there into the stance.
            MTX_mul(&m_inverse[bone - 1], &matrix, &matrices.emplace_back());
        }
        DrawBatches(view, matrices, m_body, isDressed);
    }

private:
    void DrawBatches(const DRAWING_VIEW& view, const std::vector<MTX>& matrices,
                     const std::vector<MODEL_BATCH>& batches, bool isDressed) const
    {
        for (const MODEL_BATCH& batch : batches) {
            const DRAWING_PICTURE& texture = batch.material == "SKIN" ? m_skin : m_clothes;
            std::vector<DRAWING_CORNER> corners;
            for (size_t i = 0; i < batch.vertices.size(); ++i)
                corners.push_back(MakeCorner(matrices, batch, i));
            for (size_t i = 0; i < batch.indices.size(); i += 3) {
                const uint32_t* const index = &batch.indices[i];
                // A triangle has one colour, that of the first bone of its first corner. The
                // vertex holds a place in the batch's own list of bones, and that list holds
                // numbers less one, hence the 1 added below.
                const auto bone = static_cast<size_t>(batch.vertexBones[index[0]].indices[0]);
                view.DrawTriangle({corners[index[0]], corners[index[1]], corners[index[2]]},
                                  isDressed ? &texture : nullptr, GetColour(batch.bones[bone] + 1));
            }
        }
    }
    bool AddPart(const fs::path& file, int32_t bone, std::vector<MODEL_BATCH>& part)
    {
        std::vector<MODEL_OBJECT> objects;
        if (!BUILD_readObj(file, objects))
            return false;
        MTX matrix;
        // The inverse of the inverse is the bone's place at rest. It moves the part, modelled
        // around its bone, to where it belongs on the resting body, and from then on it can be
        // drawn like skinned batches.
        MTX_invertOrtho(&m_inverse[bone - 1], &matrix);
        for (MODEL_OBJECT& object : objects) {
            for (MODEL_BATCH& batch : object.batches) {
                batch.bones = {bone - 1};
                // The full weight is on the first bone. The second has none, but its index must
                // still be valid, because MakeCorner looks up both.
                batch.vertexBones.assign(batch.vertices.size(), {{1, 0}, {0, 0}});
                for (MODEL_VERTEX& vertex : batch.vertices) {
                    vertex.position = transform(vertex.position, matrix);
                    vertex.normal = transform(vertex.normal, matrix) - MTX_getRow(matrix, 3);
                }
                part.push_back(batch);
            }
        }
        return true;
    }
    // Blends what the two bones of a vertex make of it, by their weights. The matrices are those
    // that Draw has made for this moment.
    static DRAWING_CORNER MakeCorner(const std::vector<MTX>& matrices, const MODEL_BATCH& batch, size_t number)
    {
        const MODEL_VERTEX& vertex = batch.vertices[number];
        VEC3 point = {}, normal = {};
        for (int i = 0; i < 2; ++i) {
            const MODEL_VERTEX_BONES& own = batch.vertexBones[number];
            const MTX& matrix = matrices[batch.bones[static_cast<size_t>(own.indices[i])]];
            point += transform(vertex.position, matrix) * own.weights[i];
            normal += (transform(vertex.normal, matrix) - MTX_getRow(matrix, 3)) * own.weights[i];
        }
        // Faces that look up are lighter, and a lamp adds to those turned towards it: straight up
        // gives 0.6 + 0.2 + 0.16 = 0.96, straight down only 0.4.
        const float light = 0.6f + 0.2f * normal.z + 0.4f * std::max(dot(normal, {0.5f, -0.6f, 0.4f}), 0.0f);
        return {point, light, vertex.u, vertex.v};
    }
    static VEC3 GetColour(int32_t bone)
    {
        const std::string name = PERSON_getName(bone);
        return name.starts_with("left")    ? VEC3{225, 130, 110}
               : name.starts_with("right") ? VEC3{110, 140, 215}
                                           : VEC3{185, 180, 165};
    }

    std::vector<MODEL_BATCH> m_body;
    std::vector<MTX> m_inverse;
    DRAWING_PICTURE m_clothes, m_skin;
};

/// What the hand would hold: ahead of its fingers and a little behind.
void drawStick(const DRAWING_VIEW& view, const CLIP_MOMENT& moment, size_t side)
{
    const int32_t hand = side ? ANIM_BONE_SKEL_RIGHT_HAND : ANIM_BONE_SKEL_LEFT_HAND;
    // The pose itself says whether the hand points; below one half there is no stick.
    if (moment.pose.values[POSE_LEFT + side * POSE_SIDE_CHANNELS + POSE_HAND_POINTS] < 0.5f)
        return;
    // The first axis of the right hand runs against its fingers, that of the left along them, so
    // one sign is turned.
    const VEC3 ahead = MTX_getRow(moment.stance.turns[hand], 0) * (side ? -1.0f : 1.0f);
    const VEC3 up = -MTX_getRow(moment.stance.turns[hand], 1),
               grip = moment.stance.joints[hand] + ahead * 0.08f + up * 0.05f;
    view.DrawLine(grip - ahead * 0.1f, grip + ahead * 0.3f, 0.03f, {40, 40, 40});
}

// Every picture of a clip shows all its stands, not just those of its moment, so that a foot that
// slides off its line is seen.
void drawStands(const DRAWING_VIEW& view, const BUILD_CLIP& clip, const std::vector<CLIP_MOMENT>& moments)
{
    for (const BUILD_CLIP::STAND& stand : clip.stands) {
        // A stand that begins after the last moment is drawn where the foot is at the end.
        const auto frame = std::min(static_cast<size_t>(stand.from), moments.size() - 1);
        const size_t heel = POSE_LEFT + stand.side * POSE_SIDE_CHANNELS + POSE_HEEL;
        // The heel counts as it is when the stand begins; its height is dropped below to keep the
        // line on the floor.
        const VEC3 place = moments[frame].pose.GetVector(heel);
        view.DrawLine({place.x, place.y, 0}, VEC3{place.x, place.y, 0} + PERSON_TOE, 0.01f, {20, 150, 60});
    }
}

/// A word that says what to draw.
struct WISH {
    // "tench:walk@12" gives the figure "tench", the clip "walk" and the frame 12; "walk" alone
    // leaves the figure empty and the frame unset.
    explicit WISH(const std::string& word)
    {
        const size_t colon = word.find(':'), at = word.find('@');
        if (colon != std::string::npos)
            figure = word.substr(0, colon);
        const size_t start = colon == std::string::npos ? 0 : colon + 1;
        // Without an @ the count is npos, which takes the rest of the word.
        clip = word.substr(start, at == std::string::npos ? at : at - start);
        if (at != std::string::npos)
            frame = std::atoi(word.c_str() + at + 1);
    }
    std::string figure, clip;
    std::optional<int> frame;
};

class STRIPS
{
public:
    // Strips take ten columns and two rows for each clip, single frames a column for each clip and
    // three rows. Three clips make 1500 by 1260 pixels, or 900 by 1290.
    STRIPS(const fs::path& chars, int count, bool isLarge)
        : m_chars(chars),
          m_size(isLarge ? LARGE : SMALL),
          m_sheet(isLarge ? count * LARGE.width : PICTURES * SMALL.width,
                  isLarge ? 3 * LARGE.height : 2 * count * SMALL.height)
    {
    }
    // Must succeed before Draw, which takes the bones and the clips from the library.
    bool Open()
    {
        return m_library.ReadBones(m_chars / "global/person.bones") && m_library.ReadClips(m_chars / "people.clips");
    }
    bool Draw(const WISH& wish, int place)
    {
        const BUILD_CLIP* const clip = m_library.Find(wish.clip);
        FIGURE figure;
        if (!clip)
            return BUILD_fail("There is no clip \"%s\".", wish.clip.c_str());
        if (!figure.Load(m_library.bones, m_chars, wish.figure.empty() ? "dace" : wish.figure))
            return false;
        BUILD_ANIMATION animation;
        // The animation is not used any further, and the clip is drawn whatever is said about it.
        CLIP_build(m_library.bones, *clip, animation);  // says what is wrong
        const std::vector<CLIP_MOMENT> moments = CLIP_getMoments(m_library.bones, *clip);
        const auto draw = [&](size_t frame, int left, int top, DRAWING_VIEW::SIDE side) {
            const CLIP_MOMENT& moment = moments[std::min(frame, moments.size() - 1)];
            VEC3 centre = moment.stance.joints[ANIM_BONE_SKEL_HIPS];
            // The view follows the hips along the floor, so that he stays in the middle as he
            // walks; their height is left out, so that a crouch or a jump still shows.
            centre.z = 0;
            const DRAWING_VIEW view = {
                m_sheet, m_size.width, m_size.height, m_size.scale, left * m_size.width, top * m_size.height,
                side,    centre};
            figure.Draw(view, moment, !wish.figure.empty());
            drawStands(view, *clip, moments);
            for (const size_t hand : {0, 1})
                drawStick(view, moment, hand);
        };
        constexpr DRAWING_VIEW::SIDE SIDES[] = {DRAWING_VIEW::FRONT, DRAWING_VIEW::LEFT, DRAWING_VIEW::BACK};
        // The side serves as the row, too, so its numbers must fit the three rows of a large
        // sheet.
        if (wish.frame)
            for (const auto side : SIDES)
                draw(*wish.frame, place, side, side);
        // Spreads ten pictures over the clip. With 31 moments one that loops shows 0, 3, 6 up to
        // 27, since its end leads back to the beginning; another shows 0, 3, 6, 10 up to 30, its
        // last.
        for (int picture = 0; picture < PICTURES && !wish.frame; ++picture)
            for (int side = 0; side < 2; ++side)
                draw(picture * (moments.size() - 1) / (PICTURES - (clip->loops ? 0 : 1)), picture, 2 * place + side,
                     SIDES[side]);
        return true;
    }
    bool Write(const fs::path& file) const { return m_sheet.Write(file); }

private:
    const fs::path m_chars;
    const SIZE m_size;
    DRAWING_SHEET m_sheet;
    CLIP_LIBRARY m_library;
};

}  // namespace

int main(int count, char** words)
{
    if (count < 4) {
        std::fprintf(stderr, "clipstrip CHARS_FOLDER SHEET.png CLIP...\n");
        return 2;
    }
    const std::vector<WISH> wishes(words + 3, words + count);
    const auto isLarge = [](const WISH& wish) { return wish.frame.has_value(); };
    const int large = static_cast<int>(std::ranges::count_if(wishes, isLarge));
    // The sheet has one layout and one size of picture for all, so either each clip names a frame
    // or none does.
    if (large && large < count - 3) {
        BUILD_fail("One sheet shows either strips or single frames.");
        return 1;
    }
    STRIPS strips(words[1], count - 3, large);
    if (!strips.Open())
        return 1;
    // The place is the clip's column or its pair of rows. The first that fails ends the run, and
    // no sheet is written.
    for (int place = 0; const WISH& wish : wishes)
        if (!strips.Draw(wish, place++))
            return 1;
    return strips.Write(words[2]) ? 0 : 1;
}
