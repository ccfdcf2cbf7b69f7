/// The text of rig files, from the few values that a test is about.
#pragma once
#include <string>

// One body section. The defaults describe a valid unit box on bone 0, so a test sets only what it
// is about. Designated initialisers must keep the order of these members, which is why "active"
// comes last when it is given.
struct BODY_TEXT {
    std::string name, parent = "World", offset = "0 0 0", parentAttachment = "0 0 0", ownAttachment = "0 0 0";
    std::string shape = "BOX", size = "1 1 1", density = "1", boneCount = "1", bone = "0", bonePosition = "0 0 0";
    // A -1 in front is accepted, unlike the -7 further back that the loader refuses.
    std::string orientationBones = "-1 0 0", otherBones;
    std::string active = "1";

    std::string text() const
    {
        std::string lines = "[body]\nname " + name + "\nactive " + active + "\nparent " + parent + "\noffset " +
                            offset + "\nat " + parentAttachment + "\nown " + ownAttachment + "\nshape " + shape +
                            "\nsize " + size + "\ndensity " + density + "\nspare 0\nfriction 0.5\nbones " + boneCount +
                            "\nbone " + bone + "\nplace " + bonePosition + "\nx 1 0 0\ny 0 1 0\nz 0 0 1\n";
        // The count in "bones" is not derived from otherBones, so a test can let the two disagree.
        // The first bone's own line stands above; the others follow here.
        return lines + items("by", orientationBones) + "sign 1\n" + items("bone", otherBones);
    }
    /// One line for each item.
    static std::string items(const std::string& label, const std::string& values)
    {
        std::string lines;
        // "0 2 9 9" becomes four lines and an empty string none. At the last item "end" is the
        // length of the text, so the next start lies beyond it and the loop stops.
        for (size_t start = 0, end; start < values.size(); start = end + 1) {
            end = std::min(values.find(' ', start), values.size());
            lines += label + " " + values.substr(start, end - start) + "\n";
        }
        return lines;
    }
};

// The lines that both kinds of joint begin with. The result is no whole section; the callers add
// the axes and limits.
inline std::string constraintHead(const std::string& kind, const std::string& name, const std::string& parent,
                                  const std::string& attachment, const std::string& a, const std::string& b)
{
    return "[" + kind + "]\nname " + name + "\nactive 1\nparent " + parent + "\noffset 0 0 0\nat " + attachment +
           "\na " + a + "\nb " + b + "\n";
}

inline std::string hingeText(const std::string& name, const std::string& parent, const std::string& attachment,
                             const std::string& a, const std::string& b)
{
    return constraintHead("HINGE", name, parent, attachment, a, b) +
           "axis 0 1 0\nfree 0 0 0\nfree 0 0 0\nupper 90\nlower 0\nsoft 0\n";
}

inline std::string universalText(const std::string& name, const std::string& parent, const std::string& attachment,
                                 const std::string& a, const std::string& b)
{
    // The labels "a" and "b" come again here with axes, after the head has used them for the names
    // of the bodies, so the order of the lines matters.
    return constraintHead("Universal", name, parent, attachment, a, b) +
           "a 1 0 0\na 0 1 0\nb 1 0 0\nb 0 1 0\nswing 30\nswing -30\nswing 40\nswing -40\ntwist 20\ntwist -20\nsoft "
           "1\n";
}
