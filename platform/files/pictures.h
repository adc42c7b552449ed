#pragma once

#include <QImage>

// Reads a picture of any usual format by its content, whatever its name says, upright as the camera was held. A null
// image means that the bytes are no picture.
QImage ReadPicture(const QByteArray &data);
QImage ReadPictureFile(const QString &fileName);
// "jpg", "png", ... by the content; empty when the bytes are no picture.
QString PictureSuffix(const QByteArray &data);
// In the format of that name ("JPG", "PNG"). No larger than maxSide pixels a side, when it is given.
QByteArray WritePicture(const QImage &picture, const char *format, int maxSide = 0);
