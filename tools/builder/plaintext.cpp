/*
 * Turns UTF-8 texts into the single-byte letters that the game reads, and checks three ini files
 * by their names. The conversion goes line by line and carries over whether a quote is open. The
 * checks read the source again instead of the converted image, so they run even where the
 * conversion failed. Some findings make the build fail, while others are mere advice and leave the
 * result as it is.
 */
#include "tools/builder/plaintext.h"

#include <algorithm>
#include <set>

#include "tools/builder/references.h"
#include "tools/builder/report.h"
#include "tools/builder/source.h"

namespace fs = std::filesystem;

namespace {

/// Appends a line, with its end. Returns what is wrong, or null. Quotes may go on in the next line.
const char* narrow(const std::string& line, bool* isQuoted, std::string& image)
{
    // Marks of byte order are dropped wherever they stand.
    constexpr char16_t BYTE_ORDER_MARK = 0xFEFF;
    std::u16string letters;
    try {
        letters = fs::path(line).u16string();  // Paths know every encoding.
    } catch (const fs::filesystem_error&) {
        return "this is no UTF-8 text";
    }
    bool isComment = false;
    for (const char16_t letter : letters) {
        // A semicolon within quotes begins no comment, and a quote within a comment opens nothing:
        // in a "b;c" ; d "e the comment starts at the second semicolon, and no quote is left open.
        // The comment ends with the line, but the quote may not.
        isComment |= letter == ';' && !*isQuoted;
        *isQuoted ^= letter == '"' && !isComment;
        if (letter > 0xFF && letter != BYTE_ORDER_MARK && !isComment)
            return "the game knows only letters up to U+00FF here";
        // Code points up to U+00FF are their own byte: é has two bytes in the source and becomes
        // the one byte 0xE9. Higher letters get this far in comments only, and turn into question
        // marks.
        if (letter != BYTE_ORDER_MARK)
            image += letter > 0xFF ? '?' : static_cast<char>(letter);
    }
    return nullptr;
}

bool checkArmoury(const std::vector<BUILD_SECTION>& armoury, const BUILD_NAMES& names)
{
    constexpr size_t LONGEST_MODEL = 30;
    // A fault does not end the loop, so all names that are too long are reported together.
    bool isFine = BUILD_checkReferences(armoury, REFERENCES_ARMOURY, names);
    for (const BUILD_SECTION& section : armoury)
        if (const BUILD_TEXT_LINE* line = section.Find("model"); line && line->Get(1).size() > LONGEST_MODEL)
            isFine = BUILD_fail("%s: the name of a model has at most %zu letters.", line->place.c_str(), LONGEST_MODEL);
    return isFine;
}

/// A section of a misspelt name leaves its furniture as any other.
bool checkFurniture(const std::vector<BUILD_SECTION>& furniture, const BUILD_NAMES& names)
{
    // A name that other sections begin from need not be a model. All of them are gathered first,
    // because a pattern may be used above the place where it is written.
    std::set<std::string> patterns = {"default"};
    for (const BUILD_SECTION& section : furniture)
        patterns.insert(section.head.Get(1));  // "[barrel crate]" begins as a crate
    for (const BUILD_SECTION& section : furniture)
        if (const std::string& name = section.head.words[0]; !patterns.contains(name) && !names.Has("model", name))
            BUILD_advise("%s: there is no model '%s'.", section.head.place.c_str(), name.c_str());
    return BUILD_checkReferences(furniture, REFERENCES_FURNITURE, names);
}

/// "chars/global/dace/body" is made of a model, or of a picture.
void adviseOnPeople(const fs::path& source)
{
    // Bind poses may come from this file or from the global one, which is passed over if it was
    // not found.
    std::set<std::string> poses;
    for (const fs::path& file : {source, BUILD_findInGame(source, "places/global/chars.ini")})
        for (const BUILD_SECTION& section : file.empty() ? std::vector<BUILD_SECTION>() : BUILD_readSections(file))
            for (const BUILD_TEXT_LINE& line : section.lines)
                if (section.Is("bindposes"))
                    poses.insert(line.words[0]);
    for (const BUILD_SECTION& person : BUILD_readSections(source)) {
        if (const BUILD_TEXT_LINE* line = person.Find("bindpose"); line && !poses.contains(line->Get(1)))
            BUILD_advise("%s: there is no bindpose '%s'.", line->place.c_str(), line->Get(1).c_str());
        for (const BUILD_TEXT_LINE& line : person.lines) {
            std::string name = line.Get(1);
            // Names may be written with either slash; the folder and the last part can then be
            // split alike.
            std::ranges::replace(name, '\\', '/');
            const fs::path path = name, folder = BUILD_findInGame(source, path.parent_path().c_str());
            // Compares without the extension, so a model or a picture of that name will do.
            const auto isMeant = [&](const fs::directory_entry& file) {
                return BUILD_lower(file.path().stem()) == path.filename();
            };
            // With an error code, a folder that cannot be opened counts as empty instead of
            // throwing, and the advice is given.
            std::error_code missing;
            // Values without a folder are no paths to look for, and those that begin with '$' are
            // left out.
            if (path.has_parent_path() && name[0] != '$' && std::ranges::none_of(fs::directory_iterator(folder, missing), isMeant))
                BUILD_advise("%s: there is no '%s'.", line.place.c_str(), path.c_str());
        }
    }
}

}  // namespace

bool BUILD_plainText(const fs::path& source, std::string& image)
{
    std::string text;
    if (!BUILD_readSource(source, text))
        return false;
    bool isFine = true, isQuoted = false;
    size_t quoteLine = 1;  // where the last quote began
    for (size_t number = 1, start = 0, end; start < text.size(); ++number, start = end) {
        // The end lies behind the line break, which stays in the image. A last line without one
        // ends with the text: for "ab" the search finds nothing, and min(…, 1) + 1 gives 2.
        end = std::min(text.find('\n', start), text.size() - 1) + 1;
        if (const char* fault = narrow(text.substr(start, end - start), &isQuoted, image))
            isFine = BUILD_fail("%s, line %zu: %s.", source.c_str(), number, fault);
        if (!isQuoted)
            quoteLine = number + 1;
    }
    if (isQuoted)
        isFine = BUILD_fail("%s, line %zu: a quote is missing here or above.", source.c_str(), quoteLine);
    return isFine;
}

bool BUILD_iniFile(const fs::path& source, std::string& image)
{
    bool isFine = BUILD_plainText(source, image);
    // The operator &= evaluates its right side even after a fault, so the checks report in the
    // same run.
    if (source.filename() == "furniture.ini")
        isFine &= checkFurniture(BUILD_readSections(source), BUILD_NAMES(source));
    if (source.filename() == "chars.ini")
        adviseOnPeople(source);
    if (source.filename() == "armoury.ini")
        isFine &= checkArmoury(BUILD_readSections(source), BUILD_NAMES(source));
    return isFine;
}
