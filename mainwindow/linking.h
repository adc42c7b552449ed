#pragma once

// Fills Links(), by which the earlier folders reach the later ones.
void LinkSubsystems();
