#pragma once

#include <QByteArray>
#include <QRandomGenerator>

// How often a reader is fed a mangled file: MERCALO_STEPS makes it a long run.
inline int ManglingRounds()
{
    return std::max(300, qEnvironmentVariableIntValue("MERCALO_STEPS"));
}

// The file with a few bytes changed, stretches lost or repeated, or markup thrown in.
inline QByteArray Mangled(QByteArray file, QRandomGenerator &random)
{
    static const QByteArrayList markup{"<",    "&",    "&#0;",  "&#x1F600;", "<![CDATA[", "]]>",       "<a>",
                                       "</a>", "<a/>", "<?x?>", "'",         " ",         "9999999999"};
    for (int change = random.bounded(1, 4); change > 0 && !file.isEmpty(); --change) {
        const qsizetype at = random.bounded(file.size());
        switch (random.bounded(4)) {
        case 0: file[at] = char(random.bounded(256)); break;
        case 1: file.remove(at, random.bounded(40)); break;
        case 2: file.insert(at, file.mid(at, random.bounded(400))); break;
        default: file.insert(at, markup[random.bounded(markup.size())]);
        }
    }
    return file;
}
