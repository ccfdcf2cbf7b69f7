/// Writes archives that the program mounts with MFS_Open.
#pragma once
#include <span>
#include <string>

struct BUILD_FILE {
    std::string name;  ///< As the program opens it, below the program folder: "global/vq/x.vso".
    std::string data;
};

bool BUILD_archive(std::span<const BUILD_FILE> files, std::string& image);
