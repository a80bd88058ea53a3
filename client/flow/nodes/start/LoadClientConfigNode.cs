using System.Collections;
using Engine;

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
        bool hadTexts = GlobalContext.langManager.HasTexts;
        // The store may not be left half full, so this goes on when the step is interrupted.
        Routine? load = KxCoroutine.Execute(LoadTables());
        yield return load;
        if (load is { HasFailed: true })
            throw new InvalidDataException("The tables can't be read.");
        GlobalContext.DoLoad(isFirst);
        GlobalContext.langManager.LoadAllHint();
        // A game may be made without texts, but none loses them by an update that is as it should be.
        bool isWhole = ConfigHelper.GetParamConfig() is { IsEmpty: false } && StreamDataMananger.Instance.DataList.Count > 0 &&
            (GlobalContext.langManager.HasTexts || !hadTexts);
        if (!isWhole && GlobalContext.verMgr.IsUpdateUsed)
            throw new InvalidDataException("The update lacks all tables, all parameters, or all texts in their language.");
    }

    private static IEnumerator LoadTables()
    {
        yield return GlobalContext.streamcfgManager.DoLoad();
        yield return GlobalContext.streamcfgManager.ReLoad();
    }

    private IEnumerator LoadConfig()
    {
        yield return LoadAll(isFirst: true);
        Done();
    }
}
