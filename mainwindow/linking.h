#pragma once

// Lets the earlier folders reach the later ones: fills Links() and announces what else they ask for.
void LinkSubsystems();
