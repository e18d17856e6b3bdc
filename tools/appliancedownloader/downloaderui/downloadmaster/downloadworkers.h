#pragma once
// The engine's worker threads. Some download the fragments, one at a time each. The others check the hashes and write
// the fragments into the image, so that the next transfer need not wait for that. When they fall behind, the
// downloading threads help them. A fragment that fails too often is given up, and its error goes into the engine's
// error record.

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
    using Stage = void (DownloadWorkers::*)(Fragment&);

    void ProcessThread(CBlockingQueue<Fragment>& queue, Stage stage);
    void RunStage(Stage stage, Fragment& fragment); // when the stage throws, the fragment is queued again or given up
    void Fetch(Fragment& fragment);                 // from Missing to Downloaded, then to a thread that assembles
    void Assemble(Fragment& fragment);              // from Downloaded to Written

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
    CBlockingQueue<Fragment> m_downloaded;
    std::mutex m_aloneMutex;
    std::vector<std::thread> m_threads;
    std::atomic<bool> m_started = false;
    std::atomic<size_t> m_missingFragments = 0;
    std::atomic<size_t> m_unwrittenFiles = 0; // downloaded, and waiting for or in Assemble
    std::atomic<uint64_t> m_writtenSize = 0;
};
