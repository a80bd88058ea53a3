using System.Numerics;
using Engine;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun.Com;

/// <summary>
/// Moves an entity along paths, one after another. Those that are asked for before there is a model wait for it.
/// </summary>
public sealed class KxTrack() : BodyComponent(COM_TRACK), ITrack
{
    /// <summary>How each kind of path is held to the ground, where somebody wanted it otherwise.</summary>
    private readonly Dictionary<PathType, (bool X, bool Y, bool Z, bool IsYUpOnly)> mLimitToMesh = [];
    private Queue<JArray> mNextPaths = [];
    private ParamsDelegate? mOnEnd;
    private BasePath? mPathHandler;
    private Vector3 mTargetPos;

    public void GoPath(string? path, ParamsDelegate? onEnd) => GoPath(string.IsNullOrEmpty(path) ? [] : [path], onEnd);

    /// <summary>They take the place of paths that aren't over, whose end is told first.</summary>
    public void GoPath(string[]? paths, ParamsDelegate? onEnd)
    {
        // What describes no path is over before it begins.
        Queue<JArray> next = new((paths ?? []).Select(JToken.Parse).OfType<JArray>().Where(path => path.Count > 0));
        if (next.Count == 0)
        {
            onEnd?.Invoke([]);
            return;
        }
        mNextPaths.Clear();
        Release();
        TellEnd();
        // Whatever that brought about gives way too.
        Release();
        (mNextPaths, mOnEnd) = (next, onEnd);
        GoOn();
    }

    /// <summary>Ends one path; the next of a list follows.</summary>
    public void Stop() => mPathHandler?.Stop();

    /// <summary>Paths that have a target follow it; zero is none.</summary>
    public void SetTargetPos(Vector3 position) => mTargetPos = position;

    /// <summary>How paths of a type are held to the ground, in place of the usual way.</summary>
    public void SetLimitToMesh(PathType type, bool x, bool y, bool z, bool isYLimitToMeshUp) =>
        mLimitToMesh[type] = (x, y, z, isYLimitToMeshUp);

    public void Pause() => mPathHandler?.Pause();
    public void Restore() => mPathHandler?.UnPause();

    public override void Loop() => mPathHandler?.Loop(mTargetPos);

    protected override void OnUpdateComponent()
    {
        if (mPathHandler is null)
            GoOn();
    }

    /// <summary>A path can't go on with another object: it is over, and the next one waits for that.</summary>
    protected override void OnLeaveBody() => Release();

    /// <summary>Whoever waits for an end isn't told that the entity went.</summary>
    protected override void UnInit()
    {
        mNextPaths.Clear();
        mOnEnd = null;
        mTargetPos = Vector3.Zero;
    }

    private void GoOn()
    {
        if (mTransform == null)
            return;
        while (mNextPaths.TryDequeue(out JArray? next))
        {
            try
            {
                Begin(next, mTransform);
                return;
            }
            catch (Exception e)
            {
                // It may have waited for the model, whose arrival it mustn't break. The next one follows, as after any other.
                LogHelper.Error($"entity {mID} can't follow the path {next.ToString(Formatting.None)}: {e.Message}");
                Release();
            }
        }
        TellEnd();
    }

    private void Begin(JArray description, Transform transform)
    {
        JToken kind = description[0];
        var type = (PathType)(int)kind[0]!;
        BasePath? path = PathFactory.Create(type, transform, description.ElementAtOrDefault(1), mTargetPos);
        if (path is null)
        {
            // Who is to stay does so until he gets another path.
            mNextPaths.Clear();
            mOnEnd = null;
            return;
        }
        mPathHandler = path;
        path.isIgnoreFace = (bool?)kind.ElementAtOrDefault(1) ?? false;
        path.onStop = OnPathOver;
        path.Start();
        path.onHitGround = OnHitGround;
        path.onForward = OnForward;
        if (!mLimitToMesh.TryGetValue(type, out var limit))
            limit = (true, !IsFlight(type), true, false);
        path.SetLimitToMesh(limit.X, limit.Y, limit.Z, limit.IsYUpOnly);
    }

    private void OnPathOver(object?[] args)
    {
        // First of all, for the next one may begin now.
        Release();
        GoOn();
    }

    /// <summary>Only what was thrown lies where it fell.</summary>
    private void OnHitGround(object?[] args)
    {
        if (mPathHandler?.pathType is PathType.Parabola or PathType.TargetParabola or PathType.PowerParabola)
            Stop();
    }

    private void OnForward(object?[] args) => SendEvent(ComEvent.TRACK_ON_FORWARD, args);

    /// <summary>The path may be in the middle of a step. What comes of that isn't the next one's business.</summary>
    private void Release()
    {
        if (mPathHandler is not { } path)
            return;
        path.onStop = path.onHitGround = path.onForward = null;
        path.Destroy();
        mPathHandler = null;
    }

    private void TellEnd()
    {
        ParamsDelegate? onEnd = mOnEnd;
        mOnEnd = null;
        onEnd?.Invoke([]);
    }

    /// <summary>Those that mostly run through the air.</summary>
    private static bool IsFlight(PathType type) => type is PathType.Linear or PathType.Parabola
        or PathType.TargetParabola or PathType.Whirlwind or PathType.PowerParabola;
}
