using System.Globalization;
using System.Text;
using Engine;

namespace Kestrun.Game;

/// <content>
/// What a start begins with. An update may hold anything, and nobody may be kept by it from the next one, nor from playing alone:
/// after a start that came to nothing, the package's files lead the way. While one is under way, a mark lies in the writable
/// copy, which tells the next one how it ended.
/// </content>
public sealed partial class VersionMgr
{
    private const string START_MARK_NAME = "starting.txt";

    /// <summary>
    /// Holds the version that has failed, or would be to blame if the game died now; 0 while the start is on its way to its update.
    /// It stays open, so that another game of the same player doesn't take this start for one that has died.
    /// </summary>
    private FileStream? mStartMark;
    private bool mIsStarting;
    private bool mIsUpdateAside;
    /// <summary>It began with the files of an update.</summary>
    private bool mBeganWithUpdate;
    /// <summary>An update with which the game didn't come up; 0 for none.</summary>
    private ulong mFailedVersion;

    /// <summary>The game works with what an update has brought, not just with its package.</summary>
    public bool IsUpdateUsed => mBeganWithUpdate || mUpdateVersionFile is not null;

    /// <summary>The server has nothing newer than what didn't start here.</summary>
    public bool HasOnlyFailedVersion => mFailedVersion != 0 && mFailedVersion == mServerResVersion;

    private ulong UsedVersion => mUpdateVersionFile is null ? mResVersionInSD : mUpdateResVersion;

    /// <summary>Whoever closes a game that is still loading has nothing against its version.</summary>
    public override void Uninit() => LeaveMark();

    /// <summary>Finds out how the last start has ended, and with it what this one begins with.</summary>
    public void BeginStart()
    {
        bool isAnother = mIsStarting;
        mIsStarting = true;
        if (mStartMark is null && TakeMark() is { Length: > 0 } mark)
        {
            isAnother = true;
            if (mFailedVersion == 0 && ulong.TryParse(mark, CultureInfo.InvariantCulture, out ulong version))
                mFailedVersion = version;
        }
        mIsUpdateAside = mFailedVersion != 0 || isAnother && GlobalContext.isUpdating;
        if (mIsUpdateAside)
            LogHelper.Info("The last start came to nothing. This one begins with the package's files.");
    }

    /// <summary>If the game dies from now on, or hangs, the version in use is to blame.</summary>
    public void BeginTrial()
    {
        if (mStartMark is null)
            TakeMark();
        // Another one has taken the place of what failed, or the player wants it again.
        if (IsUpdateUsed)
            mFailedVersion = 0;
        WriteMark(IsUpdateUsed ? UsedVersion : mFailedVersion);
    }

    /// <summary>The version in use has led as far as the update. What comes now may take any time.</summary>
    public void EndTrial() => WriteMark(mFailedVersion);

    /// <summary>The game is there: its first window is open.</summary>
    public void EndStart()
    {
        mIsStarting = false;
        LeaveMark();
    }

    /// <summary>
    /// The game can't go on with the files that it has. Where they are an update's, it begins anew with the package's, and doesn't
    /// take that version again unless the player wants it.
    /// </summary>
    /// <returns>False when they are the package's own.</returns>
    public bool TryWithoutUpdate()
    {
        if (!IsUpdateUsed)
            return false;
        mFailedVersion = UsedVersion;
        LogHelper.Warning($"The game can't go on with the files of version {mFailedVersion}. It begins again with the package's.");
        Places.Restart();
        return true;
    }

    /// <summary>The player wants it all the same.</summary>
    public void ForgiveFailedVersion() => mFailedVersion = 0;

    /// <returns>What the last start has left there; null also while another game is starting, which has the mark.</returns>
    private string? TakeMark()
    {
        try
        {
            mStartMark = new FileStream(CommonHelper.PathCombine(Places.sdAbPath, START_MARK_NAME),
                FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
            return new StreamReader(mStartMark).ReadToEnd();
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            return null;
        }
    }

    private void WriteMark(ulong version)
    {
        if (mStartMark is null)
            return;
        try
        {
            mStartMark.SetLength(0);
            mStartMark.Write(Encoding.ASCII.GetBytes(version.ToString(CultureInfo.InvariantCulture)));
            mStartMark.Flush();
        }
        catch (IOException e)
        {
            LogHelper.Warning(e.Message);
        }
    }

    /// <summary>It stays if it has something to tell the next start.</summary>
    private void LeaveMark()
    {
        if (mStartMark is null)
            return;
        bool isUnderWay = mIsStarting && GlobalContext.isUpdating && currentResVersion == 0;
        bool isNeeded = mFailedVersion != 0 || isUnderWay;
        if (isNeeded)
            WriteMark(mFailedVersion);
        else
            // Another game may open it before it has gone.
            mStartMark.SetLength(0);
        mStartMark.Dispose();
        if (!isNeeded)
            Files.TryDelete(mStartMark.Name);
        mStartMark = null;
    }
}
