#pragma once

enum class TTemplateKind { Labels, Cards, Document, PvcCards, Ticket };
