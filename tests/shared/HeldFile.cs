/*
 * Opens an existing file without sharing and watches the process's first-chance exceptions for an
 * IOException whose message names it, which ends the hold unless it is for long.
 */
using System.Runtime.ExceptionServices;

namespace Engine.Tests;

/// <summary>Another program has a file open, until somebody was refused it or for long.</summary>
internal sealed class HeldFile : IDisposable
{
    private readonly FileStream mFile;
    private readonly bool mIsForLong;

    public HeldFile(string path, bool isForLong = false)
    {
        mIsForLong = isForLong;
        mFile = new FileStream(path, FileMode.Open, FileAccess.ReadWrite, FileShare.None);
        AppDomain.CurrentDomain.FirstChanceException += Note;
    }

    public bool WasRefused { get; private set; }

    public void Dispose()
    {
        AppDomain.CurrentDomain.FirstChanceException -= Note;
        mFile.Dispose();
    }

    private void Note(object? sender, FirstChanceExceptionEventArgs thrown)
    {
        if (thrown.Exception is not IOException e || !e.Message.Contains(mFile.Name))
            return;
        WasRefused = true;
        // First-chance handlers run before any catch block, so a caller that catches the refusal
        // and retries finds this handle closed.
        if (!mIsForLong)
            mFile.Dispose();
    }
}
