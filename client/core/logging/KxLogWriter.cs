using System.Text;
using Engine;

namespace Kestrun;

/// <summary>
/// An open log file for one day and user. If a user runs several games at once, each has its own file. When the file is
/// full, it is renamed, replacing the one that was full before, and a new file begins. The oldest files are deleted
/// when all of them together become too large.
/// </summary>
public sealed class KxLogWriter
{
    /// <summary>The maximum size of a log file in bytes.</summary>
    public const int MAX_FILE_SIZE = 8 << 20;
    /// <summary>The maximum size in bytes of all older log files together.</summary>
    public const int MAX_OLD_FILES_SIZE = 32 << 20;

    private const string FILE_NAME_FORMAT = "{0}/log_{1}_{2}.txt";
    private const string FILE_PATTERN = "log_*.txt";
    private const string OLD_FILE_SUFFIX = "_earlier.txt";
    /// <summary>
    /// The position of a byte that the process locks while it writes the file. The byte is far behind the end of the
    /// file, so that other programs can still read the file.
    /// </summary>
    private const long LOCKED_POSITION = long.MaxValue - 1;
    private const int LOCK_ERROR_LINUX = 11, LOCK_ERROR_WINDOWS = unchecked((int)0x80070021);
    /// <summary>The maximum number of games of the same user that have their own log files.</summary>
    private const int MAX_GAMES = 100;
    private const int MAX_USER_LENGTH = 64;

    /// <summary>
    /// The encoding for files that must accept any text. The default encoding of .NET throws an exception at an
    /// incomplete surrogate pair, and then at every text after it.
    /// </summary>
    internal static readonly Encoding TolerantEncoding = new UTF8Encoding(encoderShouldEmitUTF8Identifier: false);

    private readonly bool mCanClear;
    private StreamWriter? mStreamWriter;
    private bool mHasFailed;

    /// <param name="rewrite">
    /// True to begin with an empty file, which <see cref="ClearLog"/> can empty again. False to append to an existing
    /// file.
    /// </param>
    public KxLogWriter(string user, bool rewrite)
    {
        mCanClear = rewrite;
        FileName = string.Format(FILE_NAME_FORMAT, Folder, DateTime.Now.ToString("yyyyMMdd"), ToFileName(user));
        RunAndLogError(() =>
        {
            Files.CreatePrivateFolder(Folder);
            DeleteOldestFiles();
            OpenFirstUnlockedFile(rewrite);
        });
    }

    public string FileName { get; private set; }
    public bool IsOpen => mStreamWriter is not null;

    public static string Folder =>
        GlobalContext.isMobilePlatform ? App.PersistentPath + "/Logs" : App.DataPath + "/../Logs";

    public void WriteLog(string msg) => RunAndLogError(() =>
    {
        // A log that can be cleared is rewritten as a whole each time, so it stays in one file.
        bool isFull = mStreamWriter?.BaseStream.Position > MAX_FILE_SIZE;
        if (isFull && !mCanClear)
            StartNewFile();
        mStreamWriter?.WriteLine(msg);
    });

    /// <summary>Empties the file if it was opened to be rewritten.</summary>
    public void ClearLog()
    {
        if (mCanClear)
            RunAndLogError(() => mStreamWriter?.BaseStream.SetLength(0));
    }

    public void Destroy()
    {
        RunAndLogError(() => mStreamWriter?.Dispose());
        mStreamWriter = null;
    }

    /// <summary>Opens the first file to which no other game is writing. Changes <see cref="FileName"/>.</summary>
    private void OpenFirstUnlockedFile(bool rewrite)
    {
        string firstName = Path.ChangeExtension(FileName, null);
        // If another running game has locked the file, try "name_2.txt", "name_3.txt" and so on.
        bool isOpen = TryOpen(rewrite);
        for (int number = 2; number <= MAX_GAMES && !isOpen; number++)
        {
            FileName = $"{firstName}_{number}.txt";
            isOpen = TryOpen(rewrite);
        }
    }

    /// <param name="rewrite">True to remove the content of an existing file.</param>
    /// <returns>False if another game is writing to this file.</returns>
    private bool TryOpen(bool rewrite)
    {
        var file = new FileStream(FileName, FileMode.OpenOrCreate, FileAccess.Write, FileShare.ReadWrite | FileShare.Delete);
        try
        {
            if (OperatingSystem.IsLinux() || OperatingSystem.IsWindows())
                file.Lock(LOCKED_POSITION, length: 1);
        }
        catch (IOException e) when (e.HResult is LOCK_ERROR_LINUX or LOCK_ERROR_WINDOWS)
        {
            file.Dispose();
            return false;
        }
        catch (IOException)
        {
            // Some file systems don't support locks. On these, two games of the same user write to the same file.
        }
        if (rewrite)
            file.SetLength(0);
        file.Seek(0, SeekOrigin.End);
        mStreamWriter = new StreamWriter(file, TolerantEncoding) { AutoFlush = true };
        return true;
    }

    private void StartNewFile()
    {
        mStreamWriter?.Dispose();
        mStreamWriter = null;
        string earlier = Path.ChangeExtension(FileName, null) + OLD_FILE_SUFFIX;
        File.Move(FileName, earlier, overwrite: true);
        TryOpen(rewrite: true);
        mStreamWriter?.WriteLine(
            $"(This file was full. Its lines are now in {Path.GetFileName(earlier)}; older ones were deleted.)");
    }

    private static void DeleteOldestFiles()
    {
        FileInfo[] logs = new DirectoryInfo(Folder).GetFiles(FILE_PATTERN);
        long totalSize = 0;
        foreach (FileInfo log in logs.OrderByDescending(log => log.LastWriteTimeUtc))
        {
            totalSize += log.Length;
            if (totalSize > MAX_OLD_FILES_SIZE)
                Files.TryDelete(log.FullName);
        }
    }

    /// <summary>
    /// Replaces special characters in a user name. The player chooses this name, so it must not be able to lead to a
    /// file in another folder.
    /// </summary>
    private static string ToFileName(string user)
    {
        return string.Concat(user.Take(MAX_USER_LENGTH).Select(c => IsAllowed(c) ? c : '_'));

        static bool IsAllowed(char c) => char.IsLetterOrDigit(c) || c is '-' or '_' or '@';
    }

    /// <summary>
    /// Runs a file operation. If several fail in a row, only the first error is logged: the message itself would be
    /// written to this file, so a full disk would cause endless errors.
    /// </summary>
    private void RunAndLogError(Action write)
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
