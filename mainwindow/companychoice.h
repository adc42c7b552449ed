#pragma once

// For users who work for every company. Takes the only company, or asks for one; false when none was chosen.
bool ChooseCompany();
// Asks even when a company is current. True when another one was chosen.
bool ChangeToOtherCompany();
// There is another, and the user is a supervisor or works for every company.
bool MayChangeCompany();
