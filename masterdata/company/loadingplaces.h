#pragma once

#include <functional>

// The places of the company from which goods leave: warehouses and branches.

// The place that documents of this workstation start with; 0 when there is none.
int GetDefaultLoadingPlace();
[[nodiscard]] bool SetDefaultLoadingPlace(int id);
// The same place, if it still exists, else 0.
int ExistingLoadingPlace(int id);

struct TLoadingPlacesOptions
{
    bool select = false;  // the user may pick one
    bool allowEdit = true;
    std::function<void(int placeId)> onRoute = {};  // offers a button that shows the way to a place
};
// Shows the places and answers the one that was picked, 0 for none.
int ShowLoadingPlaces(const TLoadingPlacesOptions &options = {});
