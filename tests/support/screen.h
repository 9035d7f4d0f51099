// What a test or benchmark with windows needs before its QApplication exists.
#pragma once

// Starts an X server that belongs to this process alone and ends with it, so that focus, pointer and clipboard are
// nobody else's. Settings go to a new folder, which is removed at the end. False when the server doesn't come up.
bool usePrivateScreen();
