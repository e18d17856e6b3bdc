#pragma once
// The base of a page: a child window that can be filled from a data node and saved into one.
//
//     class CNamePage : public ControlBase {
//         bool DoLoadDataWithResult(const HVNodePtr& node) override; // node to controls
//         bool DoSaveDataWithResult(const HVNodePtr& node) override; // controls to node
//     };
//
// The page keeps the first node it is given and loads it once, as soon as it is initialised. The public functions are
// slots of the same names.

#include "common/zri/zri_window_control.h"

class ControlBase : public ZRILibrary::ZriChildWindowControl {
public:
    bool on_init() override;

    // A failed load is logged and shown, and the next call tries again. A failed save throws.
    virtual void LoadData(const HVNodePtr& node);
    virtual LONG LoadDataWithResult(const HVNodePtr& node); // 0: success, 1: failure
    virtual void ResetData(const HVNodePtr& node);          // replaces the node and loads again
    virtual void SaveData(const HVNodePtr& node);
    virtual LONG SaveDataWithResult(const HVNodePtr& node); // 0: success, 1: failure
    virtual void OnModifyData();                            // raises "data_changed", except before and during the load

    // Shows a warning without waiting for it, then raises the signal and focuses the item, unless their names are
    // empty.
    void ShowWarningOnSave(const std::wstring& message, const std::wstring& signal, const std::wstring& focusPath);

protected:
    virtual bool DoSaveDataWithResult([[maybe_unused]] const HVNodePtr& node) { return true; }
    virtual bool DoLoadDataWithResult([[maybe_unused]] const HVNodePtr& node) { return true; }
    virtual void DoLoadData(const HVNodePtr& node) { DoLoadDataWithResult(node); }
    virtual void DoSaveData(const HVNodePtr& node) { DoSaveDataWithResult(node); }

private:
    bool load_data(const HVNodePtr& node, bool unchecked);

    HVNodePtr m_dataNode;
    bool m_loaded = false;
    SignalObject m_signalObject{this, L"ControlBase"};
};
