#pragma once

class QWidget;

// The company's subscriptions, which are written in the sales form.
void EvAvencas(QWidget *owner);
// Those that are due, and the run that invoices them.
void EvAvencasProces(QWidget *owner);
