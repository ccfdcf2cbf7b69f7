// Reading in small pieces: 16 KB at a time come from the system, or everything from a block of memory.
#include <algorithm>
#include <cstring>

#include "base/files/files_local.h"

namespace {

uint32_t copyBuffered(FILE_CACHE* cache, uint8_t* destination, uint32_t size)
{
    const uint32_t offset = cache->position - cache->bufferStart;
    // The first test is needed because the unsigned offset wraps when the position lies before the
    // buffer.
    if (cache->position < cache->bufferStart || offset >= cache->bufferSize)
        return 0;
    // At position 20000, a full buffer that starts at 16384 has offset 3616 and gives at most
    // 12768 bytes.
    size = std::min(size, cache->bufferSize - offset);
    memcpy(destination, (cache->memory ? cache->memory : cache->Buffer()) + offset, size);
    cache->position += size;
    return size;
}

}  // namespace

uint32_t FILECACHE_read(BFILE* file, uint8_t* destination, uint32_t size)
{
    FILE_CACHE* cache = file->cache;
    if (cache->position >= cache->fileSize)
        return 0;
    const uint32_t copied = copyBuffered(cache, destination, size);
    if (copied == size || cache->memory)
        return copied;

    destination += copied;
    size -= copied;
    // FILE_seek moves only the cache's position, so the system's has to be brought in line before
    // reading.
    PLATFORM_fileSeek(&file->system, cache->position);
    // Larger rests go straight to the destination and leave the buffer as it was.
    if (size > FILE_CACHE_SIZE) {
        const uint32_t read = PLATFORM_fileRead(&file->system, destination, size);
        cache->position += read;
        return copied + read;
    }
    cache->bufferStart = cache->position;
    cache->bufferSize = PLATFORM_fileRead(&file->system, cache->Buffer(), FILE_CACHE_SIZE);
    return copied + copyBuffered(cache, destination, size);
}
