/*
 * Fills a rig's descriptions from an ini file in which the place of a line within its section
 * decides what it sets; the keys of the lines are not looked at. OnSection starts a new record for
 * a body, hinge or universal, and OnLine passes the lines that follow to Read, which picks a
 * function for each from the tables: first the lines that all elements share, then those of the
 * kind. Sizes, bone numbers and names are taken as they come, and the placement judges them later.
 */
#include "velomat/rigs/rigfile.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "base/debug/debug.h"
#include "base/ini/ini.h"
#include "base/strings/strings.h"

namespace {
constexpr size_t MAX_ELEMENTS = 256;  ///< Of each kind. Only a damaged file has more.

bool isWorld(const INIFILE_LINE_DATA& line)
{
    // Finding the word anywhere in the text is enough, and case matters, so no part should have
    // World in its name.
    return strstr(line.GetString(0), "World") != nullptr;
}

void get(const INIFILE_LINE_DATA& line, float& value)
{
    value = line.GetFloat(0);
}
void get(const INIFILE_LINE_DATA& line, int32_t& value)
{
    value = line.GetInt(0);
}
void get(const INIFILE_LINE_DATA& line, bool& value)
{
    value = line.GetInt(0) != 0;
}
void get(const INIFILE_LINE_DATA& line, CVector3& value)
{
    // With fewer than three numbers the field keeps what it had, which in a new record is zero.
    if (line.HasValues(3))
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

// FIELD is a pointer to a member, and the member's type chooses the `get` to call. DESC comes from
// the table, so a member of a base, such as `a` of a hinge, works too.
template<auto FIELD, class DESC>
void set(DESC& desc, const INIFILE_LINE_DATA& line)
{
    get(line, desc.*FIELD);
}

// Takes up the place of a line that sets nothing, so that the lines after it keep theirs.
template<class DESC>
void skip(DESC&, const INIFILE_LINE_DATA&)
{
}

void readName(CRigElementDesc& element, const INIFILE_LINE_DATA& line)
{
    element.name = line.GetString(0);
    // Only the label is limited to its 32 bytes; elements are found by `name`, which is made from
    // the whole string.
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


void readBone(CRigPartDesc& part, const INIFILE_LINE_DATA& line)
{
    // Stops at the number of bones the file announced and at the five there is room for: of 8
    // announced, the first 5 count. The line with that number must therefore come before the first
    // bone.
    if (part.boneCount < std::min<int32_t>(part.listedBones, std::size(part.bones)))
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
    set<&CRigPartDesc::listedBones>,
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

class READER : public INIFILE_READER
{
public:
    explicit READER(CRig& rig) : m_rig(rig) {}
    void OnSection(INIFILE_LINE_DATA* line) override;
    void OnLine(INIFILE_LINE_DATA* line) override;

private:
    template<class DESC>
    void Begin(std::vector<DESC>& descs);
    template<class DESC>
    void Read(std::vector<DESC>& descs, std::span<const LINE_READER<DESC>> lines, LINE_READER<DESC> further,
              const INIFILE_LINE_DATA& line);

    CRig& m_rig;
    HASHNAME m_section;
    size_t m_line = 0;
    // Once set it stays set for the rest of the file, and sections of the other kinds are passed
    // over too.
    bool m_isTooLong = false;
};

/// A new record for a section of this kind.
template<class DESC>
void READER::Begin(std::vector<DESC>& descs)
{
    // A section without a record must not have its lines read, as Read writes to descs.back() and
    // would overwrite the record before.
    m_isTooLong = !DEBUG_expect(descs.size() < MAX_ELEMENTS, "descs.size() < MAX_ELEMENTS",
                                 "Too many sections of a kind in a rig file, the rest is ignored\n");
    if (!m_isTooLong)
        descs.emplace_back();
}

void READER::OnSection(INIFILE_LINE_DATA* line)
{
    if (m_isTooLong)
        return;
    m_section = line->GetKeyword();
    m_line = 0;
    if (m_section == "body"_name)
        Begin(m_rig.parts);
    else if (m_section == "hinge"_name)
        Begin(m_rig.hingeDescs);
    else if (m_section == "universal"_name)
        Begin(m_rig.universalDescs);
}

template<class DESC>
void READER::Read(std::vector<DESC>& descs, std::span<const LINE_READER<DESC>> lines, LINE_READER<DESC> further,
                  const INIFILE_LINE_DATA& line)
{
    const size_t number = m_line++, head = std::size(ELEMENT_LINES);
    if (!line.HasValues(1))
        return;
    if (number < head)
        ELEMENT_LINES[number](descs.back(), line);
    else
        (number - head < lines.size() ? lines[number - head] : further)(descs.back(), line);
}

void READER::OnLine(INIFILE_LINE_DATA* line)
{
    if (m_isTooLong)
        return;
    // The count goes up here for the main section only, because && stops early for the others,
    // whose lines Read counts.
    if (m_section == "main"_name && m_line++ == 0)
        get(*line, m_rig.gravity);
    else if (m_section == "body"_name)
        Read<CRigPartDesc>(m_rig.parts, PART_LINES, readBone, *line);
    else if (m_section == "hinge"_name)
        Read<CRigHingeDesc>(m_rig.hingeDescs, HINGE_LINES, skip, *line);
    else if (m_section == "universal"_name)
        Read<CRigUniversalDesc>(m_rig.universalDescs, UNIVERSAL_LINES, skip, *line);
}
}  // namespace

// Adds to what the rig already holds, which is why Load calls Free first.
void RIGFILE_read(const char* fileName, CRig* rig)
{
    READER reader(*rig);
    INIFILE(fileName).Process(reader);
}
