#pragma once

class TGrlEdicao;

// Each list window has print templates of its own, bound to it by its title: maps and labels over its rows.
void DesignListTemplates(const TGrlEdicao &list);
void PrintListTemplate(TGrlEdicao &list);
