using Engine;

namespace Kestrun;

/// <summary>The request of an entity for the object that shows it in the scene.</summary>
/// <param name="finishedCallback">
/// Receives the template from which the object is created; null if there is no template. If the second argument is
/// true, the first one is an object from the pool instead, which is ready for use.
/// </param>
/// <param name="notifyData">The entity's ID.</param>
/// <param name="isNeedCache">True to keep the template in the cache.</param>
/// <param name="isMainPlayer">True if the entity is the player's own hero, whose requests come first.</param>
public sealed record EntityGameObjectLoadData(
    string path, bool isSync, TwoDelegate<EngineObject?, bool>? finishedCallback, long notifyData, bool isNeedCache,
    bool isMainPlayer)
{
    /// <summary>Set to null when the entity doesn't need the object any more.</summary>
    public TwoDelegate<EngineObject?, bool>? finishedCallback { get; set; } = finishedCallback;
}
