namespace Kestrun.Node;

/// <summary>Asks the central web server for the list of game servers and for the newest version.</summary>
public sealed class GetServerListNode : SNode
{
    public GetServerListNode() : base(NodeDefine.GetServerList)
    {
        AddNode(NodeDefine.InitSdk);
        AddNode(NodeDefine.GetServerMD5);
        AddNode(NodeDefine.DownloadServerList);
    }
}
