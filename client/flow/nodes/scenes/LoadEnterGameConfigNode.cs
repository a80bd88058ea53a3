namespace Kestrun.Node;

/// <summary>
/// Reads all configuration files of the scene. No chain contains this step, but scripts may start it by its name.
/// </summary>
public sealed class LoadEnterGameConfigNode : TNode
{
    public LoadEnterGameConfigNode() : base(NodeDefine.LoadEnterGameConfig)
    {
        AddNode(NodeDefine.LoadLevelConfig);
        AddNode(NodeDefine.LoadSceneConfig);
    }
}
