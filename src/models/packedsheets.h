#pragma once

#include <vector>

/** The text of a stage sheet, from the file "<typeName>.cir" of this folder. */
struct PackedSheet
{
    const char *typeName, *text;
};

/** All sheets, by name. */
const std::vector<PackedSheet>& packedSheets();
