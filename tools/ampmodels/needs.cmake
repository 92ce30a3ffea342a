# It makes the tables of the amplifiers out of the stages and plays them at once: it has their engine, but not the
# tables that the program comes with. So it knows no room above the stages.
set(HIGHEST_ROOM "models")
find_package(Eigen3 REQUIRED NO_MODULE)
target_link_libraries(${TARGET} PRIVATE Eigen3::Eigen)
file(GLOB engine CONFIGURE_DEPENDS "${CMAKE_SOURCE_DIR}/src/amps/simulation/*.cpp")
list(FILTER engine EXCLUDE REGEX "/ampmodeldata.cpp$")
target_sources(${TARGET} PRIVATE ${engine} "${CMAKE_SOURCE_DIR}/src/amps/audiofilter.cpp"
               "${CMAKE_SOURCE_DIR}/src/amps/vexmoormodels.cpp")
target_include_directories(${TARGET} PRIVATE "${CMAKE_SOURCE_DIR}/tests") # for the guitar that they listen to
