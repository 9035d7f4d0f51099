// Lessons on solids, as a teacher gives them: the section of a cube, the net of a dodecahedron, the conics of a cone.

#include "lesson.h"

using namespace names;

namespace {

TEST_F(Lesson, ACubeOnTheGround)
{
    construct("cube_tool", {{-3, 3, 0}, {0, 0, 0}, {2, 2, 0}});
    ASSERT_EQ(all(polynet3).size(), 1u);
    pickTool("arrow_tool");
    pickContextMenu(spotOf({0, 0, 4}), "edit_hide_show_menu");
    pickMenu("edit_undo_menu");
    finish({2, 2, 0}, {3, 1, 0});
}

} // namespace
