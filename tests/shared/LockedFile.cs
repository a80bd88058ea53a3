using System.Runtime.ExceptionServices;

namespace Engine.Tests;

/// <summary>
/// Locks a file, as another program does that has it open. After the first failed access the lock ends, unless it is to last
/// until <see cref="Dispose"/>.
/// </summary>
internal sealed class LockedFile : IDisposable
{
    private readonly FileStream mFile;
    private readonly bool mStaysLocked;

    public LockedFile(string path, bool staysLocked = false)
    {
        mStaysLocked = staysLocked;
        mFile = new FileStream(path, FileMode.Open, FileAccess.ReadWrite, FileShare.None);
        AppDomain.CurrentDomain.FirstChanceException += OnExceptionThrown;
    }

    /// <summary>True if an access to the file has failed because of the lock.</summary>
    public bool WasAccessRefused { get; private set; }

    public void Dispose()
    {
        AppDomain.CurrentDomain.FirstChanceException -= OnExceptionThrown;
        mFile.Dispose();
    }

    private void OnExceptionThrown(object? sender, FirstChanceExceptionEventArgs args)
    {
        bool isAboutFile = args.Exception is IOException && args.Exception.Message.Contains(mFile.Name);
        if (!isAboutFile)
            return;
        WasAccessRefused = true;
        if (!mStaysLocked)
            mFile.Dispose();
    }
}
