// The front end as documents and the host see it: how its objects are made, and the records of their messages. Nothing
// here needs Qt. The records that a document sends to its window are in zyvde-document.h.
//
// Every window is an object of a class derived from `window`. It is made with DECreateObject(class, owner, creator),
// where the creator is the object whose window it lives in or stands over: an application window, a document window, or
// a document that has one. Destroying the object ends the widget.
//
// window                  show_window, hide_window, is_window_shown; get_window_info and set_window_info
//                         (DEWindowInfo); load_window_info and save_window_info (the object that holds the settings).
//
// application_window      First send the class load_application_constants with the application object (translator,
//                         pictures, style), and unload_application_constants at the end. The owner is the application
//                         object; the creation data is anything but null. Then set_window_menu (the root `menu`; again
//                         whenever entries came or went), set_window_title (wchar_t*: the program's name, to which the
//                         window adds that of the active document), load_window_info, show_window. Also
//                         layout_workspace (int*, a DEWorkspaceArrangement), has_modal_dialog, notify_language_changed,
//                         attach_splash_screen (QWidget*, taken over), close_splash_screen, and for the class
//                         open_url_in_default_browser (wchar_t*; http, https and mailto only).
//                         It asks its owner get_menu_value (the state is preset to 0), sends it the three notify_menu_
//                         messages, and closes when close_application is answered with 0. The object outlives that.
//
// document_window         The owner is the document, the creator the application window; with null for a creator the
//                         window stands alone. Then, to the document: set_document_toolbar, set_window_toolbar,
//                         load_window_info, set_window_title, show_window. refresh_window asks for a new frame.
//                         It tells the document notify_document_activated, and the document's owner the same with
//                         null when all documents are minimized. When the user closes it, the document's owner is
//                         asked close_document (the document); after the answer 1 the window destroys the document, a
//                         moment later. The host may as well destroy the document itself, but not inside
//                         close_document. print_to_bitmap may also be sent to the class, and then needs no window.
//
// Files dropped on either window are offered to the application object as process_input_event of kind DEDropMoveEvent.
// When it takes them, by clearing `dragData`, qApp gets a QFileOpenEvent for each.
//
// file_dialog             run_modal_dialog with DEFileDialogData: 1 chosen, 0 cancelled.
// message_box_dialog      run_modal_dialog with DEMessageBoxData.
// font_dialog             run_modal_dialog with DEFontDialogData: 1 chosen, 0 cancelled.
// printer_interface       run_page_setup_dialog; run_print_dialog and run_preview_dialog with DEPrintDialogData. One
//                         object keeps the user's paper and printer from one job to the next.
// console_window          Needs no creator and shows itself. attach_console_window makes it the engine's console.
// system_clipboard        Not a window: a member of a `clipboard`, made with null, that follows the desktop's
// clipboard.
//
// The palettes help_window, style_box, view_palette, animation_palette, replay_construction_palette and
// coordinates_palette are members of the application object, made after its resources are read, with the application
// window for a creator. They start hidden and docked: send load_window_info. They read the active document
// (get_active_document to their owner) when they are shown and on refresh_window, which the host sends to the open ones
// when the document has changed, has reported something, or is another one. Their changes come to the owner as
// set_view_attributes (pass it on), set_graphic_attributes_info (pass it on and mark the undo step) and
// notify_menu_activated.
//
// expression_palette is made in the same way, but follows its tool. The tool tells the application object
// update_expression_window_state, which the palette gets as it is, and set_expression_window_visibility (int*), which
// it gets as show_window or hide_window. To open it, give the document activate_tool with the expression_tool.
//
// These are members of the application object too, and answer run_modal_dialog with -1 when they can't run:
//
// settings_dialog               No data, or an int that becomes 1 at OK. It then writes the settings and styles, and
//                               sends its owner notify_settings_changed when language, size of pictures or antialiasing
//                               have changed.
// toolbar_configuration_dialog  The data is the document, which gets its own tool bar at OK.
// template_selection_dialog     DETemplateDialogData: 1 chosen, 0 not. It asks its owner load_document_preview, and
//                               takes another title with set_window_title (wchar_t*).
// view_selection_dialog         No data. Answers the id of the menu entry that inserts the chosen view, or 0.
//
// Places and sizes inside a document's drawing area are in device pixels throughout.
#pragma once

#include "zyvde-document.h"

class QWidget;

// ---------------------------------------------------------------------------------------------- all windows

struct DEWindowCreationData {
    int reserved;
    QWidget* parent; // written
};

enum DEWindowState {
    DEWindowNormal = 1, // for a palette: floating
    DEWindowMaximized,
    DEWindowMinimized,
    DEWindowDockedLeft,
    DEWindowDockedRight,
    DEWindowDockedTop,
    DEWindowDockedBottom,
    DEWindowFullScreen // a document window reports and changes this for the window that it lives in
};

struct DEWindowInfo {
    int x, y, width, height; // of the frame; a size of 0 leaves the geometry alone, -1 asks for the smallest
    int state;               // a DEWindowState; 0 leaves it alone
    int hidden;
    int dockinfo; // bits 1 to 15: the place among the palettes of its side
};

enum DEWorkspaceArrangement { DECascadeWindows = 1, DETileWindows, DETileWindowsHorizontally };

// ---------------------------------------------------------------------------------------------- document window

// The data of get_screen_coordinates and map_picked_coord_in_window: a place of the workspace, as input events give it,
// becomes one on the desktop or in the drawing area.
struct DEWindowPoint {
    int x, y;
};

// The data of print_to_bitmap to a document or its window: 1 when the bitmap holds the picture, 0 when the user
// cancelled or nothing could be drawn.
struct DEPrintDocumentToBitmap {
    sDEObject* document;
    sDEObject *page, *view; // the one to show alone, both: the view with the texts that lie on it; neither: all pages
    int width, height;      // above 0: the page or view is fitted into so many pixels
    int dotsPerInch;
    int factor; // drawn so many times larger and reduced, for smooth edges
    sDEObject* bitmap;
    bool showProgress;
};

// ---------------------------------------------------------------------------------------------- dialogs

enum DEFileDialogMode { DEOpenFile = 1, DESaveFile, DEExportFile };

struct DEFileDialogData {
    int mode; // a DEFileDialogMode
    const wchar_t* initialPath;
    sDEOutStream* outputName;
    sDEOutStream* outputFilter; // may be null; gets the text of the chosen filter
    int html, png;              // the filters that an export offers
};

struct DETemplateDialogData {
    int reserved;
    wchar_t* path; // written: a buffer of `capacity` characters
    int capacity;
};

enum DEMessageBoxButton { DEOkButton = 1, DEYesButton = 2, DENoButton = 4, DECancelButton = 8 };

enum DEMessageBoxKind {
    DEInformationBox,
    DEQuestionBox,
    DEWarningBox,
    DECriticalBox,
    DEAboutBox,
    DESaveChangesBox, // the text is the document's name; yes saves, no discards
    DEHtmlBox,
    DEReplaceNewerBox // the text is the document's name; yes saves nevertheless, no under another name
};

// Also the data of run_message_box_dialog, which the application object answers with the button.
struct DEMessageBoxData {
    int timeout; // above 0: the box closes itself after so many milliseconds
    int buttons; // DEMessageBoxButton bits
    int kind;    // a DEMessageBoxKind
    int answer;  // written: a DEMessageBoxButton
    const wchar_t* text;
};

struct DEFontDialogData {
    wchar_t* family; // a buffer of `capacity` characters
    int pointSize;
    int style; // as in DEFontInfo
    int capacity;
};

struct DEPrintDialogData {
    sDEObject *document, *page, *view;
};
