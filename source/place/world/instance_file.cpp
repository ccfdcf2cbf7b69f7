#include "world/instance_file.h"

#include <cmath>
#include <cstring>

#include "base/debug/debug.h"
#include "base/files/files.h"

namespace {

constexpr uint32_t VERSION = 1, HEADER_SIZE = 8;
static_assert(sizeof(INSTANCE_RECORD) == 44);

char* getPlace(char* image, uint32_t index)
{
    return image + HEADER_SIZE + size_t{index} * sizeof(INSTANCE_RECORD);
}

}  // namespace

void INSTANCE_FILE::Load(const char* fileName, uint32_t flags)
{
    m_image.reset();
    m_count = 0;
    if (!FILE_exists(fileName))
        return;
    uint32_t size = 0, version = 0, count = 0;
    m_image.reset(static_cast<char*>(FILE_loadEx(fileName, flags, &size, 1)));
    if (m_image && size >= HEADER_SIZE) {
        std::memcpy(&version, m_image.get(), sizeof version);
        std::memcpy(&count, m_image.get() + sizeof version, sizeof count);
    }
    if (version != VERSION || HEADER_SIZE + uint64_t{count} * sizeof(INSTANCE_RECORD) > size) {
        DEBUG_printf("INSTANCE_FILE: '%s' is damaged\n", fileName);
        return;
    }
    for (uint32_t i = 0; i < count; ++i) {
        INSTANCE_RECORD record;
        std::memcpy(&record, getPlace(m_image.get(), i), sizeof record);
        if (record.nameOffset < size && record.modelOffset < size)
            std::memcpy(getPlace(m_image.get(), m_count++), &record, sizeof record);
        else
            DEBUG_printf("INSTANCE_FILE: '%s': piece %u is damaged\n", fileName, i);
    }
}

void INSTANCE_FILE::Make(const VEC3& position, const VEC3& rotation, const VEC3& scale, const char* name,
                         const char* model)
{
    constexpr uint32_t NAME_OFFSET = HEADER_SIZE + sizeof(INSTANCE_RECORD);
    const size_t nameSize = std::strlen(name) + 1, modelSize = std::strlen(model) + 1;
    m_image.reset(static_cast<char*>(MEM_doAlloc(NAME_OFFSET + nameSize + modelSize, 0)));
    m_count = m_image ? 1 : 0;
    if (!m_image)
        return;
    const uint32_t header[] = {VERSION, m_count};
    const INSTANCE_RECORD record = {position, scale, rotation, NAME_OFFSET,
                                    static_cast<uint32_t>(NAME_OFFSET + nameSize)};
    std::memcpy(m_image.get(), header, sizeof header);
    std::memcpy(getPlace(m_image.get(), 0), &record, sizeof record);
    std::memcpy(m_image.get() + record.nameOffset, name, nameSize);
    std::memcpy(m_image.get() + record.modelOffset, model, modelSize);
}

INSTANCE INSTANCE_FILE::GetRecord(uint32_t index) const
{
    INSTANCE_RECORD record;
    std::memcpy(&record, getPlace(m_image.get(), index), sizeof record);
    return record.Unpack(m_image.get());
}

INSTANCE INSTANCE_RECORD::Unpack(const void* base) const
{
    const auto* const texts = static_cast<const char*>(base);
    const auto wrap = [](float angle) { return std::fmod(angle, 360.0f); };
    return {.name = texts + nameOffset,
            .model = texts + modelOffset,
            .position = position,
            .rotation = {wrap(rotation.x), wrap(rotation.y), wrap(rotation.z)},
            .scale = scale};
}
