#include "velomat/rigs/rigfile.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "base/debug/debug.h"
#include "base/ini/ini.h"
#include "base/strings/strings.h"

namespace {
constexpr size_t MAX_ELEMENTS = 256;  ///< Of each kind. Only a damaged file has more.

/// One file at a time: its callbacks carry no data.
struct READER {
    CRig* rig;
    HASHNAME section;
    size_t line;
    int32_t boneCount;  ///< As the part's section announces it.
    bool isTooLong;
};
READER s_reader;

bool isWorld(const INIFILE_LINE_DATA& line)
{
    return strstr(line.GetString(0), "World") != nullptr;
}

void get(const INIFILE_LINE_DATA& line, float& value)
{
    value = line.GetFloat(0);
}
void get(const INIFILE_LINE_DATA& line, bool& value)
{
    value = line.GetInt(0) != 0;
}
void get(const INIFILE_LINE_DATA& line, CVector3& value)
{
    value = {line.GetFloat(0), line.GetFloat(1), line.GetFloat(2)};
}
void get(const INIFILE_LINE_DATA& line, CRigJointDesc::END& end)
{
    end = {line.GetString(0), isWorld(line) ? CRigJointDesc::WORLD : CRigJointDesc::MISSING};
}
void get(const INIFILE_LINE_DATA& line, PrimitiveKind& shape)
{
    const HASHNAME name = line.GetString(0);
    shape = name == "box"_name       ? PrimitiveKind::Box
            : name == "sphere"_name  ? PrimitiveKind::Sphere
            : name == "capsule"_name ? PrimitiveKind::Capsule
                                     : PrimitiveKind::Segment;
}

/// What the lines of a section set, in their order.
template<class DESC>
using LINE_READER = void (*)(DESC& desc, const INIFILE_LINE_DATA& line);

template<auto FIELD, class DESC>
void set(DESC& desc, const INIFILE_LINE_DATA& line)
{
    get(line, desc.*FIELD);
}

template<class DESC>
void skip(DESC&, const INIFILE_LINE_DATA&)
{
}

void readName(CRigElementDesc& element, const INIFILE_LINE_DATA& line)
{
    element.name = line.GetString(0);
    STRING_copyBounded(element.label, line.GetString(0), sizeof element.label);
}

void readParent(CRigElementDesc& element, const INIFILE_LINE_DATA& line)
{
    element.parent = line.GetString(0);
    element.isParentWorld = isWorld(line);
}

constexpr LINE_READER<CRigElementDesc> ELEMENT_LINES[] = {
    readName,
    set<&CRigElementDesc::isActive>,
    readParent,
    set<&CRigElementDesc::offset>,
    set<&CRigElementDesc::parentAttachment>,
};

void readBoneCount(CRigPartDesc&, const INIFILE_LINE_DATA& line)
{
    s_reader.boneCount = line.GetInt(0);
}

void readBone(CRigPartDesc& part, const INIFILE_LINE_DATA& line)
{
    if (part.boneCount < std::min<int32_t>(s_reader.boneCount, std::size(part.bones)))
        part.bones[part.boneCount++].index = line.GetInt(0);
}

void readBonePosition(CRigPartDesc& part, const INIFILE_LINE_DATA& line)
{
    get(line, part.bones[0].position);
}

template<int ROW>
void readBoneRotation(CRigPartDesc& part, const INIFILE_LINE_DATA& line)
{
    get(line, part.bones[0].rotation.row[ROW]);
}

template<int NUMBER>
void readOrientationBone(CRigPartDesc& part, const INIFILE_LINE_DATA& line)
{
    part.orientationBones[NUMBER] = line.GetInt(0);
}

/// After these each line has one more bone.
constexpr LINE_READER<CRigPartDesc> PART_LINES[] = {
    set<&CRigPartDesc::ownAttachment>,
    set<&CRigPartDesc::shape>,
    set<&CRigPartDesc::size>,
    set<&CRigPartDesc::density>,
    skip,
    set<&CRigPartDesc::contactCoefficient>,
    readBoneCount,
    readBone,
    readBonePosition,
    readBoneRotation<0>,
    readBoneRotation<1>,
    readBoneRotation<2>,
    readOrientationBone<0>,
    readOrientationBone<1>,
    readOrientationBone<2>,
    set<&CRigPartDesc::orientationSign>,
};

constexpr LINE_READER<CRigHingeDesc> HINGE_LINES[] = {
    set<&CRigHingeDesc::a>,     set<&CRigHingeDesc::b>,     set<&CRigHingeDesc::axis>,     skip, skip,
    set<&CRigHingeDesc::upper>, set<&CRigHingeDesc::lower>, set<&CRigHingeDesc::softness>,
};

constexpr LINE_READER<CRigUniversalDesc> UNIVERSAL_LINES[] = {
    set<&CRigUniversalDesc::a>,
    set<&CRigUniversalDesc::b>,
    set<&CRigUniversalDesc::a1>,
    set<&CRigUniversalDesc::a2>,
    set<&CRigUniversalDesc::b1>,
    set<&CRigUniversalDesc::b2>,
    set<&CRigUniversalDesc::swingPositive1>,
    set<&CRigUniversalDesc::swingNegative1>,
    set<&CRigUniversalDesc::swingPositive2>,
    set<&CRigUniversalDesc::swingNegative2>,
    set<&CRigUniversalDesc::twist1>,
    set<&CRigUniversalDesc::twist2>,
    set<&CRigUniversalDesc::softness>,
};

/// A new record for a section of this kind.
template<class DESC>
void begin(std::vector<DESC>& descs)
{
    s_reader.isTooLong = !DEBUG_require(descs.size() < MAX_ELEMENTS, "descs.size() < MAX_ELEMENTS",
                                        "Too many sections of a kind in a rig file, the rest is ignored\n");
    if (!s_reader.isTooLong)
        descs.emplace_back();
}

void onSection(INIFILE_LINE_DATA* line)
{
    if (s_reader.isTooLong)
        return;
    s_reader.section = line->GetKeyword();
    s_reader.line = 0;
    s_reader.boneCount = 0;
    if (s_reader.section == "body"_name)
        begin(s_reader.rig->parts);
    else if (s_reader.section == "hinge"_name)
        begin(s_reader.rig->hingeDescs);
    else if (s_reader.section == "universal"_name)
        begin(s_reader.rig->universalDescs);
}

template<class DESC>
void read(std::vector<DESC>& descs, std::span<const LINE_READER<DESC>> lines, LINE_READER<DESC> further,
          const INIFILE_LINE_DATA& line)
{
    const size_t number = s_reader.line++, head = std::size(ELEMENT_LINES);
    if (number < head)
        ELEMENT_LINES[number](descs.back(), line);
    else
        (number - head < lines.size() ? lines[number - head] : further)(descs.back(), line);
}

void onLine(INIFILE_LINE_DATA* line)
{
    if (s_reader.isTooLong)
        return;
    CRig& rig = *s_reader.rig;
    if (s_reader.section == "main"_name && s_reader.line++ == 0)
        get(*line, rig.gravity);
    else if (s_reader.section == "body"_name)
        read<CRigPartDesc>(rig.parts, PART_LINES, readBone, *line);
    else if (s_reader.section == "hinge"_name)
        read<CRigHingeDesc>(rig.hingeDescs, HINGE_LINES, skip, *line);
    else if (s_reader.section == "universal"_name)
        read<CRigUniversalDesc>(rig.universalDescs, UNIVERSAL_LINES, skip, *line);
}
}  // namespace

void RIGFILE_read(const char* fileName, CRig* rig)
{
    s_reader = {.rig = rig};
    INIFILE(fileName).Process(onSection, onLine);
}
