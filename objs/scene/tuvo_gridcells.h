// What the parts of the object grid share.
#pragma once

#include "objs/scene/tuvo_objectgrid.h"

inline constexpr uint32_t kMostCells = 1 << 22;

extern uint32_t grid_cell_changes; // that scripts made in all grids

void grid_list(ObjectGrid *grid, ObjectCell *cell, uint32_t uid);
void grid_show_cell(ObjectGrid *grid, ObjectCell *cell, bool in_view);
void grid_forget_cells(ObjectGrid *grid);
bool grid_finds_uid(std::string_view file, uint32_t uid); // of something that the file makes
bool grid_carries_viewer(const Object &object);           // of any grid, somewhere below it
