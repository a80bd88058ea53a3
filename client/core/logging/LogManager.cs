using Engine;

namespace Kestrun;

/// <summary>
/// Writes the engine's log into a file for each user and day, and knows the platform's settings. The first manager of
/// all, so that it hears how the others start.
/// </summary>
public sealed partial class LogManager : KxSingleton<LogManager>
{
    private const KxLogLevel ALL_LEVELS = (KxLogLevel)63;
    /// <summary>Characters that may wait for a file. The console has had them all.</summary>
    private const int MOST_WAITING = 1 << 20;

    private readonly Queue<string> mWaiting = new();
    private int mWaitingLength;
    private int mLeftOut;
    private KxLogWriter? mLogWriter;
    private bool mWriteLog;
    private bool mDelayWrite;
    private string mCurUser = "";

    /// <summary>The levels that are written.</summary>
    public KxLogLevel mCurrLogLevel = ALL_LEVELS;

    public override void Init()
    {
        // Developers and players on desktops can find the files; a phone writes them only when asked to.
        int byDefault = App.Platform is AppPlatform.Android or AppPlatform.IOS ? 0 : 1;
        GlobalConstant.IS_SHOW_LOG = Prefs.GetInt(Setting.IS_SHOW_LOG, byDefault) == 1;
        LoadPlatFormCfg();
        mWriteLog = GlobalConstant.IS_SHOW_LOG;
        if (GlobalContext.isMobilePlatform)
        {
            mDelayWrite = true;
            Every(5, 30, WriteFile);
        }
        if (mWriteLog)
            Log.Received += LogCallbackFunc;
        StartBundleLog();
    }

    public override void Uninit()
    {
        Log.Received -= LogCallbackFunc;
        StopBundleLog();
    }

    /// <summary>
    /// From now on the log goes into this user's file. What was logged before the first user is known is kept for it, as
    /// far as there is room.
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
        OpenBundleLog();
    }

    /// <summary>Writes what is left and closes the files. The manager lives on.</summary>
    public new void Destroy()
    {
        if (mWriteLog)
        {
            WriteFile();
            mLogWriter?.Destroy();
            mLogWriter = null;
        }
        CloseBundleLog();
    }

    public void WriteFile()
    {
        if (mLogWriter is null || mWaiting.Count == 0)
            return;
        if (mLeftOut > 0)
            mLogWriter.WriteLog($"({mLeftOut} older lines are left out.)");
        mLogWriter.WriteLog(string.Join('\n', mWaiting));
        mWaiting.Clear();
        mWaitingLength = mLeftOut = 0;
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
        Keep(level == KxLogLevel.ERROR ? $"{text}\n{line.Stack}" : text);
        if (!mDelayWrite)
            WriteFile();
    }

    /// <summary>Lets the oldest lines go where there is no room for all.</summary>
    private void Keep(string text)
    {
        mWaiting.Enqueue(text);
        mWaitingLength += text.Length;
        for (; mWaitingLength > MOST_WAITING && mWaiting.Count > 1; mLeftOut++)
            mWaitingLength -= mWaiting.Dequeue().Length;
    }
}
