#pragma once

class circuitTypeRegistry;

// The pedals, each in the file of its name. src/engine/core/registration.cpp calls them in the order of its list.

void registerCapoDropTuneWhammySESPCircuits (circuitTypeRegistry&);
void registerSpringReverbSESPCircuit (circuitTypeRegistry&);
void registerBbdDelaySESPCircuit (circuitTypeRegistry&);
void registerFeedbackGenCircuit (circuitTypeRegistry&);
void registerAcousticSimulatorCircuit (circuitTypeRegistry&);
