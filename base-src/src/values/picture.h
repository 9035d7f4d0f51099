// Pictures as PNG files in memory.
#pragma once

#include <vector>

namespace de {

using Bytes = std::vector<unsigned char>;

struct Picture {
    int width = 0, height = 0;
    int horizontalResolution = 0, verticalResolution = 0; // pixels per metre, 0 when not given
    Bytes pixels;                                         // red, green, blue, alpha; rows from the top

    // False, with the picture unchanged, for a size that no picture can have. Pixels are kept when their number stays.
    bool resize(int newWidth, int newHeight);
};

// Both answer false when it can't be done; the output is then unchanged.
bool writePNG(const Picture& picture, Bytes& file);
bool readPNG(const Bytes& file, Picture& picture);

} // namespace de
