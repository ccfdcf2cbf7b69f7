/// What a level's text says, before anything is made of it: see level.h.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "tools/builder/lines.h"
#include "tools/builder/rooms.h"
#include "tools/builder/scenelines.h"

struct LEVEL_SIDE {
    const BOX_SIDE* side;
    BOX_MATERIAL material;
    float height = 1000;  ///< A wall's, if it does not reach the top.
};
struct LEVEL_PIECE {
    std::string name, model;
    VEC3 position;
    float degrees;
    std::string place = {};  ///< In the text, for messages.
};
struct LEVEL_CELL {
    std::string name;
    MODEL_BOX box;
    std::vector<LEVEL_SIDE> sides;
    std::vector<LEVEL_PIECE> pieces;
    size_t firstObject;  ///< The room itself; what is in it follows.
};
struct LEVEL_DOOR {
    static constexpr float REACH = 0.25f;  ///< Who walks through is in the door that long before he leaves his room.

    std::string name;
    size_t cells[2];
    MODEL_BOX opening;  ///< From one room to the other, through both halves of the wall.
    VEC3 direction;     ///< Of the way through: along x or y.
    std::vector<std::string> leaves;  ///< Models of its doors: none, one or two.
    std::string place = {};           ///< In the text, for messages.
    bool slides = false;              ///< Along its wall, as a text beside the rooms says.
};

class LEVEL_LINES
{
public:
    explicit LEVEL_LINES(const std::filesystem::path& source) : scene(source), m_in(source, ';') {}
    bool Read();
    bool IsInside(const VEC3& place) const;  ///< One of the cells.

    SCENE_LINES scene;
    std::vector<LEVEL_CELL> cells;
    std::vector<LEVEL_DOOR> doors;
    float wall = 0.25f;

private:
    const char* ReadLine(const std::string& keyword, std::istringstream& values);
    const char* ReadNumber(std::istringstream& values);
    const char* ReadCell(std::istringstream& values);
    const char* ReadSide(const std::string& keyword, std::istringstream& values);
    const char* ReadDoor(std::istringstream& values);
    bool FindCell(const std::string& name, size_t& number) const;
    void ReplaceNames(std::istringstream& values) const;
    void AdviseOnStrays() const;

    LINE_READER m_in;
    std::map<std::string, float> m_numbers;
    bool m_isInCell = false;  ///< Sides are those of the last cell, not of a block in it.
};
