// The middle of a document's window. The document lays out and draws its pages there; the area keeps that layout and
// how far it is scrolled (rendering-area.cpp), and turns what the user does into input events (area-input.cpp).
//
// The workspace is all pages with their margins. It is measured in device pixels, and so is every place here unless it
// is said to be the widget's.
#pragma once

#include "pointer-speed.h"
#include "zyvde-views.h"
#include "zyvde-windows.h"

#include <QOpenGLWidget>
#include <QPointer>
#include <QTimer>

#include <deque>
#include <memory>
#include <optional>

namespace deqt {

class DE_EXPORT DocumentRenderingArea : public QOpenGLWidget {
    Q_OBJECT

  public:
    DocumentRenderingArea();
    ~DocumentRenderingArea() override;

    void setDocument(sDEObject* document); // may be null
    void readSettings();
    bool isBareViewer() const { return bareViewer_; } // without scrolling, keys, drops and decorations

    // A request to fit or to centre is carried out at once, since its sender takes it back afterwards. All else waits
    // until the layout is needed: the document may be in the middle of a change.
    void updateWorkspaceLayout();
    bool getObjectLayout(DEObjectLayoutInWindow& layout);
    // The layout flags that would fit the active view or page again, if it just fills the window in the last layout.
    unsigned fitOfLastLayout() const;
    QSize getFullSize();
    QSize pixelSize() const { return size() * devicePixelRatioF(); }

    // The place of the workspace in the top left corner; negative where the workspace is smaller than the area.
    QPoint offset();
    void scrollTo(QPoint offset);
    void scrollToLayoutObject(sDEObject* object);
    sDEObject* pageInSight();
    QPoint toWorkspace(QPointF inWidget);
    QPointF toWidget(QPoint inWorkspace);

    // Lets the document look again at what is under the pointer. False when the pointer is elsewhere.
    bool resendMouseMoveEvent();

  signals:
    void scrolled();                // also when the size of the workspace or of the area has changed
    void arrowKeyLeftOver(int key); // the document had no use for it

  protected:
    void initializeGL() override;
    void paintGL() override;
    void resizeEvent(QResizeEvent* event) override;

    bool event(QEvent* event) override;
    bool focusNextPrevChild(bool) override { return true; } // Tab would go on to the next document
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void inputMethodEvent(QInputMethodEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

  private:
    // Where the pointer is, and the page or view that it belongs to: during a drag the one in which that began.
    struct Pointer {
        QPointF inWidget;
        unsigned modifiers = 0;
        sDEObject* over = nullptr; // only compared with the objects of the layout
    };
    enum ButtonState { Up, Pressed, Dragging };
    // What a press ends as while the pointer stays at its place.
    struct Click {
        int kind; // or a double click
        Pointer pointer;
        int reach;
        bool isForDrags;
        QPointF now;
        quint64 pressed, last; // when, as the events tell: the program may be late

        bool isLeft() const;
    };
    struct Picked;

    // ------------------------------------------------------------------------------------------ layout and painting
    void ensureLayout();
    void layOut();
    QRectF boxOfActivePage() const;
    void applyOffset();
    bool isCurrent() const; // not one of the documents in the background
    DERenderDocumentWorkspace requestFor(DEBoxHierarchy* node, QPointF origin, const QRect& clip) const;
    void renderTooltip();
    void renderFrameRate();
    void releaseContextData();

    // ------------------------------------------------------------------------------------------ input
    void connectTimers();
    Pointer pointerAt(QPointF inWidget, unsigned modifiers);
    bool ignoresPress();
    void press(const QMouseEvent& event, int clickKind);
    void measureSpeed(const QMouseEvent& event);
    bool startDrag();
    bool follow(QPointF inWidget, unsigned modifiers);
    bool release(QPointF inWidget, unsigned modifiers);
    bool sendMove();
    bool sendWaitingMove();
    void followModifiers(const QKeyEvent& event);
    void leave();
    std::optional<int> sendPointer(int kind, Pointer pointer);
    std::optional<int> pickAndSend(DEInputEvent& event, Pointer pointer);
    // Places are those of the workspace; the corner is that of the event's box.
    void describePlace(DEInputEvent& event, const Pointer& pointer, QPoint place, QPointF corner) const;
    bool isPicked(const Pointer& pointer) const;
    void pick(DEInputEvent& event, QPoint place, QPointF corner, Picked& picked);
    void showFeedback(const DEInputEvent& event);
    std::optional<int> sendKey(const DEKeyEvent& key);
    std::optional<int> send(sDEObject* receiver, DEInputEvent& event);
    bool dragOut(de::OwnedObject data, sDEObject* source);

    sDEObject* document_ = nullptr;
    bool bareViewer_ = false, antialias_ = false, picksBySpeed_ = false;

    DEDocumentWorkspaceLayout layout_{};
    QSize laidOutFor_;                      // the window, in pixels
    std::shared_ptr<DEBoxHierarchy> boxes_; // an event keeps those that it points into
    bool layoutIsStale_ = true;
    QPoint offset_, wantedOffset_;  // the wish outlasts the sizes that a window goes through, such as the full screen
    sDEObject* usedPage_ = nullptr; // where the pointer was used last, until something scrolls; only compared
    bool showsTooltip_ = true;
    QTimer highlightTimer_; // runs while highlights and tips are held back
    std::deque<double> frameTimes_;

    std::optional<Pointer> pointer_; // nothing while it is elsewhere
    ButtonState button_ = Up;
    QPointer<QWidget> fieldBeforeClick_; // the first one of two may open an editor
    std::optional<Click> click_;
    bool busy_ = false; // the document has an event, and may be showing a menu or a dialog for it
    bool movedInBackground_ = false, composing_ = false;
    quint64 clickedAt_ = 0; // by the clock of the screen
    QTimer dragTimer_, moveTimer_, speedTimer_;
    MouseSpeedData speed_;
    sDEObject *draggedData_ = nullptr, *dragSource_ = nullptr; // of a drag and drop that began here
};

} // namespace deqt
