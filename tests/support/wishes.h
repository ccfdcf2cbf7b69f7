/// What whoever starts a test or a plan asks for in the environment, such as MINUTES=60.
#pragma once
#include <cstdlib>

inline float GetNumber(const char* name, float otherwise)
{
    const char* const text = std::getenv(name);
    return text ? std::strtof(text, nullptr) : otherwise;
}
