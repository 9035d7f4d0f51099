/*
 * Works the expression palette through the main window with key presses and clicks, then checks
 * the line, the result, the undo count and the objects in the document. The fixture looks up the
 * dock and its widgets once, at construction, so they have to exist before open() shows them. A
 * value clicked in the figure enters the line as a letter, and committing the line adds an undo
 * step and empties it.
 */
#include "desk.h"

#include <QDockWidget>
#include <QLineEdit>
#include <QTextEdit>
#include <QToolButton>

using namespace names;

namespace {

struct Calculator : Desk {
    QDockWidget* dock = mainWindow()->findChild<QDockWidget*>("ExpressionPaletteDock");
    QLineEdit* line = dock->findChild<QLineEdit*>("expressionEdit");
    QToolButton* button = dock->findChild<QToolButton*>("commitButton");

    void open() { command(L"view_expression_palette_menu"); }
    double result() const { return dock->findChild<QTextEdit*>("resultEdit")->toPlainText().toDouble(); }
};

TEST_F(Calculator, ComputesWithClickedValuesWhileTheUserTypes)
{
    sDEObject* label = buildDistance();
    const int steps = undoSteps();
    open();
    ASSERT_TRUE(dock->isVisible());
    type("3*/");
    EXPECT_FALSE(button->isEnabled());
    key(Qt::Key_Return);
    EXPECT_EQ(undoSteps(), steps);

    key(Qt::Key_Left);
    area()->setFocus();
    click(inLabel(label, 12));
    key(Qt::Key_End);
    type("a");
    EXPECT_EQ(line->text().toStdString(), "3*a/a");
    EXPECT_EQ(result(), 3);
    key(Qt::Key_Return);
    EXPECT_EQ(undoSteps(), steps + 1);
    EXPECT_EQ(line->text(), "");
    // Either end of the list may hold the labelled result, so the check does not depend on the
    // order of the expressions.
    EXPECT_TRUE(de::getFirstContainingLabel(all(expression).front()) ||
                de::getFirstContainingLabel(all(expression).back()));
}

// As one writes it on the board.
TEST_F(Calculator, AFormulaMayBeginWithTheNameOfItsResult)
{
    sDEObject* distance = buildDistance();
    open();
    type("V = ");
    click(inLabel(distance, 12));
    EXPECT_EQ(line->text().toStdString(), "V = a");
    type("*2");
    key(Qt::Key_Return);
    sDEObject *relation = all(expression_instance).back(), *result = DEGetAttributeElement(relation, out_expression, 0),
              *label = de::getFirstContainingLabel(result);
    // Reads the words before the live value; without such an item, find() gives npos and the whole
    // text comes back.
    const auto caption = [&] {
        std::wstring text;
        TKGetLabelText(de::getTextHandle(label), DEOutStreamToString(text));
        return text.substr(0, text.find(L"<zvobject"));
    };
    EXPECT_EQ(caption(), L"V = ");

    type("W=V/2"); // V is that result now
    key(Qt::Key_Return);
    EXPECT_EQ(de::elementsOf(all(expression_instance).back(), in_objects), de::Objects{result});

    useTool(L"arrow_tool");
    // The formula returns without its name. Since caption() still reads the label found above, the
    // edit has to rename that very label and not build a second one.
    mouse(QTest::MouseDClick, area(), inLabel(label, 15));
    settle();
    EXPECT_EQ(line->text().toStdString(), "a*2");
    key(Qt::Key_Home);
    type("U=");
    key(Qt::Key_Return);
    EXPECT_EQ(caption(), L"U = ");
}

TEST_F(Calculator, AValueFromTheFigureTakesThePlaceOfWhatIsMarked)
{
    sDEObject* label = buildDistance();
    open();
    for (const bool isBackwards : {false, true}) {
        line->setFocus();
        line->setText("2*5cm");
        // Both passes mark "5cm": from 2 forwards over three characters, or from 5 backwards,
        // which leaves the caret at the other end.
        line->setSelection(isBackwards ? 5 : 2, isBackwards ? -3 : 3);
        area()->setFocus(); // as the press does
        click(inLabel(label, 12));
        EXPECT_EQ(line->text().toStdString(), "2*a");
    }
}

// The rules of a formula in an older document differ, so that it is shown with other brackets.
TEST_F(Calculator, OffersAFormulaSoThatItMeansWhatItComputes)
{
    sDEObject* distance = buildDistance();
    open();
    type("-");
    click(inLabel(distance, 12));
    type("^2+1.5cm^2");
    key(Qt::Key_Return);
    sDEObject *relation = all(expression_instance).back(), *source = DEGetAttributeElement(relation, in_expression, 0);
    sDEObject *result = DEGetAttributeElement(relation, out_expression, 0),
              *label = de::getFirstContainingLabel(result);
    const auto shown = [&] {
        std::wstring text;
        de::appendTextFacet(result, L"x", text);
        return text;
    };
    for (const char* formula : {"-a^2+1.5cm^2", "(-a)^2+(1.5cm)^2"}) {
        if (formula[0] == '(') {
            // $0 stands for the clicked distance. Here the minus is squared along with it, which
            // today's notation can express only with brackets.
            de::mk().MKInitializeExpression(de::getMKExpression(source), L"-$0^2+1.5cm^2");
            DEScheduleOperate(relation);
            settle();
        }
        const std::wstring before = shown();
        // A minus right after a tag means a negative result: expected for -a^2, not for the sum of
        // two squares.
        EXPECT_EQ(before.find(L">-") == before.npos, formula[0] == '(');
        useTool(L"arrow_tool");
        mouse(QTest::MouseDClick, area(), inLabel(label, 5));
        settle();
        EXPECT_EQ(line->text().toStdString(), formula);
        key(Qt::Key_Return);
        // Committing the offered formula untouched must not change the value.
        EXPECT_EQ(shown(), before);
    }
}

TEST_F(Calculator, UndoIsTheLinesWhileItHasTyping)
{
    open();
    type("1+1");
    button->click();
    const int steps = undoSteps();
    type("7");
    key(Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(line->text(), "");
    EXPECT_EQ(undoSteps(), steps);
    // The line is empty by now, so the same keys take back a step of the document.
    key(Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(undoSteps(), steps - 1);
}

TEST_F(Calculator, ComesAndGoesWithItsTool)
{
    open();
    type("12");
    // Qt hides and shows a dock while it changes between floating and docked; the typed formula
    // has to outlive that.
    dock->setFloating(true);
    dock->setFloating(false);
    EXPECT_EQ(result(), 12);
    line->setFocus();
    key(Qt::Key_Escape);
    EXPECT_FALSE(dock->isVisible());
    EXPECT_EQ(activeTool(), named(L"arrow_tool"));
    EXPECT_TRUE(area()->hasFocus());

    open();
    EXPECT_EQ(line->text(), "");
    useTool(L"segment_by_two_points3");
    EXPECT_FALSE(dock->isVisible());
    EXPECT_EQ(activeTool(), named(L"segment_by_two_points3"));

    open();
    DEDestroyObject(document());
    settle();
    // insert() and click() act on the widgets directly, without focus, so this uses the palette
    // after its document is gone. Either a hidden dock or a disabled line will do.
    line->insert("1");
    button->click();
    EXPECT_FALSE(dock->isVisible() && line->isEnabled());
}

} // namespace
