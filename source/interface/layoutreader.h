/// Reads layout files. A section describes an object, or a key of the one before it; it goes on from what the section
/// before it said of place, size, colour and names.
#pragma once
#include "base/ini/ini.h"
#include "interface/layout.h"

class UI_LAYFILE_READER
{
public:
    UI_LAYFILE_READER(UI_LAYFILE& layout, const char* file) : m_layout(layout), m_file(file) {}
    void Read();

private:
    void ReadSection(INIFILE_LINE_DATA* line);
    void ReadObjectSection(INIFILE_LINE_DATA* line);
    void ReadLine(INIFILE_LINE_DATA* line);
    void Begin(const char* type);
    void BeginRestatement();
    void FinishPending();
    void Build();
    void BuildPart();
    void Rebuild();
    void AddKey();
    template<class OBJECT>
    void Add();
    void Warn(const char* what) const;

    UI_LAYFILE& m_layout;
    const char* m_file;
    UI_OBJECT* m_last = nullptr;  ///< Which takes the keys that follow.
    UI_DESCRIPTION m_description, m_whole;
    char m_restatedType[sizeof(UI_DESCRIPTION::type)] = "";
    bool m_isObjectSection = false, m_isPending = false;
};
