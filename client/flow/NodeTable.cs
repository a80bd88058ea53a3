using Kestrun.Node;

namespace Kestrun.Game;

/// <summary>How the node of each name is made.</summary>
internal static class NodeTable
{
    public static IReadOnlyDictionary<string, Func<KxNode>> Makers { get; } = new Dictionary<string, Func<KxNode>>
    {
        [NodeDefine.CommonTNode] = () => new CommonTNode(),
    };
}
