/*
 * Holds the single table of links, built at first use.
 */
#include "frame/links.h"

TLinks &Links()
{
    static TLinks links;
    return links;
}
