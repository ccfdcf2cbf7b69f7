/// The title record: region, language and the like of the running game.
#pragma once
#include <cstdint>

constexpr uint32_t REG_KEEP = 14;  ///< In REG_VALUES: leave the current value; as video, derive it from the country.
constexpr uint32_t REG_COUNTRY_MAX = 13;

struct REG_VALUES {
    const char* titleName;
    const char* saveName;
    uint32_t territory, country, language;
    uint32_t video;  ///< 0 NTSC, 1 PAL
    uint32_t detail, difficulty;
    const char* titleCode;
};

void REG_config();
void REG_open();
void REG_close();
void REG_update(const REG_VALUES* values);  ///< Null only logs.
void REG_setDefaultVideo(uint32_t country);
void REG_setLanguage(uint32_t language);
uint32_t REG_getLanguage();
uint32_t REG_getCountry();
uint32_t REG_getVideo();
void REG_setDetailLevel(uint32_t level);
uint32_t REG_getDetailLevel();
void REG_setDifficulty(uint32_t difficulty);
uint32_t REG_getDifficulty();
