using Engine;

namespace Kestrun;

/// <summary>
/// Writes the engine's log to a file for each user and day, and loads the platform settings. It is the first manager
/// that starts, so that the log contains the start of all others.
/// </summary>
public sealed partial class LogManager : KxSingleton<LogManager>
{
    private const KxLogLevel ALL_LEVELS = KxLogLevel.DEBUG | KxLogLevel.INFO | KxLogLevel.WARNING | KxLogLevel.ERROR |
        KxLogLevel.EXCEPT | KxLogLevel.CRITICAL;
    /// <summary>
    /// The maximum number of characters that wait to be written to the file. The oldest lines above this limit are only
    /// in the console.
    /// </summary>
    private const int MAX_WAITING_CHARACTERS = 1 << 20;

    private readonly Queue<string> mWaitingLines = new();
    private int mWaitingLength;
    private int mDroppedLineCount;
    private KxLogWriter? mLogWriter;
    private bool mWriteLog;
    /// <summary>True if lines are written together every few seconds, not one by one.</summary>
    private bool mDelayWrite;
    private string mCurUser = "";

    /// <summary>The levels that are written to the file.</summary>
    public KxLogLevel mCurrLogLevel = ALL_LEVELS;

    public override void Init()
    {
        // Desktops write log files by default, because developers and players can find them there. Phones only write
        // them if the setting is on.
        int defaultSetting = App.Platform is AppPlatform.Android or AppPlatform.IOS ? 0 : 1;
        GlobalConstant.IS_SHOW_LOG = Prefs.GetInt(Setting.IS_SHOW_LOG, defaultSetting) == 1;
        LoadPlatFormCfg();
        mWriteLog = GlobalConstant.IS_SHOW_LOG;
        if (GlobalContext.isMobilePlatform)
        {
            mDelayWrite = true;
            CallRepeatedly(delay: 5, period: 30, WriteFile);
        }
        if (mWriteLog)
            Log.Received += LogCallbackFunc;
        StartListingBundles();
    }

    public override void Uninit()
    {
        Log.Received -= LogCallbackFunc;
        StopListingBundles();
    }

    /// <summary>
    /// Writes the log to this user's file from now on. The file also gets the lines that were logged before the first
    /// user was known, unless there were too many.
    /// </summary>
    public void InitLog(string user)
    {
        if (user == mCurUser)
            return;
        mCurUser = user;
        if (mLogWriter is not null)
            Destroy();
        if (mWriteLog)
            mLogWriter = new KxLogWriter(user, rewrite: false);
        OpenBundleLogFile();
    }

    /// <summary>Writes the waiting lines and closes the files. The manager itself continues to exist.</summary>
    public new void Destroy()
    {
        if (mWriteLog)
        {
            WriteFile();
            mLogWriter?.Destroy();
            mLogWriter = null;
        }
        CloseBundleLogFile();
    }

    public void WriteFile()
    {
        if (mLogWriter is null || mWaitingLines.Count == 0)
            return;
        if (mDroppedLineCount > 0)
            mLogWriter.WriteLog($"({mDroppedLineCount} older lines were dropped.)");
        mLogWriter.WriteLog(string.Join('\n', mWaitingLines));
        mWaitingLines.Clear();
        mWaitingLength = 0;
        mDroppedLineCount = 0;
    }

    private void LogCallbackFunc(LogLine line)
    {
        KxLogLevel level = line.Level switch
        {
            LogLevel.Warning => KxLogLevel.WARNING,
            LogLevel.Error => KxLogLevel.ERROR,
            LogLevel.Exception => KxLogLevel.EXCEPT,
            _ => KxLogLevel.DEBUG,
        };
        if ((mCurrLogLevel & level) == 0)
            return;

        string text = $"{line.Time:yyyy-MM-dd HH:mm:ss,fff} [{level}]: {line.Text}";
        AddWaitingLine(level == KxLogLevel.ERROR ? $"{text}\n{line.Stack}" : text);
        if (!mDelayWrite)
            WriteFile();
    }

    /// <summary>
    /// Adds a line to those that wait to be written, and drops the oldest ones if there are too many.
    /// </summary>
    private void AddWaitingLine(string text)
    {
        mWaitingLines.Enqueue(text);
        mWaitingLength += text.Length;
        while (mWaitingLength > MAX_WAITING_CHARACTERS && mWaitingLines.Count > 1)
        {
            string oldest = mWaitingLines.Dequeue();
            mWaitingLength -= oldest.Length;
            mDroppedLineCount++;
        }
    }
}
