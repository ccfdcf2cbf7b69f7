/*
 * Makes two images, a sound bank and a wave bank, from a text of named sounds and their WAV files.
 * readSounds collects the settings, BANK_WRITER takes them sound by sound, and GetSounds and
 * GetWaves join the pieces at the end. Offsets are written while the records still grow, so the
 * writer must know the number of sounds from the start and be given just as many. A sound refers
 * to a wave by the hash of the bank's name and by its number, in the order of first use.
 */
#include "tools/builder/soundbank.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "audio/formats.h"
#include "base/containers/hashname.h"
#include "tools/builder/bytewriter.h"
#include "tools/builder/lines.h"
#include "tools/builder/values.h"
#include "tools/builder/wave.h"

namespace {

struct SOUND_SOURCE {
    std::string name;
    std::vector<std::string> files;
    int32_t category = 0;
    float volume = 0;
    struct { float minimum, maximum; } distance = {};
    struct { int32_t down, up; } pitch = {};
    struct { int32_t in, out; } fade = {};
    bool isLooping = false;
};

/// A file that both a looping sound and another use is there twice.
struct WAVE_SOURCE {
    std::string file;
    bool isLooping;
    BUILD_WAVE wave;
};

/// False when there is no such setting, or not with these values.
bool readSetting(const std::string& keyword, std::istringstream& values, SOUND_SOURCE& sound)
{
    // Several such lines add up. Reading on until it fails leaves the stream at its end, which is
    // what readSounds asks for afterwards.
    if (keyword == "wave") {
        for (std::string file; values >> file;)
            sound.files.push_back(file);
        return !sound.files.empty();
    }
    if (keyword == "category")
        return BUILD_read(values, sound.category) && sound.category >= 0;
    if (keyword == "volume")
        return BUILD_read(values, sound.volume) && sound.volume <= 0;
    if (keyword == "distance")
        return BUILD_read(values, sound.distance.minimum, sound.distance.maximum);
    if (keyword == "pitch")
        return BUILD_read(values, sound.pitch.down, sound.pitch.up);
    if (keyword == "fade")
        return BUILD_read(values, sound.fade.in, sound.fade.out) && std::min(sound.fade.in, sound.fade.out) >= 0;
    // The word stays empty unless the keyword is "loop", so an unknown keyword gives false here,
    // as does "loop" with a word other than yes or no.
    std::string word;
    sound.isLooping = keyword == "loop" && values >> word && word == "yes";
    return sound.isLooping || word == "no";
}

bool readSounds(const std::filesystem::path& source, std::vector<SOUND_SOURCE>& sounds)
{
    LINE_READER in(source, ';');
    std::string keyword;
    std::istringstream values;
    while (in.Next(keyword, values)) {
        if (keyword.front() == '[' && keyword.back() == ']') {
            const std::string name = keyword.substr(1, keyword.size() - 2);
            if (std::ranges::find(sounds, name, &SOUND_SOURCE::name) != sounds.end())
                in.Fail("there are two sounds of this name.");
            // Added after a duplicate as well, so that the settings below it do not go to the
            // sound before.
            sounds.push_back({.name = name});
        } else if (sounds.empty()) {
            in.Fail("a [sound] must come first.");
        } else if (!readSetting(keyword, values, sounds.back()) || !(values >> std::ws).eof()) {
            // Words left over are an error too: "volume -6 3" ends up here.
            in.Fail("there is no such setting, or not with these values.");
        }
    }
    return in.IsFine();
}

SOUND_RECORD makeRecord(const SOUND_SOURCE& sound, uint32_t rate)
{
    // The volume is stored in hundredths: -6 becomes -600. A sound without a distance has the
    // maximum 0 and so gets no place.
    return {.category = static_cast<uint32_t>(sound.category),
            .isPlaced = sound.distance.maximum > 0,
            .isFullVolume = 1,
            .volume = static_cast<int32_t>(std::lround(sound.volume * 100)),
            .frequency = rate,
            .trackCount = 1,
            .minimumDistance = sound.distance.minimum,
            .maximumDistance = sound.distance.maximum,
            .distanceScale = 1};
}

TRACK_RECORD makeTrack(const SOUND_SOURCE& sound)
{
    return {.waveCount = static_cast<uint32_t>(sound.files.size()),
            .pitchDown = sound.pitch.down,
            .pitchUp = sound.pitch.up,
            .fadeInTime = static_cast<uint32_t>(sound.fade.in),
            .fadeOutTime = static_cast<uint32_t>(sound.fade.out),
            .isLooping = sound.isLooping};
}

/// Both files as they grow, sound by sound.
class BANK_WRITER
{
public:
    // The records start behind the header and two tables of one offset per sound: for 3 sounds the
    // tables take 3 * 2 * 4 = 24 bytes.
    BANK_WRITER(const std::filesystem::path& source, size_t soundCount)
        : m_source(source), m_start(sizeof(SOUND_BANK_HEADER) + soundCount * 2 * sizeof(uint32_t))
    {
    }
    bool AddSound(const SOUND_SOURCE& sound);
    std::string GetSounds() const;
    std::string GetWaves() const;

private:
    bool FindWaves(const SOUND_SOURCE& sound, std::vector<uint32_t>& numbers);
    // Where the next record will stand, counted from the start of the finished file.
    uint32_t GetPosition() const { return static_cast<uint32_t>(m_start + m_records.size()); }

    // Must stay before m_name, which is made from it: members are initialised in the order of
    // their declaration.
    const std::filesystem::path m_source;
    const std::string m_name = m_source.stem();
    const size_t m_start;  ///< Where the records follow the tables of offsets.
    ByteWriter m_records, m_soundOffsets, m_cueOffsets;
    std::vector<WAVE_SOURCE> m_waves;
};

/// The numbers of the sound's files in the wave bank, which takes those that are new.
bool BANK_WRITER::FindWaves(const SOUND_SOURCE& sound, std::vector<uint32_t>& numbers)
{
    for (const std::string& file : sound.files) {
        // The loop length is kept with the wave, so a file that is used both ways needs two
        // entries.
        const auto found = std::ranges::find_if(
            m_waves, [&](const WAVE_SOURCE& wave) { return wave.file == file && wave.isLooping == sound.isLooping; });
        // For a new file found is the end, and the difference is the number it is about to get. It
        // has to be taken before push_back, which may make found invalid.
        numbers.push_back(static_cast<uint32_t>(found - m_waves.begin()));
        if (found != m_waves.end())
            continue;
        m_waves.push_back({file, sound.isLooping, {}});
        if (!BUILD_readWave(m_source.parent_path() / file, m_waves.back().wave))
            return false;
    }
    return true;
}

bool BANK_WRITER::AddSound(const SOUND_SOURCE& sound)
{
    // The record below takes its rate from the first wave, so there must be one.
    if (sound.files.empty())
        return BUILD_fail("%s: the sound \"%s\" names no wave.", m_source.c_str(), sound.name.c_str());
    std::vector<uint32_t> waves;
    if (!FindWaves(sound, waves))
        return false;

    // Counted before the offset is added: the first sound has number 0.
    const auto number = static_cast<uint32_t>(m_soundOffsets.size() / sizeof(uint32_t));
    m_soundOffsets.write<uint32_t>(GetPosition());
    m_records.write<SOUND_RECORD>(makeRecord(sound, m_waves[waves[0]].wave.rate));
    // The track follows right behind this offset: standing at 100, it holds 104. The argument is
    // worked out before the write, so GetPosition still gives the place of the offset itself.
    m_records.write<uint32_t>(GetPosition() + sizeof(uint32_t));
    m_records.write<TRACK_RECORD>(makeTrack(sound));
    // The track record has announced as many references as the sound has files.
    for (const uint32_t wave : waves)
        m_records.write<WAVE_REFERENCE>({HASH_hashString(m_name.c_str()), wave});

    // Each sound gets one cue, which carries the hash of its name and leads to it by number.
    m_cueOffsets.write<uint32_t>(GetPosition());
    m_records.write<CUE_RECORD>({HASH_hashString(sound.name.c_str()), 1});
    m_records.write<uint32_t>(number);
    return true;
}

std::string BANK_WRITER::GetSounds() const
{
    const auto count = static_cast<uint32_t>(m_soundOffsets.size() / sizeof(uint32_t));
    ByteWriter out;
    out.write<SOUND_BANK_HEADER>({count, count});
    // This is the order that m_start counts on; with another one the offsets would be wrong.
    return out.image() + m_soundOffsets.image() + m_cueOffsets.image() + m_records.image();
}

std::string BANK_WRITER::GetWaves() const
{
    WAVE_BANK_HEADER header = {.waveCount = static_cast<uint32_t>(m_waves.size())};
    // Leaves the last byte for the closing zero, which copy does not write; it is there from the
    // header's initialisation.
    m_name.copy(header.name, sizeof header.name - 1);
    ByteWriter out, samples;
    out.write<WAVE_BANK_HEADER>(header);
    const size_t start = sizeof header + m_waves.size() * sizeof(WAVE_RECORD);
    for (const auto& [file, isLooping, wave] : m_waves) {
        const auto length = static_cast<uint32_t>(wave.samples.size());
        // The samples written so far tell where this wave begins. After a first wave of 6 bytes
        // the second one begins at start + 8, while the length of the first stays 6.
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
    // The header would cut a longer name, while the references hash the whole one, and the two
    // would no longer agree.
    if (source.stem().string().size() >= sizeof(WAVE_BANK_HEADER::name))
        return BUILD_fail("%s: the name of a sound bank has at most 31 letters.", source.c_str());
    std::vector<SOUND_SOURCE> sounds;
    if (!readSounds(source, sounds))
        return false;
    BANK_WRITER writer(source, sounds.size());
    for (const SOUND_SOURCE& sound : sounds)
        if (!writer.AddSound(sound))
            return false;
    // Set at the very end, so a failure leaves the caller's strings as they were.
    soundImage = writer.GetSounds();
    waveImage = writer.GetWaves();
    return true;
}
