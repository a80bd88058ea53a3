using System.Text;
using Engine;

namespace Kestrun;

/// <content>
/// On request, keeps a list of the asset bundles that were loaded and at which level of the hero, from which the
/// preload lists are made.
/// </content>
public sealed partial class LogManager
{
    private const string BUNDLE_LOG_USER = "resources";

    private readonly OrderedDictionary<string, int> mABsLoadLevel = [];
    private KxLogWriter? mResLogWriter;
    private bool mLogLoadAB;
    /// <summary>Of the last hero who was there.</summary>
    private int mABLoadLevel;

    /// <summary>Rewrites the list.</summary>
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

    private void StartBundleLog()
    {
        mLogLoadAB = Prefs.GetInt(Setting.IS_LOG_LOADING_AB) == 1;
        if (!mLogLoadAB)
            return;
        OpenBundleLog();
        GlobalContext.onLoadResourceAB += OnLoadResourcesAB;
        Scenes.Loaded += OnSceneLoaded;
    }

    private void StopBundleLog()
    {
        GlobalContext.onLoadResourceAB -= OnLoadResourcesAB;
        Scenes.Loaded -= OnSceneLoaded;
    }

    private void OpenBundleLog()
    {
        if (mLogLoadAB)
            mResLogWriter ??= new KxLogWriter(BUNDLE_LOG_USER, rewrite: true);
    }

    private void CloseBundleLog()
    {
        mResLogWriter?.Destroy();
        mResLogWriter = null;
    }

    private void OnLoadResourcesAB(string abPath)
    {
        int level = GlobalContext.sceneManager.OrNull()?.GetHeroLvl(0) ?? 0;
        if (level > 0)
            mABLoadLevel = level;
        // On the way to another place there is no hero.
        else if (GlobalContext.currContextType == GlobalContext.ContextType.Game)
            level = mABLoadLevel;
        mABsLoadLevel.TryAdd(abPath, level);
    }

    private void OnSceneLoaded(string scene) => WriteResLog();
}
