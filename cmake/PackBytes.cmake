# Writes files into one C++ source: each of FILES becomes an array named as the file.
set(arrays "")
foreach(file IN LISTS FILES)
    get_filename_component(name "${file}" NAME_WE)
    file(READ "${file}" bytes HEX)
    string(REGEX REPLACE "(..)" "0x\\1," bytes "${bytes}")
    string(APPEND arrays
        "extern const unsigned char ${name}[] = {${bytes}};\nextern const unsigned ${name}Size = sizeof (${name});\n")
endforeach()
file(WRITE "${OUTPUT}" "${arrays}")
