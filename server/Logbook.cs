using System.Globalization;
using System.Threading.Channels;

namespace Kestrun.Server;

/// <summary>
/// Writes down what happens on a server, in a file that doesn't grow without end: when it is full, it becomes the old one.
/// Nobody waits for the disk.
/// </summary>
internal sealed class Logbook : IDisposable
{
    private const long LARGEST = 1024 * 1024;
    /// <summary>Lines that may wait for the disk. A flood of more is no news.</summary>
    private const int MOST_WAITING = 1000;

    private readonly string mFile;
    private readonly Channel<string> mLines =
        Channel.CreateBounded<string>(new BoundedChannelOptions(MOST_WAITING) { FullMode = BoundedChannelFullMode.DropWrite });
    private readonly Task mWriting;

    public Logbook(string file)
    {
        mFile = file;
        mWriting = Task.Run(WriteAll);
    }

    public void Write(string text) =>
        mLines.Writer.TryWrite(string.Create(CultureInfo.InvariantCulture, $"{DateTime.Now:yyyy-MM-dd HH:mm:ss} {text}"));

    public void Dispose()
    {
        mLines.Writer.Complete();
        mWriting.Wait();
    }

    private async Task WriteAll()
    {
        string last = "";
        int again = 0;
        await foreach (string line in mLines.Reader.ReadAllAsync())
        {
            string text = line[line.IndexOf(' ', line.IndexOf(' ') + 1)..];
            if (text == last)
            {
                again++;
                continue;
            }
            if (again > 0)
                Append($"  the same {again} times more");
            Append(line);
            (last, again) = (text, 0);
        }
        if (again > 0)
            Append($"  the same {again} times more");
    }

    private void Append(string line)
    {
        try
        {
            if (File.Exists(mFile) && new FileInfo(mFile).Length > LARGEST)
                File.Move(mFile, mFile + ".old", overwrite: true);
            File.AppendAllText(mFile, line.ReplaceLineEndings(" ") + "\n");
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // A full disk has its say where heroes are saved.
        }
    }
}
