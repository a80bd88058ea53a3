using System.Globalization;
using Engine;

namespace Kestrun.Test;

/// <summary>
/// The base class of test cases and measurements that run in the game. A derived class with a parameterless constructor
/// can be started by its class name.
/// </summary>
public abstract class BaseCase
{
    /// <summary>True if the case ends before the scene changes, false if it continues in the next scene.</summary>
    public bool destoryChangeScene = true;

    private StreamWriter? mStreamWriter;

    public virtual void AfterChangeScene() { }

    /// <summary>
    /// Starts the case. If the method throws an exception, the message is shown to the user, and <see cref="Exit"/> is
    /// called.
    /// </summary>
    public abstract void Enter(string[] param);

    /// <summary>Removes everything that the case has created. The case may have been interrupted at any point.</summary>
    public abstract void Exit();

    /// <summary>Called in each frame.</summary>
    public abstract void Update();

    /// <summary>True if the case has finished.</summary>
    public abstract bool CanQuit();

    /// <summary>
    /// Writes a line of results to the log and to a file. The file is created with the first line, and its name begins
    /// with the current time.
    /// </summary>
    public void WriteFile(string fileName, string msg)
    {
        LogHelper.Info(msg);
        try
        {
            mStreamWriter ??= CreateFile(fileName);
            mStreamWriter.WriteLine(msg);
            mStreamWriter.Flush();
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.Error(e.Message);
        }
    }

    /// <summary>
    /// Closes the results file. Cases that use <see cref="WriteFile"/> must call this method in <see cref="Exit"/>.
    /// </summary>
    public void DestoryFile()
    {
        mStreamWriter?.Dispose();
        mStreamWriter = null;
    }

    /// <exception cref="FormatException">The parameter is missing or isn't an integer.</exception>
    protected static int ParseInt(string[] param, int index)
    {
        string text = index < param.Length ? param[index] : "";
        return int.TryParse(text, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out int value)
            ? value
            : throw new FormatException($"value {index + 1} must be a whole number, not \"{text}\"");
    }

    private StreamWriter CreateFile(string fileName)
    {
        string folder = App.Platform is AppPlatform.Windows or AppPlatform.MacOS
            ? App.DataPath + "/../Logs/"
            : App.PersistentPath + "/Logs/";
        Directory.CreateDirectory(folder);
        string path = folder + DateTime.Now.ToString("yyMMddHHmmss", CultureInfo.InvariantCulture) + "_" + fileName;
        // Write without a buffer. A full disk would otherwise cause a second error when the file is closed.
        var file = new FileStream(path, FileMode.Append, FileAccess.Write, FileShare.ReadWrite, bufferSize: 0);
        return new StreamWriter(file, KxLogWriter.TolerantEncoding);
    }
}
