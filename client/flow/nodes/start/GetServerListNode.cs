namespace Kestrun.Node;

/// <summary>Asks the central server which servers there are and what is new.</summary>
public sealed class GetServerListNode : SNode
{
    public GetServerListNode() : base(NodeDefine.GetServerList)
    {
        AddNode(NodeDefine.InitSdk);
        AddNode(NodeDefine.GetServerMD5);
        AddNode(NodeDefine.DownloadServerList);
    }
}
