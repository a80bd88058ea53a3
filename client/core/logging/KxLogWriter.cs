using System.Text;
using Engine;

namespace Kestrun;

/// <summary>
/// One open log file: of a day and a user, and of a game, if several of his run at once. When it is full, it goes on from
/// the start, and what was there lies beside it until that is full again. The oldest files go when there are too many.
/// </summary>
public sealed class KxLogWriter
{
    /// <summary>Bytes of one file.</summary>
    public const int LARGEST = 8 << 20;
    /// <summary>Bytes of all that are kept besides the new one.</summary>
    public const int MOST_KEPT = 32 << 20;

    private const string LOG_NAME = "{0}/log_{1}_{2}.txt";
    private const string ANY_LOG = "log_*.txt";
    private const string EARLIER = "_earlier.txt";
    /// <summary>Where no file has anything to read: whoever writes it holds this byte.</summary>
    private const long HELD = long.MaxValue - 1;
    private const int HELD_ON_LINUX = 11, HELD_ON_WINDOWS = unchecked((int)0x80070021);
    private const int MOST_GAMES = 100;

    /// <summary>
    /// For all files that take whatever is told. The usual one fails at half a character, and at everything after it.
    /// </summary>
    internal static readonly Encoding Plain = new UTF8Encoding(encoderShouldEmitUTF8Identifier: false);

    private readonly bool mCanClear;
    private StreamWriter? mStreamWriter;
    private bool mHasFailed;

    /// <param name="rewrite">Begin an empty file, which can be emptied again; else go on with what there is.</param>
    public KxLogWriter(string user, bool rewrite)
    {
        mCanClear = rewrite;
        string name = FileName = string.Format(LOG_NAME, Folder, DateTime.Now.ToString("yyyyMMdd"), ToFileName(user));
        Try(() =>
        {
            Files.CreatePrivate(Folder);
            DeleteOldest();
            for (int game = 2; !TryOpen(rewrite) && game <= MOST_GAMES; game++)
                FileName = $"{Path.ChangeExtension(name, null)}_{game}.txt";
        });
    }

    public string FileName { get; private set; }
    public bool IsOpen => mStreamWriter is not null;

    public static string Folder =>
        GlobalContext.isMobilePlatform ? App.PersistentPath + "/Logs" : App.DataPath + "/../Logs";

    public void WriteLog(string msg) => Try(() =>
    {
        if (mStreamWriter?.BaseStream.Position > LARGEST && !mCanClear)
            BeginAnew();
        mStreamWriter?.WriteLine(msg);
    });

    /// <summary>Empties a file that is rewritten as a whole.</summary>
    public void ClearLog()
    {
        if (mCanClear)
            Try(() => mStreamWriter?.BaseStream.SetLength(0));
    }

    public void Destroy()
    {
        Try(() => mStreamWriter?.Dispose());
        mStreamWriter = null;
    }

    /// <returns>False when another game writes this file.</returns>
    private bool TryOpen(bool isEmpty)
    {
        var file = new FileStream(FileName, FileMode.OpenOrCreate, FileAccess.Write, FileShare.ReadWrite | FileShare.Delete);
        try
        {
            if (OperatingSystem.IsLinux() || OperatingSystem.IsWindows())
                file.Lock(HELD, 1);
        }
        catch (IOException e) when (e.HResult is HELD_ON_LINUX or HELD_ON_WINDOWS)
        {
            file.Dispose();
            return false;
        }
        catch (IOException)
        {
            // Not every file system has locks. Without them two games of one user share their file.
        }
        if (isEmpty)
            file.SetLength(0);
        file.Seek(0, SeekOrigin.End);
        mStreamWriter = new StreamWriter(file, Plain) { AutoFlush = true };
        return true;
    }

    private void BeginAnew()
    {
        mStreamWriter?.Dispose();
        mStreamWriter = null;
        string earlier = Path.ChangeExtension(FileName, null) + EARLIER;
        File.Move(FileName, earlier, overwrite: true);
        TryOpen(isEmpty: true);
        mStreamWriter?.WriteLine(
            $"(This file was full. What came before stands in {Path.GetFileName(earlier)}; still older lines are left out.)");
    }

    private static void DeleteOldest()
    {
        long kept = 0;
        foreach (FileInfo log in new DirectoryInfo(Folder).GetFiles(ANY_LOG).OrderByDescending(log => log.LastWriteTimeUtc))
            if ((kept += log.Length) > MOST_KEPT)
                Files.TryDelete(log.FullName);
    }

    /// <summary>The name comes from the player: whatever it is, the file stays in the log folder.</summary>
    private static string ToFileName(string user) =>
        string.Concat(user.Take(64).Select(c => char.IsLetterOrDigit(c) || c is '-' or '_' or '@' ? c : '_'));

    /// <summary>
    /// Logs the first failure in a row only: the log leads back here, and a full disk would fill it without end.
    /// </summary>
    private void Try(Action write)
    {
        try
        {
            write();
            mHasFailed = false;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException or ObjectDisposedException)
        {
            if (!mHasFailed)
                Log.Error($"The log file {FileName} can't be written: {e.Message}");
            mHasFailed = true;
        }
    }
}
