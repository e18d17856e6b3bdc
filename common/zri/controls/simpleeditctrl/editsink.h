#pragma once
// What a simple edit tells the object that owns it (CSimpleEditCtrl::SetEditSink). Each call may release the edit.

namespace ZRILibrary {

class IEditSink {
public:
    virtual void EditEnter(const wchar_t* text) = 0;
    virtual void EditEscape() = 0;
    // The focus has gone to another window, other than the edit's own context menu. The text is always empty: the owner
    // reads the edit itself.
    virtual void EditKillFocus(const wchar_t* text) = 0;

protected:
    ~IEditSink() = default;
};

} // namespace ZRILibrary
