/// Reads a text source line by line, as a keyword and values.
#pragma once
#include <filesystem>
#include <sstream>
#include <string>

#include "tools/builder/report.h"
#include "tools/builder/source.h"

class LINE_READER
{
public:
    LINE_READER(const std::filesystem::path& file, char commentSign) : m_file(file), m_commentSign(commentSign)
    {
        std::string content;
        m_isFine = BUILD_readSource(file, content);
        if (content.starts_with("\xEF\xBB\xBF"))  // some editors begin a text so
            content.erase(0, 3);
        m_text.str(content);
    }

    /// The next line that says something; false at the end. `values` holds what follows the keyword.
    bool Next(std::string& keyword, std::istringstream& values)
    {
        for (std::string line; std::getline(m_text, line);) {
            ++m_number;
            values = std::istringstream(line.substr(0, line.find(m_commentSign)));
            if (values >> keyword)
                return true;
        }
        return false;
    }
    bool Fail(const char* what) { return Fail(GetPlace(), what); }
    bool Fail(const std::string& place, const char* what)
    {
        m_isFine = false;
        return BUILD_fail("%s%s", place.c_str(), what);
    }
    /// Of the line that was read last, as a message begins.
    std::string GetPlace() const { return m_file.string() + ", line " + std::to_string(m_number) + ": "; }
    bool IsFine() const { return m_isFine; }  ///< The file could be read and nothing was reported.

private:
    std::filesystem::path m_file;
    std::istringstream m_text;
    char m_commentSign;
    int m_number = 0;
    bool m_isFine;
};
