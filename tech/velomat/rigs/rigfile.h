/// Reads a rig's descriptions. Within a section each line is known by its place; its first item is a label for people:
///
///     [body]
///     name = Chest
///     active = 1
///     parent = World
///     ...
#pragma once
#include "velomat/rigs/rig.h"

void RIGFILE_read(const char* fileName, CRig* rig);
