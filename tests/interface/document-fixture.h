// A new document for each test, with all that workbench.h can do to it.
#pragma once

#include "workbench.h"

#include <gtest/gtest.h>

class DocumentTest : public testing::Test, public Workbench {
  protected:
    // The pointer only has whole pixels, so that a clicked place is a little off.
    static testing::AssertionResult isNear(const de::Vec& found, const de::Vec& wanted, double tolerance = 0.15)
    {
        if (length(found - wanted) <= tolerance) return testing::AssertionSuccess();
        return testing::AssertionFailure() << "found (" << found.x << ", " << found.y << ", " << found.z << ")";
    }
    static testing::AssertionResult isAt(sDEObject* point, const de::Vec& wanted, double tolerance = 0.15)
    {
        return isNear(placeOf(point), wanted, tolerance);
    }
};
