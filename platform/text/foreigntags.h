#pragma once

#include <QString>

// A web page whose tags are written anew, as Qt's parser reads them, so that none can hide by the way it is spelt:
// names may hold quotes and entities, and values whole tags. Left out are style sheets, each rule of which would be
// tried on each part of the page, cells that claim to be thousands, and pictures that the page does not carry in
// itself.
QString WithPlainTags(const QString &html);
