/// A layout: the objects of one screen, read from a ".slf" file, and their common clock. Its controller (controller.h)
/// makes a screen of it.
///
///     [screen]
///     [object 1]
///     objectname = title
///     objecttype = TEXT_EX          ; or RECTANGLE, SHAPE, PIP, OBJECT
///     xposition  = 200
///     text       = 101
///     numkeyframes = 1
///     [object 1 KEYFRAME 1]         ; the object's track: what a key does not name stays as it was
///     framenum = 8
#pragma once
#include <memory>
#include <span>
#include <vector>

#include "interface/objects.h"

class UI_SCREEN_CONTROLLER;

enum UI_LAYFILE_FLAG : uint32_t {
    UI_LAYFILE_PAUSED = 0x1,     ///< The clock stands.
    UI_LAYFILE_FROZEN = 0x2,     ///< Nothing is updated or drawn.
    UI_LAYFILE_FINISHED = 0x20,  ///< The next update takes it off the screen.
};

class UI_LAYFILE
{
public:
    /// Pictures and fonts lie below the folder.
    UI_LAYFILE(const char* file, HASHNAME name, const char* folder);
    ~UI_LAYFILE();
    UI_LAYFILE(const UI_LAYFILE&) = delete;
    UI_LAYFILE& operator=(const UI_LAYFILE&) = delete;

    void Load(const char* file);  ///< Its objects, once. Their commands may name this layout.
    void Tick(float seconds);     ///< The clock and the controller, which may change screens.
    void Advance(float seconds);  ///< The clock alone.
    void UpdateObjects();         ///< Along their tracks; also draws them.
    void Restart();
    void HidePlatformButtons();  ///< Of the pad or of the keyboard, as the player has the other one.
    void ApplyKey(uint32_t objectFlags);  ///< An object has reached a key, which may pause or end the layout.

    UI_OBJECT* FindObject(HASHNAME name, bool warns = false) const;  ///< Null: there is none. Warns once of each.
    UI_OBJECT* FindObjectByName(const char* objectName) const { return FindObject(objectName); }
    int32_t FindObjectIndex(HASHNAME name) const;  ///< -1: there is none.
    /// FindObject for objects of a kind: Find<UI_TEXT>("title"_name).
    template<class OBJECT>
    OBJECT* Find(HASHNAME objectName) const
    {
        return dynamic_cast<OBJECT*>(FindObject(objectName, true));
    }
    std::span<const std::unique_ptr<UI_OBJECT>> GetObjects() const { return {m_objects, m_count}; }
    void ForEachObject(bool (*call)(UI_OBJECT& object));  ///< In their order, until it returns false.
    void RemoveLastObject();

    float GetFrames() const { return m_clock * 30; }
    const char* GetPath() const { return m_path; }
    void MakePath(const UI_DESCRIPTION& description, char* path) const;  ///< Of its picture or font, or none.

    const HASHNAME name;
    std::unique_ptr<UI_SCREEN_CONTROLLER> controller;
    int32_t kind = -1;  ///< Of its screen, for its controller.
    uint32_t flags = 0;
    float alpha = 1;  ///< Of all objects.

private:
    friend class UI_LAYFILE_READER;
    static constexpr uint32_t MAX_OBJECTS = 256;

    std::unique_ptr<UI_OBJECT> m_objects[MAX_OBJECTS];
    uint32_t m_count = 0;
    mutable std::vector<HASHNAME> m_missing;  ///< Of which the log knows.
    float m_clock = 0;
    char m_path[64];
    char m_folder[FILE_MAX_FILENAME];
};
