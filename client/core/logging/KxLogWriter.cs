using Engine;

namespace Kestrun;

/// <summary>One open log file: of a day and a user.</summary>
public sealed class KxLogWriter
{
    private const string LOG_NAME = "{0}/log_{1}_{2}.txt";

    private readonly bool mCanClear;
    private StreamWriter? mStreamWriter;
    private bool mHasFailed;

    /// <param name="rewrite">Begin an empty file, which can be emptied again; else go on with what there is.</param>
    public KxLogWriter(string user, bool rewrite)
    {
        mCanClear = rewrite;
        FileName = string.Format(LOG_NAME, Folder, DateTime.Now.ToString("yyyyMMdd"), ToFileName(user));
        Try(() =>
        {
            Directory.CreateDirectory(Folder);
            var file = new FileStream(
                FileName, rewrite ? FileMode.Create : FileMode.Append, FileAccess.Write, FileShare.ReadWrite);
            mStreamWriter = new StreamWriter(file) { AutoFlush = true };
        });
    }

    public string FileName { get; }
    public bool IsOpen => mStreamWriter is not null;

    private static string Folder =>
        GlobalContext.isMobilePlatform ? App.PersistentPath + "/Logs" : App.DataPath + "/../Logs";

    public void WriteLog(string msg) => Try(() => mStreamWriter?.WriteLine(msg));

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
