#include "world/spline_file.h"

#include <algorithm>

#include "base/debug/debug.h"
#include "base/files/bytereader.h"
#include "base/files/files.h"
#include "base/memory/memory.h"
#include "render/debugdraw/plot.h"

namespace {

/// Between two points; `share` from 0 to 1.
VEC3 evaluate(const SPLINE_POINT& a, const SPLINE_POINT& b, float share)
{
    const float rest = 1 - share;
    return a.position * (rest * rest * rest) + (a.position + a.outgoing) * (3 * share * rest * rest) +
           (b.position + b.incoming) * (3 * share * share * rest) + b.position * (share * share * share);
}

/// Calls for each of the lines that stand for the way between two points.
template<class VISIT>
void visitLines(const SPLINE_POINT& a, const SPLINE_POINT& b, int32_t steps, VISIT visit)
{
    VEC3 from = a.position;
    for (int32_t i = 1; i <= steps; ++i) {
        const VEC3 to = i < steps ? evaluate(a, b, static_cast<float>(i) / static_cast<float>(steps)) : b.position;
        visit(from, to);
        from = to;
    }
}

/// Files count each point as 12 bytes behind the first curve, and store 36.
class POINT_READER
{
public:
    explicit POINT_READER(const ByteReader& file) : m_file(file) {}
    bool Read(uint32_t count, uint32_t offset, SPLINE_FILE::CURVE& curve)
    {
        constexpr uint32_t COUNTED_SIZE = 12;
        if (!m_hasFirst)
            m_first = offset;
        m_hasFirst = true;
        const uint64_t place = m_first + uint64_t{(offset - m_first) / COUNTED_SIZE} * sizeof(SPLINE_POINT);
        if (!m_file.seek(place) || count > m_file.left() / sizeof(SPLINE_POINT))
            return false;
        curve.resize(count);
        return m_file.readArray(curve.data(), count);
    }

private:
    ByteReader m_file;
    uint32_t m_first = 0;
    bool m_hasFirst = false;
};

bool readObject(ByteReader& in, std::string_view texts, POINT_READER& points, SPLINE_FILE::OBJECT& object)
{
    const auto name = in.read<uint32_t>(), curves = in.read<uint32_t>();
    const size_t end = texts.find('\0', name);
    if (!in.ok() || end == std::string_view::npos || curves > in.left() / (2 * sizeof(uint32_t)))
        return false;
    object.name = texts.substr(name, end - name);
    object.curves.resize(curves);
    return std::ranges::all_of(object.curves, [&](SPLINE_FILE::CURVE& curve) {
        const auto count = in.read<uint32_t>(), offset = in.read<uint32_t>();
        return points.Read(count, offset, curve);
    });
}

}  // namespace

void SPLINE_FILE::Load(const char* fileName)
{
    uint32_t size = 0;
    const MEM_PTR<char> image(FILE_exists(fileName) ? static_cast<char*>(FILE_loadEx(fileName, MEM_TOPDOWN, &size, 0))
                                                    : nullptr);
    m_objects.clear();
    if (image)
        Attach(image.get(), size);
}

void SPLINE_FILE::Attach(const void* image, uint32_t size)
{
    ByteReader in(image, size);
    POINT_READER points(in);
    const auto count = in.read<uint32_t>();
    const bool isPossible = in.ok() && count <= in.left() / (2 * sizeof(uint32_t));
    m_objects.assign(isPossible ? count : 0, {});
    const std::string_view texts(static_cast<const char*>(image), size);
    if (isPossible && std::ranges::all_of(m_objects, [&](OBJECT& object) { return readObject(in, texts, points, object); }))
        return;
    DEBUG_printf("SPLINE_FILE: the file is damaged\n");
    m_objects.clear();
}

const SPLINE_FILE::OBJECT* SPLINE_FILE::FindObject(uint32_t index, const char* name) const
{
    if (!name)
        return DEBUG_require(index < m_objects.size(), "obj_index<count", "Index out of range\n") ? &m_objects[index]
                                                                                                  : nullptr;
    const auto found = std::ranges::find(m_objects, name, &OBJECT::name);
    return found != m_objects.end() ? &*found : nullptr;
}

uint32_t SPLINE_FILE::GetCurveCount(uint32_t object, const char* name) const
{
    const OBJECT* const found = FindObject(object, name);
    return found ? static_cast<uint32_t>(found->curves.size()) : 0;
}

uint32_t SPLINE_FILE::GetPointCount(uint32_t object, uint32_t curve, const char* name) const
{
    return static_cast<uint32_t>(GetPoints(object, curve, name).size());
}

std::span<const SPLINE_POINT> SPLINE_FILE::GetPoints(uint32_t object, uint32_t curve, const char* name) const
{
    const OBJECT* const found = FindObject(object, name);
    return found && curve < found->curves.size() ? found->curves[curve] : std::span<const SPLINE_POINT>();
}

const SPLINE_FILE::CURVE* SPLINE_FILE::GetCurve(uint32_t number) const
{
    for (const OBJECT& object : m_objects) {
        if (number < object.curves.size())
            return &object.curves[number];
        number -= static_cast<uint32_t>(object.curves.size());
    }
    return nullptr;
}

float SPLINE_FILE::GetLength(std::span<const SPLINE_POINT> curve)
{
    constexpr int32_t STEPS = 100;
    float length = 0;
    for (size_t i = 1; i < curve.size(); ++i)
        visitLines(curve[i - 1], curve[i], STEPS, [&](const VEC3& from, const VEC3& to) {
            const VEC3 way = to - from;
            length += VEC3_length(&way);
        });
    return length;
}

void SPLINE_FILE::Draw(std::span<const SPLINE_POINT> curve, int32_t steps)
{
    constexpr size_t SHORTEST = 4;
    constexpr float TAIL = 4, CROSS = 0.5f;
    VQ_PLOT_setColour(0, 0, 1);
    for (size_t i = 1; curve.size() >= SHORTEST && i < curve.size(); ++i)
        visitLines(curve[i - 1], curve[i], steps, VQ_PLOT_line);
    for (const auto& [position, incoming, outgoing] : curve) {
        VEC3 direction;
        VEC3_normalise(&outgoing, &direction);
        VQ_PLOT_setColour(1, 1, 1);
        VQ_PLOT_line(position, position - direction * TAIL);
        VQ_PLOT_setColour(0, 1, 0);
        VQ_PLOT_line(position + incoming, position + outgoing);
        VQ_PLOT_setColour(1, 0, 0);
        for (const VEC3& axis : {VEC3{CROSS, 0, 0}, VEC3{0, CROSS, 0}, VEC3{0, 0, CROSS}})
            VQ_PLOT_line(position - axis, position + axis);
    }
}
