#include "collision/siminfo_file.h"

#include <cstdlib>
#include <cstring>
#include <utility>

#include "base/debug/debug.h"
#include "base/files/files.h"
#include "velomat/handler.h"

namespace {

struct KEY {
    const char* name;
    float SimInfo::*number = nullptr;  ///< Neither: the value is read and means nothing.
    int32_t SimInfo::*flag = nullptr;
};

constexpr KEY KEYS[] = {
    {"timestep", &SimInfo::timestep},
    {"linear_damping_in_timesteps"},
    {"angular_damping_in_timesteps"},
    {"projection_timestep_multiplier", &SimInfo::projection_timestep_multiplier},
    {"penetration_tolerance", &SimInfo::penetration_tolerance},
    {"angular_tolerance", &SimInfo::angular_tolerance},
    {"max_linear_error_to_compensate", &SimInfo::max_linear_error_to_compensate},
    {"max_angular_error_to_compensate", &SimInfo::max_angular_error_to_compensate},
    {"implicit_force_to_constraint_error", nullptr, &SimInfo::implicit_force_to_constraint_error},
    {"implicit_force_to_constraint_velocity", nullptr, &SimInfo::implicit_force_to_constraint_velocity},
    {"max_NO_iterations_coeffecient"},
    {"contacts_relaxation_timestep_multiplier", &SimInfo::contacts_relaxation_timestep_multiplier},
    {"contact_buffer_width", &SimInfo::contact_buffer_width},
    {"do_collision_resolution_for_hinges", nullptr, &SimInfo::do_collision_resolution_for_hinges},
    {"do_error_resolution_for_hinges", nullptr, &SimInfo::do_error_resolution_for_hinges},
    {"do_collision_resolution_for_joints", nullptr, &SimInfo::do_collision_resolution_for_joints},
    {"do_error_resolution_for_joints", nullptr, &SimInfo::do_error_resolution_for_joints},
    {"do_collision_resolution_for_contacts", nullptr, &SimInfo::do_collision_resolution_for_contacts},
    {"do_error_resolution_for_contacts", nullptr, &SimInfo::do_error_resolution_for_contacts},
    {"do_shock_propogation", &SimInfo::do_shock_propogation},
    {"fast_limits", nullptr, &SimInfo::fast_limits},
    {"use_capsules"},
};

/// The next line that says something, without the blanks before it. Null at the end of the file.
/// `isRest`: what comes next in the file belongs to a line that was longer than the buffer.
const char* readLine(BFILE* file, char (&buffer)[130], bool* isRest)
{
    constexpr int32_t LONGEST = sizeof buffer - 1;
    for (int32_t start = FILE_seek(file, 0, FILE_FROM_CURRENT); FILE_gets(file, buffer, sizeof buffer);
         start = FILE_seek(file, 0, FILE_FROM_CURRENT)) {
        const bool wasRest = std::exchange(*isRest, strlen(buffer) == LONGEST);
        if (*isRest)
            FILE_seek(file, start + LONGEST, FILE_FROM_START);
        const char* const text = buffer + strspn(buffer, " \t");
        if (!wasRest && *text && *text != ';')
            return text;
    }
    return nullptr;
}

bool readValue(BFILE* file, const KEY& key, SimInfo* options, bool* isRest)
{
    char buffer[130];
    const char* const line = readLine(file, buffer, isRest);
    const size_t length = strlen(key.name);
    if (!line || strncmp(line, key.name, length) != 0)
        return false;
    char* end;
    const float value = std::strtof(line + length, &end);
    if (end == line + length)
        return false;
    if (key.number)
        options->*key.number = value;
    if (key.flag)
        options->*key.flag = static_cast<int32_t>(value);
    return true;
}

}  // namespace

void SIMINFO_load(const char* name, SimInfo* options)
{
    const FILE_PTR file(FILE_open(name, FILEFLAG_CACHED | FILEFLAG_IGNOREASSERTS));
    if (!file)
        DEBUG_abortPrintf("File does not exist");
    options->iterations_coefficient = 8;
    options->pair_diagonal_scale = 1.1f;
    options->pair_contacts = 1;
    bool isRest = false;
    for (const KEY& key : KEYS)
        if (!DEBUG_expect(readValue(file.get(), key, options, &isRest), "res", "%s: expected %s\n", name, key.name))
            return;
}
