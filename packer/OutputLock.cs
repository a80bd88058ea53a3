namespace Kestrun.Packer;

/// <summary>
/// Prevents two packers from changing the same output folder at the same time. The second packer waits until the first
/// one has finished, and then finds most of its work done. Code that copies a whole output folder also uses this lock.
/// </summary>
public static class OutputLock
{
    public const string FILE_NAME = "lock";

    private static readonly TimeSpan mRetryDelay = TimeSpan.FromMilliseconds(100);

    /// <summary>Waits until the output folder is free, and locks it.</summary>
    /// <returns>The lock. It ends when the caller disposes it, or with the process.</returns>
    public static IDisposable Acquire(string output)
    {
        Directory.CreateDirectory(output);
        string file = Path.Combine(output, FILE_NAME);
        bool hasReported = false;
        while (true)
        {
            try
            {
                return new FileStream(file, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
            }
            catch (IOException) when (File.Exists(file))
            {
                if (!hasReported)
                    Console.Error.WriteLine($"Another packer is using {output}. Waiting until it has finished.");
                hasReported = true;
                Thread.Sleep(mRetryDelay);
            }
        }
    }
}
