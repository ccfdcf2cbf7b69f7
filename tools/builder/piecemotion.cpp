/*
 * Turns a text of keyed places and angles into an animation with a turn and a place for each whole
 * frame. Lines go one by one through PIECE_LINES, which keeps the clip and its pieces, and the
 * image is built once all of them were read without fault. The order of lines matters: the clip's
 * length must be known before a key, and a key belongs to the piece begun last.
 */
#include "tools/builder/piecemotion.h"

#include <cctype>
#include <cstdlib>

#include "base/maths/angles.h"
#include "tools/builder/animation.h"
#include "tools/builder/curve.h"
#include "tools/builder/lines.h"
#include "tools/builder/values.h"

namespace {

class PIECE_LINES
{
public:
    // Returns what is wrong with the line, or null.
    const char* Read(const std::string& keyword, std::istringstream& values)
    {
        if (keyword == "clip")
            return ReadClip(values);
        if (keyword == "piece") {
            PIECE& piece = m_pieces.emplace_back();
            return BUILD_read(values, piece.bone) && piece.bone >= 0 ? nullptr : "a piece has a number from 0.";
        }
        // The cast is needed because isdigit is undefined for negative characters. A minus is no
        // digit, so frames below 0 end here too.
        if (m_pieces.empty() || !std::isdigit(static_cast<unsigned char>(keyword[0])))
            return "no piece is there, or not at a frame.";
        return ReadKey(std::strtof(keyword.c_str(), nullptr), values);
    }
    std::string Build() const
    {
        BUILD_ANIMATION animation = {.length = m_frames};
        for (const PIECE& piece : m_pieces) {
            // Six curves in the order of ReadKey's numbers: 0 to 2 are the place, 3 to 5 the
            // angles in degrees. A looping clip passes its length as the period, others 0.
            std::vector<CURVE> curves;
            for (const std::vector<CURVE_POINT>& points : piece.points)
                curves.emplace_back(points, m_loops ? m_frames : 0, 0.0f);
            ANIMATION_BONE& bone = animation.bones.emplace_back(ANIMATION_BONE{.bone = piece.bone, .parent = -1});
            // The clip's end is left out: 150 frames give samples 0 to 149. Angles become a
            // quaternion only after the curve, so keys of 0 and 360 stay different.
            for (float frame = 0; frame < m_frames; ++frame) {
                MTX turn;
                MTX_fromEuler(&turn, curves[3].Get(frame) * TO_RADIANS, curves[4].Get(frame) * TO_RADIANS,
                              curves[5].Get(frame) * TO_RADIANS);
                QUAT rotation;
                QUAT_fromMatrix(&rotation, &turn);
                bone.turns.push_back({frame, rotation});
                bone.moves.push_back({frame, {curves[0].Get(frame), curves[1].Get(frame), curves[2].Get(frame)}});
            }
        }
        return BUILD_chunkedAnimation(animation);
    }
    bool IsComplete() const
    {
        // Looking at the first number is enough, since ReadKey adds to all six together.
        return m_frames >= 2 && !m_pieces.empty() &&
               std::ranges::none_of(m_pieces, [](const PIECE& piece) { return piece.points[0].empty(); });
    }

private:
    static constexpr size_t VALUES = 6;  ///< Place and angles.
    struct PIECE {
        int32_t bone = -1;
        std::vector<CURVE_POINT> points[VALUES];
    };

    const char* ReadClip(std::istringstream& values)
    {
        std::string word;
        // The word after the length is skipped unread; the one after it decides, so "150 frames"
        // alone does not loop.
        m_loops = values >> m_frames >> word && values >> word && word == "loops";
        return m_frames >= 2 ? nullptr : "a clip has at least 2 frames.";
    }
    const char* ReadKey(float frame, std::istringstream& values)
    {
        VEC3 place, angles = {};
        // Angles may be left out, and are then 0, but one or two of them are refused.
        if (!BUILD_read(values, place) || (!(values >> std::ws).eof() && !BUILD_read(values, angles)))
            return "a place has three numbers, and three angles may follow.";
        const float numbers[VALUES] = {place.x, place.y, place.z, angles.x, angles.y, angles.z};
        PIECE& piece = m_pieces.back();
        // In a clip of 150 frames, a key at 150 is too late, and so is a second key at the same
        // frame. Without a clip line before it the length is 0, and any key is refused.
        if (frame >= m_frames || (!piece.points[0].empty() && frame <= piece.points[0].back().frame))
            return "the frames rise, and end with the clip.";
        for (size_t i = 0; i < VALUES; ++i)
            piece.points[i].push_back({frame, numbers[i]});
        return nullptr;
    }

    float m_frames = 0;
    bool m_loops = false;
    std::vector<PIECE> m_pieces;
};

}  // namespace

bool BUILD_pieceMotion(const std::filesystem::path& source, std::string& image)
{
    LINE_READER in(source, ';');
    PIECE_LINES lines;
    std::string keyword;
    std::istringstream values;
    // Reading goes on after a fault, so that one run reports the faults of all lines.
    while (in.Next(keyword, values))
        if (const char* fault = lines.Read(keyword, values))
            in.Fail(fault);
    if (!in.IsFine())
        return false;
    if (!lines.IsComplete())
        return BUILD_fail("%s: a clip with pieces and their places is missing.", source.c_str());
    image = lines.Build();
    return true;
}
