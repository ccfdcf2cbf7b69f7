/// A movement that goes softly through given values.
#pragma once
#include <algorithm>
#include <vector>

struct CURVE_POINT {
    float frame, value;
};

/// Flat at its highest and lowest points, and never beyond them: a movement begins and ends softly.
class CURVE
{
public:
    /// With a cycle, the curve goes on in both directions, by so much more each time.
    CURVE(std::vector<CURVE_POINT> points, float cycle, float rise) : m_points(std::move(points))
    {
        if (cycle > 0) {
            const std::vector<CURVE_POINT> once = m_points;
            for (const int round : {-1, 1}) {
                std::vector<CURVE_POINT> other = once;
                for (CURVE_POINT& point : other)
                    point = {point.frame + round * cycle, point.value + round * rise};
                m_points.insert(round < 0 ? m_points.begin() : m_points.end(), other.begin(), other.end());
            }
        }
        // The first of two points of one frame counts.
        m_points.erase(std::ranges::unique(m_points, {}, &CURVE_POINT::frame).begin(), m_points.end());
    }

    float Get(float frame) const
    {
        const auto next = std::ranges::upper_bound(m_points, frame, {}, &CURVE_POINT::frame);
        if (next == m_points.begin())
            return next->value;
        if (next == m_points.end())
            return m_points.back().value;
        const size_t to = next - m_points.begin(), from = to - 1;
        const float length = m_points[to].frame - m_points[from].frame, t = (frame - m_points[from].frame) / length;
        const float rest = 1 - t;
        return m_points[from].value * rest * rest * (1 + 2 * t) + m_points[to].value * t * t * (3 - 2 * t) +
               length * t * rest * (GetSlope(from) * rest - GetSlope(to) * t);
    }

private:
    float GetSlope(size_t point) const
    {
        if (point == 0 || point + 1 == m_points.size())
            return 0;
        const CURVE_POINT &a = m_points[point - 1], &b = m_points[point], &c = m_points[point + 1];
        const float before = (b.value - a.value) / (b.frame - a.frame),
                    after = (c.value - b.value) / (c.frame - b.frame);
        if (before * after <= 0)
            return 0;
        const float h = b.frame - a.frame, k = c.frame - b.frame, weight = (h + 2 * k) / (3 * (h + k));
        return before * after / (weight * after + (1 - weight) * before);
    }

    std::vector<CURVE_POINT> m_points;
};
