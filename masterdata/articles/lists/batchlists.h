#pragma once

// What each batch type calls the properties of its batches.
void ShowBatchCaptions();
// The batches of active articles, to be taken out of use or back into it.
void ShowBatchStates();
