using System.Text;
using Engine;

namespace Kestrun;

/// <content>
/// Writes a list of the asset bundles that were loaded, with the hero's level at that time. Developers use this list to
/// decide which bundles the game loads in advance. It is only written if <see cref="Setting.IS_LOG_LOADING_AB"/> is on.
/// </content>
public sealed partial class LogManager
{
    private const string BUNDLE_LOG_USER = "resources";

    private readonly OrderedDictionary<string, int> mABsLoadLevel = [];
    private KxLogWriter? mResLogWriter;
    private bool mLogLoadAB;
    /// <summary>The level of the last hero that was in the game.</summary>
    private int mABLoadLevel;

    /// <summary>Replaces the content of the file by the current list of bundles.</summary>
    public void WriteResLog()
    {
        if (mResLogWriter is not { IsOpen: true })
            return;
        var text = new StringBuilder();
        foreach ((string path, int level) in mABsLoadLevel)
            text.Append($"{path},{level}\n");
        mResLogWriter.ClearLog();
        mResLogWriter.WriteLog(text.ToString());
    }

    protected override void OnAppQuit() => WriteResLog();

    private void StartListingBundles()
    {
        mLogLoadAB = Prefs.GetInt(Setting.IS_LOG_LOADING_AB) == 1;
        if (!mLogLoadAB)
            return;
        OpenBundleLogFile();
        GlobalContext.onLoadResourceAB += OnLoadResourcesAB;
        Scenes.Loaded += OnSceneLoaded;
    }

    private void StopListingBundles()
    {
        GlobalContext.onLoadResourceAB -= OnLoadResourcesAB;
        Scenes.Loaded -= OnSceneLoaded;
    }

    private void OpenBundleLogFile()
    {
        if (mLogLoadAB)
            mResLogWriter ??= new KxLogWriter(BUNDLE_LOG_USER, rewrite: true);
    }

    private void CloseBundleLogFile()
    {
        mResLogWriter?.Destroy();
        mResLogWriter = null;
    }

    private void OnLoadResourcesAB(string abPath)
    {
        int level = GlobalContext.sceneManager.OrNull()?.GetHeroLvl(defaultLevel: 0) ?? 0;
        if (level > 0)
        {
            mABLoadLevel = level;
        }
        else if (GlobalContext.currContextType == GlobalContext.ContextType.Game)
        {
            // There is no hero while the scene changes, so use the last known level.
            level = mABLoadLevel;
        }
        mABsLoadLevel.TryAdd(abPath, level);
    }

    private void OnSceneLoaded(string scene) => WriteResLog();
}
