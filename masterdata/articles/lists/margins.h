#pragma once

// Lets the user choose a margin type and then set its amount or percentage for each price list.
void ShowMarginDefinitions();
// Asks, then prices all articles that follow their margin.
void AskToUpdatePricesByMargins();
