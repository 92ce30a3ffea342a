#pragma once

class circuitTypeRegistry;

// The amplifiers that are simulated as a whole, each family in the file of its name.

void registerVexmoorAmpModels (circuitTypeRegistry&);
void registerGK400RBCircuit (circuitTypeRegistry&);
void registerJC120HCircuit (circuitTypeRegistry&);
void registerJC120ChorusCircuit (circuitTypeRegistry&);
