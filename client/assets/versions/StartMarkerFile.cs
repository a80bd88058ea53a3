using System.Text;
using Engine;

namespace Kestrun.Game;

/// <summary>
/// A small file that exists while the game starts. If the game dies, the file stays, and the next start finds it. The
/// file is kept open, so that a second game of the same player can't open it and doesn't mistake this game for a dead
/// one. Such a second game has no marker file.
/// </summary>
internal sealed class StartMarkerFile
{
    /// <summary>The open marker file; null if it couldn't be opened. All methods do nothing then.</summary>
    private readonly FileStream? mFile;

    public StartMarkerFile(string path)
    {
        try
        {
            // Use no buffer. After a failed write to a full disk, a buffer would try to write the same text again
            // later.
            mFile = new FileStream(path, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None, bufferSize: 0);
            PreviousText = new StreamReader(mFile).ReadToEnd();
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            LogHelper.Info($"This start leaves no mark: {e.Message}");
        }
    }

    /// <summary>The text that the last start has left in the file; empty if that start was successful.</summary>
    public string PreviousText { get; } = "";

    public void Write(string text)
    {
        try
        {
            mFile?.SetLength(0);
            mFile?.Write(Encoding.ASCII.GetBytes(text));
        }
        catch (IOException e)
        {
            LogHelper.Warning(e.Message);
        }
    }

    /// <summary>Closes the file without deleting it, so that the next start finds it.</summary>
    public void Close() => mFile?.Dispose();

    public void Delete()
    {
        if (mFile is null)
            return;
        // Remove the text first. Between closing and deleting, another game can open the file, and it must not find any
        // text.
        Write("");
        mFile.Dispose();
        Files.TryDelete(mFile.Name);
    }
}
