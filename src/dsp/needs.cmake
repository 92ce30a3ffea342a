# The unrolled steps of the transform need this level, and run faster still where the processor has wider vectors.
set_source_files_properties("${CMAKE_SOURCE_DIR}/src/dsp/fftsteps.cpp" PROPERTIES COMPILE_OPTIONS "-O3")
set_source_files_properties("${CMAKE_SOURCE_DIR}/src/dsp/fftsteps_avx2.cpp" PROPERTIES
    COMPILE_OPTIONS "-O3;-mavx2;-mfma;-ffp-contract=fast")
