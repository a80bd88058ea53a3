using System.Collections;
using Engine;

namespace Kestrun.Node;

/// <summary>Loads the tables and the texts.</summary>
public sealed class LoadClientConfigNode() : PNode(NodeDefine.LoadClientConfig)
{
    public override void Excute()
    {
        if (TryBeginWork())
            RunWork(LoadConfig());
    }

    /// <param name="isFirst">False if the tables are loaded again after an update.</param>
    internal static IEnumerator LoadAll(bool isFirst)
    {
        bool hadTexts = GlobalContext.langManager.HasTexts;
        // This coroutine isn't stopped with the step, because partly loaded tables can't be used.
        Routine? load = KxCoroutine.Execute(LoadTables());
        yield return load;
        if (load is { HasFailed: true })
            throw new InvalidDataException("The tables can't be read.");
        GlobalContext.DoLoad(isFirst);
        GlobalContext.langManager.LoadAllHint();

        // A game may have no texts at all, but a correct update doesn't remove existing ones.
        bool hasLostTexts = hadTexts && !GlobalContext.langManager.HasTexts;
        bool hasParameters = ConfigHelper.GetParamConfig() is { IsEmpty: false };
        bool isComplete = hasParameters && StreamDataMananger.Instance.DataList.Count > 0 && !hasLostTexts;
        if (!isComplete && GlobalContext.verMgr.IsUsingUpdate)
            throw new InvalidDataException("The update contains no tables, no parameters, or no texts in the player's language.");
    }

    private static IEnumerator LoadTables()
    {
        // The parameters and the tables that other code needs first.
        yield return GlobalContext.streamcfgManager.DoLoad();
        // All tables.
        yield return GlobalContext.streamcfgManager.ReLoad();
    }

    private IEnumerator LoadConfig()
    {
        yield return LoadAll(isFirst: true);
        Done();
    }
}
