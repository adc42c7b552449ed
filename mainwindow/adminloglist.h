#pragma once

// The administrative log, newest first. Supervisors may delete what is older than a year.
void ShowAdminLog();
