#pragma once

// A mode that was put out of use stays on its documents, but is not proposed for their payments.
bool IsPaymentModeInUse(int mode);
