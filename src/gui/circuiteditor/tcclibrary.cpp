/*
 * Opens the compiler's shared library from the data folder and fills a TccLibrary with the
 * addresses of its functions. It is all or nothing: one missing file or function makes
 * loadTccLibrary return null.
 */
#include "gui/circuiteditor/tcclibrary.h"

#include "common/userdoor.h"
#include "storage/sharedfolder.h"

namespace
{
template <typename... Functions>
bool findFunctions (juce::DynamicLibrary& file, std::pair<const char*, Functions&>... wanted)
{
    // The fold stops at the first name that isn't found; the pointers after it stay unset, so
    // open() must drop the library then.
    return (((wanted.second = reinterpret_cast<Functions> (file.getFunction (wanted.first))) != nullptr) && ...);
}

template <typename Function>
std::pair<const char*, Function&> as (const char* name, Function& address)
{
    // Pairs a name with a reference to the member, whose type then serves for the cast in
    // findFunctions.
    return { name, address };
}

std::unique_ptr<TccLibrary> open()
{
    auto library = std::make_unique<TccLibrary>();
    auto& l = *library;
    l.folder = getSharedFile ("tcc");
    if (l.folder != juce::File() && l.file.open (l.folder.getChildFile ("libtcc.so").getFullPathName()) &&
        findFunctions (l.file, as ("tcc_new", l.createState), as ("tcc_delete", l.deleteState),
                       as ("tcc_set_error_func", l.setErrorFunction), as ("tcc_set_options", l.setOptions),
                       as ("tcc_set_output_type", l.setOutputType), as ("tcc_add_include_path", l.addIncludePath),
                       as ("tcc_add_sysinclude_path", l.addSystemIncludePath), as ("tcc_define_symbol", l.defineSymbol),
                       as ("tcc_compile_string", l.compile), as ("tcc_add_file", l.addFile),
                       as ("tcc_add_symbol", l.addSymbol), as ("tcc_relocate", l.relocate),
                       as ("tcc_get_symbol", l.getSymbol)))
        return library;

    notifyUserLater ("Corvane", "Fatal error! Could not load 3rd party library TCC. File not found.");
    return nullptr;
}
} // namespace

const TccLibrary* loadTccLibrary()
{
    // Initialised once even when several threads come together; a null result is kept as well.
    static const auto library = open();
    return library.get();
}
