// The sheet as it will be printed, with the choices that decide on it.
#pragma once

#include "zyvde.h"

class QWidget;

namespace deqt {

class PrinterInterface;

// Returns when the user has printed or cancelled.
DE_EXPORT void runPrintPreview(PrinterInterface& printer, QWidget* parent);

} // namespace deqt
