/*
 * Turns the text file of a language into a map of texts, or into binary databases, one for each
 * section. Both ways pass through `readLanguage`, which reads the language's own file and the
 * English one with a `TEXTS_READER` each and joins the results. A reader remembers the section
 * opened last and the numbers used so far, so the lines must reach it in the file's order. Reading
 * stops at the first wrong line, and the caller's map or list then stays as it was.
 */
#include "tools/builder/texts.h"

#include <algorithm>
#include <charconv>
#include <set>
#include <sstream>

#include "base/strings/strings.h"
#include "display/textnames.h"
#include "tools/builder/bytewriter.h"
#include "tools/builder/font.h"
#include "tools/builder/report.h"
#include "tools/builder/source.h"

namespace {

struct TEXT {
    uint32_t identifier;
    std::u16string characters;
};
struct SECTION {
    std::string name;
    std::vector<TEXT> texts;
};

/// "{E101}" is the character of that number.
void replaceNumbers(std::u16string& characters)
{
    constexpr size_t DIGITS = 4, LENGTH = DIGITS + 2;
    // The search goes on behind a character just put in, so "{007B}" gives a "{" that begins no
    // number itself.
    for (size_t place = 0; (place = characters.find(u'{', place)) != characters.npos; ++place) {
        const std::string digits(characters.begin() + place + 1,
                                 characters.begin() + std::min(place + 1 + DIGITS, characters.size()));
        uint16_t number = 0;
        const auto [end, fault] = std::from_chars(digits.data(), digits.data() + digits.size(), number, 16);
        // All four digits and the brace must be there: in "{E1}" the reading ends after two
        // digits, and the text stays as it is. Asking for the digits first also keeps `substr`
        // from starting behind the text's end, where it would throw.
        if (fault == std::errc() && end == digits.data() + DIGITS && characters.substr(place + 1 + DIGITS, 1) == u"}")
            characters.replace(place, LENGTH, 1, number);
    }
}

/// False when it is no UTF-8.
bool widen(std::string text, std::u16string& characters)
{
    for (size_t place; (place = text.find("\\n")) != text.npos;)
        text.replace(place, 2, "\n");
    try {
        characters = std::filesystem::path(text).u16string();  // Paths know every encoding.
    } catch (const std::filesystem::filesystem_error&) {
        return false;
    }
    replaceNumbers(characters);
    return true;
}

/// Other letters would vanish from the screen.
bool isShown(char16_t letter)
{
    const bool isButton = letter >= 0xE000 && letter <= 0xE003, isKey = letter >= 0xE100 && letter <= 0xE111;
    return letter == u'\n' || isButton || isKey || BUILD_isInFonts(letter);
}

std::string makeDatabase(const std::vector<TEXT>& texts)
{
    constexpr size_t UNREAD_BYTES = 28;
    ByteWriter out, pool;
    out.fill(UNREAD_BYTES);
    out.write<uint32_t>(texts.size());
    out.write<uint32_t>(0);
    for (const TEXT& text : texts) {
        out.write<uint32_t>(text.identifier);
        // Counted in characters from the pool's start, not in bytes: after "Hi" and its closing
        // zero the next text begins at 3.
        out.write<uint32_t>(pool.size() / sizeof(char16_t));
        for (const char16_t character : text.characters)
            pool.write<char16_t>(character);
        pool.write<char16_t>(0);
    }
    return out.image() + pool.image();
}

/// Reads the sections line by line, and says what is wrong with a line.
class TEXTS_READER
{
public:
    const char* ReadLine(std::string line);  ///< Null when the line is right.
    const std::vector<SECTION>& GetSections() const { return m_sections; }
    bool Has(uint32_t identifier) const { return m_identifiers.contains(identifier); }

private:
    std::vector<SECTION> m_sections;
    std::set<uint32_t> m_identifiers;
};

const char* TEXTS_READER::ReadLine(std::string line)
{
    // For a line of blanks the search gives `npos`, and one more is 0, so the line becomes empty.
    // The "\r" of Windows line ends goes too.
    line.resize(line.find_last_not_of(" \t\r") + 1);
    if (line.empty() || line[0] == ';')
        return nullptr;
    if (line[0] == '[' && line.back() == ']') {
        m_sections.push_back({line.substr(1, line.size() - 2), {}});
        const auto isLoaded = [&](const char* name) { return STRING_isSame(name, m_sections.back().name.c_str()); };
        return std::ranges::any_of(TEXT_DATABASES, isLoaded) ? nullptr : "the game loads no texts of such a section";
    }
    if (m_sections.empty())
        return "a [section] must come first";
    TEXT text{};
    const auto [behind, fault] = std::from_chars(line.data(), line.data() + line.size(), text.identifier);
    // A bare "12" is refused here, as `behind` then points at the string's closing zero. Since
    // blanks at the line's end are cut already, a blank here also means that some text follows it.
    if (fault != std::errc() || (*behind != ' ' && *behind != '\t'))
        return "a text begins with its number and a blank";
    // Numbers count across sections, because `BUILD_readTexts` puts them all into one map.
    if (!m_identifiers.insert(text.identifier).second)
        return "this number has a text already";
    if (!widen(line.substr(line.find_first_not_of(" \t", behind - line.data())), text.characters))
        return "this is no UTF-8 text";
    if (!std::ranges::all_of(text.characters, isShown))
        return "it has a letter or sign that no font has (tools/builder/font.cpp lists theirs)";
    m_sections.back().texts.push_back(std::move(text));
    return nullptr;
}

/// Many read the same file: only who makes something of it says what is wrong.
bool readFile(const std::filesystem::path& source, TEXTS_READER& reader, bool tells)
{
    std::string content;
    if (!BUILD_readSource(source, content))
        return false;
    std::istringstream lines(content);
    std::string line;
    for (int number = 1; std::getline(lines, line); ++number) {
        if (const char* fault = reader.ReadLine(line))
            return tells && BUILD_fail("%s, line %d: %s.", source.c_str(), number, fault);
    }
    return true;
}

/// All of a language: its own texts, and English ones in place of others.
bool readLanguage(const std::filesystem::path& source, std::vector<SECTION>& sections, bool tells)
{
    const std::filesystem::path english = source.parent_path() / "english.texts";
    TEXTS_READER own, fallback;
    // It is no fault if there is no English file, or if the source is that file: then nothing is
    // filled in. A wrong line in the English file makes the other languages fail too.
    const bool isComplete = source == english || !std::filesystem::exists(english) || readFile(english, fallback, false);
    // The own file is read even after the English one failed, so that its faults are still told.
    if (!readFile(source, own, tells) || !isComplete)
        return false;
    sections = own.GetSections();
    for (const SECTION& section : fallback.GetSections()) {
        auto same = std::ranges::find(sections, section.name, &SECTION::name);
        if (same == sections.end())
            same = sections.insert(same, {section.name, {}});
        // Asks the whole file, not just this section: a text that the language keeps in another
        // section does not come back in English.
        for (const TEXT& text : section.texts)
            if (!own.Has(text.identifier))
                same->texts.push_back(text);
    }
    return true;
}

}  // namespace

bool BUILD_readTexts(const std::filesystem::path& source, BUILD_LANGUAGE& language)
{
    std::vector<SECTION> sections;
    if (!readLanguage(source, sections, false))
        return false;
    for (const SECTION& section : sections)
        for (const TEXT& text : section.texts)
            language[text.identifier] = text.characters;
    return true;
}

bool BUILD_texts(const std::filesystem::path& source, std::vector<BUILD_FILE>& databases)
{
    std::vector<SECTION> sections;
    if (!readLanguage(source, sections, true))
        return false;
    for (const SECTION& section : sections)
        databases.push_back({section.name + "_" + source.stem().string() + ".tdb", makeDatabase(section.texts)});
    return true;
}
