#pragma once

#include <QString>

// How the maker of the program is reached, and where its web services are: the file Contactos.dat of the installation.
// What the file lacks is empty.
struct TContactos
{
    QString morada;
    QString codPost;
    QString telef;
    QString fax;
    QString eMail;
    QString web;
    QString webNova;       // the maker's web portal
    QString webNovadados;  // host to which the catalogue is sent
    QString webNovacmd;    // page that takes the catalogue over; the name of the sent file follows
    QString webUPDcmd;
};

TContactos ReadContactData();
