namespace Kestrun.Packer;

/// <summary>
/// One packer at a time works on an output, for each takes what lies there for its own. Whoever comes second waits, and
/// finds most of his work done. So does whoever wants to copy an output as a whole.
/// </summary>
public static class OutputLock
{
    public const string FILE_NAME = "lock";

    private static readonly TimeSpan mPause = TimeSpan.FromMilliseconds(100);

    /// <returns>The output belongs to the caller until he disposes it, or ends.</returns>
    public static IDisposable Take(string output)
    {
        Directory.CreateDirectory(output);
        string file = Path.Combine(output, FILE_NAME);
        for (bool isTold = false; ; isTold = true)
        {
            try
            {
                return new FileStream(file, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
            }
            catch (IOException) when (File.Exists(file))
            {
                if (!isTold)
                    Console.Error.WriteLine($"Another packer is at work in {output}. This one goes on after it.");
                Thread.Sleep(mPause);
            }
        }
    }
}
