/// clipstrip CHARS_FOLDER SHEET.png CLIP...
/// Draws clips of people as strips of ten pictures, from the front and from the left, with a line on the floor wherever
/// a foot stands and a stick in each hand that points somewhere. Left limbs are red, right ones blue.
/// "CLIP@FRAME" draws one frame larger, and from behind, too.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include <png.h>

#include "tools/builder/clips.h"
#include "tools/builder/mesh.h"

namespace fs = std::filesystem;

namespace {

constexpr int PICTURES = 10;
/// Of one picture. The scale is that of a metre.
struct SIZE {
    int width, height;
    float scale;
};
constexpr SIZE SMALL = {150, 210, 100}, LARGE = {300, 430, 215};
enum SIDE { FRONT, LEFT, BACK };

struct SHEET {
    int width, height;
    std::vector<uint8_t> rgb;
    std::vector<float> depth;

    SHEET(int itsWidth, int itsHeight)
        : width(itsWidth), height(itsHeight), rgb(size_t(width) * height * 3, 232), depth(size_t(width) * height, 1e9f)
    {
    }
    void Set(int x, int y, float distance, const VEC3& colour)
    {
        const size_t place = size_t(y) * width + x;
        if (distance >= depth[place])
            return;
        depth[place] = distance;
        const float channels[] = {colour.x, colour.y, colour.z};
        for (int i = 0; i < 3; ++i)
            rgb[place * 3 + i] = static_cast<uint8_t>(std::clamp(channels[i], 0.0f, 255.0f));
    }
    bool Write(const char* file) const
    {
        png_image image{};
        image.version = PNG_IMAGE_VERSION;
        image.width = width;
        image.height = height;
        image.format = PNG_FORMAT_RGB;
        return png_image_write_to_file(&image, file, 0, rgb.data(), 0, nullptr);
    }
};

/// One picture: points come in metres, across, up and away.
struct VIEW {
    SHEET& sheet;
    SIZE size;
    int left, top;
    SIDE side;
    VEC3 centre;

    VEC3 Project(const VEC3& point) const
    {
        const VEC3 p = point - centre;
        const float across = side == LEFT ? p.y : side == BACK ? -p.x : p.x;
        const float away = side == LEFT ? -p.x : side == BACK ? -p.y : p.y;
        return {size.width / 2 + across * size.scale, size.height * 0.91f - (p.z + away * 0.12f) * size.scale, away};
    }
    void DrawTriangle(const VEC3 (&points)[3], const VEC3& colour) const
    {
        const VEC3 a = Project(points[0]), b = Project(points[1]), c = Project(points[2]);
        const float area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
        if (area == 0)
            return;
        const int low = std::max(0, int(std::min({a.x, b.x, c.x}))),
                  high = std::min(size.width - 1, int(std::max({a.x, b.x, c.x})) + 1);
        const int first = std::max(0, int(std::min({a.y, b.y, c.y}))),
                  last = std::min(size.height - 1, int(std::max({a.y, b.y, c.y})) + 1);
        for (int y = first; y <= last; ++y) {
            for (int x = low; x <= high; ++x) {
                const float u = ((b.x - x) * (c.y - y) - (b.y - y) * (c.x - x)) / area;
                const float v = ((c.x - x) * (a.y - y) - (c.y - y) * (a.x - x)) / area;
                if (u >= 0 && v >= 0 && u + v <= 1)
                    sheet.Set(left + x, top + y, a.z * u + b.z * v + c.z * (1 - u - v), colour);
            }
        }
    }
    void DrawLine(const VEC3& from, const VEC3& to, float thickness, const VEC3& colour) const
    {
        const VEC3 a = Project(from), b = Project(to);
        const int steps = 1 + int(std::max(std::fabs(b.x - a.x), std::fabs(b.y - a.y)));
        const int half = int(thickness * size.scale / 2);
        for (int i = 0; i <= steps; ++i) {
            const VEC3 p = a + (b - a) * (float(i) / steps);
            for (int dy = -half; dy <= half; ++dy)
                for (int dx = -half; dx <= half; ++dx)
                    if (const int x = int(p.x) + dx, y = int(p.y) + dy;
                        x >= 0 && x < size.width && y >= 0 && y < size.height)
                        sheet.Set(left + x, top + y, p.z, colour);
        }
    }
};

/// Triangles that follow the bones.
struct FIGURE {
    std::vector<MODEL_BATCH> batches;
    std::vector<MTX> inverse;

    bool Load(const PERSON_BONES& bones, const fs::path& folder)
    {
        BUILD_MODEL model;
        if (!BUILD_readObj(folder / "body.obj", model.objects))
            return false;
        BUILD_skin(model, bones.meshBones);
        inverse = bones.GetInverseMatrices();
        for (MODEL_OBJECT& object : model.objects)
            std::ranges::move(object.batches, std::back_inserter(batches));
        constexpr struct {
            const char* file;
            int32_t bone;
        } PARTS[] = {{"head.obj", ANIM_BONE_SKEL_HEAD},
                     {"left_hand.obj", ANIM_BONE_SKEL_LEFT_HAND},
                     {"right_hand.obj", ANIM_BONE_SKEL_RIGHT_HAND}};
        for (const auto& [file, bone] : PARTS)
            if (fs::exists(folder / file) && !AddPart(folder / file, bone))
                return false;
        return true;
    }
    bool AddPart(const fs::path& file, int32_t bone)
    {
        std::vector<MODEL_OBJECT> objects;
        if (!BUILD_readObj(file, objects))
            return false;
        MTX matrix;
        MTX_invertOrtho(&inverse[bone - 1], &matrix);
        for (MODEL_OBJECT& object : objects) {
            for (MODEL_BATCH& batch : object.batches) {
                batch.bones = {bone - 1};
                for (MODEL_VERTEX& vertex : batch.vertices) {
                    const VEC3 p = vertex.position;
                    vertex.position = MTX_getRow(matrix, 0) * p.x + MTX_getRow(matrix, 1) * p.y +
                                      MTX_getRow(matrix, 2) * p.z + MTX_getRow(matrix, 3);
                    batch.vertexBones.push_back({{1, 0}, {0, 0}});
                }
                batches.push_back(batch);
            }
        }
        return true;
    }

    static VEC3 GetColour(int32_t bone)
    {
        const std::string name = PERSON_getName(bone);
        return name.starts_with("left")    ? VEC3{225, 130, 110}
               : name.starts_with("right") ? VEC3{110, 140, 215}
                                           : VEC3{185, 180, 165};
    }
    void Draw(const VIEW& view, const PERSON_STANCE& stance) const
    {
        std::vector<MTX> matrices;
        for (int32_t bone = 1; bone < ANIM_BONE_SKEL_TOTAL; ++bone) {
            MTX matrix = PERSON_getMatrix(stance, bone);
            MTX_mul(&inverse[bone - 1], &matrix, &matrices.emplace_back());
        }
        for (const MODEL_BATCH& batch : batches) {
            std::vector<VEC3> points;
            for (size_t i = 0; i < batch.vertices.size(); ++i) {
                VEC3 moved = {};
                for (int j = 0; j < 2; ++j) {
                    const MTX& m = matrices[batch.bones[static_cast<size_t>(batch.vertexBones[i].indices[j])]];
                    const VEC3& p = batch.vertices[i].position;
                    moved +=
                        (MTX_getRow(m, 0) * p.x + MTX_getRow(m, 1) * p.y + MTX_getRow(m, 2) * p.z + MTX_getRow(m, 3)) *
                        batch.vertexBones[i].weights[j];
                }
                points.push_back(moved);
            }
            for (size_t i = 0; i < batch.indices.size(); i += 3) {
                const VEC3 corners[] = {points[batch.indices[i]], points[batch.indices[i + 1]],
                                        points[batch.indices[i + 2]]};
                VEC3 normal = cross(corners[1] - corners[0], corners[2] - corners[0]);
                VEC3_normalise(&normal, &normal);
                const float light = 0.55f + 0.2f * normal.z + 0.3f * std::max(dot(normal, {0.5f, -0.7f, 0.5f}), 0.0f);
                const int32_t bone =
                    batch.bones[static_cast<size_t>(batch.vertexBones[batch.indices[i]].indices[0])] + 1;
                view.DrawTriangle(corners, GetColour(bone) * light);
            }
        }
    }
};

/// What the hand would hold: ahead of its fingers and a little behind.
void drawStick(const VIEW& view, const CLIP_MOMENT& moment, size_t side)
{
    const int32_t hand = side ? ANIM_BONE_SKEL_RIGHT_HAND : ANIM_BONE_SKEL_LEFT_HAND;
    if (moment.pose.values[POSE_LEFT + side * POSE_SIDE_CHANNELS + POSE_HAND_POINTS] < 0.5f)
        return;
    const VEC3 ahead = MTX_getRow(moment.stance.turns[hand], 0) * (side ? -1.0f : 1.0f);
    const VEC3 up = -MTX_getRow(moment.stance.turns[hand], 1),
               grip = moment.stance.joints[hand] + ahead * 0.08f + up * 0.05f;
    view.DrawLine(grip - ahead * 0.1f, grip + ahead * 0.3f, 0.03f, {40, 40, 40});
}

void drawStands(const VIEW& view, const BUILD_CLIP& clip, const std::vector<CLIP_MOMENT>& moments)
{
    for (const BUILD_CLIP::STAND& stand : clip.stands) {
        const auto frame = std::min(static_cast<size_t>(stand.from), moments.size() - 1);
        const size_t heel = POSE_LEFT + stand.side * POSE_SIDE_CHANNELS + POSE_HEEL;
        const VEC3 place = moments[frame].pose.GetVector(heel);
        view.DrawLine({place.x, place.y, 0}, VEC3{place.x, place.y, 0} + PERSON_TOE, 0.01f, {20, 150, 60});
    }
}

/// Everything about a clip that its pictures need.
struct SCENE {
    SHEET& sheet;
    const FIGURE& figure;
    const BUILD_CLIP& clip;
    std::vector<CLIP_MOMENT> moments;

    void Draw(size_t frame, const SIZE& size, int left, int top, SIDE side) const
    {
        const CLIP_MOMENT& moment = moments[std::min(frame, moments.size() - 1)];
        VEC3 centre = moment.stance.joints[ANIM_BONE_SKEL_HIPS];
        centre.z = 0;
        const VIEW view = {sheet, size, left, top, side, centre};
        figure.Draw(view, moment.stance);
        drawStands(view, clip, moments);
        for (const size_t hand : {0, 1})
            drawStick(view, moment, hand);
    }
};

}  // namespace

int main(int count, char** words)
{
    if (count < 4) {
        std::fprintf(stderr, "clipstrip CHARS_FOLDER SHEET.png CLIP...\n");
        return 2;
    }
    const fs::path folder = words[1];
    CLIP_LIBRARY library;
    FIGURE figure;
    if (!library.ReadBones(folder / "global/person.bones") || !library.ReadClips(folder / "people.clips") ||
        !figure.Load(library.bones, folder / "global/dace"))
        return 1;
    const bool isLarge = std::strchr(words[3], '@');
    const SIZE& size = isLarge ? LARGE : SMALL;
    const int clips = count - 3;
    SHEET sheet(isLarge ? clips * size.width : PICTURES * size.width,
                isLarge ? 3 * size.height : 2 * clips * size.height);
    for (int i = 0; i < clips; ++i) {
        const std::string word = words[i + 3], name = word.substr(0, word.find('@'));
        const BUILD_CLIP* clip = library.Find(name);
        BUILD_ANIMATION animation;
        if (!clip) {
            std::fprintf(stderr, "There is no clip \"%s\".\n", name.c_str());
            return 1;
        }
        CLIP_build(library.bones, *clip, animation);  // says what is wrong
        const SCENE scene = {sheet, figure, *clip, CLIP_getMoments(library.bones, *clip)};
        if (isLarge) {
            for (const SIDE side : {FRONT, LEFT, BACK})
                scene.Draw(std::atoi(word.c_str() + name.size() + 1), size, i * size.width, side * size.height, side);
            continue;
        }
        for (int picture = 0; picture < PICTURES; ++picture)
            for (const SIDE side : {FRONT, LEFT})
                scene.Draw(picture * (scene.moments.size() - 1) / (PICTURES - (clip->loops ? 0 : 1)), size,
                           picture * size.width, (2 * i + side) * size.height, side);
    }
    return sheet.Write(words[2]) ? 0 : 1;
}
