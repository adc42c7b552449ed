#pragma once

#include <QPixmap>

// A user's photo in a circle, or the initials of the name where there is no photo.
QPixmap UserPicture(const QByteArray &photo, const QString &name, int size, double scale = 1);
