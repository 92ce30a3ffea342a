#pragma once

#include <juce_core/juce_core.h>

#include <libtcc.h>

/** The functions of the C compiler, which is no part of the program: it lies in the data folder, with the headers and
    the helpers that compiled programs need. */
struct TccLibrary
{
    juce::DynamicLibrary file;
    juce::File folder;

    decltype (&tcc_new) createState;
    decltype (&tcc_delete) deleteState;
    decltype (&tcc_set_error_func) setErrorFunction;
    decltype (&tcc_set_options) setOptions;
    decltype (&tcc_set_output_type) setOutputType;
    decltype (&tcc_add_include_path) addIncludePath;
    decltype (&tcc_add_sysinclude_path) addSystemIncludePath;
    decltype (&tcc_define_symbol) defineSymbol;
    decltype (&tcc_compile_string) compile;
    decltype (&tcc_add_file) addFile;
    decltype (&tcc_add_symbol) addSymbol;
    decltype (&tcc_relocate) relocate;
    decltype (&tcc_get_symbol) getSymbol;
};

/** Loads it at the first call. Null when it can't be loaded: the player is told once, and nobody tries again until the
    program starts anew. */
const TccLibrary* loadTccLibrary();
