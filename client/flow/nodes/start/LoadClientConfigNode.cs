using System.Collections;

namespace Kestrun.Node;

/// <summary>Loads the tables and the texts.</summary>
public sealed class LoadClientConfigNode() : PNode(NodeDefine.LoadClientConfig)
{
    public override void Excute()
    {
        if (TryLock())
            Work(LoadConfig());
    }

    /// <param name="isFirst">False when an update has brought other tables.</param>
    internal static IEnumerator LoadAll(bool isFirst)
    {
        // The store may not be left half full, so these go on when the step is interrupted.
        yield return KxCoroutine.Execute(GlobalContext.streamcfgManager.DoLoad());
        yield return KxCoroutine.Execute(GlobalContext.streamcfgManager.ReLoad());
        GlobalContext.DoLoad(isFirst);
        GlobalContext.langManager.LoadAllHint();
    }

    private IEnumerator LoadConfig()
    {
        yield return LoadAll(isFirst: true);
        Done();
    }
}
