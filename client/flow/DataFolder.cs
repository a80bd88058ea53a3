using Engine;

namespace Kestrun.Game;

/// <summary>The folder for settings, downloads and logs. The game can't start if it can't write there.</summary>
internal static class DataFolder
{
    /// <summary>The free space in bytes that every start needs.</summary>
    private const int REQUIRED_BYTES = 1 << 20;

    // The systems' error codes for a full disk and for a user's full disk quota.
    private const int DISK_FULL = 28;
    private const int QUOTA_FULL = 122;
    private const int DISK_FULL_ON_WINDOWS = 112;

    /// <summary>Returns a message for the player if the game can't write to the folder, or null if it can.</summary>
    public static string? FindProblem()
    {
        string folder = Path.GetDirectoryName(App.PersistentPath)!;
        try
        {
            // Other users must not read the folder: it contains the account's name, and that may be enough to log in.
            Files.CreatePrivateFolder(App.PersistentPath);
            CheckWritable(App.PersistentPath, size: REQUIRED_BYTES);
            // Check the subfolders, too, because some may belong to another user who has started the game before. The
            // rest of the data folder isn't checked, because it doesn't belong to the game.
            foreach (string inner in Directory.EnumerateDirectories(App.PersistentPath, "*", SearchOption.AllDirectories))
                CheckWritable(inner, size: 0);
            if (Directory.Exists(KxLogWriter.Folder))
                CheckWritable(KxLogWriter.Folder, size: 0);
            return null;
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            LogHelper.Error(e.Message);
            string advice = IsDiskFull(e)
                ? "The disk is full. Please free some space."
                : "Please give the game permission to write to this folder.";
            return $"The game can't save anything in\n{folder}\n\n{advice}";
        }
    }

    /// <summary>Writes a temporary file of this size to a folder. Throws an exception if that fails.</summary>
    private static void CheckWritable(string folder, int size)
    {
        using FileStream file = new(Path.Combine(folder, $"{Guid.NewGuid():N}.try"), FileMode.CreateNew,
            FileAccess.Write, FileShare.None, bufferSize: 0, FileOptions.DeleteOnClose);
        file.Write(new byte[size]);
    }

    private static bool IsDiskFull(Exception e) =>
        (e.HResult & ushort.MaxValue) is DISK_FULL or QUOTA_FULL or DISK_FULL_ON_WINDOWS;
}
