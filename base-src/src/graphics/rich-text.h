// The rich text of labels and text objects. The front end holds and draws it; without one the markup is kept here, so
// that a program without windows loses nothing of the documents that it opens and saves.
#pragma once

#include "zyvde-base.h"

namespace de {

class RichText {
  public:
    RichText() = default;
    RichText(const RichText&) = delete;
    ~RichText();
    // Copies the markup. Each object keeps the text that it was born with.
    RichText& operator=(const RichText& other);

    void create(sDEObject* owner);
    sTKHandle* handle() const { return handle_; }

    bool parse(const wchar_t* markup); // false when the front end refuses it
    bool write(sDEOutStream* out) const;
    // The layout is made anew before the next drawing, and live items ask for their values again.
    void invalidate() const;

  private:
    sTKHandle* handle_ = nullptr;
    std::wstring markup_; // only without a front end
};

// Does the text show values of other objects?
bool hasLiveItem(sTKHandle* text);

// Writes what a live item shows of an object, and nothing for one that is gone. What the object leaves open is put
// together from the language's phrases: "the_type_label" may become "the point A".
int answerLiveItem(sDEObject* object, DETextFacetRequest request);

// Gives an object what was typed into the live item that shows it.
int editLiveItem(sDEObject* object, DESetTextFacetRequest request);

} // namespace de
