#include "page-picture.h"

#include <zyvde-interface-names.h>
#include <zyvde-windows.h>

namespace zyv {

de::OwnedObject drawPage(sDEObject* document, sDEObject* page, int dotsPerInch, int side)
{
    constexpr int oversampling = 2;
    de::OwnedObject picture(DECreateObject(names::bitmap, nullptr, nullptr));
    DEPrintDocumentToBitmap request{document,    page,         nullptr,       side, side,
                                    dotsPerInch, oversampling, picture.get(), false};
    if (!page || DEProcessClassMessage(names::document_window, names::print_to_bitmap, &request) != 1) picture.reset();
    return picture;
}

} // namespace zyv
