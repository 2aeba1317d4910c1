#pragma once

#include "sequencer/staff/StaffSigns.h"

class QPrinter;

/// Prints the current song under the printer's document name: the pages and copies that the printer is set to. The user
/// is told when that fails. The engine holds the layout of the last sheet afterwards, so the staff window must show its
/// page anew.
void PrintStaff(QPrinter& printer, const StaffSettings& settings);
