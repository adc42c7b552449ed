#pragma once

#include <QImage>

class QWidget;

// A picture from a file that the user chooses, or from the scanner. A null image when he gives up; what is no picture,
// and a scanner that does not answer, he is told.
enum class PictureSource { File, Scanner };
QImage AcquireImage(PictureSource source, QWidget *owner);

// For a file chooser: the kinds of picture that the program reads.
QString PictureFilter();
