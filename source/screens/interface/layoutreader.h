/// Reads layout files. A section describes an object, or a key of the one before it; it goes on from what the section
/// before it said of place, size, colour and names.
#pragma once
#include "base/debug/reading.h"
#include "base/ini/ini.h"
#include "interface/layout.h"

class UI_LAYFILE_READER : public INIFILE_READER
{
public:
    UI_LAYFILE_READER(UI_LAYFILE& layout, const char* file);  ///< Reads the whole file.
    void OnSection(INIFILE_LINE_DATA* line) override;
    void OnLine(INIFILE_LINE_DATA* line) override;

private:
    void ReadObjectSection(INIFILE_LINE_DATA* line);
    void Begin(const char* type);
    void BeginRestatement();
    void FinishObject();
    void Build();
    void BuildPart();
    void Rebuild();
    void AddKey();
    void ReadOutcome(INIFILE_LINE_DATA* line);
    template<class OBJECT>
    void Add();

    void Warn(const char* fault) const;  ///< Of the section that is being finished.

    UI_LAYFILE& m_layout;
    DEBUG_PLACE m_place;  ///< Of that section.
    UI_OBJECT* m_last = nullptr;  ///< Which takes the keys that follow.
    int32_t m_keysLeft = 0;       ///< That it has room for.
    UI_DESCRIPTION m_description, m_whole;
    char m_restatedType[sizeof(UI_DESCRIPTION::type)] = "";
    bool m_isObjectSection = false, m_isPending = false;
};
