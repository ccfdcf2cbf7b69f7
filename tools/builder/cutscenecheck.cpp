/*
 * Goes through the cut scene texts of a level, section by section: the head of a section is a
 * moment, its lines are events. Unknown events and cameras make the check fail, while odd moments
 * and a player left paused only bring advice. A fault does not end the check, so one run reports
 * them all.
 */
#include "tools/builder/cutscenecheck.h"

#include <algorithm>

#include "base/strings/strings.h"
#include "cutscenes/eventnames.h"
#include "tools/builder/report.h"

namespace fs = std::filesystem;

namespace {

bool isEvent(const std::string& word)
{
    return std::ranges::any_of(CUT_SCENE_EVENT_NAMES, [&](const char* name) { return STRING_isSame(name, word.c_str()); });
}

/// "[12.5]", "[frame 30]" or "[non_interruptable]". Any other word is the beginning, too.
bool isMoment(const std::string& word)
{
    // A digit may have up to two characters before it. Without a digit the result is npos, which
    // is larger than 2.
    return word.find_first_of("0123456789") <= 2 || word == "frame" || word.starts_with("non");
}

bool checkScene(const fs::path& file, const BUILD_NAMES& names)
{
    bool isFine = true, givesBack = false;
    std::string pause;
    for (const BUILD_SECTION& moment : BUILD_readSections(file)) {
        if (!isMoment(moment.head.words[0]))
            BUILD_advise("%s: '%s' is no moment.", moment.head.place.c_str(), moment.head.words[0].c_str());
        for (const BUILD_TEXT_LINE& line : moment.lines) {
            if (!isEvent(line.words[0]))
                isFine = BUILD_fail("%s: cut scenes have no event '%s'.", line.place.c_str(), line.words[0].c_str());
            else if (line.words[0] == "cameracutto")
                isFine &= names.Check(line, "camera", line.Get(2));
            else if (line.words[0] == "playerpause")
                pause = line.place;
            givesBack |= line.words[0] == "playerresume" || line.words[0] == "gameover";
        }
    }
    // Only known at the end of the file, since the event that frees the player may stand in any
    // section.
    if (!pause.empty() && !givesBack)
        BUILD_advise("%s: without PlayerResume he stands still when the scene is over.", pause.c_str());
    return isFine;
}

}  // namespace

bool BUILD_checkCutScenes(const LEVEL_TEXTS& texts, const BUILD_NAMES& names)
{
    bool isFine = true;
    for (const fs::path& folder : texts.cutSceneFolders) {
        const std::string path = folder.lexically_relative(texts.folder);
        // A folder outside the level's own gives a path such as "../shared", and an empty one
        // means that there is no relative path.
        const bool isShared = path.empty() || path.starts_with("..");  // it finds other cameras elsewhere
        for (const fs::path& scene : isShared ? std::vector<fs::path>() : BUILD_findTexts(folder))
            isFine &= checkScene(scene, names);
    }
    return isFine;
}
