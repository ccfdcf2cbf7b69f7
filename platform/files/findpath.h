/// The one place where names in the program's form (either slash, any letter case) meet the file system.
#pragma once
#include <string>
#include <string_view>

/// The real path of what the name means. For a file that is yet to be made: its folder's real path, and the name as
/// it is. Any thread may call.
std::string FILES_findPath(std::string_view name);
