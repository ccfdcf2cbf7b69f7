#include "tools/builder/screensource.h"

#include <algorithm>
#include <fstream>
#include <span>
#include <sstream>

#include "tools/builder/report.h"
#include "tools/builder/source.h"

namespace {

/// What an object can have. Anything else is a mistake in writing.
constexpr const char* KNOWN[] = {
    "objecttype",  "xposition", "yposition", "width",      "height",     "rectcolour",    "tween",
    "hideafter",   "text",      "align",     "textscalex", "textscaley", "textwrap",      "vpath",
    "fontpath",    "fname",     "overlay",   "flipx",      "flipy",      "playbackstate", "camera",
    "cameraframe", "camerafov", "fade",      "fits",
};
/// What a [key] can change.
constexpr const char* MOVING[] = {
    "xposition", "yposition", "width",         "height", "rectcolour",
    "tween",     "hideafter", "playbackstate", "camera", "camerafov",
};
/// These hold for one key only.
constexpr const char* MOMENTARY[] = {"hideafter", "playbackstate"};

bool isKnown(const std::string& key, std::span<const char* const> known)
{
    return std::ranges::find(known, key) != known.end() || key.starts_with("outcome");
}

std::string trim(const std::string& text)
{
    const size_t first = text.find_first_not_of(" \t\r"), last = text.find_last_not_of(" \t\r");
    return first == text.npos ? "" : text.substr(first, last + 1 - first);
}

/// Goes through files, includes and styles.
class SCREEN_READER
{
public:
    SCREEN_READER(std::vector<SCREEN_OBJECT>& objects, const std::map<std::string, SCREEN_KEYS>& styles)
        : m_objects(objects), m_styles(styles)
    {
    }
    bool Read(const std::filesystem::path& source);

private:
    const char* ReadLine(const std::string& line);  ///< Null when it is right.
    const char* ReadSection(const std::string& words);
    const char* AddObject(const std::string& style, const std::string& name);
    const char* AddKey(const std::string& frame);

    std::vector<SCREEN_OBJECT>& m_objects;
    const std::map<std::string, SCREEN_KEYS>& m_styles;
    SCREEN_KEYS* m_keys = nullptr;
    std::filesystem::path m_source;
    std::string m_place, m_fault;
};

bool SCREEN_READER::Read(const std::filesystem::path& source)
{
    std::ifstream lines(source);
    if (!lines)
        return BUILD_fail("%s cannot be read.", source.c_str());
    m_source = source;
    std::string line;
    for (int number = 1; std::getline(lines, line); ++number) {
        m_place = source.string() + ", line " + std::to_string(number);
        if (const char* fault = ReadLine(trim(line.substr(0, line.find(';')))))
            return BUILD_fail("%s: %s.", m_place.c_str(), fault);
    }
    return true;
}

const char* SCREEN_READER::ReadLine(const std::string& line)
{
    if (line.empty())
        return nullptr;
    if (line[0] == '[')
        return line.back() == ']' ? ReadSection(line.substr(1, line.size() - 2)) : "a ] is missing";
    const size_t sign = line.find('=');
    if (sign == line.npos)
        return "a key and a value belong around a =";
    const std::string key = trim(line.substr(0, sign));
    if (!m_keys)
        return "an object must come first";
    m_fault = "there is no key '" + key + "'";
    if (!isKnown(key, KNOWN))
        return m_fault.c_str();
    m_fault = "a [key] cannot change '" + key + "'";
    if (m_keys->contains("framenum") && !isKnown(key, MOVING))
        return m_fault.c_str();
    (*m_keys)[key] = trim(line.substr(sign + 1));
    return nullptr;
}

const char* SCREEN_READER::ReadSection(const std::string& text)
{
    std::istringstream words(text);
    std::string kind, name;
    words >> kind >> name;
    if (kind == "include") {
        const std::filesystem::path source = m_source;
        const bool isFine = Read(source.parent_path() / (name + ".screen"));
        m_source = source;
        return isFine ? nullptr : "what it includes is wrong";
    }
    return kind == "key" ? AddKey(name) : AddObject(kind, name);
}

const char* SCREEN_READER::AddObject(const std::string& style, const std::string& name)
{
    const auto found = m_styles.find(style);
    m_fault = "there is no style '" + style + "'";
    if (found == m_styles.end())
        return m_fault.c_str();
    m_objects.push_back({.name = name, .style = style, .keys = found->second, .track = {}, .place = m_place});
    m_keys = &m_objects.back().keys;
    return nullptr;
}

const char* SCREEN_READER::AddKey(const std::string& frame)
{
    if (m_objects.empty() || frame.find_first_not_of("0123456789") != frame.npos || frame.empty())
        return "[key N] stands behind an object, with a number of frames";
    SCREEN_OBJECT& object = m_objects.back();
    SCREEN_KEYS key = object.track.empty() ? object.keys : object.track.back();
    for (const char* momentary : MOMENTARY)
        key.erase(momentary);
    std::erase_if(key, [](const auto& entry) { return entry.first.starts_with("outcome"); });
    key["framenum"] = frame;
    object.track.push_back(key);
    m_keys = &object.track.back();
    return nullptr;
}

/// [row]: what all rows have; [small row]: the same with changes.
bool readStyles(const std::filesystem::path& source, std::map<std::string, SCREEN_KEYS>& styles)
{
    std::ifstream lines(source);
    if (!lines)
        return BUILD_fail("%s cannot be read.", source.c_str());
    SCREEN_KEYS* keys = nullptr;
    std::string line;
    for (int number = 1; std::getline(lines, line); ++number) {
        line = trim(line.substr(0, line.find(';')));
        const size_t sign = line.find('=');
        if (line.starts_with('[')) {
            std::istringstream words(line.substr(1, line.find(']') - 1));
            std::string name, base;
            words >> name >> base;
            if (!base.empty() && !styles.contains(base))
                return BUILD_fail("%s, line %d: there is no style '%s'.", source.c_str(), number, base.c_str());
            keys = &styles.insert_or_assign(name, base.empty() ? SCREEN_KEYS{} : styles[base]).first->second;
        } else if (keys && sign != line.npos && isKnown(trim(line.substr(0, sign)), KNOWN)) {
            (*keys)[trim(line.substr(0, sign))] = trim(line.substr(sign + 1));
        } else if (!line.empty()) {
            return BUILD_fail("%s, line %d: nobody understands this.", source.c_str(), number);
        }
    }
    return true;
}

}  // namespace

std::string SCREEN_OBJECT::Get(const std::string& key) const
{
    const auto found = keys.find(key);
    return found == keys.end() ? "" : found->second;
}

float SCREEN_OBJECT::GetNumber(const std::string& key) const
{
    return std::strtof(Get(key).c_str(), nullptr);
}

bool BUILD_readScreen(const std::filesystem::path& source, std::vector<SCREEN_OBJECT>& objects)
{
    std::map<std::string, SCREEN_KEYS> styles;
    return readStyles(BUILD_findInGame(source, "ui/styles.ini"), styles) && SCREEN_READER(objects, styles).Read(source);
}
