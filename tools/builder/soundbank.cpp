#include "tools/builder/soundbank.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "audio/formats.h"
#include "base/containers/hashname.h"
#include "base/ini/ini.h"
#include "tools/builder/bytewriter.h"
#include "tools/builder/report.h"
#include "tools/builder/source.h"
#include "tools/builder/wave.h"

namespace {

struct SETTINGS {
    int32_t category;
    float volume;
    float distance[2];
    int32_t pitch[2], fade[2];
    int32_t isLooping;
};

struct SOUND_SOURCE {
    std::string name;
    SETTINGS settings{};
    std::vector<std::string> files;
    std::string unknownSetting;
};

/// A file that both a looping sound and another use is there twice.
struct WAVE_SOURCE {
    std::string file;
    bool isLooping;
    BUILD_WAVE wave;
};

constexpr INIFILE_KEYWORD KEYWORDS[] = {
    {"category", INI_TYPE::Int, 1, offsetof(SETTINGS, category)},
    {"volume", INI_TYPE::Float, 1, offsetof(SETTINGS, volume)},
    {"distance", INI_TYPE::Float, 2, offsetof(SETTINGS, distance)},
    {"pitch", INI_TYPE::Int, 2, offsetof(SETTINGS, pitch)},
    {"fade", INI_TYPE::Int, 2, offsetof(SETTINGS, fade)},
    {"loop", INI_TYPE::Bool, {}, offsetof(SETTINGS, isLooping)},
    {},
};

/// Filled by the callbacks below.
std::vector<SOUND_SOURCE>* s_sounds;

void beginSound(INIFILE_LINE_DATA* line)
{
    s_sounds->push_back({.name = line->GetKeyword()});
}

void readSetting(INIFILE_LINE_DATA* line)
{
    SOUND_SOURCE& sound = s_sounds->back();
    const std::string_view keyword = line->GetKeyword();
    if (keyword == "wave") {
        for (uint32_t i = 0; const char* file = line->GetArg(i); ++i)
            sound.files.push_back(file);
    } else if (std::ranges::any_of(KEYWORDS,
                                   [&](const INIFILE_KEYWORD& row) { return row.keyword && keyword == row.keyword; }))
    {
        line->Process(&sound.settings, KEYWORDS);
    } else {
        sound.unknownSetting = keyword;
    }
}

SOUND_RECORD makeRecord(const SETTINGS& settings, uint32_t rate)
{
    return {.category = static_cast<uint32_t>(settings.category),
            .isPlaced = settings.distance[1] > 0,
            .isFullVolume = 1,
            .volume = static_cast<int32_t>(std::lround(settings.volume * 100)),
            .frequency = rate,
            .trackCount = 1,
            .minimumDistance = settings.distance[0],
            .maximumDistance = settings.distance[1],
            .distanceScale = 1};
}

TRACK_RECORD makeTrack(const SETTINGS& settings, size_t waveCount)
{
    return {.waveCount = static_cast<uint32_t>(waveCount),
            .pitchDown = settings.pitch[0],
            .pitchUp = settings.pitch[1],
            .fadeInTime = static_cast<uint32_t>(settings.fade[0]),
            .fadeOutTime = static_cast<uint32_t>(settings.fade[1]),
            .isLooping = static_cast<uint32_t>(settings.isLooping)};
}

/// Both files as they grow, sound by sound.
class BANK_WRITER
{
public:
    BANK_WRITER(const std::filesystem::path& source, size_t soundCount)
        : m_source(source), m_start(sizeof(SOUND_BANK_HEADER) + soundCount * 2 * sizeof(uint32_t))
    {
    }
    bool AddSound(const SOUND_SOURCE& sound);
    std::string GetSounds() const;
    std::string GetWaves() const;

private:
    bool FindWaves(const SOUND_SOURCE& sound, std::vector<uint32_t>& numbers);
    uint32_t GetPosition() const { return static_cast<uint32_t>(m_start + m_records.size()); }

    const std::filesystem::path m_source;
    const std::string m_name = m_source.stem();
    const size_t m_start;  ///< Where the records follow the tables of offsets.
    ByteWriter m_records, m_soundOffsets, m_cueOffsets;
    std::vector<WAVE_SOURCE> m_waves;
};

/// The numbers of the sound's files in the wave bank, which takes those that are new.
bool BANK_WRITER::FindWaves(const SOUND_SOURCE& sound, std::vector<uint32_t>& numbers)
{
    const bool isLooping = sound.settings.isLooping;
    for (const std::string& file : sound.files) {
        const auto found = std::ranges::find_if(
            m_waves, [&](const WAVE_SOURCE& wave) { return wave.file == file && wave.isLooping == isLooping; });
        numbers.push_back(static_cast<uint32_t>(found - m_waves.begin()));
        if (found != m_waves.end())
            continue;
        m_waves.push_back({file, isLooping, {}});
        if (!BUILD_readWave(m_source.parent_path() / file, m_waves.back().wave))
            return false;
    }
    return true;
}

bool BANK_WRITER::AddSound(const SOUND_SOURCE& sound)
{
    const char *const file = m_source.c_str(), *const name = sound.name.c_str();
    if (!sound.unknownSetting.empty())
        return BUILD_fail("%s: the sound \"%s\" has a setting that does not exist: \"%s\".", file, name,
                          sound.unknownSetting.c_str());
    if (sound.files.empty())
        return BUILD_fail("%s: the sound \"%s\" names no wave.", file, name);
    std::vector<uint32_t> waves;
    if (!FindWaves(sound, waves))
        return false;

    const auto number = static_cast<uint32_t>(m_soundOffsets.size() / sizeof(uint32_t));
    m_soundOffsets.write<uint32_t>(GetPosition());
    m_records.write<SOUND_RECORD>(makeRecord(sound.settings, m_waves[waves[0]].wave.rate));
    m_records.write<uint32_t>(GetPosition() + sizeof(uint32_t));
    m_records.write<TRACK_RECORD>(makeTrack(sound.settings, waves.size()));
    for (const uint32_t wave : waves)
        m_records.write<WAVE_REFERENCE>({HASH_hashString(m_name.c_str()), wave});

    m_cueOffsets.write<uint32_t>(GetPosition());
    m_records.write<CUE_RECORD>({HASH_hashString(name), 1});
    m_records.write<uint32_t>(number);
    return true;
}

std::string BANK_WRITER::GetSounds() const
{
    const auto count = static_cast<uint32_t>(m_soundOffsets.size() / sizeof(uint32_t));
    ByteWriter out;
    out.write<SOUND_BANK_HEADER>({count, count});
    return out.image() + m_soundOffsets.image() + m_cueOffsets.image() + m_records.image();
}

std::string BANK_WRITER::GetWaves() const
{
    WAVE_BANK_HEADER header = {.waveCount = static_cast<uint32_t>(m_waves.size())};
    m_name.copy(header.name, sizeof header.name - 1);
    ByteWriter out, samples;
    out.write<WAVE_BANK_HEADER>(header);
    const size_t start = sizeof header + m_waves.size() * sizeof(WAVE_RECORD);
    for (const auto& [file, isLooping, wave] : m_waves) {
        const auto length = static_cast<uint32_t>(wave.samples.size());
        out.write<WAVE_RECORD>({.offset = static_cast<uint32_t>(start + samples.size()),
                                .rate = wave.rate,
                                .bits = wave.bits,
                                .channels = wave.channels,
                                .length = length,
                                .loopLength = isLooping ? length : 0});
        samples.write(wave.samples);
        samples.align(sizeof(uint32_t));
    }
    return out.image() + samples.image();
}

}  // namespace

bool BUILD_soundBank(const std::filesystem::path& source, std::string& soundImage, std::string& waveImage)
{
    if (source.stem().string().size() >= sizeof(WAVE_BANK_HEADER::name))
        return BUILD_fail("%s: the name of a sound bank has at most 31 letters.", source.c_str());
    std::string text;
    if (!BUILD_readSource(source, text))
        return false;
    std::vector<SOUND_SOURCE> sounds;
    s_sounds = &sounds;
    INIFILE(std::string_view(text)).Process(beginSound, readSetting);

    BANK_WRITER writer(source, sounds.size());
    for (const SOUND_SOURCE& sound : sounds)
        if (!writer.AddSound(sound))
            return false;
    soundImage = writer.GetSounds();
    waveImage = writer.GetWaves();
    return true;
}
