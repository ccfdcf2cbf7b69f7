// From the program's names to the platform's paths: variables, devices, slashes and dots.
#include <cstring>
#include <string_view>

#include "base/debug/debug.h"
#include "base/files/files_local.h"
#include "base/startup/environment.h"
#include "base/strings/strings.h"

namespace {

/// Variables that refer to each other would be replaced for ever.
constexpr int MAXIMUM_PASSES = 16;
// One character of the buffer is kept for the closing zero, so a name has at most 259 characters.
constexpr size_t MAXIMUM_LENGTH = FILE_MAX_FILENAME - 1;

// findDevice takes the first row whose name begins the given text. No name here begins another, so
// the order of the rows does not matter; a new row "hd" would have to stand behind the longer
// ones.
constexpr FILE_DEVICE DEVICES[] = {
    {"exec"},
    {"host"},
    {"dvd", nullptr, "PLATFORM_fileGetPrifix: FILE_DEV_DVD currently not supported (using EXEC directory)"},
    {"hd_install"},
    {"hd_temp", "TEMP"},
    {"hd_memcard", "SAVEGAMES"},
};

constexpr bool isSlash(char character)
{
    return character == '/' || character == '\\';
}

/// Paths are the same in any letter case and with either slash.
constexpr char folded(char character)
{
    if (character == '/')
        return '\\';
    return character >= 'A' && character <= 'Z' ? static_cast<char>(character + 32) : character;
}

/// What follows the folder at the start of a path, or null when the path lies elsewhere.
const char* afterFolder(const char* path, const char* folder)
{
    // A path shorter than the folder fails at its closing zero, which differs from the folder's
    // next character. An empty folder matches at once and gives back the path itself.
    for (; *folder; ++folder, ++path)
        if (folded(*path) != folded(*folder))
            return nullptr;
    return path;
}

const FILE_DEVICE* findDevice(const char* name)
{
    // The text may go on behind the device, as in "hd_temp/x", so only as many characters as the
    // device's name has are compared.
    for (const FILE_DEVICE& device : DEVICES)
        if (STRING_compareNoCase(name, device.name, strlen(device.name)) == 0)
            return &device;
    return nullptr;
}

const char* variableValue(std::string_view variable, const char* fileName)
{
    // The zeros close the copy, because the part between the brackets has no end mark of its own.
    char name[FILE_MAX_FILENAME] = {};
    variable.copy(name, MAXIMUM_LENGTH);
    const char* value = ENV_getVar(name);
    if (!value) {
        DEBUG_printf("FILE_getFilename(): Couldn't find environment variable '%s'\n", name);
        DEBUG_printf("                    Referenced by filename string: '%s''\n", fileName);
    }
    return value;
}

/// Appends a name folder by folder; ".." removes the last one, but nothing before `floor`.
char* appendTidied(char* const floor, const char* const limit, const char* name)
{
    // The result grows right behind the folder. For "a/./b/../c" it becomes "a\", then "a\b\",
    // shrinks to "a\" again and ends as "a\c".
    char* out = floor;
    while (*name) {
        const size_t length = strcspn(name, "/\\");
        const std::string_view folder(name, length);
        const bool hasSlash = name[length] != 0;
        // The last part has no slash to step over, so the name then stands on its closing zero and
        // the loop ends.
        name += length + hasSlash;
        if (folder == ".")
            continue;
        if (folder == "..") {
            // The text so far ends in a slash. That slash goes first, then the folder's letters
            // back to the slash before them, which stays.
            if (out > floor)
                --out;
            while (out > floor && out[-1] != '\\')
                --out;
            continue;
        }
        // The limit is the place of the closing zero, so a part and its slash may fill the rest
        // exactly. On failure the text written so far is left without a closing zero.
        if (length + hasSlash > static_cast<size_t>(limit - out))
            return nullptr;
        out += folder.copy(out, length);
        if (hasSlash)
            *out++ = '\\';
    }
    *out = 0;
    return out;
}

/// The slash or colon before the file's name. A path's first character does not count as one.
const char* lastSeparator(const char* path, size_t length)
{
    for (size_t i = length; i-- > 1;)
        if (isSlash(path[i]) || path[i] == ':')
            return path + i;
    return nullptr;
}

}  // namespace

// Name and destination must be different buffers, since the destination is cleared before the name
// is read. A variable without a value is logged and leaves nothing in its place.
int32_t FILE_checkForEnvVars(const char* name, char* destination)
{
    int32_t found = 0;
    size_t length = 0;
    destination[0] = 0;
    for (const char* in = name; *in;) {
        if (in[0] != '$' || in[1] != '(') {
            if (length == MAXIMUM_LENGTH) {
                DEBUG_printf("FILE_getFilename(): expanded filename is too long: '%s'\n", name);
                return -1;
            }
            destination[length++] = *in++;
            // Closed after each character, so that the text is complete wherever the function
            // returns.
            destination[length] = 0;
            continue;
        }
        found = 1;
        const char* close = strchr(in, ')');
        if (!close || close - name >= static_cast<ptrdiff_t>(FILE_MAX_FILENAME)) {
            DEBUG_printf("FILE_getFilename(): Unterminated environment variable $(...) in filename string: '%s'\n",
                         name);
            return found;
        }
        const char* value = variableValue({in + 2, close}, name);
        in = close + 1;
        if (value && length + strlen(value) > MAXIMUM_LENGTH) {
            DEBUG_printf(
                "FILE_getFilename(): Environment variable being inserted makes the filename string too long\n");
            DEBUG_printf("                      filename: '%s'\n", name);
        } else if (value) {
            strcpy(destination + length, value);
            length += strlen(value);
        }
    }
    return found;
}

// The last pass must find no variable. If A is "$(B)" and B is "c", then "$(A)/x" becomes "$(B)/x"
// and "c/x", and the third pass finds none and gives true. So variables may be nested 15 deep.
bool FILE_expandEnvVars(const char* name, char* destination)
{
    char source[FILE_MAX_FILENAME];
    const char* from = name;
    for (int pass = 0; pass < MAXIMUM_PASSES; ++pass) {
        const int32_t found = FILE_checkForEnvVars(from, destination);
        if (found <= 0)
            return found == 0;
        // The next pass writes to the destination while it reads, so it needs a copy to read from.
        from = strcpy(source, destination);
    }
    DEBUG_printf("FILE_getFilename(): Environment variables refer to themselves in filename string: '%s'\n", name);
    return false;
}

char* FILE_deviceBuildFilename(char* destination, const char* name, const char* devicePath)
{
    // Only two equal slashes announce a device; "/\" does not.
    const bool hasDevice = isSlash(name[0]) && name[0] == name[1];
    const FILE_DEVICE* device = hasDevice ? findDevice(name + 2) : nullptr;
    // With an unknown one, the name is used as it stands, and so leads nowhere outside the folder.
    DEBUG_expect(device || !hasDevice, "device", "file_deviceBuildPrefix: Unknown device specified in '%s'", name);
    if (device) {
        PLATFORM_fileGetPrifix(destination, device);
        // "//hd_temp/x" loses 2 + 7 characters and then the slash, which leaves "x" to stand
        // behind "TEMP\".
        name += 2 + strlen(device->name);
        name += isSlash(*name);
    } else {
        const char* folder = devicePath ? devicePath : "";
        if (!DEBUG_require(strlen(folder) < FILE_MAX_FILENAME, "len<FILE_MAX_FILENAME",
                           "Prefix string too long in FILE_deviceBuildFilename = %s\n", folder))
            return nullptr;
        // A full path, as an earlier call made it, stays what it is.
        if (const char* inside = afterFolder(name, folder))
            name = inside;
        strcpy(destination, folder);
    }
    // The floor for ".." lies behind the folder, so "//hd_temp/../../x" is still "TEMP\x".
    char* end = appendTidied(destination + strlen(destination), destination + MAXIMUM_LENGTH, name);
    if (!end)
        DEBUG_printf("FILE_getFilename(): expanded filename is too long: '%s'\n", name);
    return end;
}

bool FILE_getFilename(const char* name, char* destination)
{
    destination[0] = 0;
    char expanded[FILE_MAX_FILENAME];
    if (!DEBUG_require(name, "filename != NULL", "FILE_getFilename: NULL filename paramater passed\n") ||
        !FILE_expandEnvVars(name, expanded))
        return false;
    if (FILE_deviceBuildFilename(destination, expanded, FILE_getThreadDevice()))
        return true;
    // A failed build can leave the folder and half a name here, not even closed by a zero.
    destination[0] = 0;
    return false;
}

// Path and destination may be the same buffer, because the rest is moved with memmove. With the
// device "//hd_temp", "TEMP\a.txt" becomes "a.txt"; a path that lies elsewhere is handed on whole,
// and so is every path when the device's folder cannot be built.
void FILE_stripDevice(const char* deviceName, const char* path, char* destination)
{
    char folder[FILE_MAX_FILENAME];
    if (!deviceName)
        strcpy(folder, FILE_getThreadDevice());
    else if (!FILE_deviceBuildFilename(folder, deviceName, nullptr))
        folder[0] = 0;
    const char* inside = afterFolder(path, folder);
    const char* rest = inside ? inside : path;
    memmove(destination, rest, strlen(rest) + 1);
}

void FILE_stripExtension(char* name)
{
    if (!DEBUG_require(name, "filename != NULL", "FILE_stripExtension() NULL filename passed\n"))
        return;
    char* dot = strrchr(name, '.');
    // A dot in front of a slash belongs to a folder: "v1.2\readme" stays as it is, while "a.b.txt"
    // becomes "a.b".
    if (dot && !strpbrk(dot, "/\\"))
        *dot = 0;
}

void FILE_stripPath(const char* path, char* destination)
{
    if (!DEBUG_require(path, "filePath != NULL", "FILE_stripPath() NULL filePath passed\n") ||
        !DEBUG_require(destination, "dest != NULL", "FILE_stripPath() NULL dest passed\n"))
        return;
    const size_t length = strlen(path);
    const char* separator = lastSeparator(path, length);
    // A path that ends in a slash names a folder and leaves an empty text.
    const char* name = length && isSlash(path[length - 1]) ? path + length : separator ? separator + 1 : path;
    memmove(destination, name, strlen(name) + 1);
}

void FILE_stripFilename(const char* path, char* destination)
{
    if (!DEBUG_require(path, "filePath != NULL", "FILE_stripFilename() NULL filePath passed\n") ||
        !DEBUG_require(destination, "dest != NULL", "FILE_stripFilename() NULL dest passed\n"))
        return;
    size_t length = strlen(path);
    // One slash at the end does not count, so "a\b\" gives "a", just as "a\b" does.
    if (length && isSlash(path[length - 1]))
        --length;
    const char* separator = lastSeparator(path, length);
    // A colon stays with the folder and a slash does not: "c:x" gives "c:", and "a\x" gives "a".
    const std::string_view folder = separator ? std::string_view(path, separator - path + (*separator == ':')) : ".";
    memmove(destination, folder.data(), folder.size());
    destination[folder.size()] = 0;
}
