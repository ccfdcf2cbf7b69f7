/*
 * Packs files into one image: a header, a table of entries sorted by hash, then the data, with
 * each file on a block boundary. Names are not stored, only their hashes, so two names with one
 * hash are refused before `image` is touched.
 */
#include "tools/builder/archive.h"

#include <map>

#include "base/files/archives.h"
#include "tools/builder/bytewriter.h"
#include "tools/builder/report.h"

namespace {

constexpr uint32_t BLOCK_SIZE = 16;

// The path is hashed as "GLOBAL\VQ\X.VSO", so names that differ only in case or slashes collide.
uint32_t pathHash(std::string path)
{
    for (char& character : path) {
        if (character == '/')
            character = '\\';
        else if (character >= 'a' && character <= 'z')
            character = static_cast<char>(character - 32);
    }
    return MFS_hashPath(path.c_str());
}

constexpr size_t aligned(size_t size)
{
    return (size + BLOCK_SIZE - 1) / BLOCK_SIZE * BLOCK_SIZE;
}

}  // namespace

bool BUILD_archive(std::span<const BUILD_FILE> files, std::string& image)
{
    std::map<uint32_t, const BUILD_FILE*> sorted;
    for (const BUILD_FILE& file : files)
        if (const auto [row, isNew] = sorted.emplace(pathHash(file.name), &file); !isNew)
            return BUILD_fail("The archive cannot hold both \"%s\" and \"%s\": their names have the same hash.",
                              row->second->name.c_str(), file.name.c_str());

    ByteWriter out;
    out.write<MFS_HEADER>(
        {.entryCount = static_cast<uint32_t>(files.size()), .magic = MFS_MAGIC, .blockSize = BLOCK_SIZE});
    // These positions must match what align does in the second loop. An empty file takes no block
    // and shares its first block with the next file.
    size_t position = aligned(sizeof(MFS_HEADER) + files.size() * sizeof(MFS_ENTRY));
    for (const auto& [hash, file] : sorted) {
        out.write<MFS_ENTRY>({.hash = hash,
                              .firstBlock = static_cast<uint32_t>(position / BLOCK_SIZE),
                              .size = static_cast<uint32_t>(file->data.size())});
        position += aligned(file->data.size());
    }
    for (const auto& [hash, file] : sorted) {
        out.align(BLOCK_SIZE);
        out.write(file->data);
    }
    image = out.image();
    return true;
}
