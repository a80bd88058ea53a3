using System.Globalization;
using Engine;

namespace Kestrun.Test;

/// <summary>
/// Something that is tried or measured in the running game. Who derives from it and has a constructor without arguments can
/// be started by his class's name.
/// </summary>
public abstract class BaseCase
{
    /// <summary>It ends before another scene opens. One that goes on there says so.</summary>
    public bool destoryChangeScene = true;

    private StreamWriter? mStreamWriter;

    public virtual void AfterChangeScene() { }

    /// <summary>Begins. What it throws is told to whoever started it, and <see cref="Exit"/> follows.</summary>
    public abstract void Enter(string[] param);

    /// <summary>Takes away what the case has made, however far that had come.</summary>
    public abstract void Exit();

    /// <summary>One step in each frame.</summary>
    public abstract void Update();

    /// <summary>It has finished.</summary>
    public abstract bool CanQuit();

    /// <summary>Writes a line of the results, which also stands in the log. The first one names the file by its time.</summary>
    public void WriteFile(string fileName, string msg)
    {
        LogHelper.Info(msg);
        try
        {
            mStreamWriter ??= Open(fileName);
            mStreamWriter.WriteLine(msg);
            mStreamWriter.Flush();
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.Error(e.Message);
        }
    }

    /// <summary>Whoever has written results closes their file when he exits.</summary>
    public void DestoryFile()
    {
        mStreamWriter?.Dispose();
        mStreamWriter = null;
    }

    /// <exception cref="FormatException">There is no such value, or it isn't a whole number.</exception>
    protected static int ToInt(string[] param, int place)
    {
        string text = place < param.Length ? param[place] : "";
        return int.TryParse(text, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out int value)
            ? value
            : throw new FormatException($"value {place + 1} must be a whole number, not \"{text}\"");
    }

    private StreamWriter Open(string fileName)
    {
        string folder = App.Platform is AppPlatform.Windows or AppPlatform.MacOS
            ? App.DataPath + "/../Logs/"
            : App.PersistentPath + "/Logs/";
        Directory.CreateDirectory(folder);
        string path = folder + DateTime.Now.ToString("yyMMddHHmmss", CultureInfo.InvariantCulture) + "_" + fileName;
        // Without a buffer, or a full disk would be reported once more when the file closes.
        return new StreamWriter(
            new FileStream(path, FileMode.Append, FileAccess.Write, FileShare.ReadWrite, bufferSize: 0), KxLogWriter.Plain);
    }
}
