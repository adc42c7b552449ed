#pragma once

#include <QString>

class QWidget;

// The further places to which a client has goods delivered (CLI_LOCAIS_ENTREGA).

struct TDeliveryPlacesOptions
{
    bool pick = false;  // the user may choose one
    bool allowEdit = true;
    bool showRoute = false;  // offers the way to a place on the map
    QWidget *owner = nullptr;
};

// Shows the places and answers the ID_CLI_LOCAIS_ENTREGA that was picked, 0 for none. The description is the client's
// name as PartyDescription gives it.
int EditDeliveryPlaces(int client, const QString &description, const TDeliveryPlacesOptions &options = {});
