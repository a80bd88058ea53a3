using System.Globalization;
using System.Threading.Channels;

namespace Kestrun.Server;

/// <summary>
/// Writes the servers' log to a file. A full file is renamed to "*.old", and replaces the previous file of that name.
/// Writing takes place in the background, so nothing waits for the disk.
/// </summary>
internal sealed class LogFile : IDisposable
{
    /// <summary>The length in bytes from which the file counts as full.</summary>
    private const long MAX_LENGTH = 1024 * 1024;
    /// <summary>The highest number of lines that can wait to be written. Further lines are dropped.</summary>
    private const int MAX_WAITING_LINES = 1000;
    /// <summary>The form of the time at the start of each line.</summary>
    private const string TIME_FORMAT = "yyyy-MM-dd HH:mm:ss";

    private readonly string mFile;
    private readonly Channel<string> mWaitingLines =
        Channel.CreateBounded<string>(new BoundedChannelOptions(MAX_WAITING_LINES) { FullMode = BoundedChannelFullMode.DropWrite });
    private readonly Task mWriting;

    public LogFile(string file)
    {
        mFile = file;
        mWriting = Task.Run(WriteUntilClosed);
    }

    public void Write(string text)
    {
        string time = DateTime.Now.ToString(TIME_FORMAT, CultureInfo.InvariantCulture);
        mWaitingLines.Writer.TryWrite($"{time} {text}");
    }

    public void Dispose()
    {
        mWaitingLines.Writer.Complete();
        mWriting.Wait();
    }

    /// <summary>Writes all lines until the log is closed. If a message is repeated, only the number is written.</summary>
    private async Task WriteUntilClosed()
    {
        string previousText = "";
        int repeats = 0;
        await foreach (string line in mWaitingLines.Reader.ReadAllAsync())
        {
            string text = line[TIME_FORMAT.Length..];
            if (text == previousText)
            {
                repeats++;
                continue;
            }
            AppendRepeats(repeats);
            Append(line);
            previousText = text;
            repeats = 0;
        }
        AppendRepeats(repeats);
    }

    private void AppendRepeats(int repeats)
    {
        if (repeats > 0)
            Append($"  last message repeated {repeats} times");
    }

    private void Append(string line)
    {
        try
        {
            if (File.Exists(mFile) && new FileInfo(mFile).Length > MAX_LENGTH)
                File.Move(mFile, mFile + ".old", overwrite: true);
            File.AppendAllText(mFile, line.ReplaceLineEndings(" ") + "\n");
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // Ignore the error. If the disk is full, players are warned anyway, because their heroes can't be saved.
        }
    }
}
