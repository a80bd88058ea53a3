using System.Globalization;

namespace Kestrun.Game;

/// <content>
/// Protects the player from faulty updates. An update can even contain scripts that crash the game, but it must never
/// prevent the next update, nor playing offline. Two rules ensure that:
/// <list type="number">
/// <item>A marker file exists from the start of the game until its first window is open. If a start finds the marker of
/// an earlier start, and if it looks for updates, it begins with the package's files, which are known to work. It uses
/// the downloads again after it has asked the server for the newest version.</item>
/// <item>If the game has failed twice with the same version, the player chooses: try this version again, or play with
/// the package's content. The version may be fine, because the game can't distinguish a crash from a player who kills
/// it.</item>
/// </list>
/// Failures are only counted while the game loads files: at the start, after the update, and offline also when it
/// changes the scene. They aren't counted while the game waits for a server, which can take any time.
/// </content>
public sealed partial class VersionMgr
{
    private const string START_MARKER_NAME = "starting.txt";
    /// <summary>
    /// The number of failures after which a version is only used if the player agrees. One isn't enough, because a
    /// single failure can have other reasons, such as a power cut or an impatient player.
    /// </summary>
    private const int MAX_FAILURES = 2;

    /// <summary>The marker file, which shows that the game is still starting; null after a successful start.</summary>
    private StartMarkerFile? mStartMarker;
    /// <summary>True if this start began with the package's files and ignored the downloads.</summary>
    private bool mHasStartedWithPackageOnly;
    /// <summary>True if the open bundles may belong to another version than the one that this start uses.</summary>
    private bool mAreOpenBundlesOutdated;
    /// <summary>
    /// The downloaded version whose failures are counted. Stays the same while the game uses the package's files.
    /// </summary>
    private ulong mTriedVersion;
    /// <summary>
    /// How often the version in <see cref="mTriedVersion"/> has failed since the player last entered a scene with it.
    /// </summary>
    private int mTriedVersionFailures;
    /// <summary>True while the end of the game, or a new start, counts as a failure of the version in use.</summary>
    private bool mIsCountingFailures;
    /// <summary>
    /// True if the player has chosen to play with the package's content. The choice lasts until the game ends.
    /// </summary>
    private bool mIsPackageChosen;
    /// <summary>
    /// Identifies the installed package in the marker file. The failures of an older package don't count.
    /// </summary>
    private string mPackageId = "";

    /// <summary>True if the game uses files of an update, and not only those of its package.</summary>
    public bool IsUsingUpdate => VersionInUse > GetResVersionInPack();

    /// <summary>
    /// True if the version that the game should use has failed too often on this device. That is the server's newest
    /// version, or without updates the installed one.
    /// </summary>
    public bool HasVersionFailed
    {
        get
        {
            if (mTriedVersionFailures < MAX_FAILURES)
                return false;
            if (GlobalContext.isUpdateEnabled)
                return mTriedVersion == mServerResVersion;
            // The failed version may be newer than the installed one, and not be complete yet. Its files have replaced
            // those of the installed version, so the installed version counts as failed, too.
            return mInstalledResVersion > GetResVersionInPack();
        }
    }

    /// <summary>True if a version has failed too often, and the player has chosen the package's content instead.</summary>
    public bool IsPackageChosen => mIsPackageChosen && HasVersionFailed;

    private ulong VersionInUse => mUpdateVersionFile is null ? mResVersionInSD : mUpdateResVersion;

    /// <summary>
    /// Decides whether the game ignores the downloads and begins with the package's files. Must be called at the
    /// beginning of each start and of each new login.
    /// </summary>
    public void ChooseFilesForStart()
    {
        // The last login hasn't reached the end of the counting, so it has failed.
        if (mIsCountingFailures)
            mTriedVersionFailures++;
        // The marker file exists from the beginning of a start until its first window is open. If it is still open here,
        // the last login of this run is unfinished. If it only exists on the disk, an earlier run of the game is.
        bool isLastStartUnfinished = mStartMarker is not null;
        if (!isLastStartUnfinished)
            OpenStartMarker(out isLastStartUnfinished);

        bool hadStartedWithPackageOnly = mHasStartedWithPackageOnly;
        bool hasVersionFailed = mTriedVersionFailures >= MAX_FAILURES;
        // The downloads may be the reason for an unfinished start. Ignore them until the server has been asked for a newer
        // version. Without updates the game would never use them again, so then one unfinished start isn't enough.
        bool mustAskServerFirst = isLastStartUnfinished && GlobalContext.isUpdateEnabled;
        mHasStartedWithPackageOnly = hasVersionFailed || mustAskServerFirst;
        // Bundles stay open when the player logs in again. If the last start or this one ignores the downloads, the open
        // bundles may be of another version than the files that this start uses.
        mAreOpenBundlesOutdated = hadStartedWithPackageOnly || mHasStartedWithPackageOnly;
        if (mHasStartedWithPackageOnly)
            LogHelper.Info("The last start failed. This one begins with the package's files.");
    }

    /// <summary>
    /// From now on, if the game dies, hangs or starts again, this counts as a failure of the version in use. Must be
    /// called before the game loads files that a faulty update may have changed.
    /// </summary>
    public void StartCountingFailures()
    {
        // The marker file stores the number of failures, so that the next start of the game can read it.
        if (mStartMarker is null)
            OpenStartMarker(out _);
        if (IsUsingUpdate && VersionInUse != mTriedVersion)
        {
            mTriedVersion = VersionInUse;
            mTriedVersionFailures = 0;
        }
        mIsCountingFailures = IsUsingUpdate;
        WriteStartMarker();
    }

    /// <summary>From now on, nothing counts as a failure of the version in use.</summary>
    public void StopCountingFailures()
    {
        mIsCountingFailures = false;
        WriteStartMarker();
    }

    /// <summary>
    /// Marks this start as successful. Must be called when a window has opened, so that the player can do something.
    /// </summary>
    /// <param name="hasEnteredScene">
    /// True if the player has entered a scene. This shows that the version in use works, so its failures are forgotten.
    /// </param>
    public void OnFirstWindowOpened(bool hasEnteredScene)
    {
        if (hasEnteredScene && IsUsingUpdate)
            mTriedVersionFailures = 0;
        StopCountingFailures();
        if (mTriedVersionFailures == 0)
            DeleteStartMarker();
    }

    /// <summary>
    /// Restarts the game if it can't continue with its files, and some of these files came with an update. The restart
    /// counts as a failure of that version.
    /// </summary>
    /// <returns>
    /// False if the game uses only the package's files. A restart wouldn't help then, so there is none.
    /// </returns>
    public bool TryRestartWithoutUpdate()
    {
        if (!IsUsingUpdate)
            return false;
        // Count this restart as a failure. Otherwise the game could restart with the same version again and again.
        StartCountingFailures();
        LogHelper.Warning($"The game can't go on with the files of version {mTriedVersion}, and restarts.");
        AppManager.Restart();
        return true;
    }

    /// <summary>
    /// Allows the game to use the failed version again, because the player wants to try it. After one more failure, the
    /// player is asked again.
    /// </summary>
    public void AllowFailedVersionAgain() => mTriedVersionFailures = MAX_FAILURES - 1;

    /// <summary>
    /// Stays with the package's content, because the player doesn't want to try the failed version again. A later
    /// version is installed without asking.
    /// </summary>
    public void ChoosePackage() => mIsPackageChosen = true;

    /// <summary>
    /// Stops counting without a failure of the version, because the player has closed the game. If the game was still
    /// looking for updates, the marker file stays: the version in use may be what prevented the update.
    /// </summary>
    public override void Uninit()
    {
        bool isBeforeUpdate = GlobalContext.isUpdateEnabled && currentResVersion == 0;
        if (mTriedVersionFailures == 0 && !isBeforeUpdate)
            DeleteStartMarker();
        StopCountingFailures();
        mStartMarker?.Close();
    }

    /// <summary>
    /// Creates the marker file, or opens the one of an earlier start and reads which version has failed how often.
    /// </summary>
    /// <param name="isEarlierStartUnfinished">True if an earlier start of the same package has left the file.</param>
    private void OpenStartMarker(out bool isEarlierStartUnfinished)
    {
        mStartMarker = new StartMarkerFile(CommonHelper.PathCombine(AppManager.sdAbPath, START_MARKER_NAME));
        mPackageId = GetPackageId();
        // The text consists of the version, its number of failures, and the ID of the package.
        string[] parts = mStartMarker.PreviousText.Split(' ', count: 3);
        isEarlierStartUnfinished = parts.Length == 3 && parts[2] == mPackageId;
        if (!isEarlierStartUnfinished)
            return;
        if (ulong.TryParse(parts[0], CultureInfo.InvariantCulture, out ulong version) &&
            int.TryParse(parts[1], CultureInfo.InvariantCulture, out int failures))
        {
            mTriedVersion = version;
            mTriedVersionFailures = failures;
        }
    }

    private void WriteStartMarker()
    {
        // Count the failure in advance, because a game that dies can't do it any more.
        int failures = mIsCountingFailures ? mTriedVersionFailures + 1 : mTriedVersionFailures;
        mStartMarker?.Write(string.Create(CultureInfo.InvariantCulture, $"{mTriedVersion} {failures} {mPackageId}"));
    }

    private void DeleteStartMarker()
    {
        mStartMarker?.Delete();
        mStartMarker = null;
    }
}
