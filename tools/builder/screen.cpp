#include "tools/builder/screen.h"

#include <algorithm>
#include <iterator>
#include <sstream>

#include "tools/builder/screensource.h"

namespace {

/// The program keeps these from one section to the next, so each says them all.
constexpr struct { const char *key, *standard; } POSE[] = {
    {"xposition", "0"}, {"yposition", "0"}, {"width", "0"}, {"height", "0"}, {"rectcolour", "255 255 255 255"},
    {"camerafov", "1"},
};
constexpr const char* FOR_BUILDER[] = {"fade", "fits"};

std::string getColour(const SCREEN_KEYS& keys)
{
    const auto colour = keys.find("rectcolour");
    return colour == keys.end() ? "255 255 255 255" : colour->second;
}

/// The same, but not to be seen.
std::string makeClear(const std::string& colour)
{
    std::istringstream words(colour);
    std::string r, g, b;
    words >> r >> g >> b;
    return r + " " + g + " " + b + " 0";
}

/// Texts and moving objects get their colour from a key.
void completeTrack(SCREEN_OBJECT& object)
{
    const std::string fade = object.Get("fade");
    const bool isColouredText = object.Get("objecttype") == "TEXT_EX" && object.keys.contains("rectcolour");
    if (object.track.empty() && fade.empty() && !isColouredText)
        return;
    SCREEN_KEYS first = object.keys;
    first["framenum"] = "0";
    if (!fade.empty()) {
        SCREEN_KEYS whole = object.keys;
        whole["framenum"] = fade;
        object.track.insert(object.track.begin(), whole);
        first["rectcolour"] = makeClear(getColour(first));
        first["tween"] = "1";
    }
    object.track.insert(object.track.begin(), first);
}

void writeKeys(const SCREEN_KEYS& keys, std::ostream& out)
{
    for (const auto& [key, standard] : POSE)
        if (!keys.contains(key))
            out << key << " = " << standard << "\n";
    for (const auto& [key, value] : keys)
        if (std::ranges::find(FOR_BUILDER, key) == std::end(FOR_BUILDER))
            out << key << " = " << value << "\n";
}

void writeObject(SCREEN_OBJECT object, int number, std::ostream& out)
{
    completeTrack(object);
    out << "\n[object " << number << "]\nobjectname = " << (object.name.empty() ? "none" : object.name) << "\n";
    if (!object.track.empty())
        out << "numkeyframes = " << object.track.size() << "\n";
    writeKeys(object.keys, out);
    int key = 0;
    for (SCREEN_KEYS& keys : object.track) {
        keys.erase("objecttype");
        out << "[object " << number << " KEYFRAME " << ++key << "]\n";
        writeKeys(keys, out);
    }
}

}  // namespace

bool BUILD_screen(const std::filesystem::path& source, std::string& image)
{
    std::vector<SCREEN_OBJECT> objects;
    if (!BUILD_readScreen(source, objects) || !BUILD_checkScreen(source, objects))
        return false;
    std::ostringstream out;
    out << "[screen]\nnumobjects = " << objects.size() << "\nscreenwidth = 640\nscreenheight = 480\n";
    int number = 0;
    for (const SCREEN_OBJECT& object : objects)
        writeObject(object, ++number, out);
    image = out.str();
    return true;
}
