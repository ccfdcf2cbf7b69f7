/// Bounded text, 16-bit text with a formatter of its own, and CRC-32.
#pragma once
#include <cstdarg>
#include <cstddef>
#include <cstdint>

#include "base/debug/debug.h"

int32_t STRING_vsnprintf(char* destination, size_t size, const char* format, ...) PRINTF_LIKE(3, 4);  ///< -1: cut.
int32_t STRING_vsnprintfList(char* destination, size_t size, const char* format, va_list arguments);
void STRING_copyBounded(char* destination, const char* source, size_t size);  ///< Always terminates.
char* STRING_toUpper(char* text);
int32_t STRING_compareNoCase(const char* a, const char* b);  ///< ASCII letters; the locale has no say.
int32_t STRING_compareNoCase(const char* a, const char* b, size_t maximum);
inline bool STRING_isSame(const char* a, const char* b) { return STRING_compareNoCase(a, b) == 0; }  ///< In any case.

/// Return the characters produced; with a null destination they only count. The sized ones cut the text to fit.
int32_t UNICODE_vsprintf(char16_t* destination, const char16_t* format, va_list arguments);
int32_t UNICODE_sprintf(char16_t* destination, const char16_t* format, ...);
int32_t UNICODE_vsnprintf(char16_t* destination, size_t size, const char16_t* format, va_list arguments);
int32_t UNICODE_snprintf(char16_t* destination, size_t size, const char16_t* format, ...);

size_t UNICODE_strlen(const char16_t* text);
int32_t UNICODE_strcmp(const char16_t* a, const char16_t* b);
char16_t* UNICODE_strcpy(char16_t* destination, const char16_t* source);
char16_t* UNICODE_strcat(char16_t* destination, const char16_t* source);
char* UNICODE_unicode2ascii(const char16_t* text, char* destination, size_t size);  ///< Allocates for null.
char16_t* UNICODE_ascii2unicode(const char* text, char16_t* destination, size_t bytes);
char16_t* UNICODE_wideAlloc(const char* text);  ///< Copies of their own, to be freed with MEM_free.
char* UNICODE_narrowAlloc(const char16_t* text);
char16_t* UNICODE_toUpper(char16_t* text);
char16_t WCHAR_toUpper(char16_t character);

bool MEM_binarySearch16(const uint16_t* keys, int32_t count, uint16_t key, int32_t* index);
uint32_t CRC_calc(const void* data, size_t length);  ///< Without the final inversion: save games hold it so.
