using Engine;

namespace Kestrun;

/// <summary>
/// A template that an entity waits for. The callback gets it, or null; with true as the second argument it gets an
/// object out of the pool instead, ready for use.
/// </summary>
/// <param name="notifyData">The entity's id.</param>
/// <param name="isNeedCache">Keep the template for the next request.</param>
/// <param name="isMainPlayer">The local hero asks, who goes before all others.</param>
public sealed record EntityGameObjectLoadData(
    string path, bool isSync, TwoDelegate<EngineObject?, bool>? finishedCallback, long notifyData, bool isNeedCache,
    bool isMainPlayer)
{
    /// <summary>Null once nobody waits any more.</summary>
    public TwoDelegate<EngineObject?, bool>? finishedCallback { get; set; } = finishedCallback;
}
