using Engine;

namespace Kestrun.Game;

/// <summary>The folder into which the game writes: settings, downloads, logs. Without it there is nothing to begin with.</summary>
internal static class DataFolder
{
    /// <summary>Bytes that each start needs.</summary>
    private const int ROOM = 1 << 20;

    // What the systems say of a full disk, or of a player's full share of it.
    private const int NO_SPACE = 28;
    private const int NO_QUOTA = 122;
    private const int NO_SPACE_ON_WINDOWS = 112;

    /// <summary>What is wrong with it, where it lies, and what to do; null when all is well.</summary>
    public static string? FindFault()
    {
        string folder = Path.GetDirectoryName(App.PersistentPath)!;
        try
        {
            // The account's name is in there, which may be all that somebody needs to play its heroes.
            Files.CreatePrivate(App.PersistentPath);
            Try(App.PersistentPath, ROOM);
            // Some may belong to another user, who has started the game once. What else lies in the folder isn't the game's.
            foreach (string inner in Directory.EnumerateDirectories(App.PersistentPath, "*", SearchOption.AllDirectories))
                Try(inner, 0);
            if (Directory.Exists(KxLogWriter.Folder))
                Try(KxLogWriter.Folder, 0);
            return null;
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            LogHelper.Error(e.Message);
            string advice = IsFull(e)
                ? "The disk is full. Please make some room on it."
                : "Please allow the game to write there.";
            return $"The game can't save anything in\n{folder}\n\n{advice}";
        }
    }

    private static void Try(string folder, int size)
    {
        using FileStream file = new(Path.Combine(folder, $"{Guid.NewGuid():N}.try"), FileMode.CreateNew,
            FileAccess.Write, FileShare.None, bufferSize: 0, FileOptions.DeleteOnClose);
        file.Write(new byte[size]);
    }

    private static bool IsFull(Exception e) =>
        (e.HResult & ushort.MaxValue) is NO_SPACE or NO_QUOTA or NO_SPACE_ON_WINDOWS;
}
