#pragma once

#include <QString>

class QWidget;

// Saves what the widget looks like as <name>.png in the picture folder. A scale of 2 draws it as a 4K screen would.
void SavePicture(QWidget *widget, const QString &name, double scale = 1);
