/// buildgame SOURCES PROGRAM_FOLDER
/// Turns the sources of the sample game into the files that the program reads, each at the same path.
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "tools/builder/font.h"
#include "tools/builder/glyphs.h"
#include "tools/builder/movie.h"
#include "tools/builder/programs.h"
#include "tools/builder/report.h"
#include "tools/builder/source.h"
#include "tools/builder/texts.h"
#include "tools/builder/texture.h"

namespace fs = std::filesystem;

namespace {

struct RULE {
    const char* source;  ///< The extension of the source, and of what is made of it.
    const char* result;
    bool (*build)(const fs::path& source, std::string& image);
};
constexpr RULE RULES[] = {
    {".png", ".wim", BUILD_texture},
    {".font", ".wff", BUILD_font},
    {".glyphs", ".tga", BUILD_glyphs},
    {".ini", ".ini", BUILD_readSource},
    {".movie", ".bik", BUILD_movie},
    {".pea", ".pea", BUILD_readSource},
    {".vsh", ".mfs", BUILD_vertexPrograms},
    {".psh", ".pso", BUILD_program},
    {".inc", "", nullptr},  // Other texts include it.
};

bool write(const fs::path& file, const std::string& image)
{
    fs::create_directories(file.parent_path());
    std::ofstream out(file, std::ios::binary);
    out << image;
    out.close();
    return out || BUILD_fail("%s cannot be written.", file.c_str());
}

bool buildTexts(const fs::path& source, const fs::path& folder)
{
    std::vector<BUILD_FILE> databases;
    bool complete = BUILD_texts(source, databases);
    for (const BUILD_FILE& database : databases)
        complete &= write(folder / database.name, database.data);
    return complete;
}

bool buildFile(const fs::path& source, fs::path target)
{
    if (source.extension() == ".texts")
        return buildTexts(source, target.parent_path());
    for (const RULE& rule : RULES) {
        std::string image;
        if (source.extension() == rule.source)
            return !rule.build || (rule.build(source, image) && write(target.replace_extension(rule.result), image));
    }
    return BUILD_fail("%s: nothing is made of such files.", source.c_str());
}

}  // namespace

int main(int count, char** words)
{
    if (count != 3) {
        std::fprintf(stderr, "buildgame SOURCES PROGRAM_FOLDER\n");
        return 2;
    }
    bool complete = true;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(words[1]))
        if (entry.is_regular_file())
            complete &= buildFile(entry.path(), words[2] / fs::relative(entry.path(), words[1]));
    return complete ? 0 : 1;
}
