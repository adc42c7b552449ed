#pragma once

// A bill that several people pay in equal parts.
struct TBillSplit
{
    int parts = 1;
    long double partValue = 0;
    bool roundedUp = false;  // the parts add up to more than the total
};

// The parts always cover the total. Fewer than one part are one.
TBillSplit TratarDivisaoContas(long double total, int parts, int decimals);
