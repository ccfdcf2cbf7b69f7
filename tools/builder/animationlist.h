/// The animations of the game: which clip (clips.h) each line of the program's list shows.
///
///     bones  global/person.bones
///     clips  people.clips
///     class  global
///     173    WALK  walk  LOOP            ; its number, its label, the clip, and what the program shall know of it
///     35-37  IDLE  stand LOOP            ; several lines of one clip: IDLE_35, IDLE_36 and IDLE_37
///     class  animals                     ; a class that no level loads needs no clips
///     425-438 ANIMAL -
#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "tools/builder/archive.h"

/// The list as "anim_db.ini", and a file for each clip that it names.
bool BUILD_animationList(const std::filesystem::path& source, std::vector<BUILD_FILE>& files);

/// The labels of such a list, in lower case. True: of an animal, whose bones are not those that the list begins with.
std::map<std::string, bool> BUILD_readLabels(const std::filesystem::path& source);
