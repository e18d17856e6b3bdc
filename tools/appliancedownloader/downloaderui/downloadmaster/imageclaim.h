#pragma once
// Answers which file in the destination folder is the download's.
//
// A download deletes only a file that it has created or written into, and only while no other program has replaced or
// written it since. The progress file keeps the record of this. It is made after the first change, never before: a
// change that fails leaves the file to the user.

#include "tools/appliancedownloader/downloaderui/downloadmaster/package.h"

class ImageClaim {
public:
    ImageClaim(Package package, std::wstring imagePath)
        : m_package(std::move(package))
        , m_imagePath(std::move(imagePath))
    {
    }

    // True when the file that has the image's name now is the download's.
    bool IsHeld() const;

    // These change the package; the caller saves it.
    void Take();    // the download has changed the file, or is about to continue with one that it holds
    void Release(); // the file is the user's
    void Seal();    // the download has ended its work on the file; a later write by another program ends the claim

    // Deletes the file if the claim is held. Returns the failure, whose text names the file.
    HRES DeleteImage();

private:
    Package m_package;
    const std::wstring m_imagePath;
};
