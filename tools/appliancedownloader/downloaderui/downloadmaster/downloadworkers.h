#pragma once
// The engine's worker threads. Each takes a fragment from the queue, downloads it, checks its hash and writes it into
// the image. A fragment that fails too often is given up, and its error goes into the engine's error record.
//
// There are more workers than transfers, so that the next fragment is downloaded while the last one is hashed and
// written. A worker takes a transfer slot before it takes a fragment, which keeps the transfers in the list's order.

#include "tools/appliancedownloader/downloaderui/downloadmaster/enginestate.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/fragmentqueue.h"

#include <atomic>
#include <string>
#include <thread>
#include <vector>

class DownloadWorkers {
public:
    struct Task {
        std::wstring baseURL;       // of the fragments; ends in a slash
        std::wstring workingFolder; // ends in a backslash
        uint64_t imageSize = 0;
        bool imageWasThere = false; // false: nothing that an earlier run wrote is in the image
    };

    explicit DownloadWorkers(EngineState& state) : m_state(state) {}

    // Decides which of a fragment's progress from an earlier run still counts, and queues it unless it is written.
    // Called once, before the image is created or resized: a crash in between must not leave progress that the new
    // image does not have.
    void Prepare(Task task, std::vector<Fragment> fragments);
    void Start(uint8_t transferCount);
    // Joins the threads; set the engine's stop flag first. Must be called before the object is destroyed.
    void Stop();

    bool AreAllWritten() const { return m_started && m_missingFragments == 0; }
    uint64_t GetWrittenSize() const { return m_writtenSize; }

private:
    struct TransferSlot {};
    using Stage = void (DownloadWorkers::*)(Fragment&);

    void ProcessThread();
    // Returns false when the stage has thrown: the fragment is then queued again or given up.
    bool RunStage(Stage stage, Fragment& fragment);
    void Fetch(Fragment& fragment);    // from Missing to Downloaded
    void Assemble(Fragment& fragment); // from Downloaded to Written

    void DownloadFile(Fragment& fragment);
    bool CheckHash(Fragment& fragment); // when it returns false, the fragment may belong to another worker
    void WriteToDestination(Fragment& fragment);
    void SetWritten(Fragment& fragment);
    // Counts an error. Returns true when the fragment is given up.
    bool ProcessError(Fragment& fragment, const HRES& error, const std::wstring& text);

    bool IsInImage(const Fragment& fragment) const;
    std::wstring GetPath(const Fragment& fragment) const { return m_task.workingFolder + fragment.GetName(); }

    EngineState& m_state;
    Task m_task; // constant while the threads run
    CBlockingQueue<Fragment> m_queue;
    CBlockingQueue<TransferSlot> m_freeSlots;
    std::vector<std::thread> m_threads;
    std::atomic<bool> m_started = false;
    std::atomic<size_t> m_missingFragments = 0;
    std::atomic<uint64_t> m_writtenSize = 0;
};
