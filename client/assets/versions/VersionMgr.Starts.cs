using System.Globalization;

namespace Kestrun.Game;

/// <content>
/// What a start begins with. An update may hold anything, and nobody may be kept by it from the next one, nor from playing alone.
/// Two rules see to that:
/// <list type="number">
/// <item>A start has a mark on the disk until its first window is open. Who finds one there, and looks for updates, begins with the
/// package's files, for these are known to get there. The downloads count again once the server has been asked.</item>
/// <item>A version has two tries. When the game has died or broken off with it twice, that version isn't taken again, unless the
/// player wants it.</item>
/// </list>
/// A trial lasts while files are put to use: those with which the start begins, then the newest ones, and for who plays alone those
/// of a place. In between the game asks its servers, which may take any time.
/// </content>
public sealed partial class VersionMgr
{
    private const string START_MARK_NAME = "starting.txt";
    /// <summary>Once, it may have been a power cut, or a player without patience.</summary>
    private const int TRIES = 2;

    /// <summary>Null once all is well.</summary>
    private StartMark? mStartMark;
    /// <summary>This start began with the package's files, whatever updates have brought.</summary>
    private bool mIsUpdateAside;
    /// <summary>The version that was tried last.</summary>
    private ulong mTriedVersion;
    /// <summary>How often the game has failed with it since it last led into a place.</summary>
    private int mFailures;
    private bool mIsOnTrial;

    /// <summary>The game works with what an update has brought, not just with its package.</summary>
    public bool IsUpdateUsed => UsedVersion > GetResVersionInPack();

    /// <summary>The server has nothing newer than what doesn't start here.</summary>
    public bool HasOnlyFailedVersion => mFailures >= TRIES && mTriedVersion == mServerResVersion;

    private ulong UsedVersion => mUpdateVersionFile is null ? mResVersionInSD : mUpdateResVersion;

    /// <summary>Decides what this start begins with.</summary>
    public void BeginStart()
    {
        if (mIsOnTrial)
            mFailures++;
        bool isUnfinished = mStartMark is not null || TakeMark();
        mIsUpdateAside = isUnfinished && GlobalContext.isUpdating || mFailures >= TRIES;
        if (mIsUpdateAside)
            LogHelper.Info("The last start came to nothing. This one begins with the package's files.");
    }

    /// <summary>If the game dies from now on, has to be killed or begins anew, it has failed with the version in use.</summary>
    public void BeginTrial()
    {
        if (mStartMark is null)
            TakeMark();
        if (IsUpdateUsed && UsedVersion != mTriedVersion)
            (mTriedVersion, mFailures) = (UsedVersion, 0);
        mIsOnTrial = IsUpdateUsed;
        WriteMark();
    }

    /// <summary>Whatever happens from now on says nothing about the version.</summary>
    public void EndTrial()
    {
        mIsOnTrial = false;
        WriteMark();
    }

    /// <summary>A window is open: the game is there.</summary>
    /// <param name="isInPlace">So the version in use has proved itself.</param>
    public void EndStart(bool isInPlace)
    {
        if (isInPlace && IsUpdateUsed)
            mFailures = 0;
        EndTrial();
        if (mFailures == 0)
            RemoveMark();
    }

    /// <summary>The game can't go on with the files that it has. Where some are an update's, it begins anew.</summary>
    /// <returns>False when they are the package's own.</returns>
    public bool TryAnotherStart()
    {
        if (!IsUpdateUsed)
            return false;
        BeginTrial();
        LogHelper.Warning($"The game can't go on with the files of version {mTriedVersion}, and begins anew.");
        Places.Restart();
        return true;
    }

    /// <summary>The player wants the version that has failed all the same.</summary>
    public void AllowAnotherTry() => mFailures = TRIES - 1;

    /// <summary>
    /// Whoever closes a game that is still loading has nothing against its version. But that may have kept him from the next one.
    /// </summary>
    public override void Uninit()
    {
        bool isBeforeUpdate = GlobalContext.isUpdating && currentResVersion == 0;
        if (mFailures == 0 && !isBeforeUpdate)
            RemoveMark();
        EndTrial();
        mStartMark?.Leave();
    }

    /// <returns>Whether the last start has left it there.</returns>
    private bool TakeMark()
    {
        mStartMark = new StartMark(CommonHelper.PathCombine(Places.sdAbPath, START_MARK_NAME));
        if (mStartMark.LastWords.Split(' ') is [var version, var failures] &&
            ulong.TryParse(version, CultureInfo.InvariantCulture, out ulong tried) &&
            int.TryParse(failures, CultureInfo.InvariantCulture, out int times))
            (mTriedVersion, mFailures) = (tried, times);
        return mStartMark.LastWords != "";
    }

    private void WriteMark() => mStartMark?.Write(
        string.Create(CultureInfo.InvariantCulture, $"{mTriedVersion} {(mIsOnTrial ? mFailures + 1 : mFailures)}"));

    private void RemoveMark()
    {
        mStartMark?.Remove();
        mStartMark = null;
    }
}
