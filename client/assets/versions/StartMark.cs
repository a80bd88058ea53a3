using System.Text;
using Engine;

namespace Kestrun.Game;

/// <summary>
/// A small file that lies there while the game starts, and stays if it dies. It is held open, so that another game of the same
/// player which starts meanwhile doesn't take this one for dead; that one leaves no mark of its own.
/// </summary>
internal sealed class StartMark
{
    private readonly FileStream? mFile;

    public StartMark(string path)
    {
        try
        {
            // With a buffer, what a full disk hasn't taken would come up again later.
            mFile = new FileStream(path, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None, bufferSize: 0);
            LastWords = new StreamReader(mFile).ReadToEnd();
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            LogHelper.Info($"This start leaves no mark: {e.Message}");
        }
    }

    /// <summary>What the last start has left; empty if it came to its end.</summary>
    public string LastWords { get; } = "";

    public void Write(string words)
    {
        try
        {
            mFile?.SetLength(0);
            mFile?.Write(Encoding.ASCII.GetBytes(words));
        }
        catch (IOException e)
        {
            LogHelper.Warning(e.Message);
        }
    }

    /// <summary>Leaves it to the next start.</summary>
    public void Leave() => mFile?.Dispose();

    public void Remove()
    {
        if (mFile is null)
            return;
        // Another game may open it before it has gone.
        Write("");
        mFile.Dispose();
        Files.TryDelete(mFile.Name);
    }
}
