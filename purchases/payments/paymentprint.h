#pragma once

// Shows a stored payment in the preview, from which it is printed, exported or sent to the supplier.
void PreviewPayment(int code);
