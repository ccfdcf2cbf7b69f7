/*
 * Finds the impulses that stop two contacts of the same bodies, each with a normal and two
 * tangents, without leaving their friction cones. PAIR_SOLVER walks from zero impulse in straight
 * steps: first the approach is stopped, then the sliding, and each step ends early where a contact
 * would lift, begin to approach or reach its cone. Step keeps speeds and impulses in agreement, so
 * each stage starts from the true state of the one before. ContactPairSolve checks the energy of
 * the result and repeats the walk without friction if it has grown.
 */
#include "velomat/pairsolve.h"
#include <algorithm>
#include <cmath>
#include <utility>

// Of the two roots this is the one where the function rises through 0, its slope there being the
// square root of the discriminant. For 1, -3, 2 the roots are 1 and 2, and the result is 2. Cases
// that cannot rise through 0 after the start give nothing.
static std::optional<float> QuadraticRoot(float a, float b, float c)
{
    const float discriminant = b * b - 4 * a * c;
    if (discriminant < 0 || (a < 0 && b <= 0) || (b > 0 && c >= 0))
        return {};
    return (std::sqrt(discriminant) - b) / (2 * a);
}

static std::optional<float> LinearRoot(float a, float b, float c)
{
    // A line that never rises does so in the end when there is a square term.
    const float root = b > 0 ? -c / b : a > 0 ? -b / a : 0;
    return root > 0 ? std::optional(root) : std::nullopt;
}

std::optional<float> StepRoot(float a, float b, float c)
{
    // With a large b the quadratic formula would subtract nearly equal numbers and lose digits.
    // For 1, 200, -1 the square of b is above the bound, and the line gives 0.005.
    const bool squareMatters = a != 0 && (b == 0 || (c != 0 && b * b <= 10000 * std::fabs(a * c)));
    return squareMatters ? QuadraticRoot(a, b, c) : LinearRoot(a, b, c);
}

static bool IsSmall(const float v[3])
{
    return std::max({std::fabs(v[0]), std::fabs(v[1]), std::fabs(v[2])}) < 1e-5f;
}

/// A little outside counts as inside, for impulses that slide along the cone.
static bool IsInCone(float normal, float tangent1, float tangent2, float friction)
{
    const float limit = 1.001f * friction * normal;
    return normal >= 0 && tangent1 * tangent1 + tangent2 * tangent2 <= limit * limit;
}

// Returns the part of the change, from 0 to 1, that the impulse can take before it leaves the
// friction cone. With friction 0.5, impulse (2, 0, 0) and change (0, 4, 0) it is 0.25, where the
// tangent reaches 1.
float ConeStepLength(const float impulse[3], const float change[3], float friction)
{
    if (impulse[0] == 0 && change[0] < 0)
        return 0;
    if (IsSmall(change))
        return 1;

    // Friction squared less its limit squared, as a function of the step.
    const auto product = [&](const float* p, const float* q) {
        return p[1] * q[1] + p[2] * q[2] - friction * friction * p[0] * q[0];
    };
    const float a = product(change, change), b = 2 * product(impulse, change), c = product(impulse, impulse);
    const std::optional<float> root = IsSmall(impulse) ? -b / a : StepRoot(a, b, c);
    if (root > 0.0f)
        return std::min(*root, 1.0f);
    // Without a crossing ahead the end of the step decides: either all of it is allowed or
    // nothing. A start from zero impulse comes here too.
    return IsInCone(impulse[0] + change[0], impulse[1] + change[1], impulse[2] + change[2], friction) ? 1.0f : 0.0f;
}

/// Elimination with row exchange. A last unknown that hardly matters is left at 0.
template<int SIZE>
static void SolveLinear(float (&matrix)[SIZE][SIZE], float (&right)[SIZE])
{
    for (int k = 0; k < SIZE - 1; k++) {
        int pivot = k;
        for (int i = k + 1; i < SIZE; i++)
            if (std::fabs(matrix[i][k]) > std::fabs(matrix[pivot][k]))
                pivot = i;
        std::swap(matrix[k], matrix[pivot]);
        std::swap(right[k], right[pivot]);
        for (int i = k + 1; i < SIZE; i++) {
            const float factor = matrix[i][k] / matrix[k][k];
            for (int j = k + 1; j < SIZE; j++)
                matrix[i][j] -= factor * matrix[k][j];
            right[i] -= factor * right[k];
        }
    }
    constexpr int LAST = SIZE - 1;
    // A pivot this small means that the last row nearly depends on the others; dividing by it
    // would give huge impulses.
    right[LAST] = std::fabs(matrix[LAST][LAST]) <= 0.001f ? 0 : right[LAST] / matrix[LAST][LAST];
    for (int k = LAST - 1; k >= 0; k--) {
        for (int j = k + 1; j < SIZE; j++)
            right[k] -= matrix[k][j] * right[j];
        right[k] /= matrix[k][k];
    }
}

/// Goes from no impulse towards the solution, one limit at a time. A contact is named by its normal's row, 0 or 3.
struct PAIR_SOLVER {
    using SIX = float[6];

    const SIX* matrix;
    float* speeds;
    float* impulses;
    const float* friction;
    SIX lastStep = {};

    // Negative speeds approach. Speeds of -1 and 0.5 need only the first contact stopped; 0 and
    // 0.5 need nothing, and the impulses stay 0.
    bool Run()
    {
        const float first = speeds[0], second = speeds[3];
        if (first <= 0 && second <= 0)
            StopBothNormals();
        else if (first < 0 || second < 0)
            StopApproaching(first < 0 ? 0 : 3);
        else
            return false;
        return true;
    }

    /// The other contact parts, until this one's impulse turns it round.
    void StopApproaching(int contact)
    {
        const int other = 3 - contact;
        SIX change = {};
        change[contact] = -speeds[contact] / matrix[contact][contact];
        // With 4 on the diagonal, -2 between the normals and speeds of -4 and 1, the change is 1
        // and the other speed would fall by 2. Half the step leaves -2 and 0, and from there both
        // contacts are stopped together.
        const float turn = StepToZero(speeds[other], SpeedChange(other, change));
        if (turn > 0 && turn < 1) {
            Step(change, turn);
            return StopBothNormals();
        }
        Step(change, 1);
        StopFriction(contact);
    }

    void StopBothNormals()
    {
        // Two equations solved directly, which relies on the matrix being symmetric. A contact
        // cannot pull: if one of the impulses is not positive, the other contact is stopped alone.
        const float determinant = matrix[0][0] * matrix[3][3] - matrix[0][3] * matrix[0][3];
        const float first = (matrix[0][3] * speeds[3] - matrix[3][3] * speeds[0]) / determinant;
        const float second = (matrix[0][3] * speeds[0] - matrix[0][0] * speeds[3]) / determinant;
        if (first > 0 && second > 0) {
            Step({first, 0, 0, second, 0, 0}, 1);
            return StopAll();
        }
        const int contact = first > 0 ? 0 : 3;
        SIX change = {};
        change[contact] = -speeds[contact] / matrix[contact][contact];
        Step(change, 1);
        StopFriction(contact);
    }

    /// Holds one contact's place; the other one joins when that makes it approach.
    void StopFriction(int contact)
    {
        const int other = 3 - contact, a = contact + 1, b = contact + 2;
        SIX change = {};
        Solve<3>(matrix, {contact, a, b}, {0, -speeds[a], -speeds[b]}, change);
        const float limit = ConeLimit(contact, change);
        const float turn = StepToZero(speeds[other], SpeedChange(other, change));
        const bool otherJoins = turn > 0 && turn < limit;
        Step(change, otherJoins ? turn : limit);
        if (!otherJoins)
            return;

        // The 0 for both normals keeps their speeds while the sliding stops. The other normal
        // comes last, where SolveLinear may leave it at 0 if it hardly matters.
        Solve<4>(matrix, {contact, a, b, other}, {0, -speeds[a], -speeds[b], 0}, change);
        const float length = ConeLimit(contact, change);
        Step(change, length);
        length < 1 ? Slide(contact) : StopAll();
    }

    void StopAll()
    {
        if (std::max({std::fabs(speeds[1]), std::fabs(speeds[2]), std::fabs(speeds[4]), std::fabs(speeds[5])}) <= 1e-6f)
            return;
        SIX change;
        Solve<6>(matrix, {0, 1, 2, 3, 4, 5}, {-speeds[0], -speeds[1], -speeds[2], -speeds[3], -speeds[4], -speeds[5]},
                 change);
        // Both contacts take the same fraction of the step, so the one that reaches its cone first
        // ends it and is the one to slide.
        const float first = ConeLimit(0, change), second = ConeLimit(3, change);
        Step(change, std::min(first, second));
        if (std::min(first, second) < 1)
            Slide(second < first ? 3 : 0);
    }

    /// One contact's friction is as large as its normal impulse allows, along its last step; the other one holds.
    void Slide(int contact)
    {
        const int other = 3 - contact, a = other + 1, b = other + 2;
        const float length = std::hypot(lastStep[contact + 1], lastStep[contact + 2]);
        const float limit = friction[contact / 3];
        // The tangent impulse for each unit of normal impulse: friction 0.5 and a last step of (3,
        // 4) give (0.3, 0.4). A last step without tangents has no direction, so the first tangent
        // is taken.
        const float slideA = length < 1e-8f ? limit : limit * lastStep[contact + 1] / length;
        const float slideB = length < 1e-8f ? 0 : limit * lastStep[contact + 2] / length;

        SIX sliding[6];
        std::copy_n(&matrix[0][0], 36, &sliding[0][0]);
        // One unit of the normal now brings its friction with it, so this contact has a single
        // unknown and four equations remain.
        for (SIX& row : sliding)
            row[contact] += slideA * row[contact + 1] + slideB * row[contact + 2];
        SIX change = {};
        Solve<4>(sliding, {contact, other, a, b}, {0, 0, -speeds[a], -speeds[b]}, change);
        change[contact + 1] = slideA * change[contact];
        change[contact + 2] = slideB * change[contact];

        // A sliding contact stays on its cone by itself, so only the other cone and the loss of
        // its own normal impulse can end the step. If it lifts, the other contact stops its
        // sliding alone.
        const float hold = ConeLimit(other, change), release = StepToZero(impulses[contact], change[contact]);
        const bool lifts = release > 0 && release < std::min(hold, 1.0f);
        Step(change, lifts ? release : hold);
        if (lifts) {
            SIX rest = {};
            Solve<3>(matrix, {other, a, b}, {0, -speeds[a], -speeds[b]}, rest);
            Step(rest, ConeLimit(other, rest));
        }
    }

    // The only place where impulses and speeds change. The speeds are derived from the shortened
    // step, and Slide reads its direction from lastStep.
    void Step(const SIX& change, float length)
    {
        for (int i = 0; i < 6; i++) {
            lastStep[i] = change[i] * length;
            impulses[i] += lastStep[i];
        }
        for (int i = 0; i < 6; i++)
            speeds[i] += SpeedChange(i, lastStep);
    }

    float SpeedChange(int row, const SIX& change) const
    {
        float sum = 0;
        for (int i = 0; i < 6; i++)
            sum += matrix[row][i] * change[i];
        return sum;
    }

    /// The step at which a value reaches 0; 1 when it does not change.
    static float StepToZero(float value, float change) { return std::fabs(change) < 1e-10f ? 1 : -value / change; }

    float ConeLimit(int contact, const SIX& change) const
    {
        return ConeStepLength(impulses + contact, change + contact, friction[contact / 3]);
    }

    /// The impulses on some rows that change the speeds of these rows as wanted.
    template<int SIZE>
    static void Solve(const SIX* matrix, const int (&rows)[SIZE], const float (&wanted)[SIZE], SIX& change)
    {
        float part[SIZE][SIZE], solution[SIZE];
        for (int i = 0; i < SIZE; i++) {
            for (int j = 0; j < SIZE; j++)
                part[i][j] = matrix[rows[i]][rows[j]];
            solution[i] = wanted[i];
        }
        SolveLinear(part, solution);
        for (int i = 0; i < SIZE; i++)
            change[rows[i]] = solution[i];
    }
};

bool ContactPairSolve(float impulses[6], const float matrix[6][6], float speeds[6], const float friction[2])
{
    float before[6], energy = 0;
    std::copy_n(speeds, 6, before);
    std::fill_n(impulses, 6, 0.0f);
    const bool isFound = PAIR_SOLVER{matrix, speeds, impulses, friction}.Run();
    // An impulse times the sum of the speeds before and after is twice the energy it adds.
    // Stopping a speed of -3 with an impulse of 2 gives -6, a loss; a positive sum means the pair
    // has gained energy.
    for (int i = 0; i < 6; i++)
        energy += impulses[i] * (before[i] + speeds[i]);
    if (energy <= 0)
        return isFound;

    // Along the limits of much friction the way may lead to impulses that throw the bodies away.
    constexpr float NONE[2] = {};
    std::copy_n(before, 6, speeds);
    std::fill_n(impulses, 6, 0.0f);
    return PAIR_SOLVER{matrix, speeds, impulses, NONE}.Run();
}
