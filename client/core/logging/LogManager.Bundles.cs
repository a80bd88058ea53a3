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

    // There is no hero yet whose level could count.
    private void OnLoadResourcesAB(string abPath) => mABsLoadLevel.TryAdd(abPath, 0);

    private void OnSceneLoaded(string scene) => WriteResLog();
}
