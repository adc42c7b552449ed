#pragma once

#include "certification/keys.h"

// Passwords and tokens of outside services, as the database keeps them. Both raise EDatabaseError when this workstation
// has no key.

QString EncipherSecret(const QString &secret, PassPhrase purpose);
// Empty when it cannot be read: then it has to be typed again. One from older data, under a key of its own, is read as
// long as that key stands in the key file "senha-at-antiga" or "plataformas-antiga".
QString DecipherSecret(const QString &stored, PassPhrase purpose);
