namespace Kestrun.Node;

/// <summary>Reads all files of the place. No chain has it: scripts may run it by its name.</summary>
public sealed class LoadEnterGameConfigNode : TNode
{
    public LoadEnterGameConfigNode() : base(NodeDefine.LoadEnterGameConfig)
    {
        AddNode(NodeDefine.LoadLevelConfig);
        AddNode(NodeDefine.LoadSceneConfig);
    }
}
