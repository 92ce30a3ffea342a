# Writes all stage sheets below FOLDER into one C++ source, by the names of their files.
file(GLOB_RECURSE sheets "${FOLDER}/*.cir")
list(SORT sheets)

set(rows "")
foreach(sheet IN LISTS sheets)
    get_filename_component(name "${sheet}" NAME_WE)
    file(READ "${sheet}" text)
    string(APPEND rows "    { \"${name}\", R\"sheet(${text})sheet\" },\n")
endforeach()

file(WRITE "${OUTPUT}"
"#include \"models/packedsheets.h\"

const std::vector<PackedSheet>& packedSheets()
{
    static const std::vector<PackedSheet> sheets {
${rows}    };
    return sheets;
}
")
