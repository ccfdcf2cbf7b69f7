/*
 * Reads the list of animations for two purposes. LIST_READER checks it line by line, builds a
 * packed file for each clip that it meets and collects the text of the program's list.
 * BUILD_readLabels goes through the same lines but builds nothing and keeps only the labels. Both
 * expand ranges with NUMBERS, so their labels agree except for case. Order matters in a list:
 * bones and clips must be read before the lines that use them.
 */
#include "tools/builder/animationlist.h"

#include <cctype>
#include <cstdlib>
#include <set>

#include "tools/builder/clips.h"
#include "tools/builder/lines.h"

namespace {

constexpr char FOLDER[] = "people";  ///< Of the clips, beside the list.

/// "35-37", and the labels that its lines have.
struct NUMBERS {
    int first, last;

    // For "35-37", the second atoi starts behind the dash. Without a dash, npos + 1 wraps round to
    // 0 and the same number is read again, so "173" gives 173 twice. Text that is no number gives
    // 0.
    explicit NUMBERS(const std::string& text)
        : first(std::atoi(text.c_str())), last(std::atoi(text.c_str() + (text.find('-') + 1)))
    {
    }
    std::string MakeLabel(const std::string& label, int number) const
    {
        return first == last ? label : label + "_" + std::to_string(number);
    }
};

class LIST_READER
{
public:
    LIST_READER(const std::filesystem::path& source, std::vector<BUILD_FILE>& files)
        : m_in(source, ';'), m_folder(source.parent_path()), m_files(files)
    {
    }

    // After most faults the reading goes on, so that one run reports several. On failure, m_files
    // may already hold some clips.
    bool Read()
    {
        m_list = "[animroot chars]\n";
        std::string keyword;
        std::istringstream values;
        while (m_in.Next(keyword, values)) {
            const char* const fault = ReadLine(keyword, values);
            if (fault)
                m_in.Fail(fault);
            if (fault && (keyword == "bones" || keyword == "clips"))
                return false;  // or each animation would be wrong as well
        }
        m_files.push_back({"anim_db.ini", m_list});
        return m_in.IsFine();
    }

private:
    const char* ReadLine(const std::string& keyword, std::istringstream& values)
    {
        std::string word;
        values >> word;
        if (keyword == "bones")
            return m_clips.ReadBones(m_folder / word) ? nullptr : "the bones are not fine.";
        if (keyword == "clips")
            return m_clips.ReadClips(m_folder / word) ? nullptr : "the clips are not fine.";
        if (keyword == "class") {
            // A new class does not reset m_count: the numbers run on through all classes.
            m_list += "[animclass " + word + "]\n[" + FOLDER + "]\n";
            return nullptr;
        }
        return ReadAnimations(keyword, word, values);
    }

    const char* ReadAnimations(const std::string& numbers, const std::string& label, std::istringstream& values)
    {
        std::string clip, options;
        values >> clip;
        // The rest of the line keeps its leading blank, which parts it from the clip when the line
        // is put together below.
        std::getline(values, options);
        const NUMBERS its(numbers);
        if (its.first != m_count || its.last < its.first) {
            // If 36 is expected and "38-40" comes, 41 is expected next. A number that is too low
            // leaves the count alone.
            if (its.first > m_count)  // one line is missing, and not all that follow are wrong
                m_count = its.last + 1;
            return "the numbers follow each other without a gap, from 0 on: the program knows animations by them.";
        }
        bool isFine = clip == "-" || Build(clip);
        // The loop also runs for a faulty clip, so that the count stays right for the next line.
        for (; m_count <= its.last; ++m_count) {
            const std::string name = its.MakeLabel(label, m_count);
            isFine &= m_labels.insert(name).second;
            m_list += name + " " + clip + options + "\n";
        }
        return isFine ? nullptr
                      : "there is no such clip, it is not fine, or there is another animation with this label.";
    }

    bool Build(const std::string& name)
    {
        // Lines may share a clip, which is built once. The name is entered before the attempt, so
        // a clip that fails is reported only at its first line.
        if (!m_built.insert(name).second)
            return true;
        const BUILD_CLIP* clip = m_clips.Find(name);
        BUILD_ANIMATION animation;
        if (!clip || !CLIP_build(m_clips.bones, *clip, animation))
            return false;
        m_files.push_back({std::string(FOLDER) + "/" + name + ".ani", BUILD_packedAnimation(animation)});
        return true;
    }

    LINE_READER m_in;
    const std::filesystem::path m_folder;
    std::vector<BUILD_FILE>& m_files;
    CLIP_LIBRARY m_clips;
    std::string m_list;
    int m_count = 0;
    std::set<std::string> m_labels, m_built;
};

}  // namespace

bool BUILD_animationList(const std::filesystem::path& source, std::vector<BUILD_FILE>& files)
{
    return LIST_READER(source, files).Read();
}

std::map<std::string, bool> BUILD_readLabels(const std::filesystem::path& source)
{
    std::map<std::string, bool> labels;
    LINE_READER in(source, ';');
    std::string keyword, label, bones, people;
    for (std::istringstream values; in.Next(keyword, values);) {
        values >> label;
        if (keyword == "bones") {
            bones = label;
            // `people` keeps the first bones of the list, while `bones` follows the latest.
            people = people.empty() ? bones : people;
        }
        const NUMBERS its(keyword);
        // The digit check keeps out words such as "class", which NUMBERS would read as 0 to 0.
        for (int number = its.first; std::isdigit(keyword[0]) && number <= its.last; ++number)
            labels.emplace(its.MakeLabel(BUILD_lower(label), number), bones != people);
    }
    return labels;
}
