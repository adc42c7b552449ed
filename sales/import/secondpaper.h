#pragma once

#include "sales/import/sourcedoc.h"
#include "sales/sale.h"

#include <set>

// Businesses write two papers for the same goods, a guide and an invoice. Where one copies the other, the goods leave
// the stock once. Nothing is taken from the first paper, which stays as open as it was.
class TSecondPaper
{
public:
    TSecondPaper(const TSale &copy, const std::vector<TSourceDoc> &originals);

    // A cancelled invoice has given back what it was made of, to be invoiced again. False when the user would rather
    // import that.
    bool ConfirmReopened(TAsk &ask) const;
    // One question for all originals, where there is any doubt whether their goods have left. False when the user goes
    // back.
    bool ConfirmGoods(TAsk &ask);
    // Whether the goods have left with the original, or with the guide that it was made of.
    bool HasLeftWith(const TSourceDoc &original) const { return m_sameGoods && m_doubtful.contains(original.doc.code); }

private:
    bool MayRepeat(const TClientDoc &first) const;
    bool DeliversAnew(const TClientDoc &guide) const;
    bool RepeatsAsARule(const TClientDoc &first) const;

    const TSale &m_copy;
    QStringList m_reopened;
    std::vector<TClientDoc> m_firsts;  // papers with which the same goods may have left
    std::set<int> m_doubtful;          // the originals that lead to these
    bool m_sameGoods = false;
};
