// An OpenGL context without a display, and the pictures that are drawn in it.
#pragma once

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GL/gl.h>
#include <png.h>

#include <stdexcept>
#include <string>
#include <vector>

struct Pixel {
    unsigned char red, green, blue, alpha;
    bool operator==(const Pixel&) const = default;
};

struct Picture {
    int width = 0, height = 0;
    std::vector<Pixel> pixels; // rows from the top

    const Pixel& at(int x, int y) const { return pixels.at(static_cast<size_t>(y) * width + x); }

    bool save(const std::string& path) const
    {
        png_image image{};
        image.version = PNG_IMAGE_VERSION;
        image.width = width;
        image.height = height;
        image.format = PNG_FORMAT_RGBA;
        return png_image_write_to_file(&image, path.c_str(), 0, pixels.data(), 0, nullptr);
    }
    // Empty when the file can't be read.
    static Picture load(const std::string& path)
    {
        png_image image{};
        image.version = PNG_IMAGE_VERSION;
        if (!png_image_begin_read_from_file(&image, path.c_str())) return {};
        image.format = PNG_FORMAT_RGBA;
        Picture picture{static_cast<int>(image.width), static_cast<int>(image.height),
                        std::vector<Pixel>(image.width * image.height)};
        return png_image_finish_read(&image, nullptr, picture.pixels.data(), 0, nullptr) ? picture : Picture{};
    }
};

// Current from its making to its end.
class GLContext {
  public:
    explicit GLContext(int width = 1000, int height = 800, int samples = 0) : width(width), height(height)
    {
        const EGLint wanted[] = {EGL_SURFACE_TYPE,
                                 EGL_PBUFFER_BIT,
                                 EGL_RENDERABLE_TYPE,
                                 EGL_OPENGL_BIT, //
                                 EGL_RED_SIZE,
                                 8,
                                 EGL_ALPHA_SIZE,
                                 8, //
                                 EGL_DEPTH_SIZE,
                                 24,
                                 EGL_STENCIL_SIZE,
                                 8,
                                 EGL_SAMPLES,
                                 samples,
                                 EGL_NONE};
        const EGLint size[] = {EGL_WIDTH, width, EGL_HEIGHT, height, EGL_NONE};
        EGLConfig config{};
        EGLint count = 0;
        if (eglInitialize(display_, nullptr, nullptr) && eglBindAPI(EGL_OPENGL_API) &&
            eglChooseConfig(display_, wanted, &config, 1, &count) && count) {
            surface_ = eglCreatePbufferSurface(display_, config, size);
            context_ = eglCreateContext(display_, config, EGL_NO_CONTEXT, nullptr);
        }
        if (!surface_ || !context_ || !makeCurrent()) throw std::runtime_error("no OpenGL context: is Mesa installed?");
        glClear(GL_COLOR_BUFFER_BIT); // or it shows what lay in the memory
    }
    ~GLContext()
    {
        if (eglGetCurrentContext() == context_) eglMakeCurrent(display_, nullptr, nullptr, nullptr);
        eglDestroyContext(display_, context_);
        eglDestroySurface(display_, surface_);
    }
    GLContext(const GLContext&) = delete;
    GLContext& operator=(const GLContext&) = delete;

    bool makeCurrent() const { return eglMakeCurrent(display_, surface_, surface_, context_); }

    Picture picture() const
    {
        Picture read{width, height, std::vector<Pixel>(static_cast<size_t>(width) * height)};
        for (int y = 0; y < height; ++y)
            glReadPixels(0, height - 1 - y, width, 1, GL_RGBA, GL_UNSIGNED_BYTE, &read.pixels[y * width]);
        return read;
    }

    const int width, height;

  private:
    EGLDisplay display_ = eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    EGLSurface surface_ = nullptr;
    EGLContext context_ = nullptr;
};
