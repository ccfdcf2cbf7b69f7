/// A level from the text that describes its rooms. They touch each other; doors lead through the walls between them.
///
///     let    FRONT  12                         ; a number with a name: "FRONT" or "FRONT+2" then stands for it
///     wall   0.25                              ; how thick a wall is on each side of the line where rooms touch
///     cell   yard   -9 0 0      9 FRONT 6      ; low corner, high corner: z points up, y north
///     walls  brick  1.4 3.5                    ; sides as in mesh.h; walls may end at a height
///     bottom stones 2
///     cell   hall   -6 FRONT 0  6 FRONT+10 4
///     walls  plaster
///     block  bench  -5 FRONT+1 0  -4 FRONT+3 0.5 ; belongs to the cell above it, as everything that scenes can have
///     walls  planks
///     piece  lamp1 lamp  0 FRONT+5 0   90      ; furniture: its name, its model, where it stands and how it is turned
///     door   gate   yard hall   0 2.4 2.8 leaf ; through the middle of their wall at x (or y) = 0; width and height;
///                                                ; the model of its door, or of two, if it can be shut
///
/// A side of the material "barrier" holds people without being seen, as at the water's edge.
/// Scenes: see scene.h. One room gives its model, octree, collision mesh and record, so they always agree.
#pragma once
#include <filesystem>
#include <vector>

#include "tools/builder/archive.h"
#include "tools/builder/levellines.h"

/// The files of the level's folder, "cells/yard.vqd" and so on.
bool BUILD_level(const std::filesystem::path& source, std::vector<BUILD_FILE>& files);

/// The first step: its rooms and blocks. False, when something is wrong with them or with the texts beside them.
bool BUILD_readLevel(const std::filesystem::path& source, LEVEL_LINES& level);

/// Before their light: from then on all sides of a room share their corners. Where one's corner lay on the edge of the
/// next, the sky shone through now and then. What people walk on has no need of it.
void BUILD_closeRooms(LEVEL_LINES& level);
