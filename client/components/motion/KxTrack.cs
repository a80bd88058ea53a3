using System.Numerics;
using Engine;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun.Com;

/// <summary>Moves an entity along paths, one after another. Without a model, the paths wait for one.</summary>
public sealed class KxTrack() : ModelObjectComponent(COM_TRACK), ITrack
{
    /// <summary>
    /// Whether paths of a type are limited to the navigation mesh, for each axis. Only contains types for which this
    /// has been set.
    /// </summary>
    private readonly Dictionary<PathType, (bool X, bool Y, bool Z, bool IsYUpOnly)> mLimitToMesh = [];
    private Queue<JArray> mNextPaths = [];
    private ParamsDelegate? mOnEnd;
    private BasePath? mPathHandler;
    private Vector3 mTargetPos;

    public void GoPath(string? path, ParamsDelegate? onEnd) => GoPath(string.IsNullOrEmpty(path) ? [] : [path], onEnd);

    /// <summary>Replaces all paths. If the previous paths aren't over yet, their callback is called first.</summary>
    public void GoPath(string[]? paths, ParamsDelegate? onEnd)
    {
        // Ignore texts that don't describe a path.
        IEnumerable<JArray> descriptions = (paths ?? []).Select(JToken.Parse).OfType<JArray>();
        Queue<JArray> next = new(descriptions.Where(description => description.Count > 0));
        if (next.Count == 0)
        {
            onEnd?.Invoke([]);
            return;
        }
        mNextPaths.Clear();
        RemovePath();
        CallOnEnd();
        // The callback may have started another path. That one is replaced too.
        RemovePath();
        mNextPaths = next;
        mOnEnd = onEnd;
        StartNextPath();
    }

    /// <summary>Ends the current path. The next one follows.</summary>
    public void Stop() => mPathHandler?.Stop();

    /// <summary>Sets the target for paths that need one, or zero for none.</summary>
    public void SetTargetPos(Vector3 position) => mTargetPos = position;

    /// <summary>
    /// Sets whether paths of a type are limited to the navigation mesh, for each axis. This replaces the default.
    /// </summary>
    public void SetLimitToMesh(PathType type, bool x, bool y, bool z, bool isYLimitToMeshUp) =>
        mLimitToMesh[type] = (x, y, z, isYLimitToMeshUp);

    public void Pause() => mPathHandler?.Pause();
    [Given] public void Restore() => mPathHandler?.UnPause();

    public override void Loop() => mPathHandler?.Loop(mTargetPos);

    protected override void OnUpdateComponent()
    {
        // Paths that were requested while there was no model have waited until now.
        if (mPathHandler is null)
            StartNextPath();
    }

    /// <summary>
    /// Ends the current path when the model loses its object. The next path starts with the next object.
    /// </summary>
    protected override void DetachFromModel() => RemovePath();

    /// <summary>Removes the waiting paths. Their callback isn't called.</summary>
    protected override void UnInit()
    {
        mNextPaths.Clear();
        mOnEnd = null;
        mTargetPos = Vector3.Zero;
    }

    private void StartNextPath()
    {
        if (mTransform == null)
            return;
        while (mNextPaths.TryDequeue(out JArray? next))
        {
            try
            {
                StartPath(next, mTransform);
                return;
            }
            catch (Exception e)
            {
                // Don't throw the error. If the path has waited for a new model, the other handlers for the new model
                // must still be called. The next path follows.
                LogHelper.Error($"entity {mID} can't follow the path {next.ToString(Formatting.None)}: {e.Message}");
                RemovePath();
            }
        }
        CallOnEnd();
    }

    private void StartPath(JArray description, Transform transform)
    {
        // The form is [[path type, follows the axes of the world], parameters of this type]. If the second value is false
        // or missing, the path follows the direction in which the entity looks.
        JToken header = description[0];
        var type = (PathType)(int)header[0]!;
        JToken? parameters = description.ElementAtOrDefault(1);
        BasePath? path = PathFactory.Create(type, transform, parameters, mTargetPos);
        if (path is null)
        {
            // PathFactory has no path for this type: the entity stays here until it gets new paths.
            mNextPaths.Clear();
            mOnEnd = null;
            return;
        }
        mPathHandler = path;
        path.isIgnoreFace = (bool?)header.ElementAtOrDefault(1) ?? false;
        path.onStop = OnPathOver;
        // Some paths already end here. Then the next path has started too, and the settings below don't matter.
        path.Start();
        path.onHitGround = OnHitGround;
        path.onForward = OnForward;
        if (!mLimitToMesh.TryGetValue(type, out var limit))
            limit = (X: true, Y: !IsAirPath(type), Z: true, IsYUpOnly: false);
        path.SetLimitToMesh(limit.X, limit.Y, limit.Z, limit.IsYUpOnly);
    }

    private void OnPathOver(object?[] args)
    {
        // The path must be removed first. Otherwise the next path, which is stored in the same field, would be removed.
        RemovePath();
        StartNextPath();
    }

    /// <summary>Ends the path of a thrown object when it hits the ground. Other paths go on.</summary>
    private void OnHitGround(object?[] args)
    {
        if (mPathHandler?.pathType is PathType.Parabola or PathType.TargetParabola or PathType.PowerParabola)
            Stop();
    }

    private void OnForward(object?[] args) => SendEvent(ComEvent.TRACK_ON_FORWARD, args);

    /// <summary>
    /// Removes the current path. It may still be in the middle of an update, so its callbacks are removed too.
    /// Otherwise they would affect the next path.
    /// </summary>
    private void RemovePath()
    {
        BasePath? path = mPathHandler;
        if (path is null)
            return;
        path.onStop = path.onHitGround = path.onForward = null;
        path.Destroy();
        mPathHandler = null;
    }

    private void CallOnEnd()
    {
        ParamsDelegate? onEnd = mOnEnd;
        mOnEnd = null;
        onEnd?.Invoke([]);
    }

    /// <summary>Returns whether paths of this type usually lead through the air.</summary>
    private static bool IsAirPath(PathType type) => type is PathType.Linear or PathType.Parabola
        or PathType.TargetParabola or PathType.Whirlwind or PathType.PowerParabola;
}
