#pragma once

#include <vector>

/** The text of a stage sheet, from the file "<typeName>.cir" of this folder. */
struct packedSheet
{
    const char *typeName, *text;
};

/** All sheets, by name. */
const std::vector<packedSheet>& packedSheets();
