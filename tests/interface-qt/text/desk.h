// Somebody at the real program, and a figure to write about: two points and their distance.
#pragma once

#include "support/window-user.h"
#include "zyvde-views.h"

class Desk : public WindowUser {
  protected:
    QRect rectOf(sDEObject* view) { return boxOf(view).toRect(); }

    // The points are called A and B. Answers the label of the distance.
    sDEObject* buildDistance()
    {
        const QPoint middle = rectOf(activeView()).center();
        const QPoint ends[] = {middle + QPoint(40, 130), middle + QPoint(190, 70)};
        useTool(L"segment_by_two_points3");
        for (int i = 0; i < 2; ++i) {
            click(ends[i]);
            type(i ? "B" : "A");
        }
        useTool(L"distance_between_two_objects3");
        for (const QPoint end : ends) click(end);
        useTool(L"arrow_tool");
        return de::getFirstContainingLabel(all(names::real).back());
    }
};
