// buildgame SOURCES PROGRAM_FOLDER
// Turns the sources of the sample game into the files that the program reads, each at the same path. What an earlier build
// has made of a source that is gone goes, too. Without a program folder it only says what is wrong with levels and texts.
// The platform stays closed: its memory has no room for large pictures and levels.
#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <set>
#include <string>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

#include "tools/builder/animationlist.h"
#include "tools/builder/font.h"
#include "tools/builder/glyphs.h"
#include "tools/builder/level.h"
#include "tools/builder/lighting.h"
#include "tools/builder/movie.h"
#include "tools/builder/person.h"
#include "tools/builder/piecemotion.h"
#include "tools/builder/plaintext.h"
#include "tools/builder/programs.h"
#include "tools/builder/report.h"
#include "tools/builder/scene.h"
#include "tools/builder/shapes.h"
#include "tools/builder/screen.h"
#include "tools/builder/soundbank.h"
#include "tools/builder/source.h"
#include "tools/builder/texts.h"
#include "tools/builder/texture.h"

namespace fs = std::filesystem;

namespace {

/// The processes add what they write to one list, a name in a line.
struct {
    fs::path folder;
    std::FILE* list;
} s_written;

void list(const fs::path& file)
{
    std::fprintf(s_written.list, "%s\n", file.lexically_relative(s_written.folder).c_str());
    std::fflush(s_written.list);
}

bool write(const fs::path& file, const std::string& image)
{
    fs::create_directories(file.parent_path());
    std::ofstream out(file, std::ios::binary);
    out << image;
    out.close();
    list(file);
    return out || BUILD_fail("%s cannot be written.", file.c_str());
}

/// Levels that are alike share it.
constexpr char LIGHT[] = "buildgame.light";

fs::path findLight(const std::string& name)
{
    return s_written.folder / LIGHT / name;
}

bool loadLight(const std::string& name, std::string& image)
{
    const fs::path file = findLight(name);
    if (!fs::exists(file) || !BUILD_readSource(file, image))
        return false;
    list(file);
    return true;
}

void saveLight(const std::string& name, const std::string& image)
{
    write(findLight(name), image);
}

/// The sources of several files name these as they lie in the target's folder.
template<bool (*BUILD)(const fs::path& source, std::vector<BUILD_FILE>& files)>
bool buildFiles(const fs::path& source, const fs::path& target)
{
    std::vector<BUILD_FILE> files;
    bool complete = BUILD(source, files);
    for (const BUILD_FILE& file : files)
        complete &= write(target.parent_path() / file.name, file.data);
    return complete;
}

bool buildSounds(const fs::path& source, const fs::path& target)
{
    std::string sounds, waves;
    return BUILD_soundBank(source, sounds, waves) && write(fs::path(target).replace_extension(".wsb"), sounds) &&
           write(fs::path(target).replace_extension(".wwb"), waves);
}

bool buildScene(const fs::path& source, const fs::path& target)
{
    std::string model, octree;
    return BUILD_scene(source, model, octree) && write(fs::path(target).replace_extension(".vqd"), model) &&
           write(fs::path(target).replace_extension(".smd"), octree);
}

bool buildModel(const fs::path& source, const fs::path& target)
{
    std::string model, shapes;
    return BUILD_model(source, model) && BUILD_shapes(source, shapes) &&
           write(fs::path(target).replace_extension(".vqd"), model) &&
           (shapes.empty() || write(fs::path(target).replace_extension(".cpr"), shapes));
}

/// Another source names it.
bool skipPart(const fs::path&, const fs::path&)
{
    return true;
}

/// What becomes of a source, by its extension.
constexpr struct {
    const char *source, *result;
    bool (*build)(const fs::path& source, std::string& image);
} FILES[] = {
    {".png",    ".wim", BUILD_texture},
    {".svg",    ".wim", BUILD_texture},
    {".icon",   ".bmp", BUILD_icon},
    {".screen", ".slf", BUILD_screen},
    {".font",   ".wff", BUILD_font},
    {".glyphs", ".tga", BUILD_glyphs},
    {".ini",    ".ini", BUILD_iniFile},
    {".txt",    ".txt", BUILD_plainText},
    {".pea",    ".pea", BUILD_readSource},
    {".movie",  ".bik", BUILD_movie},
    {".vsh",    ".mfs", BUILD_vertexPrograms},
    {".psh",    ".pso", BUILD_program},
    {".bones",  ".ani", BUILD_bindPose},
    {".motion", ".ani", BUILD_pieceMotion},
};
/// The same for several files, or none.
constexpr struct {
    const char* source;
    bool (*build)(const fs::path& source, const fs::path& target);
} GROUPS[] = {
    {".texts",  buildFiles<BUILD_texts>},
    {".animations", buildFiles<BUILD_animationList>},
    {".level",  buildFiles<BUILD_level>},
    {".sounds", buildSounds},
    {".scene",  buildScene},
    {".model",  buildModel},
    {".rooms",  skipPart},
    {".clips",  skipPart},
    {".obj",    skipPart},
    {".wav",    skipPart},
    {".inc",    skipPart},
};

bool buildFile(const fs::path& source, fs::path target)
{
    for (const auto& [extension, build] : GROUPS)
        if (source.extension() == extension)
            return build(source, target);
    for (const auto& [extension, result, build] : FILES) {
        std::string image;
        if (source.extension() == extension)
            return build(source, image) && write(target.replace_extension(result), image);
    }
    return BUILD_fail("%s: nothing is made of such files.", source.c_str());
}

/// Every so many-th file; those that take long begin first, so that the processes end together.
bool buildShare(const std::vector<fs::path>& files, size_t first, size_t step, const fs::path& sources,
                const fs::path& folder)
{
    bool complete = true;
    for (size_t i = first; i < files.size(); i += step)
        complete &= buildFile(files[i], folder / files[i].lexically_relative(sources));
    return complete;
}

/// Editors keep such files beside the one that is open.
bool isEditorFile(const fs::path& file)
{
    const std::string name = file.filename();
    return name.starts_with('.') || name.starts_with('#') || name.ends_with('~');
}

std::vector<fs::path> listFiles(const fs::path& sources)
{
    std::vector<fs::path> files;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(sources))
        if (entry.is_regular_file() && !isEditorFile(entry))
            files.push_back(entry.path());
    const auto isQuick = [](const fs::path& file) { return file.extension() != ".level" && file.extension() != ".scene"; };
    std::ranges::sort(files, {}, [&](const fs::path& file) { return std::pair(isQuick(file), file); });
    return files;
}

/// Builds everything, in as many processes as there are processors.
bool buildAll(const fs::path& sources, const fs::path& folder)
{
    const std::vector<fs::path> files = listFiles(sources);
    const size_t processes = std::max(std::thread::hardware_concurrency(), 1u);
    bool complete = true;
    for (size_t i = 0; i < processes; ++i) {
        const pid_t process = fork();
        if (process > 0)
            continue;
        const bool isShareComplete = buildShare(files, i, processes, sources, folder);
        if (process == 0)
            _exit(isShareComplete ? 0 : 1);
        complete &= isShareComplete;  // without a process of its own, the share is built here
    }
    for (int status; wait(&status) > 0;) {
        if (WIFSIGNALED(status))
            BUILD_fail("The builder has crashed, and has not built all.");
        complete &= status == 0;
    }
    return complete;
}

bool checkGame(const fs::path& sources)
{
    bool isFine = true;
    std::string image;
    for (const fs::path& file : listFiles(sources)) {
        LEVEL_LINES level(file);
        if (file.extension() == ".level")
            isFine &= BUILD_readLevel(file, level);
        if (file.extension() == ".ini")
            isFine &= BUILD_iniFile(file, image);
    }
    return isFine;
}

std::multiset<std::string> readLines(const fs::path& file)
{
    std::multiset<std::string> lines;
    std::ifstream in(file);
    for (std::string line; std::getline(in, line);)
        lines.insert(line);
    return lines;
}

bool buildGame(const fs::path& sources, const fs::path& folder)
{
    const fs::path list = folder / "buildgame.list", newList = folder / "buildgame.new";
    fs::create_directories(folder);
    std::ofstream(list, std::ios::app) << std::ifstream(newList).rdbuf();  // of a build that failed
    fs::remove(newList);
    s_written = {folder, std::fopen(newList.c_str(), "a")};
    if (!s_written.list)
        return BUILD_fail("%s cannot be written.", newList.c_str());
    BUILD_setLightStore({loadLight, saveLight});
    if (!buildAll(sources, folder))
        return false;
    const std::multiset<std::string> files = readLines(newList);
    const auto isTwice = [](const std::string& a, const std::string& b) { return a == b && !a.starts_with(LIGHT); };
    if (const auto twice = std::ranges::adjacent_find(files, isTwice); twice != files.end())
        return BUILD_fail("%s is made of two sources, such as a PNG and an SVG picture.", twice->c_str());
    for (const std::string& old : readLines(list))
        if (!files.contains(old))
            fs::remove(folder / old);
    fs::rename(newList, list);
    return true;
}

}  // namespace

int main(int count, char** words)
{
    if (count != 2 && count != 3) {
        std::fprintf(stderr, "buildgame SOURCES [PROGRAM_FOLDER]\n");
        return 2;
    }
    try {
        return (count == 2 ? checkGame(words[1]) : buildGame(words[1], words[2])) ? 0 : 1;
    } catch (const fs::filesystem_error& error) {  // it names the file and the reason
        BUILD_fail("%s", error.what());
        return 1;
    }
}
