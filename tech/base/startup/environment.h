/// Path variables: file names refer to them as $(NAME), in any letter case.
#pragma once
#include <cstdint>

enum ENV_STATUS : uint32_t {
    ENV_OK = 0,
    ENV_TABLE_ERROR = 1,
    ENV_NOT_REPLACED = 2,
    ENV_FULL = 3,
    ENV_VALUE_TOO_LONG = 4,
    ENV_NAME_TOO_LONG = 5,
    ENV_NO_NAME = 6
};

void ENV_config();
void ENV_open();
void ENV_close();
ENV_STATUS ENV_addVar(const char* name, const char* value);  ///< Replaces a value that is there.
const char* ENV_getVar(const char* name);                    ///< Null for an unknown name, which is logged.
